#pragma once

#include "platform/kernel/entities/face.h"

#include "body_import/topology/VORNTolmEntityCatalogue.h"

// A source face and its kernel face.
class VORNTolmFacePair : public VORNTolmPairOf<FACE> {
public:
    using VORNTolmPairOf::VORNTolmPairOf;
    void initSecond() const;                                   // the loops, in the source's order
    void fixEntity() const;                                    // surface, sense, traces and aliases
    void fixEntity2() const;                                   // last of all: turned round when it lies against its shell
};
using VORNTolmFaceCatalogue = VORNTolmCatalogueOf<VORNTolmFacePair>;
