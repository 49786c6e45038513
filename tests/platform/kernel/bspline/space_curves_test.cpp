/*
 * Checks the functions on 3D B-spline curves: building, cutting, joining, inverting, boxing,
 * finding breaks and interpolating. Most inputs come from two helpers, one for a closed cubic and
 * one for a graph with chosen knots, whose parameters and shape can be worked out by hand; random
 * curves serve where a property must hold in general. Results are read back through positions,
 * ranges, forms or raw arrays. Curve owns what the functions return, so a failed expectation leaks
 * nothing.
 */
#include <cmath>
#include <gtest/gtest.h>
#include <memory>

#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/platform/kernel/bspline/random_splines.h"

namespace {

using Curve = std::unique_ptr<bs3_curve_def>;

double apart(Curve const& curve, double t, QEBposition const& p) {
    return bs3_curve_position(t, curve.get()).distance_to_point(p);
}

// A closed cubic without repeated knots, as periodic sources come; `gap` pulls its ends apart.
Curve loop(double gap, int closed, int periodic) {
    std::vector<QEBposition> points;
    // Poles 6 to 8 repeat poles 0 to 2, which closes the curve smoothly. The 13 knots run from -3
    // to 9, and a cubic uses those from index 3 to index 9, so the range is [0, 6].
    for (int i = 0; i < 9; ++i) points.push_back({std::cos(i % 6), std::sin(i % 6), double(i % 6) / 6});
    points.back().x += 6 * gap; // a clamped end takes a sixth of the last pole
    std::vector<double> knots;
    for (int i = 0; i < 13; ++i) knots.push_back(i - 3);
    return Curve(bs3_curve_from_ctrlpts(3, 0, closed, periodic, 9, points.data(), nullptr, QEBresabs, 13, knots.data(),
                                        QEBresnor));
}

// Poles at whole x, their heights given; every inner knot stands `times` times.
Curve graph(int degree, int times, std::vector<double> const& heights) {
    std::vector<QEBposition> points;
    for (std::size_t i = 0; i < heights.size(); ++i) points.push_back({double(i), heights[i], 0});
    std::vector<double> knots(degree + 1, 0.0);
    int inner = int(points.size()) - degree - 1;
    // The integer division gives `times` neighbouring knots the same value. Degree 3, two times
    // and six poles leave two inner knots, both at 1, and the end knots at 0 and 2.
    for (int i = 0; i < inner; ++i) knots.push_back(1 + i / times);
    // Rounds the number of distinct inner knots up, so the end lies past the last of them even
    // when the last group is not full, and fills the line with degree + 1 end knots.
    knots.resize(points.size() + degree + 1, 1 + (inner + times - 1) / times);
    return Curve(bs3_curve_from_ctrlpts(degree, 0, 0, 0, int(points.size()), points.data(), nullptr, 0,
                                        int(knots.size()), knots.data(), 0));
}

} // namespace

TEST(SpaceCurves, GoOutAsTheyCameIn) {
    QEBposition const points[] = {{0, 0, 0}, {1, 2, 3}, {4, 5, 6}, {7, 1, 0}};
    double const weights[] = {1, 0.5, 2, 1}, knots[] = {0, 0, 0, 0.5, 2, 2, 2};
    for (int rational : {0, 1}) {
        // Weights of a curve that is not rational are not even read.
        double const zeros[4] = {};
        Curve curve(bs3_curve_from_ctrlpts(2, rational, 0, 0, 4, points, rational ? weights : zeros, 0, 7, knots, 0));
        int dimension, degree, is_rational, count, knot_count;
        QEBposition* poles;
        double *pole_weights, *full_knots;
        bs3_curve_to_array(curve.get(), dimension, degree, is_rational, count, poles, pole_weights, knot_count,
                           full_knots);
        // The arrays belong to the caller and are taken over before the first ASSERT, which may
        // leave the test early.
        tolm_array_ptr<QEBposition> owned_poles(poles);
        tolm_array_ptr<double> owned_weights(pole_weights), owned_knots(full_knots);
        EXPECT_EQ(dimension, 3);
        EXPECT_EQ(degree, 2);
        EXPECT_EQ(is_rational, rational);
        ASSERT_EQ(count, 4);
        ASSERT_EQ(knot_count, 7);
        EXPECT_TRUE(std::equal(knots, knots + 7, full_knots));
        // The weights are powers of two, so multiplying a pole by its weight and dividing it again
        // loses no digits.
        for (int i = 0; i < 4; ++i) EXPECT_LT(poles[i].distance_to_point(points[i]), 1e-15);
        // A curve that is not rational gives a null pointer for its weights, not an array of ones.
        ASSERT_EQ(pole_weights != nullptr, rational == 1);
        EXPECT_TRUE(!rational || std::equal(weights, weights + 4, pole_weights));
    }
}

