/*
 * Runs one import of document features as a session: Prepare drops what an earlier run left and
 * notes what the target document already has, the steps in importFrom create entities, and
 * DoPostProcess gives them to the document. The steps report into member lists, from which
 * forDocument builds one list for both the hand-over and the clean-up. others_ and handedOver_
 * decide what startAnew may delete: after a hand-over only the groups of healed pieces go, and
 * entities that the document or a caller brought are spared. Hence Prepare has to run before the
 * filter steps and before DoPostProcess, which fail without it.
 */
#include "attributes/VORNTolmDocFeatureImporter.h"

#include "attributes/VORNKoWCS.h"
#include "attributes/VORNTolmLayerFilterImporter.h"
#include "attributes/VORNTolmLayerImporter.h"
#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/documents/converter.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/blocks.h"

using Id = VORNIdentifier;

long VORNCreateTolmDocFeatureImporter(VORNDocument* document, VORNDocumentFeatureImporter** out) {
    if (!out) return VORN_E_FAIL;
    *out = nullptr;
    // An exception must not cross the C interface: if the constructor throws, out keeps the null
    // stored above and the caller gets VORN_E_FAIL.
    bool const isMade = absorb_all([&] { *out = new VORNTolmDocFeatureImporter(document); }); // the caller's
    return isMade ? VORN_S_OK : VORN_E_FAIL;
}

VORNTolmDocFeatureImporter::VORNTolmDocFeatureImporter(VORNDocument* document)
    : VORNDocumentFeatureImporter(document) {}

VORNTolmDocFeatureImporter::~VORNTolmDocFeatureImporter() {
    // An exception that left a destructor would end the program, so whatever the clean-up throws
    // stops here.
    absorb_all([&] { startAnew(); });
}

// What the document never got goes. The groups that held the pieces of healed bodies together have done their work.
void VORNTolmDocFeatureImporter::startAnew() {
    // Done whether or not the hand-over took place, unlike the deletion below.
    for (ENTITY* const group : separatedBodies_)
        if (!group->dead()) api_ct_lose_group(static_cast<QEBGROUP*>(group));
    // Prepare makes layers_ last, so this test also vouches for layerFilters_, which forDocument
    // uses unchecked.
    if (layers_ && !handedOver_) {
        // Everything is gathered before anything is deleted, because the importer reaches a note's
        // parameters only through the note. Nested groups come from collections_, as groups_ has
        // the top level only; an entity met twice is listed once.
        ENTITY_LIST lost = forDocument();
        for (auto const& [source, collection] : collections_)
            if (collection) lost.add(collection);
        for (QEBCOLLECTION* const note : notes_)
            for (ENTITY* const parameter : note->members()) lost.add(parameter);
        // Deleting one entity may take others with it, so each is asked just before its turn.
        for (ENTITY* const entity : lost)
            if (!entity->dead() && others_.lookup(entity) < 0) api_del_entity(entity);
    }
    selectionSets_.clear();
    setsByName_.clear();
    systems_.clear();
    layerFilters_.reset();
    layers_.reset();
    separatedBodies_.clear();
    pieces_.clear();
    groups_.clear();
    notes_.clear();
    collections_.clear();
    others_.clear();
    handedOver_ = false;
}

// What a caller lists for the document, and we haven't made, is never ours to delete.
template <class Group>
void VORNTolmDocFeatureImporter::leaveToOthers(VORNDynamicArray<Group*> const& groups) {
    // Compares with the lists as they are now, so it has to run before the caller's list replaces
    // one of them: afterwards forDocument would report the caller's entities as made here. Before
    // Prepare nothing has been made, and the whole list goes to others_.
    ENTITY_LIST const made = layers_ ? forDocument() : ENTITY_LIST();
    for (Group* const group : groups)
        if (made.lookup(group) < 0) others_.add(group);
}

// The import

QEBIResult VORNTolmDocFeatureImporter::SetExporterOptions(VORNExportRepresentation* source) {
    return source ? VORN_S_OK : VORN_E_FAIL;
}

QEBIResult VORNTolmDocFeatureImporter::DoImport(VORNExportRepresentation* representation) {
    auto* const source = dynamic_cast<VORNDocumentFeatureExporter*>(representation);
    // Another kind of representation is turned away before Prepare can touch the results of an
    // earlier run.
    if (!source) return VORN_E_FAIL;
    return ko_answer([&] { return importFrom(source) ? VORN_S_OK : VORN_S_NO_ENTITIES; });
}

