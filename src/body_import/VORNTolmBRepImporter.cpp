/*
 * Carries bodies and free geometry of a source representation into the target kernel document.
 * ImportBRep either copies kernel bodies that the source already holds, or runs stages for bodies,
 * free surfaces, free curves and free points, with ImportBody choosing the road for a body's
 * content. The results gather in cocoon_ and go to document_ through AddBody, while begun_ counts
 * attempts, so that an empty outcome can be told as failure or as nothing to bring. wholeOrGone
 * encloses this work and deletes what was made when an exception leaves it. The target's layers
 * are learnt at construction, before the import adds its own.
 */
#include "body_import/VORNTolmBRepImporter.h"

#include <algorithm>
#include <string_view>

#include "attributes/VORNTolmLayerImporter.h"
#include "body_import/VORNTolmMTPostProcessWork.h"
#include "body_import/source_walk.h"
#include "body_import/wires/VORNTolmWireCreator.h"
#include "foundation/conversions.h"
#include "foundation/import_stages.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "foundation/units.h"
#include "geometry_import/VORNTolmGeometryImporter.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/walks.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/converter.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

using Id = VORNIdentifier;

// The constructor may throw, and absorb_all turns that into false here. The assignment then
// doesn't happen, so the caller finds the null that was stored beforehand together with
// VORN_E_FAIL.
long VORNCreateTolmBRepImporter(VORNDocument* document, VORNBRepImporter** out) {
    if (!out) return VORN_E_FAIL;
    *out = nullptr;
    bool const isMade = absorb_all([&] { *out = new VORNTolmBRepImporter(document); }); // the caller's
    return isMade ? VORN_S_OK : VORN_E_FAIL;
}

namespace {

// Answers how many entities are there.
int learnLayers(VORNDocument* document, VORNTolmLayerImporter& importer) {
    ENTITY_LIST* native = nullptr;
    if (document) document->GetNativeData(native, "");
    if (!native) return 0;
    for (ENTITY* const entity : *native) {
        // The identity is compared first, because the static_cast below is valid for a QEBGROUP
        // alone. Groups that aren't layers are passed over.
        if (entity->identity() == QEBGROUP_TYPE && Ko_AttribTransfer::isLayer(entity))
            importer.addLayer(static_cast<QEBGROUP*>(entity));
    }
    // Counts what the list holds, not the layers alone: a target with 10 entities, 3 of them
    // layers, answers 10 while the importer has learnt 3.
    return native->count();
}

} // namespace

// The dynamic_cast gives null for a document of another class, and Ko_DocumentTag is then made
// over null.
VORNTolmBRepImporter::VORNTolmBRepImporter(VORNDocument* document)
    : VORNDefaultBRepImporter(document),
      document_(std::make_unique<Ko_DocumentTag>(dynamic_cast<VORNTolmDocument*>(document))), cocoon_(new Ko_CocoonTag),
      layerImporter_(std::make_unique<VORNTolmLayerImporter>()) {
    present_ = learnLayers(document, *layerImporter_);
    // Must be read right after learnLayers, before anything else adds to the list. deleteAll
    // starts at this index.
    layersInDocument_ = layerImporter_->getLayerList().count();
}

VORNTolmBRepImporter::~VORNTolmBRepImporter() {
    // Without a batch there is nothing to withdraw, and a broken-off DoImport has already cleaned
    // up in wholeOrGone. Otherwise the answer of withdraw decides whether this importer still has
    // to delete its bodies.
    if (batch_ && batch_->withdraw(document_.get())) deleteAll();
}

// Memory may have run out. So first goes what only the import needed, and then one by one, with no undo that keeps
// copies.
void VORNTolmBRepImporter::deleteAll() {
    // With creator_ gone, GetIdsCreatedFrom fails from here on instead of answering with faces of
    // deleted bodies.
    creator_.reset();
    geometryImporter_.reset();
    // Each deletion has its own absorb_all, so one that throws doesn't keep the next from being
    // tried. The check for dead entities lets an entity be met twice on the way through the lists.
    auto const lose = [](ENTITY* entity) {
        if (!entity->dead()) absorb_all([&] { entity->lose(); });
    };
    VORNTolmMTPostProcessWork::discardSolids(*document_);
    for (Ko_BodyTag* const body : cocoon_->getSolids())
        if (body) lose(body->getEntity());
    VORNDynamicArray<QEBGROUP*> const& layers = layerImporter_->getLayerList();
    for (int i = layersInDocument_; i < layers.count(); ++i) lose(layers[i]);
    // The cocoon must not keep pointing at lost bodies: GetNumberOfBodies counts its list, and a
    // second deleteAll would walk it again.
    cocoon_->setBodyVector({});
}

