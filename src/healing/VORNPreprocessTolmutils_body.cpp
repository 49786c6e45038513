/*
 * Removes edges that have the same loop on both sides, from one body or from the solids of a
 * document whose entity is a BODY. The edges are gathered first and then cleaned away together in
 * one block.
 */
#include "foundation/progress.h"
#include "healing/VORNPreprocessTolmutils.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/walks.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/modelling/cleaning.h"
#include "platform/kernel/runtime/blocks.h"

using Utils = VORNPreprocessTolmUtils;

void Utils::PreProcessBody(Ko_BodyTag*) {}

// Steps

bool Utils::removeScarEdges(Ko_BodyTag* body) {
    Ko_TaskScope const task("RemoveScarEdges");
    ENTITY_LIST scars;
    if (body)
        for (ENTITY* const entity : found(api_get_edges, body->getDef())) {
            // A free border has no partner and a wire edge no loop, so both stay.
            COEDGE const* const side = static_cast<EDGE*>(entity)->coedge();
            if (side && side->loop() && side->partner() && side->partner()->loop() == side->loop()) scars.add(entity);
        }
    if (scars.count() == 0) return false;
    api_block([&] {
        // The mark forbids the kernel to merge the edge away, so it must go before the cleaning.
        for (ENTITY* const edge : scars)
            if (ATTRIB* const mark = find_attrib(edge, ATTRIB_ST_TYPE, NO_MERGE_ATTRIB_TYPE)) mark->lose();
        check_outcome(api_clean_list_of_entities(scars));
    });
    return true;
}

bool Utils::removeScarEdges(Ko_DocumentTag* document) {
    bool hadScars = false;
    if (document)
        for (Ko_BodyTag* const body : document->GetSolids())
            if (body && is_BODY(body->getEntity()) && removeScarEdges(body)) hadScars = true;
    return hadScars;
}
