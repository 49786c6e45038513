/*
 * Checks the branches in which two surfaces meet, as listed by d3_sf_sf_int within a box. A table
 * of pairs states how many branches to expect and in which form: straight line, ellipse, or a
 * traced intcurve that carries a parameter curve for each surface. One test walks the table,
 * counts the branches and measures how far samples stray from both surfaces. The other looks at a
 * single pair and checks the surfaces a branch keeps and the direction in which it runs.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "tests/platform/kernel/bspline/round_shapes.h"

namespace {

QEBbox const room(QEBposition(-5, -5, -5), QEBposition(5, 5, 5));

// The form is the type of curve expected back, not the geometric shape: a plane through the axis
// of the torus cuts two circles, yet they are expected as traced.
enum class form { line, round, traced };

// With no branches expected, shape is never looked at.
struct pair {
    char const* name;
    std::unique_ptr<surface> first, second;
    std::size_t branches;
    form shape;
};

std::vector<pair> pairs() {
    auto const flat = [](QEBposition const& p, QEBunit_vector const& n) { return std::make_unique<plane>(p, n); };
    auto const tube = [](QEBunit_vector const& axis, double radius) {
        // The major vector must be perpendicular to the axis, and its length sets the radius. The
        // choice suits the axes used here, z and x; an axis leaning towards z would need another
        // vector.
        QEBvector const major = (axis.z == 1 ? QEBvector(1, 0, 0) : QEBvector(0, 0, 1)) * radius;
        return std::make_unique<cone>(QEBposition(), axis, major, 1.0, 0.0, 1.0, 1.0);
    };
    auto const ball = [](QEBposition const& p, double r) { return std::make_unique<sphere>(p, r); };
    auto const as_spline = [](std::unique_ptr<surface> s) {
        return std::make_unique<spline>(bs3_surface_make_sur(*s, room, 1e-6));
    };
    QEBposition const origin;
    std::vector<pair> rows;
    auto const add = [&](char const* name, std::unique_ptr<surface> first, std::unique_ptr<surface> second,
                         std::size_t branches, form shape) {
        rows.push_back({name, std::move(first), std::move(second), branches, shape});
    };
    add("two planes", flat(origin, z_axis), flat({1, 2, 3}, QEBunit_vector(1, 1, 1)), 1, form::line);
    add("parallel planes", flat(origin, z_axis), flat({0, 0, 1}, z_axis), 0, form::line);
    // The planes meet along x 9, which the room, ending at 5, does not reach.
    add("planes that meet outside the box", flat(origin, z_axis), flat({9, 0, 0}, x_axis), 0, form::line);
    add("plane through a sphere", flat({0, 0, 1}, QEBunit_vector(1, 2, 3)), ball(origin, 2), 1, form::round);
    add("plane through the axis of a cylinder", tube(z_axis, 2), flat(origin, x_axis), 2, form::line);
    // Contact without crossing still counts, as one line instead of the two that a deeper plane
    // cuts.
    add("plane that touches a cylinder", tube(z_axis, 2), flat({2, 0, 0}, x_axis), 1, form::line);
    add("plane aslant through a cylinder", flat(origin, QEBunit_vector(1, 0, 2)), tube(z_axis, 2), 1, form::round);
    add("plane across a cone", flat({0, 0, 1}, -z_axis), spike(), 1, form::round);
    // Only the cut square to the cone's axis is expected as an ellipse; a slanting one comes back
    // traced, unlike that of the cylinder.
    add("plane aslant through a cone", flat({0, 0, 1}, QEBunit_vector(1, 0, 4)), spike(), 1, form::traced);
    add("plane close past the apex of a cone", spike(), flat({0.02, 0, 0}, x_axis), 1, form::traced);
    add("plane through a torus", flat(origin, x_axis), ring(), 2, form::traced);
    add("two cylinders", tube(z_axis, 2), tube(x_axis, 1), 2, form::traced);
    add("cylinder and sphere", tube(z_axis, 1), ball(origin, 2), 2, form::traced);
    add("sphere and sphere through the poles", ball(origin, 2), ball({1, 0, 0}, 2), 1, form::traced);
    add("cone and sphere", spike(), ball(origin, 2), 1, form::traced);
    // The small sphere sits inside the tube of the torus, centred on its middle, and never reaches
    // the wall.
    add("torus and sphere", ring(), ball({3, 0, 0}, 0.5), 0, form::traced);
    add("torus and cylinder", ring(), tube(x_axis, 0.5), 4, form::traced);
    add("spline sheet and sphere", as_spline(flat({0, 0, 0.5}, z_axis)), ball(origin, 2), 1, form::traced);
    // The loop is about 0.39 across on a sheet 10 wide, so a search that samples the sheet
    // coarsely could miss it.
    add("large spline sheet and small sphere", as_spline(flat(origin, z_axis)), ball({0.3, 0.3, 0.05}, 0.2), 1,
        form::traced);
    add("spline ball and cylinder over its seam", as_spline(ball(origin, 2)), tube(x_axis, 1), 2, form::traced);
    add("spline ball and plane through its poles", as_spline(ball(origin, 2)), flat(origin, QEBunit_vector(1, 2, 0)), 1,
        form::traced);
    return rows;
}

TEST(SurfaceIntersection, FindsEveryBranchOnceAndWithinTolerance) {
    for (pair const& p : pairs()) {
        // The call is given 1e-3, but the branches are held to 1e-6 below.
        surf_surf_int* const list = d3_sf_sf_int(*p.first, *p.second, room, 1e-3);
        std::size_t branches = 0;
        for (surf_surf_int const* b = list; b; b = b->next) {
            ++branches;
            ASSERT_TRUE(b->cur) << p.name;
            EXPECT_EQ(is_straight(b->cur), p.shape == form::line) << p.name;
            EXPECT_EQ(is_ellipse(b->cur), p.shape == form::round) << p.name;
            // A straight has no finite range to interpolate over, so a stretch of ten units stands
            // in for it. The planes and cylinders of these rows are unbounded, so samples beyond
            // the room still have to lie on them.
            QEBinterval const range = p.shape == form::line ? QEBinterval(-5, 5) : b->cur->param_range();
            double worst = 0.0;
            for (int i = 0; i <= 200; ++i) {
                QEBposition const at = b->cur->eval_position(range.interpolate(i / 200.0));
                for (surface const* s : {p.first.get(), p.second.get()}) {
                    QEBposition foot;
                    // The foot of the perpendicular is the nearest place on the surface, so its
                    // distance is the error of the sample. The worst over 201 samples and both
                    // surfaces is kept.
                    s->point_perp(at, foot);
                    worst = std::max(worst, at.distance_to_point(foot));
                }
            }
            EXPECT_LE(worst, 1e-6) << p.name;
            if (p.shape != form::traced) continue;
            auto const& branch = static_cast<intcurve const&>(*b->cur);
            EXPECT_TRUE(branch.pcur1() && branch.pcur2()) << p.name;
        }
        EXPECT_EQ(branches, p.branches) << p.name;
        delete_surf_surf_ints(list);
    }
}

TEST(SurfaceIntersection, ATracedBranchKnowsItsSurfacesAndItsWayOnThem) {
    cone const upright(QEBposition(), z_axis, QEBvector(2, 0, 0), 1.0, 0.0, 1.0, 1.0);
    // Together the two equations give z² = 1.25 + 2x, which has solutions from x -0.625 upwards,
    // so the surfaces meet in one closed loop.
    sphere const ball(QEBposition(1, 0, 0), 2.5);
    surf_surf_int* const list = d3_sf_sf_int(upright, ball, room, 1e-3);
    // Without this an empty list would pass, as the loop would check nothing.
    ASSERT_TRUE(list);
    for (surf_surf_int const* b = list; b; b = b->next) {
        auto const& branch = static_cast<intcurve const&>(*b->cur);
        ASSERT_TRUE(branch.surf1() && branch.surf2() && branch.pcur1() && branch.pcur2());
        QEBposition const at = branch.eval_position(branch.param_range().mid_pt());
        // The product of the normals is tangent to both surfaces and fixes the sense of the
        // branch. The normals come from the branch's own surf1 and surf2, because swapping the two
        // would reverse the product.
        QEBvector const along = branch.surf1()->unit_normal(at) * branch.surf2()->unit_normal(at);
        EXPECT_GT(dot(branch.eval_deriv(branch.param_range().mid_pt()), along), 0.0);
    }
    delete_surf_surf_ints(list);
}

} // namespace
