/*
 * Converts small bodies and wires to splines in place and checks what comes out: whether faces are
 * exact, whether shape and volume hold, whether edges still fit and which events are told. The
 * options of Ko_OptionDoc are shared state that steers the conversion, so they are set before it
 * runs. Tests that must hold for several conversions walk the table of ways, while the others set
 * single options on top of what the fixture leaves. Measurements to compare with are taken
 * beforehand, because the body itself is changed.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "model/ko_bodytag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/healing/converted_bodies.h"
#include "tests/healing/joined_parts.h"
#include "tests/support/default_options.h"
#include "tests/support/random_parts.h"
#include "tests/support/spline_bodies.h"

namespace {

// The ways to convert a body that the options choose.
struct Way {
    char const* name;
    // Holds the addresses of the option pointers, not the pointers themselves, so that they are
    // read only when choose() runs and not while this table is being initialised.
    std::vector<VORNOption**> options;
    char const* step; // which every face takes
};
// Some tests pick ways by index (0, 3 and 4), so a new way belongs at the end, or those indices
// have to follow.
Way const ways[] = {
    {"all alike", {}, "convert_to_spline"},
    {"with room round each face", {&Ko_OptionDoc::ScaleBndBoxCnvrtToSpline}, "trim_face"},
    {"with room, in parts",
     {&Ko_OptionDoc::ScaleBndBoxCnvrtToSpline, &Ko_OptionDoc::SplitPeriodic, &Ko_OptionDoc::SplitPeriodicPreProcess},
     "trim_face"},
    {"quintic", {&Ko_OptionDoc::ConicAsNUBS}, "sg_convert_to_spline_quintic_nub"},
    {"quintic, simplified",
     {&Ko_OptionDoc::ConicAsNUBS, &Ko_OptionDoc::EnableSurfaceSimplification, &Ko_OptionDoc::SplitPeriodicPreProcess},
     "sg_convert_to_spline_quintic_nub"},
};

class SplineConversionTest : public DefaultOptionsTest {
protected:
    // Resets first, since tests call this in a loop: without it the options of one way would still
    // be on in the next, and "quintic" would run with the room of the ways before it.
    void choose(Way const& way) {
        Ko_OptionDoc::Reset();
        for (VORNOption** const option : way.options) (*option)->SetValue(true);
    }
};

TEST_F(SplineConversionTest, BodiesOfSplinesHaveTheirOldShape) {
    for (Way const& way : ways) {
        SCOPED_TRACE(way.name);
        choose(way);
        expectShapesKept(1e-4, [](BODY* body) {
            // The tag must still hold the very same body, which shows that the conversion changes
            // it in place and does not swap it for another.
            EXPECT_EQ(Ko_BodyTag::of(body)->bspline(true, true)->getDef(), body);
            for (FACE* const face : facesOf(body)) EXPECT_TRUE(isExact(face) && !hasWeights(face));
        });
    }
}

// A few millimetres in metres: beside the tips of its round corners, traces turn sharply.
TEST_F(SplineConversionTest, ATinyFilletedBlockKeepsItsVolume) {
    auto const filleted = std::ranges::find(random_kinds(), std::string("filleted"), &random_kind::name);
    BODY* const body = moved(filleted->make(421).body, scale_transf(1e-4, 1e-4, 1e-4));
    // Scaling by 1e-4 shrinks the volume by 1e-12, so the bound below has to be relative: a fixed
    // one such as 1e-4 would accept even a body that had lost everything.
    double const volume = volumeOf(body);
    Ko_BodyTag::of(body)->bspline(true, false);
    EXPECT_NEAR(volumeOf(body), volume, 1e-3 * volume);
}

// The coedges of tolerant edges have ranges and curves of their own, which have to go along.
TEST_F(SplineConversionTest, TolerantEdgesStayOnTheirFaces) {
    choose(ways[4]);
    expectShapesKept(
        1e-4, [](BODY* body) { Ko_BodyTag::of(body)->bspline(true, true); },
        [](BODY* body) {
            for (ENTITY* const edge : edgesOf(ofSplines(body))) api_replace_edge_with_tedge(static_cast<EDGE*>(edge));
        });
}

TEST_F(SplineConversionTest, EdgesStayPlainWhereTheirFacesFitThem) {
    Ko_OptionDoc::ConicAsNUBS->SetValue(true);
    Ko_OptionDoc::UseSurfaceLimits->SetValue(true); // or trimming makes all traces anew
    BODY* const body = make_drilled_block({0, 0, 0}, {9, 9, 9}, 2);
    Ko_BodyTag::of(body)->bspline(true, true);
    for (ENTITY* const edge : edgesOf(body)) EXPECT_FALSE(is_TEDGE(edge));
    EXPECT_EQ(flawsOf(body), "");
}

TEST_F(SplineConversionTest, AFailureCostsItsOwnFaceAloneAndIsTold) {
    for (Way const& way : ways) {
        SCOPED_TRACE(way.name);
        choose(way);
        BODY* const body = make_block({0, 0, 0}, {3, 4, 5});
        kernel_test_plan plan;
        // Makes the step fail for the third face alone, which is why only index 2 is false in the
        // list expected below. Each way names its own step, as a failure planned for a step that
        // the way doesn't take would never come.
        plan.fail(way.step, 1, 3, failure::raised);
        // Starts to listen just before the conversion, so that the single warning counted is the
        // one for the failed face.
        VORNEventRecorder const heard;
        Ko_BodyTag::of(body)->bspline(true, true);
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 1u);
        std::vector<bool> exact;
        for (FACE* const face : facesOf(body)) exact.push_back(isExact(face));
        EXPECT_EQ(exact, (std::vector<bool>{true, true, false, true, true, true}));
        EXPECT_EQ(flawsOf(body), "");
        // The block measures 3 by 4 by 5, and the face that stayed as it was must still close it.
        EXPECT_NEAR(volumeOf(body), 60, 1e-4);
    }
}

TEST_F(SplineConversionTest, AFaceWithoutAnEndCostsItselfAlone) {
    for (Way const& way : ways) {
        SCOPED_TRACE(way.name);
        choose(way);
        BODY* const body = make_block({0, 0, 0}, {3, 4, 5});
        first_face(body)->set_loop(nullptr);
        Ko_BodyTag::of(body)->bspline(true, true);
        for (FACE* const face : facesOf(body)) EXPECT_EQ(isExact(face), face != first_face(body));
    }
}

TEST_F(SplineConversionTest, OneTaskSpansItsSteps) {
    VORNEventRecorder const heard;
    Ko_BodyTag::of(make_cube())->bspline(true, true);
    // The first start and the last end are compared, so tasks nested between them are allowed.
    EXPECT_EQ(heard.GetEvents<QEBCStartTaskEvent>().front().marker, "PreprocessBsplineConvStart");
    EXPECT_EQ(heard.GetEvents<VORNEndTaskEvent>().back().marker, "PreprocessBsplineConvEnd");
}

TEST_F(SplineConversionTest, WeightsStayWhereTheyAreWanted) {
    // Of the four combinations, only wanted without replacesAnyway keeps the weights: the second
    // argument of bspline() overrules the option.
    for (bool const wanted : {false, true})
        for (bool const replacesAnyway : {false, true}) {
            Ko_OptionDoc::SplineAsRational->SetValue(wanted);
            BODY* const body = quarterTubes(1);
            Ko_BodyTag::of(body)->bspline(false, replacesAnyway);
            EXPECT_EQ(hasWeights(first_face(body)), wanted && !replacesAnyway);
        }
}

TEST_F(SplineConversionTest, SurfacesEndWithTheirFacesUnlessTheirLimitsCount) {
    Ko_OptionDoc::ScaleBndBoxCnvrtToSpline->SetValue(true);
    pushed_option const leaveRoom("trim_faces", 0);
    for (bool const limitsCount : {false, true}) {
        Ko_OptionDoc::UseSurfaceLimits->SetValue(limitsCount);
        // The same block near the origin and far from it: the width must be 10 or 11 for 1000 to
        // 1010 just as for 0 to 10, so the room may not grow with the distance.
        for (double const at : {0, 1000}) {
            BODY* const body = make_block({at, 0, 0}, {at + 10, 10, 10});
            Ko_BodyTag::of(body)->bspline(false, false);
            QEBbox const filled = splineOf(first_face(body))->bound();
            EXPECT_NEAR(filled.high().x - filled.low().x, limitsCount ? 11 : 10, 1e-3);
        }
    }
}

TEST_F(SplineConversionTest, WiresBecomeSplinesToo) {
    // Leaves out the two ways that scale the bounding box. The list holds copies, which live as
    // long as the loop.
    for (Way const& way : {ways[0], ways[3], ways[4]}) {
        SCOPED_TRACE(way.name);
        choose(way);
        BODY* const body = make_wire({{0, 0, 0}, {4, 0, 0}, {8, 3, 0}}, {{0, 1}, {1, 2}});
        Ko_BodyTag::of(body)->bspline(true, true);
        for (ENTITY* const edge : edgesOf(body)) EXPECT_TRUE(is_INTCURVE(static_cast<EDGE*>(edge)->geometry()));
        EXPECT_EQ(flawsOf(body), "");
    }
}

// The trace of a tolerant edge on a plane may lead elsewhere than the edge, and still does so on the plane's spline.
TEST_F(SplineConversionTest, TolerantEdgesKeepTheirOwnTracesOnPlanes) {
    Ko_OptionDoc::ScaleBndBoxCnvrtToSpline->SetValue(true);
    Ko_OptionDoc::UseSurfaceLimits->SetValue(true);
    for (bool const isReversed : {false, true}) { // its spline then runs the other way
        BODY* const body = make_tolerant_block();
        TCOEDGE* side = nullptr;
        for (ENTITY* const entity : edgesOf(body))
            if (is_TEDGE(entity)) side = static_cast<TCOEDGE*>(static_cast<EDGE*>(entity)->coedge());
        pcurve beside = side->geometry()->equation();
        if (isReversed) {
            // Reversing works in place, so it is done on a copy. The negation below turns the
            // direction back, and the trace leads through the same points although its spline runs
            // the other way.
            bs2_curve_def* const turned = bs2_curve_copy(beside.cur()); // the trace's
            bs2_curve_reverse(turned);
            beside = pcurve(turned, beside.fitol(), *detail::surface_of(side));
            beside.negate();
        }
        // The shift is far larger than the 1e-9 allowed at the end, so a trace made anew from the
        // edge would be noticed.
        beside.set_offset({1e-4, 1e-4});
        side->set_geometry(new PCURVE(beside));
        // Goes from a share of the range to a point on the trace, and from there to a point in
        // space on the face's surface. All of it is looked up at each call, so the same function
        // serves before and after the conversion replaces them.
        auto const place = [&](double share) {
            return side->loop()->face()->geometry()->equation()->eval_position(
                side->geometry()->equation().eval_position(side->param_range().interpolate(share)));
        };
        QEBposition const before[] = {place(0), place(0.3), place(1)};
        Ko_BodyTag::of(body)->bspline(false, false);
        // Stops here if the face was not converted, as the places would then agree without proving
        // anything.
        ASSERT_TRUE(isExact(side->loop()->face()));
        int i = 0;
        for (double const share : {0.0, 0.3, 1.0}) EXPECT_LE(place(share).distance_to_point(before[i++]), 1e-9);
    }
}

// A tube that came as a spline is known for one again, which takes fewer poles. So it is with a wire beside it.
TEST_F(SplineConversionTest, SurfacesAreSimplifiedFirstWhenAsked) {
    Ko_OptionDoc::ConicAsNUBS->SetValue(true);
    for (bool const isAsked : {false, true}) {
        Ko_OptionDoc::EnableSurfaceSimplification->SetValue(isAsked);
        BODY* const body =
            joined({make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2), make_wire({{9, 0, 0}, {9, 9, 0}}, {{0, 1}})},
                   VORNKoRepairUtils::Lumps);
        // Turns the tube into a spline beforehand, so that the conversion under test meets a
        // spline and not a cylinder.
        convert_to_spline(body);
        Ko_BodyTag::of(body)->bspline(false, false);
        // The largest number of poles along v on any face tells the two cases apart: above 100 if
        // the spline is taken as it came, at most 100 once it is simplified.
        int most = 0;
        for (FACE* const face : facesOf(body)) most = std::max(most, splineOf(face)->sur()->get_sur()->nv());
        EXPECT_EQ(most > 100, !isAsked);
        EXPECT_EQ(flawsOf(body), "");
    }
}

// An edge on part of a circle gets a curve of its own that ends where it ends. Whole circles stay.
TEST_F(SplineConversionTest, CurvesThatGoRoundEndWithTheirEdges) {
    Ko_OptionDoc::ScaleBndBoxCnvrtToSpline->SetValue(true);
    BODY* const body = make_plate({{0, 0}, {10, 0}, {10, 10, std::tan(std::numbers::pi / 8)}, {0, 10}}, 2, {{3, 3, 1}});
    Ko_BodyTag::of(body)->bspline(false, false);
    int whole = 0, parts = 0;
    for (ENTITY* const entity : edgesOf(body)) {
        auto const* const edge = static_cast<EDGE*>(entity);
        if (!is_ELLIPSE(edge->geometry())) continue;
        double const length = edge->geometry()->equation()->param_range().length();
        // For a quarter of a circle both lengths must be pi/2. A curve that still went all the way
        // round would have 2 pi and fail.
        EXPECT_NEAR(length, edge->param_range().length(), 1e-9);
        ++(edge->closed() ? whole : parts);
    }
    // Edges on other curves are skipped above, so without these counts a body with no circles left
    // would pass unchecked.
    EXPECT_GT(whole, 0);
    EXPECT_GT(parts, 0);
    EXPECT_EQ(flawsOf(body), "");
}

TEST_F(SplineConversionTest, EdgesThatLeaveTheirSplineFacesBecomeTolerantWhenAsked) {
    for (int const asked : {0, 1}) {
        BODY* const body = make_patch();
        // The edge's curve is lifted by 1e-3 while the face stays, which leaves a gap between
        // them.
        EDGE* const edge = first_face(body)->loop()->start()->edge();
        *edge->geometry()->change_equation() *= translate_transf({0, 0, 1e-3});
        detail::touch(edge);
        kernel_test_plan plan;
        plan.fail("sg_convert_to_spline_quintic_nub", 1, 0, failure::raised); // so that nothing else changes
        EXPECT_EQ(convert_to_spline_NUBS(body, asked, 1e-3), 1);
        // Only asked differs between the passes: with 0 the gap is still reported as a flaw, with
        // 1 the edge has become tolerant enough to cover it.
        EXPECT_EQ(flawsOf(body) == "", asked == 1);
    }
}

} // namespace
