/*
 * Checks what the tag views say about the topology around them, mostly by asking one question in
 * two ways: by index and as a list, forwards and backwards, or up to the body and down again. Each
 * test makes its own entities, wraps them with the `of` functions and compares pointers, which
 * works because one entity gives one view. Several tests cut links by hand or delete the body, to
 * fix what a view answers when there is nothing left to walk. The record tests write to the static
 * maps of Ko_DocumentTag and remove their entries again before they ask the topology itself.
 */
#include <gtest/gtest.h>

#include <climits>

#include "for_siblings/ko_parttag.h"
#include "foundation/conversions.h"
#include "model/VORNKOBodyCache.h"
#include "model/VORNKOShellCache.h"
#include "model/ko_bodytag.h"
#include "model/ko_coedgetag.h"
#include "model/ko_doctag.h"
#include "model/ko_edgetag.h"
#include "model/ko_entitytag.h"
#include "model/ko_facetag.h"
#include "model/ko_looptag.h"
#include "model/ko_lumptag.h"
#include "model/ko_part.h"
#include "model/ko_shelltag.h"
#include "model/ko_vertextag.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/near_points.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/testing.h"

namespace {

// Index by index and as a list: the same elements, and nothing beside them.
template <class View, class At>
void expectList(VORNDynamicArray<View*> const& list, int count, At at) {
    // The loop below indexes the list up to count, so a mismatch has to stop here. The assertion
    // leaves this helper alone; the calling test goes on.
    ASSERT_EQ(list.count(), count);
    for (int i = 0; i < count; ++i) EXPECT_EQ(at(i), list[i]);
    // For an empty view count is 0, so index 0 has to give null as well. The two extreme values
    // catch index arithmetic that overflows.
    for (int outside : {INT_MIN, -1, count, INT_MAX}) EXPECT_EQ(at(outside), nullptr);
}

void expectCoedges(Ko_LoopTag const& loop) {
    expectList(loop.getCoedges(), loop.getNumberOfCoedges(), [&](int i) { return loop.getCoedgeAt(i); });
}
void expectCoedges(Ko_EdgeTag const& edge) {
    expectList(edge.getCoedges(), edge.getNumberOfCoedges(), [&](int i) { return edge.getCoedgeAt(i); });
}
void expectShells(Ko_LumpTag const& lump) {
    expectList(lump.getShells(), lump.getNumberOfShells(), [&](int i) { return lump.getShellAt(i); });
}

// Collects into one list through successive calls, from lumps down to vertices. The body itself is
// not among the results. The plain vector keeps the pointers after the body is deleted, when a
// walk could no longer find them.
std::vector<ENTITY*> partsOf(BODY* body) {
    ENTITY_LIST parts;
    for (auto get : {api_get_lumps, api_get_shells, api_get_faces, api_get_loops, api_get_wires, api_get_coedges,
                     api_get_edges, api_get_vertices})
        get(body, parts, 0, nullptr);
    return entries_of(parts);
}

// A face on the surface whose only loop is one coedge, from a point back to it.
Ko_LoopTag* loopAt(QEBposition const& point, surface const& shape, CURVE* curve) {
    // One vertex serves as start and end, which closes the edge. The curve may be null; the edge
    // is then nothing but its vertex.
    VERTEX* const vertex = vertex_at(point);
    EDGE* const edge = new EDGE(vertex, vertex, curve, 0);
    LOOP* const loop = detail::make_loop({{edge, 0}});
    new FACE(loop, nullptr, make_surface(shape), 0); // the model's
    return Ko_LoopTag::of(loop);
}

// The three triangles share points 0 and 1, so the edge between them has three coedges instead of
// the usual two. Code that takes partners for pairs fails here.
TEST(TopologyViewsTest, ThreeFacesOnOneEdgeAreItsRingOfUses) {
    BODY* const fan =
        make_polyhedron({{0, 0, 0}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0}, {-1, -1, 0}}, {{0, 1, 2}, {0, 1, 3}, {0, 1, 4}});
    auto* const edge = Ko_EdgeTag::of(first_face(fan)->loop()->start()->edge());
    ASSERT_EQ(edge->getNumberOfCoedges(), 3);
    expectCoedges(*edge);
    EXPECT_EQ(edge->getCoedgeAt(0), edge->getCoedge());
    // The partner of the last coedge is the first one again: the ring closes after three steps.
    EXPECT_EQ(edge->getCoedgeAt(2)->getPartner(), edge->getCoedge());
    EXPECT_FALSE(edge->isWire());

