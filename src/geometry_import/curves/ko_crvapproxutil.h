#pragma once

#include <memory>

#include "foundation/export.h"

class curve;
struct bs3_curve_def;
enum check_status : int;

// Finds faulty curves, and rebuilds them without the loops in which they run back through themselves.
class VORN_TOLM_EXPORT Ko_CrvApproxUtil {
public:
    // This is the first fault that the kernel finds. An irregular curve also counts as self-intersecting.
    static bool CheckCurve(curve const* crv, check_status status);
    // Interpolates bs3 within QEBresfit, in so many or more steps between two loops. True: bs3 is new, over the old range, and crv
    // is a new curve over it; the old curve is deleted with its B-spline. Without a curve the new B-spline is the
    // caller's. False: nothing changed.
    static bool replaceCurve(bs3_curve_def*& bs3, std::unique_ptr<curve>& crv, int steps);
    static bool makeUsingGrid(bs3_curve_def*& bs3, std::unique_ptr<curve>& crv, int steps);    // the same
};
