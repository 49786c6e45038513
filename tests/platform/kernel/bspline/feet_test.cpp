/*
 * Checks the search for feet, the nearest points on curves and surfaces, and the walker that
 * follows a path of points along a surface. Where the answer is not known beforehand, the distance
 * found is compared with that of many samples of the same shape: the search may beat the samples
 * but must not lose to them. The other tests use circles, a cylinder, a sphere and small nets
 * whose feet can be worked out by hand. They aim at places where a plain descent goes astray:
 * seams, poles, creases, far sides and large coordinates.
 */
#include <algorithm>
#include <cmath>
#include <functional>
#include <gtest/gtest.h>

#include "platform/kernel/bspline/feet.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/runtime/numbers.h"
#include "tests/platform/kernel/bspline/random_splines.h"

using namespace detail;

namespace {

constexpr double pi = 3.14159265358979323846;

// Runs at speed 1, so the parameter is both angle and arc length. Other tests move or stretch the
// results, and then have to treat the derivatives to match.
void circle(double t, QEBposition& p, QEBvector& d1, QEBvector& d2) {
    p = QEBposition(std::cos(t), std::sin(t), 0);
    d1 = QEBvector(-std::sin(t), std::cos(t), 0);
    d2 = QEBvector(-std::cos(t), -std::sin(t), 0);
}

// A unit cylinder about z, or a unit sphere, as the walker sees them; u runs round over [0, 2 pi].
foot_target round_target(bool sphere) {
    // On the sphere the radius cos(v) shrinks to nothing at v = -pi/2 and pi/2, where each u gives
    // the same point.
    auto point = [sphere](QEBpar_pos const& at) {
        double radius = sphere ? std::cos(at.v) : 1;
        return QEBposition(radius * std::cos(at.u), radius * std::sin(at.u), sphere ? std::sin(at.v) : at.v);
    };
    // The exact foot in closed form. It ignores the hint in its second argument and so knows
    // nothing of earlier steps: whatever continuity the walk tests see comes from the walker.
    auto foot = [=](QEBposition const& p, optional_ref<QEBpar_pos const>) {
        double u = std::atan2(p.y, p.x);
        // atan2 answers between -pi and pi; an angle of -0.1 becomes about 6.183, inside the range
        // of u.
        if (u < 0) u += 2 * pi;
        QEBpar_pos const uv{u, sphere ? std::atan2(p.z, std::hypot(p.x, p.y)) : p.z};
        return found_foot{uv, point(uv)};
    };
    QEBpar_box const range({0, 2 * pi}, sphere ? QEBinterval(-pi / 2, pi / 2) : QEBinterval(-10, 10));
    auto const is_singular = [sphere](bool of_u, double) { return sphere && !of_u; };
    // A period of 0 means that the parameter does not repeat, so only u wraps.
    return {foot, point, range, {2 * pi, 0}, singular_lines(range, point, is_singular)};
}

} // namespace

TEST(Feet, TheFootOnARandomCurveIsTheNearestPoint) {
    RandomSplines random;
    for (int i = 0; i < 60; ++i) {
        SCOPED_TRACE(i);
        bs3_curve_def curve(random.curve(2 + i % 4, i % 2));
        QEBinterval range = bs3_curve_range(&curve);
        QEBposition p(random.between(-5, 5), random.between(-5, 5), random.between(-5, 5));
        double t = bs3_curve_invert(p, 0, &curve);
        // The best distance starts as the one found, so samples can only lower it, and the check
        // fails just when one of them is nearer.
        double found = bs3_curve_position(t, &curve).distance_to_point(p), best = found;
        for (int k = 0; k <= 5000; ++k) {
            best = std::min(best, bs3_curve_position(range.interpolate(k / 5000.0), &curve).distance_to_point(p));
        }
        EXPECT_LE(found, best + 1e-12);

        // A point on the curve comes back to its own parameter, also from a guess near it.
        double own = random.between(range.low(), range.high());
        QEBposition on = bs3_curve_position(own, &curve);
        // Positions are compared here, not parameters: a random curve may cross itself, and then
        // two parameters are equally right. With a guess close by, the parameter itself can be
        // asked for.
        EXPECT_LT(bs3_curve_position(bs3_curve_invert(on, 0, &curve), &curve).distance_to_point(on), 1e-9);
        double guess = own + 1e-3 * range.length();
        EXPECT_NEAR(bs3_curve_invert(on, 0, &curve, guess), own, 1e-9 * range.length());

        // No guess hides the nearest point, not even one beyond an end.
        for (double share : {-0.5, 0.0, 0.3, 0.8, 1.0, 7.0}) {
            // Shares below 0 or above 1 put the guess outside the range, for 7.0 six whole lengths
            // beyond the end.
            guess = range.interpolate(share);
            double const from_guess = bs3_curve_invert(p, 0, &curve, guess);
            EXPECT_LE(bs3_curve_position(from_guess, &curve).distance_to_point(p), best + QEBresabs) << share;
        }
    }
}