    // An edge without any coedge counts as a wire too, and its list and its index access still
    // have to agree.
    auto* const loose = Ko_EdgeTag::of(line_between(vertex_at({0, 0, 0}), vertex_at({1, 0, 0})));
    EXPECT_TRUE(loose->isWire());
    expectCoedges(*loose);
}

TEST(TopologyViewsTest, EveryPartLeadsToItsNeighboursAndBackToItsBody) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        for (ENTITY* const part : partsOf(body)) {
            // Compares views, not entities, so this also needs `of` to return the same view each
            // time it is asked about one body.
            EXPECT_EQ(Ko_EntityTag::of(part)->getBody(), Ko_BodyTag::of(body));
            if (is_LUMP(part)) expectShells(*Ko_LumpTag::of(static_cast<LUMP*>(part)));
            if (is_LOOP(part)) expectCoedges(*Ko_LoopTag::of(static_cast<LOOP*>(part)));
            if (is_EDGE(part)) expectCoedges(*Ko_EdgeTag::of(static_cast<EDGE*>(part)));
            if (!is_COEDGE(part)) continue;
            auto* const coedge = Ko_CoedgeTag::of(static_cast<COEDGE*>(part));
            // A coedge gets its face through its loop. In a wire there is no loop, and the answer
            // has to be null instead of a crash.
            EXPECT_EQ(coedge->getFace(), coedge->getLoop() ? coedge->getLoop()->getFace() : nullptr);
            EXPECT_EQ(coedge->getEdge()->isWire(), coedge->getLoop() == nullptr);
            // The checks below follow next and previous round a closed ring, which loops have and
            // an open wire lacks.
            if (coedge->getEdge()->isWire()) continue;
            // Start and end follow the direction of the coedge, not that of its edge. Neighbours
            // in a loop therefore meet even where one of them runs against its edge.
            EXPECT_EQ(coedge->getNext()->startVertex(), coedge->endVertex());
            EXPECT_EQ(coedge->getPrevious()->getNext(), coedge);
        }
    }
}

TEST(TopologyViewsTest, WhatIsNoPartOfABodyHasNone) {
    BODY* const cube = make_cube();
    // The name puts an attribute on the cube. Without it first_attribute could be null and would
    // just repeat the first case below.
    decorate({cube}, {.name = "cube"});
    ENTITY* const strangers[] = {nullptr, cube->first_attribute(), first_face(cube)->geometry(), vertex_at({0, 0, 0}),
                                 new WIRE};
    for (ENTITY* const stranger : strangers) EXPECT_EQ(bodyFromEntity(stranger), nullptr);
    // Cuts the way up in the middle: the loop still has its face, but the face no longer has a
    // shell. The walk has to notice the gap and give null.
    first_face(cube)->set_shell(nullptr);
    EXPECT_EQ(bodyFromEntity(first_face(cube)->loop()), nullptr);
}

