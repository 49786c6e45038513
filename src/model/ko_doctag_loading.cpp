// What a framework document lists is sorted into bodies, points, layers and collections.

#include "model/ko_doctag.h"

#include <map>
#include <utility>

#include "foundation/array_algorithms.h"
#include "foundation/options.h"
#include "foundation/text.h"
#include "model/VORNTolmLayerUtil.h"
#include "model/entity_name.h"
#include "model/groups.h"
#include "model/ko_assembly.h"
#include "model/ko_bodyprocessor.h"
#include "model/ko_bodytag.h"
#include "model/ko_entitytag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

template <class T>
bool addUnlessNull(VORNDynamicArray<T*>& array, T* entity) {
    if (entity) array.add(entity);
    return entity != nullptr;
}

// Takes a copy: `out` may be the document's own list.
template <class List>
QEBIResult addAll(VORNDynamicArray<QEBGROUP*> groups, List& out) {
    for (QEBGROUP* const group : groups) out.add(group);
    return VORN_S_OK;
}

VORNDynamicArray<QEBGROUP*> groupsAmong(ENTITY_LIST const& entities) {
    VORNDynamicArray<QEBGROUP*> groups;
    for (ENTITY* const entity : entities)
        if (is_QEBGROUP(entity)) groups.add(static_cast<QEBGROUP*>(entity));
    return groups;
}

// Whether the entity is part of one that the list names too, and so goes out with that. Lumps, shells and loops don't.
bool isPartOfListed(ENTITY const* entity, ENTITY_LIST const& list) {
    for (ENTITY const* whole = entity->owner(); whole; whole = whole->owner())
        if (list.lookup(whole) >= 0 && Ko_BodyProcessor::IsEntityOfBodyType(whole)) return true;
    return false;
}

bool giveColour(ENTITY const* from, ENTITY* to) {
    std::pair<int, int> const kinds[] = {{get_ATTRIB_TSL_TYPE(), ATTRIB_COL_TYPE},
                                         {ATTRIB_ST_TYPE, ATTRIB_RGB_TYPE},
                                         {ATTRIB_RH_TYPE, ATTRIB_RENDER_TYPE}};
    for (auto const& [family, kind] : kinds)
        if (ATTRIB* const colour = find_attrib(from, family, kind)) {
            colour->copy_owner(to);
            return true;
        }
    return false;
}

bool giveLayer(ENTITY* from, ENTITY* to) {
    ENTITY_LIST groups;
    check_outcome(api_ct_return_groups(from, groups));
    for (ENTITY* const group : groups)
        if (Ko_AttribTransfer::isLayer(group)) return static_cast<QEBGROUP*>(group)->add_member(to);
    return false;
}

// A part shows the colour and the layer of what it belongs to, as far as it has none of its own. Its copy is alone.
void giveLooksOfOwners(ENTITY* piece, ENTITY* body) {
    ENTITY_LIST wires;
    check_outcome(api_get_wires(piece, wires));
    bool const bordersFaces = (is_EDGE(piece) || is_VERTEX(piece)) && wires.count() == 0; // which don't lend it theirs
    bool hasColour = bordersFaces, hasLayer = bordersFaces;
    for (ENTITY* whole = piece->owner(); whole && !(hasColour && hasLayer); whole = whole->owner()) {
        hasColour = hasColour || giveColour(whole, body);
        hasLayer = hasLayer || giveLayer(whole, body);
    }
}

// A body over a copy that stands where the original does, in the same layers and groups. Null when the kernel can't
// make one.
Ko_BodyTag* bodyOfCopy(ENTITY* piece) {
    Ko_BodyTag* body = nullptr;
    outcome const result = error_trap([&] {
        all_or_nothing([&] {
            ENTITY* copy = nullptr;
            check_outcome(copy_single_entity(piece, copy));
            joinGroupsOf(piece, copy);
            body = Ko_BodyProcessor::getBodyFromEntity(copy);
            detail::need(body);
            if (is_WIRE(copy)) copy_attrib(copy, body->getEntity()); // formats know no wires, but bodies of edges
            giveLooksOfOwners(piece, body->getEntity());
            check_outcome(api_apply_transf(body->getDef(), get_owner_transf(piece)));
        });
    });
    return result.ok() ? body : nullptr;
}

