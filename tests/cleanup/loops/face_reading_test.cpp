#include "cleanup/loops/ko_facereading.h"

#include <gtest/gtest.h>

#include <memory>
#include <numbers>

#include "platform/kernel/modelling/links.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/grounds.h"
#include "tests/support/shaping.h"

namespace {

// Where a face is still to be split, loops that lie in each other tell, but not on a ball: there the rest of it may be
// meant.
TEST(FaceReading, TellsWhichLoopsAreOdd) {
    struct {
        char const* name;
        surface const& ground;
        std::vector<uv_square> squares;
        std::vector<bool> areOdd;
        bool isSound;
    } const cases[] = {
        {"side by side, one a hole", flat, {{0, 0, 1}, {1.2, 0, 1, true}}, {false, false}, false},
        {"island, its hole told as a border",
         flat,
         {{-1, 0, 2}, {-0.8, 0.2, 1.2}, {-0.6, 0.4, 0.4}},
         {false, true, false},
         false},
        {"the same on a ball", ball, {{-1, 0, 2}, {-0.8, 0.2, 1.2}, {-0.6, 0.4, 0.4}}, {false, false, false}, false},
        {"a ball with two holes", ball, {{-1, 0, 0.5, true}, {0, 0, 0.5}}, {false, true}, true},
    };
    for (auto const& [name, ground, squares, areOdd, isSound] : cases) {
        SCOPED_TRACE(name);
        FACE* const face = make_squares(ground, squares);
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
    FACE* const face = make_face(tyre, {{{slit, 0}, {slit, 1}}});
    EXPECT_FALSE(Ko_FaceReading(face, detail::chain(face->loop())).isOpen);
}

// The outer half of a ring has more area than the inner one.
TEST(FaceReading, HalfARingIsHalfOfItOnEitherSide) {
    double constexpr pi = std::numbers::pi;
    for (double const from : {-0.5 * pi, 0.5 * pi}) {
        QEBpar_box const half(QEBinterval(0, 2 * pi), QEBinterval(from, from + pi));
        FACE* const band = make_seamless(first_face(make_sheet(tyre, half)));
        EXPECT_NEAR(ko_part_shown(band), 0.5, 1e-6);
    }
    FACE* const patch = make_squares(tyre, {{-0.5, 0, 1}});
    EXPECT_NEAR(ko_part_shown(patch), areaOf(patch) / (40 * pi * pi), 1e-3);
}

} // namespace
