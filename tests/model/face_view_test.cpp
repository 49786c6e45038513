/*
 * Checks how Ko_FaceTag shows a kernel face: its loops and edges by index, its surface as a
 * framework surface, its span and its distance to a point. Surfaces are compared by evaluating
 * both sides at the same parameters. Faces come from sample bodies through faceOf, while an empty
 * FACE and failures planned with kernel_test_plan show the values returned when geometry or a
 * kernel call is missing.
 */
#include <gtest/gtest.h>

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "attributes/analytic_surface_attrib.h"
#include "model/ko_bodytag.h"
#include "model/ko_coedgetag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_looptag.h"
#include "platform/framework/geometry/surfaces.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/near_points.h"
#include "tests/support/sample_bodies.h"

namespace {

Ko_FaceTag* faceOf(BODY* body) { return Ko_FaceTag::of(first_face(body)); }

Ko_FaceTag* planeFace() { return faceOf(make_cube()); }

TEST(FaceViewTest, TheOuterLoopComesFirst) {
    Ko_FaceTag* const face = faceOf(make_drilled_block({0, 0, 0}, {10, 10, 4}, 2));
    ASSERT_EQ(face->getNumberOfLoops(), 2);
    EXPECT_EQ(face->getLoopAt(0), face->getLoops()[0]);
    EXPECT_TRUE(face->getLoopAt(0)->isOuterLoop());
    EXPECT_FALSE(face->getLoopAt(1)->isOuterLoop());
    // An index past the end or below zero gives null, not an error.
    EXPECT_EQ(face->getLoopAt(2), nullptr);
    EXPECT_EQ(face->getLoopAt(-1), nullptr);

    VORNDynamicArray<Ko_CoedgeTag*> const coedges = face->getCoedges();
    // Four coedges around the block's face and one around the hole. They follow the order of the
    // loops, so 0 to 3 belong to the outer loop and 4 to the inner one.
    ASSERT_EQ(coedges.count(), 5);
    EXPECT_EQ(coedges[3]->getLoop(), face->getLoopAt(0));
    EXPECT_EQ(coedges[4]->getLoop(), face->getLoopAt(1));
    ASSERT_EQ(face->getNumberOfEdges(), 5);
    EXPECT_EQ(face->getEdgeAt(4), coedges[4]->getEdge());
    EXPECT_EQ(face->getEdgeAt(5), nullptr);
}

TEST(FaceViewTest, ANewLoopComesBeforeTheOthers) {
    Ko_FaceTag* const face = planeFace();
    Ko_LoopTag* const first = face->getLoopAt(0);
    Ko_LoopTag* const added = Ko_LoopTag::of(new LOOP);
    // Null and a loop that is already there both count as success but add nothing, so the face
    // ends with two loops.
    EXPECT_TRUE(face->addLoop(nullptr));
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(face->addLoop(added)); // the second time it is there
    ASSERT_EQ(face->getNumberOfLoops(), 2);
    // The new loop goes to the front, which shifts the others: an index taken before addLoop is
    // off by one afterwards.
    EXPECT_EQ(face->getLoopAt(0), added);
    EXPECT_EQ(face->getLoopAt(1), first);
}

TEST(FaceViewTest, TheDistanceIsThatToTheWholeSurface) {
    Ko_FaceTag const* const face = planeFace();
    VORNPoint2D const untouched(7, 7);
    VORNPoint2D foot = untouched;
    // The face lies in z = 0, so the point at z = -3 is 3 away. The foot is given in surface
    // parameters and has to be evaluated before it can be compared with a point in space.
    EXPECT_NEAR(face->getDistance({5, 5, -3}, nullptr, &foot), 3.0, 1e-12);
    expectNear(face->GetSurface()->eval(foot), {5, 5, 0});

    foot = untouched;
    kernel_test_plan plan;
    plan.fail("API");
    // A failed call returns 0.0, just like a point on the surface. That the foot still holds the 7
    // put there beforehand is what tells the two apart.
    EXPECT_EQ(face->getDistance({5, 5, -3}, nullptr, &foot), 0.0);
    EXPECT_EQ(foot[0], 7.0);
    EXPECT_EQ(Ko_FaceTag::of(new FACE)->getDistance({5, 5, -3}), 0.0);
}

TEST(FaceViewTest, SurfacesLieOnTheKernelsOfEveryKind) {
    for (sample_body const& sample : sample_bodies())
        for (Ko_FaceTag const* const face : Ko_BodyTag::of(sample.make())->getFaces()) {
            SCOPED_TRACE(sample.name);
            surface const& shape = *face->getDef()->geometry()->equation();
            Gk_Span const span = face->getSpan();
            Gk_Surface3Handle const free = face->GetSurface(), turned = face->wrappedSurface();
            // GetSurface leaves out the face's sense, wrappedSurface carries it. A caller that
            // needs the face's direction has to ask for the second.
            EXPECT_TRUE(free->sense());
            EXPECT_EQ(turned->sense(), face->isForward());
            for (double const at : {0.1, 0.5, 0.8}) {
                // The shares differ in u and v, for instance 0.1 and 0.9, so that swapped
                // parameters would show.
                double const u = span.u().locate(at), v = span.v().locate(1.0 - at);
                QEBposition const there = shape.eval_position({u, v});
                expectNear(free->eval({u, v}), {there.x, there.y, there.z});
                EXPECT_NEAR(face->getDistance(turned->eval({u, v})), 0.0, 1e-9);
            }
        }
}

TEST(FaceViewTest, OnlyWhatHasNoBoundsOfItsOwnGoesOutAsFarAsItsFace) {
    // What the framework approximates when it asks for no span.
    auto const spanInUse = [](Ko_FaceTag const* face) {
        Gk_SurfApproxInfoHandle made;
        face->GetSurface()->base()->bspline(nullptr, &made);
        return made->askedSpan();
    };
    // The offset is defined over 0 to 10 in both directions, but the face covers only 2 to 3 by 4
    // to 6. The span in use has to be the smaller one, from the face.
    spline const offset(new off_spl_sur(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), 0.5,
                                        QEBpar_box(QEBinterval(0, 10), QEBinterval(0, 10))));
    Gk_Span const span = spanInUse(faceOf(make_sheet(offset, QEBpar_box(QEBinterval(2, 3), QEBinterval(4, 6)))));
    EXPECT_TRUE(span.u().isSame({2, 3, 1e-9}, 1e-9));
    EXPECT_TRUE(span.v().isSame({4, 6, 1e-9}, 1e-9));
    for (BODY* const body : {make_cube(), make_patch(), make_offset()})
        EXPECT_FALSE(spanInUse(faceOf(body)).u().isFinite());
}

