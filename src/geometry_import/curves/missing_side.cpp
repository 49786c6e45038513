// The sides of a loop that came without curves, from what is beside them.

#include "geometry_import/curves/missing_side.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "foundation/units.h"
#include "geometry_import/curves/edge_ends.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/ko_trimgeometry.h"
#include "geometry_import/curves/settle_edge.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/parameter_lines.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

double leastGap() { return ko_small_length(0.01); }

bool isPointAtPole(surface const& ground, QEBposition const& from, QEBposition const& to) {
    return from.distance_to_point(to) <= leastGap() &&
           std::ranges::any_of(detail::singular_lines(ground),
                               [&](auto const& pole) { return pole.holds(from, leastGap()); });
}

// Compares three inner places with their feet on the surface, allowing a thousandth of the length:
// 0.2 for a line of 200. The ends themselves are not tested, and a line too short to have a
// direction is refused first.
bool isLineOn(surface const& ground, QEBposition const& from, QEBposition const& to) {
    double const length = from.distance_to_point(to);
    auto const isNear = [&](double share) {
        QEBposition const place = from + share * (to - from);
        return ground.eval_position(ground.param(place)).distance_to_point(place) <= 1e-3 * length;
    };
    return length > leastGap() && isNear(0.25) && isNear(0.5) && isNear(0.75);
}

} // namespace

// Tries a straight line in space first and asks for the ends of a trace only when the surface
// doesn't hold that line. The trace is then straight in (u, v), and its curve in space follows the
// surface.
MissingSide missingSide(surface const& ground, QEBposition const& from, QEBposition const& to,
                        std::function<TraceEnds()> const& endsOfTrace) {
    if (isLineOn(ground, from, to)) {
        // The direction has unit length, so the line's parameter is the distance from its start.
        std::unique_ptr<curve> line = std::make_unique<straight>(from, normalise(to - from));
        return {std::move(line), {}, QEBinterval(0.0, from.distance_to_point(to))};
    }
    TraceEnds const told = endsOfTrace();
    if (!told) return {nullptr, {}, {}, isPointAtPole(ground, from, to)};
    std::array<QEBpar_pos, 2> ends = *told;
    // At a pole the side arrives as it runs elsewhere.
    for (detail::singular_line const& pole : detail::singular_lines(ground))
        for (int const i : {0, 1})
            if (pole.holds(ground.eval_position(ends[i]), leastGap()))
                pole.free_of(ends[i]) = pole.free_of(ends[1 - i]);
    // By now an end at a pole has the other end's free parameter: with u free there, (0.7, 0) and
    // (2, 1) have become (2, 0) and (2, 1), a plain parameter line. The spline of degree 1 runs
    // evenly between them over 0 to 1.
    QEBposition const corners[]{{ends[0].u, ends[0].v, 0.0}, {ends[1].u, ends[1].v, 0.0}};
    double const knots[]{0.0, 0.0, 1.0, 1.0};
    pcurve const trace(bs2_curve_from_ctrlpts(1, 0, 0, 0, 2, corners, nullptr, 0.0, 4, knots, QEBresnor), QEBresfit,
                       ground);
    std::unique_ptr<intcurve> shape = curveInSpace(trace, {0.0, 1.0});
    if (!shape) return {nullptr, {}, {}, true}; // as at a pole
    return {std::move(shape), trace, QEBinterval(0.0, 1.0)};
}

void warnOfMissingSide() { VORNWarningEvent::Fire("The border of a face lacks an edge without curves"); }

namespace {

double cosine(QEBpar_vec const& a, QEBpar_vec const& b) {
    double const lengths = a.len() * b.len();
    // Zero for a step without length, which ends() takes as not running backwards.
    return lengths > 0.0 ? dot(a, b) / lengths : 0.0;
}

} // namespace

WayRound::WayRound(surface const& ground, QEBpar_pos const& start)
    : periods_(detail::periods_of(ground)), first_(start), last_(start) {}

// Follows the loop without a break at the seam: with a period of 6.28, a step from 6.2 to 0.1 goes
// on to 6.38. The first step is kept as leaves_, the latest as arrives_.
void WayRound::go(QEBpar_pos const& place) {
    QEBpar_pos const next = place + detail::whole_periods(last_ - place, periods_);
    arrives_ = next - last_;
    if (!std::exchange(hasLeft_, true)) leaves_ = arrives_;
    last_ = next;
}

