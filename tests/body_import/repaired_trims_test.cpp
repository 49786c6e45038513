// Faces whose trims are repaired, as sheets of their own.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "body_import/source_walk.h"
#include "body_import/trims/ko_trimfacecntl.h"
#include "foundation/text.h"
#include "model/ko_facetag.h"
#include "model/ko_surfacetag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/body_export/exported.h"
#include "tests/body_import/importing.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/probe_brep_exporter.h"
#include "tests/support/scripted_body.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

// Solids and sheets come as trimmed faces, with their trims repaired.
class RepairedTrimsTest : public DefaultOptionsTest {
protected:
    // These options send both single faces and shells of several faces down the path of trimmed
    // faces. The answers are filed under the source's name, so a test that imports a whole
    // document has to call its translator "Scripted" for them to count.
    RepairedTrimsTest() {
        Ko_OptionDoc::RepairTrim->SetValue(true);
        Ko_OptionDoc::ImportSingleFace2DShellAsTopology->SetValue(false);
        Ko_OptionDoc::ImportMultipleFaces2DShellAsTrim->SetValue(true);
        Gk_ImportMachine::SetAnswers("XTolm", "Scripted", {.tplgy = false, .tplgyToTrim = true});
    }
    // The answers are held outside the fixture and would reach the next test.
    ~RepairedTrimsTest() override { Gk_ImportMachine::Reset(); }
};

// One face, in a body of its own; null when it can't be built.
BODY* sheetOf(VORNBRepExporter& source, VORNIdentifier const& face, VORNMorph3D const& morph = {}) {
    // Goes straight to the controller for one face, without an import of the whole document. The
    // unit morph is set on the context before seed() reads the face, and the faces are fetched
    // after seed() has succeeded.
    VORNDocumentHandle const target(new VORNTolmDocument), from(new VORNDocument);
    Gk_ImportContext context(target, from);
    context.unitMorph = morph;
    Ko_TrimFaceCntl controller(&context);
    if (!controller.seed(face, &source)) return nullptr;
    // One source face is expected to give one face, so the first one made is taken.
    FACE* made = controller.getFaces()[0];
    BODY* body = nullptr;
    api_mk_by_faces(nullptr, 1, &made, body);
    return body;
}

VORNMorph3D mirror() {
    VORNAffine3D turn;
    // x changes its sign and nothing is shifted, so areas and lengths stay as they are while the
    // sense of rotation turns over.
    turn.SetRow(0, std::array{-1.0, 0.0, 0.0}.data());
    return {turn, {}};
}

// The library's own bodies, with less or with other advice than it gives.
class PoorerSource : public VORNProbeBRepExporter {
public:
    using VORNProbeBRepExporter::VORNProbeBRepExporter;
    // As they stand here, both kinds of curve pass through and the space curves come first.
    bool hasPCurves = true, hasCurves = true, prefersPCurves = false;

    // The library's exporter asks for sheets to stay whole.
    QEBIResult GetRequiredOptions(VORNOptions&) override { return VORN_S_OK; }
    QEBIResult GetCoedgePCurve(Id const& coedge, Id& pcurve) override {
        // A failure stands for a curve the source doesn't have, so the importer must get by with
        // the other kind.
        return hasPCurves ? VORNProbeBRepExporter::GetCoedgePCurve(coedge, pcurve) : VORN_E_FAIL;
    }
    QEBIResult GetEdgeCurve(Id const& edge, Id& curve) override {
        return hasCurves ? VORNProbeBRepExporter::GetEdgeCurve(edge, curve) : VORN_E_FAIL;
    }
    QEBIResult GetEdgeGeometryPreferenceFromFace(Id const&, VORNEdgeGeometryPreference& preference) override {
        // The comma sets the preference first and then returns success.
        return preference = prefersPCurves ? PCurvesFirst : CurvesFirst, VORN_S_OK;
    }
};

// The edges of the others can't be sound on one face alone.
bool liesOnItsFaces(sample_body const& sample) { return std::string(sample.name) != "tolerant block"; }

// Does nothing, but has the same type as the functions that turn curves or edges, so that one loop
// can run over all three.
BODY* asMade(BODY* body) { return body; }

struct Delivery {
    char const* name;
    // They go into the fields of the same names in PoorerSource.
    bool hasPCurves, hasCurves, prefersPCurves;
};
Delivery const deliveries[] = {{"both curves", true, true, false},
                               {"no parameter curves", false, true, false},
                               {"no 3-D curves", true, false, false},
                               {"parameter curves first", true, true, true}};

