// After the import: healing, at once or in a batch, and the handover to the target document.

#include "body_import/VORNTolmBRepImporter.h"

#include <functional>
#include <memory>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "attributes/VORNTolmLayerImporter.h"
#include "body_import/VORNTolmMTPostProcessWork.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "foundation/units.h"
#include "healing/pipelines/VORNkorepairutils.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/named_attributes.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/conversion.h"
#include "platform/kernel/modelling/collapse.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/scope.h"

// The hand-over

namespace {

// A batch hands over documents of several sources, each with a unit of its own.
bool sourceUnit(VORNTolmDocument const& target, VORNUnit& unit) {
    // The input document is reached through the target's own translation context. If the context
    // or the document is missing, the sending system's unit is taken instead.
    VORNConverter const* const context = target.GetTranslationContext();
    VORNDocument* const source = context ? context->GetInputDocument() : nullptr;
    return (source ? source->GetUnit(unit) : get_sending_system_unit(unit)).IsSuccess();
}

// Gives up without a trace on the entities if either the unit or its scale factor is unknown. Of
// the list only bodies and loose vertices get the factor, each in a block of its own whose outcome
// is not read.
void noteSourceUnit(ENTITY_LIST const& entities, VORNTolmDocument const& target) {
    VORNUnit unit = VORNUnitNone;
    double factor = -1.0;
    if (!sourceUnit(target, unit) || !GetUnitScaleFactor(unit, factor).IsSuccess()) return;
    for (ENTITY* const entity : entities)
        if (entity->identity() == BODY_TYPE || entity->identity() == VERTEX_TYPE)
            api_block([&] {
                check_outcome(api_add_generic_named_attribute(entity, Ko_AttribName::UnitFactor, factor, 2, 1, 1, 2));
            });
}

void addLayers(VORNTolmLayerImporter const& importer, ENTITY_LIST& entities) {
    for (QEBGROUP* const layer : importer.getLayerList()) entities.add(layer);
}

// What the target is to take over, made ready for it. `layers`: those of the importer, unless the target has them.
ENTITY_LIST goodsOf(Ko_DocumentTag& made, VORNTolmLayerImporter const* layers) {
    ENTITY_LIST entities;
    // Without a target document there is nobody to take anything over, and the list stays empty.
    VORNTolmDocument* const target = made.GetBaseDoc();
    if (!target) return entities;
    // The order matters: the bodies come first, are grouped if the option asks for it, and only
    // then get their unit, so that the factor goes to what the list holds after the grouping.
    // Layers and layer filters join last.
    made.GetSolidEntityList(entities);
    if (!optionValue(Ko_OptionDoc::PsetToPolyline, true)) VORNKoRepairUtils::groupPSET(entities);
    if (optionValue(Ko_OptionDoc::AttachSrcFileUnitAsAttrib)) noteSourceUnit(entities, *target);
    if (layers) addLayers(*layers, entities);
    made.GetLayerEntityList(entities);
    made.GetLayerFilterEntityList(entities);
    return entities;
}

void tellHost(VORNTolmDocument* target) {
    if (optionValue(Ko_OptionDoc::HealBodyPostProcessPell))
        ko_contain([&] { VORNKoRepairUtils::MakeVORNTolmProductDataCallback(target, false); });
}

} // namespace

// Used for the documents of a batch. No layers are passed because postProcessInBatch has already
// given them to the target. The goods are complete before TakeIn is called, so a failure while
// gathering leaves the target untouched by this call.
QEBIResult VORNTolmBRepImporter::SetEntitiesToBaseDocFrom(Ko_DocumentTag*& tag) {
    ENTITY_LIST goods;
    ko_need_memory([&] { goods = goodsOf(*tag, nullptr); });
    if (VORNTolmDocument* const target = tag->GetBaseDoc()) target->TakeIn(goods);
    return VORN_S_OK;
}

// The two roads

QEBIResult VORNTolmBRepImporter::DoPostProcess() {
    VORNTolmDocument* const target = document_->GetBaseDoc();
    VORNConverter const* const context = target ? target->GetTranslationContext() : nullptr;
    // Asked before isBrokenOff_: the last instance has to reach finishBatch even if its own import
    // broke off, or the documents queued before it would never be handed over.
    if (context && context->IsUMBMultiThreadEnabled() && context->IsConverterUsingMultiThread())
        return postProcessInBatch(context->IsLastInstance());
    if (isBrokenOff_) return VORN_E_FAIL;

    std::unique_ptr<framework_detail::target_change> change; // what follows the hand-over may break off, too
    auto const deliver = [&] {
        change = framework_detail::target_change::begin(target);
        // Starts as a failure, so that a healing that breaks off inside ko_contain leaves
        // VORN_E_FAIL behind. The goods are gathered all the same: the target gets the bodies and
        // the caller learns that the healing failed.
        QEBIResult ofHealing = VORN_E_FAIL;
        ENTITY_LIST goods;
        ko_need_memory([&] { // or else nothing goes: nobody could tell what is missing
            ko_contain([&] { ofHealing = document_->PostProcess(); });
            // Gathered after PostProcess, so that the list holds the bodies as the healing left
            // them.
            goods = goodsOf(*document_, layerImporter_.get());
        });
        if (target) target->TakeIn(goods);
        return ofHealing;
    };
    QEBIResult const result = wholeOrGone(std::ref(deliver)); // a copy would need memory
    if (!target) return result;
    tellHost(target);
    UpdateConversionSummary();
    // Comes last: the change stays open while the host is told and the summary is written.
    change->hand_on();
    return result;
}

