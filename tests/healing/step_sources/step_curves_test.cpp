/*
 * Checks how VORNStepTolmHealer finds breaks in the spline curves of edges, splits the edges
 * there, and renews pcurves that don't fit. Most of the tests plant a break with breakCurve and
 * then call either makeVertTolIfReqd for the whole body or fixCurveG0Errors for one edge. They
 * count the edges and tolerant vertices afterwards and compare lengths, areas and flaws. Several
 * change the unit in the shared save_info, after placing a kept_value on it.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "healing/step_sources/VORNStepTolmHealer.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/scope.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/healing/saw.h"
#include "tests/support/everywhere.h"
#include "tests/support/real_parts.h"
#include "tests/support/soundness.h"
#include "tests/support/spline_bodies.h"
#include "tests/support/stray_geometry.h"
#include "tests/support/structure.h"

namespace {

// At a gap the position jumps; at a corner the curve holds together and only its direction jumps.
enum class Break { gap, corner };

// At these shares of its range the edge's curve, now a spline, has a break: what follows a gap, or the corner, is
// moved.
void breakCurve(EDGE* edge, std::vector<double> const& shares, Break kind, QEBvector const& by) {
    QEBinterval const range = edge->param_range(), along = detail::curve_range(edge);
    bs3_curve_def* const shape = bs3_curve_make_cur(*detail::curve_of(edge), along.low(), along.high(), QEBresabs / 10);
    bs_curve_data& row = *shape->get_cur();
    for (double const share : shares) {
        double const t = along.interpolate(share);
        bool const isGap = kind == Break::gap;
        // A cubic gets its knot four times for a gap and three times for a corner. Four copies
        // give two poles at the place, one ending the stretch before and one beginning the stretch
        // behind. Three copies leave one pole that both stretches share.
        detail::insert_knot(row, t, row.degree + isGap);
        auto const behind = std::ranges::lower_bound(row.knots, t) - row.knots.begin();
        // If a cubic has four knots at its start, behind is 4. For a gap, pole 4 is the first of
        // the later stretch; for a corner, pole 3 is the shared one. Only this pole moves, so the
        // far end of the curve stays at its vertex.
        double* const pole = &row.poles[std::size_t(isGap ? behind : behind - 1) * 4];
        // Poles are stored as four numbers, already multiplied by the weight in the last. The
        // shift has to be multiplied too, or a rational curve would move by the wrong amount.
        for (int c = 0; c < 3; ++c) pole[c] += by[c] * pole[3];
    }
    row.changed();
    edge->set_geometry(make_curve(intcurve(shape, 0.0)));
    edge->set_param_range(range);
}

// Finds the broken edge again once a variant has been applied, as the earlier pointer need not
// belong to the resulting body. The first edge with a jump in its first derivative wins, edges
// without a curve are passed over, and nullptr means that no break is left.
EDGE* brokenEdgeOf(BODY* body) {
    for (ENTITY* const each : entries_of(edgesOf(body))) {
        auto* const edge = static_cast<EDGE*>(each);
        int count = 0;
        if (detail::curve_of(edge)) detail::curve_of(edge)->discontinuities(count, 1);
        if (count > 0) return edge;
    }
    return nullptr;
}

// A closed edge is never counted, even when its sense is reversed. The tests need this because
// corners on edges that do count are left unsplit.
bool runsAgainstItsCurve(EDGE const* edge) { return edge->sense() && edge->start() != edge->end(); }

double lengthOf(BODY* body) {
    double length = 0;
    for (ENTITY* const edge : edgesOf(body)) length += static_cast<EDGE*>(edge)->length();
    return length;
}

int tolerantVerticesOf(BODY* body) {
    ENTITY_LIST vertices;
    api_get_vertices(body, vertices);
    return int(std::ranges::count_if(entries_of(vertices), [](ENTITY* vertex) { return bool(is_TVERTEX(vertex)); }));
}

TEST(StepCurvesTest, LeavesSoundBodiesAsTheyAre) {
    auto const check = [](BODY* body) {
        std::string const before = text_of(body);
        VORNStepTolmHealer::makeVertTolIfReqd(body, true);
        EXPECT_EQ(text_of(body), before);
    };
    forEachSoundBody(check);
}

TEST(StepCurvesTest, SplitsEdgesWhereTheirCurveBreaks) {
    struct Unit {
        char const* name;
        double millimetres;
    };
    Unit const units[] = {{"millimetres", 1}, {"inches", 25.4}, {"metres", 1000}};
    kept_value const keep(*save_info);
    int turn = 0; // another unit and another edge each time
    for (real_part const& part : real_parts())
        for (BodyVariant const& variant : bodyVariants)
            for (Break const kind : {Break::gap, Break::corner}) {
                // The first turn uses inches, then metres, then millimetres. With two kinds of
                // break and three units, six turns in a row pair each kind with each unit.
                Unit const& unit = units[++turn % 3];
                save_info->set_units(unit.millimetres);
                // Keeps the real size of the part: 25.4 in millimetres becomes 1 in inches and
                // 0.0254 in metres.
                double const scale = 1 / unit.millimetres;
                BODY* body = moved(part.make(), scale_transf(scale, scale, scale));
                int const count = edgesOf(body).count(), chosen = turn % count;
                SCOPED_TRACE(testing::Message() << part.name << " in " << unit.name << ", " << variant.name << ", "
                                                << (kind == Break::gap ? "gaps" : "corners") << " in edge " << chosen);
                auto* const edge = static_cast<EDGE*>(edgesOf(body)[chosen]);
                double const by = 0.002 * edge->length();
                breakCurve(edge, {0.3, 0.6}, kind, by * QEBunit_vector(1, 2, 3));
                body = variant.apply(body);
                // Asked after the variant, which may change how the edge runs, and before the
                // healer, which may leave no broken edge to ask about.
                bool const keepsCorners = runsAgainstItsCurve(brokenEdgeOf(body));
                double const length = lengthOf(body), area = areaOf(body), volume = volumeOf(body);
                std::string const broken = text_of(body);

                VORNStepTolmHealer::makeVertTolIfReqd(body, true);
                if (kind == Break::corner && keepsCorners) {
                    EXPECT_EQ(text_of(body), broken);
                    continue;
                }
                // Breaks at 0.3 and 0.6 make three pieces of one edge, so there are two edges
                // more.
                EXPECT_EQ(edgesOf(body).count(), count + 2);
                EXPECT_GE(tolerantVerticesOf(body), 2);
                EXPECT_EQ(brokenEdgeOf(body), nullptr);
                EXPECT_EQ(flawsOf(body), "");
                EXPECT_NEAR(lengthOf(body), length, 1e-6 * length);
                EXPECT_NEAR(areaOf(body), area, 1e-3 * area);
                EXPECT_NEAR(volumeOf(body), volume, 1e-2 * std::abs(volume)); // the breaks lie off the faces
                std::string const mended = text_of(body);
                VORNStepTolmHealer::makeVertTolIfReqd(body, true);
                EXPECT_EQ(text_of(body), mended) << "once is enough";
            }
}

// A free edge along x, on a cubic over [0, 3].
EDGE* cubicEdge() {
    // The poles are evenly spaced over the range, so the parameter equals x. A break at knot 1
    // therefore lies at x = 1 before it is moved.
    QEBposition const poles[] = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}};
    double const knots[] = {0, 0, 0, 0, 3, 3, 3, 3};
    intcurve const shape(bs3_curve_from_ctrlpts(3, 0, 0, 0, 4, poles, nullptr, QEBresabs, 8, knots, QEBresnor), 0.0);
    return new EDGE(vertex_at(poles[0]), vertex_at(poles[3]), make_curve(shape), 0, 9, QEBinterval(0, 3));
}

TEST(StepCurvesTest, FindsBreaksByTheirParameters) {
    struct Case {
        char const* name;
        int times;  // that the knot at 1 stands there
        bool isGap; // else a corner
        double by;  // across the curve
        std::vector<double> gaps, corners;
        bool hasExtraKnots;
    };
    for (Case const& each : {
             // A step of 2 * QEBresabs is a gap, while the next case, with a step of exactly
             // QEBresabs, still counts as a single point.
             Case{"gap", 4, true, 2 * QEBresabs, {1}, {}, true},
             Case{"gap that is one point", 4, true, QEBresabs, {}, {}, false},
             Case{"corner", 3, false, 0.5, {}, {1}, false},
             Case{"corner with a surplus knot", 4, false, 0.5, {}, {}, true},
             Case{"bend", 2, false, 0.5, {}, {}, false},
         })
        for (bool const isTurned : {false, true}) {
            SCOPED_TRACE(testing::Message() << each.name << (isTurned ? ", curve turned" : ""));
            EDGE* const edge = cubicEdge();
            auto* const shape = static_cast<intcurve*>(edge->geometry()->change_equation());
            bs_curve_data& row = *shape->cur()->get_cur();
            detail::insert_knot(row, 1, each.times);
            int const behind = int(std::ranges::lower_bound(row.knots, 1.0) - row.knots.begin());
            // Four knots stand at 0, so behind is 4. The gap moves pole 4 alone. The corner and
            // the bend move pole 3. The corner with a surplus knot moves poles 3 and 4 together,
            // so that no gap opens between them.
            for (int i = each.isGap ? behind : behind - 1; i < behind + (each.times > 3); ++i)
                row.poles[i * 4 + 1] += each.by;
            row.changed();
            if (isTurned) { // and the edge with it
                // Negating the curve changes the sign of its parameters: the range 0 to 3 becomes
                // -3 to 0, and the break at 1 is found at -1. The vertices change places so that
                // the edge still fits its curve.
                shape->negate();
                VERTEX *const start = edge->start(), *const end = edge->end();
                edge->set_start(end);
                edge->set_end(start);
                edge->set_param_range(QEBinterval(-3, 0));
            }
            double const sign = isTurned ? -1 : 1;
            auto const expect = [&](VORNDynamicArray<double> const& found, std::vector<double> const& wanted) {
                ASSERT_EQ(std::size_t(found.count()), wanted.size());
                for (std::size_t i = 0; i < wanted.size(); ++i) EXPECT_EQ(found[int(i)], sign * wanted[i]);
            };
            VORNDynamicArray<double> gaps, corners;
            // Starts as the opposite of what is expected, so the check fails unless the call
            // writes the value.
            bool hasExtraKnots = !each.hasExtraKnots;
            EXPECT_EQ(VORNStepTolmHealer::getG0Discont(edge, gaps), !each.gaps.empty());
            expect(gaps, each.gaps);
            // The second call gets an array that is already filled. It must replace the contents,
            // as appending would give each corner twice.
            for (int twice = 0; twice < 2; ++twice) VORNStepTolmHealer::getG1Discont(edge, corners, hasExtraKnots);
            expect(corners, each.corners);
            EXPECT_EQ(hasExtraKnots, each.hasExtraKnots);
        }
}

TEST(StepCurvesTest, SplitsAClosedEdgeInItsOwnTurn) {
    for (Break const kind : {Break::gap, Break::corner}) {
        double const turn = 2 * std::numbers::pi;
        EDGE* const whole = make_circle({0, 0, 0}, {0, 0, 1}, {5, 0, 0});
        breakCurve(whole, {0.25}, kind, {0, 0.01, 0});
        VERTEX* const start = vertex_at({-5, 0, 0});
        // The edge starts half a turn after its curve does. The break at a quarter turn is thus
        // met at one and a quarter, three quarters of a turn behind the start. The pieces measure
        // about 23.56 and 7.85 at radius 5.
        auto* const edge = new EDGE(start, start, whole->geometry(), 0, 9, QEBinterval(0.5 * turn, 1.5 * turn));
        FACE* const face = make_face(plane({0, 0, 0}, {0, 0, 1}), {{{edge, 0}}});
        face->set_sides(1);
        BODY* const body = make_body({face});
        settle_ends({edge});
        VORNStepTolmHealer::fixCurveG0Errors(edge);
        EXPECT_EQ(edgesOf(body).count(), 2);
        EXPECT_EQ(flawsOf(body), "");
        for (ENTITY* const piece : edgesOf(body)) {
            bool const isFirst = piece == edgesOf(body)[0];
            EXPECT_NEAR(static_cast<EDGE*>(piece)->length(), (isFirst ? 0.75 : 0.25) * 5 * turn, 0.05);
        }
    }
}

TEST(StepCurvesTest, GivesEachPieceItsOwnStretchOfTheCurve) {
    for (BodyVariant const& variant : bodyVariants) {
        SCOPED_TRACE(variant.name);
        int constexpr teeth = 3;
        BODY* const body = variant.apply(Saw(teeth).body);
        EDGE* const blade = brokenEdgeOf(body);
        // A blade that runs against its curve is passed over, as corners on such edges are not
        // split.
        if (runsAgainstItsCurve(blade)) continue;
        double const area = areaOf(body), length = blade->length();
        VORNStepTolmHealer::fixCurveG0Errors(blade);
        int pieces = 0;
        for (ENTITY* const each : edgesOf(body)) {
            auto* const edge = static_cast<EDGE*>(each);
            if (!is_intcurve(detail::curve_of(edge))) continue;
            // Each piece must have a curve that ends where the piece does, not the whole old curve
            // with a narrower range on the edge.
            EXPECT_TRUE(detail::curve_of(edge)->param_range() == detail::curve_range(edge));
            EXPECT_NEAR(edge->length(), length / (2 * teeth), 1e-9);
            ++pieces;
        }
        // Three teeth give six equal pieces, and the five joints between them are the tolerant
        // vertices counted next.
        EXPECT_EQ(pieces, 2 * teeth);
        EXPECT_EQ(tolerantVerticesOf(body), 2 * teeth - 1);
        EXPECT_EQ(flawsOf(body), "");
        EXPECT_NEAR(areaOf(body), area, 1e-9 * area);
    }
}

// In millimetres, the first two breaks are 0.00005 apart.
TEST(StepCurvesTest, DropsPiecesThatAToleranceHides) {
    kept_value const keep(*save_info);
    for (double const millimetres : {1.0, 1000.0}) {
        save_info->set_units(millimetres);
        BODY* const body = make_block({0, 0, 0}, {10, 10, 10});
        auto* const edge = static_cast<EDGE*>(edgesOf(body)[0]);
        breakCurve(edge, {0.3, 0.300005, 0.6}, Break::gap, {0, 0, 0.01});
        VORNStepTolmHealer::fixCurveG0Errors(edge);
        // Three breaks would make four pieces and 15 edges. In millimetres the piece between the
        // first two is dropped, which leaves 14. In metres the same numbers stand for a stretch a
        // thousand times as long, and it stays.
        EXPECT_EQ(edgesOf(body).count(), millimetres == 1 ? 14 : 15);
        EXPECT_EQ(flawsOf(body), "");
    }
}

// No piece may be shorter than points must be apart.
TEST(StepCurvesTest, SplitsOnlyWhereAPieceIsLeft) {
    struct {
        char const* name;
        std::vector<double> breaks; // on an edge of length 10
        int pieces;
        int refusals = 0; // the kernel fails at this one
    } const cases[] = {{"two breaks", {0.3, 0.6}, 3},
                       {"side by side", {0.3, 0.3 + 4e-8}, 2},
                       {"refused first", {0.3, 0.6}, 2, 1},
                       {"refused later", {0.3, 0.6}, 2, 2}};
    for (auto const& [name, breaks, pieces, refusals] : cases) {
        SCOPED_TRACE(name);
        BODY* const body = make_block({0, 0, 0}, {10, 10, 10});
        auto* const edge = static_cast<EDGE*>(edgesOf(body)[0]);
        breakCurve(edge, breaks, Break::gap, {0, 0, 0.01});
        kernel_test_plan plan;
        // Only one split is refused, the first or the second. The other must still be made, so two
        // pieces remain and not three.
        if (refusals > 0) plan.fail("sg_split_edge_at_vertex", 1, refusals);
        VORNStepTolmHealer::fixCurveG0Errors(edge);
        // A block has 12 edges, and 11 of them are not touched.
        EXPECT_EQ(edgesOf(body).count(), 11 + pieces);
        EXPECT_NEAR(volumeOf(body), 1000, 1);
        EXPECT_EQ(flawsOf(body), "");
    }
}

TEST(StepCurvesTest, SplitsAtGapsBesideCornersButNotWithinAVertex) {
    BODY* const body = make_block({0, 0, 0}, {10, 10, 10});
    auto* const edge = static_cast<EDGE*>(edgesOf(body)[0]);
    breakCurve(edge, {0.3}, Break::corner, {0, 0, 0.01});
    breakCurve(edge, {0.001, 0.6, 0.999}, Break::gap, {0, 0, 0.01});
    for (VERTEX* const end : {edge->start(), edge->end()}) {
        TVERTEX* wide = nullptr;
        check_outcome(api_replace_vertex_with_tvertex(end, wide));
        // The outer gaps lie about 0.01 from the ends, inside this tolerance, and get no cut. The
        // breaks at 0.3 and 0.6 do, which takes the 12 edges to 14.
        wide->set_tolerance(0.05);
    }
    VORNStepTolmHealer::fixCurveG0Errors(edge);
    EXPECT_EQ(edgesOf(body).count(), 14);
}

// In metres, what else renews traces takes those of a short piece for near enough.
TEST(StepCurvesTest, PiecesGetTracesThatRunWithThem) {
    kept_value const keep(*save_info);
    save_info->set_units(1000);
    for (BodyVariant const& variant : bodyVariants) {
        SCOPED_TRACE(variant.name);
        BODY* body = ofSplines(make_block({0, 0, 0}, {0.03, 0.02, 0.01}));
        auto* const edge = static_cast<EDGE*>(edgesOf(body)[0]);
        // The pcurves are turned before the cut. A piece that merely took over a part of the old
        // one would run the wrong way, and flawsOf would tell.
        turn_pcurves(edge);
        breakCurve(edge, {0.3, 0.6}, Break::gap, {1e-5, 2e-5, 3e-5});
        body = variant.apply(body);
        VORNStepTolmHealer::makeVertTolIfReqd(body, true);
        EXPECT_EQ(edgesOf(body).count(), 14);
        EXPECT_EQ(flawsOf(body), "");
    }
}

// Its sides would disagree on the pieces.
TEST(StepCurvesTest, AnEdgeOfThreeFacesStaysWhole) {
    BODY* const body =
        std::ranges::find(furtherBodies, std::string("three faces at an edge"), &sample_body::name)->make();
    for (ENTITY* const entity : edgesOf(body))
        if (auto* const edge = static_cast<EDGE*>(entity); VORNStepTolmHealer::isEdgeNonMani(edge)) {
            breakCurve(edge, {0.3}, Break::gap, {0, 0, 0.01});
            int const before = edgesOf(body).count();
            VORNStepTolmHealer::fixCurveG0Errors(edge);
            EXPECT_EQ(edgesOf(body).count(), before);
            return;
        }
    // Reached only if the sample has no such edge. Without it the test would pass with nothing
    // checked.
    FAIL();
}

TEST(StepCurvesTest, LosesSurplusKnotsWithItsCorners) {
    BODY* const body = make_block({0, 0, 0}, {10, 10, 10});
    auto* const edge = static_cast<EDGE*>(edgesOf(body)[0]);
    breakCurve(edge, {0.3}, Break::corner, {0, 0, 0.1});
    bs_curve_data& row = *static_cast<intcurve*>(edge->geometry()->change_equation())->cur()->get_cur();
    // The first run of knots is the start of the curve, so the second is the corner made above.
    // Its knot is then raised to one more than the degree, which is the surplus.
    double const corner = row.runs[1].knot;
    detail::insert_knot(row, corner, row.degree + 1);
    row.changed();
    // The 17 is there to be replaced: afterwards the array may hold nothing but the corner.
    VORNDynamicArray<double> breaks(1, 17.0);
    EXPECT_TRUE(VORNStepTolmHealer::getG0G1DiscCont(edge, breaks));
    ASSERT_EQ(breaks.count(), 1);
    EXPECT_EQ(breaks[0], corner);
    // The search also changes the curve of the edge, taking the knot back from degree + 1 to
    // degree.
    EXPECT_EQ(static_cast<intcurve const*>(detail::curve_of(edge))->cur()->get_cur()->runs[1].multiplicity, row.degree);
}

TEST(StepCurvesTest, StraightensTwoSpans) {
    struct Case {
        int degree;
        std::vector<QEBposition> points;
        std::vector<double> knots;
        bool isChanged;
    };
    // Only the first has degree 1 and just two spans. It measures 2√5, about 4.47, and becomes its
    // chord of length 2. The second has three spans and the third has degree 2, so both stay as
    // they are.
    for (Case const& each : {Case{1, {{0, 0, 0}, {1, 2, 0}, {2, 0, 0}}, {0, 0, .5, 1, 1}, true},
                             Case{1, {{0, 0, 0}, {1, 2, 0}, {1, 1, 0}, {2, 0, 0}}, {0, 0, .3, .5, 1, 1}, false},
                             Case{2, {{0, 0, 0}, {1, 2, 0}, {2, 0, 0}}, {0, 0, 0, 1, 1, 1}, false}})
        for (BodyVariant const& variant : bodyVariants) {
            SCOPED_TRACE(testing::Message() << each.points.size() << " points, " << variant.name);
            int const count = int(each.points.size());
            intcurve const shape(bs3_curve_from_ctrlpts(each.degree, 0, 0, 0, count, each.points.data(), nullptr,
                                                        QEBresabs, int(each.knots.size()), each.knots.data(),
                                                        QEBresnor),
                                 0.0);
            BODY* const body = variant.apply(wireOf(shape));
            auto* const edge = static_cast<EDGE*>(edgesOf(body)[0]);
            double const length = edge->length(),
                         chord = edge->start_position().distance_to_point(edge->end_position());
            EXPECT_EQ(VORNStepTolmHealer::changeGeomIfReqdForDeg1(edge), each.isChanged);
            EXPECT_NEAR(edge->length(), each.isChanged ? chord : length, 1e-9);
            EXPECT_EQ(flawsOf(body), "");
        }
    EXPECT_FALSE(VORNStepTolmHealer::changeGeomIfReqdForDeg1(static_cast<EDGE*>(edgesOf(make_cube())[0])));
}

TEST(StepPCurvesTest, AreWrongWhenTheyLeaveTheirEdgeOrRunAgainstIt) {
    // Counts the coedges that fail. Those of wires have no loop and so no face to compare with,
    // and tolerant coedges are left out.
    auto const wrongOnesOf = [](BODY* body) {
        int count = 0;
        for (ENTITY* const edge : edgesOf(body))
            for (COEDGE* const coedge : detail::ring(static_cast<EDGE*>(edge)))
                if (coedge->loop() && !is_TCOEDGE(coedge))
                    count += VORNStepTolmHealer::hasPCurveErrors(coedge, coedge->loop()->face());
        return count;
    };
    int turned = 0;
    forEachBody(
        sample_bodies(),
        [&](BODY* body) {
            EXPECT_EQ(wrongOnesOf(body), 0);
            for (ENTITY* const each : edgesOf(body)) {
                auto* const edge = static_cast<EDGE*>(each);
                // An edge for which turn_pcurves reports nothing turned has nothing to test. Edges
                // of wires and tolerant edges are passed over before it is called.
                if (is_TEDGE(edge) || !edge->coedge()->loop() || !turn_pcurves(edge)) continue;
                ++turned;
                EXPECT_GT(wrongOnesOf(body), 0);
                for (COEDGE* const coedge : detail::ring(edge)) VORNStepTolmHealer::regenPCurve(coedge);
                EXPECT_EQ(wrongOnesOf(body), 0);
                move_curve(edge, {0, 0, 10 * QEBresabs});
                EXPECT_GT(wrongOnesOf(body), 0);
                // Puts the curve back, so that the next edge starts from a body without wrong
                // pcurves and the check for flaws at the end holds.
                move_curve(edge, {0, 0, -10 * QEBresabs});
            }
            EXPECT_EQ(flawsOf(body), "");
        },
        withPCurves);
    // Guards against passing with hardly an edge tried, since the loop above skips edges silently.
    EXPECT_GT(turned, 100);
}

} // namespace
