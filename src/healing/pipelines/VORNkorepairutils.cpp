// Which pipeline heals an import, and the pipelines; those of Ug, VDA and IGES have a file of their own.

#include "healing/pipelines/VORNkorepairutils.h"

#include <cstdlib>
#include <string_view>

#include "cleanup/body_cleanup.h"
#include "foundation/options.h"
#include "foundation/units.h"
#include "healing/pipelines/ko_repairsteps.h"
#include "healing/pipelines/ko_repairwalk.h"
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "model/ko_bodytag.h"
#include "model/ko_cocoontag.h"
#include "model/ko_facetag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/cleaning.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Tells the user once per call that the variable no longer does anything. Just the spellings 1,
// true and TRUE count as switched on; True or yes passes without a word. The value changes nothing
// in the healing that follows.
void warnOfOldVariable() {
    char const* const value = std::getenv("QEB_ExtendSplSurf");
    // getenv gives null for a variable that is not set, and a string_view must not be built from
    // null.
    std::string_view const set = value ? value : "";
    if (set == "1" || set == "true" || set == "TRUE")
        VORNWarningEvent::Fire(
            "The deprecated environment variable QEB_ExtendSplSurf has been omitted. Please use 'DoSplineResurface'  "
            "option or API to set spline resurface option instead\n");
}

// An open body encloses no space, so its faces have no inner side and are made double-sided. A
// closed body keeps its sides as they are. Nothing here turns double-sided faces back, so the
// shells should be in their final state before this is asked.
void makeSidesFit(Ko_BodyTag* body) {
    if (VORNKoRepairUtils::isOpenBody(body->getDef())) VORNKoRepairUtils::makeDoubleSided(body->getDef());
}

} // namespace

void VORNKoRepairUtils::postProcessHeal(Ko_CocoonTag* container) {
    warnOfOldVariable();
    if (!container) return;
    // The order of the rows is the order of precedence: with the options for ProE and STEP both
    // on, the ProE pipeline runs and the STEP one does not. The last row has no option and stands
    // for the case that none is on; it must stay last. The rows hold the addresses of the option
    // pointers, so building this static table does not read the pointers themselves.
    static struct {
        VORNOption* const* option;
        void (*repair)(Ko_CocoonTag*);
    } const formats[] = {{&Ko_OptionDoc::HealBodyPostProcessProE, postProcessRepairProe},
                         {&Ko_OptionDoc::HealBodyPostProcessLorn, postProcessRepairLorn},
                         {&Ko_OptionDoc::HealBodyPostProcessPell, postProcessRepairPell},
                         {&Ko_OptionDoc::HealBodyPostProcessUg, postProcessRepairUg},
                         {&Ko_OptionDoc::HealBodyPostProcessVda, postProcessRepairVda},
                         {&Ko_OptionDoc::HealBodyPostProcessPs, postProcessRepairPs},
                         {&Ko_OptionDoc::HealBodyPostProcessStep, PostProcessRepairStep},
                         {&Ko_OptionDoc::HealBodyPostProcessIges, postProcessRepairIges},
                         {&Ko_OptionDoc::HealBodyPostProcessIdeas, postProcessRepairIdeas},
                         {&Ko_OptionDoc::HealBodyPostProcessInventor, postProcessRepairInventor},
                         {&Ko_OptionDoc::HealBodyPostProcessJT, postProcessRepairJT},
                         {nullptr, [](Ko_CocoonTag* bodies) { bodies->doStandardRepair(); }}};
    // Made before the repair, while the container still lists the bodies as they were imported,
    // and told after it. If the repair throws, tell is not reached.
    Ko_FaultReport const report(container);
    wantedRow(formats).repair(container);
    report.tell();
}

// Unlike the form for a container, this neither warns of the old variable nor makes a fault
// report.
void VORNKoRepairUtils::postProcessHeal(Ko_BodyTag* body) {
    if (body) body->doStandardRepair();
}

