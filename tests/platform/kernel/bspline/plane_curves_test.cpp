/*
 * Checks curves in the parameter plane of a surface, with one polyline for all tests. Its t has
 * the period 3, while u gains 4 with each turn and v returns, so values outside the base range
 * show whether whole turns are added.
 */
#include <cmath>
#include <gtest/gtest.h>
#include <memory>

#include "platform/kernel/bspline/plane_curves.h"

namespace {

using Curve = std::unique_ptr<bs2_curve_def>;

// Once round a tube whose surface has the period 4 in u: three straight steps, up and down in v.
Curve round_a_tube() {
    QEBposition const points[] = {{0, 0, 0}, {1, 2, 0}, {3, 2, 0}, {4, 0, 0}};
    double const knots[] = {0, 0, 1, 2, 3, 3};
    return Curve(bs2_curve_from_ctrlpts(1, 0, 0, 1, 4, points, nullptr, 0, 6, knots, 0));
}

} // namespace

TEST(PlaneCurves, APeriodicCurveGoesOnWithEachTurn) {
    Curve curve = round_a_tube();
    EXPECT_TRUE(bs2_curve_periodic(curve.get()));
    // At t = 8 two turns are done and t = 2 remains, so u = 2 * 4 + 3 = 11 and v = 2.
    struct {
        double t, u, v;
    } const places[] = {{0.5, 0.5, 1}, {3, 4, 0}, {3.5, 4.5, 1}, {-0.5, -0.5, 1}, {8, 11, 2}};
    for (auto const& place : places) {
        QEBpar_pos at = bs2_curve_position(place.t, curve.get());
        EXPECT_NEAR(at.u, place.u, 1e-12) << place.t;
        EXPECT_NEAR(at.v, place.v, 1e-12) << place.t;
    }

    // The piece crosses the end of a turn at t = -3 and keeps its negative parameters.
    Curve piece(bs2_curve_subset(curve.get(), {-4, -2.5}, 0));
    EXPECT_EQ(bs2_curve_range(piece.get()), QEBinterval(-4, -2.5));
    for (double t : {-4.0, -3.5, -3.0, -2.75}) {
        QEBpar_pos whole = bs2_curve_position(t, curve.get()), part = bs2_curve_position(t, piece.get());
        EXPECT_NEAR(part.u, whole.u, 1e-12) << t;
        EXPECT_NEAR(part.v, whole.v, 1e-12) << t;
    }
}

TEST(PlaneCurves, CornersHaveTwoDerivatives) {
    Curve curve = round_a_tube();
    // At t = 3 the side before belongs to the last step and the side after to the first step of
    // the next turn.
    struct {
        double t;
        int side;
        double du, dv;
    } const cases[] = {{1, -1, 1, 2}, {1, 1, 2, 0}, {3, -1, 1, -2}, {3, 1, 1, 2}, {0, -1, 1, -2}};
    for (auto const& c : cases) {
        QEBpar_pos at;
        QEBpar_vec derivative;
        bs2_curve_evaluate(c.t, curve.get(), at, &derivative, 1, c.side);
        EXPECT_NEAR(derivative.du, c.du, 1e-12) << c.t << " side " << c.side;
        EXPECT_NEAR(derivative.dv, c.dv, 1e-12) << c.t << " side " << c.side;
        EXPECT_NEAR(at.u, bs2_curve_position(c.t, curve.get()).u, 1e-12);
    }
}

TEST(PlaneCurves, AreMovedScaledBoxedAndFound) {
    Curve curve = round_a_tube();
    bs2_curve_par_trans(curve.get(), {1, 5, 5, 5, 5}); // the identity flag counts, not the numbers
    EXPECT_EQ(bs2_curve_position(1, curve.get()).u, 1);
    // This maps u to 2u + 10 and v to -v, so u covers 10 to 18 and v -2 to 0 before the box grows
    // by 0.5.
    bs2_curve_par_trans(curve.get(), {0, 2, -1, 10, 0});
    QEBpar_box box = bs2_curve_box(curve.get(), 0.5);
    EXPECT_EQ(box.u_range(), QEBinterval(9.5, 18.5));
    EXPECT_EQ(box.v_range(), QEBinterval(-2.5, 0.5));
    // The point (14, -2) comes from (2, 2), halfway along the second step; reversing negates its
    // parameter.
    EXPECT_NEAR(bs2_curve_invert({14, -2}, curve.get()), 1.5, 1e-9);
    bs2_curve_reverse(curve.get());
    EXPECT_NEAR(bs2_curve_invert({14, -2}, curve.get()), -1.5, 1e-9);
}
