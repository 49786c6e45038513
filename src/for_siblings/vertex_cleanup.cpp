// The edges that a vertex records, one for each fan of faces round it.

#include "cleanup/vertex_cleanup.h"

#include <vector>

#include "cleanup/edge_collapse.h"
#include "platform/kernel/modelling/links.h"

bool Ko_VertexUtil::sameEdgeGroup(VERTEX* vertex, EDGE* first, EDGE* second) const {
    return Ko_EdgeProcessor::sameEdgeGroup(vertex, first, second);
}

bool Ko_VertexUtil::removeEdgeGroup(VERTEX* vertex, EDGE* edge) const {
    return Ko_EdgeProcessor::removeEdgeGroup(vertex, edge);
}

namespace {

// The vertex's list ends at the first null edge.
std::vector<EDGE*> recordsOf(VERTEX const* vertex) {
    std::vector<EDGE*> records;
    for (int i = 0; EDGE* const edge = vertex->edge(i); ++i) records.push_back(edge);
    return records;
}

} // namespace

// Settles the records at both ends and finds out whether anything changed by comparing each list
// before and after, order included. On a closed edge the same vertex is settled twice, and a
// change from the first pass still counts.
bool Ko_VertexUtil::checkAndFixEdgeGroup(EDGE* edge) {
    if (!edge || !edge->start() || !edge->end()) return false;
    bool hasChanged = false;
    for (VERTEX* const end : {edge->start(), edge->end()}) {
        std::vector<EDGE*> const before = recordsOf(end);
        // A statement of its own, so the second end is settled even when the first has already
        // changed.
        detail::settle(end, {edge});
        hasChanged = hasChanged || recordsOf(end) != before;
    }
    return hasChanged;
}
