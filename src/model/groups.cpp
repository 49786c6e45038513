/*
 * Finds groups by label or ID, deletes lists of entities but spares the groups among them, and
 * copies bodies so that the copies join the collections of their originals. Both searches run
 * through one template and differ only in their test. The body copy calls joinGroupsOf for the
 * body and then for each of its faces, edges and vertices.
 */
#include "model/groups.h"

#include <algorithm>

#include "foundation/text.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/documents/stand_ins.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/copy.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/queries.h"

namespace {

template <class Matches>
bool findGroup(VORNDynamicArray<QEBGROUP*>& groups, QEBGROUP*& found, Matches matches) {
    QEBGROUP* const* const group = std::find_if(groups.begin(), groups.end(), matches);
    if (group == groups.end()) return false;
    found = *group;
    return true;
}

} // namespace

bool findGroupByName(char const* name, VORNDynamicArray<QEBGROUP*>& groups, QEBGROUP*& found) {
    // An empty label never matches, so a search for an empty name finds nothing.
    return findGroup(groups, found, [wanted = VORNString(name)](QEBGROUP* group) {
        VORNString label;
        return Ko_AttribTransfer::getLabel(group, label) && !label.isEmpty() && label == wanted;
    });
}

bool findGroupById(int id, VORNDynamicArray<QEBGROUP*>& groups, QEBGROUP*& found) {
    return findGroup(groups, found, [id](QEBGROUP* group) {
        int own = 0;
        // getID has to succeed first: a group without an ID would otherwise pass for ID 0.
        return Ko_AttribTransfer::getID(group, own) && own == id;
    });
}

QEBIResult DeleteEntityListProperly(ENTITY_LIST& entities) {
    ENTITY_LIST doomed;
    for (ENTITY* const entity : entities) {
        if (is_QEBGROUP(entity)) continue;
        // The cached record is released while the entity still exists, as in Ko_BodyTag::release.
        Ko_DocumentTag::ReleaseCache(Ko_BodyTag::ofEntity(entity));
        doomed.add(entity);
    }
    api_del_entity_list(doomed);
    return VORN_S_OK;
}

void joinGroupsOf(ENTITY* original, ENTITY* copy) {
    ENTITY_LIST groups;
    check_outcome(api_return_collections(original, groups));
    for (ENTITY* const each : groups) static_cast<QEBCOLLECTION*>(each)->add_member(copy);
}

BODY* copyInItsGroups(BODY* original, VORNStandIns* standIns) {
    ENTITY_LIST originals, copies;
    // The body goes in first, so that copies[0] is its copy, which the return relies on.
    originals.add(original);
    get_faces(original, originals);
    get_edges(original, originals);
    get_vertices(original, originals);
    copy_entities(originals, copies, scan_copy_alone);
    for (int i = 0; i < originals.count(); ++i) {
        // Originals and copies are matched by index alone: nothing may be added to or taken from
        // either list before this loop.
        joinGroupsOf(originals[i], copies[i]);
        if (standIns)
            standIns->Add(copies[i], originals[i]);
        else
            VORNStandIns::Inherit(originals[i], copies[i]);
    }
    return static_cast<BODY*>(copies[0]);
}
