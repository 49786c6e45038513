/*
 * Converts scripted curves, surfaces, points and parameter curves into kernel entities and checks
 * that they lie where the source says, at the same parameters and at the importer's scale.
 * GeometryReader evaluates the source's description on its own and serves as the yardstick. Other
 * tests cover refusals, failing queries, exceptions and false counts; in these, the source's
 * arraysOut tells whether all arrays lent to the importer went back. The last two tests call the
 * static knot helpers directly.
 */
#include <gtest/gtest.h>

#include <climits>
#include <cmath>
#include <functional>
#include <limits>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "foundation/conversions.h"
#include "geometry_import/VORNTolmGeometryImporter.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/geometry_import/lying_source.h"
#include "tests/support/geometry_reader.h"
#include "tests/support/near_points.h"
#include "tests/support/scripted_source.h"

namespace {

// Both the sine and the cosine of 45 degrees: the middle weight of a quarter circle, and the sine
// term of the cones below.
double const half = std::sqrt(0.5);

VORNBSplineDef3D roundArc() { // a quarter circle as only weights can make it
    // At parameter 0.5 the weights bring x and y to 3.5355, which is 5 / √2 and on the circle.
    // Without them both would be 3.75, so a lost weight shows.
    double const poles[] = {5, 0, 0, 5, 5, 0, 0, 5, 0}, knots[] = {0, 1}, weights[] = {1, half, 1};
    int const multiplicities[] = {3, 3};
    return {2, 3, poles, 2, knots, multiplicities, weights, false};
}

VORNBSplineDef3D wiggleFrom(double start) { // over one unit of the parameter
    double const poles[] = {0, 0, 0, 2, 3, 1, 5, 3, -1, 7, -2, 0}, knots[] = {start, start + 1};
    int const multiplicities[] = {4, 4};
    return {3, 4, poles, 2, knots, multiplicities, nullptr, false};
}

VORNBSplineDef3D unclampedRing() {
    std::vector<VORNWeightPoint3D> poles;
    std::vector<Gk_BreakPt> knots;
    // Eight poles stand 45 degrees apart, and the last three repeat the first three, as degree 3
    // needs to close smoothly.
    for (int i = 0; i < 11; ++i)
        poles.emplace_back(VORNPoint3D(5 * std::cos(i * M_PI / 4), 3 * std::sin(i * M_PI / 4), 1), 1.0);
    // Eleven poles of degree 3 need 15 knots. They run singly from -3 to 11, so none is repeated
    // at the ends, and the usable range is 0 to 8.
    for (int i = 0; i < 15; ++i) knots.emplace_back(i - 3.0, 1);
    return {Gk_Partition(3, knots), poles, true};
}

// A cubic net of 5 x 4 poles over [0, 1] x [2, 4], with the heights left to the caller. The knot
// counts have to fit the poles: 4 + 1 + 4 = 5 + 3 + 1 in u, and 4 + 4 = 4 + 3 + 1 in v.
VORNBSplineNetDef3D wave(std::function<double(int, int)> const& height) {
    std::vector<double> poles;
    for (int i = 0; i < 5; ++i)
        for (int j = 0; j < 4; ++j) poles.insert(poles.end(), {2.0 * i, 3.0 * j, height(i, j)});
    double const uKnots[] = {0, 0.5, 1}, vKnots[] = {2, 4};
    int const uMultiplicities[] = {4, 1, 4}, vMultiplicities[] = {4, 4};
    return {3,     3,     5,    4, poles.data(), nullptr, 3, uKnots, uMultiplicities, 2, vKnots, vMultiplicities,
            false, false, false};
}
VORNBSplineNetDef3D wave() {
    return wave([](int i, int j) { return (i * j) % 3; });
}

VORNBSplineDef2D trace(bool periodic) {
    // Starts and ends at (0.1, 2.1), so it may be called periodic, and it stays within the wave's
    // parameter range.
    double const poles[] = {0.1, 2.1, 0.9, 2.5, 0.5, 3.9, 0.1, 2.1}, knots[] = {0, 1};
    int const multiplicities[] = {4, 4};
    return {3, 4, poles, 2, knots, multiplicities, nullptr, periodic};
}

TEST(GeometryImporterTest, CurvesLieWhereTheSourceSaysAtItsParameters) {
    ScriptedSource source;
    // The circles and ellipses are followed to 7, past a full turn of about 6.28. The last spline
    // has the knots 131072 and 131073, which differ by less than 1e-5 of their size, so a
    // comparison relative to that size could take them for one.
    struct {
        char const* name;
        VORNIdentifier id;
        double low, high;
    } const rows[] = {
        {"line", source.curve(VORN3DCurveLine, {1, 2, 3, 0.6, 0, 0.8}), -3, 5},
        {"circle", source.curve(VORN3DCurveCircle, {5, 1, 2, 3, 0, 1, 0, 0.6, 0, 0.8}), 0, 7},
        {"ellipse", source.curve(VORN3DCurveEllipse, {4, 1, 1, 2, 3, 0, 1, 0, 0.6, 0, 0.8}), 0, 7},
        {"ellipse, longer across", source.curve(VORN3DCurveEllipse, {1, 4, 0, 0, 0, 1, 0, 0, 0, 0, 1}), 0, 7},
        {"weighted spline", source.curve(roundArc()), 0, 1},
        {"unclamped periodic spline", source.curve(unclampedRing()), 0, 7.9},
        {"spline far along its parameter", source.curve(wiggleFrom(1 << 17)), 1 << 17, (1 << 17) + 1},
    };
    VORNTolmGeometryImporter importer(&source, 2.0);
    for (auto const& row : rows) {
        SCOPED_TRACE(row.name);
        CURVE* made = nullptr;
        ASSERT_EQ(importer.ConvertCurve(row.id, made), VORN_S_OK);
        auto const want = GeometryReader(source).curve(row.id);
        for (int i = 0; i <= 20; ++i) {
            double const t = std::lerp(row.low, row.high, i / 20.0);
            // The scale applies to the place and not to the parameter: the same t goes into both
            // sides.
            expectNear(Ko_Pt3(made->equation()->eval_position(t)), want(t) * 2.0);
        }
        CURVE* again = nullptr;
        EXPECT_EQ(importer.ConvertCurve(row.id, again), VORN_S_OK);
        // Curves aren't shared: each conversion makes a new entity, unlike with surfaces.
        EXPECT_NE(again, made);
    }
    EXPECT_EQ(source.arraysOut(), 0);
}

TEST(GeometryImporterTest, SurfacesLieWhereTheSourceSaysAtItsStandardParameters) {
    ScriptedSource source;
    // The source's cones carry both the angle and a sine term of the opposite sign. The closing
    // cone negates the two together, so that they still agree.
    double const angle = 0.5, sineTerm = -std::sin(angle);
    struct {
        char const* name;
        VORNIdentifier id;
        // Default range for the analytic shapes, in the standard parameters; the spline brings its
        // own range, since it ends there.
        Gk_Span span{{Gk_Domain::Bounded, -1, 1, 1e-9}, {Gk_Domain::Bounded, 0, 6, 1e-9}};
    } const rows[] = {
        {"plane", source.surface(VORNSurfacePlane, {1, 2, 3, 0, 1, 0, 0.6, 0, 0.8})},
        {"cylinder", source.surface(VORNSurfaceCylinder, {5, 1, 2, 3, 0, 1, 0, 0.6, 0, 0.8})},
        {"cone", source.surface(VORNSurfaceCone, {5, angle, sineTerm, 1, 2, 3, 0, 1, 0, 0.6, 0, 0.8})},
        {"closing cone", source.surface(VORNSurfaceCone, {5, -angle, -sineTerm, 1, 2, 3, 0, 1, 0, 0.6, 0, 0.8})},
        {"upright sphere", source.surface(VORNSurfaceSphere, {5, 1, 2, 3, 1, 0, 0, 0, 0, 1})},
        {"torus", source.surface(VORNSurfaceTorus, {5, 1, 1, 2, 3, 0, 1, 0, 0.6, 0, 0.8})},
        {"spline", source.surface(wave()), {{Gk_Domain::Bounded, 0, 1, 1e-9}, {Gk_Domain::Bounded, 2, 4, 1e-9}}},
    };
    VORNTolmGeometryImporter importer(&source, 2.0);
    for (auto const& row : rows) {
        SCOPED_TRACE(row.name);
        SURFACE* made = nullptr;
        ASSERT_EQ(importer.ConvertSurface(row.id, made), VORN_S_OK);
        auto const want = GeometryReader(source).surface(row.id);
        for (int i = 0; i < 25; ++i) {
            // Walks a grid of 5 x 5 with one counter. The first division is between integers on
            // purpose: i = 7 gives row 1 and column 2, so the fractions 0.25 and 0.5.
            double const u = row.span.u().locate(i / 5 / 4.0), v = row.span.v().locate(i % 5 / 4.0);
            expectNear(Ko_Pt3(made->equation()->eval_position({u, v})), want.point(u, v) * 2.0);
        }
    }
    EXPECT_EQ(source.arraysOut(), 0);
}

TEST(GeometryImporterTest, FacesOnOneSourceSurfaceShareOneEntity) {
    ScriptedSource source;
    VORNTolmGeometryImporter importer(&source, 2.0);
    std::vector<SURFACE*> first;
    std::vector<VORNIdentifier> ids;
    for (int i = 0; i < 40; ++i) {
        ids.push_back(source.surface(VORNSurfaceSphere, {i + 1.0, 0, 0, 0, 1, 0, 0, 0, 0, 1}));
        // The new null element is itself the output, and the call is over before the vector can
        // grow and move it.
        ASSERT_EQ(importer.ConvertSurface(ids[i], first.emplace_back()), VORN_S_OK);
    }
    // Counted after the first round. The second round must not raise it, which shows that known
    // surfaces are found by their Id without asking the source again.
    int const asked = source.calls("GetSurfaceType") + source.calls("GetSphere");
    for (int i = 0; i < 40; ++i) {
        SURFACE* again = nullptr;
        EXPECT_EQ(importer.ConvertSurface(ids[i], again), VORN_S_OK);
        EXPECT_EQ(again, first[i]);
        EXPECT_EQ(static_cast<sphere const*>(again->equation())->radius, 2.0 * (i + 1));
    }
    EXPECT_EQ(source.calls("GetSurfaceType") + source.calls("GetSphere"), asked);
    // An Id that is already known can't be given another entity, and the refusal leaves the first
    // one in place.
    EXPECT_EQ(importer.AddSurface(ids[0], first[1]), VORN_E_FAIL);
    SURFACE* found = nullptr;
    EXPECT_EQ(importer.FindSurface(ids[0], found), VORN_S_OK);
    EXPECT_EQ(found, first[0]);
}

TEST(GeometryImporterTest, AConeGivenByItsApexStandsOnACircleOfRadiusOne) {
    ScriptedSource source;
    VORNTolmGeometryImporter importer(&source, 1.0);
    double const angle = M_PI / 4;
    // At 45 degrees the radius grows by as much as the height. The base is placed at the height of
    // its radius, so both cones have their tip at the origin and radius 1 at height 1.
    for (double const radius : {0.0, 0.0009}) { // the apex itself, and a base too small to stand on
        SURFACE* made = nullptr;
        VORNIdentifier const id =
            source.surface(VORNSurfaceCone, {radius, angle, -half, 0, 0, radius, 1, 0, 0, 0, 0, 1});
        ASSERT_EQ(importer.ConvertSurface(id, made), VORN_S_OK);
        auto const& shape = static_cast<cone const&>(*made->equation());
        expectNear(Ko_Pt3(shape.base.centre), {0, 0, 1});
        EXPECT_NEAR(shape.base.major.len(), 1.0, 1e-12);
        EXPECT_EQ(shape.u_reversed, 1);
    }
}

TEST(GeometryImporterTest, ALemonTorusHasANegativeMajorRadius) {
    ScriptedSource source;
    VORNTolmGeometryImporter importer(&source, 1.0);
    // Radius 2 with a tube of radius 3 makes a torus that cuts itself. Kind 3 asks for the form
    // that the kernel marks with a negative major radius; kind 1 keeps it positive.
    for (int const kind : {1, 3}) {
        VORNIdentifier const id = source.surface(VORNSurfaceTorus, {2, 3, 0, 0, 0, 1, 0, 0, 0, 0, 1});
        source.geometry(id).kind = kind;
        SURFACE* made = nullptr;
        ASSERT_EQ(importer.ConvertSurface(id, made), VORN_S_OK);
        EXPECT_EQ(static_cast<torus const*>(made->equation())->major_radius, kind == 3 ? -2.0 : 2.0);
    }
}

TEST(GeometryImporterTest, ParameterCurvesKeepTheSurfacesParameters) {
    ScriptedSource source;
    VORNTolmGeometryImporter importer(&source, 2.0);
    SURFACE* on = nullptr;
    ASSERT_EQ(importer.ConvertSurface(source.surface(wave()), on), VORN_S_OK);
    // Forms 2 and 3 both call the curve periodic, but only form 3 may get a period, which is then
    // the length of the knot range, 1.
    for (int const form : {1, 2, 3}) {
        VORNIdentifier const id = source.pcurve(trace(form != 1));
        source.geometry(id).form[0] = form;
        PCURVE* made = nullptr;
        ASSERT_EQ(importer.ConvertPCurve(id, *on, made), VORN_S_OK);
        auto const want = GeometryReader(source).pcurve(id);
        for (double const t : {0.0, 0.3, 0.8}) {
            QEBpar_pos const uv = made->equation().eval(t);
            // The importer scales by 2, yet the parameter curve must come out unscaled, for the
            // surface keeps its parameters while its shape grows.
            expectNear({uv.u, uv.v, 0}, {want(t)[0], want(t)[1], 0});
        }
        EXPECT_EQ(made->equation().param_period(), form == 3 ? 1.0 : 0.0);
    }
    EXPECT_EQ(source.arraysOut(), 0);
}

TEST(GeometryImporterTest, NoParameterCurveIsBetterThanOneThatMisses) {
    ScriptedSource source;
    VORNTolmGeometryImporter importer(&source, 2.0);
    double const tilt = -half;
    // All of these surfaces convert; the question is whether the kernel's surface still counts as
    // the source's does. It doesn't where an axis has the length 25.4, where a cone is rebuilt on
    // a circle away from its apex, for the lying sphere, or where the spline has a map of its own.
    // Then the parameter curve must be refused.
    struct {
        char const* name;
        VORNIdentifier ground;
        bool fits;
    } const rows[] = {
        {"plane", source.surface(VORNSurfacePlane, {1, 2, 3, 1, 0, 0, 0, 0, 1}), true},
        {"plane that counts inches", source.surface(VORNSurfacePlane, {1, 2, 3, 25.4, 0, 0, 0, 0, 1}), false},
        {"cone", source.surface(VORNSurfaceCone, {5, M_PI / 4, tilt, 0, 0, 0, 1, 0, 0, 0, 0, 1}), true},
        {"cone given by its apex", source.surface(VORNSurfaceCone, {0, M_PI / 4, tilt, 0, 0, 0, 1, 0, 0, 0, 0, 1}),
         false},
        {"sphere", source.surface(VORNSurfaceSphere, {5, 1, 2, 3, 1, 0, 0, 0, 0, 1}), true},
        {"lying sphere", source.surface(VORNSurfaceSphere, {5, 1, 2, 3, 0, 1, 0, 1, 0, 0}), false},
        {"spline", source.surface(wave()), true},
        {"spline with parameters of its own", source.surface(wave(), {{{0.5, 0}, true}, {{1, 0}, false}}), false},
    };
    for (auto const& row : rows) {
        SURFACE* on = nullptr;
        PCURVE* made = nullptr;
        ASSERT_EQ(importer.ConvertSurface(row.ground, on), VORN_S_OK) << row.name;
        EXPECT_EQ(importer.ConvertPCurve(source.pcurve(trace(false)), *on, made) == VORN_S_OK, row.fits) << row.name;
        EXPECT_EQ(made != nullptr, row.fits) << row.name;
    }
}

TEST(GeometryImporterTest, APointIsNotScaled) {
    ScriptedSource source;
    APOINT* made = nullptr;
    // The importer has the scale 2, but the point keeps its coordinates; a caller who needs it
    // scaled has to do that.
    EXPECT_EQ(VORNTolmGeometryImporter(&source, 2.0).ConvertPoint(source.point(1, 2, 3), made), VORN_S_OK);
    expectNear(Ko_Pt3(made->coords()), {1, 2, 3});
    source.failNext("GetPoint", VORN_E_ERROR);
    EXPECT_EQ(VORNTolmGeometryImporter(&source, 2.0).ConvertPoint(source.point(1, 2, 3), made), VORN_E_ERROR);
    // A failing point clears the output, whereas refused curves and surfaces leave theirs
    // untouched, as the tests below check.
    EXPECT_EQ(made, nullptr);
}

// What can't be translated is refused with its code, and nothing is written.
struct GeometryImporterRefusals : testing::Test {
    ScriptedSource source;
    VORNTolmGeometryImporter importer{&source, 1.0};
    // Bare entities put into the outputs before a call, so that a refusal that writes there, even
    // a null, is noticed.
    CURVE* const curveBefore = new CURVE;
    SURFACE* const surfaceBefore = new SURFACE;
    std::string said;

