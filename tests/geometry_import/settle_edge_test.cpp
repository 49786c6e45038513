// Whatever a source says of an edge's course, the edge ends up on its stretch of the curve, and its traces under it.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <string>
#include <vector>

#include "geometry_import/curves/curve_making.h"
#include "geometry_import/curves/settle_edge.h"
#include "geometry_import/curves/stretches.h"
#include "model/walks.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/body_variants.h"
#include "tests/support/default_options.h"
#include "tests/support/sample_bodies.h"

namespace {

// Checks how a told parameter domain and two end points are turned into a stretch of a curve, and
// how edges, vertices and traces are then brought to agree with it. The first tests work on bare
// curves through stretchMeant and cutToRange; the later ones build edges, loops and faces and pass
// them to settleEdge, settleTrace or settleFaces. Most expected numbers rest on a circle of radius
// 2, where parameters are angles and a length is twice the angle. A coedge against its edge counts
// in negated parameters, which the trace tests have to follow.
constexpr double pi = std::numbers::pi;
// Stands for a source that tells no domain, so that points, vertices or the curve itself must
// decide.
QEBinterval const unknown;

std::unique_ptr<curve> circle(double radius = 2) {
    return std::make_unique<ellipse>(QEBposition(), QEBunit_vector(0, 0, 1), QEBvector(radius, 0, 0), 1.0);
}
std::unique_ptr<curve> line() { return std::make_unique<straight>(QEBposition(), QEBunit_vector(1, 0, 0)); }
std::unique_ptr<curve> drop() { // over [0, 3], with a corner where it closes
    QEBposition const poles[] = {{0, 0, 0}, {4, 0, 0}, {8, 4, 0}, {4, 8, 0}, {0, 4, 0}, {0, 0, 0}};
    // Six poles of degree 3 need 6 + 3 + 1 = 10 knots. The fourfold end knots tie the curve to its
    // first and last pole, both at the origin, where it leaves along x and arrives along y.
    double const knots[] = {0, 0, 0, 0, 1, 2, 3, 3, 3, 3};
    std::unique_ptr<bs3_curve_def> shape(
        bs3_curve_from_ctrlpts(3, 0, 1, 0, 6, poles, nullptr, QEBresabs, 10, knots, QEBresnor));
    return curveOver(std::move(shape));
}

// The height of the bow is 27t(1 - t), equal at 0.5 - d and 0.5 + d. Setting the x values equal as
// well leaves 46d² = 7.5, so d is about 0.4038 and the crossing is passed at 0.0962 and 0.9038.
// Changing a pole of the bow changes this number.
double const crossing = std::sqrt(7.5 / 46); // before and behind its middle
std::unique_ptr<curve> bow() {               // over [0, 1], crossing itself
    QEBposition const poles[] = {{0, 0, 0}, {9, 9, 0}, {-5, 9, 0}, {4, 0, 0}};
    double const knots[] = {0, 0, 0, 0, 1, 1, 1, 1};
    std::unique_ptr<bs3_curve_def> shape(
        bs3_curve_from_ctrlpts(3, 0, 0, 0, 4, poles, nullptr, QEBresabs, 8, knots, QEBresnor));
    return curveOver(std::move(shape));
}

// Leaving out 1e-4 of the angle keeps the ends about 2e-4 apart on a radius of 2.
constexpr double nearlyRound = 2 * pi - 1e-4;
std::unique_ptr<curve> openRing() { // which few digits keep from closing
    return curveOver(std::unique_ptr<bs3_curve_def>(bs3_curve_make_cur(*circle(), 0, nearlyRound, 1e-7)));
}

TEST(StretchesTest, TheDomainCountsWhereItEndsAtThePoints) {
    using Ends = std::optional<std::pair<double, double>>; // parameters at which the points lie; none: there are none
    struct {
        char const* name;
        // The circle's maker has a parameter with a default, which a pointer to a function without
        // parameters can't carry, so rows wrap it in a lambda; the other makers fit directly.
        std::unique_ptr<curve> (*make)();
        // A domain that ends at the points keeps its count, even two turns on, as 1 + 4π to 2 + 4π
        // does. One longer than a turn loses the excess: 1 to 2 + 2π becomes 1 to 2. One that
        // misses the points gives way to them: 0 to 1 with points at 4 and 5 becomes 4 - 2π to 5 -
        // 2π.
        QEBinterval domain;
        // Order matters when points decide alone: from 2 to 1 on the circle means 2 to 1 + 2π.
        // Coinciding points mean a whole turn, as 0.5 to 0.5 + 2π, unless the domain tells of an
        // arc so short that its ends nearly meet: 1 to 1.0001 stays although both points lie at
        // 1.0003.
        Ends ends;
        // The comparison allows 1e-6, so small corrections count: 6.28318 is about 5.3e-6 short of
        // 2π and has to come out as the full turn.
        double low, high;
    } const rows[] = {
        {"an arc", [] { return circle(); }, {1, 2}, {{1, 2}}, 1, 2},
        {"in another turn", [] { return circle(); }, {1 + 4 * pi, 2 + 4 * pi}, {{1, 2}}, 1 + 4 * pi, 2 + 4 * pi},
        {"over the seam", [] { return circle(); }, {5, 7}, {{5, 7}}, 5, 7},
        {"a turn too much", [] { return circle(); }, {1, 2 + 2 * pi}, {{1, 2}}, 1, 2},
        {"with few digits", [] { return circle(); }, {1.0001, 1.9999}, {{1, 2}}, 1, 2},
        {"counted from 0 to 1", [] { return circle(); }, {0, 1}, {{4, 5}}, 4 - 2 * pi, 5 - 2 * pi},
        {"the long way round", [] { return circle(); }, unknown, {{2, 1}}, 2, 1 + 2 * pi},
        {"without points", [] { return circle(); }, {1, 2}, {}, 1, 2},
        {"a whole turn, a little short", [] { return circle(); }, {0, 6.28318}, {}, 0, 2 * pi},
        {"a whole turn from its point", [] { return circle(); }, {0, 1}, {{0.5, 0.5}}, 0.5, 0.5 + 2 * pi},
        {"a short arc whose points have passed each other",
         [] { return circle(); },
         {1, 1.0001},
         {{1.0003, 1}},
         1,
         1.0001},
        {"a short arc whose points have met", [] { return circle(); }, {1, 1.0001}, {{1.0003, 1.0003}}, 1, 1.0001},
        {"a line counted otherwise", line, {0, 1}, {{3, 8}}, 3, 8},
        {"a line told to go on for ever", line, {0, 1e300}, {{3, 8}}, 3, 8},
        {"a line between points alone", line, unknown, {{3, 8}}, 3, 8},
        {"over a corner", drop, {2.5, 3.5}, {{2.5, 0.5}}, 2.5, 3.5},
        {"over a corner, by points alone", drop, unknown, {{2.5, 0.5}}, 2.5, 3.5},
        {"up to where it crosses itself", bow, {0.3, 0.9038}, {{0.3, 0.5 + crossing}}, 0.3, 0.5 + crossing},
        {"from there on", bow, {0.0962, 0.7}, {{0.5 - crossing, 0.7}}, 0.5 - crossing, 0.7},
        {"nothing but the curve", drop, unknown, {}, 0, 3},
        {"a ring with both points at its end", openRing, {0, nearlyRound}, {{6.283, nearlyRound}}, 0, nearlyRound},
    };
    for (auto const& row : rows) {
        SCOPED_TRACE(row.name);
        std::unique_ptr<curve> shape = row.make();
        StretchEnds ends;
        // The parameters only serve to place the points; stretchMeant sees positions and can't
        // tell 5 from 5 - 2π.
        if (row.ends) ends = {shape->eval_position(row.ends->first), shape->eval_position(row.ends->second)};
        QEBinterval const range = stretchMeant(*shape, row.domain, ends).range;
        EXPECT_NEAR(range.low(), row.low, 1e-6);
        EXPECT_NEAR(range.high(), row.high, 1e-6);

        // Taken before the cut, which changes the shape. The drop's own knots stop at 3, so a
        // middle beyond that is looked up one round earlier. For 2.5 to 3.5 it is the corner
        // itself, where 3 and 0 give the same point, so rounding to either side does no harm.
        QEBposition const middle =
            shape->eval_position(range.mid_pt() > 3 && row.make == drop ? range.mid_pt() - 3 : range.mid_pt());
        cutToRange(shape, range);
        // The cut curve has to carry the very numbers of the range, also those past its former
        // end, such as 3.5 on the drop.
        EXPECT_TRUE(shape->param_range() == range);
        EXPECT_LT(shape->eval_position(range.mid_pt()).distance_to_point(middle), 1e-6);
    }
    // A straight line has no ends of its own, so with neither domain nor points the answer is an
    // empty range, whereas the drop falls back on its whole 0 to 3.
    EXPECT_TRUE(stretchMeant(*line(), unknown, {}).range.is_empty());
}

// An arc between two places, told in every way that formats have.
TEST(StretchesTest, ADomainIsReadAsItEndsAtThePlaces) {
    struct {
        char const* name;
        QEBinterval domain;
        double from, to; // parameters of the places
        QEBinterval range;
        // Set when the stretch, followed upwards, leads from the second place to the first. The
        // domain -2 to -1 negates to 1 to 2: with places at 1 and 2 that fits, with places at 2
        // and 1 it is turned. On half a circle both signs end at the places, so the reading that
        // needs no turning has to win.
        bool isTurned;
    } const rows[] = {
        {"as it is", {1, 2}, 1, 2, {1, 2}, false},
        {"with a wrong sense", {-2, -1}, 2, 1, {1, 2}, true},
        {"for the other sense", {-2, -1}, 1, 2, {1, 2}, false},
        {"with exchanged places", {1, 2}, 2, 1, {1, 2}, true},
        {"with a wrong sense and few digits", {-2.003, -1.002}, 2, 1, {1, 2}, true},
        {"half a circle, to which a negated domain leads as well", {0, pi}, 0, pi, {0, pi}, false},
        {"half a circle, for the other sense", {-pi, 0}, 0, pi, {0, pi}, false},
    };
    for (auto const& row : rows) {
        SCOPED_TRACE(row.name);
        std::unique_ptr<curve> const shape = circle();
        Stretch const found =
            stretchMeant(*shape, row.domain, {shape->eval_position(row.from), shape->eval_position(row.to)});
        EXPECT_EQ(found.isTurned, row.isTurned);
        // Length and middle are compared instead of the bounds, because the same arc may be
        // counted a whole turn away.
        EXPECT_NEAR(found.range.length(), row.range.length(), 1e-6);
        QEBposition const middle = shape->eval_position(row.range.mid_pt());
        EXPECT_LT(shape->eval_position(found.range.mid_pt()).distance_to_point(middle), 1e-6);
    }
}

TEST(SettleEdgeTest, NeighboursShareTheVertexThatNobodyNames) {
    for (double const size : {1.0, 1e-3}) { // of a part in metres
        std::vector<detail::loop_side> sides;
        // The second edge runs against its curve and its coedge against the edge. The two
        // reversals cancel, so the loop still goes round in one direction.
        for (int i = 0; i < 3; ++i)
            sides.push_back(
                {new EDGE(nullptr, nullptr, make_curve(*circle(2 * size)), i == 1), i == 1}); // one runs back
        LOOP* const loop = detail::make_loop(sides);
        new FACE(loop, nullptr, make_surface(plane({0, 0, 0}, QEBunit_vector(0, 0, 1))), 0);
        // Out of loop order on purpose: the first edge settled finds no vertices at its
        // neighbours, while the last finds them on both sides.
        for (int i : {2, 0, 1}) settleEdge(sides[i].edge, {i * 2 * pi / 3, (i + 1) * 2 * pi / 3});
        for (COEDGE const* const coedge : detail::ring(loop)) {
            ASSERT_NE(coedge->end(), nullptr);
            // Without this, a single vertex used for all three edges would also satisfy the next
            // check.
            EXPECT_NE(coedge->start(), coedge->end());
            EXPECT_EQ(coedge->end(), coedge->next()->start());
            EXPECT_NEAR(coedge->edge()->param_range().length(), 2 * pi / 3, 1e-6);
            // For size 1 this is 4 · 2π/3, about 4.18879. The allowance shrinks with the part,
            // since a fixed one would be a thousand times looser for the small one.
            EXPECT_NEAR(coedge->edge()->length(), 2 * size * 2 * pi / 3, 1e-6 * size);
        }
    }
}

TEST(SettleEdgeTest, AnEdgeWithoutVerticesRunsOnOverACorner) {
    std::unique_ptr<curve> const shape = drop();
    EDGE* const edge = new EDGE(nullptr, nullptr, make_curve(*shape), 0);
    // One round of the drop is 3 long, so 3.5 lies where 0.5 does. With no vertices to go by, the
    // range alone says where the edge ends.
    settleEdge(edge, {2.5, 3.5});
    EXPECT_LT(edge->start_position().distance_to_point(shape->eval_position(2.5)), 1e-6);
    EXPECT_LT(edge->end_position().distance_to_point(shape->eval_position(0.5)), 1e-6);
    EXPECT_LT(edge->end()->geometry()->coords().distance_to_point(edge->end_position()), 1e-6);
}

// Two vertices name both arcs of a circle; an old range, or limits, may stand for the wrong one.
TEST(SettleEdgeTest, AnEdgeLeavesTheOtherArc) {
    std::unique_ptr<curve> const round = circle();
    // The range given here is the lower half, from (-2, 0, 0) to (2, 0, 0), which has the same two
    // end places as the upper half told below.
    EDGE* const edge = new EDGE(vertex_at(round->eval_position(0)), vertex_at(round->eval_position(pi)),
                                make_curve(*round), 0, EDGE_cvty(), QEBinterval(-pi, 0));
    settleEdge(edge, {0, pi});
    EXPECT_TRUE(edge->param_range() == QEBinterval(0, pi));
    // The curve itself has to be cut to the half; a full circle left in place would still contain
    // the other arc.
    EXPECT_FALSE(edge->geometry()->equation()->closed());
}

// On a large circle all that is small lies nearly on it, also the arcs below this one, to which its vertices lead back.
TEST(SettleEdgeTest, AShortArcOfALargeCircleStaysShort) {
    struct Arc {
        QEBposition from;
        double radius;
    } const arcs[] = {{{1, 0, 0}, 100}, {{-1, 0, 0}, 5}, {{0, -0.1, 0}, 5}};
    std::vector<detail::loop_side> sides;
    std::vector<VERTEX*> corners;
    for (Arc const& arc : arcs) corners.push_back(vertex_at(arc.from));
    QEBunit_vector const up(0, 0, 1);
    auto const chord = [&](std::size_t i) { return arcs[(i + 1) % 3].from - arcs[i].from; };
    for (std::size_t i = 0; i < 3; ++i) {
        // The centre lies on the left of the chord, so that the short arc runs from this corner to
        // the next in the circle's own direction. For the first arc, with chord 2 and radius 100,
        // it is sqrt(10000 - 1), about 99.995, away from the chord's middle.
        QEBposition const centre =
            arcs[i].from + 0.5 * chord(i) +
            std::sqrt(arcs[i].radius * arcs[i].radius - 0.25 * chord(i).len_sq()) * normalise(up * chord(i));
        ellipse const whole(centre, up, arcs[i].from - centre, 1.0);
        sides.push_back({new EDGE(corners[i], corners[(i + 1) % 3], make_curve(whole), 0), 0});
    }
    new FACE(detail::make_loop(sides), nullptr, make_surface(plane({0, 0, 0}, up)), 0);
    for (std::size_t i = 0; i < 3; ++i) {
        settleEdge(sides[i].edge, unknown);
        // Arc and chord differ by far less than 0.01 here, while the wrong way round would be much
        // longer: about 626 instead of 2 for the first arc.
        EXPECT_NEAR(sides[i].edge->length(), chord(i).len(), 0.01);
    }
}

TEST(SettleEdgeTest, ARingThatNearlyClosesKeepsItsDirection) {
    std::unique_ptr<curve> const ring = openRing();
    // The first vertex stands at the curve's end and the second at its beginning, only about 2e-4
    // apart. By the vertices alone the edge would seem to run backwards or across the gap; the
    // told range has to prevail.
    EDGE* const edge =
        new EDGE(vertex_at(ring->eval_position(nearlyRound)), vertex_at(ring->eval_position(0)), make_curve(*ring), 0);
    settleEdge(edge, {0, nearlyRound});
    EXPECT_EQ(edge->sense(), 0);
    EXPECT_NEAR(edge->length(), 4 * pi, 1e-3);
}

// Traces of a patch's rim, told in every way in which the same course can be told, and one that lies elsewhere.
TEST(SettleEdgeTest, TracesComeUnderTheirEdges) {
    struct {
        char const* name;
        // Shares of the edge at which the trace begins and ends: -0.5 and 1.5 make it twice as
        // long as the edge, with half an edge too much at either end.
        double from, to; // the trace runs on beyond the edge, by shares of it
        QEBinterval own; // its parameters
        // The part of the trace's own parameters said to lie under the edge. For shares -0.5 to
        // 1.5 counted 0 to 2, the edge is at 0.5 to 1.5, so being told 0 to 1 is wrong.
        QEBinterval told;
        double aside;
        // A trace that can't be brought under its edge is removed from the coedge, not kept as it
        // is.
        bool stays;
    } const rows[] = {
        {"as long as the edge", 0, 1, {7, 9}, unknown, 0, true},
        {"longer, and told where", -0.5, 1.5, {0, 2}, {0.5, 1.5}, 0, true},
        {"longer, at the edge's own count", -1, 2, {-10, 20}, {0, 1}, 0, true},
        {"longer, and told wrongly", -0.5, 1.5, {0, 2}, {0, 1}, 0, false},
        {"beside the edge", 0, 1, {0, 10}, unknown, 0.5, false},
    };
    FACE* const face = first_face(
        make_sheet(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), QEBpar_box(QEBinterval(0, 10), QEBinterval(0, 10))));
    surface const& ground = *face->geometry()->equation();
    for (auto const& row : rows)
        for (COEDGE* const coedge : detail::ring(face->loop())) {
            SCOPED_TRACE(row.name);
            EDGE* const edge = coedge->edge();
            // Every row starts from a fresh straight curve that begins at the edge's start, with
            // the sense reset, so that 0 to 10 is the edge's range whatever the row before has
            // left.
            edge->set_geometry(
                make_curve(straight(edge->start_position(), normalise(edge->end_position() - edge->start_position()))));
            edge->set_sense(0);
            QEBpar_pos const start = ground.param(coedge->start_position()), end = ground.param(coedge->end_position());
            auto const pole = [&](double share) {
                return QEBposition(std::lerp(start.u, end.u, share) + row.aside, std::lerp(start.v, end.v, share), 0);
            };
            QEBposition const poles[] = {pole(row.from), pole(row.to)};
            // For such a coedge the edge's 0 to 10 becomes -10 to 0, and the trace's numbers move
            // along: 7 to 9 turns into -3 to -1, and the told 0.5 to 1.5 into -9.5 to -8.5.
            double const shift = coedge->sense() ? -10 : 0; // one against its edge counts down to 0
            double const low = row.own.low() + shift, high = row.own.high() + shift, knots[] = {low, low, high, high};
            coedge->set_geometry(new PCURVE(pcurve(
                bs2_curve_from_ctrlpts(1, 0, 0, 0, 2, poles, nullptr, QEBresabs, 4, knots, QEBresnor), 0, ground)));
            settleEdge(edge, {0, 10}, {{coedge, QEBinterval(row.told.low() + shift, row.told.high() + shift)}});
            ASSERT_EQ(coedge->geometry() != nullptr, row.stays);
            if (!row.stays) continue;
            pcurve const trace = coedge->geometry()->equation();
            // Lying under the edge isn't enough: the trace must also be counted like its coedge,
            // so 7 to 9 has to be stretched to a length of 10.
            EXPECT_TRUE(trace.param_range() == coedge->param_range());
            for (double const share : {0.0, 0.4, 1.0}) {
                double const t = coedge->param_range().interpolate(share);
                QEBposition const onEdge = edge->position_at(coedge->sense() ? -t : t);
                EXPECT_LT(ground.eval_position(trace.eval_position(t)).distance_to_point(onEdge), 1e-9);
            }
        }
}