// Options

namespace {

using Name = VORNOptionName;

constexpr VORNUserOption furtherOptions[] = {
    {Name::TranslateAttributePID, "PID"},
    {Name::TranslateAttributePName, "PName"},
    {"EnableWideCharacter", "EnableWideCharacter"},
    {Name::ExportUseSurfaceLimits, Name::UseSurfaceLimits},
    {Name::MergeC1Edges, "MergeC1Edges"},
    {Name::PsetToPolyline, "PsetToPolyline"},
    {Name::TranslateGroupAsAssemblies, Name::TranslateGroupAsAssemblies},
};

} // namespace

QEBIResult VORNTolmBRepImporter::ProcessUserOptions() {
    mapImportOptions(*this);
    mapUserOptions(*this, furtherOptions);
    // This option isn't in the table above because its value goes to a kernel setting of its own.
    // When the user gave no such option, its value can't be had or the setting doesn't exist,
    // nothing is changed.
    VORNOption const* const workPlanes = userOption(*this, Name::TranslateWorkPlanes);
    VORNValue value;
    if (workPlanes && workPlanes->GetValue(value).IsSuccess() && Ko_OptionDoc::_transferWorkPlanes) {
        // Stays true if the value below writes no bool into it.
        bool wanted = true;
        value.GetValue(wanted);
        Ko_OptionDoc::_transferWorkPlanes->SetValue(wanted);
    }
    return VORN_S_OK;
}

QEBIResult VORNTolmBRepImporter::SetExporterOptions(VORNExportRepresentation* source) {
    return Ko_DocumentTag::SetExporterOptions(source);
}

QEBIResult VORNTolmBRepImporter::SetRequiredOptions(VORNOptions const& options) {
    QEBIResult result = VORNDefaultBRepImporter::SetRequiredOptions(options);
    // The kernel's options are touched only after the framework has accepted its own, and a
    // failure there is merged into the answer.
    if (result.IsSuccess()) result &= Ko_DocumentTag::SetRequiredOptionsOfKernel(options);
    return result;
}

// The import

QEBIResult VORNTolmBRepImporter::DoImport(VORNExportRepresentation* source) {
    if (!source) return VORN_E_ERROR;
    // The unit is set before the first body is made. The null context then lets ImportBRep work
    // out the scale between the two documents.
    setTolmFileUnit(GetDocument());
    return ImportBRep(source, nullptr);
}

// The flag is raised before the work and lowered only once the work has returned, so an exception
// skips the lowering and the guard deletes everything. A returned failure is no breaking off: work
// that answers VORN_E_FAIL lowers the flag too, and its bodies stay. After an exception the flag
// remains raised, for later steps to see.
QEBIResult VORNTolmBRepImporter::wholeOrGone(std::function<QEBIResult()> const& work) {
    isBrokenOff_ = true;
    scope_exit const deleteRest([&] {
        if (isBrokenOff_) deleteAll();
    });
    return ko_answer([&] {
        QEBIResult result;
        ko_need_memory([&] { result = work(); });
        isBrokenOff_ = false;
        return result;
    });
}

Gk_ImportContext::Gk_ImportContext(VORNDocument* target, VORNDocument* source) : targetDoc(target), sourceDoc(source) {
    // If length_scale finds no scale, unitMorph keeps its default and this value goes unused.
    double scale = 1.0;
    if (framework_detail::length_scale(target, source, scale)) unitMorph = VORNMorph3D(scale);
}

namespace {

// The source has kernel bodies already. The Inventor-format reader makes such, too. A host's own format has them only
// if its documents say so.
bool servesKernelBodies(Gk_ImportContext const& context) {
    char const* const target = VORNDocumentUtils::GetXType(context.targetDoc);
    char const* const source = VORNDocumentUtils::GetXType(context.sourceDoc);
    // Must come before the string_views, which can't be made from a null pointer.
    if (!target || !source) return false;
    std::string_view const to = target, from = source;
    if (from == "Tavisk" && to == "XTolm") return true;
    ENTITY_LIST* native = nullptr;
    // Both sides must be of the same format. XTolm to XTolm is true without asking the document;
    // for another format paired with itself, success of GetNativeData decides, and the list it
    // gives isn't read. XTolm to a different format is false.
    return to == from && (from == "XTolm" || context.sourceDoc->GetNativeData(native, "").IsSuccess());
}

} // namespace

