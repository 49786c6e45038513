/*
 * Drives VORNTolmCurveImporter, and the routines beneath it, through the making of edge curves by
 * intersecting the two faces beside an edge. Typically a test scripts an EdgeSource, has
 * edgeBetween build a bare edge between two surfaces, runs the importer on it and then measures
 * the edge in the target's space. The kernel test plan can prescribe the answer or failure of a
 * kernel call, counts calls and keeps the printed text. The last tests go a level down, to the
 * tangency check, the ranges of parameter curves, IntersectSurfaces and the chart made from listed
 * points.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>
#include <memory>
#include <numbers>
#include <string>
#include <utility>
#include <vector>

#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/curves/ko_intersectsurfaces.h"
#include "model/ko_edgetag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/body_export/exported.h"
#include "tests/geometry_import/edge_source.h"
#include "tests/geometry_import/imported.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/scripted_source.h"

namespace {

constexpr double pi = std::numbers::pi, nan = std::numeric_limits<double>::quiet_NaN();

// An edge that waits for its curve, between two faces that have their surfaces. One vertex makes it closed.
EDGE* edgeBetween(surface const& surface1, surface const& surface2, VORNPoint3D const& start, VORNPoint3D const& end) {
    VERTEX* const first = vertex_at(Ko_Pt3(start));
    VERTEX* const last = (end - start).Length() < 1e-9 ? first : vertex_at(Ko_Pt3(end));
    // The edge has its vertices but no curve yet. Each side adds a face whose loop is this one
    // edge, with the side's number as the coedge's sense, so the two coedges run opposite ways.
    // The faces are reached through coedge() and its partner().
    EDGE* const edge = new EDGE(first, last, nullptr, 0);
    for (int side : {0, 1}) {
        std::unique_ptr<surface> const shape((side ? surface2 : surface1).copy_surf());
        new FACE(detail::make_loop({{edge, side}}), nullptr, make_surface(*shape), 0);
    }
    return edge;
}

// The upright pipe as a face knows it that needs parameter curves, and a plane across it.
spline turnedPipe() {
    // A line at distance 2 from the axis, turned about it. The first parameter of the surface is
    // the height and the second the angle, which the poles of the trace in a later test rely on.
    straight const side({2, 0, 0}, QEBunit_vector(0, 0, 1));
    return spline(
        new rot_spl_sur(side, {0, 0, 0}, QEBunit_vector(0, 0, 1), QEBinterval(-1.0, 1.0), QEBinterval(-pi, pi)));
}
plane const level({0, 0, 0.25}, QEBunit_vector(0, 0, 1));
VORNPoint3D pipeOnLevel(double a) { return {2 * std::cos(a), 2 * std::sin(a), 0.25}; }

std::unique_ptr<surface> inTarget(surface const& shape, VORNMorph3D const& morph) {
    return std::unique_ptr<surface>(shape.copy_surf(QEBtransf(Ko_Morph(morph))));
}

class IntersectionCurvesTest : public DefaultOptionsTest {
protected:
    IntersectionCurvesTest() { Ko_OptionDoc::CreateIntersectionCurve->SetValue(true); }
    // One plan serves a whole test, so its calls and printed text add up over the rounds of a
    // loop. That is why tests remember the printed length first and compare what comes after it.
    kernel_test_plan plan;
};

TEST_F(IntersectionCurvesTest, EveryEdgeRunsFromItsStartAlongTheSourceToItsEnd) {
    for (bool const sense : {true, false})
        for (double const scale : {1.0, -1.0})
            for (bool const precise : {true, false})
                for (VORNMorph3D const& morph : {VORNMorph3D(), slantingMorph(25.4), slantingMorph(0.1, true)}) {
                    SCOPED_TRACE(testing::Message() << "sense " << sense << ", scale " << scale << ", precise "
                                                    << precise << ", morph scale " << morph.scaleFactor());
                    auto const points = [&](double t) { return pipeCrossing(scale * t + 1); };
                    // Both domains cover the same half of the crossing. With scale 1, t from -1 to
                    // pi - 1 gives 0 to pi; with scale -1, t from 1 - pi to 1 gives pi down to 0.
                    double const low = scale > 0 ? -1 : 1 - pi, high = low + pi;
                    EdgeSource source(points, low, high, sense);
                    source.precise = precise;
                    source.geometry.geometry(source.curve).scale = scale;
                    source.geometry.geometry(source.curve).shift = 1;
                    auto const surface1 = inTarget(upright, morph), surface2 = inTarget(lying, morph);
                    EDGE* const edge =
                        edgeBetween(*surface1, *surface2, moved(source.start.at, morph), moved(source.end.at, morph));

                    VORNTolmCurveImporter importer(&source, {}, Ko_EdgeTag::of(edge), morph, false);
                    importer.CreateCurve();
                    ASSERT_TRUE(edge->geometry());
                    EXPECT_TRUE(is_INTCURVE(edge->geometry()));
                    // Two reversals cancel: with sense false and scale -1 the edge goes along its
                    // curve again, and it goes against it when just one of the two is reversed.
                    EXPECT_EQ(edge->sense() == 0, sense == (scale > 0));
                    // A reversed edge starts where the source's domain ends.
                    double const ends[] = {sense ? low : high, sense ? high : low};
                    for (int i = 0; i <= 8; ++i) {
                        double const t = edge->param_range().interpolate(i / 8.0);
                        QEBposition const at = edge->position_at(t);
                        EXPECT_TRUE(surface1->test_point_tol(at, 1e-5) && surface2->test_point_tol(at, 1e-5));
                        VORNPoint3D const want = moved(points(std::lerp(ends[0], ends[1], i / 8.0)), morph);
                        // Only the ends, i = 0 and i = 8, have to match the source closely. In
                        // between, the same share of the range may be another place along the
                        // curve, so 0.2 is allowed, scaled with the morph; the surface test above
                        // is what keeps these points on the crossing.
                        EXPECT_LE((Ko_Pt3(at) - want).Length(), i % 8 ? 0.2 * morph.scaleFactor() : 1e-5) << i;
                    }
                }
}

TEST_F(IntersectionCurvesTest, TheEdgesOfABodyComeBackFromItsFaces) {
    VORNMorph3D const morph = slantingMorph(25.4, true);
    auto const inTarget = [&](QEBposition const& at) { return QEBposition(Ko_Pt3(moved(Ko_Pt3(at), morph))); };
    for (sample_body const& sample : sample_bodies()) {
        if (sample.make == make_tolerant_block) continue; // has an edge off its faces
        BODY *const body = sample.make(), *target = nullptr;
        Exported const source({body});
        api_copy_body(body, target);
        // The original stays as the source knows it; only the copy is moved and stripped. Index i
        // pairs the two lists, so they must hold the edges in the same order.
        ENTITY_LIST const originals = edgesOf(body), edges = edgesOf(target);
        moved(target, QEBtransf(Ko_Morph(morph)));
        for (int i = 0; i < edges.count(); ++i) {
            SCOPED_TRACE(testing::Message() << sample.name << ", edge " << i);
            auto* const original = static_cast<EDGE*>(originals[i]);
            auto* const edge = static_cast<EDGE*>(edges[i]);
            if (!original->geometry() || !edge->coedge() || !edge->coedge()->partner()) continue;
            surface const *const surface1 = detail::surface_of(edge->coedge()), *const surface2 = detail::surface_of(
                                                                                    edge->coedge()->partner());
            QEBposition const middle = inTarget(original->middle_position());
            // The length of the product is the sine of the angle between the faces. Up to 0.1,
            // which is about 5.7 degrees, no curve may come out.
            bool const cross = (surface1->unit_normal(middle) * surface2->unit_normal(middle)).len() > 0.1;
            // Takes away what the copy brought along, so that the curve, range and sense found
            // below can only be the importer's.
            sg_rm_pcurves_from_entity(edge);
            edge->set_param_range(NULL_REF);
            edge->set_geometry(nullptr);
            edge->set_sense(0);

            VORNTolmCurveImporter importer(source.exporter, idOf(original), Ko_EdgeTag::of(edge), morph, false);
            EXPECT_EQ(importer.CreateIntersectionCurve().IsSuccess(), cross);
            ASSERT_EQ(edge->geometry() != nullptr, cross);
            if (!cross) continue;
            EXPECT_TRUE(edge->geometry()->equation()->test_point_tol(middle, 1e-4));
            // Mirroring does not change a length, only the scale does: an edge of 10 has to come
            // back as 254.
            EXPECT_NEAR(edge->length(), original->length() * morph.scaleFactor(), 1e-3);
            EXPECT_LE(edge->position_at(edge->start_param()).distance_to_point(inTarget(original->start_position())),
                      1e-5);
        }
    }
}

// Two ways lead round the pipes from end to end. The listed points tell which one is meant.
TEST_F(IntersectionCurvesTest, TheCurveTakesUpWhatTheSourceListsOfIt) {
    VORNMorph3D const morph = slantingMorph(2.0);
    auto const surface1 = inTarget(upright, morph), surface2 = inTarget(lying, morph);
    for (double const from : {0.0, pi}) {
        EdgeSource source(pipeCrossing, from, from + pi);
        VORNScriptedGeometry& listed = source.geometry.geometry(source.curve);
        listed.parts = {source.curve, source.curve}; // the surfaces, which nobody asks for
        // Five points, a quarter of pi apart, with the parameters 5 to 9. The tangents are plain
        // differences over a step of 1e-6, so they have the right direction but not unit length.
        for (int i = 0; i <= 4; ++i) {
            double const t = from + i * pi / 4;
            VORNPoint3D const at = pipeCrossing(t), along = pipeCrossing(t + 1e-6) - at;
            listed.chart.push_back({at[0], at[1], at[2], 5.0 + i, along[0], along[1], along[2]});
        }
        // Each import gets a fresh edge, because a finished one has its curve already. Afterwards
        // no array of the source may still be out.
        auto const import = [&] {
            EDGE* const edge =
                edgeBetween(*surface1, *surface2, moved(source.start.at, morph), moved(source.end.at, morph));
            VORNTolmCurveImporter importer(&source, {}, Ko_EdgeTag::of(edge), morph, false);
            EXPECT_EQ(importer.CreateIntersectionCurve(), VORN_S_OK);
            EXPECT_EQ(source.geometry.arraysOut(), 0);
            return edge->param_range();
        };
        // The range is that of the listed parameters and not the edge's own domain.
        EXPECT_EQ(import(), QEBinterval(5.0, 9.0));
        listed.firstIsEnd = listed.lastIsEnd = true;
        EXPECT_EQ(import(), QEBinterval(5.0, 9.0));

        // Without a usable list the curve runs from end to end of the edge's own domain.
        listed.chart[2][1] = nan;
        EXPECT_EQ(import(), QEBinterval(from, from + pi));
        // Cutting the list down to one point also removes the broken third one, so here its
        // shortness alone is the reason.
        listed.chart.resize(1);
        EXPECT_EQ(import(), QEBinterval(from, from + pi));
        // Four imports, four releases: the two whose list was of no use have to give it back as
        // well.
        EXPECT_EQ(source.geometry.calls("ReleaseIntersectionCurve"), 4);
    }
}

TEST_F(IntersectionCurvesTest, WhereNoCurveComesOutTheEdgeStaysWithoutOneAndTheAnswerSaysSo) {
    Ko_OptionDoc::EnableDebugPrintfs->SetValue(true);
    struct {
        char const* name;
        std::function<void(EdgeSource&)> prepare;
        surface const& second;
        char const* printed;
        double levelArc = 0; // of the pipe's circle; 0: half of where it crosses the other pipe
    } const cases[] = {
        {"one surface twice", [](EdgeSource&) {}, upright, "Surfaces for intersection are same\n"},
        {"two curves each time",
         [&](EdgeSource&) {
             // Both attempts are answered with two curves, because after a first one without
             // success the importer asks the kernel again.
             for (int const attempt : {1, 2}) plan.answer("api_curve_surf_surf_int", {2}, attempt);
         },
         lying, "intersection curve not successful  : Intersecting Surfaces\n"},
        {"a kernel error", [&](EdgeSource&) { plan.fail("api_curve_surf_surf_int", 1, 1, failure::raised); }, lying,
         ""},
        {"a curve off its faces", [&](EdgeSource&) { plan.answer("api_get_edges_needing_tolerization", {1}); }, lying,
         "intersection curve successful : Intersecting Surfaces\nTolerizing an intersection curve\n"},
        {"no point", [](EdgeSource& source) { source.geometry.failNext("EvaluateCurve", VORN_E_FAIL, 2); }, lying, ""},
        {"the other arc alone in the box that the source tells",
         [](EdgeSource& source) {
             // The arc that is meant goes three quarters round, by way of x = -2. The box of its
             // two ends spans x from 0.59 to 1.91 and y from -1.91 to 0.59, which is roughly where
             // the remaining quarter lies.
             source.box = VORNBox3D();
             source.box.ExtendTo(source.start.at);
             source.box.ExtendTo(source.end.at);
         },
         level, "intersection curve not successful  : Intersecting Surfaces\n", 1.5 * pi},
        {"a vertex nowhere",
         [](EdgeSource& source) {
             source.start.at = {nan, 0, 0};
         },
         lying, "intersection curve not successful  : Intersecting Surfaces\n"},
    };
    for (auto const& c : cases) {
        SCOPED_TRACE(c.name);
        bool const isLevel = c.levelArc > 0;
        EdgeSource source(isLevel ? pipeOnLevel : pipeCrossing, isLevel ? 0.3 : 0.0, isLevel ? 0.3 + c.levelArc : pi);
        source.precise = false;
        EDGE* const edge = edgeBetween(upright, c.second, source.start.at, source.end.at);
        // The edge is built before this, so a case that spoils the start or the box of the source
        // leaves the edge's vertices as they were.
        c.prepare(source);
        std::size_t const before = plan.printed().size();
        VORNTolmCurveImporter importer(&source, {}, Ko_EdgeTag::of(edge), {}, false);
        EXPECT_EQ(importer.CreateIntersectionCurve(), VORN_E_FAIL);
        EXPECT_EQ(edge->geometry(), nullptr);
        EXPECT_EQ(plan.printed().substr(before), c.printed);
    }
}

TEST_F(IntersectionCurvesTest, ARefusedCurveIsNoneWhenTheSourceHasNoBSplineEither) {
    EdgeSource source(pipeCrossing, 0.0, pi);
    EDGE* const edge = edgeBetween(upright, lying, source.start.at, source.end.at);
    plan.answer("api_get_edges_needing_tolerization", {1});
    VORNTolmCurveImporter importer(&source, {}, Ko_EdgeTag::of(edge), {}, false);
    importer.CreateCurve();
    // The check is made once. After its refusal the importer turns to the source's B-spline, and
    // as there is none, neither the importer nor the edge may be left with the refused curve.
    EXPECT_EQ(plan.calls("api_get_edges_needing_tolerization"), 1);
    EXPECT_EQ(importer.GetCurve(), nullptr);
    EXPECT_EQ(edge->geometry(), nullptr);
}

TEST_F(IntersectionCurvesTest, APreciseEdgeWithoutLengthKeepsWhatItHadOnItsFaces) {
    for (bool const precise : {true, false}) {
        EdgeSource source(pipeCrossing, 0.0, pi);
        source.precise = precise;
        EDGE* const edge = edgeBetween(upright, lying, {2, -0.1, 1}, {2, -0.2, 1}); // both before the curve's start
        PCURVE* const trace = detail::straight_pcurve(upright, {0, 0}, {1, 0}, QEBinterval(0.0, 1.0));
        edge->coedge()->set_geometry(trace);
        std::size_t const before = plan.printed().size();
        VORNTolmCurveImporter importer(&source, {}, Ko_EdgeTag::of(edge), {}, false);
        // Both vertices fall on the start of the curve, so the range between them has no length. A
        // precise edge is then refused and its old trace must survive untouched; an imprecise one
        // gets the curve and loses the trace.
        EXPECT_EQ(importer.CreateIntersectionCurve().IsSuccess(), !precise);
        EXPECT_EQ(plan.printed().substr(before), precise ? "Edge has zero length range. Cannot add pcurve\n" : "");
        EXPECT_EQ(edge->geometry() == nullptr, precise);
        EXPECT_EQ(edge->coedge()->geometry(), precise ? trace : nullptr);
    }
}

// How far it may lie beside a source's points depends on its size. At the ends its vertices are.
TEST_F(IntersectionCurvesTest, ACurveThatMissesTheSourcesPointsIsRefused) {
    // Measured by the size, 5e-4 passes in the middle, while 5e-3 and 2e-2 (2e-4 at size 0.01) do
    // not. The tiny case is off by 6e-3 of its size and would fail by that measure, but it passes
    // because 6e-7 is less than a point.
    struct {
        char const* name;
        double size, at, off; // at the start 0, at the end 1
        bool isKept;
    } const cases[] = {
        {"start", 1, 0, 1e-4, false},
        {"end", 1, 1, 1e-4, false},
        {"middle by a hair", 1, 0.5, 5e-4, true},
        {"middle", 1, 0.5, 5e-3, false},
        {"middle of a small one", 0.01, 0.5, 2e-4, false},
        {"middle of a tiny one by less than a point", 1e-4, 0.5, 6e-7, true},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        // The size goes into the source's points and into the surfaces alike, so the importer
        // itself is given an empty morph.
        VORNMorph3D const morph(row.size);
        EdgeSource source(
            [&](double t) {
                // Shifts just the points within a hundredth of the domain around row.at, so that
                // the source is wrong at one spot and right everywhere else.
                double const beside = std::abs(t / pi - row.at) < 0.01 ? row.off : 0.0;
                return moved(pipeCrossing(t), morph) + VORNPoint3D(beside, 0, 0);
            },
            0.0, pi);
        source.precise = false;
        auto const surface1 = inTarget(upright, morph), surface2 = inTarget(lying, morph);
        EDGE* const edge = edgeBetween(*surface1, *surface2, source.start.at, source.end.at);
        VORNTolmCurveImporter importer(&source, {}, Ko_EdgeTag::of(edge), {}, false);
        EXPECT_EQ(importer.CreateIntersectionCurve().IsSuccess(), row.isKept);
    }
}

TEST_F(IntersectionCurvesTest, AListedCurveHelpsWhereItCanAndElseDoesNoHarm) {
    Ko_OptionDoc::EnableDebugPrintfs->SetValue(true);
    for (bool const isOfOtherSide : {false, true}) {
        EdgeSource source(pipeCrossing, 0.0, pi);
        VORNScriptedGeometry& listed = source.geometry.geometry(source.curve);
        listed.parts = {source.curve, source.curve};
        listed.firstIsEnd = listed.lastIsEnd = true;
        for (int i = 0; i <= 8; ++i) {
            // The other side runs backwards from the same start: i = 4 lists the crossing at -pi /
            // 2 instead of pi / 2. Both lists end at the edge's end, so the ends alone can't tell
            // them apart.
            VORNPoint3D const at = pipeCrossing(isOfOtherSide ? -i * pi / 8 : i * pi / 8);
            listed.chart.push_back({at[0], at[1], at[2], double(i), 0, 0, -1});
        }
        if (!isOfOtherSide) { // the source measures the edge by its ends
            // Such a box has no extent in y, although the curve reaches y = 1 between its ends.
            // Without a list, a box like this made the import of the longer arc fail; here the
            // list makes up for it.
            source.box = VORNBox3D();
            source.box.ExtendTo(source.start.at);
            source.box.ExtendTo(source.end.at);
        }
        EDGE* const edge = edgeBetween(upright, lying, source.start.at, source.end.at);
        VORNTolmCurveImporter importer(&source, {}, Ko_EdgeTag::of(edge), {}, false);
        std::size_t const before = plan.printed().size();
        ASSERT_EQ(importer.CreateIntersectionCurve(), VORN_S_OK) << isOfOtherSide;
        // The edge gets the half that is meant either way. A list of the wrong half costs one try,
        // and the plain intersection that follows finds the right one.
        EXPECT_GT(edge->middle_position().y, 0.99);
        EXPECT_EQ(plan.printed().substr(before), isOfOtherSide
                                                     ? "intersection curve not successful : chart & not-blend\n"
                                                       "intersection curve successful:chart unsuccessful : old SSI\n"
                                                     : "intersection curve successful : chart \n");
    }
}

TEST_F(IntersectionCurvesTest, AnEdgeIsMeasuredWhereTheSourceHasNoBox) {
    for (bool const sense : {true, false}) {
        EdgeSource source(pipeCrossing, 0.0, pi, sense);
        // With an empty box the importer has to find out from the source's points how far the
        // curve reaches. A middle near y = 1 shows that it chose the right half, for either sense.
        source.box = VORNBox3D();
        EDGE* const edge = edgeBetween(upright, lying, source.start.at, source.end.at);
        VORNTolmCurveImporter importer(&source, {}, Ko_EdgeTag::of(edge), {}, false);
        ASSERT_EQ(importer.CreateIntersectionCurve(), VORN_S_OK) << sense;
        EXPECT_GT(edge->middle_position().y, 0.99);
    }
}

// A source's own trace may lag behind the new curve, and lie in any turn: that is where its neighbours go on.
TEST_F(IntersectionCurvesTest, ATraceOfTheSourceStaysUnlessItLags) {
    double const turn = 2 * pi, low = 0.5, high = 2.0;
    // At t = 1.25 the trace has only come to the angle 1.2498, which on a pipe of radius 2 is 4e-4
    // behind the curve. Within the first turn it gives way to a new one; a whole turn further on
    // it is kept, lag and all.
    struct {
        char const* name;
        double middle, shift;
        bool stays;
    } const cases[] = {{"lagging", 1.2498, 0, false}, {"lagging, a turn on", 1.2498, turn, true}};
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        EdgeSource source(pipeOnLevel, low, high);
        EDGE* const edge = edgeBetween(turnedPipe(), level, source.start.at, source.end.at);
        // The coedge that runs with the edge, so that the knots of the trace can be the curve's
        // own parameters without a change of sign.
        COEDGE* const side = edge->coedge()->sense() == 0 ? edge->coedge() : edge->coedge()->partner();
        QEBposition const poles[] = {
            {0.25, low + row.shift, 0}, {0.25, row.middle + row.shift, 0}, {0.25, high + row.shift, 0}};
        double const knots[] = {low, low, 1.25, high, high};
        PCURVE* const told = new PCURVE(pcurve(bs2_curve_from_ctrlpts(1, 0, 0, 0, 3, poles, nullptr, 0, 5, knots, 0), 0,
                                               *detail::surface_of(side)));
        side->set_geometry(told);
        VORNTolmCurveImporter importer(&source, {}, Ko_EdgeTag::of(edge), {}, false);
        ASSERT_EQ(importer.CreateIntersectionCurve(), VORN_S_OK);
        ASSERT_TRUE(side->geometry());
        pcurve const now = side->geometry()->equation();
        EXPECT_NEAR(now.eval_position(now.param_range().low()).v, low + row.shift, 1e-6);
        // The tolerance of 5e-5 is finer than the lag of 2e-4 and so tells the old trace from a
        // new one.
        EXPECT_NEAR(now.eval_position(now.param_range().mid_pt()).v, (row.stays ? row.middle : 1.25) + row.shift, 5e-5);

        // It may fit the source's B-spline, when the new curve is refused.
        plan.answer("api_get_edges_needing_tolerization", {1});
        EXPECT_EQ(importer.CreateIntersectionCurve(), VORN_E_FAIL);
        EXPECT_TRUE(side->geometry());
    }
}

TEST_F(IntersectionCurvesTest, AnImpreciseEdgeNeedsParameterCurvesAsLongAsItself) {
    Ko_OptionDoc::EnableDebugPrintfs->SetValue(true);
    for (auto const create :
         {&VORNTolmCurveImporter::CreateIntersectionCurve, &VORNTolmCurveImporter::CreateIntersectionCurveFromEdgeData})
        for (bool const isLong : {true, false})
            for (bool const precise : {true, false}) {
                SCOPED_TRACE(testing::Message() << "long " << isLong << ", precise " << precise);
                EdgeSource source(pipeOnLevel, 0.5, 2.0);
                source.precise = precise;
                EDGE* const edge = edgeBetween(level, turnedPipe(), source.start.at, source.end.at);
                plan.answer("api_curve_surf_surf_int", {1, 1}); // a curve that knows one surface only
                if (!isLong)
                    plan.act("sg_add_pcurve_to_coedge", [&] {
                        // In place of what the kernel would add, the level's side gets a parameter
                        // curve over [0, 0.1], far shorter than the edge's domain of 1.5.
                        edge->coedge()->set_geometry(
                            detail::straight_pcurve(level, {0, 0}, {1, 0}, QEBinterval(0.0, 0.1)));
                    });
                VORNTolmCurveImporter importer(&source, {}, Ko_EdgeTag::of(edge), {}, false);
                // A precise edge keeps its curve even beside the short trace. An imprecise one
                // loses the curve, and the trace on the pipe goes with it.
                bool const keeps = precise || isLong;
                EXPECT_EQ((importer.*create)().IsSuccess(), keeps);
                EXPECT_EQ(edge->geometry() != nullptr, keeps);
                EXPECT_EQ(edge->coedge()->partner()->geometry() != nullptr, keeps);
                EXPECT_EQ(plan.printed().ends_with("Coedge Range Not Contained in PCurve Range For ParIntCurves\n"),
                          !keeps);
            }
}

TEST_F(IntersectionCurvesTest, APreciseEdgeOfNoMoreThanAPointIsNotLookedFor) {
    // The shorter length has to come first: the plan counts calls over the whole test, so after
    // the longer one the count could not be zero any more.
    for (double const length : {4e-6, 6e-6}) {
        EdgeSource source(pipeCrossing, 1.0, 1.0 + length);
        EDGE* const edge = edgeBetween(upright, lying, source.start.at, source.end.at);
        VORNTolmCurveImporter(&source, {}, Ko_EdgeTag::of(edge), {}, false).CreateIntersectionCurve();
        EXPECT_EQ(plan.calls("api_curve_surf_surf_int") > 0, length > 5e-6);
    }
}

TEST_F(IntersectionCurvesTest, ASecondAttemptLeavesTheTangentsAtTheEndsOut) {
    EdgeSource source(pipeCrossing, 0.0, pi);
    source.precise = false;
    EDGE* const edge = edgeBetween(upright, lying, source.start.at, source.end.at);
    // The first call is made to find no curve, the second reaches the kernel itself. The success
    // below is therefore the second attempt's, and the count shows that there was no third.
    plan.answer("api_curve_surf_surf_int", {0});
    EXPECT_EQ(VORNTolmCurveImporter(&source, {}, Ko_EdgeTag::of(edge), {}, false).CreateIntersectionCurve(), VORN_S_OK);
    EXPECT_EQ(plan.calls("api_curve_surf_surf_int"), 2);
    EXPECT_TRUE(edge->geometry());
}

TEST_F(IntersectionCurvesTest, TheSourcesBSplineStepsInWhereFacesCantBeIntersected) {
    auto const line = [](double t) { return VORNPoint3D(t, 0, 0); };
    EdgeSource source(line, 0.0, 1.0);
    double const poles[] = {0, 0, 0, 1, 0, 0}, knots[] = {0, 1};
    int const multiplicities[] = {2, 2};
    // Degree 1 with two poles and a double knot at either end: the segment from (0, 0, 0) to (1,
    // 0, 0), point for point the same as line.
    source.geometry.geometry(source.curve).spline =
        VORNBSplineDef3D(1, 2, poles, 2, knots, multiplicities, nullptr, false);
    plane const floor({0, 0, 0}, QEBunit_vector(0, 0, 1)), wall({0, 0, 0}, QEBunit_vector(0, 1, 0));
    EDGE* const flat = edgeBetween(floor, floor, {0, 0, 0}, {1, 0, 0});
    VORNTolmCurveImporter betweenEqualFaces(&source, {}, Ko_EdgeTag::of(flat), {}, false);
    EDGE* const loose = edgeBetween(floor, wall, {0, 0, 0}, {1, 0, 0});
    // Floor and wall do cross along x, but this importer is given a bare curve with its domain and
    // no edge of a source, so it can't take the intersecting way.
    VORNTolmCurveImporter withoutBody(&source.geometry, source.curve, Ko_EdgeTag::of(loose), true, {0.0, 1.0, 1e-9}, {},
                                      false);
    for (auto const& [importer, edge] : {std::pair{&betweenEqualFaces, flat}, {&withoutBody, loose}}) {
        // Called by itself first, to show that intersecting gives nothing. What CreateCurve then
        // leaves on the edge has to be the B-spline.
        EXPECT_EQ(importer->CreateIntersectionCurve(), VORN_E_FAIL);
        importer->CreateCurve();
        ASSERT_TRUE(edge->geometry());
        EXPECT_LE((Ko_Pt3(edge->middle_position()) - line(0.5)).Length(), 1e-9);
    }
}

TEST_F(IntersectionCurvesTest, ABlendIsMentionedAndIntersectedAllTheSame) {
    Ko_OptionDoc::EnableDebugPrintfs->SetValue(true);
    EdgeSource source(pipeCrossing, 0.0, pi);
    EDGE* const edge = edgeBetween(upright, lying, source.start.at, source.end.at);
    // The mark is on the second face alone. That is enough for the note, and the intersection
    // still goes through.
    Ko_AttribTransfer::setBlendSurfaceAttrib(edge->coedge()->partner()->loop()->face());
    VORNTolmCurveImporter importer(&source, {}, Ko_EdgeTag::of(edge), {}, false);
    EXPECT_EQ(importer.CreateIntersectionCurve(), VORN_S_OK);
    EXPECT_EQ(plan.printed(), "One of the surfaces are Blend. Ignoring\n");
    EXPECT_TRUE(edge->geometry());
}

TEST_F(IntersectionCurvesTest, ThePointOfAVertexCountsOnlyWhenThatVertexIsPrecise) {
    VORNPoint3D const aside(0, 0, 1e-4);
    for (bool const sense : {true, false})
        for (bool const startPrecise : {true, false}) {
            EdgeSource source(pipeCrossing, 0.0, pi, sense);
            VORNPoint3D const start = source.start.at, end = source.end.at;
            // The source's vertices lie 1e-4 above the ends of the curve while the edge's own lie
            // on them, so the distance tells whether the source's vertex was taken. In each round
            // exactly one of the two is precise.
            source.start.at = start + aside, source.start.precise = startPrecise;
            source.end.at = end + aside, source.end.precise = !startPrecise;
            EDGE* const edge = edgeBetween(upright, lying, start, end);
            VORNTolmCurveImporter importer(&source, {}, Ko_EdgeTag::of(edge), {}, false);
            importer.CreateIntersectionCurve(); // asks for the vertices
            double at[6][3];
            ASSERT_EQ(importer.GetIntersectionDataFromEdge(&upright, &lying, at[0], at[1], at[2], at[3], at[4], at[5]),
                      VORN_S_OK);
            auto const offset = [&](int which, VORNPoint3D const& from) {
                return (VORNPoint3D(at[which][0], at[which][1], at[which][2]) - from).Length();
            };
            // The first and the third point follow the source's curve and not the edge: with sense
            // false the edge's start comes third.
            EXPECT_NEAR(offset(sense ? 0 : 2, start), startPrecise ? 1e-4 : 0.0, 1e-9);
            EXPECT_NEAR(offset(sense ? 2 : 0, end), startPrecise ? 0.0 : 1e-4, 1e-9);
        }
}

TEST_F(IntersectionCurvesTest, TheVertexOfAClosedEdgeGoesToTheCurveWhenItIsNear) {
    plane const floor({0, 0, 0}, QEBunit_vector(0, 0, 1));
    auto const circle = [](double t) { return VORNPoint3D(2 * std::cos(t + 0.4), 2 * std::sin(t + 0.4), 0); };
    for (double const off : {0.5 * Gk_Def::FuzzSnap, 2.0 * Gk_Def::FuzzSnap})
        for (bool const sense : {true, false}) {
            SCOPED_TRACE(testing::Message() << off << ", sense " << sense);
            // The second attempt answers with a circle that has an angle of its own.
            if (sense) plan.answer("api_curve_surf_surf_int", {0});
            EdgeSource source(circle, 1.0, 1.0 + 2 * pi, sense);
            source.precise = source.start.precise = source.end.precise = false;
            // The vertex is above the place where the source's domain begins and ends, and off the
            // circle's plane by the distance under test.
            VORNPoint3D const vertex = circle(1.0) + VORNPoint3D(0, 0, off);
            EDGE* const edge = edgeBetween(upright, floor, vertex, vertex);
            VORNTolmCurveImporter importer(&source, {}, Ko_EdgeTag::of(edge), {}, false);
            importer.CreateCurve();
            ASSERT_TRUE(edge->geometry());
            // At half the snapping distance the vertex moves onto the curve and nothing is left of
            // the gap. At twice that distance it stays where it was, and the whole gap remains.
            EXPECT_NEAR((Ko_Pt3(edge->start_position()) - circle(1.0)).Length(), off < Gk_Def::FuzzSnap ? 0.0 : off,
                        1e-6);
            // The range must be one full turn and the same as the importer's domain, wherever the
            // kernel's circle has its own zero angle.
            EXPECT_NEAR(edge->param_range().length(), 2 * pi, 1e-6);
            EXPECT_NEAR(edge->param_range().low(), importer.getDomain().low(), 1e-6);
            EXPECT_NEAR(edge->param_range().high(), importer.getDomain().high(), 1e-6);
            // Whichever way round, the edge goes with the source.
            QEBposition const soon = edge->position_at(edge->param_range().interpolate(0.1));
            // A tenth of the range is 0.2 * pi, forwards or backwards. Start and end are the same
            // point here, so only a place between them can show the direction.
            EXPECT_LE((Ko_Pt3(soon) - circle(1.0 + (sense ? 0.2 : -0.2) * pi)).Length(), 0.01);
        }
}

TEST_F(IntersectionCurvesTest, SiblingsGetCurveAndParameterCurvesInOneStep) {
    for (auto const create : {&VORNTolmCurveImporter::CreateIntersectionCurveFromEdgeData,
                              &VORNTolmCurveImporter::CreateIntersectionCurveFromIcurveData})
        for (bool const sense : {true, false})
            for (bool const again : {true, false}) {
                SCOPED_TRACE(testing::Message() << "sense " << sense << ", again " << again);
                EdgeSource source(pipeOnLevel, 0.5, 2.0, sense);
                EDGE* const edge = edgeBetween(level, turnedPipe(), source.start.at, source.end.at);
                VORNTolmCurveImporter importer(&source, {}, Ko_EdgeTag::of(edge), {}, false);
                // The second time round the edge has a curve already, and the one step must come
                // to the same result as on a bare edge.
                if (again) importer.CreateCurve();
                std::size_t const before = plan.printed().size();
                EXPECT_EQ((importer.*create)(), VORN_S_OK);
                EXPECT_EQ(plan.printed().substr(before), "Intersection curve successful\n");
                ASSERT_TRUE(edge->geometry());
                // With sense false the edge starts at t = 2.0 and ends at 0.5, while the middle is
                // 1.25 both ways. The middle gets a wider tolerance than the ends, which have to
                // sit on the vertices.
                for (double const share : {0.0, 0.5, 1.0})
                    EXPECT_LE((Ko_Pt3(edge->position_at(edge->param_range().interpolate(share))) -
                               pipeOnLevel(sense ? 0.5 + 1.5 * share : 2.0 - 1.5 * share))
                                  .Length(),
                              share == 0.5 ? 1e-2 : 1e-5);
                // The plane gets no parameter curve, while the pipe, being a spline surface, must
                // have one.
                EXPECT_FALSE(edge->coedge()->geometry());
                EXPECT_TRUE(edge->coedge()->partner()->geometry());
            }
}

TEST_F(IntersectionCurvesTest, SurfacesThatTouchAlongTheCurveAreNotIntersected) {
    auto const line = [](double t) { return VORNPoint3D(t, 0, 0); };
    EdgeSource source(line, 0.0, 1.0);
    // There is no edge here: the check needs just the surfaces it is given and the source's
    // points. The morph lifts the line to z = 5, where the planes are.
    VORNTolmCurveImporter const importer(&source, {}, nullptr, VORNMorph3D({}, {0, 0, 5}), false);
    plane const floor({0, 0, 5}, QEBunit_vector(0, 0, 1));
    // The range is the caller's and may lie outside the source's domain of 0 to 1. Its middle, t =
    // 3, gives (3, 0, 5) after the shift.
    double const range[] = {2.0, 4.0};
    double at[6][3];
    auto const touching = [&](double angle) {
        plane const other({0, 0, 5}, QEBunit_vector(0, std::sin(angle), std::cos(angle)));
        return importer.CheckNearTangency(&floor, &other, range, at[0], at[1], at[2], at[3], at[4], at[5]);
    };
    EXPECT_TRUE(touching(0.0));
    EXPECT_TRUE(touching(pi)); // whichever way the normals point
    EXPECT_FALSE(touching(0.05));
    EXPECT_FALSE(touching(1.0));
    // The planes are the same 0.05 apart as in the refusal above; the wider limit of 0.06 alone
    // turns the answer round.
    pushed_option const wider("res_near_tangent", 0.06);
    EXPECT_TRUE(touching(0.05));
    EXPECT_EQ(Ko_Pt3(QEBposition(at[1][0], at[1][1], at[1][2])).Length(), std::hypot(3.0, 5.0)); // the middle, moved
    // The fourth array holds the direction of the line at the start, which a shift must leave
    // alone.
    EXPECT_NEAR(at[3][0], 1.0, 1e-9);
}

// A floor and a pipe below it, which turn away from each other by a tenth for each unit. The start has to touch, the
// others only nearly.
TEST_F(IntersectionCurvesTest, SurfacesMayPartALittleBehindTheStart) {
    plane const floor({0, 0, 0}, QEBunit_vector(0, 0, 1));
    // The top of the pipe touches the floor along x = 0. At x the normals differ by about x / 10,
    // so 0.5 means 0.05, 0.9 means 0.09 and 1.5 means 0.15.
    cone const pipe({0, 0, -10}, QEBunit_vector(0, 1, 0), {10, 0, 0}, 1.0, 0.0, 1.0, 1.0);
    // With the option at 0, a difference of 0.09 passes at the end and 0.15 does not, in the
    // middle or at the end, while at the start even 0.05 is too much. An option of 0.2 lets 0.15
    // pass in all three places, the start included.
    struct {
        double start, middle, end, option;
        bool areTouching;
    } const cases[] = {
        {0, 0.5, 0.9, 0, true}, {0, 1.5, 0, 0, false},      {0, 0.5, 1.5, 0, false},
        {0.5, 0, 0, 0, false},  {1.5, 1.5, 1.5, 0.2, true}, {15, 15, 15, 0.9, false}, // no option makes that a touch
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(&row - cases);
        EdgeSource source(
            [&](double t) {
                // The source jumps between three places, so that the start, the middle and the end
                // of the range, t = 0, 1 and 2, can each be set apart from the others.
                return VORNPoint3D(t < 0.5 ? row.start : t > 1.5 ? row.end : row.middle, 0, 0);
            },
            0.0, 2.0);
        VORNTolmCurveImporter const importer(&source, {}, nullptr, {}, false);
        pushed_option const near("res_near_tangent", row.option);
        double const range[] = {0.0, 2.0};
        double at[6][3];
        EXPECT_EQ(importer.CheckNearTangency(&floor, &pipe, range, at[0], at[1], at[2], at[3], at[4], at[5]),
                  row.areTouching);
    }
}

TEST_F(IntersectionCurvesTest, AParameterCurveMayFallShortByNoMoreThanAPoint) {
    plane const floor({0, 0, 0}, QEBunit_vector(0, 0, 1));
    for (int const sense : {0, 1})
        for (double const speed : {1.0, 1000.0}) {
            EDGE* const edge = edgeBetween(floor, floor, {0, 0, 0}, {speed, 0, 0});
            // Either speed gives the edge the range [0, 1], over a length of 1 or of 1000. The
            // 1e-7 that is missing from the trace below is then 1e-7 long or 1e-4 long, and only
            // the first is less than a point.
            edge->set_geometry(make_curve(straight({0, 0, 0}, QEBunit_vector(1, 0, 0), speed)));
            COEDGE* const coedge = edge->coedge()->sense() == sense ? edge->coedge() : edge->coedge()->partner();
            // No source is needed, as the answer comes from the edge and its coedge.
            VORNTolmCurveImporter const importer(nullptr, {}, Ko_EdgeTag::of(edge), true, {}, {}, false);
            EXPECT_TRUE(importer.IsCoedgeRangeContainedInPCurveRange(coedge)); // there is none
            // A reversed coedge counts from -1 to 0, so the far end of the edge is the low end of
            // its range. Shortened this way, the trace lacks the same end of the edge for both
            // senses.
            QEBinterval const shortened = sense ? QEBinterval(-1.0 + 1e-7, 1.0) : QEBinterval(-1.0, 1.0 - 1e-7);
            coedge->set_geometry(detail::straight_pcurve(floor, {0, 0}, {1, 0}, shortened));
            EXPECT_EQ(importer.IsCoedgeRangeContainedInPCurveRange(coedge), speed == 1.0) << sense;

            QEBposition const ring[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}};
            // The knots span 0.3, less than the edge's range of 1. The curve is closed and
            // periodic, though, so it has a point for any parameter.
            double const knots[] = {0, 0, 0.1, 0.2, 0.3, 0.3};
            coedge->set_geometry(
                new PCURVE(pcurve(bs2_curve_from_ctrlpts(1, 0, 1, 1, 4, ring, nullptr, 0, 6, knots, 0), 0, floor)));
            EXPECT_TRUE(importer.IsCoedgeRangeContainedInPCurveRange(coedge)); // it goes on round
        }
}

TEST(IntersectSurfacesTest, ExactlyOneCurveIsAnAnswer) {
    double const top[] = {2, 0, 1}, side[] = {std::sqrt(3.0), 1, 0}, bottom[] = {2, 0, -1}, down[] = {0, 0, -1},
                 out[] = {0, 1, 0}, in[] = {0, -1, 0}, range[] = {3, 7};
    curve* found = nullptr;
    // Too small on purpose: the crossing passes through z = 1 and z = -1, while the box stops at
    // 0.5 and -0.5.
    VORNBox3D box({1.5, 0, -0.5}, {2, 1, 0.5}, 1e-9);
    // Three times the same point gives no curve to look for. This is refused before the box is
    // touched, whereas the successful call below widens it to z = 1.
    EXPECT_EQ(IntersectSurfaces(top, top, top, down, out, in, range, box, &upright, &lying, found), 1);
    EXPECT_EQ(box.high()[2], 0.5);
    EXPECT_EQ(IntersectSurfaces(top, side, bottom, down, out, in, range, box, &upright, nullptr, found), 1);

    ASSERT_EQ(IntersectSurfaces(top, side, bottom, down, out, in, range, box, &upright, &lying, found), 0);
    // A found curve belongs to the caller. Emptying the pointer along with taking it over lets the
    // last check show that the refused calls put nothing there.
    std::unique_ptr<curve> const first(std::exchange(found, nullptr));
    EXPECT_EQ(first->param_range(), QEBinterval(3, 7));
    EXPECT_EQ(box.high()[2], 1.0);
    ASSERT_EQ(IntersectSurfaces(top, side, bottom, down, box, &upright, &lying, found), 0);
    std::unique_ptr<curve> const second(std::exchange(found, nullptr));

    kernel_test_plan plan;
    // Two curves are no answer, and neither is anything sought in a box that reaches to infinity.
    plan.answer("api_curve_surf_surf_int", {2});
    EXPECT_EQ(IntersectSurfaces(top, side, bottom, down, box, &upright, &lying, found), 1);
    box.ExtendTo({std::numeric_limits<double>::infinity(), 0, 0});
    EXPECT_EQ(IntersectSurfaces(top, side, bottom, down, box, &upright, &lying, found), 1);
    EXPECT_EQ(found, nullptr);
}

TEST(IntersectionChartTest, MarkedEndsComeWithTheirNeighbours) {
    plane const floor({0, 0, 0}, QEBunit_vector(0, 0, 1)), wall({0, 0, 0}, QEBunit_vector(0, 1, 0));
    Ko_ListedCurve listed;
    // Points at x = 0 to 4 with the parameters 0 to 40. All cases share this list, so each of them
    // sets the marks and the tangents anew.
    for (int i = 0; i < 5; ++i) {
        ssi_chart_point point{};
        point.position[0] = i;
        point.tangent[0] = 1;
        point.parameter = 10 * i;
        listed.points.push_back(point);
    }
    double const start[] = {0.5, 0, 0}, end[] = {3.5, 0, 0};
    // A marked end takes the list's first or last point together with its neighbour: 0 with 1, 4
    // with 3. An unmarked one takes the given place for both, 0.5 or 3.5. Inner points are left
    // where both ends are marked, and a single one, at 1, where the curve is closed.
    struct {
        bool firstIsEnd, lastIsEnd;
        double const* end;
        double turn;            // of the listed tangents
        std::string kinds;      // at start and end
        std::vector<double> xs; // terminal and adjacent of the start, the same of the end, the inner points
    } const cases[] = {
        {true, true, end, 1, "TT", {0, 1, 4, 3, 1, 2, 3}},
        {false, false, end, 1, "XE", {0.5, 0.5, 3.5, 3.5}}, // along the wall's normal x the floor's
        {false, false, end, -1, "EX", {0.5, 0.5, 3.5, 3.5}},
        {true, false, end, 1, "TE", {0, 1, 3.5, 3.5}},
        {false, false, start, 1, "XE", {0.5, 0.5, 0.5, 0.5, 1}}, // closed
    };
    for (auto const& c : cases) {
        listed.firstIsEnd = c.firstIsEnd;
        listed.lastIsEnd = c.lastIsEnd;
        // Turning the tangents round exchanges the kinds of two unmarked ends, XE for EX, while
        // the places stay the same.
        for (ssi_chart_point& point : listed.points) point.tangent[0] = c.turn;
        Ko_IntersectionChart const chart(floor, wall, listed, start, c.end);
        ssi_chart_seed const& seed = chart.seed();
        EXPECT_EQ((std::string{seed.startTerminator.kind, seed.endTerminator.kind}), c.kinds);
        std::vector<ssi_chart_point> points{seed.startTerminator.terminal, seed.startTerminator.adjacent,
                                            seed.endTerminator.terminal, seed.endTerminator.adjacent};
        points.insert(points.end(), seed.interiorPoints, seed.interiorPoints + seed.interiorCount);
        std::vector<double> xs;
        for (ssi_chart_point const& point : points) {
            xs.push_back(point.position[0]);
            // Every point carries its parameters on both surfaces. Evaluated there, they must lead
            // back to the point's own x, also for the ends that are not in the list.
            for (auto const& [shape, uv] : {std::pair{&floor, point.uv1}, {&wall, point.uv2}})
                EXPECT_EQ(shape->eval_position({uv[0], uv[1]}).x, point.position[0]);
        }
        EXPECT_EQ(xs, c.xs);
        // The ends keep the first and the last parameter of the list, even where their place is
        // 0.5 or 3.5 and not a listed point.
        EXPECT_EQ(seed.startTerminator.terminal.parameter, 0);
        EXPECT_EQ(seed.endTerminator.terminal.parameter, 40);
    }
}

} // namespace
