/*
 * Answers questions about a coedge by asking the kernel's COEDGE at the same address and viewing
 * each result as the matching tag type. For the framework, getPCurve decides whether a curve may
 * be seen and getDomain gives its range; GetPCurve joins the two. Simplifying and the hull check
 * go to the kernel's pcurve directly, so they also reach one that getPCurve withholds.
 */
#include "model/ko_coedgetag.h"

#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_looptag.h"
#include "model/ko_pcurve.h"
#include "model/ko_pcurvetag.h"
#include "model/ko_surfacetag.h"
#include "model/ko_vertextag.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

// Takes null as well, so callers can pass geometry() unchecked.
bool hasSpline(PCURVE const* pcurve) { return pcurve && pcurve->equation().cur(); }

} // namespace

Ko_LoopTag* Ko_CoedgeTag::getLoop() const { return Ko_LoopTag::of(getDef()->loop()); }

Ko_FaceTag* Ko_CoedgeTag::getFace() const {
    LOOP const* const loop = getDef()->loop();
    return loop ? Ko_FaceTag::of(loop->face()) : nullptr;
}

Ko_EdgeTag* Ko_CoedgeTag::getEdge() const { return Ko_EdgeTag::of(getDef()->edge()); }
// The cast in `of` keeps null as null, so a missing neighbour needs no test here.
Ko_CoedgeTag* Ko_CoedgeTag::getNext() const { return of(getDef()->next()); }
Ko_CoedgeTag* Ko_CoedgeTag::getPrevious() const { return of(getDef()->previous()); }
Ko_CoedgeTag* Ko_CoedgeTag::getPartner() const { return of(getDef()->partner()); }
bool Ko_CoedgeTag::isForward() const { return getDef()->sense() == 0; }
Ko_VertexTag* Ko_CoedgeTag::startVertex() const { return Ko_VertexTag::of(getDef()->start()); }
Ko_VertexTag* Ko_CoedgeTag::endVertex() const { return Ko_VertexTag::of(getDef()->end()); }

Gk_Domain Ko_CoedgeTag::getDomain() const {
    if (!getEdge()) return Ko_Domain(QEBinterval()); // a deleted coedge
    Gk_Domain const domain = getEdge()->getDomain();
    // Reversed, an edge domain of [2, 5] becomes [-5, -2], so that parameters still rise along the
    // coedge.
    return isForward() ? domain : -domain;
}

Ko_PCurveTag* Ko_CoedgeTag::getPCurve() const {
    Ko_FaceTag const* const face = getFace();
    // The order matters: face and surface must be known to exist before the surface is asked
    // whether it is approximated.
    if (!getDef()->geometry() || !face || !face->getSurface() || face->getSurface()->isApproximated()) return nullptr;
    return Ko_PCurveTag::of(getDef()->geometry());
}

VORNCurve2DHandle Ko_CoedgeTag::GetPCurve() const {
    Ko_PCurveTag* const pcurve = getPCurve();
    if (!pcurve) return {};
    VORNBaseCurve2DHandle const base(new Ko_BasePCurve(pcurve, getDomain()));
    return VORNCurve2D::Create(base, Gk_LinMap());
}

VORNCurve2DHandle Ko_CoedgeTag::wrappedPCurve() const { return GetPCurve(); }

bool Ko_CoedgeTag::simplifyPCurve(double tolerance) {
    PCURVE const* const before = getDef()->geometry();
    if (!hasSpline(before)) return false;
    // Success alone doesn't tell whether the pcurve was replaced, so the pointers are compared.
    // The old one is not read again after the call.
    return api_simplify_pcurve(getDef(), tolerance).ok() && getDef()->geometry() != before;
}

void Ko_CoedgeTag::fixHullDistance() {
    PCURVE const* const pcurve = getDef()->geometry();
    if (!hasSpline(pcurve)) return;
    // Without a curve in space there is nothing to compare with, and the pcurve stays unchecked.
    if (auto const inSpace = detail::curve_along(getDef())) pcurve->equation().check_hull_curve_enclosure(*inSpace);
}

void Ko_CoedgeTag::dump(VORNStreamFormatter&) { ko_report_assertion("ko_coedgetag", 90); }
