/*
 * Checks the steps that remove edges and faces too small to be meant, both that they take what
 * they should and that they leave the rest. A table of faults is planted into sound bodies and
 * crossed with the steps, so that each step also has to ignore the faults of the others. The
 * remaining tests build bodies just on either side of a limit and run one step or one query on
 * them. Results are judged by the text of the body where nothing may change, and otherwise by
 * counts of faces or edges, by flawsOf and by area or volume. Steps work in place, so whatever is
 * compared has to be read before they run.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <functional>
#include <numbers>

#include "cleanup/body_cleanup.h"
#include "cleanup/ko_removesmallelements.h"
#include "cleanup/scribe_edges.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/walks.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/cleaning.h"
#include "platform/kernel/modelling/geometry_exchange.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/body_variants.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/real_parts.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

// The size of most planted faults. It has to stay below the 1e-3 that closedLines asks for, or the
// fault of the closed line would no longer be mended. Tests that want a limit below the fault use
// a tenth of it.
constexpr double tiny = 2e-4;

Step const smallEdges{"small edges, as the kernel finds them",
                      [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeSmallEdges(1.0, false); }};
Step const smallEdgesOneByOne{"small edges, one by one",
                              [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeSmallEdges(1.0, true); }};
// The 1.0 is not the only measure that counts: a ledge of 5e-3 lies far below it and still has to
// stay, as WhatIsLargerStays checks.
Step const slivers{"slivers",
                   [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeSliverFaces(1.0, false); }};
Step const tolerantEdges{"small tolerant edges",
                         [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeSmallTolerantEdges(true); }};
Step const closedLines{"closed lines", [](BODY* body) {
                           Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeSingleVertexSmallLinearEdge(1e-3);
                       }};
Step const scribes{"scribes", [](BODY* body) { Ko_ScribeRem(Ko_BodyTag::of(body)).removeScribes(true); }};
Step const scribesWhereTheyEnd{"scribes where they end",
                               [](BODY* body) { Ko_ScribeRem(Ko_BodyTag::of(body)).removeScribes(false); }};
Step const facesWithoutExtent{"faces without extent",
                              [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeBadUVFaces(); }};
Step const withoutExtent{"what has no extent",
                         [](BODY* body) { Ko_RemoveSmallElements(Ko_BodyTag::of(body)).removeWhatHasNoExtent(); }};
// These are copies, while the faults point to the constants above. That works because
// expectMendedByTheirSteps compares the run pointers and not the addresses of the steps.
// withoutExtent is not among them, so the table of faults says nothing about it; it has tests of
// its own further down.
Step const allSteps[] = {facesWithoutExtent, smallEdges, smallEdgesOneByOne, slivers, tolerantEdges,
                         closedLines,        scribes,    scribesWhereTheyEnd};

TEST(SmallElements, SoundBodiesStayAsTheyAre) { expectSoundBodiesUnchangedBy(allSteps); }

// Cut at the wrong place, the tube would show a part with a real area.
void makeStripOnTube(BODY* body) {
    EDGE* const edge = straightEdge(body);
    QEBposition const from = edge->start_position(), to = edge->end_position();
    QEBunit_vector const along = normalise(to - from);
    // The cross product is at right angles to the edge, so the tube's axis runs beside the edge
    // and the edge lies on the tube along its whole length. It is not normalised: an edge along x
    // gives a radius of about 0.96. An edge parallel to (1, 2, 3) would give none.
    QEBvector const radius = along * normalise(QEBvector(1, 2, 3));
    cone const tube(ellipse(from - radius, along, radius, 1.0), 0.0, 1.0);
    // The box round two points on a line along an axis has no thickness, so it is enlarged before
    // the tube is cut to it.
    QEBbox const around = enlarge_box(QEBbox(from) | QEBbox(to), 3.0);
    detail::exchange_surface(make_strip(edge), spline(bs3_surface_make_sur(tube, around, QEBresabs)));
}

// A step that a row doesn't list must leave the text of the broken body exactly as it is; it is
// not merely skipped. A new entry in allSteps therefore has to be considered for each row here. A
// listed step must mend the body in one run and change nothing in a second.
BodyFault const faults[] = {
    {"short edge",
     [](BODY* body) { make_short_start(straightEdge(body), tiny); },
     {&smallEdges, &smallEdgesOneByOne, &scribes}},
    {"short edge within the tolerance of its end",
     [](BODY* body) {
         TVERTEX* tolerant = nullptr;
         check_outcome(api_replace_vertex_with_tvertex(make_short_start(straightEdge(body), tiny)->end(), tolerant));
         // The tolerance of 4e-4 is twice the length of the edge, so the end vertex covers the
         // whole edge and the step for tolerant edges has to take it too.
         tolerant->set_tolerance(2 * tiny);
     },
     {&smallEdges, &smallEdgesOneByOne, &tolerantEdges}},
    {"short line closed at one vertex",
     [](BODY* body) { make_closed_line(straightEdge(body), tiny); },
     {&smallEdgesOneByOne, &closedLines}},
    {"sliver", [](BODY* body) { make_sliver(rectangle(body), tiny); }, {&smallEdgesOneByOne, &slivers}},
    {"face without width", [](BODY* body) { make_strip(straightEdge(body)); }, {&facesWithoutExtent, &slivers}},
    {"face without width on a plane",
     [](BODY* body) {
         EDGE* const edge = straightEdge(body);
         QEBposition const from = edge->start_position();
         QEBvector const along = edge->end_position() - from;
         // The normal is at right angles to the edge, so the edge lies in the plane whatever its
         // direction. Only the surface differs from the row before, and with it facesWithoutExtent
         // drops out of the list.
         detail::exchange_surface(make_strip(edge), plane(from, normalise(along * QEBvector(1, 2, 3))));
     },
     {&slivers}},
    {"face without width on a closed surface", makeStripOnTube, {&facesWithoutExtent, &slivers}},
    {"edge that ends inside a face",
     [](BODY* body) {
         COEDGE* const corner = rectangle(body)->loop()->start();
         QEBvector const inwards = corner->end_position() - corner->previous()->start_position();
         make_scribe(corner, corner->start_position() + 0.1 * inwards);
     },
     {&scribes, &scribesWhereTheyEnd}},
};

TEST(SmallElements, EachFaultIsMendedByItsStepsAndLeftByTheOthers) {
    // The predicate leaves out parts without a rectangle, since some faults are planted into one.
    // Faces are the only parts counted against the sound body.
    expectMendedByTheirSteps(faults, allSteps, [](BODY* body) { return rectangle(body) != nullptr; }, {get_faces});
}

// Between two edges that each miss the vertices to their own side.
TEST(SmallElements, AStripWithoutAreaClosesAlsoWhereItsSidesCross) {
    // The strip is 0.02 long, so its signed area is 0.02 times the mean of the two distances.
    // Crossing in the middle gives 0. "Inside out" gives -4e-6 and closes, while "with an area"
    // gives +4e-6 and stays, so the sign matters. The last two rows have distances of 1.5e-3 and
    // 5e-3, beyond the 1e-3 that the vertices are allowed below.
    struct {
        char const* name;
        double atStart, atEnd; // how far one side lies off the other; below zero the face is inside out there
        bool closes;
    } const cases[] = {
        {"crossing in the middle", 1e-4, -1e-4, true},
        {"inside out for the most part", 1e-4, -3e-4, true},
        {"inside out", -2e-4, -2e-4, true},
        {"with an area", 2e-4, 2e-4, false},
        {"with an area, and turned", -1.5e-3, -1.5e-3, false},
        {"farther apart than the vertices may be off", 5e-3, -5e-3, false},
    };
    for (auto const& each : cases) {
        SCOPED_TRACE(each.name);
        BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
        FACE* const strip = make_strip(make_short_start(straightEdge(body), 0.02));
        COEDGE* const side = strip->loop()->start();
        QEBposition const from = side->start_position(), to = side->end_position();
        // With up as the normal of the face, up * along points from this side into the face.
        // Subtracting a positive distance times in moves the side outwards and widens the strip; a
        // negative one moves it across the other side.
        QEBunit_vector const along = normalise(to - from), up = normalise(along * QEBvector(1, 2, 3)),
                             in = normalise(up * along);
        detail::exchange_surface(strip, plane(from, up));
        QEBposition const start = from - each.atStart * in, end = to - each.atEnd * in;
        side->edge()->set_geometry(make_curve(straight(start, normalise(end - start))));
        // The new curve runs the way the coedge runs. Where the coedge is reversed, the edge runs
        // against the curve, so the edge has to take over the sense of the coedge.
        side->edge()->set_sense(side->sense());
        for (VERTEX* const corner : {side->start(), side->end()}) {
            TVERTEX* tolerant = nullptr;
            // The curve now misses both vertices by as much as the row says. The tolerance comes
            // after the curve is set and is what lets the vertices still count as its ends, except
            // in the rows that go beyond it.
            check_outcome(api_replace_vertex_with_tvertex(corner, tolerant));
            tolerant->set_tolerance(1e-3);
        }
        withoutExtent.run(body);
        EXPECT_EQ(strip->dead(), each.closes);
        if (each.closes) {
            EXPECT_EQ(flawsOf(body), "");
        }
    }
}

TEST(SmallElements, TheNeighbourTakesTheThreeOtherSidesOfASliver) {
    BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
    FACE* const sliver = make_sliver(first_face(body), tiny);
    COEDGE* const side = sliver->loop()->start();
    // Long and short sides alternate round the sliver, so if the first is not a long one, the next
    // is. The partner's loop has to be fetched now, because the links of the sliver can't be
    // relied on once it is gone.
    COEDGE* const longSide = side->edge()->length() > 1.0 ? side : side->next();
    EDGE* const dropped = longSide->edge();
    LOOP* const heir = longSide->partner()->loop();
    slivers.run(body);
    EXPECT_TRUE(sliver->dead() && dropped->dead());
    std::vector<COEDGE*> const sides = detail::ring(heir);
    // The sliver had four sides and the shared long one is dropped. The two short ends and the far
    // long side pass to the neighbour, and these three are the tolerant ones, as they don't lie
    // exactly on its surface.
    EXPECT_EQ(std::count_if(sides.begin(), sides.end(), [](COEDGE* each) { return is_TEDGE(each->edge()); }), 3);
}

// Told by its corners, from the start of one of its long sides on.
FACE* quadrangle(std::vector<QEBposition> const& corners, double bulge, int bent) {
    std::vector<VERTEX*> vertices;
    for (QEBposition const& corner : corners) vertices.push_back(vertex_at(corner));
    std::vector<detail::loop_side> sides;
    for (int i = 0; i < 4; ++i) {
        EDGE* const edge = line_between(vertices[i], vertices[(i + 1) % 4]);
        QEBposition const from = corners[i], to = corners[(i + 1) % 4];
        // The middle is moved along y only. A long side leaves its line by the bulge, but an end
        // that runs straight along y keeps to its line and is merely a spline instead of a
        // straight. That is why the strip with a bent end still counts as a sliver.
        QEBposition const points[] = {from, from + 0.5 * (to - from) - QEBvector(0, bulge, 0), to};
        if (i == bent)
            edge->set_geometry(make_curve(intcurve(bs3_curve_interp(3, points, NULL_REF, NULL_REF, 0.0), 0.0)));
        sides.push_back({edge, 0});
    }
    return make_face(plane({0, 0, 0}, {0, 0, 1}), {sides});
}

// Whatever else is thin was meant, and its neighbour must not take its place.
TEST(SmallElements, OnlyStraightStripsAreSlivers) {
    double constexpr tolerance = 1e-4;
    // The lower side is length long and the upper one length - narrowing. The end at the left
    // reaches slant along x, the one at the right slant - narrowing. So 1e-3 and 2e-3 give two
    // ends of about 1e-3, which pass, while 0 and 3e-3 give one end of about 3e-3, which is too
    // long. With 3e-3 and 6e-3 both ends are.
    struct {
        char const* name;
        double length, width, slant = 0, narrowing = 0; // across; how far the upper side is moved along, and shorter
        int bent = -1;
        bool isSliver = false, hasHole = false;
    } const cases[] = {
        {.name = "strip", .length = 5, .width = 0.5e-4, .isSliver = true},
        {.name = "strip with one longer side",
         .length = 5,
         .width = 0.5e-4,
         .slant = 1e-3,
         .narrowing = 2e-3,
         .isSliver = true},
        {.name = "strip with a bent end", .length = 5, .width = 0.5e-4, .bent = 1, .isSliver = true},
        {.name = "strip with a hole", .length = 5, .width = 0.5e-4, .hasHole = true},
        {.name = "long end ahead", .length = 5, .width = 0.5e-4, .narrowing = 3e-3},
        {.name = "long end behind", .length = 5, .width = 0.5e-4, .slant = 3e-3, .narrowing = 3e-3},
        {.name = "one side too short", .length = 0.05593, .width = 0.5e-4, .slant = 0.25e-4, .narrowing = 0.5e-4},
        {.name = "short strip", .length = 0.04, .width = 0.5e-4},
        {.name = "strip that ends in a long edge", .length = 5, .width = 0.5e-4, .slant = 3e-3, .narrowing = 6e-3},
        {.name = "wide strip", .length = 1.5, .width = 3e-4},
        {.name = "bent below", .length = 5, .width = 0.5e-4, .bent = 0},
        {.name = "bent above", .length = 5, .width = 0.5e-4, .bent = 2},
        {.name = "long strip", .length = 30, .width = 0.5e-4},
    };
    for (auto const& each : cases)
        for (int first = 0; first < 4; ++first) { // whichever side its loop starts with
            SCOPED_TRACE(testing::Message() << each.name << ", " << first);
            std::vector<QEBposition> corners{{0, 0, 0},
                                             {each.length, 0, 0},
                                             {each.length + each.slant - each.narrowing, each.width, 0},
                                             {each.slant, each.width, 0}};
            std::ranges::rotate(corners, corners.begin() + first);
            // Turning the corners by first moves side i to i - first, so the bent side has to move
            // along: side 2 with first 3 becomes (2 + 4 - 3) % 4 = 3. The -1 for no bent side must
            // be kept apart, or the formula would turn it into a real side.
            int const bent = each.bent < 0 ? -1 : (each.bent + 4 - first) % 4;
            FACE* const face = quadrangle(corners, 1e-5, bent);
            if (each.hasHole)
                detail::set_parts(
                    face,
                    {face->loop(), detail::make_loop({{make_circle({2, 0.25e-4, 0}, {0, 0, -1}, {1e-5, 0, 0}), 0}})});
            Ko_RemoveSmallElements elements(Ko_BodyTag::of(make_body({face})));
            EXPECT_EQ(elements.is4SidedSliver(Ko_FaceTag::of(face), tolerance), each.isSliver);
            EXPECT_FALSE(elements.remove4SidedSliverFace(Ko_FaceTag::of(face), tolerance)); // it has no neighbours
        }
}

// A plate one side of which is cut into strips. Its upper side rises or falls with them.
BODY* plateWithStrips(int count, double width = tiny, double slope = 0.0, bool hasFin = false) {
    std::vector<std::pair<double, double>> outline{{0, 0}, {10, 0}};
    for (int i = 0; i <= count; ++i) outline.emplace_back(10, 5 + i * width);
    outline.insert(outline.end(), {{10, 10}, {0, 10}});
    int const corners = static_cast<int>(outline.size());
    std::vector<QEBposition> points;
    std::vector<std::vector<int>> faces(2);
    for (auto const& [x, y] : outline) points.emplace_back(x, y, 0);
    for (auto const& [x, y] : outline) points.emplace_back(x, y, 3 + slope * y);
    for (int i = 0; i < corners; ++i) {
        int const next = (i + 1) % corners;
        faces[0].push_back(corners - 1 - i);
        faces[1].push_back(corners + i);
        faces.push_back({i, next, corners + next, corners + i});
    }
    if (hasFin) {
        points.insert(points.end(), {{15, 5, 0}, {15, 5, 3}});
        faces.push_back({2, 2 * corners, 2 * corners + 1, corners + 2});
    }
    return make_polyhedron(points, faces);
}

// Indices into facesOf, which rely on the faces keeping the order in which plateWithStrips lists
// them. They hold for a plate with one strip: with two, index 5 would be the second strip and not
// the wall beyond it.
enum side { below, above, beside = 3, strip, beyond };

BODY* without(side which, BODY* body) {
    BODY* alone = nullptr;
    // The face moves into a body of its own, which is then lost. The body handed in is changed and
    // returned, so the call can stand in a table.
    check_outcome(api_unhook_face(facesOf(body)[which], alone));
    alone->lose();
    return body;
}

// A strip goes only into a face that it has for itself, and no two into each other.
TEST(SmallElements, SliversGoWhereTheirNeighboursCanTakeTheirPlace) {
    // In the slot, both long sides and both ends border the same face: its outline goes in along
    // the edge from corner 0 to corner 4, round the strip and back. The fin gives one long side
    // two other faces, so there is no single neighbour to take the strip over.
    struct {
        char const* name;
        BODY* body;
        int gone;
    } const cases[] = {
        {"two side by side", plateWithStrips(2), 2},
        {"three side by side", plateWithStrips(3), 3},
        {"whose ends are points", plateWithStrips(1, 8e-7), 1},
        {"with none before it", without(beside, plateWithStrips(1)), 0},
        {"with none behind it", without(beyond, plateWithStrips(1)), 0},
        {"with none at its end", without(above, plateWithStrips(1)), 0},
        {"with one before it that is turned",
         [] {
             BODY* const body = plateWithStrips(1);
             reverse_loop(facesOf(body)[beside]->loop());
             return body;
         }(),
         0},
        {"with two before it", plateWithStrips(1, tiny, 0, true), 0},
        {"in a slot of one face",
         make_polyhedron(
             {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {2, 5, 0}, {8, 5, 0}, {8, 5 + tiny, 0}, {2, 5 + tiny, 0}},
             {{0, 1, 2, 3, 0, 4, 7, 6, 5, 4}, {4, 5, 6, 7}}),
         0},
        {"round a needle", make_frustum({0, 0, 0}, {0, 0, 9}, 1e-5, 1e-5), 0},
    };
    for (auto const& [name, body, gone] : cases) {
        SCOPED_TRACE(name);
        std::size_t const faces = facesOf(body).size();
        std::string const before = text_of(body);
        slivers.run(body);
        EXPECT_EQ(faces - facesOf(body).size(), gone);
        // Works both ways: where nothing may go, the text must be the same to the last character,
        // and where something goes it must differ.
        EXPECT_EQ(text_of(body) == before, gone == 0);
        EXPECT_TRUE(gone == 0 || flawsOf(body) == "") << flawsOf(body);
    }
}

// Between two edges that run together. What is a hair beside a long edge is the width of a short one's own face.
TEST(SmallElements, TwoSidedSliversAreThinForTheirLength) {
    // Neither width nor proportion explains the rows alone. A width of 1e-3 goes beside a length
    // of 9 but stays beside 0.5, so length matters. 3e-3 beside 9 is thinner in proportion than
    // 4e-4 beside 0.5, yet it stays, so there is also a limit to the width itself. One free side
    // is no obstacle, two are.
    struct {
        double length, width;
        bool goes;
        std::vector<int> free = {}; // sides without a neighbour
    } const cases[] = {{9, 1e-3, true},      {0.5, 1e-3, false},   {0.5, 4e-4, true},       {9, 3e-3, false},
                       {9, 1e-3, true, {0}}, {9, 1e-3, true, {1}}, {9, 1e-3, false, {0, 1}}};
    for (auto const& each : cases) {
        SCOPED_TRACE(testing::Message() << each.width << " beside " << each.length << ", " << each.free.size());
        BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
        FACE* const sliver = make_strip(make_short_start(straightEdge(body), each.length));
        COEDGE* const side = sliver->loop()->start();
        QEBposition const from = side->start_position(), to = side->end_position();
        QEBunit_vector const along = normalise(to - from), up = normalise(along * QEBvector(1, 2, 3));
        // up * along points into the face, so taking it away makes the side bulge outwards, and
        // the face is each.width wide at its middle.
        QEBposition const points[] = {from, from + 0.5 * (to - from) - each.width * normalise(up * along), to};
        detail::exchange_surface(sliver, plane(from, up));
        side->edge()->set_geometry(make_curve(intcurve(bs3_curve_interp(3, points, NULL_REF, NULL_REF, 0.0), 0.0)));
        side->edge()->set_sense(side->sense());
        std::vector<COEDGE*> const sides = detail::ring(sliver->loop());
        // The sides were listed before this loop, as the indices refer to the ring of the whole
        // sliver. Only the neighbour is unhooked; the sliver stays in the body.
        for (int const i : each.free) {
            BODY* alone = nullptr;
            check_outcome(api_unhook_face(sides[i]->partner()->loop()->face(), alone));
        }
        slivers.run(body);
        EXPECT_EQ(sliver->dead(), each.goes);
    }
}

TEST(SmallElements, TheLongerSideOfASliverGoes) {
    for (double const slope : {0.1, -0.1}) {
        BODY* const body = plateWithStrips(1, tiny, slope);
        slivers.run(body);
        for (EDGE const* const edge : found<EDGE>(body))
            if (is_TEDGE(edge) && edge->length() > 1.0) {
                // With a slope of 0.1 the sides are 3.5 and 3.50002 long and the one at y = 5 is
                // left. With -0.1 they are 2.5 and 2.49998, and now the other is left. The min
                // adds the difference only in the second case. The two differ by 2e-5, far more
                // than the 1e-7 allowed, so the wrong side would be noticed.
                EXPECT_NEAR(edge->length(), 3 + slope * 5 + std::min(0.0, slope * tiny), 1e-7);
            }
    }
}

// Round a single edge. Its neighbours close over a small one; without any there is nothing to close.
TEST(SmallElements, FacesRoundOneEdgeGoWhereNothingIsTornOpen) {
    // A closed edge of degree 1 that goes from (2, 5) to (8, 5) and back, with a single vertex. It
    // encloses no area although it is 12 long.
    auto const thereAndBack = [] {
        QEBposition const points[] = {{2, 5, 0}, {8, 5, 0}, {2, 5, 0}};
        double const knots[] = {0, 0, 1, 2, 2};
        VERTEX* const end = vertex_at(points[0]);
        return new EDGE(
            end, end,
            make_curve(
                intcurve(bs3_curve_from_ctrlpts(1, 0, 0, 0, 3, points, nullptr, QEBresabs, 5, knots, QEBresnor), 0.0)),
            0, 9, QEBinterval(0, 2));
    };
    // If shared, the slit and the second face use one edge in opposite senses, and taking the face
    // away would leave the slit open. Otherwise the second face has an edge of its own that merely
    // lies in the same place, and nothing hangs on it.
    auto const sheet = [&](bool isShared) {
        plane const ground({0, 0, 0}, {0, 0, 1});
        EDGE *const slit = thereAndBack(), *const other = isShared ? slit : thereAndBack();
        FACE* const square = make_squares(ground, {{0, 0, 10}});
        detail::set_parts(square, {square->loop(), detail::make_loop({{slit, 1}})});
        return make_body({square, make_face(ground, {{{other, 0}}})});
    };
    struct {
        char const* name;
        BODY* body;
        int gone;
    } const cases[] = {
        {"tip of a cone", make_frustum({0, 0, 0}, {0, 0, 4}, 2, 4e-6), 1},
        {"end of a frustum", make_frustum({0, 0, 0}, {0, 0, 4}, 2, 1e-4), 0},
        {"alone",
         make_body({make_face(plane({0, 0, 0}, {0, 0, 1}), {{{make_circle({0, 0, 0}, {0, 0, 1}, {4e-6, 0, 0}), 0}}})}),
         0},
        {"ends of a needle", make_frustum({0, 0, 0}, {0, 0, 4}, 4e-6, 4e-6), 0},
        {"tip of a pyramid, round three edges",
         make_polyhedron({{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {0, 0, 4}, {4e-6, 0, 4}, {0, 4e-6, 4}},
                         {{0, 2, 1}, {3, 4, 5}, {0, 1, 4, 3}, {1, 2, 5, 4}, {2, 0, 3, 5}}),
         0},
        {"lid of a slit", sheet(true), 0},
        {"over a slit of another face", sheet(false), 1},
    };
    for (auto const& [name, body, gone] : cases) {
        SCOPED_TRACE(name);
        std::size_t const faces = facesOf(body).size();
        // flawsOf returns text, so this is the length of the report and not a number of flaws.
        // Bodies that start without any must therefore end without any.
        std::size_t const flaws = flawsOf(body).size();
        bool const isClosed = Ko_BodyTag::of(body)->isClosedSolid();
        ko_remove_tiny_faces(Ko_BodyTag::of(body));
        EXPECT_EQ(faces - facesOf(body).size(), gone);
        EXPECT_LE(flawsOf(body).size(), flaws); // the slits have some
        EXPECT_EQ(Ko_BodyTag::of(body)->isClosedSolid(), isClosed);
    }
}

TEST(SmallElements, ShortPiecesOfCirclesGo) {
    for (Step const& step : {smallEdges, smallEdgesOneByOne})
        for (real_part const& part : real_parts()) {
            SCOPED_TRACE(std::string(part.name) + ", " + step.name);
            BODY* const body = part.make();
            // Counted before the cuts, so the step has to bring back exactly the edges the part
            // came with. The loop goes over a list made before the first cut, and new pieces
            // aren't cut again.
            int const before = edgesOf(body).count();
            for (ENTITY* const entity : edgesOf(body))
                if (auto* const edge = static_cast<EDGE*>(entity); edge->start() == edge->end())
                    make_short_start(edge, tiny);
            step.run(body);
            EXPECT_EQ(edgesOf(body).count(), before);
            EXPECT_EQ(flawsOf(body), "");
            EXPECT_NEAR(volumeOf(body), part.volume, 1e-4 * part.volume);
        }
}

TEST(SmallElements, TwoShortEdgesInARowGoAnywhere) {
    for (bool const isAtCorner : {true, false}) {
        BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
        EDGE* edge = straightEdge(body);
        if (!isAtCorner) {
            make_short_start(edge, 3.0);
            edge = edge->end()->edge(1) ? edge->end()->edge(1) : edge->end()->edge(0);
        }
        // Both cuts are made at the start of the same edge, so the two short pieces follow each
        // other. The count is taken after them, and exactly two edges have to go.
        make_short_start(edge, 2 * tiny);
        make_short_start(edge, tiny);
        int const before = edgesOf(body).count();
        smallEdges.run(body);
        EXPECT_EQ(edgesOf(body).count(), before - 2);
        EXPECT_EQ(flawsOf(body), "");
    }
}

// The kernel keeps short edges at the end of a sliver, which would close with them. Where two are in a row, it does.
TEST(SmallElements, ASliverClosesAtAnEndThatIsCut) {
    for (bool const isCut : {false, true}) {
        BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
        std::vector<EDGE*> end;
        // The ends are about 2e-4 long and the long sides several units, so a length below 1 picks
        // an end. Only the first is taken; the other stays whole in both runs.
        for (COEDGE const* const side : detail::ring(make_sliver(rectangle(body), tiny)->loop()))
            if (side->edge()->length() < 1 && end.empty()) end.push_back(side->edge());
        if (isCut) end.push_back(make_cut(end[0]));
        int const before = edgesOf(body).count();
        smallEdges.run(body);
        for (EDGE const* const edge : end) EXPECT_EQ(edge->dead(), isCut);
        EXPECT_EQ(edgesOf(body).count(), isCut ? before - 2 : before);
        EXPECT_EQ(flawsOf(body), "");
    }
}

// By the length that was asked for, and by what is small beside the body. A hole is none, however small.
TEST(SmallElements, WhatIsLargerStays) {
    auto const block = [] { return make_block({0, 0, 0}, {10, 10, 4}); };
    auto const with = [&](auto const& add) {
        // The function is called long after with has returned, so it copies both block and add.
        // Captured by reference, they could be gone by then.
        return [=] {
            BODY* const body = block();
            add(body);
            return body;
        };
    };
    struct {
        char const* name;
        std::function<BODY*()> make;
        void (*step)(Ko_PostProcessUtil&);
    } const cases[] = {
        {"edge longer than asked", with([](BODY* body) { make_short_start(straightEdge(body), tiny); }),
         [](Ko_PostProcessUtil& cleanup) { cleanup.removeSmallEdges(0.1 * tiny, false); }},
        {"edge longer than asked, one by one", with([](BODY* body) { make_short_start(straightEdge(body), tiny); }),
         [](Ko_PostProcessUtil& cleanup) { cleanup.removeSmallEdges(0.1 * tiny, true); }},
        {"ledge that is no sliver on this body", with([](BODY* body) { make_sliver(rectangle(body), 5e-3); }),
         [](Ko_PostProcessUtil& cleanup) { cleanup.removeSliverFaces(1.0, false); }},
        {"ledge of a long part, by the kernel's measure",
         [] {
             BODY* const body = make_block({0, 0, 0}, {2000, 40, 40});
             make_sliver(rectangle(body), 0.025);
             return body;
         },
         [](Ko_PostProcessUtil& cleanup) { cleanup.removeSliverFaces(1.0, true); }},
        {"closed line longer than asked", with([](BODY* body) { make_closed_line(straightEdge(body), tiny); }),
         [](Ko_PostProcessUtil& cleanup) { cleanup.removeSingleVertexSmallLinearEdge(0.1 * tiny); }},
        {"pinhole",
         [] {
             // Taken as a radius, 2e-5 gives a rim about 1.3e-4 long, which is less than the 2e-4
             // asked for. The length alone would let it go; it must stay because it is a circle
             // and not a line.
             return make_drilled_block({0, 0, 0}, {10, 10, 4}, 0.1 * tiny);
         },
         [](Ko_PostProcessUtil& cleanup) { cleanup.removeSingleVertexSmallLinearEdge(tiny); }},
    };
    for (auto const& each : cases) {
        SCOPED_TRACE(each.name);
        BODY* const body = each.make();
        std::string const before = text_of(body);
        Ko_PostProcessUtil cleanup(Ko_BodyTag::of(body));
        each.step(cleanup);
        EXPECT_EQ(text_of(body), before);
    }
}

TEST(SmallElements, AWireOfShortEdgesIsNotLost) {
    // Its edges are 5e-6 and 3e-6 long, so each one is small enough to go, and with them the whole
    // body would.
    BODY* const body = make_wire({{0, 0, 0}, {5e-6, 0, 0}, {5e-6, 3e-6, 0}}, {{0, 1}, {1, 2}});
    expectUnchangedBy(std::array{smallEdges, smallEdgesOneByOne, withoutExtent}, body);
}

TEST(SmallElements, AFinelyDividedCurveKeepsItsShape) {
    // The arc of 2 radians is cut into pieces 1e-4 long, each shorter than the edges that the same
    // step removes elsewhere. Together they make up a length of 2, so taking them one after
    // another would eat up the curve.
    constexpr int count = 20000;
    std::vector<QEBposition> points{{0, 0, 0}};
    std::vector<int> face{0};
    for (int i = 0; i <= count; ++i) {
        double const angle = 2.0 * i / count;
        points.emplace_back(std::cos(angle), std::sin(angle), 0);
        face.push_back(i + 1);
    }
    BODY* const body = make_polyhedron(points, {face});
    std::string before = text_of(body);
    smallEdgesOneByOne.run(body);
    EXPECT_EQ(text_of(body), before);

    ENTITY_LIST vertices; // each wider than its edges are long
    api_get_vertices(body, vertices);
    for (ENTITY* const vertex : vertices) {
        TVERTEX* tolerant = nullptr;
        check_outcome(api_replace_vertex_with_tvertex(static_cast<VERTEX*>(vertex), tolerant));
        // A tolerance of 0.01 covers about a hundred of the pieces on either side. The text has to
        // be taken again afterwards, since the vertices themselves have changed.
        tolerant->set_tolerance(0.01);
    }
    before = text_of(body);
    tolerantEdges.run(body);
    EXPECT_EQ(text_of(body), before);
}

// Each end of a blade lies between two arcs, which are as far apart as the blade is thick.
TEST(SmallElements, ThinBladesAndSheetsKeepTheirFaces) {
    BODY *const blade = make_plate({{0, 0, 1e-4}, {20, 0, 1e-4}}, 8), *sheet = nullptr;
    BODY* const other = make_plate({{0, 0, 1e-4}, {20, 0, 1e-4}}, 8);
    ENTITY_LIST faces;
    api_get_faces(other, faces);
    // This puts one face into a body of its own, and sheet stays null until then. Hence the
    // assertion: the loop below would otherwise run the step on nothing.
    ASSERT_TRUE(api_unhook_face(static_cast<FACE*>(faces[2]), sheet).ok()); // the lower end
    for (BODY* const body : {blade, sheet}) {
        std::string const before = text_of(body);
        slivers.run(body);
        EXPECT_EQ(text_of(body), before);
    }
}

// Its two sides lie on the same points, and so do the ends of the edges between them.
TEST(SmallElements, AWallOfNoThicknessLosesItsRim) {
    constexpr double drawn = 2e-6; // as long as such an edge is made, since its curve needs a direction
    BODY* const body = make_plate({{0, 0}, {10, 0}, {10, 5}, {10 - drawn, 5}, {10 - drawn, 1}, {0, 1}}, 3);
    double const volume = volumeOf(body);
    int const before = found(api_get_faces, body).count();
    for (VERTEX* const vertex : found<VERTEX>(body))
        if (QEBposition const at = vertex->geometry()->coords(); at.x == 10 - drawn && at.y == 5)
            vertex->geometry()->set_coords({10, at.y, at.z});
    withoutExtent.run(body);
    EXPECT_EQ(found(api_get_faces, body).count(), before - 1);
    EXPECT_EQ(flawsOf(body), "");
    EXPECT_NEAR(volumeOf(body), volume, 1e-4);
}

// Round a hole that is a point or a line, all of the ball is left.
TEST(SmallElements, ABallStaysWhenItsHoleCloses) {
    constexpr double radius = 5, point = 1e-7;
    auto const onBall = [](double x, double y) {
        return QEBposition(x, y, std::sqrt(radius * radius - x * x - y * y));
    };
    auto const arc = [](VERTEX* from, VERTEX* to) {
        QEBvector const start = from->geometry()->coords() - QEBposition(),
                        end = to->geometry()->coords() - QEBposition();
        // The arc belongs to a great circle and so lies on the ball. Its parameter starts at the
        // first point and ends at the angle between the two: from (-1, 0) to (1, 0) the dot
        // product is 23 and the cross product about 9.8 long, which gives 0.40. Both points in one
        // direction from the centre would leave no normal.
        return new EDGE(from, to, make_curve(ellipse({0, 0, 0}, normalise(start * end), start, 1.0)), 0, 9,
                        QEBinterval(0, std::atan2((start * end).len(), dot(start, end))));
    };
    auto const shortLine = [](VERTEX* from, VERTEX* to) {
        return new EDGE(from, to, make_curve(straight(from->geometry()->coords(), {0, 1, 0})), 0, 9,
                        QEBinterval(0, point));
    };
    auto const corner = [&](double x, double y) { return new VERTEX(new APOINT(onBall(x, y))); };
    VERTEX *const left = corner(-1, 0), *const right = corner(1, 0), *const beside = corner(1, point);
    struct {
        char const* name;
        std::vector<EDGE*> rim;
        bool isCovered; // by a disc
    } const holes[] = {
        {"a point", {make_circle(onBall(0, 0), {0, 0, 1}, {point, 0, 0})}, false},
        {"a point, covered", {make_circle(onBall(0, 0), {0, 0, 1}, {point, 0, 0})}, true},
        {"a line", {arc(left, right), shortLine(right, beside), arc(beside, left)}, false},
    };
    for (auto const& hole : holes) {
        SCOPED_TRACE(hole.name);
        std::vector<detail::loop_side> outside;
        // Each edge goes in front of the ones before and is reversed, so the loop runs round the
        // hole the other way and the face is what lies outside. The disc uses the same edge
        // forwards.
        for (EDGE* const edge : hole.rim) outside.insert(outside.begin(), {edge, 1});
        std::vector<FACE*> faces{make_face(sphere({0, 0, 0}, radius), {outside})};
        if (hole.isCovered) faces.push_back(make_face(plane(onBall(0, 0), {0, 0, 1}), {{{hole.rim[0], 0}}}));
        BODY* const body = make_body(faces);
        settle_ends(hole.rim);
        withoutExtent.run(body);
        EXPECT_EQ(found(api_get_faces, body).count(), 1);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), 4 * std::numbers::pi * radius * radius, 0.1);
    }
}

TEST(SmallElements, AFaceOnAnEndlessOffsetHasExtent) {
    cone const tube(ellipse({0, 0, 0}, {0, 0, 1}, {2, 0, 0}, 1.0), 0.0, 1.0);
    QEBpar_box const part(QEBinterval(0, 5), QEBinterval(0, 2));
    BODY* const body = make_sheet(spline(new off_spl_sur(tube, 0.5)), part);
    facesWithoutExtent.run(body);
    EXPECT_EQ(found(api_get_faces, body).count(), 1);
}

// Both ends of the edge, and all of its middle, must lie close together: a curve that crosses itself there is no point.
TEST(SmallElements, AnEdgeThatReturnsIsNotSmall) {
    BODY* const body = make_cube();
    EDGE* const edge = make_short_start(straightEdge(body), tiny);
    QEBposition const from = edge->start_position(), to = edge->end_position();
    QEBvector const out(0, 0, -0.3), aside = QEBvector(0.3, 0.3, 0);
    // The curve makes two wide loops and passes through its start between them. Its ends are 2e-4
    // apart and its fourth point is the start itself, so a test of the ends and the middle alone
    // would take it for a point.
    QEBposition const points[] = {
        from, from + out + aside, from + out - aside, from, from - out + aside, from - out - aside, to};
    edge->set_geometry(make_curve(intcurve(bs3_curve_interp(7, points, NULL_REF, NULL_REF, 0.0), 0.0)));
    smallEdgesOneByOne.run(body);
    EXPECT_FALSE(edge->dead());
}

TEST(SmallElements, ToleranceReachesAlongAnEdge) {
    // Without any tolerance even 1e-9 doesn't count. A bent edge strays 0.1 from its line, which
    // vertices of 3 cover and vertices of 0.05 don't, though its ends are just 0.01 apart. Equal
    // tolerance and length, 0.05 each, count as no overlap. Reach alone doesn't decide either: 0.5
    // at both ends of 0.3 is expected to be false.
    struct {
        double start, end, length;
        bool isBent, overlaps;
    } const cases[] = {
        {0, 0, 1e-9, false, false}, {0.05, 0, 0.03, false, true}, {0.5, 0.5, 0.3, false, false},
        {2, 1.5, 1.8, false, true}, {2, 0.5, 0.05, false, false}, {0.05, 0.05, 0.01, true, false},
        {3, 3, 0.1, true, true},    {1e-8, 0, 5e-7, false, true}, {0.05, 0.05, 0.05, false, false},
    };
    for (auto const& each : cases) {
        SCOPED_TRACE(testing::Message() << each.start << ", " << each.end << " over " << each.length);
        QEBposition const from(0, 0, 0), to(each.length, 0, 0);
        auto const vertex = [](QEBposition const& point, double tolerance) -> VERTEX* {
            // A tolerance of 0 makes a plain vertex, so those rows also cover edges with only one
            // tolerant end or none. The return type has to be written out, as the two branches
            // give different pointers.
            if (tolerance == 0.0) return vertex_at(point);
            return new TVERTEX(new APOINT(point), tolerance);
        };
        EDGE* const edge = line_between(vertex(from, each.start), vertex(to, each.end));
        if (each.isBent) {
            QEBposition const points[] = {from, from + QEBvector(0, 0.1, 0), to};
            edge->set_geometry(make_curve(intcurve(bs3_curve_interp(3, points, NULL_REF, NULL_REF, 0.0), 0.0)));
        }
        EXPECT_EQ(ko_doTolVerticesOverlap(Ko_EdgeTag::of(edge)), each.overlaps);
    }
}

// What a short edge had between its ends was rounded away. A longer one was told wrongly, and others mend that.
TEST(SmallElements, AShortLineThatEndsWhereItStartsIsAPoint) {
    for (double const length : {0.005, 0.05}) {
        BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
        make_closed_line(straightEdge(body), length);
        withoutExtent.run(body);
        // A block has 12 edges and the closed line is the thirteenth. The limit lies somewhere
        // between 0.005 and 0.05.
        EXPECT_EQ(edgesOf(body).count(), length < 0.01 ? 12 : 13);
    }
}

TEST(SmallElements, AnEdgeThatLacksSomethingIsNotSmall) {
    // The first entry takes nothing away and is the control: an edge of 0.03 between vertices of
    // 0.05 does overlap. Without it the other rows would also pass if the answer were no for every
    // edge.
    void (*const losses[])(EDGE*) = {
        [](EDGE*) {},
        [](EDGE* edge) { edge->set_geometry(nullptr); },
        [](EDGE* edge) { edge->set_start(nullptr); },
        [](EDGE* edge) { edge->set_end(nullptr); },
        [](EDGE* edge) { edge->set_end(edge->start()); },
    };
    for (auto const lose : losses) {
        EDGE* const edge =
            line_between(new TVERTEX(new APOINT({0, 0, 0}), 0.05), new TVERTEX(new APOINT({0.03, 0, 0}), 0.05));
        lose(edge);
        EXPECT_EQ(ko_doTolVerticesOverlap(Ko_EdgeTag::of(edge)), lose == losses[0]);
    }
}

TEST(SmallElements, TellWhatTheyDo) {
    // Has to exist before the steps run in order to hear them. The cube has nothing to remove, yet
    // each step still reports its start and its end.
    VORNEventRecorder const heard;
    Ko_PostProcessUtil cleanup(Ko_BodyTag::of(make_cube()));
    cleanup.removeSmallEdges(1.0, true);
    cleanup.removeSliverFaces(1.0, true);
    EXPECT_EQ(heard.GetLines(),
              (std::vector<std::string>{"QEBCStartTaskEvent \"RemoveSmallEdgesStart\" \"RemoveSmallEdges\" 50",
                                        "VORNEndTaskEvent 0 \"RemoveSmallEdgesEnd\" \"RemoveSmallEdges\" 50 true",
                                        "QEBCStartTaskEvent \"RemoveSliverFacesStart\" \"RemoveSliverFaces\" 50",
                                        "VORNEndTaskEvent 0 \"RemoveSliverFacesEnd\" \"RemoveSliverFaces\" 50 true"}));
}

TEST(SmallElements, WithoutABodyEachStepReportsThat) {
    // The reports are kept outside the test, so earlier ones have to go before counting. The
    // constructor adds the first and the four steps one each, which makes 5; Ko_ScribeRem adds
    // none.
    Gk_ErrMgr::ClearReports();
    Ko_PostProcessUtil cleanup(nullptr);
    EXPECT_EQ(Gk_ErrMgr::GetReports().size(), 1u);
    cleanup.removeSliverFaces(1.0, true);
    cleanup.removeSmallTolerantEdges(true);
    cleanup.removeSingleVertexSmallLinearEdge(1.0);
    cleanup.removeSmallEdges(1.0, true);
    EXPECT_EQ(Gk_ErrMgr::GetReports().size(), 5u);
    Ko_ScribeRem(nullptr).removeScribes(true);
    EXPECT_EQ(Gk_ErrMgr::GetReports().size(), 5u);
}

// As where two solids were joined that nearly fit. What the check calls a face without area is what goes.
TEST(SmallElements, ALedgeThatNobodyCouldTellGoes) {
    // The outline has 6 sides, which makes 8 faces with bottom and top, and the ledge is the one
    // that may go. The widest adds 2.2e-6 * 2 * 3 = 1.3e-5 to the volume of 48, so the same check
    // holds whether it stays or not.
    for (double const width : {1.2e-6, 1.9e-6, 2.2e-6}) {
        SCOPED_TRACE(width);
        BODY* const body = make_plate({{0, 0}, {4, 0}, {4, 2}, {4 + width, 2}, {4 + width, 4}, {0, 4}}, 3);
        withoutExtent.run(body);
        EXPECT_EQ(found(api_get_faces, body).count(), width < 2e-6 ? 7 : 8);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(volumeOf(body), 48.0, 1e-4);
    }
}

} // namespace
