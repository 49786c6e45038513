/*
 * Checks the curves that edges and coedges hand to the framework. Over all sample bodies, points
 * are evaluated at the same parameter on the framework's curve and on the kernel's edge, which
 * shows position and direction at once. Edges built by hand cover reversed sense and missing or
 * degenerate geometry, and kernel_test_plan makes chosen kernel calls fail to show what a view
 * returns then.
 */
#include <gtest/gtest.h>

#include "foundation/conversions.h"
#include "model/ko_coedgetag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_surfacetag.h"
#include "model/walks.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/geometry/curves.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/near_points.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/testing.h"

namespace {

void expectDomain(Gk_Domain const& domain, double low, double high) {
    EXPECT_EQ(domain.low(), low);
    EXPECT_EQ(domain.high(), high);
    EXPECT_TRUE(domain.isFinite());
}

// The line starts at the origin with unit direction, so its parameter equals x. With sense set the
// edge runs against it and the vertices move to the negated side: lineOnX(2, 5, 1) goes from x =
// -2 to x = -5 while its own parameter rises from 2 to 5.
EDGE* lineOnX(double low, double high, int sense) {
    straight const line({0, 0, 0}, QEBunit_vector(1, 0, 0));
    double const way = sense ? -1 : 1;
    return new EDGE(vertex_at({way * low, 0, 0}), vertex_at({way * high, 0, 0}), make_curve(line), sense, 9,
                    QEBinterval(low, high));
}

TEST(EdgeGeometryTest, AReversedEdgeWrapsItsCurveOverTheNegatedDomain) {
    auto* const edge = Ko_EdgeTag::of(lineOnX(2, 5, 1));
    expectDomain(edge->getDomain(), 2, 5);
    expectDomain(edge->GetCurve()->base()->getDomain(), -5, -2);
    // GetCurve leaves the direction to the caller. Only wrappedCurve carries the map, whose scale
    // of -1 takes the edge's parameter 2 to -2 on the base curve.
    EXPECT_EQ(edge->GetCurve()->map(), nullptr);
    VORNCurve3DHandle const turned = edge->wrappedCurve();
    expectDomain(turned->base()->getDomain(), -5, -2);
    ASSERT_TRUE(turned->map());
    EXPECT_EQ(turned->map()->scale, -1.0);
    EXPECT_TRUE(turned->map()->isReversed);
}

TEST(EdgeGeometryTest, WrappedCurvesRunAlongTheirEdges) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        for (ENTITY* const entity : found(api_get_edges, sample.make())) {
            auto* const edge = static_cast<EDGE*>(entity);
            VORNCurve3DHandle const curve = Ko_EdgeTag::of(edge)->wrappedCurve();
            ASSERT_EQ(curve.IsValid(), edge->geometry() != nullptr);
            if (!curve.IsValid()) continue;
            Gk_Domain const domain = curve->getDomain();
            // The uneven share 0.3 and the two ends reveal a curve that runs backwards, which the
            // middle alone would not.
            for (double share : {0.0, 0.3, 1.0}) {
                double const t = domain.locate(share);
                expectNear(curve->eval(t), Ko_Pt3(edge->position_at(t)), 1e-6);
            }
        }
    }
}

TEST(EdgeGeometryTest, PCurvesMeetTheirEdgesInTheCoedgesDirection) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        for (ENTITY* const entity : found(api_get_coedges, sample.make())) {
            auto* const coedge = Ko_CoedgeTag::of(static_cast<COEDGE*>(entity));
            VORNCurve2DHandle const pcurve = coedge->GetPCurve();
            EXPECT_EQ(pcurve.IsValid(), coedge->getPCurve() != nullptr);
            if (!pcurve.IsValid()) continue;
            EXPECT_NE(pcurve, coedge->wrappedPCurve()); // each call makes a new one
            Gk_Domain const domain = coedge->getDomain();
            surface const& shape = *coedge->getFace()->getDef()->geometry()->equation();
            for (double share : {0.0, 0.3, 1.0}) {
                double const t = domain.locate(share);
                QEBposition const onFace = shape.eval_position(Ko_Pt2(pcurve->base()->eval(t, nullptr)));
                // A coedge's domain follows its own direction. On a reversed coedge over an edge
                // from 2 to 5 it is -5 to -2, so t = -4 there is the edge's parameter 4.
                QEBposition const onEdge = coedge->getEdge()->getDef()->position_at(coedge->isForward() ? t : -t);
                EXPECT_LT(onFace.distance_to_point(onEdge), QEBresfit);
            }
        }
    }
}