QEBIResult VORNTolmBRepImporter::ImportBRep(VORNExportRepresentation* source, Gk_ImportContext* context) {
    if (!source) return VORN_E_ERROR;
    std::unique_ptr<Gk_ImportContext> own;
    if (!context) {
        // Both documents are needed only to build a context here. A caller who brings a context
        // answers for the documents in it.
        if (!source->GetDocument() || !GetDocument()) return VORN_E_FAIL;
        own = std::make_unique<Gk_ImportContext>(GetDocument(), source->GetDocument());
        context = own.get();
    }
    // The cast below relies on this check.
    if (source->GetType() != VornBRep) return VORN_E_FAIL;

    auto* const bodies = static_cast<VORNBRepExporter*>(source);
    return wholeOrGone([&]() -> QEBIResult {
        // Contained by itself, because the import can go on without a geometry importer:
        // importTopology tests for one before using it.
        ko_contain([&] { InitializeGeometryImporter(bodies, context->unitMorph); });
        handOverLayers();
        // Counts for this import alone. A number left from an earlier call would turn an empty
        // source into a failure.
        begun_ = 0;
        if (servesKernelBodies(*context)) {
            CopyBRepData(bodies, context);
            // CopyBRepData has already handed its copies to the document, so only the answer is
            // left. With 3 begun and none gathered it is a failure; with 3 begun and 1 gathered it
            // is a success.
            return begun_ > 0 && GetNumberOfBodies() == 0 ? VORN_E_FAIL : VORN_S_OK;
        }
        importStages(bodies, context);
        for (Ko_BodyTag* const body : cocoon_->extractSolids()) AddBody(body);
        // Layer filters count as a result too, so a source that brought no body but left the
        // document with filters still succeeds.
        if (GetNumberOfBodies() > 0 || document_->GetNumberOfLayerFilters() > 0) return VORN_S_OK;
        return begun_ > 0 ? VORN_E_FAIL : VORN_S_NO_ENTITIES; // all got lost, or there was nothing to bring
    });
}

// That importer knows sizes only. Where a host's own context moves or turns the bodies, all take the usual road.
void VORNTolmBRepImporter::InitializeGeometryImporter(VORNBRepExporter* source, VORNMorph3D const& morph) {
    // Dropped first, so that an early return below, or an exception, leaves no importer of a
    // previous source behind.
    geometryImporter_.reset();
    // Compares the morph with a pure scaling by its own factor. A scaling by 25.4 equals itself;
    // the same scaling with a shift or a turn differs, and then no geometry importer is made.
    bool const onlyScales = morph.isEqual(VORNMorph3D(morph.scaleFactor()));
    VORNGeometryExporter* geometry = nullptr;
    if (!onlyScales || !optionValue(Ko_OptionDoc::UseDefaultGeomImporter)) return;
    if (!source->GetGeometryExporter(geometry).IsSuccess()) return;
    geometryImporter_ = std::make_unique<VORNTolmGeometryImporter>(geometry, morph.scaleFactor());
}

void VORNTolmBRepImporter::handOverLayers() {
    if (!optionValue(Ko_OptionDoc::TransferLayer)) return;
    VORNDynamicArray<QEBGROUP*> living; // the host may have deleted some since the importer was made
    for (QEBGROUP* const layer : layerImporter_->getLayerList())
        if (!layer->dead()) living.add(layer);
    layerImporter_->setLayerList(living);
    // The order is a chain in which a false answer ends the handover. setLayerList answers true,
    // so the attribute map is always offered, and the filters follow only if the layer importer
    // accepted the map. The answer for the filters has no further use.
    if (setLayerList(document_->GetLayers()) && setLayerAttributeMap(document_->GetLayerAttMap()))
        setLayerFilterList(document_->GetLayerFilters());
}

