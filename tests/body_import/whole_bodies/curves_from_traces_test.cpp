// A source that gives parameter curves only: its edges get the curves that those mean in space.
#include <gtest/gtest.h>

#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/modelling/conversion.h"
#include "tests/body_export/exported.h"
#include "tests/body_import/importing.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/faults.h"
#include "tests/support/probe_brep_exporter.h"
#include "tests/support/scripted_body.h"
#include "tests/support/structure.h"
#include "tests/support/traces.h"

namespace {

// Stands between an exported document and the importer and passes on everything but the curves of
// the edges. What comes back in space can thus only stem from the parameter curves.
class WithoutCurves : public VORNProbeBRepExporter {
public:
    using VORNProbeBRepExporter::VORNProbeBRepExporter;
    // It fails rather than giving an empty curve, and it does so for each edge, so that no edge
    // can help its neighbours out.
    QEBIResult GetEdgeCurve(Id const&, Id&) override { return VORN_E_FAIL; }
};

// The tests below switch global import options and leave them so, hence the fixture.
class CurvesFromTracesTest : public DefaultOptionsTest {};

// Stands for no change, both where a body is prepared and where it is turned, so that the loops
// below need no special case.
BODY* asMade(BODY* body) { return body; }
BODY* asSplines(BODY* body) {
    convert_to_spline(body);
    return body;
}

// Sends a body out and back in without its curves and compares structure, area and faults with the
// original. Bodies without a face in their first shell, or with a tolerant edge, are passed over
// silently.
void expectBack(BODY* body) {
    if (!body->lump() || !body->lump()->shell()->face()) return;
    for (ENTITY* const edge : edgesOf(body))
        if (static_cast<EDGE*>(edge)->tolerance() > 0) return; // healing gives tolerances back
    // The parameter curves are added before the export, as they are all the importer will get.
    Exported const exported({withPCurves(body)});
    exported.document->SetTranslatorName("Elsewhere"); // else the bodies would be copied
    exported.document->SetUnit(VORNUnitMillimetre);
    WithoutCurves source(exported.exporter);
    // Healing is off, so that it can't mend a curve that came out wrong. Going from millimetres to
    // centimetres also shows whether the new curves are scaled along with the rest.
    Imported const target(source, {{"Healing", false}}, VORNUnitCentimetre);
    // Leaves only this function if it fails, and the caller goes on with the next sample.
    ASSERT_EQ(target.bodies().size(), 1u);
    BODY* const back = target.bodies()[0];
    EXPECT_EQ(structureOf(back), structureOf(body));
    // Lengths shrink by 10 and areas by 100 on the way: 600 square millimetres come back as 6.
    EXPECT_NEAR(areaOf(back) * 100, areaOf(body), 1e-4 * areaOf(body));
    // Compared with the original rather than with nothing, since a sample may have faults of its
    // own.
    EXPECT_EQ(faultsOf(back), faultsOf(body));
}

// Twelve runs for each sample: both importers, with and without splines, and three ways of
// turning. The conversion comes before the turning, so it is the splines that are turned.
TEST_F(CurvesFromTracesTest, BodiesComeBackWhole) {
    for (bool const isDefault : {false, true})
        for (auto* const prepare : {asMade, asSplines})
            for (auto* const turn : {asMade, withCurvesTurned, withEdgesTurned}) {
                SCOPED_TRACE(testing::Message() << (isDefault ? "default importer" : "usual road")
                                                << (prepare == asSplines ? ", splines" : "")
                                                << (turn == asMade            ? ""
                                                    : turn == withEdgesTurned ? ", edges turned"
                                                                              : ", curves turned"));
                Ko_OptionDoc::UseDefaultGeomImporter->SetValue(isDefault);
                for (sample_body const& sample : sample_bodies()) {
                    SCOPED_TRACE(sample.name);
                    expectBack(turn(prepare(sample.make())));
                }
            }
}

// Both sides of an edge tell its course, but one of them hurries towards its end.
TEST_F(CurvesFromTracesTest, ParameterCurvesKeepPaceWithTheCurve) {
    BODY* const cube = asSplines(make_cube());
    for (ENTITY* const edge : edgesOf(cube)) {
        // The other coedge on the same edge. The first one keeps its even trace, so the two sides
        // disagree about the pace, though not about the course.
        COEDGE* const hasty = static_cast<EDGE*>(edge)->coedge()->partner();
        pcurve const even = hasty->geometry()->equation();
        QEBinterval const range = even.param_range();
        QEBposition poles[3];
        for (int i = 0; i < 3; ++i) {
            // The poles are the start, the point a fifth of the way along, and the end; i / 2 is
            // an integer division and gives 0 and 1 for the outer two. On a straight trace the
            // curve is then only at 0.35 of its way at half its range, as 2 * 0.25 * 0.2 + 0.25
            // says.
            QEBpar_pos const uv = even.eval_position(range.interpolate(i == 1 ? 0.2 : i / 2));
            poles[i] = {uv.u, uv.v, 0};
        }
        // Triple knots at both ends make it a single quadratic piece that starts and ends in its
        // outer poles, over the same range as before.
        double const a = range.low(), b = range.high(), knots[] = {a, a, a, b, b, b};
        hasty->set_geometry(
            new PCURVE(pcurve(bs2_curve_from_ctrlpts(2, 0, 0, 0, 3, poles, nullptr, QEBresabs, 6, knots, QEBresnor),
                              QEBresfit, *even.surf())));
    }
    Exported const exported({cube});
    exported.document->SetTranslatorName("Elsewhere");
    WithoutCurves source(exported.exporter);
    Imported const target(source, {{"Healing", false}});
    // Comparing the courses alone would not do: each trace has to be where its edge is at the same
    // parameter.
    expectTracesAlongEdges(target.bodies().at(0));
}

// Edges need not list their coedges, nor end where their parameter curves do.
TEST_F(CurvesFromTracesTest, ParameterCurvesAreCutToTheirCoedges) {
    // A right triangle with legs of 4 and 3, hence the area of 6, at height 1.
    ScriptedBody source;
    auto const a = source.vertex(0, 0, 1), b = source.vertex(4, 0, 1), c = source.vertex(0, 3, 1);
    auto const face = source.tracedPolygon({a, b, c});
    // The coedges still name their edges, but no longer the other way round, so the importer has
    // to find the uses of an edge from the loops.
    for (auto const& coedge : source[source[face].loops[0]].coedges) source[source[coedge].edge].coedges.clear();
    source.looseFaces({face});
    // With vertices first: they are erased from the one source that all four runs share, and do
    // not come back.
    for (bool const hasVertices : {true, false})
        for (bool const isDefault : {false, true}) {
            SCOPED_TRACE(testing::Message() << (hasVertices ? "" : "without vertices, ") << isDefault);
            Ko_OptionDoc::UseDefaultGeomImporter->SetValue(isDefault);
            if (!hasVertices)
                for (auto const& coedge : source[source[face].loops[0]].coedges)
                    source[source[coedge].edge].start = source[source[coedge].edge].end = {};
            Imported const target(source);
            BODY* const body = target.bodies().at(0);
            EXPECT_EQ(faultsOf(body), "");
            EXPECT_NEAR(areaOf(body), 6, 1e-6);
        }
}

// The default importer takes them over to the letter, however the source counts along them.
TEST_F(CurvesFromTracesTest, ParameterCurvesThatAreToldKeepTheirPoles) {
    Ko_OptionDoc::ImportSingleFace2DShellAsTopology->SetValue(true);
    Ko_OptionDoc::UseDefaultGeomImporter->SetValue(true);
    // The net is bilinear, with v running faster than u. Its parameters are x and y, and its
    // height is u * v / 12: 0 at three corners and 1 at (4, 3).
    double const poles[] = {0, 0, 0, 0, 3, 0, 4, 0, 0, 4, 3, 1}, u[] = {0, 4}, v[] = {0, 3};
    int const twice[] = {2, 2};
    for (bool const withCoedge : {true, false})
        for (double const scale : {1.0, 2.0, -1.0}) {
            SCOPED_TRACE(testing::Message() << (withCoedge ? "with" : "against") << " the coedge, scale " << scale);
            ScriptedBody source;
            VORNPoint2D const corners[] = {{0, 0}, {4, 0}, {4, 3}, {0, 3}};
            ScriptedBody::Ids vertices;
            // Only the corner at (4, 3) is raised, to lie on the surface that replaces the
            // polygon's own below.
            for (VORNPoint2D const& at : corners)
                vertices.push_back(source.vertex(at[0], at[1], at[0] > 0 && at[1] > 0 ? 1 : 0));
            auto const face = source.polygon(vertices);
            source[face].surface = source.geometry.surface(
                VORNBSplineNetDef3D(1, 1, 2, 2, poles, nullptr, 2, u, twice, 2, v, twice, false, false, false));
            for (int i = 0; i < 4; ++i) {
                ScriptedEntity& use = source[source[source[face].loops[0]].coedges[i]];
                use.pcurveSense = withCoedge;
                VORNPoint2D from = corners[i], to = corners[(i + 1) % 4];
                // What the curve's own parameters are at both ends of the coedge.
                double const first = scale * (withCoedge ? use.domain[0] : -use.domain[0]) + 0.5;
                double const second = scale * (withCoedge ? use.domain[1] : -use.domain[1]) + 0.5;
                // Knots must ascend, so if the curve counts down along the coedge, it is built
                // from the far corner instead. That happens when just one of the two is reversed:
                // against the coedge with a positive scale, or with it at scale -1.
                if (first > second) std::swap(from, to);
                double const low = std::min(first, second), high = std::max(first, second);
                // The middle pole is needless for a straight line, and that is its purpose: a
                // curve made anew could do with two, so three show that this one was taken over.
                VORNPolygonWeight2D const row{{from, 1.0}, {(from + to) * 0.5, 1.0}, {to, 1.0}};
                std::vector<Gk_BreakPt> const knots{{low, 2}, {0.5 * (low + high), 1}, {high, 2}};
                // Scale and offset go along with the curve, and are what leads from the parameters
                // of the coedge to the knots chosen above.
                use.pcurve = source.geometry.pcurve(VORNBSplineDef2D({1, knots}, row, false), scale, 0.5);
            }
            source.sheets({source.shell({face})});
            Imported const target(source, {{"Healing", false}});
            BODY* const body = target.bodies().at(0);
            expectTracesAlongEdges(body);
            EXPECT_EQ(faultsOf(body), "");
            for (COEDGE* const coedge : detail::ring(first_face(body)->loop())) {
                ASSERT_NE(coedge->geometry(), nullptr);
                // Three poles as given, on each side of the only face.
                EXPECT_EQ(coedge->geometry()->equation().cur()->get_cur()->count(), 3);
            }
        }
}

} // namespace
