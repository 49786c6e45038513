/*
 * Exercises the free-form surfaces: bare B-spline nets, and procedural definitions that are
 * evaluated by formula and fitted with a net on demand. Copies of a spline share their data, so
 * the first tests watch the net pointers to see when copies share and when they part. Later ones
 * compare offset, spun, summed and swept surfaces with positions worked out from their base or
 * profile, and the nets with the formulas. Damaged data, a curve fitter and planned failures come
 * last.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/interpolator.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/platform/kernel/geometry/free_form_samples.h"
#include "tests/platform/kernel/geometry/numbers_in_memory.h"
#include "tests/platform/kernel/geometry/sample_transforms.h"

namespace {
double const pi = std::acos(-1.0);
QEBunit_vector const up(0, 0, 1);

TEST(spline, shares_its_data_until_a_copy_is_changed) {
    spline const first(hill());
    spline second(first);
    EXPECT_EQ(first.sur(), second.sur());
    // The second spline gets a net of its own, so the first keeps both its net and its tolerance
    // of 0. Equality looks at shape and sense but not at the fit, which is why the two still
    // compare equal.
    second.set_sur(bs3_surface_copy(first.sur()), 0.5);
    EXPECT_NE(first.sur(), second.sur());
    EXPECT_EQ(first.fitol(), 0.0);
    EXPECT_EQ(second.fitol(), 0.5);
    EXPECT_TRUE(first == second);
    EXPECT_FALSE(first == -second);

    second.set_sur(second.sur()); // handed back after an edit in place
    EXPECT_EQ(second.fitol(), 0.5);
}

// A face and the edges on it are moved one after the other, each with a copy of the surface.
TEST(spline, copies_go_on_sharing_after_the_same_move_unless_one_was_edited) {
    QEBtransf const by = similarities()[1].by;
    spline const at_home(hill());
    spline first(at_home), second(at_home), third(at_home);
    first *= by;
    second *= by;
    // Both started from the same data and took the same transform, so one moved net serves both.
    EXPECT_EQ(first.sur(), second.sur());
    // Edits the net shared by first and second behind their backs. The third copy, moved later,
    // must get a newly moved net and not this one, or it would lie 1 too far along x.
    bs3_surface_trans(first.sur(), translate_transf({1, 0, 0}));
    third *= by;
    EXPECT_NE(first.sur(), third.sur());
    EXPECT_LT(third.eval_position({1, 1}).distance_to_point(at_home.eval_position({1, 1}) * by), 1e-12);
}

TEST(spline, reparameterises_linearly_and_keeps_its_shape) {
    for (bool const limited : {false, true}) {
        spline s(hill());
        if (limited) s.limit_u({0.5, 1.5});
        QEBinterval const before = s.param_range_u();
        // With limits this is u = 0.8 in [0.5, 1.5], without them u = 0.6 in [0, 2]. Both must end
        // up at 10 + 0.3 * 10 = 13.
        QEBposition const p = s.eval_position({before.interpolate(0.3), 1});
        s.reparam_u(10, 20);
        EXPECT_TRUE(s.param_range_u() == QEBinterval(10, 20));
        EXPECT_LT(s.eval_position({13, 1}).distance_to_point(p), 1e-12);
        s.reparam_v(1, 0);
        EXPECT_TRUE(s.param_range_v() == QEBinterval(0, 3)) << "a range that runs backwards changes nothing";
    }
}

TEST(spline, a_procedural_one_is_fitted_at_the_tolerance_asked) {
    // A circle of radius 1, spun about the z axis at distance 3, gives a ring that is periodic in
    // both parameters.
    spline const s(new rot_spl_sur(ellipse({3, 0, 0}, QEBunit_vector(0, 1, 0), {1, 0, 0}, 1.0), {}, up));
    // Goes from coarse to fine, because a finer net also answers coarser wishes; in the other
    // order only the first round would fit anything.
    for (double const fit : {1e-2, 1e-4, 1e-6}) {
        bs3_surf_def* const net = s.sur(fit);
        ASSERT_TRUE(net);
        EXPECT_LE(s.fitol(), fit);
        double worst = 0;
        for (double u = 0.05; u < 2 * pi; u += 0.31)
            for (double v = 0.05; v < 2 * pi; v += 0.29) {
                QEBposition p;
                bs3_surface_eval({u, v}, net, p);
                worst = std::max(worst, p.distance_to_point(s.eval_position({u, v})));
            }
        // The tolerance reported has to cover the gap measured, so a net that claims a better fit
        // than it has fails here.
        EXPECT_LT(worst, 1.01 * s.fitol());
    }
    EXPECT_TRUE(bs3_surface_periodic_u(s.sur()) && bs3_surface_periodic_v(s.sur()));
    EXPECT_EQ(s.sur(1e-3), s.sur()) << "a coarser wish keeps the finer net";

    spline sheared_one(s);
    // A shear does not leave circles as circles, so the result is no longer a spun surface but a
    // sheared net. Its error is that of the fit, hence 1e-5 instead of a rounding error.
    sheared_one *= sheared().by;
    EXPECT_EQ(sheared_one.def().type(), exact_spl_sur::id());
    EXPECT_LT(sheared_one.eval_position({1, 2}).distance_to_point(s.eval_position({1, 2}) * sheared().by), 1e-5);
}

TEST(spline, limits_reach_over_the_seam_of_a_periodic_one) {
    spline ring(new rot_spl_sur(ellipse({3, 0, 0}, QEBunit_vector(0, 1, 0), {1, 0, 0}, 1.0), {}, up));
    // The same ring as a bare net, so that formula and B-spline go through the same checks.
    spline net(bs3_surface_copy(ring.sur(1e-5)));
    for (spline* const s : {&ring, &net}) {
        // The limits cross the seam at 2 * pi, about 6.28. The point at v = 6.5 must be reported
        // as 6.5 and not as 0.217, which names the same point but lies outside the limits.
        s->limit({QEBinterval(0, 2 * pi), QEBinterval(5, 7)});
        EXPECT_TRUE(s->periodic_u() && !s->periodic_v());
        EXPECT_NEAR(s->param(s->eval_position({1, 6.5})).v, 6.5, 1e-8);
        QEBbox const box = s->bound();
        EXPECT_TRUE(box >> s->eval_position({1, 6.5}) && box >> s->eval_position({1, 5.1}));
        // At v = 5 the outer radius 4 gives y = 4 * sin(5), about -3.84, and the inner radius 2
        // gives x = 2 * cos(5), about 0.57. A box of the whole ring would start at x = -4.
        EXPECT_LT(box.low().y, -3);
        EXPECT_GT(box.low().x, 0);
        std::unique_ptr<surface> const piece(s->subset({QEBinterval(0, 2 * pi), QEBinterval(6, 6.6)}));
        ASSERT_TRUE(piece);
        EXPECT_LT(piece->eval_position({1, 6.5}).distance_to_point(s->eval_position({1, 6.5})), 1e-12);
    }
}

TEST(offset, follows_the_normal_of_its_base_whatever_its_sense) {
    // A radius of -2 turns the normal inwards, so the same distance of 0.5 leads to radius 2.5 on
    // the ball and 1.5 on the hollow one.
    sphere const ball({}, 2), hollow({}, -2);
    EXPECT_NEAR(spline(new off_spl_sur(ball, 0.5)).eval_position({0, 0}).x, 2.5, 1e-14);
    EXPECT_NEAR(spline(new off_spl_sur(hollow, 0.5)).eval_position({0, 0}).x, 1.5, 1e-14);
    EXPECT_NEAR(spline(new off_spl_sur(ball, 0.5)).unit_normal(QEBpar_pos{0, 0}).x, 1, 1e-12);
    EXPECT_NEAR(spline(new off_spl_sur(ball, 0.5)).unit_normal(QEBpar_pos{pi / 2, 1}).z, 1, 1e-6) << "on a pole";

    // An offset without a base can be built and asked for its base, but it has no positions to
    // give.
    spline const baseless(new off_spl_sur(NULL_REF, 0.25));
    EXPECT_FALSE(static_cast<off_spl_sur const&>(baseless.def()).base());
    EXPECT_THROW(baseless.eval_position({0, 0}), tolm_exception);
}

// Export hands the base on with the parameters of the face.
TEST(offset, has_the_parameters_of_its_base_also_after_a_mirror) {
    QEBtransf const by = similarities()[2].by;
    std::unique_ptr<surface> const bases[] = {
        std::make_unique<cone>(QEBposition(1, 2, 3), up, QEBvector(2, 0, 0), 1.0, 0.6, -0.8, 1.5),
        std::make_unique<sphere>(QEBposition(1, 2, 3), 2), std::make_unique<torus>(QEBposition(1, 2, 3), up, 3, 1)};
    QEBpar_pos const uv{0.4, 0.9};
    for (auto const& base : bases) {
        spline s(new off_spl_sur(*base, 0.5));
        s *= by;
        // The base inside the offset must give the moved point at the old uv. A quadric that is
        // mirrored on its own may run its angle the other way, which would not do here.
        surface const& moved = *static_cast<off_spl_sur const&>(s.def()).base();
        EXPECT_LT(moved.eval_position(uv).distance_to_point(base->eval_position(uv) * by), 1e-12);
        EXPECT_LT((moved.unit_normal(uv) - base->unit_normal(uv) * by).len(), 1e-12);
        EXPECT_TRUE(s.periodic_u() == base->periodic_u() && s.periodic_v() == base->periodic_v());
    }
}

TEST(offset, is_sound_on_a_pole_and_far_out) {
    // The arc starts on the axis at z = 2, so its point at u = 0 moves straight up by 10, to z =
    // 12.
    ellipse const arc({}, QEBunit_vector(0, 1, 0), {0, 0, 2}, 1.0);
    spline const dome(new rot_spl_sur(arc, {}, up, QEBinterval(0, 1.5)));
    EXPECT_LT(spline(new off_spl_sur(dome, 10)).eval_position({0, 1}).distance_to_point({0, 0, 12}), 1e-12);

    spline const lemon(new off_spl_sur(torus({}, up, -1, 2), 0.25));
    EXPECT_LT(lemon.sur()->get_sur()->nu(), 40) << "a wrong twist on the poles costs the fit many spans";

    spline const tube(new off_spl_sur(cone({}, up, {2, 0, 0}, 1.0, 0.0, 1.0, 1.0), 1));
    // An error of 1e-6 at u = 25000 is a relative error of 4e-11, so the inverse has to stay
    // accurate far from the origin.
    EXPECT_NEAR(tube.param(tube.eval_position({25000, 1})).u, 25000, 1e-6);
}

// Bases that come to a point on their axis: there the offset is a circle, and its seam must close like the others.
TEST(offset, closes_over_the_seam_of_a_base_with_a_pole) {
    // The radius 2 falls by 0.6 for each unit of u, so the apex is at u = 2 / 0.6, about 3.33, the
    // high end of the range.
    cone const funnel({}, up, {2, 0, 0}, 1.0, -0.6, 0.8, 1.0);
    double const apex = funnel.param_range_u().high();
    QEBinterval const turn(0, 2 * pi);
    // Its points have x = -1 + 2 * cos(t), which is 0 at t = pi / 3, where to_axis ends.
    ellipse const arc({-1, 0, 0}, QEBunit_vector(0, -1, 0), {2, 0, 0}, 1.0); // meets the axis at a slant
    QEBinterval const to_axis(0, pi / 3);
    spline const tip(new rot_spl_sur(arc, {}, up, to_axis));
    struct {
        char const* what;
        std::unique_ptr<surface> base;
        QEBpar_box range;
    } const cases[] = {
        {"cone to its apex", std::make_unique<cone>(funnel), {QEBinterval(apex - 3, apex), turn}},
        {"lemon", std::make_unique<torus>(QEBposition(), up, -1, 2), torus({}, up, -1, 2).param_range()},
        {"apple", std::make_unique<torus>(QEBposition(), up, 1, 2), torus({}, up, 1, 2).param_range()},
        {"sphere", std::make_unique<sphere>(QEBposition(), 2), sphere({}, 2).param_range()},
        {"spun arc", std::make_unique<spline>(tip), {to_axis, turn}},
        {"its B-spline", std::make_unique<spline>(bs3_surface_copy(tip.sur())), {to_axis, turn}},
    };
    for (auto const& each : cases)
        for (double const distance : {-0.3, 0.5}) {
            SCOPED_TRACE(each.what);
            spline const offset(new off_spl_sur(*each.base, distance, each.range));
            bs3_surf_def const* const net = offset.sur();
            // The tori turn round their axis in u and the other bases in v; this picks the
            // direction that has the seam.
            bool const round_in_u = each.base->periodic_u();
            EXPECT_EQ(round_in_u ? bs3_surface_periodic_u(net) : bs3_surface_periodic_v(net), 1);
            // The grid takes in both ends of each range, so the seam and the pole are measured as
            // well.
            for (int i = 0; i <= 20; ++i)
                for (int j = 0; j <= 20; ++j) {
                    QEBpar_pos const uv{each.range.u_range().interpolate(i / 20.0),
                                        each.range.v_range().interpolate(j / 20.0)};
                    QEBposition const exact = each.base->eval_position(uv) + distance * each.base->unit_normal(uv);
                    QEBposition fitted;
                    bs3_surface_eval(uv, net, fitted);
                    EXPECT_LT(fitted.distance_to_point(exact), 1.01 * offset.fitol());
                }
        }
}

TEST(spun, ends_on_its_axis_but_for_rounding) {
    for (double const radius : {10.0, 1e-2})
        for (double const beside : {0.0, 1e-9, 2e-7, 9e-7, 1e-5}) {
            ellipse const arc({beside, 0, 0}, QEBunit_vector(0, -1, 0), {radius, 0, 0}, 1.0);
            spline const dome(new rot_spl_sur(arc, {}, up, QEBinterval(0, pi / 2)));
            // The arc ends at the distance beside from the axis. Only the absolute size of that
            // gap decides, so the radii 10 and 0.01 must give the same verdict, and the fitted net
            // must agree with the formula.
            bool const pole = beside < QEBresabs;
            EXPECT_EQ(dome.singular_at_u(pi / 2), pole) << radius << " " << beside;
            EXPECT_EQ(spline(bs3_surface_copy(dome.sur())).singular_at_u(pi / 2), pole) << radius << " " << beside;
            EXPECT_FALSE(dome.singular_at_u(0));
        }
}

// Also where a model counts in metres, and a whole part is smaller than the usual fit.
TEST(spline, has_a_box_of_its_own_size) {
    for (double const size : {100.0, 1.0, 1e-2, 1e-3}) {
        ellipse const arc({}, QEBunit_vector(0, -1, 0), {size, 0, 0}, 1.0);
        straight const up_by_one({}, up);
        // The spun quarter arc is size high. The sum lifts the same arc by another size, hence the
        // height 2 * size.
        spline const shapes[] = {spline(new rot_spl_sur(arc, {}, up, QEBinterval(0, pi / 2))),
                                 spline(new sum_spl_sur(arc, up_by_one, {0, pi / 2}, {0, size}))};
        double const heights[] = {size, 2 * size};
        for (int i = 0; i < 2; ++i) {
            QEBinterval const z = shapes[i].bound().z_range();
            // The slack shrinks with the part: at size 1e-3 it is 2e-6 plus QEBresabs, so a box
            // widened by a fixed amount larger than that fails.
            EXPECT_NEAR(z.low(), 0, 2e-3 * size + QEBresabs) << size;
            EXPECT_NEAR(z.high(), heights[i], 2e-3 * size + QEBresabs) << size;
        }
    }
}

TEST(spline, on_a_pole_has_a_normal_but_no_line) {
    // The two poles at u = 0 coincide, so the net is a flat triangle in the plane x + y + z = 1
    // and its v derivative vanishes there. The normal is still that of the plane, but the line at
    // u = 0 has no length, and none is handed out.
    QEBposition const poles[] = {{0, 0, 1}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0}};
    double const knots[] = {0, 0, 1, 1};
    int pole_u = 0, pole_v = 0;
    spline const s(bs3_surface_from_ctrlpts(1, 0, 0, pole_u, 2, 1, 0, 0, pole_v, 2, poles, nullptr, 1e-6, 4, knots, 4,
                                            knots, 1e-10));
    EXPECT_TRUE(s.singular_at_u(0) && !s.singular_at_u(1) && !s.singular_at_v(0));
    EXPECT_FALSE(std::unique_ptr<curve>(s.v_param_line(0)));
    EXPECT_TRUE(std::unique_ptr<curve>(s.v_param_line(1)));
    EXPECT_LT((s.unit_normal(QEBpar_pos{0, 0.5}) - QEBunit_vector(1, 1, 1)).len(), 1e-12);
}

// Export reads the axis from the circles, also where the profile meets it.
TEST(revolution, hands_out_true_circles_and_its_own_profile) {
    straight const profile({0, 0, 0}, QEBunit_vector(1, 0, 1), 1.0);
    spline const s(new rot_spl_sur(profile, {}, up, QEBinterval(0, 2)));
    std::unique_ptr<curve> const line(s.u_param_line(1.0)), circle(s.v_param_line(1.0)), pole(s.v_param_line(0.0));
    EXPECT_TRUE(is_straight(line.get()) && is_ellipse(circle.get()) && is_ellipse(pole.get()));
    // Unlike a bare net, a spun surface does hand out a line on its pole: an ellipse of length 0,
    // whose normal must still be exactly the axis.
    EXPECT_EQ(static_cast<ellipse const&>(*pole).GetMajorAxisLength(), 0.0);
    EXPECT_TRUE(same_vector(static_cast<ellipse const&>(*pole).normal, up, 0.0));
    EXPECT_TRUE(s.periodic_v() && s.singular_at_u(0) && !s.singular_at_u(2));
}

// Two sheets that lie close together: a rough look at the surface mistakes one for the other.
TEST(formulas, lead_to_the_foot_on_the_right_sheet) {
    // The half axes are 1 and 0.2, so the two long sides are at most 0.4 apart. The points are
    // tested below without a guess, so the search has to pick the right side by itself.
    ellipse const flat({3, 0, 0}, QEBunit_vector(2, 1, 1), QEBunit_vector(1, -1, -1), 0.2);
    straight const path({}, QEBunit_vector(0, 1, 1));
    spline const shapes[] = {spline(new rot_spl_sur(flat, {}, up)),
                             spline(new sum_spl_sur(flat, path, QEBinterval(0, 2 * pi), QEBinterval(0, 9)))};
    for (spline const& s : shapes)
        for (double u = 0.1; u < 2 * pi; u += 0.37)
            EXPECT_TRUE(s.test_point_tol(s.eval_position({u, 0.5 + u / 2}))) << u;
}

TEST(sum, moves_its_profile_along_the_path) {
    // The path supplies only the movement. Its z is 5 + 2 * t, so the profile stands at height 2 *
    // (v - 1): 0 at the start v = 1, 2 at v = 2 and 4 at v = 3. The path's own place at (5, 5, 5)
    // does not enter.
    straight const path({5, 5, 5}, up, 2.0);
    ellipse const ring({}, up, {1, 0, 0}, 1.0);
    // The spline takes the definition over; the plain pointer is kept to ask questions while tube
    // lives.
    sum_spl_sur* const sum = new sum_spl_sur(ring, path, QEBinterval(0, 2 * pi), QEBinterval(1, 3));
    spline const tube(sum);
    EXPECT_TRUE(tube.periodic_u()) << "a whole turn of the profile leaves no seam";
    EXPECT_EQ(sum->path_kind(), 1);
    EXPECT_TRUE(same_vector(sum->sweep_vector(), {0, 0, 2}, 1e-15));
    EXPECT_NEAR(sum->profile(1)->eval_position(0).z, 0, 1e-15);
    EXPECT_NEAR(sum->profile(2)->eval_position(0).z, 2, 1e-15);
    EXPECT_NEAR(tube.eval_position({0, 3}).z, 4, 1e-15);
}

TEST(sweep, is_a_helix_when_it_twists_along_a_line) {
    straight const path({}, up, 3.0);
    ellipse const ring({2, 0, 0}, up, {0.1, 0, 0}, 1.0);
    // A twist of -pi for each unit of v needs v = 2 for a whole turn, in which the path rises 2 *
    // 3 = 6, the pitch. The minus sign makes it left-handed. At v = 1 the point at radius 2.1 has
    // made half a turn, to x = -2.1 and z = 3. With twist 0 there is no helix to report.
    for (double const turn : {0.0, -pi}) {
        law* const twist = new constant_law(turn);
        spline const s(
            new sweep_spl_sur(ring, path, nullptr, twist, nullptr, QEBinterval(0, 2 * pi), QEBinterval(0, 4)));
        // Gives up this function's hold on the law. The sweep must keep its own, since s is
        // evaluated further down.
        twist->remove();
        double radius = 0, pitch = 0;
        int right_handed = 1;
        EXPECT_EQ(sweep_spl_sur::helix(s, NULL_REF, NULL_REF, radius, pitch, right_handed), turn != 0);
        if (turn == 0) continue;
        EXPECT_NEAR(radius, 2, 1e-9);
        EXPECT_NEAR(pitch, 6, 1e-9);
        EXPECT_FALSE(right_handed);
        EXPECT_LT(s.eval_position({0, 1}).distance_to_point({-2.1, 0, 3}), 1e-12);
    }
}

TEST(loading, refuses_damaged_and_endless_data) {
    numbers_in_memory sound;
    spline(new off_spl_sur(spline(hill()), 0.5)).store(sound);
    numbers_in_memory const original(sound);
    // The step grows with the index: fields 0 to 12 are tried one by one, then 14, 16 and so on,
    // which keeps a long record affordable.
    for (std::size_t i = 0; i < original.fields.size(); i += 1 + i / 12) {
        numbers_in_memory damaged(original);
        // One field is spoiled at a time and keeps its type, so the reader meets a bad value and
        // not a wrong order. A huge int may be refused or may load, but not a number must be
        // refused; any standard exception counts as a refusal.
        if (auto* const number = std::get_if<int>(&damaged.fields[i]))
            *number = 1 << 30;
        else
            damaged.fields[i] = std::nan("");
        try {
            std::unique_ptr<surface> const loaded(load_surface(damaged));
            EXPECT_TRUE(std::holds_alternative<int>(original.fields[i])) << "not a number taken as field " << i;
        } catch (std::exception const&) {
        }
    }

    std::unique_ptr<surface> nested(new plane({}, up));
    // Each round wraps the surface in one more offset. Building and storing 70 levels must work,
    // while loading them has to end in the kernel's own exception.
    for (int i = 0; i < 70; ++i) nested = std::make_unique<spline>(new off_spl_sur(*nested, 0.1));
    numbers_in_memory deep;
    nested->store(deep);
    EXPECT_THROW(std::unique_ptr<surface>(load_surface(deep)), tolm_exception);
}

// Gives the fitter ten points and slopes of a circle of radius 5, and answers when it asks for
// true points. The base class is left with pointers into this object's arrays, so the object must
// outlive the fit, and the pointers in a copy would still lead to the original's arrays.
class circle_interp : public curve_interp {
public:
    explicit circle_interp(double tol) : curve_interp(0, nullptr, nullptr, tol) {
        for (int i = 0; i < 10; ++i) {
            // Nine steps make a whole turn, so the tenth point repeats the first and the curve can
            // close.
            m_at[i] = i * 2 * pi / 9;
            m_points[i] = circle.eval_position(m_at[i]);
            m_slopes[i] = circle.eval_deriv(m_at[i]);
        }
        count = -10;
        params = m_at;
        points = m_points;
        derivs = m_slopes;
    }
    // Drops the estimated position onto the circle and fills in direction and parameter there; the
    // parameter passed in is not used. The foot has a variable of its own because the estimate is
    // still an input of the same call.
    void true_point(double, point_data& record) const override {
        QEBposition foot;
        circle.point_perp(record.data.pos, foot, record.data.dir, record.param);
        record.data.pos = foot;
    }
    ellipse const circle{{1, 2, 3}, up, {5, 0, 0}, 1.0};

private:
    double m_at[10];
    QEBposition m_points[10];
    QEBvector m_slopes[10];
};

TEST(curve_interp, fits_the_true_curve_and_hands_the_result_over) {
    circle_interp fitter(1e-6);
    EXPECT_FALSE(fitter.obj_bs());
    fitter.fit();
    intcurve const fitted(fitter.obj_bs(), 1e-6);
    EXPECT_TRUE(fitted.periodic());
    // Without weights a B-spline can only come near a circle, so the points are checked at twice
    // the tolerance of the fit.
    EXPECT_FALSE(bs3_curve_rational(fitted.cur()));
    for (double t = 0; t < 2 * pi; t += 0.1) EXPECT_TRUE(fitter.circle.test_point_tol(fitted.eval_position(t), 2e-6));
}

TEST(test_plan, can_make_the_named_members_fail) {
    // The plan is set up before the spline is used. Each named member throws on its first call,
    // and the second call of sur() succeeds, so the failure is used up and has left the spline
    // whole.
    kernel_test_plan plan;
    for (char const* const name : {"spline::sur", "spline::set_sur", "spline::subset", "spline::reparam_u"})
        plan.fail(name, 1000, 1, failure::raised);
    spline s(hill());
    EXPECT_THROW(s.sur(), tolm_exception);
    EXPECT_THROW(s.set_sur(hill()), tolm_exception);
    EXPECT_THROW(s.subset(s.param_range()), tolm_exception);
    EXPECT_THROW(s.reparam_u(0, 1), tolm_exception);
    EXPECT_TRUE(s.sur());
}
} // namespace
