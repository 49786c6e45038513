#pragma once

#include "platform/framework/geometry/curves.h"

#include "foundation/export.h"

class Ko_PCurveTag;

// A kernel pcurve as the framework reads it, over the domain of its coedge. It is owned and holds its use as Ko_BaseCurve
// does.
class VORN_TOLM_EXPORT Ko_BasePCurve : public VORNBaseCurve2D {
public:
    Ko_BasePCurve(Ko_PCurveTag* pcurve, Gk_Domain const& domain);
    Ko_BasePCurve(Ko_BasePCurve const&) = delete;
    Ko_BasePCurve& operator=(Ko_BasePCurve const&) = delete;
    ~Ko_BasePCurve() override;

    VORNBaseCurve2DHandle clone() const override;              // over a copy of the kernel pcurve
    VORNPoint2D eval(double t, VORNCurveDerivatives2D* derivatives) const override;
    double invert(VORNPoint2D const& point, VORNCurveDerivatives2D* derivatives) const override;       // not supported
    double length(Gk_Domain const& domain) const override;     // not supported
    Gk_Domain principalRange() const override;
    void apply(VORNMorph2D const& morph) override;             // not supported: reports an assertion
    QEBIResult GetBoundingBox(Gk_Domain const& domain, VORNBox2D& box) const override;
    VORNBSplineDef2D bspline(Gk_Domain const& domain, double tolerance, double* achieved) const override;
    void traverse(VORNCurveCallback2D* callback) const override; // always with a B-spline, over its own domain
    void* GetPersistentIdentifier() const override;            // the kernel pcurve's

private:
    Ko_PCurveTag* pcurve_;
    Gk_Domain domain_;
};
