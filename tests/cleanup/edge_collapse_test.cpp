/*
 * Checks how tiny edges are collapsed into a vertex and how the neighbours, faces and tolerances
 * come out of it. Bodies are given short pieces or odd contacts on purpose, an edge or vertex is
 * removed, and then the survivors, the counts of parts and the soundness of the body are compared
 * with what was there before. Entities that were merged away are still asked whether they are
 * dead, so the tests hold on to their pointers but use them for little else.
 */
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <numbers>

#include "cleanup/edge_collapse.h"
#include "model/ko_edgetag.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/support/body_variants.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

constexpr double tiny = 1e-4;

// How many faces, edges and vertices it has.
std::array<int, 3> partsOf(BODY* body) {
    std::array<int, 3> counts;
    int* count = counts.data();
    // The pointer moves on with each getter, so the order of this list is the order of the counts:
    // faces, edges, vertices.
    for (auto const get : {get_faces, get_edges, get_vertices}) {
        ENTITY_LIST parts;
        get(body, parts, 0);
        *count++ = parts.count();
    }
    return counts;
}

// Gives back the vertex that remains, or null when there is no edge.
VERTEX* remove(EDGE* edge, bool renew = false) { return Ko_EdgeProcessor::removeEdge(Ko_EdgeTag::of(edge), renew); }

// Wherever an edge begins with two tiny pieces, their neighbours close over the gap, and the body is as it was.
TEST(EdgeProcessor, TakesTinyPiecesOutOfAnyEdge) {
    forEachBody(sample_bodies(), [](BODY* body) {
        std::string const flaws = flawsOf(body);
        auto const parts = partsOf(body);
        double const area = areaOf(body);
        for (ENTITY* const entity : edgesOf(body)) {
            auto* const edge = static_cast<EDGE*>(entity);
            // Edges without a curve have no length to cut a piece from.
            if (!detail::shape_of(edge)) continue;
            make_short_start(edge, 2 * tiny);
            EDGE* const piece = make_short_start(edge, tiny);
            VERTEX* const between = piece->end();
            // The vertex may name either of its edges first, so the one that is not the piece is
            // picked.
            EDGE* const second = between->edge(0) == piece ? detail::edges_at(between)[1] : between->edge(0);
            for (EDGE* const each : {piece, second}) {
                VERTEX* const kept = remove(each);
                ASSERT_TRUE(kept);
                EXPECT_TRUE(each->dead() && !kept->dead());
            }
            // It lay between the two removed edges, so nothing is left to hold it.
            EXPECT_TRUE(between->dead());
        }
        // Two cuts added two edges and two vertices to each edge, and two removals must take away
        // just as many.
        EXPECT_EQ(partsOf(body), parts);
        EXPECT_EQ(flawsOf(body), flaws);
        EXPECT_NEAR(areaOf(body), area, 1e-3 * area);
    });
}

// Two triangles that touch at the origin alone.
BODY* pinchedSheet() {
    return make_polyhedron({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {-4, 0, 0}, {-4, -4, 0}}, {{0, 1, 2}, {0, 3, 4}});
}

TEST(EdgeProcessor, KnowsTheGroupsOfEdgesAtAVertex) {
    BODY* const body = pinchedSheet();
    ENTITY_LIST const edges = edgesOf(body); // three of each triangle, the second one opposite the origin
    auto const edge = [&](int i) { return static_cast<EDGE*>(edges[i]); };
    VERTEX* const tip = edge(0)->start();
    // Edges 0 and 2 meet at the origin within one triangle. Edge 3 belongs to the other triangle,
    // which shares no edge with the first, so it forms a group of its own.
    EXPECT_TRUE(Ko_EdgeProcessor::sameEdgeGroup(tip, edge(0), edge(2)));
    EXPECT_FALSE(Ko_EdgeProcessor::sameEdgeGroup(tip, edge(0), edge(3)));
    // Any edge of the group will do to name it: edge 2 is given here, and the triangle of edge 0
    // goes. The second call finds no such group any more.
    EXPECT_TRUE(Ko_EdgeProcessor::removeEdgeGroup(tip, edge(2)));
    EXPECT_FALSE(Ko_EdgeProcessor::removeEdgeGroup(tip, edge(2)));
    // The remaining group moves up to the first place, with no gap before it.
    EXPECT_EQ(tip->edge(0), edge(3));
    EXPECT_EQ(tip->edge(1), nullptr);
}

