/*
 * Runs a table of sample curves through one set of tests, then pins down what single classes do. A
 * sample holds a maker, the fixture calls it for a fresh curve, and the tests probe that curve at
 * the parameters from places(). The later tests cover limits, splitting, shared data and corners.
 * Those on the helix check that a space curve and its 2-D parameter curve give the same points at
 * the same parameter, whatever is done to the pair.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>

#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/errors.h"
#include "tests/platform/kernel/geometry/numbers_in_memory.h"
#include "tests/platform/kernel/geometry/sample_transforms.h"

namespace {
using owned = std::unique_ptr<curve>;

// Six poles and degree 3 need 6 + 3 + 1 = 10 knots. The fourfold end knots make the curve start at
// its first pole, the origin, which the test of shared data counts on.
bs3_curve_def* wave() {
    QEBposition const poles[] = {{0, 0, 0}, {1, 2, 0}, {2, -1, 1}, {4, 1, 2}, {5, 0, 0}, {7, 1, 1}};
    double const knots[] = {0, 0, 0, 0, 1, 2.5, 4, 4, 4, 4};
    return bs3_curve_from_ctrlpts(3, 0, 0, 0, 6, poles, nullptr, 1e-6, 10, knots, 1e-10);
}

// A circle of radius 2 in four rational arcs.
bs3_curve_def* ring() {
    // The cosine of 45 degrees, half the angle of a quarter arc. With this weight on the corner
    // poles the quadratic arcs are exactly circular; with weight 1 they would be parabolas.
    double const s = std::sqrt(0.5);
    QEBposition const poles[] = {{2, 0, 0},   {2, 2, 0},  {0, 2, 0},  {-2, 2, 0}, {-2, 0, 0},
                                 {-2, -2, 0}, {0, -2, 0}, {2, -2, 0}, {2, 0, 0}};
    // Each double inner knot puts the curve on a pole of weight 1, so an arc takes one unit of
    // parameter and the whole turn has period 4.
    double const weights[] = {1, s, 1, s, 1, s, 1, s, 1}, knots[] = {0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4};
    return bs3_curve_from_ctrlpts(2, 1, 0, 1, 9, poles, weights, 1e-6, 12, knots, 1e-10);
}

// Two straight legs that meet at parameter 1 in the point (1, 0, 0). The derivative jumps there
// from (1, 0, 0) to (0, 1, 0).
bs3_curve_def* corner() {
    QEBposition const poles[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}};
    double const knots[] = {0, 0, 1, 2, 2};
    return bs3_curve_from_ctrlpts(1, 0, 0, 0, 3, poles, nullptr, 1e-6, 5, knots, 1e-10);
}

// Takes the curve over and hands it back, so that calls can be nested inside a maker.
owned limited(owned c, QEBinterval const& range) {
    c->limit(range);
    return c;
}
owned reversed(owned c) {
    c->negate();
    return c;
}

// Holds a maker and not a curve, because tests may change the curve they get.
struct sample {
    char const* name;
    std::function<owned()> make;
};
// GoogleTest finds this by its name and shows the sample's name in messages instead of its bytes.
void PrintTo(sample const& s, std::ostream* out) { *out << s.name; }

// Lies off the axes, so that mixed-up coordinates show. The vector given to the ellipses below is
// at right angles to it: 1 * 2 - 2 * 2 + 2 * 1 = 0.
QEBunit_vector const tilted(1, 2, 2);
sample const samples[] = {
    {"line", [] { return std::make_unique<straight>(QEBposition(1, 2, 3), tilted, 2.5); }},
    {"reversed half line",
     [] {
         // The limit is set before the reversal: a range from 1 upwards becomes one that ends at
         // -1 and has no low end.
         return reversed(limited(std::make_unique<straight>(QEBposition(), tilted), {1, 0, QEBinterval::low_only}));
     }},
    {"circle", [] { return std::make_unique<ellipse>(QEBposition(1, 0, 0), tilted, QEBvector(2, -2, 1), 1.0, 0.4); }},
    {"ellipse", [] { return std::make_unique<ellipse>(QEBposition(1, 0, 0), tilted, QEBvector(2, -2, 1), 0.3); }},
    {"reversed wide ellipse",
     [] { return reversed(std::make_unique<ellipse>(QEBposition(), tilted, QEBvector(2, -2, 1), 1.7, 1.0)); }},
    {"arc over the seam",
     [] {
         // The seam at a full turn, about 6.283, lies inside these limits.
         return limited(std::make_unique<ellipse>(QEBposition(), tilted, QEBvector(2, -2, 1), 1.0), {5.5, 7.5});
     }},
    {"wave", [] { return std::make_unique<intcurve>(wave(), 0.0); }},
    {"reversed wave", [] { return reversed(std::make_unique<intcurve>(wave(), 0.0)); }},
    {"limited wave",
     [] {
         // The limits count in the parameters of the curve before it is reversed, so the result
         // runs from -3 to -0.5.
         return reversed(limited(std::make_unique<intcurve>(wave(), 0.0), {0.5, 3.0}));
     }},
    {"point", [] { return std::make_unique<degenerate_curve>(QEBposition(1, 2, 3)); }},
    {"ring", [] { return std::make_unique<intcurve>(ring(), 0.0); }},
    {"reversed ring", [] { return reversed(std::make_unique<intcurve>(ring(), 0.0)); }},
};

class every_curve : public testing::TestWithParam<sample> {
protected:
    // Off the knots, where derivatives of a B-spline jump.
    std::vector<double> places() const {
        QEBinterval const range = c->param_range();
        std::vector<double> result;
        // The fractions rise, and the cutting test relies on that order. An unbounded range is
        // sampled below its high end: for the reversed half line the first place is -1 - 10 + 9 *
        // 0.013 = -10.883.
        for (double const part : {0.013, 0.23, 0.41, 0.59, 0.83, 0.971})
            result.push_back(range.is_finite() ? range.interpolate(part) : range.high() - 10 + 9 * part);
        return result;
    }
    // GoogleTest builds a new fixture for each test, so a curve that one test changes never
    // reaches the next.
    owned c = GetParam().make();
};
INSTANTIATE_TEST_SUITE_P(, every_curve, testing::ValuesIn(samples));

TEST_P(every_curve, has_the_derivatives_of_its_positions) {
    // Central differences stand in for the true derivatives. The second one divides by h * h =
    // 1e-8, which magnifies rounding, hence its wider tolerance.
    double const h = 1e-4;
    for (double const t : places()) {
        QEBposition p;
        QEBvector d1, d2;
        c->eval(t, p, d1, d2);
        QEBposition const before = c->eval_position(t - h), after = c->eval_position(t + h);
        EXPECT_LT((d1 - (after - before) * (0.5 / h)).len(), 1e-6) << t;
        EXPECT_LT((d2 - ((after - p) - (p - before)) * (1 / (h * h))).len(), 1e-5) << t;
    }
}

TEST_P(every_curve, finds_the_parameter_of_its_points) {
    if (c->eval_position(0.0).distance_to_point(c->eval_position(0.5)) == 0.0) return; // a point has it at each
    for (double const t : places()) {
        QEBposition const p = c->eval_position(t);
        EXPECT_NEAR(c->param(p, t), t, 1e-8);
        EXPECT_NEAR(c->param(p), t, 1e-8) << "without a guess";
        QEBposition foot;
        QEBunit_vector tangent;
        // The foot need not lie at t. What counts is that the line from the foot to the shifted
        // point stands at right angles to the tangent.
        c->point_perp(p + 0.01 * QEBvector(1, -1, 0.5), foot, tangent, t);
        EXPECT_NEAR(dot(foot - (p + 0.01 * QEBvector(1, -1, 0.5)), tangent), 0.0, 1e-8);
        EXPECT_TRUE(c->test_point_tol(p));
        // The cross product with the tangent gives a step straight off the curve. At 1e-5 the
        // point must already count as a miss.
        EXPECT_FALSE(c->test_point_tol(p + normalise(tangent * QEBvector(1, 5, 3)) * 1e-5, 0.0, t));
    }
}

TEST_P(every_curve, meets_itself_where_it_says_so) {
    QEBinterval const range = c->param_range();
    EXPECT_EQ(c->periodic(), c->param_period() != 0.0);
    if (!range.is_finite()) {
        EXPECT_FALSE(c->closed() || c->periodic());
        return;
    }
    // Whether a curve is closed is measured from its two ends, apart from what the curve claims.
    double const gap = c->eval_position(range.low()).distance_to_point(c->eval_position(range.high()));
    EXPECT_EQ(static_cast<bool>(c->closed()), gap < 1e-9) << gap;
    if (!c->periodic()) return;
    EXPECT_NEAR(range.length(), c->param_period(), 1e-12);
    // Two periods back, so that wrapping the parameter just once would not be enough.
    for (double const t : places())
        EXPECT_LT(c->eval_position(t).distance_to_point(c->eval_position(t - 2 * c->param_period())), 1e-12);
}

TEST_P(every_curve, runs_the_other_way_when_negated) {
    owned const back(c->copy_curve(NULL_REF, true));
    // A periodic curve may keep another range, since a shift by whole periods leads to the same
    // points.
    EXPECT_TRUE(c->periodic() || back->param_range() == -c->param_range());
    EXPECT_EQ(back->param_period(), c->param_period());
    EXPECT_EQ(back->closed(), c->closed());
    for (double const t : places()) {
        EXPECT_LT(back->eval_position(-t).distance_to_point(c->eval_position(t)), 1e-12);
        // The two derivatives cancel: from back(-t) = c(t) the chain rule gives back'(-t) =
        // -c'(t).
        EXPECT_LT((back->eval_deriv(-t) + c->eval_deriv(t)).len(), 1e-12);
    }
}

TEST_P(every_curve, keeps_its_parameters_when_it_is_moved) {
    auto all = similarities();
    all.push_back(sheared());
    for (auto const& [name, by] : all) {
        owned const moved(c->copy_curve(by));
        EXPECT_TRUE(moved->param_range() == c->param_range()) << name;
        QEBinterval const piece(places().front(), places().back());
        // The box is asked for with the transform passed in, and below from the moved copy. Both
        // ways must agree, and the box must hold the moved points.
        QEBbox const box = c->bound(piece, by);
        for (double const t : places()) {
            QEBposition const p = c->eval_position(t) * by;
            EXPECT_LT(moved->eval_position(t).distance_to_point(p), 1e-11) << name;
            EXPECT_LT((moved->eval_deriv(t) - c->eval_deriv(t) * by).len(), 1e-11) << name;
            EXPECT_TRUE(box >> p) << name;
        }
        EXPECT_LT((moved->bound(piece).low() - box.low()).len() + (moved->bound(piece).high() - box.high()).len(), 1e-9)
            << name;
    }
}

TEST_P(every_curve, keeps_its_parameters_when_it_is_cut) {
    auto const t = places();
    // The piece runs between the second and fifth places, which leaves two places inside it: one
    // to measure the length at and one to split at.
    owned const piece(c->subset({t[1], t[4]}));
    ASSERT_TRUE(piece);
    EXPECT_TRUE(piece->param_range() == QEBinterval(t[1], t[4]));
    EXPECT_FALSE(piece->periodic());
    EXPECT_LT(piece->eval_position(t[2]).distance_to_point(c->eval_position(t[2])), 1e-12);
    EXPECT_NEAR(piece->length(t[1], t[2]) + piece->length(t[2], t[4]), c->length(t[1], t[4]), 1e-9);

    // The order matters: first is split off from rest, which must exist by then. The split returns
    // the part below the parameter and leaves the upper part in rest.
    owned const rest(piece->copy_curve()), first(rest->split(t[3]));
    ASSERT_TRUE(first);
    EXPECT_TRUE(first->param_range() == QEBinterval(t[1], t[3]));
    EXPECT_TRUE(rest->param_range() == QEBinterval(t[3], t[4]));
    EXPECT_LT(first->eval_position(t[3]).distance_to_point(rest->eval_position(t[3])), 1e-12);
    // Here rest already starts at t[3], so nothing lies below the cut and no curve comes back.
    EXPECT_FALSE(owned(rest->split(t[3])));
    EXPECT_FALSE(owned(piece->subset({t[4] + 1, t[4] + 2})));
}

TEST_P(every_curve, comes_back_from_a_file_as_it_was) {
    numbers_in_memory file;
    c->store(file);
    owned const loaded(load_curve(file));
    // Loading must use up exactly what storing wrote; a field left over would be read as the start
    // of whatever follows.
    EXPECT_TRUE(file.fields.empty());
    EXPECT_EQ(loaded->type(), c->type());
    EXPECT_TRUE(loaded->param_range() == c->param_range());
    EXPECT_EQ(loaded->param_period(), c->param_period());
    EXPECT_EQ(loaded->reversed(), c->reversed());
    for (double const t : places()) EXPECT_LT(loaded->eval_position(t).distance_to_point(c->eval_position(t)), 1e-14);
}

TEST(curve_limits, of_a_circle_reach_over_the_seam_and_come_off_again) {
    ellipse circle({}, QEBunit_vector(0, 0, 1), {3, 0, 0}, 1.0);
    circle.limit({5.0, 8.0});
    EXPECT_EQ(circle.param_range().high(), 8.0);
    EXPECT_FALSE(circle.periodic() || circle.closed());
    // The same point also has the parameter 7 - 6.283 = 0.717, which lies outside the limits 5 to
    // 8.
    EXPECT_NEAR(circle.param(circle.eval_position(7.0)), 7.0, 1e-12) << "the copy inside the limits";
    EXPECT_TRUE(circle.test_point_tol(circle.eval_position(3.0))) << "feet ignore the limits";
    circle.limit({1.0, 1.0 + 2 * std::acos(-1.0)});
    EXPECT_TRUE(circle.periodic()) << "a whole turn only moves the seam";
    circle.unlimit();
    EXPECT_EQ(circle.param_range().low(), 0.0);
}

// Callers cut a closed edge's curve at the edge's start, throw that piece away, and cut again.
TEST(curve_split, opens_a_periodic_curve_at_its_first_cut) {
    for (owned const& c :
         {owned(new ellipse({}, QEBunit_vector(0, 0, 1), {3, 0, 0}, 1.0)), owned(new intcurve(ring(), 0.0))}) {
        double const period = c->param_period();
        QEBposition const at = c->eval_position(0.75);
        // The first cut returns a piece and leaves the curve a full period long from the cut. The
        // ring then runs from 0.75 to 4.75: closed, but no longer periodic.
        EXPECT_TRUE(owned(c->split(0.75, at)));
        EXPECT_FALSE(c->periodic());
        EXPECT_TRUE(c->closed());
        EXPECT_TRUE(c->param_range() == QEBinterval(0.75, 0.75 + period));
        owned const first(c->split(2.0));
        ASSERT_TRUE(first);
        EXPECT_TRUE(first->param_range() == QEBinterval(0.75, 2.0));
        EXPECT_FALSE(first->closed() || c->closed());
        EXPECT_LT(c->eval_position(0.75 + period).distance_to_point(at), 1e-12);
    }
}

// Round a tube it ends a whole turn away from its start.
TEST(curve_split, over_the_seam_keeps_the_parameter_curve) {
    // In the tube's parameters this line climbs a full turn while the ring's parameter goes from 0
    // to 4, a quarter turn for each unit.
    QEBposition const poles[] = {{0, 0, 0}, {0, 2 * std::acos(-1.0), 0}};
    double const knots[] = {0, 0, 4, 4};
    intcurve c(ring(), 0.0, cone({}, QEBunit_vector(0, 0, 1), {2, 0, 0}, 1.0, 0.0, 1.0, 1.0), NULL_REF,
               bs2_curve_from_ctrlpts(1, 0, 0, 0, 2, poles, nullptr, 1e-6, 4, knots, 1e-10));
    owned const before(c.split(1.0));
    ASSERT_TRUE(c.pcur1() && static_cast<intcurve const&>(*before).pcur1());
    // After the cut the ring runs from 1 to 5. At 5 the angle must go on to 5 * pi / 2 and not
    // fall back to pi / 2.
    EXPECT_NEAR(pcurve(c, 1).eval(5.0).v, 2.5 * std::acos(-1.0), 1e-12);
}

TEST(line, ranges_as_far_as_a_box_lies_beside_it) {
    straight const line({0, 0, 0}, QEBunit_vector(1, 0, 0), 2.0);
    EXPECT_EQ(line.param_range().type(), QEBinterval::boundless);
    // Only the box's extent along the line counts: x from -4 to 6, at 2 units of length for each
    // unit of parameter, gives -2 to 3.
    EXPECT_TRUE(line.param_range(QEBbox({-4, 5, 5}, {6, 7, 8})) == QEBinterval(-2, 3));
}

TEST(intcurve, shares_its_data_until_a_copy_is_changed) {
    intcurve const first(wave(), 0.0);
    intcurve second(first);
    EXPECT_EQ(first.cur(), second.cur());
    // Moving a curve this way gives it data of its own first, so the one it was copied from stays
    // where it was.
    second *= translate_transf({1, 0, 0});
    EXPECT_NE(first.cur(), second.cur());
    EXPECT_LT(first.eval_position(0).distance_to_point({0, 0, 0}), 1e-15);

    intcurve third(first);
    bs3_curve_trans(third.cur(), translate_transf({0, 5, 0}));
    EXPECT_EQ(first.eval_position(0).y, 5.0) << "an edit in place reaches every sharer";
    third.unshare();
    EXPECT_NE(first.cur(), third.cur());
}

TEST(intcurve, answers_from_the_side_asked_at_a_corner_and_reports_it) {
    for (bool const turned : {false, true}) {
        intcurve c(corner(), 0.0);
        if (turned) c.negate();
        int count = 0;
        double const* const breaks = c.discontinuities(count, 1);
        ASSERT_EQ(count, 1);
        EXPECT_EQ(breaks[0], turned ? -1.0 : 1.0);
        QEBvector above, below;
        // The derivatives are written through a list of pointers, one for each order asked for.
        QEBvector *to_above[] = {&above}, *to_below[] = {&below};
        c.evaluate(breaks[0], NULL_REF, to_above, 1, 0);
        c.evaluate(breaks[0], NULL_REF, to_below, 1, 1);
        // Turned round, the curve comes down the second leg to the corner and leaves along the
        // first, so above the break it heads for (-1, 0, 0).
        EXPECT_TRUE(same_vector(above, turned ? QEBvector(-1, 0, 0) : QEBvector(0, 1, 0), 1e-14));
        EXPECT_TRUE(same_vector(below, turned ? QEBvector(0, -1, 0) : QEBvector(1, 0, 0), 1e-14));
    }
}

// A helix on a cylinder, which is a straight line in its parameters.
class line_on_cylinder : public testing::Test {
protected:
    line_on_cylinder() {
        std::vector<QEBposition> points;
        std::vector<double> at;
        for (int i = 0; i <= 60; ++i) {
            at.push_back(0.05 * i);
            // At parameter t the point has the tube parameters (t, 1 + t). The 2-D line below runs
            // from (0, 1) to (3, 4) over the same range, so it matches at equal parameters.
            points.push_back(tube.eval_position({at.back(), 1 + at.back()}));
        }
        QEBposition const poles[] = {{0, 1, 0}, {3, 4, 0}};
        double const knots[] = {0, 0, 3, 3};
        bs2_curve_def* const line = bs2_curve_from_ctrlpts(1, 0, 0, 0, 2, poles, nullptr, 1e-6, 4, knots, 1e-10);
        c = intcurve(bs3_curve_interp_knots(61, points.data(), at.data(), NULL_REF, NULL_REF), 1e-5, tube, NULL_REF,
                     line);
    }
    // Lifts the 2-D point onto the tube and measures how far it is from the space curve at the
    // same parameter.
    double miss(pcurve const& p, curve const& along, double t) const {
        return tube.eval_position(p.eval_position(t)).distance_to_point(along.eval_position(t));
    }
    cone tube{{}, QEBunit_vector(0, 0, 1), {2, 0, 0}, 1.0, 0.0, 1.0, 1.0};
    intcurve c;
};

TEST_F(line_on_cylinder, is_followed_by_the_parameter_curves_taken_from_it) {
    intcurve back(c);
    back.negate();
    for (intcurve const* along : {&c, &back})
        for (double const t : {0.5, 1.7, 2.9}) {
            double const at = along == &c ? t : -t;
            EXPECT_LT(miss(pcurve(*along, 1), *along, at), 1e-5);
            EXPECT_LT(pcurve(*along, -1).eval(-at).u - pcurve(*along, 1).eval(at).u, 1e-12) << "for a reversed coedge";
        }
    EXPECT_EQ(pcurve(c, 1).cur(), c.pcur1());
    // The curve was given no second surface, so there is no parameter curve to take on that side.
    EXPECT_FALSE(pcurve(c, 2).cur());
}

TEST_F(line_on_cylinder, keeps_its_parameter_curve_on_every_piece) {
    owned const first(c.split(1.25));
    ASSERT_TRUE(first);
    // Both pieces keep the old parameters: 1.0 lies on the part split off, 2.0 on the part left in
    // c.
    EXPECT_LT(miss(pcurve(static_cast<intcurve const&>(*first), 1), *first, 1.0), 1e-5);
    EXPECT_LT(miss(pcurve(c, 1), c, 2.0), 1e-5);
    EXPECT_TRUE(pcurve(c, 1).param_range() == QEBinterval(1.25, 3));
}

// The mirror turns the angle round the axis: the 2-D curve would lead elsewhere.
TEST_F(line_on_cylinder, loses_its_parameter_curve_under_a_mirror_only) {
    c *= rotation_transf(1, {}, tilted);
    EXPECT_TRUE(c.surf1() && c.pcur1());
    c *= scale_transf(1, -1, 1);
    EXPECT_TRUE(c.surf1());
    EXPECT_FALSE(c.pcur1());
    // The surface was moved along with the curve, so the points still lie on it.
    EXPECT_TRUE(c.surf1()->test_point_tol(c.eval_position(1.5), 1e-5));
}

TEST_F(line_on_cylinder, is_fitted_a_parameter_curve_when_it_has_none) {
    intcurve const bare(bs3_curve_copy(c.cur()), 1e-5, tube);
    pcurve const made(bare, 1);
    ASSERT_TRUE(made.cur());
    for (double const t : {0.1, 1.5, 2.8}) EXPECT_LT(miss(made, bare, t), 1e-4);
    // The fitted curve is kept with the intcurve, const as it is, and a second request gets the
    // same data.
    EXPECT_EQ(pcurve(bare, 1).cur(), made.cur()) << "once for all";
}

TEST_F(line_on_cylinder, fitted_parameter_curves_go_on_over_the_seam) {
    std::vector<QEBposition> points;
    std::vector<double> at;
    for (int i = 0; i <= 60; ++i) {
        at.push_back(detail::full_turn * i / 60);
        points.push_back(tube.eval_position({std::sin(at.back()), at.back()}));
    }
    // Rounding in the sine and in the full turn could leave a tiny gap, so the last point is made
    // equal to the first.
    points.back() = points.front();
    // The direction at angle 0: 2 round the tube of radius 2 and 1 upwards, as the sine rises at
    // rate 1. Given at both ends, it makes them join smoothly.
    QEBvector const along(0, 2, 1);
    bs3_curve_def* const crown = bs3_curve_interp_knots(61, points.data(), at.data(), along, along);
    bs3_curve_set_periodic(crown);
    intcurve const round(crown, 1e-5, tube);
    pcurve const made(round, 1);
    // The places -1.0 and 7.5 lie outside the turn that was interpolated.
    for (double const t : {-1.0, 1.0, 7.5}) EXPECT_LT(miss(made, round, t), 1e-3) << t;
}

TEST_F(line_on_cylinder, parameter_curves_apply_sense_and_offset_everywhere) {
    pcurve p(c, 1);
    p.set_offset({0.5, 2});
    p.negate();
    EXPECT_TRUE(p.param_range() == QEBinterval(-3, 0));
    // Parameter -2 stands for 2 on the unreversed line, the point (2, 3). The offset (0.5, 2)
    // makes that (2.5, 5).
    QEBpar_pos const uv = p.eval(-2);
    EXPECT_NEAR(uv.u, 2.5, 1e-12);
    EXPECT_NEAR(uv.v, 5, 1e-12);
    EXPECT_NEAR(p.eval_deriv(-2).du, -1, 1e-12);
    EXPECT_NEAR(p.param(uv), -2, 1e-9);
    EXPECT_TRUE(p.bound({-2, -1}) >> uv);

    numbers_in_memory file;
    p.store(file);
    EXPECT_NEAR(load_pcurve(file).eval(-2).v, uv.v, 1e-14);

    std::unique_ptr<pcurve> const first(p.split(-1));
    ASSERT_TRUE(first);
    EXPECT_TRUE(first->param_range() == QEBinterval(-3, -1));
    EXPECT_NEAR(first->eval(-2).u, uv.u, 1e-12);
    // The range -3 to -1 is mapped onto 0 to 1, so its middle, -2, becomes 0.5.
    first->reparam(0, 1);
    EXPECT_NEAR(first->eval(0.5).u, uv.u, 1e-12);
    EXPECT_EQ(first->trim({0.25, 0.75}), 1);
    // A range wholly outside the curve throws, and the limits set just before must survive it.
    EXPECT_THROW(first->trim({4, 5}), tolm_exception);
    EXPECT_TRUE(first->param_range() == QEBinterval(0.25, 0.75));
}
} // namespace