// Reads what tells the groups of a kind apart. False: the group has none, and stands for itself.
template <class Key>
using ReadKey = bool (*)(ENTITY* group, Key& key);

constexpr ReadKey<int> readId = Ko_AttribTransfer::getID;
constexpr ReadKey<VORNString> readLabel = Ko_AttribTransfer::getLabel;
bool readName(ENTITY* filter, VORNString& name) { return readLabel(filter, name) && !name.isEmpty(); }

template <class Key>
VORNDynamicArray<QEBGROUP*> groupsWith(ReadKey<Key> readKey, VORNDynamicArray<QEBGROUP*> const& groups) {
    VORNDynamicArray<QEBGROUP*> found;
    Key key{};
    for (QEBGROUP* const group : groups)
        if (readKey(group, key)) found.add(group);
    return found;
}

// A member that the new group refuses stays in the old one.
void moveMembers(QEBGROUP* from, QEBGROUP* to) {
    if (!from || !to || from == to) return;
    for (ENTITY* const member : ENTITY_LIST(from->members())) {
        api_block([&] {
            check_outcome(api_ct_remove_from_group(member, from));
            check_outcome(api_ct_add_to_group(member, to));
        });
    }
}

// Adds the groups to the known ones. One whose key is taken doesn't join: it gives its members to the first that has
// it.
template <class Key>
void takeIn(VORNDynamicArray<QEBGROUP*> const& groups, VORNDynamicArray<QEBGROUP*>& known, ReadKey<Key> readKey,
            bool givesMembers = true) {
    std::map<Key, QEBGROUP*> firstOf;
    Key key{};
    for (QEBGROUP* const group : known)
        if (readKey(group, key)) firstOf.emplace(key, group);
    for (QEBGROUP* const group : groups) {
        if (readKey(group, key)) {
            auto const [first, isNew] = firstOf.emplace(key, group);
            if (givesMembers) moveMembers(group, first->second);
            if (!isNew) continue;
        }
        known.add(group);
    }
}

} // namespace

// Loading.

// Faces, wires and edges that a host lists stay its own, and parts of their bodies if they have some: what goes out is
// a copy, which lives as long as the document holds it.
QEBIResult Ko_DocumentTag::GetBRepEntities() {
    ENTITY_LIST* native = nullptr;
    if (document_) document_->GetNativeEntityList(native);
    if (!native) return VORN_S_OK;

    ENTITY_LIST bodies, layers, filters, wcs, sets;
    SeparateBodiesAndNonBodies(*native, bodies, layers, filters, wcs, sets);
    takeIn(groupsAmong(layers), layers_, readId, false); // the members stay where the host has them
    takeIn(groupsAmong(filters), layerFilters_, readName, false);
    for (ENTITY* const entity : bodies) {
        if (is_KO_ASSEMBLY(entity)) AddAssembly(entity);
        if (isPartOfListed(entity, bodies)) continue;
        if (is_BODY(entity)) {
            solids_.add(Ko_BodyTag::ofEntity(entity));
        } else if (is_VERTEX(entity) && !entity->owner()) { // on loan: the sets that it is in know it by its address
            lentPoints_.add(entity);
            appendSolid(Ko_BodyProcessor::getBodyFromEntity(entity), false);
        } else if (Ko_BodyProcessor::IsEntityOfBodyType(entity)) {
            Ko_BodyTag* const body = bodyOfCopy(entity);
            if (body)
                disposal_.add(body->getEntity());
            else
                VORNWarningEvent::Fire("%s could not be made a body and is left out", ko_name_of(entity).c_str());
            appendSolid(body, false);
        }
    }
    return VORN_S_OK;
}

// The point stands for itself again, and the body that had it goes.
void Ko_DocumentTag::TakePointsBack() {
    for (ENTITY* const entity : std::exchange(lentPoints_, {})) {
        auto* const point = static_cast<VERTEX*>(entity);
        EDGE* const edge = point->dead() ? nullptr : point->edge();
        if (!edge) continue;
        absorb_all([&] {
            Ko_BodyTag* const body = bodyFromEntity(point);
            edge->set_start(nullptr);
            edge->set_end(nullptr);
            point->delete_edge(edge);
            if (body) body->getEntity()->lose();
        });
    }
}

