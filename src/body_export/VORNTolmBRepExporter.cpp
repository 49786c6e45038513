/*
 * Offers the kernel bodies of one document to the framework's export. DoPreProcess loads and
 * prepares the whole document and links its groups; PreProcessBody then readies a single body and
 * caches its topology, and PostProcessBody gives that cache up. A Ko_DocumentTag holds the bodies,
 * and the attribute exporter shares it by raw pointer. Changes to the exporter's own copies pass
 * through changeOwn, which chooses the history stream that records them, so a new step that
 * changes them belongs in there too.
 */
#include "body_export/VORNTolmBRepExporter.h"

#include "attributes/VORNTolmAttributeExporter.h"
#include "body_export/preparation/VORNPreprocessTolmutils.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "foundation/units.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/ko_shelltag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/document_features.h"
#include "platform/framework/documents/gk_geometry_exporter.h"
#include "platform/framework/documents/internal_options.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

long VORNCreateTolmBRepExporter(VORNDocument* document, VORNBRepExporter** out) {
    if (!out) return VORN_E_FAIL;
    *out = nullptr;
    // The assignment runs only once construction has finished, so a constructor that throws leaves
    // the null stored above in place.
    bool const isMade = absorb_all([&] { *out = new VORNTolmBRepExporter(document); }); // the caller's
    return isMade ? VORN_S_OK : VORN_E_FAIL;
}

// The declaration order in the header decides here: document_ is made before attributes_, which
// gets its raw pointer, and destroyed after it. dead_ precedes both and so outlives them. A
// document that is no VORNTolmDocument casts to null.
VORNTolmBRepExporter::VORNTolmBRepExporter(VORNDocument* document)
    : VORNDefaultBRepExporter(document),
      document_(std::make_unique<Ko_DocumentTag>(dynamic_cast<VORNTolmDocument*>(document))),
      attributes_(std::make_unique<VORNTolmAttributeExporter>(document_.get())),
      geometry_(new VORNGkGeometryExporter(document)) {
    followStream();
}

// Clear has to run in the body, while the members still live: it needs dead_ as well as document_.
VORNTolmBRepExporter::~VORNTolmBRepExporter() { Clear(); }

// The host's history keeps what hosts may still ask for. Of copies that were prepared for a format nobody knows any
// more once this exporter has gone. Within a host's open block they are on its record.
void VORNTolmBRepExporter::changeOwn(std::function<void()> const& work) {
    // The host's stream is remembered before any switch and put back even if work throws.
    // Otherwise the host's later changes would land in dead_ and go with this exporter.
    HISTORY_STREAM* const hosts = get_default_stream(false);
    scope_exit const putBack([&] { set_default_stream(hosts); });
    if (!BULLETIN_BOARD::current()) set_default_stream(&dead_);
    work();
}

// Options

namespace {

using Name = VORNOptionName;

constexpr VORNUserOption valuesOfUser[] = {
    {Name::UseAnalyticSurfaceDef, "NeedAnalyticWhileSplining"},
    {Name::EnableWideCharacter, "EnableWideCharacter"},
    {Name::SplitPeriodic, "SplitPeriodicPreProcess"},
    {Name::TranslateOldTolmGenericAttributes, "TranslateOldTolmGenericAttributes"},
    {Name::CleanModel, "Export/Preprocess/CleanModel"},
    {Name::DoCheckTolmModel, Name::CheckBody},
    {Name::ExportUseSurfaceLimits, Name::UseSurfaceLimits},
};

struct Switch {
    char const* name;
    VORNOption* const& option; // the connector may point it elsewhere at any time
};
// ConvertSpline stands here twice: one user option sets both ConvertSpline and SplineAsRational of
// the connector, to the same value.
Switch const switchesOfUser[] = {
    {Name::ConvertSpline, Ko_OptionDoc::ConvertSpline},
    {Name::ConvertSpline, Ko_OptionDoc::SplineAsRational},
    {Name::EnableSurfaceSimplification, Ko_OptionDoc::EnableSurfaceSimplification},
    {Name::EnableCurveSimplification, Ko_OptionDoc::EnableCurveSimplification},
    {Name::TranslateAllStates, Ko_OptionDoc::TranslateAllStates},
    {Name::TranslateFreePoints, Ko_OptionDoc::_exportFreePoints},
};

} // namespace

