/*
 * Checks how a space curve is carried over into the parameters of a surface, and how far curves
 * and surfaces lie apart. The table from walks pairs curves with surfaces they lie on, chosen for
 * seams, poles, an apex and very uneven speed, and one test fits each of them and compares the
 * result in space. Further tests turn to closed surfaces without a period, where a curve on the
 * seam has two possible sides, and to folded sheets, where the nearest point found from the last
 * one misleads. The final ones measure gaps, with expected values worked out by hand or by dense
 * sampling.
 */
#include "platform/kernel/bspline/projection.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/sampling.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "tests/platform/kernel/bspline/round_shapes.h"

namespace {

// One row of the table: the curve, the part of it to be fitted, the surface below it and the
// degree expected of the result. The row owns both shapes.
struct walk {
    char const* name;
    std::unique_ptr<curve> path;
    QEBinterval range;
    std::unique_ptr<surface> ground;
    int degree; // of the parameter curve: 1 for a straight line in parameters
};

// 32 turns about the z axis, each as long as ten diameters.
curve* coil(double widens = 0.0) {
    std::vector<QEBposition> places;
    std::vector<double> turns;
    for (int i = 0; i <= 32 * 64; ++i) {
        // One turn climbs 20, ten times the diameter of a unit cylinder. The radius grows by
        // widens for each unit of height, so that with 0.002 the coil lies on a slender cone.
        double const turn = i / 64.0, z = 20 * turn, out = 1 + widens * z, angle = 2 * pi * turn;
        places.emplace_back(out * std::cos(angle), out * std::sin(angle), z);
        turns.push_back(turn);
    }
    // The parameter is the number of turns, with 64 points to each. Between the points the curve
    // is only near the round surface, not exactly on it.
    return new intcurve(bs3_curve_interp_knots(int(places.size()), places.data(), turns.data(), NULL_REF, NULL_REF), 0);
}

// Up along a cylinder, and nearly all of the way round it within a thousandth of the range.
curve* hastyCoil() {
    // These ends make the parameter run from 0.41 - 0.41 = 0 to 0.41 + 0.59 = 1, as sinh goes from
    // -4100 to 5900.
    double const low = std::asinh(-4100), high = std::asinh(5900);
    std::vector<QEBposition> places;
    std::vector<double> parameters;
    for (int i = 0; i <= 400; ++i) {
        // The angle is 2 atan(sinh), which changes quickly just around sinh = 0. Within 5e-4 of
        // the parameter 0.41 sinh goes from -5 to 5 and the angle from about -157° to 157°. Even
        // steps in the argument of sinh put the points close together there.
        double const at = low + (high - low) * i / 400, angle = 2 * std::atan(std::sinh(at));
        parameters.push_back(0.41 + 1e-4 * std::sinh(at));
        places.emplace_back(std::cos(angle), std::sin(angle), 4 * parameters.back());
    }
    return new intcurve(
        bs3_curve_interp_knots(int(places.size()), places.data(), parameters.data(), NULL_REF, NULL_REF), 0);
}

std::vector<walk> walks() {
    // The cone that goes with coil(0.002) has a half angle with the tangent 0.002; slope is its
    // cosine, and 0.002 * slope its sine.
    double const half = std::sqrt(0.5), slope = 1 / std::hypot(1, 0.002);
    std::vector<walk> rows;
    // The lambda takes over the curve that it is given as a bare pointer.
    auto const add = [&](char const* name, curve* path, double low, double high, std::unique_ptr<surface> ground,
                         int degree) {
        rows.push_back({name, std::unique_ptr<curve>(path), QEBinterval(low, high), std::move(ground), degree});
    };
    add("circle on a plane", new ellipse(QEBposition(1, 1, 0), z_axis, QEBvector(3, 0, 0), 1.0), 0, 2 * pi,
        std::make_unique<plane>(QEBposition(), z_axis), 3);
    // The circle starts on the y axis, so it crosses the seam on the x axis in the middle of its
    // range. Its parameter curve has to run on past the end of the period instead of jumping back.
    add("round a cylinder and over its seam", new ellipse(QEBposition(0, 0, 1), z_axis, QEBvector(0, 2, 0), 1.0), 0,
        2 * pi, cylinder(2), 1);
    add("the same the other way", new ellipse(QEBposition(0, 0, 1), -z_axis, QEBvector(0, 2, 0), 1.0), 1, 1 + 2 * pi,
        cylinder(2), 1);
    // The long half axis is sqrt(2) and the ratio sqrt(0.5), so the short one is 1 and the ellipse
    // lies on the unit cylinder. Its height changes like a cosine over the angle, so no straight
    // line will do.
    add("slanting cut of a cylinder", new ellipse(QEBposition(), QEBunit_vector(-1, 0, 1), QEBvector(1, 0, 1), half),
        0.5, 6.5, cylinder(1), 3);
    add("along the seam of a cylinder", new straight(QEBposition(2, 0, 0), z_axis), -3, 5, cylinder(2), 1);
    add("from pole to pole of a sphere", new ellipse(QEBposition(), y_axis, QEBvector(0, 0, 2), 1.0), 0, pi,
        std::make_unique<sphere>(QEBposition(), 2.0), 1);
    // At the parameter 0 this circle stands on the pole, where the longitude is undefined and
    // differs by half a turn between the two sides.
    add("over a pole of a sphere", new ellipse(QEBposition(), QEBunit_vector(1, 3, 0), QEBvector(0, 0, 2), 1.0), -1,
        1.2, std::make_unique<sphere>(QEBposition(), 2.0), 3);
    add("over both poles of a sphere", new ellipse(QEBposition(), QEBunit_vector(1, 3, 0), QEBvector(0, 0, 2), 1.0), 1,
        1 + 2 * pi, std::make_unique<sphere>(QEBposition(), 2.0), 3);
    // The plane of this circle misses the axis by 0.05, and 4 - 0.05 * 0.05 keeps it on the
    // sphere. Near the pole the longitude sweeps through almost half a turn in a short stretch.
    add("past a pole of a sphere",
        new ellipse(QEBposition(0, 0.05, 0), y_axis, QEBvector(0, 0, std::sqrt(4 - 0.0025)), 1.0), -1, 1.2,
        std::make_unique<sphere>(QEBposition(), 2.0), 3);
    // At the apex any angle gives the same point, so the right one has to be taken from the
    // direction in which the line leaves.
    add("from the apex of a cone", new straight(QEBposition(0, 0, -1), QEBunit_vector(1, 0, 1)), 0, 3, spike(), 1);
    add("many turns along a slender cylinder", coil(), 0, 32, cylinder(1), 1);
    add("many turns along a slender cone", coil(0.002), 0, 32,
        std::make_unique<cone>(QEBposition(), z_axis, QEBvector(1, 0, 0), 1.0, 0.002 * slope, slope, 1.0), 1);
    add("a turn within a few short spans", hastyCoil(), 0, 1, cylinder(1), 3);
    // With both radii 1 the tube passes through the origin, and the circle starts there, where the
    // angle about the axis says nothing.
    add("from where the tube of a ring touches its axis",
        new ellipse(QEBposition(1, 0, 0), y_axis, QEBvector(-1, 0, 0), 1.0), 0, 2.5,
        std::make_unique<torus>(QEBposition(), z_axis, 1.0, 1.0), 1);
    add("the same to the other side", new ellipse(QEBposition(1, 0, 0), -y_axis, QEBvector(-1, 0, 0), 1.0), 0, 2.5,
        std::make_unique<torus>(QEBposition(), z_axis, 1.0, 1.0), 1);
    add("round the tube of a torus", new ellipse(QEBposition(0, 3, 0), x_axis, QEBvector(0, 1, 0), 1.0), 2, 2 + 2 * pi,
        ring(), 1);
    return rows;
}

TEST(Projection, ParameterCurvesFollowTheirCurvesWithoutJumps) {
    for (walk const& w : walks()) {
        double space_fit = 0, parameter_fit = 0;
        QEBpar_vec shift;
        std::unique_ptr<bs2_curve_def> const way(
            fit_pcurve_bs2(*w.path, w.range, *w.ground, 1e-6, space_fit, parameter_fit, shift));
        ASSERT_TRUE(way) << w.name;
        // Degree 1 shows that a curve which runs straight in the parameters was recognized as such
        // and not merely approximated.
        EXPECT_EQ(bs2_curve_degree(way.get()), w.degree) << w.name;
        EXPECT_EQ(bs2_curve_range(way.get()).low(), w.range.low()) << w.name;
        EXPECT_EQ(bs2_curve_range(way.get()).high(), w.range.high()) << w.name;
        EXPECT_LE(space_fit, 1e-6) << w.name;
        double worst = 0.0;
        for (int i = 0; i <= 1000; ++i) {
            double const t = w.range.interpolate(i / 1000.0);
            // Parameters beyond the base range are fine here, since a curve over a seam runs on
            // past it.
            QEBposition const there = w.ground->eval_position(bs2_curve_position(t, way.get()));
            worst = std::max(worst, there.distance_to_point(w.path->eval_position(t)));
        }
        // The 1001 samples may find a spot slightly worse than the reported fit, so they get a
        // tenth more room than the tolerance of 1e-6.
        EXPECT_LE(worst, 1.1e-6) << w.name;
        // No knot stands often enough to let the curve jump.
        auto const& runs = way->get_cur()->runs;
        // An inner knot has to stand degree + 1 times before a curve can jump, so up to degree
        // times it stays whole. The first and last run are left out, as the ends are clamped.
        for (std::size_t i = 1; i + 1 < runs.size(); ++i) EXPECT_LE(runs[i].multiplicity, w.degree) << w.name;
        // The shift leads the fitted curve back by whole periods, and its middle decides where
        // home is: ends may still stick out over a seam.
        QEBpar_pos const middle = bs2_curve_position(w.range.mid_pt(), way.get()) + shift;
        EXPECT_TRUE(w.ground->param_range() >> middle) << w.name;
    }
}

// A closed surface without a period has two ends along its seam, and a curve may start there towards either.
TEST(Projection, ACurveThatStartsOnASeamStaysOnItsSide) {
    QEBbox const room(QEBposition(-3, -3, -3), QEBposition(3, 3, 3));
    std::unique_ptr<bs3_surf_def> const tube(bs3_surface_make_sur(*cylinder(2), room, 1e-6));
    // Turning the periodic tube into a merely closed one makes v = 0 and v = 2 pi two separate
    // borders over the same points in space.
    bs3_surface_set_closed_v(tube.get());
    // The start alone fits both borders, so the direction has to decide: forwards the curve runs
    // from 0 to 1.5, backwards from 2 pi to 2 pi - 1.5.
    for (double sense : {1.0, -1.0}) {
        ellipse const arc(QEBposition(0, 0, 1), QEBunit_vector(0, 0, sense), QEBvector(2, 0, 0), 1.0);
        std::unique_ptr<bs3_curve_def> const shape(bs3_curve_make_cur(arc, 0, 1.5, 1e-7));
        std::unique_ptr<bs2_curve_def> const way(bs2_curve_for_curve_on_surf(shape.get(), 0, 1.5, tube.get(), 1e-5));
        ASSERT_TRUE(way);
        EXPECT_NEAR(bs2_curve_position(0, way.get()).v, sense > 0 ? 0 : 2 * pi, 1e-5);
        EXPECT_NEAR(bs2_curve_position(1.5, way.get()).v, sense > 0 ? 1.5 : 2 * pi - 1.5, 1e-5);
    }
}

// It wavers by a ten-thousandth, as few digits leave it, and is now nearer to one end of the surface, now to the other.
TEST(Projection, ACurveAlongASeamStaysOnItsSide) {
    QEBbox const room(QEBposition(-3, -3, -3), QEBposition(3, 3, 3));
    spline tube(bs3_surface_make_sur(*cylinder(2), room, 1e-6));
    bs3_surface_set_closed_v(tube.sur());
    std::vector<QEBposition> places;
    // The wavering in y is up to 1e-4 at radius 2, which is an angle of 5e-5 to either side of the
    // seam.
    for (int i = 0; i <= 40; ++i)
        places.emplace_back(2 + 3e-5 * std::cos(1.87 * i), 1e-4 * std::sin(1.7 * i), 0.1 * i - 2);
    intcurve const wavering(bs3_curve_interp(41, places.data(), NULL_REF, NULL_REF, 0), 0);
    QEBinterval const range = wavering.param_range();
    double in_space = 0, in_parameters = 0;
    QEBpar_vec home;
    std::unique_ptr<bs2_curve_def> const way(
        fit_pcurve_bs2(wavering, range, tube, 1e-6, in_space, in_parameters, home));
    ASSERT_TRUE(way);
    // Either border would be right at the start, but the rest has to keep to the one chosen there.
    // The bound of 1e-3 lets the wavering pass, not a change of side by 2 pi.
    double const side = bs2_curve_position(range.low(), way.get()).v;
    for (int i = 0; i <= 200; ++i)
        EXPECT_NEAR(bs2_curve_position(range.interpolate(i / 200.0), way.get()).v, side, 1e-3);
}

// Ten metres out a foot is found again only to a few bits. That must not send the search to the other side.
TEST(Projection, ACurveAlongASeamStaysOnTheSideWhereItIsToldToStart) {
    QEBbox const room(QEBposition(-3, -3, -3), QEBposition(3, 3, 3));
    QEBvector const away(10000, 7000, -5000);
    spline tube(bs3_surface_make_sur(*cylinder(2), room, 1e-6));
    bs3_surface_set_closed_v(tube.sur());
    // The surface is moved after it was made, so its feet are computed with coordinates in the
    // thousands and lose digits accordingly.
    tube *= translate_transf(away);
    QEBinterval const range(0, 1);
    for (int i = 0; i < 20; ++i)
        for (double const side : {0.0, 2 * pi}) {
            QEBposition const from = QEBposition(2, 0, 0.1 * i - 2) + away;
            straight const line(from, QEBunit_vector(0, 0, 1));
            double in_space = 0, in_parameters = 0;
            QEBpar_vec home;
            // The start handed over takes u from the surface but v from the wanted border, as the
            // point itself cannot tell 0 from 2 pi. Both have to be obeyed at each of the 20
            // heights.
            std::unique_ptr<bs2_curve_def> const way(fit_pcurve_bs2(line, range, tube, 1e-6, in_space, in_parameters,
                                                                    home, QEBpar_pos(tube.param(from).u, side)));
            ASSERT_TRUE(way);
            EXPECT_NEAR(bs2_curve_position(0.5, way.get()).v, side, 1e-6) << i;
        }
}

// Feet sought from the last one would end in the wrong fold here, or behind the crease.
TEST(Projection, FindsItsWayOverFoldsAndCreases) {
    struct row {
        char const* name;
        int degree;
        std::vector<QEBposition> profile;
    };
    // The sheets are 0.01 apart, so a nearest point on the wrong one looks close, though it is far
    // outside the tolerance of 1e-6.
    std::vector<row> rows{{"two sheets close together", 1, {{0, 0, 0}, {9, 0, 0}, {9, 0.01, 0}, {0, 0.01, 0}}},
                          {"waves", 3, {}}};
    // Sixty poles that alternate between 3 and -3 make a row of narrow folds.
    for (int i = 0; i < 60; ++i) rows.back().profile.emplace_back(i, i % 2 ? 3 : -3, 0);
    for (row const& r : rows) {
        int const count = int(r.profile.size());
        std::vector<double> u;
        // This builds clamped knots with a step of 1: degree 1 and four poles give 0 0 1 2 3 3.
        for (int i = 0; i <= count + r.degree; ++i) u.push_back(std::clamp(i - r.degree, 0, count - r.degree));
        std::vector<QEBposition> points;
        for (QEBposition const& p : r.profile)
            for (double z : {0.0, 1.0}) points.push_back(p + QEBvector(0, 0, z));
        double const v[] = {0, 0, 1, 1};
        int pole_u = 0, pole_v = 0;
        spline const sheet(bs3_surface_from_ctrlpts(r.degree, 0, 0, pole_u, count, 1, 0, 0, pole_v, 2, points.data(),
                                                    nullptr, 1e-6, int(u.size()), u.data(), 4, v, 1e-10));
        // The line is taken from the sheet itself at half its height, so its own parameter is the
        // sheet's u, and the fit has to return exactly that value.
        std::unique_ptr<curve> const line(sheet.u_param_line(0.5));
        QEBinterval const range = line->param_range();
        EXPECT_LE(curve_surface_gap(*line, range, sheet), 1e-6) << r.name;
        double space_fit = 0, parameter_fit = 0;
        QEBpar_vec shift;
        std::unique_ptr<bs2_curve_def> const way(
            fit_pcurve_bs2(*line, range, sheet, 1e-6, space_fit, parameter_fit, shift));
        ASSERT_TRUE(way) << r.name;
        // Both ends and a place inside that is no round share of the range.
        for (double share : {0.0, 0.37, 1.0}) {
            double const t = range.interpolate(share);
            EXPECT_NEAR(bs2_curve_position(t, way.get()).u, t, 1e-6) << r.name;
        }
    }
}

TEST(Projection, GivesNothingBesideTheCurve) {
    straight line(QEBposition(), x_axis);
    line.limit(QEBinterval(0, 1));
    double space_fit = 0, parameter_fit = 0;
    QEBpar_vec shift;
    plane const ground(QEBposition(), z_axis);
    // The line is limited to [0, 1], so there is nothing to fit over [2, 3], and the result is
    // null.
    EXPECT_EQ(fit_pcurve_bs2(line, QEBinterval(2, 3), ground, 0, space_fit, parameter_fit, shift), nullptr);
    EXPECT_EQ(fit_pcurve_bs2(line, QEBinterval(), ground, 0, space_fit, parameter_fit, shift), nullptr);
}

TEST(Projection, TakesKinksOnceHoweverManyTurnsAreAskedFor) {
    QEBposition const corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 0}};
    double const knots[] = {0, 0, 1, 2, 3, 4, 4};
    intcurve const square(bs3_curve_from_ctrlpts(1, 0, 1, 1, 5, corners, nullptr, 1e-6, 7, knots, 1e-10), 0.0);
    // From 0.5 on, one turn of 4 meets the corners at 1, 2, 3 and at the closing point 4. Listing
    // the kinks of each turn up to 1e15 would never come to an end, so a turn is searched once.
    EXPECT_EQ(detail::breaks_of(square, 0.5, 1e15), (std::vector<double>{1, 2, 3, 4}));
}

