#pragma once

#include "platform/framework/base/tolerance.h"
#include "platform/framework/geometry/knots.h"
#include "platform/kernel/bspline/knots.h"

// The knots of a kernel B-spline in the framework's terms: of a curve, or of a surface in one direction.
inline Gk_Partition knotsOf(detail::knot_line const& line)
{
    bool const clampedStart = true;                            // as the kernel keeps every spline
    return {line.degree, line.knots.data(), static_cast<int>(line.knots.size()), clampedStart, Gk_Def::FuzzKnot};
}
