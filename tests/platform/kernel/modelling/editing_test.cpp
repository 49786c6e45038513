/*
 * Deletes, unhooks and reverses parts of bodies and restores the order of loops and coedges,
 * checking which neighbours survive. The usual pattern is to list the parts with model_parts, make
 * one edit, and list them again. The earlier list stays useful after a deletion, since its
 * entities can still be asked whether they are dead. Several tests first break or reorder links by
 * hand, so that the call under test has something to cope with.
 */
#include <gtest/gtest.h>

#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/entities/copy.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/platform/kernel/modelling/bodies.h"

namespace {

TEST(Editing, DeletionTakesWhatNobodyElseUses) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        model_parts const before(body);
        QEBGROUP* const group = new QEBGROUP;
        // The group refers to the vertices from outside the body, so deletion also has to strike
        // them from its member list.
        for (VERTEX* vertex : before.vertices) group->add_member(vertex);
        EXPECT_TRUE(api_del_entity(body).ok());
        EXPECT_TRUE(body->dead());
        for (FACE* face : before.faces) EXPECT_TRUE(face->dead());
        for (EDGE* edge : before.edges) EXPECT_TRUE(edge->dead());
        for (VERTEX* vertex : before.vertices) EXPECT_TRUE(vertex->dead());
        EXPECT_EQ(group->members().count(), 0);
        // Deleting what is already dead counts as success, so callers need not check first.
        EXPECT_TRUE(api_del_entity(body).ok()) << "a second time";
    }
}

TEST(Editing, DeletingOneFaceLeavesASoundBody) {
    // Each of the twelve faces gets its turn on a fresh body, because a deletion changes the
    // model.
    for (int which = 0; which < 12; ++which) {
        BODY* const body = make_touching_blocks();
        model_parts const before(body);
        ASSERT_TRUE(api_del_entity(before.faces[which]).ok());
        model_parts const after(body);
        EXPECT_EQ(after.faces.size(), 11u);
        // Two blocks with one edge in common have 12 + 12 - 1 = 23 edges. None goes with a single
        // face, since each borders at least one more.
        EXPECT_EQ(after.edges.size(), 23u) << "each edge still has a face";
        expect_sound(body);
    }
}

TEST(Editing, HalfBuiltModelsCanGo) {
    struct {
        char const* what;
        // The lambdas capture nothing, so they convert to plain function pointers.
        void (*spoil)(FACE*);
    } const cases[] = {
        {"loop without coedges", [](FACE* face) { face->loop()->set_start(nullptr); }},
        {"face without a surface", [](FACE* face) { face->set_geometry(nullptr); }},
        {"face that its shell does not list", [](FACE* face) { face->shell()->set_face(face->next()); }},
        {"loop that does not close", [](FACE* face) { face->loop()->start()->set_next(nullptr); }},
        {"coedge without edge", [](FACE* face) { face->loop()->start()->set_edge(nullptr); }},
    };
    for (auto const& [what, spoil] : cases) {
        SCOPED_TRACE(what);
        BODY* const body = make_cube();
        FACE* const face = first_face(body);
        // Exactly one link is broken before the deletion, which then has to do without it.
        spoil(face);
        EXPECT_TRUE(api_del_entity(face).ok());
        EXPECT_TRUE(face->dead());
        // The other five faces must stay whichever link was broken, even where the shell had
        // already stopped listing the sixth.
        EXPECT_EQ(model_parts(body).faces.size(), 5u);
        EXPECT_TRUE(api_del_entity(body).ok());
    }
}

TEST(Editing, DeletingAnEdgeOfAWire) {
    // The wire is a Y with its branch at (1, 0, 0). Each of its edges has one free end, so
    // whichever is deleted takes one vertex along: 3 - 1 = 2 edges and 4 - 1 = 3 vertices remain.
    BODY* const body = make_wire({{0, 0, 0}, {1, 0, 0}, {2, 1, 0}, {2, -1, 0}}, {{0, 1}, {1, 2}, {1, 3}});
    model_parts const before(body);
    ASSERT_TRUE(api_del_entity(before.edges[0]).ok());
    model_parts const after(body);
    EXPECT_EQ(after.edges.size(), 2u);
    EXPECT_EQ(after.vertices.size(), 3u);
    expect_sound(body);
}

TEST(Editing, ACoedgeTakesAnEdgeThatNobodyElseUses) {
    BODY* const body = make_patch();
    EDGE* const edge = model_parts(body).edges[0];
    // The patch is a single face, so this edge has no other coedge to keep it alive.
    ASSERT_TRUE(api_del_entity(edge->coedge()).ok());
    EXPECT_TRUE(edge->dead());
    BODY* const block = make_cube();
    EDGE* const shared = model_parts(block).edges[0];
    // In a closed cube two faces meet at each edge, so the second coedge still needs it.
    ASSERT_TRUE(api_del_entity(shared->coedge()).ok());
    EXPECT_FALSE(shared->dead());
}

TEST(Editing, AListGoesOnBehindAFailure) {
    ENTITY_LIST bodies;
    for (int i = 0; i < 3; ++i) bodies.add(make_point({1.0 * i, 0, 0}));
    kernel_test_plan plan;
    // The second call of api_del_entity fails with error 77. The list must report that error and
    // yet go on to the third body, leaving only the middle one alive.
    plan.fail("api_del_entity", 77, 2);
    EXPECT_EQ(api_del_entity_list(bodies).error_number(), 77);
    EXPECT_TRUE(bodies[0]->dead());
    EXPECT_FALSE(bodies[1]->dead());
    EXPECT_TRUE(bodies[2]->dead());
}

