#pragma once

#include "platform/kernel/entities/edge.h"

#include "body_import/topology/VORNTolmEntityCatalogue.h"

// A source edge and its kernel edge. Made when all coedges of the body are there.
class VORNTolmEdgePair : public VORNTolmPairOf<EDGE> {
public:
    using VORNTolmPairOf::VORNTolmPairOf;
    void initSecond() override;                                // the vertices, and the coedges as a ring of partners
    void fixEntity() const override;                           // curve and aliases, when the faces have their surfaces
};
using VORNTolmEdgeCatalogue = VORNTolmCatalogueOf<VORNTolmEdgePair>;

// An edge between two faces whose curve is a B-spline: the curve becomes the exact intersection of both surfaces where the
// kernel can make that, and both coedges get parameter curves to match. Any other edge stays as it is.
void rebuildIntersectionCurve(EDGE* edge);
