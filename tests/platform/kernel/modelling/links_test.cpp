/*
 * Tests the low-level links between loops, coedges, edges and vertices: walking rings, adding and
 * dropping edges, replacing parts, and finding parameter ranges. These helpers change topology
 * directly, so most tests follow an edit with expect_sound, and several undo it to see whether the
 * first state returns. Ring sizes serve as the main measure, because an edge inside a face
 * contributes two coedges.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/platform/kernel/modelling/bodies.h"

namespace {

constexpr double pi = std::numbers::pi;

// Counts the edges that a vertex names itself, up to the first null. Edges that hang together are
// named once, so the tests expect 1 even where three edges meet.
int references(VERTEX const* vertex) {
    int count = 0;
    while (vertex->edge(count)) ++count;
    return count;
}

TEST(Links, WalksEndOnEveryShape) {
    COEDGE a, b, c;
    LOOP loop;
    loop.set_start(&a);
    a.set_next(&b);
    b.set_next(&c);
    EXPECT_EQ(detail::ring(&loop), (std::vector<COEDGE*>{&a, &b, &c})) << "open";
    // The links now run a, b, c, b and never come back to a. A walk that stopped only at its start
    // or at null would not end.
    c.set_next(&b);
    EXPECT_EQ(detail::ring(&loop), (std::vector<COEDGE*>{&a, &b, &c})) << "a ring behind a tail";
    b.set_next(&b);
    EXPECT_EQ(detail::ring(&loop), (std::vector<COEDGE*>{&a, &b})) << "a link to itself";
    a.set_next(&a);
    EXPECT_EQ(detail::ring(&loop), (std::vector<COEDGE*>{&a}));
    loop.set_start(nullptr);
    EXPECT_TRUE(detail::ring(&loop).empty());
}

TEST(Links, AnEdgeAcrossAFaceMakesTwoLoopsAndGoesAgain) {
    BODY* const body = make_block({0, 0, 0}, {2, 2, 2});
    FACE* const face = first_face(body);
    LOOP* const loop = face->loop();
    COEDGE* const start = loop->start();
    // Two steps on in a loop of four sides starts at the corner diagonally across.
    COEDGE* const opposite = start->next()->next();

    EDGE* const across = line_between(start->start(), opposite->start());
    // The edge adds two coedges, so 4 + 2 = 6 are split into two loops of three. The old loop
    // keeps its start and the new one, which is returned, follows it in the list.
    LOOP* const second = detail::add_edge(start, opposite, across);
    ASSERT_TRUE(second);
    EXPECT_EQ(loop->next(), second);
    EXPECT_EQ(loop->start(), start);
    EXPECT_EQ(detail::ring(loop).size(), 3u);
    EXPECT_EQ(detail::ring(second).size(), 3u);
    expect_sound(body);

    // Dropping the edge merges the two loops again, so there is no new loop to return, and the old
    // loop survives with its start.
    EXPECT_EQ(detail::drop_edge(across), nullptr);
    EXPECT_EQ(face->loop(), loop);
    EXPECT_EQ(loop->next(), nullptr);
    EXPECT_EQ(loop->start(), start);
    EXPECT_EQ(detail::ring(loop).size(), 4u);
    expect_sound(body);
}

TEST(Links, AnEdgeToAHoleJoinsTwoLoops) {
    BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
    FACE* const bottom = first_face(body);
    LOOP* const outer = bottom->loop();
    COEDGE* const rim = outer->next()->start();
    EDGE* const bridge = line_between(outer->start()->start(), rim->start());
    // Here the edge links two loops of one face, so the hole's loop is absorbed and none is
    // returned. The ring then has 4 sides, 1 rim and 2 coedges of the bridge, 7 in all.
    EXPECT_EQ(detail::add_edge(outer->start(), rim, bridge), nullptr);
    EXPECT_EQ(outer->next(), nullptr);
    EXPECT_EQ(detail::ring(outer).size(), 7u);
    EXPECT_EQ(references(rim->start()), 1);
    expect_sound(body);

    LOOP* const hole = detail::drop_edge(bridge);
    ASSERT_TRUE(hole);
    // Without the bridge 7 - 2 = 5 coedges remain. Only the sum is checked, so either loop may
    // come out as the hole.
    EXPECT_EQ(detail::ring(outer).size() + detail::ring(hole).size(), 5u);
    expect_sound(body);
}

TEST(Links, ADanglingEdgeTakesItsFreeVertexAlong) {
    BODY* const body = make_block({0, 0, 0}, {2, 2, 2});
    LOOP* const loop = first_face(body)->loop();
    COEDGE* const at = loop->start();
    // The vertex lies in the middle of the bottom face and no other edge uses it, so it has to go
    // when its edge does.
    VERTEX* const free_vertex = vertex_at({1, 1, 0});
    EDGE* const dangling = scribe(at, free_vertex);
    expect_sound(body);

    detail::drop_edge(dangling);
    EXPECT_TRUE(free_vertex->dead());
    EXPECT_EQ(detail::ring(loop).size(), 4u);
    expect_sound(body);
}

TEST(Links, AWireClosesItsGaps) {
    BODY* const body =
        make_wire({{0, 0, 0}, {1, 0, 0}, {2, 1, 0}, {2, -1, 0}, {3, 1, 0}}, {{0, 1}, {1, 2}, {1, 3}, {2, 4}});
    ENTITY_LIST wires;
    api_get_wires(body, wires);
    WIRE* const wire = static_cast<WIRE*>(wires[0]);
    COEDGE* const middle = detail::ring(wire)[1];
    // Confirms that the second coedge belongs to the edge from (1, 0, 0) to (2, 1, 0), since the
    // steps below depend on that choice.
    ASSERT_EQ(middle->edge()->end()->geometry()->coords().y, 1.0);
    // The edge between two branches collapses: its ends become one vertex, the other three edges still hang together.
    EDGE* const edge = middle->edge();
    VERTEX* const gone = edge->end();
    VERTEX* const stays = edge->start();
    // The ends are merged before the edge is deleted. The other way round, the last edge of the
    // wire would lose its connection to the rest.
    detail::replace(gone, stays);
    EXPECT_TRUE(api_del_entity(edge).ok());
    EXPECT_EQ(detail::ring(wire).size(), 3u);
    // After the merge the three remaining edges all meet in the vertex that stays.
    EXPECT_EQ(detail::around(stays).size(), 3u);
}

// A closed edge in a wire is cut at a new vertex, alone and where another edge touches it.
TEST(Links, ACoedgePutIntoAWireJoinsTheCircleAtItsVertex) {
    for (bool touched : {false, true}) {
        EDGE* edges[2] = {};
        ellipse const round({0, 0, 0}, QEBunit_vector(0, 0, 1), QEBvector(1, 0, 0), 1.0);
        ASSERT_TRUE(api_make_edge_from_curve(&round, edges[0]).ok());
        if (touched) edges[1] = line_between(vertex_at({3, 0, 0}), edges[0]->start());
        BODY* body = nullptr;
        ASSERT_TRUE(api_make_ewire(touched ? 2 : 1, edges, body).ok());
        expect_sound(body);

        // The closed edge starts and ends at the same vertex, so this is also where the line
        // attaches in the second round.
        VERTEX* const corner = edges[0]->end();
        VERTEX* const middle = vertex_at({-1, 0, 0});
        // The new vertex at (-1, 0, 0) lies at parameter pi of the unit circle, so this edge
        // covers the second half, from there back to the corner at 2 pi.
        EDGE* const half = new EDGE(middle, corner, make_curve(round), 0, 9, QEBinterval(pi, 2 * pi));
        COEDGE* const added = new COEDGE(half, 0);
        edges[0]->set_end(middle);
        detail::link_after(edges[0]->coedge(), added);
        // Both vertices have to take in the new edge after the coedges are linked. The corner then
        // has the two halves and, if touched, the line: 2 or 3 edges.
        detail::settle(corner, {half});
        detail::settle(middle, {half});
        EXPECT_EQ(detail::around(corner).size(), touched ? 3u : 2u);
        EXPECT_EQ(references(corner), 1);
        EXPECT_EQ(references(middle), 1);
        expect_sound(body);
    }
}

TEST(Links, ReplacementsStandWhereTheOldOnesStood) {
    BODY* const body = make_block({0, 0, 0}, {2, 2, 2});
    ENTITY_LIST edges_before, vertices_before, edges, vertices;
    get_edges(body, edges_before);
    get_vertices(body, vertices_before);
    // The parts come from inside the lists, so that the lookups below show whether a replacement
    // keeps the place of the old one.
    EDGE* const old_edge = static_cast<EDGE*>(edges_before[3]);
    VERTEX* const old_vertex = static_cast<VERTEX*>(vertices_before[2]);
    // The colour is there to show that attributes pass on to the replacement.
    new ATTRIB_COL(old_edge, 5);

    EDGE* const edge = line_between(old_edge->start(), old_edge->end());
    detail::replace(old_edge, edge);
    VERTEX* const vertex = vertex_at(old_vertex->geometry()->coords());
    detail::replace(old_vertex, vertex);
    get_edges(body, edges);
    get_vertices(body, vertices);
    EXPECT_EQ(edges.lookup(edge), 3);
    EXPECT_EQ(vertices.lookup(vertex), 2);
    EXPECT_TRUE(find_attrib(edge, ATTRIB_COL_TYPE));
    // No vertex may name the old edge beside the new one, which would count as a second reference.
    for (ENTITY* corner : vertices) EXPECT_EQ(references(static_cast<VERTEX*>(corner)), 1);
    expect_sound(body);
}

struct range_case {
    char const* what;
    double from, to; // parameters of the two points
    // Tells a whole turn from an empty range: with equal parameters the two points alone cannot
    // decide it.
    bool one_vertex;
    double low, high;
};

TEST(Links, RangeBetweenVertices) {
    ellipse const circle({0, 0, 0}, QEBunit_vector(0, 0, 1), QEBvector(2, 0, 0), 1.0);
    // The upper end must lie above the lower one, if need be by a whole turn. From 6 to 1 gives 6
    // to 1 + 2 pi, about 7.28, and an end on the seam counts as 2 pi, not 0.
    range_case const cases[] = {{"within the turn", 1, 2, false, 1, 2},
                                {"over the seam", 6, 1, false, 6, 1 + 2 * pi},
                                {"from the seam", 0, 1, false, 0, 1},
                                {"up to the seam", 1, 0, false, 1, 2 * pi},
                                {"whole turn from the seam", 0, 0, true, 0, 2 * pi},
                                {"whole turn elsewhere", 1, 1, true, 1, 1 + 2 * pi}};
    for (range_case const& c : cases) {
        SCOPED_TRACE(c.what);
        // Only positions are passed, so the function has to find the parameters itself.
        QEBinterval const range =
            detail::range_between(circle, circle.eval_position(c.from), circle.eval_position(c.to), c.one_vertex);
        EXPECT_NEAR(range.low(), c.low, 1e-9);
        EXPECT_NEAR(range.high(), c.high, 1e-9);
    }
    straight const line({0, 0, 0}, QEBunit_vector(1, 0, 0));
    // The points come in descending order and one lies 0.03 off the line. Its foot is at 5, so the
    // range is 2 to 5 exactly.
    EXPECT_EQ(detail::range_between(line, {5, 0.03, 0}, {2, 0, 0}, false), QEBinterval(2, 5))
        << "ascending, at the feet";
}

TEST(Links, AnEdgeEndsExactlyAtTheEndsOfItsCurve) {
    ellipse arc({0, 0, 0}, QEBunit_vector(0, 0, 1), QEBvector(2, 0, 0), 1.0);
    arc.limit(QEBinterval(0.3, 1.7));
    // The points lie 1e-10 inside the limits in parameter. The range must take the curve's own
    // ends, 0.3 and 1.7, so the comparisons below allow no tolerance.
    QEBinterval const range =
        detail::range_between(arc, arc.eval_position(0.3 + 1e-10), arc.eval_position(1.7 - 1e-10), false);
    EXPECT_EQ(range.low(), 0.3);
    EXPECT_EQ(range.high(), 1.7);
}

} // namespace