// Merging the ends of an edge takes that edge away as a link between its two faces. The answer is
// true only if nothing but the merged point still joins them, so a second shared edge or a further
// shared corner makes it false.
TEST(EdgeProcessor, SaysWhenAMergeLeavesTwoFacesOnlyAPoint) {
    auto const sheets = [](std::vector<std::vector<int>> const& faces) {
        return make_polyhedron({{0, 0, 0}, {1, 0, 0}, {4, 4, 0}, {-4, 4, 0}, {4, 0, 4}, {-4, 0, 4}}, faces);
    };
    struct {
        char const* what;
        BODY* body;
        bool touching;
    } const cases[] = {
        {"only this edge between them", sheets({{0, 3, 2, 1}, {0, 1, 4, 5}}), true},
        {"one more edge between them", sheets({{0, 3, 2, 1}, {0, 1, 2, 4, 5}}), false},
        {"a corner as well", sheets({{0, 3, 2, 1}, {0, 1, 4, 2, 5}}), false},
        {"the other half of a rim",
         [] {
             // The lower rim has radius 1/pi and so a length of 2, and its halves have the length
             // 1 that the search below looks for. The upper rim, about 12.6 long, and the seam, at
             // least 5 long, stay whole because of the limit of 3.
             BODY* const body = make_frustum({0, 0, 0}, {0, 0, 5}, 1 / std::numbers::pi, 2);
             for (ENTITY* const edge : edgesOf(body))
                 if (static_cast<EDGE*>(edge)->length() < 3) make_cut(static_cast<EDGE*>(edge));
             return body;
         }(),
         false},
    };
    for (auto const& each : cases) {
        SCOPED_TRACE(each.what);
        EDGE* edge = nullptr;
        // Finds the edge of length 1 that two faces share. The cut rim has two of these, and the
        // last one found is used.
        for (ENTITY* const entity : edgesOf(each.body))
            if (auto* const one = static_cast<EDGE*>(entity);
                detail::ring(one).size() == 2 && std::abs(one->length() - 1.0) < 1e-9)
                edge = one;
        VERTEX *const kept = edge->start(), *const lost = edge->end();
        // Starts with the wrong answer, so that a call which never writes the flag fails the test.
        bool touching = !each.touching;
        Ko_EdgeProcessor::replaceVertex(lost, kept, edge, &touching);
        EXPECT_EQ(touching, each.touching);
        EXPECT_TRUE(lost->dead());
        // The edge itself is not removed here. It stays behind as a closed one that ends where it
        // begins.
        EXPECT_EQ(edge->end(), kept);
    }
}

TEST(EdgeProcessor, WhatIsMissingHasNoVertexAndTakesNone) {
    VERTEX *const a = vertex_at({0, 0, 0}), *const b = vertex_at({1, 0, 0}), *const c = vertex_at({2, 0, 0});
    EDGE *const first = line_between(a, b), *const second = line_between(c, b);
    EXPECT_EQ(GetOtherVertex(first, a), b);
    // A vertex that is not on the edge has no opposite end.
    EXPECT_EQ(GetOtherVertex(first, c), nullptr);
    EXPECT_EQ(GetOtherVertex(nullptr, a), nullptr);
    EXPECT_EQ(GetCommonVertex(first, second), b);
    EXPECT_EQ(GetCommonVertex(first, nullptr), nullptr);
    EXPECT_EQ(GetCommonVertex(nullptr, first), nullptr);

    // Replacing a vertex by itself, or with either one missing, must change nothing. Otherwise the
    // first call would delete the very vertex that it should keep.
    Ko_EdgeProcessor::replaceVertex(a, a, first, nullptr);
    Ko_EdgeProcessor::replaceVertex(nullptr, a, first, nullptr);
    Ko_EdgeProcessor::replaceVertex(a, nullptr, first, nullptr);
    EXPECT_FALSE(a->dead());
    EXPECT_EQ(first->start(), a);
    EXPECT_EQ(remove(nullptr), nullptr);

    // This edge bounds no faces, and the flag has to come back still true.
    bool touching = true; // a question for two faces
    Ko_EdgeProcessor::replaceVertex(vertex_at({1, 1, 0}), a, first, &touching);
    EXPECT_TRUE(touching);

    // Both edges now lack a start. A bare comparison of pointers would take the two nulls for a
    // shared vertex, or find b opposite a null.
    first->set_start(nullptr);
    second->set_start(nullptr);
    second->set_end(c);
    EXPECT_EQ(GetOtherVertex(first, nullptr), nullptr);
    EXPECT_EQ(GetCommonVertex(first, second), nullptr);
}

