/*
 * Builds a sheet body over the whole of a spline surface and checks that the boundary follows the
 * four sides of the parameter rectangle. The table of shapes covers plain sides, seams and poles,
 * and gap() adds corners that meet in one point. The tests then look at counts of edges and
 * vertices, area, and the direction in which the loop runs. The last test writes debug dumps of a
 * surface to a temporary file and has no part in the loops.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <numbers>

#include "for_siblings/spline_face.h"
#include "foundation/debug_dumps.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// The maker is a function, so nothing is built before a test runs and each call yields a new
// surface.
struct Shape {
    char const* name;
    bs3_surf_def* (*make)();
    // Curveless edges count among the edges too: the ball's 3 are one seam and two poles.
    int edges, vertices, curveless;
};

// The box matters to the endless plane, which it cuts to a square of 18 by 18; the ball and the
// ring lie wholly inside it.
bs3_surf_def* splineOf(surface const& shape) {
    return bs3_surface_make_sur(shape, QEBbox(QEBposition(-9, -9, -9), QEBposition(9, 9, 9)), QEBresfit);
}

// Later tests pick these by position, so the order must stay. A loop has four coedges in each
// case. The ring's two seams are used twice each, which leaves 2 edges and 1 vertex; the ball's
// seam is used twice and joins the two poles.
Shape const shapes[] = {
    {"patch", [] { return splineOf(plane(QEBposition(), QEBunit_vector(0, 0, 1))); }, 4, 4, 0},
    {"ball", [] { return splineOf(sphere(QEBposition(), 2.0)); }, 3, 2, 2},
    {"ring", [] { return splineOf(torus(QEBposition(), QEBunit_vector(0, 0, 1), 5.0, 1.0)); }, 2, 1, 0},
};

// Both arguments must be vertices, as the cast isn't checked.
bool areTogether(ENTITY* a, ENTITY* b) {
    auto const pointOf = [](ENTITY* vertex) { return static_cast<VERTEX*>(vertex)->geometry()->coords(); };
    return pointOf(a).distance_to_point(pointOf(b)) < QEBresabs;
}

// Flat, from a square hole to a wall that leaves a gap: two neighbouring corners lie in one point of the hole.
spline gap() {
    // Five pairs along u, each with the hole's corner first and the wall's second. The first and
    // last pair share 1, 0, 0 but end at y = 0.5 and y = -0.5 on the wall.
    QEBposition const points[] = {{1, 0, 0},  {3, 0.5, 0}, {0, 1, 0},  {0, 3, 0}, {-1, 0, 0},
                                  {-3, 0, 0}, {0, -1, 0},  {0, -3, 0}, {1, 0, 0}, {3, -0.5, 0}};
    // Degree 1 needs two knots more than there are points: 7 for the five in u, 4 for the two in
    // v.
    double const u[] = {0, 0, 1, 2, 3, 4, 4}, v[] = {0, 0, 1, 1};
    int poleU = 0, poleV = 0;
    return spline(bs3_surface_from_ctrlpts(1, 0, bs_open, poleU, 5, 1, 0, bs_open, poleV, 2, points, nullptr, QEBresabs,
                                           7, u, 4, v, QEBresnor));
}

TEST(SplineFaceTest, TheLargestLoopHasSeamsAndPoles) {
    for (Shape const& each : shapes) {
        SCOPED_TRACE(each.name);
        spline const shape(each.make());
        BODY* const body = ko_makeSplineBody(&shape);
        ASSERT_NE(body, nullptr);
        ENTITY_LIST coedges, edges, vertices, problems;
        api_get_coedges(body, coedges);
        api_get_edges(body, edges);
        api_get_vertices(body, vertices);
        EXPECT_EQ(coedges.count(), 4);
        EXPECT_EQ(edges.count(), each.edges);
        EXPECT_EQ(vertices.count(), each.vertices);
        int curveless = 0;
        for (ENTITY* const edge : edges) curveless += !static_cast<EDGE*>(edge)->geometry();
        EXPECT_EQ(curveless, each.curveless);
        // A pole has no curve in space, but its coedge still needs one in the parameters.
        for (ENTITY* const coedge : coedges) EXPECT_NE(static_cast<COEDGE*>(coedge)->geometry(), nullptr);
        api_check_entity(body, problems);
        EXPECT_EQ(problems.count(), 0);
        api_del_entity(body);
    }
    // A surface that isn't a spline gets no body, and neither does null.
    plane const flat(QEBposition(), QEBunit_vector(0, 0, 1));
    EXPECT_EQ(ko_makeSplineBody(&flat), nullptr);
    EXPECT_EQ(ko_makeSplineBody(static_cast<surface const*>(nullptr)), nullptr);
}

// The gap's 16.5 is the wall's 18, plus 0.5 for the two slivers next to the gap, less 2 for the
// hole.
TEST(SplineFaceTest, TheFaceIsAsLargeAsItsSurface) {
    struct {
        char const* name;
        spline shape;
        double area;
    } const cases[] = {
        {"patch", spline(shapes[0].make()), 324.0},
        {"ball", spline(shapes[1].make()), 16 * std::numbers::pi},
        {"ring", spline(shapes[2].make()), 20 * std::numbers::pi * std::numbers::pi},
        {"gap", gap(), 16.5},
    };
    for (auto const& [name, shape, area] : cases)
        for (bool const turned : {false, true}) {
            SCOPED_TRACE(testing::Message() << name << (turned ? " turned" : ""));
            // Turning a surface flips its normal, and the area must stay positive and of the same
            // size.
            spline const ground = turned ? -shape : shape;
            BODY* const body = ko_makeSplineBody(&ground);
            double found = 0.0, achieved = 0.0;
            ASSERT_TRUE(api_ent_area(body, 1e-4, found, achieved).ok());
            EXPECT_NEAR(found, area, 1e-3 * area);
            ENTITY_LIST vertices;
            api_get_vertices(body, vertices);
            // Corners in one point must share one vertex, which the gap puts to the test at 1, 0,
            // 0.
            for (ENTITY* const a : vertices)
                for (ENTITY* const b : vertices) EXPECT_TRUE(a == b || !areTogether(a, b));
            ENTITY_LIST problems;
            api_check_entity(body, problems);
            EXPECT_EQ(problems.count(), 0);
        }
}

TEST(SplineFaceTest, TheLoopKeepsItsFaceToTheLeftAlsoWhenReversed) {
    spline const patch(shapes[0].make());
    for (bool const turned : {false, true})
        for (bool const opposed : {false, true}) {
            // A turned surface and an opposed face cancel out: with both set, the loop runs as
            // with neither.
            bool const reversed = turned != opposed; // seen from above
            auto* const face = new FACE(nullptr, nullptr, make_surface(turned ? -patch : patch), opposed);
            set_maximal_loop_on_spline_face(face);
            double area = 0.0; // seen from above, where the surface's normal points
            COEDGE const* coedge = face->loop()->start();
            for (int side = 0; side < 4; ++side, coedge = coedge->next()) {
                QEBposition const from = coedge->start()->geometry()->coords(),
                                  to = coedge->end()->geometry()->coords();
                // The shoelace formula: a side of the square gives 0.5 * 162 = 81, so four make
                // 324, positive when the loop runs anticlockwise.
                area += 0.5 * (from.x * to.y - to.x * from.y);
                EXPECT_EQ(coedge->next()->start(), coedge->end());
                EXPECT_EQ(coedge->next()->previous(), coedge);
            }
            // Four steps must lead back to the start, so the loop has no further sides.
            EXPECT_EQ(coedge, face->loop()->start());
            EXPECT_NEAR(area, reversed ? -324.0 : 324.0, 1e-6);
            api_del_entity(face);
        }
}

TEST(DebugDumpsTest, WriteAFileOrNothing) {
    std::string const path = std::filesystem::temp_directory_path() / "spline_face_test.dump";
    spline const shape(shapes[0].make());
    SURFACE* const entity = make_surface(shape);
    ko_dbg_save(entity, path.c_str());
    EXPECT_GT(std::filesystem::file_size(path), 0u);
    ko_debugBSSurface(path.c_str(), shape.sur());
    EXPECT_GT(std::filesystem::file_size(path), 0u);
    std::filesystem::remove(path);
    // A path that can't be opened must not throw; there is no result to look at.
    ko_dbg_save(entity, "/no such folder/dump");
    api_del_entity(entity);
}

} // namespace
