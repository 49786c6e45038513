/*
 * Draws loops in the parameters of a surface and checks three things that work on them: how two
 * loops lie to each other, the curves lent to edges meanwhile, and the line picked to cross the
 * loops. Drawing them by parameters lets the same shapes be laid on several grounds and over their
 * seams. Since edges get other curves for a while, some tests compare the face's text as well as
 * the answer. Where a direction comes back through a flag, most tests set it to the wrong value
 * first, so that a flag left alone is noticed.
 */
#include <gtest/gtest.h>

#include <memory>
#include <numbers>

#include "cleanup/loops/ko_selectisoline.h"
#include "cleanup/loops/lent_curves.h"
#include "for_siblings/ko_loopcontainment.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/cleanup/loops/outlines.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/grounds.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/shaping.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/stray_geometry.h"

namespace {

// Wherever the loops lie, also across a seam, and whichever way they run.
TEST(LoopContainment, TellsWhichLoopIsInside) {
    // The largest square is 1.5 wide, so at v = 5.5 it reaches 7.0 and crosses the seam of a
    // ground that closes at 2 pi = 6.28.
    for (auto const& [name, ground] : grounds)
        for (double const v : {-0.7, 0.1, 2.5, 5.5})
            for (int holes = 0; holes < 8; ++holes) {
                SCOPED_TRACE(testing::Message() << name << " at " << v << ", reversed " << holes);
                // The bits of holes choose which of the three loops run backwards, so 0 to 7
                // covers all combinations. In u the squares take up -1 to 0.5, -0.6 to -0.3 and
                // -0.2 to 0: the two small ones lie in the first and clear of each other.
                FACE* const face = make_squares(ground, {{-1, v, 1.5, (holes & 1) != 0},
                                                         {-0.6, v + 0.2, 0.3, (holes & 2) != 0},
                                                         {-0.2, v + 0.7, 0.2, (holes & 4) != 0}});
                std::vector<LOOP*> const loops = detail::chain(face->loop());
                auto const relation = [&](int a, int b) {
                    return Ko_PeripheryOrHoleLoopContainment(loops[a], loops[b]).classify();
                };
                // The answer follows the order of the arguments, which is why the next line asks
                // with the larger loop second.
                EXPECT_EQ(relation(0, 1), Ko_LoopContainment::SecondInFirst);
                EXPECT_EQ(relation(2, 0), Ko_LoopContainment::FirstInSecond);
                EXPECT_EQ(relation(1, 2), Ko_LoopContainment::Apart);
            }
}

// A square over the side of a larger one, as rounded numbers or a wrong place leave it, with edges beside the surface.
// The question gives each edge a curve for a while; whatever happens, the face keeps its own.
TEST(LoopContainment, TellsLoopsThatMeetByWhatTheyShare) {
    // Up to 4 % outside still counts as inside, and from 96 % on as apart. In between, at 20 % and
    // 80 %, no answer is given.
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
                // The larger square ends at u = 0. With a share of 0.2 the smaller one goes from
                // -0.24 to 0.06, so 0.06 of its 0.3 lie outside.
                FACE* const face = make_squares(ground, {{-1, v, 1}, {-0.3 + 0.3 * share, v + 0.2, 0.3, true}});
                std::vector<LOOP*> const loops = detail::chain(face->loop());
                // Each curve is moved by about 0.009 and no longer lies on the surface. The text
                // is taken afterwards, as these moved curves are the ones the face has to keep.
                for (LOOP* const loop : loops)
                    for (COEDGE const* const side : detail::ring(loop)) move_curve(side->edge(), {0.004, 0.006, 0.005});
                std::string const text = text_of(face);
                Ko_PeripheryOrHoleLoopContainment const question(loops[0], loops[1]);
                kernel_test_plan plan;
                EXPECT_EQ(question.classify(), answer);
                EXPECT_EQ(text_of(face), text);
                // The undisturbed run tells how many calls there are to fail. Every 29th is tried,
                // the 1st, the 30th and so on, which spreads the failures over the whole run
                // without repeating it for each call.
                int const calls = plan.calls("EDGE::param_range");
                for (int nth = 1; nth <= calls; nth += 29) {
                    plan.fail("EDGE::param_range", 1, nth, failure::raised);
                    // The answer doesn't matter now, but the failure must not get out of classify,
                    // as an exception would end the test.
                    question.classify();
                    // Stops at the first difference, because later rounds would start from a face
                    // that is already spoilt.
                    ASSERT_EQ(text_of(face), text);
                }
            }
}

