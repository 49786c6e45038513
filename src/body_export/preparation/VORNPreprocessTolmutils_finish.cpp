// One body is finished for its target format.

#include <algorithm>
#include <initializer_list>

#include "body_export/preparation/VORNPreprocessTolmutils.h"
#include "cleanup/body_cleanup.h"
#include "cleanup/ko_removesmallelements.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/ko_facetag.h"
#include "model/walks.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/documents/internal_options.h"
#include "platform/kernel/modelling/cleaning.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

using Utils = VORNPreprocessTolmUtils;

namespace {

using Step = void (*)(Ko_BodyTag*);

// In turn. One that fails is undone, and the body goes on without it.
void take(std::initializer_list<Step> steps, Ko_BodyTag* body) {
    // Each step has its own attempt, so a failure costs that step alone, and the next works on
    // what the successful ones left.
    for (Step const step : steps) ko_attempt([&] { step(body); });
}

// A Step returns nothing, while removeScarEdges returns a bool and is overloaded, so it can't
// stand in a list of steps itself.
void removeScars(Ko_BodyTag* body) { Utils::removeScarEdges(body); }
void convertToSplines(Ko_BodyTag* body) { body->bspline(true, false); }
void convertIfWanted(Ko_BodyTag* body) {
    if (optionValue(Ko_OptionDoc::ConvertSpline)) convertToSplines(body);
}

double sliverTolerance() { return optionValue(Ko_OptionDoc::RemoveSliverFaceTolerance, 0.0); }
double shortEdgeTolerance() { return optionValue(Ko_OptionDoc::RemoveSmallEdgeTolerance, 0.0); }

} // namespace

void Utils::PreProcessBodyLorn(Ko_BodyTag* body) { take({removeScars, ReparametrizeBadFaces}, body); }
void Utils::PreProcessBodyStep(Ko_BodyTag* body) { take({removeScars}, body); }
void Utils::PreProcessBodyVda(Ko_BodyTag* body) { take({removeScars}, body); }

namespace {

void nameAfterOnlyFace(Ko_BodyTag* body) {
    auto const faces = body->getFaces();
    VORNString own, ofFace;
    // With several faces no single name would fit, and with none there is nothing to take.
    if (faces.count() != 1) return;
    Ko_AttribTransfer::getLabel(body->getEntity(), own);
    Ko_AttribTransfer::getLabel(faces[0]->getDef(), ofFace);
    // A name of the body's own wins, and an unnamed face changes nothing.
    if (own.isEmpty() && !ofFace.isEmpty()) Ko_AttribTransfer::setLabel(body->getEntity(), ofFace);
}

void splitIfWanted(Ko_BodyTag* body) {
    if (!optionValue(Ko_OptionDoc::SplitBody) && !optionValue(Ko_OptionDoc::SplitPeriodic)) return;
    VORNOption* const trims = Ko_OptionDoc::TrimAllEdgesAfterSplit;
    // The keeper comes before SetValue because the option is shared: it must get hold of the value
    // that other bodies are to see again.
    VORNOptionKeeper const kept(trims);
    if (trims) trims->SetValue(true);
    body->splitPeriodics();
}

void removeShortEdges(Ko_BodyTag* body) { Ko_PostProcessUtil(body).removeSmallEdges(shortEdgeTolerance(), false); }

void removeSlivers(Ko_BodyTag* body) {
    // A placement that scales by 2.0 passes true; 1.0 and 0.5 pass false.
    bool const isEnlarged = get_owner_transf(body->getDef()).scaling() > 1.0;
    Ko_PostProcessUtil(body).removeSliverFaces(sliverTolerance(), isEnlarged);
}

} // namespace

void Utils::PreProcessBodyPell(Ko_BodyTag* body) {
    // The name is taken before the split, which can make several faces of the only one. Short
    // edges and slivers come after it, so that they are also looked for in the pieces.
    take({nameAfterOnlyFace, splitIfWanted, removeShortEdges, removeSlivers, ReparametrizeBadFaces}, body);
}

