#pragma once

#include "platform/framework/base/points.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"
#include "foundation/hash_list.h"

class ENTITY_LIST;
class VERTEX;
class VORNMorph3D;
class Ko_CoedgeTag;
class Ko_EdgeTag;
class Ko_FaceTag;

// A vertex and what meets at it. A Ko_VertexTag* is the VERTEX* itself (see Ko_EntityTag).
//
// A kernel vertex refers to one edge of each fan, not to all its edges. A fan is what can be reached around the vertex
// by crossing edges. So edges and faces are found by walking from coedge to coedge, and come in no topological order.
class VORN_TOLM_EXPORT Ko_VertexTag {
public:
    Ko_VertexTag(Ko_VertexTag const&) = delete;
    static Ko_VertexTag* of(VERTEX* vertex) { return reinterpret_cast<Ko_VertexTag*>(vertex); }
    VERTEX* getDef() const { return reinterpret_cast<VERTEX*>(const_cast<Ko_VertexTag*>(this)); }

    VORNPoint3D getPoint() const;                              // the origin for a vertex without a point
    void apply(VORNMorph3D const& morph);

    int getNumberOfEdges() const;
    Ko_EdgeTag* getEdgeAt(int i) const;                        // outside the count the last edge, not null
    VORNDynamicArray<Ko_EdgeTag*> getEdges() const;            // in the order in which their coedges are linked here
    VORNDynamicArray<Ko_FaceTag*> getFaces() const;

    // The walks. Each adds to what the list or set holds already.
    void reachable(Ko_CoedgeTag* start, ENTITY_LIST& edges) const;                 // the edges of the start's fan
    void fetchCoedgeGroup(Ko_CoedgeTag* start, VORNHashList<Ko_CoedgeTag*>& coedges) const;            // its coedges
    void fetchIncidentCoedgeList(VORNHashList<Ko_CoedgeTag*>& coedges) const;      // the coedges of all fans
    void minimizeReferals();                                   // leaves one edge reference for each fan

    // Puts a tolerant vertex in this one's place when it lies off one of its faces; defined in cleanup/tolerances/. True: it
    // did, or the vertex was tolerant already. The newer method first lets the kernel check the vertex.
    bool setTolerance(bool newer);
    bool setTolerance_New();
    bool setTolerance_Old();
};
