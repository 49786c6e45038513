/*
 * Checks that loops and edges that bound nothing leave a face, while those that may still bound
 * something stay. The helpers build curves, slits and a square with more loops in it. A test then
 * builds or spoils a body, runs a step on one face, on a list of faces or on the whole body, and
 * judges the result by its loops, faces, edges, area, text or flaws. Areas that are measured for
 * comparison are taken before the damage, as the steps and the joining of faces change the bodies
 * in place.
 */
#include "cleanup/loops/ko_scars.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <memory>
#include <numbers>

#include "cleanup/loops/ko_settlesenses.h"
#include "cleanup/loops/ko_splitoffface.h"
#include "cleanup/loops/ko_waysround.h"
#include "healing/pipelines/ko_repairsteps.h"
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "model/ko_bodytag.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/grounds.h"
#include "tests/support/shaping.h"
#include "tests/support/stray_geometry.h"

namespace {

using Sides = std::vector<detail::loop_side>;

// Bent, as one edge.
EDGE* curveBetween(VERTEX* from, VERTEX* by, VERTEX* to) {
    // Three poles of degree 2 with these knots make a single parabola that starts at the first
    // pole, ends at the last and is merely drawn towards the middle one. For (0, 0), (1, 2), (2,
    // 0) it passes (1, 1). The same poles in reverse give the same points the other way round.
    QEBposition const poles[] = {from->geometry()->coords(), by->geometry()->coords(), to->geometry()->coords()};
    double const knots[] = {0, 0, 0, 1, 1, 1};
    bs3_curve_def* const shape = bs3_curve_from_ctrlpts(2, 0, 0, 0, 3, poles, nullptr, QEBresabs, 6, knots, QEBresnor);
    return new EDGE(from, to, make_curve(intcurve(shape, 0.0)), 0, 9, QEBinterval(0.0, 1.0));
}

// As the middle pole of curveBetween, this vertex lies on the chord, so the curve is straight: it
// has the points of a line but isn't told as one.
VERTEX* halfway(VERTEX* from, VERTEX* to) {
    QEBposition const start = from->geometry()->coords();
    return vertex_at(start + 0.5 * (to->geometry()->coords() - start));
}

// The circle has its centre halfway between the ends and begins at the first of them, so the
// second is reached after half a turn. The axis chooses the half. Swapping the ends and turning
// the axis as well gives the same half, run backwards.
EDGE* halfCircle(VERTEX* from, VERTEX* to, QEBunit_vector const& axis) {
    QEBvector const across = to->geometry()->coords() - from->geometry()->coords();
    ellipse const circle(from->geometry()->coords() + 0.5 * across, axis, -0.5 * across, 1.0);
    return new EDGE(from, to, make_curve(circle), 0);
}

using Sides = std::vector<detail::loop_side>;

// A square of 9 x 9 with more loops.
BODY* squareWith(std::vector<Sides> loops, QEBposition const& corner = {0, 0, 0}) {
    std::vector<VERTEX*> ends;
    for (QEBvector const& to : {QEBvector(0, 0, 0), {9, 0, 0}, {9, 9, 0}, {0, 9, 0}})
        ends.push_back(vertex_at(corner + to));
    // The square's own border comes after the loops that were passed in, so a caller must not
    // count on it being the first.
    loops.emplace_back();
    // Counterclockwise as seen from above, which keeps the inside on the left under a normal that
    // points up.
    for (int i = 0; i < 4; ++i) loops.back().push_back({line_between(ends[i], ends[(i + 1) % 4]), 0});
    std::vector<EDGE*> edges;
    // The edges of the added loops need settling too. The line of a slit bounds two sides and so
    // is listed twice.
    for (Sides const& loop : loops)
        for (detail::loop_side const& side : loop) edges.push_back(side.edge);
    FACE* const face = make_face(plane(corner, up), loops);
    face->set_sides(1);
    settle_ends(edges);
    return make_body({face});
}

// Both sides belong to one edge, used forwards and then backwards. The pairs tested below have two
// edges instead, which share no more than their vertices.
Sides slitBetween(VERTEX* from, VERTEX* to) {
    EDGE* const line = line_between(from, to);
    return {{line, 0}, {line, 1}};
}

// Two edges of their own, of which one runs back over the other, bound as little as a slit. All else may still be
// mended, and stays while the slit beside it goes.
TEST(Scars, ALineThereAndBackGoes) {
    // Each shape is made from the same three corners. The last member tells whether its loop is
    // expected to go along with the slit.
    struct {
        char const* name;
        Sides (*make)(VERTEX* a, VERTEX* b, VERTEX* c);
        bool goes;
    } const cases[] = {
        {"curve there and back",
         [](VERTEX* a, VERTEX* b, VERTEX* c) {
             // The poles in reverse order: the second curve covers the first exactly.
             return Sides{{curveBetween(a, b, c), 0}, {curveBetween(c, b, a), 0}};
         },
         true},
        {"arc there and back",
         [](VERTEX* a, VERTEX* b, VERTEX*) {
             // Ends and axis are both turned, so this runs back over the same half. It stays
             // nevertheless: with one arc led round the other half, the two would bound a full
             // disc.
             return Sides{{halfCircle(a, b, up), 0}, {halfCircle(b, a, -up), 0}};
         },
         false},
        {"line there, curve back",
         [](VERTEX* a, VERTEX*, VERTEX* c) {
             // Both lead over the same points, but one is a line and the other a spline with its
             // middle pole on that line.
             return Sides{{line_between(a, c), 0}, {curveBetween(c, halfway(c, a), a), 0}};
         },
         false},
        {"curve there, line back",
         [](VERTEX* a, VERTEX*, VERTEX* c) {
             // The same pair with the spline first, so that the result doesn't hang on which kind
             // comes first.
             return Sides{{curveBetween(a, halfway(a, c), c), 0}, {line_between(c, a), 0}};
         },
         false},
        {"triangle without its last side",
         [](VERTEX* a, VERTEX* b, VERTEX* c) {
             // The two lines meet at b, but one begins at a and the other ends at c, so the gap is
             // where the loop closes.
             return Sides{{line_between(a, b), 0}, {line_between(b, c), 0}};
         },
         false},
        {"triangle without its middle side",
         [](VERTEX* a, VERTEX* b, VERTEX* c) {
             // Here the gap lies between the first line, which ends at c, and the second, which
             // starts at a.
             return Sides{{line_between(b, c), 0}, {line_between(a, b), 0}};
         },
         false},
        {"closed curve",
         [](VERTEX* a, VERTEX* b, VERTEX*) {
             // One edge with poles a, b, a: it runs straight towards b, turns halfway at (3.9,
             // 2.7) and comes back. It covers itself, but there is no second edge to pair it with.
             return Sides{{curveBetween(a, b, a), 0}};
         },
         false},
        {"triangle with a spur",
         [](VERTEX* a, VERTEX* b, VERTEX* c) {
             // The spur leads from a to (1.1, 1.3), outside the triangle, and back. These two
             // sides alone would bound nothing, but the other three still cut out a hole.
             VERTEX* const tip = vertex_at(a->geometry()->coords() - QEBvector(1, 1, 0));
             return Sides{{line_between(a, tip), 0},
                          {line_between(tip, a), 0},
                          {line_between(a, c), 0},
                          {line_between(c, b), 0},
                          {line_between(b, a), 0}};
         },
         false},
    };
    for (auto const& [name, make, goes] : cases) {
        SCOPED_TRACE(name);
        QEBposition const corner(12345.678, -23456.789, 0); // where more is rounded
        // A new vertex on each call, so sides meet just where a shape uses the same one of its
        // corners twice.
        auto const at = [&](double x, double y) { return vertex_at(corner + QEBvector(x, y, 0)); };
        BODY* const body =
            squareWith({slitBetween(at(7, 1), at(8, 2)), make(at(2.1, 2.3), at(5.7, 3.1), at(4.3, 6.9))}, corner);
        // True in each case, as the slit goes even where the shape beside it stays. Of three
        // loops, one or two are left.
        EXPECT_TRUE(VORNStepTolmHealer::checkAndRemoveWireLoops(first_face(body)));
        EXPECT_EQ(detail::chain(first_face(body)->loop()).size(), goes ? 1 : 2);
    }
}

// A wall without thickness may stand there.
TEST(Scars, ALineThatBoundsAnotherFaceStays) {
    // Either of the two lines may be the one that bounds the wall; the pair has to stay both
    // times.
    for (int const shared : {0, 1}) {
        VERTEX *const a = vertex_at({2, 2, 0}), *const b = vertex_at({5, 2, 0}), *const above = vertex_at({3, 2, 3});
        EDGE* const lines[] = {line_between(a, b), line_between(b, a)};
        // The way up starts where the shared line ends and the way down leads to its start, so the
        // triangle closes for both directions of the line.
        EDGE *const up = line_between(lines[shared]->end(), above), *const down =
                                                                        line_between(above, lines[shared]->start());
        BODY* const body =
            squareWith({slitBetween(vertex_at({7, 1, 0}), vertex_at({8, 2, 0})), {{lines[0], 0}, {lines[1], 0}}});
        FACE* const wall =
            make_face(plane({2, 2, 0}, QEBunit_vector(0, -1, 0)), {{{lines[shared], 0}, {up, 0}, {down, 0}}});
        // In the same shell, the wall makes one line of the pair a border between two faces. The
        // other still has the square alone.
        detail::attach_face(first_face(body)->shell(), wall);
        EXPECT_TRUE(VORNStepTolmHealer::checkAndRemoveWireLoops(first_face(body)));
        // The square's border and the pair are left; the slit is gone.
        EXPECT_EQ(detail::chain(first_face(body)->loop()).size(), 2u) << shared;
    }
}

TEST(Scars, ALoopWithoutEdgesGoes) {
    BODY* const body = squareWith({});
    // The new loop has no coedge at all, so there is no edge by which it could be recognised.
    detail::set_parts(first_face(body), {first_face(body)->loop(), new LOOP});
    ASSERT_NE(flawsOf(body), "");
    EXPECT_TRUE(VORNStepTolmHealer::checkAndRemoveWireLoops(first_face(body)));
    EXPECT_EQ(flawsOf(body), "");
}

// Side by side, they are to be split.
TEST(Scars, AFaceWithoutScarsStays) {
    BODY* const body = squareWith({});
    // The second square begins at x = 20 and the first ends at x = 9. Neither lies in the other,
    // so both loops are outer borders of one face.
    make_joined(first_face(body), first_face(squareWith({}, {20, 0, 0})));
    EXPECT_FALSE(VORNStepTolmHealer::checkAndRemoveWireLoops(first_face(body)));
}

// They have the face on both sides, too, and it is sound with them.
TEST(Scars, ADrilledRingKeepsItsSeams) {
    BODY* const body = make_torus({0, 0, 0}, up, 5, 2);
    make_joined(first_face(body), make_squares(tyre, {{1, 1, 0.5, true}}));
    ASSERT_EQ(flawsOf(body), "");
    std::string const told = text_of(body);
    // The text is compared as a whole: a sound face must come back without any change, not just
    // with the same area.
    ko_settle_senses(list_of({first_face(body)}));
    EXPECT_EQ(text_of(body), told);
}

// Without them the hole would be all that is left.
TEST(Scars, ARingWithAHoleToldBackwardsKeepsItsSeams) {
    BODY* const body = make_torus({0, 0, 0}, up, 5, 2);
    FACE* const hole = make_squares(tyre, {{1, 1, 0.5}});
    // Taken while the patch is still a face of its own. What has to remain is the ring less this
    // patch.
    double const area = areaOf(body) - areaOf(hole);
    make_joined(first_face(body), hole);
    ASSERT_NE(flawsOf(body), "");
    ko_settle_senses(list_of({first_face(body)}));
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(areaOf(body), area, 1e-3);
}

// Some writers add the circle at which a ring closes to small patches of it, once each way.
TEST(Scars, APatchOfARingIsNotTheRestOfIt) {
    // A section through the tube, of radius 2 round (5, 0, 0). Used once each way, in two loops,
    // it encloses nothing.
    EDGE* const circle = make_circle({5, 0, 0}, QEBunit_vector(0, 1, 0), {2, 0, 0});
    BODY* const body = make_body({make_face(tyre, {{{circle, 0}}, {{circle, 1}}})});
    FACE* const patch = make_squares(tyre, {{1, 1, 0.5}});
    double const area = areaOf(patch);
    make_joined(first_face(body), patch);
    ko_settle_senses(list_of({first_face(body)}));
    EXPECT_EQ(flawsOf(body), "");
    // The area of the patch, not that of the ring without it: the circles have to go without
    // turning the patch into a hole.
    EXPECT_NEAR(areaOf(body), area, 1e-6);
}

// Only halves of which neither has an end are one face. All others stay, whatever is wrong with them, also where
// rounding has moved their border off them.
TEST(Scars, FacesThatHaveTheirEndsAreNotJoined) {
    // An edge with a partner has a face on two sides. On a sheet that was split once, that is the
    // line of the split.
    auto const borderOf = [](BODY* body) {
        for (ENTITY* const each : edgesOf(body))
            if (auto* const edge = static_cast<EDGE*>(each); edge->coedge()->partner()) return edge;
        return static_cast<EDGE*>(nullptr);
    };
    auto const halves = [&](surface const& ground, bool isRound, double off) {
        BODY* const body = make_sheet(ground, QEBpar_box(QEBinterval(0, 3), QEBinterval(0, 2)));
        // The flag chooses the direction of the cut, and so whether the border can be an arc with
        // two ways round.
        sg_split_face_at_parameter(first_face(body), isRound, 1.0);
        EDGE* const border = borderOf(body);
        // The curve is lifted along the normal, which leaves it off the surfaces of both halves.
        move_curve(border, off * ground.unit_normal(border->middle_position()));
        return body;
    };
    // A face without width beside another one, which it would take in.
    auto const strip = [&](surface const& ground, double off) {
        BODY* const body = halves(ground, false, off);
        // A second line between the same vertices. The second half is to be bound by it, which
        // frees one side of the border for the strip.
        EDGE *const border = borderOf(body), *const twin = line_between(border->start(), border->end());
        COEDGE* const side = border->coedge()->partner();
        // Has to be read before the side moves to the other edge, as the strip then takes its
        // place on the border with this sense.
        int const sense = side->sense();
        detail::join_edge(side, twin, sense);
        FACE* const made = make_face(ground, {{{border, sense}, {twin, 1 - sense}}}, first_face(body)->sense());
        // The strip comes first, then the two halves. The arguments are read before the shell is
        // given its new list, so the old order of the halves is still there to follow.
        detail::set_parts(first_face(body)->shell(), {made, first_face(body), first_face(body)->next()});
        return body;
    };
    // The functions in this table are called on the spot, so all bodies stand, with their damage,
    // before the first one is settled.
    struct {
        char const* name;
        BODY* body;
    } const cases[] = {
        {"sound", halves(tube, false, 0.002)},
        {"one turned",
         [&] {
             BODY* const body = halves(tube, false, 0.002);
             first_face(body)->set_sense(!first_face(body)->sense());
             return body;
         }()},
        {"an arc the long way, between them",
         [&] {
             BODY* const body = halves(tube, true, 0.002);
             ko_turn_round(borderOf(body));
             return body;
         }()},
        {"an arc the long way, at the end of one",
         [&] {
             BODY* const body = halves(tube, false, 0.002);
             // Stops at the first side that can go two ways, turns it and returns, so just one arc
             // is wrong.
             for (COEDGE* const side : detail::ring(first_face(body)->loop()))
                 if (ko_has_two_ways(side->edge())) return ko_turn_round(side->edge()), body;
             return body;
         }()},
        {"strip", strip(tube, 0.0)},
        {"strip on a plane", strip(flat, 0.002)},
    };
    for (auto const& [name, body] : cases) {
        SCOPED_TRACE(name);
        // Two for the halves and three with a strip. Nothing but the count is compared, since
        // other faults may stay.
        std::size_t const count = facesOf(body).size();
        ko_settle_body(Ko_BodyTag::of(body));
        EXPECT_EQ(facesOf(body).size(), count);
    }
}

// The wall of a rod, cut along a line that leads through it. Whatever is wrong with the other half, it only has to lie
// on the same cylinder.
TEST(Scars, HalvesWithoutAnEndAreJoinedWhicheverWayTheyRun) {
    struct {
        char const* name;
        void (*damage)(FACE*);
        bool areJoined;
    } const cases[] = {
        {"turned", [](FACE* rest) { rest->set_sense(!rest->sense()); }, true},
        {"loops reversed", [](FACE* rest) { reverse_loops(rest); }, true},
        {"both", [](FACE* rest) { api_reverse_face(rest); }, true},
        {"on a wider cylinder",
         [](FACE* rest) {
             // With a sine of 0 and a cosine of 1 the cone is a cylinder. Its radius of 3.01
             // instead of 3 makes it another surface than that of the other half.
             rest->set_geometry(make_surface(cone(ellipse({0, 0, 0}, up, {3.01, 0, 0}, 1.0), 0.0, 1.0)));
         },
         false},
    };
    for (auto const& [name, damage, areJoined] : cases) {
        SCOPED_TRACE(name);
        // The outline of a rod of radius 3 and height 10, which has three faces: two ends and the
        // wall.
        BODY* const body = make_turned({{0, 0}, {3, 0}, {3, 10}, {0, 10}});
        double const area = areaOf(body);
        std::vector<FACE*> const faces = facesOf(body);
        FACE* const wall =
            *std::ranges::find_if(faces, [](FACE* face) { return is_cylinder(detail::surface_of(face)); });
        // The partner of a seam lies in the same loop, that of a rim in an end face. The walk also
        // passes over a seam that is followed by itself, as a rim has to come next.
        COEDGE* seam = wall->loop()->start();
        while (seam->partner()->loop() != wall->loop() || seam->next()->edge() == seam->edge()) seam = seam->next();
        make_cut(seam->next()->edge()); // the rim above it
        // The line runs from the start of the seam to the cut in the rim. It divides the loop, and
        // the one returned holds the seam, a part of the rim and the line back.
        LOOP* const half =
            detail::add_edge(seam, seam->next()->next(), line_between(seam->start(), seam->next()->end()));
        FACE* const rest = ko_split_off_face(wall, true);
        // Either loop may come first after the division, so the wall is given the one that is not
        // the split-off half. Each loop has to end up in one face.
        detail::set_parts(wall, {wall->loop() == half ? wall->loop()->next() : wall->loop()});
        detail::set_parts(rest, {half});
        damage(rest);
        ko_settle_body(Ko_BodyTag::of(body));
        // Two ends and one wall if the halves were joined, else two ends and two halves.
        EXPECT_EQ(facesOf(body).size(), areJoined ? 3u : 4u);
        if (!areJoined) continue;
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-3);
    }
}

