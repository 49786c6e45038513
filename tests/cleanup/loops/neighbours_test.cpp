/*
 * Spoils the senses of faces, loops and whole skins in small bodies, runs the steps that judge or
 * mend them, and looks at what has become of the body. Most tests compare text_of before and
 * after, so the moment at which the text is taken matters: before the damage it is the state that
 * has to come back, after it the state that has to stay. The helpers that take a body change it in
 * place and hand the same pointer back, so that calls can be nested in a table of cases.
 */
#include "cleanup/loops/ko_neighbours.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "cleanup/body_cleanup.h"
#include "cleanup/loops/ko_settlesenses.h"
#include "model/ko_bodytag.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/cleanup/loops/outlines.h"
#include "tests/cleanup/loops/settle.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/grounds.h"
#include "tests/support/shaping.h"

namespace {

// All in one shell.
BODY* together(std::vector<BODY*> const& bodies) {
    SHELL* const shell = first_face(bodies.front())->shell();
    // The first body's faces are in the shell already. The others lose theirs to it, so from here
    // on they are empty hulls and the first one stands for all.
    for (std::size_t i = 1; i < bodies.size(); ++i)
        for (FACE* const face : facesOf(bodies[i])) {
            detail::detach_face(face);
            detail::attach_face(shell, face);
        }
    return bodies.front();
}

BODY* insideOut(BODY* body) {
    api_reverse_body(body);
    return body;
}

BODY* cubeAt(double low, double high) { return make_block({low, low, low}, {high, high, high}); }

// Takes off whichever face comes first. The four edges round the gap are left with one face each.
BODY* withoutLid(BODY* block) {
    detail::detach_face(first_face(block));
    return block;
}

// Two unit cubes side by side that share the wall at x = 1, which is listed last. Each of the
// wall's four edges has three faces: 1-4, for instance, belongs to both floors and to the wall.
BODY* withAWallInside() {
    return make_polyhedron({{0, 0, 0},
                            {1, 0, 0},
                            {2, 0, 0},
                            {2, 1, 0},
                            {1, 1, 0},
                            {0, 1, 0},
                            {0, 0, 1},
                            {1, 0, 1},
                            {2, 0, 1},
                            {2, 1, 1},
                            {1, 1, 1},
                            {0, 1, 1}},
                           {{0, 5, 4, 1},
                            {1, 4, 3, 2},
                            {6, 7, 10, 11},
                            {7, 8, 9, 10},
                            {0, 1, 7, 6},
                            {1, 2, 8, 7},
                            {2, 3, 9, 8},
                            {3, 4, 10, 9},
                            {4, 5, 11, 10},
                            {5, 0, 6, 11},
                            {1, 4, 10, 7}});
}

// The step may turn any face here, as its filter accepts them all, and still has to leave every
// body as it is.
TEST(Neighbours, PiecesThatLookRightStay) {
    // In the first case the skins alternate as they should: 0 to 9 looks outwards, 2 to 7 inwards
    // as its void, 4 to 5 outwards again. The later ones are reversed, but something in each keeps
    // the step from turning it.
    struct {
        char const* name;
        BODY* body;
    } const cases[] = {
        {"a solid in a void", together({cubeAt(0, 9), insideOut(cubeAt(2, 7)), cubeAt(4, 5)})},
        {"a solid in an open box that looks inwards", together({insideOut(withoutLid(cubeAt(0, 9))), cubeAt(4, 5)})},
        {"twice the same", together({cubeAt(0, 1), cubeAt(0, 1)})},
        {"with a wall inside, inside out", insideOut(withAWallInside())},
        {"one with a face without a surface, inside out",
         [] {
             BODY* const body = insideOut(cubeAt(0, 1));
             // The other five faces agree that the cube is inside out, but with this one silent it
             // is left reversed.
             first_face(body)->set_geometry(nullptr);
             return body;
         }()},
        {"one whose faces disagree",
         [] {
             BODY* const body = insideOut(cubeAt(0, 1));
             // Now five faces look inwards and one outwards.
             api_reverse_face(first_face(body));
             return body;
         }()},
    };
    for (auto const& [name, body] : cases) {
        SCOPED_TRACE(name);
        // Taken after the damage, so equal texts mean that nothing was touched.
        std::string const told = text_of(body);
        ko_turn_outwards(body->lump(), [](FACE*) { return true; });
        EXPECT_EQ(text_of(body), told);
    }
}

// Nobody can tell that a void in it is one.
TEST(Neighbours, AnOpenSkinTurnsNoVoid) {
    BODY *const body = withoutLid(cubeAt(0, 9)), *const hollow = insideOut(cubeAt(2, 7));
    SHELL* const inner = hollow->lump()->shell();
    detail::detach(inner);
    // The void becomes a second shell of the box's lump. It had to leave its own lump first, and
    // the box's shell is read before set_parts replaces the list.
    detail::set_parts(body->lump(), {body->lump()->shell(), inner});
    std::string const told = text_of(body);
    ko_turn_cavities(body->lump());
    EXPECT_TRUE(text_of(body) == told);
}

// A ring of partners may be closed with one side in it.
TEST(Neighbours, AnEdgeOfOneFaceHasNoOtherSide) {
    COEDGE* const side = loose_face()->loop()->start();
    // Following the partner now leads back to the same side, which must not be taken for its own
    // neighbour.
    side->set_partner(side);
    EXPECT_EQ(ko_other_side(side), nullptr);
}

// Its tip is an edge without a curve, and closes it.
TEST(Neighbours, ABodyWithATipIsTurnedOutwards) {
    BODY* const body = make_frustum({0, 0, 0}, {0, 0, 5}, 2, 0);
    EDGE* const tip = make_apex_edge(first_face(body));
    // Done before the text is taken, so that the missing curve is part of the sound state and the
    // reversal is all there is to mend.
    tip->set_geometry(nullptr);
    std::string const sound = text_of(body);
    api_reverse_body(body);
    ko_turn_outwards(body->lump(), [](FACE*) { return true; });
    EXPECT_EQ(text_of(body), sound);
}

// From one side it seems inside out, from the other it doesn't: then its volume tells.
TEST(Neighbours, AFaceThatCouldNotBeMendedTurnsNoBody) {
    for (bool const isInsideOut : {false, true})
        for (int i = 0; i < 6; ++i) {
            BODY* const body = cubeAt(0, 1);
            facesOf(body)[i]->set_sense(1);
            // The face with its set sense belongs to the expected state. A reversed body has to be
            // turned back as a whole, that face included, and one that wasn't reversed has to
            // stay.
            std::string const right = text_of(body);
            if (isInsideOut) api_reverse_body(body);
            ko_turn_outwards(body->lump(), [](FACE*) { return true; });
            EXPECT_EQ(text_of(body), right);
        }
}

// A solid that is inside out stays, as long as others are not asked about.
TEST(Neighbours, OneFaceTurnsNoOthers) {
    BODY* const body = insideOut(cubeAt(0, 1));
    std::string const told = text_of(body);
    // This face now looks outwards, unlike its five neighbours. Asked about it alone, the step
    // fits it to them, so the cube ends up inside out throughout, as it was.
    api_reverse_face(first_face(body));
    ko_settle_senses(list_of({first_face(body)}));
    EXPECT_EQ(text_of(body), told);
}

TEST(Neighbours, OnlyAnotherShellMakesACavity) {
    // The small cube comes first, so its face is the one asked about. It does lie within the
    // larger cube, but in the same shell.
    BODY* const body = together({cubeAt(2, 3), cubeAt(0, 9)});
    EXPECT_FALSE(ko_is_cavity(first_face(body)->shell()));
}

// Where three faces meet, none of them is beside another one.
TEST(Neighbours, WallsInsideABodyTellNothing) {
    BODY* const body = withAWallInside();
    std::string const sound = text_of(body);
    for (FACE* const face : facesOf(body)) {
        // The wall comes last and is left out: with three faces at each of its edges, nothing
        // beside it could tell its sense. Each round mends the body again, so the next one starts
        // from a sound state.
        if (face == facesOf(body).back()) break;
        api_reverse_face(face);
        settle(body);
        EXPECT_EQ(text_of(body), sound);
    }
}

// A sheet has nobody beside it: there each step mends what it is for.
TEST(Neighbours, AFaceAloneIsMendedByItself) {
    BODY* const body = make_sheet(flat, QEBpar_box(QEBinterval(0, 2), QEBinterval(0, 1)));
    FACE* const face = first_face(body);
    std::string const sound = text_of(body);
    // A wrong sense and a wrong loop look alike, as in both the loop runs the wrong way round its
    // face. What gets turned depends on the step that is called: the sense here, the loop below.
    face->set_sense(!face->sense());
    Ko_PostProcessUtil(Ko_BodyTag::of(body)).correctFaceSense(face);
    EXPECT_EQ(text_of(body), sound);
    reverse_loop(face->loop());
    Ko_PostProcessUtil(Ko_BodyTag::of(body)).correctLoopSense(face);
    EXPECT_EQ(text_of(body), sound);
}

// A wire may use a face's edge, too.
TEST(Neighbours, AWireIsNoFace) {
    BODY* const body = make_sheet(flat, QEBpar_box(QEBinterval(0, 2), QEBinterval(0, 1)));
    std::vector<COEDGE*> uses;
    for (ENTITY* const edge : edgesOf(body)) {
        // Each edge of the sheet gets a second use, which belongs to the wire. Taken for a
        // neighbouring face, it would spoil the answer about the sheet's sense.
        uses.push_back(new COEDGE);
        detail::join_edge(uses.back(), static_cast<EDGE*>(edge), 0);
    }
    WIRE* const wire = new WIRE;
    detail::link_wire(uses, wire);
    detail::set_parts(first_face(body)->shell(), std::vector<WIRE*>{wire});
    first_face(body)->set_sense(!first_face(body)->sense());
    ko_settle_senses(list_of({first_face(body)}));
    // The sheet measures 2 by 1.
    EXPECT_NEAR(areaOf(body), 2.0, 1e-9);
}

// On a ball, a loop without a seam may bound either side.
TEST(Neighbours, SeamsTellWhichSideOfALoopIsMeant) {
    double constexpr turn = 2 * std::numbers::pi;
    auto const band = [] { return first_face(make_sheet(ball, QEBpar_box(QEBinterval(-1, 1), QEBinterval(0, turn)))); };
    FACE* const besideItsSeam = band();
    // The loops now bound the rest of the ball, while the seam still lies in the band. This
    // contradiction is the one case below that isn't bound.
    reverse_loops(besideItsSeam);
    FACE* const pipe =
        make_seamless(first_face(make_sheet(tube, QEBpar_box(QEBinterval(-9, 9), QEBinterval(0, turn)))));
    auto const bend = [] {
        return make_seamless(first_face(make_sheet(tyre, QEBpar_box(QEBinterval(0, turn), QEBinterval(0, 1)))));
    };
    FACE* const restOfRing = bend();
    reverse_loops(restOfRing);
    // Its points are sqrt(3 + 1) = 2 away from the origin. Used in either direction it bounds a
    // part of the ball, and without a seam neither can be called wrong.
    EDGE* const rim = make_circle({0, 0, 1}, up, {std::sqrt(3.0), 0, 0});
    // The outline climbs from v = 0 to 7, past 2 pi = 6.28. Its end lies over its start again, but
    // at u from 2 to 3 instead of 0 to 1, so it doesn't meet itself.
    make_joined(pipe, make_outlines(tube, {{{0, 0}, {0, 4}, {2, 4}, {2, 7}, {3, 7}, {3, 3}, {1, 3}, {1, 0}}}));
    LOOP* const groove = detail::chain(pipe->loop()).back(); // it leads round by more than a turn
    // A groove is a hole in the pipe, so its loop has to run with a negative area.
    if (ps_polygon(groove).signed_area() > 0.0) reverse_loop(groove);
    struct {
        char const* name;
        FACE* face;
        bool isBound;
    } const cases[] = {{"band", band(), true},
                       {"band beside its seam", besideItsSeam, false},
                       {"cap", make_face(ball, {{{rim, 0}}}), true},
                       {"the rest of its ball", make_face(ball, {{{rim, 1}}}), true},
                       {"bend", bend(), true},
                       {"the rest of its ring", restOfRing, true},
                       {"tube with a groove", pipe, true}};
    for (auto const& [name, face, isBound] : cases) EXPECT_EQ(ko_is_bound(face), isBound) << name;
}

} // namespace