// Bodies first, then what belongs to none. Together they are 0.6 of the conversion, the repair is the rest.
void VORNTolmBRepImporter::importStages(VORNBRepExporter* source, Gk_ImportContext* context) {
    struct Stage {
        char const* name;
        QEBIResult (VORNBRepExporter::*ask)(int&);
        QEBIResult (VORNTolmBRepImporter::*import)(VORNBRepExporter*, Gk_ImportContext*);
        bool isOptional = true; // a source that doesn't tell how many has none
        int count = 0;
    };
    using Source = VORNBRepExporter;
    using Self = VORNTolmBRepImporter;
    // The order of the rows is the order of import. Only the body row isn't optional, so a source
    // that fails to tell its number of bodies isn't taken for an empty one.
    Stage stages[] = {{"Body", &Source::GetNumberOfBodies, &Self::ImportBodies, false},
                      {"FreeSurface", &Source::GetNumberOfFreeSurfaces, &Self::ImportFreeSurfaces},
                      {"FreeCurve", &Source::GetNumberOfFreeCurves, &Self::ImportFreeCurves},
                      {"FreePoint", &Source::GetNumberOfFreePoints, &Self::ImportFreePoints}};
    double total = 0.0;
    // All counts are asked before the first import, because the share of each stage depends on
    // their sum.
    for (Stage& stage : stages) {
        bool isKnown = false;
        ko_contain([&] {
            QEBIResult const told = (source->*stage.ask)(stage.count);
            isKnown = told.IsSuccess() || told == VORN_E_DEFAULT || stage.isOptional;
        });
        // Raising begun_ makes an empty outcome VORN_E_FAIL rather than VORN_S_NO_ENTITIES. An
        // optional stage gets here only when its question threw before isKnown was set.
        if (!isKnown) ++begun_; // there may be some
        // A negative count is skipped below and must not shrink the sum either.
        total += std::max(stage.count, 0);
    }
    for (Stage const& stage : stages) {
        // Also keeps the division sound: a stage that passes has a positive count, so total is
        // positive. With 30 bodies and 10 free curves the shares are 0.45 and 0.15, together 0.6.
        if (stage.count <= 0) continue;
        importStage(stage.name, stage.count, 0.6 * stage.count / total, [&] {
            if (!(this->*stage.import)(source, context).IsSuccess()) ++begun_; // one broke off, perhaps before that
        });
    }
}

QEBIResult VORNTolmBRepImporter::ImportBodies(VORNBRepExporter* source, Gk_ImportContext* context) {
    int count = 0;
    // If asking throws, count stays 0 and the loop has nothing to do.
    ko_contain([&] { source->GetNumberOfBodies(count); });
    return importEach(count, "Body", "BRep", [&](int i) -> QEBIResult {
        Id body;
        if (source->GetBodyAt(i, body).IsSuccess() && body.IsValid()) return ImportBody(source, body, context);
        // A body without a valid identifier costs a warning only, and the success returned lets
        // the next one follow.
        warnOfUnnamed();
        return VORN_S_OK;
    });
}