TEST(Feet, TheFootOnARandomSurfaceIsTheNearestPoint) {
    RandomSplines random;
    for (int i = 0; i < 30; ++i) {
        SCOPED_TRACE(i);
        bs_surface_data record = random.surface(3, 3, i % 2);
        // A bumpy sheet: random nets fold so wildly that no search could promise the nearest of all sheets.
        for (int k = 0; k < record.nu(); ++k) {
            for (int j = 0; j < record.nv(); ++j) {
                // Poles lie row by row with v running fastest, four numbers each: the place times
                // the weight, then the weight. A pole at k = 1, j = 2 with weight 0.5 is stored
                // with x = 1 and y = 2 and stands at (2, 4). Leaving out the factor pole[3] would
                // move poles whose weight is not 1.
                double* pole = &record.poles[4 * (k * record.nv() + j)];
                pole[0] = pole[3] * 2 * k;
                pole[1] = pole[3] * 2 * j;
                pole[2] = pole[3] * random.between(-0.5, 0.5);
            }
        }
        bs3_surf_def surface(record);
        QEBpar_box range = bs3_surface_range(&surface);
        auto at = [&](QEBpar_pos const& uv) {
            QEBposition p;
            bs3_surface_eval(uv, &surface, p);
            return p;
        };
        QEBposition p(random.between(-1, 10), random.between(-1, 10), random.between(-1, 1));
        double found = at(bs3_surface_invert(p, &surface)).distance_to_point(p), best = found;
        for (int k = 0; k <= 100; ++k) {
            for (int j = 0; j <= 100; ++j) {
                QEBpar_pos uv{range.u_range().interpolate(k / 100.0), range.v_range().interpolate(j / 100.0)};
                best = std::min(best, at(uv).distance_to_point(p));
            }
        }
        EXPECT_LE(found, best + 1e-12);

        QEBpar_pos own{range.u_range().interpolate(random.between(0, 1)),
                       range.v_range().interpolate(random.between(0, 1))};
        // Comparing parameters needs a sheet on which a point has just one pair of them. The even
        // steps of 2 in x and y with bumps of at most 0.5 are there for that.
        QEBpar_pos back = bs3_surface_invert(at(own), &surface);
        EXPECT_NEAR(back.u, own.u, 1e-9 * range.u_range().length());
        EXPECT_NEAR(back.v, own.v, 1e-9 * range.v_range().length());
    }
}

TEST(Feet, ACorrugatedSheetHasItsFeetOnTheRightFold) {
    bs_surface_data record;
    record.u.degree = record.v.degree = 3;
    record.u.knots = record.v.knots = {0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 6, 6, 6};
    for (int i = 0; i < 9; ++i) {
        for (int j = 0; j < 9; ++j) record.poles.insert(record.poles.end(), {1.0 * i, 1.0 * j, i % 2 ? 1.0 : -1.0, 1});
    }
    // Has to follow the writes to knots and poles and come before the surface is built from the
    // record.
    record.changed();
    bs3_surf_def sheet(record);
    auto at = [&](QEBpar_pos const& uv) {
        QEBposition p;
        bs3_surface_eval(uv, &sheet, p);
        return p;
    };
    std::vector<QEBposition> profile; // the same for every y
    for (int k = 0; k <= 600; ++k) profile.push_back(at({0.01 * k, 0}));
    RandomSplines random;
    for (int i = 0; i < 300; ++i) {
        QEBposition p(random.between(0, 8), random.between(0, 8), random.between(-1, 1));
        double nearest = HUGE_VAL;
        // The folds run straight along y and p.y stays between 0 and 8, the width of the sheet.
        // The distance to the sheet is therefore the distance to its profile in the xz plane, and
        // one row of 601 samples does for the whole surface.
        for (QEBposition const& q : profile) nearest = std::min(nearest, std::hypot(q.x - p.x, q.z - p.z));
        EXPECT_LE(at(bs3_surface_invert(p, &sheet)).distance_to_point(p), nearest + 1e-12) << i;
    }
}

