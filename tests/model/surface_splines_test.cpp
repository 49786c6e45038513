/*
 * Checks the B-spline side of the surface views: the nets of surfaces that are splines already,
 * the approximations of those that are not, and the poles, where a whole parameter line falls on
 * one point. Nets are judged by evaluating them beside the view at the same parameters. A
 * kernel_test_plan makes chosen kernel calls fail, to show what callers get then. Builders at the
 * top supply splines whose degenerate ends and weights are known in advance.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "foundation/conversions.h"
#include "foundation/dynamic_array.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/options.h"
#include "platform/framework/geometry/approximation.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/model/surface_views.h"
#include "tests/support/geometry_reader.h"
#include "tests/support/near_points.h"

namespace {

QEBunit_vector const upwards(0, 0, 1);

// With a sine of 0.6 the radius is 2 at the origin and grows by 0.75 per unit of height, which
// puts the apex at z = -8/3.
cone slope(double sine) { return {{0, 0, 0}, upwards, QEBvector(2, 0, 0), 1.0, sine, 0.8, 1.0}; }
spline ballAsSpline() {
    // The box has to hold the whole ball, which reaches no further than 5 along any axis.
    QEBbox const around(QEBposition(-9, -9, -9), QEBposition(9, 9, 9));
    return spline(bs3_surface_make_sur(sphere({1, 2, 3}, 2.0), around, QEBresfit));
}
// A quarter of a cylinder, rational round the axis only.
spline quarterRound() {
    // Three rows in u with two points each, v running fastest. The weight of the middle row is the
    // cosine of 45 degrees, which makes the arc exact: halfway in u, x is (0.25 + 0.3536) / (0.5 +
    // 0.3536) = 0.7071, the same as y.
    QEBposition const points[] = {{1, 0, 0}, {1, 0, 2}, {1, 1, 0}, {1, 1, 2}, {0, 1, 0}, {0, 1, 2}};
    double const middle = std::sqrt(0.5), weights[] = {1, 1, middle, middle, 1, 1};
    double const u[] = {0, 0, 0, 1, 1, 1}, v[] = {0, 0, 1, 1};
    int uPole = 0, vPole = 0;
    return spline(bs3_surface_from_ctrlpts(2, 1, 0, uPole, 3, 1, 0, 0, vPole, 2, points, weights, QEBresabs, 6, u, 4, v,
                                           QEBresnor));
}

// Two cones, base to base. Both ends in v are points.
spline spindle() {
    // Both rows start at (0, 0, 0) and end at (0, 0, 6), so the lines v = 0 and v = 8 each shrink
    // to a point while u still runs from 0 to 7.
    QEBposition const points[] = {{0, 0, 0}, {5, 0, 3}, {0, 0, 6}, {0, 0, 0}, {0, 5, 3}, {0, 0, 6}};
    double const u[] = {0, 0, 7, 7}, v[] = {0, 0, 4, 8, 8};
    int uPole = 0, vPole = 0;
    return spline(bs3_surface_from_ctrlpts(1, 0, 0, uPole, 2, 1, 0, 0, vPole, 3, points, nullptr, QEBresabs, 4, u, 5, v,
                                           QEBresnor));
}

TEST(SurfaceSplinesTest, NetsKeepRowsWeightsAndClosure) {
    struct Row {
        char const* name;
        Ko_SurfaceTag* view;
        int uSize, vSize;
        bool rational, closed;
    };
    // The ring is closed in both directions, yet its net must have clamped ends like the open
    // ones. The quarter cylinder differs in its two sizes, so mixed-up rows and columns would be
    // noticed.
    for (Row const& row : {Row{"patch", viewOf(make_patch()), 5, 5, false, false},
                           Row{"quarter of a cylinder", viewOf(quarterRound()), 3, 2, true, false},
                           Row{"ring", viewOf(make_ring()), 11, 11, false, true}}) {
        SCOPED_TRACE(row.name);
        VORNBSplineNetDef3D const net = row.view->getSplineSurface();
        EXPECT_EQ(net.uSize(), row.uSize);
        EXPECT_EQ(net.vSize(), row.vSize);
        EXPECT_EQ(net.isURational(), row.rational);
        EXPECT_EQ(net.isUPeriodic(), row.closed);
        EXPECT_EQ(net.isVPeriodic(), row.closed);
        EXPECT_TRUE(net.isUClampedEnds() && net.isVClampedEnds());
        expectNear(evaluate(net, 0.3, 0.6), row.view->eval({0.3, 0.6}));
    }
}

TEST(SurfaceSplinesTest, AFailedNetIsReportedAndEmpty) {
    Ko_SurfaceTag const& patch = *viewOf(make_patch());
    // Reports left by earlier tests would spoil the count below.
    Gk_ErrMgr::ClearReports();
    kernel_test_plan plan;
    plan.fail("spline::sur");
    EXPECT_FALSE(patch.getSplineSurface().isDefined());
    EXPECT_EQ(Gk_ErrMgr::GetReportCount(), 1);
    // The planned failure was used up by the call before, and the view must not have remembered
    // the empty net.
    EXPECT_TRUE(patch.getSplineSurface().isDefined());
    plan.fail("spline::sur");
    // Poles of a spline are read from its net. This ball has two of them when the net can be had.
    EXPECT_EQ(viewOf(ballAsSpline())->getPoles().count(), 0);
}

TEST(SurfaceSplinesTest, AnySurfaceBecomesABSplineOverItsSpan) {
    struct Row {
        char const* name;
        Ko_SurfaceTag* view;
        Gk_SurfApproxInfo::Enum kind;
    };
    // The point (0.7, 1.2) used for comparison lies inside this range, so one check serves both
    // the limited and the unlimited span.
    double const range[] = {0.5, 1.5};
    // The expected kind tells cylinders and cones, whose pcurves are dropped, from the surfaces
    // whose pcurves still fit the approximation.
    for (Row const& row : {Row{"plane", viewOf(plane({1, 2, 3}, upwards)), Gk_SurfApproxInfo::PCurvesFit},
                           Row{"cylinder", viewOf(slope(0.0)), Gk_SurfApproxInfo::PCurvesDropped},
                           Row{"cone", viewOf(slope(0.6)), Gk_SurfApproxInfo::PCurvesDropped},
                           Row{"sphere", viewOf(sphere({1, 2, 3}, 2.0)), Gk_SurfApproxInfo::PCurvesFit},
                           Row{"spun", viewOf(make_spun()), Gk_SurfApproxInfo::PCurvesFit}})
        for (Gk_Span const& span : {Gk_Span(range, range), Gk_Span()}) {
            SCOPED_TRACE(testing::Message() << row.name << (span.u().isFinite() ? "" : " without limits"));
            Gk_SurfApproxInfoHandle made;
            VORNBSplineNetDef3D const net = row.view->bspline(span, nullptr, &made);
            ASSERT_TRUE(net.isDefined());
            expectNear(evaluate(net, 0.7, 1.2), row.view->eval({0.7, 1.2}), 2e-3);
            EXPECT_EQ(made->kind(), row.kind);
            // The record must hold the span as it was asked for, even an endless one, and not the
            // finite part that was fitted. Hence the tolerance of 0.
            EXPECT_TRUE(made->askedSpan().u().isSame(span.u(), 0.0));
        }

    kernel_test_plan plan;
    plan.fail("bs3_surface_make_sur");
    Gk_SurfApproxInfoHandle made;
    EXPECT_FALSE(viewOf(slope(0.0))->bspline({range, range}, nullptr, &made).isDefined());
    // The record is filled in although the approximation failed, so a caller cannot take a valid
    // record as a sign of success.
    EXPECT_TRUE(made.IsValid());
}

// The approximation of a cone, or of what stands on one, covers the whole box of the span.
TEST(SurfaceSplinesTest, ConesLoseTheirLimits) {
    struct Row {
        char const* name;
        std::unique_ptr<surface> shape;
        bool keepsLimits;
    };
    sphere const ball({1, 2, 3}, 2.0);
    // At x = 5 throughout, the line passes the axis without meeting it or running parallel to it.
    // Turning it therefore gives neither a cone nor a cylinder.
    straight const line({5, 1, 0}, QEBunit_vector(0, 0.6, 0.8));
    QEBinterval const side(0.0, 3.0);
    Row const rows[] = {{"cone", std::unique_ptr<surface>(slope(0.6).copy_surf()), false},
                        {"offset of a cone", std::make_unique<spline>(new off_spl_sur(slope(0.6), 0.5)), false},
                        {"offset of a cylinder", std::make_unique<spline>(new off_spl_sur(slope(0.0), 0.5)), false},
                        {"sphere", std::make_unique<sphere>(QEBposition(1, 2, 3), 2.0), true},
                        {"offset of a sphere", std::make_unique<spline>(new off_spl_sur(ball, 0.5)), true},
                        {"spun", std::make_unique<spline>(new rot_spl_sur(line, {0, 0, 0}, upwards, side)), true}};
    double const part[] = {0.0, 1.0};
    for (Row const& row : rows) {
        SCOPED_TRACE(row.name);
        // The same box as the span asked for below, so dropping the limits or keeping them makes
        // no difference to the part that is compared.
        row.shape->limit({QEBinterval(0.0, 1.0), QEBinterval(0.0, 1.0)});
        Ko_SurfaceTag const& view = *viewOf(*row.shape);
        Gk_SurfApproxInfoHandle made;
        VORNBSplineNetDef3D const net = view.bspline({part, part}, nullptr, &made);
        // The view's own surface is asked, after the approximation was made.
        EXPECT_EQ(view.getDef()->equation()->subsetted(), row.keepsLimits);
        expectNear(evaluate(net, 0.7, 0.3), view.eval({0.7, 0.3}), 2e-3);
    }
}

TEST(SurfaceSplinesTest, SplinesAreFittedAsCloselyAsTheUserWants) {
    // A new surface each time, so no fit from another test with a looser tolerance can be picked
    // up.
    Ko_SurfaceTag const& bent = *bentView();
    // Has to come before SetValue, since it can keep only the value it finds.
    VORNOptionKeeper const keeper(Ko_OptionDoc::_fitTolForSplineApprox);
    Ko_OptionDoc::_fitTolForSplineApprox->SetValue(1e-5);
    Gk_SurfApproxInfoHandle made;
    VORNBSplineNetDef3D const net = bent.bspline(Gk_Span(), nullptr, &made);
    // Along the diagonal of [0, pi] by [0, pi], and 200 times closer than the 2e-3 that the other
    // tests allow.
    for (double const t : {0.3, 1.1, 1.9, 2.8}) expectNear(evaluate(net, t, t), bent.eval({t, t}), 1e-5);
}

TEST(SurfaceSplinesTest, PolesAreLinesThatAreOnePoint) {
    struct Row {
        char const* name;
        Ko_SurfaceTag* view;
        int count;
    };
    // An analytic sphere reports no poles, but the same ball as a spline has two. The one pole of
    // the cone is its apex.
    for (Row const& row : {Row{"cone", viewOf(slope(0.6)), 1}, Row{"cylinder", viewOf(slope(0.0)), 0},
                           Row{"sphere", viewOf(sphere({1, 2, 3}, 2.0)), 0}, Row{"patch", viewOf(make_patch()), 0},
                           Row{"ball as a spline", viewOf(ballAsSpline()), 2}, Row{"spindle", viewOf(spindle()), 2}}) {
        SCOPED_TRACE(row.name);
        VORNDynamicArray<Gk_SurfacePole> const poles = row.view->getPoles();
        EXPECT_EQ(poles.count(), row.count);
        for (Gk_SurfacePole const& pole : poles) {
            // A pole is a line in parameter space and must span the full width: 2 pi, about 6.28,
            // for the cone and the ball, and 7 for the spindle.
            EXPECT_GT((pole.second() - pole.first()).Length(), 6.0);
            // Both ends and a point between them, since the ends alone could coincide on any
            // closed surface.
            for (double const part : {0.0, 0.4, 1.0})
                expectNear(row.view->eval(pole.first() + (pole.second() - pole.first()) * part), pole.point(), 1e-6);
        }
    }
    VORNDynamicArray<Gk_SurfacePole> const poles = viewOf(ballAsSpline())->getPoles();
    expectNear(poles[0].point(), {1, 2, 1}, 1e-6, "the lower pole first");
}

} // namespace
