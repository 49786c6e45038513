#pragma once

#include "platform/kernel/entities/edge.h"

#include "body_import/topology/VORNTolmEntityCatalogue.h"

// A source edge of a wire and its kernel edge, with one coedge that runs along it.
class VORNTolmWEdgePair : public VORNTolmPairOf<EDGE> {
public:
    using VORNTolmPairOf::VORNTolmPairOf;
    void initSecond() const;                                   // vertices and aliases
    void fixEntity() const;                                    // curve and coedge
};
using VORNTolmWEdgeCatalogue = VORNTolmCatalogueOf<VORNTolmWEdgePair>;
