#pragma once

#include "platform/kernel/entities/edge.h"

#include "body_import/topology/VORNTolmEntityCatalogue.h"

// A source edge and its kernel edge. Made when all coedges of the body are there.
class VORNTolmEdgePair : public VORNTolmPairOf<EDGE> {
public:
    using VORNTolmPairOf::VORNTolmPairOf;
    void initSecond() const;                                   // the vertices, and the coedges as a ring of partners
    void fixEntity() const;                                    // curve and aliases, when the faces have their surfaces
};
using VORNTolmEdgeCatalogue = VORNTolmCatalogueOf<VORNTolmEdgePair>;

// Puts an edge between the vertices that its source names; an end stays empty where it names none.
void takeVertices(VORNTolmPairOf<EDGE> const& pair);