// Lines across them have to agree, and a loop that winds past the first ones needs more of them.
TEST(LoopContainment, TellsLoopsThatCrossByLinesAcrossThem) {
    using Outline = std::vector<QEBpar_pos>;
    // The percentages tell how much of the second loop's area lies in the first. They don't settle
    // the answer by themselves: 1 % is undecided here, 0.3 % is apart. In the case that reaches
    // over the border in a corner, 0.275 * 0.1355 = 0.037 of 1.118 lie outside, about 3 %, and it
    // still counts as inside.
    struct {
        surface const& ground;
        // Corners aren't brought back into one turn. On the ball the second loop climbs to v =
        // 6.49, which is 0.21 after a full turn, and there it meets the first one, which covers
        // -0.52 to 1.89.
        Outline first, second;
        Ko_LoopContainment::Containment answer;
    } const cases[] = {
        {tube, // 14 % of the second one lie in the first
         {{-0.1, 4.06}, {1.9, 4.06}, {1.9, 4.42}, {0.4, 4.42}, {0.4, 5.14}, {1.9, 5.14}, {1.9, 5.5}, {-0.1, 5.5}},
         {{1.46, 3.8}, {1.8, 3.8}, {1.8, 4.06}, {1.545, 4.06}, {1.545, 4.58}, {1.8, 4.58}, {1.8, 4.84}, {1.46, 4.84}},
         Ko_LoopContainment::Undecided},
        {tube, // 4 %
         {{-0.92, 2.06},
          {0.12, 2.06},
          {0.12, 2.51},
          {-0.66, 2.51},
          {-0.66, 3.41},
          {0.12, 3.41},
          {0.12, 3.86},
          {-0.92, 3.86}},
         {{-1.3, 2.9},
          {-0.9, 2.9},
          {-0.9, 3.105},
          {-1.2, 3.105},
          {-1.2, 3.515},
          {-0.9, 3.515},
          {-0.9, 3.72},
          {-1.3, 3.72}},
         Ko_LoopContainment::Undecided},
        {tube, // 1 %, which a corner has
         {{-0.52, 1.38}, {1.36, 1.38}, {1.36, 2.2}, {-0.52, 2.2}},
         {{1.244, 0.9028}, {2.664, 0.9028}, {2.664, 1.4628}, {1.244, 1.4628}},
         Ko_LoopContainment::Undecided},
        {flat, // 6 %
         {{-0.24, 4.76}, {0.08, 5.2}, {-0.24, 5.64}, {-0.56, 5.2}},
         {{-0.636, 4.7428}, {-0.216, 4.8228}, {-0.496, 4.9828}},
         Ko_LoopContainment::Undecided},
        {flat, // 0.3 %
         {{0.66, -0.28}, {1.42, 0.32}, {0.66, 0.92}, {-0.1, 0.32}},
         {{0.76, -0.88}, {1, -0.62}, {0.84, -0.1}},
         Ko_LoopContainment::Apart},
        {flat, // 0.2 %, and the lines miss one of them
         {{-0.02, 3.58},
          {1.16, 3.58},
          {1.16, 4.025},
          {0.275, 4.025},
          {0.275, 4.915},
          {1.16, 4.915},
          {1.16, 5.36},
          {-0.02, 5.36}},
         {{-0.07, 5.22}, {0.36, 5.92}, {-0.07, 6.62}, {-0.5, 5.92}},
         Ko_LoopContainment::Apart},
        {flat, // one line shows that they cross, the other one that they don't
         {{0.2, -0.11}, {3.08, -0.11}, {3.08, 4.17}, {0.2, 4.17}},
         {{1.92, 3.519}, {3.16, 3.519}, {3.16, 3.869}, {2.54, 3.869}, {2.54, 4.219}, {1.92, 4.219}},
         Ko_LoopContainment::Undecided},
        {flat, // it reaches over the border in a corner
         {{-0.4, -1.02}, {1.45, -1.02}, {1.45, 3.74}, {-0.4, 3.74}},
         {{0.85, 1.1655}, {1.4, 1.1655}, {1.4, 2.5205}, {1.125, 2.5205}, {1.125, 3.8755}, {0.85, 3.8755}},
         Ko_LoopContainment::SecondInFirst},
        {tyre, // together they go all round it
         {{-0.89, 3.04}, {3.04, 3.04}, {3.04, 6.56}, {-0.89, 6.56}},
         {{0.3808, 6.52}, {3.1508, 6.52}, {3.1508, 8.95}, {0.3808, 8.95}},
         Ko_LoopContainment::Apart},
        {ball, // so do these
         {{0, -0.52}, {0.69, -0.52}, {0.69, 1.89}, {0.345, 1.89}, {0.345, 4.3}, {0, 4.3}},
         {{0.49, 1.94}, {0.93, 1.94}, {0.93, 4.215}, {0.71, 4.215}, {0.71, 6.49}, {0.49, 6.49}},
         Ko_LoopContainment::Undecided},
        {ball, // beside a pole
         {{-1.48, 4.81}, {-0.98, 4.81}, {-0.98, 7.72}, {-1.23, 7.72}, {-1.23, 10.63}, {-1.48, 10.63}},
         {{-1.06, 7.36}, {-0.67, 7.36}, {-0.67, 9.37}, {-0.865, 9.37}, {-0.865, 11.38}, {-1.06, 11.38}},
         Ko_LoopContainment::Apart},
        {flat, // a hair lies outside, and a line leads through a corner
         {{-1, -1}, {0.23, -2}, {0.9999, -1}, {0.9999, 2}, {-1, 2}},
         {{0, 0}, {1, 0}, {1, 1}, {0, 1}},
         Ko_LoopContainment::SecondInFirst},
    };
    for (auto const& [ground, first, second, answer] : cases) {
        // The first u differs from case to case, so it can serve as a name.
        SCOPED_TRACE(testing::Message() << "from " << first[0].u);
        FACE* const face = make_outlines(ground, {first, second});
        EXPECT_EQ(Ko_PeripheryOrHoleLoopContainment(face->loop(), face->loop()->next()).classify(), answer);
    }
}