// Exports the body, reads it back through a PoorerSource and asks for one sound sheet per face,
// with the same area in total.
void expectSoundSheets(BODY* body, Delivery const& delivery) {
    ENTITY_LIST faces;
    api_get_faces(body, faces);
    // A sample without faces has nothing to trim.
    if (faces.count() == 0) return;
    // Such a surface goes out as another one, and without parameter curves.
    bool const isOther = Ko_FaceTag::of(static_cast<FACE*>(faces[0]))->getSurface()->isApproximated();
    // With neither kind of curve there would be no boundary to build from.
    if (isOther && !delivery.hasCurves) return;

    Exported const exported({body});
    // The name for which the fixture has set its answers.
    exported.document->SetTranslatorName("Scripted");
    exported.document->SetUnit(VORNUnitMillimetre);
    PoorerSource source(exported.exporter);
    source.hasPCurves = delivery.hasPCurves;
    source.hasCurves = delivery.hasCurves;
    source.prefersPCurves = delivery.prefersPCurves;

    Imported const target(source, {{"Healing", false}});
    double area = 0;
    for (BODY* const sheet : target.bodies()) {
        EXPECT_EQ(faultsOf(sheet), "");
        area += areaOf(sheet);
    }
    EXPECT_EQ(int(target.bodies().size()), faces.count());
    EXPECT_NEAR(area, areaOf(body), 1e-4 * areaOf(body));
}

TEST_F(RepairedTrimsTest, EachFaceOfABodyBecomesASoundSheet) {
    for (Delivery const& delivery : deliveries)
        for (sample_body const& sample : sample_bodies())
            for (auto* const turn : {asMade, withCurvesTurned, withEdgesTurned}) {
                // An edge that misses its faces by a tolerance can't pass as sound once each face
                // stands alone.
                if (!liesOnItsFaces(sample)) continue;
                SCOPED_TRACE(testing::Message() << sample.name << ", " << delivery.name);
                // The parameter curves are added last, so that they fit the edges and curves as
                // turned. Each round makes a new sample, since the steps work on the body itself.
                expectSoundSheets(withPCurves(turn(sample.make())), delivery);
            }
}

// One coedge more: a polyline through the corners.
VORNIdentifier bentCoedge(ScriptedBody& source, std::vector<VORNPoint3D> const& corners) {
    // A B-spline of degree 1 with corner i at parameter i. Three corners give the knots 0, 0, 1,
    // 2, 2 and the domain 0 to 2. The edge gets no vertices, so its ends are known from the curve
    // alone.
    int const last = static_cast<int>(corners.size()) - 1;
    std::vector<Gk_BreakPt> knots;
    VORNPolygonWeight3D net;
    for (int i = 0; i <= last; ++i) {
        knots.emplace_back(i, i == 0 || i == last ? 2 : 1);
        net.emplace_back(corners[std::size_t(i)], 1.0);
    }
    auto const curve = source.geometry.curve(VORNBSplineDef3D({1, knots}, net, false));
    return source.coedge(source.add(VORNBRepExporter::VORNBRepTypeEdge, {.curve = curve, .domain = {0, double(last)}}));
}

TEST_F(RepairedTrimsTest, TrimsGivenBackwardsAreTurnedRound) {
    // The rectangle is 4 by 3. The fourth point lies 1e-7 from the corner and makes a side too
    // short to become an edge.
    VORNPoint3D const a(0, 0, 0), b(4, 0, 0), c(4, 3, 0), atC(4 - 1e-7, 3, 0), d(0, 3, 0);
    struct {
        char const* name;
        std::vector<std::vector<VORNPoint3D>> trims;
        bool isHole;
    } const cases[] = {
        {"four lines", {{a, b}, {b, c}, {c, d}, {d, a}}, false},
        {"two lines and a bent one", {{a, b}, {b, c, d}, {d, a}}, false},
        {"four lines and a speck", {{a, b}, {b, c}, {c, atC}, {atC, d}, {d, a}}, false},
        {"two bent lines", {{a, b, c}, {c, d, a}}, false},
        {"hole of two bent lines", {{a, d, c}, {c, b, a}}, true},
    };
    // Each bit of `turned` reverses one trim, so four trims are tried in 16 ways and five in 32.
    for (auto const& row : cases)
        for (unsigned turned = 0; turned < 1u << row.trims.size(); ++turned) {
            bool const isPair = row.trims.size() == 2;
            if (isPair && turned == 3) continue; // a sound loop the other way
            ScriptedBody source;
            ScriptedBody::Ids coedges;
            // A hole keeps the four edges of the outline around it. The other number counts the
            // edges expected to run against their coedges.
            int edges = row.isHole ? 4 : 0, against = 0;
            for (std::size_t i = 0; i < row.trims.size(); ++i) {
                auto corners = row.trims[i];
                bool const isSpeck = corners[0].IsWithinTolerance(corners[1], 1e-6), isTurned = turned >> i & 1;
                // A bent line is split at its corner, into as many edges as it has straight
                // pieces; the speck leaves none.
                int const pieces = isSpeck ? 0 : int(corners.size()) - 1;
                edges += pieces;
                against += isTurned && !isPair ? pieces : 0; // of a pair the curve itself is turned round
                if (isTurned) std::reverse(corners.begin(), corners.end());
                coedges.push_back(bentCoedge(source, corners));
            }
            // The outline is a square of 10 by 10, so a hole of 12 leaves 88.
            auto const face = source.polygon(
                {source.vertex(-1, -1, 0), source.vertex(9, -1, 0), source.vertex(9, 9, 0), source.vertex(-1, 9, 0)});
            auto const loop = source.loop(coedges);
            source[loop].isOuter = !row.isHole;
            // Where the trims are the outer boundary themselves, the square just lends its plane.
            if (!row.isHole) source[face].loops.clear();
            source[face].loops.push_back(loop);
            for (VORNMorph3D const& morph : {VORNMorph3D(), mirror()}) {
                SCOPED_TRACE(testing::Message() << row.name << ", turned " << turned);
                BODY* const sheet = sheetOf(source, face, morph);
                ASSERT_TRUE(sheet);
                EXPECT_EQ(faultsOf(sheet), "");
                EXPECT_NEAR(areaOf(sheet), row.isHole ? 88 : 12, 1e-6);
                int found = 0;
                for (ENTITY* const edge : edgesOf(sheet)) found += static_cast<EDGE*>(edge)->sense();
                // A reversed trim must show as reversed edges, not just close the loop. sense()
                // counts 1 for each such edge.
                EXPECT_EQ(found, against);
                EXPECT_EQ(edgesOf(sheet).count(), edges);
            }
        }
}

