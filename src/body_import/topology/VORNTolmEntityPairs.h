#pragma once

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"

#include "body_import/topology/VORNTolmEntityCatalogue.h"

// What becomes of each kind of source entity, in the order in which a body grows.
//
// Whoever asks a creator for a face gets it with its loops, and these with their coedges. When all coedges are there, their edges
// are made, and with them the vertices. Linked like that, all get their geometry: faces, coedges, loops, then edges.

class VORNTolmFacePair : public VORNTolmPairOf<FACE> {
public:
    using VORNTolmPairOf::VORNTolmPairOf;
    void initSecond() const;                                   // the loops, in the source's order
    void fixEntity() const;                                    // surface, sense, traces and aliases
    void fixEntity2() const;                                   // last of all: turned round when it lies against its shell
};

class VORNTolmLoopPair : public VORNTolmPairOf<LOOP> {
public:
    using VORNTolmPairOf::VORNTolmPairOf;
    void initSecond() const;                                   // the coedges, as a closed ring
    void fixEntity() const;                                    // a degenerate loop: an edge without a curve on its vertex
};

// The loop links it to its neighbours, the edge to its partners.
class VORNTolmCoedgePair : public VORNTolmPairOf<COEDGE> {
public:
    using VORNTolmPairOf::VORNTolmPairOf;
    void initSecond() const;                                   // the sense
    void fixEntity() const;                                    // the parameter curve, by the default geometry importer
};

class VORNTolmEdgePair : public VORNTolmPairOf<EDGE> {
public:
    using VORNTolmPairOf::VORNTolmPairOf;
    void initSecond() const;                                   // the vertices, and the coedges as a ring of partners
    void fixEntity() const;                                    // curve and aliases, when the faces have their surfaces
};

// Complete as soon as it is made, but for its edges.
class VORNTolmVertexPair : public VORNTolmPairOf<VERTEX> {
public:
    using VORNTolmPairOf::VORNTolmPairOf;
    void initSecond() const;                                   // the point, in target units, and the aliases
};

using VORNTolmFaceCatalogue = VORNTolmCatalogueOf<VORNTolmFacePair>;
using VORNTolmLoopCatalogue = VORNTolmCatalogueOf<VORNTolmLoopPair>;
using VORNTolmCoedgeCatalogue = VORNTolmCatalogueOf<VORNTolmCoedgePair>;
using VORNTolmEdgeCatalogue = VORNTolmCatalogueOf<VORNTolmEdgePair>;
using VORNTolmVertexCatalogue = VORNTolmCatalogueOf<VORNTolmVertexPair>;

// For wires, too:

// Puts an edge between the vertices that its source names; an end stays empty where it names none.
void takeVertices(VORNTolmPairOf<EDGE> const& pair);
// Gives a vertex of any kind its point, in target units. False: there is no geometry to take it from.
bool placeVertex(VORNTolmPairOf<VERTEX> const& pair);
