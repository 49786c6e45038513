/*
 * Feeds made-up geometry to an exporter and reads it back the way a client would: add() yields an
 * identifier, and a getter called with it fills out-parameters. Array results are lent to the
 * caller, who returns them through the matching Release call, while arraysOut() counts those still
 * lent. Failures are provoked by damaged data, by an identifier that was not added, or on request
 * through failNext().
 */
#include <gtest/gtest.h>

#include "platform/framework/geometry/kinds.h"
#include "tests/support/scripted_geometry_exporter.h"

namespace {

using Exporter = VORNScriptedGeometryExporter;

TEST(ScriptedExporter, AnswersItsScriptAndNothingElse) {
    Exporter exporter;
    VORNScriptedGeometry torus;
    torus.type = VORNSurfaceTorus;
    // Eleven numbers in reading order: both radii, the centre, then two directions. The checks
    // below pick values that tell the places apart: center[2] is the fifth number, and axis[2] the
    // last.
    torus.numbers = {7, 2, 1, 2, 3, 1, 0, 0, 0, 0, 1};
    torus.kind = 3;
    VORNIdentifier const id = exporter.add(torus, Exporter::VORNGeometryTypeSurface);
    double major = 0, minor = 0, center[3], origin[3], axis[3];
    int kind = 0;
    EXPECT_EQ(exporter.GetTorus(id, major, minor, kind, center, origin, axis), VORN_S_OK);
    EXPECT_EQ(minor, 2.0);
    EXPECT_EQ(center[2], 3.0);
    EXPECT_EQ(axis[2], 1.0);
    EXPECT_EQ(kind, 3);

    // With one number short the torus is incomplete. The 42 shows that a failing call leaves the
    // caller's value as it was.
    exporter.geometry(id).numbers.pop_back();
    major = 42;
    EXPECT_EQ(exporter.GetTorus(id, major, minor, kind, center, origin, axis), VORN_E_FAIL);
    EXPECT_EQ(major, 42.0);
    EXPECT_EQ(exporter.GetTorus(VORNIdentifier(), major, minor, kind, center, origin, axis), VORN_E_INVALID_ARGUMENT);
}

TEST(ScriptedExporter, GivesNoArrayOfRowsOfDifferentLengths) {
    VORNPolygonNetWeight3D poles(2, VORNPolygonWeight3D(2));
    // Row 0 keeps two poles and row 1 has nine, so no rectangular array can hold them.
    poles[1].resize(9);
    Gk_Partition const knots(1, {{0, 2}, {1, 2}});
    VORNScriptedGeometry surface;
    surface.spline = VORNBSplineNetDef3D(knots, knots, poles, false, false, VORNBSplineNetDef3D::UnknownPole,
                                         VORNBSplineNetDef3D::UnknownPole, false);
    Exporter exporter;
    int n[8], *multiplicities[2];
    double* arrays[4];
    EXPECT_EQ(exporter.GetBSplineSurface(exporter.add(surface, Exporter::VORNGeometryTypeSurface), n[0], n[1], n[2],
                                         n[3], arrays[0], arrays[1], n[4], arrays[2], multiplicities[0], n[5],
                                         arrays[3], multiplicities[1], n[6], n[7]),
              VORN_E_FAIL);
}

TEST(ScriptedExporter, FailsOnDemandAndCountsWhatIsOut) {
    Exporter exporter;
    VORNScriptedGeometry curve;
    curve.parts = {VORNIdentifier(), VORNIdentifier()};
    // A row holds a point, its parameter and a tangent. Hence points[5] below is the second row's
    // z, and tangents[4] leads to the second row's y.
    curve.chart = {{1, 2, 3, 0.1, 1, 0, 0}, {4, 5, 6, 0.2, 0, 1, 0}};
    curve.spline = VORNBSplineDef3D({1, {{0, 2}, {1, 2}}}, {{{0, 0, 0}, 1.0}, {{1, 0, 0}, 2.0}}, false);
    VORNIdentifier const id = exporter.add(curve, Exporter::VORNGeometryTypeCurve);

    int degree = 0, poleCount = 0, knotCount = 0, form = 0, *multiplicities = nullptr;
    double *poles = nullptr, *knots = nullptr, *weights = nullptr;
    auto const ask = [&] {
        return exporter.GetBSplineCurve(id, degree, poleCount, poles, knotCount, knots, multiplicities, weights, form);
    };
    // The 2 lets the first call through and fails the second.
    exporter.failNext("GetBSplineCurve", VORN_E_ERROR, 2);
    EXPECT_EQ(ask(), VORN_S_OK);
    EXPECT_EQ(weights[1], 2.0);
    // Poles, knots, multiplicities and weights make four.
    EXPECT_EQ(exporter.arraysOut(), 4);
    exporter.ReleaseBSplineCurve(poles, knots, multiplicities, weights);
    EXPECT_EQ(ask(), VORN_E_ERROR);
    EXPECT_EQ(poles, nullptr);
    EXPECT_EQ(exporter.calls("GetBSplineCurve"), 2);

    VORNIdentifier first, second;
    int count = 0;
    double *points = nullptr, **parameters = nullptr, **tangents = nullptr;
    bool firstIsEnd = true, lastIsEnd = true;
    EXPECT_EQ(
        exporter.GetIntersectionCurve(id, first, second, count, points, parameters, tangents, firstIsEnd, lastIsEnd),
        VORN_S_OK);
    EXPECT_EQ(points[5], 6.0);
    EXPECT_EQ(*parameters[1], 0.2);
    EXPECT_EQ(*tangents[4], 1.0);
    exporter.ReleaseIntersectionCurve(count, points, parameters, tangents);
    // Zero here also shows that the failed call lent nothing.
    EXPECT_EQ(exporter.arraysOut(), 0);
}

} // namespace
