#pragma once

#include "platform/framework/geometry/curves.h"

#include "foundation/export.h"

class Ko_CurveTag;

// A kernel curve as the framework reads it, over the domain in which it is used.
//
// Make it with new and hand it to a VORNBaseCurve3DHandle at once: handles own it. It holds one use of the kernel curve
// as long as it lives. Almost every answer is the view's; `traverse` calls the callback with the definition that fits.
class VORN_TOLM_EXPORT Ko_BaseCurve : public VORNBaseCurve3D {
public:
    Ko_BaseCurve(Ko_CurveTag* curve, Gk_Domain const& domain); // for a reversed edge: its domain negated
    Ko_BaseCurve(Ko_BaseCurve const&) = delete;
    Ko_BaseCurve& operator=(Ko_BaseCurve const&) = delete;
    ~Ko_BaseCurve() override;

    VORNBaseCurve3DHandle clone() const override;              // over a copy of the kernel curve
    int GetVORNCurveType() const override;
    bool GetParamScale(double& scale) const override;
    VORNPoint3D eval(double t, VORNCurveDerivatives3D* derivatives) const override;
    double invert(VORNPoint3D const& point, VORNCurveDerivatives3D* derivatives) const override;
    double length(Gk_Domain const& domain) const override;
    Gk_Domain principalRange() const override;
    void apply(VORNMorph3D const& morph) override;             // not supported: reports an assertion
    QEBIResult GetBoundingBox(Gk_Domain const& domain, VORNBox3D& box) const override;
    VORNBSplineDef3D bspline(Gk_Domain const& domain, double tolerance, double* achieved) const override;
    VORNBSplineDef3D bspline(double tolerance, double* achieved) const override;
    Gk_Domain getDomain() const override { return domain_; }
    void traverse(VORNCurveCallback3D* callback) const override;
    void* GetPersistentIdentifier() const override;            // the kernel curve's

private:
    Ko_CurveTag* curve_;
    Gk_Domain domain_;
};
