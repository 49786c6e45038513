/*
 * Evaluates curves through a linear map between a curve's parameter and its base's, and hands
 * their definitions to callbacks. A 3-D curve maps the parameter forward, asks the base, then
 * scales the derivatives; inverting takes the base's answer back through the inverse map. In
 * traversal the curve first stores the inverse map in the callback, then the base picks the
 * function to call. The line implements such a base, and the recorders keep what a traversal
 * delivers.
 */
#include "platform/framework/geometry/curves.h"

#include <algorithm>

#include "platform/framework/base/tolerance.h"
#include "platform/framework/geometry/kinds.h"

VORNCurveCallback3D::VORNCurveCallback3D(Gk_Domain const& domain, double tolerance, VORNMorph3D const& morph)
    : m_domain(domain), m_tolerance(tolerance), m_morph(morph) {}

// Relies on the map that VORNCurve3D::traverse has set. Without a finite domain the base converts
// over its own whole domain.
void VORNCurveCallback3D::doDefaultCallback(VORNBaseCurve3D const* curve) {
    Gk_Domain domain = m_domain; // of the curve; the base wants it in its own parameter
    domain.apply(m_map.inverse());
    doCallback(VORNBSCurveDef3D(domain.isFinite() ? curve->bspline(domain, m_tolerance, nullptr)
                                                  : curve->bspline(m_tolerance, nullptr)));
}

// No map is involved here: the domain and the resulting spline stay in the base's own parameter.
void VORNCurveCallback2D::doDefaultCallback(VORNBaseCurve2D const* curve) {
    doCallback(VORNBSCurveDef2D(curve->bspline(curve->getDomain(), VORNResabs, nullptr)));
}

VORNCurve3DHandle VORNCurve3D::Create(VORNBaseCurve3DHandle const& base, Gk_LinMap const* map) {
    if (!base.IsValid()) return {};
    return new VORNCurve3D(base, map ? std::optional(*map) : std::nullopt); // owned by the handle
}

// Cloning the base keeps a later apply on the copy's base from moving this curve.
VORNCurve3DHandle VORNCurve3D::Copy() const { return Create(base_->clone(), map()); }

void* VORNCurve3D::GetNativePointer() const { return const_cast<VORNCurve3D*>(this); }

namespace {
// Chain rule for a linear map: order n takes scale to the power n, so a scale of -2 gives factors
// -2, 4, -8. Order 0 is the position and stays.
void scaleDerivatives(VORNCurveDerivatives3D* derivatives, double scale) {
    if (!derivatives) return;
    double factor = 1.0;
    for (int order = 1; order < derivatives->size(); ++order) (*derivatives)[order].Multiply(factor *= scale);
}
} // namespace

VORNPoint3D VORNCurve3D::eval(double t, VORNCurveDerivatives3D* derivatives) const {
    Gk_LinMap const map = mapOrIdentity();
    VORNPoint3D const point = base_->eval(map.apply(t), derivatives);
    scaleDerivatives(derivatives, map.scale);
    return point;
}

// The base answers in its own parameter, so the derivatives take the forward scale while the
// parameter goes back through the inverse.
double VORNCurve3D::invert(VORNPoint3D const& point, VORNCurveDerivatives3D* derivatives) const {
    Gk_LinMap const map = mapOrIdentity();
    double const t = base_->invert(point, derivatives);
    scaleDerivatives(derivatives, map.scale);
    return map.inverse().apply(t);
}

Gk_Domain VORNCurve3D::getDomain() const {
    Gk_Domain domain = base_->getDomain();
    domain.apply(mapOrIdentity().inverse());
    return domain;
}

void VORNCurve3D::traverse(VORNCurveCallback3D* callback) const {
    if (!callback) return;
    callback->setMap(mapOrIdentity().inverse()); // callbacks think from the definition's parameter to the curve's
    base_->traverse(callback);
}

VORNCurve2DHandle VORNCurve2D::Create(VORNBaseCurve2DHandle const& base, Gk_LinMap const& map) {
    if (!base.IsValid()) return {};
    return new VORNCurve2D(base, map); // owned by the handle
}

