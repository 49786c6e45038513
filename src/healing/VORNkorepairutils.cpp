#include "healing/VORNkorepairutils.h"

#include "model/ko_bodytag.h"
#include "model/ko_cocoontag.h"

void VORNKoRepairUtils::postProcessHeal(Ko_CocoonTag* container) { container->doStandardRepair(); }

void VORNKoRepairUtils::postProcessHeal(Ko_BodyTag* body) { body->doStandardRepair(); }
