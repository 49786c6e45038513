/*
 * Checks the preparation steps that cut edges and faces before export: closed edges are halved,
 * spline edges are cut at their breaks, and skinned surfaces with two poles are divided. The tests
 * count edges, faces and closed edges before and after, and let expect_sound judge the resulting
 * body. Some plant a kernel failure through a test plan, which lasts as long as the plan object,
 * to see that an edge that cannot be cut is left as it was.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "body_export/preparation/ko_edgesplits.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/platform/kernel/modelling/bodies.h"
#include "tests/support/default_options.h"

namespace {

using EdgeSplitTest = DefaultOptionsTest;

BODY* wireOf(curve const& shape) {
    EDGE* edge = nullptr;
    EXPECT_TRUE(api_make_edge_from_curve(&shape, edge).ok());
    BODY* body = nullptr;
    EXPECT_TRUE(api_make_ewire(1, &edge, body).ok());
    return body;
}

// Closed is judged by topology, one vertex at both ends, and not by the curve.
int closedEdges(BODY* body) {
    auto const edges = edges_of(body);
    return std::count_if(edges.begin(), edges.end(), [](EDGE* edge) { return edge->start() == edge->end(); });
}

// Each closed edge turns into two, so the total grows by the number of closed ones. The area must
// stay the same within 0.2 percent.
TEST_F(EdgeSplitTest, ClosedEdgesOfFacesAreHalved) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        // Wires are left whole by this step, which the next test covers.
        if (is_wire_body(body)) continue;
        std::size_t const edges = edges_of(body).size(), closed = closedEdges(body);
        double const area = area_of(body);
        ko_body_split_periodic_edges(body);
        EXPECT_EQ(closedEdges(body), 0);
        EXPECT_EQ(edges_of(body).size(), edges + closed);
        // Looks at the curves as well: a half that still carried the full circle would pass the
        // check on vertices.
        for (EDGE* const edge : edges_of(body)) EXPECT_FALSE(edge->geometry()->equation()->closed());
        expect_sound(body);
        EXPECT_NEAR(area_of(body), area, 2e-3 * area);
    }
}

TEST_F(EdgeSplitTest, ClosedWireEdgesStayWhole) {
    BODY* const wire = wireOf(ellipse({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 1.0));
    ko_body_split_periodic_edges(wire);
    EXPECT_EQ(edges_of(wire).size(), 1u);
    EXPECT_EQ(closedEdges(wire), 1);
    expect_sound(wire);

    EDGE* const edge = edges_of(wire).front(); // unless somebody asks for it
    // Half of the range is used for both the new vertex and the cut; the two must agree on the
    // parameter.
    double const t = edge->param_range().mid_pt();
    EXPECT_TRUE(ko_split_edge_at_vert_par(edge, detail::vertex_for(edge, t), t));
    EXPECT_EQ(closedEdges(wire), 0);
    expect_sound(wire);
}

TEST_F(EdgeSplitTest, HalvesOfTolerantEdgesMeetInATolerantVertex) {
    BODY* const body = make_frustum({0, 0, 0}, {0, 0, 3}, 2, 1);
    for (EDGE* const edge : edges_of(body))
        if (edge->start() == edge->end()) check_outcome(api_replace_edge_with_tedge(edge));
    ko_body_split_periodic_edges(body);
    expect_sound(body);
    int halves = 0;
    for (EDGE* const edge : edges_of(body))
        if (is_TEDGE(edge)) {
            ++halves;
            // Exactly one end of each half is tolerant, the other remains an ordinary vertex.
            EXPECT_NE(is_TVERTEX(edge->start()), is_TVERTEX(edge->end()));
        }
    // The frustum has two circles, and two halves each make 4.
    EXPECT_EQ(halves, 4);
}

// A cube has no closed edges, so the option alone decides here whether its straight lines remain
// unbounded or get a finite range.
TEST_F(EdgeSplitTest, OpenCurvesAreTrimmedOnRequest) {
    for (bool const all : {false, true}) {
        Ko_OptionDoc::TrimAllEdgesAfterSplit->SetValue(all);
        BODY* const body = make_cube();
        ko_body_split_periodic_edges(body);
        for (EDGE* const edge : edges_of(body)) EXPECT_EQ(edge->geometry()->equation()->param_range().is_finite(), all);
        expect_sound(body);
    }
}

// One split of the two fails, so one circle stays closed and the other is still halved. The raised
// error must not get out of the call.
TEST_F(EdgeSplitTest, AnEdgeThatTheKernelCannotSplitStaysWhole) {
    BODY* const body = make_frustum({0, 0, 0}, {0, 0, 3}, 2, 1);
    kernel_test_plan plan;
    plan.fail("sg_split_edge_at_vertex", 1, 1, failure::raised);
    ko_body_split_periodic_edges(body);
    EXPECT_EQ(closedEdges(body), 1);
    expect_sound(body);
}

// A corner and a jump in curvature are handled by different functions, so each row states the
// number of parts for both. A cubic loses one order of smoothness per repeated knot: the double
// knot at 1 keeps the tangent but not the curvature, giving 1 and 2 parts.
TEST_F(EdgeSplitTest, BreaksAreSplitByTheirOrder) {
    struct {
        char const* name;
        int degree;
        std::vector<double> knots;
        std::size_t straightParts, evenParts;
    } const cases[] = {
        {"polyline", 1, {0, 0, 1, 2, 3, 4, 4}, 4, 1},
        {"smooth", 3, {0, 0, 0, 0, 1, 2, 2, 2, 2}, 1, 1},
        {"curvature jumps once", 3, {0, 0, 0, 0, 1, 1, 2, 2, 2, 2}, 1, 2},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        QEBposition const points[] = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 2}, {0, 0, 3}, {3, 0, 5}};
        int const knots = static_cast<int>(row.knots.size());
        // The number of control points follows from the knots: 10 - 3 - 1 = 6 for the longest row,
        // which is all the points there are. Shorter rows use the first 5.
        intcurve const shape(bs3_curve_from_ctrlpts(row.degree, 0, 0, 0, knots - row.degree - 1, points, nullptr, 0,
                                                    knots, row.knots.data(), 0),
                             0);
        BODY* const atCorners = wireOf(shape);
        ko_body_split_discontinuous_edges(atCorners);
        EXPECT_EQ(edges_of(atCorners).size(), row.straightParts);
        expect_sound(atCorners);
        BODY* const atJumps = wireOf(shape);
        ko_wires_split_at_c2_discontinuous_edges(atJumps);
        EXPECT_EQ(edges_of(atJumps).size(), row.evenParts);
        expect_sound(atJumps);

        // Without a jump there is nothing for the failure check below to cut.
        if (row.evenParts == 1) continue;
        EDGE* const edge = edges_of(wireOf(shape)).front();
        ENTITY_LIST pieces;
        {
            kernel_test_plan plan;
            plan.fail("api_split_edge_at_disc");
            EXPECT_FALSE(ko_split_at_disc(edge, 2, pieces));
        }
        EXPECT_TRUE(ko_split_at_disc(edge, 2, pieces));
        // The same list went through the failed attempt, so a count of 1 also shows that the
        // failure added nothing.
        EXPECT_EQ(pieces.count(), 1);
    }
}

TEST_F(EdgeSplitTest, ASkinWithTwoPolesIsHalvedBetweenThem) {
    sphere const ball({1, 2, 3}, 4);
    for (bool const skinned : {true, false}) {
        bs3_surf_def* const net = bs3_surface_make_sur(ball, QEBbox({-9, -9, -9}, {9, 9, 9}), 1e-5);
        ASSERT_EQ(bs3_surface_poles_u(net), 3);
        // The same net is wrapped as a skin or used as a plain spline, and only the skin may be
        // divided.
        spline shape = skinned ? spline(new skin_spl_sur(net, 1e-5)) : spline(net);
        // A range away from 0 to 1 shows that the cut is placed by the surface's actual
        // parameters.
        shape.reparam_u(10, 20);
        BODY* const body = make_sheet(shape, shape.param_range());
        double const area = area_of(body);
        ko_body_split_skin_surfaces(body);
        auto const faces = faces_of(body);
        ASSERT_EQ(faces.size(), skinned ? 2u : 1u);
        expect_sound(body);
        // The cut must fall midway between the poles, so each half gets half of the area within 1
        // percent.
        for (FACE* const face : faces) EXPECT_NEAR(area_of(face), area / faces.size(), 1e-2 * area);
    }
}

} // namespace
