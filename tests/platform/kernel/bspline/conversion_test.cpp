/*
 * Converts analytic curves and surfaces to splines and checks that the result stays within a
 * tolerance of the original at matching parameters. The curve and surface tests run through a
 * table of shapes: convert, then sample spline and original side by side and keep the largest
 * distance. For surfaces the parameters first pass through the map that the conversion returns. A
 * further test compares pole counts near the origin and far from it, where rounding could pass for
 * a fitting error.
 */
#include "platform/kernel/bspline/conversion.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <numbers>

#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/projection.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"

namespace {

constexpr double pi = std::numbers::pi;

// Compares points at equal parameters, not nearest points, so a spline with the right shape but a
// shifted parameter also shows as a miss. Both ends of the range are among the 778 samples.
double worst_miss(curve const& c, bs3_curve_def const* fitted) {
    QEBinterval const range = bs3_curve_range(fitted);
    double worst = 0.0;
    for (int i = 0; i <= 777; ++i) {
        double const t = range.interpolate(i / 777.0);
        worst = std::max(worst, c.eval_position(t).distance_to_point(bs3_curve_position(t, fitted)));
    }
    return worst;
}

TEST(Conversion, CurvesKeepShapeAndParameter) {
    struct row {
        char const* name;
        std::unique_ptr<curve> shape;
        double low, high;
        bool periodic;
    };
    row rows[3];
    rows[0] = {"line", std::make_unique<straight>(QEBposition(1, 2, 3), QEBunit_vector(1, 1, 0), 2.5), -4, 7, false};
    rows[1] = {"circle",
               std::make_unique<ellipse>(QEBposition(5, 5, 5), QEBunit_vector(0, 0, 1), QEBvector(2, 0, 0), 1.0), 0,
               2 * pi, true};
    // This arc covers 3 of the 2 pi radians, so it must come out open, unlike the full circle
    // above.
    rows[2] = {"arc far from the origin",
               std::make_unique<ellipse>(QEBposition(1e4, -1e4, 0), QEBunit_vector(0, 1, 1), QEBvector(50, 0, 0), 0.3),
               -1, 2, false};
    for (row const& r : rows) {
        double achieved = -1;
        std::unique_ptr<bs3_curve_def> const fitted(bs3_curve_make_cur(*r.shape, r.low, r.high, 1e-6, achieved));
        ASSERT_TRUE(fitted) << r.name;
        EXPECT_EQ(bs3_curve_range(fitted.get()).low(), r.low) << r.name;
        EXPECT_EQ(bs3_curve_range(fitted.get()).high(), r.high) << r.name;
        EXPECT_LE(worst_miss(*r.shape, fitted.get()), 1e-6) << r.name;
        EXPECT_LE(achieved, 1e-6) << r.name;
        EXPECT_EQ(bs3_curve_periodic(fitted.get()) != 0, r.periodic) << r.name;
    }
    // An empty range and an endless one have no spline: the conversion answers with null.
    EXPECT_EQ(bs3_curve_make_cur(*rows[0].shape, 1, 1, 0), nullptr);
    EXPECT_EQ(bs3_curve_make_cur(*rows[0].shape, 0, HUGE_VAL, 0), nullptr);
}

// In surveyors' coordinates places are rounded to more than a tolerance. Following that took thousands of poles.
TEST(Conversion, FarAwayAFitNeedsNoMorePoles) {
    // Adds the poles of two fits of one curve, in space and in the parameters of the cylinder it
    // lies on. Its second half axis is 5 * sqrt(2) long and slanted by 45 degrees, so it reaches 5
    // in x, just the radius of the tube. At 6e9 neighbouring doubles are about 1e-6 apart.
    auto const poles_at = [](double far) {
        QEBposition const centre(far, -far, 3);
        ellipse const cut(centre, QEBunit_vector(1, 0, 1), QEBvector(0, 5, 0), std::sqrt(2.0));
        cone const tube(ellipse(centre, QEBunit_vector(0, 0, 1), QEBvector(5, 0, 0), 1.0), 0.0, 1.0);
        std::unique_ptr<bs3_curve_def> const fitted(bs3_curve_make_cur(cut, 0, 3, 0));
        double off = 0, off_parameter = 0;
        QEBpar_vec shift;
        std::unique_ptr<bs2_curve_def> const trace(
            fit_pcurve_bs2(cut, QEBinterval(0.0, 3.0), tube, 0, off, off_parameter, shift));
        return fitted->get_cur()->count() + trace->get_cur()->count();
    };
    EXPECT_LE(poles_at(6e9), poles_at(0));
}

TEST(Conversion, SurfacesCoverTheBoxAndReportTheirParameterMap) {
    QEBbox const box(QEBposition(-3, -3, -3), QEBposition(3, 3, 3));
    struct row {
        char const* name;
        std::unique_ptr<surface> shape;
        bool mapped, periodic_v;
        int poles_u;
    };
    row rows[5];
    rows[0] = {"plane", std::make_unique<plane>(QEBposition(0, 0, 1), QEBunit_vector(0, 1, 2)), true, false, 0};
    rows[1] = {"cylinder",
               std::make_unique<cone>(QEBposition(), QEBunit_vector(0, 0, 1), QEBvector(2, 0, 0), 1.0, 0.0, 1.0, 1.0),
               true, true, 0};
    // With sine and cosine equal the radius changes by 1 per unit of height, so from radius 1 the
    // apex is 1 away from the base plane and inside the box. One end of u shrinks to a point
    // there, hence 1; the sphere below has two such ends, hence 3.
    rows[2] = {"cone with its apex in the box",
               std::make_unique<cone>(QEBposition(), QEBunit_vector(0, 0, 1), QEBvector(1, 0, 0), 1.0, std::sqrt(0.5),
                                      std::sqrt(0.5), 1.0),
               true, true, 1};
    rows[3] = {"sphere", std::make_unique<sphere>(QEBposition(1, 0, 0), 2.0), false, true, 3};
    rows[4] = {"torus", std::make_unique<torus>(QEBposition(), QEBunit_vector(0, 0, 1), 2.0, 0.5), false, true, 0};
    for (row const& r : rows) {
        QEBpar_transf map;
        double achieved = -1;
        std::unique_ptr<bs3_surf_def> const net(bs3_surface_make_sur(*r.shape, box, 1e-4, achieved, map));
        ASSERT_TRUE(net) << r.name;
        EXPECT_EQ(map.identity == 0, r.mapped) << r.name;
        EXPECT_EQ(bs3_surface_periodic_v(net.get()) != 0, r.periodic_v) << r.name;
        EXPECT_EQ(bs3_surface_poles_u(net.get()), r.poles_u) << r.name;
        // Samples are taken in the parameters of the original shape; uv * map then gives the
        // matching place on the net.
        QEBpar_box const over = r.shape->param_range(box);
        double worst = 0.0;
        for (int i = 0; i <= 61; ++i)
            for (int j = 0; j <= 61; ++j) {
                QEBpar_pos const uv{over.u_range().interpolate(i / 61.0), over.v_range().interpolate(j / 61.0)};
                QEBposition fitted;
                bs3_surface_eval(uv * map, net.get(), fitted);
                worst = std::max(worst, fitted.distance_to_point(r.shape->eval_position(uv)));
            }
        EXPECT_LE(worst, 1e-4) << r.name;
    }
}

} // namespace