TEST(SettleEdgeTest, ATraceThatOthersShareStaysTheirs) {
    FACE* const face = first_face(
        make_sheet(plane({0, 0, 0}, QEBunit_vector(0, 0, 1)), QEBpar_box(QEBinterval(0, 10), QEBinterval(0, 10))));
    surface const& ground = *face->geometry()->equation();
    COEDGE *const own = face->loop()->start(), *const other = own->next();
    QEBpar_pos const start = ground.param(own->start_position()), end = ground.param(own->end_position());
    QEBposition const poles[] = {{start.u, start.v, 0}, {end.u, end.v, 0}};
    double const knots[] = {17, 17, 19, 19};
    PCURVE* const shared = new PCURVE(
        pcurve(bs2_curve_from_ctrlpts(1, 0, 0, 0, 2, poles, nullptr, QEBresabs, 4, knots, QEBresnor), 0, ground));
    for (COEDGE* const each : {own, other}) each->set_geometry(shared);
    // Settling changes the count from 17 to 19 into the coedge's own. Done on the shared PCURVE
    // itself, it would renumber the other coedge's trace as well, so this one needs its own.
    settleTrace(own);
    EXPECT_TRUE(own->geometry()->equation().param_range() == own->param_range());
    EXPECT_TRUE(other->geometry()->equation().param_range() == QEBinterval(17, 19));
}

