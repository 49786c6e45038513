/*
 * Checks how loops are compared, how a region sorts those of its face into a tree, and where a
 * line to cut the face is laid. classifyLoops builds the tree, in which child leads to the holes
 * and next to further peripheries; flags, boundaries and the verdict on the face are read after
 * it. Faces come mostly from make_squares, which takes the low corner, the size and the direction
 * of each square in the parameters of the surface.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "cleanup/loops/ko_faceregion.h"
#include "cleanup/loops/ko_loopcontainment.h"
#include "cleanup/loops/ko_replacebysurfint.h"
#include "cleanup/loops/ko_selectisoline.h"
#include "model/ko_looptag.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/shaping.h"
#include "tests/support/stray_geometry.h"

namespace {

using Node = Ko_ContainmentClassifier::Ko_ContainmentSetElement;

QEBunit_vector const up(0, 0, 1);
plane const flat({0, 0, 0}, up);
cone const tube(ellipse({0, 0, 0}, up, {2, 0, 0}, 1.0), 0.0, 1.0);
sphere const ball({0, 0, 0}, 2.0);
torus const tyre({0, 0, 0}, up, 5, 2);

// Tests take an entry by its index and pair it with the region made at the same index, so plane,
// cylinder, sphere and torus have to keep this order. The surfaces are held by reference and have
// to outlive the table.
struct {
    char const* name;
    surface const& ground;
} const grounds[] = {{"plane", flat}, {"cylinder", tube}, {"sphere", ball}, {"torus", tyre}};

// Wherever the loops lie, also across a seam, and whichever way they run.
TEST(LoopContainment, TellsWhichLoopIsInside) {
    // Each bit of holes turns one loop: 5, for instance, turns the first and the third. At v = 5.5
    // the large square reaches to 7.0, past the full turn of 2 pi, and at -0.7 it spans zero. The
    // small ones lie in it and beside each other, which their direction must not change.
    for (auto const& [name, ground] : grounds)
        for (double const v : {-0.7, 0.1, 2.5, 5.5})
            for (int holes = 0; holes < 8; ++holes) {
                SCOPED_TRACE(testing::Message() << name << " at " << v << ", reversed " << holes);
                FACE* const face = make_squares(ground, {{-1, v, 1.5, (holes & 1) != 0},
                                                         {-0.6, v + 0.2, 0.3, (holes & 2) != 0},
                                                         {-0.2, v + 0.7, 0.2, (holes & 4) != 0}});
                std::vector<LOOP*> const loops = detail::chain(face->loop());
                auto const relation = [&](int a, int b) {
                    return Ko_PeripheryOrHoleLoopContainment(loops[a], loops[b]).classify();
                };
                EXPECT_EQ(relation(0, 1), Ko_LoopContainment::SecondInFirst);
                EXPECT_EQ(relation(2, 0), Ko_LoopContainment::FirstInSecond);
                EXPECT_EQ(relation(1, 2), Ko_LoopContainment::Apart);
            }
}

// A square over the side of a larger one, as rounded numbers or a wrong place leave it, with edges beside the surface.
// The question gives each edge a curve for a while; whatever happens, the face keeps its own.
TEST(LoopContainment, TellsLoopsThatMeetByWhatTheyShare) {
    struct {
        double share; // of the smaller one that lies outside
        Ko_LoopContainment::Containment answer;
    } const cases[] = {{1e-4, Ko_LoopContainment::SecondInFirst}, {0.04, Ko_LoopContainment::SecondInFirst},
                       {0.2, Ko_LoopContainment::Undecided},      {0.8, Ko_LoopContainment::Undecided},
                       {0.96, Ko_LoopContainment::Apart},         {0.9999, Ko_LoopContainment::Apart}};
    for (auto const& [name, ground] : grounds)
        for (auto const& [share, answer] : cases)
            for (double const v : {0.1, 5.5}) {
                SCOPED_TRACE(testing::Message() << name << " at " << v << ", " << share);
                // The large square ends at u = 0 and the small one, 0.3 wide, begins at -0.3 + 0.3
                // * share, so that share of it sticks out. With 0.2 it runs from -0.24 to 0.06,
                // and 0.06 / 0.3 is 0.2.
                FACE* const face = make_squares(ground, {{-1, v, 1}, {-0.3 + 0.3 * share, v + 0.2, 0.3, true}});
                std::vector<LOOP*> const loops = detail::chain(face->loop());
                for (LOOP* const loop : loops)
                    for (COEDGE const* const side : detail::ring(loop)) move_curve(side->edge(), {0.004, 0.006, 0.005});
                // Taken after the curves are moved, since it is the moved face that the question
                // must hand back.
                std::string const text = text_of(face);
                Ko_PeripheryOrHoleLoopContainment const question(loops[0], loops[1]);
                kernel_test_plan plan;
                EXPECT_EQ(question.classify(), answer);
                EXPECT_EQ(text_of(face), text);
                // Of the calls counted so far, numbers 1, 30, 59 and so on are made to fail in
                // turn. What classify answers then doesn't matter, but the text must be the one
                // from before, or a borrowed curve has stayed in an edge.
                int const calls = plan.calls("EDGE::param_range");
                for (int nth = 1; nth <= calls; nth += 29) {
                    plan.fail("EDGE::param_range", 1, nth, failure::raised);
                    question.classify();
                    ASSERT_EQ(text_of(face), text);
                }
            }
}

TEST(ReplaceBySurfInt, LendsEachEdgeOneCurve) {
    FACE* const face = make_squares(tube, {{0, 0, 1}});
    std::string const text = text_of(face);
    EDGE* const edge = face->loop()->start()->edge();
    CURVE* const own = edge->geometry();
    QEBinterval const range = edge->param_range();
    QEBposition const middle = edge->middle_position();
    {
        // The lent curve stays as long as the map does: the edge has its own back once the map
        // goes out of scope at the end of this block. A second request with the same map must find
        // the edge there and lend nothing new.
        Ko_ReplaceBySurfInt::EdgeMap lent;
        Ko_ReplaceBySurfInt(edge, tube, lent);
        CURVE* const other = edge->geometry();
        EXPECT_NE(other, own);
        Ko_ReplaceBySurfInt(edge, tube, lent);
        EXPECT_EQ(edge->geometry(), other);
        EXPECT_EQ(lent.GetCount(), 1);
        EXPECT_TRUE(edge->param_range() == range);
        EXPECT_NEAR(edge->middle_position().distance_to_point(middle), 0, 1e-6);
    }
    EXPECT_EQ(edge->geometry(), own);
    EXPECT_EQ(text_of(face), text);
}

// How the tree sees the face: each loop that needs reversal is flagged, and who is bad has more than holes in a
// periphery.
TEST(FaceRegion, JudgesItsFace) {
    struct {
        char const* name;
        std::vector<uv_square> squares;
        // One flag for each square, in their order. A face can be bad though none of its loops is
        // flagged: the island, from 0.3 to 0.5 in a hole from 0.2 to 0.8, runs the right way but
        // is a second periphery.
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
            Ko_FaceRegionHandle const regions[] = {new Ko_PlanarFaceRegion(face), new Ko_CylindricalFaceRegion(face),
                                                   new Ko_SphericalFaceRegion(face), new Ko_ToroidalFaceRegion(face)};
            Ko_FaceRegionHandle const region = regions[kind];
            // Until the loops are sorted, a region calls even a good face bad.
            EXPECT_TRUE(region->isBadFace());
            ASSERT_TRUE(region->classifyLoops());
            EXPECT_EQ(region->getCount(), int(squares.size()));
            EXPECT_EQ(region->isBadFace(), isBad);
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
    std::vector<uv_square> const cases[] = {
        {{0, 0, 1}, {0.1, 0.1, 0.2, true}, {0.1, 0.6, 0.2, true}, {0.2, 0.2, 0.2, true}}, // two holes
        {{0, 0, 1}, {0.1, 0.1, 0.2}, {0.9, 0.6, 0.2}},                                    // hole and border
        {{0.9, 0.6, 0.2, true}, {0, 0, 1, true}}};
    // In the first case the squares from 0.1 to 0.3 and from 0.2 to 0.4 share a quarter of each;
    // in the others one from 0.9 to 1.1 lies across the side at 1 of the large square. In the last
    // case the large square comes later, so it is the one left over.
    for (std::vector<uv_square> const& squares : cases)
        for (int kind = 0; kind < 2; ++kind) {
            FACE* const face = make_squares(grounds[kind].ground, squares);
            Ko_FaceRegionHandle const regions[] = {new Ko_PlanarFaceRegion(face), new Ko_CylindricalFaceRegion(face)};
            Ko_FaceRegionHandle const region = regions[kind];
            EXPECT_FALSE(region->classifyLoops());
            EXPECT_EQ(region->getCount(), int(squares.size()));
            ASSERT_TRUE(region->getUnclassified());
            EXPECT_FALSE(region->getUnclassified()->next);
            EXPECT_FALSE(region->getUnclassified()->boundary.first.needsReversal);
        }
}

// A perforated sheet has thousands of holes: each is read once, and compared with few others.
TEST(FaceRegion, ReadsEachLoopOnce) {
    std::vector<uv_square> squares;
    for (int i = 0; i < 400; ++i) squares.push_back({1.0 + 2 * (i % 20), 1.0 + 2 * (i / 20), 1, true});
    squares.push_back({0, 0, 41});
    Ko_FaceRegionHandle const region = new Ko_PlanarFaceRegion(make_squares(flat, squares));
    kernel_test_plan const plan;
    EXPECT_TRUE(region->classifyLoops());
    EXPECT_FALSE(region->isBadFace());
    EXPECT_EQ(region->getCount(), 401);
    // That is fewer than two calls for each of the 4 * 401 edges, 3208 in all. Comparing each loop
    // with each other one would already be 80200 pairs.
    EXPECT_LT(plan.calls("EDGE::param_range"), 2 * 4 * 401);
}

// The wall of a hole between its two rims, or closed by a pole in place of one of them.
TEST(FaceRegion, RingsWithTheMaterialOnTheWrongSideNeedReversal) {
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
    for (auto const& [name, ground, heights, canBeSorted] : cases)
        for (int reversed = 0; reversed < 1 << heights.size(); ++reversed) {
            SCOPED_TRACE(testing::Message() << name << ", reversed " << reversed);
            std::vector<std::vector<detail::loop_side>> sides;
            for (double const height : heights) {
                // The funnel loses 0.6 / 0.8 = 0.75 of its radius per unit of height, so its ring
                // at 0.5 has radius 1.625; it closes at about 2.67.
                double const radius = &ground == &funnel ? 2.0 - 0.75 * height : 2.0;
                sides.push_back({{make_circle({0, 0, height}, up, {radius, 0, 0}), height != heights[0]}});
            }
            FACE* const face = make_face(ground, sides);
            // The first ring is made with sense 0 and the others with 1, which puts the material
            // between two of them when the first is the lower one. Listed from above, both have to
            // be turned first, so that the bits of reversed start from a right face here, too.
            if (heights.front() > heights.back())
                for (LOOP* const loop : detail::chain(face->loop())) reverse_loop(loop);
            std::vector<LOOP*> const loops = detail::chain(face->loop());
            for (std::size_t i = 0; i < loops.size(); ++i)
                if (reversed >> i & 1) reverse_loop(loops[i]);
            Ko_FaceRegionHandle const region = new Ko_CylindricalFaceRegion(face);
            ASSERT_EQ(region->classifyLoops(), canBeSorted);
            if (!canBeSorted) continue;
            Ko_FaceBndry const& root = region->getRoot()->boundary;
            EXPECT_EQ(root.first.needsReversal, (reversed & 1) != 0);
            EXPECT_EQ(root.second.needsReversal, (reversed & 2) != 0);
            // Two rings make a bad face even when both run rightly, while the cone with its one
            // ring is bad only when that is reversed.
            EXPECT_EQ(region->isBadFace(), heights.size() == 2 || reversed);
        }
}

TEST(FaceRegion, AHoleInABandIsInsideIt) {
    FACE* const face = make_squares(tube, {{0.2, 0.1, 0.4, true}});
    std::vector<LOOP*> loops{detail::make_loop({{make_circle({0, 0, 0}, up, {2, 0, 0}), 0}}), face->loop(),
                             detail::make_loop({{make_circle({0, 0, 2}, up, {2, 0, 0}), 1}})};
    // The loops go in as lower ring, hole, upper ring. The rings are to become the two boundaries
    // of the root, so the hole is expected as its child and not beside it.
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
    FACE* const face = make_squares(ball, {{0, 0, 0.2}, {0.5, 0, 0.5}, {0.6, 0.1, 0.2, true}});
    Ko_FaceRegionHandle const region = new Ko_SphericalFaceRegion(face);
    ASSERT_TRUE(region->classifyLoops());
    Node* const second = region->getRoot()->next;
    // The node leaves the list before it goes to the other region, and its child goes with it. Two
    // peripheries on one face would be bad; parted, each region has one, and both are good.
    region->getRoot()->next = nullptr;
    FACE* const other = make_squares(ball, {});
    Ko_FaceRegionHandle const part = region->subset(second, other);
    EXPECT_EQ(part->getFace(), other);
    EXPECT_EQ(part->getSurfaceType(), Gk_SurfaceType3::Sphere);
    EXPECT_FALSE(region->isBadFace() || part->isBadFace());
    Ko_FaceBndry* boundary = nullptr;
    EXPECT_FALSE(region->fetchBoundary(second->boundary.first.loop, boundary, nullptr));
    EXPECT_TRUE(part->fetchBoundary(second->child->boundary.first.loop, boundary, nullptr));
}

TEST(SelectIsoLine, RunsThroughTheWidestGapBetweenVertices) {
    double constexpr pi = std::numbers::pi;
    // The line lies in the middle of the widest gap between neighbouring vertices, at a value of u
    // when it runs along v, and of v otherwise. In the second case u has 0, 2, 3.5 and 4, so the
    // gap from 0 to 2 gives 1. Over the seam the gap in v is 5.7 to 7.5, and its middle 6.6 comes
    // back less a full turn.
    struct {
        char const* name;
        surface const& ground;
        std::vector<uv_square> squares;
        bool flip, alongV;
        double at;
    } const cases[] = {
        {"as broad as high", flat, {{0, 0, 4}, {1, 1, 1}}, false, false, 3.0},
        {"the other way", flat, {{0, 0, 4}, {2, 1, 1.5}}, true, true, 1.0},
        {"round a cylinder", tube, {{0, 1, 2}, {0.5, 1.2, 0.3}}, false, false, 2.25},
        {"over its seam", tube, {{0, 5.5, 2}, {0.5, 5.6, 0.1}}, false, false, 6.6 - 2 * pi},
        {"ball", ball, {{0, 0, 1}}, false, false, 0.5},
    };
    for (auto const& [name, ground, squares, flip, alongV, at] : cases) {
        SCOPED_TRACE(name);
        VORNDynamicArray<LOOP*> loops;
        for (LOOP* const loop : detail::chain(make_squares(ground, squares)->loop())) loops.add(loop);
        // Starts as the opposite of what is expected, so that an answer that isn't written shows.
        bool isAlongV = !alongV;
        QEBpar_pos const found = Ko_SelectIsoLine(loops).selectParam(isAlongV, flip);
        EXPECT_EQ(isAlongV, alongV);
        EXPECT_NEAR(found.u, at, 1e-9);
        EXPECT_EQ(found.u, found.v);
    }
}

// A torus closes both ways: the line leads across the ring, to the other one of its band.
TEST(SelectIsoLine, CrossesRings) {
    for (bool const alongV : {true, false}) {
        EDGE* const ring =
            alongV ? make_circle({0, 0, 2}, up, {5, 0, 0}) : make_circle({5, 0, 0}, QEBunit_vector(0, 1, 0), {2, 0, 0});
        LOOP* const loop = make_face(tyre, {{{ring, 0}}})->loop();
        // One circle runs round the axis on top of the ring, the other round its tube. A line
        // along v crosses a loop that turns in u, so the two answers must agree.
        bool const turnsInU = ps_polygon(loop).turns_u();
        bool isAlongV = !turnsInU;
        Ko_SelectIsoLine(VORNDynamicArray<LOOP*>(1, loop)).selectParam(isAlongV, false);
        EXPECT_EQ(isAlongV, turnsInU);
    }
}

} // namespace
