/*
 * Checks the shared handles of B-spline curves and the turning of closed curves into periodic
 * ones. The curves are built from points and full knot vectors, with the ends repeated degree + 1
 * times, and go through MakeBs3CurvePeriodic, whose result is judged by its knots and by the
 * tangents on both sides of the seam. The outer legs of ring set the speed at either end. The
 * kernel hands out raw pointers, which the tests put into smart pointers or handles.
 */
#include <gtest/gtest.h>

#include <memory>
#include <utility>
#include <vector>

#include "geometry_import/curves/ko_bscurves.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/numbers.h"
#include "tests/geometry_import/kernel_splines.h"
#include "tests/support/default_options.h"

namespace {

using Spline = std::unique_ptr<bs3_curve_def>;

Spline closedCurve(int degree, std::vector<QEBposition> const& points, std::vector<double> const& knots) {
    return kernelSpline(degree, bs_closed, points, knots);
}

// Leaves its seam upwards and comes back from below.
std::vector<QEBposition> ring(double leaving = 1, double arriving = 1) {
    // Both outer legs lie on the y axis, so the tangents at the seam are parallel and only their
    // lengths can differ. The end derivative of a clamped cubic is 3 * leg / end span: legs 1 and
    // 0.6 over spans 1 and 0.6 give 3 at both ends.
    return {{0, 0, 0}, {0, leaving, 0}, {3, 4, 1}, {6, 0, 2}, {3, -4, 1}, {0, -arriving, 0}, {0, 0, 0}};
}

std::vector<double> knotsOf(bs3_curve_def const* curve) {
    int count = 0;
    double* knots = nullptr;
    bs3_curve_knots(curve, count, knots);
    // The caller has to release the array; the returned vector is filled before owner goes out of
    // scope.
    tolm_array_ptr<double> const owner(knots);
    return {knots, knots + count};
}

// Two handles share the owner until the last one goes. A B-spline that was handed on is no longer the owner's.
TEST(BsCurvesTest, TheLastHandleDeletesTheSplineUnlessItWasTaken) {
    Spline taken3;
    std::unique_ptr<bs2_curve_def> taken2;
    {
        Spline const shape = closedCurve(3, ring(), {0, 0, 0, 0, 1, 2, 3, 4, 4, 4, 4});
        Ko_Bs3CurveHandle first(new Ko_Bs3Curve(bs3_curve_copy(shape.get())));
        Ko_Bs3CurveHandle const second = first;
        EXPECT_TRUE(first == second);
        first = new Ko_Bs3Curve(bs3_curve_copy(shape.get()));
        EXPECT_EQ(bs3_curve_degree(second->m_bsCurve), 3);
        taken3.reset(std::exchange(first->m_bsCurve, nullptr));

        QEBposition const ends[] = {{0, 0, 0}, {1, 2, 0}};
        double const knots[] = {0, 0, 1, 1};
        Ko_Bs2CurveHandle const flat(
            new Ko_Bs2Curve(bs2_curve_from_ctrlpts(1, 0, 0, 0, 2, ends, nullptr, QEBresabs, 4, knots, QEBresnor)));
        taken2.reset(std::exchange(flat->m_bsCurve, nullptr));
    }
    // The handles are gone by now. Had an owner still held its curve, these calls would read
    // deleted memory.
    EXPECT_EQ(bs3_curve_degree(taken3.get()), 3);
    EXPECT_EQ(bs2_curve_degree(taken2.get()), 1);
}

class PeriodicCurveTest : public DefaultOptionsTest {};

TEST_F(PeriodicCurveTest, ClosedCurvesBecomeSmoothAtTheSeamWithEqualSpansBesideIt) {
    struct {
        char const* name;
        std::vector<double> knots, want;
    } const cases[] = {
        {"equal spans stay", {0, 0, 0, 0, 1, 2, 3, 4, 4, 4, 4}, {0, 0, 0, 0, 1, 2, 3, 4, 4, 4, 4}},
        {"both ends give half",
         {0, 0, 0, 0, 1, 2, 3, 3.6, 3.6, 3.6, 3.6},
         {0, 0, 0, 0, .8, 2, 2.8, 3.6, 3.6, 3.6, 3.6}},
        {"a narrow neighbour: the long first span gives all",
         {0, 0, 0, 0, 1, 2, 2.1, 2.7, 2.7, 2.7, 2.7},
         {0, 0, 0, 0, .6, 2, 2.1, 2.7, 2.7, 2.7, 2.7}},
        {"the long last span gives half", {0, 0, 0, 0, .6, 2, 3, 4, 4, 4, 4}, {0, 0, 0, 0, .8, 2, 3.2, 4, 4, 4, 4}},
        {"a narrow neighbour: the long last span gives all",
         {0, 0, 0, 0, .6, .7, 3, 4, 4, 4, 4},
         {0, 0, 0, 0, .6, .7, 3.4, 4, 4, 4, 4}},
        {"double knots move together",
         {0, 0, 0, 0, 1, 1, 2, 2.6, 2.6, 2.6, 2.6},
         {0, 0, 0, 0, .8, .8, 1.8, 2.6, 2.6, 2.6, 2.6}},
    };
    // End spans of 1 and 0.6 both become their mean: the knot 1 moves to 0.8, and 3 to 3.6 - 0.8 =
    // 2.8. With knots at 2 and 2.1 the last span can't grow to 0.8, as 2.7 - 0.8 = 1.9 lies below
    // 2, so the first shrinks to 0.6 instead.
    for (auto const& c : cases) {
        SCOPED_TRACE(c.name);
        // Legs in proportion to the end spans: the curve runs through its seam at nearly one speed.
        double const first = c.knots[4] - c.knots[0], last = c.knots.back() - c.knots[c.knots.size() - 5];
        Spline const source = closedCurve(3, ring(first, last), c.knots);
        Spline const made(MakeBs3CurvePeriodic(source.get()));
        ASSERT_TRUE(made);
        EXPECT_TRUE(bs3_curve_periodic(made.get()));
        EXPECT_FALSE(bs3_curve_periodic(source.get()));
        EXPECT_EQ(knotsOf(source.get()), c.knots);
        std::vector<double> const knots = knotsOf(made.get());
        ASSERT_EQ(knots.size(), c.want.size());
        for (std::size_t i = 0; i < knots.size(); ++i) EXPECT_NEAR(knots[i], c.want[i], 1e-12) << i;

        QEBposition point;
        QEBvector leaving, arriving;
        bs3_curve_evaluate(knots.front(), made.get(), point, &leaving, 1, 0);
        // Evaluated on side -1 of the last knot, so that arriving is the derivative of the last
        // span and is compared with that of the first.
        bs3_curve_evaluate(knots.back(), made.get(), point, &arriving, 1, -1);
        EXPECT_LT((leaving - arriving).len(), 1e-9);
    }
}

TEST_F(PeriodicCurveTest, OtherCurvesStayAsTheyAre) {
    std::vector<double> const knots{0, 0, 0, 0, 1, 2, 3, 4, 4, 4, 4};
    std::vector<QEBposition> apart = ring(), folded = ring();
    apart.back().x = 10 * QEBresabs;
    folded[4] = {0, -1, 0}; // where the point beside the seam has to go
    struct {
        char const* name;
        Spline curve;
        bool works;
    } const cases[] = {
        {"null", nullptr, false},
        {"four points", closedCurve(3, {{0, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 0}}, {0, 0, 0, 0, 1, 1, 1, 1}), false},
        {"one span",
         closedCurve(4, {{0, 0, 0}, {0, 1, 0}, {5, 0, 0}, {0, -1, 0}, {0, 0, 0}}, {0, 0, 0, 0, 0, 1, 1, 1, 1, 1}),
         true},
        {"one knot within",
         closedCurve(3, {{0, 0, 0}, {0, 1, 0}, {5, 0, 0}, {0, -1, 0}, {0, 0, 0}}, {0, 0, 0, 0, 1, 2, 2, 2, 2}), true},
        {"ends apart", closedCurve(3, apart, knots), false},
        {"no leg", closedCurve(3, ring(0.1 * QEBresabs), knots), false},
        {"nearly one speed", closedCurve(3, ring(1, 1.05), knots), true},
        {"two speeds", closedCurve(3, ring(1, 1.1), knots), false},
        {"folded at the seam", closedCurve(3, folded, knots), false},
    };
    // Legs of 1 and 1.05 over equal spans pass and 1 and 1.1 don't, so the limit for the speeds
    // lies between them. The temporary Spline releases a curve that was made.
    for (auto const& c : cases) EXPECT_EQ(Spline(MakeBs3CurvePeriodic(c.curve.get())) != nullptr, c.works) << c.name;
}

TEST_F(PeriodicCurveTest, TheOptionsSayWhichSpansCountAsEqual) {
    std::vector<double> const knots{0, 0, 0, 0, 1, 2, 3, 3.6, 3.6, 3.6, 3.6};
    Spline const source = closedCurve(3, ring(1, 0.6), knots);
    // The end spans of 1 and 0.6 differ by 0.4, which is within 0.5, so they count as equal and
    // the knots stay; without this tolerance the same knots move in the first test of the fixture.
    // KnotTol takes only the address, so tolerance must outlive the call.
    VORNOption tolerance(L"KnotTol", 0.5);
    Ko_OptionDoc::KnotTol = &tolerance;
    Ko_OptionDoc::UseDifferentKnotTol->SetValue(true);
    Spline const made(MakeBs3CurvePeriodic(source.get()));
    ASSERT_TRUE(made);
    EXPECT_EQ(knotsOf(made.get()), knots);
}

} // namespace
