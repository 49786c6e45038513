/*
 * Tests the platform view of kernel pcurves, the traces of edges in the parameters of a face. One
 * test walks the coedges of the sample bodies, lifts each trace onto its face and compares it with
 * the edge in space. The others share a fixture with one small weighted pcurve, simple enough to
 * work out the expected numbers by hand, and check its splines, reversal, evaluation, box and the
 * calls that only report an error.
 */
#include <gtest/gtest.h>

#include "foundation/conversions.h"
#include "model/ko_coedgetag.h"
#include "model/ko_pcurve.h"
#include "model/ko_pcurvetag.h"
#include "model/walks.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/runtime/numbers.h"
#include "tests/support/geometry_reader.h"
#include "tests/support/sample_bodies.h"

namespace {

void expectNear(VORNPoint2D const& a, VORNPoint2D const& b, char const* what) {
    EXPECT_LT((a - b).Length(), 1e-9) << what << ' ' << a[0] << ' ' << a[1] << " instead of " << b[0] << ' ' << b[1];
}

VORNBSplineDef2D traversed(VORNCurve2DHandle const& curve) {
    VORNCurveRecorder2D recorder;
    curve->traverse(&recorder);
    EXPECT_EQ(recorder.calls, 1);
    return recorder.definition.getData();
}

TEST(PCurveViewTest, TheTraceOfEveryCoedgeLiesUnderItsEdge) {
    // Coedges without a pcurve are skipped, so this counts the traces really compared. Without it
    // the test could pass on nothing.
    int traces = 0;
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        for (ENTITY* const entity : found(api_get_coedges, sample.make())) {
            auto* const coedge = static_cast<COEDGE*>(entity);
            VORNCurve2DHandle const trace = Ko_CoedgeTag::of(coedge)->GetPCurve();
            if (!trace.IsValid()) continue;
            ++traces;
            VORNBSplineDef2D const spline = traversed(trace);
            surface const& face = *coedge->loop()->face()->geometry()->equation();
            curve const& edge = *coedge->edge()->geometry()->equation();
            for (int i = 0; i <= 5; ++i) {
                double const t = spline.domain().locate(i / 5.0);
                VORNPoint2D const uv = evaluate(spline, t);
                expectNear(uv, trace->base()->eval(t, nullptr), "point");
                // A trace runs with its coedge, the equation with the curve below the edge. Two
                // reversals cancel out, but with only one of them the trace at -2 lies under the
                // curve at 2.
                bool const runsWithCurve = coedge->sense() == coedge->edge()->sense();
                QEBposition const onEdge = edge.eval_position(runsWithCurve ? t : -t);
                EXPECT_LT(face.eval_position(Ko_Pt2(uv)).distance_to_point(onEdge), 2 * QEBresfit);
            }
        }
    }
    EXPECT_GT(traces, 10);
}

class PCurveTest : public testing::Test {
protected:
    // A weighted bow over [1, 3] that was moved by a whole turn in u.
    PCurveTest() {
        QEBposition const points[] = {{0, 0, 0}, {1, 2, 0}, {3, 2, 0}, {4, 0, 0}};
        double const weights[] = {1, 2, 3, 1}, knots[] = {1, 1, 1, 2, 3, 3, 3};
        pcurve bow(bs2_curve_from_ctrlpts(2, 1, 0, 0, 4, points, weights, QEBresabs, 7, knots, QEBresnor), 0.0,
                   plane({0, 0, 0}, {0, 0, 1}));
        // Seen through the view, the first pole {0, 0} is at {6.5, 0} and the last one {4, 0} at
        // {10.5, 0}.
        bow.set_offset({6.5, 0});
        view = Ko_PCurveTag::of(new PCURVE(bow));
    }
    Ko_PCurveTag* view;
};

TEST_F(PCurveTest, AReversedOneStartsAtItsEnd) {
    for (bool const reversed : {false, true}) {
        if (reversed) view->negate();
        Gk_Domain const domain = reversed ? Gk_Domain(-3, -1, 1e-9) : Gk_Domain(1, 3, 1e-9);
        VORNCurve2DHandle const whole = VORNCurve2D::Create(new Ko_BasePCurve(view, domain), {});
        VORNBSplineDef2D const spline = traversed(whole);
        expectNear(spline.controlPoint(0).GetCoords(), reversed ? VORNPoint2D(10.5, 0) : VORNPoint2D(6.5, 0), "start");
        // Reversed, the weights 1, 2, 3, 1 read 1, 3, 2, 1.
        EXPECT_EQ(spline.controlPoint(1).GetWeight(), reversed ? 3 : 2);

        // Forward this is 1.4 to 2.2, with the knot at 2 inside. A part keeps the parameters of
        // the whole, so both can be compared at the same t.
        VORNBSplineDef2D const part = view->bspline({domain.locate(0.2), domain.locate(0.6), 1e-9}, 0.0, nullptr);
        for (double const fraction : {0.2, 0.4, 0.6}) {
            double const t = domain.locate(fraction);
            expectNear(evaluate(part, t), view->eval(t), "part");
        }
        // Starts at a value that can't be the answer, to show that the error is written.
        double error = 7.0;
        EXPECT_TRUE(view->bspline({50, 60, 1e-9}, 0.0, &error).domain().isSame(domain, 1e-9)); // elsewhere: all of it
        EXPECT_EQ(error, 0.0);
    }
}

TEST_F(PCurveTest, ItAnswersPointSlopeAndBox) {
    VORNCurveDerivatives2D derivatives(3);
    // The slot past the slope has to be overwritten with zeros, not left as it was.
    derivatives[2] = {7, 7};
    expectNear(view->eval(1.0, &derivatives), {6.5, 0}, "point");
    expectNear(derivatives[0], {6.5, 0}, "point");
    // The slope at the start is degree 2 times the weight ratio 2 / 1 times the first leg {1, 2},
    // over a knot step of 1.
    expectNear(derivatives[1], {4, 8}, "slope");
    expectNear(derivatives[2], {0, 0}, "beyond");
    VORNBox2D box;
    EXPECT_EQ(view->GetBoundingBox({1, 3, 1e-9}, box), VORN_S_OK);
    for (double const t : {1.0, 2.0, 3.0}) EXPECT_TRUE(box.isContained({view->eval(t), view->eval(t), 1e-9}));
    EXPECT_TRUE(view->principalRange().isSame({}, 0.0));

    // Neither invert nor length is worked out here: each gives 0.0 and adds one report.
    Gk_ErrMgr::ClearReports();
    EXPECT_EQ(view->invert({1, 2}, nullptr), 0.0);
    EXPECT_EQ(view->length({1, 3, 1e-9}), 0.0);
    EXPECT_EQ(Gk_ErrMgr::GetReportCount(), 2);
}

} // namespace
