/*
 * Checks the operations on rows of knots and poles by changing a copy and sampling it against the
 * row it came from. Most tests get their curves from for_random_curves, which hands over one
 * generator for the further draws, so an added draw changes the curves of later rounds. distance
 * compares two rows at 51 parameters, through a map where the operation shifts, mirrors or
 * stretches the range. is_clamped then looks at the knots themselves, since a row can keep its
 * shape and still end in the wrong number of knots.
 */
#include <cmath>
#include <functional>
#include <gtest/gtest.h>

#include "platform/kernel/bspline/records.h"
#include "tests/platform/kernel/bspline/random_splines.h"

using namespace detail;

namespace {

// Poles are homogeneous: the fourth value is the weight, and the first three are divided by it, so
// a row needs a width of at least 4. At a knot where the row jumps, side -1 reads the value from
// below and 1 the one from above.
QEBposition at(spline_row const& row, double t, int side = 0) {
    std::vector<double> value(row.width);
    evaluate(row, t, side, 0, value.data());
    return {value[0] / value[3], value[1] / value[3], value[2] / value[3]};
}

// How far two rows lie apart over [low, high] of the first, whose parameter `map` takes to the second's.
double distance(
    spline_row const& a, spline_row const& b, double low, double high,
    std::function<double(double)> const& map = [](double t) { return t; }) {
    double worst = 0;
    for (int i = 0; i <= 50; ++i) {
        // Samples lie a fiftieth of the range apart and take in both ends, where cutting and
        // clamping do their work.
        double t = low + (high - low) * i / 50;
        worst = std::max(worst, at(a, t).distance_to_point(at(b, map(t))));
    }
    return worst;
}

// Every degree and both kinds of weights, some curves each.
void for_random_curves(std::function<void(RandomSplines&, bs_curve_data const&)> const& check) {
    // One generator serves all 6 * 20 = 120 curves, and the trace names degree and number, as the
    // draws alone would not tell which curve failed.
    RandomSplines random;
    for (int degree = 1; degree <= 6; ++degree) {
        for (int i = 0; i < 20; ++i) {
            SCOPED_TRACE("degree " + std::to_string(degree) + ", curve " + std::to_string(i));
            check(random, random.curve(degree, i % 2));
        }
    }
}

// The ends are compared without tolerance: an end knot that differs in its last bit is not counted
// and makes the row fail. For degree 3 each end value has to stand exactly four times.
bool is_clamped(knot_line const& line) {
    return std::is_sorted(line.knots.begin(), line.knots.end()) &&
           std::count(line.knots.begin(), line.knots.end(), line.low()) == line.degree + 1 &&
           std::count(line.knots.begin(), line.knots.end(), line.high()) == line.degree + 1;
}

} // namespace

TEST(Knots, EvaluationAgreesWithItsOwnDifferences) {
    for_random_curves([](RandomSplines& random, bs_curve_data const& curve) {
        double t = random.between(curve.low(), curve.high()), h = 1e-4;
        int span = span_at(curve, t);
        // Differences taken across a knot would mix two polynomials, so a curve is passed over
        // when the window of 3h on either side leaves the span of t. The return ends this one
        // curve, not the test.
        if (span_at(curve, t - 3 * h) != span || span_at(curve, t + 3 * h) != span) return;
        QEBposition p, before, behind;
        QEBvector d[3], d_before[3], d_behind[3];
        evaluate(curve, t, 0, p, d, 3);
        evaluate(curve, t - h, 0, before, d_before, 3);
        evaluate(curve, t + h, 0, behind, d_behind, 3);
        // Here before is the value at t - h and behind the one at t + h, so their difference times
        // 0.5 / h approximates d[0], the first derivative. The bound grows with the second
        // derivative to allow for strongly bent curves.
        EXPECT_LT(((behind - before) * (0.5 / h) - d[0]).len(), 1e-5 * (1 + d[2].len()));
        for (int order = 0; order < 2; ++order) {
            // Each derivative is checked against differences of the one below it: order 0 tests
            // the second derivative, order 1 the third.
            QEBvector difference = (d_behind[order] - d_before[order]) * (0.5 / h);
            EXPECT_LT((difference - d[order + 1]).len(), 1e-3 * (1 + d[order + 1].len()));
        }
    });
}

