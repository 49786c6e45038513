/*
 * Checks how a vertex finds the edges and faces that meet at it. A vertex refers to some of its
 * edges, and the rest are reached from those through coedges, so one reference for each connected
 * fan of faces is enough. The tests compare the answers with an independent count over the
 * coedges, and then spoil or multiply the references to see that the answers stay the same.
 */
#include <gtest/gtest.h>

#include <map>
#include <set>

#include "foundation/conversions.h"
#include "model/ko_coedgetag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_vertextag.h"
#include "model/walks.h"
#include "tests/support/near_points.h"
#include "tests/support/sample_bodies.h"

namespace {

// A multiset ignores order but keeps duplicates, so an edge that is reported twice makes the
// comparison fail.
template <class View>
std::multiset<ENTITY*> entitiesOf(VORNDynamicArray<View*> const& views) {
    std::multiset<ENTITY*> entities;
    for (View* const view : views) entities.insert(view->getDef());
    return entities;
}

// The kernel returns null past the last reference, which ends the count. A vertex without
// references gives 0.
int references(VERTEX const* vertex) {
    int count = 0;
    while (vertex->edge(count)) ++count;
    return count;
}

// Two triangles that meet in one point alone. The point refers to all its four edges.
VERTEX* touchingSheets() {
    // Point 0 is in both triangles and they share no edge, so no walk over coedges leads from one
    // to the other. Of the six edges, 1-2 and 3-4 do not touch the point.
    BODY* const sheets =
        make_polyhedron({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}}, {{0, 1, 2}, {0, 3, 4}});
    VERTEX* const middle = first_face(sheets)->loop()->start()->start();
    for (ENTITY* const edge : found(api_get_edges, sheets))
        if (static_cast<EDGE*>(edge)->start() == middle || static_cast<EDGE*>(edge)->end() == middle)
            middle->add_edge(static_cast<EDGE*>(edge));
    return middle;
}

TEST(VertexAdjacencyTest, FindsAllThatMeetsAtAVertexOfAnyBody) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        // The expected answer comes from the coedges alone. Sets are needed here because an edge
        // turns up once for each of its coedges.
        std::map<VERTEX*, std::set<ENTITY*>> edges, faces;
        for (ENTITY* const entity : found(api_get_coedges, sample.make())) {
            auto* const coedge = static_cast<COEDGE*>(entity);
            for (VERTEX* const vertex : {coedge->start(), coedge->end()}) {
                edges[vertex].insert(coedge->edge());
                // Coedges of wires have no loop and add no face. Their vertices then get an empty
                // set in the comparison below.
                if (coedge->loop()) faces[vertex].insert(coedge->loop()->face());
            }
        }
        for (auto const& [vertex, expected] : edges) {
            auto* const view = Ko_VertexTag::of(vertex);
            EXPECT_EQ(entitiesOf(view->getEdges()), std::multiset<ENTITY*>(expected.begin(), expected.end()));
            EXPECT_EQ(entitiesOf(view->getFaces()), std::multiset<ENTITY*>(faces[vertex].begin(), faces[vertex].end()));
        }
    }
}

TEST(VertexAdjacencyTest, AnIndexOutsideGivesTheLastEdge) {
    auto* const corner = Ko_VertexTag::of(first_face(make_cube())->loop()->start()->start());
    ASSERT_EQ(corner->getNumberOfEdges(), 3);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(corner->getEdgeAt(i), corner->getEdges()[i]);
    // An index out of range gives the last edge, unlike the loop, edge and shell views, which give
    // null. Null comes back just when there is no edge at all.
    for (int outside : {-1, 3}) EXPECT_EQ(corner->getEdgeAt(outside), corner->getEdgeAt(2));

    EDGE* const loose = line_between(vertex_at({0, 0, 0}), vertex_at({1, 0, 0})); // without a coedge
    EXPECT_EQ(Ko_VertexTag::of(loose->start())->getNumberOfEdges(), 0);
    EXPECT_EQ(Ko_VertexTag::of(loose->start())->getEdgeAt(0), nullptr);
    Ko_VertexTag::of(loose->start())->minimizeReferals();
    // The reference stays although the edge has no coedge and is not counted. Dropping it would
    // leave the vertex with no way to its edge.
    EXPECT_EQ(loose->start()->edge(), loose);
}

TEST(VertexAdjacencyTest, AnEdgeThatMovedAwayIsNotAtTheVertex) {
    VERTEX* const corner = first_face(make_cube())->loop()->start()->start();
    // The edge belongs to a second cube and does not end at this corner. The vertex has to check
    // its references before it counts them.
    corner->add_edge(first_face(make_cube())->loop()->start()->edge());
    EXPECT_EQ(Ko_VertexTag::of(corner)->getNumberOfEdges(), 3);
    EXPECT_EQ(Ko_VertexTag::of(corner)->getFaces().count(), 3);
}

TEST(VertexAdjacencyTest, OneReferenceForEachFanIsEnough) {
    VERTEX* const middle = touchingSheets();
    ASSERT_EQ(references(middle), 4);
    EDGE* const first = middle->edge();
    auto* const view = Ko_VertexTag::of(middle);
    ENTITY_LIST fan;
    view->reachable(Ko_CoedgeTag::of(first->coedge()), fan);
    // From one coedge the walk covers the two edges of its own triangle and stops there.
    EXPECT_EQ(fan.count(), 2);

    view->minimizeReferals();
    EXPECT_EQ(references(middle), 2);
    // Of each fan the first reference survives, so the vertex still leads to the same edge as
    // before.
    EXPECT_EQ(middle->edge(), first);
    // A lookup of -1 means not in the list: the second reference belongs to the other triangle.
    EXPECT_EQ(fan.lookup(middle->edge(1)), -1);
    EXPECT_EQ(view->getNumberOfEdges(), 4);
    EXPECT_EQ(view->getFaces().count(), 2);

    auto* const corner = Ko_VertexTag::of(first_face(make_cube())->loop()->start()->start());
    // At a cube's corner the three edges form a single fan, so three references shrink to one and
    // the walk still finds all three edges.
    for (Ko_EdgeTag* const edge : corner->getEdges()) corner->getDef()->add_edge(edge->getDef());
    ASSERT_EQ(references(corner->getDef()), 3);
    corner->minimizeReferals();
    EXPECT_EQ(references(corner->getDef()), 1);
    EXPECT_EQ(corner->getNumberOfEdges(), 3);
}

TEST(VertexAdjacencyTest, MovesItsPoint) {
    auto* const vertex = Ko_VertexTag::of(vertex_at({1, 2, 3}));
    vertex->apply(Ko_Morph(translate_transf({1, 1, 1})));
    expectNear(vertex->getPoint(), {2, 3, 4});

    // Without a point there is nothing to move. The vertex then reports the origin, not the
    // translated {1, 1, 1}.
    auto* const nowhere = Ko_VertexTag::of(new VERTEX);
    nowhere->apply(Ko_Morph(translate_transf({1, 1, 1})));
    expectNear(nowhere->getPoint(), {0, 0, 0});
}

} // namespace
