/*
 * Checks how create_intcurve joins a space curve, the surfaces it lies on and their parameter
 * curves into one intcurve. CrossingPlanes supplies an exact line between two planes and keeps the
 * three B-splines in owners, whose pointers create() passes on; expectOnSurfaces then holds the
 * result against its surfaces. The answers met here are 0 for a built curve, 1 for one that is
 * turned down and -1 for a kernel error. After each of them the owners' pointers tell who still
 * has to delete what.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <numbers>
#include <utility>

#include "geometry_import/curves/create_intcurve.h"
#include "geometry_import/curves/ko_bscurves.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/ko_fixpcurve.h"
#include "model/walks.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/default_options.h"
#include "tests/support/sample_bodies.h"

namespace {

class IntCurvesTest : public DefaultOptionsTest {
protected:
    // The switch is on before a test's body runs; a test that wants it off turns it off itself.
    IntCurvesTest() { Ko_OptionDoc::CreateIntCurve->SetValue(true); }
};

// A line along x over [2, 5], where two planes cross, and its parameter curves over ranges of their own. The owners
// delete what is left in them, so that a curve deleted twice or lost shows.
struct CrossingPlanes {
    // The cross product of the normals, flat by tilted, is (sin(degrees), 0, 0). The line is at x
    // = 1 + speed * t, so over [2, 5] it goes from 3 to 6 at speed 1, along that product, and
    // against it at speed -1. The traces span [0, 1] and [0, 9], so they fit the curve only after
    // create_intcurve has changed their ranges.
    explicit CrossingPlanes(double degrees = 90, double speed = 1)
        : tilted(QEBposition(),
                 {0, -std::sin(degrees * std::numbers::pi / 180), std::cos(degrees * std::numbers::pi / 180)}),
          shape(bs3_curve_make_str(straight({1, 0, 0}, {1, 0, 0}, speed), 2, 5, QEBresabs)), onFlat(trace(flat, 0, 1)),
          onTilted(trace(tilted, 0, 9)) {}

    bs2_curve_def* trace(plane const& on, double low, double high) const {
        QEBposition const ends[] = {endOn(on, 2), endOn(on, 5)};
        double const knots[] = {low, low, high, high};
        return bs2_curve_from_ctrlpts(1, 0, 0, 0, 2, ends, nullptr, QEBresabs, 4, knots, QEBresnor);
    }
    QEBposition endOn(plane const& on, double t) const {
        QEBpar_pos const uv = on.param(bs3_curve_position(t, shape.m_bsCurve));
        return {uv.u, uv.v, 0};
    }
    int create(surface const* first, surface const* second) {
        return create_intcurve(shape.m_bsCurve, QEBresfit, first, second, onFlat.m_bsCurve, onTilted.m_bsCurve, made);
    }

    // The order of declaration counts: trace() evaluates shape and projects onto the planes, so
    // all of these must exist before the parameter curves are built.
    plane const flat{{3, 4, 0}, {0, 0, 1}}, tilted;
    Ko_Bs3Curve shape;
    Ko_Bs2Curve onFlat, onTilted;
    intcurve made;
};

// A side without a parameter curve is passed over. Otherwise the ranges must agree exactly,
// because the same t goes into the trace and into the curve.
void expectOnSurfaces(intcurve const& made, double tolerance) {
    struct {
        surface const* on;
        bs2_curve_def* trace;
    } const sides[] = {{made.surf1(), made.pcur1()}, {made.surf2(), made.pcur2()}};
    QEBinterval const range = made.param_range();
    for (auto const& side : sides) {
        if (!side.trace) continue;
        EXPECT_TRUE(bs2_curve_range(side.trace) == range);
        for (double const share : {0.0, 0.3, 0.7, 1.0}) {
            double const t = range.interpolate(share);
            QEBposition const onSurface = side.on->eval_position(bs2_curve_position(t, side.trace));
            EXPECT_LE((onSurface - made.eval_position(t)).len(), tolerance) << "at " << t;
        }
    }
}

TEST_F(IntCurvesTest, TheSurfacesStandInTheOrderThatTheCurveAsksFor) {
    // The cross product of the normals has length 0.105 at 6 degrees and 0.087 at 5, so the limit
    // for too flat lies between the two.
    struct {
        char const* name;
        double degrees, speed;
        int answer;
        bool swapped;
    } const cases[] = {
        {"along the cross product of the normals", 90, 1, 0, false},
        {"against it", 90, -1, 0, true},
        {"flat enough", 6, 1, 0, false},
        {"too flat", 5, 1, 1, false},
        {"hardly moving", 90, 1e-7, 1, false},
    };
    for (auto const& c : cases) {
        SCOPED_TRACE(c.name);
        CrossingPlanes planes(c.degrees, c.speed);
        ASSERT_EQ(planes.create(&planes.flat, &planes.tilted), c.answer);
        bool const built = c.answer == 0;
        EXPECT_EQ(planes.made.undefined(), !built);
        // The three go over together or not at all: a refusal must leave every owner full.
        for (void* const left :
             {static_cast<void*>(planes.shape.m_bsCurve), static_cast<void*>(planes.onFlat.m_bsCurve),
              static_cast<void*>(planes.onTilted.m_bsCurve)})
            EXPECT_EQ(left == nullptr, built);
        if (!built) continue;
        EXPECT_TRUE(*planes.made.surf1() == (c.swapped ? planes.tilted : planes.flat));
        EXPECT_TRUE(*planes.made.surf2() == (c.swapped ? planes.flat : planes.tilted));
        EXPECT_TRUE(planes.made.pcur1() && planes.made.pcur2());
        expectOnSurfaces(planes.made, 1e-9);
    }
}

TEST_F(IntCurvesTest, WithoutASurfaceItsParameterCurveStaysBehind) {
    {
        CrossingPlanes planes;
        ASSERT_EQ(planes.create(nullptr, nullptr), 0);
        EXPECT_EQ(planes.made.fitol(), 0.0); // as exact as the B-spline
        // A trace that is not used must not be changed either: it still has its own range instead
        // of [2, 5].
        EXPECT_TRUE(bs2_curve_range(planes.onFlat.m_bsCurve) == QEBinterval(0, 1));
        EXPECT_TRUE(planes.onTilted.m_bsCurve);
    }
    for (bool const hasFlat : {true, false}) {
        CrossingPlanes planes;
        plane const& given = hasFlat ? planes.flat : planes.tilted;
        // A single surface lands in the first place, even when it was given as the second, and
        // takes its own trace along.
        ASSERT_EQ(planes.create(hasFlat ? &given : nullptr, hasFlat ? nullptr : &given), 0);
        ASSERT_TRUE(planes.made.surf1() && planes.made.pcur1());
        EXPECT_TRUE(*planes.made.surf1() == given);
        EXPECT_FALSE(planes.made.surf2());
        EXPECT_EQ(planes.onFlat.m_bsCurve == nullptr, hasFlat);
        EXPECT_EQ(planes.onTilted.m_bsCurve == nullptr, !hasFlat);
        expectOnSurfaces(planes.made, 1e-9);
    }
}

TEST_F(IntCurvesTest, EdgesOfSolidsLieOnBothTheirSurfaces) {
    int built = 0;
    for (sample_body const& sample : sample_bodies())
        for (ENTITY* const entity : found(api_get_edges, sample.make())) {
            EDGE* const edge = static_cast<EDGE*>(entity);
            COEDGE* const first = edge->coedge();
            COEDGE* const second = first ? first->partner() : nullptr;
            if (!second || !first->loop() || !edge->geometry()) continue;
            SCOPED_TRACE(sample.name);
            for (COEDGE* const coedge : {first, second})
                if (!coedge->geometry()) Ko_FixPCurve::addPCurve(coedge);
            for (COEDGE* const coedge : {first, second}) { // to another sheet, from which its offset brings it back
                if (!coedge->geometry()) continue;
                pcurve trace = coedge->geometry()->equation();
                // The B-spline inside may be shared, so it is made this pcurve's own before it is
                // moved. The move by (-1, -2) and the offset of (1, 2) cancel out; whoever ignored
                // the offset would land beside the edge.
                trace.unshare();
                bs2_curve_par_trans(trace.cur(), QEBpar_transf(QEBpar_vec{-1, -2}));
                trace.set_offset({1, 2});
                coedge->geometry()->set_def(trace);
            }
            QEBinterval const range = rangeOnCurve(edge);
            Ko_Bs3Curve shape(bs3_curve_make_cur(*edge->geometry()->equation(), range.low(), range.high(), QEBresabs));
            Ko_Bs2Curve onFirst(pcurveAlongCurve(first).release()), onSecond(pcurveAlongCurve(second).release());
            intcurve made;
            int const answer = create_intcurve(
                shape.m_bsCurve, QEBresfit, first->loop()->face()->geometry()->equation(),
                second->loop()->face()->geometry()->equation(), onFirst.m_bsCurve, onSecond.m_bsCurve, made);
            // A refusal is allowed, as for faces that meet too flatly, but a kernel error is not.
            ASSERT_GE(answer, 0);
            if (answer != 0) continue;
            ++built;
            expectOnSurfaces(made, QEBresfit);
            double const middle = range.mid_pt();
            QEBposition const point = made.eval_position(middle);
            // The product of two vectors is their cross product. The curve must run along first
            // normal by second, whichever way the edge's coedges were handed in.
            QEBvector const across = made.surf1()->unit_normal(point) * made.surf2()->unit_normal(point);
            EXPECT_GT(dot(across, made.eval_deriv(middle)), 0);
        }
    // Keeps the test from passing on a loop that skipped or refused nearly all edges.
    EXPECT_GT(built, 30);
}

// Each step that can fail does so once. Whatever was handed over by then is the kernel's, the rest is still here.
TEST_F(IntCurvesTest, FailuresNeitherLoseNorDeleteTwice) {
    int failures = 0;
    // Round n lets the nth allocation fail. The loop goes on while all rounds so far have failed
    // and ends with the first one that gets by without its nth allocation.
    for (int nth = 1; failures == nth - 1; ++nth) {
        CrossingPlanes planes;
        kernel_test_plan plan;
        plan.fail("tolm_allocate", 1, nth);
        int const answer = planes.create(&planes.flat, &planes.tilted);
        EXPECT_EQ(planes.made.undefined(), answer != 0);
        if (answer == -1) ++failures;
    }
    EXPECT_GT(failures, 2);

    CrossingPlanes before;
    {
        kernel_test_plan plan;
        plan.fail("API");
        EXPECT_EQ(before.create(&before.flat, &before.tilted), -1);
    }
    // The failure came before anything was handed over, so all three are still here.
    EXPECT_TRUE(before.shape.m_bsCurve && before.onFlat.m_bsCurve && before.onTilted.m_bsCurve);

    CrossingPlanes interrupted;
    kernel_test_plan plan;
    plan.interrupt("API");
    EXPECT_THROW(interrupted.create(&interrupted.flat, &interrupted.tilted), tolm_exception);
    // When the exception arrives the pointers are already cleared, so the owners have nothing left
    // to delete.
    EXPECT_FALSE(interrupted.shape.m_bsCurve || interrupted.onFlat.m_bsCurve || interrupted.onTilted.m_bsCurve);
}

TEST_F(IntCurvesTest, SwitchedOffItTouchesNothing) {
    CrossingPlanes planes;
    Ko_OptionDoc::CreateIntCurve->SetValue(false);
    EXPECT_EQ(planes.create(&planes.flat, &planes.tilted), 1);
    // Earlier reports go, so that the one counted below can only come from the missing option.
    Gk_ErrMgr::ClearReports();
    Ko_OptionDoc::CreateIntCurve = nullptr;
    EXPECT_EQ(planes.create(&planes.flat, &planes.tilted), 1);
    ASSERT_EQ(Gk_ErrMgr::GetReportCount(), 1);
    EXPECT_EQ(Gk_ErrMgr::GetReports()[0].line, 490);
    EXPECT_TRUE(bs2_curve_range(planes.onFlat.m_bsCurve) == QEBinterval(0, 1));
}

} // namespace