VORNCurve2DHandle VORNCurve2D::Copy() const { return Create(base_->clone(), map_); }

void* VORNCurve2D::GetNativePointer() const { return const_cast<VORNCurve2D*>(this); }

// The callback learns nothing of map_; whoever needs the curve's parameter must take it from
// map().
void VORNCurve2D::traverse(VORNCurveCallback2D* callback) const {
    if (callback) base_->traverse(callback);
}

VORNLine3D::VORNLine3D(VORNPoint3D const& root, VORNPoint3D const& direction)
    : root_(root), direction_(direction.Normalize()) {}

VORNBaseCurve3DHandle VORNLine3D::clone() const { return new VORNLine3D(*this); } // owned by the handle

int VORNLine3D::GetVORNCurveType() const { return VORNCurveType::Line; }

VORNPoint3D VORNLine3D::eval(double t, VORNCurveDerivatives3D* derivatives) const {
    VORNPoint3D const point = root_ + direction_ * t;
    if (derivatives) {
        for (int order = 0; order < derivatives->size(); ++order)
            (*derivatives)[order] = order == 0 ? point : order == 1 ? direction_ : VORNPoint3D();
    }
    return point;
}

double VORNLine3D::invert(VORNPoint3D const& point, VORNCurveDerivatives3D* derivatives) const {
    double const speed = direction_.Length();
    // Dividing by the squared speed matters once apply has scaled the direction: from root 0 with
    // direction (2,0,0), point (6,1,0) gives 12 / 4 = 3, and eval(3) is the foot (6,0,0). A
    // direction without length gives 0, the root.
    double const t = speed > 0.0 ? VORNPoint3D::DotProduct(point - root_, direction_) / (speed * speed) : 0.0;
    if (derivatives) eval(t, derivatives);
    return t;
}

double VORNLine3D::length(Gk_Domain const& domain) const { return domain.length() * direction_.Length(); }

Gk_Domain VORNLine3D::principalRange() const { return {}; }

void VORNLine3D::apply(VORNMorph3D const& morph) {
    root_.Transform(morph, false);
    direction_.Transform(morph, true); // a scale changes the speed, so that each point keeps its parameter
}

QEBIResult VORNLine3D::GetBoundingBox(Gk_Domain const& domain, VORNBox3D& box) const {
    if (!domain.isFinite()) return VORN_E_FAIL;
    // A straight piece lies within the box of its ends. The caller's box is replaced, not
    // extended, and stays untouched on failure.
    VORNBox3D ends;
    ends.ExtendTo(eval(domain.low(), nullptr));
    ends.ExtendTo(eval(domain.high(), nullptr));
    box = ends;
    return VORN_S_OK;
}

VORNBSplineDef3D VORNLine3D::bspline(Gk_Domain const& domain, double, double* achieved) const {
    if (!domain.isFinite()) return {};
    if (achieved) *achieved = 0.0;
    // Degree 1 with double end knots is exact and keeps the parameter: [2, 5] gives knots 2, 2, 5,
    // 5 and poles at eval(2) and eval(5).
    Gk_Partition const knots(1, {{domain.low(), 2}, {domain.high(), 2}});
    return {knots, {{eval(domain.low(), nullptr), 1.0}, {eval(domain.high(), nullptr), 1.0}}, false};
}

VORNBSplineDef3D VORNLine3D::bspline(double tolerance, double* achieved) const {
    return bspline(getDomain(), tolerance, achieved);
}

Gk_Domain VORNLine3D::getDomain() const { return {}; }

void VORNLine3D::traverse(VORNCurveCallback3D* callback) const {
    if (callback) callback->doCallback(VORNLineDef3D(root_, direction_));
}

VORNCurveRecorder3D::VORNCurveRecorder3D() : VORNCurveCallback3D({}, VORNResabs, {}) {}

// A later call overwrites the definition, so calls tells whether exactly one arrived.
void VORNCurveRecorder2D::doCallback(VORNBSCurveDef2D const& curve) {
    definition = curve;
    ++calls;
}
