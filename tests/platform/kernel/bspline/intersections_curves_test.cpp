/*
 * Checks where two curves meet and where one curve meets itself. Rows from meetings go through
 * d3_cu_cu_int, and taken turns the returned list into plain values and frees it, after which
 * parameters, kind and positions are compared. Crossings are expected as kind 1 and touches as
 * kind 0, while curves that run together yield no hits. The self-intersection test uses
 * interpolated splines, and the last two tests limit the work spent on a large circle and the
 * turns made round a small one.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "tests/platform/kernel/bspline/round_shapes.h"

namespace {

struct hit {
    double param1, param2;
    QEBposition point;
    int kind;
};

// Takes over the list and deletes it node by node; next has to be read before its node goes. The
// order of the hits is kept, and an empty list gives an empty vector.
std::vector<hit> taken(curve_curve_int* list) {
    std::vector<hit> hits;
    while (list) {
        hits.push_back({list->param1, list->param2, list->point, list->kind});
        curve_curve_int* const next = list->next;
        delete list;
        list = next;
    }
    return hits;
}

// The fit tolerance of 1e-8 is a hundredth of the tolerance used in the search, so the fit adds
// little to the errors being measured.
std::unique_ptr<curve> as_spline(curve const& c, double low, double high) {
    return std::make_unique<intcurve>(bs3_curve_make_cur(c, low, high, 1e-8), 1e-8);
}

// The parameters in at have to ascend, since hits are compared by index. Where at is empty, kind
// plays no part.
struct meeting {
    char const* name;
    std::unique_ptr<curve> first;
    QEBinterval range1;
    std::unique_ptr<curve> second;
    QEBinterval range2;
    std::vector<double> at; // parameters on the first curve
    int kind;
};

std::vector<meeting> meetings() {
    QEBinterval const turn(0, 2 * pi);
    auto const line = [](QEBposition const& p, QEBvector const& way) {
        // Passing the length of way as the scale makes one unit of parameter one whole step of
        // way. From (-1, -1) along (1, 1) the line reaches x 1 at parameter 2, not at 2 root 2.
        return std::make_unique<straight>(p, QEBunit_vector(way.x, way.y, way.z), way.len());
    };
    auto const circle = [](double x, double radius) {
        return std::make_unique<ellipse>(QEBposition(x, 0, 0), z_axis, QEBvector(radius, 0, 0), 1.0);
    };
    auto const flat = [] { return std::make_unique<ellipse>(QEBposition(), z_axis, QEBvector(2, 0, 0), 0.5); };
    std::vector<meeting> rows;
    auto const add = [&](char const* name, std::unique_ptr<curve> first, QEBinterval const& range1,
                         std::unique_ptr<curve> second, QEBinterval const& range2, std::vector<double> at, int kind) {
        rows.push_back({name, std::move(first), range1, std::move(second), range2, std::move(at), kind});
    };
    QEBinterval const everywhere(0, 0, QEBinterval::boundless);
    add("two lines", line({-1, -1, 0}, {1, 1, 0}), {0, 3}, line({1, 0, 0}, {0, 1, 0}), {0, 5}, {2}, 1);
    add("two boundless lines", line({-50, -50, 0}, {1, 1, 0}), everywhere, line({1, 0, 0}, {0, 1, 0}), everywhere, {51},
        1);
    add("lines that pass each other", line({-1, -1, 0}, {1, 1, 0}), {0, 3}, line({1, 0, 0.1}, {0, 1, 0}), {0, 5}, {},
        1);
    // The first line stops at x 0.9, short of the crossing at x 1.
    add("lines that end before they meet", line({-1, -1, 0}, {1, 1, 0}), {0, 1.9}, line({1, 0, 0}, {0, 1, 0}), {0, 5},
        {}, 1);
    add("line that starts behind the crossing", line({0, 0, 0}, {1, 0, 0}), {3, 0, QEBinterval::low_only},
        line({0, 0, 0}, {0, 1, 0}), everywhere, {}, 1);
    add("lines that touch end to end", line({0, 0, 0}, {1, 0, 0}), {0, 1}, line({1, 0, 0}, {1, 0, 0}), {0, 1}, {1}, 0);
    // The lines share x from 1 to 2, yet no single point stands for such a stretch, so the list is
    // expected empty, as it is for one circle taken twice.
    add("lines that run together for a while", line({0, 0, 0}, {1, 0, 0}), {0, 2}, line({1, 0, 0}, {1, 0, 0}), {0, 4},
        {}, 0);
    add("line through a circle", line({-5, 0, 0}, {1, 0, 0}), everywhere, circle(0, 1), turn, {4, 6}, 1);
    // A boundless range on a circle must not repeat the hits turn after turn; one turn from 0 is
    // expected.
    add("circle and line without ranges", circle(0, 1), everywhere, line({-5, 0, 0}, {1, 0, 0}), everywhere, {0, pi},
        1);
    add("line and a point on it", line({0, 0, 0}, {1, 0, 0}), {0, 4},
        std::make_unique<degenerate_curve>(QEBposition(1, 0, 0)), {0, 1}, {1}, 0);
    add("tangent of a circle", line({-5, 1, 0}, {1, 0, 0}), {0, 10}, circle(0, 1), turn, {5}, 0);
    // The line cuts the circle at 4.999 and 5.001, but its depth of 5e-7 is within tolerance, so
    // one touch is due. In the next row the depth is 1e-4 and both crossings count.
    add("line just inside a tangent", line({-5, 1 - 5e-7, 0}, {1, 0, 0}), {0, 10}, circle(0, 1), turn, {5}, 0);
    add("line that cuts a flat cap", line({-5, 0.9999, 0}, {1, 0, 0}), {0, 10}, circle(0, 1), turn,
        {5 - std::sqrt(1 - 0.9999 * 0.9999), 5 + std::sqrt(1 - 0.9999 * 0.9999)}, 1);
    double const place = pi / 2 - 0.08; // behind the last but one of the arc's even parts
    add("slanting line past the end of a quarter", line({0, 0, -1}, {std::cos(place), std::sin(place), 1}), {0, 10},
        circle(0, 1), {0, pi / 2 + 0.01}, {1}, 1);
    add("two circles", circle(0, 1), turn, circle(1, 1), turn, {pi / 3, 5 * pi / 3}, 1);
    // The contact at x 1 falls on the seam of both circles: 0 and 2 pi on the first, -pi and pi on
    // the second. It must be reported once, at 0.
    add("circles that touch", circle(0, 1), turn, circle(3, 2), {-pi, pi}, {0}, 0);
    add("one circle twice", circle(0, 1), turn, circle(0, 1), turn, {}, 0);
    // From x² + y² = 2.25 and x²/4 + y² = 1 follow x² = 5/3 and y² = 7/12, so the tangent of the
    // first angle is the root of 7/20. The other three are its mirror images.
    add("circle and ellipse", circle(0, 1.5), turn, flat(), turn,
        {std::atan2(std::sqrt(7.0), std::sqrt(20.0)), pi - std::atan2(std::sqrt(7.0), std::sqrt(20.0)),
         pi + std::atan2(std::sqrt(7.0), std::sqrt(20.0)), 2 * pi - std::atan2(std::sqrt(7.0), std::sqrt(20.0))},
        1);
    add("ellipse around a circle that touches it", circle(0, 1), turn, flat(), turn, {pi / 2, 3 * pi / 2}, 0);
    add("spline and line", as_spline(*flat(), 0, 2 * pi), turn, line({0, -9, 0}, {0, 1, 0}), everywhere,
        {pi / 2, 3 * pi / 2}, 1);
    add("spline and spline", as_spline(*circle(0, 1), 0, 2 * pi), turn, as_spline(*circle(1, 1), 0, 2 * pi), turn,
        {pi / 3, 5 * pi / 3}, 1);
    return rows;
}

TEST(CurveCurveIntersection, FindsEachMeetingOnce) {
    for (meeting const& m : meetings()) {
        std::vector<hit> const hits = taken(d3_cu_cu_int(*m.first, m.range1, *m.second, m.range2, 1e-6));
        // The sizes have to agree before the loop indexes both vectors.
        ASSERT_EQ(hits.size(), m.at.size()) << m.name;
        for (std::size_t i = 0; i < hits.size(); ++i) {
            // A touch within tolerance has no sharper place than the root of the tolerance.
            EXPECT_NEAR(hits[i].param1, m.at[i], m.kind == 1 ? 1e-6 : 1e-4) << m.name;
            EXPECT_EQ(hits[i].kind, m.kind) << m.name;
            EXPECT_LE(m.first->eval_position(hits[i].param1).distance_to_point(hits[i].point), 1e-6) << m.name;
            EXPECT_LE(m.second->eval_position(hits[i].param2).distance_to_point(hits[i].point), 1e-6) << m.name;
        }
    }
}

TEST(CurveCurveIntersection, ACurveMeetsItselfWhereItCrossesOrTurnsBack) {
    struct row {
        char const* name;
        std::vector<QEBposition> points;
        std::size_t meetings;
    };
    // The count is of places where two different parameters share a point. Joined ends of a closed
    // curve do not count, but the figure of eight also passes its waist midway, which makes one.
    // The hairpin's ends are 2e-4 apart, far beyond tolerance, and the spring crosses itself only
    // when seen from above.
    std::vector<row> const rows{
        {"arch", {{0, 0, 0}, {1, 2, 0}, {2, 2, 0}, {3, 0, 0}}, 0},
        {"loop", {{-4, -1, 0}, {1, 1, 0}, {0, 3, 0}, {-1, 1, 0}, {4, -1, 0}}, 1},
        {"closed ring", {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 0}}, 0},
        {"figure of eight, closed at its waist",
         {{0, 0, 0}, {2, 1, 0}, {2, -1, 0}, {0, 0, 0}, {-2, 1, 0}, {-2, -1, 0}, {0, 0, 0}},
         1},
        {"two loops",
         {{-4, -1, 0}, {1, 1, 0}, {0, 3, 0}, {-1, 1, 0}, {4, -1, 0}, {9, 1, 0}, {8, 3, 0}, {7, 1, 0}, {12, -1, 0}},
         2},
        {"hairpin", {{0, 0, 0}, {2, 1e-4, 0}, {0, 2e-4, 0}}, 0},
        {"there and back", {{0, 0, 0}, {3, 0, 0}, {1, 0, 0}}, 1},
        {"spring", {{-4, -1, 0}, {1, 1, 0.5}, {0, 3, 1}, {-1, 1, 1.5}, {4, -1, 2}}, 0},
    };
    for (row const& r : rows) {
        std::unique_ptr<bs3_curve_def> const c(
            bs3_curve_interp(int(r.points.size()), r.points.data(), NULL_REF, NULL_REF, 0));
        bs3_curve_set_form(c.get());
        std::vector<hit> const hits = taken(bs3_curve_self_int(c.get()));
        EXPECT_EQ(hits.size(), r.meetings) << r.name;
        for (hit const& h : hits) {
            // The smaller parameter comes first, and strictly so: a point paired with itself is no
            // meeting.
            EXPECT_LT(h.param1, h.param2) << r.name;
            QEBposition const once = bs3_curve_position(h.param1, c.get()),
                              again = bs3_curve_position(h.param2, c.get());
            EXPECT_LE(once.distance_to_point(again), 1e-6) << r.name;
        }
    }
}

} // namespace

// Whole circles, because the direction of a chord once decided how finely it was cut.
TEST(CurveCurveIntersection, LooksAtACircleOncePerChord) {
    // A circle that counts how often it is evaluated and otherwise behaves as its base class. The
    // counter is mutable because evaluate is const and so is the object.
    struct : ellipse {
        using ellipse::ellipse;
        void evaluate(double t, optional_ref<QEBposition> p, QEBvector** derivs, int n, int side) const override {
            ++evaluations;
            ellipse::evaluate(t, p, derivs, n, side);
        }
        mutable int evaluations = 0;
    } const circle(QEBposition(), z_axis, QEBvector(540, 0, 0), 1.0);
    QEBinterval const turn(0, 2 * pi);
    ellipse const inner(QEBposition(), z_axis, QEBvector(7, 0, 0), 1.0);
    // The circles share a centre and stay 533 apart, so there is nothing to find, and the
    // evaluations counted are the cost of ruling a meeting out.
    EXPECT_TRUE(taken(d3_cu_cu_int(circle, turn, inner, turn, 1e-6)).empty());
    EXPECT_LT(circle.evaluations, 500);
}

TEST(CurveCurveIntersection, GoesOnceRoundACircleHoweverLongItsRange) {
    ellipse const circle(QEBposition(), z_axis, QEBvector(7, 0, 0), 1.0);
    straight const line(QEBposition(0, 1, 0), QEBunit_vector(1, 0, 0));
    // The line at y 1 cuts the circle at about 0.14 and 3.00. The range starts at 0.5, so the
    // first of these is reached only at 6.43, still within one turn of the start; the remaining
    // turns must add nothing.
    EXPECT_EQ(taken(d3_cu_cu_int(circle, QEBinterval(0.5, 1e12), line, line.param_range(), 1e-6)).size(), 2u);
}