    GeometryImporterRefusals() {
        // The output function holds this fixture's address, so the destructor has to take it away
        // again before the text goes.
        VORNError::SetOutput([this](std::string const& text) { said += text; });
    }
    ~GeometryImporterRefusals() override { VORNError::SetOutput({}); }

    // Expects the given code, an unchanged output, and that every array lent out has come back.
    void expectNoCurve(VORNIdentifier const& id, QEBIResult code = VORN_E_FAIL) {
        CURVE* made = curveBefore;
        EXPECT_EQ(importer.ConvertCurve(id, made).GetCode(), code.GetCode());
        EXPECT_EQ(made, curveBefore);
        EXPECT_EQ(source.arraysOut(), 0);
    }
    void expectNoSurface(VORNIdentifier const& id, QEBIResult code = VORN_E_FAIL) {
        SURFACE* made = surfaceBefore;
        EXPECT_EQ(importer.ConvertSurface(id, made).GetCode(), code.GetCode());
        EXPECT_EQ(made, surfaceBefore);
        EXPECT_EQ(source.arraysOut(), 0);
    }
};

TEST_F(GeometryImporterRefusals, ShapesWithoutSizeOrNumbers) {
    // One bad number among good ones is enough for a refusal, be it in a place, a direction, a
    // radius or a pole.
    double const none = std::numeric_limits<double>::quiet_NaN(), endless = std::numeric_limits<double>::infinity();
    expectNoCurve(source.curve(VORN3DCurveLine, {none, 0, 0, 1, 0, 0}));
    expectNoCurve(source.curve(VORN3DCurveCircle, {endless, 0, 0, 0, 1, 0, 0, 0, 0, 1}));
    expectNoCurve(source.curve(VORN3DCurveEllipse, {0, 1, 0, 0, 0, 1, 0, 0, 0, 0, 1}));
    expectNoSurface(source.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, none, 1}));
    // With radius 0 and angle 0 the cone shrinks to its axis. Radius 0 alone is allowed, as the
    // cones given by their apex show.
    expectNoSurface(source.surface(VORNSurfaceCone, {0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}));
    expectNoSurface(source.surface(VORNSurfaceCylinder, {0, 0, 0, 0, 1, 0, 0, 0, 0, 1}));
    expectNoSurface(source.surface(VORNSurfaceSphere, {none, 0, 0, 0, 1, 0, 0, 0, 0, 1}));
    expectNoSurface(source.surface(wave([&](int, int) { return none; })));
}

