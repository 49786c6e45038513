/*
 * Keeps one group for each selection set name, layer number and layer filter name. Learn registers
 * groups that stay where they are; TakeFrom merges each group of a part into its match or adopts
 * it into owner_; HandOverTo comes last and passes the collected groups to the target. Matches are
 * found through byKey_, so Learn has to run before TakeFrom if its groups are to be the ones that
 * remain.
 */
#include "assembly/shared_groups.h"

#include "platform/kernel/entities/collection.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using Transfer = Ko_AttribTransfer;

bool isShared(ENTITY* entity) {
    // The class is tested first, because callers cast to QEBGROUP on the strength of this answer.
    return is_QEBGROUP(entity) &&
           (Transfer::isSelectionSet(entity) || Transfer::isLayer(entity) || Transfer::isLayerFilter(entity));
}

} // namespace

// Filters without a name are one.
std::vector<SharedGroups::Key> SharedGroups::KeysOf(ENTITY* group) {
    // A group of several kinds gets a key for each. Layer 3 has the key LayerGroup with "3"; a set
    // without a name or a layer without a number from 0 up adds none.
    std::vector<Key> keys;
    VORNString name;
    int number = -1;
    Transfer::getLabel(group, name);
    if (Transfer::isSelectionSet(group) && !name.isEmpty()) keys.emplace_back(Transfer::SelectionSetGroup, name.wide());
    if (Transfer::isLayer(group) && Transfer::getID(group, number) && number >= 0)
        keys.emplace_back(Transfer::LayerGroup, std::to_wstring(number));
    if (Transfer::isLayerFilter(group)) keys.emplace_back(Transfer::LayerFilterGroup, name.wide());
    return keys;
}

void SharedGroups::Learn(ENTITY_LIST const& entities) {
    for (ENTITY* const entity : entities)
        if (isShared(entity)) Add(static_cast<QEBGROUP*>(entity));
}

// The first living one of a name or number stands for all that follow.
void SharedGroups::Add(QEBGROUP* group) {
    if (Transfer::isSelectionSet(group)) selectionSets_.add(group);
    if (Transfer::isLayer(group)) layers_.add(group);
    if (Transfer::isLayerFilter(group)) filters_.add(group);
    // A new key starts with a null pointer, which the group fills; a dead group gives up its place
    // too.
    for (Key const& key : KeysOf(group))
        if (QEBGROUP*& first = byKey_[key]; !first || first->dead()) first = group;
}

QEBGROUP* SharedGroups::FindMatch(ENTITY* group) const {
    for (Key const& key : KeysOf(group))
        if (auto const found = byKey_.find(key); found != byKey_.end() && !found->second->dead()) return found->second;
    return nullptr;
}

void SharedGroups::TakeFrom(VORNTolmDocument& part) {
    ENTITY_LIST* listed = nullptr;
    if (!part.GetNativeEntityList(listed).IsSuccess()) return;
    // Walks a copy of the list, since the loop removes groups from the part as it goes.
    for (ENTITY* const entity : ENTITY_LIST(*listed)) {
        if (entity->dead() || !isShared(entity)) continue;
        auto* const group = static_cast<QEBGROUP*>(entity);
        QEBGROUP* const known = FindMatch(group);
        // A group that is its own match is already registered and only leaves the part. One
        // without a match, or whose merge failed, is adopted.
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
                   // Filters that held the group get its match before the group is lost, or they
                   // would no longer cover its members.
                   for (ENTITY* const filter : filters) static_cast<QEBCOLLECTION*>(filter)->add_member(into);
                   check_outcome(api_ct_lose_group(group));
               });
           })
        .ok();
}

void SharedGroups::HandOverTo(VORNTolmDocument& target) {
    FillFilterOfAllLayers();
    for (ENTITY_LIST* const groups : {&selectionSets_, &layers_, &filters_}) target.TakeIn(*groups);
}

// Each part knew its own layers alone.
void SharedGroups::FillFilterOfAllLayers() {
    for (ENTITY* const filter : filters_) {
        int type = -1;
        // Ends at the first living filter of type 0; later ones stay as they are.
        if (filter->dead() || !Transfer::getLayerFilterType(filter, type) || type != 0) continue;
        for (ENTITY* const layer : layers_) api_ct_add_to_group(layer, static_cast<QEBGROUP*>(filter));
        return;
    }
}
