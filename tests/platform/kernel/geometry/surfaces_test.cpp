/*
 * Puts many kinds of surface through one set of checks, so that quadrics and splines keep the same
 * promises. The table of samples holds makers instead of surfaces, and the fixture calls its maker
 * anew for each test. The tests take nine places inside the parameter range from places() and
 * compare the surface there with finite differences, with moved, negated, cut or reloaded copies,
 * or with its parameter lines. A line added to the table puts another surface through all of them.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>

#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/runtime/errors.h"
#include "tests/platform/kernel/geometry/free_form_samples.h"
#include "tests/platform/kernel/geometry/numbers_in_memory.h"
#include "tests/platform/kernel/geometry/sample_transforms.h"

namespace {
using owned = std::unique_ptr<surface>;
double const pi = std::acos(-1.0);
QEBunit_vector const tilted(1, 2, 2);
QEBvector const across(2, -2, 1);

plane stretched() {
    plane p({1, 2, 3}, tilted);
    // The vector is 3 long and lies in the plane, as its dot product with (1, 2, 2) is 2 - 4 + 2 =
    // 0.
    p.u_vector = across;
    p.v_reversed = 1;
    return p;
}
// The radius is 3, the length of across. The sine makes it widen or narrow, or a cylinder at 0,
// and a negative cosine makes it hollow. u_reversed is set afterwards because it is not among the
// constructor's arguments here.
cone funnel(double sine, double cosine, int u_reversed, double ratio = 1.0) {
    cone c({1, 2, 3}, tilted, across, ratio, sine, cosine, 1.5);
    c.u_reversed = u_reversed;
    return c;
}

template <class Shape>
std::function<owned()> copy_of(Shape const& s) {
    // The shape is captured by value, so each call gives a new surface and no test can spoil the
    // sample of another.
    return [s] { return std::make_unique<Shape>(s); };
}
template <class Shape>
std::function<owned()> piece_of(Shape s, QEBpar_box const& limits) {
    // The shape came in by value, so the limits stay with this sample.
    s.limit(limits);
    return copy_of(s);
}
template <class Make>
std::function<owned()> over(Make make) {
    // make() runs again on each call, so the tests do not share a definition either.
    return [make] { return std::make_unique<spline>(make()); };
}

struct sample {
    char const* name;
    std::function<owned()> make;
    bool angle_turns = false; // round the axis, under a mirror
    double fit = 1e-9;        // how well its B-spline stands for it
};
// GoogleTest finds this function by its name and parameter type and uses it to show which sample
// failed.
void PrintTo(sample const& s, std::ostream* out) { *out << s.name; }

QEBinterval const one(0, 1);
ellipse const bow({3, 0, 0}, QEBunit_vector(0, 1, 0), {1, 0, 0}, 0.5);
straight const upwards({0, 0, 0}, QEBunit_vector(0, 1, 1), 2.0);

// Filled in before the tests run, in the order of definition, so the constants it reads must stay
// above it. The bodies of the lambdas run only when a test asks for its surface.
sample const samples[] = {
    {"plane", copy_of(plane({1, 2, 3}, tilted))},
    {"stretched plane", copy_of(stretched())},
    {"cylinder", copy_of(funnel(0, 1, 0)), true},
    {"hollow cylinder", copy_of(funnel(0, -1, 1)), true},
    {"cone", copy_of(funnel(0.6, 0.8, 0)), true},
    {"cone that narrows", copy_of(funnel(-0.6, 0.8, 1)), true},
    {"hollow cone", copy_of(funnel(0.6, -0.8, 0)), true},
    {"elliptical cone", copy_of(funnel(0.6, 0.8, 0, 0.5)), true},
    {"sphere", copy_of(sphere({1, 2, 3}, 2)), true},
    {"hollow sphere", copy_of(sphere({1, 2, 3}, -2)), true},
    {"torus", copy_of(torus({1, 2, 3}, tilted, 3, 1)), true},
    {"hollow torus", copy_of(torus({1, 2, 3}, tilted, 3, -1)), true},
    {"apple", copy_of(torus({1, 2, 3}, tilted, 1, 2)), true},
    {"lemon", copy_of(torus({1, 2, 3}, tilted, -1, 2)), true},
    {"piece of a cone", piece_of(funnel(0.6, 0.8, 0), QEBpar_box(QEBinterval(0, 2), QEBinterval(1, 3))), true},
    {"piece of a sphere", piece_of(sphere({1, 2, 3}, 2), QEBpar_box(QEBinterval(0, 1), QEBinterval(2, 4))), true},
    {"piece of a torus", piece_of(torus({1, 2, 3}, tilted, 3, 1), QEBpar_box(QEBinterval(-1, 1), QEBinterval(1, 2))),
     true},
    {"hill", over([] { return spline(hill()); })},
    {"reversed hill", over([] { return -spline(hill()); })},
    {"skin", over([] { return spline(new skin_spl_sur(hill(), 1e-4)); })},
    {"offset of a hill", over([] { return spline(new off_spl_sur(spline(hill()), 0.1)); }), false, 1e-3},
    {"offset of a cone", over([] {
         return spline(new off_spl_sur(funnel(0.6, 0.8, 0), 0.5, QEBpar_box(QEBinterval(0, 2), QEBinterval(1, 3))));
     }),
     false, 1e-3},
    {"offset of a torus", over([] { return spline(new off_spl_sur(torus({}, tilted, 3, -1), -0.25)); }), false, 1e-3},
    {"revolution", over([] {
         return spline(new rot_spl_sur(bow, {0, 0, 1}, QEBunit_vector(0, 0, 1)));
     }),
     false, 1e-3},
    {"part of a revolution", over([] {
         // The line passes the axis at distance 1 without meeting it, so this piece has no pole.
         return spline(new rot_spl_sur(upwards, {1, 0, 0}, QEBunit_vector(0, 0, 1), one, QEBinterval(-1, 2)));
     }),
     false, 1e-3},
    {"sum", over([] { return spline(new sum_spl_sur(bow, upwards, QEBinterval(0, 2 * pi), one)); }), false, 1e-3},
    {"twisted sweep", over([] {
         // Both holders let go of their law when the lambda returns, so the surface must keep the
         // laws alive itself.
         detail::use_of<law> const twist(new constant_law(0.5)), scale(new vector_law({1, 2, 1}));
         return spline(new sweep_spl_sur(bow, upwards, nullptr, twist.get(), scale.get(), QEBinterval(1, 3), one));
     }),
     false, 1e-3},
    {"law", over([] {
         // A chain of three: the data wraps a hill, the law evaluates the data, and the surface
         // evaluates the law.
         detail::use_of const data(new surface_law_data(spline(hill()), one, one));
         detail::use_of const followed(new surface_law(data.get()));
         return spline(new law_spl_sur(followed.get(), one, one, 1e-4));
     }),
     false, 1e-4},
};

class every_surface : public testing::TestWithParam<sample> {
protected:
    // The places rise with u in the outer loop and v in the inner one, and stay off the ends of
    // the range, where poles and seams lie. Other tests rely on this order: index 0 is the lowest
    // corner, 4 the middle and the last one the highest corner.
    std::vector<QEBpar_pos> places() const {
        auto const inside = [](QEBinterval const& range, double part) {
            if (range.is_finite()) return range.interpolate(part);
            // A range without both ends is sampled over a stretch of 5: up from its low end, up to
            // its high end, or from -2 to 3 if it has neither.
            double const end = detail::has_low(range) ? range.low() : detail::has_high(range) ? range.high() - 5 : -2;
            return end + 5 * part;
        };
        std::vector<QEBpar_pos> result;
        for (double const a : {0.07, 0.52, 0.91})
            for (double const b : {0.13, 0.44, 0.87})
                result.push_back({inside(s->param_range_u(), a), inside(s->param_range_v(), b)});
        return result;
    }
    owned s = GetParam().make();
};
INSTANTIATE_TEST_SUITE_P(, every_surface, testing::ValuesIn(samples));

TEST_P(every_surface, has_the_derivatives_and_normal_of_its_positions) {
    // Central differences are off by about h * h = 1e-8. The second ones also divide rounding
    // errors by h * h, which is why they are held only to 1e-4.
    double const h = 1e-4;
    for (auto const& [u, v] : places()) {
        QEBposition p;
        QEBvector first[2], second[3];
        s->eval({u, v}, p, first, second);
        // Positions are turned into vectors from the origin so that they can be added and scaled.
        auto const at = [&](double i, double j) { return s->eval_position({u + i * h, v + j * h}) - QEBposition(); };
        QEBvector const here = p - QEBposition();
        EXPECT_LT((first[0] - (at(1, 0) - at(-1, 0)) * (0.5 / h)).len(), 1e-6);
        EXPECT_LT((first[1] - (at(0, 1) - at(0, -1)) * (0.5 / h)).len(), 1e-6);
        EXPECT_LT((second[0] - (at(1, 0) + at(-1, 0) - 2 * here) * (1 / (h * h))).len(), 1e-4);
        EXPECT_LT((second[1] - (at(1, 1) + at(-1, -1) - at(1, -1) - at(-1, 1)) * (0.25 / (h * h))).len(), 1e-4);
        EXPECT_LT((second[2] - (at(0, 1) + at(0, -1) - 2 * here) * (1 / (h * h))).len(), 1e-4);

        // The * between two vectors is the cross product. A left-handed surface has its normal
        // against it.
        QEBunit_vector const normal = s->unit_normal(QEBpar_pos{u, v}), product = normalise(first[0] * first[1]);
        EXPECT_NEAR(dot(normal, product), s->left_handed() ? -1.0 : 1.0, 1e-9);
    }
}

TEST_P(every_surface, finds_the_parameters_of_its_points) {
    for (QEBpar_pos const& uv : places()) {
        QEBposition const p = s->eval_position(uv);
        EXPECT_LT((s->param(p, uv) - uv).len(), 1e-7);
        EXPECT_LT((s->param(p) - uv).len(), 1e-7) << "without a guess " << uv.u << ' ' << uv.v;
        QEBposition foot;
        QEBunit_vector normal;
        // A point 0.02 off the surface must fall back to p, and must be refused at 0.019, just
        // short of its distance.
        QEBposition const beside = p + 0.02 * s->unit_normal(uv);
        s->point_perp(beside, foot, normal, NULL_REF, uv);
        EXPECT_LT(foot.distance_to_point(p), 1e-7);
        EXPECT_TRUE(s->test_point_tol(p));
        EXPECT_FALSE(s->test_point_tol(beside, 0.019, uv));
    }
}

TEST_P(every_surface, meets_itself_where_it_says_so) {
    auto const check = [&](QEBinterval const& range, bool closed, bool periodic, double period, auto const& at) {
        EXPECT_EQ(periodic, period != 0.0);
        if (!range.is_finite()) {
            EXPECT_FALSE(closed || periodic);
            return;
        }
        // The largest gap over all places counts, so ends that touch at a single place do not make
        // the surface closed.
        double gap = 0.0;
        for (QEBpar_pos const& uv : places())
            gap = std::max(gap, at(uv, range.low()).distance_to_point(at(uv, range.high())));
        EXPECT_EQ(closed, gap < 1e-9) << gap;
        if (!periodic) return;
        EXPECT_NEAR(range.length(), period, 1e-12);
        double const inside = range.interpolate(0.3);
        // Two periods on, the surface must repeat itself, which closed ends alone do not promise.
        EXPECT_LT(at(places()[4], inside).distance_to_point(at(places()[4], inside + 2 * period)), 1e-12);
    };
    {
        SCOPED_TRACE("u");
        check(s->param_range_u(), s->closed_u(), s->periodic_u(), s->param_period_u(),
              [&](QEBpar_pos const& uv, double u) {
                  return s->eval_position({u, uv.v});
              });
    }
    SCOPED_TRACE("v");
    check(s->param_range_v(), s->closed_v(), s->periodic_v(), s->param_period_v(), [&](QEBpar_pos const& uv, double v) {
        return s->eval_position({uv.u, v});
    });
}

TEST_P(every_surface, shrinks_to_a_point_where_it_says_so) {
    auto const check = [&](QEBinterval const& range, auto const& singular, auto const& at) {
        if (!range.is_finite()) return;
        for (double const t : {range.low(), range.mid_pt(), range.high()}) {
            // The two points differ only in the other parameter, so the width is 0 where the whole
            // line at t shrinks to a point. Their parts of the range, 0.07 and 0.52 or 0.13 and
            // 0.44, are less than a turn apart, so a closed line is not mistaken for a point.
            double const width = at(places().front(), t).distance_to_point(at(places()[4], t));
            EXPECT_EQ(singular(t), width < 1e-9) << t << ": " << width;
        }
    };
    check(
        s->param_range_u(), [&](double u) { return s->singular_at_u(u); },
        [&](QEBpar_pos const& uv, double u) {
            return s->eval_position({u, uv.v});
        });
    check(
        s->param_range_v(), [&](double v) { return s->singular_at_v(v); },
        [&](QEBpar_pos const& uv, double v) {
            return s->eval_position({uv.u, v});
        });
}

TEST_P(every_surface, turns_only_its_normal_when_negated) {
    owned const back(s->copy_surf(NULL_REF, true));
    // The parameters stay where they are while the normal turns round, so the handedness has to
    // change.
    EXPECT_NE(back->left_handed(), s->left_handed());
    for (QEBpar_pos const& uv : places()) {
        EXPECT_LT(back->eval_position(uv).distance_to_point(s->eval_position(uv)), 1e-13);
        EXPECT_LT((back->unit_normal(uv) + s->unit_normal(uv)).len(), 1e-13);
    }
}

TEST_P(every_surface, carries_its_normal_along_when_it_is_moved) {
    for (auto const& [name, by] : similarities()) {
        owned const moved(s->copy_surf(by));
        // The box is asked for from the first place to the last, so it has to hold all nine once
        // they are moved.
        QEBbox const box = s->bound(QEBpar_box(places().front(), places().back()), by);
        for (QEBpar_pos const& uv : places()) {
            QEBposition const p = s->eval_position(uv) * by;
            // A mirror may make the angle of a quadric run the other way. The old uv then names
            // another point, so the parameters are looked up from the moved position.
            bool const other_way = GetParam().angle_turns && by.mirrors();
            QEBpar_pos const there = other_way ? moved->param(p) : uv;
            EXPECT_LT(moved->eval_position(there).distance_to_point(p), 1e-11) << name;
            EXPECT_LT((moved->unit_normal(there) - s->unit_normal(uv) * by).len(), 1e-9) << name;
            EXPECT_TRUE(box >> p) << name;
            EXPECT_TRUE(moved->param_range() >> there) << name;
        }
    }
}

TEST_P(every_surface, hands_out_the_lines_of_its_parameters) {
    double const fit = GetParam().fit;
    for (auto const& [u, v] : places()) {
        std::unique_ptr<curve> const along_u(s->u_param_line(v)), along_v(s->v_param_line(u));
        ASSERT_TRUE(along_u && along_v);
        // A line must run by the surface's own parameter: at other_u the line for v gives the
        // surface point at (other_u, v), and not just some point on the same curve.
        for (auto const& [other_u, other_v] : places()) {
            EXPECT_LT(along_u->eval_position(other_u).distance_to_point(s->eval_position({other_u, v})), fit);
            EXPECT_LT(along_v->eval_position(other_v).distance_to_point(s->eval_position({u, other_v})), fit);
            EXPECT_TRUE(along_u->param_range() >> other_u);
            EXPECT_TRUE(along_v->param_range() >> other_v || along_v->periodic());
        }
    }
}

TEST_P(every_surface, keeps_its_parameters_when_it_is_cut) {
    auto const all = places();
    // Places 0 and 4 are opposite corners of the piece, so place 1, used below, is the corner with
    // the low u and the high v, on the very edge.
    owned const piece(s->subset(QEBpar_box(all[0], all[4])));
    ASSERT_TRUE(piece);
    EXPECT_TRUE(piece->param_range_u() == QEBinterval(all[0].u, all[4].u));
    EXPECT_TRUE(piece->param_range_v() == QEBinterval(all[0].v, all[4].v));
    EXPECT_FALSE(piece->periodic_u() || piece->periodic_v() || piece->closed_u() || piece->closed_v());
    EXPECT_LT(piece->eval_position(all[1]).distance_to_point(s->eval_position(all[1])), 1e-12);
    EXPECT_TRUE(piece->bound() >> s->eval_position(all[1]));
    EXPECT_LE(piece->bound().diagonal(), s->bound().diagonal() + 1e-9);
    // This box starts 1 beyond the high corner and does not overlap the piece, so subset() has to
    // give null.
    QEBpar_pos const far{all[4].u + 1, all[4].v + 1};
    EXPECT_FALSE(owned(piece->subset(QEBpar_box(far, {far.u + 1, far.v + 1}))));
}

TEST_P(every_surface, comes_back_from_a_file_as_it_was) {
    numbers_in_memory file;
    s->store(file);
    owned const loaded(load_surface(file));
    // Loading must take exactly what was stored; a field left over would be read as the start of
    // whatever follows.
    EXPECT_TRUE(file.fields.empty());
    EXPECT_TRUE(*loaded == *s);
    // Equality leaves out the limits of a quadric, so the properties that hang on them are
    // compared one by one.
    EXPECT_EQ(loaded->left_handed(), s->left_handed());
    EXPECT_EQ(loaded->periodic_u(), s->periodic_u());
    EXPECT_EQ(loaded->periodic_v(), s->periodic_v());
    for (QEBpar_pos const& uv : places())
        EXPECT_LT(loaded->eval_position(uv).distance_to_point(s->eval_position(uv)), 1e-13);
}
} // namespace
