#include "cleanup/loops/ko_scars.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <iterator>
#include <limits>

#include "cleanup/loops/ko_facereading.h"
#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/loops/ko_waysround.h"
#include "foundation/trial.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/collapse.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

// Up to rounding, which grows with the distance from the origin.
bool isSamePoint(QEBposition const& p, QEBposition const& q) {
    double const rounding = 16.0 * std::numeric_limits<double>::epsilon() * (p - QEBposition()).len();
    return p.distance_to_point(q) < std::max(1e-13, rounding);
}

// The second edge runs back over the first.
bool runsBack(EDGE const* there, EDGE const* back) {
    curve const *const first = detail::shape_of(there), *const second = detail::shape_of(back);
    if (!isSamePoint(there->start_position(), back->end_position()) ||
        !isSamePoint(there->end_position(), back->start_position()))
        return false;
    if (is_straight(first) && is_straight(second)) return true;
    if (!is_intcurve(first) || !is_intcurve(second)) return false;
    return std::ranges::all_of(std::initializer_list{1.0 / 3.0, 2.0 / 3.0}, [&](double share) {
        return isSamePoint(there->position_at(there->param_range().interpolate(share)),
                           back->position_at(back->param_range().interpolate(1.0 - share)));
    });
}

// Two edges of their own for one line. Those that bound other faces as well are no slip of the pen: without the loop,
// these would stand open.
bool isToldTwice(LOOP const* loop) {
    COEDGE const *const there = loop->start(), *const back = there->next();
    if (!back || back == there || back->next() != there || there->partner() || back->partner()) return false;
    bool isBack = false;
    error_trap([&] { isBack = runsBack(there->edge(), back->edge()); });
    return isBack;
}

// Once the loops that run the wrong way are turned.
bool isBound(FACE* face) {
    bool isSound = false; // as little as a face that can't be read
    error_trap([&] { isSound = Ko_FaceReading(face, detail::chain(face->loop())).isSound; });
    return isSound;
}

} // namespace

bool ko_is_scar(LOOP const* loop) {
    for (COEDGE const* const side : detail::on_ring(loop)) {
        COEDGE const* const other = ko_other_side(side);
        if (!other || other->loop()->face() != loop->face()) return isToldTwice(loop);
    }
    return true;
}

namespace {

// Up and down the seams of a ball or a ring: all of that lies inside, and whatever else the face has is a hole.
bool isAllRound(LOOP* loop) {
    auto const isSeam = [&](COEDGE const* side) {
        COEDGE const* const other = ko_other_side(side);
        return other && other->loop() == loop;
    };
    if (!std::ranges::all_of(detail::ring(loop), isSeam)) return false;
    ps_polygon const polygon(loop);
    QEBpar_box const box = polygon.box();
    return std::abs(polygon.signed_area()) > 0.5 * box.u_range().length() * box.v_range().length();
}

} // namespace

bool ko_remove_scars(FACE* face) {
    std::vector<LOOP*> scars = detail::chain(face->loop());
    std::size_t const count = scars.size();
    std::erase_if(scars, [](LOOP* loop) { return !ko_is_scar(loop) || (loop->start() && isAllRound(loop)); });
    if (scars.empty() || scars.size() == count || detail::loop_check(face).is_sound) return false;
    for (LOOP* const scar : scars) scar->lose(); // vertices that others use stay with them
    return true;
}

namespace {

bool isOff(surface const& ground, EDGE const* edge) {
    QEBposition const middle = edge->middle_position();
    return ground.eval_position(ground.param(middle)).distance_to_point(middle) > QEBresfit;
}

bool join(FACE* face, FACE* rest, COEDGE const* border) {
    return ko_keep_if([&] {
        if (border->sense() == border->partner()->sense()) reverse_loops(rest);
        std::vector<LOOP*> loops = detail::chain(face->loop());
        std::ranges::copy(detail::chain(rest->loop()), std::back_inserter(loops));
        detail::set_parts(rest, {});
        detail::set_parts(face, loops);
        detail::drop_edge(border->edge());
        detail::detach_face(rest);
        rest->lose();
        return isBound(face);
    });
}

// Both ends of a wall may seem to lead round twice, and the wall to be as sound as before.
bool goesRoundTwice(LOOP* loop) {
    ps_polygon const polygon(loop);
    QEBpar_vec const periods = polygon.periods();
    auto const isTwice = [](QEBinterval const& way, double period) {
        return period > 0.0 && way.length() > 1.5 * period;
    };
    return isTwice(polygon.box().u_range(), periods.du) || isTwice(polygon.box().v_range(), periods.dv);
}

} // namespace

void ko_close_arcs(FACE* face) {
    auto const seemsRound = [](COEDGE const* side) {
        return side->start() != side->end() &&
               side->start_position().distance_to_point(side->end_position()) <= QEBresabs;
    };
    std::vector<COEDGE*> arcs;
    for (LOOP* const loop : detail::chain(face->loop()))
        std::ranges::copy_if(detail::ring(loop), std::back_inserter(arcs), seemsRound);
    if (arcs.empty() || (isBound(face) && std::ranges::none_of(detail::chain(face->loop()), goesRoundTwice))) return;
    ko_keep_if([&] {
        for (COEDGE* const arc : arcs) {
            if (!seemsRound(arc)) continue;     // of two between the same ends, the other one does lead round
            arc->edge()->set_geometry(nullptr); // else it counts as long, and what is narrower would go, too
            detail::collapse(arc->edge());
        }
        return !face->dead() && isBound(face);
    });
}

void ko_join_halves(FACE* face) {
    surface const* const ground = detail::surface_of(face);
    if (!ground || !is_cylinder(ground) || isBound(face)) return;
    for (LOOP* const loop : detail::chain(face->loop()))
        for (COEDGE* const side : detail::ring(loop)) {
            COEDGE const* const other = ko_other_side(side);
            FACE* const rest = other ? other->loop()->face() : face;
            surface const* const beside = detail::surface_of(rest);
            if (rest == face || !beside || !(*beside == *ground)) continue;
            if (is_straight(detail::shape_of(side->edge())) && isOff(*ground, side->edge()) && join(face, rest, side))
                return;
        }
}
