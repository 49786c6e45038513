// Healing all bodies of a container.

#include "healing/pipelines/VORNkorepairutils.h"
#include "healing/pipelines/ko_repairwalk.h"
#include "model/ko_bodytag.h"
#include "model/ko_cocoontag.h"

void Ko_CocoonTag::doStandardRepair() {
    Ko_RepairWalk::forEachBody(this, [](Ko_RepairWalk& visit) {
        // A visit may come without a body.
        if (visit.body()) visit.body()->doStandardRepair();
    });
}

// Takes the way through postProcessHeal, which also ends in doStandardRepair for each body.
void Ko_CocoonTag::doRepair() { VORNKoRepairUtils::postProcessHeal(this); }
