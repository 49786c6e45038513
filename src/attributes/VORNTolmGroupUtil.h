#pragma once

#include "platform/kernel/entities/collection.h"

// Questions and moves that concern all groups of an entity at once.
//
// `mode` says whose groups are meant: 0 those of the entity itself, 1 also those of its faces, edges and vertices, which
// come first, in this order. For any other mode, and for a null entity, the answer is false.
class VORNTolmGroupUtil {
public:
    VORNTolmGroupUtil() = delete;

    static bool GetGroups(ENTITY* entity, int mode, ENTITY_LIST& groups);           // added to the list, each once

    // Takes it out of every group and collection. `emptied` says what becomes of one that loses its last member thereby.
    static bool RemoveFromGroups(ENTITY* entity, int mode, collection_empty_behavior emptied);

    static bool IsVantriGroupType(ENTITY* group);                                   // a layer or a selection set
    static bool AreSameVantriGroups(ENTITY* first, ENTITY* second);                 // layers of one number, sets of one name
};
