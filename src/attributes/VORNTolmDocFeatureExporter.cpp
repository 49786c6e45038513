/*
 * Sorts the entities of a document into coordinate systems, selection sets, layer filters,
 * associative groups and layers, and then answers questions about them by count and index.
 * DoPreProcess must run first, since it fills the lists that those queries read and hands the
 * layers by number to the attribute exporter. What goes out is an identifier and not an entity
 * pointer; each later call turns it back into an entity, so one that has died meanwhile is
 * noticed. The lists are a snapshot, while the members of a group are read from the group at the
 * time of the call.
 */
#include "attributes/VORNTolmDocFeatureExporter.h"

#include "attributes/VORNKoWCS.h"
#include "attributes/VORNTolmAttributeExporter.h"
#include "foundation/hash_map.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/history.h"

long VORNCreateTolmDocFeatureExporter(VORNDocument* document, void** out) {
    if (!out) return VORN_E_FAIL;
    *out = nullptr;
    // A void pointer forgets its type, so the object is cast to VORNExportRepresentation first,
    // and the receiver must cast back to just that. An exception while making it ends as
    // VORN_E_FAIL with a null output.
    bool const isMade =
        absorb_all([&] { *out = static_cast<VORNExportRepresentation*>(new VORNTolmDocFeatureExporter(document)); });
    return isMade ? VORN_S_OK : VORN_E_FAIL;
}

// The attribute exporter gets no document, which makes it look up layer numbers in the map from
// DoPreProcess.
VORNTolmDocFeatureExporter::VORNTolmDocFeatureExporter(VORNDocument* document)
    : VORNDocumentFeatureExporter(document), attributes_(std::make_unique<VORNTolmAttributeExporter>(nullptr)) {}

VORNTolmDocFeatureExporter::~VORNTolmDocFeatureExporter() = default;

QEBIResult VORNTolmDocFeatureExporter::GetAttributeExporter(VORNAttributeExporter*& exporter) {
    // Lent, not given: the exporter belongs to this object and ends with it.
    exporter = attributes_.get();
    return VORN_S_OK;
}

namespace {

using Kind = bool (*)(ENTITY*, bool&);

// The test must both succeed and set the flag; a group for which it does only one of them is not
// of the kind.
bool isOfKind(Kind kind, ENTITY* group) {
    bool flag = false;
    return kind(group, flag) && flag;
}

} // namespace

QEBIResult VORNTolmDocFeatureExporter::DoPreProcess() {
    // Emptied first, so that a repeated run does not list entities twice.
    for (VORNDynamicArray<ENTITY*>* const found : {&systems_, &selectionSets_, &layerFilters_, &groups_})
        found->clear();
    VORNHashMap<int, QEBGROUP*> layers;
    ENTITY_LIST* native = nullptr;
    if (VORNDocument* const document = GetDocument()) document->GetNativeData(native, "");
    // Without a document or native data the list is empty, and the run ends with
    // VORN_S_NO_ENTITIES.
    ENTITY_LIST const entities = native ? *native : ENTITY_LIST();
    for (ENTITY* const entity : entities) {
        // The identity is the exact type. A QEBGROUP is also a QEBCOLLECTION, yet it does not land
        // among the associative groups.
        int const type = entity->identity();
        if (type == WCS_TYPE) systems_.add(entity);
        if (type == QEBCOLLECTION_TYPE) groups_.add(entity);
        if (type != QEBGROUP_TYPE) continue;
        // The three tests do not exclude each other; a group that passes two of them is listed
        // under both.
        if (isOfKind(Ko_AttribTransfer::isSelectionSet, entity)) selectionSets_.add(entity);
        if (isOfKind(Ko_AttribTransfer::isLayerFilter, entity)) layerFilters_.add(entity);
        if (isOfKind(Ko_AttribTransfer::isLayer, entity)) {
            // If getID writes nothing, the layer is filed under 0.
            int number = 0;
            Ko_AttribTransfer::getID(entity, number);
            layers.Add(number, static_cast<QEBGROUP*>(entity)); // of several with one number the first counts
        }
    }
    attributes_->SetLayerMap(layers);
    int const count = systems_.count() + selectionSets_.count() + layerFilters_.count() + groups_.count();
    // Layers count by distinct number: two groups with number 5 add one. A document with nothing
    // but layers still has something to export.
    return count + layers.GetCount() > 0 ? VORN_S_OK : VORN_S_NO_ENTITIES;
}

