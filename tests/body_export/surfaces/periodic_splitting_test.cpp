/*
 * Checks how faces and edges that run all the way round are cut, so that none of them closes on
 * itself. SplitPeriodicSplineFaces cuts closed spline faces alone; splitPeriodics also halves
 * analytic faces and closed edges, once SplitPeriodicPreProcess is set; bspline cuts on its way to
 * splines. Most tests set the options first, build a body, run one of these calls and then ask for
 * soundness and an unchanged area or volume. Options have to be set before the call, which reads
 * them from Ko_OptionDoc.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "model/ko_bodytag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/healing/saw.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/everywhere.h"
#include "tests/support/real_parts.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/structure.h"

namespace {

class PeriodicSplittingTest : public DefaultOptionsTest {};

TEST_F(PeriodicSplittingTest, CutsClosedSplineFacesAlone) {
    // Looking for small edges must not change the outcome for the plain samples, so both settings
    // face the same expectations.
    for (bool const careful : {false, true}) {
        Ko_OptionDoc::ChkForSmallEdges->SetValue(careful);
        forEachBody(sample_bodies(), [](BODY* body) {
            bool isClosed = false;
            Ko_BodyTag* const view = Ko_BodyTag::of(body);
            for (ENTITY* const face : found(api_get_faces, body)) {
                surface const* const shape = detail::surface_of(static_cast<FACE*>(face));
                // Only splines count here. A body whose closed faces are all analytic has to come
                // through with its text unchanged.
                isClosed |= is_spline(shape) && (shape->closed_u() || shape->closed_v());
            }
            double const area = areaOf(body);
            int const count = view->getFaces().count();
            std::string const before = text_of(body);
            view->SplitPeriodicSplineFaces();
            if (!isClosed) {
                EXPECT_EQ(text_of(body), before);
                return;
            }
            EXPECT_GT(view->getFaces().count(), count);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), area, 1e-5 * area);
            std::string const once = text_of(body);
            // A second run finds nothing left to cut: the halves must not be taken for closed
            // faces again.
            view->SplitPeriodicSplineFaces();
            EXPECT_EQ(text_of(body), once);
        });
    }
}

// The edge round the tube gets a vertex as far as this from where the first cut would meet it.
int facesAfterCut(double distance, bool careful) {
    Ko_OptionDoc::ChkForSmallEdges->SetValue(careful);
    BODY* const body = make_spun();
    surface const& tube = *detail::surface_of(first_face(body));
    EXPECT_TRUE(tube.closed_v());
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (!edge->closed()) continue;
        // The first cut is expected at the middle of the v range. Where it meets the edge follows
        // from the u of the edge's start and that middle v.
        QEBposition const crossing =
            tube.eval_position({tube.param(edge->start_position()).u, tube.param_range_v().mid_pt()});
        double const place = detail::nearest_on_edge(edge, crossing).edge_param;
        // The edge's parameter need not measure length, so its speed is taken from a step of 1e-4.
        // At a speed of 2, a distance of 0.1 is a step of 0.05 in the parameter.
        double const speed = (edge->position_at(place + 1e-4) - edge->position_at(place)).len() / 1e-4;
        double const at = place + distance / speed;
        sg_split_edge_at_vertex(edge, detail::vertex_for(edge, at), at);
        // One edge with an added vertex is enough, and the split has changed the edges of the body
        // that the loop goes over.
        break;
    }
    Ko_BodyTag::of(body)->SplitPeriodicSplineFaces();
    EXPECT_EQ(flawsOf(body), "");
    return Ko_BodyTag::of(body)->getFaces().count();
}

TEST_F(PeriodicSplittingTest, LeavesNoTinyEdgesWhereAskedToBeCareful) {
    // A vertex 0.1 away is far enough to leave an ordinary edge, so this count is the measure for
    // the others.
    int const apart = facesAfterCut(0.1, true);
    EXPECT_EQ(facesAfterCut(0.0, true), apart);
    // Here a cut would leave an edge only 5e-5 long. With the option on, that cut is left out and
    // there is one face less; with it off, the tiny edge is accepted and the count is the usual
    // one.
    EXPECT_EQ(facesAfterCut(5e-5, true), apart - 1);
    EXPECT_EQ(facesAfterCut(5e-5, false), apart);
}

// What formats without periodic geometry can take.
void expectNothingCloses(BODY* body) {
    for (ENTITY* const edge : edgesOf(body)) {
        if (!static_cast<EDGE*>(edge)->coedge()->loop()) continue; // of a wire
        // The vertices are compared as objects: an edge that closes has one and the same at both
        // ends.
        EXPECT_NE(static_cast<EDGE*>(edge)->start(), static_cast<EDGE*>(edge)->end());
    }
    for (ENTITY* const face : found(api_get_faces, body)) {
        QEBpar_box box;
        surface const& shape = *detail::surface_of(static_cast<FACE*>(face));
        // The box of a face in parameter space shows whether it still goes all the way round. Half
        // a cylinder covers pi out of a period of 2 pi and passes, the whole one does not.
        EXPECT_TRUE(sg_get_face_par_box(static_cast<FACE*>(face), box));
        EXPECT_FALSE(detail::covers_turn(box.u_range(), detail::periods_of(shape).du));
        EXPECT_FALSE(detail::covers_turn(box.v_range(), detail::periods_of(shape).dv));
    }
}

TEST_F(PeriodicSplittingTest, PreparesBodiesOnRequest) {
    for (char const* const target : {"none", "periodic", "pell"}) {
        SCOPED_TRACE(target);
        bool const isWanted = target[0] == 'p';
        Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(isWanted);
        // The second and third letters tell the two targets with a p apart: "pell" has e and l,
        // "periodic" has e and r. "none" fails at its first letter already, so both options are
        // off.
        Ko_OptionDoc::PreprocessBodyPreProcessPell->SetValue(target[1] == 'e' && target[2] == 'l');
        auto const check = [&](BODY* body) {
            double const area = areaOf(body), volume = volumeOf(body);
            std::string const before = text_of(body);
            Ko_BodyTag::of(body)->splitPeriodics();
            // Without the option the call has to leave the body alone, to the last letter of its
            // text.
            if (!isWanted) {
                EXPECT_EQ(text_of(body), before);
                return;
            }
            expectNothingCloses(body);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), area, 1e-5 * area);
            EXPECT_NEAR(volumeOf(body), volume, 1e-5 * std::abs(volume));
        };
        everywhere(check);
    }
}

// The cut through the far side has to end at the vertex, though its own line ends at the pole.
TEST_F(PeriodicSplittingTest, VerticesMayLieBesideAPole) {
    Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(true);
    BODY* const ball = make_sphere({0, 0, 0}, 10);
    for (ENTITY* const vertex : found(api_get_vertices, ball)) {
        APOINT* const point = static_cast<VERTEX*>(vertex)->geometry();
        // Each vertex moves outwards by 0.001 along each axis, which puts it about 0.0017 from its
        // pole. The sign of z keeps the two moves alike at top and bottom.
        point->set_coords(point->coords() + QEBvector(0.001, 0.001, point->coords().z > 0 ? 0.001 : -0.001));
    }
    ENTITY_LIST wrong, tolerant;
    ENTITY* worst = nullptr;
    double error = 0;
    check_outcome(api_check_vertex_errors(found(api_get_vertices, ball), wrong, worst, error, QEBresabs, 0, tolerant));
    Ko_BodyTag::of(ball)->splitPeriodics();
    EXPECT_EQ(found(api_get_faces, ball).count(), 2);
    // Two halves, and still just the two moved vertices: a cut that ended at the true pole would
    // have added another one there.
    EXPECT_EQ(found(api_get_vertices, ball).count(), 2);
    EXPECT_NEAR(areaOf(ball), 400 * std::numbers::pi, 0.1);
}

// As files with few digits tell it: the surfaces begin a hair beside the edges that run there.
TEST_F(PeriodicSplittingTest, NoHairIsLeftBesideASeam) {
    Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(true);
    outline const pin{{0, 0}, {10, 0}, {10, 20}, {8, 25, 0.1}, {8, 30, std::tan(std::numbers::pi / 8)}, {0, 38}};
    // The expected area is computed from the outline, so it doesn't depend on the turned surfaces
    // below.
    measures const expected = turned_measures(pin);
    for (bool const asSplines : {false, true})
        for (double const angle : {0.0, 1e-6, -1e-5, 1e-4, -3e-4}) {
            SCOPED_TRACE(testing::Message() << angle << (asSplines ? ", splines" : ""));
            BODY* const body = make_turned(pin);
            // Only the surfaces turn, while the edges stay. Turning about their own axis leaves
            // the shapes as they were and merely shifts where their parameters begin: 3e-4 at a
            // radius of 10 is 0.003 along the wall.
            for (FACE* const face : found<FACE>(body))
                *face->geometry()->change_equation() *= rotation_transf(angle, {0, 0, 0}, {0, 0, 1});
            if (asSplines)
                Ko_BodyTag::of(body)->bspline(true, true);
            else
                Ko_BodyTag::of(body)->splitPeriodics();
            // The six points of the outline make five pieces. The first, from (0, 0) to (10, 0),
            // is the flat end; the other four are walls, and 4 * 2 + 1 = 9. A sliver beside a seam
            // would show as a further face.
            EXPECT_EQ(Ko_BodyTag::of(body)->getFaces().count(), 9); // two halves of each wall, and the flat end
            EXPECT_NEAR(areaOf(body), expected.area, 1e-5 * expected.area);
            EXPECT_EQ(flawsOf(body), "");
        }
}

TEST_F(PeriodicSplittingTest, ClosedEdgesOfPlaneFacesAreHalvedToo) {
    Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(true);
    // The plane has no period, so the only thing that closes here is the circle with its single
    // vertex. It has to become two edges although no face is cut.
    FACE* const disc = make_face(plane({0, 0, 0}, {0, 0, 1}), {{{make_circle({0, 0, 0}, {0, 0, 1}, {3, 0, 0}), 0}}});
    disc->set_sides(1);
    BODY* const body = make_body({disc});
    Ko_BodyTag::of(body)->splitPeriodics();
    expectNothingCloses(body);
    EXPECT_EQ(edgesOf(body).count(), 2);
    EXPECT_EQ(flawsOf(body), "");
}

// Where a spline closes, and not where it says so: a tube that calls itself a ring was cut across.
TEST_F(PeriodicSplittingTest, SplinesAreSplitWhereTheyClose) {
    Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(true);
    // The three marks say different things about one and the same cylinder, and the result has to
    // be the same for all of them.
    for (int const form : {bs_open, bs_closed, bs_periodic}) {
        BODY* const tube = ofSplines(make_frustum({1, 2, 3}, {0, 0, 5}, 2, 2));
        markSurfaces(tube, form);
        Ko_BodyTag::of(tube)->splitPeriodics();
        // Two halves of the wall and two flat ends. A cut across the length would give more.
        EXPECT_EQ(Ko_BodyTag::of(tube)->getFaces().count(), 4);
        EXPECT_NEAR(volumeOf(tube), 20 * std::numbers::pi, 1e-3);
        EXPECT_EQ(flawsOf(tube), "");
    }
}

// Also where the conversion splits them by itself.
TEST_F(PeriodicSplittingTest, SplinesThatLoseTheirWeightsAreSplitWhereTheyClose) {
    Ko_OptionDoc::ConicAsNUBS->SetValue(true);
    BODY* const body = ofSplines(make_frustum({0, 0, 0}, {0, 0, 6}, 2, 0));
    markSurfaces(body, bs_periodic);
    Ko_BodyTag::of(body)->bspline(true, true);
    // A cone of radius 2 and height 6, whose volume is pi * 4 * 6 / 3 = 8 pi. The conversion has
    // to split it correctly although its surfaces are all marked as periodic.
    EXPECT_NEAR(volumeOf(body), 8 * std::numbers::pi, 1e-3);
    EXPECT_EQ(flawsOf(body), "");
}

// Also the rim of a cap, of which no cut comes near.
TEST_F(PeriodicSplittingTest, ARimThatTouchesAPoleEndsThere) {
    Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(true);
    double const lean = 0.3;
    QEBunit_vector const way(0, std::sin(lean), std::cos(lean));
    // The circle lies on the ball, as its centre is 3 cos(0.3) = 2.866 from the middle and its
    // radius is 3 sin(0.3) = 0.887. Its axis leans by the same 0.3 from z, so it passes exactly
    // through the pole (0, 0, 3), but it starts elsewhere.
    EDGE* const rim = make_circle(QEBposition(0, 0, 0) + 3 * std::cos(lean) * way, way, {3 * std::sin(lean), 0, 0});
    BODY* const body = make_body({make_face(sphere({0, 0, 0}, 3), {{{rim, 0}}})});
    Ko_BodyTag::of(body)->splitPeriodics();
    EXPECT_EQ(flawsOf(body), "");
    // The rim had no vertex at the pole before, so one found there came from the call.
    EXPECT_TRUE(std::ranges::any_of(entries_of(found(api_get_vertices, body)), [](ENTITY* vertex) {
        return static_cast<VERTEX*>(vertex)->geometry()->coords().distance_to_point({0, 0, 3}) < 1e-6;
    }));
}

// Half a ball: the circle round it leads over both poles.
TEST_F(PeriodicSplittingTest, EdgesEndAtPoles) {
    Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(true);
    surface const& ball = *first_face(make_sphere({0, 0, 0}, 3))->geometry()->equation();
    // Holds the net until the spline takes it over by release(), so that it has one owner at any
    // time.
    std::unique_ptr<bs3_surf_def> net(bs3_surface_make_sur(ball, QEBbox({0, -3, -3}, {3, 3, 3}), 1e-6));
    FACE* const half = make_face(spline(net.release()),
                                 {{{make_circle({0, 0, 0}, {1, 0, 0}, {0, std::sqrt(4.5), std::sqrt(4.5)}), 0}}});
    half->set_sides(1);
    BODY* const body = make_body({half});
    Ko_BodyTag::of(body)->splitPeriodics();
    // Half of 4 pi * 9.
    EXPECT_NEAR(areaOf(body), 18 * std::numbers::pi, 1e-3);
    EXPECT_EQ(flawsOf(body), "");
    // The circle starts at 45 degrees, halfway between equator and pole, so neither pole had a
    // vertex to begin with.
    for (double const z : {-3, 3}) {
        bool isThere = false;
        for (ENTITY* const vertex : found(api_get_vertices, body))
            isThere |= static_cast<VERTEX*>(vertex)->geometry()->coords().distance_to_point({0, 0, z}) < 1e-6;
        EXPECT_TRUE(isThere);
    }
}

// A saw blade, a wire whose curvature jumps once, and a skin from pole to pole.
TEST_F(PeriodicSplittingTest, OnlyPellWantsSmoothEdgesAndHalvedSkins) {
    Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(true);
    QEBposition const poles[] = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 2}, {0, 0, 3}, {3, 0, 5}};
    // A cubic with a double knot at 1: there it keeps its tangent but not its second derivative,
    // and that is the one jump in curvature. Six poles and degree 3 need these ten knots.
    double const knots[] = {0, 0, 0, 0, 1, 1, 2, 2, 2, 2};
    for (bool const isForPell : {false, true}) {
        Ko_OptionDoc::PreprocessBodyPreProcessPell->SetValue(isForPell);
        // All three bodies are made anew for each setting, because splitting changes them.
        Saw const saw(2);
        BODY* const bend =
            wireOf(intcurve(bs3_curve_from_ctrlpts(3, 0, 0, 0, 6, poles, nullptr, 0, 10, knots, 0), 0.0));
        spline const skin(
            new skin_spl_sur(bs3_surface_make_sur(sphere({1, 2, 3}, 4), QEBbox({-9, -9, -9}, {9, 9, 9}), 1e-5), 1e-5));
        BODY* const ball = make_sheet(skin, skin.param_range());
        for (BODY* const body : {saw.body, bend, ball}) {
            Ko_BodyTag::of(body)->splitPeriodics();
            EXPECT_EQ(flawsOf(body), "");
        }
        // The wanted numbers show what Pell adds: the blade's edges are cut at their corners, the
        // wire once at its jump, and the two halves of the skin once more each. Without it the
        // wire is left whole, as it doesn't close.
        EXPECT_EQ(edgesOf(saw.body).count(), isForPell ? 6 : 3);
        EXPECT_EQ(edgesOf(bend).count(), isForPell ? 2 : 1);
        EXPECT_EQ(Ko_BodyTag::of(ball)->getFaces().count(), isForPell ? 4 : 2);
    }
}

// A straight trace that runs at its coedge's pace, over another range.
PCURVE* traceOver(COEDGE* coedge, QEBinterval const& over) {
    QEBinterval const range = coedge->param_range();
    pcurve const trace = coedge->geometry()->equation();
    QEBpar_pos const from = trace.eval_position(range.low()), to = trace.eval_position(range.high());
    auto const at = [&](double t) {
        // Goes below 0 and above 1 where the new range is longer, and lerp then runs on along the
        // same line. Over [-0.5, 1.5] on [0, 1] the shares are -0.5 and 1.5, so each parameter
        // that both traces have gives the same point.
        double const share = (t - range.low()) / range.length();
        return QEBpar_pos(std::lerp(from.u, to.u, share), std::lerp(from.v, to.v, share));
    };
    return detail::straight_pcurve(*detail::surface_of(coedge), at(over.low()), at(over.high()), over);
}

TEST_F(PeriodicSplittingTest, TracesEndWhereTheirEdgesDo) {
    Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(true);
    // A trace that stays keeps its PCURVE object. The other two fates both end in a new one that
    // covers exactly the edge's range.
    enum fate { stays, isCut, isMadeAnew };
    struct {
        QEBinterval over; // in the edge's direction; the edge's own range is [0, 1]
        bool isTolerant;
        fate expected;
    } const cases[] = {{{-0.5, 1.5}, false, isCut}, {{-0.5, 1.5}, true, isCut},    {{0, 1.5}, false, isCut},
                       {{0, 1}, false, stays},      {{0, 0.8}, false, isMadeAnew}, {{0, 0.8}, true, stays},
                       {{2, 3}, false, isMadeAnew}};
    for (auto const& each : cases) {
        SCOPED_TRACE(testing::Message() << each.over.low() << " to " << each.over.high());
        BODY* const body = ofSplines(make_cube());
        auto* edge = static_cast<EDGE*>(edgesOf(body)[0]);
        // A tolerant edge may keep a trace that is too short, while an exact one gets a new trace
        // over its whole range. One that is too long is cut for both.
        if (each.isTolerant) {
            TEDGE* made = nullptr;
            check_outcome(api_replace_edge_with_tedge(edge, made));
            edge = made;
        }
        std::vector<PCURVE*> given;
        for (COEDGE* const coedge : detail::ring(edge)) {
            // A coedge against its edge runs backwards, so its range is negated: [-0.5, 1.5]
            // becomes [-1.5, 0.5].
            given.push_back(traceOver(coedge, coedge->sense() ? -each.over : each.over));
            coedge->set_geometry(given.back());
        }
        Ko_BodyTag::of(body)->splitPeriodics();
        for (COEDGE* const coedge : detail::ring(edge)) {
            PCURVE* const now = coedge->geometry();
            // The comparison serves as index: 0 for the edge's first coedge, 1 for its partner.
            // That relies on the ring starting at the first one, as it did when the list was
            // filled.
            EXPECT_EQ(now == given[coedge != edge->coedge()], each.expected == stays);
            QEBinterval const& wanted = each.expected == stays ? each.over : QEBinterval(0, 1);
            EXPECT_EQ(now->equation().param_range(), coedge->sense() ? -wanted : wanted);
        }
        // Soundness is asked only where the given range was at least as long as the edge's. The
        // short trace that stays on the tolerant edge is left out by this.
        EXPECT_TRUE(each.over.length() < 1 || flawsOf(body) == "") << flawsOf(body);
    }
}

TEST_F(PeriodicSplittingTest, WhatTheKernelCannotSplitStaysWhole) {
    Ko_OptionDoc::SplitPeriodicPreProcess->SetValue(true);
    for (char const* const call : {"api_split_periodic_faces", "sg_split_face_at_parameter", "sg_split_edges_at_poles",
                                   "sg_split_edge_at_vertex", "trim_edge_geom", "pcurve::trim"})
        for (sample_body const& sample : sample_bodies()) {
            SCOPED_TRACE(std::string(call) + ", " + sample.name);
            BODY* const body = sample.make();
            double const area = areaOf(body);
            VORNEventRecorder const heard;
            kernel_test_plan plan;
            // The function of the api family reports its failure in what it returns, the others
            // raise theirs. Both ways have to be caught.
            plan.fail(call, 1, 0, call[0] == 'a' ? failure::returned : failure::raised);
            Ko_BodyTag::of(body)->splitPeriodics();
            // A failed call must not keep the task from being closed, and it may be announced just
            // once. How many faces were split is left open; the body only has to stay sound and
            // keep its area.
            EXPECT_EQ(heard.GetEvents<VORNEndTaskEvent>().size(), 1u);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(areaOf(body), area, 1e-5 * area);
        }
}

} // namespace