QEBIResult VORNTolmBRepExporter::ProcessUserOptions() {
    mapUserOptions(*this, valuesOfUser);
    for (Switch const& each : switchesOfUser) {
        VORNOption const* const given = userOption(*this, each.name);
        // Only a start value: an option that is not given, or does not read as a bool, leaves the
        // connector's switch as it was.
        bool on = false;
        if (given && given->GetValue(on).IsSuccess()) each.option->SetValue(on);
    }
    VORNString format;
    if (GetDocument() && GetDocument()->GetFormatName(format).IsSuccess() && format.equals("INVENTOR"))
        Ko_OptionDoc::HealBodyPostProcessInventor->SetValue(true);
    return VORN_S_OK;
}

QEBIResult VORNTolmBRepExporter::GetOption(VORNString name, VORNOption*& option) {
    // Without a translator name, or when the path leads to no option, the base class answers;
    // option is untouched until then.
    if (char const* const translator = VORNDocumentUtils::GetXType(document_->GetBaseDoc())) {
        VORNString const path = VORNInternalOptionManager::MakePath(translator, name);
        if (VORNOption* const own = VORNInternalOptionManager::GetOption(path)) {
            option = own;
            return VORN_S_OK;
        }
    }
    return VORNDefaultBRepExporter::GetOption(name, option);
}

QEBIResult VORNTolmBRepExporter::GetRequiredOptions(VORNOptions& options) {
    return Ko_DocumentTag::GetRequiredOptions(options);
}

QEBIResult VORNTolmBRepExporter::GetAttributeExporter(VORNAttributeExporter*& exporter) {
    exporter = attributes_.get();
    return VORN_S_OK;
}

QEBIResult VORNTolmBRepExporter::GetGeometryExporter(VORNGeometryExporter*& exporter) {
    exporter = geometry_;
    return VORN_S_OK;
}

// The document

namespace {

// Tells the document features who is in a group: each member leads to itself.
void linkToItself(VORNRepLinker& linker, VORNIdentifier const& member) {
    VORNIdentifiers itself;
    itself.add(member);
    linker.DeclareLink(VORNRepLink(member, itself));
}

VORNIdentifier identifierOf(ENTITY* entity, VORNTolmBRepExporter* exporter, VORNIdentifierCastHandle const& cast) {
    return {VORNTolmEntityUtils::GetIdentifier(entity),
            VORNDocumentFeatureExporter::VORNDocumentFeatureTypeAssociativeGroup, exporter, "ENTITY", cast};
}

// A collection may hold others, and by them itself: the list takes each once, and the walk meets what it adds.
void linkMembers(VORNRepLinker& linker, ENTITY_LIST collections, VORNTolmBRepExporter* exporter) {
    // With A holding B and B holding A, the list starts as A, gains B, and adding A again changes
    // nothing, so the walk ends after two rounds. The loop relies on the list allowing additions
    // while it is iterated.
    for (ENTITY* const collection : collections)
        for (ENTITY* const member : static_cast<QEBCOLLECTION*>(collection)->members()) {
            if (Ko_AttribTransfer::isQEBCollection(member)) {
                collections.add(member);
                continue;
            }
            VORNIdentifierCastHandle const stream(new VORNTolmIdentifierCast(member->history()));
            linkToItself(linker, identifierOf(member, exporter, stream));
        }
}

void linkGroups(VORNDocument& document, VORNTolmBRepExporter* exporter) {
    VORNRepLinker* linker = nullptr;
    ENTITY_LIST* entities = nullptr;
    document.GetRepLinker(linker, false);
    document.GetNativeData(entities, "");
    if (!linker || !entities) return;

    // Collections are gathered first and walked together at the end. If the document lists both A
    // and B, and A holds B, then B is in the list once and its members are linked in one round.
    ENTITY_LIST collections;
    for (ENTITY* const entity : *entities) {
        // A group is linked only when isSelectionSet succeeds and also sets this to true; other
        // groups are passed over.
        bool isSet = false;
        if (Ko_AttribTransfer::isQEBCollection(entity))
            collections.add(entity);
        else if (entity->identity() == QEBGROUP_TYPE && Ko_AttribTransfer::isSelectionSet(entity, isSet) && isSet)
            for (ENTITY* const member : static_cast<QEBGROUP*>(entity)->members())
                linkToItself(*linker, identifierOf(member, exporter, {}));
    }
    linkMembers(*linker, collections, exporter);
}

} // namespace