TEST(Projection, MeasuresHowFarACurveLeavesItsNeighbours) {
    ellipse const circle(QEBposition(0, 0, 0), z_axis, QEBvector(1, 0, 0), 1.0);
    ellipse const wider(QEBposition(0, 0, 0), z_axis, QEBvector(1.25, 0, 0), 1.0);
    QEBinterval const turn(0, 2 * pi);
    EXPECT_NEAR(curve_surface_gap(circle, turn, *cylinder(1)), 0.0, 1e-9);
    // The circle has the radius 1, so it keeps 0.5 from a cylinder of 1.5 along its whole turn.
    EXPECT_NEAR(curve_surface_gap(circle, turn, *cylinder(1.5)), 0.5, 1e-9);
    EXPECT_NEAR(calculate_curve_tolerance(turn, wider, turn, circle, turn), 0.25, 1e-9);
    // Beyond the end of the other curve's range its end counts, not the curve behind it.
    straight const line(QEBposition(), x_axis), above(QEBposition(0, 0, 0.5), x_axis);
    // The upper line counts up to x = 1 only. From (2, 0, 0) its end (1, 0, 0.5) is sqrt(1 + 0.25)
    // away.
    EXPECT_NEAR(calculate_curve_tolerance(QEBinterval(0, 2), above, QEBinterval(0, 1), line, QEBinterval(0, 2)),
                std::sqrt(1.25), 1e-9);
    // A search that started in the middle of the bend would stay on the wrong leg.
    QEBposition const corners[] = {{0, 0, 0}, {0, 9, 0}, {1, 9, 0}, {1, 0, 0}};
    double const knots[] = {0, 0, 1, 2, 3, 3};
    intcurve const bend(bs3_curve_from_ctrlpts(1, 0, 0, 0, 4, corners, nullptr, 1e-6, 6, knots, 1e-10), 0.0);
    // The straight line lies 0.125 from the first leg and 0.875 from the last one, so a search
    // caught on the wrong leg gives a clearly different number.
    straight const beside(QEBposition(0.125, 0, 0), y_axis);
    EXPECT_NEAR(calculate_curve_tolerance(QEBinterval(0, 8), bend, QEBinterval(0, 3), beside, QEBinterval(0, 8)), 0.125,
                1e-9);
}

