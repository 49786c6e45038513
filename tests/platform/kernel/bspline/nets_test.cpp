/*
 * Checks spline surfaces through their public functions: evaluation, cutting, raising the degree,
 * exchange as arrays, seams, poles, interpolation and creases. Random surfaces serve where any
 * shape will do, and distance compares an edited surface with its source on a grid. The tests
 * about seams use tube, an exact cylinder whose u range of 4 can be left open by a chosen gap.
 * Surfaces and curves that the functions return belong to the caller and are held in unique
 * pointers.
 */
#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <memory>

#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/numbers.h"
#include "tests/platform/kernel/bspline/random_splines.h"

namespace {

using Surface = std::unique_ptr<bs3_surf_def>;

QEBposition at(bs3_surf_def const* surface, double u, double v) {
    QEBposition p;
    bs3_surface_eval({u, v}, surface, p);
    return p;
}

// In 40 rounds each pair of u degree 1 to 4 and v degree 1 to 3 turns up, as the pairs repeat
// after 12. The last flag goes with the u degree: it is off for degrees 1 and 3 and on for 2 and
// 4.
void for_random_surfaces(std::function<void(RandomSplines&, bs3_surf_def const&)> const& check) {
    RandomSplines random;
    for (int i = 0; i < 40; ++i) {
        SCOPED_TRACE(i);
        // The surface built here lives only for this call, so a check must not keep its address.
        check(random, bs3_surf_def(random.surface(1 + i % 4, 1 + i % 3, i % 2)));
    }
}

// The grid has 13 by 13 points, borders included; both surfaces are read at the same parameters,
// so a changed parametrization counts as distance too.
double distance(bs3_surf_def const* a, bs3_surf_def const* b, QEBpar_box const& range) {
    double worst = 0;
    for (int i = 0; i <= 12; ++i) {
        for (int j = 0; j <= 12; ++j) {
            double u = range.u_range().interpolate(i / 12.0), v = range.v_range().interpolate(j / 12.0);
            worst = std::max(worst, at(a, u, v).distance_to_point(at(b, u, v)));
        }
    }
    return worst;
}

// A cylinder of quadratic arcs about z, its seam at x = 1; u runs round, v up. `gap` opens the seam.
Surface tube(int form, double gap) {
    std::vector<QEBposition> points;
    std::vector<double> weights;
    for (int i = 0; i < 9; ++i) {
        // Odd points are the corners between quarter arcs. A quarter needs its corner at 1 / cos
        // 45° = sqrt(2) from the axis with the weight cos 45° = sqrt(0.5); i = 1 gives (1, 1) with
        // 0.7071.
        double angle = i * std::acos(-1.0) / 4, radius = i % 2 ? std::sqrt(2.0) : 1;
        for (int z : {0, 1}) {
            // The gap moves just the last column, in y, so the surface ends beside its start at u
            // = 4 and is bent in the last quarter alone. Points go in with z, the v direction,
            // running fastest.
            points.push_back({radius * std::cos(angle), radius * std::sin(angle) + (i == 8 ? gap : 0), double(z)});
            weights.push_back(i % 2 ? std::sqrt(0.5) : 1);
        }
    }
    // Nine points of degree 2 need 9 + 2 + 1 = 12 knots. The double ones separate the four arcs,
    // so a quarter turn is one unit of u and a whole turn is 4.
    double const u[] = {0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4}, v[] = {0, 0, 1, 1};
    int u_pole = 0, v_pole = 0;
    return Surface(bs3_surface_from_ctrlpts(2, 1, form, u_pole, 9, 1, 1, bs_open, v_pole, 2, points.data(),
                                            weights.data(), QEBresabs, 12, u, 4, v, QEBresnor));
}

} // namespace

