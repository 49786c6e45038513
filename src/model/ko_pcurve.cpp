/*
 * Adapts a kernel pcurve to the framework's 2D curve interface by passing the queries on to
 * Ko_PCurveTag. The constructor takes a use and the destructor gives it back, so the pcurve stays
 * while the adapter does. The stored domain serves clone and traverse; the other calls that need a
 * domain get it from the caller.
 */
#include "model/ko_pcurve.h"

#include "foundation/kernel_check.h"
#include "model/ko_pcurvetag.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/entities/geometry_entities.h"

// A null pcurve may be held, but clone and the geometric queries need a real one.
Ko_BasePCurve::Ko_BasePCurve(Ko_PCurveTag* pcurve, Gk_Domain const& domain) : pcurve_(pcurve), domain_(domain) {
    if (pcurve_) pcurve_->raiseRef();
}

Ko_BasePCurve::~Ko_BasePCurve() {
    if (pcurve_) pcurve_->lowerRef();
}

VORNBaseCurve2DHandle Ko_BasePCurve::clone() const {
    // The copy comes without a use; the new adapter's constructor takes its first.
    return new Ko_BasePCurve(pcurve_->copy(), domain_); // the handle's
}

VORNPoint2D Ko_BasePCurve::eval(double t, VORNCurveDerivatives2D* derivatives) const {
    return pcurve_->eval(t, derivatives);
}

double Ko_BasePCurve::invert(VORNPoint2D const& point, VORNCurveDerivatives2D* derivatives) const {
    return pcurve_->invert(point, derivatives);
}

double Ko_BasePCurve::length(Gk_Domain const& domain) const { return pcurve_->length(domain); }
Gk_Domain Ko_BasePCurve::principalRange() const { return pcurve_->principalRange(); }

void Ko_BasePCurve::apply(VORNMorph2D const&) { ko_report_assertion("PrivateInterfaces/ko_pcurve", __LINE__); }

QEBIResult Ko_BasePCurve::GetBoundingBox(Gk_Domain const& domain, VORNBox2D& box) const {
    return pcurve_->GetBoundingBox(domain, box);
}

VORNBSplineDef2D Ko_BasePCurve::bspline(Gk_Domain const& domain, double tolerance, double* achieved) const {
    return pcurve_->bspline(domain, tolerance, achieved);
}

void Ko_BasePCurve::traverse(VORNCurveCallback2D* callback) const {
    if (pcurve_ && callback) callback->doCallback(VORNBSCurveDef2D(bspline(domain_, VORNResabs, nullptr)));
}

void* Ko_BasePCurve::GetPersistentIdentifier() const {
    return pcurve_ ? VORNTolmEntityUtils::GetIdentifier(pcurve_->getDef()) : nullptr;
}