TEST(TopologyViewsTest, DeletedEntitiesHaveNothingLeftAround) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        // Gathered before the deletion, since the links that lead to the parts are gone
        // afterwards. The entities can still be asked, which the rest of the test depends on.
        std::vector<ENTITY*> const parts = partsOf(body);
        ASSERT_TRUE(api_del_entity(body).ok());
        for (ENTITY* const part : parts) {
            EXPECT_EQ(bodyFromEntity(part), nullptr);
            if (is_LUMP(part)) {
                auto* const lump = Ko_LumpTag::of(static_cast<LUMP*>(part));
                EXPECT_FALSE(lump->isSolid());
                EXPECT_EQ(lump->getNumberOfShells(), 0);
            } else if (is_SHELL(part)) {
                auto* const shell = Ko_ShellTag::of(static_cast<SHELL*>(part));
                // Neither count can be negative, so a sum of 0 proves that both are 0.
                EXPECT_EQ(shell->getNumberOfFaces() + shell->getEdges().count(), 0);
            } else if (is_LOOP(part)) {
                auto* const loop = Ko_LoopTag::of(static_cast<LOOP*>(part));
                EXPECT_FALSE(loop->isOuterLoop() || loop->isDegenerate());
                EXPECT_EQ(loop->getNumberOfCoedges(), 0);
                // Nothing to compare afterwards: reversing a loop without coedges just has to
                // return.
                loop->reverse();
            } else if (is_COEDGE(part)) {
                auto* const coedge = Ko_CoedgeTag::of(static_cast<COEDGE*>(part));
                EXPECT_FALSE(coedge->startVertex() || coedge->getFace() || coedge->GetPCurve().IsValid());
                // A negative length is how an empty interval shows. A length of 0 would still be a
                // domain with one value in it.
                EXPECT_LT(coedge->getDomain().length(), 0.0);
            } else if (is_EDGE(part)) {
                auto* const edge = Ko_EdgeTag::of(static_cast<EDGE*>(part));
                EXPECT_EQ(edge->getNumberOfCoedges(), 0);
                EXPECT_FALSE(edge->GetCurve().IsValid());
                // Unlike the coedge above, an edge without a curve still reports a finite domain,
                // so callers can compute with its ends.
                EXPECT_TRUE(edge->getDomain().isFinite());
            } else if (is_VERTEX(part)) {
                auto* const vertex = Ko_VertexTag::of(static_cast<VERTEX*>(part));
                EXPECT_EQ(vertex->getNumberOfEdges() + vertex->getFaces().count(), 0);
                vertex->minimizeReferals();
            }
        }
    }
}

TEST(TopologyViewsTest, AFaceHasOneOuterLoopBesideItsHoles) {
    // The first face of the drilled block has two loops, its border first and the rim of the hole
    // next.
    LOOP* const outside = first_face(make_drilled_block({0, 0, 0}, {4, 4, 1}, 1))->loop();
    EXPECT_TRUE(Ko_LoopTag::of(outside)->isOuterLoop());
    EXPECT_FALSE(Ko_LoopTag::of(outside->next())->isOuterLoop());
    // A loop without a face is no outer loop, although it has no other loops beside it.
    EXPECT_FALSE(Ko_LoopTag::of(new LOOP)->isOuterLoop());

    kernel_test_plan const plan;
    EXPECT_TRUE(Ko_LoopTag::of(first_face(make_cube())->loop())->isOuterLoop());
    EXPECT_EQ(plan.calls("api_loop_type"), 0); // dear, and a lone loop needs no answer
}

