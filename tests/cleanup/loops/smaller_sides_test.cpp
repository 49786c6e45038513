#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "cleanup/loops/ko_settlesenses.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/grounds.h"
#include "tests/support/shaping.h"
#include "tests/support/structure.h"

namespace {

// Of faces that are told any way, the smaller side is meant. But a source that ends a ball at one circle says which,
// and of two nearly equal sides the one that was told is the better guess.
TEST(SmallerSides, AreTakenOfBallsUnlessTheyAreToldOtherwise) {
    struct {
        char const* name;
        double below; // the middle lies its rim
        bool isCut, stays;
    } const cases[] = {
        {"one circle", 1.0, false, true}, {"two arcs", 1.0, true, false}, {"nearly half", 0.1, true, true}};
    for (auto const& [name, below, isCut, stays] : cases) {
        SCOPED_TRACE(name);
        double const whole = 16 * std::numbers::pi, larger = whole * (2 + below) / 4;
        EDGE* const rim = make_circle({0, 0, -below}, up, {std::sqrt(4 - below * below), 0, 0});
        BODY* const body = make_body({make_face(ball, {{{rim, 0}}})});
        if (isCut) make_cut(rim);
        FACE* const face = first_face(body);
        if (areaOf(face) < 0.5 * whole) reverse_loops(face);
        ASSERT_NEAR(areaOf(face), larger, 1e-3);
        ko_settle_senses(list_of({face}), true);
        EXPECT_NEAR(areaOf(face), stays ? larger : whole - larger, 1e-3);
    }
}

TEST(SmallerSides, ABendIsOneOfItsRing) {
    QEBpar_box const part(QEBinterval(0, 2 * std::numbers::pi), QEBinterval(0, 1));
    FACE* const bend = make_seamless(first_face(make_sheet(tyre, part)));
    double const area = areaOf(bend);
    reverse_loops(bend);
    ASSERT_GT(areaOf(bend), 2 * area);
    ko_settle_senses(list_of({bend}), true);
    EXPECT_NEAR(areaOf(bend), area, 1e-3);
}

} // namespace