// The same walk as for a document, begun at a single collection. The linker is dereferenced at
// once, so it must not be null.
void LinkGroupinGroup(VORNRepLinker* linker, QEBCOLLECTION* collection, VORNTolmBRepExporter* exporter) {
    ENTITY_LIST collections;
    collections.add(collection);
    linkMembers(*linker, collections, exporter);
}

QEBIResult VORNTolmBRepExporter::DoPreProcess() {
    return ko_answer([&] {
        ko_work_in_unit_of(GetDocument());
        if (loading_ == Loading::ClearFirst) Clear();
        changeOwn([this] {
            if (document_->IsPreprocessDone()) return document_->TakeTurn();
            // Done is set after the entities have arrived, so a load that throws leaves NotYet
            // behind.
            if (loading_ == Loading::NotYet) {
                document_->GetBRepEntities();
                loading_ = Loading::Done;
            }
            VORNPreprocessTolmUtils::preProcessBodies(document_.get());
        });
        if (GetDocument()) linkGroups(*GetDocument(), this); // each time: every conversion begins with an empty table
        return document_->GetNumberOfEntities() > 0 ? VORN_S_OK : VORN_S_NO_ENTITIES;
    });
}

void VORNTolmBRepExporter::Clear() {
    changeOwn([this] { document_->Clear(); });
}

// A host may give each body's work another stream, but none changes it on the way through a body.
void VORNTolmBRepExporter::followStream() {
    stream_ = VORNIdentifierCastHandle(VORNTolmIdentifierCast::Lasting(get_default_stream(false)));
}

// One body

QEBIResult VORNTolmBRepExporter::PreProcessBody(Id const& id) {
    ENTITY* const entity = entityOf(id);
    // An entity that is no body is passed over with success here, whereas PostProcessBody answers
    // VORN_E_FAIL for it.
    if (!is_BODY(entity)) return VORN_S_OK;
    return ko_answer([&] {
        prepare(Ko_BodyTag::ofEntity(entity), true);
        return VORN_S_OK;
    });
}

QEBIResult VORNTolmBRepExporter::PostProcessBody(Id const& id) {
    ENTITY* const entity = entityOf(id);
    if (!is_BODY(entity)) return VORN_E_FAIL;
    release(Ko_BodyTag::ofEntity(entity));
    return VORN_S_OK;
}

// A body may come again without having been released, when an import was broken off. What was known of it then is
// forgotten first: the preparation asks the body itself, and changes it. A host's own body goes out as it is.
void VORNTolmBRepExporter::prepare(Ko_BodyTag* body, bool keepsTopology) {
    release(body);
    if (!document_->IsHosts(body)) changeOwn([body] { VORNPreprocessTolmUtils::PreProcessBody(body); });
    if (!keepsTopology) return;
    // Runs after changeOwn has put the host's stream back; inside it, identifiers could name dead_
    // instead. The caches are filled last because the preparation may change the topology that
    // they record.
    followStream();
    document_->FillCache(body);
    body_.prepare(body);
}

// prepare calls this first for each body, so both steps must cope with one that has nothing
// cached.
void VORNTolmBRepExporter::release(Ko_BodyTag* body) {
    Ko_DocumentTag::ReleaseCache(body);
    body_.release(body);
}
