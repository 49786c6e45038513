#include "cleanup/vertex_clusters.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <unordered_map>
#include <utility>

#include "foundation/options.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/box_tree.h"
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

// Empty: it has no place.
QEBbox placeOf(VERTEX const* vertex) {
    if (!vertex->geometry()) return {};
    QEBposition const point = vertex->geometry()->coords();
    return std::isfinite(point.x + point.y + point.z) ? QEBbox(point) : QEBbox();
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
    return hasFaces ? parts : std::vector<ENTITY*>{body};
}

std::vector<std::vector<VERTEX*>> coincidentVertices(std::vector<VERTEX*> const& vertices) {
    std::vector<QEBbox> places;
    for (VERTEX const* const vertex : vertices) places.push_back(placeOf(vertex));
    detail::box_tree const tree(std::move(places));
    std::vector<std::vector<VERTEX*>> clusters;
    std::vector<bool> isTaken(vertices.size());
    for (std::size_t last = vertices.size(); last-- > 0;) {
        if (isTaken[last] || tree[last].is_empty()) continue;
        std::vector<std::size_t> near;
        tree.visit([&](QEBbox const& box) { return box >> tree[last]; },
                   [&](std::size_t other) {
                       if (other <= last && !isTaken[other] && areClose(vertices[other], vertices[last]))
                           near.push_back(other);
                   });
        if (near.size() < 2) continue;
        std::ranges::sort(near);
        std::vector<VERTEX*>& cluster = clusters.emplace_back();
        for (std::size_t const i : near) {
            cluster.push_back(vertices[i]);
            isTaken[i] = true;
        }
    }
    return clusters;
}

void settleRecords(ENTITY* below) {
    std::vector<std::pair<VERTEX*, EDGE*>> meetings;
    for (EDGE* const edge : found<EDGE>(below)) {
        for (VERTEX* const end : {edge->start(), edge->end()}) meetings.emplace_back(end, edge);
    }
    std::ranges::stable_sort(meetings, std::less<VERTEX*>(), &std::pair<VERTEX*, EDGE*>::first);
    std::vector<EDGE*> edges;
    for (std::size_t i = 0; i < meetings.size(); ++i) {
        auto const [vertex, edge] = meetings[i];
        edges.push_back(edge);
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
    detail::link_wire(coedges, kept);
    for (WIRE* const wire : wires) {
        if (wire == kept) continue;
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
    for (auto const& [vertex, wire] : firstAt) detail::settle(vertex);
}
