#pragma once

#include "platform/kernel/runtime/errors.h"

#include "foundation/export.h"

class ENTITY;

// For sibling libraries: what a kernel group is to the framework, in the kernel's own manner. The answer is 1 or 0, and the
// outcome fails when the entity has nothing to answer from.
VORN_TOLM_EXPORT outcome api_is_layer_entity(ENTITY* group, int& answer);
VORN_TOLM_EXPORT outcome api_is_layer_filter_entity(ENTITY* group, int& answer);
VORN_TOLM_EXPORT outcome api_is_selection_set_entity(ENTITY* group, int& answer);
VORN_TOLM_EXPORT outcome api_is_all_layer_filter(ENTITY* group, int& answer);       // untouched unless it is a layer filter

// Whether it is the current one of its kind.
VORN_TOLM_EXPORT outcome api_get_current(ENTITY* group, int& answer);
VORN_TOLM_EXPORT outcome api_set_current(ENTITY* group, int current);               // only 1 means yes
