#pragma once

#include "platform/framework/base/parameters.h"
#include "platform/framework/base/result.h"
#include "platform/framework/geometry/bspline_curves.h"
#include "platform/framework/geometry/derivatives.h"

#include "foundation/export.h"

class PCURVE;
class VORNBox2D;
struct QEBpar_vec;
struct bs2_curve_def;

// A curve in the parameters of a face's surface. A Ko_PCurveTag* is the PCURVE* itself (see Ko_EntityTag).
//
// Ko_BasePCurve hands pcurves to the framework through this view.
class VORN_TOLM_EXPORT Ko_PCurveTag {
public:
    Ko_PCurveTag(Ko_PCurveTag const&) = delete;
    static Ko_PCurveTag* of(PCURVE* pcurve) { return reinterpret_cast<Ko_PCurveTag*>(pcurve); }
    PCURVE* getDef() const { return reinterpret_cast<PCURVE*>(const_cast<Ko_PCurveTag*>(this)); }

    int typeId() const;                                        // always VORNCurveType::BSpline

    // Its part over the domain, or all of it when the domain lies elsewhere. The tolerance is not used, `error` becomes 0.0.
    VORNBSplineDef2D bspline(Gk_Domain const& domain, double tolerance, double* error) const;

    VORNPoint2D eval(double t, VORNCurveDerivatives2D* derivatives = nullptr) const; // beyond the first they are zero
    Gk_Domain principalRange() const;                          // [0, period]; [0, 0] when it is not periodic
    QEBIResult GetBoundingBox(Gk_Domain const& domain, VORNBox2D& box) const;
    void negate();                                             // runs the other way, in place

    // Not supported: these report an assertion and answer 0.0.
    double invert(VORNPoint2D const& point, VORNCurveDerivatives2D* derivatives) const;
    double length(Gk_Domain const& domain) const;

    // Uses. The kernel discards a pcurve with its last use; a copy starts without one.
    Ko_PCurveTag* copy() const;
    void raiseRef();
    void lowerRef();
};

// Every control point moves by the offset. The curve stays the caller's.
VORNBSplineDef2D bsplineFromBS2(bs2_curve_def* curve, QEBpar_vec const& offset);