// Both sides of a slit start at the rim, whether they meet at its end or not.
TEST_F(RepairedTrimsTest, AGapInASlitTurnsNoEdgeRound) {
    // The slit runs from the corner at the origin to its tip, and its way back begins 0.001
    // higher. Four ends meet at that corner, so which end is nearest doesn't settle which way a
    // side runs.
    VORNPoint3D const a(0, 0, 0), b(4, 0, 0), c(0, 3, 0), tip(1, 1, 0), nearTip(1, 1.001, 0);
    ScriptedBody source;
    ScriptedBody::Ids coedges;
    for (auto const& [from, to] : {std::pair(c, a), {a, tip}, {nearTip, a}, {a, b}, {b, c}})
        coedges.push_back(bentCoedge(source, {from, to}));
    auto const plane = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
    BODY* const sheet = sheetOf(source, source.face(plane, {source.loop(coedges)}));
    ASSERT_TRUE(sheet);
    // All the sides are given in the right direction, the two of the slit included, so not one may
    // be reversed.
    for (ENTITY* const edge : edgesOf(sheet)) EXPECT_EQ(static_cast<EDGE*>(edge)->sense(), 0);
}

TEST_F(RepairedTrimsTest, AParameterCurveAloneIsAPieceOfTheBoundaryToo) {
    Exported const exported({make_patch()});
    PoorerSource source(exported.exporter);
    // The edges are then known by their traces on the surface alone.
    source.hasCurves = false;
    kernel_test_plan plan;
    // The plan answers the kernel's three ways of making a spline in space, and the edges are left
    // without curves.
    for (char const* const way : {"bs3_curve_make_cur", "bs3_curve_interp", "bs3_curve_interp_knots"})
        plan.answer(way, {0}, 0);
    forEachSheetFace(source, exported.body(), Walk::first, [&](VORNIdentifier const& face) {
        BODY* const sheet = sheetOf(source, face);
        ASSERT_TRUE(sheet);
        EXPECT_EQ(edgesOf(sheet).count(), 4);
        for (COEDGE const* const coedge : detail::ring(first_face(sheet)->loop())) {
            // The piece is still there: the coedge carries the parameter curve although its edge
            // has no curve in space.
            EXPECT_FALSE(coedge->edge()->geometry());
            EXPECT_TRUE(coedge->geometry());
        }
    });
}

// A rectangle whose boundary is one curve. Whatever becomes of that, an edge bears its number.
TEST_F(RepairedTrimsTest, EachSmoothStretchGetsAnEdge) {
    Ko_OptionDoc::TransferAttributePID->SetValue(2);
    using Source = VORNBRepExporter;
    // A polyline round the rectangle, with its corners at whole numbers. It ends where it began,
    // at 4.
    std::vector<Gk_BreakPt> const knots{{0, 2}, {1, 1}, {2, 1}, {3, 1}, {4, 2}};
    VORNPolygonWeight3D corners;
    VORNPolygonWeight2D trace;
    for (auto const& [x, y] : {std::pair(0, 0), {4, 0}, {4, 3}, {0, 3}, {0, 0}}) {
        corners.emplace_back(VORNPoint3D(x, y, 0), 1.0);
        // The plane starts at the origin with its first axis along x, so the parameters of a point
        // equal its x and y.
        trace.emplace_back(VORNPoint2D(x, y), 1.0);
    }
    struct {
        char const* name;
        bool isPeriodic, hasCurve, prefersPCurve, splitsPCurves;
        // At 0.5 the curve begins at (2, 0) and its domain of 0.5 to 4.5 crosses the point where
        // the curve closes.
        double start;
        // Four wherever the curve is cut at its corners, and one where a parameter curve is kept
        // whole. Starting in the middle of a side mustn't yield a fifth edge.
        int edges;
    } const cases[] = {
        {"open curve", false, true, false, false, 0, 4},
        {"periodic curve", true, true, false, false, 0, 4},
        {"periodic curve from the middle of a side", true, true, false, false, 0.5, 4},
        {"parameter curve", false, true, true, true, 0, 4},
        {"parameter curve that stays whole", false, true, true, false, 0, 1},
        {"parameter curve alone", false, false, true, false, 0, 1},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        Ko_OptionDoc::SplitAtG1Disc->SetValue(row.splitsPCurves);
        ScriptedBody source;
        double const start = row.start, end = start + 4;
        auto const curve = source.geometry.curve(VORNBSplineDef3D({1, knots}, corners, row.isPeriodic));
        auto const edge = source.add(Source::VORNBRepTypeEdge, {.curve = curve, .domain = {start, end}, .pid = 7});
        if (!row.hasCurve) source[edge].curve = {};
        auto const coedge = source.coedge(edge);
        if (row.prefersPCurve)
            source[coedge].pcurve = source.geometry.pcurve(VORNBSplineDef2D({1, knots}, trace, false));
        auto const plane = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
        auto const face = source.face(plane, {source.loop({coedge})});
        source[face].preference = row.prefersPCurve ? Source::PCurvesFirst : Source::CurvesFirst;

        BODY* const sheet = sheetOf(source, face);
        ASSERT_TRUE(sheet);
        EXPECT_EQ(faultsOf(sheet), "");
        EXPECT_NEAR(areaOf(sheet), 12, 1e-6);
        ENTITY_LIST const edges = edgesOf(sheet);
        EXPECT_EQ(edges.count(), row.edges);
        int numbered = 0;
        for (ENTITY* const made : edges) numbered += Ko_AttribTransfer::IsAttribPresent(made, "ATTRIB_XTOLM_PID");
        // One source edge has one number. However many edges it is cut into, exactly one of them
        // may carry it.
        EXPECT_EQ(numbered, 1);
    }
}

