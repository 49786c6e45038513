/*
 * Checks small geometric values against results worked out by hand: unit vectors, intervals,
 * transformations, boxes and the sorted list of places where a curve breaks. The operators carry
 * the meaning: a value times a transformation is the moved value, and `a >> b` asks whether a
 * contains b. The transformation and box tests loop over the same named set from similarities()
 * and put the name into the failure message. Results that must keep their bits are compared
 * exactly, the others within a small bound.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/discontinuity.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/runtime/errors.h"
#include "tests/platform/kernel/geometry/sample_transforms.h"

TEST(unit_vector, has_unit_length_and_keeps_the_bits_of_one_that_has_it) {
    QEBunit_vector const made(1, 2, 3);
    QEBunit_vector const again(made.x, made.y, made.z);
    EXPECT_NEAR(made.len(), 1.0, 1e-15);
    EXPECT_TRUE(made.x == again.x && made.y == again.y && made.z == again.z);
    // The square of 1e-200 underflows to zero, so a length taken from plain squares would lose
    // this direction.
    EXPECT_NEAR(QEBunit_vector(1e-200, 0, 0).x, 1.0, 1e-15);
    EXPECT_EQ(QEBunit_vector(0, 0, 0).len(), 0.0);
}

TEST(interval, holds_what_its_ends_allow) {
    struct {
        char const* name;
        QEBinterval range;
        // The last flag tells whether [0, 3] contains the range. The empty range counts as
        // contained, while one that lacks an end does not, even if its other end fits.
        bool holds_2, holds_5, inside_0_to_3;
    } const cases[] = {
        {"empty", {}, false, false, true},
        {"bounded", {1, 3}, true, false, true},
        {"just short of 2", {2 + 1e-12, 3}, true, false, true},
        {"from 1 on", {1, 0, QEBinterval::low_only}, true, true, false},
        {"up to 3", {0, 3, QEBinterval::high_only}, true, false, false},
        {"boundless", {0, 0, QEBinterval::boundless}, true, true, false},
    };
    for (auto const& c : cases) {
        EXPECT_EQ(c.range >> 2.0, c.holds_2) << c.name;
        EXPECT_EQ(c.range >> 5.0, c.holds_5) << c.name;
        EXPECT_EQ(QEBinterval(0, 3) >> c.range, c.inside_0_to_3) << c.name;
        EXPECT_TRUE(-(-c.range) == c.range) << c.name;
        // Negation mirrors the range and swaps its ends: "from 1 on" becomes "up to -1", which
        // holds -5 just as the first holds 5.
        EXPECT_EQ(-c.range >> -5.0, c.holds_5) << c.name;
    }
    EXPECT_EQ(QEBinterval(3, 1, QEBinterval::boundless).low(), 3.0);
    EXPECT_EQ(QEBinterval(0.1, 0.7).interpolate(1.0), 0.7);
}

TEST(interval, a_union_ignores_the_empty_one_and_loses_ends_that_one_side_lacks) {
    QEBinterval all;
    all |= QEBinterval(2, 3);
    EXPECT_TRUE(all == QEBinterval(2, 3));
    all |= QEBinterval(5, 0, QEBinterval::low_only);
    EXPECT_EQ(all.type(), QEBinterval::low_only);
    EXPECT_EQ(all.low(), 2.0);
}

TEST(transform, moves_rows_scales_before_it_moves_and_inverts) {
    // The first row is the image of x: (1, 0, 0) turns into (0, 1, 0), doubles to (0, 2, 0) and
    // then moves to (10, 2, 0). Were the move scaled too, x would be 20.
    QEBtransf const t(QEBmatrix(0, 1, 0, -1, 0, 0, 0, 0, 1), {10, 0, 0}, 2, 0, 0, 0);
    QEBposition const p = QEBposition(1, 0, 0) * t;
    EXPECT_LT(p.distance_to_point({10, 2, 0}), 1e-15);

    QEBposition const q(0.3, -4, 2);
    for (auto const& [name, by] : similarities()) {
        EXPECT_TRUE(by.is_similarity()) << name;
        EXPECT_LT((q * by * by.inverse()).distance_to_point(q), 1e-14) << name;
        EXPECT_NEAR((QEBvector(1, 2, 2) * by).len(), 3 * by.factor(), 1e-14) << name;
        QEBvector const a(1, 0, 0), b(0, 1, 0);
        // Between vectors `*` is the cross product. Turning and scaling keep its sense, a mirror
        // reverses it, hence the sign.
        EXPECT_EQ(dot((a * by) * (b * by), (a * b) * by) < 0, by.mirrors()) << name;
    }
    EXPECT_FALSE(sheared().by.is_similarity());
    EXPECT_LT((q * sheared().by * sheared().by.inverse()).distance_to_point(q), 1e-14);
    // A scale of zero along y flattens space, so no inverse exists.
    EXPECT_THROW(scale_transf(1, 0, 1).inverse(), tolm_exception);
}

TEST(box, of_a_moved_box_holds_its_moved_corners_and_boundless_sides_stay) {
    QEBbox const box({-1, -2, -3}, {1, 2, 4});
    for (auto const& [name, by] : similarities()) {
        QEBbox const moved = box * by;
        EXPECT_TRUE(moved >> box.low() * by && moved >> box.high() * by && moved >> QEBposition(1, -2, 4) * by) << name;
    }
    QEBbox const slab(QEBinterval(0, 0, QEBinterval::boundless), QEBinterval(0, 1), QEBinterval(0, 1));
    // The quarter turn takes the boundless x into y, and y in [0, 1] into x in [-1, 0].
    QEBbox const up = slab * rotation_transf(std::acos(0.0), {}, QEBunit_vector(0, 0, 1));
    EXPECT_TRUE(up >> QEBposition(-0.5, 1e9, 0.5));
    EXPECT_FALSE((QEBbox() | QEBbox({1, 1, 1})) >> QEBposition());
    EXPECT_TRUE(QEBbox({1, 1, 1}) >> QEBposition(1 + 5e-7, 1, 1));
}

TEST(discontinuities, come_in_order_each_once_and_by_the_order_asked) {
    discontinuity_info info;
    info.add(3.0, 1);
    info.add(1.0, 2);
    info.add(2.0, 1);
    // The parameter 2.0 comes twice, with orders 1 and 3. It is kept once, under the lower order,
    // as the list for order 1 shows.
    info.add(2.0, 3);
    info.add(0.5, 3);
    auto const list = [](double const* first, int count) { return std::vector<double>(first, first + count); };
    int count = 0;
    double const* first = info.of_order(count, 1);
    EXPECT_EQ(list(first, count), (std::vector{2.0, 3.0}));
    first = info.discontinuities(count, 2);
    EXPECT_EQ(list(first, count), (std::vector{1.0, 2.0, 3.0}));
    first = info.discontinuities(count, 9);
    EXPECT_EQ(list(first, count), (std::vector{0.5, 1.0, 2.0, 3.0}));
    EXPECT_EQ(info.order_at(1.0), 2);
    EXPECT_EQ(info.order_at(1.5), 0);
}
