/*
 * Repairs the spline curves of a body's edges where a check finds them irregular or
 * self-intersecting. A curve is first cut down to the range its edge uses, and fitted anew only if
 * the fault is still there; the result then replaces the edge's curve. Most entry points go
 * through the wire edges, while the trimming one takes every edge and may finish with a standard
 * repair. A null body counts as success throughout.
 */
#include <memory>

#include "PrivateInterfaces/ko_edgeutl.h"
#include "cleanup/ko_followcurve.h"
#include "foundation/kernel_check.h"
#include "geometry_import/curves/ko_edgeutl.h"
#include "healing/VORNTolmEntityTolerizer.h"
#include "healing/ko_bodytagUtils.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using Spline = std::unique_ptr<bs3_curve_def>;

bool isFaulty(Spline const& shape, check_status fault) {
    intcurve const trial(bs3_curve_copy(shape.get()), 0.0);
    return Ko_CrvApproxUtil::CheckCurve(&trial, fault);
}

// The edge's part of its curve, without the fault. Null: the curve has none, or can't be mended.
//
// What lies beyond the edge often is all that's wrong. Only a fault within it needs a new fit.
Spline mended(EDGE const* edge, intcurve const& shape, check_status fault) {
    QEBinterval const range = detail::curve_range(edge);
    Spline part(bs3_curve_subset(shape.cur(), shape.reversed() ? -range : range, QEBresabs));
    if (!part) return nullptr;
    // A piece cut from a closed spline may be open, so its form is determined again before the
    // check.
    bs3_curve_determine_form(part.get());
    if (!isFaulty(part, fault)) return part;
    std::unique_ptr<curve> none;
    bs3_curve_def* fitted = part.get();
    for (int const steps : {20, 10})
        if (Ko_CrvApproxUtil::replaceCurve(fitted, none, steps)) return Spline(fitted);
    return nullptr;
}

// False: there is a fault, and it stays.
bool mend(EDGE* edge, check_status fault) {
    intcurve const* const shape = ko_spline_of(edge);
    if (!shape || !Ko_CrvApproxUtil::CheckCurve(shape, fault)) return true;
    bool isMended = false;
    ko_contain([&] {
        Spline made = mended(edge, *shape, fault);
        if (!made) return;
        all_or_nothing([&] { ko_set_plain_curve(edge, made.release(), QEBresfit); });
        // Set last, so that a block left early still reports the fault as unmended.
        isMended = true;
    });
    return isMended;
}

void mendWires(Ko_BodyTag const* body, check_status fault) {
    if (!body) return;
    for (Ko_EdgeTag* const edge : body->getWireEdges()) mend(edge->getDef(), fault);
}

} // namespace

bool Ko_PostProcessUtil::fixfreeCurveIrregularity() {
    if (!body_) return true;
    for (Ko_EdgeTag* const edge : body_->getWireEdges())
        if (!mend(edge->getDef(), check_irregular)) return false;
    return true;
}

bool Ko_PostProcessUtil::fixfreeCurveSelfInterxn() {
    if (!body_) return true;
    for (Ko_EdgeTag* const edge : body_->getWireEdges())
        ko_contain([&] {
            intcurve const* const shape = ko_spline_of(edge->getDef());
            if (!shape || !VORNTolmEntityTolerizer::check_curve_self_intersection(*shape)) return;
            QEBinterval const range = detail::curve_range(edge->getDef());
            // Only cuts, never fits: an edge from 2 to 5 on a curve from 0 to 10 loses the unused
            // ends, while an edge that uses the whole curve keeps it as it is, self-intersection
            // included.
            if (range.length() < shape->param_range().length() - QEBresnor) subsetCurve(edge->getDef());
        });
    return true;
}

bool Ko_PostProcessUtil::fixLeftOverCurveIrreg() {
    // The result of each edge is dropped, so true doesn't mean that the faults are gone.
    mendWires(body_, check_irregular);
    return true;
}

bool Ko_PostProcessUtil::fixLeftOverCurveSelfInt() {
    mendWires(body_, check_self_intersecting);
    return true;
}

bool Ko_PostProcessUtil::fixLeftOverCurveSelfIntTrim() {
    if (!body_) return true;
    bool isChanged = false;
    for (Ko_EdgeTag* const tag : body_->getEdges()) {
        EDGE* const edge = tag->getDef();
        COEDGE* const side = edge->coedge();
        // One edge with a partner coedge is enough to end the whole run.
        if (side && side->partner()) return false;
        intcurve const* const shape = ko_spline_of(edge);
        if (!shape || !Ko_CrvApproxUtil::CheckCurve(shape, check_self_intersecting)) continue;
        // Without a pcurve the face is left to the standard repair.
        if (side && side->geometry()) {
            if (!mend(edge, check_self_intersecting)) continue;
            // The old pcurve was made for the old curve. If renewing it fails, the edge still
            // counts as changed, because its curve is new already.
            error_trap([&] { ko_renew_pcurve(side); });
        }
        isChanged = true;
    }
    if (isChanged) body_->doStandardRepair();
    return true;
}