// A box without ends, on a surface that closes at a corner: what lies behind its seam is its other end.
TEST_F(RepairedTrimsTest, ARimMayStartBesideTheSeam) {
    using Source = VORNBRepExporter;
    // The first direction of the net goes round the rectangle and closes at the corner (0, 0); the
    // second climbs from 0 to 5.
    std::vector<Gk_BreakPt> const knots{{0, 2}, {1, 1}, {2, 1}, {3, 1}, {4, 2}};
    VORNPolygonNetWeight3D net;
    std::array<VORNPolygonWeight3D, 2> rims;
    for (auto const& [x, y] : {std::pair(0, 0), {4, 0}, {4, 3}, {0, 3}, {0, 0}}) {
        rims[0].emplace_back(VORNPoint3D(x, y, 0), 1.0);
        rims[1].emplace_back(VORNPoint3D(x, y, 5), 1.0);
        net.push_back({rims[0].back(), rims[1].back()});
    }
    // At the seam, in the middle of the first side and within the third. The later two starts make
    // the domain run past 4, where the surface comes round again.
    for (double const start : {0.0, 0.5, 2.3})
        for (bool const prefersPCurves : {false, true}) {
            SCOPED_TRACE(testing::Message() << start << (prefersPCurves ? ", parameter curves first" : ""));
            ScriptedBody source;
            double const end = start + 4;
            ScriptedBody::Ids loops;
            for (int const height : {0, 5}) {
                bool const isBottom = height == 0;
                auto const curve = source.geometry.curve(VORNBSplineDef3D({1, knots}, rims[isBottom ? 0 : 1], true));
                // The lower rim is used forwards and the upper one backwards, so that the wall
                // lies between them on the same side of both.
                auto const coedge = source.coedge(
                    source.add(Source::VORNBRepTypeEdge, {.curve = curve, .domain = {start, end}}), isBottom);
                // The trace has to count in the coedge's own domain, so its knots are taken from
                // there and not from the edge. For the upper rim its points are reversed as well.
                double const* const domain = source[coedge].domain;
                VORNPolygonWeight2D trace{{VORNPoint2D(start, height), 1.0}, {VORNPoint2D(end, height), 1.0}};
                if (!isBottom) std::reverse(trace.begin(), trace.end());
                source[coedge].pcurve =
                    source.geometry.pcurve(VORNBSplineDef2D({1, {{domain[0], 2}, {domain[1], 2}}}, trace, false));
                loops.push_back(source.loop({coedge}));
            }
            auto const tube = source.geometry.surface(VORNBSplineNetDef3D({1, knots}, {1, {{0, 2}, {5, 2}}}, net, true,
                                                                          false, VORNBSplineNetDef3D::NoPole,
                                                                          VORNBSplineNetDef3D::NoPole, false));
            auto const face = source.face(tube, loops);
            source[face].preference = prefersPCurves ? Source::PCurvesFirst : Source::CurvesFirst;
            BODY* const sheet = sheetOf(source, face);
            ASSERT_TRUE(sheet);
            EXPECT_EQ(faultsOf(sheet), "");
            // The way round is 14 and the height 5.
            EXPECT_NEAR(areaOf(sheet), 70, 1e-6);
        }
}

