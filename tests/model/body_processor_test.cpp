/*
 * Checks how Ko_BodyProcessor makes bodies of loose kernel entities and how non-manifold bodies
 * are recognised and cut apart. Shapes come from make_polyhedron and the sample makers, are
 * wrapped by Ko_BodyTag::of and go through the processor or the tag; the results are read through
 * the kernel pointers behind getDef(). Whether getManifoldBodies cuts depends on UnstitchNMEdge, a
 * global option, so it has to be set before the call.
 */
#include <gtest/gtest.h>

#include <array>

#include "model/ko_bodyprocessor.h"
#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

using BodyProcessorTest = DefaultOptionsTest;

// Seven entries give five bodies: the lump of the listed cube and the EE_LIST add none. The rest
// keep the order of the list, so index 2 is the vertex, 3 the edge and 4 the point.
TEST_F(BodyProcessorTest, LooseEntitiesBecomeBodiesInTheirOrder) {
    BODY* const body = make_cube();
    FACE* const face = loose_face();
    VERTEX* const vertex = vertex_at({1, 2, 3});
    auto* const point = new APOINT({4, 5, 6});
    EDGE* const edge = line_between(vertex_at({0, 0, 0}), vertex_at({1, 0, 0}));
    auto const bodies =
        Ko_BodyProcessor::getBodiesFromEntity(list_of({body, body->lump(), face, vertex, edge, point, new EE_LIST(1)}));

    ASSERT_EQ(bodies.count(), 5);
    EXPECT_EQ(bodies[0]->getDef(), body);
    EXPECT_EQ(bodies[1]->getDef()->lump()->shell()->face(), face);
    EXPECT_TRUE(Ko_BodyProcessor::IsAcornBody(bodies[2]->getDef()));
    EXPECT_FALSE(Ko_BodyProcessor::IsAcornBody(bodies[3]->getDef()));
    EXPECT_TRUE(Ko_BodyProcessor::IsAcornBody(bodies[4]->getDef()));
    ENTITY_LIST vertices;
    api_get_vertices(bodies[2]->getDef(), vertices);
    // Pointers are compared, so the new body has to hold the vertex itself and no copy of it.
    EXPECT_EQ(vertices[0], vertex);
    EXPECT_FALSE(Ko_BodyProcessor::IsAcornBody(nullptr));
}

TEST_F(BodyProcessorTest, WhatIsDeletedBecomesNoBody) {
    for (ENTITY* const deleted : {static_cast<ENTITY*>(make_cube()), static_cast<ENTITY*>(vertex_at({0, 0, 0}))}) {
        deleted->lose();
        EXPECT_EQ(Ko_BodyProcessor::getBodyFromEntity(deleted), nullptr);
    }
    EXPECT_EQ(Ko_BodyProcessor::getBodyFromEntity(nullptr), nullptr);
}

// The new body takes over the same WIRE object, so the shell it came from must let go of it, or
// two shells would hold one wire.
TEST_F(BodyProcessorTest, AWireLeavesItsOldBody) {
    SHELL* const shell = make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}})->lump()->shell();
    WIRE* const wire = shell->wire();
    auto const bodies = Ko_BodyProcessor::getBodiesFromEntity(list_of({wire}));
    ASSERT_EQ(bodies.count(), 1);
    EXPECT_EQ(bodies[0]->getDef()->wire(), wire);
    EXPECT_EQ(shell->wire(), nullptr);
}

// A tetrahedron for each four corners; they meet where they name the same one.
BODY* tetrahedra(std::vector<std::array<int, 4>> const& corners) {
    std::vector<std::vector<int>> faces;
    // Neighbouring faces run along their common edge in opposite directions: a to b in {a, b, d},
    // b to a in {a, c, b}. Swapping two corners would turn the faces inside out.
    for (auto const& [a, b, c, d] : corners) faces.insert(faces.end(), {{a, c, b}, {a, b, d}, {b, c, d}, {c, a, d}});
    return make_polyhedron(
        {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, -1, 0}, {0, 0, -1}, {2, 0, 0}, {1, 1, 0}, {1, 0, 1}}, faces);
}

TEST_F(BodyProcessorTest, BodiesAreNonManifoldAtEdgesOrVertices) {
    // The second tetrahedron shares corners 0 and 1 with the first, so four faces meet at that
    // edge. The third shares just corner 1.
    std::array const first{0, 1, 2, 3}, atTheEdge{0, 1, 4, 5}, atTheVertex{1, 6, 7, 8};
    struct {
        char const* where;
        std::vector<std::array<int, 4>> corners;
        // isNonManifold() answers with a code, not a yes or no: 3 stands for a manifold body, and
        // 0, which reads as false, for one that is non-manifold at an edge.
        int manifoldClass;
    } const cases[] = {{"edge", {first, atTheEdge}, 0},
                       {"vertex", {first, atTheVertex}, 1},
                       {"both", {first, atTheEdge, atTheVertex}, 2},
                       {"nowhere", {first}, 3}};
    for (auto const& [where, corners, manifoldClass] : cases)
        EXPECT_EQ(Ko_BodyTag::of(tetrahedra(corners))->isNonManifold(), manifoldClass) << where;
}