TEST_F(GeometryImporterRefusals, OtherKinds) {
    for (int const type : {0, 6, -1}) expectNoCurve(source.curve(static_cast<VORN3DCurveType>(type), {}));
    // Nine numbers are supplied so that the refusal comes from the kind and not from a lack of
    // data.
    for (VORNSurfaceType const type :
         {VORNSurfaceNone, VORNSurfaceSpun, VORNSurfaceSwept, VORNSurfaceOffset, VORNSurfaceBlend})
        expectNoSurface(source.surface(type, {1, 2, 3, 4, 5, 6, 7, 8, 9}));
    PCURVE* made = nullptr;
    EXPECT_EQ(importer.ConvertPCurve({}, *make_surface(plane()), made), VORN_E_FAIL);
    // The surface entity here has no equation, so there is nothing on which the curve could lie.
    EXPECT_EQ(importer.ConvertPCurve(source.pcurve(trace(false)), *surfaceBefore, made), VORN_E_FAIL);
}

TEST_F(GeometryImporterRefusals, FailingQueries) {
    VORNIdentifier const line = source.curve(VORN3DCurveLine, {0, 0, 0, 1, 0, 0}), arc = source.curve(roundArc());
    VORNIdentifier const net = source.surface(wave());
    struct {
        char const* query;
        VORNIdentifier id;
    } const curves[] = {{"GetCurveType", line}, {"GetLine", line}, {"GetBSplineCurve", arc}};
    for (auto const& row : curves) {
        // Makes the next call of this one query fail. Its own code has to come through, not the
        // general VORN_E_FAIL.
        source.failNext(row.query, VORN_E_ERROR);
        expectNoCurve(row.id, VORN_E_ERROR);
    }
    // Compares all that was said in three failures: only the line writes a message, the other two
    // stay silent.
    EXPECT_EQ(said, "Invalid line entity");
    EXPECT_EQ(source.calls("ReleaseBSplineCurve"), 1); // exporters end every query about a curve there
    for (char const* const query : {"GetSurfaceType", "GetBSplineSurface"}) {
        source.failNext(query, VORN_E_ERROR);
        expectNoSurface(net, VORN_E_ERROR);
    }
    EXPECT_EQ(source.calls("ReleaseBSplineSurface"), 0); // it handed out nothing
    // An importer without a source refuses the conversion instead of following the null pointer.
    VORNTolmGeometryImporter unfed(nullptr, 1.0);
    SURFACE* made = nullptr;
    EXPECT_EQ(unfed.ConvertSurface(net, made), VORN_E_FAIL);
}

