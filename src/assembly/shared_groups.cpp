#include "assembly/shared_groups.h"

#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

bool isShared(ENTITY* entity) {
    return is_QEBGROUP(entity) && (Ko_AttribTransfer::isSelectionSet(entity) || Ko_AttribTransfer::isLayer(entity));
}

std::wstring nameOf(ENTITY* group) {
    VORNString name;
    return Ko_AttribTransfer::isSelectionSet(group) && Ko_AttribTransfer::getLabel(group, name) ? name.wide()
                                                                                                : std::wstring();
}

int numberOf(ENTITY* group) {
    int number = -1;
    return Ko_AttribTransfer::isLayer(group) && Ko_AttribTransfer::getID(group, number) ? number : -1;
}

template <class Map>
QEBGROUP* find(Map const& groups, typename Map::key_type const& key) {
    auto const found = groups.find(key);
    return found == groups.end() || found->second->dead() ? nullptr : found->second;
}

// The first living one of a number or name stands for all that follow.
template <class Map>
void enter(Map& groups, typename Map::key_type const& key, QEBGROUP* group) {
    if (!find(groups, key)) groups.insert_or_assign(key, group);
}

} // namespace

void SharedGroups::Learn(ENTITY_LIST const& entities) {
    for (ENTITY* const entity : entities)
        if (isShared(entity)) Add(static_cast<QEBGROUP*>(entity));
}

void SharedGroups::Add(QEBGROUP* group) {
    if (Ko_AttribTransfer::isSelectionSet(group)) selectionSets_.add(group);
    if (Ko_AttribTransfer::isLayer(group)) layers_.add(group);
    if (std::wstring const name = nameOf(group); !name.empty()) enter(byName_, name, group);
    if (int const number = numberOf(group); number >= 0) enter(byNumber_, number, group);
}

QEBGROUP* SharedGroups::FindMatch(ENTITY* group) const {
    QEBGROUP* const named = find(byName_, nameOf(group));
    return named ? named : find(byNumber_, numberOf(group));
}

void SharedGroups::TakeFrom(VORNTolmDocument& part) {
    ENTITY_LIST* listed = nullptr;
    if (!part.GetNativeEntityList(listed).IsSuccess()) return;
    for (ENTITY* const entity : ENTITY_LIST(*listed)) {
        if (entity->dead() || !isShared(entity)) continue;
        auto* const group = static_cast<QEBGROUP*>(entity);
        QEBGROUP* const known = FindMatch(group);
        if (known != group && (!known || !Merge(group, known))) {
            ENTITY_LIST alone;
            alone.add(group);
            owner_->AppendNativeEntityList(&alone);
            Add(group);
        }
        part.RemoveEntity(group);
    }
}

bool SharedGroups::Merge(QEBGROUP* group, QEBGROUP* into) {
    return api_block([&] {
               all_or_nothing([&] {
                   ENTITY_LIST members = group->members(), filters;
                   check_outcome(api_add_to_collection(members, into));
                   check_outcome(api_return_collections(group, filters));
                   for (ENTITY* const filter : filters) static_cast<QEBCOLLECTION*>(filter)->add_member(into);
                   check_outcome(api_ct_lose_group(group));
               });
           })
        .ok();
}

void SharedGroups::HandOverTo(VORNTolmDocument& target) {
    for (ENTITY_LIST* const groups : {&selectionSets_, &layers_}) target.AppendNativeEntityList(groups);
}
