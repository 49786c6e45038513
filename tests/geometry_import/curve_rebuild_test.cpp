/*
 * Draws B-splines that cross themselves, has Ko_CrvApproxUtil::replaceCurve rebuild them without
 * their loops, and measures the result against the old curve. The spline and its optional owning
 * curve go in by reference: success exchanges them, while failure must leave both pointers as they
 * were. Test plans make chosen kernel calls fail, throw or report findings, and stay in force
 * while they are in scope. The last test asks CheckCurve alone how it reads such findings.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>
#include <numbers>
#include <stdexcept>
#include <string>
#include <vector>

#include "geometry_import/curves/ko_crvapproxutil.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/test_plan.h"

namespace {

using Spline = std::unique_ptr<bs3_curve_def>;
using Curve = std::unique_ptr<curve>;

// With 0 degrees a leg is straight, and negative degrees turn right. Otherwise it is an arc of
// radius length / angle: 270 degrees over 5 give about 1.06.
struct Leg {
    double degrees, length; // turns left by so much on its way
};

// A curve drawn from the origin along x, leg by leg, over the parameters 3 to 7.
bs3_curve_def* drawn(std::vector<Leg> const& legs) {
    std::vector<QEBposition> points{{0, 0, 0}};
    double heading = 0;
    auto const ahead = [&heading] { return QEBvector(std::cos(heading), std::sin(heading), 0); };
    for (auto const& [degrees, length] : legs) {
        int const steps = 40;
        for (int i = 0; i < steps; ++i) {
            double const turn = degrees * std::numbers::pi / 180 / steps;
            // Half the turn comes before the step and half after, because a chord of an arc points
            // midway between the tangents at its ends. Afterwards heading is the true end tangent,
            // which the interpolation below relies on.
            heading += turn / 2;
            points.push_back(points.back() + ahead() * (length / steps));
            heading += turn / 2;
        }
    }
    bs3_curve_def* const made =
        bs3_curve_interp(static_cast<int>(points.size()), points.data(), QEBvector(1, 0, 0), ahead(), 1e-4);
    bs3_curve_reparam(3, 7, made);
    return made;
}

// The arc ends at about (2.94, 1.06), heading down, so the last leg crosses the first at x = 2.94.
// What is left is 2.94 + (4 - 1.06) = 5.88, hence the 6 expected below.
std::vector<Leg> const oneLoop{{0, 4}, {270, 5}, {0, 4}};

TEST(CurveRebuildTest, ACurveLosesItsLoopsAndKeepsItsRangeAndEnds) {
    struct {
        char const* name;
        std::vector<Leg> legs;
        double lengthLeft;
    } const cases[] = {
        {"none", {{90, 8}}, 8},
        {"one", oneLoop, 6},
        {"two", {{0, 4}, {270, 5}, {0, 6}, {-270, 5}, {0, 4}}, 10},
        {"one, and many bends",
         {{0, 4},
          {270, 5},
          {0, 4},
          {180, 2},
          {-180, 2},
          {180, 2},
          {-180, 2},
          {180, 2},
          {-180, 2},
          {180, 2},
          {-180, 2},
          {180, 2},
          {-180, 2},
          {180, 2},
          {-180, 2}},
         30},
        {"one within another", {{0, 4}, {90, 2}, {0, 1}, {-270, 1}, {0, 1}, {90, 2}, {0, 5}}, 7.4},
    };
    for (auto const& row : cases)
        for (bool const withCurve : {true, false})
            for (int const steps : {20, 10}) {
                SCOPED_TRACE(std::string(row.name) + (withCurve ? ", curve" : ", B-spline") + std::to_string(steps));
                auto original = std::make_unique<intcurve>(drawn(row.legs), 0.0);
                // Copied before the call, since the original may be moved into crv and replaced
                // there, and the old shape is still needed for comparison.
                intcurve const before(*original);
                bs3_curve_def* bs3 = original->cur();
                Curve crv = withCurve ? std::move(original) : nullptr;
                ASSERT_TRUE(Ko_CrvApproxUtil::replaceCurve(bs3, crv, steps));
                ASSERT_NE(bs3, before.cur());
                // With a curve, the new spline belongs to crv, and a second owner would free it
                // twice. Without one it falls to the caller, while original still holds the old
                // spline.
                Spline const mine(withCurve ? nullptr : bs3);
                if (withCurve)
                    EXPECT_EQ(static_cast<intcurve&>(*crv).cur(), bs3);
                else
                    EXPECT_FALSE(crv);

                EXPECT_TRUE(bs3_curve_range(bs3) == QEBinterval(3, 7));
                for (double const end : {3, 7})
                    EXPECT_LE(bs3_curve_position(end, bs3).distance_to_point(before.eval_position(end)), 1e-9);
                EXPECT_TRUE(same_vector(bs3_curve_start_tangent(bs3), bs3_curve_start_tangent(before.cur()), 1e-9));
                EXPECT_TRUE(same_vector(bs3_curve_end_tangent(bs3), bs3_curve_end_tangent(before.cur()), 1e-9));
                EXPECT_TRUE(check_bs3_curve_self_intersections(bs3));
                EXPECT_NEAR(bs3_curve_length(bs3), row.lengthLeft, 0.5);
                double off = 0;
                for (int i = 0; i <= 100; ++i) {
                    // Measured from the new curve to the old one, not the other way round: points
                    // on a removed loop are rightly far from what is left.
                    QEBposition foot, point = bs3_curve_position(3 + i * 0.04, bs3);
                    before.point_perp(point, foot);
                    off = std::max(off, foot.distance_to_point(point));
                }
                EXPECT_LE(off, QEBresfit);
            }
}

TEST(CurveRebuildTest, WhatCannotBeMendedStaysAsItIs) {
    struct {
        char const* name;
        std::function<void(kernel_test_plan&)> trouble;
    } const cases[] = {
        {"no interpolation", [](auto& plan) { plan.fail("bs3_curve_interp", 1, 1, failure::raised); }},
        {"still irregular", [](auto& plan) { plan.answer("d3_cu_check", {check_irregular}); }},
        {"still crosses itself", [](auto& plan) { plan.answer("d3_cu_check", {check_self_intersecting}, 2); }},
    };
    for (auto const& row : cases) {
        Curve crv = std::make_unique<intcurve>(drawn(oneLoop), 0.0);
        curve const* const old = crv.get();
        bs3_curve_def* bs3 = static_cast<intcurve&>(*crv).cur();
        bs3_curve_def* const oldSpline = bs3;
        // The plan comes after the drawing, because drawn calls bs3_curve_interp itself and would
        // run into the failure meant for the rebuild.
        kernel_test_plan plan;
        row.trouble(plan);
        EXPECT_FALSE(Ko_CrvApproxUtil::replaceCurve(bs3, crv, 20)) << row.name;
        EXPECT_TRUE(crv.get() == old && bs3 == oldSpline) << row.name;
    }
}

// A search that fails finds no loops, but nobody may hold up the user who cancels.
TEST(CurveRebuildTest, OnlyACancellationLeavesTheSearchForLoops) {
    intcurve const sound(drawn({{90, 8}}), 0.0);
    bs3_curve_def* bs3 = sound.cur();
    Curve none;
    {
        kernel_test_plan plan;
        // An ordinary exception from the search counts as no loops found, so the curve is still
        // rebuilt. The cancellation below has to pass through instead and leave bs3 alone.
        plan.act("bs3_curve_self_int", [] { throw std::runtime_error("lost"); });
        EXPECT_TRUE(Ko_CrvApproxUtil::replaceCurve(bs3, none, 20));
    }
    Spline const rebuilt(bs3);
    kernel_test_plan plan;
    plan.act("bs3_curve_self_int", [] { throw VORNAbortException(); });
    EXPECT_THROW(Ko_CrvApproxUtil::replaceCurve(bs3, none, 20), VORNAbortException);
    EXPECT_EQ(bs3, rebuilt.get());
}

TEST(CurveRebuildTest, AnInterruptedSearchLeavesNothingBehind) {
    intcurve const looped(drawn(oneLoop), 0.0);
    bs3_curve_def* bs3 = looped.cur();
    Curve none;
    kernel_test_plan plan;
    plan.interrupt("bs3_curve_self_int");
    // Counted once the curve is drawn and the plan is set, so that a difference can come from
    // replaceCurve alone.
    long const blocks = allocated_blocks();
    EXPECT_THROW(Ko_CrvApproxUtil::replaceCurve(bs3, none, 20), tolm_exception);
    EXPECT_EQ(allocated_blocks(), blocks);
}

// One lobe of an eight, and on through the point where it began: what is left begins in its own direction.
TEST(CurveRebuildTest, ALoopAtTheStartGoesWhole) {
    std::vector<QEBposition> points;
    // The derivative of the points (5 sin t, 3 sin 2t). At t = pi, point 40 of 0 to 56, the curve
    // is back at the origin with slope (-5, 6) instead of the first (5, 6), and that is where the
    // rebuilt curve has to begin.
    auto const slope = [](double t) { return QEBvector(5 * std::cos(t), 6 * std::cos(2 * t), 0); };
    double const step = std::numbers::pi / 40;
    for (int i = 0; i <= 56; ++i) points.emplace_back(5 * std::sin(i * step), 3 * std::sin(2 * i * step), 0);
    intcurve const before(bs3_curve_interp(57, points.data(), slope(0), slope(56 * step), 1e-4), 0.0);
    bs3_curve_def* bs3 = before.cur();
    Curve none;
    ASSERT_TRUE(Ko_CrvApproxUtil::replaceCurve(bs3, none, 20));
    Spline const rebuilt(bs3);
    EXPECT_TRUE(same_vector(bs3_curve_start_tangent(bs3), normalise(slope(std::numbers::pi)), 1e-3));
    EXPECT_TRUE(same_vector(bs3_curve_end_tangent(bs3), normalise(slope(56 * step)), 1e-3));
}

TEST(CurveRebuildTest, TheFirstFindingAnswers) {
    struct {
        // Just the first entry decides. An irregular curve also answers yes when asked about
        // self-intersection, but not the reverse. With a bad closure in front, both answers are
        // no, although both findings follow.
        std::vector<int> found;
        bool irregular, crossing;
    } const cases[] = {
        {{}, false, false},
        {{check_irregular}, true, true},
        {{check_self_intersecting}, false, true},
        {{check_bad_closure, check_irregular, check_self_intersecting}, false, false},
    };
    ellipse const circle({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 1.0);
    for (auto const& row : cases) {
        kernel_test_plan plan;
        plan.answer("d3_cu_check", row.found, 0);
        EXPECT_EQ(Ko_CrvApproxUtil::CheckCurve(&circle, check_irregular), row.irregular) << row.found.size();
        EXPECT_EQ(Ko_CrvApproxUtil::CheckCurve(&circle, check_self_intersecting), row.crossing) << row.found.size();
        EXPECT_FALSE(Ko_CrvApproxUtil::CheckCurve(nullptr, check_irregular));
    }
}

} // namespace
