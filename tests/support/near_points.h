#pragma once

#include <gtest/gtest.h>

#include "platform/framework/base/points.h"

// Fails with both points, and with what they are, when they lie farther apart than the tolerance.
inline void expectNear(VORNPoint3D const& a, VORNPoint3D const& b, double tolerance = 1e-9,
                       char const* what = "point") {
    EXPECT_TRUE(a.IsWithinTolerance(b, tolerance))
        << what << ' ' << a[0] << ' ' << a[1] << ' ' << a[2] << " instead of " << b[0] << ' ' << b[1] << ' ' << b[2];
}
