/*
 * Has a scripted source serve lines, conics and splines, lets the importer turn them into kernel
 * curves, and compares these with the source's own evaluation. Free curves go through freeCurve
 * and are read from the importer. For edges, bareEdge supplies the end points and CreateCurve
 * hangs the geometry on the edge, where sense and positions are then read back. A curve has to be
 * in its source before an importer is built on its identifier. The later tests turn to refusals:
 * failing queries, unknown types, degenerate numbers and senseless maps.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "model/ko_edgetag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/runtime/numbers.h"
#include "tests/geometry_import/edge_source.h"
#include "tests/geometry_import/imported.h"
#include "tests/geometry_import/source_curves.h"
#include "tests/support/default_options.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/scripted_source.h"

namespace {

constexpr double nan = std::numeric_limits<double>::quiet_NaN(), infinite = std::numeric_limits<double>::infinity();

class CurveImporterTest : public DefaultOptionsTest {
protected:
    // CreateCurve has to answer VORN_S_OK even where no curve comes of it, so a caller that
    // expects a refusal checks for a null GetCurve and not for a code. The importer is given the
    // address of the fixture's source and must not outlive the test.
    std::unique_ptr<VORNTolmCurveImporter> freeCurve(VORNIdentifier const& id, VORNMorph3D const& morph = {},
                                                     Gk_Domain const& domain = {}, bool cut = false) {
        auto importer = std::make_unique<VORNTolmCurveImporter>(&source, id, domain, QEBresfit, morph, false, cut);
        EXPECT_EQ(importer->CreateCurve(), VORN_S_OK);
        EXPECT_EQ(source.arraysOut(), 0);
        return importer;
    }

    ScriptedSource source;
};

TEST_F(CurveImporterTest, FreeCurvesRunThroughTheSourcesOwnParameters) {
    struct Row {
        char const* name;
        VORNMorph3D morph;
    } const morphs[] = {
        {"in place", {}}, {"turned and scaled", slantingMorph(25.4)}, {"mirrored", slantingMorph(0.5, true)}};
    for (SourceCurve const& shape : sourceCurves())
        for (Gk_LinMap const& map : {Gk_LinMap(1, 0), Gk_LinMap(2, 3), Gk_LinMap(-0.5, 1)})
            for (Row const& row : morphs) {
                SCOPED_TRACE(std::string(shape.name) + ", " + row.name + ", scale " + std::to_string(map.scale));
                VORNIdentifier const id = shape.addTo(source, map);
                // The map makes the same shape run faster, from another start or, at scale -0.5,
                // backwards. ownDomain needs the same map as addTo, or the range would belong to
                // another parametrisation.
                Gk_Domain const domain = shape.ownDomain(map);
                auto const importer = freeCurve(id, row.morph, domain, true);
                ASSERT_NE(importer->GetCurve(), nullptr);
                EXPECT_EQ(importer->GetCurve()->type(), shape.kernelType);
                expectCurve(*importer->GetCurve(), source, id, row.morph, domain.low(), domain.high());
                QEBinterval const range = importer->GetCurve()->param_range();
                // Held against the importer's domain and not the one passed in, because for conics
                // the importer's domain need not be in the source's parameters.
                EXPECT_NEAR(range.low(), importer->getDomain().low(), 1e-12);
                EXPECT_NEAR(range.high(), importer->getDomain().high(), 1e-12);
            }
}

// Whatever turns the edge against the kernel curve, it runs from its start to its end along the source.
TEST_F(CurveImporterTest, AnEdgeTakesUpEveryReversalInItsSense) {
    for (SourceCurve const& shape : sourceCurves())
        for (double const scale : {1.0, -0.5})
            for (bool const sense : {true, false})
                for (VORNMorph3D const& morph : {VORNMorph3D(), slantingMorph(2, true)}) {
                    SCOPED_TRACE(std::string(shape.name) + ", scale " + std::to_string(scale) +
                                 (sense ? ", along" : ", against"));
                    Gk_LinMap const map(scale, 0.25);
                    VORNIdentifier const id = shape.addTo(source, map);
                    // An edge against its source counts backwards: a source range of 0 to 1
                    // becomes -1 to 0, and edge parameter t stands for source parameter -t. So
                    // domain.low() is where the edge starts, whatever the sense.
                    Gk_Domain const own = shape.ownDomain(map), domain = sense ? own : -own;
                    // Evaluates the source without the importer, so that a mistake in the importer
                    // can't slip into the expected points as well.
                    auto const at = [&, curve = GeometryReader(source).curve(id)](double edgeParameter) {
                        return QEBposition(Ko_Pt3(moved(curve(sense ? edgeParameter : -edgeParameter), morph)));
                    };

                    EDGE* const edge = bareEdge(at(domain.low()), at(domain.high()));
                    VORNTolmCurveImporter importer(&source, id, Ko_EdgeTag::of(edge), sense, domain, morph, false);
                    importer.CreateCurve();

                    ASSERT_NE(edge->geometry(), nullptr);
                    // Two reversals cancel out: sense false with scale -0.5 gives 0 again, while
                    // either alone gives 1. The mirroring morph doesn't count, as it moves the
                    // points but not the direction of the parameter.
                    EXPECT_EQ(edge->sense(), sense == (scale > 0) ? 0 : 1);
                    EXPECT_EQ(importer.isReversed(), edge->sense() == 1);
                    Gk_Domain const made = importer.getDomain(); // of the source, but for conics
                    for (int i = 0; i <= 10; ++i) {
                        // Points are matched by their share of the range, not by parameter,
                        // because made and domain can differ for conics.
                        QEBposition const want = at(domain.locate(i / 10.0));
                        EXPECT_LE(edge->position_at(made.locate(i / 10.0)).distance_to_point(want), 1e-8) << i;
                    }
                    EXPECT_NEAR(edge->param_range().low(), made.low(), 1e-7);
                    EXPECT_NEAR(edge->param_range().high(), made.high(), 1e-7);
                }
}

TEST_F(CurveImporterTest, ASourceAgainstItsEdgeLeavesTheMapAlone) {
    EDGE* const edge = bareEdge({0, 0, 0}, {1, 0, 0});
    VORNTolmCurveImporter importer(&source, source.curve(VORN3DCurveLine, {0, 0, 0, 1, 0, 0}), Ko_EdgeTag::of(edge),
                                   false, Gk_Domain(0, 1, 1e-9), {}, false);
    // apply and preProcessMap are called directly so that the map can be seen between them. Here
    // the reversal still shows as the sign of the scale. preProcessMap then hands it to the edge,
    // whose sense becomes 1, and takes it out of the map. Left in both places, it would turn the
    // curve twice.
    importer.apply(Gk_LinMap(2, 3), false);
    EXPECT_EQ(importer.getMap().scale, -2);
    importer.preProcessMap();
    EXPECT_EQ(edge->sense(), 1);
    EXPECT_TRUE(importer.isReversed());
    EXPECT_EQ(importer.getMap().scale, 2);
    EXPECT_EQ(importer.getMap().shift, 3);
    EXPECT_FALSE(importer.getMap().isReversed);
}

TEST_F(CurveImporterTest, TheMapMovesALinesRootAndSetsItsSpeed) {
    auto const importer = freeCurve(source.curve(VORN3DCurveLine, {1, 2, 3, 0, 0, 5}, 2, 3));
    auto const& line = dynamic_cast<straight&>(*importer->GetCurve());
    // Source parameter t is 2t + 3 on the line. So t = 0 lies at z = 3 + 3 * 5 = 18, the new root,
    // and one unit of t covers 2 * 5 = 10.
    EXPECT_EQ(line.root.z, 3 + 3 * 5);
    EXPECT_DOUBLE_EQ(line.scale, 2 * 5);
}

TEST_F(CurveImporterTest, AnAlmostRoundEllipseIsACircle) {
    auto const ratioFor = [&](double minor) {
        auto const importer = freeCurve(source.curve(VORN3DCurveEllipse, {5, minor, 0, 0, 0, 1, 0, 0, 0, 0, 1}));
        return dynamic_cast<ellipse&>(*importer->GetCurve()).ratio;
    };
    // A minor radius of 5 - 1e-6 puts the ratio 2e-7 below 1, and it has to become exactly 1. With
    // 5 - 1e-4 it is 2e-5 below and must survive.
    EXPECT_EQ(ratioFor(5 - 1e-6), 1.0);
    EXPECT_NE(ratioFor(5 - 1e-4), 1.0);
}

// Arcs on which the kernel's own ellipse is too coarse, or whose ends it can't tell apart.
TEST_F(CurveImporterTest, FarAndTinyArcsOfEdgesBecomeSplines) {
    // Taken as a relative error, QEBresmch comes to far * QEBresmch = 2 * QEBresabs at this
    // distance, twice the absolute tolerance.
    double const far = 2 * QEBresabs / QEBresmch;
    // The distance of the centre counts, not the size: far as a radius about the origin leaves the
    // ellipse alone. For short arcs it is radius times angle: 1e-3 * 5e-4 = 5e-7 becomes a spline,
    // while 1e-3 * 6e-4 = 6e-7 and 5 * 5e-4 = 2.5e-3 don't.
    struct Row {
        char const* name;
        double radius, x, high;
        bool isSpline;
    } const rows[] = {{"ordinary", 5, 0, 1, false},
                      {"far from the origin", 5, far, 1, true},
                      {"large but not far", far, 0, 1, false},
                      {"tiny", 1e-3, 0, 5e-4, true},
                      {"short, ends apart", 5, 0, 5e-4, false},
                      {"small but not short", 1e-3, 0, 6e-4, false}};
    for (Row const& row : rows)
        for (bool const sense : {true, false})
            for (Gk_LinMap const& map : {Gk_LinMap(), Gk_LinMap(-0.5, 0)}) {
                SCOPED_TRACE(row.name);
                VORNIdentifier const id =
                    source.curve(VORN3DCurveCircle, {row.radius, row.x, 0, 0, 1, 0, 0, 0, 0, 1}, map.scale, map.shift);
                // high is an angle on the circle, so the range goes through the inverse map to
                // become one of the source: at scale -0.5, angle 1 is source parameter -2. Without
                // this the arc's length would change with the map.
                Gk_Domain own(0, row.high, 1e-9);
                own.apply(map.inverse());
                Gk_Domain const domain = sense ? own : -own;
                auto const at = [&, curve = GeometryReader(source).curve(id)](double t) {
                    return QEBposition(Ko_Pt3(curve(sense ? t : -t)));
                };
                EDGE* const edge = bareEdge(at(domain.low()), at(domain.high()));
                VORNTolmCurveImporter importer(&source, id, Ko_EdgeTag::of(edge), sense, domain, {}, false);
                importer.CreateCurve();
                ASSERT_NE(importer.GetCurve(), nullptr);
                EXPECT_EQ(is_intcurve(importer.GetCurve()), row.isSpline);
                EXPECT_EQ(edge->geometry()->equation()->type(), importer.GetCurve()->type());
                if (!row.isSpline) continue;
                EXPECT_NEAR(importer.GetCurve()->param_range().low(), 0, 1e-12);
                Gk_Domain const made = importer.getDomain();
                for (int i = 0; i <= 10; ++i)
                    EXPECT_LE(edge->position_at(made.locate(i / 10.0)).distance_to_point(at(domain.locate(i / 10.0))),
                              QEBresabs);
                // Without an edge and a domain the same circle stays an ellipse. The temporary
                // importer lives until the end of the expression, so its curve can still be read.
                EXPECT_TRUE(is_ellipse(freeCurve(id)->GetCurve()));
            }
}

// An edge that runs back over a line, from 2 to 1.
struct EdgeOnLine : EdgeSource {
    EdgeOnLine() : EdgeSource([](double t) { return VORNPoint3D(t, 0, 0); }, 1, 2, false) {
        // Root 0 and direction x put parameter t at (t, 0, 0), just as the function passed to the
        // base does. The two have to agree.
        geometry.geometry(curve).type = VORN3DCurveLine;
        geometry.geometry(curve).numbers = {0, 0, 0, 1, 0, 0};
    }
};

TEST_F(CurveImporterTest, TheBodyExporterTellsSenseAndDomain) {
    EdgeOnLine exporter;
    EDGE* const edge = bareEdge({2, 0, 0}, {1, 0, 0});
    // Sense and domain aren't passed here but come from the exporter. Its range 1 to 2, taken
    // against the edge, is -2 to -1, so the edge starts at -2, where x is 2.
    VORNTolmCurveImporter importer(&exporter, {}, Ko_EdgeTag::of(edge), {}, false);
    importer.CreateCurve();
    EXPECT_EQ(importer.getDomain().low(), -2);
    EXPECT_EQ(edge->sense(), 1);
    EXPECT_NEAR(edge->param_range().low(), -2, 1e-12);
}

// Such an edge asks for an intersection curve. This one has no faces to intersect, and its source no B-spline.
TEST_F(CurveImporterTest, AnImpreciseEdgeKeepsAtLeastItsOwnCurve) {
    for (bool const intersect : {false, true}) {
        Ko_OptionDoc::CreateIntersectionCurve->SetValue(intersect);
        EdgeOnLine exporter;
        exporter.precise = false;
        EDGE* const edge = bareEdge({2, 0, 0}, {1, 0, 0});
        VORNTolmCurveImporter importer(&exporter, {}, Ko_EdgeTag::of(edge), {}, false);
        importer.CreateCurve();
        EXPECT_TRUE(is_straight(importer.GetCurve()));
        EXPECT_NE(edge->geometry(), nullptr);
    }
}

TEST_F(CurveImporterTest, AnIntersectionCurveWithoutSurfacesBecomesItsSpline) {
    Ko_OptionDoc::CreateIntersectionCurve->SetValue(true);
    VORNIdentifier const id = source.curve(sourceSpline("clamped cubic"));
    // The record is filled as a spline and then given another type, so its numbers still describe
    // the spline that the importer has to end up with.
    source.geometry(id).type = VORN3DCurveIntersection;
    EXPECT_TRUE(is_intcurve(freeCurve(id)->GetCurve()));

    auto const at = GeometryReader(source).spline(id);
    int numbers[2] = {};
    // Two edges are made from the same source curve, and each has to get its own ID. Just the
    // difference is compared, so IDs given out earlier don't matter.
    for (int& number : numbers) {
        Gk_Domain const domain = at.domain();
        EDGE* const edge = bareEdge(Ko_Pt3(evaluate(at, domain.low())), Ko_Pt3(evaluate(at, domain.high())));
        VORNTolmCurveImporter importer(&source, id, Ko_EdgeTag::of(edge), true, domain, {}, false);
        importer.CreateCurve();
        EXPECT_TRUE(is_intcurve(importer.GetCurve()));
        EXPECT_TRUE(Ko_AttribTransfer::getID(edge, number));
    }
    EXPECT_EQ(numbers[1], numbers[0] + 1);
}

TEST_F(CurveImporterTest, WhatTheSourceCantServeIsRefusedWithItsCode) {
    // Has to differ from VORN_E_FAIL, or a code passed on from the source couldn't be told from
    // the answer for a null source.
    QEBIResult const own = 0x1000002;
    struct Row {
        VORN3DCurveType type;
        char const* query;
        QEBIResult (*create)(VORNTolmCurveImporter&);
    } const rows[] = {
        {VORN3DCurveLine, "GetLine", [](VORNTolmCurveImporter& importer) { return importer.CreateLine(); }},
        {VORN3DCurveCircle, "GetCircle", [](VORNTolmCurveImporter& importer) { return importer.CreateEllipse(true); }},
        {VORN3DCurveEllipse, "GetEllipse",
         [](VORNTolmCurveImporter& importer) { return importer.CreateEllipse(false); }},
        {VORN3DCurveBSpline, "GetBSplineCurve",
         [](VORNTolmCurveImporter& importer) { return importer.CreateBSpline(); }}};
    for (Row const& row : rows) {
        SCOPED_TRACE(row.query);
        source.failNext(row.query, own);
        VORNTolmCurveImporter importer(&source, source.curve(row.type, {}), {}, QEBresfit, {}, false, false);
        EXPECT_EQ(row.create(importer), own);
        EXPECT_EQ(importer.GetCurve(), nullptr);
        VORNTolmCurveImporter nobody(static_cast<VORNGeometryExporter*>(nullptr), {}, {}, QEBresfit, {}, false, false);
        EXPECT_EQ(row.create(nobody), VORN_E_FAIL);
    }
    for (int const type : {-1, 0, 6}) {
        VORNIdentifier const id = source.curve(VORN3DCurveLine, {0, 0, 0, 1, 0, 0});
        // But for its type the record is a good line, so the type alone leaves the curve null.
        // freeCurve still expects VORN_S_OK.
        source.geometry(id).type = type;
        EXPECT_EQ(freeCurve(id)->GetCurve(), nullptr) << type;
    }
}

TEST_F(CurveImporterTest, LinesAndConicsThatLeadNowhereAreRefused) {
    struct Row {
        char const* name;
        VORN3DCurveType type;
        // A line has its root, then a direction whose length is its speed. A circle has radius,
        // centre and two directions; an ellipse has a second radius after the first.
        std::vector<double> numbers;
    } const rows[] = {{"line without a direction", VORN3DCurveLine, {1, 2, 3, 0, 0, 0}},
                      {"line from nowhere", VORN3DCurveLine, {nan, 2, 3, 1, 0, 0}},
                      {"line without an end to its speed", VORN3DCurveLine, {1, 2, 3, infinite, 0, 0}},
                      {"circle of radius 0", VORN3DCurveCircle, {0, 0, 0, 0, 1, 0, 0, 0, 0, 1}},
                      {"circle without a radius", VORN3DCurveCircle, {nan, 0, 0, 0, 1, 0, 0, 0, 0, 1}},
                      {"circle without a plane", VORN3DCurveCircle, {5, 0, 0, 0, 1, 0, 0, 0, 0, 0}},
                      {"flat ellipse", VORN3DCurveEllipse, {5, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}},
                      {"ellipse of radius 0", VORN3DCurveEllipse, {0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}}};
    for (Row const& row : rows) {
        SCOPED_TRACE(row.name);
        VORNIdentifier const id = source.curve(row.type, row.numbers);
        EXPECT_EQ(freeCurve(id)->GetCurve(), nullptr);
        EDGE* const edge = bareEdge({0, 0, 0}, {1, 0, 0});
        VORNTolmCurveImporter importer(&source, id, Ko_EdgeTag::of(edge), true, {}, {}, false);
        importer.CreateCurve();
        EXPECT_EQ(edge->geometry(), nullptr);
    }
}

TEST_F(CurveImporterTest, SenselessMapsAndDomainsChangeNothing) {
    for (double const bad : {0.0, nan, infinite}) {
        VORNIdentifier const id = source.curve(VORN3DCurveLine, {1, 2, 3, 0, 0, 5}, bad, bad);
        auto const importer = freeCurve(id, {}, Gk_Domain(Gk_Domain::Bounded, -bad, nan, 1e-9), true);
        // Untouched, the line has z = 3 + 1 * 5 = 8 at parameter 1; a scale and shift of 0, if
        // used, would give 3. The range stays boundless although a cut was asked for.
        EXPECT_EQ(importer->GetCurve()->eval_position(1).z, 8);
        EXPECT_EQ(importer->GetCurve()->param_range().type(), QEBinterval::boundless);
    }
}

} // namespace
