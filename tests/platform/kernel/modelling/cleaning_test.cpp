/*
 * Adds something superfluous to a body, cleans it and compares its parts with those noted before.
 * The calls differ in reach, and the tests pin this down: api_clean_body merges edges at needless
 * vertices but leaves edges inside a face, api_clean_entity removes those too, and a bridge
 * between two loops goes only when it is listed. Short edges and slivers are found by calls whose
 * last argument is 0 for listing alone; with 1 they may also change the body, but not in every
 * case.
 */
#include <gtest/gtest.h>

#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/modelling/cleaning.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/splitting.h"
#include "tests/platform/kernel/modelling/bodies.h"
#include "tests/support/broken_bodies.h"

namespace {

// The position and the parameter must name the same point of the edge. The new vertex is returned
// so that a test can mark it or ask later whether it is dead.
VERTEX* split_in_the_middle(EDGE* edge) {
    VERTEX* const middle = vertex_at(edge->middle_position());
    sg_split_edge_at_vertex(edge, middle, edge->param_range().mid_pt());
    return middle;
}

TEST(Cleaning, LeavesSoundBodiesAlone) {
    pushed_option const splines("merge_spline_vertex", 1);
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        model_parts const before(body);
        ASSERT_TRUE(api_clean_entity(body).ok());
        EXPECT_EQ(model_parts(body), before);
        ENTITY_LIST edges;
        get_edges(body, edges);
        // Listing an edge asks for more than cleaning the body does, as a listed bridge is
        // removed. A seam also has one face on both sides, yet it has to survive even this.
        ASSERT_TRUE(api_clean_list_of_entities(edges).ok()) << "seams stay";
        EXPECT_EQ(model_parts(body), before);
    }
}

TEST(Cleaning, MergesEdgesAtRedundantVertices) {
    for (sample_body const& sample : sample_bodies()) {
        if (std::string_view(sample.name) == "tolerant block") continue;
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        model_parts const before(body);
        // A body without faces, such as a wire, is passed over.
        if (before.faces.empty()) continue;
        pushed_option const splines("merge_spline_vertex", 1);
        // These pointers were noted before the first split. The loop may go on using them only
        // because each cleaning keeps the original edge and drops the piece split off.
        for (EDGE* edge : before.edges) {
            // An edge without a curve has no middle at which it could be split.
            if (!edge->geometry()) continue;
            double const length = edge->length();
            split_in_the_middle(edge);
            ASSERT_TRUE(api_clean_entity(body).ok());
            EXPECT_EQ(model_parts(body), before);
            // Equal parts do not prove an equal extent: an edge of length 2 that kept only its
            // half would pass the comparison above, but have length 1 here.
            EXPECT_NEAR(edge->length(), length, 1e-5);
        }
        expect_sound(body);
    }
}

TEST(Cleaning, NoMergeAttributesForbidIt) {
    BODY* const body = make_cube();
    VERTEX* const middle = split_in_the_middle(first_face(body)->loop()->start()->edge());
    // The attribute is attached to the vertex by its constructor. Once it is removed, the same
    // call takes the vertex away, so nothing else had protected it.
    new NO_MERGE_ATTRIB(middle);
    ASSERT_TRUE(api_clean_body(body).ok());
    EXPECT_FALSE(middle->dead());
    ASSERT_TRUE(api_remove_no_merge_attrib(list_of({middle})).ok());
    ASSERT_TRUE(api_clean_body(body).ok());
    EXPECT_TRUE(middle->dead());
    expect_sound(body);
}

TEST(Cleaning, ABorderThatTurnsBackOnItsLineStays) {
    // The border runs from x = 0 to 6, back to 4 and then up. Both edges at (6, 0, 0) lie on one
    // line but in opposite directions, so a single edge could not replace them without losing the
    // spike between 4 and 6.
    BODY* const body = make_polyhedron({{0, 0, 0}, {4, 0, 0}, {6, 0, 0}, {4, 4, 0}, {0, 4, 0}}, {{0, 2, 1, 3, 4}});
    model_parts const before(body);
    ASSERT_TRUE(api_clean_body(body).ok());
    EXPECT_EQ(model_parts(body), before);
}

TEST(Cleaning, RemovesChainsThatEndInsideAFace) {
    BODY* const body = make_block({0, 0, 0}, {4, 4, 4});
    model_parts const before(body);
    COEDGE* const corner = first_face(body)->loop()->start();
    EDGE* const first = scribe(corner, vertex_at({1, 2, 0}));
    // The coedge after the first one starts at its free end, (1, 2, 0), so the second edge extends
    // the chain. It must go first; only then does the first edge end freely.
    EDGE* const second = scribe(first->coedge()->next(), vertex_at({2, 2, 0}));
    expect_sound(body);
    ASSERT_TRUE(api_clean_body(body).ok());
    EXPECT_FALSE(second->dead()) << "edges inside a face are left to others";
    ASSERT_TRUE(api_clean_entity(body).ok());
    EXPECT_EQ(model_parts(body), before);
    expect_sound(body);
}

