/*
 * Finds vertices that coincide, and puts edge records and wires in order around shared ones.
 * partsToMerge gives the scopes to search, and coincidentVertices sorts the vertices of one scope
 * into clusters; merging them is left to the caller. settleRecords and joinWires compare VERTEX
 * pointers, not positions: edges meet for them only where they share the same vertex, so they
 * belong after the merge.
 */
#include "cleanup/vertex_clusters.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <unordered_map>
#include <utility>

#include "foundation/options.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/collapse.h"
#include "platform/kernel/modelling/disjoint_sets.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Strictly closer than the resolution, rounding aside.
bool areClose(VERTEX const* a, VERTEX const* b) {
    return a->geometry()->coords().distance_to_point(b->geometry()->coords()) < QEBresabs - QEBresmch;
}

// How far along a line that no part is built by. Vertices that are close are no farther apart there, and few others are
// that near each other.
double placeOf(VERTEX const* vertex) {
    // The direction is about 0.93 long, so two places differ by less than the distance of their
    // points. A longer one could pull close vertices into different runs. NAN marks a vertex
    // without a point.
    return vertex->geometry() ? dot(vertex->geometry()->coords() - QEBposition(), {0.618034, 0.531662, 0.447214}) : NAN;
}

} // namespace

std::vector<ENTITY*> partsToMerge(BODY* body) {
    ENTITY_LIST shells;
    if (!api_get_shells(body, shells).ok()) return {};
    std::vector<ENTITY*> parts;
    bool hasFaces = false;
    for (ENTITY* const shell : shells) {
        parts.push_back(shell);
        hasFaces = hasFaces || static_cast<SHELL*>(shell)->face();
    }
    // One shell with a face is enough to keep all shells apart. A body without shells comes back
    // itself.
    return hasFaces ? parts : std::vector<ENTITY*>{body};
}

std::vector<std::vector<VERTEX*>> coincidentVertices(std::vector<VERTEX*> const& vertices) {
    std::vector<std::pair<double, int>> places;
    places.reserve(vertices.size());
    // NAN must not reach the sort, which needs a strict order. It also keeps vertices without
    // geometry away from areClose, which reads it unchecked.
    for (int i = 0; i < static_cast<int>(vertices.size()); ++i)
        if (double const place = placeOf(vertices[i]); std::isfinite(place)) places.emplace_back(place, i);
    std::ranges::sort(places);

    std::map<int, std::vector<VERTEX*>> clusters; // by the one that is kept
    // Cuts the sorted places into runs wherever two neighbours are more than QEBresabs apart; only
    // vertices of one run can be close. Places at 0, 0.5, 1.2 and 4 resolutions give a run of
    // three and a run of one.
    for (auto first = places.begin(), end = first; first != places.end(); first = end) {
        auto const parts = [](auto const& a, auto const& b) { return b.first - a.first > QEBresabs; };
        end = std::adjacent_find(first, places.end(), parts);
        // adjacent_find stops at the last place before the gap, and that one still belongs to the
        // run.
        if (end != places.end()) ++end;
        std::vector<int> kept, near;
        for (auto at = first; at != end; ++at) near.push_back(at->second);
        // From the highest index down, so that a keeper comes later in the input than all that
        // join it.
        std::ranges::sort(near, std::greater<>());
        // Compares with keepers only, so closeness doesn't spread along a chain. With vertices 0,
        // 1, 2 in a row, 0.7 resolutions apart, 2 is kept, 1 joins it, and 0, at 1.4 from 2, is
        // kept alone and gives no cluster.
        for (int const i : near) {
            auto const keeper = std::find_if(kept.rbegin(), kept.rend(),
                                             [&](int other) { return areClose(vertices[i], vertices[other]); });
            if (keeper == kept.rend())
                kept.push_back(i);
            else
                clusters[*keeper].push_back(vertices[i]);
        }
    }
    std::vector<std::vector<VERTEX*>> found;
    for (auto& [keeper, cluster] : clusters) {
        // Members were added by falling index; turned round, and with the keeper behind them, they
        // stand in input order.
        std::reverse(cluster.begin(), cluster.end());
        cluster.push_back(vertices[keeper]);
        found.push_back(std::move(cluster));
    }
    return found;
}

void settleRecords(ENTITY* below) {
    std::vector<std::pair<VERTEX*, EDGE*>> meetings;
    for (EDGE* const edge : found<EDGE>(below)) {
        for (VERTEX* const end : {edge->start(), edge->end()}) meetings.emplace_back(end, edge);
    }
    // Brings the meetings of each vertex together. Being stable, it leaves the edges at a vertex
    // in the order they were found, whatever the addresses are.
    std::ranges::stable_sort(meetings, std::less<VERTEX*>(), &std::pair<VERTEX*, EDGE*>::first);
    std::vector<EDGE*> edges;
    for (std::size_t i = 0; i < meetings.size(); ++i) {
        auto const [vertex, edge] = meetings[i];
        edges.push_back(edge);
        // Collects until the vertex changes. A:e1, A:e2, B:e1 settles A with both edges, then B
        // with e1. A closed edge is listed twice at its vertex.
        if (i + 1 < meetings.size() && meetings[i + 1].first == vertex) continue;
        detail::settle(vertex, edges);
        edges.clear();
    }
}

namespace {

// The first one takes the edges of all.
void mergeWires(std::vector<WIRE*> const& wires) {
    WIRE* const kept = wires.front();
    std::vector<COEDGE*> coedges;
    for (WIRE* const wire : wires) {
        std::vector<COEDGE*> const own = detail::ring(wire);
        coedges.insert(coedges.end(), own.begin(), own.end());
    }
    // All rings are read before this relinks them, and the other wires let go of their coedges
    // only afterwards.
    detail::link_wire(coedges, kept);
    for (WIRE* const wire : wires) {
        if (wire == kept) continue;
        // Read while the wire still lives, since its shell may be left empty and has to go too.
        SHELL* const shell = wire->shell();
        merge_attrib(kept, wire);
        wire->set_coedge(nullptr);
        wire->lose();
        detail::drop_if_empty(shell);
    }
}

} // namespace

void joinWires(ENTITY* below) {
    if (optionValue(Ko_OptionDoc::CreateSingleEdgeWires)) return;
    std::vector<WIRE*> wires;
    for (WIRE* const wire : found<WIRE>(below)) {
        EDGE const* const edge = wire->coedge() ? wire->coedge()->edge() : nullptr;
        if (edge && !detail::is_point(edge)) wires.push_back(wire); // a point stays a wire of its own
    }
    // The first wire seen at each vertex stands for all that touch it. If wire 0 runs A-B, wire 1
    // C-D and wire 2 B-C, then wire 2 joins 0 at B and 1 at C, and all three become one.
    std::unordered_map<VERTEX*, std::size_t> firstAt;
    detail::disjoint_sets joined(wires.size());
    for (std::size_t i = 0; i < wires.size(); ++i)
        for (COEDGE const* const coedge : detail::ring(wires[i]))
            for (VERTEX* const end : {coedge->start(), coedge->end()})
                if (end) joined.join(firstAt.try_emplace(end, i).first->second, i);
    for (std::vector<std::size_t> const& members : joined.sets()) {
        std::vector<WIRE*> together;
        for (std::size_t const i : members) together.push_back(wires[i]);
        mergeWires(together);
    }
    // Waits for the last merge, when the links at these vertices no longer change.
    for (auto const& [vertex, wire] : firstAt) detail::settle(vertex);
}
