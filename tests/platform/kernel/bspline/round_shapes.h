#pragma once

#include <cmath>
#include <memory>
#include <numbers>

#include "platform/kernel/geometry/quadric.h"

// The axes, and the round surfaces about z that the tests of this folder share.

inline constexpr double pi = std::numbers::pi;
inline QEBunit_vector const x_axis(1, 0, 0), y_axis(0, 1, 0), z_axis(0, 0, 1);

inline std::unique_ptr<cone> cylinder(double radius) {
    return std::make_unique<cone>(QEBposition(), z_axis, QEBvector(radius, 0, 0), 1.0, 0.0, 1.0, 1.0);
}

// A cone that opens upwards by 45 degrees from its apex at (0, 0, -1).
inline std::unique_ptr<cone> spike() {
    double const half = std::sqrt(0.5);
    return std::make_unique<cone>(QEBposition(), z_axis, QEBvector(1, 0, 0), 1.0, half, half, 1.0);
}

// A torus with the radii 3 and 1.
inline std::unique_ptr<torus> ring() { return std::make_unique<torus>(QEBposition(), z_axis, 3.0, 1.0); }
