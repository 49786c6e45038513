// What one placed component gives its entities: place, looks, layers, sets and aliases.

#include "assembly/VORNFlatTolmAssemblyImporter.h"

#include <optional>

#include "assembly/aliases.h"
#include "assembly/placement.h"
#include "attributes/VORNFlatTolmAssemblyAttribTransfer.h"
#include "attributes/VORNTolmGroupUtil.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "foundation/product_data.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/blocks.h"

// What the source says of one component, asked once for all that it places.
struct VORNFlatTolmAssemblyImporter::Placement {
    Placement(VORNAssemblyExporter& source, VORNIdentifier& component, double unitFactor);

    // A reference, so the caller's identifier has to outlive the placement.
    VORNIdentifier& component;
    std::optional<QEBtransf> where; // none: nothing can stand there
    bool copy = true, isSubAssembly = false;

    VORNString name;     // "Bolt"
    VORNString bodyName; // "Bolt#M8"; the first root component keeps to the short one
    VORNAttributeExporter* attributes = nullptr;
    VORNIdentifier rootDefinition; // it publishes names as well; empty for the first root component
    std::optional<rgb_color> colour;
    bool isShown = true;

    VORNHashMap<ENTITY*, ENTITY*> bodies; // of the definition, and who stands for them; null where the kernel failed

    void describe(ENTITY* standIn) const;

private:
    void readNames(VORNAssemblyExporter& source);
    void readLooks();
};

VORNFlatTolmAssemblyImporter::Placement::Placement(VORNAssemblyExporter& source, VORNIdentifier& component,
                                                   double unitFactor)
    : component(component) {
    double twelve[12] = {}, scale = 1.0;
    bool const isKnown = source.GetComponentTransform(component, twelve, scale).IsSuccess();
    // A component whose transform can't be read is still placed, unmoved. The separate array keeps
    // out whatever the failed call may have left in `twelve`.
    double const unknown[12] = {}; // reads as the identity
    where = isKnown ? ko_placement({twelve, scale}, unitFactor) : ko_placement({unknown, 1.0}, unitFactor);
    source.GetAttributeExporter(attributes);
    readNames(source);
    // Without an exporter or with the option off, colour stays empty and isShown true, and
    // describe then leaves the looks of the definition as they are.
    if (attributes && optionValue(Ko_OptionDoc::TransferAttribute)) readLooks();
}

void VORNFlatTolmAssemblyImporter::Placement::readNames(VORNAssemblyExporter& source) {
    source.GetComponentName(component, name);
    bodyName = name;
    VORNIdentifier root, definition;
    source.GetRootComponentAt(0, root);
    // Leaves rootDefinition invalid, so describe attaches one set of aliases here and not two.
    if (root == component) return;
    source.GetComponentDefinition(root, rootDefinition);
    source.GetComponentDefinition(component, definition);
    VORNString definitionName;
    source.GetDefinitionName(definition, definitionName);
    // Both names are needed: with one of them empty the result would be "#M8" or "Bolt#".
    if (!name.isEmpty() && !definitionName.isEmpty()) bodyName.append(L'#').append(definitionName);
}

void VORNFlatTolmAssemblyImporter::Placement::readLooks() {
    double rgba[4] = {};
    bool shown = true;
    // Any answer but a plain VORN_S_OK leaves the colour unset, and the body keeps its translated
    // one. The fourth value is not used.
    if (attributes->GetColor(component, rgba) == VORN_S_OK) colour = rgb_color(rgba[0], rgba[1], rgba[2]);
    if (attributes->GetShow(component, shown) == VORN_S_OK) isShown = shown;
}