namespace {

QEBIResult giveAt(VORNDynamicArray<ENTITY*> const& entities, int i, void*& out) {
    // With three entities, 0 to 2 are valid; for -1 or 3 the output stays untouched.
    if (i < 0 || i >= entities.count()) return VORN_E_FAIL;
    out = VORNTolmEntityUtils::GetIdentifier(entities[i]);
    return VORN_S_OK;
}

// Of a group or a collection. Empty when that has died since it went out, and for anything else.
ENTITY_LIST const& membersOf(ENTITY* collection) {
    // Static because a reference to it is returned and must outlive the call.
    static ENTITY_LIST const none;
    return is_QEBCOLLECTION(collection) ? static_cast<QEBCOLLECTION*>(collection)->members() : none;
}
ENTITY_LIST const& membersOf(void* collection) { return membersOf(VORNTolmEntityUtils::GetEntity(collection)); }

VORNKoWCS* systemOf(void* system) {
    ENTITY* const entity = VORNTolmEntityUtils::GetEntity(system);
    // Asks for the type anew at each call, so a handle to anything but a living system gives null,
    // which the callers turn into VORN_E_FAIL.
    return is_WCS(entity) ? VORNKoWCS::of(static_cast<WCS*>(entity)) : nullptr;
}

} // namespace

// Working coordinate systems

QEBIResult VORNTolmDocFeatureExporter::GetNumberOfWorkingCoordinateSystems(int& n) {
    n = systems_.count();
    return VORN_S_OK;
}

QEBIResult VORNTolmDocFeatureExporter::GetWorkingCoordinateSystemAt(int i, void*& system) const {
    return giveAt(systems_, i, system);
}

QEBIResult VORNTolmDocFeatureExporter::GetMorphFromWorkingCoordinateSystem(void* system, VORNMorph3D& placement) const {
    VORNKoWCS const* const view = systemOf(system);
    return view ? view->GetMorph(placement) : QEBIResult(VORN_E_FAIL);
}

QEBIResult VORNTolmDocFeatureExporter::GetStateFromWorkingCoordinateSystem(void* system, bool& active) const {
    VORNKoWCS const* const view = systemOf(system);
    return view ? view->GetActiveState(active) : QEBIResult(VORN_E_FAIL);
}

// Selection sets

QEBIResult VORNTolmDocFeatureExporter::GetNumberOfSelectionSets(int& n) const {
    n = selectionSets_.count();
    return VORN_S_OK;
}

QEBIResult VORNTolmDocFeatureExporter::GetIthSelectionSet(int i, void*& set) const {
    return giveAt(selectionSets_, i, set);
}

QEBIResult VORNTolmDocFeatureExporter::GetSelectionSetState(void*& set, bool& current) {
    ENTITY* const group = VORNTolmEntityUtils::GetEntity(set);
    // Read into a local first, so that the caller's flag keeps its value on failure.
    bool isCurrent = false;
    if (!isOfKind(Ko_AttribTransfer::isSelectionSet, group) || !Ko_AttribTransfer::getCurrent(group, isCurrent))
        return VORN_E_FAIL;
    current = isCurrent;
    return VORN_S_OK;
}

QEBIResult VORNTolmDocFeatureExporter::GetNoEntitiesForSelectionSet(void* set, int& n) const {
    // A handle that names no entity leaves n as it was, while an entity that is no collection
    // gives 0. Both return VORN_S_OK.
    if (VORNTolmEntityUtils::GetEntity(set)) n = membersOf(set).count();
    return VORN_S_OK;
}

QEBIResult VORNTolmDocFeatureExporter::GetIthEntityFromSelectionSet(void* set, int i, void*& member) {
    // An index without a member still returns VORN_S_OK and leaves the output alone, so callers
    // should preset it to null.
    if (ENTITY* const entity = membersOf(set)[i]) member = VORNTolmEntityUtils::GetIdentifier(entity);
    return VORN_S_OK;
}

