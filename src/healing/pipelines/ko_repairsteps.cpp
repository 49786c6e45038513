/*
 * Cuts bodies into lumps, drops them, explodes wires, and puts curves, senses and loops in order.
 * Steps that change which bodies exist go through the Ko_RepairWalk of the current turn, or hand
 * back a list for the caller to pass on. Ko_FaultReport brackets the whole repair: its constructor
 * notes the solids beforehand, and tell() checks what the container lists afterwards, tracing a
 * piece back to the body it came from.
 */
#include "healing/pipelines/ko_repairsteps.h"

#include <memory>
#include <string>

#include "cleanup/body_cleanup.h"
#include "cleanup/loops/VORNTolmLoopRepair.h"
#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/loops/ko_scars.h"
#include "cleanup/loops/ko_seams.h"
#include "cleanup/loops/ko_settlesenses.h"
#include "cleanup/tolerances/VORNTolmEntityTolerizer.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "foundation/units.h"
#include "healing/pipelines/VORNkorepairutils.h"
#include "healing/pipelines/ko_repairwalk.h"
#include "model/VORNKOBodyCache.h"
#include "model/entity_name.h"
#include "model/ko_bodytag.h"
#include "model/ko_cocoontag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/walks.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/separation.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

VORNDynamicArray<Ko_BodyTag*> ko_separate_lumps(BODY* body) {
    int count = 0;
    BODY** pieces = nullptr;
    api_block([&] { check_outcome(api_separate_body(body, count, pieces)); }, block_kind::logged);
    // The holder frees the array of pointers on return; the bodies in it live on.
    tolm_array_ptr<BODY*> const owned(pieces);
    if (!pieces) return {1, Ko_BodyTag::of(body)}; // also when there is one lump only
    VORNDynamicArray<Ko_BodyTag*> bodies;
    for (int i = 0; i < count; ++i) bodies.add(Ko_BodyTag::of(pieces[i]));
    return bodies;
}

void ko_separate_pieces(Ko_RepairWalk& visit) {
    Ko_BodyTag* const body = visit.body();
    if (body && !ko_is_of_points(body)) visit.replace(ko_separate_lumps(body->getDef()));
}

// The name has to be read before remove(), which loses the entity. The fault follows the name, so
// it must read as the rest of a sentence. The turn needs a body that is not null.
void ko_drop(Ko_RepairWalk& visit, char const* fault) {
    VORNWarningEvent::Fire("%s %s and is deleted", ko_name_of(visit.body()->getEntity()).c_str(), fault);
    visit.remove();
}

VORNDynamicArray<Ko_BodyTag*> ko_explode_wires(Ko_BodyTag* body) {
    ENTITY_LIST pieces;
    Ko_PostProcessUtil(body).ExplodeFaultyWireBody(pieces);
    return listOf<Ko_BodyTag>(pieces);
}

bool ko_is_of_points(Ko_BodyTag const* body) {
    return is_wire_body(body->getDef()) && body->getWireEdges().count() == 0;
}

// Faces rule a point out, and so does a second coedge or a vertex without geometry.
VERTEX* ko_lone_point(ENTITY* entity) {
    if (!is_BODY(entity) || !hasPoint(entity) || found(api_get_faces, entity).count() > 0) return nullptr;
    ENTITY_LIST const coedges = found(api_get_coedges, entity);
    VERTEX* const vertex = static_cast<COEDGE*>(coedges[0])->start();
    return coedges.count() == 1 && vertex->geometry() ? vertex : nullptr;
}

// An error in the pcurve step passes to the caller and skips the rest. Each later step is undone
// by itself when it fails, and the next one still runs.
void ko_settle_body(Ko_BodyTag* body) {
    VORNTolmEntityTolerizer::FixPcurveDirectionErrors(body->getEntity());
    auto const alone = [](auto const& work) { // one may fail without the others
        error_trap([&] { all_or_nothing(work); });
    };
    // The faces share one trap, so an error at one of them undoes the arcs and halves of them all.
    alone([&] {
        for (ENTITY* const each : found(api_get_faces, body->getDef())) {
            auto* const face = static_cast<FACE*>(each);
            if (!face->dead()) ko_close_arcs(face);
            if (!face->dead()) ko_join_halves(face); // it may have joined one before it
        }
    });
    // The faces are asked for anew, since joining halves above can leave some dead.
    alone([&] { ko_settle_senses(found(api_get_faces, body->getDef())); });
    // Writers disagree on how the shell of a void is told.
    for (LUMP* const lump : detail::chain(body->getDef()->lump())) alone([&] { ko_turn_cavities(lump); });
}

