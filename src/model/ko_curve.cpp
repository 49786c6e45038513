/*
 * Passes the framework's questions on to a Ko_CurveTag, of which it holds one use from constructor
 * to destructor. The stored domain serves the calls that name no range, bspline with a tolerance
 * alone and traverse. A null curve can be held, and length, traverse and GetPersistentIdentifier
 * allow for it; the other queries that go to the curve need one.
 */
#include "model/ko_curve.h"

#include "foundation/kernel_check.h"
#include "model/ko_curvetag.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/geometry_entities.h"

Ko_BaseCurve::Ko_BaseCurve(Ko_CurveTag* curve, Gk_Domain const& domain) : curve_(curve), domain_(domain) {
    if (curve_) curve_->raiseRef();
}

Ko_BaseCurve::~Ko_BaseCurve() {
    if (curve_) curve_->lowerRef();
}

// The copy starts without a use and the new object takes the first, so the two curves live
// independently.
VORNBaseCurve3DHandle Ko_BaseCurve::clone() const { return new Ko_BaseCurve(curve_->copy(), domain_); } // the handle's

int Ko_BaseCurve::GetVORNCurveType() const { return curve_->typeId(); }
bool Ko_BaseCurve::GetParamScale(double& scale) const { return curve_->GetParamScale(scale); }

VORNPoint3D Ko_BaseCurve::eval(double t, VORNCurveDerivatives3D* derivatives) const {
    return curve_->eval(t, derivatives);
}

double Ko_BaseCurve::invert(VORNPoint3D const& point, VORNCurveDerivatives3D* derivatives) const {
    return curve_->invert(point, derivatives);
}

double Ko_BaseCurve::length(Gk_Domain const& domain) const { return curve_ ? curve_->length(domain) : 0.0; }
Gk_Domain Ko_BaseCurve::principalRange() const { return curve_->principalRange(); }

void Ko_BaseCurve::apply(VORNMorph3D const&) { ko_report_assertion("PrivateInterfaces/ko_curve", __LINE__); }

QEBIResult Ko_BaseCurve::GetBoundingBox(Gk_Domain const& domain, VORNBox3D& box) const {
    return curve_->GetBoundingBox(domain, box);
}

VORNBSplineDef3D Ko_BaseCurve::bspline(Gk_Domain const& domain, double tolerance, double* achieved) const {
    return curve_->bspline(domain, tolerance, achieved);
}

VORNBSplineDef3D Ko_BaseCurve::bspline(double tolerance, double* achieved) const {
    return bspline(domain_, tolerance, achieved);
}

void Ko_BaseCurve::traverse(VORNCurveCallback3D* callback) const {
    if (!curve_ || !callback) return;
    switch (curve_->typeId()) {
    case VORNCurveType::Line: callback->doCallback(curve_->getLine()); break;
    case VORNCurveType::Ellipse:
    case VORNCurveType::Circle: callback->doCallback(curve_->getEllipse()); break;
    // The domain lets getBSpline cut a long spline down. With over 32 poles on [0, 100], not
    // reversed, a domain of [10, 12] asks for the part over [8, 14].
    case VORNCurveType::BSpline: callback->doCallback(VORNBSCurveDef3D(curve_->getBSpline(domain_))); break;
    default: callback->doDefaultCallback(this); break;
    }
}

void* Ko_BaseCurve::GetPersistentIdentifier() const {
    // Asks by the kernel's CURVE, so that objects over the same curve agree, while a clone has its
    // own.
    return curve_ ? VORNTolmEntityUtils::GetIdentifier(curve_->getDef()) : nullptr;
}