TEST(SpaceCurves, RefusesWhatMakesNoCurve) {
    struct {
        char const* name;
        int degree, count, knot_count;
        std::vector<double> knots, weights;
        double x = 0;
    } const cases[] = {
        {"degree 0", 0, 3, 4, {0, 1, 2, 3}, {}},
        {"too few poles", 2, 2, 5, {0, 0, 1, 1, 1}, {}},
        {"a knot too few", 2, 3, 5, {0, 0, 0, 1, 1}, {}},
        {"falling knots", 2, 3, 6, {0, 0, 0, 1, 1, 0.5}, {}},
        {"no range", 2, 3, 6, {1, 1, 1, 1, 1, 1}, {}},
        {"a weight of 0", 2, 3, 6, {0, 0, 0, 1, 1, 1}, {1, 0, 1}},
        {"a knot that is not finite", 2, 3, 6, {0, 0, 0, 1, 1, HUGE_VAL}, {}},
        {"a pole that is not finite", 2, 3, 6, {0, 0, 0, 1, 1, 1}, {}, NAN},
        {"a pole beyond all reach", 2, 3, 6, {0, 0, 0, 1, 1, 1}, {}, 1e17},
        {"a pole too light to count", 2, 3, 6, {0, 0, 0, 1, 1, 1}, {1, 5e-324, 1}},
        {"a pole too heavy to count", 2, 3, 6, {0, 0, 0, 1, 1, 1}, {1e300, 1, 1}, 1e9},
    };
    // A case sets one thing wrong and keeps the rest in order; degree 0, for example, still has
    // its 3 + 0 + 1 = 4 knots. The weight 5e-324 is the smallest positive double, so a plain test
    // for weights above 0 would let it pass. The heavy pole has a finite weight and a finite
    // place, but 1e300 times 1e9 overflows.
    for (auto const& c : cases) {
        QEBposition const points[] = {{c.x, 0, 0}, {1, 1, 0}, {2, 0, 0}};
        // A case without weights is built as not rational, so its empty vector is never needed.
        Curve curve(bs3_curve_from_ctrlpts(c.degree, !c.weights.empty(), 0, 0, c.count, points, c.weights.data(), 0,
                                           c.knot_count, c.knots.data(), 0));
        EXPECT_EQ(curve, nullptr) << c.name;
    }
}

TEST(SpaceCurves, ClosedOnlyWhenTheEndsMeet) {
    struct {
        double gap;
        int closed, periodic, expected;
    } const cases[] = {{0, 1, 1, bs_periodic},
                       {5e-7, 0, 1, bs_periodic},
                       {0, 1, 0, bs_closed},
                       {0, 0, 0, bs_open},
                       {1e-5, 1, 1, bs_open}};
    // The flags are claims that the ends must bear out: a gap of 1e-5 makes the curve open
    // although both flags are set, and one of 5e-7 still counts as closed.
    for (auto const& c : cases) {
        SCOPED_TRACE(c.gap);
        Curve curve = loop(c.gap, c.closed, c.periodic);
        EXPECT_EQ(curve->get_cur()->form, c.expected);
        // Exactly 0 is expected even for the gap of 5e-7, so building a closed curve has to bring
        // its ends together.
        EXPECT_TRUE(c.expected == bs_open || apart(curve, 6, bs3_curve_position(0, curve.get())) == 0);
        // The form is now derived from the shape alone, so the curve declared open or merely
        // closed becomes periodic as well if its ends meet.
        bs3_curve_determine_form(curve.get());
        EXPECT_EQ(curve->get_cur()->form, c.gap > QEBresabs ? bs_open : bs_periodic);
    }
}

