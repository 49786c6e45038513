// A document after its import: bodies are checked and healed, point bodies become free vertices.

#include "model/ko_doctag.h"

#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "healing/pipelines/VORNkorepairutils.h"
#include "healing/pipelines/ko_repairsteps.h"
#include "model/ko_assemblytag.h"
#include "model/ko_bodytag.h"
#include "model/ko_cocoontag.h"
#include "model/ko_placements.h"
#include "model/named_attributes.h"
#include "model/walks.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/documents/converter.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// An assembly that is still being translated may heal all its bodies together at its end.
bool healsWithItsAssembly(VORNTolmDocument const* document) {
    VORNConverter const* const converter = document ? document->GetTranslationContext() : nullptr;
    return converter && converter->GetAssemblyContext() &&
           optionValue(Ko_OptionDoc::HealAssemBodiesAfterCompleteTranslation);
}

bool isSound(Ko_BodyTag const* body) {
    if (!body) return false;
    ENTITY_LIST problems;
    bool const isChecked = ko_check_outcome(api_check_entity(body->getEntity(), problems), "ko_doctag", 1556);
    return isChecked && problems.count() == 0;
}

// Points of a set stay bodies while the set itself is wanted: they are grouped by their marks later.
bool staysInPointSet(BODY* body) {
    bool const setsAreWanted = !optionValue(Ko_OptionDoc::PsetToPolyline, true);
    return setsAreWanted && (Ko_AttribTransfer::IsAttribPresent(body, Ko_AttribName::PointSet) ||
                             Ko_AttribTransfer::IsAttribPresent(body, Ko_AttribName::DirectedPointSet));
}

// What an entity says of itself. The point's own answers go before those of the body around it.
void keepOwnAnswers(VERTEX* vertex, BODY* body) {
    for (char const* const name :
         {Ko_AttribName::Name, Ko_AttribName::Id, Ko_AttribName::Layer, Ko_AttribName::Show, Ko_AttribName::Alias})
        if (Ko_AttribTransfer::IsAttribPresent(vertex, name))
            check_outcome(api_remove_generic_named_attribute(body, name));
    auto const colourOf = [](ENTITY* entity) { return find_attrib(entity, ATTRIB_ST_TYPE, ATTRIB_RGB_TYPE); };
    if (colourOf(vertex))
        if (ATTRIB* const colour = colourOf(body)) colour->lose();
}

// A free vertex that takes over the place and the attributes of a point body; null when the kernel fails.
VERTEX* makeFreeVertex(BODY* body, VERTEX* point) {
    VERTEX* vertex = nullptr;
    outcome const result = api_block([&] {
        all_or_nothing([&] {
            QEBposition place = point->geometry()->coords();
            if (TRANSFORM const* const transform = body->transform()) place = place * transform->value();
            vertex = new VERTEX(new APOINT(place));
            copy_attrib(point, vertex);
            keepOwnAnswers(vertex, body);
            copy_attrib(body, vertex);
        });
    });
    return result.ok() ? vertex : nullptr;
}

// Both lists name the entries in the same order.
void takeOut(VORNDynamicArray<Ko_BodyTag*> const& entries, VORNDynamicArray<Ko_BodyTag*>& list) {
    int found = 0, kept = 0;
    for (Ko_BodyTag* const entry : list)
        if (found < entries.count() && entry == entries[found])
            ++found;
        else
            list[kept++] = entry;
    while (list.count() > kept) list.removeAt(list.count() - 1);
}

std::vector<VORNTolmDocument::Piece> piecesIn(Ko_CocoonTag const& healed) {
    std::vector<VORNTolmDocument::Piece> pieces;
    for (Ko_BodyTag* const body : healed.getSolids())
        if (Ko_BodyTag* const whole = healed.wholeOf(body); whole != body)
            pieces.push_back({whole->getEntity(), body->getEntity()});
    return pieces;
}

VORNIdentifier identify(BODY* body) {
    return VORNIdentifier(body, VORNBRepExporter::VORNBRepTypeBody, nullptr, "BODY", {});
}

VORNIdentifier identify(VERTEX* vertex) {
    return VORNIdentifier(vertex, VORNBRepExporter::VORNBRepTypeVertex, nullptr, "VERTEX", {});
}

} // namespace

QEBIResult Ko_DocumentTag::PostProcess() {
    if (optionValue(Ko_OptionDoc::CheckBody)) Validate();

    Ko_CocoonTagHandle const cocoon(new Ko_CocoonTag(solids_));
    Ko_StageScope const stage("ToTolmRepair", solids_.count(), 0.4, true);
    // The document's list is the old one until all are healed: a healing that the user cancels is undone whole.
    auto const heal = [&] { all_or_nothing([&] { VORNKoRepairUtils::postProcessHeal(cocoon); }); };
    if (optionValue(Ko_OptionDoc::HealBody) && !healsWithItsAssembly(document_)) heal();
    bool const hadBodies = solids_.count() > 0;
    ClearBodies(false);
    solids_ = cocoon->extractSolids();

    if (assemblies_.count() > 0) { // whether they are healed, each pipeline decides
        cocoon->setBodyVector(Ko_AssemblyTag::bodiesOf(assemblies_));
        if (api_block(heal).ok()) ko_replace_placed(assemblies_, piecesIn(*cocoon));
    }
    MakeAcornBodies();
    return hadBodies && solids_.count() == 0 ? VORN_E_FAIL : VORN_S_OK; // the repair left nothing
}

QEBIResult Ko_DocumentTag::Validate() {
    int total = 0, passed = 0;
    for (Ko_BodyTag const* const body : GetSolids()) {
        ++total;
        if (isSound(body)) ++passed;
    }
    VORNConversionSummaryEvent::Fire(total, passed, "XTolm");
    return VORN_S_OK;
}

QEBIResult Ko_DocumentTag::MakeAcornBodies() {
    if (!optionValue(Ko_OptionDoc::OutputAcornBodyAsVERTEX)) return VORN_S_OK;

    // Each vertex first stands in its body's place, so that the list is sound whenever an exception leaves it.
    VORNDynamicArray<Ko_BodyTag*> vertices;
    for (int i = 0; i < GetNumberOfSolids(); ++i) {
        if (!solids_[i]) continue;
        VERTEX* const point = ko_lone_point(solids_[i]->getEntity());
        BODY* const body = solids_[i]->getDef();
        if (!point || staysInPointSet(body)) continue;
        VERTEX* const vertex = makeFreeVertex(body, point);
        if (!vertex) continue;

        disposal_.add(body);
        solids_[i] = Ko_BodyTag::ofEntity(vertex);
        vertices.add(solids_[i]);
        VORNEndTranslateEntityEvent::Fire(VORN_S_OK, identify(point), identify(vertex));
        VORNEndTranslateEntityEvent::Fire(VORN_S_OK, identify(body), identify(vertex));
    }
    takeOut(vertices, solids_);
    for (Ko_BodyTag* const vertex : vertices) AddBody(vertex);
    return VORN_S_OK;
}

Ko_CocoonTag* Ko_DocumentTag::createCocoon() { return new Ko_CocoonTag(VORNDynamicArray<Ko_BodyTag*>()); }
