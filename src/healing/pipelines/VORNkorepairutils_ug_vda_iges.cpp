// The pipelines of Ug, VDA and IGES, which treat wires and single faces apart. Wires beside faces make no wire of a
// body: they are served with its faces.

#include "cleanup/body_cleanup.h"
#include "cleanup/ko_removesmallelements.h"
#include "foundation/options.h"
#include "foundation/units.h"
#include "healing/pipelines/VORNkorepairutils.h"
#include "healing/pipelines/ko_repairsteps.h"
#include "healing/pipelines/ko_repairwalk.h"
#include "model/ko_bodytag.h"
#include "model/ko_cocoontag.h"
#include "model/ko_edgetag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/option_scope.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/scope.h"

// Two separate steps: the splitting is for wire bodies, the merging for whichever body is passed
// with the flag on. Ug and IGES pass false and merge later, where they want it.
void VORNKoRepairUtils::splitWireBody(Ko_BodyTag* body, bool mergeVertices) {
    if (!body) return;
    int constexpr corners = 1;
    ENTITY_LIST pieces;
    if (body->isWireBody())
        for (Ko_EdgeTag* const edge : body->getWireEdges()) api_split_edge_at_disc(edge->getDef(), pieces, corners);
    if (mergeVertices) body->remDuplVerticesByChangeVertGeom();
}

bool VORNKoRepairUtils::isWireSmall(Ko_BodyTag* body) {
    if (!body || !is_wire_body(body->getDef())) return false;
    VORNDynamicArray<Ko_EdgeTag*> const edges = body->getWireEdges();
    // The count is checked before the first edge is read. An edge exactly as long as the tolerance
    // still counts as small; two tiny edges do not.
    return edges.count() == 1 && Gk_Func::lesseq(edges[0]->getDef()->length(1), Gk_Def::FuzzPos, 0.0);
}

// Ug

void VORNKoRepairUtils::postProcessRepairUg(Ko_CocoonTag* container) {
    Ko_RepairWalk::forEachBody(
        container,
        [](Ko_RepairWalk& visit) {
            Ko_BodyTag* const body = visit.body();
            // An empty entry leaves the container. There is no body to take out of the kernel
            // model.
            if (!body) return visit.replace({});
            if (ko_is_of_points(body)) return;
            // Remembered for the end of the turn, where wires and bodies with faces part ways
            // again.
            bool const isWire = body->isWireBody();
            if (isWire) splitWireBody(body, false);

            Ko_PostProcessUtil cleanup(body);
            cleanup.fixCurveForms();
            cleanup.removeSmallEdges(0.0, false);
            body->doStandardRepair();
            cleanup.removeSmallTolerantEdges(true);
            cleanup.removeSliverFaces(QEBresabs, false);

            // Before the count below: a body whose faces all lack a surface has none left
            // afterwards and is dropped. A wire has no faces to begin with, so the count would
            // drop it wrongly; it gets its vertices merged instead.
            ko_remove_faces_without_surface(body);
            if (isWire)
                body->remDuplVerticesByReplaceVert();
            else if (body->getFaces().count() == 0)
                ko_drop(visit, "has no face left");
        },
        [](Ko_RepairWalk const& visit) {
            // The turn goes on counting past removed bodies: if the second of three is dropped, 1
            // and 3 are reported.
            if (!visit.isRemoved()) ko_report_repaired(visit.turn());
        });
}

// Vda

void VORNKoRepairUtils::postProcessRepairVda(Ko_CocoonTag* container) {
    Ko_RepairWalk::forEachBody(
        container,
        [](Ko_RepairWalk& visit) {
            Ko_BodyTag* const body = visit.body();
            if (!body || ko_is_of_points(body)) return;
            // Before the splitting, since the test is for a wire of one single edge.
            if (isWireSmall(body)) return ko_drop(visit, "is a wire without length");
            bool const isWire = is_wire_body(body->getDef());
            // The flag is on for wires alone. A single face has its vertices merged further down.
            splitWireBody(body, isWire);

            // Repairs of faces need the option and a body that is no wire. The standard repair
            // below runs even with the option off.
            bool const repairsGeometry = optionValue(Ko_OptionDoc::RepairGeometry),
                       repairsFaces = repairsGeometry && !isWire;
            Ko_PostProcessUtil cleanup(body);
            if (repairsGeometry) cleanup.fixCurveForms();
            if (repairsFaces) {
                cleanup.fixSurfaceForms();
                cleanup.removeSmallEdges(ko_small_length(5 * Gk_Def::FuzzPos), true);
            }
            body->doStandardRepair();

            // Asked after the standard repair and kept, because the repair of the single face may
            // change the answer, and the last step needs it too.
            bool const isSingleFace = body->isTrimBody();
            if (isSingleFace) {
                // The bodies that come out of the single face are taken in by the visit, while the
                // steps below go on with the body itself.
                ko_take_in(visit, ko_repair_single_face(body));
                cleanup.fixLeftOverCurveSelfIntTrim();
                body->remDuplVerticesByChangeVertGeom();
            }
            if (repairsFaces) cleanup.removeSmallTolerantEdges(true);
            if (isSingleFace) Ko_PostProcessUtil(body).removeSliverFaces(ko_small_length(1.5e-05), false);
        },
        [](Ko_RepairWalk const& visit) {
            // By place, not by turn: if the second of three bodies is dropped, the third is
            // reported as 2.
            if (!visit.isRemoved()) ko_report_repaired(visit.place());
        });
}

