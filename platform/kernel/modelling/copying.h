#pragma once

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

// Copies share nothing with the original; they lie in copies of its groups.
outcome api_copy_body  (BODY*, BODY*& copy, TolmOptions const* = nullptr);
outcome api_copy_entity(ENTITY*, ENTITY*& copy, TolmOptions const* = nullptr);
outcome copy_single_entity(ENTITY*, ENTITY*& copy, TolmOptions const* = nullptr);   // without what it hangs on, and without groups

// A body takes the transform into its placement; anything else moves itself.
outcome api_apply_transf(ENTITY*, QEBtransf const&, TolmOptions const* = nullptr);
// The shape stays where it is in space; the body is left with the new placement, null for none.
outcome api_change_body_trans(BODY*, TRANSFORM* now, int = 0, TolmOptions const* = nullptr);
outcome api_flatten_body(BODY*, TolmOptions const* = nullptr);         // api_change_body_trans(body, null)

#pragma GCC visibility pop
