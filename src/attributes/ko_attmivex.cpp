/*
 * Registers the attribute class AttPV_Mivex with the kernel beneath its parent.
 */
#include "attributes/ko_attmivex.h"

#include "platform/kernel/runtime/memory.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(AttPV_Mivex, ATTRIB_MIVEX_GEOMETRIC, "AttPV_Mivex");