TEST(SpaceCurves, APeriodicCurveWrapsAndIsCutAcrossItsSeam) {
    Curve curve = loop(0, 0, 1);
    EXPECT_EQ(bs3_curve_period(curve.get()), 6);
    // 13.5 lies two periods of 6 above 1.5.
    EXPECT_LT(apart(curve, 13.5, bs3_curve_position(1.5, curve.get())), 1e-12);
    // The first two ranges cross a seam, at 6 and at -6; the third lies two periods up within one
    // turn; the last is a full turn from another start and so stays periodic.
    for (QEBinterval asked : {QEBinterval(4.5, 7.2), QEBinterval(-8, -5), QEBinterval(13, 15), QEBinterval(2, 8)}) {
        SCOPED_TRACE(asked.low());
        double achieved = -1;
        Curve piece(bs3_curve_subset(curve.get(), asked, QEBresabs, achieved));
        ASSERT_TRUE(piece);
        EXPECT_EQ(achieved, 0);
        // The piece keeps the parameters that were asked for and is not moved back into [0, 6], so
        // both curves can be compared at the same t.
        EXPECT_EQ(bs3_curve_range(piece.get()).low(), asked.low());
        EXPECT_EQ(bs3_curve_range(piece.get()).high(), asked.high());
        EXPECT_EQ(bs3_curve_periodic(piece.get()), asked.length() == 6);
        for (int i = 0; i <= 20; ++i) {
            double t = asked.interpolate(i / 20.0);
            EXPECT_LT(apart(piece, t, bs3_curve_position(t, curve.get())), 1e-12);
        }
    }
}

TEST(SpaceCurves, AnOpenCurveIsCutToWhatItHas) {
    Curve curve = graph(3, 1, {0, 1, 0, 1, 0, 1});
    Curve piece(bs3_curve_subset(curve.get(), {1.5, 99}, QEBresabs));
    EXPECT_EQ(bs3_curve_range(piece.get()), QEBinterval(1.5, 3));
    // The curve ends at 3, so this range shares just one point with it, which makes no curve.
    EXPECT_EQ(Curve(bs3_curve_subset(curve.get(), {3, 99}, QEBresabs)), nullptr);
}

TEST(SpaceCurves, JoinScalesWeightsAndTakesBothCurves) {
    RandomSplines random;
    bs_curve_data first = random.curve(2, true), second = random.curve(3, true);
    for (int c = 0; c < 3; ++c) {
        // Puts the start of the second curve on the end of the first but keeps its own weight. The
        // stored coordinates therefore differ at the seam, and the join has to scale one curve's
        // weights to match.
        second.poles[c] = first.poles[first.poles.size() - 4 + c] / first.poles.back() * second.poles[3];
    }
    // The join takes both of its arguments, so separate copies are kept to compare with.
    bs3_curve_def const a(first), b(second);
    Curve joined(bs3_curve_join(new bs3_curve_def(first), new bs3_curve_def(second)));
    double seam = first.high(), end = bs3_curve_range(joined.get()).high();
    for (int i = 0; i <= 50; ++i) {
        double t = end * i / 50;
        // Both curves start at 0, so in the joined one the second is shifted by the end of the
        // first.
        QEBposition expected = t <= seam ? bs3_curve_position(t, &a) : bs3_curve_position(t - seam, &b);
        EXPECT_LT(apart(joined, t, expected), 1e-12);
    }
}

// The gap lies between the points, whatever the weights make of them.
TEST(SpaceCurves, JoinSeesGapsAtAnyWeight) {
    for (double weight : {1e-3, 1e3}) {
        for (double gap : {5e-7, 5e-4}) {
            // Multiplied by the weight, a gap of 5e-7 at weight 1e3 grows to 5e-4, and a gap of
            // 5e-4 at weight 1e-3 shrinks to 5e-7. Comparing stored poles would thus decide both
            // the wrong way round.
            QEBposition const a[] = {{0, 0, 0}, {1, 0, 0}}, b[] = {{1 + gap, 0, 0}, {2, 0, 0}};
            double const weights[] = {weight, weight}, knots[] = {0, 0, 1, 1};
            Curve joined(bs3_curve_join(bs3_curve_from_ctrlpts(1, 1, 0, 0, 2, a, weights, 0, 4, knots, 0),
                                        bs3_curve_from_ctrlpts(1, 1, 0, 0, 2, b, weights, 0, 4, knots, 0)));
            // A closed gap lets the two lines share a pole, 2 + 2 - 1 = 3; otherwise all four
            // remain.
            EXPECT_EQ(joined->get_cur()->count(), gap < 1e-6 ? 3 : 4) << weight << ' ' << gap;
        }
    }
}

