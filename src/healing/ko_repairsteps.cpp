/*
 * Steps from which the repair of bodies is put together. Those that change what a Ko_RepairWalk
 * holds tell it so through replace, join or remove. Bodies that the others return are for the
 * caller to hand on, as ko_take_in does with those split off.
 */
#include "healing/ko_repairsteps.h"

#include "PrivateInterfaces/ko_edgeutl.h"
#include "attributes/entity_name.h"
#include "cleanup/VORNTolmLoopRepair.h"
#include "cleanup/ko_facerepairinput.h"
#include "cleanup/ko_repairloops.h"
#include "healing/ko_repairwalk.h"
#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "model/walks.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/separation.h"
#include "platform/kernel/runtime/blocks.h"

VORNDynamicArray<Ko_BodyTag*> ko_separate_lumps(BODY* body) {
    int count = 0;
    BODY** pieces = nullptr;
    outcome const result =
        api_block([&] { check_outcome(api_separate_body(body, count, pieces)); }, block_kind::logged);
    // Owns the array from here, so that both returns below free it; the bodies that it names live
    // on.
    tolm_array_ptr<BODY*> const owned(pieces);
    if (!result.ok() || !pieces) return {1, Ko_BodyTag::of(body)}; // also when there is one lump only
    VORNDynamicArray<Ko_BodyTag*> bodies;
    for (int i = 0; i < count; ++i) bodies.add(Ko_BodyTag::of(pieces[i]));
    return bodies;
}

void ko_separate_pieces(Ko_RepairWalk& visit) {
    Ko_BodyTag* const body = visit.body();
    if (body && !body->isVertexBody()) visit.replace(ko_separate_lumps(body->getDef()));
}

void ko_drop(Ko_RepairWalk& visit, char const* fault) {
    // The name is read while the visit still has its body. There must be one: unlike
    // ko_separate_pieces, this doesn't ask.
    VORNWarningEvent::Fire("%s %s and is deleted", ko_name_of(visit.body()->getEntity()).c_str(), fault);
    visit.remove();
}

VORNDynamicArray<Ko_BodyTag*> ko_explode_wires(Ko_BodyTag* body) {
    ENTITY_LIST pieces;
    Ko_PostProcessUtil(body).ExplodeFaultyWireBody(pieces);
    return listOf<Ko_BodyTag>(pieces);
}

void ko_repair_loops(Ko_BodyTag* body) {
    Ko_RepairLoops driver(body);
    if (!driver.preconditionsMet) return;
    Ko_FaceRepairInput input;
    // Fills the input that the repair then works from, so the two can't change places.
    driver.classify(input);
    driver.repair(input);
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

int ko_remove_faces_without_surface(Ko_BodyTag* body) {
    int removed = 0;
    for (Ko_FaceTag* const face : body->getFaces()) {
        if (face->getDef()->geometry()) continue;
        BODY* alone = nullptr;
        // The face gets a body of its own, so that deleting it leaves its neighbours alone. One
        // that can't be unhooked stays and isn't counted: of three such faces with one refusal,
        // two are reported.
        if (!api_unhook_face(face->getDef(), alone).ok()) continue;
        api_delent(alone);
        ++removed;
    }
    return removed;
}

VORNDynamicArray<Ko_FaceTag*> ko_one_loop_faces(Ko_BodyTag const* body) {
    VORNDynamicArray<Ko_FaceTag*> faces;
    // Faces without any loop, such as a whole sphere, are passed over just like those with holes.
    for (Ko_FaceTag* const face : body->getFaces())
        if (face->getNumberOfLoops() == 1) faces.add(face);
    return faces;
}

void ko_report_repaired(int number) { VORNStartTranslateRepairEvent::Fire("ToTolmRepair", "BRep", number); }