void Utils::PreProcessBodyIges(Ko_BodyTag* body) {
    if (!body) return;
    // Scars come last, so the search runs over the edges as splitting and conversion left them.
    take({[](Ko_BodyTag* each) { each->removeScribes(true); }, [](Ko_BodyTag* each) { each->splitPeriodics(); },
          [](Ko_BodyTag* each) { each->applyTrans(); }, convertIfWanted, removeScars},
         body);
}

namespace {

bool cleansModels() {
    return optionValue(VORNInternalOptionManager::GetOption(VORNOptionName::XTolm_Export_Preprocess_CleanModel));
}

// check_outcome turns a failed result into an error, which is what lets take() undo this step.
void cleanTolmModel(Ko_BodyTag* body) { check_outcome(api_clean_body(body->getDef())); }

} // namespace

void Utils::PreProcessBodyGeneric(Ko_BodyTag* body) {
    if (!body) return;
    if (cleansModels())
        take({cleanTolmModel, ko_remove_tiny_faces, removeScars}, body);
    else
        take({ko_remove_tiny_faces}, body);
}

void Utils::PreProcessBodyIdeas(Ko_BodyTag* body) {
    // Slivers first: they are told by their straight sides, which splines no longer show.
    take({[](Ko_BodyTag* each) { Ko_PostProcessUtil(each).removeSliverFaces(QEBresabs, true); }, convertToSplines,
          removeScars},
         body);
}

namespace {

void removeSliversAndShortEdges(Ko_BodyTag* body) {
    // Zero or a negative tolerance turns off both parts: with 0.0 for slivers and 0.01 for short
    // edges, no edge is looked at either. The negated form also stops a NaN.
    if (!(sliverTolerance() > 0.0)) return;
    Ko_PostProcessUtil(body).removeSliverFaces(sliverTolerance(), false);
    ENTITY_LIST unread;
    // The smaller limit counts: an option of 0.01 and a determined 0.002 give 0.002, so a generous
    // option can't reach beyond what suits the body.
    api_detect_short_edges(body->getDef(), unread,
                           std::min(shortEdgeTolerance(), determine_sliver_tolerance(body->getDef())), 1);
}

} // namespace

void Utils::PreProcessBodyDefault(Ko_BodyTag* body) {
    if (body) take({removeSliversAndShortEdges, convertIfWanted}, body);
}

// Steps

void Utils::RemoveFacesWithNoGeometry(Ko_BodyTag* body) {
    if (body) ko_remove_faces_without_surface(body);
}

// Scars are collected before any is cleaned, because cleaning changes the topology that the search
// walks through. A null body has none and gives false.
bool Utils::removeScarEdges(Ko_BodyTag* body) {
    Ko_TaskScope const task("RemoveScarEdges");
    ENTITY_LIST scars;
    if (body)
        for (EDGE* const edge : found<EDGE>(body->getDef())) {
            COEDGE const* const side = edge->coedge();
            // An edge may lack a coedge, a loop or a partner, as in wires and at open borders.
            // Without the test of side->loop(), two coedges that have no loop would match as null
            // with null. Only the first coedge and its partner are compared.
            if (side && side->loop() && side->partner() && side->partner()->loop() == side->loop()) scars.add(edge);
        }
    if (scars.count() == 0) return false;
    api_block([&] {
        // This attribute keeps an edge from being merged away, so it has to go before the
        // cleaning. Both happen in one block, along with the check of the outcome.
        for (ENTITY* const edge : scars)
            if (ATTRIB* const mark = find_attrib(edge, ATTRIB_ST_TYPE, NO_MERGE_ATTRIB_TYPE)) mark->lose();
        check_outcome(api_clean_list_of_entities(scars));
    });
    // The block's outcome isn't looked at: true says that scars were found, even if cleaning them
    // failed.
    return true;
}

// Null entries stand for removed solids and are passed over, as is whatever isn't a BODY. Each
// body is contained by itself, so a failure in one leaves the others their turn, and one body with
// scars is enough for true.
bool Utils::removeScarEdges(Ko_DocumentTag* document) {
    bool hadScars = false;
    if (document)
        for (Ko_BodyTag* const body : document->GetSolids())
            if (body && is_BODY(body->getEntity())) ko_contain([&] { hadScars |= removeScarEdges(body); });
    return hadScars;
}
