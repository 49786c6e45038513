/*
 * Runs the vertex repairs of Ko_VertexUtil, and its sewing of overlapping edges, against small
 * bodies that are built and then spoilt on purpose. Three of the repairs are wrapped as Step
 * objects, so that one test can run several of them over the same input. A test typically makes a
 * body, cuts an edge, doubles a corner or widens a tolerance, runs a step, and then compares the
 * counts of edges and vertices, the area and the flaws found. Steps change the body in place, so
 * whatever is to be compared later is read before the run. Options and the units of the file are
 * shared by the whole process, and tests set them before the step that depends on them.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

#include "cleanup/vertex_cleanup.h"
#include "model/walks.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/events.h"
#include "platform/framework/documents/links.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/file_info.h"
#include "tests/cleanup/repair_steps.h"
#include "tests/support/body_variants.h"
#include "tests/support/broken_bodies.h"
#include "tests/support/default_options.h"
#include "tests/support/real_parts.h"
#include "tests/support/shaping.h"
#include "tests/support/soundness.h"
#include "tests/support/structure.h"

namespace {

// Two hundred times the 1e-6 below which the coincident step joins vertices, so a gap of this size
// is left to the tolerant step and needs a tolerance that covers it.
constexpr double tiny = 2e-4;

Step const redundant{"redundant vertices", [](BODY* body) { Ko_VertexUtil(body).removeRedundantVertices(); }};
Step const coincident{"coincident vertices", [](BODY* body) { Ko_VertexUtil(body).remDuplVerticesByReplaceVert(); }};
Step const tolerant{"vertices within tolerance",
                    [](BODY* body) { Ko_VertexUtil(body).remDuplVerticesByChangeVertGeom(); }};
// These are copies, so their addresses differ from those of the three steps above. The fault table
// and the loops below point to the originals, and a comparison such as step == &coincident holds
// only for those.
Step const allSteps[] = {redundant, coincident, tolerant};

// A default argument isn't part of a function pointer's type, so the third argument, which direct
// calls of get_vertices leave out, has to be given here.
int countOf(BODY* body, void (*get)(ENTITY*, ENTITY_LIST&, PAT_NEXT_TYPE)) {
    ENTITY_LIST parts;
    get(body, parts, 0);
    return parts.count();
}

// The vertex passed in is replaced and not changed, so callers go on with the returned one or ask
// the edge for its end again.
TVERTEX* widen(VERTEX* vertex, double tolerance) {
    TVERTEX* wide = nullptr;
    check_outcome(api_replace_vertex_with_tvertex(vertex, wide));
    wide->set_tolerance(tolerance);
    return wide;
}

// Tests here set options and don't put them back, so each one depends on the fixture for the
// values it starts with.
class Vertices : public DefaultOptionsTest {};

TEST_F(Vertices, SoundBodiesStayAsTheyAre) {
    // ChangeVertexGeom lets the tolerant step move vertices, so a sound body has to survive both
    // with and without that permission.
    for (bool const mayMove : {false, true}) {
        Ko_OptionDoc::ChangeVertexGeom->SetValue(mayMove);
        expectSoundBodiesUnchangedBy(allSteps);
    }
}

// Each entry holds a name, a maker that spoils the body, and the steps that are expected to mend
// it. The short edge, for instance, is 2e-4 long and its end is widened to 4e-4, so the end
// reaches over the whole edge.
BodyFault const faults[] = {
    {"edge cut in two", [](BODY* body) { make_cut(straightEdge(body)); }, {&redundant}},
    {"edge cut in four",
     [](BODY* body) {
         EDGE* const edge = straightEdge(body);
         // The inner cut makes two pieces and returns the new one, which the outer cut divides
         // again. That makes three, and the cut of the first piece below makes four.
         make_cut(make_cut(edge));
         make_cut(edge);
     },
     {&redundant}},
    {"doubled corner",
     [](BODY* body) {
         // 4e-7 is below the resolution of 1e-6, so the coincident step mends this without any
         // tolerance, and so does the tolerant one.
         make_doubled_start(straightEdge(body), {4e-7, 0, 0});
     },
     {&coincident, &tolerant}},
    {"short edge within the tolerance of its end",
     [](BODY* body) { widen(make_short_start(straightEdge(body), tiny)->end(), 2 * tiny); },
     {&redundant, &tolerant}},
    {"doubled corner within its tolerance",
     [](BODY* body) {
         // The two corners are 2e-4 apart, too far for the coincident step, but one of them now
         // reaches 4e-4.
         widen(make_doubled_start(straightEdge(body), {0, tiny, 0}), 2 * tiny);
     },
     {&tolerant}},
};

TEST_F(Vertices, EachFaultIsMendedByItsStepsAndLeftByTheOthers) {
    // Every maker in the table starts from straightEdge, so the predicate asks for bodies that
    // have one.
    expectMendedByTheirSteps(faults, allSteps, [](BODY* body) { return straightEdge(body) != nullptr; },
                             {get_edges, get_vertices});
}

// Lines and arcs of every sample, cut in three, run on as before.
TEST_F(Vertices, CutsInAnyEdgeHeal) {
    forEachBody(sample_bodies(), [](BODY* body) {
        // A sample may have flaws of its own, so the result is compared with what was there before
        // and not with an empty text.
        std::string const flaws = flawsOf(body);
        int const edges = countOf(body, get_edges);
        double const area = areaOf(body);
        // The list is taken before the first cut, so the new pieces aren't visited and cut in
        // their turn.
        for (ENTITY* const entity : edgesOf(body)) {
            auto* const edge = static_cast<EDGE*>(entity);
            curve const* const shape = detail::shape_of(edge);
            // Left out are edges of wires, which have no loop, closed edges, which don't heal
            // completely (see the next test), and curves that are neither lines nor ellipses.
            if (!edge->coedge()->loop() || edge->closed() || (!is_straight(shape) && !is_ellipse(shape))) continue;
            make_cut(edge);
            make_cut(edge);
        }
        redundant.run(body);
        EXPECT_EQ(countOf(body, get_edges), edges);
        EXPECT_EQ(flawsOf(body), flaws);
        EXPECT_NEAR(areaOf(body), area, 1e-6 * area);
    });
}

TEST_F(Vertices, ACircleKeepsTwoVertices) {
    BODY* const body = make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
    for (ENTITY* const entity : edgesOf(body))
        if (auto* const edge = static_cast<EDGE*>(entity); edge->closed()) {
            // Two cuts turn the closed rim into three edges with three vertices. The step may take
            // away one of them, which leaves two halves. The drilled hole has two rims, hence two
            // edges fewer in all.
            make_cut(edge);
            make_cut(edge);
        }
    int const edges = countOf(body, get_edges);
    redundant.run(body);
    EXPECT_EQ(countOf(body, get_edges), edges - 2); // one for each rim
    EXPECT_EQ(flawsOf(body), "");
}

// A flat face with these corners.
BODY* outlineOf(std::vector<QEBposition> const& corners) {
    // The corners are used in the order given, as one polygon, so edge i leads from corner i to
    // the next and the last one leads back to corner 0. Tests below rely on this when they pick
    // edges by index.
    std::vector<int> face;
    for (std::size_t i = 0; i < corners.size(); ++i) face.push_back(static_cast<int>(i));
    return make_polyhedron(corners, {face});
}

// However small the angle: a corner that stands off the line between its neighbours is part of the shape.
TEST_F(Vertices, OnlyWhatLeavesTheShapeRunsOn) {
    // A corner stands off the line between its neighbours by about before * after * sin(angle) /
    // (before + after). That is 1.3 in the first case and 1.7e-4 in the second, far above the
    // resolution of 1e-6, so both stay. With a tiny edge at 1.5 degrees it is 2.6e-7, and the
    // corner goes. At 2 degrees it is 3.5e-7, still below the resolution, but the corner stays, so
    // the angle has a limit of its own.
    struct {
        char const* what;
        double before, after, degrees; // the lengths of the edges at the corner, and the angle between them
        bool isMerged;
    } const cases[] = {{"a corner of a long outline", 100, 100, 1.5, false},
                       {"a corner beside a short edge", 1, 100, 0.01, false},
                       {"a tiny edge in front of a long one", 1e-5, 100, 1.5, true},
                       {"a tiny edge behind a long one", 100, 1e-5, 1.5, true},
                       {"a tiny edge at a real angle", 1e-5, 100, 2.0, false}};
    for (auto const& each : cases) {
        SCOPED_TRACE(each.what);
        double const angle = each.degrees * std::numbers::pi / 180;
        // The first edge runs along x and the second turns away from it by the angle, so the angle
        // is 0 when both lie on one line.
        QEBposition const far(each.before + each.after * std::cos(angle), each.after * std::sin(angle), 0);
        BODY* const body = outlineOf({{0, 0, 0}, {each.before, 0, 0}, far, {0, 200, 0}});
        double const area = areaOf(body);
        redundant.run(body);
        EXPECT_EQ(countOf(body, get_edges), each.isMerged ? 3 : 4);
        // Dropping a corner takes a triangle of half before * after * sin(angle) from the face.
        // For the tiny edges that is about 1.3e-5, well within this bound.
        EXPECT_NEAR(areaOf(body), area, 1e-3);
        EXPECT_EQ(flawsOf(body), "");
    }
}

// An edge round the left side of its way (1), or the right one (-1). Its curve ends where it does.
std::function<EDGE*(VERTEX*, VERTEX*)> arcRound(QEBposition const& centre, QEBvector const& major, double side = 1,
                                                double ratio = 1) {
    // The function is stored in a table and called later, so it copies its arguments. References
    // to temporaries such as 2 * radius would dangle by then.
    return [=](VERTEX* from, VERTEX* to) {
        // The sign of the normal sets the direction in which the parameter grows: anticlockwise
        // about the centre for 1, clockwise for -1.
        ellipse shape(centre, {0, 0, side}, major, ratio);
        QEBinterval const range(shape.param(from->geometry()->coords()), shape.param(to->geometry()->coords()));
        shape.limit(range);
        return new EDGE(from, to, make_curve(shape), 0, 9, range);
    };
}

EDGE* turnedLine(VERTEX* from, VERTEX* to) {
    QEBposition const end = to->geometry()->coords();
    // The line starts at the far end and points back to the near one, and the last argument marks
    // the edge as running against its curve. The edge still leads from the first vertex to the
    // second.
    return new EDGE(from, to, make_curve(straight(end, normalise(from->geometry()->coords() - end))), 1);
}

// Two edges that meet smoothly are one if they have one curve. Short ones may look so without it.
TEST_F(Vertices, OnlyWhatHasOneCurveRunsOn) {
    // A circle of radius 5 leaves its tangent by 0.002 * 0.002 / 10 = 4e-7 after one step. That is
    // below the resolution, so positions can't tell such a short arc from a line, and the step has
    // to compare the curves themselves.
    double constexpr step = 0.002, size = 5, rise = step * step / (2 * size); // off its tangent
    QEBposition const origin(0, 0, 0), left(0, size, 0), right(0, -size, 0);
    QEBvector const radius(size, 0, 0);
    // The heights of the end points follow from the curvature at the origin. A circle of radius 10
    // rises half as much as one of radius 5. An ellipse with half axes 10 and 5 rises a quarter as
    // much on its broad side, and twice as much on its narrow one. Two lines are merged if both
    // are plain or both tolerant, but not if only one of them is.
    struct {
        char const* name;
        std::function<EDGE*(VERTEX*, VERTEX*)> first, second; // through the origin
        QEBposition from, to;
        bool isMerged;
        std::array<double, 2> tolerances = {}; // of the tolerant ones
    } const cases[] = {
        {"line, and line told backwards", line_between, turnedLine, {-3, 0, 0}, {4, 0, 0}, true},
        {"line told backwards, and line", turnedLine, line_between, {-3, 0, 0}, {4, 0, 0}, true},
        {"short line, and line told backwards", line_between, turnedLine, {-1e-5, 2.6e-7, 0}, {4, 0, 0}, true},
        {"arcs of one circle", arcRound(left, radius), arcRound(left, radius), {-size, size, 0}, {size, size, 0}, true},
        {"line and arc", line_between, arcRound(left, radius), {-3, 0, 0}, {step, rise, 0}, false},
        {"arc to the left and arc to the right",
         arcRound(left, radius),
         arcRound(right, radius, -1),
         {-step, rise, 0},
         {step, -rise, 0},
         false},
        {"arcs of two sizes",
         arcRound(left, radius),
         arcRound({0, 2 * size, 0}, 2 * radius),
         {-step, rise, 0},
         {step, 0.5 * rise, 0},
         false},
        {"arcs that are merely alike",
         arcRound(left, radius),
         arcRound(left, (1 + 1e-14) * radius),
         {-step, rise, 0},
         {step, rise, 0},
         false},
        {"ellipses that are merely alike",
         arcRound(left, 2 * radius, 1, 0.5),
         arcRound(left, 2 * radius, 1, 0.5 + 1e-14),
         {-step, rise / 4, 0},
         {step, rise / 4, 0},
         false},
        {"broad and narrow side of an ellipse",
         arcRound(left, 2 * radius, 1, 0.5),
         arcRound({0, 2 * size, 0}, {0, 2 * size, 0}, 1, 0.5),
         {-step, rise / 4, 0},
         {step, 2 * rise, 0},
         false},
        {"line and tolerant line", line_between, line_between, {-3, 0, 0}, {4, 0, 0}, false, {0.01, 0}},
        {"tolerant lines", line_between, line_between, {-3, 0, 0}, {4, 0, 0}, true, {0.01, 0.02}},
        {"tolerant lines the other way round", line_between, line_between, {-3, 0, 0}, {4, 0, 0}, true, {0.02, 0.01}},
    };
    for (auto const& each : cases) {
        SCOPED_TRACE(each.name);
        // Both edges under test end at the one vertex at the origin. The fourth corner, far above,
        // closes the outline, which gives four edges before the run and three if the two become
        // one.
        VERTEX* const corners[] = {vertex_at(each.from), vertex_at(origin), vertex_at(each.to), vertex_at({0, 30, 0})};
        EDGE* const edges[] = {each.first(corners[0], corners[1]), each.second(corners[1], corners[2]),
                               line_between(corners[2], corners[3]), line_between(corners[3], corners[0])};
        FACE* const face =
            make_face(plane(origin, {0, 0, 1}), {{{edges[0], 0}, {edges[1], 0}, {edges[2], 0}, {edges[3], 0}}});
        face->set_sides(1);
        BODY* const body = make_body({face});
        settle_ends({edges[0], edges[1], edges[2], edges[3]});
        // The body is put together by hand, so it is checked before the run. A flaw found later
        // then comes from the change of tolerance or from the step.
        ASSERT_EQ(flawsOf(body), "");
        // A tolerance of 0 leaves the edge a plain one. This comes after the check above, because
        // it replaces the edges that the face was built from.
        for (int const i : {0, 1})
            if (TEDGE* made = nullptr; each.tolerances[i] > 0) {
                check_outcome(api_replace_edge_with_tedge(edges[i], made));
                made->set_tolerance(each.tolerances[i]);
            }
        double const area = areaOf(body);
        redundant.run(body);
        EXPECT_EQ(countOf(body, get_edges), each.isMerged ? 3 : 4);
        EXPECT_EQ(countOf(body, get_vertices), each.isMerged ? 3 : 4);
        // A merged edge has to keep the larger of the two tolerances, whichever half had it: 0.02
        // for both orders of 0.01 and 0.02. Without tolerant edges both sides of the comparison
        // are 0.
        double widest = 0;
        for (EDGE const* const edge : found<EDGE>(body)) widest = std::max(widest, edge->tolerance());
        EXPECT_EQ(widest, std::ranges::max(each.tolerances));
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-6 * area);
    }
}

// Along one straight edge a wall that bends by a degree would no longer be bounded.
TEST_F(Vertices, TheBorderOfABentWallKeepsItsBends) {
    double const angle = std::numbers::pi / 180;
    std::vector<QEBposition> net;
    std::vector<VERTEX*> top, bottom;
    // Two stretches of 10, the second turned by one degree. The bend stands about 0.087 off the
    // straight line from end to end, so an edge without it would leave the wall.
    for (QEBposition const& point : {QEBposition(0, 0, 0), QEBposition(10, 0, 0),
                                     QEBposition(10 + 10 * std::cos(angle), 10 * std::sin(angle), 0)}) {
        // Each lower point is followed by the one 5 above it. The surface expects its control
        // points in this order, and net.back() below is the upper one because of it.
        net.insert(net.end(), {point, point + QEBvector(0, 0, 5)});
        bottom.push_back(vertex_at(point));
        top.push_back(vertex_at(net.back()));
    }
    // Three control points along and two across, both of degree 1, need 3 + 2 = 5 and 2 + 2 = 4
    // knots. The inner knot at 1 is where the wall bends.
    double const along[] = {0, 0, 1, 2, 2}, across[] = {0, 0, 1, 1};
    int uPole = 0, vPole = 0;
    spline const wall(bs3_surface_from_ctrlpts(1, 0, 0, uPole, 3, 1, 0, 0, vPole, 2, net.data(), nullptr, QEBresabs, 5,
                                               along, 4, across, QEBresnor));
    // Along the bottom, up, back along the top and down again. The first corner is repeated so
    // that the loop below can pair each corner with the next: seven entries give six edges.
    VERTEX* const corners[] = {bottom[0], bottom[1], bottom[2], top[2], top[1], top[0], bottom[0]};
    std::vector<detail::loop_side> border;
    for (int i = 0; i < 6; ++i) border.push_back({line_between(corners[i], corners[i + 1]), 0});
    FACE* const face = make_face(wall, {border});
    face->set_sides(1);
    BODY* const body = make_body({face});
    sg_add_pcurves_to_entity(body);
    redundant.run(body);
    // The two bends at the top and the two halves at the bottom are all kept, so nothing of the
    // border has run on.
    EXPECT_EQ(countOf(body, get_edges), 6);
    EXPECT_EQ(flawsOf(body), "");
}

BODY* discOf(int corners, double radius) {
    std::vector<QEBposition> points;
    for (int i = 0; i < corners; ++i) {
        // Equal steps round the circle, without the full turn itself, which would repeat the first
        // corner.
        double const angle = 2 * std::numbers::pi * i / corners;
        points.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0);
    }
    return outlineOf(points);
}

TEST_F(Vertices, AFineOutlineKeepsItsShape) {
    constexpr int count = 2000;
    BODY* const body = discOf(count, 30);
    double const area = areaOf(body);
    redundant.run(body);
    // With 2000 corners on a radius of 30 each edge is about 0.094 long, and a corner stands about
    // 1.5e-4 off the line between its neighbours. The bound leaves room for some loss, but not for
    // corners that vanish one after another because each angle is only 0.18 degrees.
    EXPECT_GE(countOf(body, get_edges), count / 2);
    EXPECT_EQ(flawsOf(body), "");
    // A regular polygon with n corners falls short of its circle by about 6.6 / (n * n) of the
    // area. Going from 2000 corners to 1000 would cost about 5e-6, so the bound still holds at the
    // fewest edges allowed above.
    EXPECT_NEAR(areaOf(body), area, 1e-5 * area);
    std::string const after = text_of(body);
    // A second run must find nothing more to do. Otherwise a shape would wear away a little each
    // time it is repaired.
    redundant.run(body);
    EXPECT_EQ(text_of(body), after);
}

// Corners that stand off by about the tolerance may go or stay, but not a few more with each run.
TEST_F(Vertices, ARoughSideIsSmoothedInOneRun) {
    for (int wave = 1; wave <= 100; ++wave) {
        std::vector<QEBposition> corners{{0, 10, 0}, {0, 0, 0}};
        // The gaps grow from 0.1 to 1.9, and the heights lie within 1e-6 on either side of the
        // line. Each value of wave gives another fixed pattern, so a failure can be repeated from
        // the number printed with it.
        for (int i = 1; i < 10; ++i) corners.emplace_back(0.1 * i * i, 1e-6 * std::sin(wave * i), 0);
        corners.emplace_back(10, 0, 0);
        BODY* const body = outlineOf(corners);
        redundant.run(body);
        EXPECT_EQ(flawsOf(body), "");
        std::string const after = text_of(body);
        redundant.run(body);
        EXPECT_EQ(text_of(body), after) << wave;
    }
}

// Each vertex reaches its neighbours, and all together would reach round the whole outline.
TEST_F(Vertices, AFineOutlineOfTolerantVerticesStays) {
    BODY* const body = discOf(2000, 1);
    // Neighbours are about 0.0031 apart, so a tolerance of 0.01 reaches three of them on either
    // side. Joining whatever is within reach, and then whatever that reaches, would take in all
    // 2000.
    for (ENTITY* const edge : edgesOf(body)) widen(static_cast<EDGE*>(edge)->start(), 0.01);
    std::string const before = text_of(body);
    for (bool const mayMove : {false, true}) {
        Ko_OptionDoc::ChangeVertexGeom->SetValue(mayMove);
        tolerant.run(body);
        // EXPECT_EQ would print both texts on a failure, and these describe thousands of entities.
        EXPECT_TRUE(text_of(body) == before);
    }
}

TEST_F(Vertices, WhatIsMarkedStays) {
    auto const named = [](char const* name) {
        // Only the pointer to the name is kept. That is enough because the names passed below are
        // string literals, which live as long as the program.
        return [name](EDGE* edge, VERTEX*) {
            Ko_AttribTransfer::SetIntegerAttrib(edge, name, 3, true, split_action(), merge_action(), trans_action(),
                                                copy_action());
        };
    };
    std::function<void(EDGE*, VERTEX*)> const marks[] = {named("ATTRIB_XTOLM_ALIAS"), named("ATTRIB_XTOLM_LAYER"),
                                                         [](EDGE* edge, VERTEX*) { new NO_MERGE_ATTRIB(edge); },
                                                         [](EDGE*, VERTEX* between) { new NO_MERGE_ATTRIB(between); }};
    // Each mark is tried on either piece, since it mustn't matter which of the two would have
    // gone.
    for (auto const& mark : marks)
        for (bool const isFirst : {true, false}) {
            BODY* const body = make_cube();
            EDGE *const edge = straightEdge(body), *const rest = make_cut(edge);
            mark(isFirst ? edge : rest, rest->start());
            redundant.run(body);
            // The twelve edges of a cube and the one that the cut added.
            EXPECT_EQ(countOf(body, get_edges), 13);
        }
}

TEST_F(Vertices, PolesAndWiresKeepTheirVertices) {
    EDGE* const seam = static_cast<EDGE*>(edgesOf(make_sphere({0, 0, 0}, 3))[0]);
    EDGE* const line = static_cast<EDGE*>(edgesOf(make_wire({{0, 0, 0}, {1, 0, 0}}, {{0, 1}}))[0]);
    EDGE* const side = straightEdge(make_cube());
    // getPole goes by the edge and vertex it is given, so the helper works here without a body.
    Ko_VertexUtil const util(nullptr);
    // Apart from real poles, the answer is also true for the end of a wire's edge. It is false for
    // a corner between faces, and a null edge or vertex gives false as well.
    EXPECT_TRUE(util.getPole(seam, seam->start()));
    EXPECT_TRUE(util.getPole(line, line->start()));
    EXPECT_FALSE(util.getPole(side, side->start()));
    EXPECT_FALSE(util.getPole(nullptr, side->start()));
    EXPECT_FALSE(util.getPole(side, nullptr));
}

// One edge over a pole has no trace on the ball.
TEST_F(Vertices, HalvesOfACircleThatMeetAtAPoleStayTwo) {
    // The circle lies in the plane y = 0 and has radius 3, so it passes through both poles of the
    // ball, at z = 3 and z = -3. It bounds half of the ball and the flat disc that closes it.
    EDGE* const rim = make_circle({0, 0, 0}, {0, 1, 0}, {0, 0, 3});
    BODY* const body = make_body(
        {make_face(sphere({0, 0, 0}, 3), {{{rim, 0}}}), make_face(plane({0, 0, 0}, {0, -1, 0}), {{{rim, 1}}})});
    settle_ends({rim});
    api_split_edges_at_poles(body);
    // Splitting at the poles left two halves, and one cut in each makes four. The new vertices can
    // go again, but those at the poles have to stay.
    for (ENTITY* const half : edgesOf(body)) make_cut(static_cast<EDGE*>(half));
    EXPECT_EQ(countOf(body, get_edges), 4);
    redundant.run(body);
    EXPECT_EQ(countOf(body, get_edges), 2);
    std::string const after = text_of(body);
    // Splitting once more changes nothing if no edge runs over a pole, so an equal text shows that
    // the halves still end there.
    api_split_edges_at_poles(body);
    EXPECT_EQ(text_of(body), after);
}

TEST_F(Vertices, TellWhatTookThePlaceOfAnother) {
    BODY* const body = make_cube();
    EDGE* const edge = straightEdge(body);
    EDGE* const rest = make_cut(edge);
    // The new piece may lie before or after the old one, so the two are put in order: the first
    // ends where the second begins.
    EDGE *const first = edge->start() == rest->end() ? rest : edge, *const second = first == edge ? rest : edge;
    VERTEX *const between = first->end(), *const far = second->end();
    // It has to exist before the steps run, to hear what they report.
    VORNEventRecorder const heard;
    redundant.run(body);
    tolerant.run(body);
    auto const replaced = heard.GetEvents<VORNEndProcessEntityEvent>();
    ASSERT_EQ(replaced.size(), 2u);
    // The redundant step reports the vertex first and then the edge. The first piece is kept and
    // now ends at the far vertex, which therefore counts as the successor of the one between.
    EXPECT_EQ(replaced[0].replaced.GetNativeEntity(), between);
    EXPECT_EQ(replaced[0].by.GetNativeEntity(), far);
    EXPECT_EQ(replaced[1].replaced.GetNativeEntity(), second);
    EXPECT_EQ(replaced[1].by.GetNativeEntity(), first);
    std::vector<std::string> const lines = heard.GetLines();
    // Two replacements from the redundant step, then the start and the end of the tolerant one,
    // which has nothing left to replace. The redundant step thus announces no task of its own.
    ASSERT_EQ(lines.size(), 4u);
    EXPECT_EQ(lines[2], "QEBCStartTaskEvent \"RemDuplVerticesByChangeVertGeomStart\" \"RemoveDuplicateVertices\" 50");
    EXPECT_EQ(lines[3],
              "VORNEndTaskEvent 0 \"RemDuplVerticesByChangeVertGeomEnd\" \"RemoveDuplicateVertices\" 50 true");
}

// Narrow triangles, one from each of these tips, in different directions. Each has vertices and edges of its own.
BODY* trianglesFrom(std::vector<QEBposition> const& tips) {
    std::vector<QEBposition> points;
    std::vector<std::vector<int>> faces;
    double const step = 2 * std::numbers::pi / static_cast<double>(tips.size());
    for (std::size_t i = 0; i < tips.size(); ++i) {
        int const first = static_cast<int>(points.size());
        double const angle = step * static_cast<double>(i);
        points.push_back(tips[i]);
        // Each triangle fills three tenths of its share of the full turn, so neighbours don't
        // overlap. Two tips give sides at 0 and 54 degrees and at 180 and 234. The outer corners
        // lie 3 away from the tip.
        for (double const side : {0.0, 0.3 * step})
            points.push_back(tips[i] + 3 * QEBvector(std::cos(angle + side), std::sin(angle + side), 0));
        faces.push_back({first, first + 1, first + 2});
    }
    return make_polyhedron(points, faces);
}

TEST_F(Vertices, CoincidentOnesBecomeTheLast) {
    // Joining needs a distance below 1e-6, and exactly 1e-6 is already too far. The pair on either
    // side of the origin is 6e-7 apart, with every coordinate changing its sign. The three tips
    // are 4e-7 and about 5.7e-7 apart.
    struct {
        char const* what;
        std::vector<QEBposition> tips;
        int left;
    } const cases[] = {{"half the resolution apart", {{0, 0, 0}, {5e-7, 0, 0}}, 1},
                       {"the resolution apart", {{0, 0, 0}, {1e-6, 0, 0}}, 2},
                       {"across the border of everything", {{-2e-7, -2e-7, 1e-7}, {2e-7, 2e-7, -1e-7}}, 1},
                       {"three", {{1, 0, 0}, {1, 4e-7, 0}, {1, 0, 4e-7}}, 1}};
    for (auto const& each : cases)
        for (Step const* const step : {&coincident, &tolerant}) {
            SCOPED_TRACE(std::string(each.what) + ", " + step->name);
            BODY* const body = trianglesFrom(each.tips);
            int const tips = static_cast<int>(each.tips.size());
            ENTITY_LIST vertices;
            get_vertices(body, vertices);
            step->run(body);
            // Two outer corners for each triangle, which are never near each other, and the tips
            // that are left.
            EXPECT_EQ(countOf(body, get_vertices), 2 * tips + each.left);
            // The list was filled before the run, in the order tip, corner, corner for each
            // triangle, so the third from the end is the last tip. Only the coincident step
            // promises to keep that one.
            EXPECT_FALSE(step == &coincident && vertices[vertices.count() - 3]->dead());
            EXPECT_EQ(flawsOf(body), "");
        }
}

TEST_F(Vertices, TheOneThatIsKeptReachesAsFarAsThoseThatWent) {
    BODY* const body = trianglesFrom({{1e-3, 0, 0}, {0, 0, 0}});
    VERTEX* const tip = static_cast<EDGE*>(edgesOf(body)[0])->start();
    // Setting each range to what it already is fixes the ends of the edges, so that they stay 1e-3
    // away when the vertex alone moves to the origin below.
    for (EDGE* const edge : detail::edges_at(tip)) edge->set_param_range(edge->param_range());
    tip->set_geometry(new APOINT({0, 0, 0}));
    TVERTEX* wide = nullptr;
    ASSERT_TRUE(api_replace_vertex_with_tvertex(tip, wide).ok());
    // Both tips are now in one place, but the edges of the first still begin 1e-3 away. The vertex
    // that is kept has to take over that reach, or the check for flaws would find a gap.
    coincident.run(body);
    EXPECT_EQ(countOf(body, get_vertices), 5);
    EXPECT_EQ(flawsOf(body), "");
}

TEST_F(Vertices, AWireHasThemToo) {
    for (Step const* const step : {&coincident, &tolerant}) {
        // Three edges meet at the second corner. Giving one of them a start of its own makes five
        // vertices out of four, and the step has to undo just that.
        BODY* const body = make_wire({{0, 0, 0}, {4, 0, 0}, {8, 3, 0}, {8, -3, 0}}, {{0, 1}, {1, 2}, {1, 3}});
        make_doubled_start(static_cast<EDGE*>(edgesOf(body)[1]), {4e-7, 0, 0});
        EXPECT_EQ(countOf(body, get_vertices), 5);
        step->run(body);
        EXPECT_EQ(countOf(body, get_vertices), 4);
        EXPECT_EQ(flawsOf(body), "");
    }
}

// As an import gives edges whose ends have no vertex in common. A line without length is a point.
BODY* separateWires(std::vector<std::pair<QEBposition, QEBposition>> const& lines) {
    BODY* body = nullptr;
    std::vector<SHELL*> shells;
    for (auto const& [from, to] : lines) {
        BODY* const one = from.distance_to_point(to) == 0 ? make_point(from) : make_wire({from, to}, {{0, 1}});
        SHELL* const shell = one->lump()->shell();
        // The first body lends its lump to all the shells. Every later shell is taken out of its
        // own body first, since it can have only one owner.
        if (body)
            detail::detach(shell);
        else
            body = one;
        shells.push_back(shell);
    }
    detail::set_parts(body->lump(), shells);
    return body;
}

TEST_F(Vertices, WiresThatMeetBecomeOne) {
    for (Step const* const step : {&coincident, &tolerant}) {
        SCOPED_TRACE(step->name);
        // Three lines form a triangle with gaps of 4e-7, 0 and 4e-7, and the fourth lies far away.
        // The three should become one closed wire in one shell, and the fourth should keep its
        // own.
        BODY* const body = separateWires(
            {{{0, 0, 0}, {4, 0, 0}}, {{4, 4e-7, 0}, {8, 3, 0}}, {{8, 3, 0}, {0, 0, 4e-7}}, {{20, 0, 0}, {21, 0, 0}}});
        step->run(body);
        EXPECT_EQ(structureOf(body), "lump\n shell\nwire 0(0,1) 1(1,2) 2(2,0)\n shell\nwire 3(3,4)\n");
        // At each corner of the triangle the coedges have to lead on to another one. A coedge
        // linked to itself would mark a free end.
        for (COEDGE const* const coedge : detail::ring(body->lump()->shell()->wire()))
            EXPECT_TRUE(coedge->next() != coedge && coedge->previous() != coedge);
        EXPECT_EQ(flawsOf(body), "");
    }
}

TEST_F(Vertices, APointStaysBesideTheWireThatItEnds) {
    for (Step const* const step : {&coincident, &tolerant}) {
        SCOPED_TRACE(step->name);
        // The second pair has no length, so it becomes a point at the end of the line. The point
        // isn't absorbed, and two wires remain.
        BODY* const body = separateWires({{{0, 0, 0}, {4, 0, 0}}, {{4, 0, 0}, {4, 0, 0}}});
        step->run(body);
        EXPECT_EQ(found(api_get_wires, body).count(), 2);
        EXPECT_EQ(flawsOf(body), "");
    }
}

TEST_F(Vertices, WiresOfSingleEdgesOnlyShareTheirVertices) {
    Ko_OptionDoc::CreateSingleEdgeWires->SetValue(true);
    for (Step const* const step : {&coincident, &tolerant}) {
        BODY* const body = separateWires({{{0, 0, 0}, {4, 0, 0}}, {{4, 4e-7, 0}, {8, 3, 0}}});
        step->run(body);
        // Vertex 1 appears in both wires: the ends were joined, but each edge stays in a wire and
        // a shell of its own, unlike in the default mode tested above.
        EXPECT_EQ(structureOf(body), "lump\n shell\nwire 0(0,1)\n shell\nwire 1(1,2)\n");
        EXPECT_EQ(flawsOf(body), "");
    }
}

TEST_F(Vertices, AWireWithinToleranceGoes) {
    // The short wire reaches from 2e-4 to 4e-4 beside the end of the long one, whose tolerance
    // becomes 6e-4. Both its ends are within reach, so nothing of it is left.
    BODY* const body = separateWires({{{0, 0, 0}, {4, 0, 0}}, {{4, tiny, 0}, {4, 2 * tiny, 0}}});
    widen(static_cast<EDGE*>(edgesOf(body)[0])->end(), 3 * tiny);
    tolerant.run(body);
    EXPECT_EQ(structureOf(body), "lump\n shell\nwire 0(0,1)\n");
    EXPECT_EQ(flawsOf(body), "");
}

TEST_F(Vertices, ABodyWithinItsToleranceStays) {
    double const size = 0.01;
    BODY* const body = make_polyhedron({{0, 0, 0}, {size, 0, 0}, {0, size, 0}, {0, 0, size}},
                                       {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {0, 3, 2}});
    // The edges are 0.01 and about 0.014 long, so with a tolerance of 0.02 every vertex reaches
    // all the others. Joining them would leave no body at all, hence nothing may change.
    for (VERTEX* const vertex : found<VERTEX>(body)) widen(vertex, 2 * size);
    expectUnchangedBy({&tolerant, 1}, body);
}

TEST_F(Vertices, RecordOneEdgeOfEachGroup) {
    for (Step const* const step : {&coincident, &tolerant}) {
        BODY* const body = make_cube();
        EDGE* const edge = straightEdge(body);
        // At a corner of a solid one recorded edge stands for the whole group around it. One end
        // gets too many entries here and the other none, and either step has to bring both back to
        // exactly one.
        VERTEX *const none = edge->start(), *const all = edge->end();
        all->set_edges(detail::edges_at(all));
        none->set_edges({});
        step->run(body);
        for (VERTEX const* const end : {none, all}) EXPECT_TRUE(end->edge(0) && !end->edge(1));
        EXPECT_EQ(flawsOf(body), "");

        Ko_VertexUtil util(body);
        // The result tells whether something had to be put right: false while the record is
        // complete, true once it has been removed.
        EXPECT_FALSE(util.checkAndFixEdgeGroup(edge));
        EXPECT_TRUE(util.removeEdgeGroup(none, edge));
        EXPECT_TRUE(util.checkAndFixEdgeGroup(edge));
    }
}

// As in a body that was never sewn.
TEST_F(Vertices, ThousandsMeetInOnePlace) {
    // All tips are equal. Comparing each with every other would take about 128 million comparisons
    // for each step, so this also shows that the search copes with large groups.
    std::vector<QEBposition> const tips(16000);
    for (Step const* const step : {&coincident, &tolerant}) {
        BODY* const body = trianglesFrom(tips);
        step->run(body);
        EXPECT_EQ(countOf(body, get_vertices), 2 * 16000 + 1);
    }
}

// A square with a slit from the middle of its first side, which has an edge and a mouth of its own on either bank.
std::vector<QEBposition> const slitSquare{{0, 0, 0},  {5, 0, 0},   {5, 5, 0}, {5, 0, 0},
                                          {10, 0, 0}, {10, 10, 0}, {0, 10, 0}};

void bend(EDGE* edge, double depth = 2) {
    QEBposition const from = edge->start_position(), to = edge->end_position();
    // The slit runs along x = 5, so the middle point pulls the edge aside by 1, at the height
    // given by depth. Two banks bent to the same depth pass through the same three points, in
    // opposite order.
    QEBposition const points[] = {from, {4, depth, 0}, to};
    edge->set_geometry(make_curve(intcurve(bs3_curve_interp(3, points, NULL_REF, NULL_REF, 0.0), 0.0)));
}

// On a circle that bulges by as much as it is wide.
void round(EDGE* edge) {
    QEBposition const from = edge->start_position(), to = edge->end_position(), middle = from + 0.5 * (to - from);
    // The sign of the normal follows the direction of the edge, so both banks bulge towards
    // smaller x. For a slit from (5, 0) to (5, 5) the half circle passes through (2.5, 2.5).
    edge->set_geometry(make_curve(ellipse(middle, {0, 0, from.y < to.y ? -1.0 : 1.0}, from - middle, 1.0)));
}

// Banks that part between their ends are the rim of an opening.
TEST_F(Vertices, TheBanksOfASlitBecomeOneEdge) {
    struct {
        char const* name;
        void (*shape)(EDGE* there, EDGE* back);
        bool isSewn;
        double apart = 0; // at the mouth
    } const cases[] = {
        {"straight", [](EDGE*, EDGE*) {}, true},
        {"bent", [](EDGE* there, EDGE* back) { bend(there), bend(back); }, true},
        {"one of them bent", [](EDGE* there, EDGE*) { bend(there); }, false},
        {"the other one bent", [](EDGE*, EDGE* back) { bend(back); }, false},
        {"bent less than the other", [](EDGE* there, EDGE* back) { bend(there), bend(back, 1); }, false},
        {"round", [](EDGE* there, EDGE* back) { round(there), round(back); }, false},
        {"a wedge apart", [](EDGE*, EDGE*) {}, false, 5e-5},
        {"one of them tolerant", [](EDGE* there, EDGE*) { api_replace_edge_with_tedge(there); }, false},
    };
    for (auto const& [name, shape, isSewn, apart] : cases) {
        SCOPED_TRACE(name);
        std::vector<QEBposition> points = slitSquare;
        // Corner 3 is the second mouth of the slit. Moving it by 5e-5 opens a wedge that is wider
        // than the resolution, and no vertex has a tolerance that would cover it.
        points[3].x += apart;
        BODY* const body = outlineOf(points);
        ENTITY_LIST const edges = edgesOf(body);
        // Edge 1 leads into the slit and edge 2 leads back out, as the corners of the outline are
        // in this order.
        shape(static_cast<EDGE*>(edges[1]), static_cast<EDGE*>(edges[2]));
        double const area = areaOf(body);
        tolerant.run(body);
        EXPECT_EQ(countOf(body, get_edges), isSewn ? 6 : 7);
        // The two vertices at the mouth are joined whether or not the banks are sewn, which leaves
        // six of seven. Only the wedge keeps both.
        EXPECT_EQ(countOf(body, get_vertices), apart > 0 ? 7 : 6);
        // Banks that lie on one curve enclose nothing between them, so after sewing the full
        // square of 10 by 10 is left. Otherwise the area stays what it was.
        EXPECT_NEAR(areaOf(body), isSewn ? 100 : area, 1e-6);
        if (isSewn) {
            EXPECT_EQ(flawsOf(body), "");
        }
        std::string const after = text_of(body);
        tolerant.run(body);
        EXPECT_EQ(text_of(body), after);
    }
}

// Hosts ask for a set, and find what is left of its members.
TEST_F(Vertices, WhatIsKeptJoinsTheGroupsOfWhatGoes) {
    struct {
        char const* name;
        Step const& step;
        BODY* (*make)();
        std::vector<ENTITY*> (*parts)(BODY*); // one of which goes
    } const cases[] = {
        {"halves of an edge", redundant, make_cube,
         [](BODY* body) -> std::vector<ENTITY*> {
             EDGE* const edge = straightEdge(body);
             return {edge, make_cut(edge)};
         }},
        {"banks of a slit", tolerant, [] { return outlineOf(slitSquare); },
         [](BODY* body) -> std::vector<ENTITY*> {
             return {edgesOf(body)[1], edgesOf(body)[2]};
         }},
        {"wires", coincident,
         [] {
             return separateWires({{{0, 0, 0}, {4, 0, 0}}, {{4, 4e-7, 0}, {8, 3, 0}}});
         },
         [](BODY* body) -> std::vector<ENTITY*> {
             SHELL* const first = body->lump()->shell();
             return {first->wire(), first->next()->wire()};
         }},
    };
    for (auto const& each : cases)
        for (int const member : {0, 1}) {
            SCOPED_TRACE(testing::Message() << each.name << ", " << member);
            BODY* const body = each.make();
            std::vector<ENTITY*> const parts = each.parts(body);
            QEBGROUP* const set = decorate({parts[member]}, {.selection_set = "set"})[0];
            each.step.run(body);
            // Exactly one of the two has gone.
            EXPECT_NE(parts[0]->dead(), parts[1]->dead());
            // The flag serves as an index: if part 0 is dead it picks part 1, otherwise part 0, so
            // this always looks up the one that is left.
            EXPECT_GE(set->members().lookup(parts[parts[0]->dead()]), 0);
        }
}

// Both its ends have two vertices: one where the loop comes by, one where it comes back.
TEST_F(Vertices, TheBridgeToAnIslandIsOneEdge) {
    BODY* const body = outlineOf({{0, 0, 0},
                                  {5, 0, 0},
                                  {5, 3, 0},
                                  {3, 3, 0},
                                  {3, 6, 0},
                                  {7, 6, 0},
                                  {7, 3, 0},
                                  {5, 3, 0},
                                  {5, 0, 0},
                                  {10, 0, 0},
                                  {10, 10, 0},
                                  {0, 10, 0}});
    double const area = areaOf(body);
    Ko_VertexUtil(body).FixOverlappingEdges(first_face(body)->loop());
    // The outline has twelve edges and twelve vertices. The bridge from (5, 0) to (5, 3) is walked
    // there and back, so it loses one edge, and a vertex at each of its two ends.
    EXPECT_EQ(countOf(body, get_edges), 11);
    EXPECT_EQ(countOf(body, get_vertices), 10);
    EXPECT_NEAR(areaOf(body), area, 1e-9);
    EXPECT_EQ(flawsOf(body), "");
}

// Their vertices are near enough, but the banks aren't one line.
TEST_F(Vertices, AWedgeOrSlotWithinItsTolerancesStaysOpen) {
    for (bool const isSlot : {false, true}) {
        std::vector<QEBposition> points = slitSquare;
        points[3].x += 0.005;
        // The extra corner makes the far end as wide as the mouth, so the banks run side by side
        // 0.005 apart and never meet. Without it they form a wedge that closes at (5, 5).
        if (isSlot) points.insert(points.begin() + 3, {5.005, 5, 0});
        BODY* const body = outlineOf(points);
        for (VERTEX* const vertex : found<VERTEX>(body)) widen(vertex, 0.01);
        for (EDGE* const edge : found<EDGE>(body)) {
            TEDGE* made = nullptr;
            api_replace_edge_with_tedge(edge, made);
            made->set_tolerance(0.01);
        }
        Ko_VertexUtil(body).FixOverlappingEdges(first_face(body)->loop());
        EXPECT_EQ(countOf(body, get_edges), points.size());
    }
}

// Told twice the same way, a stretch is no slit.
TEST_F(Vertices, OnlyEdgesThatLeadBackAreSewn) {
    // The stretch from (0, 0) to (5, 0) comes up as edge 0 and again as edge 3, both times in the
    // same direction. Sewing needs two edges that run against each other.
    BODY* const body = outlineOf({{0, 0, 0}, {5, 0, 0}, {5, 5, 0}, {0, 0, 0}, {5, 0, 0}, {9, 9, 0}});
    Ko_VertexUtil(body).FixOverlappingEdges(first_face(body)->loop());
    EXPECT_EQ(countOf(body, get_edges), 6);
}

TEST_F(Vertices, AFaceBetweenTwoEdgesKeepsBoth) {
    VERTEX *const from = vertex_at({0, 0, 0}), *const to = vertex_at({5, 0, 0});
    // The two edges lead there and back along one line, just as the banks of a slit do, but they
    // are the whole loop. Sewn together, they would leave it with one edge used from both sides.
    BODY* const body = make_body(
        {make_face(plane({0, 0, 0}, {0, 0, 1}), {{{line_between(from, to), 0}, {line_between(to, from), 0}}})});
    Ko_VertexUtil(body).FixOverlappingEdges(first_face(body)->loop());
    EXPECT_EQ(countOf(body, get_edges), 2);
}

TEST_F(Vertices, ALoopWithANeighbourIsNotSewn) {
    std::vector<QEBposition> points = slitSquare;
    points.emplace_back(-5, 5, 0);
    // The square has the same slit as before, but a triangle now shares its side from corner 0 to
    // corner 6. That alone is enough to leave the slit as it is.
    BODY* const body = make_polyhedron(points, {{0, 1, 2, 3, 4, 5, 6}, {0, 6, 7}});
    std::string const before = text_of(body);
    Ko_VertexUtil(body).FixOverlappingEdges(first_face(body)->loop());
    EXPECT_EQ(text_of(body), before);
}

TEST_F(Vertices, ATubeClosesAlongItsSeam) {
    BODY* const body = make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2);
    for (FACE* const face : detail::chain(body->lump()->shell()->face()))
        is_planar_face(face) ? face->lose() : face->set_sides(1);
    EDGE* const seam = straightEdge(body);
    COEDGE* const side = seam->coedge()->partner();
    // One side of the seam gets an edge of its own between the same two vertices. The tube is then
    // open along two edges in one place, which with the two rims makes four.
    detail::join_edge(side, line_between(seam->start(), seam->end()), side->sense());
    EXPECT_EQ(countOf(body, get_edges), 4);
    tolerant.run(body);
    EXPECT_EQ(countOf(body, get_edges), 3);
    // The mantle of a tube with radius 2 and height 5: 2 * pi * 2 * 5.
    EXPECT_NEAR(areaOf(body), 20 * std::numbers::pi, 1e-4);
    EXPECT_EQ(flawsOf(body), "");
}

// A vertex that stands off its edge, towards another one. The nearer they are, the less there is to be kept apart.
TEST_F(Vertices, OneThatStandsAsideMovesBack) {
    // Six vertices mean that both tips are left, five that they were joined. At 0.035 they stay
    // apart in either mode. In between, the permission to move decides: the vertex returns to its
    // edge and is then out of reach. At 8e-5 they are joined even so.
    struct {
        double apart; // where they belong
        int left, leftIfItMayMove;
    } const cases[] = {{0.035, 6, 6}, {0.009, 5, 6}, {4e-4, 5, 6}, {8e-5, 5, 5}};
    for (auto const& each : cases)
        for (bool const mayMove : {false, true}) {
            SCOPED_TRACE(testing::Message() << each.apart << ", may move " << mayMove);
            Ko_OptionDoc::ChangeVertexGeom->SetValue(mayMove);
            BODY* const body = trianglesFrom({{0, 0, 0}, {each.apart, 0, 0}});
            VERTEX* const tip = static_cast<EDGE*>(edgesOf(body)[0])->start();
            // As above, this fixes the ends of the edges before the vertex leaves them.
            for (EDGE* const edge : detail::edges_at(tip)) edge->set_param_range(edge->param_range());
            double const off = 0.57 * each.apart;
            tip->set_geometry(new APOINT({off, 0, 0}));
            // The vertex stands 0.57 of the way towards the other tip and reaches about 0.6 of it.
            // That covers both its own edges, 0.57 away, and the other tip, 0.43 away, so joining
            // and moving back are both possible.
            TVERTEX* const aside = widen(tip, 1.05 * off);
            tolerant.run(body);
            int const left = countOf(body, get_vertices);
            EXPECT_EQ(left, mayMove ? each.leftIfItMayMove : each.left);
            if (left == 6) {
                EXPECT_NEAR(aside->geometry()->coords().x, mayMove ? 0.0 : off, 1e-9);
            }
            EXPECT_EQ(flawsOf(body), "");
        }
}

// Moved back to its corner, the vertex would no longer reach the other end of the short edge.
TEST_F(Vertices, AShortEdgeGoesBeforeItsEndsMoveApart) {
    Ko_OptionDoc::ChangeVertexGeom->SetValue(true);
    BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
    EDGE* const edge = make_short_start(straightEdge(body), tiny);
    // The short edge is 2e-4 long, the second vertex stands 6e-4 beside it, and its tolerance is
    // 2e-3. The cut and the doubling add one edge and two vertices to the block, and the run has
    // to remove all three.
    widen(make_doubled_start(edge, {0, 3 * tiny, 0}), 10 * tiny);
    tolerant.run(body);
    EXPECT_EQ(countOf(body, get_edges), 12);
    EXPECT_EQ(countOf(body, get_vertices), 8);
    EXPECT_EQ(flawsOf(body), "");
}

// Rounded to one place, they lie nearer to each other than the edge is long.
TEST_F(Vertices, AShortEdgeGoesWithItsEnds) {
    BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
    EDGE* const edge = make_short_start(straightEdge(body), tiny);
    QEBposition const place = edge->middle_position();
    // Both ends are read before the loop begins, so replacing the first vertex doesn't affect
    // which one comes second.
    for (VERTEX* const end : {edge->start(), edge->end()}) {
        end->set_geometry(new APOINT(place));
        // Each vertex now stands in the middle of the edge, 0.5 * tiny from the end that it
        // belongs to, so 0.51 * tiny just covers the distance.
        widen(end, 0.51 * tiny);
    }
    tolerant.run(body);
    EXPECT_EQ(countOf(body, get_edges), 12);
    EXPECT_EQ(countOf(body, get_vertices), 8);
    EXPECT_EQ(flawsOf(body), "");
}

// A repair moved each to the end of its own edge, and nothing is tolerant yet.
TEST_F(Vertices, TheTwoOfACornerBecomeOneThoughTheyMovedApart) {
    BODY* const body = make_block({0, 0, 0}, {10, 10, 4});
    // The gap is a thousand times the resolution and no vertex is widened, yet the tolerant step
    // is expected to join the two, as they belong to one corner.
    make_doubled_start(straightEdge(body), {0, 0.001, 0});
    tolerant.run(body);
    EXPECT_EQ(countOf(body, get_vertices), 8);
    EXPECT_EQ(flawsOf(body), "");
}

TEST_F(Vertices, TheTwoOfACornerBecomeOneAsFarAsTheyReach) {
    BODY* const body = make_cube();
    EDGE* const edge = straightEdge(body);
    // The offset is about 0.0374 long, just within the tolerance of 0.04 set below.
    VERTEX* const second = make_doubled_start(edge, {0.03, 0.02, 0.01});
    widen(second, 0.04);
    tolerant.run(body);
    EXPECT_EQ(countOf(body, get_vertices), 8);
}

// In a file in metres the same numbers are a thousand times as far apart, and may tell of a bad fit.
TEST_F(Vertices, TheFileSaysHowFarIsFar) {
    // The units belong to the process and not to the options, so the test puts them back itself.
    // It uses EXPECT and not ASSERT, which would leave the function before the last line.
    double const units = save_info->units();
    for (bool const isInMetres : {false, true}) {
        save_info->set_units(isInMetres ? 1000.0 : 1.0);
        // The gap of 5e-4 is within the tolerance of 1e-3 in both rounds, so only the units can
        // make the difference.
        BODY* const body = trianglesFrom({{0, 0, 0}, {5e-4, 0, 0}});
        widen(static_cast<EDGE*>(edgesOf(body)[0])->start(), 1e-3);
        tolerant.run(body);
        EXPECT_EQ(countOf(body, get_vertices), isInMetres ? 6 : 5);
    }
    save_info->set_units(units);
}

// Solids that touch stay apart, whatever else the body holds.
TEST_F(Vertices, EachSolidKeepsItsOwn) {
    for (Step const* const step : {&coincident, &tolerant}) {
        // The two blocks share nothing but the place of one corner, (1, 1, 1). The wire lies well
        // away and makes the body a mixed one.
        BODY *const body = make_block({0, 0, 0}, {1, 1, 1}), *const other = make_block({1, 1, 1}, {2, 2, 2});
        for (BODY* const beside : {other, make_wire({{5, 0, 0}, {6, 0, 0}}, {{0, 1}})}) {
            LUMP* const lump = beside->lump();
            // A lump has to leave its own body before it can be added to another.
            detail::detach(lump);
            detail::append(body, lump);
        }
        expectUnchangedBy({step, 1}, body);
    }
}

// Told to put vertices where they belong, the user trusts their tolerances.
TEST_F(Vertices, ThoseOfTwoFacesMayBeFarApart) {
    // What counts is the real distance. The third pair is 0.005 apart in each coordinate, but that
    // makes about 0.0087, more than the tolerance of 0.006. The first two are covered by theirs,
    // and are still joined only if vertices may move.
    struct {
        QEBposition second;
        double tolerance;
        bool isWithin;
    } const cases[] = {{{0.02, 0, 0}, 0.03, true}, {{0.005, 0, 0}, 0.06, true}, {{0.005, 0.005, 0.005}, 0.006, false}};
    for (auto const& each : cases)
        for (bool const mayMove : {false, true}) {
            Ko_OptionDoc::ChangeVertexGeom->SetValue(mayMove);
            BODY* const body = trianglesFrom({{0, 0, 0}, each.second});
            widen(static_cast<EDGE*>(edgesOf(body)[0])->start(), each.tolerance);
            tolerant.run(body);
            EXPECT_EQ(countOf(body, get_vertices), mayMove && each.isWithin ? 5 : 6);
            EXPECT_EQ(flawsOf(body), "");
        }
}

// Of the two edges between them one is as short as they are near, and the other leads round the face.
TEST_F(Vertices, ACircleWithAGapCloses) {
    for (double const gap : {tiny, 0.009}) {
        SCOPED_TRACE(gap);
        // The angle gap / 3 on a radius of 3 gives an arc as long as the gap, so the end lies just
        // short of the start after nearly a full turn.
        VERTEX *const start = vertex_at({3, 0, 0}), *const end =
                                                        vertex_at({3 * std::cos(gap / 3), -3 * std::sin(gap / 3), 0});
        EDGE* const round = new EDGE(start, end, make_curve(ellipse({0, 0, 0}, {0, 0, 1}, {3, 0, 0}, 1.0)), 0);
        EDGE* const across = line_between(end, start);
        BODY* const body = make_body({make_face(plane({0, 0, 0}, {0, 0, 1}), {{{round, 0}, {across, 0}}})});
        settle_ends({round, across});
        // The start reaches one and a half times the gap and so covers the end. The short line
        // across has to go, and the long arc becomes a closed circle with a single edge.
        widen(start, 1.5 * gap);
        tolerant.run(body);
        EXPECT_EQ(countOf(body, get_edges), 1);
        EXPECT_NEAR(areaOf(body), 9 * std::numbers::pi, 0.05);
        EXPECT_EQ(flawsOf(body), "");
    }
}

// Where a loop is narrower than a vertex is wide, it would be pinched.
TEST_F(Vertices, AWaistIsPinchedOnlyOnRequest) {
    Ko_OptionDoc::ChangeVertexGeom->SetValue(true);
    for (bool const mayPinch : {false, true}) {
        Ko_OptionDoc::AllowNonManiVertex->SetValue(mayPinch);
        // The corners at (5, 1) and (5, 1.02) face each other across the waist, 0.02 apart, and
        // the first gets a tolerance of 0.03. Joining them would make the loop touch itself there,
        // so they are joined only if AllowNonManiVertex is set.
        BODY* const body = outlineOf({{0, 0, 0}, {5, 1, 0}, {10, 0, 0}, {10, 2, 0}, {5, 1.02, 0}, {0, 2, 0}});
        widen(static_cast<EDGE*>(edgesOf(body)[0])->end(), 0.03);
        std::string const before = text_of(body);
        tolerant.run(body);
        EXPECT_EQ(countOf(body, get_vertices), mayPinch ? 5 : 6);
        // Without the permission not even a detail of the body may change. With it the text has to
        // differ.
        EXPECT_EQ(text_of(body) == before, !mayPinch);
    }
}

} // namespace