TEST(Cleaning, BridgesGoOnlyWhenListed) {
    BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
    model_parts const before(body);
    LOOP* const outer = first_face(body)->loop();
    // The second loop of the face is the rim of the hole, so the bridge ties the outer border to
    // it. Neither end is free, which sets it apart from the chains above.
    COEDGE* const rim = outer->next()->start();
    EDGE* const bridge = line_between(outer->start()->start(), rim->start());
    detail::add_edge(outer->start(), rim, bridge);
    ASSERT_TRUE(api_clean_entity(body).ok());
    EXPECT_FALSE(bridge->dead());
    ASSERT_TRUE(api_clean_list_of_entities(list_of({bridge})).ok());
    EXPECT_EQ(model_parts(body), before);
    expect_sound(body);
}

TEST(Cleaning, ShortEdgesAreListedAndCollapsed) {
    // A block whose upright edge at the origin has a facet 0.0005 wide at its foot.
    double const w = 0.0005;
    // The short edge joins the first two points and is 0.0005 times the root of 2 long, about
    // 0.0007, which is below the limit of 0.001. It is also the foot of the last face, a triangle
    // 4 high.
    BODY* const body = make_polyhedron(
        {{w, 0, 0}, {0, w, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {0, 0, 4}, {4, 0, 4}, {4, 4, 4}, {0, 4, 4}},
        {{0, 1, 4, 3, 2}, {0, 2, 6, 5}, {2, 3, 7, 6}, {3, 4, 8, 7}, {4, 1, 5, 8}, {5, 6, 7, 8}, {1, 0, 5}});
    ENTITY_LIST found;
    ASSERT_TRUE(api_detect_short_edges(body, found, 0.001, 0).ok());
    ASSERT_EQ(found.count(), 1);
    EXPECT_FALSE(found[0]->dead());
    ASSERT_TRUE(api_detect_short_edges(body, found, 0.001, 1).ok());
    EXPECT_FALSE(found[0]->dead()) << "the short side of a sliver stays";

    // Without the facet both faces at the short edge are large.
    BODY* const prism = make_polyhedron({{0, 0, 0},
                                         {w, 0, 0},
                                         {4, 2, 0},
                                         {3, 5, 0},
                                         {-3, 5, 0},
                                         {-4, 2, 0},
                                         {0, 0, 4},
                                         {4, 2, 4},
                                         {3, 5, 4},
                                         {-3, 5, 4},
                                         {-4, 2, 4}},
                                        {{0, 5, 4, 3, 2, 1},
                                         {6, 7, 8, 9, 10},
                                         {2, 3, 8, 7},
                                         {3, 4, 9, 8},
                                         {4, 5, 10, 9},
                                         {5, 0, 6, 10},
                                         {0, 1, 6},
                                         {1, 2, 7, 6}});
    ENTITY_LIST slivers;
    // The sliver is the triangle 0, 1, 6, with a base of 0.0005. It is reported, but the body
    // keeps all 8 faces even though the last argument is 1.
    ASSERT_TRUE(api_detect_sliver_faces(prism, slivers, 0.001, 1).ok());
    EXPECT_EQ(slivers.count(), 1);
    EXPECT_EQ(model_parts(prism).faces.size(), 8u);
}

TEST(Cleaning, ACollapsedEdgeLeavesASoundBody) {
    // An open corner of two large faces: the short edge lies between them, with more than four edges in each loop.
    double const w = 0.0005;
    // Two loops of six edges share the edges 0-1 and 1-2, which makes 10 edges. The collapse of
    // 0-1 leaves 9.
    BODY* const body = make_polyhedron(
        {{0, 0, 0}, {w, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {4, 0, 4}, {0, 0, 4}, {-1, 2, 0}, {-1, 0, 2}},
        {{0, 1, 2, 3, 4, 7}, {1, 0, 8, 6, 5, 2}});
    ENTITY_LIST found;
    ASSERT_TRUE(api_detect_short_edges(body, found, 0.001, 1).ok());
    ASSERT_EQ(found.count(), 1);
    // The list still holds the edge after its removal, so it can be asked whether it is dead.
    EXPECT_TRUE(found[0]->dead());
    EXPECT_EQ(model_parts(body).edges.size(), 9u);
    expect_sound(body);
}

// A damaged loop may lie open. What ends inside its face goes all the same.
TEST(Cleaning, AnOpenLoopLosesItsDanglingEdge) {
    for (bool const opens_at_edge : {true, false}) {
        BODY* const body = make_block({0, 0, 0}, {4, 4, 4});
        LOOP* const loop = first_face(body)->loop();
        COEDGE* const corner = loop->start()->next();
        QEBvector const across = corner->end_position() - corner->previous()->start_position();
        EDGE* const scribe = make_scribe(corner, corner->start_position() + 0.1 * across);
        // Read after the scribed edge was put in, so previous() is the coedge that comes back
        // along it. The gap then lies right at that edge, otherwise one coedge further on.
        COEDGE* const last = opens_at_edge ? corner->previous() : corner;
        // Fetched before the link is cut, as it could not be reached through last afterwards. Both
        // directions are cleared, so the loop is open from either side.
        COEDGE* const next = last->next();
        last->set_next(nullptr);
        next->set_previous(nullptr);
        ASSERT_TRUE(api_clean_entity(body).ok());
        EXPECT_TRUE(scribe->dead());
        // The damaged loop has to stay the same object, and no second loop may split off when the
        // edge is taken out.
        EXPECT_EQ(first_face(body)->loop(), loop);
        EXPECT_EQ(loop->next(), nullptr);
    }
}

} // namespace
