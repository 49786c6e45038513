#include "cleanup/loops/ko_selectisoline.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

bool runsAlongV(ps_polygon const& leader) {
    if (leader.turns_u() || leader.turns_v()) return leader.turns_u();
    if (leader.periods().du > 0.0 || leader.periods().dv > 0.0) return leader.periods().du > 0.0;
    auto const poles = detail::singular_lines(leader.surf());
    if (!poles.empty()) return std::ranges::any_of(poles, &detail::singular_line::of_u);
    return leader.box().v_range().length() < leader.box().u_range().length();
}

} // namespace

QEBpar_pos Ko_SelectIsoLine::selectParam(bool& alongV, bool flip) const {
    ps_polygon const leader(loops_[0]);
    alongV = runsAlongV(leader) != flip;
    QEBinterval const extent = alongV ? leader.box().u_range() : leader.box().v_range();
    double const period = alongV ? leader.periods().du : leader.periods().dv;

    std::vector<double> stops{extent.low(), extent.high()};
    for (LOOP* const loop : loops_) {
        ps_polygon const polygon(loop);
        COEDGE const* last = nullptr;
        for (ps_polygon::corner const& corner : polygon.corners()) {
            if (corner.coedge == last) continue; // only where a coedge begins is a vertex
            last = corner.coedge;
            double stop = alongV ? corner.uv.u : corner.uv.v;
            if (period > 0.0) stop -= period * std::floor((stop - extent.low()) / period); // the copy beside the leader
            if (extent >> stop) stops.push_back(stop);
        }
    }
    std::ranges::sort(stops);
    std::size_t widest = 1;
    for (std::size_t i = 2; i < stops.size(); ++i)
        if (stops[i] - stops[i - 1] > stops[widest] - stops[widest - 1]) widest = i;
    double const middle = 0.5 * (stops[widest - 1] + stops[widest]);
    QEBpar_pos const home = detail::home_of({middle, middle}, leader.surf());
    return alongV ? QEBpar_pos(home.u, home.u) : QEBpar_pos(home.v, home.v);
}
