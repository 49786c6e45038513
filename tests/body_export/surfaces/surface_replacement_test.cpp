/*
 * Checks how replaceRationalSurf and replaceInexactSurf exchange the surfaces of a body for plain
 * B-splines. The first rids exact splines of their weights, the second turns blends and other
 * procedural splines into exact ones. Two helpers prepare sound bodies for this, giveWeights for
 * the first call and makeInexact for the second. After a call the tests look at the kind of each
 * surface and at whether shape, area and soundness were kept.
 */
#include <gtest/gtest.h>

#include "model/ko_bodytag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/modelling/conversion.h"
#include "tests/healing/converted_bodies.h"
#include "tests/support/default_options.h"

namespace {

class SurfaceReplacementTest : public DefaultOptionsTest {};

// The same shapes by rational B-splines.
void giveWeights(BODY* body) {
    convert_to_spline(body);
    for (FACE* const face : facesOf(body)) {
        if (!isExact(face)) continue;
        bs_surface_data& net = *static_cast<spline*>(face->geometry()->change_equation())->sur()->get_sur();
        // The poles carry their weight as one more coordinate, so doubling everything moves no
        // point: (3, 1, 0) of weight 1 becomes (6, 2, 0) of weight 2, which is still (3, 1, 0).
        for (double& coordinate : net.poles) coordinate *= 2.0;
        net.rational_u = net.rational_v = 1;
        // Has to come after the last write to the net, which was edited in place.
        net.changed();
    }
}

// The same shapes as blends, which are kept as B-splines but are no exact ones.
template <class Definition>
void makeInexact(BODY* body) {
    convert_to_spline(body);
    for (FACE* const face : facesOf(body)) {
        if (!isExact(face)) continue;
        spline blend(new Definition(bs3_surface_copy(splineOf(face)->sur()), 1e-6));
        // The copied net doesn't hold the sense of the spline. Without this the normal of a
        // reversed face would point the other way.
        if (splineOf(face)->reversed()) blend.negate();
        face->set_geometry(make_surface(blend));
    }
}

TEST_F(SurfaceReplacementTest, RationalSurfacesLoseTheirWeightsAndKeepTheirShape) {
    expectShapesKept(
        1e-4,
        [](BODY* body) {
            Ko_BodyTag::of(body)->replaceRationalSurf();
            // Only exact splines are asked, since the call has no other surfaces to rid of
            // weights.
            for (FACE* const face : facesOf(body)) EXPECT_FALSE(isExact(face) && hasWeights(face));
        },
        giveWeights);
}

TEST_F(SurfaceReplacementTest, InexactSurfacesBecomeExact) {
    for (auto const prepare : {makeInexact<skin_spl_sur>, makeInexact<VBL_SURF>})
        expectShapesKept(
            2e-4, // the fit that such a spline promises
            [](BODY* body) {
                Ko_BodyTag::of(body)->replaceInexactSurf();
                for (FACE* const face : facesOf(body)) EXPECT_TRUE(isExact(face));
            },
            prepare);
}

// A few millimetres of an offset tube, in metres. The tube has no end.
TEST_F(SurfaceReplacementTest, ASmallFaceOfALongSurfaceKeepsItsArea) {
    // Sine 0 and cosine 1 make the cone a cylinder, 2 mm in radius and unbounded along its axis.
    // Only the box below limits the face.
    cone const tube(ellipse({0, 0, 0}, QEBunit_vector(0, 0, 1), {0.002, 0, 0}, 1.0), 0.0, 1.0);
    BODY* const body =
        make_sheet(spline(new off_spl_sur(tube, 1e-4)), QEBpar_box(QEBinterval(0.0, 2.0), QEBinterval(0.5, 3.5)));
    double const area = areaOf(body);
    Ko_BodyTag::of(body)->replaceInexactSurf();
    EXPECT_TRUE(isExact(first_face(body)));
    // The area is some 1e-5 square metres, so the tolerance has to be a share of it; a fixed 1e-3
    // would accept anything.
    EXPECT_NEAR(areaOf(body), area, 1e-3 * area);
}

TEST_F(SurfaceReplacementTest, AnArcNeedsNoWeights) {
    BODY* const body = quarterTubes(1);
    // The tube must have weights at first, or their absence later would prove nothing.
    EXPECT_TRUE(hasWeights(first_face(body)));
    Ko_BodyTag::of(body)->replaceRationalSurf();
    EXPECT_FALSE(hasWeights(first_face(body)));
    EXPECT_NEAR(areaOf(body), 5 * std::numbers::pi, 1e-3);
    EXPECT_EQ(flawsOf(body), "");
}

TEST_F(SurfaceReplacementTest, AFailureCostsItsOwnFaceAloneAndIsTold) {
    for (char const* const step : {"bs3_surface_proc", "sg_add_pcurves_to_entity"}) {
        SCOPED_TRACE(step);
        BODY* const body = quarterTubes(3);
        kernel_test_plan plan;
        // Planned after the body is made, so the failure strikes during the replacement and not
        // while the tubes are built.
        plan.fail(step, 1, 2, failure::raised);
        VORNEventRecorder const heard;
        Ko_BodyTag::of(body)->replaceRationalSurf();
        EXPECT_EQ(heard.GetEvents<VORNWarningEvent>().size(), 1u);
        std::vector<bool> weights;
        for (FACE* const face : facesOf(body)) weights.push_back(hasWeights(face));
        // The middle face keeps its old rational surface, and the faces before and after it are
        // still converted. Also when the failure comes as late as the pcurves, no half-changed
        // face may remain.
        EXPECT_EQ(weights, (std::vector<bool>{false, true, false}));
        EXPECT_EQ(flawsOf(body), "");
    }
}

// What has a loop but no edges bounds nothing. What has no loop is the whole of a closed surface.
TEST_F(SurfaceReplacementTest, ARationalFaceOfAnEmptyLoopGoes) {
    BODY* const body = quarterTubes(2);
    facesOf(body)[0]->loop()->set_start(nullptr);
    Ko_BodyTag::of(body)->replaceRationalSurf();
    EXPECT_EQ(facesOf(body).size(), 1u);

    BODY* const ball = wholeOf(sphere({1, 2, 3}, 2.0));
    giveWeights(ball);
    Ko_BodyTag::of(ball)->replaceRationalSurf();
    // Asserted, because the next line needs a face to ask.
    ASSERT_EQ(facesOf(ball).size(), 1u);
    EXPECT_FALSE(hasWeights(first_face(ball)));
}

TEST_F(SurfaceReplacementTest, WeightsStayInAnApproximationWhereTheyAreWanted) {
    for (bool const wanted : {false, true}) {
        Ko_OptionDoc::SplineAsRational->SetValue(wanted);
        BODY* const body = quarterTubes(1);
        makeInexact<skin_spl_sur>(body);
        Ko_BodyTag::of(body)->replaceInexactSurf();
        EXPECT_TRUE(isExact(first_face(body)));
        // The approximation is exact either way; the option decides only whether it may be
        // rational.
        EXPECT_EQ(hasWeights(first_face(body)), wanted);
        EXPECT_EQ(flawsOf(body), "");
    }
}

TEST_F(SurfaceReplacementTest, ModelsOfOldReleasesGetNewPcurvesForApproximations) {
    kernel_test_plan const versionIsPutBack;
    // The two sides of the limit: at 1599 the first coedge gets another pcurve, from 1600 on it
    // keeps the one it had.
    for (int const version : {1599, 1600}) {
        save_info->set_version(version);
        BODY* const body = make_spun();
        // Looks the pcurve up anew at each call, as the replacement may have put another in its
        // place.
        auto const pcurve = [body] { return first_face(body)->loop()->start()->geometry(); };
        PCURVE* const before = pcurve();
        before->pin(); // or a new one might take its place in memory
        Ko_BodyTag::of(body)->replaceInexactSurf();
        EXPECT_EQ(pcurve() == before, version == 1600);
        EXPECT_EQ(flawsOf(body), "");
    }
}

} // namespace