TEST_F(GeometryImporterRefusals, WhatTheKernelCannotScale) {
    VORNIdentifier const id = source.surface(VORNSurfaceSphere, {1, 0, 0, 0, 1, 0, 0, 0, 0, 1});
    VORNTolmGeometryImporter flattening(&source, 0.0);
    SURFACE* made = nullptr;
    EXPECT_EQ(flattening.ConvertSurface(id, made), VORN_E_FAIL);
    // The failed conversion must not leave an entry behind, or a later face on this surface would
    // be given it.
    EXPECT_EQ(flattening.FindSurface(id, made), VORN_E_FAIL);
    VORNTolmGeometryImporter numberless(&source, std::numeric_limits<double>::quiet_NaN());
    CURVE* line = nullptr;
    EXPECT_EQ(numberless.ConvertCurve(source.curve(VORN3DCurveLine, {0, 0, 0, 1, 0, 0}), line), VORN_E_FAIL);
}

TEST_F(GeometryImporterRefusals, ArraysGoBackWhenTheKernelFails) {
    kernel_test_plan plan;
    // These exceptions aren't kernel failures. They have to pass through the importer to the
    // caller, and the arrays must go back on the way.
    plan.act("bs3_curve_from_ctrlpts", [] { throw std::runtime_error("cancelled"); });
    plan.act("sg_smooth_surface_at_disc", [] { throw std::runtime_error("cancelled"); });
    CURVE* curve = nullptr;
    SURFACE* surface = nullptr;
    EXPECT_THROW(importer.ConvertCurve(source.curve(roundArc()), curve), std::runtime_error);
    EXPECT_THROW(importer.ConvertSurface(source.surface(wave()), surface), std::runtime_error);
    EXPECT_EQ(source.arraysOut(), 0);
}