// An edge beside the collapsed one lies off its face by more than plain edges may.
TEST(EdgeProcessor, RenewsTolerancesOnlyWhenAsked) {
    auto const removeAmongOthers = [&](EDGE* piece, bool renew) {
        // The limit is 2e-4, which the piece of length 1e-4 stays below.
        auto const isSmall = [](Ko_EdgeTag* each) { return each->getDef()->length() < 2 * tiny; };
        VORNDynamicArray<Ko_EdgeTag*> pieces;
        pieces.add(Ko_EdgeTag::of(piece));
        Ko_EdgeProcessor::removeEdges(
            pieces, isSmall, [](VERTEX const*) { return 1.0; }, renew);
    };
    for (int const i : {0, 1, 2, 3}) {
        // Covers the four combinations: 0 and 1 remove the piece alone, 2 and 3 through the list,
        // and the odd ones ask for renewal.
        bool const renew = i % 2, isAlone = i < 2;
        BODY* const body = make_cube();
        EDGE* const edge = first_face(body)->loop()->start()->edge();
        EDGE* const piece = make_short_start(edge, tiny);
        EDGE* const off = first_face(body)->loop()->start()->previous()->edge();
        ASSERT_EQ(GetCommonVertex(off, piece), piece->start());
        QEBposition const from = off->start_position(), to = off->end_position();
        // The bow is nothing at both ends, so the edge still meets its vertices, and 0.004 * 0.5 *
        // 0.5 = 0.001 in the middle.
        auto const bow = [&](double x) { return from + x * (to - from) + QEBvector(0, 0, 0.004 * x * (1 - x)); };
        QEBposition const points[] = {bow(0), bow(0.5), bow(1)};
        off->set_geometry(make_curve(intcurve(bs3_curve_interp(3, points, NULL_REF, NULL_REF, 0.0), 0.0)));
        TVERTEX* wide = nullptr;
        ASSERT_TRUE(api_replace_vertex_with_tvertex(piece->start(), wide).ok());
        // Far wider than the bow needs, so a tolerance that was worked out anew can be told from
        // one that was merely kept.
        wide->set_tolerance(0.5);
        QEBposition const place = piece->start_position();
        isAlone ? void(remove(piece, renew)) : removeAmongOthers(piece, renew);
        VERTEX* const kept = edge->start();
        EXPECT_FALSE(kept->dead());
        // The merged vertex stays exactly where the piece began, with or without renewal.
        EXPECT_EQ(kept->geometry()->coords().distance_to_point(place), 0);
        EXPECT_EQ(kept->tolerance() < 0.5, renew);
        // With renewal the bowed edge gives way and the body is sound. Without it the same edge
        // lives on, and so does the flaw.
        EXPECT_EQ(off->dead(), renew);
        EXPECT_EQ(flawsOf(body).empty(), renew);
    }
}

TEST(EdgeProcessor, KnowsAnEdgeThatIsAPoint) {
    auto const isPoint = [](EDGE* edge, double tolerance) {
        return Ko_EdgeProcessor::isEdgeCurveDegenerate(Ko_EdgeTag::of(edge), tolerance);
    };
    EDGE* const line = line_between(vertex_at({0, 0, 0}), vertex_at({0, 0, 0.01}));
    // The line is 0.01 long, and the two tolerances lie just above and just below that.
    EXPECT_TRUE(isPoint(line, 0.0101));
    EXPECT_FALSE(isPoint(line, 0.0099));
    EXPECT_FALSE(isPoint(nullptr, 1.0));

    // Many poles, each near the next one, may still lead somewhere.
    for (int const count : {2, 1000}) {
        // Two poles span 9e-7 in all, but a thousand span 999 * 9e-7, about 9e-4. Looking only at
        // the distance from one pole to the next would call both a point.
        double const step = 9e-7;
        std::vector<QEBposition> points;
        std::vector<double> knots{0.0};
        for (int i = 0; i < count; ++i) {
            points.emplace_back(step * i, 0, 0);
            knots.push_back(i);
        }
        // A curve of degree 1 needs two more knots than poles, with the end ones doubled: two
        // poles give 0, 0, 1, 1.
        knots.push_back(count - 1);
        intcurve const shape(
            bs3_curve_from_ctrlpts(1, 0, 0, 0, count, points.data(), nullptr, 0.0, count + 2, knots.data(), 0.0), 0.0);
        EDGE* const edge = new EDGE(vertex_at(points.front()), vertex_at(points.back()), make_curve(shape), 0);
        edge->set_param_range(QEBinterval(0.0, count - 1.0));
        EXPECT_EQ(isPoint(edge, 0.0), count == 2);
    }
}

} // namespace