// Rounding has put both ends of a first stretch on one place. Where it does so at both ends of a wall, that seems to go
// round twice and is as sound as before. A stretch of the seam has the wall on both sides.
TEST(Scars, StretchesWithoutLengthGoWherever) {
    for (bool const isHalved : {false, true})
        for (int const where : {1, 3, 4, 5, 6, 7}) { // 2, the seam alone, does no harm
            SCOPED_TRACE(testing::Message() << where << ", halved " << isHalved);
            BODY* const body = make_turned({{0, 0}, {3, 0}, {3, 10}, {0, 10}});
            double const area = areaOf(body);
            // Listed before any cut, so that the numbers still mean the three edges of the whole
            // rod.
            ENTITY_LIST const edges = edgesOf(body);
            for (int i = 0; i < 3; ++i) {
                auto* const edge = static_cast<EDGE*>(edges[i]);
                if (isHalved) make_cut(edge);
                // Each bit stands for an edge: 5 is 101 in binary, so edges 0 and 2 are shortened
                // and the seam, edge 1, is not.
                if (!(where >> i & 1)) continue;
                make_short_start(edge, 1e-5);
                VERTEX* const end = edge->end();
                // The two vertices now share a place but are still two, so the stretch isn't
                // closed by its topology.
                end->set_geometry(new APOINT(edge->start_position()));
                // The ranges still belong to the old place of the vertex. Without them the ends
                // decide, and on a rim two ends at one place can mean the whole circle.
                for (EDGE* const beside : detail::edges_at(end)) beside->set_param_range(NULL_REF);
            }
            ko_settle_body(Ko_BodyTag::of(body));
            EXPECT_EQ(flawsOf(body), "");
            // The two rims and the seam, or their halves: the stretches without length are gone,
            // but the cuts in the middle stay.
            EXPECT_EQ(edgesOf(body).count(), isHalved ? 6 : 3);
            EXPECT_NEAR(areaOf(body), area, 1e-3);
        }
}

