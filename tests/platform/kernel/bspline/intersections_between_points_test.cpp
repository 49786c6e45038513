/*
 * Checks the curves that api_curve_surf_surf_int returns between two given points on a pair of
 * surfaces. The tests call it through joined, which turns the raw array into owned curves, and
 * expect_way then samples a curve against both surfaces and its two end points. The shared
 * cylinders meet in two loops, one at positive x and one at negative x, so two ways lead from one
 * point of a loop to another. Guide point, guide direction, box and chart seed in the options
 * narrow or shape that answer.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/platform/kernel/bspline/round_shapes.h"

namespace {

// Each curve passes into a unique_ptr before the array that held it is discarded, so the result
// owns the curves and the caller frees nothing. A failed call is recorded without ending the test,
// which is why callers assert the size before they index.
std::vector<std::unique_ptr<curve>> joined(surface const& s1, surface const& s2, QEBposition const& start,
                                           QEBposition const& end, curve_surf_surf_int_options* options) {
    int count = -1;
    curve** found = nullptr;
    double unused = 0;
    EXPECT_TRUE(api_curve_surf_surf_int(&s1, &s2, start, end, count, found, unused, options).ok());
    std::vector<std::unique_ptr<curve>> result(found, found + count);
    tolm_discard(found);
    return result;
}

// The curve has to run from start to end, not the reverse. Its 101 samples include both ends of
// the range, and a failure prints the index of the sample.
void expect_way(curve const& c, surface const& s1, surface const& s2, QEBposition const& start,
                QEBposition const& end) {
    QEBinterval const range = c.param_range();
    EXPECT_LE(c.eval_position(range.low()).distance_to_point(start), 1e-6);
    EXPECT_LE(c.eval_position(range.high()).distance_to_point(end), 1e-6);
    for (int i = 0; i <= 100; ++i) {
        QEBposition const at = c.eval_position(range.interpolate(i / 100.0));
        EXPECT_TRUE(s1.test_point_tol(at, 1e-6) && s2.test_point_tol(at, 1e-6)) << i;
    }
}

// Radius 2 about z and radius 1 about x. On the loop at positive x, top and bottom lie opposite
// each other at z 1 and -1, and side lies halfway at y 1, where x is the root of 4 - 1.
cone const upright({0, 0, 0}, z_axis, {2, 0, 0}, 1.0, 0.0, 1.0, 1.0);
cone const lying({0, 0, 0}, x_axis, {0, 0, 1}, 1.0, 0.0, 1.0, 1.0);
QEBposition const top(std::sqrt(4.0), 0, 1), side(std::sqrt(3.0), 1, 0), bottom(2, 0, -1);

TEST(CurveBetweenPoints, TheGuidePointChoosesBetweenTheTwoWaysRound) {
    curve_surf_surf_int_options options;
    EXPECT_EQ(joined(upright, lying, top, bottom, &options).size(), 2u);
    for (double sense : {1.0, -1.0}) {
        options.has_guide_point = 1;
        // Mirroring y keeps the point on both cylinders but moves it to the other half of the
        // loop, so each sense must select a different way.
        options.guide_point = QEBposition(side.x, sense * side.y, 0);
        auto const ways = joined(upright, lying, top, bottom, &options);
        ASSERT_EQ(ways.size(), 1u);
        expect_way(*ways[0], upright, lying, top, bottom);
        EXPECT_TRUE(ways[0]->test_point_tol(options.guide_point));
    }
    // The other branch is out of reach, and so is a point off the surfaces.
    EXPECT_TRUE(joined(upright, lying, top, {-2, 0, 1}, &options).empty());
    EXPECT_TRUE(joined(upright, lying, top, {2, 0, 3}, &options).empty());
    // Both ways swing out to y 1 or -1 between top and bottom, so a box that stops at 0.5 holds
    // the two end points but neither way as a whole.
    options.has_box = 1;
    options.box = QEBbox({1, -0.5, -2}, {3, 0.5, 2});
    EXPECT_TRUE(joined(upright, lying, top, bottom, &options).empty());
}

// Equal cylinders touch at two points, and four ways lead from one to the other.
TEST(CurveBetweenPoints, TheGuidePointLeadsToWhereTheSurfacesTouch) {
    cone const across({0, 0, 0}, x_axis, {0, 0, 2}, 1.0, 0.0, 1.0, 1.0);
    QEBposition const left(0, 2, 0), right(0, -2, 0);
    double const reach = std::sqrt(2.0);
    // Subtracting the two equations leaves x² = z², two ellipses that cross at left and right and
    // so form four halves. The first four guides are the midpoints of those halves. The fifth lies
    // on the same half as the first, but away from its middle.
    for (QEBposition const& guide :
         {QEBposition(2, 0, 2), {2, 0, -2}, {-2, 0, 2}, {-2, 0, -2}, {reach, reach, reach}}) {
        curve_surf_surf_int_options options;
        options.has_guide_point = 1;
        options.guide_point = guide;
        auto const ways = joined(upright, across, left, right, &options);
        ASSERT_EQ(ways.size(), 1u);
        expect_way(*ways[0], upright, across, left, right);
        EXPECT_TRUE(ways[0]->test_point_tol(guide));
    }
}

TEST(CurveBetweenPoints, AClosedBranchRunsAlongTheGuideDirection) {
    for (double sense : {1.0, -1.0}) {
        curve_surf_surf_int_options options;
        options.has_guide_point = options.has_guide_direction = 1;
        options.guide_point = side;
        options.guide_direction = QEBvector(0, 0, sense);
        // Equal start and end ask for the whole loop. At side the loop runs parallel to z, so the
        // sign of the guide direction settles its sense without doubt.
        auto const ring = joined(upright, lying, top, top, &options);
        ASSERT_EQ(ring.size(), 1u);
        EXPECT_TRUE(ring[0]->periodic());
        EXPECT_GT(dot(ring[0]->eval_deriv(ring[0]->param(side)), options.guide_direction), 0);
    }
}

TEST(CurveBetweenPoints, AChartGivesTheCurveItsParameters) {
    ssi_chart_seed seed;
    seed.startTerminator.terminal.parameter = -3;
    seed.endTerminator.terminal.parameter = 4;
    curve_surf_surf_int_options options;
    // The options hold only a pointer, so the seed has to outlive the calls below.
    options.chart_seed = &seed;
    options.has_guide_point = 1;
    options.guide_point = side;
    plane const floor({0, 0, 0}, z_axis), wall({0, 1, 0}, y_axis);
    struct row {
        surface const &first, &second;
        QEBposition start, end;
        bool line;
    };
    // The line covers 3 units of length over 7 of parameter, so its speed must follow the chart.
    // The guide also lies on that line, but at x 1.73, before the start at x 1, and one way is
    // still expected.
    for (row const& r : {row{upright, lying, top, bottom, false}, row{floor, wall, {1, 1, 0}, {-2, 1, 0}, true}}) {
        auto const ways = joined(r.first, r.second, r.start, r.end, &options);
        ASSERT_EQ(ways.size(), 1u);
        EXPECT_EQ(ways[0]->param_range().low(), -3);
        EXPECT_EQ(ways[0]->param_range().high(), 4);
        EXPECT_EQ(is_straight(ways[0].get()), r.line);
        expect_way(*ways[0], r.first, r.second, r.start, r.end);
    }
}

TEST(CurveBetweenPoints, ClosedFormsComeBackAsSuch) {
    plane const floor({0, 0, 0}, z_axis);
    curve_surf_surf_int_options options;
    options.has_guide_point = 1;
    options.guide_point = {0, -2, 0};
    // The plane cuts the cylinder in a circle of radius 2, and the guide at y -2 asks for the half
    // below the x axis.
    auto const arcs = joined(floor, upright, {2, 0, 0}, {-2, 0, 0}, &options);
    ASSERT_EQ(arcs.size(), 1u);
    EXPECT_TRUE(is_ellipse(arcs[0].get()));
    expect_way(*arcs[0], floor, upright, {2, 0, 0}, {-2, 0, 0});
    EXPECT_TRUE(arcs[0]->param_range() >> arcs[0]->param(options.guide_point));
}

TEST(CurveBetweenPoints, AnswersAsATestPlansIt) {
    curve_surf_surf_int_options options;
    options.has_guide_point = 1;
    options.guide_point = side;
    kernel_test_plan plan;
    // The first number planned equals the count of curves expected back, here one and further down
    // three, although the guide point would otherwise leave a single way.
    plan.answer("api_curve_surf_surf_int", {1, 1});
    auto const on_first = joined(upright, lying, top, bottom, &options);
    ASSERT_EQ(on_first.size(), 1u);
    EXPECT_EQ(static_cast<intcurve const&>(*on_first[0]).def().type(), par_int_cur::id());
    plan.answer("api_curve_surf_surf_int", {3});
    EXPECT_EQ(joined(upright, lying, top, bottom, &options).size(), 3u);
}

} // namespace
