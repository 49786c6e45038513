#pragma once

#include "platform/framework/base/reference.h"

#include "foundation/export.h"

struct QEBposition;
struct bs2_curve_def;
struct bs3_curve_def;

// Owners of a kernel B-spline curve, held through their handles: the last one deletes it.
//
// Whoever hands the B-spline on to a kernel curve sets m_bsCurve to null.
class VORN_TOLM_EXPORT Ko_Bs3Curve : public VORNReferenceCount {
public:
    explicit Ko_Bs3Curve(bs3_curve_def* bsCurve);
    Ko_Bs3Curve(Ko_Bs3Curve const&) = delete;
    Ko_Bs3Curve& operator=(Ko_Bs3Curve const&) = delete;
    ~Ko_Bs3Curve() override;
    bs3_curve_def* m_bsCurve;                                  // may be null
};
class VORN_TOLM_EXPORT Ko_Bs2Curve : public VORNReferenceCount {
public:
    explicit Ko_Bs2Curve(bs2_curve_def* bsCurve);
    Ko_Bs2Curve(Ko_Bs2Curve const&) = delete;
    Ko_Bs2Curve& operator=(Ko_Bs2Curve const&) = delete;
    ~Ko_Bs2Curve() override;
    bs2_curve_def* m_bsCurve;
};
using Ko_Bs3CurveHandle = VORNHandleOf<Ko_Bs3Curve>;
using Ko_Bs2CurveHandle = VORNHandleOf<Ko_Bs2Curve>;

using VORNKoBs3Curve       = Ko_Bs3Curve;                      // as the framework's side calls them
using VORNKoBs2Curve       = Ko_Bs2Curve;
using VORNKoBs3CurveHandle = Ko_Bs3CurveHandle;
using VORNKoBs2CurveHandle = Ko_Bs2CurveHandle;

// The arrays that the kernel spreads a B-spline curve into, given back when the scope is left.
struct VORN_TOLM_EXPORT Bs3CrvDeleteMgr {
    Bs3CrvDeleteMgr() = default;
    Bs3CrvDeleteMgr(Bs3CrvDeleteMgr const&) = delete;
    Bs3CrvDeleteMgr& operator=(Bs3CrvDeleteMgr const&) = delete;
    ~Bs3CrvDeleteMgr();
    QEBposition* points = nullptr;
    double*      weights = nullptr;
    double*      knots = nullptr;
};
using VORNBs3CrvDeleteMgr = Bs3CrvDeleteMgr;

double knotTolerance();                                        // of new B-splines: the options' own, else the kernel's

// A periodic copy of a closed, clamped curve: smooth at the seam, with equal spans beside it. The caller's.
// Null when the ends don't meet, or meet at too different speeds.
bs3_curve_def* MakeBs3CurvePeriodic(bs3_curve_def const* closed);
bool staysBeside(bs3_curve_def const* old, bs3_curve_def* now);// all of the old curve lies within QEBresfit of the new one