TEST(Knots, InsertingKeepsTheShapeAndDistantPoles) {
    for_random_curves([](RandomSplines& random, bs_curve_data const& curve) {
        spline_row finer = curve;
        double t = random.between(curve.low(), curve.high());
        // More than degree further knots at t would let the curve fall apart there, hence the
        // upper limit of the draw.
        insert_knot(finer, t, random.whole(1, curve.degree));
        // This knot lies a hair above one that is already there. If the last knot is drawn, it
        // even lies beyond the range, and the row must still end in degree + 1 equal knots.
        insert_knot(finer, curve.knots[random.whole(0, int(curve.knots.size()) - 1)] + 1e-11, 1);
        EXPECT_TRUE(is_clamped(finer));
        EXPECT_LT(distance(curve, finer, curve.low(), curve.high()), 1e-12);

        spline_row once = curve;
        insert_knot(once, t, 1);
        // Inserting at t changes no pole before the ones that act on its span, nor the first of
        // those. With degree 3 and span 5, reached is 2, so poles 0 to 2, which are 12 doubles,
        // must stay bit for bit.
        int reached = span_at(curve, t) - curve.degree;
        EXPECT_TRUE(std::equal(curve.poles.begin(), curve.poles.begin() + 4 * (reached + 1), once.poles.begin()));
    });
}

TEST(Knots, CuttingKeepsTheShapeOfThePiece) {
    for_random_curves([](RandomSplines& random, bs_curve_data const& curve) {
        double low = random.between(curve.low(), curve.high()), high = random.between(curve.low(), curve.high());
        if (low > high) std::swap(low, high);
        spline_row piece = curve;
        cut(piece, low, high);
        EXPECT_TRUE(is_clamped(piece));
        // The new ends must be the very numbers asked for, since neighbouring pieces are matched
        // by equal knots.
        EXPECT_EQ(piece.low(), low);
        EXPECT_EQ(piece.high(), high);
        EXPECT_LT(distance(piece, curve, low, high), 1e-12);
    });
}

TEST(Knots, CutPiecesJoinToTheWhole) {
    for_random_curves([](RandomSplines& random, bs_curve_data const& curve) {
        double t = random.between(curve.low(), curve.high());
        spline_row first = curve, second = curve;
        cut(first, curve.low(), t);
        cut(second, t, curve.high());
        // The second piece gets a higher degree so that join has to bring the two to a common one.
        raise_degree(second, curve.degree + 1);
        join(first, second);
        EXPECT_TRUE(is_clamped(first));
        // Where the ends meet, one knot is dropped: degree equal knots hold the curve together,
        // whereas degree + 1 would stand for a gap.
        EXPECT_EQ(std::count(first.knots.begin(), first.knots.end(), t), first.degree);
        EXPECT_LT(distance(first, curve, curve.low(), curve.high()), 1e-12);
    });
}

TEST(Knots, AGapStaysAGapAndEachPieceKeepsItsSide) {
    RandomSplines random;
    spline_row first = random.curve(3, true), second = random.curve(2, true);
    spline_row joined = first;
    join(joined, second);
    double gap = first.high();
    // The two random curves do not meet, so the joined row of degree 3 keeps 3 + 1 knots at the
    // gap and has a value on either side of it.
    EXPECT_EQ(std::count(joined.knots.begin(), joined.knots.end(), gap), 4);
    EXPECT_LT(at(joined, gap, -1).distance_to_point(at(first, gap)), 1e-12);
    EXPECT_LT(at(joined, gap, 1).distance_to_point(at(second, second.low())), 1e-12);

    // Raising the degree must not bridge the gap, and cutting exactly there must give each part
    // the poles of its own side.
    raise_degree(joined, 5);
    spline_row before = joined, behind = joined;
    cut(before, joined.low(), gap);
    cut(behind, gap, joined.high());
    EXPECT_LT(distance(before, first, first.low(), gap), 1e-12);
    // join has moved the second row so that it starts at the gap, so its own parameter is t - gap
    // + second.low().
    EXPECT_LT(distance(behind, second, gap, joined.high(), [&](double t) { return t - gap + second.low(); }), 1e-12);
}