QEBIResult VORNTolmBRepImporter::ImportBody(VORNBRepExporter* source, Id const& body, Gk_ImportContext* context) {
    if (!source || !context) return VORN_E_FAIL;
    using Machine = Gk_ImportMachine;
    char const* const to = VORNDocumentUtils::GetXType(context->targetDoc);
    char const* const from = VORNDocumentUtils::GetXType(context->sourceDoc);
    auto const countOf = [&](auto const& kind) { return countParts(*source, kind, body); };
    // Stands when no road below is taken. Otherwise the answer is that of the last road taken,
    // since a body may hold lumps, sheets and wires at once and each road overwrites it.
    QEBIResult result = VORN_S_NO_ENTITIES;
    source->PreProcessBody(body);

    int const lumps = countOf(SourceParts::lumpsOfBody);
    if (lumps != 0) {
        // Topology is preferred, and trimmed faces are the way out for format pairs that don't
        // allow it. If neither is allowed, the lumps are left out.
        if (Machine::filterForTplgy(to, from))
            result = ImportSolidTopology(source, body, context);
        else if (Machine::adapterForTplgyToTrim(to, from))
            result = ImportSolidTopolAsTrim(source, body, context, Machine::flagForTplgyToTrimStitch(to, from));
    }

    int const shells = countOf(SourceParts::shellsOfBody);
    if (shells != 0 && Machine::filterForTrim(to, from)) {
        int const faces = VORNBRepExporterUtils::GetNumberOfFacesIn2DShellsFromBody(source, body);
        // As many faces as shells is read as one face per shell: 3 shells with 3 faces go as
        // trimmed faces unless ImportSingleFace2DShellAsTopology is on. 3 shells with 7 faces go
        // as topology unless ImportMultipleFaces2DShellAsTrim is on. Fewer faces than shells
        // always means topology.
        bool const asTrim = faces == shells
                                ? !optionValue(Ko_OptionDoc::ImportSingleFace2DShellAsTopology)
                                : faces > shells && optionValue(Ko_OptionDoc::ImportMultipleFaces2DShellAsTrim);
        result = asTrim ? ImportTrim(source, body, context, Machine::flagForTrimStitch(to, from))
                        : ImportSheetTopology(source, body, context);
    }
    // Faces are taken by themselves only where there is no lump or shell to bring them. No format
    // filter is asked on this road.
    if (lumps == 0 && shells == 0 && countOf(SourceParts::facesOfBody) > 0)
        result = ImportFacesFromBody(source, body, context);

    int const wires = countOf(SourceParts::wiresOfBody), acorns = countOf(SourceParts::acornsOfBody);
    // One call serves both kinds, because ImportWire goes through wires and free vertices. It is
    // enough that one kind is present and let through.
    if ((wires != 0 && Machine::filterForWire(to, from)) || (acorns != 0 && Machine::filterForPoint(to, from)))
        result = ImportWire(source, body, context);

    source->PostProcessBody(body);
    return result;
}

// Solids, sheets and loose faces

QEBIResult VORNTolmBRepImporter::ImportSolidTopology(VORNBRepExporter* source, Id const& body,
                                                     Gk_ImportContext* context) {
    return importTopology(source, body, context, &VORNTolmBRepCreator::CreateBody);
}

QEBIResult VORNTolmBRepImporter::ImportSheetTopology(VORNBRepExporter* source, Id const& body,
                                                     Gk_ImportContext* context) {
    return importTopology(source, body, context, &VORNTolmBRepCreator::CreateTopologyBodyFromSheet);
}

QEBIResult VORNTolmBRepImporter::ImportFacesFromBody(VORNBRepExporter* source, Id const& body,
                                                     Gk_ImportContext* context) {
    return importTopology(source, body, context, &VORNTolmBRepCreator::CreateBodyFromFaces);
}

// The three roads differ only in the creator method passed as build. The answer is a success even
// if the body came to nothing, because ImportBRep judges by begun_ against the bodies gathered.
QEBIResult VORNTolmBRepImporter::importTopology(VORNBRepExporter* source, Id const& body, Gk_ImportContext* context,
                                                void (VORNTolmBRepCreator::*build)(Id const&)) {
    if (!source) return VORN_E_FAIL;
    // Raised before anything can fail, so that a lost body is still counted as begun.
    ++begun_;
    if (geometryImporter_) geometryImporter_->BeginBody();
    // Replaces the creator of the previous body, and with it the faces that GetIdsCreatedFrom can
    // find.
    creator_ = std::make_unique<VORNTolmBRepCreator>(source, context, this);
    // Runs also when build throws, so finished parts reach cocoon_ before wholeOrGone decides
    // about them. That is why gatherFrom is noexcept: a second exception during unwinding would
    // end the process.
    scope_exit const gather([&] { gatherFrom(*creator_); });
    (creator_.get()->*build)(body);
    return VORN_S_OK;
}

// Also a body that broke off behind its assembly is ours: to be delivered, or deleted with a cancelled import.
void VORNTolmBRepImporter::gatherFrom(VORNTolmBRepCreator& creator) noexcept {
    Ko_CocoonTagHandle const made = creator.DoImport();
    if (absorb_all([&] { cocoon_->appendSolids(made->getSolids()); })) return;
    // Bodies that didn't get into cocoon_ would be out of reach of both delivery and deleteAll, so
    // they are deleted here, each under its own guard.
    for (Ko_BodyTag* const body : made->getSolids()) // no memory for the list
        if (body) absorb_all([&] { body->getEntity()->lose(); });
}

// Wires and points