// getManifoldBodies sets the sides of the face back to 0 even when the option forbids cutting. A
// body whose cutting failed comes back as the same tag with its sides as they were.
TEST_F(BodyProcessorTest, OnlyABodyThatTheKernelFailsToCutApartKeepsItsSides) {
    VORNDynamicArray<Ko_BodyTag*> const bodies(1, Ko_BodyTag::of(make_touching_blocks()));
    FACE* const face = first_face(bodies[0]->getDef());
    face->set_sides(1);
    {
        Ko_OptionDoc::UnstitchNMEdge->SetValue(true);
        // The plan lives to the end of this block, so the last call below runs without the
        // failure.
        kernel_test_plan plan;
        plan.fail("api_unstitch_nonmani");
        auto const pieces = Ko_BodyProcessor::getManifoldBodies(bodies);
        ASSERT_EQ(pieces.count(), 1);
        EXPECT_EQ(pieces[0], bodies[0]);
        EXPECT_EQ(face->sides(), 1);
    }
    Ko_OptionDoc::UnstitchNMEdge->SetValue(false);
    Ko_BodyProcessor::getManifoldBodies(bodies);
    EXPECT_EQ(face->sides(), 0);
}

TEST_F(BodyProcessorTest, NonManifoldBodiesAreCutApartAsTheOptionSays) {
    BODY* const sound = make_cube();
    BODY* const touching = make_touching_blocks();
    VORNDynamicArray<Ko_BodyTag*> bodies(1, Ko_BodyTag::of(touching));
    bodies.add(Ko_BodyTag::of(sound));
    bodies.add(nullptr);

    auto const whole = Ko_BodyProcessor::getManifoldBodies(bodies);
    ASSERT_EQ(whole.count(), 2);
    EXPECT_EQ(whole[0], bodies[0]);

    Ko_OptionDoc::UnstitchNMEdge->SetValue(true);
    auto const pieces = Ko_BodyProcessor::getManifoldBodies(bodies);
    ASSERT_EQ(pieces.count(), 3);
    // The null entry is passed over and the touching blocks become two pieces, so the sound cube
    // moves from index 1 to 2 and keeps its tag.
    EXPECT_EQ(pieces[2], bodies[1]);
    for (Ko_BodyTag* const piece : pieces) {
        EXPECT_EQ(piece->isNonManifold(), 3);
        EXPECT_EQ(piece->getFaces().count(), 6);
    }
}

// A long block and a cube that stands against half of one of its edges.
BODY* leaningBlocks() {
    // Corner 8 at {1, 1, 1} halves the long block's edge from 2 to 6. Four faces meet at the lower
    // half, 2 to 8, but two at the upper, so corner 8 has no use in the long block once the cube
    // is cut off.
    return make_polyhedron({{0, 0, 0},
                            {1, 0, 0},
                            {1, 1, 0},
                            {0, 1, 0},
                            {0, 0, 2},
                            {1, 0, 2},
                            {1, 1, 2},
                            {0, 1, 2},
                            {1, 1, 1},
                            {2, 1, 0},
                            {2, 2, 0},
                            {1, 2, 0},
                            {2, 1, 1},
                            {2, 2, 1},
                            {1, 2, 1}},
                           {{0, 3, 2, 1},
                            {4, 5, 6, 7},
                            {0, 1, 5, 4},
                            {1, 2, 8, 6, 5},
                            {2, 3, 7, 6, 8},
                            {3, 0, 4, 7},
                            {2, 11, 10, 9},
                            {8, 12, 13, 14},
                            {2, 9, 12, 8},
                            {9, 10, 13, 12},
                            {10, 11, 14, 13},
                            {11, 2, 8, 14}});
}

TEST_F(BodyProcessorTest, PiecesAreBlocksWhereTheBodyStood) {
    BODY* const body = leaningBlocks();
    api_apply_transf(body, translate_transf({5, 6, 7}));
    first_face(body)->set_sides(1);
    std::vector<double> volumes;
    for (Ko_BodyTag* const piece : Ko_BodyTag::of(body)->unstitchNonManifold()) {
        BODY* const block = piece->getDef();
        EXPECT_EQ(flawsOf(block), "");
        // With its edge in two halves the long block has 13 edges; 12 are left when the halves are
        // joined again.
        EXPECT_EQ(edgesOf(block).count(), 12) << "the corner of the other one is gone";
        EXPECT_EQ(first_face(block)->sides(), 0);
        EXPECT_GE(boxOf(block).first.z, 7 - 1e-9);
        volumes.push_back(volumeOf(block));
    }
    ASSERT_EQ(volumes.size(), 2u);
    // Which piece comes first is left open, hence the sum: 2 for the long block and 1 for the
    // cube.
    EXPECT_NEAR(volumes[0] + volumes[1], 3, 1e-9);
}

} // namespace
