#include "cleanup/vertex_clusters.h"

#include <algorithm>
#include <array>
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

using Cell = std::array<double, 3>;

struct CellHash {
    std::size_t operator()(Cell const& cell) const {
        std::size_t hash = 0;
        for (double const each : cell) hash = 31 * hash + std::hash<double>()(each);
        return hash;
    }
};

// Strictly closer than the resolution, rounding aside.
bool areClose(QEBposition const& a, QEBposition const& b) { return a.distance_to_point(b) < QEBresabs - QEBresmch; }

// The vertices that are kept so far, by their place. No two of them are close, so a cell never holds many.
class KeptVertices {
public:
    static constexpr int none = -1;

    explicit KeptVertices(std::vector<VERTEX*> const& vertices) : vertices_(vertices), nextInCell_(vertices.size()) {
        firstInCell_.reserve(vertices.size());
    }

    void add(int i) {
        auto const [cell, isNew] = firstInCell_.try_emplace(cellAt(pointOf(i), 0.0), i);
        nextInCell_[i] = isNew ? none : std::exchange(cell->second, i);
    }

    // The first in the list that is close to this one.
    int closeTo(int i) const {
        QEBposition const point = pointOf(i);
        Cell const low = cellAt(point, -QEBresabs), high = cellAt(point, QEBresabs);
        int found = none;
        for (int corner = 0; corner < 8; ++corner) {
            Cell cell = low;
            bool isNew = true;
            for (int axis = 0; axis < 3; ++axis)
                if (corner >> axis & 1) {
                    cell[axis] = high[axis];
                    isNew = isNew && high[axis] != low[axis];
                }
            auto const first = isNew ? firstInCell_.find(cell) : firstInCell_.end();
            if (first == firstInCell_.end()) continue;
            for (int other = first->second; other != none; other = nextInCell_[other])
                if (areClose(pointOf(other), point) && (found == none || other < found)) found = other;
        }
        return found;
    }

private:
    QEBposition const& pointOf(int i) const { return vertices_[i]->geometry()->coords(); }

    // Wide enough for most vertices to have all their neighbours in one cell.
    static Cell cellAt(QEBposition const& point, double aside) {
        double const width = 8 * QEBresabs;
        return {std::floor((point.x + aside) / width), std::floor((point.y + aside) / width),
                std::floor((point.z + aside) / width)};
    }

    std::vector<VERTEX*> const& vertices_;
    std::vector<int> nextInCell_;
    std::unordered_map<Cell, int, CellHash> firstInCell_;
};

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
    KeptVertices kept(vertices);
    std::map<int, std::vector<VERTEX*>> clusters;
    for (int i = static_cast<int>(vertices.size()) - 1; i >= 0; --i) {
        if (!vertices[i]->geometry()) continue;
        int const keeper = kept.closeTo(i);
        if (keeper == KeptVertices::none)
            kept.add(i);
        else
            clusters[keeper].push_back(vertices[i]);
    }
    std::vector<std::vector<VERTEX*>> found;
    for (auto& [keeper, cluster] : clusters) {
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