TEST_F(RepairedTrimsTest, ALoopThatCantBeBuiltIsLeftOut) {
    ScriptedBody source;
    // A hole has to run the other way round than the outline, hence the reversed corners.
    auto const square = [&](double low, double high, bool isHole) {
        ScriptedBody::Ids corners{source.vertex(low, low, 0), source.vertex(high, low, 0), source.vertex(high, high, 0),
                                  source.vertex(low, high, 0)};
        if (isHole) std::reverse(corners.begin(), corners.end());
        return corners;
    };
    auto const face = source.polygon(square(0, 10, false));
    // Two holes of 2 by 2, one from 1 to 3 and one from 5 to 7.
    for (double const low : {1.0, 5.0}) source[face].loops.push_back(source.polyline(square(low, low + 2, true)));
    auto const loops = source[face].loops;
    auto const breakLoop = [&](VORNIdentifier const& loop) {
        // The edges lose their curves but the loop still lists them, so it is present and can't be
        // built.
        for (auto const& coedge : source[loop].coedges) source[source[coedge].edge].curve = {};
    };

    breakLoop(loops[1]);
    VORNEventRecorder heard;
    BODY* const sheet = sheetOf(source, face);
    ASSERT_TRUE(sheet);
    EXPECT_EQ(faultsOf(sheet), "");
    // One of the two holes is gone, so 4 is taken from 100 and not 8.
    EXPECT_NEAR(areaOf(sheet), 96, 1e-9);
    std::vector<VORNIdentifier> reported;
    // The source's entity is recognised by its address. The two loops that can be built must each
    // be reported once, in the order in which the face lists them.
    for (auto const& event : heard.GetEvents<VORNEndTranslateEntityEvent>())
        if (event.source.GetNativeEntity() == &source[loops[0]] || event.source.GetNativeEntity() == &source[loops[2]])
            reported.push_back(event.source);
    EXPECT_EQ(reported, (std::vector{loops[0], loops[2]}));

    // Without its rim, and then without any loop, there is no face.
    heard.Clear();
    // First the outline is broken while one hole remains, then that hole too. Each attempt fails
    // and warns once.
    for (auto const& loop : {loops[0], loops[2]}) {
        breakLoop(loop);
        EXPECT_FALSE(sheetOf(source, face));
    }
    auto const lines = heard.GetLines();
    EXPECT_EQ(std::count(lines.begin(), lines.end(), "VORNWarningEvent \"Ignoring face with invalid loop\""), 2);
}

// Behind the edge's end its curve runs back through the edge.
TEST_F(RepairedTrimsTest, WhatACurveDoesBeyondItsEdgeIsNoMatter) {
    Ko_OptionDoc::FixCrvSelfIntxn->SetValue(true);
    VORNPolygonWeight3D net;
    // Poles half a unit apart along x, from 0 to 4. With the knots below, the curve reaches x = 3
    // at parameter 5, where the edge ends.
    for (int i = 0; i <= 8; ++i) net.emplace_back(VORNPoint3D(0.5 * i, 0, 0), 1.0);
    // From there the poles bend round an arc of radius 3 about (4, 3).
    for (int i = 1; i <= 13; ++i)
        net.emplace_back(VORNPoint3D(4 + 3 * std::sin(0.35 * i), 3 - 3 * std::cos(0.35 * i), 0), 1.0);
    // Then they drop straight down at x = 1.2, through the part of the curve that belongs to the
    // edge.
    for (int i = 0; i < 40; ++i) net.emplace_back(VORNPoint3D(1.2, 2.5 - i, 0), 1.0);
    // A cubic has three poles more than spans: 62 poles give 59 spans, with fourfold knots at both
    // ends.
    int const spans = static_cast<int>(net.size()) - 3;
    std::vector<Gk_BreakPt> knots;
    for (int i = 0; i <= spans; ++i) knots.emplace_back(i, i == 0 || i == spans ? 4 : 1);

    ScriptedBody source;
    auto const a = source.vertex(0, 0, 0), b = source.vertex(3, 0, 0), c = source.vertex(3, 3, 0),
               d = source.vertex(0, 3, 0);
    auto const side = source.add(VORNBRepExporter::VORNBRepTypeEdge,
                                 {.curve = source.geometry.curve(VORNBSplineDef3D({3, knots}, net, false)),
                                  .start = a,
                                  .end = b,
                                  .domain = {0, 5}});
    auto const plane = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
    BODY* const sheet = sheetOf(
        source,
        source.face(plane, {source.loop({source.coedge(side), source.coedge(source.line(b, c)),
                                         source.coedge(source.line(c, d)), source.coedge(source.line(d, a))})}));
    ASSERT_TRUE(sheet);
    // With the repair of self-intersections switched on, the crossing behind the edge must neither
    // fail the side nor spoil it.
    EXPECT_EQ(flawsOf(sheet), "");
    EXPECT_NEAR(areaOf(sheet), 9, 1e-6);
}

// A source may list a loop in which there is nothing. A face whose only other loop runs backwards has lost none.
TEST_F(RepairedTrimsTest, NobodyMissesALoopWithoutCoedges) {
    ScriptedBody source;
    // The corners go clockwise as seen from above. The next line gives the plane an upward normal,
    // against which the loop runs backwards.
    auto const face = source.polygon({source.vertex(0, 3, 0), source.vertex(4, 0, 0), source.vertex(0, 0, 0)});
    source[face].surface = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
    // It is also declared a hole, so nothing in the source names an outer boundary.
    source[source[face].loops[0]].isOuter = false;
    source[face].loops.push_back(source.loop({}));
    BODY* const sheet = sheetOf(source, face);
    ASSERT_TRUE(sheet);
    // The size counts here, not the sign.
    EXPECT_NEAR(std::abs(areaOf(sheet)), 6, 1e-9);
}

