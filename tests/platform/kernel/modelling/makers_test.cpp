/*
 * Tests the functions that make edges, wires, planar faces and spline faces, from their input to
 * the finished body. Wires are made from edges whose ends nearly meet, and sheets from faces added
 * to a new or an existing body; model_parts then shows which entities ended up where. Input that
 * must be refused is tried as well, and the output pointers have to remain null where nothing was
 * made.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/runtime/memory.h"
#include "tests/platform/kernel/modelling/bodies.h"

namespace {

// The direction is normalised, so the parameter is the length and the line ends at the distance
// between the points. They must differ, or there is no direction to take.
EDGE* line(QEBposition const& from, QEBposition const& to) {
    straight equation(from, normalise(to - from));
    equation.limit(QEBinterval(0.0, (to - from).len()));
    EDGE* edge = nullptr;
    EXPECT_TRUE(api_make_edge_from_curve(&equation, edge).ok());
    return edge;
}

TEST(Makers, EdgesFromCurves) {
    EDGE* edge = nullptr;
    ellipse const round({0, 0, 0}, QEBunit_vector(0, 0, 1), QEBvector(2, 0, 0), 0.5);
    ASSERT_TRUE(api_make_edge_from_curve(&round, edge).ok());
    // A closed curve gets one vertex for both ends, and its range is one turn of the angle,
    // whatever the ratio of the axes.
    EXPECT_EQ(edge->start(), edge->end());
    EXPECT_NEAR(edge->param_range().length(), 2 * std::numbers::pi, 1e-12);

    EDGE* none = nullptr;
    straight const endless({0, 0, 0}, QEBunit_vector(1, 0, 0));
    EXPECT_FALSE(api_make_edge_from_curve(&endless, none).ok());
    EXPECT_FALSE(api_make_edge_from_curve(nullptr, none).ok());
    EXPECT_EQ(none, nullptr);
}

TEST(Makers, WiresFromEdges) {
    // Half the tolerance: ends this far apart count as the same point and are joined.
    double const gap = QEBresabs / 2;
    EDGE* edges[] = {line({0, 0, 0}, {1, 0, 0}), line({1, gap, 0}, {1, 1, 0}), line({5, 0, 0}, {6, 0, 0}),
                     line({1, 1, gap}, {0, 0, gap})};
    BODY* body = nullptr;
    // api_make_ewire needs one connected wire, so edge 2 makes it fail as a whole. api_make_ewires
    // below sorts the same edges into two bodies.
    EXPECT_FALSE(api_make_ewire(4, edges, body).ok()) << "one edge lies apart";
    EXPECT_EQ(body, nullptr);
    EXPECT_NE(edges[0]->end(), edges[1]->start()) << "a failure changes nothing";

    int count = 0;
    BODY** bodies = nullptr;
    ASSERT_TRUE(api_make_ewires(4, edges, count, bodies).ok());
    ASSERT_EQ(count, 2);
    EXPECT_EQ(model_parts(bodies[0]).edges, (std::vector<EDGE*>{edges[0], edges[1], edges[3]}));
    // Edges 0, 1 and 3 close a triangle, so their six ends have been merged into three vertices.
    EXPECT_EQ(model_parts(bodies[0]).vertices.size(), 3u);
    EXPECT_EQ(model_parts(bodies[1]).edges, std::vector<EDGE*>{edges[2]});
    for (int i = 0; i < count; ++i) {
        EXPECT_TRUE(is_wire_body(bodies[i]));
        expect_sound(bodies[i]);
    }

    // An edge that sits in a body leaves it.
    ASSERT_TRUE(api_make_ewire(1, edges, body).ok());
    EXPECT_EQ(model_parts(bodies[0]).edges.size(), 2u);
    EXPECT_EQ(model_parts(body).edges, std::vector<EDGE*>{edges[0]});
    expect_sound(body);
    expect_sound(bodies[0]);
    tolm_discard(bodies);
}

TEST(Makers, BodiesFromFaces) {
    FACE* faces[2] = {};
    QEBunit_vector const up(0, 0, 1), aside(1, 0, 0);
    ASSERT_TRUE(api_face_plane({1, 2, 3}, 4, 2, &up, faces[0]).ok());
    ASSERT_TRUE(api_face_plane({1, 2, 3}, 4, 2, &aside, faces[1]).ok());
    BODY *body = nullptr, *more = nullptr;
    ASSERT_TRUE(api_mk_by_faces(nullptr, 1, faces, body).ok());
    ASSERT_TRUE(api_mk_by_faces(body, 1, faces + 1, more).ok());
    // Given an existing body, the call adds the face to it and returns that same body. The two
    // faces share no edge and stay in separate lumps.
    EXPECT_EQ(more, body);
    EXPECT_EQ(model_parts(body).faces, (std::vector<FACE*>{faces[0], faces[1]}));
    EXPECT_TRUE(body->lump()->next());
    double achieved = 0.0;
    EXPECT_NEAR(ent_area_prop(faces[0], 1e-3, achieved).area(), 8.0, 1e-9);
    EXPECT_EQ(point_in_face({2.9, 2.9, 3}, faces[0]), point_inside);
    expect_sound(body);

    FACE* none = nullptr;
    // A side of length zero is refused, as is a null pointer in the list of faces.
    EXPECT_FALSE(api_face_plane({0, 0, 0}, 0, 1, nullptr, none).ok());
    EXPECT_FALSE(api_mk_by_faces(nullptr, 1, &none, more).ok());
}

TEST(Makers, SplineFacesFollowTheirOwnBoundary) {
    surface const& wave = *model_parts(make_patch()).faces[0]->geometry()->equation();
    // The curve at the low end of v lies on the rim of the surface. The caller owns what
    // u_param_line returns.
    std::unique_ptr<curve> const border(wave.u_param_line(wave.param_range_v().low()));
    FACE* const face = make_face_spline(wave, *border);
    EXPECT_EQ(get_loop_type(face->loop()), 1);
    for (COEDGE* coedge = face->loop()->start(); coedge->next() != face->loop()->start(); coedge = coedge->next())
        EXPECT_TRUE(coedge->geometry());
}

} // namespace
