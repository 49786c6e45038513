/*
 * Tells edges and vertices something wrong, lets ko_fit_edges or the sense repairs work on the
 * body, and checks that it is sound again or that what was right has stayed. The table of faults
 * is run against two groups of bodies, one repaired by ko_fit_edges and ko_add_curves, the other
 * by the repairs of trace directions and senses. Damage is done in place, so each combination
 * starts from a newly made body, and edges are found again by their index. Further tests cover
 * edges from a vertex to itself and the cost of a hopeless search.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string_view>
#include <vector>

#include "cleanup/loops/ko_settlesenses.h"
#include "cleanup/tolerances/VORNTolmEntityTolerizer.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "model/walks.h"
#include "platform/kernel/bspline/search_limit.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/support/body_variants.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/everywhere.h"
#include "tests/support/random_parts.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/stray_geometry.h"
#include "tests/support/structure.h"

namespace {

// Returns the first edge on an ellipse, or null where there is none. Callers here pass the result
// on unchecked, so their bodies need a round edge.
EDGE* arcOf(BODY* body) {
    for (EDGE* const edge : found<EDGE>(body))
        if (is_ellipse(detail::curve_of(edge))) return edge;
    return nullptr;
}

BODY* bentPlateOfSplines() { return ofSplines(make_plate({{0, 0, 0.2}, {20, 0}, {22, 10, -0.3}, {0, 10}}, 5)); }

// Vertices of fillets lie a little beside their curves. Of a short arc that is a large share.
TEST(FitEdgesTest, ShortArcsBesideTheirVerticesStay) {
    BODY* const body = make_plate({{0, 0}, {20, 0, 0.41421356}, {22, 2}, {22, 10}, {0, 10}}, 5);
    EDGE* const arc = make_short_start(arcOf(body), 0.02);
    // The pointer is compared, so even an equal curve in place of this one would count as a
    // change. The vertex moves by about 0.0022, more than a tenth of the 0.02 asked for as the
    // arc's short length.
    CURVE const* const before = arc->geometry();
    move_vertex(arc, {1e-3, 2e-3, 0});
    ko_fit_edges(body);
    EXPECT_EQ(arc->geometry(), before);
}

TEST(FitEdgesTest, AVertexStandsWhereItsEdgesMeet) {
    QEBvector const aside(0.3, 0.2, 0.7);
    struct {
        char const* name;
        // These are plain function pointers, so the lambdas can't capture anything and get the
        // shift as an argument.
        void (*damage)(EDGE*, QEBvector const& aside);
        // Zero means that the corner is back where it was. A vertex that is just rounded, here by
        // about 0.0008, is to stay where the damage put it.
        QEBvector moved; // where the corner stands afterwards
    } const cases[] = {
        {"vertex elsewhere", [](EDGE* edge, QEBvector const& aside) { move_vertex(edge, aside); }, {0, 0, 0}},
        {"vertex rounded", [](EDGE* edge, QEBvector const& aside) { move_vertex(edge, 1e-3 * aside); }, 1e-3 * aside},
        {"one of its edges elsewhere", [](EDGE* edge, QEBvector const& aside) { move_curve(edge, aside); }, {0, 0, 0}},
        {"all its edges elsewhere",
         [](EDGE* edge, QEBvector const& aside) {
             // The curves at this corner move together and still meet, but away from the vertex
             // and the faces. The vertex has to hold its place against them.
             for (EDGE* const each : detail::edges_at(edge->start())) move_curve(each, aside);
         },
         {0, 0, 0}},
    };
    for (auto const& each : cases) {
        SCOPED_TRACE(each.name);
        BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
        EDGE* const edge = straightEdge(body);
        QEBposition const corner = edge->start_position();
        each.damage(edge, aside);
        ko_fit_edges(body);
        EXPECT_LT(edge->start_position().distance_to_point(corner + each.moved), 1e-9);
        // A rounded vertex stays beside its edges, so the body isn't asked to be flawless in that
        // case.
        if (each.moved.len() == 0) {
            EXPECT_EQ(flawsOf(body), "");
        }
    }
}

// Two alone may both be told wrongly.
TEST(FitEdgesTest, AVertexBetweenTwoEdgesStays) {
    // A single face gives each corner just two edges, one fewer than at the corner of a block.
    BODY* const body = make_polyhedron({{0, 0, 0}, {4, 0, 0}, {4, 5, 0}, {0, 5, 0}}, {{0, 1, 2, 3}});
    EDGE* const edge = straightEdge(body);
    QEBposition const corner = edge->start_position();
    move_vertex(edge, {0.3, 0.2, 0});
    ko_fit_edges(body);
    // The shift is about 0.36 long. A vertex that had been drawn back to its corner would be at
    // distance 0 and fail here.
    EXPECT_GT(edge->start_position().distance_to_point(corner), 0.3);
}

// No other curve would lead to it any better.
TEST(FitEdgesTest, EdgesAtAVertexWithoutAPointStayAsTheyAre) {
    // The corners are counted on a body of their own. Each round then makes another one, so that a
    // single vertex lacks its point at a time.
    int const corners = found(api_get_vertices, bentPlateOfSplines()).count();
    for (int i = 0; i < corners; ++i) {
        SCOPED_TRACE(i);
        BODY* const body = bentPlateOfSplines();
        double const area = areaOf(body), volume = volumeOf(body);
        static_cast<VERTEX*>(found(api_get_vertices, body)[i])->set_geometry(nullptr);
        ko_fit_edges(body);
        EXPECT_NEAR(areaOf(body), area, 1e-6 * area);
        EXPECT_NEAR(volumeOf(body), volume, 1e-6 * volume);
    }
}

// Which way a whole rim runs, its vertex doesn't tell.
void turnSide(EDGE const* edge, COEDGE* side) {
    // The sense is 0 or 1, and taking it from 1 swaps the two. An edge that starts and ends at one
    // vertex is left as it is, and the tests then run on an undamaged body.
    if (edge->start() != edge->end()) side->set_sense(1 - side->sense());
}

// The shift follows the length, at about 0.19 of it: an edge 10 long moves by 1.9. The curve has
// to be there still, as the length comes from it.
void moveAway(EDGE* edge) { move_curve(edge, 0.1 * edge->length() * QEBvector(1.3, 1.2, 0.7)); }

void removeTraces(EDGE* edge) {
    for (COEDGE* const side : detail::ring(edge)) side->set_geometry(nullptr);
}

// From end to end, but within one of its faces alone, where its trace follows it.
void bend(EDGE* edge) {
    if (!is_straight(detail::curve_of(edge)) || edge->length() < 6.0) return; // a short one hardly leaves a round face
    // The edge becomes half a circle about its own middle, standing in the plane of the first
    // face: an edge 10 long gets a radius of 5. Start and end stay where they were, so the
    // vertices give no hint.
    QEBposition const start = edge->start_position(), middle = start + 0.5 * (edge->end_position() - start);
    surface const* const ground = detail::surface_of(edge->coedge());
    edge->set_geometry(make_curve(ellipse(middle, ground->unit_normal(ground->param(middle)), start - middle, 1.0)));
    // The new curve must be set first, since the trace is made from it. The side beyond keeps its
    // old trace and no longer agrees with the curve.
    if (edge->coedge()->geometry()) ko_renew_pcurve(edge->coedge());
}

// Of the next edge in the loop.
void takeForeignTraces(EDGE* edge) {
    // The equation goes into a new PCURVE, so the neighbour keeps its own. Where the neighbour has
    // no trace, the side stays as it is.
    for (COEDGE* const side : detail::ring(edge))
        if (PCURVE const* const trace = side->next()->geometry()) side->set_geometry(new PCURVE(trace->equation()));
}

// What an edge is told wrongly, or not at all, while all round it is right.
struct {
    char const* name;
    // The damage is confined to one edge and its sides. Neither vertices nor neighbours change, so
    // they remain as witnesses for the repair.
    void (*damage)(EDGE*);
} const faults[] = {
    {"side turned", [](EDGE* edge) { turnSide(edge, edge->coedge()); }},
    {"side beyond turned", [](EDGE* edge) { turnSide(edge, edge->coedge()->partner()); }},
    {"curve elsewhere", moveAway},
    {"curve and traces elsewhere", [](EDGE* edge) { moveAway(edge), removeTraces(edge); }},
    {"curve bent", bend},
    {"curve elsewhere and traces of another edge", [](EDGE* edge) { moveAway(edge), takeForeignTraces(edge); }},
    {"without curve", [](EDGE* edge) { edge->set_geometry(nullptr); }},
    {"without curve and with traces of another edge",
     [](EDGE* edge) { edge->set_geometry(nullptr), takeForeignTraces(edge); }},
    {"without traces", removeTraces},
    {"without curve and traces", [](EDGE* edge) { edge->set_geometry(nullptr), removeTraces(edge); }},
};

TEST(FitEdgesTest, WhatOneEdgeIsToldWronglyComesBack) {
    sample_body const bodies[] = {
        {"plate with a round corner",
         [] {
             return make_plate({{0, 0}, {20, 0, 0.41421356}, {22, 2}, {22, 10}, {0, 10}}, 5);
         }},
        {"drilled block",
         [] {
             return make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
         }},
        {"block whose hole has two arcs",
         [] {
             BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
             // Cutting one rim of the hole gives it arcs with two different ends, which can be
             // turned, unlike a whole rim.
             make_cut(arcOf(body));
             return body;
         }},
        {"plate of splines",
         [] {
             return ofSplines(make_plate({{0, 0}, {20, 0, 0.41421356}, {22, 2}, {22, 10}, {0, 10}}, 5));
         }},
    };
    for (sample_body const& sample : bodies)
        for (auto const& [name, damage] : faults) {
            // Count and measures come from bodies that are not damaged. As edges are picked by
            // index, make has to list them in the same order at each call.
            int const count = edgesOf(sample.make()).count();
            double const area = areaOf(sample.make()), volume = volumeOf(sample.make());
            for (int i = 0; i < count; ++i) {
                SCOPED_TRACE(testing::Message() << sample.name << ", edge " << i << ", " << name);
                BODY* const body = sample.make();
                auto* const edge = static_cast<EDGE*>(edgesOf(body)[i]);
                damage(edge);
                ko_fit_edges(body);
                // The fit comes first, and an edge that has no curve after it gets one here.
                ko_add_curves(edgesOf(body));
                EXPECT_EQ(flawsOf(body), "");
                EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
                EXPECT_NEAR(volumeOf(body), volume, 1e-4 * volume);
            }
        }
}

// Round faces meet along rims and crossing branches, and only all together tell which way these lead.
TEST(FitEdgesTest, WhatAnEdgeOfRoundFacesIsToldWronglyComesBack) {
    struct {
        char const* kind;
        unsigned seed;
    } const parts[] = {{"ball", 4}, {"ring", 0}, {"ring", 3}, {"crossing", 0}, {"flattened ball", 4}};
    // The two tables are joined because the search below goes over a single range. It uses what it
    // finds without a check, so each kind named above must be in one of them.
    std::vector<random_kind> kinds = random_kinds();
    kinds.insert(kinds.end(), free_form_kinds().begin(), free_form_kinds().end());
    for (auto const& [kind, seed] : parts)
        for (auto const& [name, damage] : faults) {
            auto const make = std::ranges::find(kinds, std::string_view(kind), &random_kind::name)->make;
            int const count = edgesOf(make(seed).body).count();
            for (int i = 0; i < count; ++i) {
                SCOPED_TRACE(testing::Message() << kind << ' ' << seed << ", edge " << i << ", " << name);
                random_part const part = make(seed);
                damage(static_cast<EDGE*>(edgesOf(part.body)[i]));
                // The traces are put right before the senses are settled, and the senses are
                // settled over all faces at once, since a rim alone doesn't tell its direction.
                VORNTolmEntityTolerizer::FixPcurveDirectionErrors(part.body);
                ko_settle_senses(found(api_get_faces, part.body));
                EXPECT_EQ(flawsOf(part.body), "");
                EXPECT_NEAR(areaOf(part.body), part.area, 1e-4 * part.area);
                EXPECT_NEAR(volumeOf(part.body), part.volume, 1e-4 * part.volume);
            }
        }
}

// A plane cuts a tube along two lines, and either lies on both faces.
TEST(FitEdgesTest, AnEdgeThatIsToldTheOtherLineOfItsFacesComesBack) {
    BODY* const body = make_plate({{0, 0, 0.6}, {10, 0}}, 5);
    double const area = areaOf(body);
    std::vector<EDGE*> uprights;
    for (EDGE* const edge : found<EDGE>(body))
        if (edge->start_position().z != edge->end_position().z) uprights.push_back(edge);
    ASSERT_EQ(uprights.size(), 2u);
    // The borrowed line lies on both faces, so a test against the faces finds nothing wrong. Just
    // the vertices show that it belongs to the other edge.
    uprights[0]->set_geometry(make_curve(*detail::curve_of(uprights[1])));
    ko_fit_edges(body);
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(areaOf(body), area, 1e-6 * area);
}

// The planes meet along a line, which leads from no vertex to itself.
TEST(FitEdgesTest, BetweenPlanesAnEdgeFromAVertexToItselfIsAPoint) {
    BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
    make_closed_line(straightEdge(body), 1e-3)->set_geometry(nullptr);
    ko_fit_edges(body);
    // A block has 12 edges, so the added one has to be gone.
    EXPECT_EQ(edgesOf(body).count(), 12);
    EXPECT_EQ(flawsOf(body), "");
}

TEST(FitEdgesTest, OnTheBorderOfASheetAnEdgeFromAVertexToItselfStays) {
    BODY* const body = make_polyhedron({{0, 0, 0}, {4, 0, 0}, {4, 5, 0}, {0, 5, 0}}, {{0, 1, 2, 3}});
    make_closed_line(straightEdge(body), 1e-3)->set_geometry(nullptr);
    ko_fit_edges(body);
    // Four sides and the added edge make five. A border has no second plane that could show the
    // edge to be a mere point.
    EXPECT_EQ(edgesOf(body).count(), 5);
}

TEST(FitEdgesTest, AnEdgeFromAVertexToItselfTakesNoOpenCurve) {
    BODY* const body = make_plate({{0, 0}, {20, 0, 0.41421356}, {22, 2}, {22, 10}, {0, 10}}, 5);
    for (EDGE* const upright : found<EDGE>(body)) {
        // The heights are compared before the edge is changed, as an edge from a vertex to itself
        // has no difference in height left.
        if (std::abs(upright->start_position().z - upright->end_position().z) < 1.0) continue;
        make_closed_line(upright, 1e-3)->set_geometry(nullptr);
        EXPECT_FALSE(AddCurveToEdge(upright));
    }
}

// As where edges and faces came in different units.
TEST(FitEdgesTest, EdgesThatLieElsewhereCostNoLongSearch) {
    BODY* const body = ofSplines(make_frustum({0, 0, 0}, {0, 0, 5}, 3, 2));
    // Curves and vertices move alike, by about 495, so they still fit each other but are far from
    // every face of a body a few units in size.
    QEBvector const away(150, 250, 400);
    for (EDGE* const edge : found<EDGE>(body)) move_curve(edge, away);
    for (VERTEX* const vertex : found<VERTEX>(body))
        vertex->geometry()->set_coords(vertex->geometry()->coords() + away);
    // Counting starts after the damage. More than 900 of 1000 must be left, so the fit may use
    // fewer than 100.
    detail::search_limit const seen(1000);
    ko_fit_edges(body);
    EXPECT_GT(seen.left(), 900);
}

} // namespace