// As a spring has them, or a bellows: more folds than a search can try from all over the surface.
TEST(Feet, OfManyNarrowFoldsTheNearestCounts) {
    RandomSplines random;
    for (int const degree : {1, 2, 3})
        for (auto const& [spans_u, spans_v] : {std::pair(17, 1), {64, 1}, {150, 2}, {40, 40}}) {
            SCOPED_TRACE(testing::Message() << spans_u << " x " << spans_v << " spans of degree " << degree);
            bs_surface_data record;
            for (auto const& [line, spans] : {std::pair(&record.u, spans_u), {&record.v, spans_v}}) {
                line->degree = degree;
                line->knots.assign(degree, 0.0);
                // Together with the lines around it this gives each end degree + 1 equal knots.
                // For 17 spans of degree 3 that makes 3 + 18 + 3 = 24 knots, which fit 17 + 3 = 20
                // poles.
                for (int i = 0; i <= spans; ++i) line->knots.push_back(i);
                line->knots.insert(line->knots.end(), degree, spans);
            }
            for (int i = 0; i < spans_u + degree; ++i)
                for (int j = 0; j < spans_v + degree; ++j)
                    record.poles.insert(record.poles.end(), {1.0 * i, 1.0 * j, i % 2 ? 4.0 : 0.0, 1});
            record.changed();
            bs3_surf_def sheet(record);
            auto const at = [&](QEBpar_pos const& uv) {
                QEBposition p;
                bs3_surface_eval(uv, &sheet, p);
                return p;
            };
            for (int i = 0; i < 60; ++i) {
                QEBpar_pos const own{random.between(0, spans_u), random.between(0, spans_v)};
                QEBposition const p = at(own) + QEBvector(random.between(-0.3, 0.3), 0, random.between(-0.3, 0.3));
                double nearest = HUGE_VAL;
                // The samples stay within 2 of the known start in u and keep its v, since p was
                // moved in x and z only and the folds run along y. They need not hold the nearest
                // point of the whole sheet: the search must merely be no worse than they are.
                for (double u = std::max(own.u - 2, 0.0); u <= std::min(own.u + 2, 1.0 * spans_u); u += 0.02)
                    nearest = std::min(nearest, at({u, own.v}).distance_to_point(p));
                EXPECT_LE(at(bs3_surface_invert(p, &sheet)).distance_to_point(p), nearest + 1e-12) << i;
            }
        }
}

