/*
 * Registers KO_ASSEMBLY with the kernel as an entity class directly under ENTITY.
 */
#include "PrivateInterfaces/ko_assembly.h"

#include "platform/kernel/runtime/memory.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(KO_ASSEMBLY, ENTITY, "ko_assembly");
