/*
 * Checks the curves along which one surface parameter stays fixed, and the points where a surface
 * collapses to a pole. The box room bounds the lines on surfaces that have no end of their own.
 */
#include "platform/kernel/bspline/parameter_lines.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "tests/platform/kernel/bspline/round_shapes.h"

namespace {

QEBbox const room({-4, -4, -4}, {4, 4, 4});

TEST(ParameterLines, RunWithTheSurfacesParameterInsideTheBox) {
    cone const tube({0, 0, 0}, z_axis, {2, 0, 0}, 1.0, 0.0, 1.0, 1.0);
    surf_surf_int* line = nullptr;
    surface* auxiliary = nullptr;
    sg_surface_u_param_line(tube, 1.0, room, line, auxiliary);
    // A simple surface needs no auxiliary one, so that pointer has to stay null.
    ASSERT_TRUE(line && line->cur && !auxiliary);
    EXPECT_TRUE(line->cur->param_range().is_finite());
    EXPECT_TRUE(line->cur->param_range() >> tube.param_range_u(room));
    EXPECT_LE(line->cur->eval_position(1.5).distance_to_point(tube.eval_position({1.5, 1.0})), 1e-12);
    // The list belongs to the caller and must go before the next call overwrites line.
    sg_delete_ss_list(line);

    sg_surface_v_param_line(tube, 1.5, room, line, auxiliary);
    ASSERT_TRUE(line && line->cur);
    EXPECT_LE(line->cur->eval_position(4.0).distance_to_point(tube.eval_position({1.5, 4.0})), 1e-12);
    sg_delete_ss_list(line);

    // At u = 90° the line around the sphere shrinks to a point, so none is made.
    sg_surface_v_param_line(sphere({0, 0, 0}, 1.0), std::acos(0.0), room, line, auxiliary);
    EXPECT_EQ(line, nullptr); // the pole
}

TEST(ParameterLines, PolesAreFoundOnceEach) {
    struct row {
        char const* name;
        std::unique_ptr<surface> shape;
        int poles;
    };
    row rows[7];
    rows[0] = {"sphere", std::make_unique<sphere>(QEBposition(1, 0, 0), 2.0), 2};
    rows[1] = {"cone", spike(), 1};
    rows[2] = {"cylinder", cylinder(1), 0};
    rows[3] = {"ring", ring(), 0};
    rows[4] = {"torus that meets itself in its centre", std::make_unique<torus>(QEBposition(), z_axis, 1.0, 1.0), 1};
    rows[5] = {"lemon", std::make_unique<torus>(QEBposition(), z_axis, -1.0, 2.0), 2};
    rows[6] = {"spline ball", std::make_unique<spline>(bs3_surface_make_sur(*rows[0].shape, room, 1e-4)), 2};
    // This row is made from the sphere in rows[0], which must therefore be filled first.
    for (row const& r : rows) {
        // The start value -1 fits no row, so a count left unset fails.
        int count = -1;
        QEBposition poles[2];
        sg_surface_get_poles(*r.shape, count, poles);
        EXPECT_EQ(count, r.poles) << r.name;
        for (int i = 0; i < count; ++i) EXPECT_TRUE(r.shape->test_point_tol(poles[i], 1e-4)) << r.name;
    }
}

} // namespace