// The counts of systems, sets and groups serve only the answer; each step asks for its own again.
// A source with 3 selection sets that all fail to import therefore still gives true, while one
// with nothing but notes gives false. A kind switched off by its option counts as 0.
bool VORNTolmDocFeatureImporter::importFrom(VORNDocumentFeatureExporter* source) {
    Prepare();
    VORNAttributeExporter* attributes = nullptr;
    VORNDocument* document = source->GetDocument();
    int systems = 0, sets = 0, filters = 0, groups = 0;
    // If this leaves attributes null, systems arrive without attributes and ImportSelectionSets
    // refuses to run.
    ko_contain([&] { source->GetAttributeExporter(attributes); });

    ko_contain([&] { source->GetNumberOfWorkingCoordinateSystems(systems); });
    ImportLocalCoordinateSystems(source, attributes);
    if (optionValue(Ko_OptionDoc::TransferSelectionSets)) {
        ko_contain([&] { source->GetNumberOfSelectionSets(sets); });
        ImportSelectionSets(source, attributes, document);
    }
    if (optionValue(Ko_OptionDoc::TransferLayer)) {
        ImportLayerFilters(source, attributes);
        filters = layerFilters_->countOfImport();
    }
    // Groups that are to become assemblies are not made into collections here, and don't count in
    // the answer either.
    if (!optionValue(Ko_OptionDoc::TranslateGroupAsAssemblies)) {
        ko_contain([&] { source->GetNumberOfGroups(groups); });
        ImportGroups(source, attributes, document);
    }
    if (optionValue(Ko_OptionDoc::TransferAttribute)) ImportNotes(source);
    return systems != 0 || sets != 0 || filters != 0 || groups != 0;
}

QEBIResult VORNTolmDocFeatureImporter::Prepare() {
    // Comes first because it resets both importers and, if the last run was not handed over,
    // deletes what that run made.
    startAnew();
    layerFilters_ = std::make_unique<VORNTolmLayerFilterImporter>();
    layers_ = std::make_unique<VORNTolmLayerImporter>();
    ENTITY_LIST* native = nullptr;
    if (VORNDocument* const document = GetDocument()) document->GetNativeData(native, "");
    // Nothing to match against then, but both importers exist already, so the later steps can run.
    if (!native) return VORN_S_OK;
    // This copy marks the document's own entities. The sets found below also join selectionSets_,
    // and without the mark a run that is not handed over would delete them.
    others_ = *native;
    VORNDynamicArray<QEBGROUP*> filters;
    for (ENTITY* const entity : others_) {
        // Compares the exact type, which is what permits the static_cast below.
        if (entity->identity() != QEBGROUP_TYPE) continue;
        auto* const group = static_cast<QEBGROUP*>(entity);
        if (Ko_AttribTransfer::isSelectionSet(group)) keepSet(group);
        if (Ko_AttribTransfer::isLayerFilter(group)) filters.add(group);
        if (Ko_AttribTransfer::isLayer(group)) layers_->addLayer(group);
    }
    layerFilters_->setFiltersOfTarget(filters);
    return VORN_S_OK;
}

// Working coordinate systems

QEBIResult VORNTolmDocFeatureImporter::ImportLocalCoordinateSystems(VORNDocumentFeatureExporter*& source,
                                                                    VORNAttributeExporter*& attributes) {
    if (!source) return VORN_E_FAIL;
    int count = 0;
    ko_contain([&] { source->GetNumberOfWorkingCoordinateSystems(count); });
    // Stays 1.0, leaving lengths as they are, when the source has no translation context.
    double scale = 1.0;
    if (VORNConverter const* const context = source->GetTranslationContext()) context->GetScaleFactor(scale);
    ko_contain_each(count, [&](int i) { importSystem(*source, i, scale, attributes); });
    return count == 0 ? VORN_S_NO_ENTITIES : VORN_S_OK;
}

namespace {

// A file with any other coordinate system could not be read.
bool isSomewhere(QEBtransf const& place) {
    QEBmatrix const& axes = place.affine();
    // Each row of the axes and the translation have to pass separately; one failure costs this
    // system but not the others.
    for (int i = 0; i < 3; ++i)
        if (!detail::is_measure(QEBvector(axes[i][0], axes[i][1], axes[i][2]))) return false;
    return detail::is_measure(place.translation());
}

} // namespace

void VORNTolmDocFeatureImporter::importSystem(VORNDocumentFeatureExporter& source, int i, double scale,
                                              VORNAttributeExporter* attributes) {
    void* handle = nullptr;
    VORNMorph3D placement;
    source.GetWorkingCoordinateSystemAt(i, handle);
    // Nothing has been created up to here, so a system without a handle or placement leaves no
    // trace.
    if (!handle || !source.GetMorphFromWorkingCoordinateSystem(handle, placement).IsSuccess()) return;
    // Only the origin is a length: the axes keep theirs in every unit.
    QEBtransf const place = Ko_Morph(VORNMorph3D(placement.GetAffine(), placement.translation() * scale, 1.0));
    if (!isSomewhere(place)) return;
    auto* const system = new WCS(place);
    systems_.add(system); // it stays, whatever else the source can't tell of it

    char const* const type = VORNDocumentFeatureExporter::VORNDocumentFeatureTypeWorkingCoordinateSystem;
    Id const from(handle, type, &source, "WCS", {}), created(system, type, nullptr, "WCS", {});
    // Tells listeners which source handle became which system. The blocks from here on are
    // contained one by one, so a listener that throws doesn't cost the system its state or
    // attributes.
    ko_contain([&] { VORNEndTranslateEntityEvent::Fire(VORN_S_OK, from, created); });
    ko_contain([&] {
        // The state is written only if the source could tell it; the initial false is not taken
        // for an answer.
        if (bool isActive = false; source.GetStateFromWorkingCoordinateSystem(handle, isActive).IsSuccess())
            VORNKoWCS::of(system)->SetActiveState(isActive);
    });
    if (!attributes) return;
    bool const withLayer = optionValue(Ko_OptionDoc::TransferLayer);
    ko_contain([&] {
        Id plain;
        plain.SetNativeEntity(handle);
        Ko_AttribTransfer::transferAttributes(system, plain, attributes, withLayer);
    });
    // layers_ is null if this step is called without Prepare; the other attributes have gone over
    // all the same.
    if (withLayer && layers_) ko_contain([&] { layers_->transferLayer(system, from, attributes, nullptr, -1); });
}

