// Wires of one spline that has a fault.
#pragma once

#include <cmath>
#include <vector>

#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "tests/support/body_variants.h"
#include "tests/support/spline_bodies.h"

inline EDGE* edgeOf(BODY* body) { return static_cast<EDGE*>(edgesOf(body)[0]); }

inline BODY* wireThrough(std::vector<QEBposition> const& points) {
    return wireOf(
        intcurve(bs3_curve_interp(static_cast<int>(points.size()), points.data(), NULL_REF, NULL_REF, 0.0), 0.0));
}

// A wave of many bends.
inline std::vector<QEBposition> wave() {
    std::vector<QEBposition> points;
    for (int i = 0; i <= 200; ++i) points.emplace_back(0.5 * i, 3 * std::sin(0.5 * i), 0);
    return points;
}

// Comes to a halt in its middle, where three control points are one.
inline BODY* halting() {
    BODY* const body = wireThrough(wave());
    auto* const shape = static_cast<intcurve*>(edgeOf(body)->geometry()->change_equation());
    bs3_curve_def* const own = shape->cur();
    for (int const i : {100, 102}) bs3_curve_set_ctrlpt(own, i, own->get_cur()->point(101), 1.0);
    return body;
}

// Runs once round a loop on its way.
inline BODY* looping() {
    std::vector<QEBposition> points;
    for (int i = 0; i <= 40; ++i) points.emplace_back(i, 0, 0);
    for (int i = 0; i < 30; ++i) points.emplace_back(41 + 4 * std::sin(0.2 * i), 4 - 4 * std::cos(0.2 * i), 0);
    for (int i = 0; i <= 40; ++i) points.emplace_back(42 + i, -0.1 * i, 0);
    return wireThrough(points);
}
