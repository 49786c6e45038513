// Wires of one spline that has a fault, and a sheet whose border has one.
#pragma once

#include <cmath>
#include <vector>

#include "cleanup/tolerances/edge_repairs.h"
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

// A square sheet, one side of which makes a small loop on its way.
inline BODY* withLoopInItsBorder() {
    BODY* const body = ofSplines(make_sheet(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)),
                                            QEBpar_box(QEBinterval(0.0, 10.0), QEBinterval(0.0, 10.0))));
    EDGE* const edge = edgeOf(body);
    QEBposition const from = edge->start_position(), to = edge->end_position();
    QEBvector const along = (to - from) * 0.1, inwards = QEBvector(0, 0, 1) * along;
    std::vector<QEBposition> points;
    auto const add = [&](double x, double y) {
        points.push_back(from + along * x + inwards * (y + 0.04 * x * (10 - x)));
    };
    for (int i = 0; i <= 10; ++i) add(0.5 * i, 0);
    for (int i = 1; i < 12; ++i) add(5 + 0.3 * std::sin(0.5 * i), 0.3 - 0.3 * std::cos(0.5 * i));
    for (int i = 0; i <= 9; ++i) add(5.5 + 0.5 * i, 0);
    bs3_curve_def* const shape =
        bs3_curve_interp(static_cast<int>(points.size()), points.data(), NULL_REF, NULL_REF, 0.0);
    QEBinterval const range = detail::curve_range(edge);
    bs3_curve_reparam(range.low(), range.high(), shape);
    ko_set_plain_curve(edge, shape, 0.0);
    ko_renew_pcurve(edge->coedge());
    return body;
}