// The last one finishes the batch also when its own import broke off.
QEBIResult VORNTolmBRepImporter::postProcessInBatch(bool isLast) {
    // One batch for each thread: the importers that run on it one after another add to the same
    // work, and batch_ shares its ownership.
    thread_local auto const batchOfThread = std::make_shared<VORNTolmMTPostProcessWork>();
    batch_ = batchOfThread;
    batch_->InitializeThreadWorkBase();
    QEBIResult result = VORN_E_FAIL;
    if (!isBrokenOff_) {
        result = wholeOrGone([&] {
            ENTITY_LIST layers; // go before a thread of the pool repairs their members
            addLayers(*layerImporter_, layers);
            document_->GetBaseDoc()->TakeIn(layers);
            layersInDocument_ = layerImporter_->getLayerList().count();
            // The batch is given a plain pointer and uses it only when the last instance finishes,
            // so the document has to be alive until then.
            batch_->add(new VORNTolmMTPostProcessDoc{.document = document_.get()});
            return VORN_S_OK;
        });
    }
    // Earlier instances report only whether their document was queued. How the whole batch went is
    // known after finishBatch, so it is joined to the result of the last instance.
    return isLast ? result &= finishBatch() : result;
}

// Whatever happens to one document, the others arrive. Each came in with options of its own.
QEBIResult VORNTolmBRepImporter::finishBatch() {
    VORNTolmMTPostProcessWork& work = *batch_;
    // Declared before discardRest and therefore run after it, as scope exits run in reverse order:
    // discardRest still needs the work.
    scope_exit const terminate([&] { work.TerminateThreadWorkBase(); });
    VORNDynamicArray<Ko_DocumentTag*> documents;
    bool areWhole = work.complete(documents);
    std::exception_ptr stop;
    // Lives outside the loop so that discardRest knows where it stopped. If an exception leaves
    // the loop at 2 of 5 documents, those at 2, 3 and 4 are discarded; after a full run next is 5
    // and nothing is left to discard.
    int next = 0;
    scope_exit const discardRest([&] { // there may be no memory even to begin
        for (; next < documents.count(); ++next) work.discardSolids(*documents[next]);
    });
    for (; next < documents.count(); ++next) {
        Ko_DocumentTag*& document = documents[next];
        // Set as the last step of the hand-over, so it stays false wherever that breaks off,
        // whether or not stopOf returns an exception.
        bool isHandedOver = false;
        std::exception_ptr const ofThis = work.stopOf([&] {
            framework_detail::option_scope const options(document->GetInternalOptions());
            SetEntitiesToBaseDocFrom(document);
            isHandedOver = true;
        });
        if (isHandedOver) continue;
        work.discardSolids(*document);
        areWhole = false;
        // Only the first exception is kept, and it is thrown after the loop. If the first and
        // third of three documents fail, both are discarded, the second arrives, and the caller
        // gets the exception of the first.
        if (!stop) stop = ofThis;
    }
    if (stop) std::rethrow_exception(stop);
    // A second pass, so that no host is told before the loop has dealt with all documents.
    // tellHost reads an option, hence each document's own options are in force again.
    for (Ko_DocumentTag* const document : documents) {
        framework_detail::option_scope const options(document->GetInternalOptions());
        tellHost(document->GetBaseDoc());
    }
    UpdateConversionSummary();
    return areWhole ? VORN_S_OK : VORN_E_FAIL;
}

// The summary