QEBIResult VORNTolmBRepImporter::ImportWire(VORNBRepExporter* source, Id const& body, Gk_ImportContext* context) {
    if (!source) return VORN_E_FAIL;
    bool const arePointsLetIn = !optionValue(Ko_OptionDoc::PsetToPolyline); // else those of sets alone
    // With PsetToPolyline on, a body of single points may rightly give nothing, so it counts as
    // begun only if it has wires. Otherwise an import of such bodies alone would be reported as
    // failed.
    if (arePointsLetIn || countParts(*source, SourceParts::wiresOfBody, body) > 0) ++begun_;
    // Local, unlike creator_, so the faces of the last topology body can still be looked up. The
    // guard is declared after it and therefore runs before the creator is destroyed.
    VORNTolmWireCreator creator(source, context, this);
    scope_exit const gather([&] { gatherFrom(creator); });
    VORNAttributeExporter* const attributes = attributesOf(*source);
    for (auto const import : {&VORNTolmWireCreator::ImportWire, &VORNTolmWireCreator::ImportFreeVertices}) {
        Ko_CocoonTagHandle const made = (creator.*import)(body);
        if (!made.IsValid()) continue;
        VORNDynamicArray<Ko_BodyTag*> bodies = made->extractSolids();
        TagBodies(body, attributes, bodies); // at once: the wires stay when the points fail
    }
    return VORN_S_OK;
}

// Copies of kernel bodies

namespace {

using Query = decltype(&api_get_faces);

// Copies list their entities in the order of the original.
void linkToCopies(VORNRepLinker& linker, ENTITY* original, ENTITY* copy) {
    auto const link = [&](ENTITY* from, ENTITY* to) {
        VORNIdentifiers target;
        target.add({to, "", nullptr, "ENTITY", {}});
        linker.DeclareLink({Id(from, "", nullptr, "ENTITY", {}), target});
    };
    link(original, copy);
    for (Query const query : {&api_get_faces, &api_get_edges, &api_get_vertices}) {
        ENTITY_LIST const from = found(query, original), to = found(query, copy);
        // Pairs by position, and the smaller count bounds both lists: with 12 edges against 10,
        // the first 10 are linked and the rest stay without a link.
        for (int i = 0; i < std::min(from.count(), to.count()); ++i) link(from[i], to[i]);
    }
}

// It raises rather than give a body of another size.
Ko_BodyTag* copyInUnit(Ko_BodyTag const* original, VORNMorph3D const& morph) {
    Ko_BodyTag* copy = nullptr;
    // Copying and scaling succeed or fail together. A copy kept after a failed transformation
    // would still have the size of the source's unit.
    all_or_nothing([&] {
        copy = original->Copy();
        detail::need(copy);
        check_outcome(api_apply_transf(copy->getDef(), Ko_Morph(morph)));
        copy->applyTrans();
    });
    return copy;
}

} // namespace

// A copy lies in copies of its groups. Those that are layers become the document's, unless it has the same layer. The
// others go: nobody would find them, and features bring the groups themselves.
void VORNTolmBRepImporter::keepLayers(BODY* copy) {
    bool const areWanted = optionValue(Ko_OptionDoc::TransferLayer);
    ENTITY_LIST groups;
    api_ct_return_groups(copy, groups);
    // Groups may hold parts of the body rather than the body itself, so each kind of part is asked
    // as well.
    for (Query const query : {&api_get_lumps, &api_get_shells, &api_get_wires, &api_get_faces, &api_get_loops,
                              &api_get_coedges, &api_get_edges, &api_get_vertices})
        for (ENTITY* const entity : found(query, copy)) api_ct_return_groups(entity, groups);
    for (ENTITY* const group : groups) api_ct_return_groups(group, groups); // and those that these are in
    for (ENTITY* const entity : groups) {
        auto* const group = static_cast<QEBGROUP*>(entity);
        int number = -1;
        QEBGROUP* known = nullptr;
        if (areWanted && Ko_AttribTransfer::isLayer(group)) {
            // A layer without a readable number, or with one not yet known, is kept as it is and
            // joins the list; continue spares it from the deletion below. If the copy brings layer
            // 5 and a layer 5 is known, its entities move there and the copied group is lost.
            if (!Ko_AttribTransfer::getID(group, number) || !layerImporter_->GetLayer(number, known).IsSuccess()) {
                layerImporter_->addLayer(group);
                continue;
            }
            document_->moveEntitiesFromOneGroupToAnother(group, known);
        }
        api_ct_lose_group(group);
    }
}

