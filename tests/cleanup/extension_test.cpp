/*
 * Checks that spline surfaces which are too small for their faces are grown until the edges lie on
 * them again. The tests cut surfaces down while leaving the edges alone, run the extension over a
 * whole body, one face or one point of a side, and then measure the result. They also make sure
 * that the step by step form leaves a body's text alone when there is nothing to gain.
 */
#include <gtest/gtest.h>

#include "cleanup/body_cleanup.h"
#include "model/ko_bodytag.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/links.h"
#include "tests/support/body_variants.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/structure.h"

namespace {

void extend(BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).extendSplineSurf(true); }
void extendAll(BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).extendSplineSurf(false); }

// Only these faces may be passed to cutDown, which casts without a check.
std::vector<FACE*> splineFaces(BODY* body) {
    std::vector<FACE*> found;
    ENTITY_LIST faces;
    api_get_faces(body, faces);
    for (ENTITY* const face : faces)
        if (is_SPLINE(static_cast<FACE*>(face)->geometry())) found.push_back(static_cast<FACE*>(face));
    return found;
}

QEBpar_box rangeOf(FACE* face) { return face->geometry()->equation()->param_range(); }

// Leaves only the middle of a flat surface, of which the rest follows.
void cutDown(FACE* face, double share) {
    auto* const shape = static_cast<spline*>(face->geometry()->change_equation());
    // A share of 0.1 on a range from 0 to 10 keeps 1 to 9. It must stay below 0.5, or nothing
    // would be left.
    QEBinterval const u = shape->param_range().u_range(), v = shape->param_range().v_range();
    shape->set_sur(
        bs3_surface_subset(shape->sur(), QEBpar_box(QEBinterval(u.interpolate(share), u.interpolate(1 - share)),
                                                    QEBinterval(v.interpolate(share), v.interpolate(1 - share)))));
}

TEST(Extension, SoundBodiesStayAsTheyAre) {
    auto const check = [](BODY* body) {
        std::string const before = text_of(body);
        extend(body);
        EXPECT_EQ(text_of(body), before);
        for (FACE* const face : splineFaces(body)) Ko_PostProcessUtil(Ko_BodyTag::of(body)).extendSplineSurf(face);
        EXPECT_EQ(text_of(body), before);
        // This comes last because it may change the text, so only soundness can be asked for
        // afterwards.
        extendAll(body); // new surfaces, but the same ones
        EXPECT_EQ(flawsOf(body), "");
    };
    forEachBody(sample_bodies(), check);
    for (real_part const& part : real_parts()) {
        SCOPED_TRACE(part.name);
        check(ofSplines(part.make()));
    }
}

TEST(Extension, SurfacesGrowToTheirEdges) {
    for (double const share : {0.02, 0.1, 0.3})
        for (bool const stepByStep : {true, false}) {
            SCOPED_TRACE(testing::Message() << share << (stepByStep ? " step by step" : " at once"));
            BODY* const body = ofSplines(make_block({0, 0, 0}, {10, 10, 4}));
            // Taken before the cut, as the size that the surface has to regain.
            QEBpar_box const range = rangeOf(first_face(body));
            for (FACE* const face : splineFaces(body)) cutDown(face, share);
            stepByStep ? extend(body) : extendAll(body);
            EXPECT_GT(rangeOf(first_face(body)).u_range().length(), range.u_range().length() - 1e-9);
            EXPECT_GT(rangeOf(first_face(body)).v_range().length(), range.v_range().length() - 1e-9);
            EXPECT_EQ(flawsOf(body), "");
            // A block of 10 by 10 by 4 has an area of 2 * 100 + 4 * 40 = 360 and a volume of 400.
            EXPECT_NEAR(areaOf(body), 360.0, 1e-3);
            EXPECT_NEAR(volumeOf(body), 400.0, 1e-3);
            std::string const mended = text_of(body);
            extend(body);
            EXPECT_EQ(text_of(body), mended);
        }
}

// The edges leave the surface because it stands elsewhere. No size helps.
TEST(Extension, ThatDoesNotHelpIsTakenBack) {
    BODY* const body = ofSplines(make_cube());
    *first_face(body)->geometry()->change_equation() *= translate_transf({0, 0, 0.1});
    // Taken after the shift, so the misplaced surface itself is what must come back.
    std::string const before = text_of(body);
    extend(body);
    EXPECT_EQ(text_of(body), before);
}

TEST(Extension, OfOneFaceKeepsItsPCurves) {
    for (bool const toOnePoint : {true, false}) {
        BODY* const body = ofSplines(make_cube());
        FACE* const face = first_face(body);
        QEBpar_box const range = rangeOf(face);
        cutDown(face, 0.1);
        // The calls for a single face work without a body.
        Ko_PostProcessUtil cleanup(nullptr);
        for (COEDGE* const side : detail::ring(face->loop())) {
            PCURVE* const trace = side->geometry();
            // Each call reaches only for the point where one side begins. The four sides together
            // name all four corners, so the full range is regained by the end of the loop.
            if (toOnePoint)
                cleanup.extendSplineSurf(face, side, side->param_range().low());
            else
                cleanup.extendSplineSurf(face);
            // It must be the same object as before, not an equal one made anew.
            EXPECT_EQ(side->geometry(), trace);
        }
        EXPECT_TRUE(rangeOf(face) >> range);
        EXPECT_EQ(flawsOf(body), "");
    }
}

} // namespace