TEST(Editing, AnUnhookedFaceHasEdgesOfItsOwn) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        model_parts const before(body);
        if (before.faces.empty()) continue;
        // The placement is there so that the new body can be seen to receive it too: without it
        // the unhooked face would jump back by (1, 2, 3).
        body->set_transform(new TRANSFORM(translate_transf({1, 2, 3})));
        BODY* alone = nullptr;
        ASSERT_TRUE(api_unhook_face(before.faces[0], alone).ok());
        model_parts const rest(body), unhooked(alone);
        EXPECT_EQ(unhooked.faces, std::vector<FACE*>{before.faces[0]});
        // The remaining faces must also keep their order, as the comparison is element by element.
        EXPECT_EQ(rest.faces, std::vector<FACE*>(before.faces.begin() + 1, before.faces.end()));
        // Where the face met its neighbours both sides need a vertex, so the vertices are looked
        // up by pointer to show that none is shared.
        for (VERTEX* vertex : unhooked.vertices)
            EXPECT_EQ(std::find(rest.vertices.begin(), rest.vertices.end(), vertex), rest.vertices.end());
        EXPECT_EQ(alone->transform()->value().translation().y, 2.0);
        expect_sound(body);
        expect_sound(alone);
    }
}

TEST(Editing, KilledFaceLeavesItsEdgesToTheNeighbours) {
    BODY* const body = make_cube();
    model_parts const before(body);
    EDGE* const edge = first_face(body)->loop()->start()->edge();
    // The edge may have named a coedge of the killed face. It has to end up with the neighbour's
    // coedge, which is then alone and has no partner.
    kf(first_face(body));
    EXPECT_EQ(model_parts(body).edges.size(), 12u);
    ASSERT_TRUE(edge->coedge());
    EXPECT_EQ(edge->coedge()->partner(), nullptr);
    expect_sound(body);
}

TEST(Editing, ReversingTwiceGivesTheFirstState) {
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        // The coedges are collected once, so every snapshot visits the same entities in the same
        // order even after their links have changed.
        ENTITY_LIST coedges;
        ASSERT_TRUE(api_get_coedges(body, coedges).ok());
        struct state {
            COEDGE* next;
            int sense;
            QEBposition pcurve_middle;
            // Links and senses must match exactly; the middle of the parameter curve may differ by
            // rounding, up to 1e-12.
            bool operator==(state const& other) const {
                return next == other.next && sense == other.sense &&
                       pcurve_middle.distance_to_point(other.pcurve_middle) < 1e-12;
            }
        };
        auto const states = [&] {
            std::vector<state> found;
            for (ENTITY* entity : coedges) {
                auto* const coedge = static_cast<COEDGE*>(entity);
                QEBpar_pos uv;
                if (coedge->geometry()) uv = coedge->geometry()->equation().eval(coedge->param_range().mid_pt());
                found.push_back({coedge->next(), coedge->sense(), {uv.u, uv.v, 0}});
            }
            return found;
        };
        auto const before = states();
        ASSERT_TRUE(api_reverse_body(body).ok());
        expect_sound(body);
        // One reversal has to change something if there is a face, and nothing if there is none.
        // This keeps the test from passing with a reversal that does nothing.
        EXPECT_EQ(states() == before, first_face(body) == nullptr);
        ASSERT_TRUE(api_reverse_body(body).ok());
        EXPECT_EQ(states(), before);
    }
}

TEST(Editing, ThePeripheryComesFirst) {
    BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
    FACE* const face = first_face(body);
    LOOP* const outer = face->loop();
    LOOP* const hole = outer->next();
    // The loops are put in the wrong order by hand: the outer one is taken out and hung behind the
    // hole. The call must bring it back to the front and leave the hole last in the list.
    detail::detach(outer);
    hole->set_next(outer);
    outer->set_face(face);
    set_periphery_first_loop(face);
    EXPECT_EQ(face->loop(), outer);
    EXPECT_EQ(outer->next(), hole);
    EXPECT_EQ(hole->next(), nullptr);
}

TEST(Editing, CoedgesOfASharedEdgeTurnRoundIt) {
    BODY* const body = make_touching_blocks();
    for (EDGE* edge : model_parts(body).edges) {
        std::vector<COEDGE*> partners = detail::ring(edge);
        // Only an edge where two blocks touch has four coedges; with two there is no order to get
        // wrong.
        if (partners.size() != 4) continue;
        // Turning about the edge, material and void take turns; material lies between a coedge against and one along
        // it.
        for (std::size_t i = 0; i < 4; ++i) EXPECT_NE(partners[i]->sense(), partners[(i + 1) % 4]->sense());
        // Swapping two neighbours turns a sequence such as 0, 1, 0, 1 into 0, 0, 1, 1, so the
        // senses no longer alternate and sorting has real work to do.
        std::swap(partners[1], partners[2]);
        // The remainder leads the last coedge back to the first and so closes the ring.
        for (std::size_t i = 0; i < 4; ++i) partners[i]->set_partner(partners[(i + 1) % 4]);
        sort_coedges(edge);
        for (std::size_t i = 0; i < 4; ++i)
            EXPECT_NE(detail::ring(edge)[i]->sense(), detail::ring(edge)[(i + 1) % 4]->sense());
    }
}

} // namespace
