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
    void initSecond() const;                                   // the point, in target units
    void fixEntity() const;                                    // the order of the ring, when all edges are in it

    static void TakeEdge(EDGE* edge);                          // into the rings at its ends, as soon as it has its coedge
    static void TakeEdgeAlone(EDGE* edge);                     // in place of it, when every edge is to be a wire of its own
};
using VORNTolmWVertexCatalogue = VORNTolmCatalogueOf<VORNTolmWVertexPair>;

// A source edge of a wire and its kernel edge, with one coedge that runs along it.
class VORNTolmWEdgePair : public VORNTolmPairOf<EDGE> {
public:
    using VORNTolmPairOf::VORNTolmPairOf;
    void initSecond() const;                                   // vertices and aliases
    void fixEntity() const;                                    // curve and coedge
};
using VORNTolmWEdgeCatalogue = VORNTolmCatalogueOf<VORNTolmWEdgePair>;