TEST(FaceViewTest, WithoutABoxTheSpanIsTheSurfaces) {
    Ko_FaceTag const* const face = faceOf(make_patch());
    Gk_Span const span = face->getSpan();
    kernel_test_plan plan;
    plan.fail("sg_get_face_par_box", 1, 1, failure::raised);
    // With the box call raising an error, the surface's own range takes over; for the patch it
    // equals the face's. An empty FACE has an unbounded span.
    EXPECT_TRUE(face->getSpan().u().isSame(span.u(), 1e-6));
    EXPECT_FALSE(Ko_FaceTag::of(new FACE)->getSpan().u().isFinite());
}

TEST(FaceViewTest, AKeptAnalyticSurfaceOutlivesItsAttribute) {
    Ko_FaceTag const* const face = faceOf(make_patch());
    EXPECT_FALSE(face->GetSurfaceAnalytic().IsValid());
    SURFACE* const ball = make_surface(sphere({1, 2, 3}, 4));
    VORNTolmBRepAttribTransfer::setAnalyticSurface(face->getDef(), ball);
    // The handle has to be taken before the attribute is lost, because later lookups find nothing.
    Gk_Surface3Handle const kept = face->GetSurfaceAnalytic();
    ASSERT_TRUE(kept.IsValid());
    if (ATTRIB* const attribute = find_attrib(face->getDef(), ATTRIB_ANALYT_SURF_TYPE)) attribute->lose();
    EXPECT_FALSE(face->wrappedSurface2().IsValid());
    EXPECT_FALSE(ball->dead());
    // The surface still evaluates after the attribute is gone: any point on it lies 4, the
    // sphere's radius, from the centre (1, 2, 3).
    EXPECT_NEAR((kept->eval({0.3, 0.4}) - VORNPoint3D(1, 2, 3)).Length(), 4.0, 1e-12);
}

} // namespace
