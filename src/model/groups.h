#pragma once

#include "platform/framework/base/result.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class BODY;
class ENTITY;
class ENTITY_LIST;
class QEBGROUP;
class VORNStandIns;

// The first group with this label or ID. False: there is none, and `found` stays as it is.
VORN_TOLM_EXPORT bool findGroupByName(char const* name, VORNDynamicArray<QEBGROUP*>& groups, QEBGROUP*& found);
VORN_TOLM_EXPORT bool findGroupById(int id, VORNDynamicArray<QEBGROUP*>& groups, QEBGROUP*& found);

// Deletes the entities of the list, all but its groups. The list itself stays as it is. Always 0.
VORN_TOLM_EXPORT QEBIResult DeleteEntityListProperly(ENTITY_LIST& entities);

// The copy joins the layers, groups and sets of its original. These two raise kernel errors.
VORN_TOLM_EXPORT void joinGroupsOf(ENTITY* original, ENTITY* copy);
// A copy that lies in the groups of its original, as its faces, edges and vertices do in those of theirs. `standIns`: it and
// they are to pass for those.
VORN_TOLM_EXPORT BODY* copyInItsGroups(BODY* original, VORNStandIns* standIns = nullptr);
