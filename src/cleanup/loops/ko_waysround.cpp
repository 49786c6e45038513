/*
 * Tells whether an edge on a closed curve seems to take the wrong one of its two arcs, and lays it
 * on the other. The tests change nothing: they compare the edge's direction and length with those
 * of its neighbours, reached through the loops on each of its sides. Turning keeps the vertices
 * and the loops but drops the traces on the surfaces, so the renewal has to follow once the edges
 * are settled.
 */
#include "cleanup/loops/ko_waysround.h"

#include <algorithm>
#include <initializer_list>
#include <memory>
#include <numbers>

#include "cleanup/tolerances/VORNTolmEntityTolerizer.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"

// An ellipse counts even when its curve is trimmed to an arc, which is not closed by itself.
bool ko_has_two_ways(EDGE const* edge) {
    curve const* const shape = edge ? detail::shape_of(edge) : nullptr;
    return shape && (is_ellipse(shape) || shape->closed());
}

void ko_lay(EDGE* edge, curve const& along, int sense) {
    edge->set_geometry(make_curve(along));
    edge->set_sense(sense);
    // Read only after curve and sense are set, as the range depends on both.
    QEBinterval const whole = along.param_range(), range = detail::curve_range(edge);
    // A vertex may lie beside the pole at which the curve ends.
    if (!along.periodic() && whole.is_finite() && !(whole >> range)) {
        QEBinterval const kept(std::max(range.low(), whole.low()), std::min(range.high(), whole.high()));
        // The edge counts against a reversed curve: 2 to 5 on the curve is -5 to -2 on the edge.
        edge->set_param_range(sense ? -kept : kept);
    }
    for (COEDGE* const side : detail::ring(edge)) side->set_geometry(nullptr); // it goes by the curve now
}

// With the vertices kept and the sense reversed, the edge leads from the same start to the same
// end over the rest: a quarter circle becomes three quarters.
void ko_turn_round(EDGE* edge) {
    std::unique_ptr<curve> const along(detail::curve_of(edge)->copy_curve());
    along->unlimit(); // it ends with the arc that was told
    ko_lay(edge, *along, !edge->sense());
}

namespace {

// From an end of a coedge back along its edge.
QEBvector wayFrom(COEDGE const* side, bool isEnd) {
    EDGE const* const edge = side->edge();
    bool const isLast = isEnd != (side->sense() != 0); // of the edge itself
    double const t = isLast ? edge->end_param() : edge->start_param();
    QEBvector const along = detail::curve_of(edge)->eval_deriv(edge->sense() ? -t : t);
    // The derivative follows the curve. It is negated where the way back into the edge runs
    // against that.
    return isLast != (edge->sense() != 0) ? -along : along;
}

// Two sides that follow each other and leave their common end the same way.
bool meetAlongside(COEDGE const* before, COEDGE const* behind) {
    if (!before || !behind || before->edge() == behind->edge()) return false; // a seam's two sides, or a ring
    if (!detail::curve_of(before->edge()) || !detail::curve_of(behind->edge())) return false;
    QEBvector const back = wayFrom(before, true), on = wayFrom(behind, false);
    // Within about 8 degrees. A derivative of length zero never passes, as the comparison is
    // strict.
    return dot(back, on) > 0.99 * back.len() * on.len();
}

// The middle counts too: two arcs of one circle may share both ends and nothing else.
bool isOn(EDGE const* edge, EDGE const* shorter, double length) {
    return std::ranges::all_of(std::initializer_list{0.0, 0.5, 1.0}, [&](double share) {
        QEBposition const place = shorter->position_at(shorter->param_range().interpolate(share));
        return detail::nearest_on_edge(edge, place).distance <= 1e-3 * length;
    });
}

} // namespace

bool ko_folds_back(EDGE const* edge) {
    return std::ranges::any_of(detail::ring(edge), [&](COEDGE const* side) {
        return meetAlongside(side->previous(), side) || meetAlongside(side, side->next());
    });
}

bool ko_runs_back(EDGE const* edge) {
    curve const* const shape = detail::shape_of(edge);
    // An ellipse's parameter is an angle, so this asks for half a turn, with a little slack for an
    // exact half.
    if (!shape || !is_ellipse(shape) || edge->param_range().length() < std::numbers::pi - 1e-6) return false;
    double const whole = edge->length(true);
    // How far those behind its end, or before its start, lead back over it.
    auto const covered = [&](COEDGE const* side, bool isEnd) {
        auto const beyond = [&](COEDGE const* at) { return isEnd ? at->next() : at->previous(); };
        double sum = 0.0;
        for (COEDGE const *last = side, *at = beyond(side); at && at != side; last = at, at = beyond(at)) {
            bool const isFirst = last == side;
            if (isFirst && !(isEnd ? meetAlongside(last, at) : meetAlongside(at, last))) break;
            if (!detail::shape_of(at->edge())) break;
            double const length = at->edge()->length(true);
            // With a whole of 10 and neighbours of 3, 4 and 5, the walk stops at 7, since 12 would
            // be too much.
            if (sum + length > 1.001 * whole || !isOn(edge, at->edge(), length)) break;
            sum += length;
        }
        return sum;
    };
    return std::ranges::any_of(detail::ring(edge), [&](COEDGE const* side) {
        return std::ranges::any_of(std::initializer_list{true, false}, [&](bool isEnd) {
            double const back = covered(side, isEnd);
            // Each end is judged alone: 7 of 10 is running back, 10 of 10 is not.
            return back > 0.0 && back < 0.999 * whole;
        });
    });
}

bool ko_runs_far(EDGE const* edge) {
    if (edge->start() == edge->end()) return false;
    // Both sides draw on this one allowance. An edge of 100 has 10: neighbours of 4 and 5 leave 1,
    // so it runs far, while 4 and 6 use it up.
    double more = 0.1 * edge->length(true);
    for (COEDGE const* const side : detail::ring(edge))
        for (COEDGE const* at = side->next(); at && at != side; at = at->next())
            if (more -= at->edge() ? at->edge()->length(true) : 0.0; more <= 0.0) return false;
    return true;
}

void ko_renew_traces(ENTITY_LIST const& edges) {
    ENTITY_LIST sides;
    for (ENTITY* const each : edges)
        for (COEDGE* const side : detail::ring(static_cast<EDGE*>(each))) {
            surface const* const ground = detail::surface_of(side);
            if (!ground || !detail::curve_of(side->edge())) continue;
            sides.add(side);
            bool const closes = ground->closed_u() || ground->closed_v();
            // Elsewhere only neighbours whose trace has strayed are renewed as well.
            for (COEDGE* const other : detail::ring(side->loop()))
                if (detail::curve_of(other->edge()) && (closes || VORNTolmEntityTolerizer::HasStrayPcurve(other)))
                    sides.add(other);
        }
    ko_renew_pcurves(sides);
}