// The first side covers the next one whole, which would shrink to nothing if it began where the first one ends.
TEST_F(RepairedTrimsTest, WhereSidesOverlapTheLongerGivesWay) {
    ScriptedBody source;
    // The first side goes from 0 to 3.6 and the second from 3.4 to 3.6, so it lies wholly on the
    // first.
    VORNPoint3D const a(0, 0, 0), b(3.6, 0, 0), c(4, 0, 0), d(4, 3, 0), e(0, 3, 0);
    ScriptedBody::Ids coedges;
    for (auto const& side :
         std::vector<std::vector<VORNPoint3D>>{{a, b}, {{3.4, 0, 0}, b}, {b, c}, {c, d}, {d, e}, {e, a}})
        coedges.push_back(bentCoedge(source, side));
    auto const plane = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, 1});
    BODY* const sheet = sheetOf(source, source.face(plane, {source.loop(coedges)}));
    ASSERT_TRUE(sheet);
    EXPECT_EQ(flawsOf(sheet), "");
    EXPECT_NEAR(areaOf(sheet), 12, 1e-6);
    // Longer than any side, so the loop below is sure to replace it.
    double shortest = 12;
    for (ENTITY* const edge : edgesOf(sheet)) shortest = std::min(shortest, static_cast<EDGE*>(edge)->length());
    // The short side keeps its 0.2, which means that the first one was cut back to 3.4. The other
    // way round it would have had no length left.
    EXPECT_NEAR(shortest, 0.2, 1e-6);
}

TEST_F(RepairedTrimsTest, AFaceNeedsATargetASurfaceAndAClosedBoundary) {
    ScriptedBody source;
    auto const face = source.polygon({source.vertex(0, 0, 0), source.vertex(4, 0, 0), source.vertex(0, 3, 0)});
    // Without a context there is no target to build in.
    EXPECT_FALSE(Ko_TrimFaceCntl(nullptr).seed(face, &source));
    // A single straight side is left, which can't close.
    source[source[face].loops[0]].coedges.resize(1);
    EXPECT_FALSE(sheetOf(source, face));
    source[face].surface = {};
    // Set up after the earlier attempts, so that it hears just the one without a surface.
    VORNEventRecorder const events;
    EXPECT_FALSE(sheetOf(source, face));
    ASSERT_EQ(events.GetEvents<VORNWarningEvent>().size(), 1u);
    EXPECT_EQ(events.GetEvents<VORNWarningEvent>()[0].text, "Ignoring face without a surface");
}

TEST_F(RepairedTrimsTest, AClosedCurveIsCutToItsEdge) {
    ScriptedBody source;
    auto const a = source.vertex(2, 0, 0), b = source.vertex(-2, 0, 0);
    auto const circle = source.geometry.curve(VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1});
    for (bool const isForward : {true, false}) {
        auto const arc =
            source.add(VORNBRepExporter::VORNBRepTypeEdge,
                       {.curve = circle, .start = a, .end = b, .domain = {0, std::numbers::pi}, .sameSense = true});
        // The normal turns over with the boundary, so that in both directions the half disc lies
        // on the inner side of its loop.
        auto const plane = source.geometry.surface(VORNSurfacePlane, {0, 0, 0, 1, 0, 0, 0, 0, isForward ? 1.0 : -1.0});
        BODY* const half =
            sheetOf(source, source.face(plane, {source.loop({source.coedge(arc, isForward),
                                                             source.coedge(source.line(b, a), isForward)})}));
        ASSERT_TRUE(half);
        EXPECT_EQ(faultsOf(half), "");
        EXPECT_NEAR(areaOf(half), 2 * std::numbers::pi, 1e-3);
        // The loop lists the arc first, and the check relies on its staying there.
        EDGE const* const cut = first_face(half)->loop()->start()->edge();
        // The curve under the edge has to be cut to pi as well; a whole circle would measure 2 pi.
        EXPECT_NEAR(cut->geometry()->equation()->param_range().length(), std::numbers::pi, 1e-9);
    }
}

TEST_F(RepairedTrimsTest, LoopsAndEdgesBearTheNamesOfTheirSources) {
    Ko_OptionDoc::TransferAttribute->SetValue(true);
    ScriptedBody source;
    auto const face = source.polygon({source.vertex(0, 0, 0), source.vertex(4, 0, 0), source.vertex(0, 3, 0)});
    ScriptedEntity& loop = source[source[face].loops[0]];
    loop.name = "rim";
    std::vector<std::wstring> const names{L"south", L"slope", L"west"};
    // The names are given in the order of the loop, and the walk round the finished loop below has
    // to meet them in the same order.
    for (std::size_t i = 0; i < names.size(); ++i) source[source[loop.coedges[i]].edge].name = names[i].c_str();

    VORNEventRecorder heard;
    BODY* const sheet = sheetOf(source, face);
    ASSERT_TRUE(sheet);
    auto const nameOf = [](ENTITY* entity) {
        VORNString name;
        Ko_AttribTransfer::getLabel(entity, name);
        return std::wstring(name.wide());
    };
    LOOP* const made = first_face(sheet)->loop();
    EXPECT_EQ(nameOf(made), L"rim");
    std::vector<std::wstring> found;
    for (COEDGE const* const coedge : detail::ring(made)) found.push_back(nameOf(coedge->edge()));
    EXPECT_EQ(found, names);
    EXPECT_EQ(heard.GetEvents<VORNEndTranslateEntityEvent>().size(), names.size() + 1); // and the loop's
    EXPECT_EQ(Ko_TrimFaceCntl::_tolmCurveSourceEdgeMap.GetCount(), 0);                  // nothing reaches the next face
}

