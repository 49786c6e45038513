/*
 * Checks planes, cones, spheres and tori against values worked out by hand. Most cases sit where
 * the plain formulas run into trouble, such as an apex, a torus that crosses itself or a radius of
 * zero. Each test builds its own surfaces, so none depends on another.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/errors.h"
#include "tests/platform/kernel/geometry/sample_transforms.h"

namespace {
double const pi = std::acos(-1.0);
QEBunit_vector const up(0, 0, 1);

TEST(cone, ends_at_its_apex_and_answers_there) {
    // The radius 3 shrinks by 0.6 for each unit of u downwards, so it is used up at u = -3 / 0.6 =
    // -5, where z = -5 * 0.8 = -4.
    cone const c({0, 0, 0}, up, {3, 0, 0}, 1.0, 0.6, 0.8, 1.0);
    EXPECT_LT(c.apex().distance_to_point({0, 0, -4}), 1e-14);
    EXPECT_EQ(c.param_range_u().type(), QEBinterval::low_only);
    EXPECT_NEAR(c.param_range_u().low(), -5, 1e-14);
    EXPECT_TRUE(c.singular_at_u(-5));
    EXPECT_FALSE(std::unique_ptr<curve>(c.v_param_line(-5)));

    QEBpar_pos const there = c.param(c.apex(), QEBpar_pos{-4, 2.5});
    EXPECT_NEAR(there.u, -5, 1e-12);
    EXPECT_EQ(there.v, 2.5) << "every angle is right: the guess's is taken";
    EXPECT_NEAR(c.param(QEBposition(0.1, 0, -9)).u, -5, 1e-12) << "beyond the apex the apex is the foot";
    EXPECT_NEAR(c.unit_normal(there).z, -0.6, 1e-12);
    // A sine of zero makes a cylinder, whose apex is infinitely far away.
    EXPECT_TRUE(std::isinf(cone({}, up, {1, 0, 0}, 1, 0, 1, 1).apex().x));
}

TEST(cone, range_beside_a_box_holds_what_lies_in_the_box) {
    cone const c({0, 0, 0}, up, {3, 0, 0}, 1.0, 0.6, 0.8, 1.0);
    // z is 0.8 * u, so the top of the box at z = 5 is reached at u = 6.25. Downwards the apex ends
    // the range before the box does.
    QEBinterval const u = c.param_range_u(QEBbox({-9, -9, -9}, {9, 9, 5}));
    EXPECT_TRUE(u.is_finite());
    EXPECT_TRUE(u >> QEBinterval(-5, 5 / 0.8));
}

TEST(torus, apple_and_lemon_share_a_circle_but_not_their_points) {
    // The circle of radius 2 has its centre 1 off the axis and crosses it at height sqrt(4 - 1).
    // The apple keeps the outer arc, out to 1 + 2 = 3, the lemon the inner one, out to 2 - 1 = 1.
    torus const apple({}, up, 1, 2), lemon({}, up, -1, 2);
    double const pole = std::sqrt(3.0);
    EXPECT_NEAR(apple.apex_dist(), pole, 1e-15);
    for (torus const* t : {&apple, &lemon}) {
        EXPECT_FALSE(t->periodic_v());
        EXPECT_TRUE(t->singular_at_v(t->param_range_v().low()) && t->singular_at_v(t->param_range_v().high()));
        EXPECT_TRUE(t->test_point_tol({0, 0, pole}));
    }
    EXPECT_TRUE(apple.test_point_tol({3, 0, 0}) && !apple.test_point_tol({1, 0, 0}));
    EXPECT_TRUE(lemon.test_point_tol({1, 0, 0}) && !lemon.test_point_tol({3, 0, 0}));
    EXPECT_NEAR(lemon.bound().high().x, 1, 1e-14);
    EXPECT_NEAR(apple.bound().high().z, 2, 1e-14);
}

TEST(bound, fits_flat_and_round_pieces_exactly) {
    // The cap starts at latitude 30 degrees, where the radius is 2 * cos(30) = sqrt(3) and the
    // height 2 * sin(30) = 1.
    struct {
        char const* name;
        QEBbox box, exact;
    } const cases[] = {
        {"plane", plane({0, 0, 1}, up).bound(QEBpar_box(QEBpar_pos{1, 2}, {3, 4})), {{1, 2, 1}, {3, 4, 1}}},
        {"cap",
         sphere({}, 2).bound(QEBpar_box(QEBpar_pos{pi / 6, -pi}, {pi / 2, pi})),
         {{-std::sqrt(3.0), -std::sqrt(3.0), 1}, {std::sqrt(3.0), std::sqrt(3.0), 2}}},
        {"quarter of a cylinder",
         cone({}, up, {1, 0, 0}, 1, 0, 1, 1).bound(QEBpar_box(QEBpar_pos{0, 0}, {5, pi / 2})),
         {{0, 0, 0}, {1, 1, 5}}},
        {"ring", torus({}, up, 3, 1).bound(), {{-4, -4, -1}, {4, 4, 1}}},
        {"moved ring", torus({}, up, 3, 1).bound(NULL_REF, translate_transf({1, 2, 3})), {{-3, -2, 2}, {5, 6, 4}}},
    };
    for (auto const& c : cases) {
        EXPECT_LT(c.box.low().distance_to_point(c.exact.low()), 1e-14) << c.name;
        EXPECT_LT(c.box.high().distance_to_point(c.exact.high()), 1e-14) << c.name;
    }
}

TEST(quadrics, refuse_transforms_that_do_not_keep_angles) {
    EXPECT_THROW(plane({}, up) *= sheared().by, tolm_exception);
    EXPECT_THROW(sphere({}, 1) *= sheared().by, tolm_exception);
}

TEST(quadrics, compare_kind_and_data_but_not_limits) {
    sphere const ball({}, 2);
    sphere half(ball), shifted({0, 0, 1e-5}, 2);
    half.limit_v({0, 1});
    EXPECT_TRUE(half.subsetted());
    // Compared through the base class, so that the kinds may differ: a torus with major radius 0
    // has the points of the ball and is still not equal to it.
    surface const& one = ball;
    EXPECT_TRUE(one == half);
    EXPECT_FALSE(one == shifted);
    EXPECT_FALSE(one == torus({}, up, 0, 2));
}

TEST(quadrics, keep_odd_data_and_still_answer) {
    plane const slanted({}, QEBunit_vector(1, 0.1, 0));
    EXPECT_GT(slanted.eval_position({0, 1}).distance_to_point({}), 0.99);
    cone const point_based({}, up, {0, 0, 0}, 1.0, 0.6, 0.8, 1.0);
    EXPECT_TRUE(std::isfinite(point_based.param({1, 1, 1}).v));
    EXPECT_TRUE(std::isfinite(sphere({}, 0).param({1, 1, 1}).v));
    EXPECT_TRUE(std::isfinite(torus({}, up, 0, 0).param({1, 1, 1}).v));
}
} // namespace
