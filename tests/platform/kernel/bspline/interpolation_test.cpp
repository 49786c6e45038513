/*
 * Checks cubic interpolation through given values and the fitting of curves and surfaces to a
 * tolerance. The interpolation test asks for the values and end derivatives back. The fitting
 * tests run a function through the fit, measure the result on a dense grid of their own and
 * compare that with both the tolerance and the error the fit reports. Limits on size or on the
 * number of evaluations make sure that accuracy is not bought with endless refinement, and the
 * last tests use functions that cannot be fitted at all.
 */
#include <cmath>
#include <functional>
#include <gtest/gtest.h>

#include "platform/kernel/bspline/interpolation.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/records.h"

using namespace detail;

namespace {

constexpr double pi = 3.14159265358979323846;

// One curve to fit. The breaks are the kinks that the fit is told about; a case may have a kink
// and leave them empty.
struct FitCase {
    char const* name;
    std::function<QEBposition(double)> curve;
    double low, high, tolerance;
    std::vector<double> breaks;
    // An upper limit, so a fit that meets its tolerance by piling up spans fails as well.
    int most_spans;
};

} // namespace

TEST(Interpolation, PassesThroughAllValuesWithTheAskedEndDerivatives) {
    for (int count : {2, 3, 4, 5, 9}) {
        // The two bits of ends choose which end derivatives are asked for: 1 the low end, 2 the
        // high end, 3 both, 0 neither.
        for (int ends = 0; ends < 4; ++ends) {
            SCOPED_TRACE(std::to_string(count) + " values, ends " + std::to_string(ends));
            std::vector<double> parameters, values;
            for (int i = 0; i < count; ++i) {
                // Uneven but still increasing: neighbours differ by 1 give or take at most 0.6.
                // The second parameter, for one, is about 0.71.
                double t = i + 0.3 * std::sin(5.0 * i);
                parameters.push_back(t);
                values.insert(values.end(), {std::sin(t), t * t});
            }
            double low[] = {0.5, -2}, high[] = {-1, 3};
            spline_row row = interpolate(parameters, values, 2, {ends & 1 ? low : nullptr, ends & 2 ? high : nullptr});
            EXPECT_EQ(row.degree, 3);
            double found[4];
            for (int i = 0; i < count; ++i) {
                evaluate(row, parameters[i], 0, 0, found);
                EXPECT_NEAR(found[0], values[2 * i], 1e-12);
                EXPECT_NEAR(found[1], values[2 * i + 1], 1e-12);
            }
            for (int end : {0, 1}) {
                if (!(ends & (1 << end))) continue;
                double const* asked = end ? high : low;
                // With derivative order 1, found holds the two values first and the two
                // derivatives behind them, hence the indices 2 and 3 below.
                evaluate(row, end ? parameters.back() : parameters.front(), 0, 1, found);
                EXPECT_NEAR(found[2], asked[0], 1e-11);
                EXPECT_NEAR(found[3], asked[1], 1e-11);
            }
        }
    }
}

