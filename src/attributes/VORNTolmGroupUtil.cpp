#include "attributes/VORNTolmGroupUtil.h"

#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/queries.h"

namespace {

// Whose groups a mode means, the entity itself last. None: a null entity, or no such mode.
ENTITY_LIST meantBy(int mode, ENTITY* entity) {
    ENTITY_LIST meant;
    if (!entity || (mode != 0 && mode != 1)) return meant;
    if (mode == 1) {
        api_get_faces(entity, meant);
        api_get_edges(entity, meant);
        api_get_vertices(entity, meant);
    }
    meant.add(entity);
    return meant;
}

void takeOut(ENTITY* member, QEBCOLLECTION* collection, collection_empty_behavior emptied) {
    ENTITY_LIST alone;
    alone.add(member);
    collection_empty_behavior const own = collection->get_collection_empty_behavior();
    collection->set_collection_empty_behavior(emptied);
    api_remove_from_collection(alone, collection);
    if (!collection->dead()) collection->set_collection_empty_behavior(own);
}

bool areSameSelectionSets(ENTITY* first, ENTITY* second) {
    VORNString firstLabel, secondLabel;
    return Ko_AttribTransfer::isSelectionSet(first) && Ko_AttribTransfer::isSelectionSet(second) &&
           Ko_AttribTransfer::getLabel(first, firstLabel) && Ko_AttribTransfer::getLabel(second, secondLabel) &&
           !firstLabel.isEmpty() && firstLabel.equals(secondLabel);
}

bool areSameLayers(ENTITY* first, ENTITY* second) {
    int firstNumber = -1, secondNumber = -1;
    return Ko_AttribTransfer::isLayer(first) && Ko_AttribTransfer::isLayer(second) &&
           Ko_AttribTransfer::getID(first, firstNumber) && Ko_AttribTransfer::getID(second, secondNumber) &&
           firstNumber >= 0 && firstNumber == secondNumber;
}

} // namespace

bool VORNTolmGroupUtil::GetGroups(ENTITY* entity, int mode, ENTITY_LIST& groups) {
    ENTITY_LIST const members = meantBy(mode, entity);
    for (ENTITY* const member : members) api_ct_return_groups(member, groups);
    return members.count() != 0;
}

bool VORNTolmGroupUtil::RemoveFromGroups(ENTITY* entity, int mode, collection_empty_behavior emptied) {
    ENTITY_LIST const members = meantBy(mode, entity);
    for (ENTITY* const member : members) {
        ENTITY_LIST collections;
        api_return_collections(member, collections);
        for (ENTITY* const collection : collections) takeOut(member, static_cast<QEBCOLLECTION*>(collection), emptied);
    }
    return members.count() != 0;
}

bool VORNTolmGroupUtil::IsVantriGroupType(ENTITY* group) {
    return Ko_AttribTransfer::isSelectionSet(group) || Ko_AttribTransfer::isLayer(group);
}

bool VORNTolmGroupUtil::AreSameVantriGroups(ENTITY* first, ENTITY* second) {
    return areSameSelectionSets(first, second) || areSameLayers(first, second);
}