// ProE

namespace {

// An arc may lead over a pole only because it was told the wrong way round. Nothing turns it back once it is in two
// parts.
void splitEdgesAtPoles(Ko_BodyTag* body) {
    ko_settle_body(body);
    api_split_edges_at_poles(body->getDef());
}

} // namespace

void VORNKoRepairUtils::postProcessRepairProe(Ko_CocoonTag* container) {
    Ko_RepairWalk::forEachBody(
        container,
        [](Ko_RepairWalk& visit) {
            // An empty entry leaves the container, so that the places reported later have no gap:
            // of a body, an empty entry and a second body, the second body is reported as place 2.
            if (!visit.body()) return visit.remove();
            postProcessRepairProe(visit.body());
            ko_separate_pieces(visit);
        },
        [](Ko_RepairWalk const& visit) {
            // An entry that was empty is passed over in the report too.
            if (visit.body()) ko_report_repaired(visit.place());
        });
}

// The order matters. Splitting at the poles comes first, so that a short piece it leaves still
// meets the removal of small edges. The sides come last, because whether a body is open depends on
// its shells, which the separation may rearrange.
void VORNKoRepairUtils::postProcessRepairProe(Ko_BodyTag* body) {
    if (!body) return;
    splitEdgesAtPoles(body);
    // The limit handed to ko_small_length is a thousand times the kernel's absolute tolerance; a
    // tolerance of 1e-6 would make it 1e-3.
    Ko_PostProcessUtil(body).removeSmallEdges(ko_small_length(1000 * QEBresabs), false);
    body->doStandardRepair();
    // The result is not needed: when the kernel fails, the separation is undone as a whole, and
    // the steps below work on the body as it was.
    SeparateShellsAndLumps(body);
    body->remDuplVerticesByChangeVertGeom();
    makeSidesFit(body);
}

// Lorn

void VORNKoRepairUtils::postProcessRepairLorn(Ko_CocoonTag* container) {
    // The report stands outside the repair and has no condition, so an empty entry is counted and
    // reported like a body.
    Ko_RepairWalk::forEachBody(
        container,
        [](Ko_RepairWalk& visit) {
            VORNDynamicArray<Ko_BodyTag*> splitOff;
            postProcessRepairLorn(visit.body(), splitOff);
            // What was split off goes through this whole pipeline in a turn of its own, so it
            // needs no further repair here.
            visit.join(splitOff);
            ko_separate_pieces(visit);
        },
        [](Ko_RepairWalk const& visit) { ko_report_repaired(visit.place()); });
}

// The trimming has a block of its own, so a kernel error there doesn't keep the repair from
// running. Inside the second block an error skips the steps that remain. For a null body, or one
// that is no single face, splitOff stays as the caller gave it.
void VORNKoRepairUtils::postProcessRepairLorn(Ko_BodyTag* body, VORNDynamicArray<Ko_BodyTag*>& splitOff) {
    if (!body) return;
    TrimBodyFaces(body);
    api_block(
        [&] {
            Ko_PostProcessUtil cleanup(body);
            cleanup.MakeCurvesClosed();
            cleanup.removeSmallEdges(ko_small_length(1e-5), true);
            body->doStandardRepair();
            cleanup.removeSmallTolerantEdges(false);
            body->remDuplVerticesByChangeVertGeom();
            // Asked after the standard repair, since that decides which form the body has by now.
            // The repair of a single face may hand back further bodies; the repair of loops hands
            // back none.
            if (body->isTrimBody())
                splitOff = ko_repair_single_face(body);
            else
                ko_repair_loops(body);
        },
        block_kind::logged);
}

void VORNKoRepairUtils::TrimBodyFaces(Ko_BodyTag*& body) {
    if (!body || optionValue(Ko_OptionDoc::UseSurfaceLimits)) return;
    api_block(
        [&] {
            ko_settle_body(body); // or a face would seem to end at its vertices, or to be the rest of its surface
            trim_body_faces(body->getDef(), "trim");
        },
        block_kind::logged);
}