namespace {

// Others has to stay last, because the summary sizes its array of counts as Others + 1, which is 8
// now.
enum Kind { Solids, Sheets, Wires, Points, FreeSurfaces, FreeCurves, FreePoints, Others };

// A point body is a wire body too, so it is asked for first.
Kind kindOf(BODY* body) {
    using Marks = VORNTolmBRepAttribTransfer;
    Ko_BodyTag const* const view = Ko_BodyTag::of(body);
    if (view->isTrimBody()) return Marks::IsFreeSurface(body) ? FreeSurfaces : Sheets;
    if (view->isSolidBody()) return Solids;
    if (view->isVertexBody()) return Marks::IsFreePoint(body) ? FreePoints : Points;
    if (view->isWireBody()) return Marks::IsFreeCurve(body) ? FreeCurves : Wires;
    return Others;
}

// Entities outside a body are counted with the bodies they resemble. Marks of free geometry are
// not asked for here, so a loose vertex counts under Points.
Kind kindOf(ENTITY* entity) {
    int const type = entity->identity();
    if (type == BODY_TYPE) return kindOf(static_cast<BODY*>(entity));
    if (type == FACE_TYPE) return Sheets;
    if (type == WIRE_TYPE || type == EDGE_TYPE) return Wires;
    return type == VERTEX_TYPE ? Points : Others;
}

// Few faces need to be measured: most have an outline that spans some area as seen from outside.
bool isWide(FACE const* face) {
    QEBposition root, last;
    QEBvector spanned;
    double length = 0.0;
    for (LOOP const* const loop : detail::on_chain(face->loop()))
        for (COEDGE const* const coedge : detail::on_ring(loop)) {
            EDGE const* const edge = coedge->edge();
            if (!edge || !edge->geometry()) continue;
            // Each coedge starts afresh at its own start, so no chord is drawn from the end of one
            // loop to the next.
            last = coedge->start_position();
            if (length == 0.0) root = last;
            // Four chords stand for each edge. They follow the coedge: for a reversed one the
            // shares of the edge's range run 0.75, 0.5, 0.25, 0.
            for (double const share : {0.25, 0.5, 0.75, 1.0}) {
                double const t = edge->param_range().interpolate(coedge->sense() ? 1.0 - share : share);
                QEBposition const next = edge->position_at(t);
                // Half the cross product is the area vector of the triangle root, last, next. The
                // sum is the area that the outline spans; parts that run in opposite directions
                // cancel out, as the two rims of a cylinder do, and such a face is then measured.
                spanned += 0.5 * ((last - root) * (next - root));
                length += last.distance_to_point(next);
                last = next;
            }
        }
    // The area is compared with a strip 0.01 mm wide and as long as the outline. A square of 10 mm
    // spans 100 against 0.01 * 40 = 0.4 and is wide; a strip of 10 by 0.001 mm spans 0.01 against
    // about 0.2 and is not.
    return spanned.len() > 0.01 * ko_millimetre() * length;
}

// Of the bodies that the document didn't have before.
int countCollapsedFaces(ENTITY_LIST const& entities, int first) {
    // A wide face is settled by its outline; has_no_area is asked only for the others.
    int count = 0;
    for (int i = first; i < entities.count(); ++i)
        if (is_BODY(entities[i]))
            for (FACE* const face : found<FACE>(entities[i])) count += !isWide(face) && detail::has_no_area(face);
    return count;
}

} // namespace

void VORNTolmBRepImporter::UpdateConversionSummary() {
    ENTITY_LIST* entities = nullptr;
    if (VORNTolmDocument* const target = document_->GetBaseDoc()) target->GetNativeEntityList(entities);
    if (!entities) return;
    // Covers all that the target holds, also what was there before this import, whereas collapsed
    // faces are counted from present_ onwards.
    int counts[Others + 1] = {};
    for (ENTITY* const entity : *entities) ++counts[kindOf(entity)];

    VORNImporterSummary* made = nullptr;
    // The summary is made on demand and then fetched again. If there is still none, or it is of
    // another class, the cast gives null and nothing is written.
    if (!GetSummary(made).IsSuccess() || !made) {
        InitializeVORNImporterSummary();
        GetSummary(made);
    }
    auto* const summary = dynamic_cast<VORNDefaultImporterSummary*>(made);
    if (!summary) return;
    // Stays 0 because kindOf knows no mixed kind. What it puts under Others is not reported.
    summary->AddItem("Mixed Bodies", 0);
    summary->AddItem("Solid Bodies", counts[Solids]);
    summary->AddItem("Sheet Bodies", counts[Sheets]);
    summary->AddItem("Wire Bodies", counts[Wires]);
    summary->AddItem("Acorn Bodies", counts[Points]);
    summary->AddItem("Free Surfaces", counts[FreeSurfaces]);
    summary->AddItem("Free Curves", counts[FreeCurves]);
    summary->AddItem("Free Points", counts[FreePoints]);
    if (int const collapsed = countCollapsedFaces(*entities, present_); collapsed > 0) {
        summary->AddItem("Collapsed Faces", collapsed);
        ko_contain([&] { VORNWarningEvent::Fire("%d faces collapsed", collapsed); });
    }
}
