#pragma once

#include "platform/kernel/geometry/interval.h"

#include "foundation/export.h"

class curve;
struct bs3_curve_def;

// The curve over the range as a non-rational B-spline within the tolerance. The caller's; null when there is none.
VORN_TOLM_EXPORT bs3_curve_def* ko_make_curve_nonrational(curve const& crv, QEBinterval const& range, double tol);