TEST(TopologyViewsTest, ALoopIsAPointWithoutACurveOrAtAConesApex) {
    plane const flat;
    // The radius is 1 at z = -1. Sine and cosine of the half angle give a slope of -1, so it
    // shrinks by 1 for each unit of height and reaches 0 at the origin. The apex is therefore at
    // {0, 0, 0}, which the next line makes sure of.
    cone const funnel({0, 0, -1}, QEBunit_vector(0, 0, 1), QEBvector(1, 0, 0), 1.0, -std::sqrt(0.5), std::sqrt(0.5),
                      1.0);
    ASSERT_LT(funnel.apex().distance_to_point({0, 0, 0}), 1e-12);
    // Makes a new curve with each call, so no two edges share one.
    auto const curve = [] { return make_curve(ellipse({0, 0, 0}, QEBunit_vector(0, 0, 1), QEBvector(1, 0, 0), 1.0)); };
    // The cases below stand at 0.9 and 1.1 times this distance from the apex, just inside and just
    // outside the tolerance. Changing the tolerance in the views means changing it here.
    double const reach = 10 * QEBresabs;
    Ko_LoopTag *const border = loopAt({0, 0, 0}, funnel, curve()), *const loose = loopAt({0, 0, 0}, funnel, curve()),
                      *const bare = loopAt({0, 0, 0}, funnel, curve());
    COEDGE* const partner = loopAt({0, 0, 0}, flat, curve())->getDef()->start();
    // Partners form a ring, so both directions have to be set. With a second face on it the border
    // is a real seam between two faces and no longer a point, even at the apex.
    border->getDef()->start()->set_partner(partner);
    partner->set_partner(border->getDef()->start());
    loose->getDef()->set_face(nullptr);
    bare->getFace()->getDef()->set_geometry(nullptr);
    struct {
        char const* name;
        Ko_LoopTag* loop;
        bool isPoint;
    } const cases[] = {{"no curve", loopAt({1, 0, 0}, flat, nullptr), true},
                       {"circle on a plane", loopAt({0, 0, 0}, flat, curve()), false},
                       {"circle at the apex", loopAt({0, 0, 0.9 * reach}, funnel, curve()), true},
                       {"circle at the apex, of two faces", border, false},
                       {"circle of no face", loose, false},
                       {"circle of a face without a surface", bare, false},
                       {"circle off the apex", loopAt({0, 0, 1.1 * reach}, funnel, curve()), false},
                       {"no coedge", Ko_LoopTag::of(new LOOP), false},
                       {"side of a cube", Ko_LoopTag::of(first_face(make_cube())->loop()), false}};
    for (auto const& each : cases) {
        SCOPED_TRACE(each.name);
        EXPECT_EQ(each.loop->isDegenerate(), each.isPoint);
        // A loop has a vertex of its own just when it is a point. The first coedge is asked for in
        // those cases alone, because the empty loop has none.
        EXPECT_EQ(each.loop->getVertex(), each.isPoint ? each.loop->getCoedgeAt(0)->startVertex() : nullptr);
    }
}

TEST(TopologyViewsTest, AReversedLoopRunsBackwardsFromItsFirstCoedge) {
    auto* const loop = Ko_LoopTag::of(first_face(make_patch())->loop());
    // The views stay the same objects when the loop is reversed, so this list still names the old
    // order afterwards.
    auto const before = loop->getCoedges();
    Ko_VertexTag* const start = before[0]->startVertex();
    loop->reverse();
    ASSERT_EQ(loop->getNumberOfCoedges(), before.count());
    // The first coedge keeps its place and the others follow from the back: with four of them the
    // old indices come as 0, 3, 2, 1. The modulo turns 4 - 0 into 0 for the first.
    for (int i = 0; i < before.count(); ++i)
        EXPECT_EQ(loop->getCoedgeAt(i), before[(before.count() - i) % before.count()]);
    // The coedge itself was turned round as well, so it now ends where it used to start.
    EXPECT_EQ(before[0]->endVertex(), start);
}

TEST(TopologyViewsTest, ShellsAnswerFromTheirRecordWhileTheyHaveOne) {
    BODY* const cube = make_cube();
    auto* const shell = Ko_ShellTag::of(cube->lump()->shell());
    EXPECT_EQ(shell->getEdges().count(), 12);
    // Runs twice, first against the topology and then against the record. Both have to give the
    // same faces in the same order and null outside.
    auto const expectSix = [&] {
        ASSERT_EQ(shell->getNumberOfFaces(), 6);
        FACE* face = first_face(cube);
        for (int i = 0; i < 6; ++i, face = face->next()) EXPECT_EQ(shell->getFaceAt(i), Ko_FaceTag::of(face));
        for (int outside : {-1, 6}) EXPECT_EQ(shell->getFaceAt(outside), nullptr);
    };
    expectSix();
    auto const record = std::make_shared<VORNKOShellCache>();
    record->Fill(shell);
    Ko_DocumentTag::shellCacheMap.set(shell, record);
    expectSix();
    // Empties the shell behind the record's back. The count stays 6 until the record is removed,
    // so whoever edits a shell has to drop its record too.
    cube->lump()->shell()->set_face(nullptr); // a record is a snapshot
    EXPECT_EQ(shell->getNumberOfFaces(), 6);
    Ko_DocumentTag::shellCacheMap.Remove(shell);
    EXPECT_EQ(shell->getNumberOfFaces(), 0);
}

