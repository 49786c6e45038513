/*
 * Finds a line of constant u or v across the loops and makes an edge of it. The first loop settles
 * the direction and the extent in which the vertices of all loops are compared; the line goes
 * through the middle of the widest gap between them. The edge is then measured the other way,
 * along the line, so that it reaches over all loops where the surface allows.
 */
#include "cleanup/loops/ko_selectisoline.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

bool runsAlongV(ps_polygon const& leader) {
    QEBpar_vec const periods = leader.periods();
    // Where both directions close, a loop that turns only in v is crossed by a line along u. One
    // that turns in u, or in neither, gets a line along v.
    if (periods.du > 0.0 || periods.dv > 0.0) return periods.du > 0.0 && (leader.turns_u() || !leader.turns_v());
    auto const poles = detail::singular_lines(leader.surf());
    if (!poles.empty()) return std::ranges::any_of(poles, &detail::singular_line::of_u);
    // A loop 4 wide in u and 1 in v is crossed along v, the short way.
    return leader.box().v_range().length() < leader.box().u_range().length();
}

} // namespace

QEBpar_pos Ko_SelectIsoLine::selectParam(bool& alongV, bool flip) const {
    ps_polygon const leader(loops_[0]);
    alongV = runsAlongV(leader) != flip;
    QEBinterval const extent = alongV ? leader.box().u_range() : leader.box().v_range();
    double const period = alongV ? leader.periods().du : leader.periods().dv;

    // Both ends of the leader count as stops, so there is a gap to choose even if no vertex lies
    // between them.
    std::vector<double> stops{extent.low(), extent.high()};
    for (LOOP* const loop : loops_) {
        ps_polygon const polygon(loop);
        COEDGE const* last = nullptr;
        for (ps_polygon::corner const& corner : polygon.corners()) {
            if (corner.coedge == last) continue; // only where a coedge begins is a vertex
            last = corner.coedge;
            double stop = alongV ? corner.uv.u : corner.uv.v;
            // With a period of 6 and an extent from 1, a stop at 9 moves to 3, and one at -2 to 4.
            if (period > 0.0) stop -= period * std::floor((stop - extent.low()) / period); // the copy beside the leader
            if (extent >> stop) stops.push_back(stop);
        }
    }
    std::ranges::sort(stops);
    std::size_t widest = 1;
    // Stops at 0, 1, 4 and 6 give the gap from 1 to 4, and 2.5 as its middle. Of equal gaps the
    // lowest stays.
    for (std::size_t i = 2; i < stops.size(); ++i)
        if (stops[i] - stops[i - 1] > stops[widest] - stops[widest - 1]) widest = i;
    double const middle = 0.5 * (stops[widest - 1] + stops[widest]);
    QEBpar_pos const home = detail::home_of({middle, middle}, leader.surf());
    double const param = alongV ? home.u : home.v;
    return {param, param}; // callers may take either
}

EDGE* Ko_SelectIsoLine::select(bool flip) const {
    bool alongV = false;
    QEBpar_pos const at = selectParam(alongV, flip);
    return select(at.u, alongV);
}

// It goes a quarter beyond the loops: trimmed to them it would end on their edges. On a closed surface it stays short
// of a whole turn, and runs beside the leader where another loop goes all round.
EDGE* Ko_SelectIsoLine::select(double param, bool alongV) const {
    ps_polygon const leader(loops_[0]);
    surface const& ground = leader.surf();
    auto const extentOf = [&](ps_polygon const& each) { return alongV ? each.box().v_range() : each.box().u_range(); };
    double const period = alongV ? leader.periods().dv : leader.periods().du;
    QEBinterval const own = extentOf(leader);
    QEBinterval way = own;
    for (LOOP* const loop : loops_) {
        QEBinterval const other = extentOf(ps_polygon(loop));
        double const apart = own.mid_pt() - other.mid_pt();
        // With a period of 6, a loop around 12 moves by -12 to lie near a leader around 1. Without
        // this, the union would span turns that lie between them.
        double const by = period > 0.0 ? period * std::round(apart / period) : 0.0;
        way |= QEBinterval(other.low() + by, other.high() + by);
    }
    double length = 1.5 * way.length(), middle = way.mid_pt();
    if (double const most = 0.95 * period; period > 0.0 && length > most) {
        // With a period of 6 the line is at most 5.7 long. Loops that span 5 still fit, but a span
        // of 6 doesn't, and then the leader has to be the one that is crossed.
        if (way.length() > most) middle = own.mid_pt();
        length = most;
    }
    way = QEBinterval(middle - 0.5 * length, middle + 0.5 * length);
    QEBinterval const whole = alongV ? ground.param_range_v() : ground.param_range_u();
    // Only an open surface has an end to stop at. A closed one goes on past its range, so there
    // the line may cross it.
    if (period <= 0.0 && whole.is_finite())
        way = QEBinterval(std::max(way.low(), whole.low()), std::min(way.high(), whole.high()));

    std::unique_ptr<curve> const line(alongV ? ground.v_param_line(param) : ground.u_param_line(param));
    if (!line) return nullptr;
    auto const end = [&](double t) { return new VERTEX(new APOINT(line->eval_position(t))); };
    // The vertices are taken at the ends of the range that the edge is given, so that its points
    // and parameters agree.
    return new EDGE(end(way.low()), end(way.high()), make_curve(*line), 0, 9, way);
}
