/*
 * Builds small bodies in which one clue or another tells which way round an arc should go, and
 * checks that settle acts on it. In most tests expectTurnedBack takes a sound body, turns one arc
 * and wants the old area back. Others hold arcs that look suspicious but are right, and there
 * settle must leave the arc alone. Bevel supplies a cone face over an arc, to which addPlane can
 * add the plane on the arc's other side. WrongTracesBesideOneAreMadeAnew goes without settle and
 * tries ko_renew_traces by itself.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "cleanup/loops/ko_waysround.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/cleanup/loops/settle.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/real_parts.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"
#include "tests/support/stray_geometry.h"
#include "tests/support/structure.h"

namespace {

QEBunit_vector const up(0, 0, 1);

VERTEX* cornerAt(double radius, double degrees, double z) {
    double const angle = degrees * std::numbers::pi / 180;
    return vertex_at({radius * std::cos(angle), radius * std::sin(angle), z});
}

// Round the z axis, counter-clockwise.
EDGE* arcBetween(VERTEX* from, VERTEX* to) {
    // The centre takes the height of the start, so both vertices must have the same z and the same
    // distance from the axis.
    QEBposition const start = from->geometry()->coords(), centre(0, 0, start.z);
    return new EDGE(from, to, make_curve(ellipse(centre, up, start - centre, 1.0)), 0);
}

// An arc between a bevel and a plane below it. Round the other way both faces may be as good.
struct Bevel {
    // It leads up from an arc of radius 10, as steep as that; below zero, outwards.
    Bevel(double slope, double from, double to) {
        // One unit up, the radius has changed by 1 / slope: slope 1 gives 9, slope -1 gives 11,
        // and slope -50 gives 10.02, which is nearly a cylinder.
        double const inner = 10 - 1 / slope;
        VERTEX *const a = cornerAt(10, from, 0), *const b = cornerAt(10, to, 0);
        VERTEX *const c = cornerAt(inner, from, 1), *const d = cornerAt(inner, to, 1);
        arc = arcBetween(a, b);
        edges = {arc, line_between(b, d), arcBetween(c, d), line_between(a, c)};
        double const cosine = std::abs(slope) / std::hypot(1, slope);
        // The sine over the cosine is -1 / slope, the same change of radius per unit of height as
        // for the inner corners, so these lie on the cone.
        cone const ground(ellipse({0, 0, 0}, up, QEBvector(10, 0, 0), 1.0), -cosine / slope, cosine);
        // The loop runs a, b, d, c and back to a, so the last two edges are walked against their
        // own direction.
        faces = {make_face(ground, {{{arc, 0}, {edges[1], 0}, {edges[2], 1}, {edges[3], 1}}})};
    }
    // From the end of the arc back to its start, over these corners.
    void addPlane(QEBunit_vector const& normal, std::vector<VERTEX*> corners, std::vector<EDGE*> arcs = {}) {
        // The plane walks the arc backwards, from its end to its start. The other sides must
        // therefore lead from the start, over the given corners, to the end.
        corners.insert(corners.begin(), arc->start());
        corners.push_back(arc->end());
        std::vector<detail::loop_side> sides{{arc, 1}};
        for (std::size_t i = 0; i + 1 < corners.size(); ++i) {
            // A given arc is recognised by running against the loop, from the later corner to the
            // earlier one. That is why it is entered as reversed below, while a new line runs
            // along with the loop.
            auto const isBetween = [&](EDGE* each) {
                return each->end() == corners[i] && each->start() == corners[i + 1];
            };
            auto const known = std::ranges::find_if(arcs, isBetween);
            edges.push_back(known != arcs.end() ? *known : line_between(corners[i], corners[i + 1]));
            sides.push_back({edges.back(), known != arcs.end()});
        }
        // The outer loop goes in front of those already there, so holes have to be put in loops
        // before this is called.
        loops.insert(loops.begin(), sides);
        faces.push_back(make_face(plane({0, 0, 0}, normal), loops));
    }
    EDGE* arc;
    std::vector<EDGE*> edges;
    std::vector<FACE*> faces;
    std::vector<std::vector<detail::loop_side>> loops; // further ones of the plane
};

void expectTurnedBack(std::vector<FACE*> const& faces, std::vector<EDGE*> const& edges, EDGE* arc) {
    BODY* const body = make_body(faces);
    // The lengths and the area are measured after this, so that they belong to the edges as they
    // finally stand.
    settle_ends(edges);
    double const area = areaOf(body), length = arc->length(true);
    ASSERT_EQ(flawsOf(body), "");
    ko_turn_round(arc);
    // Makes sure that the arc really went the other way. An arc of 40 degrees on a radius of 10
    // grows from about 7 to about 56, whereas half a circle would keep its length and fail here. A
    // failed ASSERT leaves this helper alone, not the test that called it.
    ASSERT_GT(std::abs(arc->length(true) - length), 1.0);
    settle(body);
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(areaOf(body), area, 1e-6 * area);
}

// Two arcs of one circle border the plane.
TEST(WrongArcs, OneThatRunsOverAnotherIsTurnedBack) {
    Bevel right(-1, -20, 20);
    VERTEX *const from = cornerAt(10, 160, 0), *const to = cornerAt(10, 200, 0);
    auto const at = [](double x, double y) { return vertex_at({x, y, 0}); };
    // The right arc spans -20 to 20 degrees and the left one 160 to 200. Turned round, the right
    // one takes the remaining 320 degrees and so covers the left one.
    right.addPlane(-up, {at(20, -15), at(-20, -15), to, from, at(-20, 15), at(20, 15)}, {arcBetween(from, to)});
    expectTurnedBack(right.faces, right.edges, right.arc);
}

TEST(WrongArcs, OneThatLeavesAHoleOutsideIsTurnedBack) {
    // The arc takes the long way, 280 degrees round the left, and the hole lies within it. Turned
    // round, it spans the 80 degrees at the right, and the hole is left outside the plane's outer
    // loop.
    Bevel bulb(-1, 40, 320);
    EDGE* const hole = make_circle({-5, 0, 0}, up, {2, 0, 0});
    bulb.loops = {{{hole, 0}}};
    bulb.addPlane(-up, {vertex_at({20, 6, 0}), vertex_at({20, -6, 0})});
    expectTurnedBack(bulb.faces, bulb.edges, bulb.arc);
}

// The rest of an arc's circle lies on the other arc of the rim, a hair inside both faces.
TEST(WrongArcs, TheRimOfHalfABallStays) {
    VERTEX *const a = cornerAt(20, 0, 0), *const b = cornerAt(20, 180, 0);
    EDGE *const there = arcBetween(a, b), *const back = arcBetween(b, a);
    // The lowest y of the moved circle is no longer at (0, -20, 0) but at (0, -19.999, -0.001).
    // That is just inside the disc and just below the rim, on the side of the ball's face.
    move_curve(there, {0, 0.001, -0.001});
    BODY* const body = make_body({make_face(sphere({0, 0, 0}, 20), {{{back, 1}, {there, 1}}}),
                                  make_face(plane({0, 0, 0}, up), {{{there, 0}, {back, 0}}})});
    settle_ends({there, back});
    std::string const told = text_of(body);
    settle(body);
    // Comparing the text is stricter than comparing areas: settle may not change anything that
    // text_of writes.
    EXPECT_EQ(text_of(body), told);
}

// The rest of the arc's circle lies on the ball, but outside the plate.
TEST(WrongArcs, TheRimOfABallAtTheCornerOfAPlateStays) {
    VERTEX *const a = cornerAt(5, 0, 0), *const b = cornerAt(5, 90, 0);
    QEBposition const middle(2.5, 2.5, 0);
    // The ball's second edge hangs below the plate, half a circle in the upright plane through a
    // and b. With the rim it bounds a small piece of the ball, and the face is the ball without
    // that piece.
    EDGE *const rim = arcBetween(a, b), *const over =
                                            new EDGE(b, a,
                                                     make_curve(ellipse(middle, normalise(QEBvector(-1, -1, 0)),
                                                                        b->geometry()->coords() - middle, 1.0)),
                                                     0);
    std::vector<EDGE*> edges{rim, over};
    std::vector<detail::loop_side> sides{{rim, 1}};
    VERTEX* const corners[] = {a, vertex_at({20, 0, 0}), vertex_at({20, 20, 0}), vertex_at({0, 20, 0}), b};
    for (int i = 0; i < 4; ++i) {
        edges.push_back(line_between(corners[i], corners[i + 1]));
        sides.push_back({edges.back(), 0});
    }
    BODY* const body =
        make_body({make_face(plane({0, 0, 0}, up), {sides}), make_face(sphere({0, 0, 0}, 5), {{{rim, 0}, {over, 0}}})});
    settle_ends(edges);
    ASSERT_EQ(flawsOf(body), "");
    // The whole ball has an area of 100 pi, so this holds if the face is the larger side. The
    // small piece, about 23, and the plate, about 380, would come to just 403.
    ASSERT_GT(areaOf(body), 400 + 0.5 * 100 * std::numbers::pi);
    std::string const told = text_of(body);
    settle(body);
    EXPECT_EQ(text_of(body), told);
}

// What is nearly a cylinder has its tip far off, and nobody means that.
TEST(WrongArcs, OneThatClosesASteepConeIsTurnedBack) {
    for (bool const isDrilled : {false, true}) {
        // The radius grows by 0.02 per unit of height from 10 at z = 0, so the tip is at z = -500.
        // Closing the cone there would give a huge face.
        Bevel slot(-50, -20, 20);
        slot.addPlane(up, {vertex_at({20, -3, 0}), vertex_at({20, 3, 0})});
        FACE* const wall = slot.faces[0];
        if (isDrilled) make_joined(wall, make_squares(*detail::surface_of(wall), {{0.02, 0, 0.01}}));
        expectTurnedBack(slot.faces, slot.edges, slot.arc);
    }
}

// The wrong arc led off the free-form face, and so another side's trace was made where that ends.
TEST(WrongArcs, WrongTracesBesideOneAreMadeAnew) {
    BODY* const body = make_block({0, 0, 0}, {9, 9, 9});
    convert_to_spline(body);
    sg_add_pcurves_to_entity(body);
    ASSERT_EQ(flawsOf(body), "");
    COEDGE *const turned = first_face(body)->loop()->start(), *const other = turned->next();
    QEBpar_pos const corner = detail::surface_of(other)->param(other->start_position());
    // The new trace starts and ends at the same corner, so it stays on one point while the coedge
    // runs on over its old range.
    other->set_geometry(
        detail::straight_pcurve(*detail::surface_of(other), corner, corner, detail::coedge_range(other)));
    // The damage has to show here, or the last check would prove nothing.
    ASSERT_NE(flawsOf(body), "");
    ENTITY_LIST edges;
    // Just the edge beside the damaged one is handed over, so the repair must reach from there to
    // the next side of the loop.
    edges.add(turned->edge());
    ko_renew_traces(edges);
    EXPECT_EQ(flawsOf(body), "");
}

// The plane is nearly as steep as the cone, and cuts it in an ellipse ten times as long as all else round them.
TEST(WrongArcs, OneThatLeadsFarAwayIsTurnedBack) {
    double const lean = 0.9963, height = 0.0829; // z = -height - lean * x, on a cone with z = -radius
    auto const below = [&](double x, double y) { return QEBposition(x, y, -height - lean * x); };
    auto const onCone = [&](double degrees) {
        // Where the plane meets the cone, radius = height + lean * radius * cos(angle), which is
        // solved here for the radius. It gives about 1.3 at 20 degrees and 1.0 at 23.
        double const angle = degrees * std::numbers::pi / 180, radius = height / (1 - lean * std::cos(angle));
        return vertex_at(below(radius * std::cos(angle), radius * std::sin(angle)));
    };
    VERTEX *const outer = onCone(20), *const inner = onCone(23);
    // These are the ellipse's ends on the x axis, at angles 0 and 180: about 22.4 and -0.04, so
    // the middle is near 11.2. The wanted piece between the two vertices is a tiny part of that.
    double const far = height / (1 - lean), near = -height / (1 + lean), middle = (far + near) / 2;
    QEBvector const major = below(far, 0) - below(middle, 0);
    // Above the middle the cone's radius is height + lean * middle. Taking the square of x from
    // its square leaves the square of y, half the ellipse's width, about 0.96.
    double const minor = std::sqrt(std::pow(height + lean * middle, 2) - middle * middle);
    QEBunit_vector const normal = normalise(QEBvector(lean, 0, 1));
    EDGE* const cut =
        new EDGE(outer, inner, make_curve(ellipse(below(middle, 0), normal, major, minor / major.len())), 0);
    // On this cone z is minus the radius, so the heights of the two vertices give the radii of the
    // arcs that start there.
    double const r = -outer->geometry()->coords().z, s = -inner->geometry()->coords().z;
    VERTEX *const c = cornerAt(s, 90, -s), *const d = cornerAt(r, 90, -r), *const aside = vertex_at(below(1.5, 1.3));
    EDGE *const innerArc = arcBetween(inner, c), *const outerArc = arcBetween(outer, d);
    EDGE *const down = line_between(c, d), *const there = line_between(outer, aside),
                *const back = line_between(aside, inner);
    double const slope = std::sqrt(0.5);
    cone const ground(ellipse({0, 0, -1}, up, QEBvector(1, 0, 0), 1.0), -slope, slope);
    expectTurnedBack({make_face(ground, {{{cut, 1}, {outerArc, 0}, {down, 1}, {innerArc, 1}}}),
                      make_face(plane(below(0, 0), -normal), {{{cut, 0}, {back, 1}, {there, 1}}})},
                     {cut, innerArc, outerArc, down, there, back}, cut);
}

// Round the wrong way, a slanted cut through a wall crosses the wall's upper rim. The bevel above that is asked first.
TEST(WrongArcs, OneThatCrossesAnotherIsTurnedBackInPlaceOfThat) {
    double const lean = 1.17; // z = lean * y - 6
    QEBunit_vector const below = normalise(QEBvector(0, lean, -1));
    auto const onCut = [&](double degrees) {
        return cornerAt(10, degrees, lean * 10 * std::sin(degrees * std::numbers::pi / 180) - 6);
    };
    // The cut meets the rim's height where lean * 10 * sin(angle) = 6, at about 31 degrees. The
    // right way from 0 to 20 degrees stays below that, but the long way round passes it, inside
    // the rim's 0 to 60.
    Bevel bevel(-1, 0, 60);
    VERTEX *const a = onCut(0), *const b = onCut(20), *const c = cornerAt(10, 20, -8), *const d = cornerAt(10, 60, -8);
    // The ellipse is 10 wide along x and longer along the slope by hypot(1, lean), about 1.54. The
    // ratio is therefore above 1.
    EDGE* const cut =
        new EDGE(a, b, make_curve(ellipse({0, 0, -6}, -below, QEBvector(10, 0, 0), std::hypot(1, lean))), 0);
    EDGE *const chord = line_between(a, b), *const lower = arcBetween(c, d), *const step = line_between(b, c);
    EDGE *const there = line_between(bevel.arc->start(), a), *const back = line_between(d, bevel.arc->end());
    std::vector<EDGE*> edges = bevel.edges;
    edges.insert(edges.end(), {cut, chord, lower, step, there, back});
    cone const wall(ellipse({0, 0, 0}, up, QEBvector(10, 0, 0), 1.0), 0.0, 1.0);
    expectTurnedBack({bevel.faces[0],
                      make_face(wall, {{{bevel.arc, 1}, {there, 0}, {cut, 0}, {step, 0}, {lower, 0}, {back, 0}}}),
                      make_face(plane({0, 0, -6}, below), {{{cut, 1}, {chord, 0}}})},
                     edges, cut);
}

// A notch in the border of a ball. Any loop on a ball is as good, but not one that crosses itself.
TEST(WrongArcs, OneThatCrossesTheRestOfItsLoopIsTurnedBack) {
    auto const at = [](double x, double y, double z) { return vertex_at({x, y, z}); };
    // With these values the six corners lie on the ball of radius 5, for instance 4 + 8.75 + 12.25
    // = 25.
    double const low = std::sqrt(20), side = std::sqrt(8.75), deep = std::sqrt(3.75);
    VERTEX* const corners[] = {at(2, 1, -low),   at(2, 1, low),     at(2, side, 3.5),
                               at(3, deep, 3.5), at(3, deep, -3.5), at(2, side, -3.5)};
    auto const arc = [&](int from, QEBposition const& centre, QEBvector const& normal) {
        VERTEX *const start = corners[from], *const end = corners[(from + 1) % 6];
        return new EDGE(start, end,
                        make_curve(ellipse(centre, normalise(normal), start->geometry()->coords() - centre, 1.0)), 0);
    };
    std::vector<EDGE*> edges{arc(0, {0, 1, 0}, {0, -1, 0}),   arc(1, {2, 0, 0}, {-1, 0, 0}),
                             arc(2, {0, 0, 3.5}, {0, 0, -1}), arc(3, {3, 0, 0}, {-1, 0, 0}),
                             arc(4, {0, 0, -3.5}, {0, 0, 1}), arc(5, {2, 0, 0}, {-1, 0, 0})};
    std::vector<detail::loop_side> sides;
    for (EDGE* const each : edges) sides.push_back({each, 0});
    // The turned arc lies in the plane x = 3 with radius 4 and should pass y = 4. Round the other
    // way it passes y = -4 and crosses the first arc, which lies in y = 1, at z = 3.87 and again
    // at z = -3.87.
    expectTurnedBack({make_face(sphere({0, 0, 0}, 5), {sides})}, edges, edges[3]);
}

// Real parts have such slivers. Round the other way, the arc would make a disc of it.
TEST(WrongArcs, ASickleIsNoFaultOfItsArc) {
    // The centre is as far from (0, 3) as from (wide - 3, 0), which gives about 0.004. The sickle
    // is thus about 0.004 wide over a height of 6, hence the area of 0.024 below.
    double const wide = 0.004, aside = (9 - std::pow(3 - wide, 2)) / (2 * (3 - wide)); // the inner arcs' centre
    VERTEX *const from = vertex_at({0, 3, 0}), *const middle = vertex_at({wide - 3, 0, 0}),
                  *const to = vertex_at({0, -3, 0});
    auto const arc = [](VERTEX* start, VERTEX* end, double x) {
        QEBposition const centre(x, 0, 0);
        return new EDGE(start, end, make_curve(ellipse(centre, up, start->geometry()->coords() - centre, 1.0)), 0);
    };
    std::vector<EDGE*> const edges{arc(from, to, 0), arc(from, middle, aside), arc(middle, to, aside)};
    BODY* const body = make_body({make_face(plane({0, 0, 0}, -up), {{{edges[0], 0}, {edges[2], 1}, {edges[1], 1}}})});
    settle_ends(edges);
    double const area = -areaOf(body); // it looks the other way
    ASSERT_NEAR(area, 0.024, 1e-3);
    // The area goes in as -0.024 and must come out as 0.024: the loop is to be reversed, but with
    // the same arcs. The wrong arc would make it nearly a disc of radius 3, about 28.
    settle(body);
    EXPECT_NEAR(areaOf(body), area, 1e-6);
}

// Of two walls that touch, one may be round.
TEST(WrongArcs, ACornerThatTouchesAnArcIsNoFaultOfIt) {
    // The fourth corner, (0, 10, 0), is the very top of the arc from 60 to 120 degrees, so the
    // loop touches itself there without crossing.
    VERTEX* const corners[] = {cornerAt(10, 60, 0), cornerAt(10, 120, 0), vertex_at({-5, 12, 0}), vertex_at({0, 10, 0}),
                               vertex_at({5, 12, 0})};
    std::vector<EDGE*> edges{arcBetween(corners[0], corners[1])};
    std::vector<detail::loop_side> sides{{edges[0], 0}};
    for (int i = 1; i < 5; ++i) {
        edges.push_back(line_between(corners[i], corners[(i + 1) % 5]));
        sides.push_back({edges.back(), 0});
    }
    BODY* const body = make_body({make_face(plane({0, 0, 0}, up), {sides})});
    settle_ends(edges);
    double const length = edges[0]->length(true);
    settle(body);
    // The length tells which way the arc goes: about 10.5 as it is, about 52.4 if it were turned.
    EXPECT_NEAR(edges[0]->length(true), length, 1e-6);
}

} // namespace
