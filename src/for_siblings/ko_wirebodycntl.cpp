/*
 * Hands out the first body of a cocoon, and spreads a wire over linked coedges with a stack
 * instead of recursion.
 */
#include "for_siblings/ko_wirebodycntl.h"

#include <vector>

#include "platform/kernel/entities/edge.h"

Ko_WireBodyCntl::Ko_WireBodyCntl(Ko_CocoonTag* cocoon, Gk_ImportContext* context)
    : cocoon_(cocoon), context_(context) {}

Ko_BodyTag* Ko_WireBodyCntl::getBody() const {
    if (!cocoon_.IsValid()) return nullptr;
    auto const& bodies = cocoon_->getSolids();
    return bodies.count() > 0 ? bodies[0] : nullptr;
}

void Ko_WireBodyCntl::connectWire(WIRE* wire, COEDGE* start) {
    if (!wire) return; // nothing would tell the coedges that were visited from the others
    std::vector<COEDGE*> open{start};
    while (!open.empty()) {
        COEDGE* const coedge = open.back();
        open.pop_back();
        // The wire set below marks a coedge as visited, which ends the walk on a closed ring.
        if (!coedge || coedge->wire()) continue;
        coedge->set_wire(wire, 1);
        open.push_back(coedge->previous());
        open.push_back(coedge->next());
    }
}