// A straight trace round a tube is exact, and the one on its lid only a fit, whichever face comes first.
TEST(SettleFacesTest, OfTwoTracesAStraightOneMakesTheCurve) {
    for (bool const isBack : {false, true}) {
        BODY* const body = withPCurves(make_frustum({0, 0, 0}, {0, 0, 5}, 2, 2));
        std::vector<FACE*> faces;
        for (FACE* const face : found<FACE>(body)) faces.push_back(face);
        if (isBack) std::ranges::reverse(faces);
        for (COEDGE* const coedge : found<COEDGE>(body)) {
            // Only traces on the flat lids are spoilt; those on the tube stay exact.
            if (!detail::curve_of(coedge->edge()) || !is_plane(detail::surface_of(coedge))) continue;
            pcurve fit = coedge->geometry()->equation();
            // Detached first, so that moving the poles doesn't reach another holder of the same
            // curve.
            fit.unshare();
            bs_curve_data const own = *fit.cur()->get_cur();
            // Scaling by 1.0001 takes a circle of radius 2 about the parameter origin to 2.0002,
            // far outside the 1e-6 allowed below, so a curve made from the lid's trace would be
            // noticed.
            for (int i = 0; i < own.count(); ++i)
                bs2_curve_set_ctrlpt(fit.cur(), i, {1.0001 * own.point(i).x, 1.0001 * own.point(i).y}, own.weight(i));
            coedge->set_geometry(new PCURVE(fit));
            // With the curve gone, settleFaces has to make it anew from one of the edge's two
            // traces.
            coedge->edge()->set_geometry(nullptr);
        }
        settleFaces(faces, {});
        for (COEDGE* const coedge : found<COEDGE>(body)) {
            ASSERT_TRUE(detail::curve_of(coedge->edge()));
            QEBposition const middle = coedge->edge()->middle_position();
            EXPECT_NEAR(std::hypot(middle.x, middle.y), 2, 1e-6) << isBack;
        }
    }
}

