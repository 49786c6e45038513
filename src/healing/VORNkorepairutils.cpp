/*
 * Runs the standard repair on one body, or on each body that a repair walk over a container
 * visits.
 */
#include "healing/VORNkorepairutils.h"

#include "healing/ko_repairwalk.h"
#include "model/ko_bodytag.h"
#include "model/ko_cocoontag.h"

void VORNKoRepairUtils::postProcessHeal(Ko_CocoonTag* container) {
    Ko_RepairWalk::forEachBody(container, [](Ko_RepairWalk& visit) {
        if (visit.body()) postProcessHeal(visit.body());
    });
}

void VORNKoRepairUtils::postProcessHeal(Ko_BodyTag* body) { body->doStandardRepair(); }