// Knots of full multiplicity, rows that are one point, corners with coincident poles, seams: against dense sampling.
TEST(Feet, CreasesPolesCornersAndSeamsHideNoNearerPoint) {
    // A recipe for nets: pole() places one pole from its share of the way along u and v and a
    // random bump, so one recipe serves all three degrees.
    struct shape {
        char const* what;
        std::function<QEBposition(double s, double t, double bump)> pole; // s and t from 0 to 1
        bool periodic;
    };
    // At t = 0 the factor sin(0) draws the row together at (0, 0, 3), whatever the bump. Going
    // from s = 0 to 1 makes one full turn.
    auto const dome = [](double s, double t, double bump) {
        double const turn = 2 * pi * s, out = std::sin(0.5 * pi * t) * (4 + bump);
        return QEBposition(out * std::cos(turn), out * std::sin(turn), 3 * std::cos(0.5 * pi * t));
    };
    shape const shapes[] = {
        {"creased", [](double s, double t, double bump) { return QEBposition(8 * s, 8 * t, 2 * bump); }, false},
        {"dome", dome, true},
        {"three-sided", [](double s, double t, double bump) { return QEBposition(8 * s * t, 8 * t, t * bump); }, false},
        {"pinched corner",
         [](double s, double t, double bump) {
             // How many poles fall together depends on the degree. Degree 1 has 4 a side and only
             // the corner itself is caught; degree 3 has 10 a side, so s = 0, 1/9, 2/9 and t = 0,
             // 1/9 qualify and six poles coincide.
             return s < 0.3 && t < 0.2 ? QEBposition() : QEBposition(8 * s, 8 * t, bump);
         },
         false},
    };
    RandomSplines random;
    for (shape const& each : shapes)
        for (int degree : {1, 2, 3})
            for (int i = 0; i < 12; ++i) {
                bs_surface_data record;
                record.u.degree = record.v.degree = degree;
                int const spans = 3, count = spans * degree + 1;
                for (auto* line : {&record.u, &record.v}) {
                    line->knots.assign(1, 0.0);
                    // Each inner knot is repeated as often as the degree, which lets the surface
                    // have a crease there. With degree 3 the line has 1 + 4 * 3 + 1 = 14 knots for
                    // 10 poles.
                    for (int span = 0; span <= spans; ++span) line->knots.insert(line->knots.end(), degree, span);
                    line->knots.push_back(spans);
                }
                for (int k = 0; k < count; ++k)
                    for (int j = 0; j < count; ++j) {
                        QEBposition const p =
                            each.pole(k / (count - 1.0), j / (count - 1.0), random.between(-0.5, 0.5));
                        record.poles.insert(record.poles.end(), {p.x, p.y, p.z, 1});
                    }
                if (each.periodic) { // the last row is the first
                    // The bumps are drawn anew for each pole, so without this copy the first and
                    // last row would differ and the seam would gape.
                    std::copy_n(record.poles.begin(), 4 * count, record.poles.end() - 4 * count);
                    record.form_u = bs_periodic;
                }
                record.changed();
                mark_poles(record, QEBresabs);
                bs3_surf_def surface(record);
                auto const at = [&](QEBpar_pos const& uv) {
                    QEBposition p;
                    bs3_surface_eval(uv, &surface, p);
                    return p;
                };
                constexpr int steps = 90;
                std::vector<QEBposition> samples;
                for (int k = 0; k <= steps; ++k)
                    for (int j = 0; j <= steps; ++j) samples.push_back(at({3.0 * k / steps, 3.0 * j / steps}));
                for (int k = 0; k < 40; ++k) {
                    // The index is cut down to a whole number between 0 and the last sample, so it
                    // cannot run past the end.
                    QEBposition const near = samples[static_cast<std::size_t>(random.between(0, samples.size() - 1.0))];
                    QEBposition const p = near + QEBvector(random.between(-0.5, 0.5), random.between(-0.5, 0.5),
                                                           random.between(-0.5, 0.5));
                    double best = HUGE_VAL;
                    for (QEBposition const& q : samples) best = std::min(best, p.distance_to_point(q));
                    // Beside a tip folds lie closer together than any samples: there another one may be about as near.
                    double const found = at(bs3_surface_invert(p, &surface)).distance_to_point(p);
                    EXPECT_LE(found, 1.1 * best + 1e-9)
                        << each.what << " of degree " << degree << ", " << i << ", " << k;
                }
            }
}

TEST(Feet, EqualDistancesGiveTheLowestParameterAndPeriodsWrap) {
    std::vector<double> starts{0, 1, 2, 3, 4, 5, 6};
    // The circle is as near to (2, 0, 0) at 0 as at 2 pi, and the point (0, 0, 5) on its axis is
    // equally far from all of it. Both must give exactly 0.
    EXPECT_EQ(nearest_on_curve(circle, {0, 2 * pi}, 0, starts, {2, 0, 0}), 0);
    EXPECT_EQ(nearest_on_curve(circle, {0, 2 * pi}, 0, starts, {0, 0, 5}), 0);
    QEBposition before_seam(2 * std::cos(-0.1), 2 * std::sin(-0.1), 0);
    // The guess lies across the seam from the foot at angle -0.1. With a period the search may
    // cross over and reports 2 pi - 0.1; in the last check, without one, it has to stop at the
    // end, 0.
    double guess = 0.2;
    EXPECT_NEAR(nearest_on_curve(circle, {0, 2 * pi}, 2 * pi, starts, before_seam, guess), 2 * pi - 0.1, 1e-9);
    EXPECT_NEAR(nearest_on_curve(circle, {0, 2}, 0, starts, before_seam), 0, 1e-9);
}

