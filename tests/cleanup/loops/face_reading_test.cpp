/*
 * Checks what Ko_FaceReading and ko_part_shown find out about a face. Faces are put together from
 * squares, rings and sheets, some with loops that contradict each other, and then read. A reading
 * takes the face and the chain of its loops, and answers with one flag for each loop in that
 * order, and with whether the face is sound and whether it is open.
 */
#include "cleanup/loops/ko_facereading.h"

#include <gtest/gtest.h>

#include <memory>
#include <numbers>

#include "platform/kernel/modelling/links.h"
#include "tests/cleanup/loops/outlines.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/grounds.h"
#include "tests/support/shaping.h"

namespace {

double constexpr turn = 2 * std::numbers::pi;

FACE* pipe() { return first_face(make_sheet(tube, QEBpar_box(QEBinterval(-9, 9), QEBinterval(0, turn)))); }

FACE* pipeWithRings(int count) {
    std::vector<std::vector<detail::loop_side>> rings;
    // Neighbouring rings run in opposite directions, as i % 2 gives the sense.
    for (int i = 0; i < count; ++i) rings.push_back({{make_circle({0, 0, double(i)}, up, {2, 0, 0}), i % 2}});
    return make_face(tube, rings);
}

// Where a face is still to be split, loops that lie in each other tell, but not on a ball: there the rest of it may be
// meant. Nobody can split one whose loops cross.
TEST(FaceReading, TellsWhichLoopsAreOdd) {
    std::vector<uv_square> const drilledIsland{{0, 1, 2, true}, {0.5, 1.5, 1}};
    // Odd and sound are separate answers: the ball with two holes has an odd loop and is sound,
    // the squares side by side have none and are not. In the plane, squares of size 2, 1.2 and 0.4
    // lie in each other and run the same way; the middle one ought to run as a hole, so it is the
    // odd one.
    struct {
        char const* name;
        FACE* face;
        std::vector<bool> areOdd;
        bool isSound;
    } const cases[] = {
        {"side by side, one a hole", make_squares(flat, {{0, 0, 1}, {1.2, 0, 1, true}}), {false, false}, false},
        {"island, its hole told as a border",
         make_squares(flat, {{-1, 0, 2}, {-0.8, 0.2, 1.2}, {-0.6, 0.4, 0.4}}),
         {false, true, false},
         false},
        {"the same on a ball",
         make_squares(ball, {{-1, 0, 2}, {-0.8, 0.2, 1.2}, {-0.6, 0.4, 0.4}}),
         {false, false, false},
         false},
        {"the same on a pipe",
         make_joined(pipe(), make_squares(tube, {{0, 1, 2}, {0.5, 1.5, 1}})),
         {false, false, true},
         false},
        {"island on a band",
         make_joined(make_seamless(pipe()), make_squares(tube, drilledIsland)),
         {false, false, false, false},
         false},
        {"island on a ring",
         make_joined(first_face(make_torus({0, 0, 0}, up, 5, 2)), make_squares(tyre, drilledIsland)),
         {false, false, false},
         false},
        {"a ball with two holes", make_squares(ball, {{-1, 0, 0.5, true}, {0, 0, 0.5}}), {false, true}, true},
        {"a ball with two that cross",
         make_outlines(ball,
                       {{{0, 0}, {1, 0}, {1, 0.2}, {0, 0.2}}, {{0.4, -0.4}, {0.6, -0.4}, {0.6, 0.6}, {0.4, 0.6}}}),
         {false, false},
         false},
        {"a pipe with 30 ends", pipeWithRings(30), std::vector<bool>(30), false},
    };
    for (auto const& [name, face, areOdd, isSound] : cases) {
        SCOPED_TRACE(name);
        Ko_FaceReading const reading(face, detail::chain(face->loop()));
        EXPECT_EQ(reading.isOdd, areOdd);
        EXPECT_EQ(reading.isSound, isSound);
        EXPECT_FALSE(reading.isOpen);
    }
}

TEST(FaceReading, ASlitBoundsNeitherSide) {
    std::unique_ptr<curve> const line(tyre.u_param_line(1.0));
    EDGE* const slit =
        new EDGE(vertex_at(tyre.eval_position({0, 1})), vertex_at(tyre.eval_position({1, 1})), make_curve(*line), 0);
    // The loop goes along the edge and back again, so it closes without enclosing anything.
    FACE* const face = make_face(tyre, {{{slit, 0}, {slit, 1}}});
    EXPECT_FALSE(Ko_FaceReading(face, detail::chain(face->loop())).isOpen);
}

// The outer half of a ring has more area than the inner one.
TEST(FaceReading, HalfARingIsHalfOfItOnEitherSide) {
    double constexpr pi = std::numbers::pi;
    // A ring with radii 5 and 2 has an area of 40 pi^2, about 0.63 of it in the outer half and
    // 0.37 in the inner one. Both bands must still count as 0.5, while the small patch below is
    // held against its share of the area.
    for (double const from : {-0.5 * pi, 0.5 * pi}) {
        QEBpar_box const half(QEBinterval(0, 2 * pi), QEBinterval(from, from + pi));
        FACE* const band = make_seamless(first_face(make_sheet(tyre, half)));
        EXPECT_NEAR(ko_part_shown(band), 0.5, 1e-6);
    }
    FACE* const patch = make_squares(tyre, {{-0.5, 0, 1}});
    EXPECT_NEAR(ko_part_shown(patch), areaOf(patch) / (40 * pi * pi), 1e-3);
}

} // namespace
