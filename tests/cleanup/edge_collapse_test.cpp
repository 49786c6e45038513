#include <gtest/gtest.h>

#include <array>

#include "cleanup/edge_collapse.h"
#include "model/ko_edgetag.h"
#include "platform/kernel/bspline/space_curves.h"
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
    for (auto const get : {get_faces, get_edges, get_vertices}) {
        ENTITY_LIST parts;
        get(body, parts, 0);
        *count++ = parts.count();
    }
    return counts;
}

VERTEX* remove(EDGE* edge, bool renew = false) { return Ko_EdgeProcessor::removeEdge(Ko_EdgeTag::of(edge), renew); }

// Wherever an edge begins with two tiny pieces, their neighbours close over the gap, and the body is as it was.
TEST(EdgeProcessor, TakesTinyPiecesOutOfAnyEdge) {
    forEachBody(sample_bodies(), [](BODY* body) {
        std::string const flaws = flawsOf(body);
        auto const parts = partsOf(body);
        double const area = areaOf(body);
        for (ENTITY* const entity : edgesOf(body)) {
            auto* const edge = static_cast<EDGE*>(entity);
            if (!detail::shape_of(edge)) continue;
            make_short_start(edge, 2 * tiny);
            EDGE* const piece = make_short_start(edge, tiny);
            VERTEX* const between = piece->end();
            EDGE* const second = between->edge(0) == piece ? detail::edges_at(between)[1] : between->edge(0);
            for (EDGE* const each : {piece, second}) {
                VERTEX* const kept = remove(each);
                ASSERT_TRUE(kept);
                EXPECT_TRUE(each->dead() && !kept->dead());
            }
            EXPECT_TRUE(between->dead());
        }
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
    EXPECT_TRUE(Ko_EdgeProcessor::sameEdgeGroup(tip, edge(0), edge(2)));
    EXPECT_FALSE(Ko_EdgeProcessor::sameEdgeGroup(tip, edge(0), edge(3)));
    EXPECT_TRUE(Ko_EdgeProcessor::removeEdgeGroup(tip, edge(2)));
    EXPECT_FALSE(Ko_EdgeProcessor::removeEdgeGroup(tip, edge(2)));
    EXPECT_EQ(tip->edge(0), edge(3));
    EXPECT_EQ(tip->edge(1), nullptr);
}

TEST(EdgeProcessor, SaysWhenAMergeLeavesTwoFacesOnlyAPoint) {
    struct {
        char const* what;
        std::vector<std::vector<int>> faces;
        bool touching;
    } const cases[] = {
        {"only this edge between them", {{0, 3, 2, 1}, {0, 1, 4, 5}}, true},
        {"one more edge between them", {{0, 3, 2, 1}, {0, 1, 2, 4, 5}}, false},
    };
    for (auto const& each : cases) {
        SCOPED_TRACE(each.what);
        BODY* const body =
            make_polyhedron({{0, 0, 0}, {1, 0, 0}, {4, 4, 0}, {-4, 4, 0}, {4, 0, 4}, {-4, 0, 4}}, each.faces);
        auto const shared = [](ENTITY* edge) { return detail::ring(static_cast<EDGE*>(edge)).size() == 2; };
        EDGE* edge = nullptr;
        for (ENTITY* const entity : edgesOf(body))
            if (auto* const each = static_cast<EDGE*>(entity); shared(each) && each->length() == 1.0) edge = each;
        VERTEX *const kept = edge->start(), *const lost = edge->end();
        bool touching = !each.touching;
        Ko_EdgeProcessor::replaceVertex(lost, kept, edge, &touching);
        EXPECT_EQ(touching, each.touching);
        EXPECT_TRUE(lost->dead());
        EXPECT_EQ(edge->end(), kept);
    }
}

TEST(EdgeProcessor, WhatIsMissingHasNoVertexAndTakesNone) {
    VERTEX *const a = vertex_at({0, 0, 0}), *const b = vertex_at({1, 0, 0}), *const c = vertex_at({2, 0, 0});
    EDGE *const first = line_between(a, b), *const second = line_between(c, b);
    EXPECT_EQ(GetOtherVertex(first, a), b);
    EXPECT_EQ(GetOtherVertex(first, c), nullptr);
    EXPECT_EQ(GetOtherVertex(nullptr, a), nullptr);
    EXPECT_EQ(GetCommonVertex(first, second), b);
    EXPECT_EQ(GetCommonVertex(first, nullptr), nullptr);
    EXPECT_EQ(GetCommonVertex(nullptr, first), nullptr);

    Ko_EdgeProcessor::replaceVertex(a, a, first, nullptr);
    Ko_EdgeProcessor::replaceVertex(nullptr, a, first, nullptr);
    Ko_EdgeProcessor::replaceVertex(a, nullptr, first, nullptr);
    EXPECT_FALSE(a->dead());
    EXPECT_EQ(first->start(), a);

    first->set_start(nullptr);
    second->set_start(nullptr);
    second->set_end(c);
    EXPECT_EQ(GetOtherVertex(first, nullptr), nullptr);
    EXPECT_EQ(GetCommonVertex(first, second), nullptr);
}

// An edge beside the collapsed one lies off its face by more than plain edges may.
TEST(EdgeProcessor, RenewsTolerancesOnlyWhenAsked) {
    for (bool const renew : {false, true}) {
        BODY* const body = make_cube();
        EDGE* const edge = first_face(body)->loop()->start()->edge();
        EDGE* const piece = make_short_start(edge, tiny);
        EDGE* const off = first_face(body)->loop()->start()->previous()->edge();
        ASSERT_EQ(GetCommonVertex(off, piece), piece->start());
        QEBposition const from = off->start_position(), to = off->end_position();
        auto const bow = [&](double x) { return from + x * (to - from) + QEBvector(0, 0, 0.004 * x * (1 - x)); };
        QEBposition const points[] = {bow(0), bow(0.5), bow(1)};
        off->set_geometry(make_curve(intcurve(bs3_curve_interp(3, points, NULL_REF, NULL_REF, 0.0), 0.0)));
        VERTEX* const kept = remove(piece, renew);
        ASSERT_TRUE(kept);
        EXPECT_FALSE(kept->dead());
        EXPECT_EQ(off->dead(), renew);
        EXPECT_EQ(flawsOf(body).empty(), renew);
    }
}

TEST(EdgeProcessor, KnowsAnEdgeThatIsAPoint) {
    auto const isPoint = [](EDGE* edge, double tolerance) {
        return Ko_EdgeProcessor::isEdgeCurveDegenerate(Ko_EdgeTag::of(edge), tolerance);
    };
    EDGE* const line = line_between(vertex_at({0, 0, 0}), vertex_at({0, 0, 0.01}));
    EXPECT_TRUE(isPoint(line, 0.0101));
    EXPECT_FALSE(isPoint(line, 0.0099));
    EXPECT_FALSE(isPoint(nullptr, 1.0));

    // Many poles, each near the next one, may still lead somewhere.
    for (double const step : {1e-10, 9e-7}) {
        constexpr int count = 1000;
        std::vector<QEBposition> points;
        std::vector<double> knots{0.0};
        for (int i = 0; i < count; ++i) {
            points.emplace_back(step * i, 0, 0);
            knots.push_back(i);
        }
        knots.push_back(count - 1);
        intcurve const shape(
            bs3_curve_from_ctrlpts(1, 0, 0, 0, count, points.data(), nullptr, 0.0, count + 2, knots.data(), 0.0), 0.0);
        EDGE* const edge = new EDGE(vertex_at(points.front()), vertex_at(points.back()), make_curve(shape), 0);
        EXPECT_EQ(isPoint(edge, 0.0), step < 1e-7);
    }
}

} // namespace