TEST_F(RepairedTrimsTest, ParameterCurvesWinOnlyWhereTheSourceSaysSo) {
    using Source = VORNBRepExporter;
    ScriptedBody source;
    VORNProbeBRepExporter silent(&source);
    auto const face = source.polygon({source.vertex(0, 0, 0), source.vertex(4, 0, 0), source.vertex(0, 3, 0)});
    VORNDocumentHandle const target(new VORNTolmDocument), from(new VORNDocument);
    Gk_ImportContext context(target, from);
    Ko_TrimFaceCntl controller(&context);
    // A preference for parameter curves counts whether the source offers nothing else or merely
    // puts them first.
    for (auto const& [preference, wins] :
         {std::pair(Source::PCurvesOnly, true), {Source::PCurvesFirst, true}, {Source::CurvesFirst, false}}) {
        source[face].preference = preference;
        EXPECT_EQ(controller.addSurface(nullptr, face, &source)._preferPCurves, wins);
    }
    source[face].preference = Source::PCurvesOnly;
    // The source behind it would say parameter curves, but the question fails. Silence must then
    // count as no.
    silent.failNext("GetEdgeGeometryPreferenceFromFace", VORN_E_FAIL);
    EXPECT_FALSE(controller.addSurface(nullptr, face, &silent)._preferPCurves);
}

TEST_F(RepairedTrimsTest, ASphereNeedsNoLoops) {
    ScriptedBody source;
    auto const sphere = source.geometry.surface(VORNSurfaceSphere, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1});
    BODY* const sheet = sheetOf(source, source.face(sphere, {}));
    ASSERT_TRUE(sheet);
    // The whole sphere of radius 2, as nothing bounds it.
    EXPECT_NEAR(areaOf(sheet), 16 * std::numbers::pi, 1e-3);
}

TEST_F(RepairedTrimsTest, FacesAreBuiltInAMirrorToo) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        if (!liesOnItsFaces(sample)) continue;
        BODY* const body = sample.make();
        Exported const exported({body});
        ENTITY_LIST faces;
        api_get_faces(body, faces);
        double area = 0;
        // An ASSERT in here leaves the lambda and not the test, so the sum of areas is compared
        // even after a face has failed.
        auto const use = [&](VORNIdentifier const& face) {
            BODY* const sheet = sheetOf(*exported.exporter, face, mirror());
            ASSERT_TRUE(sheet);
            EXPECT_EQ(faultsOf(sheet), "");
            area += areaOf(sheet);
        };
        // A sample may have either kind of face, so both walks add to one sum.
        forEachSolidFace(*exported.exporter, exported.body(), Walk::first, use);
        forEachSheetFace(*exported.exporter, exported.body(), Walk::first, use);
        EXPECT_NEAR(area, areaOf(body), 1e-4 * areaOf(body));
    }
}

TEST_F(RepairedTrimsTest, ParameterCurvesCloseAsTheirEdgesDo) {
    Exported const exported({withPCurves(make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2))});
    int whole = 0, open = 0;
    forEachSolidFace(*exported.exporter, exported.body(), Walk::first, [&](VORNIdentifier const& face) {
        BODY* const sheet = sheetOf(*exported.exporter, face);
        ASSERT_TRUE(sheet);
        for (COEDGE const* const coedge : detail::ring(first_face(sheet)->loop())) {
            ASSERT_TRUE(coedge->geometry());
            pcurve const trace = coedge->geometry()->equation();
            // The rims are closed and periodic while the seam has two ends. A trace must be
            // periodic exactly where its edge is.
            bool const isRound = coedge->edge()->geometry()->equation()->periodic();
            EXPECT_EQ(bs2_curve_periodic(trace.cur()) != 0, isRound);
            ++(isRound ? whole : open);
        }
    });
    // Each rim is met twice, on the wall and on its disc. The seam is met twice on the wall alone.
    EXPECT_EQ(whole, 4);
    EXPECT_EQ(open, 2);
}