namespace {

// A translated body repeats its colour on its parts, and these would go on showing it. Those of another colour keep
// theirs.
void paint(ENTITY* body, rgb_color const& colour) {
    rgb_color before, own;
    ENTITY_LIST parts;
    // The old colour has to be read before the body gets the new one, as it tells which parts
    // merely repeat it. With a red body, one red face, one blue face and a green component, the
    // red face turns green and the blue one stays. A body without a colour has nothing to repeat,
    // so the list stays empty.
    if (Ko_AttribTransfer::getColor(body, before))
        for (auto* const find : {api_get_lumps, api_get_faces, api_get_loops, api_get_edges, api_get_vertices})
            find(body, parts, 0, nullptr);
    for (ENTITY* const part : parts)
        if (Ko_AttribTransfer::getColor(part, own) && own == before)
            Ko_AttribTransfer::setColor(part, colour, true, true);
    Ko_AttribTransfer::setColor(body, colour, true, true);
}

} // namespace

void VORNFlatTolmAssemblyImporter::Placement::describe(ENTITY* standIn) const {
    bool const isBody = is_BODY(standIn);
    // Whatever comes here gets a name, the long one if it is a body. Colour, visibility and
    // aliases are for bodies alone.
    VORNFlatTolmAssemblyAttribTransfer::SetInstanceName(standIn, isBody ? bodyName : name, isSubAssembly);
    if (!isBody) return;
    if (colour) paint(standIn, *colour);
    // A shown component changes nothing here, so a body that is hidden in its definition is not
    // made visible by it.
    if (!isShown) Ko_AttribTransfer::setShow(standIn, false);
    ko_contain([&] {
        AttachAliases(attributes, component, component, standIn);
        if (rootDefinition.IsValid()) AttachAliases(attributes, component, rootDefinition, standIn);
    });
}

namespace {

// The points of a set go where it goes.
bool isPointSet(ENTITY* entity) {
    if (!is_QEBGROUP(entity)) return false;
    auto const* const group = static_cast<QEBGROUP*>(entity);
    // The loop returns in its first round, so the first member decides for the whole group: it
    // must be a vertex that the group owns. An empty group falls through to false.
    for (ENTITY* const first : group->members()) return is_VERTEX(first) && group->owns(first);
    return false;
}

bool hasPlace(ENTITY* entity) { return is_BODY(entity) || is_WCS(entity) || is_VERTEX(entity) || isPointSet(entity); }

bool isCutFeature(ENTITY* entity) {
    Ko_AttribTransfer::VORNTolmGroupType type{};
    return Ko_AttribTransfer::isQEBCollection(entity) && Ko_AttribTransfer::getGroupType(entity, type) &&
           type == Ko_AttribTransfer::CutFeatureGroup;
}

// First in, then out: whom the kernel can't move stays where he is.
void moveMembers(ENTITY* from, QEBGROUP* into) {
    auto* const group = static_cast<QEBGROUP*>(from);
    // Without this, members of a group moved into itself would be added and at once removed again.
    if (group == into) return;
    // The members are listed before the loop, because the loop changes the membership it would
    // otherwise walk over.
    ENTITY_LIST members;
    api_ct_return_ents(group, members);
    for (ENTITY* const member : members)
        if (api_ct_add_to_group(member, into).ok()) api_ct_remove_from_group(member, group);
}

// Of a definition's entities all have been used now, but for these.
void warnOfGroups(ENTITY_LIST const& entities, char const* component) {
    int left = 0;
    // Cut features are collections too, but PlaceEntity does place them, so they don't count as
    // left out.
    for (ENTITY* const entity : entities) left += Ko_AttribTransfer::isQEBCollection(entity) && !isCutFeature(entity);
    if (left == 0) return;
    VORNWarningEvent::Fire("%d groups or notes of the component \"%s\" were left out: assemblies keep none", left,
                           component);
}

void tellHost(ENTITY_LIST const& placed, VORNIdentifier const& component, VORNAssemblyExporter& source,
              bool isSubAssembly) {
    VORNString none, name;
    if (!VORNTolmProductDataCallback_fct || !source.GetComponentName(component, name).IsSuccess()) return;
    ENTITY_LIST bodies;
    for (ENTITY* const entity : placed)
        if (is_BODY(entity)) bodies.add(entity);
    // The component's name goes into the third string here, while TellHostOf gives a definition's
    // name in the first. The list of bodies is local and ends with this function, so the host
    // can't keep its address.
    VORNTolmProductDataCallbackWrapper(&bodies, none, none, name, isSubAssembly);
}

} // namespace

