/*
 * Checks how Ko_FixPCurve supplies and repairs the parameter curves of coedges. The tests on faces
 * remove or damage such a curve, call the fixer, and compare: the range must equal the coedge's,
 * and gap tells how far the surface over the curve strays from the edge. The helpers turn and
 * reverseUnderneath make equivalent but awkward input, with edges or B-splines that run backwards.
 * Failures of the kernel are scripted through the fixture's plan, which has to be armed before the
 * call it is meant for.
 */
#include <gtest/gtest.h>

#include <memory>
#include <numbers>
#include <string>

#include "geometry_import/curves/ko_fixpcurve.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/geometry/bspline_curves.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/sample_bodies.h"

namespace {

// The farthest that the surface over the coedge's parameter curve lies from the edge, at equal parameters.
double gap(COEDGE const* coedge) {
    pcurve const trace = coedge->geometry()->equation();
    surface const& surf = *coedge->loop()->face()->geometry()->equation();
    QEBinterval const range = coedge->param_range();
    double worst = 0;
    for (int i = 0; i <= 20; ++i) {
        double const t = range.interpolate(i / 20.0);
        // An edge counts against a reversed coedge, so the sign flips: at t = 2 of such a coedge
        // the edge is asked for its place at -2.
        QEBposition const onEdge = coedge->edge()->position_at(coedge->sense() ? -t : t);
        double const off = surf.eval_position(trace.eval_position(t)).distance_to_point(onEdge);
        if (!(off <= worst)) worst = off;
    }
    return worst;
}

// The edge runs the other way on its curve; its coedges run as before.
void turn(EDGE* edge) {
    // All these changes belong together. Flipping each coedge makes up for the flipped sense and
    // the negated range: an edge over [2, 5] becomes one over [-5, -2], and its coedge, now
    // reversed, still covers [2, 5].
    QEBinterval const range = edge->param_range();
    VERTEX* const start = edge->start();
    edge->set_start(edge->end());
    edge->set_end(start);
    edge->set_sense(!edge->sense());
    edge->set_param_range(-range);
    for (COEDGE* coedge : detail::ring(edge)) coedge->set_sense(!coedge->sense());
}

// The same way over another range, on a B-spline that runs backwards.
void reverseUnderneath(pcurve& trace, double low, double high) {
    // Works on a copy, so that a curve sharing the old B-spline isn't reversed with it. Reversing
    // the B-spline and negating the parameter curve cancel out in direction. The range is set
    // last, since both steps change the signs of the parameters.
    pcurve turned(bs2_curve_copy(trace.cur()), trace.fitol(), *trace.surf());
    bs2_curve_reverse(turned.cur());
    turned.negate();
    turned.reparam(low, high);
    trace = turned;
}

class PCurvesTest : public testing::Test {
protected:
    kernel_test_plan plan;
};

// The kernel's own way may fail; then the edge's curve is projected.
TEST_F(PCurvesTest, AMissingOneIsMadeAlongTheEdge) {
    for (auto make : {make_patch, make_swept, make_spun})
        for (bool const kernelFails : {false, true})
            for (bool const turned : {false, true}) {
                FACE* const face = first_face(make());
                for (COEDGE* coedge : detail::ring(face->loop())) {
                    if (turned) turn(coedge->edge());
                    coedge->set_geometry(nullptr);
                    // Armed inside the loop, so that each coedge meets a failure of its own.
                    if (kernelFails) plan.fail("sg_add_pcurve_to_coedge", 1, 1, failure::raised);
                    Ko_FixPCurve::FixPCurveOnParametricSurface(coedge);
                    ASSERT_NE(coedge->geometry(), nullptr);
                    EXPECT_TRUE(coedge->geometry()->equation().param_range() == coedge->param_range());
                    // A projected curve is a fit and is measured against QEBresfit, the kernel's
                    // own against 1e-5.
                    EXPECT_LT(gap(coedge), kernelFails ? QEBresfit : 1e-5) << kernelFails << turned;
                }
            }
}

// A line has no end, and the rest of a longer curve has left the surface.
TEST_F(PCurvesTest, OnlyTheEdgesOwnPartOfItsCurveIsProjected) {
    plane const flat({0, 0, 0}, QEBunit_vector(0, 0, 1));
    FACE* const face = first_face(make_sheet(flat, QEBpar_box(QEBinterval(0, 4), QEBinterval(0, 3))));
    double const knots[] = {-1, -1, 5, 5};
    // Poles equal to their parameters, v running fastest, make a sheet that maps (u, v) to (u, v,
    // 0). In the middle, at (2, 2), lies the mean of the corners, (2, 2, 0).
    QEBposition const corners[] = {{-1, -1, 0}, {-1, 5, 0}, {5, -1, 0}, {5, 5, 0}};
    int uPole = 0, vPole = 0;
    bs3_surf_def* const net = bs3_surface_from_ctrlpts(1, 0, bs_open, uPole, 2, 1, 0, bs_open, vPole, 2, corners,
                                                       nullptr, QEBresabs, 4, knots, 4, knots, QEBresnor);
    face->set_geometry(make_surface(spline(net)));
    for (COEDGE* coedge : detail::ring(face->loop())) {
        EDGE* const edge = coedge->edge();
        QEBvector const way = edge->end_position() - edge->start_position();
        edge->set_geometry(make_curve(straight(edge->start_position(), normalise(way), 0.5)));
        edge->set_sense(0);
        coedge->set_geometry(nullptr);
        plan.fail("sg_add_pcurve_to_coedge", 1, 1, failure::raised);
        Ko_FixPCurve::addPCurve(coedge);
        ASSERT_NE(coedge->geometry(), nullptr);
        // Straight edges on this sheet have exactly straight traces, so no fitting tolerance is
        // needed.
        EXPECT_LT(gap(coedge), 1e-9);
    }
}

// The fixer has to repair the PCURVE that the coedge already has, which is why the pointer is
// compared along with range and gap.
TEST_F(PCurvesTest, OneOverAnotherRangeIsBroughtOntoTheCoedge) {
    struct {
        char const* name;
        void (*damage)(pcurve&);
    } const cases[] = {
        {"sound", [](pcurve&) {}},
        {"from 0 to 1", [](pcurve& trace) { trace.reparam(0, 1); }},
        {"reversed",
         [](pcurve& trace) {
             QEBinterval const range = trace.param_range();
             reverseUnderneath(trace, range.low() + 3, range.high() + 4);
         }},
        {"reversed, and the B-spline has the coedge's range by chance",
         [](pcurve& trace) {
             QEBinterval const range = trace.param_range();
             // A trace over [2, 5] gets the range [-5, -2], and as it runs backwards on its
             // B-spline, the B-spline itself covers [2, 5]. Judged by that alone, nothing would
             // need repair.
             reverseUnderneath(trace, -range.high(), -range.low());
         }},
        {"shifted to another sheet",
         [](pcurve& trace) {
             // The offset (1, 2) cancels the move by (-1, -2), so the evaluated places stay the
             // same. A repair that dropped the offset would show up in gap.
             bs2_curve_par_trans(trace.cur(), QEBpar_transf(QEBpar_vec{-1, -2}));
             trace.set_offset({1, 2});
             trace.reparam(7, 8);
         }},
        {"longer than the edge",
         [](pcurve& trace) {
             QEBinterval const range = trace.param_range();
             QEBpar_pos const from = trace.eval_position(range.low()), to = trace.eval_position(range.high());
             QEBpar_vec const way = to - from;
             // The line goes on for as long again at the same speed: from (0, 0) to (1, 0) over
             // [0, 2] it becomes (0, 0) to (2, 0) over [0, 4], still at (1, 0) for t = 2. The
             // surplus has to be cut off, as squeezing the range would misplace everything but the
             // start.
             QEBposition const ends[] = {{from.u, from.v, 0}, {to.u + way.du, to.v + way.dv, 0}};
             double const last = range.high() + range.length();
             double const knots[] = {range.low(), range.low(), last, last};
             trace = pcurve(bs2_curve_from_ctrlpts(1, 0, 0, 0, 2, ends, nullptr, QEBresabs, 4, knots, QEBresnor), 0.0,
                            *trace.surf());
         }},
    };
    for (auto const& row : cases)
        for (bool const turned : {false, true}) {
            SCOPED_TRACE(row.name + std::string(turned ? ", turned edge" : ""));
            FACE* const face = first_face(make_patch());
            for (COEDGE* coedge : detail::ring(face->loop())) {
                if (turned) turn(coedge->edge());
                PCURVE* const own = coedge->geometry();
                pcurve trace = own->equation();
                // The damage may edit the B-spline in place, so the trace needs one of its own
                // first.
                trace.unshare();
                row.damage(trace);
                own->set_def(trace);
                Ko_FixPCurve::FixPCurveOnParametricSurface(coedge->edge());
                EXPECT_EQ(coedge->geometry(), own);
                EXPECT_TRUE(own->equation().param_range() == coedge->param_range());
                EXPECT_LT(gap(coedge), 1e-5);
            }
        }
}

// Round a tube a parameter curve goes on for ever; the edge may begin anywhere.
TEST_F(PCurvesTest, APeriodicOneIsCutAlsoAcrossItsSeam) {
    double const turn = 2 * std::numbers::pi;
    QEBposition const ends[] = {{0, 0, 0}, {0, turn, 0}};
    double const knots[] = {0, 0, turn, turn};
    ellipse const circle({0, 0, 0}, QEBunit_vector(0, 0, 1), QEBvector(3, 0, 0), 1.0);
    cone const tube(circle, 0.0, 1.0);
    // The trace is given over one turn, [0, 6.283], so the piece from 5 to 8 passes the seam and
    // ends 1.717 into the next turn.
    EDGE* const edge = new EDGE(vertex_at(circle.eval_position(5)), vertex_at(circle.eval_position(8)),
                                make_curve(circle), 0, 9, QEBinterval(5, 8));
    COEDGE* const coedge = new COEDGE(edge, 0);
    new FACE(new LOOP(coedge), nullptr, make_surface(tube), 0);
    coedge->set_geometry(new PCURVE(
        pcurve(bs2_curve_from_ctrlpts(1, 0, 0, 1, 2, ends, nullptr, QEBresabs, 4, knots, QEBresnor), 0.0, tube)));
    Ko_FixPCurve::FixPCurveOnParametricSurface(edge);
    EXPECT_TRUE(coedge->geometry()->equation().param_range() == QEBinterval(5, 8));
    EXPECT_LT(gap(coedge), 1e-9);
}

// What an intersection curve carries for its surface becomes a curve of the coedge's own, and is reported.
TEST_F(PCurvesTest, AReferenceIsReported) {
    COEDGE* const coedge = first_face(make_patch())->loop()->start();
    pcurve const trace = coedge->geometry()->equation();
    CURVE* const shape = coedge->edge()->geometry();
    ASSERT_TRUE(is_intcurve(shape->equation()));
    coedge->set_geometry(new PCURVE(shape, 1));
    // Reports outlive a single call, so older ones must go before the count can concern this one.
    Gk_ErrMgr::ClearReports();
    Ko_FixPCurve::FixPCurveOnParametricSurface(coedge);
    ASSERT_EQ(Gk_ErrMgr::GetReports().size(), 1u);
    EXPECT_EQ(Gk_ErrMgr::GetReports().front().source, "ko_edgeutl");
    EXPECT_EQ(Gk_ErrMgr::GetReports().front().line, 1124);
}

// An edge of almost no length keeps the parameter curve it has, even though the ranges no longer
// agree. The calls at the end have no expectations: returning is the whole test.
TEST_F(PCurvesTest, WhatNeedsNoneGetsNone) {
    COEDGE* const onPlane = first_face(make_cube())->loop()->start();
    Ko_FixPCurve::FixPCurveOnParametricSurface(onPlane->edge());
    EXPECT_EQ(onPlane->geometry(), nullptr);

    COEDGE* const onPatch = first_face(make_patch())->loop()->start(); // its edge has hardly any length
    QEBinterval const range = onPatch->geometry()->equation().param_range();
    onPatch->edge()->set_param_range(QEBinterval(1, 1 + 1e-13));
    Ko_FixPCurve::FixPCurveOnParametricSurface(onPatch->edge());
    EXPECT_TRUE(onPatch->geometry()->equation().param_range() == range);

    Ko_FixPCurve::addPCurve(nullptr);
    // The cast picks the overload for edges, as a bare nullptr would fit the one for coedges
    // equally well.
    Ko_FixPCurve::FixPCurveOnParametricSurface(static_cast<EDGE*>(nullptr));
    Ko_FixPCurve::FixPCurveOnParametricSurface(new COEDGE(line_between(vertex_at({}), vertex_at({1, 0, 0})), 0));
}

TEST_F(PCurvesTest, ADefinitionBecomesARationalBSpline) {
    double const poles[] = {0, 0, 2, 3, 4, 0}, knots[] = {1, 2}, weights[] = {1, 0.5, 1};
    int const multiplicities[] = {3, 3};
    for (double const* given : {static_cast<double const*>(nullptr), weights}) {
        VORNBSplineDef2D const definition(2, 3, poles, 2, knots, multiplicities, given, false);
        std::unique_ptr<bs2_curve_def> const made(Ko_FixPCurve::createBs2Curve(definition));
        ASSERT_NE(made, nullptr);
        EXPECT_TRUE(made->get_cur()->rational);
        EXPECT_EQ(made->get_cur()->weight(1), given ? 0.5 : 1.0);
        // At 1.5, the middle, the poles count 1/4, 1/2 and 1/4, so v is 3 / 2 = 1.5. With the
        // middle weight at 0.5 it is 0.75 over 0.25 + 0.25 + 0.25, which is 1.
        EXPECT_NEAR(bs2_curve_position(1.5, made.get()).v, given ? 1.0 : 1.5, 1e-12);
    }
    EXPECT_EQ(Ko_FixPCurve::createBs2Curve(VORNBSplineDef2D()), nullptr);
}

} // namespace
