/*
 * Checks the importer of parameter curves against a scripted source, both on its own and attached
 * to a coedge. The tests register a spline with the source, run the importer on its identifier and
 * compare the outcome with an evaluation of the source's data that bypasses the importer. They
 * cover position in space, the forms of B-spline, the separation of coincident poles, unusable
 * input and coedges that have no surface. The fixture's source is shared by everything within a
 * test and must have all its arrays back at the end.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "geometry_import/curves/VORNTolmPCurveImporter.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/runtime/numbers.h"
#include "tests/geometry_import/imported.h"
#include "tests/support/default_options.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/scripted_source.h"

namespace {

using Spline = std::unique_ptr<bs2_curve_def>;

// Poles are given as a flat list of u and v, so the pole count is half its length. In a clamped or
// unclamped spline alike the multiplicities add up to poles + degree + 1: bent() has 8 numbers,
// thus 4 poles, and 3 + 1 + 3 = 7 = 4 + 2 + 1.
VORNBSplineDef2D splineOf(int degree, std::vector<double> const& poles, std::vector<double> const& knots,
                          std::vector<int> const& multiplicities, std::vector<double> const& weights = {},
                          bool periodic = false) {
    return {degree,
            static_cast<int>(poles.size() / 2),
            poles.data(),
            static_cast<int>(knots.size()),
            knots.data(),
            multiplicities.data(),
            weights.empty() ? nullptr : weights.data(),
            periodic};
}

// A bent curve within [0, 1] x [0, 1], over [1, 3].
VORNBSplineDef2D bent() { return splineOf(2, {0.1, 0.2, 0.5, 0.9, 0.7, 0.1, 0.9, 0.8}, {1, 2, 3}, {3, 1, 3}); }

class PCurveImporterTest : public DefaultOptionsTest {
protected:
    // Checked after each test, so an importer that gives up halfway must return its arrays too.
    void TearDown() override { EXPECT_EQ(source.arraysOut(), 0); }

    // Expects success even where the caller goes on to expect no curve: a curve that cannot be
    // read is not an error of CreatePCurve. The result outlives the importer and belongs to the
    // caller.
    Spline import(VORNIdentifier const& id, Gk_BiLinMap const& map = {}) {
        VORNTolmPCurveImporter importer(&source, id, map, Gk_Domain(), {});
        EXPECT_EQ(importer.CreatePCurve(), VORN_S_OK);
        return Spline(importer.GetPCurve());
    }

    ScriptedSource source;
};

// Whatever the source calls its parameters, the curve lies on the imported surface where it lay on the source's own.
TEST_F(PCurveImporterTest, ItFollowsTheSourceInSpace) {
    // The four corners do not form a parallelogram, so the net is twisted and a mix-up of u and v
    // shows up as a distance in space.
    double const poles[] = {0, 0, 0, 0, 5, 2, 6, 0, 1, 7, 5, -2}, knots[] = {0, 1};
    int const ends[] = {2, 2};
    VORNBSplineNetDef3D const net(1, 1, 2, 2, poles, nullptr, 2, knots, ends, 2, knots, ends, false, false, false);
    // Each map keeps the unit square within itself, for example by taking u to 1 - u, so the
    // mapped bent() stays on the net, whose knots run from 0 to 1.
    std::pair<char const*, Gk_BiLinMap> const maps[] = {
        {"own", {}},
        {"u reversed", {1, -1, 1, 1, 1, 0}},
        {"crossed", {0, 1, 0, 0, 1, 0}},
        {"crossed, scaled and reversed", {0, 0.5, 0.25, 0, -0.5, 1}},
    };
    std::pair<char const*, VORNMorph3D> const morphs[] = {{"moved", slantingMorph(25.4)},
                                                          {"mirrored", slantingMorph(0.5, true)}};
    FACE* const face = first_face(make_patch());
    COEDGE* const coedge = face->loop()->start();
    for (auto const& [mapName, map] : maps) {
        // The map is part of the surface in the source, so each map needs its own set of surfaces.
        std::pair<char const*, VORNIdentifier> const surfaces[] = {
            {"plane", source.surface(VORNSurfacePlane, {1, 2, 3, 2, 0, 0, 0, 0, 1}, {}, map)},
            {"cylinder", source.surface(VORNSurfaceCylinder, {4, 1, 2, 3, 1, 0, 0, 0, 0, 1}, {}, map)},
            {"cone", source.surface(VORNSurfaceCone, {4, 0.3, -std::sin(0.3), 1, 2, 3, 1, 0, 0, 0, 0, 1}, {}, map)},
            {"sphere", source.surface(VORNSurfaceSphere, {4, 1, 2, 3, 1, 0, 0, 0, 0, 1}, {}, map)},
            {"torus", source.surface(VORNSurfaceTorus, {4, 1, 1, 2, 3, 1, 0, 0, 0, 0, 1}, {}, map)},
            {"B-spline", source.surface(net, map)},
        };
        for (auto const& [surfaceName, surfaceId] : surfaces)
            for (auto const& [morphName, morph] : morphs)
                for (double const scale : {1.0, -2.0})
                    for (bool const sense : {true, false}) {
                        // There are 4 x 6 x 2 x 2 x 2 = 192 combinations, and a failure is of
                        // little use without the name of its own.
                        SCOPED_TRACE(std::string(surfaceName) + ", " + mapName + ", " + morphName + ", scale " +
                                     std::to_string(scale) + (sense ? "" : ", against the coedge"));
                        // The surface has to be imported first: the face needs it before the
                        // coedge can take a curve, and the curve's importer needs the
                        // parameterization found on the way.
                        auto onto = importerOf(source, surfaceId, morph);
                        onto.CreateSurface();
                        std::unique_ptr<surface> const shape(onto.GetSurface());
                        ASSERT_NE(shape, nullptr);
                        face->set_geometry(make_surface(*shape));

                        // The source's parameter t stands for the spline parameter scale * t +
                        // 0.5. With scale -2, the spline's [1, 3] becomes t from -1.25 to -0.25,
                        // which has length 1 = 2 / 2.
                        VORNIdentifier const id = source.pcurve(bent(), scale, 0.5);
                        VORNTolmPCurveImporter importer(&source, id, coedge, onto.GetSourceSurfaceParameterization(),
                                                        Gk_Domain(), sense, {});
                        EXPECT_EQ(importer.CreatePCurve(), VORN_S_OK);
                        pcurve const made = coedge->geometry()->equation();
                        // The coedge must hold the very curve that the importer reports, not an
                        // equal one.
                        ASSERT_EQ(importer.GetPCurve(), made.cur());

                        // The reader takes its data from the source directly, which gives an
                        // expectation independent of both importers.
                        GeometryReader reader(source);
                        auto const on = reader.surface(surfaceId);
                        auto const own = reader.pcurve(id);
                        QEBinterval const range = made.param_range();
                        EXPECT_NEAR(range.length(), 2 / std::abs(scale), 1e-12);
                        double worst = 0;
                        for (int i = 0; i <= 10; ++i) {
                            double const t = range.interpolate(i / 10.0);
                            // Against the coedge, the made curve runs backwards with negated
                            // parameters, so its t belongs to the source's -t. The surface's map
                            // then leads from the source's parameters to those in which the reader
                            // evaluates the surface.
                            VORNPoint2D const uv = on.map.apply(own(sense ? t : -t));
                            VORNPoint3D const wanted = moved(on.point(uv[0], uv[1]), morph);
                            // Compared in space rather than in u and v, since the imported surface
                            // may be parameterized differently from the source's.
                            double const off = (Ko_Pt3(shape->eval_position(made.eval_position(t))) - wanted).Length();
                            if (!(off <= worst)) worst = off;
                        }
                        EXPECT_LE(worst, 1e-9);
                    }
    }
}

TEST_F(PCurveImporterTest, EveryFormOfBSplineKeepsItsShape) {
    // The middle weight that makes the quadratic a true quarter circle. Halfway, each coordinate
    // is (0.25 + 0.5h) / (0.5 + 0.5h) = 0.7071, which lies on the unit circle.
    double const h = std::sqrt(0.5);
    // Equal weights cancel out, so that row must come back as not rational. The unclamped row
    // repeats its first two poles at the end and has nine single knots for 6 + 2 + 1; it is the
    // one row whose import leaves a report.
    struct {
        char const* name;
        VORNBSplineDef2D spline;
        bool rational, periodic;
        int reports;
    } const cases[] = {
        {"plain", bent(), false, false, 0},
        {"quarter circle", splineOf(2, {1, 0, 1, 1, 0, 1}, {0, 1}, {3, 3}, {1, h, 1}), true, false, 0},
        {"weights without effect", splineOf(1, {1, 0, 1, 1}, {0, 1}, {2, 2}, {1, 1}), false, false, 0},
        {"closed", splineOf(1, {0, 0, 1, 0, 1, 1, 0, 0}, {0, 1, 2, 3}, {2, 1, 1, 2}, {}, true), false, true, 0},
        {"unclamped",
         splineOf(2, {0, 0, 1, 0, 1, 1, 0, 1, 0, 0, 1, 0}, {-2, -1, 0, 1, 2, 3, 4, 5, 6}, std::vector<int>(9, 1), {},
                  true),
         false, true, 1},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        // Cleared for each row, so that the count below belongs to this import alone.
        Gk_ErrMgr::ClearReports();
        Spline const made = import(source.pcurve(row.spline));
        EXPECT_EQ(Gk_ErrMgr::GetReportCount(), row.reports);
        ASSERT_NE(made, nullptr);
        EXPECT_EQ(made->get_cur()->rational, row.rational);
        EXPECT_EQ(bs2_curve_periodic(made.get()) != 0, row.periodic);
        // No map, scale or offset is given here, so range and points must agree with the source's
        // spline as they stand.
        Gk_Domain const domain = row.spline.domain();
        EXPECT_TRUE(bs2_curve_range(made.get()) == QEBinterval(domain.low(), domain.high()));
        for (int i = 0; i <= 8; ++i) {
            double const t = domain.locate(i / 8.0);
            VORNPoint2D const at = Ko_Pt2(bs2_curve_position(t, made.get()));
            EXPECT_LT((at - evaluate(row.spline, t)).Length(), 1e-12) << "at " << t;
        }
    }
}

// Pulled apart, the curve still runs through the parameters that the source asked for. What the kernel sees counts,
// however much the surface's map shrinks or stretches.
TEST_F(PCurveImporterTest, CoincidentPolesArePulledApartOnRequest) {
    // The two middle poles coincide at (1, 0). The spline parameter is 10 - t, so [0, 3] turns
    // into [7, 10] and runs the other way.
    VORNIdentifier const id = source.pcurve(splineOf(1, {0, 0, 1, 0, 1, 0, 2, 0}, {0, 1, 2, 3}, {2, 1, 1, 2}), -1, 10);
    for (bool const wanted : {false, true})
        for (double const scale : {0.01, 2.0}) {
            Ko_OptionDoc::FixCtrlPtCoinOfPCurve->SetValue(wanted);
            // Only u is scaled, and the poles differ only in u, so the scale acts fully on any gap
            // between them.
            Spline const made = import(id, {1, scale, 0, 1, 1, 0});
            ASSERT_NE(made, nullptr);
            bs_curve_data const& data = *made->get_cur();
            // Reversal merely swaps poles 1 and 2, so the pair is the same in either direction.
            // The gap is the same for both scales, which shows that it is set after the map has
            // been applied.
            EXPECT_NEAR(data.point(1).distance_to_point(data.point(2)), wanted ? QEBresabs / 10 : 0, 1e-12);
            EXPECT_TRUE(bs2_curve_range(made.get()) == QEBinterval(7, 10));
            // Here t = 7 is the spline's end at 3, with the pole (2, 0), so u is 0.02 for the
            // scale 0.01 and 4 for the scale 2.
            EXPECT_NEAR(bs2_curve_position(7, made.get()).u, 2 * scale, 1e-12);
            EXPECT_NEAR(bs2_curve_position(10, made.get()).u, 0, 1e-12);
        }
}

TEST_F(PCurveImporterTest, WithoutAUsableCurveThereIsNone) {
    double const nan = std::numeric_limits<double>::quiet_NaN();
    // Without a source, or with a curve of unknown type, CreatePCurve itself fails. The cases that
    // go through import() succeed and yield a null curve instead.
    VORNTolmPCurveImporter orphan(nullptr, VORNIdentifier(), Gk_BiLinMap(), Gk_Domain(), {});
    EXPECT_EQ(orphan.CreatePCurve(), VORN_E_FAIL);

    VORNIdentifier const foreign = source.pcurve(bent());
    // The type is changed after registration, so the identifier is still known to the source and
    // only the kind of curve is wrong.
    source.geometry(foreign).type = 2;
    VORNTolmPCurveImporter unknown(&source, foreign, Gk_BiLinMap(), Gk_Domain(0, 1, 1e-9), {});
    EXPECT_EQ(unknown.CreatePCurve(), VORN_E_FAIL);
    EXPECT_EQ(unknown.GetPCurve(), nullptr);
    // The domain handed to the constructor can still be read after the failure.
    EXPECT_EQ(unknown.getDomain().high(), 1);

    VORNIdentifier const failing = source.pcurve(bent());
    source.failNext("GetBSplinePCurve", 0x1000002);
    EXPECT_EQ(import(failing), nullptr);

    // In order: too few poles for the knots, nothing at all, a degree too high for two poles,
    // multiplicities that are not positive, a NaN pole, a NaN knot, a range without length, a
    // negative degree, and multiplicities whose sum overflows an int.
    VORNBSplineDef2D const bad[] = {
        splineOf(1, {1, 1}, {0, 1}, {2, 2}),
        splineOf(1, {}, {}, {}),
        splineOf(3, {0, 0, 1, 1}, {0, 1}, {2, 2}),
        splineOf(1, {0, 0, 1, 1}, {0, 1}, {0, -5}),
        splineOf(1, {0, nan, 1, 1}, {0, 1}, {2, 2}),
        splineOf(1, {0, 0, 1, 1}, {0, nan}, {2, 2}),
        splineOf(1, {0, 0, 1, 1}, {1, 1}, {2, 2}),
        splineOf(-1, {0, 0, 1, 1}, {0, 1}, {2, 2}),
        splineOf(1'000'000'000, {0, 0, 1, 1}, {0, 1}, {std::numeric_limits<int>::max(), 2}),
    };
    // Bad input must be refused whether or not poles are to be pulled apart.
    for (bool const fix : {false, true}) {
        Ko_OptionDoc::FixCtrlPtCoinOfPCurve->SetValue(fix);
        // The pointer difference prints the index of the failing row.
        for (auto const& spline : bad) EXPECT_EQ(import(source.pcurve(spline)), nullptr) << &spline - bad;
        // A sound spline is of no use either if the scale of its parameter is NaN.
        EXPECT_EQ(import(source.pcurve(bent(), nan)), nullptr);
    }
}

// The curve is built, but the coedge stays without; it goes with the importer.
TEST_F(PCurveImporterTest, ACoedgeWithoutASurfaceGetsNone) {
    FACE* const face = first_face(make_patch());
    COEDGE* const coedge = face->loop()->start();
    // Both are cleared, so a curve found on the coedge afterwards could come only from the
    // importer.
    coedge->set_geometry(nullptr);
    face->set_geometry(nullptr);
    // This coedge is in no loop and so has no face to ask for a surface, while the other has a
    // face whose surface is gone.
    COEDGE* const loose = new COEDGE(line_between(vertex_at({}), vertex_at({1, 0, 0})), 0);
    for (COEDGE* each : {coedge, loose}) {
        VORNTolmPCurveImporter importer(&source, source.pcurve(bent()), each, Gk_BiLinMap(), Gk_Domain(), true, {});
        EXPECT_EQ(importer.CreatePCurve(), VORN_S_OK);
        EXPECT_NE(importer.GetPCurve(), nullptr);
        EXPECT_EQ(each->geometry(), nullptr);
    }
}

} // namespace