// It would lead all round the hole, which then lies outside.
TEST(Scars, AnArcWithoutLengthGoesFromThePlaneBesideIt) {
    // The last vertex lies where the first does but is another one, so the four lines leave a gap
    // that has no length.
    VERTEX* const corners[] = {vertex_at({0, 0, 0}), vertex_at({9, 0, 0}), vertex_at({9, 9, 0}), vertex_at({0, 9, 0}),
                               vertex_at({0, 0, 0})};
    std::vector<EDGE*> edges;
    for (int i = 0; i < 4; ++i) edges.push_back(line_between(corners[i], corners[i + 1]));
    // This arc fills the gap. As its ends share a place, it can pass for the full circle of radius
    // 4.24 round (3, 3), which has the hole inside.
    edges.push_back(new EDGE(corners[4], corners[0], make_curve(ellipse({3, 3, 0}, -up, {-3, -3, 0}, 1.0)), 0));
    Sides sides;
    for (EDGE* const edge : edges) sides.push_back({edge, 0});
    // Added after the sides were gathered, so it is no part of the outer loop but still has its
    // ends settled with the others.
    edges.push_back(make_circle({3, 3, 0}, -up, {1, 0, 0}));
    BODY* const body = make_body({make_face(flat, {sides, {{edges.back(), 0}}})});
    settle_ends(edges);
    ASSERT_NE(flawsOf(body), "");
    ko_close_arcs(first_face(body));
    EXPECT_EQ(flawsOf(body), "");
    // The square of 9 x 9 less the hole of radius 1.
    EXPECT_NEAR(areaOf(body), 81 - std::numbers::pi, 1e-3);
}

// Its rim ends where it begins, but at a vertex of its own: that is no arc that rounding has closed.
TEST(Scars, AWallWithOneRimStays) {
    BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
    // Without the seam, each rim of the bore is a loop of its own, so one of them can be taken
    // away.
    FACE* const wall = make_seamless(facesOf(body).back());
    wall->loop()->next()->lose();
    make_doubled_start(wall->loop()->start()->edge(), {0, 0, 0});
    ko_settle_body(Ko_BodyTag::of(body));
    // The six sides of the block and the wall of the bore.
    EXPECT_EQ(facesOf(body).size(), 7u);
}

} // namespace