void Ko_DocumentTag::SeparateBodiesAndNonBodies(ENTITY_LIST const& in, ENTITY_LIST& bodies, ENTITY_LIST& layers,
                                                ENTITY_LIST& filters, ENTITY_LIST& wcs, ENTITY_LIST& sets) {
    bool const freePoints = optionValue(Ko_OptionDoc::_exportFreePoints);
    ENTITY_LIST others;
    VORNTolmLayerUtil::SeperateLayersAndLayerFilters(in, others, layers, filters);
    for (ENTITY* const entity : others) {
        if (entity->dead()) continue;
        if (is_WCS(entity))
            wcs.add(entity);
        else if (Ko_AttribTransfer::isQEBCollection(entity))
            collections_.add(static_cast<QEBCOLLECTION*>(entity));
        else if (Ko_AttribTransfer::isSelectionSet(entity))
            sets.add(entity);
        else if (freePoints || !is_VERTEX(entity))
            bodies.add(entity);
    }
    if (!freePoints) return;
    ENTITY_LIST withOwned = others;
    add_owned_members(withOwned);
    for (int i = others.count(); i < withOwned.count(); ++i)
        if (is_VERTEX(withOwned[i])) bodies.add(withOwned[i]);
}

// Layers and layer filters.

bool Ko_DocumentTag::AddLayer(QEBGROUP* layer) { return addUnlessNull(layers_, layer); }
bool Ko_DocumentTag::AddLayerFilter(QEBGROUP* filter) { return addUnlessNull(layerFilters_, filter); }

bool Ko_DocumentTag::AddLayers(ENTITY_LIST const& layers) {
    takeIn(groupsAmong(layers), layers_, readId);
    return true;
}

bool Ko_DocumentTag::AddLayers(VORNDynamicArray<QEBGROUP*> const& layers) {
    takeIn(groupsWith(readId, layers), layers_, readId);
    return true;
}

bool Ko_DocumentTag::AddLayerFilters(ENTITY_LIST const& filters) { return AddLayerFilters(groupsAmong(filters)); }

bool Ko_DocumentTag::AddLayerFilters(VORNDynamicArray<QEBGROUP*> const& filters) {
    takeIn(groupsWith(readLabel, filters), layerFilters_, readName);
    return true;
}

void Ko_DocumentTag::moveEntitiesFromOneGroupToAnother(QEBGROUP* from, QEBGROUP* to) { moveMembers(from, to); }
bool Ko_DocumentTag::findGroupById(int id, QEBGROUP*& out) { return ::findGroupById(id, layers_, out); }
bool Ko_DocumentTag::findGroupByName(char const* name, QEBGROUP*& out) { return ::findGroupByName(name, layers_, out); }

int Ko_DocumentTag::GetNumberOfLayers() const { return layers_.count(); }
int Ko_DocumentTag::GetNumberOfLayerFilters() { return layerFilters_.count(); }
QEBGROUP* Ko_DocumentTag::GetLayerAt(int i) const { return elementAt(layers_, i); }
QEBGROUP* Ko_DocumentTag::GetLayerFilterAt(int i) { return elementAt(layerFilters_, i); }

QEBIResult Ko_DocumentTag::GetLayerVec(VORNDynamicArray<QEBGROUP*>& out) { return addAll(layers_, out); }
QEBIResult Ko_DocumentTag::GetLayerFilterVec(VORNDynamicArray<QEBGROUP*>& out) { return addAll(layerFilters_, out); }
QEBIResult Ko_DocumentTag::GetLayerEntityList(ENTITY_LIST& out) { return addAll(layers_, out); }
QEBIResult Ko_DocumentTag::GetLayerFilterEntityList(ENTITY_LIST& out) { return addAll(layerFilters_, out); }

void Ko_DocumentTag::ClearLayerAndLayerFilters() {
    layerAttributes_.Clear();
    layers_.clear();
    layerFilters_.clear();
}

// Collections.

bool Ko_DocumentTag::AppendCollection(QEBCOLLECTION* collection) { return addUnlessNull(collections_, collection); }
void Ko_DocumentTag::AddCollection(QEBCOLLECTION* collection) { collections_.add(collection); }
int Ko_DocumentTag::GetNumberOfCollections() const { return collections_.count(); }
QEBCOLLECTION* Ko_DocumentTag::GetCollectionAt(int i) const { return elementAt(collections_, i); }