TEST(TopologyViewsTest, ALumpIsSolidWhenItsWholeBodyIs) {
    BODY* const body = make_cube();
    auto* const lump = Ko_LumpTag::of(body->lump());
    EXPECT_TRUE(lump->isSolid());
    auto const record = std::make_shared<VORNKOBodyCache>();
    // Filled while the cube is still the body's one lump, so the record says solid.
    record->Fill(Ko_BodyTag::of(body));

    // Hangs an open sheet behind the cube as a second lump. The cube's own lump is unchanged, yet
    // its answer turns to false, because the question goes to the whole body.
    body->lump()->set_next(make_grid(2)->lump());
    body->lump()->next()->set_body(body);
    EXPECT_FALSE(lump->isSolid());
    Ko_DocumentTag::bodyCacheMap.set(Ko_BodyTag::of(body), record);
    EXPECT_TRUE(lump->isSolid()); // the record's answer: a body of many lumps is not tested again for each
    Ko_DocumentTag::bodyCacheMap.remove(Ko_BodyTag::of(body));
    EXPECT_FALSE(Ko_LumpTag::of(new LUMP)->isSolid());
}

TEST(TopologyViewsTest, BoxesTellWhenThereIsNone) {
    // Starts from an empty list of reports, as the counts below are exact.
    vornResetBase();
    VORNBox3D box;
    auto* const cube = Ko_EntityTag::of(make_block({1, 2, 3}, {4, 6, 8})->lump());
    EXPECT_TRUE(cube->GetBoundingBox(box).IsSuccess());
    expectNear(box.low(), {1, 2, 3});
    expectNear(box.high(), {4, 6, 8});
    EXPECT_EQ(Gk_ErrMgr::GetReportCount(), 0);

    // The box still holds the block's corners from above. A failure has to overwrite them, or a
    // caller that ignores the result would use a stale box.
    EXPECT_EQ(Ko_EntityTag::of(new LUMP)->GetBoundingBox(box), VORN_E_FAIL);
    EXPECT_EQ(box.diagonal(), 0.0);
    // Stops here if there is no report, because the next line takes the last element of the list.
    ASSERT_EQ(Gk_ErrMgr::GetReportCount(), 1);
    EXPECT_EQ(Gk_ErrMgr::GetReports().back().source, "ko_entitytag");

    // An abort leaves as an exception and does not become a failure code. The reset after it
    // withdraws the request, which would otherwise hit later tests.
    VORNCallbackShared::RequestAbort();
    EXPECT_THROW(cube->GetBoundingBox(box), VORNAbortException);
    vornResetBase();
}

TEST(TopologyViewsTest, APartIsPlacedByItsTransform) {
    KO_PART part;
    auto* const view = Ko_PartTag::of(&part);
    // A part without a body has no solid, but its morph can still be used and leaves points where
    // they are.
    EXPECT_EQ(view->getSolid(), nullptr);
    expectNear(VORNPoint3D(1, 2, 3).Transform(view->getMorph(), false), {1, 2, 3});
    KO_PART placed(make_cube(), translate_transf({1, 1, 1}));
    EXPECT_EQ(Ko_PartTag::of(&placed)->getSolid()->getDef(), placed.body);
    expectNear(VORNPoint3D(1, 2, 3).Transform(Ko_PartTag::of(&placed)->getMorph(), false), {2, 3, 4});
}

} // namespace