// Reads the component's data once into a Placement, then sends the definition's live entities one
// by one through PlaceEntity and gathers what stands for them in `placed`. The answer is VORN_S_OK
// if nothing is missing, VORN_S_PARTIAL if something is missing but `placed` isn't empty, and
// otherwise VORN_E_FAIL.
QEBIResult VORNFlatTolmAssemblyImporter::GetComponentEntities(VORNDocumentHandle definition, VORNIdentifier& component,
                                                              VORNAssemblyExporter* exporter, bool copy,
                                                              VORNMorph3D const& unitMorph, ENTITY_LIST& placed,
                                                              bool isSubAssembly) {
    ENTITY_LIST* native = nullptr;
    if (!definition.IsValid() || !exporter) return VORN_E_FAIL;
    if (!definition->GetNativeData(native, "").IsSuccess() || !native) return VORN_E_FAIL;
    Placement placement(*exporter, component, unitMorph.scaleFactor());
    placement.copy = copy;
    placement.isSubAssembly = isSubAssembly;
    VORNStringAsciiCharUtil const name(placement.name);
    // Has to be settled before the loop, since PlaceEntity and PlaceShape dereference `where`
    // without asking.
    if (!placement.where) {
        _missingParts.Tell(*exporter, MissingParts::Component, component, "its placement is singular or not finite");
        return VORN_E_INVALID_COMPONENT;
    }

    // The loop goes by index over its own list, so the positions hold whatever placing does to the
    // document's list.
    ENTITY_LIST const entities = *native;
    int missing = 0;
    ko_contain_each(entities.count(), [&](int i) {
        ENTITY* const entity = entities[i];
        if (!entity || entity->dead()) return;
        // Groups and notes that are dropped give null as well; this keeps them from being counted
        // as missing.
        bool const isMeant = hasPlace(entity) || isCutFeature(entity);
        // Counted up front and taken back on success, so a failure on the way leaves the count
        // standing. With three bodies of which the second fails, the count after each is 0, 1 and
        // 1, and the result is VORN_S_PARTIAL.
        missing += isMeant; // until it stands there
        // Entered with null before it is placed, so that a body which fails still has its entry in
        // the map.
        if (is_BODY(entity)) placement.bodies.Add(entity, nullptr);
        ENTITY* standIn = nullptr;
        all_or_nothing([&] { standIn = PlaceEntity(entity, placement); });
        if (is_BODY(entity)) *placement.bodies.Find(entity) = standIn;
        placed.add(standIn);
        missing -= isMeant && standIn;
    });
    if (optionValue(Ko_OptionDoc::_translateAssemblyFeatures)) NoteBodies(placement);
    ko_contain([&] { tellHost(placed, component, *exporter, isSubAssembly); });
    // Left to the placement that takes the entities themselves; with copies, the same groups would
    // be reported again for one component after another.
    if (!copy) ko_contain([&] { warnOfGroups(entities, name); });
    if (missing == 0) return VORN_S_OK;
    ko_contain([&] {
        VORNWarningEvent::Fire("%d entities of the component \"%s\" could not be placed", missing,
                               static_cast<char const*>(name));
    });
    return placed.iteration_count() > 0 ? VORN_S_PARTIAL : VORN_E_FAIL;
}

