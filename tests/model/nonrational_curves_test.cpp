/*
 * Tests ko_make_curve_nonrational, which turns a kernel curve over a range into a spline without
 * weights. Helpers build the input curves, and Spline owns what comes back. The main test compares
 * each result with its source at equal parameters, for a table of curves in both directions. The
 * others check single promises: closed against periodic, the number of poles, an interrupt during
 * the fit, and input that gives null.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>
#include <string>
#include <vector>

#include "model/nonrational_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/geometry_import/kernel_splines.h"

namespace {

constexpr double pi = std::numbers::pi;
using Spline = std::unique_ptr<bs3_curve_def>;

// A fit tolerance of 0.0 says that the spline is the curve itself and not an approximation.
std::unique_ptr<intcurve> splineCurve(int degree, int form, std::vector<QEBposition> const& points,
                                      std::vector<double> const& knots, std::vector<double> const& weights = {}) {
    return std::make_unique<intcurve>(kernelSpline(degree, form, points, knots, weights).release(), 0.0);
}

// A long spring, as intersection curves are: many knots, and a fit tolerance of its own.
std::unique_ptr<intcurve> spring(int coils, double fitol) {
    std::vector<QEBposition> points;
    std::vector<double> at;
    // Sixteen steps of pi / 8 make one turn, and the end point is included: 4 coils give 65 points
    // over 0 to 8 pi, 40 coils give 641 over 0 to 80 pi. Ranges in the tests must stay inside
    // that.
    for (int i = 0; i <= coils * 16; ++i) {
        double const angle = i * pi / 8;
        points.emplace_back(10 * std::cos(angle), 10 * std::sin(angle), angle);
        at.push_back(angle);
    }
    return std::make_unique<intcurve>(
        bs3_curve_interp_knots(static_cast<int>(points.size()), points.data(), at.data(), NULL_REF, NULL_REF), fitol);
}

TEST(NonrationalCurvesTest, TheSplineFollowsTheCurveAtEqualParameters) {
    std::vector<QEBposition> const square{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {0, 0, 0}};
    std::vector<QEBposition> const loop{{0, 0, 0}, {4, -3, 1}, {8, 4, 0}, {-2, 6, 2}, {0, 0, 0}};
    // There are poles + degree + 1 knots: 5 + 3 + 1 = 9 for the cubic, which spans 0 to 2, and 5 +
    // 1 + 1 = 7 for the polyline, which spans 0 to 4 and bends at 1, 2 and 3.
    std::vector<double> const cubic{0, 0, 0, 0, 1, 2, 2, 2, 2}, lines{0, 0, 1, 2, 3, 4, 4};
    // Quarter circles that meet in a corner.
    double const h = std::sqrt(0.5);
    // A middle weight of cos 45 degrees makes each quadratic an exact quarter circle, here of
    // radius 5. They meet in {5, 5, 0} at parameter 1, where the first arrives along x and the
    // second leaves against y.
    std::vector<QEBposition> const arcs{{0, 0, 0}, {0, 5, 0}, {5, 5, 0}, {5, 0, 0}, {10, 0, 0}};
    std::vector<double> const arcKnots{0, 0, 0, 1, 1, 2, 2, 2}, arcWeights{1, h, 1, h, 1};

    // The range is that of the curve before it is reversed. The arc from 5 to 8 runs past 2 pi,
    // where the ellipse closes.
    struct {
        char const* name;
        std::unique_ptr<curve> shape;
        QEBinterval range;
    } cases[] = {
        {"line", std::make_unique<straight>(QEBposition(1, 2, 3), QEBunit_vector(1, 2, 2), 2.0), {2, 5}},
        {"big circle",
         std::make_unique<ellipse>(QEBposition(), QEBunit_vector(0, 0, 1), QEBvector(100, 0, 0), 1.0),
         {0, 2 * pi}},
        {"arc across the seam",
         std::make_unique<ellipse>(QEBposition(), QEBunit_vector(0, 0, 1), QEBvector(5, 0, 0), 0.3),
         {5, 8}},
        {"exact spline", splineCurve(3, bs_open, square, cubic), {0.5, 1.5}},
        {"closed spline, whole", splineCurve(3, bs_closed, loop, cubic), {0, 2}},
        {"closed spline, last part", splineCurve(3, bs_closed, loop, cubic), {1, 2}},
        {"closed polyline, whole", splineCurve(1, bs_closed, square, lines), {0, 4}},
        {"rational in name only", splineCurve(3, bs_open, square, cubic, {1, 1, 1, 1, 1}), {0, 2}},
        {"weighted spline", splineCurve(3, bs_open, square, cubic, {1, 1.5, 1, 3, 1}), {0, 2}},
        {"weighted arcs with a corner", splineCurve(2, bs_open, arcs, arcKnots, arcWeights), {0, 2}},
        {"weighted arc up to a corner", splineCurve(2, bs_open, arcs, arcKnots, arcWeights), {0, 1}},
        {"weighted arc from a corner", splineCurve(2, bs_open, arcs, arcKnots, arcWeights), {1, 2}},
        {"spring looser than asked for", spring(4, 0.01), {1, 20}},
        {"spring", spring(4, 1e-5), {1, 20}},
        {"long spring", spring(40, 1e-5), {0, 80 * pi}},
    };
    for (auto& row : cases)
        for (bool const reversed : {false, true}) {
            SCOPED_TRACE(row.name + std::string(reversed ? ", reversed" : ""));
            // This changes the curve in the table, so the unreversed pass has to come first. A
            // reversed curve has at -t the point it had at t, so a range of 2 to 5 becomes -5 to
            // -2.
            if (reversed) row.shape->negate();
            QEBinterval const range = reversed ? -row.range : row.range;
            double const tol = 1e-3;
            Spline const made(ko_make_curve_nonrational(*row.shape, range, tol));
            ASSERT_TRUE(made);
            EXPECT_NEAR(bs3_curve_range(made.get()).low(), range.low(), 1e-9);
            EXPECT_NEAR(bs3_curve_range(made.get()).high(), range.high(), 1e-9);
            for (int i = 0; i < made->get_cur()->count(); ++i) ASSERT_NEAR(made->get_cur()->weight(i), 1.0, 1e-9);
            int corners = 0;
            double const* const at = row.shape->discontinuities(corners, 1);
            // Corners on the ends of the range don't count: the weighted arcs have theirs at 1, so
            // 0 to 2 holds one and 0 to 1 none.
            auto const inside =
                std::count_if(at, at + corners, [&](double t) { return range.low() < t && t < range.high(); });
            EXPECT_EQ(bs3_curve_discontinuities(made.get(), 1).size(), inside) << "corners";
            QEBvector start, end, *slope[] = {&start};
            // A range may start on a corner, where the curve has two tangents. For the arc from 1
            // to 2 the one against y is wanted, which leads into the range.
            row.shape->evaluate(range.low(), NULL_REF, slope, 1, 0);
            EXPECT_TRUE(same_vector(bs3_curve_start_tangent(made.get()), normalise(start), 0.01)) << "start";
            slope[0] = &end;
            row.shape->evaluate(range.high(), NULL_REF, slope, 1, 1);
            EXPECT_TRUE(same_vector(bs3_curve_end_tangent(made.get()), normalise(end), 0.01)) << "end";
            double miss = 0.0;
            // Both are evaluated at the same t, so a spline of the right shape that runs at
            // another pace fails too.
            for (int i = 0; i <= 1000; ++i) {
                double const t = range.interpolate(i / 1000.0);
                miss = std::max(miss, row.shape->eval_position(t).distance_to_point(bs3_curve_position(t, made.get())));
            }
            EXPECT_LE(miss, 1.5 * tol) << made->get_cur()->count() << " poles";
        }
}

// A periodic curve that crosses itself, and of which the edge takes one loop.
TEST(NonrationalCurvesTest, OneLoopOfAnEightIsClosedButNotPeriodic) {
    std::vector<QEBposition> points;
    std::vector<double> at;
    for (int i = 0; i <= 64; ++i) {
        at.push_back(i * pi / 32);
        points.emplace_back(5 * std::sin(at.back()), 3 * std::sin(2 * at.back()), 0);
    }
    // This is the derivative of {5 sin t, 3 sin 2t} at 0 and at 2 pi alike. Given at both ends, it
    // lets the spline close smoothly, as a periodic one must.
    QEBvector const slope(5, 6, 0);
    bs3_curve_def* const line = bs3_curve_interp_knots(65, points.data(), at.data(), slope, slope);
    bs3_curve_set_periodic(line);
    intcurve const eight(line, 1e-5);
    // The eight passes the origin at 0 and at pi, but with slopes {5, 6} and {-5, 6}, so this loop
    // closes in a corner. The full turn from 1 has equal slopes at its ends and stays periodic,
    // though it crosses the seam.
    Spline const loop(ko_make_curve_nonrational(eight, QEBinterval(0, pi), 1e-3));
    EXPECT_TRUE(bs3_curve_closed(loop.get()) && !bs3_curve_periodic(loop.get()));
    Spline const whole(ko_make_curve_nonrational(eight, QEBinterval(1, 1 + 2 * pi), 1e-3));
    EXPECT_TRUE(bs3_curve_periodic(whole.get()));
}

TEST(NonrationalCurvesTest, WhatHasNoWeightsKeepsItsPoles) {
    std::vector<QEBposition> const square{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {0, 0, 0}};
    std::vector<double> const cubic{0, 0, 0, 0, 1, 2, 2, 2, 2};
    // The expected count is that of the source spline, so a refit would show. The loose spring
    // keeps its poles too, although its tolerance of 0.01 is coarser than the 0.001 asked for.
    struct {
        char const* name;
        std::unique_ptr<curve> shape;
        double end;
        int poles;
    } const cases[] = {{"line", std::make_unique<straight>(QEBposition(), QEBunit_vector(1, 0, 0), 2.0), 2, 2},
                       {"exact spline", splineCurve(3, bs_open, square, cubic), 2, 5},
                       {"rational in name only", splineCurve(3, bs_open, square, cubic, {1, 1, 1, 1, 1}), 2, 5},
                       {"looser than asked for", spring(1, 0.01), 2 * pi, spring(1, 0.01)->cur()->get_cur()->count()}};
    for (auto const& [name, shape, end, poles] : cases) {
        SCOPED_TRACE(name);
        Spline const made(ko_make_curve_nonrational(*shape, QEBinterval(0, end), 1e-3));
        EXPECT_EQ(made->get_cur()->count(), poles);
    }
}

TEST(NonrationalCurvesTest, AnInterruptedFitLeavesNothingBehind) { // the leak check at the end would find it
    ellipse const circle({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 1.0);
    kernel_test_plan plan;
    // Converting a circle goes through this kernel function, so the interrupt strikes during the
    // work. The exception has to reach the caller and not become a null result.
    plan.interrupt("bs3_curve_interp_knots");
    EXPECT_THROW(ko_make_curve_nonrational(circle, QEBinterval(0, 1), 1e-3), tolm_exception);
}

TEST(NonrationalCurvesTest, NothingComesOfARangeWithoutLength) {
    ellipse const circle({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 1.0);
    straight const line({0, 0, 0}, QEBunit_vector(1, 0, 0));
    std::unique_ptr<curve> const loose = spring(4, 0.01), close = spring(4, 1e-5);
    for (curve const* const shape : {static_cast<curve const*>(&circle), static_cast<curve const*>(&line),
                                     static_cast<curve const*>(loose.get()), static_cast<curve const*>(close.get())})
        for (QEBinterval const& range : {QEBinterval(1, 1), QEBinterval(1, 0), QEBinterval()})
            EXPECT_EQ(ko_make_curve_nonrational(*shape, range, 1e-3), nullptr) << shape->type();
    // Here the range is good, but the curve has no spline.
    EXPECT_EQ(ko_make_curve_nonrational(intcurve(), QEBinterval(0, 1), 1e-3), nullptr);
}

} // namespace