TEST(Nets, DerivativesAgreeWithDifferences) {
    for_random_surfaces([](RandomSplines&, bs3_surf_def const& surface) {
        // Inside one patch, where everything is smooth.
        bs_surface_data const& record = *surface.get_sur();
        // The fractions of the first inner knots put the point well within the first patch when
        // the ranges start at 0, and the small h keeps the differences there.
        double u = 0.4 * record.u.runs[1].knot, v = 0.6 * record.v.runs[1].knot, h = 1e-5 * std::min(u, v);
        QEBposition p;
        QEBvector first[2], second[3], before[2], behind[2];
        bs3_surface_eval({u, v}, &surface, p, first, second);
        EXPECT_LT(((at(&surface, u + h, v) - at(&surface, u - h, v)) * (0.5 / h) - first[0]).len(),
                  1e-4 * (1 + first[0].len()));
        EXPECT_LT(((at(&surface, u, v + h) - at(&surface, u, v - h)) * (0.5 / h) - first[1]).len(),
                  1e-4 * (1 + first[1].len()));
        bs3_surface_eval({u - h, v}, &surface, p, before);
        bs3_surface_eval({u + h, v}, &surface, p, behind);
        // second holds the derivatives by uu, uv and vv in this order. Differences along u of the
        // two first derivatives give the first two of them.
        EXPECT_LT(((behind[0] - before[0]) * (0.5 / h) - second[0]).len(), 1e-4 * (1 + second[0].len()));
        EXPECT_LT(((behind[1] - before[1]) * (0.5 / h) - second[1]).len(), 1e-4 * (1 + second[1].len()));
        bs3_surface_eval({u, v - h}, &surface, p, before);
        bs3_surface_eval({u, v + h}, &surface, p, behind);
        // The remaining one, vv, needs a step along v.
        EXPECT_LT(((behind[1] - before[1]) * (0.5 / h) - second[2]).len(), 1e-4 * (1 + second[2].len()));
    });
}

TEST(Nets, EveryEditKeepsTheShape) {
    for_random_surfaces([](RandomSplines& random, bs3_surf_def const& surface) {
        QEBpar_box whole = bs3_surface_range(&surface);
        auto part_of = [&](QEBinterval const& range) {
            // The two draws come from separate halves, so low never exceeds high and the interval
            // cannot turn out reversed.
            double low = random.between(0, 0.5), high = random.between(0.5, 1);
            return QEBinterval(range.interpolate(low), range.interpolate(high));
        };
        QEBpar_box part(part_of(whole.u_range()), part_of(whole.v_range()));
        Surface piece(bs3_surface_subset(&surface, part));
        EXPECT_EQ(bs3_surface_range_u(piece.get()), part.u_range());
        EXPECT_EQ(bs3_surface_range_v(piece.get()), part.v_range());
        EXPECT_LT(distance(piece.get(), &surface, part), 1e-12);

        Surface raised(bs3_surface_copy(&surface));
        // Degrees 5 and 4 lie above the highest that the random surfaces have, 4 and 3, so this
        // raises each of them in both directions.
        bs3_surface_raise_degree(raised.get(), 5, 4);
        EXPECT_EQ(bs3_surface_degree_u(raised.get()), 5);
        EXPECT_EQ(bs3_surface_degree_v(raised.get()), 4);
        EXPECT_LT(distance(raised.get(), &surface, whole), 1e-12);

        double u = part.u_range().low(), v = part.v_range().high();
        // The line along u is asked for by its fixed v and is then read with u as its own
        // parameter, and the other way round.
        std::unique_ptr<bs3_curve_def> along_u(bs3_curve_u_param_line(&surface, v)),
            along_v(bs3_curve_v_param_line(&surface, u));
        EXPECT_LT(bs3_curve_position(u, along_u.get()).distance_to_point(at(&surface, u, v)), 1e-12);
        EXPECT_LT(bs3_curve_position(v, along_v.get()).distance_to_point(at(&surface, u, v)), 1e-12);

        Surface mapped(bs3_surface_copy(&surface));
        bs3_surface_reparam_u(1, 0, mapped.get()); // no range: nothing happens
        bs3_surface_reparam_v(-2, 2, mapped.get());
        // With v mapped to [-2, 2], the value -1 is a quarter of the way. Reading u unchanged
        // shows as well that the call for u did nothing.
        EXPECT_LT(at(mapped.get(), u, -1).distance_to_point(at(&surface, u, whole.v_range().interpolate(0.25))), 1e-12);

        QEBbox box = bs3_surface_box(&surface, part);
        // The box is asked for the part alone, so a corner and the middle of the part must lie in
        // it.
        EXPECT_TRUE(box >> at(piece.get(), u, v));
        EXPECT_TRUE(box >> at(piece.get(), part.u_range().mid_pt(), part.v_range().mid_pt()));
    });
}

