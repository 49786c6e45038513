#pragma once

#include "foundation/export.h"
#include "model/ko_cocoontag.h"

class COEDGE;
class Gk_ImportContext;
class WIRE;

// Helps sibling libraries to build wire bodies during an import: keeps the cocoon of the result alive, carries
// the import context, and ties coedges to their wire.
class VORN_TOLM_EXPORT Ko_WireBodyCntl {
public:
    Ko_WireBodyCntl(Ko_CocoonTag* cocoon, Gk_ImportContext* context);

    Ko_CocoonTagHandle getCocoon() const { return cocoon_; }
    Gk_ImportContext*  getImportContext() const { return context_; }
    Ko_BodyTag*        getBody() const;                        // the cocoon's first; null when it is empty

    // Gives the wire every coedge linked to `start`, as far as the first ones that have a wire.
    void connectWire(WIRE* wire, COEDGE* start);

private:
    Ko_CocoonTagHandle cocoon_;
    Gk_ImportContext*  context_;                               // not owned
};
