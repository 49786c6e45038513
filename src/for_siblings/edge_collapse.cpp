// Which edges hang together round a vertex.

#include "cleanup/edge_collapse.h"

#include "model/ko_coedgetag.h"
#include "model/ko_vertextag.h"
#include "platform/kernel/entities/edge.h"

// Both methods gather what can be reached round a vertex from the coedge of an edge, and then
// search that group. sameEdgeGroup looks for a second edge in it, while removeEdgeGroup looks for
// an edge that the vertex itself records. An edge without a coedge gives false.
bool Ko_EdgeProcessor::sameEdgeGroup(VERTEX* vertex, EDGE* first, EDGE* second) {
    if (!vertex || !first || !second || !first->coedge() || !second->coedge()) return false;
    ENTITY_LIST group;
    Ko_VertexTag::of(vertex)->reachable(Ko_CoedgeTag::of(first->coedge()), group);
    return group.lookup(second) >= 0;
}

bool Ko_EdgeProcessor::removeEdgeGroup(VERTEX* vertex, EDGE* edge) {
    if (!vertex || !edge || !edge->coedge()) return false;
    ENTITY_LIST group;
    Ko_VertexTag::of(vertex)->reachable(Ko_CoedgeTag::of(edge->coedge()), group);
    // The recorded edge may be another one of the group than the edge passed in. The return comes
    // right after the removal, so the index is never used on the changed list.
    for (int i = 0; EDGE* const recorded = vertex->edge(i); ++i)
        if (group.lookup(recorded) >= 0) return vertex->delete_edge(recorded), true;
    return false;
}
