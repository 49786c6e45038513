// The coedges and edges that meet at a vertex, fan by fan.

#include "model/ko_vertextag.h"

#include <vector>

#include "foundation/conversions.h"
#include "model/ko_coedgetag.h"
#include "model/ko_edgetag.h"
#include "platform/kernel/entities/edge.h"

namespace {

bool meets(Ko_CoedgeTag const* coedge, Ko_VertexTag const* vertex) {
    return coedge->startVertex() == vertex || coedge->endVertex() == vertex;
}

} // namespace

// Changes the coordinates of the existing point in place; a vertex without one is left alone.
void Ko_VertexTag::apply(VORNMorph3D const& morph) {
    if (!getDef()->geometry()) return;
    VORNPoint3D point = getPoint();
    point.Transform(morph, false);
    getDef()->geometry()->set_coords(Ko_Pt3(point));
}

// An index out of range, negative ones too, gives the last edge: of three edges, -1 and 7 both
// give edges[2]. Null only when there is no edge.
Ko_EdgeTag* Ko_VertexTag::getEdgeAt(int i) const {
    VORNDynamicArray<Ko_EdgeTag*> const edges = getEdges();
    int const last = edges.count() - 1;
    if (last < 0) return nullptr;
    return edges[i < 0 || i > last ? last : i];
}

// The list takes an entity once, which ends the walk when the fan closes. Next and previous are
// followed only across this vertex, so the walk doesn't run on round the loop.
void Ko_VertexTag::reachable(Ko_CoedgeTag* start, ENTITY_LIST& edges) const {
    ENTITY_LIST coedges; // grows while it is walked
    coedges.add(start->getDef());
    for (ENTITY* const entity : coedges) {
        auto* const coedge = static_cast<COEDGE*>(entity);
        edges.add(coedge->edge());
        coedges.add(coedge->partner());
        if (coedge->start() == getDef()) coedges.add(coedge->previous());
        if (coedge->end() == getDef()) coedges.add(coedge->next());
    }
}

// Add tells whether a coedge is new, and only new ones are walked from. What earlier calls put
// into the set is therefore not walked again, apart from the start itself.
void Ko_VertexTag::fetchCoedgeGroup(Ko_CoedgeTag* start, VORNHashList<Ko_CoedgeTag*>& coedges) const {
    coedges.Add(start);
    std::vector<Ko_CoedgeTag*> open{start};
    while (!open.empty()) {
        Ko_CoedgeTag* const coedge = open.back();
        open.pop_back();
        for (Ko_CoedgeTag* const neighbour : {coedge->getNext(), coedge->getPrevious(), coedge->getPartner()})
            if (neighbour && meets(neighbour, this) && coedges.Add(neighbour)) open.push_back(neighbour);
    }
}

// An edge names one coedge, and the group walk finds the rest of its fan. Fans that touch only at
// the vertex need an edge each in the vertex's list.
void Ko_VertexTag::fetchIncidentCoedgeList(VORNHashList<Ko_CoedgeTag*>& coedges) const {
    for (int i = 0; EDGE* const edge = getDef()->edge(i); ++i) {
        auto* const first = Ko_CoedgeTag::of(edge->coedge());
        if (first && meets(first, this)) fetchCoedgeGroup(first, coedges); // an edge that moved away may still be named
    }
}