// Null: nobody stands for it.
ENTITY* VORNFlatTolmAssemblyImporter::PlaceEntity(ENTITY* entity, Placement& placement) {
    if (hasPlace(entity)) return PlaceShape(entity, placement);
    if (isCutFeature(entity)) {
        QEBCOLLECTION* feature = nullptr;
        TransformCutFeature(static_cast<QEBCOLLECTION*>(entity), placement.bodies, *placement.where, placement.copy,
                            placement.bodyName, feature);
        return feature;
    }
    bool const isDropped = Ko_AttribTransfer::isQEBCollection(entity) || Ko_AttribTransfer::isSelectionSet(entity);
    // What has no place and is no group is handed on as it is, even when copies are wanted, so
    // several components can return the same pointer.
    return isDropped ? nullptr : entity;
}

ENTITY* VORNFlatTolmAssemblyImporter::PlaceShape(ENTITY* entity, Placement& placement) {
    ENTITY* const standIn = ko_place(entity, *placement.where, placement.copy, _moveOn);
    // A new entity has to be sorted into the groups of its original; one that was moved itself
    // still lies in its own. Selection sets go first: the copy then lies in the shared groups,
    // which the second call recognises and leaves alone.
    if (standIn != entity) {
        HandleSelectionSetOfCopiedBodyWCS(standIn);
        HandleLayersOfCopiedBodyWCS(entity, standIn);
    }
    // A point set gets no name, colour or aliases from the component.
    if (!is_QEBGROUP(standIn)) placement.describe(standIn);
    return standIn;
}

// A body of a sub-assembly stands for that one's component too, and for those inside.
void VORNFlatTolmAssemblyImporter::NoteBodies(Placement& placement) {
    ENTITY *original = nullptr, *standIn = nullptr;
    placement.bodies.ResetIterator();
    while (placement.bodies.Next(original, standIn)) {
        if (!standIn) continue;
        // Copied, because the original's list is needed unchanged for its next placement. Example:
        // body b placed for component p gives b1 with the list {p}. When the sub-assembly around
        // it is placed as s, b1 gives b2 with {p, s}, and b2 is entered under both p and s.
        std::vector<void*> components = _componentsOfBody[original->number()];
        components.push_back(placement.component.GetNativeEntity());
        for (void* const component : components) _componentEntities[component].add(standIn);
        // When the body itself was moved, its number is the same and the longer list replaces the
        // old one.
        _componentsOfBody[standIn->number()] = std::move(components);
    }
}

// A copy comes in duplicates of its original's groups. Each of them goes with its last member.

void VORNFlatTolmAssemblyImporter::HandleSelectionSetOfCopiedBodyWCS(ENTITY* copy) {
    ENTITY_LIST duplicates;
    VORNTolmGroupUtil::GetGroups(copy, 1, duplicates);
    // Duplicates without a match stay as they are; HandleLayersOfCopiedBodyWCS then compares them
    // with the original's groups.
    for (ENTITY* const duplicate : duplicates)
        if (QEBGROUP* const shared = _sharedGroups.FindMatch(duplicate)) moveMembers(duplicate, shared);
}

// Mostly the copy lies in them by now. What remains are groups that no document lists. A shared group is no duplicate,
// and has members of others.
void VORNFlatTolmAssemblyImporter::HandleLayersOfCopiedBodyWCS(ENTITY* original, ENTITY* copy) {
    ENTITY_LIST groups, duplicates;
    VORNTolmGroupUtil::GetGroups(original, 1, groups);
    VORNTolmGroupUtil::GetGroups(copy, 1, duplicates);
    for (ENTITY* const duplicate : duplicates) {
        if (groups.lookup(duplicate) >= 0 || _sharedGroups.FindMatch(duplicate) == duplicate) continue;
        for (ENTITY* const group : groups) {
            if (!VORNTolmGroupUtil::AreSameVantriGroups(group, duplicate)) continue;
            moveMembers(duplicate, static_cast<QEBGROUP*>(group));
            // After the first match the duplicate has passed its members on, so further groups are
            // not tried.
            break;
        }
    }
}
