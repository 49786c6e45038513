// The persisted part: bodies and their place.

#include "model/ko_part.h"

#include "platform/kernel/runtime/memory.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(KO_PART, ENTITY, "ko_part");