QEBIResult VORNTolmBRepImporter::CopyBRepData(VORNBRepExporter* source, Gk_ImportContext* context) {
    if (!source || !context) return VORN_E_FAIL;
    int count = 0;
    ko_contain([&] { source->GetNumberOfBodies(count); });
    bool const ofProduct = optionValue(VORNInternalOptionManager::GetOption(Name::Lumet_Import_CallAtProductLevel));
    // When the caller reports at product level, an empty wrapper takes the calls below and the
    // phase for single bodies isn't used.
    Gk_ObsWraper progress = ofProduct ? Gk_ObsWraper() : Gk_ObserverUtil::CoreTplgyBodyTransPhase;
    VORNRepLinker* linker = nullptr;
    if (context->sourceDoc) context->sourceDoc->GetRepLinker(linker, false);

    progress.setMax(count);
    importStage("Body", count, 0.6, [&] {
        importEach(count, "Body", "BRep", [&](int i) -> QEBIResult {
            Id body;
            source->GetBodyAt(i, body);
            // Something other than a BODY is passed over without counting as begun, though
            // progress still moves on.
            if (ENTITY* const original = VORNTolmEntityUtils::GetEntity(body); is_BODY(original)) {
                ++begun_;
                Ko_BodyTag* const copy = copyInUnit(Ko_BodyTag::ofEntity(original), context->unitMorph);
                // Put into cocoon_ at once, so that deleteAll finds the copy if a later step
                // breaks off.
                cocoon_->insertSolids(copy);
                AddBody(copy);
                if (linker) linkToCopies(*linker, original, copy->getEntity());
                // Runs last and in its own attempt: a failure with the layers costs a warning,
                // while the body stays delivered and linked.
                if (!ko_attempt([&] { keepLayers(copy->getDef()); }))
                    VORNWarningEvent::Fire("Body %d could not join all of its layers", i + 1);
            }
            progress.setDone(i + 1);
            return VORN_S_OK;
        });
    });
    progress.setOver();
    return VORN_S_OK;
}

// Services

bool VORNTolmBRepImporter::AddBody(void* body) { return document_->AddBody(body); }
bool VORNTolmBRepImporter::AddAssembly(void* assembly) { return document_->AddAssembly(assembly); }

QEBIResult VORNTolmBRepImporter::GetIdsCreatedFrom(Id const& source, VORNIdentifiers& created) {
    // There is no creator before the first topology body or after deleteAll. In that case, and for
    // an unknown face, created is left as it was.
    FACE* const face = creator_ ? creator_->FindFace(source) : nullptr;
    if (!face) return VORN_E_FAIL;
    Id id;
    id.SetNativeEntity(face);
    created.add(id);
    return VORN_S_OK;
}

int VORNTolmBRepImporter::GetNumberOfBodies() const { return cocoon_->getSolids().count(); }

Ko_BodyTag* VORNTolmBRepImporter::GetBodyAt(int index) const {
    return 0 <= index && index < GetNumberOfBodies() ? cocoon_->getSolids()[index] : nullptr;
}

QEBIResult VORNTolmBRepImporter::Repair() {
    // 0.4 is what the stages of importStages leave of the whole: 0.6 + 0.4 = 1.
    Ko_StageScope const stage("ToTolmRepair", GetNumberOfBodies(), 0.4, true);
    cocoon_->doRepair();
    return VORN_S_OK;
}

void VORNTolmBRepImporter::TransferLayers(ENTITY* entity, Id const& source, VORNAttributeExporter* attributes,
                                          Ko_BodyTag* body, int bodyLayer) {
    if (optionValue(Ko_OptionDoc::TransferLayer))
        layerImporter_->transferLayer(entity, source, attributes, body, bodyLayer);
}

// True keeps the chain in handOverLayers going, though the list itself isn't needed.
bool VORNTolmBRepImporter::setLayerList(VORNDynamicArray<QEBGROUP*>&) { return true; }
bool VORNTolmBRepImporter::setLayerAttributeMap(VORNHashMap<QEBGROUP*, bool>* map) {
    return layerImporter_->setLayerAttMap(map);
}
bool VORNTolmBRepImporter::setLayerFilterList(VORNDynamicArray<QEBGROUP*>&) { return false; }
