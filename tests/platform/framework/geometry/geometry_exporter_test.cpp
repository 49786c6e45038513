/*
 * Sends curves and surfaces through the geometry exporter, rebuilds them with GeometryReader from
 * what it tells, and compares the result with the original at sample parameters. The exporter's
 * own evaluation is compared at the same places, so definition and evaluation must agree with each
 * other too. Tables of shapes are crossed with maps and orientations, because a wrong sign or
 * swapped parameter may show in one combination alone. The last tests cover surfaces without a
 * definition of their own and requests that do not fit the geometry.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "platform/framework/documents/gk_geometry_exporter.h"
#include "tests/platform/framework/geometry/shapes.h"
#include "tests/support/near_points.h"

namespace {

constexpr double tolerance = 1e-6; // derivatives are differences

// Five poles of degree 3 need nine knots, here 4 + 1 + 4. The rational form has weights from 1 to
// 2.2, the other has 1 throughout.
VORNBSplineDef3D cubic(bool rational) {
    VORNPolygonWeight3D poles;
    double const xyz[][3] = {{3, 0, 0}, {4, 1, 2}, {6, 0, 3}, {5, 2, 5}, {4, 1, 7}};
    for (int i = 0; i < 5; ++i)
        poles.emplace_back(VORNPoint3D(xyz[i][0], xyz[i][1], xyz[i][2]), rational ? 1 + 0.3 * i : 1.0);
    return {{3, {{0, 4}, {0.4, 1}, {1, 4}}}, poles, false};
}

// A frame that lies along no axis.
VORNPoint3D const center(1, -2, 3), x = VORNPoint3D(2, 1, -1).Normalize(), z = cross(x, {0.3, 1, 0.2}).Normalize(),
                                    y = cross(z, x);

struct CurveCase {
    char const* name;
    VORNBaseCurve3DHandle curve;
};

std::vector<CurveCase> curves() {
    VORNEllipseDef3D const ellipse(center, x * 3.0, y * 2.0);
    return {{"line", new TestCurve(VORNLineDef3D(center, x * 2.5))},
            {"circle", new TestCurve(VORNEllipseDef3D(center, x * 2.0, y * 2.0))},
            {"ellipse", new TestCurve(ellipse)},
            {"ellipse from its minor axis", new TestCurve(ellipse, true)},
            {"spline", new TestCurve(VORNBSCurveDef3D(cubic(false)))},
            {"rational spline", new TestCurve(VORNBSCurveDef3D(cubic(true)))}};
}

VORNIdentifier idOf(void* native) { return {native, "", nullptr, "", {}}; }

TEST(GkGeometryExporter, CurvesComeBackAsTheyWere) {
    VORNGkGeometryExporter exporter(nullptr);
    GeometryReader importer(exporter);
    Gk_LinMap const reversed(-1, 0), stretched(0.5, 0.25);
    for (CurveCase const& row : curves())
        for (Gk_LinMap const* map : {static_cast<Gk_LinMap const*>(nullptr), &reversed, &stretched}) {
            // The angle of an ellipse cannot be stretched: there only the direction varies.
            bool const isConic = row.curve->GetVORNCurveType() == VORNCurveType::Ellipse ||
                                 row.curve->GetVORNCurveType() == VORNCurveType::Circle;
            if (isConic && map == &stretched) continue;
            SCOPED_TRACE(std::string(row.name) + (!map ? "" : map == &reversed ? ", reversed" : ", stretched"));
            VORNCurve3DHandle const curve = VORNCurve3D::Create(row.curve, map);
            // The identifier holds a bare pointer, so curve has to stay alive as long as id is in
            // use.
            VORNIdentifier const id = idOf(curve->GetNativePointer());
            auto const imported = importer.curve(id);
            double low = 0, high = 0;
            ASSERT_EQ(exporter.GetCurveDomain(id, low, high), VORN_S_OK);
            for (double const fraction : {0.0, 0.3, 0.55, 0.9, 1.0}) {
                double const t = std::lerp(low, high, fraction);
                Xyz point, tangent;
                ASSERT_EQ(exporter.EvaluateCurve(id, t, point, tangent), VORN_S_OK);
                expectNear(imported(t), curve->eval(t), tolerance, "definition");
                expectNear(point, curve->eval(t), tolerance, "evaluation");
                // The central difference needs 1e-4 of room on both sides. At fractions 0 and 1
                // the clamp moves t, and the tangent is not compared there. The factor 5e3 is 1 /
                // (2 * 1e-4), so the length of the tangent is checked along with its direction.
                double const inside = std::clamp(t, low + 1e-4, high - 1e-4);
                if (inside == t)
                    expectNear(tangent, (curve->eval(t + 1e-4) - curve->eval(t - 1e-4)) * 5e3, tolerance, "tangent");
            }
        }
}

struct SurfaceCase {
    char const* name;
    TestSurface::Definition definition;
};

std::vector<SurfaceCase> surfaces() {
    // Four rows of three poles. The weights differ from 1 in row 1 alone, where they are 1, 1.2
    // and 1.4, so swapping u and v would not go unnoticed.
    VORNPolygonNetWeight3D net(4);
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 3; ++j)
            net[i].emplace_back(VORNPoint3D(i, 2 * j, std::sin(i + 2 * j)), 1 + 0.2 * (i == 1) * j);
    // The arc's center lies 6 from the axis it is spun about and the arc reaches 2 towards it, so
    // the spun surface stays clear of the axis.
    VORNBaseCurve3DHandle const arc = new TestCurve(VORNEllipseDef3D(center + x * 6.0, x * 2.0, z * 1.5));
    VORNBaseCurve3DHandle const spline = new TestCurve(VORNBSCurveDef3D(cubic(true)));
    // The list holds both orientations of planes and cones, and a torus whose tube radius 3
    // exceeds its main radius 2, so that it crosses itself.
    return {{"plane", Gk_Plane3Def(center, x * 2.0, y * 2.0)},
            {"plane with v reversed", Gk_Plane3Def(center, x * 2.0, y * -2.0)},
            {"cylinder", Gk_Cone3Def(VORNEllipseDef3D(center, x * 5.0, y * 5.0), 1, 0, 2, true)},
            {"cone", Gk_Cone3Def(VORNEllipseDef3D(center, x * 5.0, y * 5.0), std::cos(0.4), std::sin(0.4), 3, false)},
            {"cone that opens the other way",
             Gk_Cone3Def(VORNEllipseDef3D(center, x * 5.0, y * -5.0), std::cos(0.4), std::sin(0.4), 1, false)},
            {"sphere", Gk_Ellipsoid3Def(center, x * 4.0, y * 4.0, z * 4.0)},
            {"torus", Gk_Torus3Def(center, z, x * 7.0, 2, true)},
            {"lemon torus", Gk_Torus3Def(center, z, x * 2.0, 3, false)},
            {"spun arc", Gk_SpunSurface3Def(arc, center, z, {}, {0, 1, 1e-9})},
            {"spun spline", Gk_SpunSurface3Def(spline, {-9, 0, 0}, {0, 0, 1}, {}, {0, 1, 1e-9})},
            {"swept arc", Gk_SweptSurface3Def(arc, y * 3.0 + x)},
            {"swept spline", Gk_SweptSurface3Def(spline, y * 3.0)},
            {"net", VORNBSplineNetDef3D({2, {{0, 3}, {0.5, 1}, {1, 3}}}, {2, {{0, 3}, {1, 3}}}, net, false, false,
                                        VORNBSplineNetDef3D::UnknownPole, VORNBSplineNetDef3D::UnknownPole, false)}};
}

// Every way in which a surface can lie: own normal, map of the base, map and sense of the surface, alone or offset.
TEST(GkGeometryExporter, SurfacesComeBackWithTheirParametersAndNormals) {
    VORNGkGeometryExporter exporter(nullptr);
    GeometryReader importer(exporter);
    Gk_BiLinMap const straight, uTurned(1, -1, 0.9, 1, 1, 0), crossed(0, 1, 0, 0, 1, 0),
        crossedTurned(0, -1, 0.9, 0, 1, 0);
    for (SurfaceCase const& row : surfaces())
        for (int variant = 0; variant < 64; ++variant) {
            // The bits of variant are independent switches, and the upper two pick the base map.
            // For example 37 = 32 + 4 + 1 is a surface along its normal, reversed, with a map of
            // its own, not offset, over uTurned.
            bool const along = variant & 1, sense = variant & 2, ownMap = variant & 4, isOffset = variant & 8;
            Gk_BiLinMap const& map =
                variant & 16 ? (variant & 32 ? crossedTurned : crossed) : (variant & 32 ? uTurned : straight);
            SCOPED_TRACE(row.name + std::string(along ? "" : ", hollow") + (sense ? "" : ", reversed") +
                         (ownMap ? ", mapped" : "") + (isOffset ? ", offset" : "") + ", base map " +
                         std::to_string(variant >> 4));
            Gk_BaseSurface3Handle base = new TestSurface(row.definition, map, along);
            // The offset wraps the base that already has its map and orientation. Its own are
            // neutral, so the variation has to be carried through from below.
            if (isOffset) base = new TestSurface(Gk_OffsetSurface3Def(base, 0.5), Gk_BiLinMap(), true);
            Gk_Surface3Handle const surface = Gk_Surface3::Create(base, sense, ownMap ? crossedTurned : straight);
            VORNIdentifier const id = idOf(surface->GetNativePointer());

            GeometryReader::Surface const imported = importer.surface(id);
            for (VORNPoint2D const& uv : {VORNPoint2D(0.2, 0.3), VORNPoint2D(0.7, 0.45), VORNPoint2D(0.35, 0.8)}) {
                Gk_Flat3 flat;
                VORNPoint3D const point = surface->eval(uv, &flat);
                // The exported surface may have other parameters than the original; imported.map
                // leads from the original's uv to them.
                VORNPoint2D const st = imported.map.apply(uv);
                VORNPoint3D const natural = imported.normal(st[0], st[1]);
                expectNear(imported.point(st[0], st[1]), point, tolerance, "point");
                // The exported sense says whether the natural normal has to be flipped. After that
                // it must match the original's normal, itself flipped when the surface is
                // reversed. Comparing the natural normals directly would fail wherever the export
                // chose the other orientation.
                expectNear(imported.sense ? natural : -natural, sense ? flat.normal() : -flat.normal(), tolerance,
                           "normal in use");
                Xyz evaluated, normal;
                ASSERT_EQ(exporter.EvaluateSurface(id, uv[0], uv[1], evaluated, normal), VORN_S_OK);
                expectNear(evaluated, point, tolerance, "evaluated point");
                // Evaluation answers with the natural normal, before the sense is applied, so a
                // caller has to flip it.
                expectNear(normal, natural, tolerance, "evaluated normal");
            }
            // The range comes in the surface's own parameters, and the imported map must bring it
            // back to the 0 to 1 given in the definition. The name is made a string because
            // comparing two char pointers would compare addresses.
            if (row.name == std::string("spun arc") && !isOffset) {
                double u[2], v[2];
                ASSERT_EQ(exporter.GetSurfaceRange(id, u, v), VORN_S_OK);
                Gk_Span range(u, v);
                range.apply(imported.map);
                EXPECT_NEAR(range.u().low(), 0, 1e-12);
                EXPECT_NEAR(range.u().high(), 1, 1e-12);
            }
            if (HasFailure()) return; // one case says enough
        }
}

TEST(GkGeometryExporter, OtherSurfacesGoOutAsSplinesOverTheirSpan) {
    struct Other : TestSurface { // without limits it makes no net, as some options ask for
        Other() : TestSurface(Gk_Plane3Def(center, x, y), Gk_BiLinMap(), true) {}
        int GetGkSurfaceType3() const override { return Gk_SurfaceType3::Other; }
        void traverse(Gk_SurfaceCallback3* callback) const override {
            // The span is set in the parameters of the base and then taken through the callback's
            // map, so the default callback asks for a net over the right piece.
            callback->span = {{2, 3, 1e-9}, {5, 7, 1e-9}};
            callback->span.apply(callback->map);
            callback->doDefaultCallback(this);
        }
        using TestSurface::bspline;
        VORNBSplineNetDef3D bspline(Gk_Span const& span, Gk_ApproxInfo const*,
                                    Gk_SurfApproxInfoHandle*) const override {
            // A plane is linear in u and v, so degree 1 with its four corner points reproduces it
            // exactly. Two poles of degree 1 need four knots, hence each end twice.
            VORNPolygonNetWeight3D net(2, VORNPolygonWeight3D(2));
            for (int i = 0; i < 2; ++i)
                for (int j = 0; j < 2; ++j)
                    net[i][j] = VORNWeightPoint3D(eval({span.u().locate(i), span.v().locate(j)}, nullptr), 1.0);
            Gk_Partition const u(1, {{span.u().low(), 2}, {span.u().high(), 2}}),
                v(1, {{span.v().low(), 2}, {span.v().high(), 2}});
            return {u, v, net, false, false, VORNBSplineNetDef3D::UnknownPole, VORNBSplineNetDef3D::UnknownPole, false};
        }
    };
    VORNGkGeometryExporter exporter(nullptr);
    Gk_Surface3Handle const surface = Gk_Surface3::Create(new Other, true, Gk_BiLinMap(1, -1, 9, 1, 1, 0));
    GeometryReader::Surface const imported = GeometryReader(exporter).surface(idOf(surface->GetNativePointer()));
    // The map turns u into 9 - u, so 6.4 becomes 2.6 and lies within the base's span of 2 to 3, as
    // 5.5 does within 5 to 7.
    VORNPoint2D const uv(6.4, 5.5), st = imported.map.apply(uv);
    expectNear(imported.point(st[0], st[1]), surface->eval(uv), tolerance, "point");
}

TEST(GkGeometryExporter, RefusesWhatTheGeometryIsNot) {
    VORNGkGeometryExporter exporter(nullptr);
    Gk_Surface3Handle const cone = Gk_Surface3::Create(
        new TestSurface(Gk_Cone3Def(VORNEllipseDef3D(center, x, y), 0.8, 0.6, 1, false), Gk_BiLinMap(), true), true,
        {});
    VORNCurve3DHandle const line = VORNCurve3D::Create(new VORNLine3D(center, x));
    // The value is a marker: none of the refused calls below may write to it, which the last line
    // checks.
    double number = 42;
    Xyz a, b, c;
    EXPECT_EQ(exporter.GetCylinder(idOf(cone->GetNativePointer()), number, a, b, c), VORN_E_ERROR);
    EXPECT_EQ(exporter.GetSphere(idOf(cone->GetNativePointer()), number, a, b, c), VORN_E_ERROR);
    EXPECT_EQ(exporter.GetCircle(idOf(line->GetNativePointer()), number, a, b, c), VORN_E_ERROR);
    // Three failures are kept apart: geometry of another kind gives VORN_E_ERROR, an identifier
    // without an entity VORN_E_INVALID_ARGUMENT, and a line without ends VORN_E_FAIL.
    EXPECT_EQ(exporter.GetCircle(VORNIdentifier(), number, a, b, c), VORN_E_INVALID_ARGUMENT);
    EXPECT_EQ(exporter.GetCurveDomain(idOf(line->GetNativePointer()), number, number), VORN_E_FAIL); // endless
    EXPECT_EQ(number, 42);
}

} // namespace
