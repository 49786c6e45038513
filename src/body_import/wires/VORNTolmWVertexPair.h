#pragma once

#include "platform/kernel/entities/edge.h"

#include "body_import/topology/VORNTolmEntityCatalogue.h"

// A source vertex of a wire and its kernel vertex.
//
// The coedges that meet there form a ring, in the order in which the source lists their edges: a coedge's link at
// the vertex, next where it ends and previous where it starts, leads to the following one.
class VORNTolmWVertexPair : public VORNTolmPairOf<VERTEX> {
public:
    using VORNTolmPairOf::VORNTolmPairOf;
    void initSecond() override;                                // the point, in target units
    void fixEntity() const override;                           // the ring, when all edges have their coedges
    void FixForSingleEdgeWires() const;                        // in its place, when every edge is to be a wire of its own

    // Afterwards, for every edge: a source may name an edge's vertices and not list the edge there.
    static void FixUnlisted(EDGE* edge, bool connect);
};
using VORNTolmWVertexCatalogue = VORNTolmCatalogueOf<VORNTolmWVertexPair>;
