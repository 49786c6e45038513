/*
 * Checks that ko_same_surfaces goes by the points a surface covers and the side its normal points
 * to, not by the root, base or axis it is written with. Small builders make planes, cones and tori
 * from a few numbers, and a table of named rows compares them in pairs. Splines come from sample
 * bodies and have a test of their own.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>

#include "geometry_import/surface_comparison.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/runtime/numbers.h"
#include "tests/support/sample_bodies.h"

namespace {

QEBunit_vector const up(0, 0, 1), down(0, 0, -1);

plane flat(QEBposition const& root, QEBunit_vector const& normal) { return {root, normal}; }
// A cylinder is a cone with sine 0 and cosine 1; the radius is the length of the major axis.
cone cylinder(QEBposition const& centre, double radius) { return {ellipse(centre, up, {radius, 0, 0}, 1.0), 0.0, 1.0}; }
cone slope(double z, QEBunit_vector const& axis, QEBvector const& major, double ratio, double sine, double cosine) {
    return {ellipse({0, 0, z}, axis, major, ratio), sine, cosine};
}
torus ring(QEBunit_vector const& axis, double major, double minor) { return {{1, 2, 3}, axis, major, minor}; }

TEST(SurfaceComparisonTest, ShapeAndNormalCountNotTheDescription) {
    // 0.6 and 0.8 fit as sine and cosine, since 0.36 + 0.64 = 1; the radius then grows by 0.75 for
    // each unit of height.
    double const s = 0.6, c = 0.8, nan = std::numeric_limits<double>::quiet_NaN();
    QEBvector const x2(2, 0, 0), x5(5, 0, 0), y2(0, 2, 0), minusX2(-2, 0, 0);
    // Asks in both orders, so that an answer that hangs on which surface comes first shows up.
    auto const row = [](char const* name, auto const& first, auto const& second, bool same) {
        EXPECT_EQ(ko_same_surfaces(first, second), same) << name;
        EXPECT_EQ(ko_same_surfaces(second, first), same) << name << ", swapped";
    };

    row("planes, other roots", flat({0, 0, 1}, up), flat({7, -8, 1}, up), true);
    row("planes, opposite normals", flat({0, 0, 1}, up), flat({0, 0, 1}, down), false);
    // A distance of exactly the tolerance already counts as apart.
    row("planes, apart by the tolerance", flat({0, 0, 0}, up), flat({0, 0, QEBresabs}, up), false);
    row("plane and sphere", flat({0, 0, 0}, up), sphere({0, 0, 0}, 1), false);
    // NaN equals nothing, so even the same numbers do not make these planes the same.
    row("plane without numbers", flat({nan, 0, 0}, up), flat({nan, 0, 0}, up), false);

    row("cylinders, other bases", cylinder({1, 1, 0}, 2), cylinder({1, 1, 9}, 2), true);
    row("cylinders, other radii", cylinder({0, 0, 0}, 2), cylinder({0, 0, 0}, 2.1), false);
    row("cylinders, axes a little apart", cylinder({0, 0, 0}, 2), cylinder({1e-8, 0, 0}, 2), false);

    // From radius 2, four units up add 4 * 0.75 = 3, which gives the 5 of the second cone. One
    // unit further, in the next row, it would have to be 5.75.
    row("cones, radii along the slope", slope(0, up, x2, 1, s, c), slope(4, up, x5, 1, s, c), true);
    row("cones, radii off the slope", slope(0, up, x2, 1, s, c), slope(5, up, x5, 1, s, c), false);
    // Turning the axis and the sine together leaves the cone widening upwards; turning the axis
    // alone makes it narrow.
    row("cones, opposite axes and sines", slope(0, up, x2, 1, s, c), slope(4, down, x5, 1, -s, c), true);
    row("cones, opposite axes only", slope(0, up, x2, 1, s, c), slope(0, down, x2, 1, s, c), false);
    // With both signs changed the slope is the same but the normal points inwards.
    row("hollow cone", slope(0, up, x2, 1, s, c), slope(0, up, x2, 1, -s, -c), false);
    row("round cones, other major axes", slope(0, up, x2, 1, s, c), slope(0, up, y2, 1, s, c), true);
    row("oval cones, other major axes", slope(0, up, x2, 0.5, s, c), slope(0, up, y2, 0.5, s, c), false);
    // Half a turn maps an ellipse onto itself, a quarter turn only if it is round.
    row("oval cones, opposite major axes", slope(0, up, x2, 0.5, s, c), slope(0, up, minusX2, 0.5, s, c), true);

    row("spheres", sphere({1, 2, 3}, 4), sphere({1, 2, 3}, 4), true);
    row("hollow sphere", sphere({1, 2, 3}, 4), sphere({1, 2, 3}, -4), false);
    row("tori, opposite axes", ring(up, 5, 1), ring(down, 5, 1), true);
    row("tori, other tubes", ring(up, 5, 1), ring(up, 5, 1.1), false);
    row("tori, other rings", ring(up, 5, 1), ring(up, 5.1, 1), false);
}

TEST(SurfaceComparisonTest, SplinesAreComparedByTheKernel) {
    // The reference points into the body, which has to live as long as it is used.
    auto const shapeOf = [](BODY* body) -> surface const& { return *first_face(body)->geometry()->equation(); };
    surface const& patch = shapeOf(make_patch());
    // The second copy is made reversed: the same points, the opposite normal.
    std::unique_ptr<surface> const copy(patch.copy_surf()), turned(patch.copy_surf(NULL_REF, true));
    EXPECT_TRUE(ko_same_surfaces(patch, *copy));
    EXPECT_FALSE(ko_same_surfaces(patch, *turned));
    EXPECT_FALSE(ko_same_surfaces(patch, shapeOf(make_ring())));
}

} // namespace
