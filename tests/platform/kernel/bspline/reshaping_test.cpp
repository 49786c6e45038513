/*
 * Extends, smooths and offsets small surfaces of known shape and compares the results with the
 * source at equal parameters or at points computed from its normals. The bowl is built anew for
 * each use, because extend_surface changes its argument in place, whereas smoothing and offsetting
 * hand back a separate surface that the test has to own. The extension tests look at the resulting
 * range, at the unchanged inner part and at the breaks reported for each direction.
 */
#include "platform/kernel/bspline/reshaping.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "tests/platform/kernel/bspline/round_shapes.h"

namespace {

QEBbox const room({-4, -4, -4}, {4, 4, 4});

QEBpar_box over(double u_low, double v_low, double u_high, double v_high) {
    return QEBpar_box(QEBpar_pos{u_low, v_low}, QEBpar_pos{u_high, v_high});
}

// A bowl over [-1, 1] x [-1, 1], rational or not.
spline bowl(bool rational) {
    std::vector<QEBposition> points;
    std::vector<double> weights;
    for (int i = -1; i <= 1; ++i)
        for (int j = -1; j <= 1; ++j) {
            // The inner loop runs over j, so v varies fastest in the pole array. Without weights x
            // equals u and y equals v, and the middle of the bowl lies at z = 0.5 + 0.25 = 0.75,
            // above its middle pole at 0.
            points.emplace_back(i, j, i * i + 0.5 * j * j);
            weights.push_back(i == 0 ? 0.7 : 1.0);
        }
    double const knots[] = {-1, -1, -1, 1, 1, 1};
    int pole_u = 0, pole_v = 0;
    return spline(bs3_surface_from_ctrlpts(2, rational, 0, pole_u, 3, 2, rational, 0, pole_v, 3, points.data(),
                                           weights.data(), 1e-6, 6, knots, 6, knots, 1e-10));
}

// Compares points at equal parameters on a grid of 11 by 11, so a surface of the same shape but
// with shifted parameters counts as different too.
double worst_difference(surface const& a, surface const& b, QEBpar_box const& over) {
    double worst = 0.0;
    for (int i = 0; i <= 10; ++i)
        for (int j = 0; j <= 10; ++j) {
            QEBpar_pos const uv{over.u_range().interpolate(i / 10.0), over.v_range().interpolate(j / 10.0)};
            worst = std::max(worst, a.eval_position(uv).distance_to_point(b.eval_position(uv)));
        }
    return worst;
}

TEST(Extension, KeepsTheOldPartAndReportsStrips) {
    QEBpar_box const old = over(-1, -1, 1, 1);
    struct row {
        char const* name;
        bool rational;
        QEBpar_box wanted, result;
        int breaks_u, breaks_v;
    };
    // The result is the smallest box around the range at hand and the wish; a wish inside it, or
    // an empty one, changes nothing. Growing by up to 0.5 beyond a border leaves no break, while
    // growing by 2 or more leaves one per side: from [-1, 1] to [-9, 4] gives two in u.
    for (row const& r :
         {row{"a little in both directions", false, over(-1.4, -1, 1, 1.5), over(-1.4, -1, 1, 1.5), 0, 0},
          row{"far off on both sides", false, over(-9, 0, 4, 0.5), over(-9, -1, 4, 1), 2, 0},
          row{"rational, a little and far", true, over(-1, -1.3, 3, 1), over(-1, -1.3, 3, 1), 1, 0},
          row{"nothing new", false, over(0, 0, 1, 1), old, 0, 0}, row{"an empty wish", false, {}, old, 0, 0}}) {
        spline const before = bowl(r.rational);
        spline shape = bowl(r.rational);
        bs3_surf_def* const address = shape.sur();
        extension_info u, v;
        QEBpar_box const now = extend_surface(shape, r.wanted, 1, u, v);
        // Each box has to hold the other, which makes them equal.
        EXPECT_TRUE(now >> r.result && r.result >> now) << r.name;
        // Nobody else shares this surface, so its definition is extended where it stands and not
        // replaced.
        EXPECT_EQ(shape.sur(), address) << r.name;
        EXPECT_LE(worst_difference(before, shape, old), 1e-12) << r.name;
        int in_u = 0, in_v = 0;
        u.discontinuities(in_u, 2);
        v.discontinuities(in_v, 2);
        EXPECT_EQ(in_u, r.breaks_u) << r.name;
        EXPECT_EQ(in_v, r.breaks_v) << r.name;
        // The surface runs on over the old border without a kink.
        QEBposition p;
        QEBvector inside[2], outside[2];
        for (double border : {-1.0, 1.0}) {
            // The last argument picks the side of the border from which the derivatives are taken,
            // so the two calls meet different spans where a strip was added.
            shape.eval({border, 0.3}, p, inside, nullptr, 1);
            shape.eval({border, 0.3}, p, outside, nullptr, 0);
            EXPECT_LE((inside[0] - outside[0]).len(), 1e-9) << r.name;
        }
    }
}

TEST(Extension, ATubeGrowsAlongItsAxisOnly) {
    // The first and last columns of poles coincide in all three forms, so even the tube declared
    // open must not grow in u, where it would overlap itself. Along the axis v grows from [0, 1]
    // to [-1, 2].
    for (int const form : {bs_open, bs_closed, bs_periodic}) {
        std::vector<QEBposition> points;
        for (auto const& [x, y] : {std::pair(1, 0), {0, 1}, {-1, 0}, {0, -1}, {1, 0}})
            for (int z : {0, 1}) points.emplace_back(x, y, z);
        double const u[] = {0, 0, 1, 2, 3, 4, 4}, v[] = {0, 0, 1, 1};
        int pole_u = 0, pole_v = 0;
        spline tube(bs3_surface_from_ctrlpts(1, 0, form, pole_u, 5, 1, 0, bs_open, pole_v, 2, points.data(), nullptr,
                                             1e-6, 7, u, 4, v, 1e-10));
        extension_info in_u, in_v;
        QEBpar_box const now = extend_surface(tube, over(-1, -1, 6, 2), 1, in_u, in_v);
        EXPECT_EQ(now.u_range(), QEBinterval(0, 4)) << form;
        EXPECT_EQ(now.v_range(), QEBinterval(-1, 2)) << form;
    }
}

TEST(Extension, AConeGrowsAwayFromItsApexOnly) {
    cone const side(ellipse({0, 0, 0}, QEBunit_vector(0, 0, 1), QEBvector(3, 0, 0), 1.0), -0.6, 0.8); // its apex at z = 4
    spline shape(bs3_surface_make_sur(side, room, 1e-4));
    QEBpar_box const before = shape.param_range();
    extension_info u, v;
    // The wish asks for 1 more at both ends of u, but beyond the apex the cone would turn inside
    // out, so just one end may move.
    QEBpar_box const wanted = over(before.low().u - 1, before.low().v, before.high().u + 1, before.high().v);
    QEBpar_box const now = extend_surface(shape, wanted, 1, u, v);
    EXPECT_EQ(now.u_range().length(), before.u_range().length() + 1);
    for (double const end : {now.low().u, now.high().u})
        EXPECT_EQ(shape.singular_at_u(end), shape.eval_position({end, 1}).distance_to_point({0, 0, 4}) < 1e-6);
    // Without this check the loop above would also pass if neither end reached the apex.
    EXPECT_TRUE(shape.singular_at_u(now.low().u) || shape.singular_at_u(now.high().u));
}

TEST(Extension, SharersKeepTheirShapeAndPeriodsTheirLength) {
    spline shape = bowl(false);
    spline const sharer = shape;
    extension_info u, v;
    extend_surface(shape, over(-5, -1, 1, 1), 1, u, v);
    // The copy shares its definition with the surface that grows, so extending has to part the two
    // first.
    EXPECT_EQ(sharer.param_range().low().u, -1);

    spline ball(bs3_surface_make_sur(sphere({0, 0, 0}, 1.0), room, 1e-4));
    QEBpar_box const whole = ball.param_range();
    // A wish of 18 in v must not lengthen the closed direction, so the range before still holds
    // the one after.
    EXPECT_TRUE(whole >> extend_surface(ball, over(0, -9, 1, 9), 1, u, v));

    spline offset(new off_spl_sur(bowl(false), 0.1)); // gives up its formula for the longer B-spline
    extend_surface(offset, over(-1, -1, 1.2, 1), 1, u, v);
    EXPECT_TRUE(offset.def().exact());
    // A fresh offset surface serves as the reference, since the extended one is now a B-spline
    // that merely approximates the offset.
    EXPECT_LE(worst_difference(offset, spline(new off_spl_sur(bowl(false), 0.1)), over(-1, -1, 1, 1)), 1e-3);
}

TEST(Smoothing, MovesOnlySmallKinksThatNeedNoLongWay) {
    struct row {
        double height;
        bool moves;
    };
    // The ridge at x = 1 has slopes of plus and minus its height. A flat sheet has nothing to
    // smooth, a ridge of 0.0005 is levelled, and one of 0.5 would have to move too far.
    for (row const& r : {row{0.0, false}, row{0.0005, true}, row{0.5, false}}) {
        std::vector<QEBposition> points;
        for (double x : {0.0, 1.0, 2.0})
            for (double y : {0.0, 1.0}) points.emplace_back(x, y, x == 1 ? r.height : 0.0);
        double const u[] = {0, 0, 1, 2, 2}, v[] = {0, 0, 1, 1};
        int pole_u = 0, pole_v = 0;
        spline const sheet(bs3_surface_from_ctrlpts(1, 0, 0, pole_u, 3, 1, 0, 0, pole_v, 2, points.data(), nullptr,
                                                    1e-6, 5, u, 4, v, 1e-10));
        spline* smoothed = nullptr;
        // The call returns 1 in all three rows; whether anything moved shows in the pointer alone,
        // which stays null otherwise.
        EXPECT_EQ(sg_smooth_surface_at_disc(sheet, 0.001, 0.01, smoothed), 1);
        std::unique_ptr<spline> const result(smoothed);
        ASSERT_EQ(result != nullptr, r.moves) << r.height;
        if (!result) continue;
        EXPECT_NEAR(result->eval_position({1, 0.5}).z, 0.0, 1e-12);
    }
}

TEST(Offset, LiesAtTheDistanceAlongTheNormal) {
    struct row {
        char const* name;
        std::unique_ptr<surface> base;
        double distance;
        bool exists;
    };
    auto const tube = [](double ratio) {
        return std::make_unique<cone>(QEBposition(), z_axis, QEBvector(2, 0, 0), ratio, 0.0, 1.0, 1.0);
    };
    auto const hollow = [](std::unique_ptr<surface> s) {
        s->negate();
        return s;
    };
    // Filled by push_back because a braced list would copy its rows, and a row that owns a
    // unique_ptr cannot be copied.
    std::vector<row> rows;
    rows.push_back({"plane", std::make_unique<plane>(QEBposition(1, 2, 3), x_axis), -0.5, true});
    rows.push_back({"cylinder", tube(1.0), 0.5, true});
    // The normal points inwards here, so a distance of 3 leads from radius 2 through the axis to
    // radius 1 on the far side. There the same direction points outwards, so the result must no
    // longer be hollow.
    rows.push_back({"cylinder past its axis", hollow(tube(1.0)), 3.0, true});
    rows.push_back({"cylinder onto its axis", tube(1.0), -2.0, false});
    rows.push_back({"cone", spike(), 0.3, true});
    rows.push_back({"hollow sphere", hollow(std::make_unique<sphere>(QEBposition(), 2.0)), 0.5, true});
    rows.push_back({"sphere onto its centre", std::make_unique<sphere>(QEBposition(), 2.0), -2.0, false});
    rows.push_back({"torus", ring(), 0.5, true});
    rows.push_back({"elliptical cylinder", tube(0.6), 0.5, true});
    // With half-axes 2 and 1.2 the radius of curvature runs from 1.44 / 2 = 0.72 to 4 / 1.2 =
    // 3.33. An inward distance of 2 lies between them, so the offset would fold over.
    rows.push_back({"elliptical cylinder through its centres of curvature", tube(0.6), -2.0, false});
    rows.push_back({"bowl", std::make_unique<spline>(bowl(false)), -0.2, true});
    rows.push_back({"bowl turned over", std::make_unique<spline>(-bowl(false)), -0.2, true});
    for (row const& r : rows) {
        int error = -1;
        std::unique_ptr<surface> const moved(offset_surface(*r.base, room, r.distance, error));
        ASSERT_EQ(moved != nullptr, r.exists) << r.name;
        if (!moved) continue;
        QEBpar_box const range = r.base->param_range(room);
        for (double share : {0.1, 0.45, 0.8}) {
            // Running v against u keeps the three samples off a single parameter line.
            QEBpar_pos const uv{range.u_range().interpolate(share), range.v_range().interpolate(1 - share)};
            QEBunit_vector const normal = r.base->unit_normal(uv);
            QEBposition const expected = r.base->eval_position(uv) + normal * r.distance;
            EXPECT_TRUE(moved->test_point_tol(expected, 1e-3)) << r.name;
            // The position alone would also fit a surface facing the wrong way, so the normals
            // have to agree in direction.
            EXPECT_GT(dot(moved->unit_normal(expected), normal), 0.99) << r.name;
        }
    }
}

} // namespace