// Seams come second, so that they are added to the faces as FixLoops leaves them.
void ko_repair_loops(Ko_BodyTag* body) {
    VORNTolmBodyLoopRepair(body->getDef()).FixLoops();
    ko_add_seams(body);
}

VORNDynamicArray<Ko_BodyTag*> ko_repair_single_face(Ko_BodyTag* body) {
    VORNTolmBodyLoopRepair repair(body->getDef());
    repair.FixLoops();
    return repair.GetNewBodies();
}

void ko_take_in(Ko_RepairWalk& visit, VORNDynamicArray<Ko_BodyTag*> const& splitOff) {
    if (splitOff.count() == 0) return;
    VORNWarningEvent::Fire("%d new body[ies] created in loop repair", splitOff.count());
    visit.join(splitOff);
}

namespace {

// In millimetres. Files with few digits, and sewn faces, stay below it. What is farther off belongs elsewhere, and a
// tolerance that reaches so far only hides it.
double constexpr mostOff = 0.1;

// The first that is found; empty: the body is sound.
std::string faultOf(BODY* body) {
    // The kernel's own check comes first; a null list means that it found nothing. The holder
    // frees the list on every way out.
    insanity_list* found = nullptr;
    check_outcome(api_check_entity(body, found));
    std::unique_ptr<insanity_list> const faults(found);
    if (faults) return message_text(faults->data()->get_insane_id());
    for (Ko_EdgeTag* const edge : Ko_BodyTag::of(body)->getEdges()) {
        if (ko_lacks_curve(edge->getDef())) return "an edge has no curve";
        // The factor turns millimetres into model units: with a unit of one metre the limit would
        // be 0.0001. A tolerance exactly at the limit still passes.
        if (edge->getDef()->tolerance() > mostOff * ko_millimetre()) return "an edge lies far from its faces";
    }
    // The global qualifier is needed, as the local list named found hides the function.
    for (VERTEX const* const vertex : ::found<VERTEX>(body))
        if (vertex->tolerance() > mostOff * ko_millimetre()) return "a vertex lies far from its edges";
    for (ENTITY* const entity : ::found(api_get_faces, body)) {
        auto* const face = static_cast<FACE*>(entity);
        if (!ko_is_bound(face)) return "the loops of a face do not bound one region";
        for (LOOP const* const loop : detail::on_chain(face->loop()))
            if (ko_fit(loop) < 0) return "a face looks another way than those beside it";
    }
    return {};
}

} // namespace

Ko_FaultReport::Ko_FaultReport(Ko_CocoonTag const* container) : container_(container) {
    for (Ko_BodyTag* const body : container->getSolids()) {
        if (!body || !is_BODY(body->getEntity())) continue;
        // Six faces that are all one-sided make a solid; with one two-sided face among them the
        // body is not noted.
        int faces = 0, twoSided = 0;
        for (FACE const* const face : found<FACE>(body->getEntity())) ++faces, twoSided += face->sides() != 0;
        if (faces > 1 && twoSided == 0) solids_.insert(body); // one alone is a sheet that nobody called so
    }
}

void Ko_FaultReport::tell() const {
    for (Ko_BodyTag* const body : container_->getSolids()) {
        if (!body || !is_BODY(body->getEntity())) continue;
        std::string fault;
        // A check that throws costs its own body alone: that is reported, and the next body is
        // asked.
        outcome const asked = error_trap([&] {
            fault = faultOf(body->getDef());
            // A lump cut from a solid is a new body. wholeOf leads back to the one noted before
            // the repair, so an open piece of a solid is told as well.
            bool const wasSolid = solids_.contains(container_->wholeOf(body));
            if (fault.empty() && wasSolid && !is_wire_body(body->getDef()) &&
                VORNKoRepairUtils::isOpenBody(body->getDef()))
                fault = "a solid is open";
        });
        if (!asked.ok()) fault = "its check breaks off";
        if (!fault.empty())
            VORNWarningEvent::Fire("%s is still faulty after its repair: %s", ko_name_of(body->getEntity()).c_str(),
                                   fault.c_str());
    }
}

void ko_report_repaired(int number) { VORNStartTranslateRepairEvent::Fire("ToTolmRepair", "BRep", number); }
