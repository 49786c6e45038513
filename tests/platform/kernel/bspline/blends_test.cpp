/*
 * Rolls a ball between two support surfaces and compares the blend with the exact cylinder or
 * torus that the ball sweeps out. The maker hands back a raw spline that the test owns, so it goes
 * into a unique_ptr at once; on failure the pointer stays null.
 */
#include "platform/kernel/bspline/blends.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "platform/kernel/geometry/quadric.h"
#include "tests/platform/kernel/bspline/round_shapes.h"

namespace {

// The planes have no end, so this box decides how long a blend becomes: 40 along an edge.
QEBbox const room({-20, -20, -20}, {20, 20, 20});

TEST(Blend, BetweenTwoPlanesIsAPieceOfACylinder) {
    plane const floor({0, 0, 0}, z_axis), wall({0, 0, 0}, x_axis);
    spline* made = nullptr;
    ASSERT_TRUE(
        api_make_blend_surface(support_surface(&floor, 2), support_surface(&wall, 2), made, {{1, 3, 1}, room}).ok());
    std::unique_ptr<spline> const blend(made);
    ASSERT_TRUE(blend);
    EXPECT_EQ(blend->def().type(), rb_blend_spl_sur::id());
    QEBpar_box const range = blend->param_range();
    EXPECT_NEAR(range.v_range().length(), 40, 0.01); // through the whole box
    for (double u : {0.0, 0.3, 1.0})
        for (double v : {0.1, 0.6}) {
            QEBposition const p = blend->eval_position({u, range.v_range().interpolate(v)});
            // A ball of radius 2 touching both planes has its centre on the line x = z = 2. The
            // next check keeps to the quarter of the cylinder that faces the edge.
            EXPECT_NEAR(std::hypot(p.x - 2, p.z - 2), 2, 1e-3);
            EXPECT_LE(std::max(p.x, p.z), 2 + 1e-3);
        }
    // u = 0 lies on the first support and u = 1 on the second.
    EXPECT_TRUE(floor.test_point_tol(blend->eval_position({0, 5}), 1e-3));
    EXPECT_TRUE(wall.test_point_tol(blend->eval_position({1, 5}), 1e-3));
}

TEST(Blend, RoundACylinderItCloses) {
    plane const floor({0, 0, 0}, z_axis);
    cone const post({0, 0, 0}, z_axis, {3, 0, 0}, 1.0, 0.0, 1.0, 1.0);
    spline* made = nullptr;
    ASSERT_TRUE(
        api_make_blend_surface(support_surface(&floor, 1), support_surface(&post, 1), made, {{4, 0, 1}, room}).ok());
    std::unique_ptr<spline> const blend(made);
    EXPECT_TRUE(blend->closed_v());
    // Ball radius 1 beside a post of radius 3 puts the centre on a circle of radius 3 + 1 = 4 at
    // height 1.
    torus const ring({0, 0, 1}, z_axis, 4.0, 1.0);
    for (double v : {0.1, 0.5, 0.9})
        EXPECT_TRUE(ring.test_point_tol(blend->eval_position({0.4, blend->param_range_v().interpolate(v)}), 2e-3));
}

TEST(Blend, FailsWhereTheSupportsDoNotMeet) {
    // The ceiling is 9 away, more than the ball's diameter of 4, and the far wall lies outside the
    // box.
    plane const floor({0, 0, 0}, z_axis), ceiling({0, 0, 9}, -z_axis), far_wall({99, 0, 0}, x_axis);
    for (surface const* other : {&ceiling, &far_wall}) {
        spline* made = nullptr;
        EXPECT_FALSE(
            api_make_blend_surface(support_surface(&floor, 2), support_surface(other, 2), made, {{1, 3, 1}, room})
                .ok());
        EXPECT_EQ(made, nullptr);
    }
}

} // namespace
