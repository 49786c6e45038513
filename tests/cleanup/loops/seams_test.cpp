/*
 * Checks where ko_add_seams may change a face. The two rims of a sound band become one loop, and a
 * part of a ball that reaches over the seam of its surface becomes two faces; other borders have
 * to stay as they are.
 */
#include "cleanup/loops/ko_seams.h"

#include <gtest/gtest.h>

#include <numbers>

#include "model/ko_bodytag.h"
#include "platform/kernel/modelling/links.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/grounds.h"
#include "tests/support/shaping.h"

namespace {

// A full turn of the tube without its seam, so its two rims are separate loops.
FACE* band() {
    QEBpar_box const whole(QEBinterval(0, 3), QEBinterval(0, 2 * std::numbers::pi));
    return make_seamless(first_face(make_sheet(tube, whole)));
}

TEST(Seams, OnlySoundBandsGetOne) {
    FACE *const drilled = make_joined(band(), make_squares(tube, {{1, 2, 1, true}})), *const turned = band();
    LOOP* const hole = detail::chain(drilled->loop()).back();
    // A positive area means counterclockwise; a hole has to run the other way.
    if (ps_polygon(hole).signed_area() > 0.0) reverse_loop(hole);
    reverse_loop(turned->loop());
    // The number is that of the loops afterwards: the drilled band goes from three to two, as its
    // rims join and the hole stays.
    struct {
        char const* name;
        FACE* face;
        std::size_t loops;
    } const cases[] = {
        {"band", band(), 1},
        {"drilled", drilled, 2},
        {"one end turned", turned, 2},
        {"patch with a hole", make_squares(tube, {{0, 0, 2}, {0.5, 0.5, 1, true}}), 2},
        {"part of a ball, with a hole over its border", make_squares(ball, {{0, 2.9, 0.6}, {0.3, 3.2, 0.6, true}}), 2}};
    for (auto const& [name, face, loops] : cases) {
        SCOPED_TRACE(name);
        // The bands come from a sheet and already lie in a body, which must be used again. Patches
        // may still need one.
        BODY* const body = face->shell() ? face->shell()->lump()->body() : make_body({face});
        std::string const flaws = flawsOf(body);
        ko_add_seams(Ko_BodyTag::of(body));
        EXPECT_EQ(detail::chain(face->loop()).size(), loops);
        // Compared with the flaws from before, as a case may have had some from the start.
        EXPECT_EQ(flawsOf(body), flaws);
    }
}

// A cut so near to its side would leave the rest of the ball.
TEST(Seams, APartThatBeginsBesideTheSeamOfItsBallStays) {
    double constexpr pi = std::numbers::pi;
    // The part reaches just 1e-5 beyond the seam at pi, so a cut there would split off a sliver.
    BODY* const body = make_sheet(ball, QEBpar_box(QEBinterval(-0.5, pi / 2), QEBinterval(pi - 1e-5, pi + 1)));
    std::string const told = text_of(body);
    ko_add_seams(Ko_BodyTag::of(body));
    EXPECT_TRUE(text_of(body) == told);
}

// Where its surface begins anew.
TEST(Seams, PartsOfABallAreDividedThere) {
    // Both lie within 0.27 of a seam, at -pi or pi, so the patch reaches across it.
    for (double const at : {-3.4, 2.9}) {
        BODY* const body = make_body({make_squares(ball, {{0, at, 0.6}})});
        double const area = areaOf(body);
        ko_add_seams(Ko_BodyTag::of(body));
        EXPECT_EQ(facesOf(body).size(), 2u);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-6);
    }
}

} // namespace