TEST(Nets, GoOutAsTheyCameInWithKnotsCountedFromTheRange) {
    Surface surface = tube(bs_periodic, 0);
    int dimension, u_rational, v_rational, u_form, v_form, u_pole, v_pole, nu, nv, u_degree, v_degree, nku, nkv;
    QEBposition* points;
    double *weights, *u_knots, *v_knots;
    bs3_surface_to_array(surface.get(), dimension, u_rational, v_rational, u_form, v_form, u_pole, v_pole, nu, nv,
                         points, weights, u_degree, nku, u_knots, v_degree, nkv, v_knots);
    // The caller owns the four arrays. They are wrapped before the first assertion that can leave
    // the test, so they are released on that way too.
    tolm_array_ptr<QEBposition> owned_points(points);
    tolm_array_ptr<double> owned_weights(weights), owned_u(u_knots), owned_v(v_knots);
    EXPECT_EQ(u_form, bs_periodic);
    EXPECT_EQ(v_form, bs_open);
    ASSERT_EQ(nu * nv, 18);
    EXPECT_LT(points[2 * 2 + 1].distance_to_point({0, 1, 1}), 1e-12); // u outside, v inside
    // With two points to each u index, weight 2 belongs to the first corner of the arcs.
    EXPECT_NEAR(weights[2 * 1], std::sqrt(0.5), 1e-15);
    EXPECT_EQ(bs3_surface_ij_knu(surface.get(), 0, 0), 0);
    // Index 0 is the knot where the range starts, so the degree knots before it are not counted.
    // With 12 knots and degree 2, index 12 - 4 - 1 = 7 is the tenth knot, which is 4.
    EXPECT_EQ(bs3_surface_ij_knu(surface.get(), nku - 2 * u_degree - 1, 0), 4);
    EXPECT_EQ(bs3_surface_ij_knv(surface.get(), 0, nkv - 2 * v_degree - 1), 1);
}

TEST(Nets, FormsFollowTheSeam) {
    struct {
        int asked;
        double gap;
        // A form of -1 leaves the choice to the surface's own geometry. A form asked for holds as
        // long as the seam meets; at a gap of 1e-5 even a periodic one becomes open.
        int expected;
    } const cases[] = {{-1, 0, bs_periodic},
                       {bs_closed, 0, bs_closed},
                       {bs_open, 0, bs_open},
                       {bs_periodic, 1e-5, bs_open},
                       {-1, 1e-5, bs_open}};
    for (auto const& c : cases) {
        Surface surface = tube(c.asked, c.gap);
        EXPECT_EQ(surface->get_sur()->form_u, c.expected) << c.asked << " with gap " << c.gap;
    }
    // On a periodic surface u = 5 is one turn of 4 and one quarter more, which ends on the y axis.
    EXPECT_LT(at(tube(bs_periodic, 0).get(), 5, 0.5).distance_to_point({0, 1, 0.5}), 1e-12);
}

TEST(Nets, ASlitIsClosedOverTheGapThatItsMakerAllows) {
    struct {
        double gap, allowed;
        int asked, expected;
    } const cases[] = {{1e-3, 2e-3, bs_periodic, bs_periodic},
                       {1e-3, 2e-3, -1, bs_closed}, // the halves met at an angle
                       {1e-3, 5e-4, bs_periodic, bs_open},
                       {0.1, 1.0, bs_periodic, bs_open}}; // a real slit, whatever is allowed
    for (auto const& c : cases) {
        SCOPED_TRACE(c.gap);
        Surface surface = tube(bs_open, c.gap);
        // The call changes the surface in place and returns the form it has afterwards, which can
        // be less than the one asked for.
        EXPECT_EQ(bs3_surface_close_u(surface.get(), c.allowed, c.asked), c.expected);
        bool const closed = c.expected != bs_open;
        EXPECT_NEAR(at(surface.get(), 0, 0.5).distance_to_point(at(surface.get(), 4, 0.5)), closed ? 0 : c.gap, 1e-15);
        // Closing shares the gap between both borders, so no point moves by more than about half
        // of it: 0.5e-3 for a gap of 1e-3. A fresh tube serves for comparison, as the first one
        // has been changed.
        EXPECT_LT(distance(surface.get(), tube(bs_open, c.gap).get(), bs3_surface_range(surface.get())), 0.51 * c.gap);
        EXPECT_EQ(surface->get_sur()->weight(0, 0), 1);
    }
}

