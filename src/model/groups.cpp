#include "model/groups.h"

#include <algorithm>

#include "foundation/text.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/modelling/editing.h"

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
    return findGroup(groups, found, [wanted = VORNString(name)](QEBGROUP* group) {
        VORNString label;
        return Ko_AttribTransfer::getLabel(group, label) && !label.isEmpty() && label == wanted;
    });
}

bool findGroupById(int id, VORNDynamicArray<QEBGROUP*>& groups, QEBGROUP*& found) {
    return findGroup(groups, found, [id](QEBGROUP* group) {
        int own = 0;
        return Ko_AttribTransfer::getID(group, own) && own == id;
    });
}

QEBIResult DeleteEntityListProperly(ENTITY_LIST& entities) {
    ENTITY_LIST doomed;
    for (ENTITY* const entity : entities) {
        if (is_QEBGROUP(entity)) continue;
        Ko_DocumentTag::ReleaseCache(Ko_BodyTag::ofEntity(entity));
        doomed.add(entity);
    }
    api_del_entity_list(doomed);
    return VORN_S_OK;
}