// There the slope vanishes as it does at a foot.
TEST(Feet, TheFarthestPointAndASaddleAreNoFeet) {
    // With no other starts the search has just this guess, the farthest point of the circle, where
    // the first derivative of the distance is 0. It must leave it for the foot half a turn away.
    double opposite = 0;
    EXPECT_NEAR(nearest_on_curve(circle, {0, 2 * pi}, 2 * pi, std::vector<double>{}, {-3, 0, 0}, opposite), pi, 1e-9);

    // A trough z = x * x; seen from above its bottom line lies between two feet.
    QEBposition const points[] = {{-5, 0, 25}, {-5, 2, 25}, {0, 0, -25}, {0, 2, -25}, {5, 0, 25}, {5, 2, 25}};
    // One span of degree 2 in u: the heights 25, -25, 25 over x = -5, 0, 5 give z = x * x with x =
    // u, while y equals v.
    double const u[] = {-5, -5, -5, 5, 5, 5}, v[] = {0, 0, 2, 2};
    int no_pole_u = 0, no_pole_v = 0;
    std::unique_ptr<bs3_surf_def> trough(
        bs3_surface_from_ctrlpts(2, 0, 0, no_pole_u, 3, 1, 0, 0, no_pole_v, 2, points, nullptr, 0, 6, u, 4, v, 0));
    QEBpar_pos foot = bs3_surface_invert({0, 0.6, 5}, trough.get());
    // The squared distance x * x + (x * x - 5)^2 is least where x * x = 4.5: there it is 4.75,
    // against 25 on the bottom line. Both signs are equally near, and the lower parameter wins.
    EXPECT_NEAR(foot.u, -std::sqrt(4.5), 1e-9);
    EXPECT_NEAR(foot.v, 0.6, 1e-9);
}

TEST(Feet, FromAPoleTheSearchFindsTheRightMeridian) {
    foot_target sphere = round_target(true);
    // Fills derivatives only where an array is passed: first by u and v, second by uu, uv and vv.
    auto eval = [&](QEBpar_pos const& at, QEBposition& p, QEBvector* first, QEBvector* second, int) {
        double cu = std::cos(at.u), su = std::sin(at.u), cv = std::cos(at.v), sv = std::sin(at.v);
        p = sphere.point(at);
        if (first) {
            first[0] = {-su * cv, cu * cv, 0};
            first[1] = {-cu * sv, -su * sv, cv};
        }
        if (second) {
            second[0] = {-cu * cv, -su * cv, 0};
            second[1] = {su * sv, -cu * sv, 0};
            second[2] = {-cu * cv, -su * cv, -sv};
        }
    };
    // At the pole the derivative by u vanishes, so it does not tell which meridian leads to the
    // point. The targets at v = 1.5 lie only about 0.07 away from it.
    QEBpar_pos const pole{0, pi / 2};
    for (double u : {0.5, 2.0, 3.0, 4.5, 6.0}) {
        QEBpar_pos foot = nearest_on_surface({eval, sphere.range, sphere.periods}, {}, sphere.point({u, 1.5}), pole);
        EXPECT_NEAR(foot.u, u, 1e-8);
        EXPECT_NEAR(foot.v, 1.5, 1e-9);
    }

    // The corner of a triangle that hardly opens before its last side.
    QEBposition const points[] = {{0, 0, 0}, {0, 0, 0}, {-10, 0.1, 0}, {1, 0.1, 0}};
    // The surface is u * (11 * v - 10, 0.1), so (0.3, 0.03) is reached at u = 0.3 and v = 1. At
    // the corner u = 0 each v gives the same point, and the guess v = 0 points nearly the opposite
    // way.
    double const knots[] = {0, 0, 1, 1};
    int low_pole = 1, no_pole = 0;
    std::unique_ptr<bs3_surf_def> corner(
        bs3_surface_from_ctrlpts(1, 0, 0, low_pole, 2, 1, 0, 0, no_pole, 2, points, nullptr, 0, 4, knots, 4, knots, 0));
    QEBpar_pos const foot = bs3_surface_invert({0.3, 0.03, 0}, corner.get(), QEBpar_pos{0, 0});
    EXPECT_NEAR(foot.u, 0.3, 1e-9);
    EXPECT_NEAR(foot.v, 1, 1e-9);
}