TEST(SpaceCurves, InvertGivesTheEndsToTheBit) {
    Curve open = graph(3, 1, {0, 1, 0, 1, 0, 1}), closed = loop(0, 1, 0);
    // The points lie 1e-7 off the ends, within the tolerance, yet the end parameters must come
    // back exactly and not merely close.
    EXPECT_EQ(bs3_curve_invert({1e-7, 0, 0}, QEBresabs, open.get()), 0);
    EXPECT_EQ(bs3_curve_invert({5, 1 + 1e-7, 0}, QEBresabs, open.get()), 3);
    QEBposition seam = bs3_curve_position(0, closed.get());
    double near_end = 5.9;
    EXPECT_EQ(bs3_curve_invert(seam, QEBresabs, closed.get()), 0);
    // The seam has two parameters, 0 and 6. The start is the answer without a guess, and a guess
    // of 5.9 selects the end.
    EXPECT_EQ(bs3_curve_invert(seam, QEBresabs, closed.get(), near_end), 6);
}

TEST(SpaceCurves, BoxesAreTightAndHoldTheCurve) {
    RandomSplines random;
    for (int i = 0; i < 30; ++i) {
        // The remainders by 5 and by 2 pair each degree from 1 to 5 with both kinds of weights,
        // three times each in 30 rounds.
        bs3_curve_def curve(random.curve(1 + i % 5, i % 2));
        QEBinterval range = bs3_curve_range(&curve), part(range.interpolate(0.2), range.interpolate(0.7));
        QEBbox box = bs3_curve_box(&curve, part), seen;
        for (int k = 0; k <= 1000; ++k) seen |= bs3_curve_position(part.interpolate(k / 1000.0), &curve);
        EXPECT_TRUE(box >> seen);
        // A box around all poles would hold the curve too, but could be far larger than the
        // sampled part; at most a tenth more is allowed.
        EXPECT_LT(box.diagonal(), 1.1 * seen.diagonal());
        // A boundless range has to be limited to the curve's own, not evaluated at its ends.
        QEBbox all = bs3_curve_box(&curve, QEBinterval(0, 0, QEBinterval::boundless));
        EXPECT_TRUE(all >> bs3_curve_box(&curve));
    }
}

TEST(SpaceCurves, BreaksAreReportedInTheirOwnOrderOnly) {
    struct {
        char const* name;
        int degree, times;
        std::vector<double> heights;
        int order; // 0: no break at all
    } const cases[] = {
        {"corner of a polygon", 1, 1, {0, 1, 0}, 1},
        {"straight polygon", 1, 1, {0, 1, 2}, 0},
        {"corner of a cubic", 3, 3, {0, 0, 0, 0, 1, 2, 3}, 1},
        {"straight through a triple knot", 3, 3, {0, 1, 2, 3, 4, 5, 6}, 0},
        {"bend of a cubic", 3, 2, {0, 0, 0, 1, 0, 9}, 2},
        {"plain cubic", 3, 1, {0, 3, 0, 5, 0, 3}, 0},
        {"rate of bending of a quartic", 4, 2, {0, 0, 2, 5, 0, 0, 7}, 3},
    };
    // A break belongs to the lowest derivative that jumps, so a corner is not reported again for
    // orders 2 and 3. In the plain cubic the third derivative of the heights goes from 36.5 to -22
    // at 1, as happens at single knots, and must not be reported, whereas the same order counts in
    // the quartic with double knots.
    for (auto const& c : cases) {
        SCOPED_TRACE(c.name);
        Curve curve = graph(c.degree, c.times, c.heights);
        for (int order = 1; order <= 3; ++order) {
            auto breaks = bs3_curve_discontinuities(curve.get(), order);
            EXPECT_EQ(breaks, order == c.order ? std::vector<double>{1} : std::vector<double>{}) << order;
        }
    }
}

TEST(SpaceCurves, CoincidentPolesHideNoCorner) {
    // Three equal poles at the triple knot make the first derivative zero on both sides. Comparing
    // derivatives would find no jump, though the curve arrives along x and leaves along y.
    QEBposition const corner(2, 0, 0), points[] = {{0, 0, 0}, {1, 0, 0}, corner, corner, corner, {2, 1, 0}, {2, 2, 0}};
    double const knots[] = {0, 0, 0, 0, 1, 1, 1, 2, 2, 2, 2};
    Curve curve(bs3_curve_from_ctrlpts(3, 0, 0, 0, 7, points, nullptr, 0, 11, knots, 0));
    EXPECT_EQ(bs3_curve_discontinuities(curve.get(), 1), std::vector<double>{1});
}

