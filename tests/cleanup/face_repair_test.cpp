/*
 * Checks repairs that make a single face fit for further work: giving a cone's apex a loop of its
 * own, cutting faces that close on themselves, and trimming a surface to its face. The bodies are
 * first brought into the state that needs the repair, mostly by taking the seam out of a round
 * side. Loops and faces are then counted, since these repairs show themselves in how a face is
 * bounded and split.
 */
#include <gtest/gtest.h>

#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "model/ko_looptag.h"
#include "model/ko_shelltag.h"
#include "model/ko_vertextag.h"
#include "platform/framework/base/option_names.h"
#include "platform/framework/base/options.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/modelling/links.h"
#include "tests/support/near_points.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/structure.h"

namespace {

// The side of a round body without its seam: a ring at each end, or a single one below an open apex.
Ko_FaceTag* sideOf(double topRadius) {
    for (Ko_FaceTag* const face : Ko_BodyTag::of(make_frustum({0, 0, 0}, {0, 0, 6}, 2, topRadius))->getFaces())
        for (COEDGE* const coedge : detail::ring(face->getDef()->loop()))
            if (coedge->partner() && coedge->partner()->loop() == coedge->loop()) {
                detail::drop_edge(coedge->edge());
                return face;
            }
    return nullptr;
}

// A hole in the open cone: from a point almost at the apex down one side, round a quarter turn, and up again.
Ko_LoopTag* holeFrom(QEBposition const& top, FACE* face) {
    // The cone has radius 2 at the bottom and none at height 6, so at height 3 its radius is 1 and
    // both lower corners lie on it.
    VERTEX* const corners[] = {vertex_at(top), vertex_at({0, 1, 3}), vertex_at({1, 0, 3})};
    // With the axis pointing down, the arc runs from the y axis straight to the x axis. With the
    // axis up it would set off the other way round.
    ellipse const arc({0, 0, 3}, QEBunit_vector(0, 0, -1), QEBvector(0, 1, 0), 1.0);
    EDGE* const edges[] = {line_between(corners[0], corners[1]), new EDGE(corners[1], corners[2], make_curve(arc), 0),
                           line_between(corners[2], corners[0])};
    COEDGE* const first = new COEDGE(edges[0], 0);
    LOOP* const loop = new LOOP(first);
    detail::link_after(first, new COEDGE(edges[1], 0));
    detail::link_after(first->next(), new COEDGE(edges[2], 0));
    loop->set_face(face);
    return Ko_LoopTag::of(loop);
}

TEST(FaceRepairTest, AnOpenApexGetsALoop) {
    Ko_FaceTag* const side = sideOf(0);
    EXPECT_TRUE(side->NeedsLoopAtConicalFaceApex());
    side->AddLoopAtConicalFaceApex();
    ASSERT_EQ(side->getNumberOfLoops(), 2);
    ASSERT_TRUE(side->getLoopAt(0)->isDegenerate());
    expectNear(side->getLoopAt(0)->getVertex()->getPoint(), {0, 0, 6});
    EXPECT_EQ(side->getLoopAt(0)->getFace(), side);

    EXPECT_FALSE(side->NeedsLoopAtConicalFaceApex());
    // A second call must not stack another loop on the apex.
    side->AddLoopAtConicalFaceApex();
    EXPECT_EQ(side->getNumberOfLoops(), 2);
}

TEST(FaceRepairTest, ALoopThatBeginsBesideTheApexIsMovedThere) {
    Ko_FaceTag* const side = sideOf(0);
    // At this height the cone's radius is 3e-6 / 3 = 1e-6, so the point lies on the cone, about
    // 3.2e-6 from the apex.
    side->addLoop(holeFrom({0, 1e-6, 6 - 3e-6}, side->getDef()));
    ASSERT_TRUE(side->NeedsLoopAtConicalFaceApex());
    side->AddLoopAtConicalFaceApex();
    // The rim and the hole are the only loops, as the hole's own corner now serves the apex.
    ASSERT_EQ(side->getNumberOfLoops(), 2);
    COEDGE const* const start = side->getDef()->loop()->start();
    EXPECT_EQ(start->start()->geometry()->coords().distance_to_point({0, 0, 6}), 0.0);
    // The line was drawn to the old corner and misses the moved one by a little, which takes a
    // tolerant edge.
    EXPECT_TRUE(is_TEDGE(start->edge()));
}

TEST(FaceRepairTest, AnEdgeThatEndsBesideTheApexIsEnough) {
    Ko_FaceTag* const side = Ko_BodyTag::of(make_frustum({0, 0, 0}, {0, 0, 6}, 2, 0))->getFaces()[0];
    double const area = areaOf(side->getDef());
    for (COEDGE* const coedge : detail::ring(side->getDef()->loop())) {
        EDGE* const seam = coedge->edge();
        // The rim is closed and begins where it ends, so the edge that passes this test is the
        // seam.
        if (seam->start() == seam->end()) continue;
        QEBinterval const range = seam->param_range();
        seam->set_param_range(QEBinterval(range.low(), range.high() - 0.005));
        // The vertex follows the shortened curve, so the two still agree and only the apex is
        // missed.
        seam->end()->geometry()->set_coords(seam->position_at(seam->end_param()));
        // The loop passes the seam twice, and without this stop it would be shortened a second
        // time.
        break;
    }
    side->AddLoopAtConicalFaceApex();
    EXPECT_EQ(side->getNumberOfLoops(), 1);
    EXPECT_NEAR(areaOf(side->getDef()), area, 1e-6 * area);
}

TEST(FaceRepairTest, OtherFacesNeedNoApex) {
    // A cone cut off below its apex, a cylinder, a flat face and a face without a surface all have
    // no apex to close.
    EXPECT_FALSE(sideOf(1)->NeedsLoopAtConicalFaceApex());
    EXPECT_FALSE(sideOf(2)->NeedsLoopAtConicalFaceApex());
    EXPECT_FALSE(Ko_FaceTag::of(first_face(make_cube()))->NeedsLoopAtConicalFaceApex());
    EXPECT_FALSE(Ko_FaceTag::of(new FACE)->NeedsLoopAtConicalFaceApex());
}

TEST(FaceRepairTest, PeriodicFacesAreCut) {
    // Built anew for each case, because the call changes the body it is given.
    auto const torus = [] { return first_face(make_torus({0, 0, 0}, QEBunit_vector(0, 0, 1), 5, 2)); };
    auto const pipe = [] { return sideOf(2)->getDef(); };
    struct {
        char const* name;
        FACE* face;
        bool splitAnalytic;
        int faces, loops;
    } const cases[] = {
        {"spline ring", first_face(make_ring()), false, 2, 1},
        {"torus", torus(), true, 2, 1},
        {"torus, splines alone", torus(), false, 1, 1},
        {"pipe: its two rings become one loop", pipe(), true, 3, 1},
        {"patch", first_face(make_patch()), true, 1, 1},
    };
    for (auto const& each : cases) {
        SCOPED_TRACE(each.name);
        Ko_FaceTag* const face = Ko_FaceTag::of(each.face);
        face->processForPeriodicity(each.splitAnalytic);
        EXPECT_EQ(face->getNumberOfLoops(), each.loops);
        EXPECT_EQ(face->getShell()->getNumberOfFaces(), each.faces);
    }
}

TEST(FaceRepairTest, TheSurfaceIsTrimmedOnlyOnRequest) {
    surface const& whole = *first_face(make_patch())->geometry()->equation();
    Ko_FaceTag* const face =
        Ko_FaceTag::of(first_face(make_sheet(whole, QEBpar_box(QEBinterval(0.25, 0.5), QEBinterval(0.25, 0.5)))));
    // Asks the face afresh each time, since trimming changes what it finds.
    auto const range = [face] { return face->getDef()->geometry()->equation()->param_range_u(); };
    EXPECT_FALSE(face->trim());
    EXPECT_EQ(range().length(), 1.0);

    // The option outlives this test, so it is removed at the end. The checks in between do not
    // stop the test when they fail, so that line is still reached.
    VORNInternalOptionManager::SetOption(VORNOptionName::XTolm_TrimFace, true);
    EXPECT_TRUE(face->trim());
    // The sheet uses 0.25 to 0.5 of a range of length 1.
    EXPECT_NEAR(range().length(), 0.25, 1e-9);
    VORNInternalOptionManager::RemoveOption(VORNOptionName::XTolm_TrimFace);
}

} // namespace
