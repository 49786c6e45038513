/*
 * Checks how boxes grow from empty, compare within a tolerance and follow a morph.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "platform/framework/base/boxes.h"

TEST(Boxes, GrowFromNothingAndMayBeFlat) {
    VORNBox3D box;
    // Neither widening an empty box nor extending it by another empty one may give it a content.
    box.expand(1.0);
    box.ExtendTo(VORNBox3D());
    EXPECT_TRUE(box.isEmpty());
    box.ExtendTo({0, 0, 0}); // flat on all three coordinate planes
    EXPECT_FALSE(box.isEmpty());
    EXPECT_EQ(box.diagonal(), 0.0);
    box.ExtendTo({3, -4, 0});
    EXPECT_EQ(box.diagonal(), 5.0);
    EXPECT_TRUE(box.isContained(VORNBox3D({1, -1, 0}, {2, 0, 0}, 1e-9)));
    EXPECT_FALSE(box.isContained(VORNBox3D({1, -1, 0}, {2, 0, 1}, 1e-9)));
    box.expand(0.5);
    EXPECT_TRUE(box.isEqual(VORNBox3D({-0.5, -4.5, -0.5}, {3.5, 0.5, 0.5}, 1e-9)));
}

TEST(Boxes, KeepCornersAsGivenButRefuseNoNumbers) {
    VORNBox3D box({5, 5, 5}, {1, 1, 1}, 1e-9);
    EXPECT_EQ(box.low()[0], 5.0);
    EXPECT_EQ(box.high()[2], 1.0);
    // A corner that is not a number is refused as a whole, and the box keeps its former corners,
    // unsorted as they were given.
    EXPECT_EQ(box.Set({}, {1, std::numeric_limits<double>::quiet_NaN(), 1}, 1e-9), VORN_E_INVALID_ARGUMENT);
    EXPECT_EQ(box.low()[0], 5.0);
}

TEST(Boxes, FollowAMorph) {
    VORNAffine2D eighth;
    double const r = std::sqrt(0.5), rows[2][2] = {{r, -r}, {r, r}};
    eighth.SetRow(0, rows[0]);
    eighth.SetRow(1, rows[1]);
    VORNBox2D box({-1, -1}, {1, 1}, 1e-9);
    box.apply(VORNMorph2D(eighth, {10, 0}, 3.0));
    // Turned by 45 degrees, the corner (1, 1) lands on an axis at distance sqrt(2); the scale
    // makes that 3 * sqrt(2), measured from the shifted centre (10, 0).
    double const reach = 3.0 * std::sqrt(2.0);
    EXPECT_TRUE(box.isEqual(VORNBox2D({10 - reach, -reach}, {10 + reach, reach}, 1e-9)));
}