void WayRound::jump(QEBpar_pos const& place) {
    last_ = place;
    arrives_ = {};
    // Keeps a later step from passing for the first one of the way.
    hasLeft_ = true;
}

// Where neighbours in one line would be run over backwards, the side goes on round the surface.
std::array<QEBpar_pos, 2> WayRound::ends() const {
    QEBpar_vec const back = first_ - last_;
    // The side is sent round only if both neighbours run against the direct way back. Say the
    // period is 6.28 and both neighbours run towards greater u, with last_ at 5 and first_ at 0:
    // back is -5, so the side goes on from 5 to 6.28 instead. Without a period the turn is zero.
    if (cosine(back, arrives_) > -0.999 || cosine(back, leaves_) > -0.999) return {last_, first_};
    bool const isAlongU = std::abs(back.du) > std::abs(back.dv);
    QEBpar_vec const turn = isAlongU ? QEBpar_vec{std::copysign(periods_.du, -back.du), 0.0}
                                     : QEBpar_vec{0.0, std::copysign(periods_.dv, -back.dv)};
    return {last_, first_ + turn};
}

// In topology

namespace {

bool isMissing(COEDGE const* side) {
    EDGE const* const edge = side->edge();
    return !edge->geometry() && !side->geometry() && detail::ring(edge).size() == 1;
}

// Where a loop goes on behind a pole.
QEBpar_pos behindPole(detail::singular_line const& pole, QEBpar_pos const& before, QEBpar_pos start,
                      surface const& ground, int materialSide) {
    QEBpar_vec const periods = detail::periods_of(ground);
    double const period = pole.of_u ? periods.dv : periods.du;
    if (!(period > 0.0)) return start;
    double const way = pole.of_u == pole.high ? materialSide : -materialSide;
    // The loop must go on in the direction of way, by up to a period. With way 1, period 6.28, 1
    // before the pole and 0.5 behind it, the remainder -0.5 becomes 5.78, and the start moves to
    // 6.78.
    double ahead = std::remainder(way * (pole.free_of(start) - pole.free_of(before)), period);
    if (ahead < 1e-4 * period) ahead += period; // both sides of a seam, but for rounding
    pole.free_of(start) = pole.free_of(before) + way * ahead;
    return start;
}

// The poles that a loop passes show on which side of it the face lies.
std::array<QEBpar_pos, 2> endsBetweenOthers(COEDGE const* side, surface const& ground) {
    auto const poles = detail::singular_lines(ground);
    auto const isAtPole = [&](QEBposition const& place) {
        return std::ranges::any_of(poles, [&](auto const& pole) { return pole.holds(place); });
    };
    // Gives the first track a place to start near; if that side has a curve, the way begins anew
    // at its start. The walk ends only in a closed loop, which addSide has made sure of.
    WayRound way(ground, ground.param(side->end()->geometry()->coords()));
    bool isAlongPole = false;
    for (COEDGE* each = side->next(); each != side; each = each->next()) {
        if (!each->edge()) continue;
        if (!each->edge()->geometry() && !each->geometry()) {
            VERTEX const* const corner = each->end();
            if (!corner || !corner->geometry() || isAtPole(corner->geometry()->coords())) continue;
            QEBpar_pos const end = ground.param(corner->geometry()->coords());
            // Another missing side has no course to follow, so the way leaps to its far corner, in
            // the period nearest to where it stands.
            way.jump(end + detail::whole_periods(way.last() - end, detail::periods_of(ground)));
            continue;
        }
        detail::coedge_track const track(each, ground, poles);
        QEBpar_pos const start = track.at(track.range().low(), way.last());
        if (each == side->next())
            way = WayRound(ground, start);
        else if (auto const* const pole = detail::line_at_end(poles, track, false, start);
                 pole && !track.is_point() && !isAlongPole)
            way.jump(behindPole(*pole, way.last(), start, ground, detail::material_side(side->loop()->face())));
        isAlongPole = track.is_point(); // by its own trace
        // Steps have to stay well below half a period, or the nearest whole period would be the
        // wrong one. A full turn gives steps of a 32nd.
        int constexpr steps = 32;
        for (int i = 1; i <= steps; ++i) way.go(track.at(track.range().interpolate(double(i) / steps), way.last()));
    }
    return way.ends();
}

// The whole turn that a side makes which ends where it starts. Everything else that bounds the face lies on one side of
// it.
std::array<QEBpar_pos, 2> turnOf(COEDGE const* side, surface const& ground) {
    QEBpar_pos const start = ground.param(side->start()->geometry()->coords());
    QEBpar_vec const periods = detail::periods_of(ground);
    LOOP const* const own = side->loop();
    LOOP const* const other = own->face()->loop() != own ? own->face()->loop() : own->next();
    // The turn is clear only with exactly one periodic direction and another loop to show the
    // inside. Equal ends stand for no turn.
    if ((periods.du > 0.0) == (periods.dv > 0.0) || !other) return {start, start};
    VERTEX const* const corner = other->start()->edge() ? other->start()->start() : nullptr;
    if (!corner || !corner->geometry()) return {start, start};
    QEBpar_vec const inwards = ground.param(corner->geometry()->coords()) - start;
    // On a surface periodic in u, with material side 1 and the other loop at greater v, the side
    // turns towards greater u. The direction without a period adds zero below.
    double const way = (periods.du > 0.0 ? inwards.dv : -inwards.du) * detail::material_side(own->face());
    return {start, start + QEBpar_vec{std::copysign(periods.du, way), std::copysign(periods.dv, way)}};
}

// A hole in a skin that is closed all round has a wall, and so its rim another side. What has none is a point.
bool isPointInSkin(COEDGE const* side) {
    for (LOOP const* const loop : detail::chain(side->loop()->face()->loop()))
        for (COEDGE const* const each : detail::ring(loop))
            if (each->edge() && each->edge()->geometry() && !otherSide(each)) return false;
    return true;
}

bool addSide(COEDGE* side) {
    EDGE* const edge = side->edge();
    surface const* const ground = detail::surface_of(side);
    std::vector<COEDGE*> const loop = detail::ring(side->loop());
    if (!ground || loop.back()->next() != loop.front()) return false;
    // Comes before the vertices are read, as it may change them.
    endAtNeighbours(edge);
    VERTEX const *const start = side->start(), *const end = side->end();
    if (!start || !end || !start->geometry() || !end->geometry()) return false;
    QEBposition const from = start->geometry()->coords(), to = end->geometry()->coords();
    if (isPointAtPole(*ground, from, to)) return true;
    MissingSide const found = missingSide(*ground, from, to, [&]() -> TraceEnds {
        auto const [first, last] = side->next() == side ? turnOf(side, *ground) : endsBetweenOthers(side, *ground);
        QEBpar_pos const middle{0.5 * (first.u + last.u), 0.5 * (first.v + last.v)};
        // One shift for both ends keeps the way between them: if 6 and 8 have their middle 7
        // brought home to 0.72, they become -0.28 and 1.72.
        QEBpar_vec const home = detail::home_of(middle, *ground) - middle; // not every surface goes on beyond its range
        return {{first + home, last + home}};
    });
    if (!found.shape) return found.isPoint && (side->next() != side || isPointInSkin(side));
    edge->set_geometry(make_curve(*found.shape));
    // The new curve runs as the side does. With the same sense on edge and side the two reversals
    // cancel out, so the trace needs no turning either.
    edge->set_sense(side->sense());
    if (found.trace && ground->parametric()) side->set_geometry(new PCURVE(*found.trace));
    settleEdge(edge, found.range);
    return true;
}

} // namespace

std::vector<COEDGE*> missingSides(std::vector<COEDGE*> const& coedgesOfFace) {
    std::vector<COEDGE*> missing;
    std::ranges::copy_if(coedgesOfFace, std::back_inserter(missing), isMissing);
    return missing;
}

void addSides(std::vector<COEDGE*> const& missing) {
    // Cleared for the whole list before the first side is made, because the walk round a loop
    // knows another missing side by its lack of both curves. Sides made earlier then count as
    // ordinary neighbours.
    for (COEDGE* const side : missing) side->set_geometry(nullptr); // it passed for a point
    for (COEDGE* const side : missing)
        if (!addSide(side)) warnOfMissingSide();
}