TEST_F(RepairedTrimsTest, ALoopOfAPoleIsAPoint) {
    double const turn = 2 * std::numbers::pi, top = std::numbers::pi / 2;
    ScriptedBody source;
    // The equator as a closed edge without vertices, which bounds the upper half.
    auto const rim = source.add(
        VORNBRepExporter::VORNBRepTypeEdge,
        {.curve = source.geometry.curve(VORN3DCurveCircle, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1}), .domain = {0, turn}});
    // The trace stays at the latitude of pi / 2 and goes once round in longitude. In space all of
    // it is the one point at the top.
    double const ends[] = {top, 0, top, turn}, knots[] = {0, turn};
    int const multiplicities[] = {2, 2};
    // A coedge with a parameter curve but no edge, since a point has no curve in space.
    auto const pole = source.add(
        VORNBRepExporter::VORNBRepTypeCoedge,
        {.pcurve = source.geometry.pcurve(VORNBSplineDef2D(1, 2, ends, 2, knots, multiplicities, nullptr, false)),
         .domain = {0, turn}});
    auto const sphere = source.geometry.surface(VORNSurfaceSphere, {2, 0, 0, 0, 1, 0, 0, 0, 0, 1});
    BODY* const dome = sheetOf(source, source.face(sphere, {source.loop({source.coedge(rim)}), source.loop({pole})}));
    ASSERT_TRUE(dome);
    EXPECT_EQ(structureOf(dome), "lump\n shell\n  face of a sheet\n   loop +0(0,0)\n   loop +1(1,1)\n");
    EXPECT_EQ(faultsOf(dome), "");
    EXPECT_NEAR(areaOf(dome), 8 * std::numbers::pi, 1e-3);
    // The rim's loop comes first, so the next one is the pole's.
    LOOP const* const point = first_face(dome)->loop()->next();
    EXPECT_FALSE(point->start()->edge()->geometry());
    // With no curve to go by, the place of the vertex must come from the trace: the top of a
    // sphere of radius 2.
    EXPECT_NEAR(point->start()->start_position().distance_to_point({0, 0, 2}), 0, 1e-9);
}

// Its coedges run the other way, or only the straight ones, while its loops still list them in the right order.
class TurnedSource : public VORNProbeBRepExporter {
public:
    // A mirror of the library's exporter in which coedges claim the opposite direction.
    // Orientation and domain have to change together for each coedge, or the parameters would no
    // longer fit the direction.
    TurnedSource(VORNBRepExporter* source, bool onlyLines) : VORNProbeBRepExporter(source), onlyLines_(onlyLines) {}

    QEBIResult GetCoedgeEdgeOrientation(Id const& coedge, bool& same) override {
        QEBIResult const result = VORNProbeBRepExporter::GetCoedgeEdgeOrientation(coedge, same);
        // The inner exporter has filled in the answer by now; it is flipped where the coedge is
        // turned and kept where it isn't.
        return same = same != turns(coedge), result;
    }
    QEBIResult GetCoedgePCurveOrientation(Id const& coedge, bool& same) override {
        // The parameter curve itself is not changed, so for a turned coedge it now runs against
        // it.
        return same = !turns(coedge), VORN_S_OK;
    }
    QEBIResult GetCoedgeDomain(Id const& coedge, double* ends) override {
        QEBIResult const result = VORNProbeBRepExporter::GetCoedgeDomain(coedge, ends);
        // Run backwards, a domain changes its sign and swaps its ends: 2 to 5 becomes -5 to -2.
        // The exchange stores the new upper end and hands over the old one in one step.
        if (turns(coedge)) ends[0] = -std::exchange(ends[1], -ends[0]);
        return result;
    }

private:
    bool turns(Id const& coedge) const {
        // The source's entity has to be a COEDGE of the kernel, so this works for exported bodies
        // and not for scripted ones.
        return !onlyLines_ || is_STRAIGHT(static_cast<COEDGE*>(coedge.GetNativeEntity())->edge()->geometry());
    }

    bool onlyLines_;
};

TEST_F(RepairedTrimsTest, ParameterCurvesAreTurnedRoundWithTheirTrims) {
    BODY* const tube = withPCurves(make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2));
    // The patch has all its coedges turned; the tube has just its seam turned, between rims that
    // are left alone.
    for (auto const& [body, onlyLines] : {std::pair(make_patch(), false), {tube, true}}) {
        Exported const exported({body});
        TurnedSource source(exported.exporter, onlyLines);
        double area = 0;
        int against = 0;
        auto const use = [&](VORNIdentifier const& face) {
            BODY* const sheet = sheetOf(source, face);
            ASSERT_TRUE(sheet);
            EXPECT_EQ(faultsOf(sheet), "");
            area += areaOf(sheet);
            for (COEDGE const* const coedge : detail::ring(first_face(sheet)->loop())) {
                against += coedge->edge()->sense();
                pcurve const trace = coedge->geometry()->equation();
                // The start of the trace, carried to the surface, has to be the start of the
                // coedge. A trace left unturned would begin at the other end.
                QEBposition const start =
                    detail::surface_of(coedge)->eval_position(trace.eval(coedge->param_range().low()));
                EXPECT_NEAR(start.distance_to_point(coedge->start_position()), 0, 1e-6);
            }
        };
        forEachSolidFace(source, exported.body(), Walk::first, use);
        forEachSheetFace(source, exported.body(), Walk::first, use);
        EXPECT_NEAR(area, areaOf(body), 1e-4 * areaOf(body));
        EXPECT_EQ(against, onlyLines ? 2 : 4); // both sides of the seam; all round the patch
    }
}

} // namespace
