/*
 * Checks what Ko_BodyTag tells about a body: its kind, its counted and indexed parts, its box, its
 * copies and the failures it reports. Bodies come from the sample makers, some are then rewired
 * through kernel pointers, and Ko_BodyTag::of wraps them. The answers must be the same whether or
 * not Ko_DocumentTag::bodyCacheMap holds a record for the body, and walk turns them into one text
 * for that comparison.
 */
#include <gtest/gtest.h>

#include "model/VORNKOBodyCache.h"
#include "model/ko_bodytag.h"
#include "model/ko_doctag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_looptag.h"
#include "model/ko_lumptag.h"
#include "model/ko_vertextag.h"
#include "platform/framework/base/boxes.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/morphs.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/sample_bodies.h"

namespace {

struct Kind {
    char const* name;
    BODY* (*make)();
    // The kinds don't exclude each other: a single face is both solid and trim, and a point both
    // wire and vertex.
    bool solid, trim, wire, vertex;
};

Kind const kinds[] = {
    {"cube", make_cube, true, false, false, false},
    {"single face", make_patch, true, true, false, false},
    {"wire",
     [] {
         return make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}});
     },
     false, false, true, false},
    {"point",
     [] {
         return make_point({1, 2, 3});
     },
     false, false, true, true},
    {"empty", [] { return new BODY; }, false, false, false, false},
};

// All that can be counted and indexed, as text.
std::string walk(Ko_BodyTag const* body) {
    std::string answers;
    auto const add = [&](int count, auto const& at) {
        answers += std::to_string(count) + ':';
        // Runs from -1 to count, one step past each end, so answers out of range are compared as
        // well. Pointers go in as numbers, so two texts are equal just when the same tags come
        // back in the same order.
        for (int i = -1; i <= count; ++i) answers += ' ' + std::to_string(reinterpret_cast<std::uintptr_t>(at(i)));
    };
    add(body->getNumberOfLumps(), [&](int i) { return body->getLumpAt(i); });
    add(body->getNumberOfFaces(), [&](int i) { return body->getFaceAt(i); });
    add(body->getNumberOfEdges(), [&](int i) { return body->getEdgeAt(i); });
    add(body->getNumberOfWireEdges(), [&](int i) { return body->getWireEdgeAt(i); });
    add(body->getNumberOfDotVertices(), [&](int i) { return body->getDotVertexAt(i); });
    return answers;
}

TEST(BodyViewTest, ABodyTellsItsKind) {
    for (Kind const& kind : kinds) {
        SCOPED_TRACE(kind.name);
        Ko_BodyTag const* const body = Ko_BodyTag::of(kind.make());
        EXPECT_EQ(body->isSolidBody(), kind.solid);
        EXPECT_EQ(body->isTrimBody(), kind.trim);
        EXPECT_EQ(body->isWireBody(), kind.wire);
        EXPECT_EQ(body->isVertexBody(), kind.vertex);
    }
}

TEST(BodyViewTest, WithAndWithoutARecordTheAnswersAreTheSame) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        Ko_BodyTag* const body = Ko_BodyTag::of(sample.make());
        // Asked before the record exists; the second walk below runs with it in the map.
        std::string const asked = walk(body);
        auto const record = std::make_shared<VORNKOBodyCache>();
        record->Fill(body);
        Ko_DocumentTag::bodyCacheMap.set(body, record);
        EXPECT_EQ(walk(body), asked);
        // The map is static and would keep the entry beyond this sample.
        Ko_DocumentTag::bodyCacheMap.remove(body);
    }
}

TEST(BodyViewTest, OnlyLumpsWithFacesCount) {
    BODY* const body = make_cube();
    LUMP* const solid = body->lump();
    // The bare lump goes to the head of the chain, so index 0 must skip it to reach the solid one.
    // It isn't counted, yet it keeps the body from being a solid body.
    LUMP* const bare = new LUMP(new SHELL, solid);
    bare->set_body(body);
    body->set_lump(bare);
    Ko_BodyTag const* const view = Ko_BodyTag::of(body);
    EXPECT_EQ(view->getNumberOfLumps(), 1);
    EXPECT_EQ(view->getLumpAt(0), Ko_LumpTag::of(solid));
    EXPECT_EQ(view->getLumpAt(1), nullptr);
    EXPECT_FALSE(view->isSolidBody());
}

