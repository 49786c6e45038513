// Repairs for whoever wants one of them alone.

#include "cleanup/body_cleanup.h"

#include "cleanup/spline_repairs.h"
#include "cleanup/tolerances/VORNTolmEntityTolerizer.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "cleanup/vertex_cleanup.h"
#include "foundation/kernel_check.h"
#include "foundation/surface_check.h"
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

// Single repairs on the body in body_, apart from the first, which passes a given list of edges
// on. The two wire repairs run each edge in a block of its own, while the resurfacing walks the
// faces and passes over those that aren't splines, aren't singular or can't be fitted. They don't
// depend on one another, so each can be called alone.
void Ko_PostProcessUtil::ReplaceEdgeCrvWithExactIntCurves(ENTITY_LIST const& edges) {
    VORNStepTolmHealer::changeEdgeCrvToExactIntCurves(edges);
}

bool Ko_PostProcessUtil::SplitWireEdgeAtDisc() {
    if (!body_ || !body_->isWireBody()) return false;
    outcome last;
    ENTITY_LIST made;
    for (Ko_EdgeTag* const edge : body_->getWireEdges())
        error_trap([&] { last = api_split_edge_at_disc(edge->getDef(), made, 1); });
    // Once for the whole body after the last split, and only if the splits made something.
    if (made.count() > 0) Ko_VertexUtil(body_->getDef()).remDuplVerticesByChangeVertGeom();
    return last.ok();
}

bool Ko_PostProcessUtil::fixfreeCurveSelfInterxn() {
    if (!body_) return true;
    for (Ko_EdgeTag* const edge : body_->getWireEdges())
        ko_contain([&] {
            intcurve const* const shape = ko_spline_of(edge->getDef());
            if (!shape || !VORNTolmEntityTolerizer::check_curve_self_intersection(*shape)) return;
            QEBinterval const range = detail::curve_range(edge->getDef());
            // Trimming helps only where the edge uses less than its whole curve, by more than
            // QEBresnor. An edge over 0 to 4 of a curve that runs from 0 to 10 is cut down to its
            // part; one over 0 to 10 would keep the crossing and is left alone.
            if (range.length() < shape->param_range().length() - QEBresnor) subsetCurve(edge->getDef());
        });
    return true;
}

void Ko_PostProcessUtil::resurfaceWithOldPCurves() {
    if (!body_) return;
    option_header const* const newPCurves = find_option("new_pcurve");
    for (Ko_FaceTag* const tag : body_->getFaces()) {
        FACE* face = tag->getDef();
        surface const* const ground = detail::surface_of(face);
        if (!is_spline(ground)) continue;
        // A surface that crosses itself does so at any pace.
        auto const found = ko_check_surface(*ground, {check_self_intersecting, check_singular});
        bool const isSingular = found && found->status() == check_singular;
        // Without the option there is no setting to turn round, so even a singular face keeps its
        // surface.
        if (!isSingular || !newPCurves) continue;
        // Fits with the option the other way round: 0 becomes 1, anything else 0. The object lives
        // for one turn of the loop, so the next face starts from the original setting again.
        pushed_option const otherWay("new_pcurve", newPCurves->as_int() ? 0 : 1);
        if (!api_spline_resurface(face, face, resurface_options()).ok()) continue;
        for (Ko_EdgeTag* const edge : tag->getEdges()) edge->setTolerance(nullptr, true); // the fit may lie beside it
    }
}