TEST(Interpolation, FitsHoldTheirToleranceBetweenThePlacesTheyMeasured) {
    // The spring makes 16 turns, so 16 equal steps would meet it at the points (1, 0, t), which
    // look like a straight line. The kink at 0.1 is not announced in breaks, and the sharp bend
    // turns within about 0.001 of t = 0, where a coarse grid sees just a corner.
    FitCase const cases[] = {
        {"unit circle", [](double t) { return QEBposition(std::cos(t), std::sin(t), 0); }, 0, 2 * pi, 1e-6, {}, 66},
        {"large circle",
         [](double t) { return QEBposition(1e4 * std::cos(t), 1e4 * std::sin(t), 0); },
         0,
         2 * pi,
         1e-6,
         {},
         1024},
        {"spring in time with the grid",
         [](double t) { return QEBposition(std::cos(t), std::sin(t), t); },
         0,
         32 * pi,
         1e-4,
         {},
         640},
        {"known kink", [](double t) { return QEBposition(t, std::abs(std::sin(t)), 0); }, -1, 1.5, 1e-6, {0}, 64},
        {"overlooked kink", [](double t) { return QEBposition(t, std::abs(t - 0.1), 0); }, -1, 1, 1e-6, {}, 200},
        {"sharp bend", [](double t) { return QEBposition(t, std::sqrt(t * t + 1e-6), 0); }, -1, 1, 1e-5, {}, 300},
    };
    for (FitCase const& fit : cases) {
        SCOPED_TRACE(fit.name);
        row_fit asked;
        asked.low = fit.low;
        asked.high = fit.high;
        asked.breaks = fit.breaks;
        asked.tolerance = fit.tolerance;
        double achieved = -1;
        spline_row row = fit_row(
            [&](double t, double* value) {
                QEBposition p = fit.curve(t);
                for (int c = 0; c < 3; ++c) value[c] = p[c];
            },
            asked, achieved);
        bs_curve_data curve = curve_of(row, 0, 3);
        double worst = 0;
        // 20011 is odd, so between the ends no sample falls on a place reached by halving the
        // range again and again. An error hidden from such a grid shows up here.
        for (int i = 0; i <= 20011; ++i) {
            double t = fit.low + (fit.high - fit.low) * i / 20011;
            QEBposition p;
            evaluate(curve, t, 0, p);
            worst = std::max(worst, p.distance_to_point(fit.curve(t)));
        }
        EXPECT_LE(worst, fit.tolerance);
        EXPECT_LE(achieved, fit.tolerance);
        EXPECT_LE(curve.runs.size(), std::size_t(fit.most_spans) + 1);
    }
}

namespace {

// One surface to fit, with the limits and the closing it must show. The sphere expects pole_v = 3
// because it shrinks to a point at both ends of v.
struct NetCase {
    char const* name;
    std::function<QEBposition(double u, double v)> surface;
    QEBinterval u, v;
    double tolerance;
    std::size_t most_poles;
    int form_u, form_v, pole_v;
};

} // namespace

TEST(Interpolation, SurfaceFitsHoldTheirToleranceAndCloseAsTheSurfaceDoes) {
    auto sphere = [](double u, double v) {
        return QEBposition(std::cos(u) * std::cos(v), std::sin(u) * std::cos(v), std::sin(v));
    };
    auto torus = [](double u, double v) {
        return QEBposition((3 + std::cos(v)) * std::cos(u), (3 + std::cos(v)) * std::sin(u), std::sin(v));
    };
    auto spring_wall = [](double u, double v) { return QEBposition(std::cos(u), std::sin(u), u + v); };
    NetCase const cases[] = {
        {"sphere", sphere, {0, 2 * pi}, {-pi / 2, pi / 2}, 1e-5, 3000, bs_periodic, bs_open, 3},
        {"torus", torus, {0, 2 * pi}, {0, 2 * pi}, 1e-4, 4000, bs_periodic, bs_periodic, 0},
        {"wall of a spring in time with the grid", spring_wall, {0, 32 * pi}, {0, 1}, 1e-3, 2500, bs_open, bs_open, 0},
    };
    for (NetCase const& fit : cases) {
        SCOPED_TRACE(fit.name);
        // Derivatives by differences are good enough here: only their smoothness over the seam counts.
        auto difference = [](QEBposition const& a, QEBposition const& b, double h) { return (b - a) * (0.5 / h); };
        double h = 1e-4;
        auto function = [&](double u, double v, QEBposition& p, QEBvector* du, QEBvector* dv, QEBvector* duv) {
            auto const& s = fit.surface;
            p = s(u, v);
            if (du) *du = difference(s(u - h, v), s(u + h, v), h);
            if (dv) *dv = difference(s(u, v - h), s(u, v + h), h);
            // A difference of differences: the slope by v is taken at u + h and at u - h, and
            // their gap is divided by 2 * h once more. The places may lie a little outside the
            // range, which these formulas allow.
            if (duv) {
                *duv = (difference(s(u + h, v - h), s(u + h, v + h), h) -
                        difference(s(u - h, v - h), s(u - h, v + h), h)) *
                       (0.5 / h);
            }
        };
        double achieved = -1;
        bs_surface_data surface = fit_net(function, {fit.u, fit.v, {}, {}, fit.tolerance}, achieved);
        double worst = 0;
        for (int i = 0; i <= 211; ++i) {
            for (int j = 0; j <= 97; ++j) {
                double u = fit.u.interpolate(i / 211.0), v = fit.v.interpolate(j / 97.0);
                QEBposition p;
                evaluate(surface, {u, v}, p);
                worst = std::max(worst, p.distance_to_point(fit.surface(u, v)));
            }
        }
        EXPECT_LE(worst, fit.tolerance);
        EXPECT_LE(achieved, fit.tolerance);
        // Each pole takes four numbers, so the division turns the length of the array into a count
        // of poles.
        EXPECT_LE(surface.poles.size() / 4, fit.most_poles);
        EXPECT_EQ(surface.form_u, fit.form_u);
        EXPECT_EQ(surface.form_v, fit.form_v);
        EXPECT_EQ(surface.pole_v, fit.pole_v);
    }
}