// Pell

namespace {

// Passes all the bodies to the kernel in one call. Null entries are left out, so a caller may pass
// the body of an empty entry unchecked.
void minimize(VORNDynamicArray<Ko_BodyTag*> const& bodies) {
    ENTITY_LIST entities;
    for (Ko_BodyTag* const body : bodies)
        if (body) entities.add(body->getEntity());
    api_minimize_entities(entities);
}

// The list serves as input and output: it starts with the visited body, and the pieces are added
// behind it. With three touching lumps it grows from one entry to three. The first is the visited
// body itself and must be filtered out, or it would join the container a second time; the other
// two join.
void separateTouchingLumps(Ko_RepairWalk& visit) {
    ENTITY_LIST bodies;
    if (visit.body()) bodies.add(visit.body()->getEntity());
    VORNKoRepairUtils::SeparateLumpsIfOTV(bodies);
    visit.join(listOf<Ko_BodyTag>(bodies, [&](Ko_BodyTag* piece) { return piece != visit.body(); }));
}

} // namespace

void VORNKoRepairUtils::postProcessRepairPell(Ko_CocoonTag* container) {
    // Checked here because the container is used directly further down, not just handed to the
    // walk.
    if (!container) return;
    if (optionValue(Ko_OptionDoc::MergeC1Edges)) mergeC1Edges(container);
    Ko_RepairWalk::forEachBody(
        container,
        [](Ko_RepairWalk& visit) {
            // An array of one element, the body; the 1 is the count.
            minimize({1, visit.body()});
            postProcessRepairPell(visit.body());
            minimize({1, visit.body()});
        },
        [](Ko_RepairWalk const& visit) { ko_report_repaired(visit.turn()); });
    // Shells go before lumps: the bodies split off here join the container, so the next walk
    // visits them as well. The last minimizing takes the container's list afresh and thereby
    // covers the bodies that joined in either step.
    fixOTVRelatedToShell(container);
    Ko_RepairWalk::forEachBody(container, separateTouchingLumps);
    minimize(container->getSolids());
}

void VORNKoRepairUtils::postProcessRepairPell(Ko_BodyTag* body) {
    if (!body) return;
    Ko_PostProcessUtil(body).removeSmallEdges(ko_small_length(5 * Gk_Def::FuzzPos), true);
    body->doStandardRepair();
    // A body that the standard repair leaves empty gets none of the steps below.
    if (isEmpty(body->getDef())) return;
    body->remDuplVerticesByChangeVertGeom();
    makeSidesFit(body);
    cleanup(body->getDef());
}

void VORNKoRepairUtils::mergeC1Edges(Ko_CocoonTag* container) {
    // The cleaning is wanted for this kernel option's sake. Where the kernel doesn't know the
    // option, no body is touched.
    if (!find_option("merge_spline_vertex")) return;
    // Needs its name: an unnamed object would end on this line, before the walk. This one lasts to
    // the end of the function, also when the walk throws.
    pushed_option const merges("merge_spline_vertex", 1);
    Ko_RepairWalk::forEachBody(container, [](Ko_RepairWalk& visit) {
        if (visit.body()) api_clean_entity(visit.body()->getEntity());
    });
}

void VORNKoRepairUtils::cleanup(BODY* body) { api_reset_boxes(body); }

// Ps

void VORNKoRepairUtils::postProcessRepairPs(Ko_CocoonTag* container) {
    // Whether HealBody is on is asked in the form for one body, so progress is reported even when
    // nothing is healed.
    Ko_RepairWalk::forEachBody(
        container, [](Ko_RepairWalk& visit) { postProcessRepairPs(visit.body()); },
        [](Ko_RepairWalk const& visit) { ko_report_repaired(visit.turn()); });
}

