/*
 * Checks where a curve meets a surface, through the list that d3_cu_sf_int returns. A table of
 * encounters gives curve, range, surface, expected parameters and kind, and one test walks it,
 * freeing the list as it reads. Crossings are expected as kind 1, touches and curves lying in the
 * surface as kind 0. Two further tests look at extreme proportions, a tiny sphere far along a ray
 * and a box without height, and compare just the kinds.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "tests/platform/kernel/bspline/round_shapes.h"

namespace {

QEBbox const room(QEBposition(-10, -10, -10), QEBposition(10, 10, 10));
QEBinterval const everywhere(0, 0, QEBinterval::boundless), turn(0, 2 * pi);

// The parameters in at must ascend, because the test compares them with the hits by index. Where
// at is empty, kind is never compared.
struct encounter {
    char const* name;
    std::unique_ptr<curve> path;
    QEBinterval range;
    std::unique_ptr<surface> wall;
    std::vector<double> at;
    int kind;
};

// The spline covers just the part of the surface inside room, so a plane turned into a sheet gains
// a border.
std::unique_ptr<spline> as_spline(surface const& s) {
    return std::make_unique<spline>(bs3_surface_make_sur(s, room, 1e-6));
}

// A sheet rolled up round the z axis, three turns 0.02 apart. It crosses the x axis at 1, 1.02 and 1.04, and at -1.01,
// -1.03 and -1.05.
std::unique_ptr<spline> roll() {
    std::vector<QEBposition> around;
    // The angle runs from -pi/2 to 11 pi/2 in steps of 15 degrees, which makes three turns. Both
    // ends lie on the negative y axis, well away from the crossings on the x axis. At angle pi the
    // radius is 1.01, one turn later 1.03.
    for (int i = -6; i <= 66; ++i) {
        double const angle = pi / 12 * i, radius = 1 + 0.01 / pi * angle;
        around.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0);
    }
    intcurve const profile(bs3_curve_interp(int(around.size()), around.data(), NULL_REF, NULL_REF, 0), 0);
    return std::make_unique<spline>(
        new sum_spl_sur(profile, straight(QEBposition(), z_axis), profile.param_range(), QEBinterval(-1, 1)));
}

std::vector<encounter> encounters() {
    auto const line = [](QEBposition const& p, QEBunit_vector const& way) {
        return std::make_unique<straight>(p, way);
    };
    auto const circle = [](QEBposition const& p, QEBunit_vector const& normal, QEBvector const& major) {
        return std::make_unique<ellipse>(p, normal, major, 1.0);
    };
    auto const ball = [] { return std::make_unique<sphere>(QEBposition(), 2.0); };
    auto const floor = [] { return std::make_unique<plane>(QEBposition(), z_axis); };

    std::vector<encounter> rows;
    auto const add = [&](char const* name, std::unique_ptr<curve> path, QEBinterval const& range,
                         std::unique_ptr<surface> wall, std::vector<double> at, int kind) {
        rows.push_back({name, std::move(path), range, std::move(wall), std::move(at), kind});
    };
    add("line through a plane", line({1, 0, 5}, -z_axis), everywhere, floor(), {5}, 1);
    add("line that starts on a plane", line({1, 0, 0}, z_axis), {0, 8}, floor(), {0}, 1);
    add("line above a plane", line({-5, 0, 1}, x_axis), everywhere, floor(), {}, 1);
    // A curve that stays in the surface is reported by the two ends of the shared stretch. The
    // line has no ends of its own, so the room cuts it at -10 and 10; the ruling of the cylinder
    // below ends at its own range instead.
    add("line in a plane, over the whole room", line({0, 0, 0}, x_axis), everywhere, floor(), {-10, 10}, 0);
    // With normal y and major axis x the circle starts out downwards, so z is 1 - 2 sin t and
    // vanishes at pi/6 and 5 pi/6.
    add("circle through a plane", circle({0, 0, 1}, y_axis, {2, 0, 0}), turn, floor(), {pi / 6, 5 * pi / 6}, 1);
    add("circle that touches a plane", circle({0, 0, 2}, y_axis, {2, 0, 0}), turn, floor(), {pi / 2}, 0);
    add("line through a cylinder", line({-9, 0, 1}, x_axis), everywhere, cylinder(2), {7, 11}, 1);
    add("tangent of a cylinder", line({-9, 2, 1}, x_axis), everywhere, cylinder(2), {9}, 0);
    add("ruling of a cylinder", line({2, 0, 0}, z_axis), {-1, 4}, cylinder(2), {-1, 4}, 0);
    add("line beside the apex of a cone", line({-9, 0, 0}, x_axis), everywhere, spike(), {8, 10}, 1);
    add("line through the apex of a cone", line({0, 0, 9}, -z_axis), everywhere, spike(), {10}, 1);
    add("line through the poles of a sphere", line({0, 0, 9}, -z_axis), everywhere, ball(), {7, 11}, 1);
    // The line runs 1e-5 below the top, ten times the tolerance, so the two crossings 0.0126 apart
    // must not merge into one touch.
    add("line that cuts a flat cap of a sphere", line({-9, 1.99999, 0}, x_axis), everywhere, ball(),
        {9 - std::sqrt(4 - 1.99999 * 1.99999), 9 + std::sqrt(4 - 1.99999 * 1.99999)}, 1);
    // The nearest sample lies within tolerance, the lowest point beyond it on the other side.
    add("line that dips through a sphere by little more than the tolerance", line({-9, 2 - 1.5e-6, 0}, x_axis),
        everywhere, std::make_unique<sphere>(QEBposition(0.002, 0, 0), 2.0),
        {9.002 - std::sqrt(6e-6), 9.002 + std::sqrt(6e-6)}, 1);
    add("tangent of a sphere at its pole", line({-9, 0, 2}, x_axis), everywhere, ball(), {9}, 0);
    add("line through a torus", line({-9, 0, 0}, x_axis), everywhere, ring(), {5, 7, 11, 13}, 1);
    add("line on top of a torus", line({-9, 0, 1}, x_axis), everywhere, ring(), {6, 12}, 0);
    // The circle follows the middle of the tube and stays a full tube radius away from the wall.
    add("circle inside a torus", circle({0, 0, 0}, z_axis, {3, 0, 0}), turn, ring(), {}, 1);
    // Two circles of radius 2 whose centres lie 2 apart meet at x 1, where the cosine on the moved
    // circle is -1/2.
    add("spline through a cylinder",
        std::make_unique<intcurve>(bs3_curve_make_cur(*circle({2, 0, 0}, z_axis, {2, 0, 0}), 0, 2 * pi, 1e-8), 1e-8),
        turn, cylinder(2), {2 * pi / 3, 4 * pi / 3}, 1);
    add("line through a spline ball", line({-9, 0, 0.5}, x_axis), everywhere, as_spline(*ball()),
        {9 - std::sqrt(3.75), 9 + std::sqrt(3.75)}, 1);
    // Neighbouring walls are 0.02 apart on a path that crosses the whole room. From x -9 the line
    // reaches -1.05 at 7.95 and 1 at 10.
    add("line through all walls of a roll", line({-9, 0, 0.5}, x_axis), everywhere, roll(),
        {7.95, 7.97, 7.99, 10, 10.02, 10.04}, 1);
    // The unbounded plane would be met at 5, but the sheet made from it ends at x 10.
    add("line past the border of a spline sheet", line({10.5, 0, 5}, -z_axis), everywhere, as_spline(*floor()), {}, 1);
    return rows;
}

TEST(CurveSurfaceIntersection, FindsEachEncounterOnce) {
    for (encounter const& e : encounters()) {
        curve_surf_int* list = d3_cu_sf_int(*e.path, e.range, *e.wall, room, 1e-6);
        std::vector<double> at;
        while (list) {
            // The node is owned before next is read and dies at the end of the pass, so the whole
            // list is freed before the assertion below can leave the test.
            std::unique_ptr<curve_surf_int> const hit(list);
            list = hit->next;
            at.push_back(hit->param);
            EXPECT_EQ(hit->kind, e.kind) << e.name;
            EXPECT_LE(e.path->eval_position(hit->param).distance_to_point(hit->point), 1e-6) << e.name;
            EXPECT_LE(e.wall->eval_position(hit->uv).distance_to_point(hit->point), 1.1e-6) << e.name;
        }
        ASSERT_EQ(at.size(), e.at.size()) << e.name;
        // A touch is placed less sharply, since the distance grows with the square of the offset:
        // 1e-4 beside a contact of radius 2 the gap is only 2.5e-9, far below the tolerance.
        for (std::size_t i = 0; i < at.size(); ++i) EXPECT_NEAR(at[i], e.at[i], e.kind == 1 ? 2e-6 : 1e-4) << e.name;
    }
}

// Consumes the list: every node is freed and just the kinds remain, in list order.
std::vector<int> kinds(curve_surf_int* list) {
    std::vector<int> result;
    while (list) {
        std::unique_ptr<curve_surf_int> const taken(list);
        list = taken->next;
        result.push_back(taken->kind);
    }
    return result;
}

TEST(CurveSurfaceIntersection, ALongRayMeetsASmallFace) {
    // The ray passes 0.0004 beside the centre and is inside for about 0.0018 of its 1e6 units, so
    // an even sampling of the range would step over the sphere.
    sphere const speck(QEBposition(5e5, 0.0004, 0), 0.001);
    QEBbox const around(QEBposition(5e5 - 0.001, -0.001, -0.001), QEBposition(5e5 + 0.001, 0.0015, 0.001));
    EXPECT_EQ(kinds(d3_cu_sf_int(straight(QEBposition(), x_axis), QEBinterval(0, 1e6), speck, around, 1e-6)),
              (std::vector<int>{1, 1}));
}

// The box of a flat face is as thin as the tolerance.
TEST(CurveSurfaceIntersection, ALineCrossesAFlatFaceOnce) {
    plane const floor(QEBposition(), z_axis);
    QEBbox const flat(QEBposition(-1, -1, 0), QEBposition(1, 1, 0));
    // The slopes change how long the line stays within 1e-6 of the plane: about 1e-6 to either
    // side of the crossing at the steepest, 1e-4 at the flattest. Each must still count as one
    // crossing.
    for (double slope : {1e6, 1.0, 0.01})
        EXPECT_EQ(
            kinds(d3_cu_sf_int(straight(QEBposition(), QEBunit_vector(1, 0, slope)), everywhere, floor, flat, 1e-6)),
            std::vector<int>{1})
            << slope;
}

} // namespace
