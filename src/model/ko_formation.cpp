// The persisted formation: a sub-assembly's place.

#include "model/ko_formation.h"

#include "platform/kernel/runtime/memory.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(KO_FORMATION, ENTITY, "ko_formation");