// No block surrounds these steps, so a kernel error that a step doesn't keep ends the body's
// repair and passes to the caller. Small edges go after the standard repair here, while ProE, Lorn
// and Pell remove them before it.
void VORNKoRepairUtils::postProcessRepairPs(Ko_BodyTag* body) {
    if (!body || !optionValue(Ko_OptionDoc::HealBody)) return;
    splitEdgesAtPoles(body);
    Ko_PostProcessUtil cleanup(body);
    body->doStandardRepair();
    cleanup.removeSmallEdges(ko_small_length(5e-06), false);
    cleanup.removeSliverFaces(QEBresabs, false);
    cleanup.removeSmallTolerantEdges(true);
    cleanup.fixCurveCntrlPntCoincidence();
    cleanup.fixSurfCntrlPntCoincidence();
}

// STEP

namespace {

// Pieces take the body's place without a turn. An empty list would also make replace take the body
// out, but without a word; ko_drop is given the reason.
void putInItsPlace(Ko_RepairWalk& visit, VORNDynamicArray<Ko_BodyTag*> const& pieces) {
    pieces.count() > 0 ? visit.replace(pieces) : ko_drop(visit, "has nothing left");
}

} // namespace

void VORNKoRepairUtils::PostProcessRepairStep(Ko_CocoonTag* container) {
    Ko_RepairWalk::forEachBody(
        container,
        [](Ko_RepairWalk& visit) {
            VORNDynamicArray<Ko_BodyTag*> pieces;
            // If the healer returns false, the body keeps its place and the pieces are ignored.
            if (VORNStepTolmHealer::ostrel_heal_body(visit.body(), pieces, true)) putInItsPlace(visit, pieces);
        },
        [](Ko_RepairWalk const& visit) { ko_report_repaired(visit.turn() - 1); });
}

// Ideas

void VORNKoRepairUtils::postProcessRepairIdeas(Ko_CocoonTag* container) {
    if (!container) return;
    // The sides are set before the standard repair, which then takes the container as a whole and
    // not body by body.
    Ko_RepairWalk::forEachBody(container, [](Ko_RepairWalk& visit) {
        if (visit.body()) makeSidesFit(visit.body());
    });
    container->doStandardRepair();
    Ko_RepairWalk::forEachBody(container, [](Ko_RepairWalk& visit) {
        if (!visit.body()) return visit.remove();
        // Must come before the wires are taken apart: the new bodies get no turn, so nobody would
        // merge their vertices in this walk.
        visit.body()->remDuplVerticesByChangeVertGeom();
        if (visit.body()->isWireBody()) putInItsPlace(visit, ko_explode_wires(visit.body()));
    });
    fixOTVRelatedToShell(container);
}

// Inventor

void VORNKoRepairUtils::postProcessRepairInventor(Ko_CocoonTag* container) {
    if (!container) return;
    // With TranslateAllStates on, wires and points stay. Otherwise they are dropped first, and the
    // standard repair doesn't see them.
    if (!optionValue(Ko_OptionDoc::TranslateAllStates))
        Ko_RepairWalk::forEachBody(container, [](Ko_RepairWalk& visit) {
            if (visit.body() && is_wire_body(visit.body()->getDef())) ko_drop(visit, "is a wire or a point");
        });
    container->doStandardRepair();
}

// JT

void VORNKoRepairUtils::postProcessRepairJT(Ko_CocoonTag* container) {
    if (!container) return;
    // Comes first, so that the bodies split off here also get the standard repair and the merging
    // of vertices.
    fixOTVRelatedToShell(container);
    container->doStandardRepair();
    Ko_RepairWalk::forEachBody(container, [](Ko_RepairWalk& visit) { postProcessRepairJT(visit.body()); });
}

void VORNKoRepairUtils::postProcessRepairJT(Ko_BodyTag* body) {
    if (body && !isEmpty(body->getDef())) body->remDuplVerticesByChangeVertGeom();
}