// Lines along the tube's rims cross its seam alone, which bounds nothing.
TEST(LoopContainment, AHoleMayReachOverTheRimOfATube) {
    // A full turn, so the sheet meets itself along a seam, and that seam is part of the outer
    // loop.
    QEBpar_box const whole(QEBinterval(0, 3), QEBinterval(0, 2 * std::numbers::pi));
    FACE* const face = first_face(make_sheet(tube, whole));
    // The square starts at u = -0.01 and is 1 wide, so 1 % of it hangs over the rim at u = 0. From
    // v = 2 to 3 it keeps clear of the seam.
    make_joined(face, make_squares(tube, {{-0.01, 2, 1, true}}));
    EXPECT_EQ(Ko_PeripheryOrHoleLoopContainment(face->loop(), face->loop()->next()).classify(),
              Ko_LoopContainment::SecondInFirst);
}

// The map holds the loan: it remembers which edges have been served, and its end gives them their
// own curves back.
TEST(ReplaceBySurfInt, LendsEachEdgeOneCurve) {
    FACE* const face = make_squares(tube, {{0, 0, 1}});
    std::string const text = text_of(face);
    EDGE* const edge = face->loop()->start()->edge();
    CURVE* const own = edge->geometry();
    QEBinterval const range = edge->param_range();
    QEBposition const middle = edge->middle_position();
    {
        // Lives in a block of its own, so that the checks behind it see the edge after the return.
        Ko_ReplaceBySurfInt::EdgeMap lent;
        Ko_ReplaceBySurfInt(edge, tube, lent);
        CURVE* const other = edge->geometry();
        EXPECT_NE(other, own);
        // Asked again for the same edge, it must keep the curve already lent. Lending twice could
        // make the lent curve pass for the edge's own.
        Ko_ReplaceBySurfInt(edge, tube, lent);
        EXPECT_EQ(edge->geometry(), other);
        EXPECT_EQ(lent.GetCount(), 1);
        // The other curve has to be as good as the old one for whoever reads the edge meanwhile:
        // the same range, and the same point in its middle.
        EXPECT_TRUE(edge->param_range() == range);
        EXPECT_NEAR(edge->middle_position().distance_to_point(middle), 0, 1e-6);
    }
    // The very same object, not an equal copy.
    EXPECT_EQ(edge->geometry(), own);
    EXPECT_EQ(text_of(face), text);
}