TEST(Nets, APieceAcrossTheSeam) {
    // The range runs half a unit to either side of the seam at u = 4. The piece keeps these
    // parameters, so it can be compared with the periodic surface, which continues beyond 4.
    QEBpar_box range(QEBinterval(3.5, 4.5), QEBinterval(0, 1));
    Surface surface = tube(bs_periodic, 0), piece(bs3_surface_subset(surface.get(), range));
    ASSERT_TRUE(piece);
    EXPECT_FALSE(bs3_surface_closed_u(piece.get()));
    EXPECT_LT(distance(piece.get(), surface.get(), range), 1e-12);
}

TEST(Nets, CollapsedBordersArePoles) {
    QEBposition const tip(0, 0, 0), a(1, 0, 0), b(1, 1, 0), end(2, 0, 0);
    // Each list holds the points with v running fastest. A border counts as a pole when its points
    // coincide: 1 stands for the low end, 2 for the high one, 3 for both and 0 for none.
    QEBposition const low_u[] = {tip, tip, a, b}, both_u[] = {tip, tip, a, b, end, end}, high_v[] = {a, tip, b, tip};
    int u, v;
    set_poles(low_u, 2, 2, QEBresabs, u, v);
    EXPECT_EQ(std::pair(u, v), std::pair(1, 0));
    set_poles(both_u, 3, 2, QEBresabs, u, v);
    EXPECT_EQ(std::pair(u, v), std::pair(3, 0));
    set_poles(high_v, 2, 2, QEBresabs, u, v);
    EXPECT_EQ(std::pair(u, v), std::pair(0, 2));
}

TEST(Nets, InterpolationPassesThroughTheGrid) {
    std::vector<double> const u{0, 1, 2.5, 3, 4}, v{-1, 0, 2, 3};
    std::vector<QEBposition> grid;
    for (double a : u) {
        // v runs fastest, so point i belongs to u[i / 4] and v[i % 4]; point 6 lies at u = 1, v =
        // 2.
        for (double b : v) grid.push_back({a + 0.1 * b * b, b, std::sin(a * b)});
    }
    // Vectors that are all zero set no conditions.
    std::vector<QEBvector> zero(10), slopes(8, QEBvector(1, 0, 2));
    for (bool sloping : {false, true}) {
        Surface surface(bs3_surface_interp_knots(5, 4, grid.data(), u.data(), v.data(), zero.data(),
                                                 sloping ? slopes.data() : zero.data(), zero.data()));
        for (std::size_t i = 0; i < grid.size(); ++i) {
            EXPECT_LT(at(surface.get(), u[i / 4], v[i % 4]).distance_to_point(grid[i]), 1e-12);
        }
        QEBposition p;
        QEBvector first[2];
        bs3_surface_eval({0, 0.7}, surface.get(), p, first);
        // The given slopes are equal, so the derivative by u at u = 0 has to be (1, 0, 2) between
        // grid values of v as well. Without them it has to come out differently.
        EXPECT_EQ((first[0] - slopes[0]).len() < 1e-12, sloping);
        // Had the zero vectors been taken as conditions, the surface would start with a vanishing
        // derivative here.
        EXPECT_GT(first[0].len(), 0.1);
    }
}

TEST(Nets, CreasesAreFoundAcrossTheWholeSurface) {
    // Folded along u = 1, but only for high v.
    QEBposition const points[] = {{0, 0, 0}, {0, 1, 0}, {0, 2, 0}, {1, 0, 0}, {1, 1, 0},
                                  {1, 2, 1}, {2, 0, 0}, {2, 1, 0}, {2, 2, 0}};
    double const u[] = {0, 0, 1, 2, 2}, v[] = {0, 0, 1, 2, 2};
    int u_pole = 0, v_pole = 0;
    Surface surface(
        bs3_surface_from_ctrlpts(1, 0, 0, u_pole, 3, 1, 0, 0, v_pole, 3, points, nullptr, 0, 5, u, 5, v, 0));
    // At v = 0 the u direction runs straight through u = 1, so a look at that border alone would
    // miss the fold.
    EXPECT_EQ(bs3_surface_discontinuities_u(surface.get()), (std::map<double, int>{{1, 1}}));
    Surface smooth = tube(bs_periodic, 0);
    // The tube has double knots at 1, 2 and 3, but its equal arcs meet there with the same
    // derivative, so a repeated knot by itself is no crease.
    EXPECT_TRUE(bs3_surface_discontinuities_u(smooth.get()).empty());
}