TEST_F(GeometryImporterRefusals, ASurfaceThatTheKernelCannotSmoothComesAsItIs) {
    kernel_test_plan plan;
    // A failure raised by the kernel while smoothing is put up with, since the unsmoothed surface
    // is usable. Compare the foreign exception above, which ends the conversion.
    plan.fail("sg_smooth_surface_at_disc", 1, 0, failure::raised);
    SURFACE* made = nullptr;
    EXPECT_EQ(importer.ConvertSurface(source.surface(wave()), made), VORN_S_OK);
}

// Everything is cancelled, the way back of the arrays too.
TEST(GeometryImporterTest, ACancelledReleaseDoesNotEndTheProcess) {
    struct : ScriptedSource {
        QEBIResult ReleaseBSplineCurve(double*& poles, double*& knots, int*& multiplicities,
                                       double*& weights) override {
            // The arrays go back first and the exception follows, so the release has done its work
            // when it throws.
            ScriptedSource::ReleaseBSplineCurve(poles, knots, multiplicities, weights);
            throw std::runtime_error("cancelled");
        }
    } source;
    VORNTolmGeometryImporter importer(&source, 1.0);
    CURVE* made = nullptr;
    // Here the kernel succeeds and the release alone throws, which must reach the caller.
    EXPECT_THROW(importer.ConvertCurve(source.curve(roundArc()), made), std::runtime_error);
    kernel_test_plan plan;
    plan.act("bs3_curve_from_ctrlpts", [] { throw std::runtime_error("cancelled"); });
    // Now the kernel throws first and the release throws during the unwinding. A second exception
    // that left a destructor then would call std::terminate, so the importer has to hold it back
    // and let the first one pass.
    EXPECT_THROW(importer.ConvertCurve(source.curve(roundArc()), made), std::runtime_error);
}