// IGES

namespace {

// Here the standard repair may trim surfaces that show no error. The option is on for this thread alone. Hosts know
// it as off after an import from IGES, whatever they had set.
void repairAndTrim(Ko_BodyTag* body) {
    VORNOption* const trims = Ko_OptionDoc::TrimSurfsWithoutErr;
    // Declared before the option scope and therefore run after that has ended. So the false
    // reaches the surrounding options and not the thread's own set. It also runs when the repair
    // throws.
    scope_exit const switchOff([&] { trims->SetValue(false); });
    framework_detail::option_scope const own(framework_detail::new_option_set());
    trims->SetValue(true);
    body->doStandardRepair();
}

void repairFromIges(Ko_RepairWalk& visit) {
    Ko_BodyTag* const body = visit.body();
    if (!body) return;
    // Both are asked before the first step and kept for all that follow, while Vda looks for a
    // single face after the standard repair.
    bool const isWire = is_wire_body(body->getDef()), isSingleFace = body->isTrimBody();
    double const small = ko_small_length(5 * Gk_Def::FuzzPos);
    VORNKoRepairUtils::splitWireBody(body, false);

    Ko_PostProcessUtil cleanup(body);
    cleanup.fixCurveForms();
    if (!isWire) {
        cleanup.fixSurfaceForms();
        cleanup.removeSmallEdges(small, true);
    }
    repairAndTrim(body);
    if (!isWire) {
        cleanup.removeSmallTolerantEdges(true);
        // A single face may yield further bodies, which the visit takes in. Any other body with
        // faces has its loops repaired in place.
        isSingleFace ? ko_take_in(visit, ko_repair_single_face(body)) : ko_repair_loops(body);
    }
    if (isSingleFace) body->remDuplVerticesByChangeVertGeom();
    cleanup.removeSingleVertexSmallLinearEdge(small);
    cleanup.fixCurveCntrlPntCoincidence();
    cleanup.fixSurfCntrlPntCoincidence();

    // With AcceptBadData on, such faces are kept and the body cannot be dropped here.
    if (isSingleFace && !optionValue(Ko_OptionDoc::AcceptBadData)) {
        cleanup.removeBadUVFaces();
        // Asks afresh whether it is a wire body, for the faces may have just gone. A body that
        // still has wires stays.
        if (body->getFaces().count() == 0 && !body->isWireBody()) {
            VORNWarningEvent::Fire("1 body containing degenerate face(s) removed");
            // Leaves at once: the two repairs below must not touch a body that has been removed.
            return visit.remove();
        }
    }
    cleanup.fixLeftOverCurveIrreg();
    cleanup.fixLeftOverCurveSelfInt();
}

} // namespace

void VORNKoRepairUtils::postProcessRepairIges(Ko_CocoonTag* container) {
    if (!container) return;
    // Nothing is healed without HealBody, but progress is still reported, from 1 up to the number
    // of entries.
    if (!optionValue(Ko_OptionDoc::HealBody)) {
        for (int i = 1; i <= container->getSolids().count(); ++i) ko_report_repaired(i);
        return;
    }
    Ko_RepairWalk::forEachBody(container, repairFromIges, [](Ko_RepairWalk const& visit) {
        // Bodies that joined are left out, so no number exceeds the count at the start: with three
        // bodies, one split off from the first has turn 4 and is not reported.
        if (visit.body() && !visit.hasJoined() && !visit.isRemoved()) ko_report_repaired(visit.turn());
    });
}