// Layer filters

QEBIResult VORNTolmDocFeatureImporter::ImportLayerFilters(VORNDocumentFeatureExporter*& source,
                                                          VORNAttributeExporter*& attributes) {
    if (!layerFilters_) return VORN_E_FAIL;
    // FillAllLayerFilters takes the pointer by reference, and the result of get() can't bind to
    // that.
    VORNTolmLayerImporter* layers = layers_.get();
    // A failure in here doesn't prevent the filling that follows.
    ko_contain([&] { layerFilters_->TransferLayerFilterExceptALL(source, attributes, layers); });
    return FillAllLayerFilters(layers);
}

QEBIResult VORNTolmDocFeatureImporter::FillAllLayerFilters(VORNTolmLayerImporter*& layers) {
    return layerFilters_ ? layerFilters_->FillALLLayerFilter(layers) : QEBIResult(VORN_E_FAIL);
}

QEBIResult VORNTolmDocFeatureImporter::SetLayerFilterList(VORNDynamicArray<QEBGROUP*>& filters) {
    if (!layerFilters_) return VORN_E_FAIL;
    leaveToOthers(filters);
    layerFilters_->setLayerFilterList(filters);
    return VORN_S_OK;
}

// The hand-over

ENTITY_LIST VORNTolmDocFeatureImporter::forDocument() const {
    // Prepare must have run, as both importers are used unchecked. A layer may be known to both of
    // them, but ENTITY_LIST keeps each entity once. Sets that the document had before are listed
    // too, so whoever deletes from this list has to compare it with others_.
    ENTITY_LIST entities;
    auto const addAll = [&](auto const& list) {
        for (ENTITY* const entity : list)
            if (entity) entities.add(entity);
    };
    addAll(systems_);
    addAll(selectionSets_);
    int filters = 0;
    layerFilters_->GetNumberofLayerFilters(filters);
    for (int i = 0; i < filters; ++i) {
        QEBGROUP* filter = nullptr;
        layerFilters_->GetIthLayerFilter(i, filter);
        if (filter) entities.add(filter);
    }
    addAll(layerFilters_->GetNewLayersCreated());
    addAll(layers_->getLayerList());
    addAll(groups_);
    addAll(notes_);
    return entities;
}

QEBIResult VORNTolmDocFeatureImporter::DoPostProcess() {
    if (!layers_) return VORN_E_FAIL;
    ENTITY_LIST entities = forDocument();
    // With any other kind of document the call still succeeds and writes the summary, but the
    // entities remain the importer's and go with it.
    if (auto* const target = dynamic_cast<VORNTolmDocument*>(GetDocument())) {
        target->TakeIn(entities);
        // Set only once TakeIn has returned: if it throws, the entities still belong to the
        // importer.
        handedOver_ = true;
    }
    writeSummary();
    return VORN_S_OK;
}

void VORNTolmDocFeatureImporter::writeSummary() {
    VORNImporterSummary* known = nullptr;
    GetSummary(known);
    // Without a summary one is initialised and asked for again. One of a type other than the
    // default gets no items.
    if (!known) InitializeVORNImporterSummary();
    GetSummary(known);
    auto* const summary = dynamic_cast<VORNDefaultImporterSummary*>(known);
    if (!summary) return;
    summary->AddItem(L"Selection Sets", selectionSets_.count());
    summary->AddItem(L"Layer Filters", layerFilters_->countOfImport());
    summary->AddItem(L"Working Coordinate Systems", systems_.count());
    summary->AddItem(L"Associative Groups", groups_.count());
}

VORNDynamicArray<QEBGROUP*> VORNTolmDocFeatureImporter::GetSelectionSetList() const { return selectionSets_; }

VORNDynamicArray<QEBCOLLECTION*> VORNTolmDocFeatureImporter::GetGroupList() const { return groups_; }

QEBIResult VORNTolmDocFeatureImporter::SetGroupList(VORNDynamicArray<QEBCOLLECTION*>& groups) {
    // Top-level groups made here and given back are recognised and stay the importer's; the rest
    // are spared by the clean-up. Prepare clears groups_, so a list set before DoImport is lost.
    leaveToOthers(groups);
    groups_ = groups;
    return VORN_S_OK;
}

QEBIResult VORNTolmDocFeatureImporter::SetSelectionSetList(VORNDynamicArray<QEBGROUP*>&) { return VORN_E_FAIL; }