TEST(GeometryImporterTest, WrongCountsNeverLeadBeyondTheArrays) {
    LyingSource source;
    VORNTolmGeometryImporter importer(&source, 1.0);
    using Way = LyingSource::Way const;
    // Each entry spoils one value of an otherwise good spline. The largest integers also make sums
    // such as poles plus degree plus one, or the total of the multiplicities, overflow unless that
    // is checked before adding.
    void (*const lies[])(Way&) = {
        [](Way& way) { way.poleCount = INT_MAX; },
        [](Way& way) { way.poleCount = -4; },
        [](Way& way) { way.degree = INT_MAX; },
        [](Way& way) { way.degree = 0; },
        [](Way& way) { way.knotCount = 0; },
        [](Way& way) { way.knotCount = INT_MIN; },
        [](Way& way) { way.multiplicities[0] = way.multiplicities[1] = INT_MAX; },
        [](Way& way) { way.multiplicities[0] = way.multiplicities[1] = -3; },
    };
    for (auto const lie : lies) {
        // Spoils the last direction only; for a surface, the other one keeps its true counts.
        source.lie = [=](LyingSource::Spline const& spline) { lie(spline.ways.back()); };
        CURVE* curve = nullptr;
        SURFACE* surface = nullptr;
        EXPECT_EQ(importer.ConvertCurve(source.curve(roundArc()), curve), VORN_E_FAIL);
        EXPECT_EQ(importer.ConvertSurface(source.surface(wave()), surface), VORN_E_FAIL);
        EXPECT_EQ(source.arraysOut(), 0);
    }
}