TEST(EdgeGeometryTest, PCurvesOfSurfacesThatGoOutApproximatedStayHere) {
    cone const oval({0, 0, 0}, QEBunit_vector(0, 0, 1), QEBvector(2, 0, 0), 0.5, 0.0, 1.0, 1.0);
    BODY* const sheet = make_sheet(oval, QEBpar_box(QEBinterval(0, 1), QEBinterval(0, 1)));
    COEDGE* const coedge = first_face(sheet)->loop()->start();
    coedge->set_geometry(detail::make_pcurve(coedge, nullptr));
    // The coedge does have a pcurve, so the null below comes from the kind of surface and not from
    // a lack of data.
    ASSERT_TRUE(coedge->geometry());
    EXPECT_EQ(Ko_CoedgeTag::of(coedge)->getPCurve(), nullptr);
    EXPECT_FALSE(Ko_CoedgeTag::of(coedge)->GetPCurve().IsValid());
}

TEST(EdgeGeometryTest, SimplifyingTellsWhetherThePCurveWasReplaced) {
    COEDGE* const coedge = first_face(make_patch())->loop()->start();
    auto* const view = Ko_CoedgeTag::of(coedge);
    EXPECT_FALSE(view->simplifyPCurve(1e-3)); // a line already

    pcurve const line = coedge->geometry()->equation();
    double const low = line.param_range().low(), high = line.param_range().high();
    // Triple knots at both ends and evenly spaced control points give a curve of degree 2 that
    // traces the same line at the same parameters. For a range of 0 to 4 the points lie at 0, 2
    // and 4. Simplifying therefore has something to replace without moving the curve.
    double const knots[] = {low, low, low, high, high, high};
    std::vector<QEBposition> points;
    for (double t : {low, (low + high) / 2, high}) points.push_back(Ko_Pt2(line.eval_position(t)));
    auto* const parabola = bs2_curve_from_ctrlpts(2, 0, 0, 0, 3, points.data(), nullptr, 0, 6, knots, 0);
    coedge->set_geometry(new PCURVE(pcurve(parabola, 0, *line.surf())));
    kernel_test_plan plan;
    plan.fail("api_simplify_pcurve");
    // The planned failure is used up by this call, which reports no replacement; the next one
    // succeeds on the same curve.
    EXPECT_FALSE(view->simplifyPCurve(1e-3));
    EXPECT_TRUE(view->simplifyPCurve(1e-3));
    coedge->set_geometry(nullptr);
    EXPECT_FALSE(view->simplifyPCurve(1e-3));
    // Without a pcurve this only has to return.
    view->fixHullDistance();
}

TEST(EdgeGeometryTest, EdgesWithoutAUsableCurveGiveNone) {
    VERTEX* const vertex = vertex_at({1, 2, 3});
    for (CURVE* const curve : {static_cast<CURVE*>(nullptr), make_curve(degenerate_curve({1, 2, 3}))}) {
        auto* const edge = Ko_EdgeTag::of(new EDGE(vertex, vertex, curve, 0));
        EXPECT_FALSE(edge->GetCurve().IsValid());
        EXPECT_FALSE(edge->wrappedCurve().IsValid());
    }
    // No curve, or a CURVE without an equation, gives 0.0, the same as for a point on the curve.
    // Callers can't tell the two apart by the distance.
    for (EDGE* const shapeless : {new EDGE, new EDGE(vertex, vertex, new CURVE, 0)})
        EXPECT_EQ(Ko_EdgeTag::of(shapeless)->getDistance({1, 2, 3}), 0.0);
    // Only y and z count, and 3 and 4 give 5. Measured to the edge's end at x = 1 it would be
    // about 9.4.
    EXPECT_EQ(Ko_EdgeTag::of(lineOnX(0, 1, 0))->getDistance({9, 3, 4}), 5.0); // to the unbounded line

    kernel_test_plan plan;
    plan.fail("EDGE::param_range", 1, 0, failure::raised);
    // When the kernel raises an error the domain comes back with low above high, yet isFinite()
    // still holds, so finiteness alone does not show a usable range.
    expectDomain(Ko_EdgeTag::of(lineOnX(0, 1, 0))->getDomain(), 1, 0);
}

TEST(EdgeGeometryTest, DumpsAreReportedAsUnsupported) {
    // Exactly two reports are expected below, so the reset has to come before the dumps.
    vornResetBase();
    VORNStreamFormatter out;
    COEDGE* const coedge = first_face(make_cube())->loop()->start();
    Ko_EdgeTag::of(coedge->edge())->dump(out);
    Ko_CoedgeTag::of(coedge)->dump(out);
    auto const reports = Gk_ErrMgr::GetReports();
    ASSERT_EQ(reports.size(), 2u);
    EXPECT_EQ(reports[0].source, "ko_edgetag");
    EXPECT_EQ(reports[1].source, "ko_coedgetag");
}

} // namespace
