#include "attributes/geometric_attribs.h"

#include "platform/kernel/runtime/memory.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(ATTRIB_MIVEX_GEOMETRIC, ATTRIB, "Attrib_Mivex_Geometric");
REGISTER_ENTITY_CLASS(AttPV_Mivex, ATTRIB_MIVEX_GEOMETRIC, "AttPV_Mivex");