TEST(SpaceCurves, PlanarNeedsAPlaneAndNotALine) {
    QEBvector normal;
    EXPECT_TRUE(bs3_curve_planar(graph(3, 1, {0, 1, 0, 1}).get(), normal, QEBresabs));
    // The sign of the normal is left open, since either side of the plane is right.
    EXPECT_NEAR(std::abs(normal.z), 1, 1e-12);
    // A straight line lies in many planes, so no single normal can be given for it. The loop fails
    // for another reason: its z differs from pole to pole.
    EXPECT_FALSE(bs3_curve_planar(graph(3, 1, {0, 1, 2, 3}).get(), normal, QEBresabs));
    EXPECT_FALSE(bs3_curve_planar(loop(0, 0, 1).get(), normal, QEBresabs));
}

TEST(SpaceCurves, InterpolationPassesThroughThePointsAndDropsRepeatedOnes) {
    QEBposition const points[] = {{0, 0, 0}, {3, 4, 0}, {3, 4, 0}, {3, 4, 12}, {8, 4, 12}};
    QEBvector start(0, 7, 0);
    Curve curve(bs3_curve_interp(5, points, start, NULL_REF, 0.5));
    // Parameters are the summed distances between points: 5, then 0 for the repeated point, then
    // 12 and 5, which puts the points at 0, 5, 17 and 22.
    EXPECT_EQ(bs3_curve_range(curve.get()), QEBinterval(0, 22));
    EXPECT_LT(apart(curve, 5, points[1]) + apart(curve, 17, points[3]) + apart(curve, 22, points[4]), 1e-12);
    QEBposition p;
    QEBvector d1;
    bs3_curve_eval(0, curve.get(), p, d1);
    // The given start vector has length 7, but just its direction is used; the derivative has
    // length 1.
    EXPECT_LT((d1 - QEBvector(0, 1, 0)).len(), 1e-12);
    // Both points are equal, so one is left after dropping the repetition, too few for a curve.
    EXPECT_EQ(Curve(bs3_curve_interp(2, points + 1, NULL_REF, NULL_REF, 0)), nullptr);
}

TEST(SpaceCurves, TangentsAtCoincidentPolesPointAlongTheCurve) {
    QEBposition const points[] = {{0, 0, 0}, {0, 0, 0}, {1, 1, 0}, {5, 0, 0}};
    double const knots[] = {0, 0, 0, 0, 1, 1, 1, 1};
    Curve curve(bs3_curve_from_ctrlpts(3, 0, 0, 0, 4, points, nullptr, 0, 8, knots, 0));
    // The first two poles coincide, so the derivative at the start is zero and the direction has
    // to come from the third pole. The end is ordinary: (5, 0, 0) - (1, 1, 0) = (4, -1, 0).
    EXPECT_LT((bs3_curve_start_tangent(curve.get()) - QEBunit_vector(1, 1, 0)).len(), 1e-12);
    EXPECT_LT((bs3_curve_end_tangent(curve.get()) - QEBunit_vector(4, -1, 0)).len(), 1e-12);
}

TEST(SpaceCurves, NothingGivenIsLegal) {
    bs3_curve_def empty;
    // A null pointer and a definition without a curve have to behave alike.
    for (bs3_curve_def* curve : {static_cast<bs3_curve_def*>(nullptr), &empty}) {
        EXPECT_TRUE(bs3_curve_range(curve).is_empty());
        EXPECT_EQ(bs3_curve_copy(curve), nullptr);
        EXPECT_EQ(bs3_curve_length(curve), 0);
        int count = -1;
        double* knots;
        // Both outputs must be written even when there are no knots; the count starts at -1 to
        // show it.
        bs3_curve_knots(curve, count, knots);
        EXPECT_EQ(count, 0);
        EXPECT_EQ(knots, nullptr);
        // These two calls return nothing to compare; it is enough that they come back.
        bs3_curve_reverse(curve);
        bs3_curve_determine_form(curve);
    }
}

TEST(SpaceCurves, ATestMayAskForNull) {
    Curve curve = loop(0, 0, 1);
    kernel_test_plan plan;
    // The planned null answers the second call, so the first still yields a real copy.
    plan.answer("bs3_curve_copy", {0}, 2);
    EXPECT_NE(Curve(bs3_curve_copy(curve.get())), nullptr);
    EXPECT_EQ(Curve(bs3_curve_copy(curve.get())), nullptr);
}
