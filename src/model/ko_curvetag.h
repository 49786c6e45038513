#pragma once

#include "platform/framework/base/parameters.h"
#include "platform/framework/base/result.h"
#include "platform/framework/geometry/bspline_curves.h"
#include "platform/framework/geometry/curve_definitions.h"
#include "platform/framework/geometry/derivatives.h"
#include "platform/framework/geometry/kinds.h"

#include "foundation/export.h"

class CURVE;
class VORNBox3D;
class VORNMorph3D;
struct bs3_curve_def;

// A curve in space, in the framework's terms. A Ko_CurveTag* is the CURVE* itself (see Ko_EntityTag).
//
// Ko_BaseCurve hands curves to the framework through this view. Parameters are the kernel curve's own.
class VORN_TOLM_EXPORT Ko_CurveTag {
public:
    Ko_CurveTag(Ko_CurveTag const&) = delete;
    static Ko_CurveTag* of(CURVE* curve) { return reinterpret_cast<Ko_CurveTag*>(curve); }
    CURVE* getDef() const { return reinterpret_cast<CURVE*>(const_cast<Ko_CurveTag*>(this)); }

    int typeId() const;                                        // VORNCurveType; every intcurve is a B-spline

    // Definitions; empty for a curve of another type
    VORNLineDef3D getLine() const;                             // the direction's length is the line's parameter scale
    VORNEllipseDef3D getEllipse() const;                       // circles too; the longer axis comes first
    VORNBSplineDef3D getBSpline(Gk_Domain const& used = {}) const;     // an intcurve's own spline, or its used part
    bool GetParamScale(double& scale);                         // of a line; otherwise false, and scale stays

    // Any curve as a B-spline over the domain. The tolerance is not used, `achieved` not written.
    VORNBSplineDef3D bspline(Gk_Domain const& domain, double tolerance, double* achieved) const;

    // Queries
    VORNPoint3D eval(double t, VORNCurveDerivatives3D* derivatives = nullptr) const; // fills as many as the set holds
    double invert(VORNPoint3D const& point, VORNCurveDerivatives3D* derivatives = nullptr) const; // at the nearest point
    double length(Gk_Domain const& domain) const;
    Gk_Domain principalRange() const;                          // [0, 0] when it is not periodic
    QEBIResult GetBoundingBox(Gk_Domain const& domain, VORNBox3D& box) const;

    // Changes in place
    void apply(VORNMorph3D const& morph);
    void negate();                                             // runs the other way

    // Uses. The kernel discards a curve with its last use; a copy starts without one.
    Ko_CurveTag* copy() const;
    void raiseRef();
    void lowerRef();
};

VORNBSplineDef3D bsplineFromBS3(bs3_curve_def* curve);         // the curve stays the caller's
