#pragma once

#include "platform/kernel/entities/edge.h"

#include "body_import/topology/VORNTolmEntityCatalogue.h"

// A source vertex and its kernel vertex. It is complete as soon as it is made, but for its edges.
class VORNTolmVertexPair : public VORNTolmPairOf<VERTEX> {
public:
    using VORNTolmPairOf::VORNTolmPairOf;
    void initSecond() const;                                   // the point, in target units, and the aliases
};
using VORNTolmVertexCatalogue = VORNTolmCatalogueOf<VORNTolmVertexPair>;

// Gives a vertex of any kind its point, in target units. False: there is no geometry to take it from.
bool placeVertex(VORNTolmPairOf<VERTEX> const& pair);