TEST(Knots, ExtendingKeepsTheOldPartAndGoesOnSmoothly) {
    for_random_curves([](RandomSplines&, bs_curve_data const& curve) {
        if (curve.rational) return; // a weight may fall to 0 outside
        spline_row longer = curve;
        // A tenth of the first span; knots[degree + 1] is the first knot behind the degree + 1
        // equal ones at the start.
        double by = 0.1 * (curve.knots[curve.degree + 1] - curve.low());
        extend(longer, curve.low() - by, curve.high() + by);
        EXPECT_TRUE(is_clamped(longer));
        // Extending moves the end knots outwards and adds none, so the end spans just become
        // longer.
        EXPECT_EQ(longer.knots.size(), curve.knots.size());
        EXPECT_LT(distance(longer, curve, longer.low(), longer.high()), 1e-10); // outside the end polynomials go on
        EXPECT_LT(distance(longer, curve, curve.low(), curve.high()), 1e-12);
    });
}

TEST(Knots, RaisingTheDegreeReversingAndMappingKeepTheShape) {
    for_random_curves([](RandomSplines& random, bs_curve_data const& curve) {
        double low = curve.low(), high = curve.high();
        spline_row raised = curve;
        raise_degree(raised, curve.degree + random.whole(1, 3));
        EXPECT_TRUE(is_clamped(raised));
        EXPECT_LT(distance(curve, raised, low, high), 1e-12);

        spline_row reversed = curve;
        reverse(reversed);
        // Reversing negates the parameter, so [low, high] becomes [-high, -low] and no shift is
        // needed.
        EXPECT_LT(distance(curve, reversed, low, high, [](double t) { return -t; }), 1e-12);

        spline_row mapped = curve;
        map_range(mapped, -3, 5);
        EXPECT_EQ(mapped.low(), -3);
        EXPECT_EQ(mapped.high(), 5);
        // The new range is 5 - (-3) = 8 long, so the middle of the old one lands at 1.
        EXPECT_LT(distance(curve, mapped, low, high, [&](double t) { return -3 + 8 * (t - low) / (high - low); }),
                  1e-12);
    });
}

TEST(Knots, AlikeCurvesShareTheirKnotsAndKeepTheirShapes) {
    for_random_curves([](RandomSplines& random, bs_curve_data const& curve) {
        spline_row other = random.curve(random.whole(1, 5), true);
        // make_alike merges knots, which makes sense only over a common range, so the other curve
        // is brought to it first.
        map_range(other, curve.low(), curve.high());
        spline_row a = curve, b = other;
        make_alike(a, b);
        EXPECT_EQ(a.degree, b.degree);
        EXPECT_EQ(a.knots, b.knots);
        EXPECT_LT(distance(a, curve, curve.low(), curve.high()), 1e-12);
        EXPECT_LT(distance(b, other, curve.low(), curve.high()), 1e-12);
    });
}

TEST(Knots, BezierPiecesLieOnTheCurve) {
    for_random_curves([](RandomSplines&, bs_curve_data const& curve) {
        double end = curve.low();
        for (spline_row const& piece : bezier_pieces(curve)) {
            EXPECT_EQ(piece.low(), end);
            EXPECT_EQ(piece.count(), curve.degree + 1);
            end = piece.high();
            // At its high knot a piece meets the next one, and the curve's value there may come
            // from the next span. The comparison therefore stops a billionth of the piece earlier.
            double inside = 1e-9 * (piece.high() - piece.low());
            EXPECT_LT(distance(piece, curve, piece.low(), piece.high() - inside), 1e-12);
        }
        EXPECT_EQ(end, curve.high());
    });
}

