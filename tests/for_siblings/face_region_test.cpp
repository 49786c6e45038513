/*
 * Builds faces from squares and rings on several surfaces and checks how a face region nests their
 * loops and which of them it wants reversed. A region is made for one face, and classifyLoops then
 * sorts the loops into a tree whose nodes hold a boundary, a child and a next. Loops that can't be
 * placed end up in a separate list. The tests read the result through getRoot, getUnclassified,
 * fetchBoundary and isBadFace, which mean little until classifyLoops has run.
 */
#include <gtest/gtest.h>

#include "for_siblings/ko_faceregion.h"
#include "model/ko_looptag.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/grounds.h"
#include "tests/support/shaping.h"
#include "tests/support/stray_geometry.h"

namespace {

using Node = Ko_ContainmentClassifier::Ko_ContainmentSetElement;

// How the tree sees the face: each loop that needs reversal is flagged, and who is bad has more than holes in a
// periphery.
TEST(FaceRegion, JudgesItsFace) {
    // A square is u, v, side length and whether it runs as a hole. Side by side means v from 0 to
    // 1 and from 1.2 to 1.6: both run rightly and neither is flagged, yet the face is bad because
    // it has two peripheries. The island is bad for the same reason, as it is a second periphery
    // inside a hole.
    struct {
        char const* name;
        std::vector<uv_square> squares;
        std::vector<bool> flags;
        bool isBad;
    } const cases[] = {
        {"one loop", {{0, 0, 1}}, {false}, false},
        {"reversed", {{0, 0, 1, true}}, {true}, true},
        {"two holes", {{0.2, 0.2, 0.2, true}, {0, 0, 1}, {0.6, 0.6, 0.2, true}}, {false, false, false}, false},
        {"hole as a periphery", {{0, 0, 1}, {0.2, 0.2, 0.2}}, {false, true}, true},
        {"side by side", {{0, 0, 1}, {0, 1.2, 0.4}}, {false, false}, true},
        {"island", {{0, 0, 1}, {0.2, 0.2, 0.6, true}, {0.3, 0.3, 0.2}}, {false, false, false}, true},
    };
    for (auto const& [name, squares, flags, isBad] : cases)
        for (int kind = 0; kind < 4; ++kind) {
            SCOPED_TRACE(testing::Message() << name << " on a " << grounds[kind].name);
            FACE* const face = make_squares(grounds[kind].ground, squares);
            // The index picks the ground and the region alike, so grounds must list plane,
            // cylinder, sphere and torus in this order.
            Ko_FaceRegionHandle const regions[] = {new Ko_PlanarFaceRegion(face), new Ko_CylindricalFaceRegion(face),
                                                   new Ko_SphericalFaceRegion(face), new Ko_ToroidalFaceRegion(face)};
            Ko_FaceRegionHandle const region = regions[kind];
            // Until its loops are classified a face counts as bad, even a sound one.
            EXPECT_TRUE(region->isBadFace());
            ASSERT_TRUE(region->classifyLoops());
            EXPECT_EQ(region->getCount(), int(squares.size()));
            EXPECT_EQ(region->isBadFace(), isBad);
            // The flags are compared by index, so the face must chain its loops in the order of
            // the squares.
            std::vector<LOOP*> const loops = detail::chain(face->loop());
            for (std::size_t i = 0; i < loops.size(); ++i) {
                Ko_FaceBndry* boundary = nullptr;
                ASSERT_TRUE(region->fetchBoundary(Ko_LoopTag::of(loops[i]), boundary, nullptr));
                EXPECT_EQ(boundary->first.needsReversal, flags[i]);
            }
        }
}

// Whichever two of the loops meet, nobody knows where the later one belongs; so nothing is said to be wrong with it,
// either.
TEST(FaceRegion, LoopsThatMeetStayUnclassified) {
    // In the first case the holes from 0.1 to 0.3 and from 0.2 to 0.4 overlap, while the one at
    // 0.6 is clear of both. In the second a square reaches from 0.9 to 1.1 across the border at 1.
    // The third has the same crossing with the border coming later.
    std::vector<uv_square> const cases[] = {
        {{0, 0, 1}, {0.1, 0.1, 0.2, true}, {0.1, 0.6, 0.2, true}, {0.2, 0.2, 0.2, true}}, // two holes
        {{0, 0, 1}, {0.1, 0.1, 0.2}, {0.9, 0.6, 0.2}},                                    // hole and border
        {{0.9, 0.6, 0.2, true}, {0, 0, 1, true}}};
    for (std::vector<uv_square> const& squares : cases)
        for (int kind = 0; kind < 2; ++kind) {
            FACE* const face = make_squares(grounds[kind].ground, squares);
            Ko_FaceRegionHandle const regions[] = {new Ko_PlanarFaceRegion(face), new Ko_CylindricalFaceRegion(face)};
            Ko_FaceRegionHandle const region = regions[kind];
            EXPECT_FALSE(region->classifyLoops());
            EXPECT_EQ(region->getCount(), int(squares.size()));
            ASSERT_TRUE(region->getUnclassified());
            // Just one loop is left over; the one that it meets keeps its place.
            EXPECT_FALSE(region->getUnclassified()->next);
            EXPECT_FALSE(region->getUnclassified()->boundary.first.needsReversal);
        }
}

// A perforated sheet has thousands of holes: each is read once, and compared with few others.
TEST(FaceRegion, ReadsEachLoopOnce) {
    std::vector<uv_square> squares;
    // A grid of 20 by 20 unit holes with gaps of 1, the last from 39 to 40, inside a border of 41.
    for (int i = 0; i < 400; ++i) squares.push_back({1.0 + 2 * (i % 20), 1.0 + 2 * (i / 20), 1, true});
    squares.push_back({0, 0, 41});
    Ko_FaceRegionHandle const region = new Ko_PlanarFaceRegion(make_squares(flat, squares));
    // The plan counts kernel calls and is made after the face, so that building it isn't counted.
    kernel_test_plan const plan;
    EXPECT_TRUE(region->classifyLoops());
    EXPECT_FALSE(region->isBadFace());
    EXPECT_EQ(region->getCount(), 401);
    // Two reads for each of the four edges of 401 loops give 3208. Comparing all pairs would mean
    // 80200 comparisons.
    EXPECT_LT(plan.calls("EDGE::param_range"), 2 * 4 * 401);
}

// The wall of a hole between its two rims, or closed by a pole in place of one of them.
TEST(FaceRegion, RingsWithTheMaterialOnTheWrongSideNeedReversal) {
    // The radius shrinks by 0.6 / 0.8 = 0.75 for each unit of height, so it is 1.625 at 0.5 and
    // the apex lies at about 2.67.
    cone const funnel(ellipse({0, 0, 0}, up, {2, 0, 0}, 1.0), -0.6, 0.8); // its apex is up
    struct {
        char const* name;
        surface const& ground;
        std::vector<double> heights;
        bool canBeSorted;
    } const cases[] = {{"cylinder", tube, {0, 1}, true},
                       {"cylinder from above", tube, {1, 0}, true},
                       {"open cylinder", tube, {0}, false},
                       {"cone to its apex", funnel, {0.5}, true},
                       {"three rings", tube, {0, 1, 2}, false}};
    // Bit i of reversed says whether ring i is turned, so two rings give four combinations.
    for (auto const& [name, ground, heights, canBeSorted] : cases)
        for (int reversed = 0; reversed < 1 << heights.size(); ++reversed) {
            SCOPED_TRACE(testing::Message() << name << ", reversed " << reversed);
            std::vector<std::vector<detail::loop_side>> sides;
            for (double const height : heights) {
                double const radius = &ground == &funnel ? 2.0 - 0.75 * height : 2.0;
                // The first ring runs one way and the later ones the other, as the lower and upper
                // rim of a band do.
                sides.push_back({{make_circle({0, 0, height}, up, {radius, 0, 0}), height != heights[0]}});
            }
            FACE* const face = make_face(ground, sides);
            // With the upper ring first, these senses are the wrong way round for both rims, so
            // both are turned to get a sound face to start from.
            if (heights.front() > heights.back())
                for (LOOP* const loop : detail::chain(face->loop())) reverse_loop(loop);
            std::vector<LOOP*> const loops = detail::chain(face->loop());
            for (std::size_t i = 0; i < loops.size(); ++i)
                if (reversed >> i & 1) reverse_loop(loops[i]);
            Ko_FaceRegionHandle const region = new Ko_CylindricalFaceRegion(face);
            ASSERT_EQ(region->classifyLoops(), canBeSorted);
            if (!canBeSorted) continue;
            Ko_FaceBndry const& root = region->getRoot()->boundary;
            // A band is one node: its first boundary is the first ring and its second the other.
            // With a single ring the second must stay unflagged.
            EXPECT_EQ(root.first.needsReversal, (reversed & 1) != 0);
            EXPECT_EQ(root.second.needsReversal, (reversed & 2) != 0);
            // A face with two rings counts as bad even when both run rightly; one that closes in
            // an apex is bad only when its ring is reversed.
            EXPECT_EQ(region->isBadFace(), heights.size() == 2 || reversed);
        }
}

TEST(FaceRegion, AHoleInABandIsInsideIt) {
    FACE* const face = make_squares(tube, {{0.2, 0.1, 0.4, true}});
    // The hole sits between the two rings in the list, so the tree can't simply pair neighbouring
    // loops.
    std::vector<LOOP*> loops{detail::make_loop({{make_circle({0, 0, 0}, up, {2, 0, 0}), 0}}), face->loop(),
                             detail::make_loop({{make_circle({0, 0, 2}, up, {2, 0, 0}), 1}})};
    detail::set_parts(face, loops);
    Ko_FaceRegionHandle const region = new Ko_CylindricalFaceRegion(face);
    EXPECT_TRUE(region->classifyLoops());
    Node const* const root = region->getRoot();
    EXPECT_EQ(root->boundary.second.loop, Ko_LoopTag::of(loops[2]));
    ASSERT_TRUE(root->child);
    EXPECT_EQ(root->child->boundary.first.loop, Ko_LoopTag::of(loops[1]));
    EXPECT_FALSE(root->child->boundary.first.needsReversal);
}

TEST(FaceRegion, APartOfTheTreeGoesToTheRegionOfANewFace) {
    // The third square lies in the second, from 0.6 to 0.8 within 0.5 to 1, and the first stands
    // apart. That gives two roots, the second with a child.
    FACE* const face = make_squares(ball, {{0, 0, 0.2}, {0.5, 0, 0.5}, {0.6, 0.1, 0.2, true}});
    Ko_FaceRegionHandle const region = new Ko_SphericalFaceRegion(face);
    ASSERT_TRUE(region->classifyLoops());
    Node* const second = region->getRoot()->next;
    // The second root is unhooked before subset takes it, otherwise both regions would hold the
    // same nodes.
    region->getRoot()->next = nullptr;
    FACE* const other = make_squares(ball, {});
    Ko_FaceRegionHandle const part = region->subset(second, other);
    EXPECT_EQ(part->getFace(), other);
    EXPECT_EQ(part->getSurfaceType(), Gk_SurfaceType3::Sphere);
    EXPECT_FALSE(region->isBadFace() || part->isBadFace());
    Ko_FaceBndry* boundary = nullptr;
    EXPECT_FALSE(region->fetchBoundary(second->boundary.first.loop, boundary, nullptr));
    // The hole went along with its periphery, although only the periphery's node was handed over.
    EXPECT_TRUE(part->fetchBoundary(second->child->boundary.first.loop, boundary, nullptr));
}

} // namespace
