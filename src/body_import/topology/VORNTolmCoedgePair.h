#pragma once

#include "platform/kernel/entities/edge.h"

#include "body_import/topology/VORNTolmEntityCatalogue.h"

// A source coedge and its kernel coedge. The loop links it to its neighbours, the edge to its partners.
class VORNTolmCoedgePair : public VORNTolmPairOf<COEDGE> {
public:
    using VORNTolmPairOf::VORNTolmPairOf;
    void initSecond() const;                                   // the sense
    void fixEntity() const;                                    // the parameter curve, by the default geometry importer
};
using VORNTolmCoedgeCatalogue = VORNTolmCatalogueOf<VORNTolmCoedgePair>;