// A ruled roof: the ridge is a break, so few lines are enough and the ridge stays sharp.
TEST(Interpolation, SurfaceFitsKeepKnownCreases) {
    auto roof = [](double u, double v, QEBposition& p, QEBvector* du, QEBvector* dv, QEBvector* duv) {
        p = QEBposition(u, v, 1 - std::abs(u));
        if (du) *du = QEBvector(1, 0, u < 0 ? 1 : -1);
        if (dv) *dv = QEBvector(0, 1, 0);
        if (duv) *duv = QEBvector();
    };
    double achieved = -1;
    // The third entry is the break at u = 0, the ridge. On either side of it the roof is flat,
    // which a spline can follow exactly, so the error left is mere rounding, far below the
    // tolerance of 1e-6.
    bs_surface_data surface = fit_net(roof, {{-1, 2}, {0, 1}, {0}, {}, 1e-6}, achieved);
    EXPECT_LT(achieved, 1e-12);
    QEBposition ridge;
    QEBvector before[2], behind[2];
    // The ridge has two slopes by u. The last argument 1 asks for the one from u < 0, which is 1;
    // without it the one from u > 0 comes back, -1.
    evaluate(surface, {0, 0.3}, ridge, before, nullptr, 1);
    evaluate(surface, {0, 0.3}, ridge, behind);
    EXPECT_NEAR(before[0].z, 1, 1e-9);
    EXPECT_NEAR(behind[0].z, -1, 1e-9);
}

// Its last bits are larger than the tolerance, wherever one looks.
TEST(Interpolation, AFitOverNoiseEndsEarly) {
    int values = 0;
    double achieved = 0;
    row_fit asked;
    asked.high = 0.7;
    asked.width = 1;
    asked.tolerance = 1e-6;
    auto const noisy = [&](double t, double* value) {
        ++values;
        *value = 1e12 + t - 1e12; // in steps of 1e-4
    };
    fit_row(noisy, asked, achieved);
    // The tolerance of 1e-6 is out of reach, so the reported error is held against a few steps of
    // the noise instead.
    EXPECT_LT(achieved, 1e-3);
    EXPECT_LT(values, 5000); // else 14,000
}

TEST(Interpolation, AFunctionWithoutAValueIsNoPerfectFit) {
    double achieved = 0;
    row_fit asked;
    asked.high = 1;
    asked.tolerance = 1e-6;
    fit_row([](double t, double* value) { std::fill_n(value, 3, t < 0.7 ? t : NAN); }, asked, achieved);
    // Comparisons with NaN are false, so a running maximum could pass over such values and report
    // a perfect fit. An infinite error tells the caller that there is none.
    EXPECT_EQ(achieved, HUGE_VAL);
    auto point = [](double u, double v, void*, QEBposition& p) {
        // Beyond u = 0.5 the root is NaN. The callbacks return 0 throughout, so the value itself
        // is the only sign of trouble, and the result must be null.
        p = QEBposition(u, v, std::sqrt(0.5 - u));
        return 0;
    };
    auto vector = [](double, double, void*, QEBvector&) { return 0; };
    EXPECT_EQ(bs3_surface_proc({0, 1}, {0, 1}, point, vector, vector, vector, nullptr, 1e-3), nullptr);
}