// Far from the origin steps never get as small as near it.
TEST(Feet, ASearchEndsWhereOnlyRoundingIsLeft) {
    int evaluations = 0, most = 0;
    auto far_circle = [&](double t, QEBposition& p, QEBvector& d1, QEBvector& d2) {
        ++evaluations;
        circle(t, p, d1, d2);
        // At 1e5 neighbouring doubles are about 1.5e-11 apart. A search that waited for much
        // smaller steps would go on evaluating without getting nearer.
        p = p + QEBvector(1e5, 1e5, 0);
    };
    for (double t = 0.1; t < 6; t += 0.01) {
        QEBposition on(1e5 + std::cos(t), 1e5 + std::sin(t), 0);
        double guess = t + 0.1;
        // Counted afresh for each search, so that the limit of 12 below holds for the worst single
        // one and not for an average.
        evaluations = 0;
        EXPECT_NEAR(nearest_on_curve(far_circle, {0, 2 * pi}, 2 * pi, std::vector<double>{}, on, guess), t, 1e-9);
        most = std::max(most, evaluations);
    }
    EXPECT_LE(most, 12);
}

TEST(Feet, ACornerIsFoundToTheBit) {
    QEBposition const points[] = {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}};
    double const knots[] = {0, 0, 0.3, 1, 1};
    std::unique_ptr<bs3_curve_def> roof(bs3_curve_from_ctrlpts(1, 0, 0, 0, 3, points, nullptr, 0, 5, knots, 0));
    // The point is right above the ridge at (1, 1), so the distance falls towards the knot 0.3
    // from either side. Its slope jumps there without being 0, and the answer has to be the knot
    // itself, not a value close to it.
    EXPECT_EQ(bs3_curve_invert({1.01, 5, 0}, 0, roof.get()), 0.3);
    EXPECT_NEAR(bs3_curve_length(roof.get()), 2 * std::sqrt(2.0), 1e-12);
}

TEST(Feet, LengthOfAnEllipse) {
    auto ellipse = [](double t, QEBposition& p, QEBvector& d1, QEBvector& d2) {
        circle(t, p, d1, d2);
        // Point and both derivatives are stretched alike; otherwise the derivatives would not
        // belong to the curve being measured.
        p.x *= 2;
        d1.x *= 2;
        d2.x *= 2;
    };
    EXPECT_NEAR(arc_length(ellipse, {}, 0, 2 * pi), 9.688448220547675, 1e-9);
}

TEST(Feet, AWalkRoundATubeGoesOnBeyondTheSeam) {
    foot_walker walker(round_target(false));
    for (int i = 0; i <= 100; ++i) {
        double angle = 5 - 0.2 * i; // backwards, three times over the seam
        QEBpar_pos foot = walker.step({std::cos(angle), std::sin(angle), 0.01 * i});
        // The target answers between 0 and 2 pi, but the walk goes down to -15 without a jump.
        EXPECT_NEAR(foot.u, angle, 1e-12);
        EXPECT_NEAR(foot.v, 0.01 * i, 1e-12);
        // The shift brings a foot back into the base range by whole periods: -15 becomes -15 + 6
        // pi, about 3.85.
        double home = foot.u + walker.home_shift(foot).du;
        EXPECT_GE(home, -1e-8);
        EXPECT_LE(home, 2 * pi + 1e-8);
    }
}

// Rounding puts each foot on either side of the seam; the walk must not.
TEST(Feet, AWalkAlongTheSeamStaysOnItsSide) {
    foot_walker walker(round_target(false));
    // The first point is just below the seam and settles the walk near 2 pi. Of the later ones two
    // in three are just above it, where the target alone would answer about 0.
    EXPECT_NEAR(walker.step({1, -1e-13, 0}).u, 2 * pi, 1e-12);
    for (int i = 1; i < 20; ++i) EXPECT_NEAR(walker.step({1, i % 3 ? 1e-13 : -1e-13, 0.1 * i}).u, 2 * pi, 1e-12);
}

TEST(Feet, OnAPoleTheFreeParameterStays) {
    foot_walker walker(round_target(true));
    for (int i = 0; i <= 10; ++i) {
        double v = pi / 2 * i / 10;
        QEBposition p(std::cos(v) * std::cos(1), std::cos(v) * std::sin(1), std::sin(v));
        // Computed cosines of pi / 2 are not exactly 0, so the pole is set by hand. There atan2(0,
        // 0) makes the target answer u = 0; the 1 expected below can come only from the steps
        // before.
        if (i == 10) p = QEBposition(0, 0, 1);
        QEBpar_pos foot = walker.step(p);
        EXPECT_NEAR(foot.u, 1, 1e-12);
        EXPECT_NEAR(foot.v, v, 1e-12);
    }
}
