#include <gtest/gtest.h>

#include <cmath>

#include "cleanup/tolerances/edge_repairs.h"
#include "model/walks.h"
#include "platform/kernel/bspline/search_limit.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/support/body_variants.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/everywhere.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/stray_geometry.h"
#include "tests/support/structure.h"

namespace {

EDGE* arcOf(BODY* body) {
    for (EDGE* const edge : found<EDGE>(body))
        if (is_ellipse(detail::curve_of(edge))) return edge;
    return nullptr;
}

// Vertices of fillets lie a little beside their curves. Of a short arc that is a large share.
TEST(FitEdgesTest, ShortArcsBesideTheirVerticesStay) {
    BODY* const body = make_plate({{0, 0}, {20, 0, 0.41421356}, {22, 2}, {22, 10}, {0, 10}}, 5);
    EDGE* const arc = make_short_start(arcOf(body), 0.02);
    CURVE const* const before = arc->geometry();
    move_vertex(arc, {1e-3, 2e-3, 0});
    ko_fit_edges(body);
    EXPECT_EQ(arc->geometry(), before);
}

TEST(FitEdgesTest, AVertexStandsWhereItsEdgesMeet) {
    struct {
        char const* name;
        void (*damage)(EDGE*, QEBvector const& aside);
        bool comesBack;
    } const cases[] = {
        {"vertex elsewhere", [](EDGE* edge, QEBvector const& aside) { move_vertex(edge, aside); }, true},
        {"one of its edges elsewhere", [](EDGE* edge, QEBvector const& aside) { move_curve(edge, aside); }, false},
    };
    for (auto const& each : cases) {
        SCOPED_TRACE(each.name);
        BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
        EDGE* const edge = straightEdge(body);
        QEBposition const corner = edge->start_position();
        QEBvector const aside(0.3, 0.2, 0.7);
        each.damage(edge, aside);
        ko_fit_edges(body);
        EXPECT_LT(edge->start_position().distance_to_point(corner), 1e-9);
        if (each.comesBack) {
            EXPECT_EQ(flawsOf(body), "");
        }
    }
}

// Which way a whole rim runs, its vertex doesn't tell.
void turnSide(EDGE const* edge, COEDGE* side) {
    if (edge->start() != edge->end()) side->set_sense(1 - side->sense());
}

// One edge of a body is told wrongly, and all round it says so.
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
        {"plate of splines",
         [] {
             return ofSplines(make_plate({{0, 0}, {20, 0, 0.41421356}, {22, 2}, {22, 10}, {0, 10}}, 5));
         }},
    };
    struct {
        char const* name;
        void (*damage)(EDGE*);
    } const faults[] = {
        {"side turned", [](EDGE* edge) { turnSide(edge, edge->coedge()); }},
        {"side beyond turned", [](EDGE* edge) { turnSide(edge, edge->coedge()->partner()); }},
        {"curve elsewhere",
         [](EDGE* edge) {
             move_curve(edge, {1.3, 1.2, 0.7});
         }},
        {"curve and traces elsewhere",
         [](EDGE* edge) {
             move_curve(edge, {1.3, 1.2, 0.7});
             for (COEDGE* const side : detail::ring(edge)) side->set_geometry(nullptr);
         }},
        {"without curve", [](EDGE* edge) { edge->set_geometry(nullptr); }},
        {"without traces",
         [](EDGE* edge) {
             for (COEDGE* const side : detail::ring(edge)) side->set_geometry(nullptr);
         }},
    };
    for (auto const& sample : bodies)
        for (auto const& [name, damage] : faults) {
            int const count = edgesOf(sample.make()).count();
            double const area = areaOf(sample.make()), volume = volumeOf(sample.make());
            for (int i = 0; i < count; ++i) {
                SCOPED_TRACE(testing::Message() << sample.name << ", edge " << i << ", " << name);
                BODY* const body = sample.make();
                auto* const edge = static_cast<EDGE*>(edgesOf(body)[i]);
                damage(edge);
                ko_fit_edges(body);
                ko_add_curves(edgesOf(body));
                EXPECT_EQ(flawsOf(body), "");
                EXPECT_NEAR(areaOf(body), area, 1e-4 * area);
                EXPECT_NEAR(volumeOf(body), volume, 1e-4 * volume);
            }
        }
}

// The planes meet along a line, which leads from no vertex to itself.
TEST(FitEdgesTest, BetweenPlanesAnEdgeFromAVertexToItselfIsAPoint) {
    BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
    make_closed_line(straightEdge(body), 1e-3)->set_geometry(nullptr);
    ko_fit_edges(body);
    EXPECT_EQ(edgesOf(body).count(), 12);
    EXPECT_EQ(flawsOf(body), "");
}

TEST(FitEdgesTest, AnEdgeFromAVertexToItselfTakesNoOpenCurve) {
    BODY* const body = make_plate({{0, 0}, {20, 0, 0.41421356}, {22, 2}, {22, 10}, {0, 10}}, 5);
    for (EDGE* const upright : found<EDGE>(body)) {
        if (std::abs(upright->start_position().z - upright->end_position().z) < 1.0) continue;
        make_closed_line(upright, 1e-3)->set_geometry(nullptr);
        EXPECT_FALSE(AddCurveToEdge(upright));
    }
}

// As where edges and faces came in different units.
TEST(FitEdgesTest, EdgesThatLieElsewhereCostNoLongSearch) {
    BODY* const body = ofSplines(make_frustum({0, 0, 0}, {0, 0, 5}, 3, 2));
    QEBvector const away(150, 250, 400);
    for (EDGE* const edge : found<EDGE>(body)) move_curve(edge, away);
    for (VERTEX* const vertex : found<VERTEX>(body))
        vertex->geometry()->set_coords(vertex->geometry()->coords() + away);
    detail::search_limit const seen(1000);
    ko_fit_edges(body);
    EXPECT_GT(seen.left(), 900);
}

} // namespace