TEST(BodyViewTest, APointIsAVertexAndNoWireEdge) {
    BODY* const body = make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}});
    SHELL* const shell = body->lump()->shell();
    SHELL* const other = make_point({5, 5, 5})->lump()->shell();
    WIRE* const point = other->wire();
    // Taken off its old shell before it is hung behind the line, so that just one shell holds it.
    other->set_wire(nullptr);
    point->set_shell(shell);
    shell->wire()->set_next(point);
    Ko_BodyTag const* const view = Ko_BodyTag::of(body);
    EXPECT_TRUE(view->isVertexBody());
    ASSERT_EQ(view->getNumberOfWireEdges(), 1);
    EXPECT_EQ(view->getWireEdgeAt(0), Ko_EdgeTag::of(shell->wire()->coedge()->edge()));
    // These are the two ends of the line; the point's vertex shows up among the dot vertices
    // instead.
    EXPECT_EQ(view->getWireVertices().count(), 2);
    ASSERT_EQ(view->getNumberOfDotVertices(), 1);
    EXPECT_EQ(view->getDotVertexAt(0), Ko_VertexTag::of(point->coedge()->start()));
}

// The loop that closes a cone's apex looks like a point, too.
TEST(BodyViewTest, AnApexIsNoPoint) {
    BODY* const cone = make_frustum({0, 0, 0}, {0, 0, 6}, 2, 0);
    VERTEX* const apex = vertex_at({0, 0, 6});
    // The edge leads from the apex to itself and has no curve.
    LOOP* const loop = new LOOP(new COEDGE(new EDGE(apex, apex, nullptr, 0), 0));
    loop->set_face(first_face(cone));
    Ko_FaceTag::of(first_face(cone))->addLoop(Ko_LoopTag::of(loop));
    BODY* const wire = make_wire({{0, 0, 9}, {1, 0, 9}}, {{0, 1}});
    // The line's wire makes the cone a wire body without adding a point, so a yes from
    // isVertexBody could come only from the apex loop.
    cone->lump()->shell()->set_wire(wire->lump()->shell()->wire());
    wire->lump()->shell()->set_wire(nullptr);
    EXPECT_TRUE(Ko_BodyTag::of(cone)->isWireBody());
    EXPECT_FALSE(Ko_BodyTag::of(cone)->isVertexBody());
}

TEST(BodyViewTest, ACopyMovesAlone) {
    Ko_BodyTag* const body = Ko_BodyTag::of(make_cube());
    Ko_BodyTag* const copy = body->Copy();
    copy->apply(VORNMorph3D(VORNAffine3D(), VORNPoint3D(2, 0, 0)));
    // The move goes into the geometry, with no transform left on the body.
    EXPECT_EQ(copy->getDef()->transform(), nullptr);
    VORNBox3D box, moved;
    EXPECT_EQ(body->GetBoundingBox(box), VORN_S_OK);
    EXPECT_EQ(copy->GetBoundingBox(moved), VORN_S_OK);
    EXPECT_TRUE(box.isEqual(VORNBox3D({0, 0, 0}, {1, 1, 1}, 1e-9)));
    EXPECT_TRUE(moved.isEqual(VORNBox3D({2, 0, 0}, {3, 1, 1}, 1e-9)));

    copy->apply(VORNMorph3D(0.0)); // which leaves nothing of it; hosts call this outside of any block
    EXPECT_EQ(copy->GetBoundingBox(box), VORN_S_OK);
    // A scale of 0 changes nothing: the box is still the one from before the call.
    EXPECT_TRUE(box.isEqual(moved));
}

TEST(BodyViewTest, FailuresOfTheKernelAreTold) {
    Ko_BodyTag* const body = Ko_BodyTag::of(make_cube());
    kernel_test_plan plan;
    plan.fail("api_get_entity_box");
    plan.fail("api_copy_body");
    plan.fail("api_del_entity");
    // Starts out filled, so the zero diagonal shows that a failed call empties it.
    VORNBox3D box({1, 1, 1}, {2, 2, 2}, 0.0);
    EXPECT_EQ(body->GetBoundingBox(box), VORN_E_FAIL);
    EXPECT_EQ(box.diagonal(), 0.0);

    // Drops what the failed box call may have reported, so the two reports below belong to Copy
    // and release.
    Gk_ErrMgr::ClearReports();
    EXPECT_EQ(body->Copy(), nullptr);
    body->release();
    ASSERT_EQ(Gk_ErrMgr::GetReports().size(), 2u);
    EXPECT_EQ(Gk_ErrMgr::GetReports()[0].source, "ko_bodytag");
}

} // namespace
