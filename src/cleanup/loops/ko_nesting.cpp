#include "cleanup/loops/ko_nesting.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "cleanup/loops/ko_selectisoline.h"
#include "cleanup/loops/lent_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/crossings.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// The stretches of a line on the surface that lie inside a loop. Raises when they can't be found.
std::vector<QEBinterval> stretchesInside(EDGE* line, ps_polygon const& loop, Ko_ReplaceBySurfInt::EdgeMap& lent) {
    std::vector<double> ends;
    std::vector<COEDGE*> const sides = detail::ring(loop.loop());
    std::unordered_map<EDGE const*, int> uses; // a seam has two, and bounds nothing
    for (COEDGE const* const side : sides) ++uses[side->edge()];
    for (COEDGE const* const side : sides) {
        EDGE* const edge = side->edge();
        if (!edge || detail::is_point(edge) || uses[edge] > 1) continue;
        Ko_ReplaceBySurfInt(edge, loop.surf(), lent);
        edge_entity_rel const met(line, edge);
        if (met.status) sys_error(met.status);
        for (edge_crossing const* each = met.first; each; each = each->next)
            if ((each->kind == 1 || is_VERTEX(each->touched)) && std::ranges::find(ends, each->param) == ends.end())
                ends.push_back(each->param);
    }
    if (ends.size() % 2) detail::fail();
    std::ranges::sort(ends);
    std::vector<QEBinterval> stretches;
    for (std::size_t i = 0; i < ends.size(); i += 2) stretches.emplace_back(ends[i], ends[i + 1]);
    return stretches;
}

double lengthOf(std::vector<QEBinterval> const& stretches) {
    double length = 0.0;
    for (QEBinterval const& each : stretches) length += each.length();
    return length;
}

// Where the inner loop lies as a line that crosses both shows it. Edges that should only touch cross by a hair, and
// real files are rounded: so a little over the border doesn't count.
int sideAlong(std::vector<QEBinterval> const& outer, std::vector<QEBinterval> const& inner) {
    double constexpr little = 0.05;
    double common = 0.0;
    for (QEBinterval const& a : inner)
        for (QEBinterval const& b : outer)
            common += std::max(0.0, std::min(a.high(), b.high()) - std::max(a.low(), b.low()));
    if (common >= (1.0 - little) * lengthOf(inner)) return point_inside;
    return common <= little * std::min(lengthOf(inner), lengthOf(outer)) ? point_outside : point_unknown;
}

// One line each way through the smaller loop. Where its corners lie on both sides, two more: a border that cuts it at a
// slant may pass the first ones by.
std::vector<EDGE*> linesAcross(ps_polygon const& outer, ps_polygon const& inner, int side) {
    VORNDynamicArray<LOOP*> loops(1, inner.loop());
    loops.add(outer.loop());
    Ko_SelectIsoLine const select(loops);
    std::vector<EDGE*> lines{select.select(false), select.select(true)};
    for (double const share : {0.23, 0.77}) {
        if (side != point_unknown) break;
        QEBpar_box const box = inner.box();
        lines.push_back(select.select(box.u_range().interpolate(share), true));
        lines.push_back(select.select(box.v_range().interpolate(share), false));
    }
    std::erase(lines, nullptr);
    return lines;
}

// All lines have to agree. One that misses a loop tells nothing.
int sideAlongLines(ps_polygon const& outer, ps_polygon const& inner, int side, Ko_ReplaceBySurfInt::EdgeMap& lent) {
    int found = point_unknown;
    for (EDGE* const line : linesAcross(outer, inner, side)) {
        std::vector<QEBinterval> const within = stretchesInside(line, outer, lent);
        std::vector<QEBinterval> const own = stretchesInside(line, inner, lent);
        if (within.empty() || own.empty()) continue;
        int const here = sideAlong(within, own);
        if (here == point_unknown || (found != point_unknown && here != found)) return point_unknown;
        found = here;
    }
    return found == point_unknown ? side : found;
}

// Whatever happens, the block gives each edge its own curve back and takes the lines away.
int sideByLines(ps_polygon const& outer, ps_polygon const& inner, int side) {
    int found = point_unknown;
    Ko_ReplaceBySurfInt::EdgeMap lent;
    error_trap([&] {
        outcome const undone(qebtolm_api_errmod.message_code(0));
        detail::block_frame const block(undone, block_kind::plain, detail::left_overs::deleted);
        found = sideAlongLines(outer, inner, side, lent);
    });
    return found;
}

} // namespace

detail::nesting ko_nesting_of(std::vector<ps_polygon> const& polygons) {
    return detail::nesting_of(polygons, sideByLines);
}