// A full vector as periodic curves come: no knot repeated, the first poles once more at the end.
TEST(Knots, ClampingAPeriodicVectorKeepsItsShape) {
    for_random_curves([](RandomSplines& random, bs_curve_data const& curve) {
        // Degree 3 gives 9 poles and the 13 knots 0 to 12, with the range from knots[3] = 3 to
        // knots[9] = 9. More than twice degree poles keep the copied first ones apart from the
        // last ones.
        int degree = curve.degree, count = 2 * degree + 3;
        spline_row loose;
        loose.degree = degree;
        for (int i = 0; i < count + degree + 1; ++i) loose.knots.push_back(i);
        loose.poles = random.poles(count, true);
        std::copy_n(loose.poles.begin(), 4 * degree, loose.poles.end() - 4 * degree);
        spline_row clamped = loose;
        ASSERT_TRUE(clamp_ends(clamped));
        EXPECT_TRUE(is_clamped(clamped));
        EXPECT_EQ(clamped.low(), degree);
        EXPECT_EQ(clamped.high(), count);
        EXPECT_LT(distance(clamped, loose, degree, count), 1e-12);
        EXPECT_LT(at(clamped, degree).distance_to_point(at(clamped, count)), 1e-12);
    });
}

TEST(Knots, ClampingDropsSurplusEndKnotsWithTheirPoles) {
    RandomSplines random;
    bs_curve_data curve = random.curve(3, false);
    spline_row surplus = curve;
    surplus.knots.insert(surplus.knots.begin(), 2, curve.low());
    // Two more low knots bring two more poles of four doubles, and the high end gets one of each.
    // The value 99 would show at once if a wrong pole were dropped.
    surplus.poles.insert(surplus.poles.begin(), 8, 99.0);
    surplus.knots.push_back(curve.high());
    surplus.poles.insert(surplus.poles.end(), 4, 99.0);
    ASSERT_TRUE(clamp_ends(surplus));
    EXPECT_EQ(surplus.knots, curve.knots);
    EXPECT_EQ(surplus.poles, curve.poles);

    spline_row falling = curve;
    // Exchanging the first and last knot breaks the ascending order, which clamp_ends must refuse.
    std::swap(falling.knots.front(), falling.knots.back());
    EXPECT_FALSE(clamp_ends(falling));
}

// Whoever reads them would count the end too often, or too seldom.
TEST(Knots, NoneStaysAHairBesideAnEnd) {
    for_random_curves([](RandomSplines&, bs_curve_data const& curve) {
        // Fewer than three runs of equal knots means that no knot lies between the ends.
        if (curve.runs.size() < 3) return;
        double const hair = 3e-10, first = curve.runs[1].knot, last = curve.runs[curve.runs.size() - 2].knot;
        // One cut starts just below the first inner knot and the other ends just above the last
        // one, so each leaves a knot 3e-10 from an end, nearer than the 1e-9 demanded below.
        for (auto const& [low, high] : {std::pair(first - hair, curve.high()), std::pair(curve.low(), last + hair)}) {
            bs_curve_data piece = curve;
            cut(piece, low, high);
            bs_surface_data in_u, in_v; // as long as the curve, one step wide
            in_u.v = in_v.u = {1, {0, 0, 1, 1}, {}};
            in_u.u = in_v.v = piece;
            in_v.poles = piece.poles;
            // The u index runs slowest, so a surface with the curve along v holds the curve's
            // poles twice in a row; transposing them gives the one with the curve along u.
            in_v.poles.insert(in_v.poles.end(), piece.poles.begin(), piece.poles.end());
            in_u.poles = transposed(in_v.poles, 2, piece.count());
            // The surfaces were filled from the piece before this call, so each record has to deal
            // with the close knot by itself. The runs read below need it too.
            piece.changed();
            in_u.changed();
            in_v.changed();
            for (knot_line const* const line : std::initializer_list<knot_line const*>{&piece, &in_u.u, &in_v.v}) {
                EXPECT_TRUE(is_clamped(*line));
                EXPECT_GT(line->runs[1].knot - low, 1e-9);
                EXPECT_GT(high - line->runs[line->runs.size() - 2].knot, 1e-9);
            }
            // A knot so near the end cannot go without moving the curve a little, hence a wider
            // bound than elsewhere.
            EXPECT_LT(distance(piece, curve, low, high), 1e-6);
            // A knot that goes must take its poles along, in a surface a whole row of them, or the
            // counts would no longer fit.
            EXPECT_EQ(in_u.poles.size(), 2 * piece.poles.size());
            EXPECT_EQ(in_v.poles.size(), 2 * piece.poles.size());
        }
    });
}