// The vertices of all loops are sorted by the parameter that stays fixed on the line, and the line
// goes through the middle of the widest gap. In the first case they lie at 0, 1, 2 and 4, so it
// runs at 3.
TEST(SelectIsoLine, RunsThroughTheWidestGapBetweenVertices) {
    double constexpr pi = std::numbers::pi;
    struct {
        char const* name;
        surface const& ground;
        std::vector<uv_square> squares;
        // Along v means that u stays fixed. A square as broad as high gets a line with v fixed,
        // and flip asks for the other direction: in the second case u has 0, 2, 3.5 and 4, and the
        // middle of the first gap is 1.
        bool flip, alongV;
        // Brought back into one turn: over the seam the widest gap goes from 6.2 to 7.4, its
        // middle is 6.8, and a turn less makes 0.52.
        double at;
    } const cases[] = {
        {"as broad as high", flat, {{0, 0, 4}, {1, 1, 1}}, false, false, 3.0},
        {"the other way", flat, {{0, 0, 4}, {2, 1, 1.5}}, true, true, 1.0},
        {"round a cylinder", tube, {{0, 1, 2}, {0.5, 1.2, 0.3}}, false, false, 2.25},
        {"over its seam", tube, {{0, 5, 2.4}, {0.5, 5.2, 1}}, false, false, 6.8 - 2 * pi},
        {"ring, over its seam", tyre, {{5, 0, 2.4}, {5.2, 0.5, 1}}, false, true, 6.8 - 2 * pi},
        {"ball", ball, {{0, 0, 1}}, false, false, 0.5},
    };
    for (auto const& [name, ground, squares, flip, alongV, at] : cases) {
        SCOPED_TRACE(name);
        VORNDynamicArray<LOOP*> loops;
        for (LOOP* const loop : detail::chain(make_squares(ground, squares)->loop())) loops.add(loop);
        bool isAlongV = !alongV;
        QEBpar_pos const found = Ko_SelectIsoLine(loops).selectParam(isAlongV, flip);
        EXPECT_EQ(isAlongV, alongV);
        EXPECT_NEAR(found.u, at, 1e-9);
        // Both parameters carry the one value, and the flag tells which of them is meant.
        EXPECT_EQ(found.u, found.v);
    }
}

// A circle has one, at (3, 0).
TEST(SelectIsoLine, OnlyVerticesCount) {
    FACE* const disc = make_face(flat, {{{make_circle({0, 0, 0}, up, {3, 0, 0}), 0}}});
    Ko_SelectIsoLine const select(VORNDynamicArray<LOOP*>(1, disc->loop()));
    for (bool const flip : {false, true}) {
        bool isAlongV = false;
        double const at = select.selectParam(isAlongV, flip).u;
        // The ends of the loop's extent, -3 and 3, bound the gaps as well. In u the vertex lies at
        // the end 3, which leaves one gap with its middle at 0. In v it lies at 0 between two
        // equal gaps, and the lower one gives -1.5.
        EXPECT_NEAR(at, isAlongV ? 0 : -1.5, 1e-9);
    }
}

// Where a surface comes to a point, the line leads there, else across the loop's longer side.
TEST(SelectIsoLine, FollowsPolesAndSides) {
    QEBpar_box const eighth(QEBinterval(0, std::numbers::pi / 2), QEBinterval(0, 1));
    surface const& whole = *first_face(ofSplines(make_sheet(ball, eighth)))->geometry()->equation();
    // The piece ends at the ball's pole. The square drawn on it is as broad as high, so its sides
    // don't decide, and the pole does.
    std::unique_ptr<surface> const pointed(whole.subset(eighth));
    struct {
        char const* name;
        FACE* face;
        bool alongV;
    } const cases[] = {{"pointed", make_squares(*pointed, {{0.2, 0.2, 0.3}}), true},
                       {"broad", make_outlines(flat, {{{0, 0}, {4, 0}, {4, 1}, {0, 1}}}), true},
                       {"high", make_outlines(flat, {{{0, 0}, {1, 0}, {1, 4}, {0, 4}}}), false}};
    for (auto const& [name, face, alongV] : cases) {
        bool isAlongV = !alongV;
        Ko_SelectIsoLine(VORNDynamicArray<LOOP*>(1, face->loop())).selectParam(isAlongV, false);
        EXPECT_EQ(isAlongV, alongV) << name;
    }
}

// A torus closes both ways: the line leads across the ring, to the other one of its band.
TEST(SelectIsoLine, CrossesRings) {
    for (bool const alongV : {true, false}) {
        // The flag picks the ring here: the circle of radius 5 along the top of the torus, or the
        // one of radius 2 round its tube.
        EDGE* const ring =
            alongV ? make_circle({0, 0, 2}, up, {5, 0, 0}) : make_circle({5, 0, 0}, QEBunit_vector(0, 1, 0), {2, 0, 0});
        LOOP* const loop = make_face(tyre, {{{ring, 0}}})->loop();
        // Which parameter the ring turns in is asked of its polygon. A ring that turns in u is
        // crossed by a line along v, with u fixed.
        bool const turnsInU = ps_polygon(loop).turns_u();
        bool isAlongV = !turnsInU;
        Ko_SelectIsoLine(VORNDynamicArray<LOOP*>(1, loop)).selectParam(isAlongV, false);
        EXPECT_EQ(isAlongV, turnsInU);
    }
}

} // namespace
