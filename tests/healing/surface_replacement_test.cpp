/*
 * Checks that Ko_BodyTag replaces rational and inexact spline surfaces by plain exact ones without
 * harming the body. The helpers first bring bodies into the unwanted state: giveWeights makes
 * their nets rational, makeInexact wraps them in another spline definition, and quarterTubes
 * builds sheets that are rational from the start. Each test then runs replaceRationalSurf or
 * replaceInexactSurf and inspects the faces through isExact and hasWeights. Further tests cover
 * failures half-way, faces with empty loops, an option that keeps weights, and older save
 * versions.
 */
#include <gtest/gtest.h>

#include "model/ko_bodytag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/healing/converted_bodies.h"
#include "tests/support/default_options.h"

namespace {

class SurfaceReplacementTest : public DefaultOptionsTest {};

std::vector<FACE*> facesOf(BODY* body) {
    std::vector<FACE*> faces;
    for (LUMP* const lump : detail::chain(body->lump()))
        for (SHELL* const shell : detail::chain(lump->shell()))
            for (FACE* const face : detail::chain(shell->face())) faces.push_back(face);
    return faces;
}

// Null for a face on any other kind of surface. isExact and hasWeights don't check for that, so
// they may only be asked about spline faces.
spline const* splineOf(FACE const* face) {
    surface const* const shape = detail::surface_of(face);
    return is_spline(shape) ? static_cast<spline const*>(shape) : nullptr;
}

bool isExact(FACE const* face) { return splineOf(face)->def().type() == exact_spl_sur::id(); }

bool hasWeights(FACE const* face) {
    bs_surface_data const& net = *splineOf(face)->sur()->get_sur();
    // One weight that differs from 1 by more than 1e-6 is enough. A net that is marked as rational
    // but has only unit weights counts as having none.
    for (int i = 0; i < net.nu(); ++i)
        for (int j = 0; j < net.nv(); ++j)
            if (std::abs(net.weight(i, j) - 1.0) > 1e-6) return true;
    return false;
}

// The same shapes by rational B-splines.
void giveWeights(BODY* body) {
    convert_to_spline(body);
    for (FACE* const face : facesOf(body)) {
        if (!isExact(face)) continue;
        bs_surface_data& net = *static_cast<spline*>(face->geometry()->change_equation())->sur()->get_sur();
        // Weight and weighted coordinates double together, so each point stays: (2x, 2y, 2z) / 2 =
        // (x, y, z). The weight itself becomes 2, which hasWeights can see.
        for (double& coordinate : net.poles) coordinate *= 2.0;
        net.rational_u = net.rational_v = 1;
        net.changed();
    }
}

// The same shapes as blends, which are kept as B-splines but are no exact ones.
template <class Definition>
void makeInexact(BODY* body) {
    convert_to_spline(body);
    for (FACE* const face : facesOf(body)) {
        if (!isExact(face)) continue;
        // The blend gets a net of its own, since the old surface goes on owning the one it has.
        spline blend(new Definition(bs3_surface_copy(splineOf(face)->sur()), 1e-6));
        // The copied net knows nothing of the spline's reversal. Without this the normal of such a
        // face would flip.
        if (splineOf(face)->reversed()) blend.negate();
        face->set_geometry(make_surface(blend));
    }
}

TEST_F(SurfaceReplacementTest, RationalSurfacesLoseTheirWeightsAndKeepTheirShape) {
    expectShapesKept(
        1e-4,
        [](BODY* body) {
            Ko_BodyTag::of(body)->replaceRationalSurf();
            // Only an exact spline that still has weights counts as a failure here.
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

// A quarter of a tube, as only weights can tell it.
spline quarterTube() {
    // The middle poles lie on the corner (2, 2) and their weight pulls the curve onto the circle.
    // At u = 0.5, x is (0.25 * 2 + 0.5 * 0.7071 * 2) / (0.5 + 0.5 * 0.7071) = 1.4142, and so is y,
    // which gives the radius 2.
    double const w = std::sqrt(0.5), weights[] = {1, 1, w, w, 1, 1}, u[] = {0, 0, 0, 1, 1, 1}, v[] = {0, 0, 1, 1};
    // The poles run along v first: each pair is one pole of the arc at the heights 0 and 5.
    QEBposition const points[] = {{2, 0, 0}, {2, 0, 5}, {2, 2, 0}, {2, 2, 5}, {0, 2, 0}, {0, 2, 5}};
    int pole = 0;
    return spline(bs3_surface_from_ctrlpts(2, 1, 0, pole, 3, 1, 0, 0, pole, 2, points, weights, QEBresabs, 6, u, 4, v,
                                           QEBresnor));
}

BODY* quarterTubes(int count) {
    BODY* const body = make_sheet(quarterTube(), quarterTube().param_range());
    for (int i = 1; i < count; ++i) {
        LUMP* const other = make_sheet(quarterTube(), quarterTube().param_range())->lump();
        // The lump must leave the chain of its own body before it joins another one. The tubes all
        // lie in the same place, but each has a lump and a face to itself.
        detail::detach(other);
        detail::append(body, other);
    }
    return body;
}

TEST_F(SurfaceReplacementTest, AnArcNeedsNoWeights) {
    BODY* const body = quarterTubes(1);
    EXPECT_TRUE(hasWeights(first_face(body)));
    Ko_BodyTag::of(body)->replaceRationalSurf();
    EXPECT_FALSE(hasWeights(first_face(body)));
    // A quarter of the circumference 4 pi, times the height 5.
    EXPECT_NEAR(areaOf(body), 5 * std::numbers::pi, 1e-3);
    EXPECT_EQ(flawsOf(body), "");
}

TEST_F(SurfaceReplacementTest, AFailureCostsItsOwnFaceAlone) {
    for (char const* const step : {"bs3_surface_proc", "sg_add_pcurves_to_entity"}) {
        SCOPED_TRACE(step);
        BODY* const body = quarterTubes(3);
        kernel_test_plan plan;
        // The plan is made after the tubes, so building them can't run into the failure.
        plan.fail(step, 1, 2, failure::raised);
        Ko_BodyTag::of(body)->replaceRationalSurf();
        std::vector<bool> weights;
        for (FACE* const face : facesOf(body)) weights.push_back(hasWeights(face));
        // The middle face keeps its weights, and the one after it is still replaced: a failure
        // must not end the walk over the faces.
        EXPECT_EQ(weights, (std::vector<bool>{false, true, false}));
        EXPECT_EQ(flawsOf(body), "");
    }
}

// What has a loop but no edges bounds nothing. What has no loop is the whole of a closed surface.
TEST_F(SurfaceReplacementTest, ARationalFaceOfAnEmptyLoopGoes) {
    BODY* const body = quarterTubes(2);
    // The loop stays but has no coedges any more, so one of the two faces has to go.
    facesOf(body)[0]->loop()->set_start(nullptr);
    Ko_BodyTag::of(body)->replaceRationalSurf();
    EXPECT_EQ(facesOf(body).size(), 1u);

    BODY* const ball = wholeOf(sphere({1, 2, 3}, 2.0));
    giveWeights(ball);
    Ko_BodyTag::of(ball)->replaceRationalSurf();
    ASSERT_EQ(facesOf(ball).size(), 1u);
    EXPECT_FALSE(hasWeights(first_face(ball)));
}

TEST_F(SurfaceReplacementTest, WeightsStayInAnApproximationWhereTheyAreWanted) {
    for (bool const wanted : {false, true}) {
        Ko_OptionDoc::SplineAsRational->SetValue(wanted);
        BODY* const body = quarterTubes(1);
        // The blend holds a copy of the rational net, so there are weights to keep or to lose.
        makeInexact<skin_spl_sur>(body);
        Ko_BodyTag::of(body)->replaceInexactSurf();
        EXPECT_TRUE(isExact(first_face(body)));
        EXPECT_EQ(hasWeights(first_face(body)), wanted);
        EXPECT_EQ(flawsOf(body), "");
    }
}

TEST_F(SurfaceReplacementTest, ModelsOfOldReleasesGetNewPcurvesForApproximations) {
    kernel_test_plan const versionIsPutBack;
    // The limit lies between the two: below 1600 the pcurve must be a new one, from 1600 on the
    // old one stays.
    for (int const version : {1599, 1600}) {
        save_info->set_version(version);
        BODY* const body = make_spun();
        // Looked up anew at each call, because the coedge may have been given another pcurve in
        // the meantime.
        auto const pcurve = [body] { return first_face(body)->loop()->start()->geometry(); };
        PCURVE* const before = pcurve();
        before->pin(); // or a new one might take its place in memory
        Ko_BodyTag::of(body)->replaceInexactSurf();
        EXPECT_EQ(pcurve() == before, version == 1600);
        EXPECT_EQ(flawsOf(body), "");
    }
}

} // namespace