// Layer filters

QEBIResult VORNTolmDocFeatureExporter::GetNumberLayerFilters(int& n) const {
    n = layerFilters_.count();
    return VORN_S_OK;
}

QEBIResult VORNTolmDocFeatureExporter::GetIthLayerFilter(int i, void*& filter) const {
    return giveAt(layerFilters_, i, filter);
}

QEBIResult VORNTolmDocFeatureExporter::GetNumberOfLayersInLayerFilter(void*& filter, int& n) const {
    // A filter is a group whose members are layers, so counting works as for a selection set.
    return GetNoEntitiesForSelectionSet(filter, n);
}

QEBIResult VORNTolmDocFeatureExporter::GetIthLayerInLayerFilter(void*& filter, int i, int& layer) const {
    // Gives the number of the member layer and not an identifier; the attribute exporter's queries
    // by number take it.
    Ko_AttribTransfer::getID(membersOf(filter)[i], layer);
    return VORN_S_OK;
}

QEBIResult VORNTolmDocFeatureExporter::GetLayerFilterType(void*& filter, VORN_LayerFilterType& type) {
    int known = 0;
    // An unknown type leaves the output as it was, and the result does not show it.
    if (Ko_AttribTransfer::getLayerFilterType(VORNTolmEntityUtils::GetEntity(filter), known))
        type = VORN_LayerFilterType{known};
    return VORN_S_OK;
}

QEBIResult VORNTolmDocFeatureExporter::GetLayerFilterName(void*& filter, VORNString& name) {
    Ko_AttribTransfer::getLabel(VORNTolmEntityUtils::GetEntity(filter), name);
    return VORN_S_OK;
}

QEBIResult VORNTolmDocFeatureExporter::GetIsLayerFilterCurrent(void*& filter, bool& current) {
    Ko_AttribTransfer::getCurrent(VORNTolmEntityUtils::GetEntity(filter), current);
    return VORN_S_OK;
}

QEBIResult VORNTolmDocFeatureExporter::GetCurrentLayer(int&) const { return VORN_E_FAIL; }

// Associative groups

namespace {

// Groups and their members get the same feature type; only the class name tells them apart.
VORNIdentifier idOf(ENTITY* entity, char const* className, VORNTolmDocFeatureExporter* exporter) {
    return {VORNTolmEntityUtils::GetIdentifier(entity),
            VORNDocumentFeatureExporter::VORNDocumentFeatureTypeAssociativeGroup, exporter, className,
            VORNIdentifierCastHandle(VORNTolmIdentifierCast::Lasting(get_default_stream(false)))};
}

} // namespace

QEBIResult VORNTolmDocFeatureExporter::GetNumberOfGroups(int& n) const {
    n = groups_.count();
    // Unlike the other counts, none at all is a failure here, though n is still set to 0.
    return n > 0 ? VORN_S_OK : VORN_E_FAIL;
}

QEBIResult VORNTolmDocFeatureExporter::GetIthGroup(int i, Id& group) {
    if (i < 0 || i >= groups_.count()) return VORN_E_FAIL;
    group = idOf(groups_[i], "QEBCOLLECTION", this);
    return VORN_S_OK;
}

QEBIResult VORNTolmDocFeatureExporter::GetNoEntitiesInGroup(Id const& group, int& n) const {
    int const count = membersOf(VORNTolmEntityUtils::GetEntity(group)).count();
    // An empty group and a dead one look alike: both fail and leave n as it was.
    if (count == 0) return VORN_E_FAIL;
    n = count;
    return VORN_S_OK;
}

QEBIResult VORNTolmDocFeatureExporter::GetIthEntityFromGroup(Id const& group, int i, Id& member) {
    ENTITY* const entity = membersOf(VORNTolmEntityUtils::GetEntity(group))[i];
    // Unlike with selection sets, an index without a member is reported as a failure.
    if (!entity) return VORN_E_FAIL;
    member = idOf(entity, "ENTITY", this);
    return VORN_S_OK;
}

bool VORNTolmDocFeatureExporter::IsGroup(Id const& member) {
    return Ko_AttribTransfer::isQEBCollection(VORNTolmEntityUtils::GetEntity(member));
}