// It bends to one side in the first half of each span, to the other in the second.
TEST(Projection, MeasuresInterpolatedCurvesBetweenTheirPoints) {
    auto const ground = ring();
    for (int const count : {12, 24, 48}) {
        std::vector<QEBposition> points;
        for (int i = 0; i < count; ++i) points.push_back(ground->eval_position({6.0 * i / count, 3.0 * i / count}));
        intcurve const along(bs3_curve_interp(count, points.data(), NULL_REF, NULL_REF, 0.0), 0.0);
        // The reference is found by projecting 5001 points of the curve. The measured gap may
        // differ from it by a twentieth, in proportion, as the gap itself shrinks when the points
        // get denser.
        double farthest = 0.0;
        for (int i = 0; i <= 5000; ++i) {
            QEBposition const p = along.eval_position(along.param_range().interpolate(i / 5000.0));
            farthest = std::max(farthest, p.distance_to_point(ground->eval_position(ground->param(p))));
        }
        EXPECT_NEAR(curve_surface_gap(along, along.param_range(), *ground), farthest, 0.05 * farthest) << count;
    }
}

TEST(Projection, ChordsLeaveTheNormalWhereACurveOverrunsThePatch) {
    plane patch(QEBposition(), z_axis);
    // The patch ends at x = 1 while the line goes on to x = 3 at the height 0.25.
    patch.limit(QEBpar_box(QEBpar_pos{-1, -1}, QEBpar_pos{1, 1}));
    straight line(QEBposition(0, 0, 0.25), x_axis);
    line.limit(QEBinterval(0, 3));
    QEBposition *on_curve = nullptr, *on_surface = nullptr;
    QEBvector* tangents = nullptr;
    QEBpar_pos* uv = nullptr;
    double *parameters = nullptr, *distances = nullptr, fit = 1e-3;
    QEBpar_dir* directions = nullptr;
    int *ignore = nullptr, count = 0, status = 0;
    // The function allocates the arrays and hands them over, so the pointers start as null and are
    // given back at the end.
    initialize_fit_arrays(line, patch, fit, 7, 7, on_curve, on_surface, tangents, uv, parameters, distances, directions,
                          ignore, count, status, std::sqrt(2));
    ASSERT_EQ(count, 7);
    EXPECT_EQ(status, 1);
    for (int i = 0; i < 7; ++i) {
        // The cross product with the unit normal drops the height of 0.25 and leaves the sideways
        // part of the chord.
        double const off_normal = ((on_curve[i] - on_surface[i]) * patch.unit_normal(uv[i])).len();
        // The points lie 0.5 apart. Up to x = 1 the chord stands upright; behind it the foot stays
        // on the border, so point 6 at x = 3 is 2 off.
        EXPECT_NEAR(off_normal, std::max(0.0, i * 0.5 - 1.0), 1e-9);
        EXPECT_EQ(ignore[i], 0);
    }
    // These arrays come from the kernel's own memory, so they go back through tolm_discard and not
    // through delete.
    for (void* array :
         std::initializer_list<void*>{on_curve, on_surface, tangents, uv, parameters, distances, directions, ignore})
        tolm_discard(array);
}

} // namespace
