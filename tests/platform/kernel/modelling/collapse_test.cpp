/*
 * Collapses edges that are too short to matter and checks what is left: the counts of faces, edges
 * and vertices, the area and the soundness of the body. detail::collapse returns the vertex that
 * remains, or nothing if it refuses, and a refusal must leave the text of the body unchanged.
 * collapse_small does this for a list of edges, with a test for shortness and a tolerance for each
 * vertex. Other tests undo a split, collapse the rim of a hole and settle a vertex with thousands
 * of edges.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <numeric>

#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/collapse.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/platform/kernel/modelling/bodies.h"
#include "tests/support/soundness.h"

namespace {

constexpr double width = 0.0005; // of what collapses

// The body needs at least one edge, since the result of min_element is dereferenced unasked. Among
// equals the first one wins.
EDGE* shortest(BODY* body) {
    std::vector<EDGE*> const edges = edges_of(body);
    return *std::min_element(edges.begin(), edges.end(), [](EDGE* a, EDGE* b) { return a->length() < b->length(); });
}

// Counts the edges the vertex itself refers to, up to the first null. That is one for each fan of
// faces once the vertex is settled, not one for each edge that meets there.
int references(VERTEX const* vertex) {
    int count = 0;
    while (vertex->edge(count)) ++count;
    return count;
}

struct collapse_case {
    char const* what;
    std::vector<QEBposition> points;
    std::vector<std::vector<int>> faces;
    // Faces, edges and vertices, in this order. Between two large faces, 8 edges and 7 vertices
    // become 7 and 6. The sliver takes its face along, and its two long sides become one edge: 3,
    // 9 and 7 become 2, 7 and 6.
    model_parts::counts left;
    // Two in the pinched sheet, whose faces shared only the short edge and afterwards touch at a
    // single point.
    int fans; // at the vertex that stays
};

TEST(Collapse, LeavesNothingWithoutExtent) {
    double const w = width;
    collapse_case const cases[] = {
        {"between two large faces",
         {{0, 0, 0}, {w, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {4, 0, 4}, {0, 0, 4}},
         {{0, 1, 2, 3, 4}, {1, 0, 6, 5, 2}},
         {2, 7, 6},
         1},
        {"across a sheet, which is pinched",
         {{0, 0, 0}, {0, w, 0}, {4, 4, 0}, {4, -4, 0}, {-4, 4, 0}, {-4, -4, 0}},
         {{0, 3, 2, 1}, {1, 4, 5, 0}},
         {2, 6, 5},
         2},
        {"the end of a sliver between two faces",
         {{0, 0, 0}, {0, w, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {0, -4, 0}, {4, -4, 0}},
         {{0, 2, 1}, {1, 2, 3, 4}, {5, 6, 2, 0}},
         {2, 7, 6},
         1},
        {"the foot of a facet in a solid",
         {{w, 0, 0}, {0, w, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {0, 0, 4}, {4, 0, 4}, {4, 4, 4}, {0, 4, 4}},
         {{0, 1, 4, 3, 2}, {0, 2, 6, 5}, {2, 3, 7, 6}, {3, 4, 8, 7}, {4, 1, 5, 8}, {5, 6, 7, 8}, {1, 0, 5}},
         {6, 12, 8},
         1}};
    for (collapse_case const& c : cases) {
        SCOPED_TRACE(c.what);
        BODY* const body = make_polyhedron(c.points, c.faces);
        double const area = area_of(body);
        // A refusal becomes a null pointer here, which the next line reports before the vertex is
        // used.
        VERTEX* const left = detail::collapse(shortest(body)).value_or(nullptr);
        ASSERT_TRUE(left);
        EXPECT_FALSE(left->dead());
        EXPECT_EQ(references(left), c.fans);
        EXPECT_EQ(model_parts(body).count(), c.left);
        // The area may change by what the short edge spanned. The facet, about 0.0007 wide and 4
        // high, holds 0.0014, well within the 0.005 allowed.
        EXPECT_NEAR(area_of(body), area, 10 * w);
        EXPECT_EQ(flawsOf(body), "");
    }
}

// Seams, rims and traces on every kind of face included.
TEST(Collapse, WhatWasSplitOffGoesBack) {
    for (sample_body const& sample : sample_bodies())
        for (std::size_t i = 0; i < edges_of(sample.make()).size(); i += 4)
            for (bool const at_end : {false, true}) {
                SCOPED_TRACE(sample.name + (", edge " + std::to_string(i)));
                // Made anew for each edge and each end, so no round sees the traces of another.
                // The index i finds its edge only if the maker gives the same order each time.
                BODY* const body = sample.make();
                EDGE* const edge = edges_of(body)[i];
                // Edges of wires have no loop, and an edge that is a point has no length by which
                // to divide below.
                if (!edge->coedge()->loop() || detail::is_point(edge)) continue;
                model_parts::counts const before = model_parts(body).count();
                QEBinterval const range = edge->param_range();
                // The width as a fraction of the length, applied to the parameter range: an edge
                // of length 4 is split at 0.000125 of its range, or at 0.999875 for the far end.
                double const share = width / edge->length(), at = range.interpolate(at_end ? 1 - share : share);
                EDGE* const rest = sg_split_edge_at_vertex(edge, detail::vertex_for(edge, at), at);
                // The split returns the piece behind the new vertex. That is the short one when
                // the split is near the end; otherwise the original edge is.
                ASSERT_TRUE(detail::collapse(at_end ? rest : edge));
                EXPECT_EQ(model_parts(body).count(), before);
                EXPECT_EQ(flawsOf(body), "");
            }
}

TEST(Collapse, APlateKeepsItsThickness) {
    // The shortest edge is the upright one of the block and the seam of the cylinder. Both span
    // the thickness, so a collapse would pull top and bottom together.
    for (BODY* body : {make_block({0, 0, 0}, {4, 4, width}), make_frustum({0, 0, 0}, {0, 0, width}, 2, 2)}) {
        std::string const before = text_of(body);
        EXPECT_FALSE(detail::collapse(shortest(body)));
        EXPECT_EQ(text_of(body), before);
    }
}

TEST(Collapse, ALoneRimTakesItsLoopAlong) {
    // The radius of the hole is 0.0005, which makes its rim about 0.003 long.
    BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 4}, width);
    FACE* const bottom = first_face(body);
    EDGE* const rim = bottom->loop()->next()->start()->edge();
    // Fetched first, because the rim is dead after the collapse. A closed edge starts and ends at
    // this vertex, so it is the one to remain.
    VERTEX* const vertex = rim->start();
    EXPECT_EQ(detail::collapse(rim), vertex);
    EXPECT_TRUE(rim->dead());
    EXPECT_EQ(bottom->loop()->next(), nullptr);
}

// Each of its edges is a point, but not the round.
TEST(Collapse, AFinelyDividedBorderKeepsItsShape) {
    constexpr int count = 200;
    // Makes 200 steps round half a circle of about 25.5 QEBresabs. Each step is 0.4 QEBresabs long
    // and vanishes on its own, but the round is 51 QEBresabs across, so collapsing them one after
    // another would add up to a visible change.
    double const radius = 0.8 * QEBresabs * count / (2.0 * std::numbers::pi);
    std::vector<QEBposition> points{{-1, -1, 0}, {1, -1, 0}};
    for (int i = 0; i <= count; ++i) {
        double const angle = std::numbers::pi * i / count;
        points.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0);
    }
    std::vector<int> border(points.size());
    std::iota(border.begin(), border.end(), 0);
    BODY* const body = make_polyhedron(points, {border});
    std::string const before = text_of(body);
    EXPECT_FALSE(
        detail::collapse_small(edges_of(body), {detail::has_no_extent, [](VERTEX const*) { return QEBresabs; }}));
    EXPECT_EQ(text_of(body), before);
}

// One vertex of a sheet with very many triangles: what is done once a vertex takes a time in proportion to them.
TEST(Collapse, AVertexMayHaveManyTriangles) {
    constexpr int count = 16000;
    std::vector<QEBposition> points{{0, 0, 1}};
    std::vector<std::vector<int>> triangles;
    for (int i = 0; i < count; ++i) {
        double const angle = 2.0 * std::numbers::pi * i / count;
        points.emplace_back(100 * std::cos(angle), 100 * std::sin(angle), 0);
        // The modulus leads the last triangle back to point 1, so the fan closes and the top has
        // exactly count edges.
        triangles.push_back({0, 1 + i, 1 + (i + 1) % count});
    }
    BODY* const body = make_polyhedron(points, triangles);
    // Relies on the first edge running from point 0, the top, to the rim. The next line confirms
    // it, as a vertex on the rim has only three edges.
    VERTEX* const top = edges_of(body).front()->start();
    ASSERT_EQ(detail::edges_at(top).size(), std::size_t(count));
    detail::settle(top);
    // From one edge the whole closed fan can be reached, so one reference is enough.
    EXPECT_EQ(references(top), 1);
}

// The sliver's neighbours meet on a tolerant edge, which gives its far end a new vertex. There the next short edge
// waits.
TEST(Collapse, TheNextOneMayHaveLostItsVertex) {
    double const w = width;
    BODY* const body = make_polyhedron(
        {{0, 0, 0}, {0, w, 0}, {4, 0, 0}, {4, 4, 1}, {0, 4, 1 - w / 4}, {0, -4, 1}, {4, -4, 1}, {4, -w, w / 4}},
        {{0, 2, 1}, {1, 2, 3, 4}, {5, 6, 7, 2, 0}});
    // Raised only after the faces were built, so the vertex no longer lies exactly where its edges
    // and planes meet.
    for (VERTEX* vertex : parts_of<VERTEX>(body, get_vertices))
        if (vertex->geometry()->coords().distance_to_point({4, 0, 0}) == 0.0)
            vertex->set_geometry(new APOINT({4, 0, 1e-5}));
    // Gathered before anything collapses: the foot of the sliver, of length w, and the edge from
    // point 7 to point 2, about 1.03 w. Collapsing one may replace a vertex of the other, so
    // vertices noted at this stage could be out of date.
    std::vector<EDGE*> small;
    for (EDGE* edge : edges_of(body))
        if (edge->length() < 2 * w) small.push_back(edge);
    ASSERT_EQ(small.size(), 2u);
    auto const is_short = [&](EDGE* edge) { return detail::is_shorter(edge, 2 * w); };
    EXPECT_TRUE(detail::collapse_small(small, {is_short, [&](VERTEX const*) { return 2 * w; }}));
    // Of 10 edges the two short ones go and the long sides of the sliver become one, which leaves
    // 7. Each collapse also costs a vertex, so 8 become 6.
    EXPECT_EQ(model_parts(body).count(), (model_parts::counts{2, 7, 6}));
}

} // namespace
