/*
 * Declares the calls for membership in groups and collections and for named values on entities.
 * Results come back through reference parameters, and the outcome tells only how the call went.
 * The lists given for results are added to, so a caller who wants these results alone passes an
 * empty one.
 */
#pragma once

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/entities/collection.h"

#pragma GCC visibility push(default)

// Groups and their members know each other; membership goes with copies, pieces and survivors of an entity. Lists are
// snapshots in order of joining, so members may be moved while one is walked.
outcome api_ct_add_to_group      (ENTITY*, QEBGROUP*, TolmOptions const* = nullptr);
outcome api_ct_remove_from_group (ENTITY*, QEBGROUP*, TolmOptions const* = nullptr);
outcome api_ct_lose_group        (QEBGROUP*, TolmOptions const* = nullptr);            // the members stay
outcome api_ct_return_ents       (QEBGROUP*, ENTITY_LIST& members, TolmOptions const* = nullptr);
outcome api_ct_return_groups     (ENTITY*, ENTITY_LIST& groups, TolmOptions const* = nullptr);
outcome api_return_collections   (ENTITY*, ENTITY_LIST& collections, TolmOptions const* = nullptr);
outcome api_add_to_collection    (ENTITY_LIST& members, QEBCOLLECTION*, TolmOptions const* = nullptr);
// One entity that cannot be taken out fails the call, unlike one that cannot be added above.
outcome api_remove_from_collection(ENTITY_LIST& members, QEBCOLLECTION*, TolmOptions const* = nullptr);

// Set `found` to null before the call: it is left alone when there is no such attribute.
outcome api_find_named_attribute(ENTITY*, char const* name, ATTRIB_GEN_NAME*& found, TolmOptions const* = nullptr);
// The type of the value picks the kind of attribute: 1 makes an integer, 1.0 a real, "1" a string.
outcome api_add_generic_named_attribute(ENTITY*, char const* name, int value, split_action, merge_action, trans_action, copy_action, TolmOptions const* = nullptr);
outcome api_add_generic_named_attribute(ENTITY*, char const* name, double value, split_action, merge_action, trans_action, copy_action, TolmOptions const* = nullptr);
outcome api_add_generic_named_attribute(ENTITY*, char const* name, char const* value, split_action, merge_action, trans_action, copy_action, TolmOptions const* = nullptr);
// Takes away all of that name, and succeeds when there is none.
outcome api_remove_generic_named_attribute(ENTITY*, char const* name, TolmOptions const* = nullptr);

#pragma GCC visibility pop
