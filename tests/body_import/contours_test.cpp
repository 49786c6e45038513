// Loops whose geometry is fitted to edges that are new.
#include <gtest/gtest.h>

#include "body_import/trims/ko_contourcntl.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/default_options.h"
#include "tests/support/sample_bodies.h"

namespace {

using ContoursTest = DefaultOptionsTest;

// A loop of one edge, from the curve's start over so much of it.
LOOP* loopAlong(curve const& shape, double part, FACE* face) {
    QEBinterval const range = shape.param_range();
    auto const vertexAt = [&](double t) { return new VERTEX(new APOINT(shape.eval_position(range.interpolate(t)))); };
    VERTEX* const start = vertexAt(0);
    // A closed curve used in full gets one vertex for both ends. Half a ring, or a side that is
    // not closed, needs an end vertex of its own.
    bool const isWhole = shape.closed() && part == 1;
    EDGE* const edge = new EDGE(start, isWhole ? start : vertexAt(part), make_curve(shape), 0);
    LOOP* const loop = detail::make_loop({{edge, 0}});
    // postProcess is given nothing but the loop, so the surface to lay the curves on has to be
    // reachable through its face.
    loop->set_face(face);
    return loop;
}

TEST_F(ContoursTest, FreeCurvesAreLaidOnTheirSurfaceOverTheirEdge) {
    struct {
        char const* name;
        BODY* (*make)();
        double part;
        bool isLaid;
        bool hasCorner;
    } const cases[] = {
        {"whole side", make_patch, 1, true, false},
        {"half a side", make_patch, 0.5, true, false},
        {"shorter than any edge", make_patch, 1e-9, false, false},
        {"round a ring", make_ring, 1, true, false},
        {"round a ring from a corner", make_ring, 1, true, true},
        {"half round a ring", make_ring, 0.5, true, false},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        FACE* const face = first_face(row.make());
        curve const& rim = *face->loop()->start()->edge()->geometry()->equation();
        QEBinterval const range = rim.param_range();
        // A spline copy of the rim has no link to the surface any more. The intcurve built from it
        // starts without surface and trace, so whatever is found there later comes from
        // postProcess.
        bs3_curve_def* const shape = bs3_curve_make_cur(rim, range.low(), range.high(), QEBresabs);
        if (row.hasCorner) bs3_curve_set_closed(shape); // and no longer periodic
        LOOP* const loop = loopAlong(intcurve(shape, 0.0), row.part, face);
        EDGE const* const edge = loop->start()->edge();

        Ko_ContourCntl const contour(nullptr);
        ASSERT_EQ(contour.postProcess(loop), loop);
        // Read from the edge after postProcess, which may have given it another curve.
        auto const& laid = static_cast<intcurve const&>(*edge->geometry()->equation());
        // Surface and trace must both be there or the curve does not count as laid. The assertion
        // also protects the lines below from a null surface.
        ASSERT_EQ(laid.surf1() && laid.pcur1(), row.isLaid);
        if (!row.isLaid) continue;
        // For half a side, the laid curve must have been cut down to the edge and not run on along
        // the whole rim.
        EXPECT_EQ(laid.param_range(), edge->param_range());
        double const middle = edge->param_range().mid_pt();
        // Evaluates the trace halfway along the edge and lifts it onto the surface; that has to
        // hit the space curve at the same parameter.
        QEBposition const onSurface = laid.surf1()->eval_position(bs2_curve_position(middle, laid.pcur1()));
        EXPECT_NEAR(onSurface.distance_to_point(laid.eval_position(middle)), 0, 1e-6);
        // A named copy, so that the trace taken from it stays valid throughout the loop.
        pcurve const own = loop->start()->geometry()->equation();
        for (bs2_curve_def const* const trace : {laid.pcur1(), own.cur()}) {
            // Closed and periodic are different things: the ring from a corner is closed without
            // being periodic, and the traces on both curve and coedge must follow the space curve
            // in this.
            EXPECT_EQ(bs2_curve_periodic(trace) != 0, laid.periodic());
            EXPECT_EQ(bs2_curve_closed(trace) != 0, laid.closed());
        }

        CURVE const* const once = edge->geometry();
        contour.postProcess(loop);
        // Compares the pointer, so a second pass may not even replace the curve by an equal one.
        EXPECT_EQ(edge->geometry(), once);
    }
}

TEST_F(ContoursTest, ALoopWithoutMeasurableEdgesIsDeleted) {
    FACE* const face = first_face(make_patch());
    Ko_ContourCntl const contour(nullptr);
    EXPECT_EQ(contour.postProcess(nullptr), nullptr);
    LOOP* const loop = loopAlong(*face->loop()->start()->edge()->geometry()->equation(), 1, face);
    kernel_test_plan plan;
    // Armed after the loop is built, so the first measurement that fails is one made in
    // postProcess.
    plan.fail("EDGE::param_range", 1, 1, failure::raised);
    EXPECT_EQ(contour.postProcess(loop), nullptr);
    // The loop passed in does not survive this case, so callers must go on with the returned
    // pointer and not with their own.
    EXPECT_TRUE(loop->dead());
}

} // namespace
