#pragma once

#include "platform/kernel/entities/face.h"

#include "body_import/topology/VORNTolmEntityCatalogue.h"

// A source loop and its kernel loop.
class VORNTolmLoopPair : public VORNTolmPairOf<LOOP> {
public:
    using VORNTolmPairOf::VORNTolmPairOf;
    void initSecond() const;                                   // the coedges, as a closed ring
    void fixEntity() const;                                    // a degenerate loop: an edge without a curve on its vertex
};
using VORNTolmLoopCatalogue = VORNTolmCatalogueOf<VORNTolmLoopPair>;