TEST(GeometryImporterTest, KnotsAreWrittenOutAsOftenAsTheyCount) {
    struct {
        std::vector<int> multiplicities;
        // Multiplicities of 3 and 3 write each knot three times. One of -5 counts as none, so {-5,
        // 2} leaves just the second knot, twice. Nothing to write, or a total beyond int, is
        // refused.
        std::vector<double> want; // none: refused
    } const rows[] = {{{3, 3}, {0, 0, 0, 1, 1, 1}}, {{-5, 2}, {1, 1}}, {{0, 0}, {}}, {{INT_MAX, INT_MAX}, {}}};
    double const knots[] = {0, 1};
    for (auto const& row : rows) {
        // Starts at -1 because a refusal has to set it to 0; otherwise the empty range built below
        // would be wrong.
        int total = -1;
        double* values = nullptr;
        QEBIResult const built =
            VORNTolmGeometryImporter::BuildFullKnotVector(2, knots, row.multiplicities.data(), total, values);
        // The array belongs to the caller, who has to delete it.
        std::unique_ptr<double[]> const owned(values);
        EXPECT_EQ(built, row.want.empty() ? VORN_E_FAIL : VORN_S_OK);
        EXPECT_EQ(std::vector<double>(values, values + total), row.want);
    }
}

TEST(GeometryImporterTest, TheKnotToleranceStaysBelowTheSmallestGap) {
    struct {
        std::vector<double> knots;
        // Wide gaps give the upper limit, 1e-6. A gap of 1e-7 gives 95 percent of itself, 0.95e-7.
        // Below that stands a floor of 1e-10, which a gap of 1e-12 gets although it is narrower.
        // Equal neighbours or a single knot have no gap to measure and are refused.
        double want; // 0: none
    } const rows[] = {{{0, 0.5, 1}, 1e-6}, {{0, 1e-7, 1}, 0.95e-7}, {{0, 1e-12, 1}, 1e-10}, {{0, 0, 1}, 0}, {{5}, 0}};
    for (auto const& row : rows) {
        // Starts at a value that no row expects, so that a refusal is seen to write 0.
        double tolerance = -1.0;
        EXPECT_EQ(VORNTolmGeometryImporter::ComputeKnotTolerance(static_cast<int>(row.knots.size()), row.knots.data(),
                                                                 tolerance),
                  row.want > 0 ? VORN_S_OK : VORN_E_FAIL);
        EXPECT_DOUBLE_EQ(tolerance, row.want);
    }
}

} // namespace