TEST(SettleFacesTest, ATraceThatCantBeMadeCostsNoOther) {
    BODY* const patch = make_patch();
    for (COEDGE* const coedge : found<COEDGE>(patch)) coedge->set_geometry(nullptr);
    kernel_test_plan plan;
    // A raised failure is planned for this kernel call while the patch has no traces at all;
    // afterwards each coedge must still have one, so a single failure mustn't end the work.
    plan.fail("sg_add_pcurves_to_entity", 1, 1, failure::raised);
    settleFaces({first_face(patch)}, {});
    for (COEDGE* const coedge : found<COEDGE>(patch)) EXPECT_TRUE(coedge->geometry());
}

// A loop turns back along it as along a seam, but it leads past the poles.
TEST(SettleEdgeTest, ASlitInABallKeepsItsOwnEnds) {
    ellipse const slanting({0, 0, 0}, QEBunit_vector(0, 1, 1), {2, 0, 0}, 1.0);
    EDGE* const slit = new EDGE(nullptr, nullptr, make_curve(slanting), 0);
    // The same edge stands in the loop twice, there and back, so the neighbour at either end is
    // the edge itself and has no vertex of its own to offer.
    new FACE(detail::make_loop({{slit, 0}, {slit, 1}}), nullptr, make_surface(sphere({0, 0, 0}, 2)), 0);
    settleEdge(slit, {1, 2});
    // From 1 to 2 on a radius of 2 is a length of 2; a slit closed into a whole turn would measure
    // 4π.
    EXPECT_NEAR(slit->length(), 2, 1e-6);
}

} // namespace
