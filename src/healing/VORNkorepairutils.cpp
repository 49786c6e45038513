#include "healing/VORNkorepairutils.h"

// No source format has a pipeline of repairs: the bodies stay as they were imported.
void VORNKoRepairUtils::postProcessHeal(Ko_CocoonTag*) {}
