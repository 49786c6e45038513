#pragma once

#include <functional>
#include <vector>

#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/bspline/knots.h"
#include "platform/kernel/bspline/definitions.h"

#pragma GCC visibility push(default)

// The one way of fitting: a cubic with continuous curvature through values, refined where it misses the function.
//
//     detail::row_fit fit;
//     fit.low = 0; fit.high = 1; fit.tolerance = 1e-6;
//     bs_curve_data curve = detail::curve_of(detail::fit_row(function, fit, achieved), 0, 3);
//
// Values may be any number of doubles wide, so one fit gives a space curve and its parameter curves on the same knots.
namespace detail {
// Entry (i, j) of the matrix stands at i * (2 * reach + 1) + j - i + reach; the values become the solution.
void solve_banded(std::vector<double>& matrix, int rows, int reach, std::vector<double>& values, int width);

struct row_ends { double const* low = nullptr; double const* high = nullptr; };    // end derivatives, `width` doubles, or none
// At least two rising parameters. They become the knots, but for the neighbour of an end without a derivative.
spline_row interpolate(std::vector<double> const& parameters, std::vector<double> const& values, int width, row_ends = {});

using row_function = std::function<void(double t, double* value)>;
using row_miss = std::function<double(double t, double const* value, double const* fitted)>;
struct row_fit {
    double low = 0, high = 0;
    int width = 3;
    std::vector<double> breaks;           // inner parameters where the tangent jumps
    row_ends ends;
    double tolerance = 0;
    double shortest = 0;                  // no span is halved below this: a function that jumps is never met
    row_miss miss;                        // none: the distance between the two
};
spline_row fit_row(row_function const&, row_fit const&, double& achieved);       // infinite: the function had no value
bs_curve_data curve_of(spline_row const&, int first_column, int columns);         // with the form that its ends show

struct net_borders {                      // derivatives at the border of a grid; a direction without them stays empty
    std::vector<QEBvector> du_low, du_high;     // nv each
    std::vector<QEBvector> dv_low, dv_high;     // nu each
    QEBvector twists[4];                  // (low, low), (low, high), (high, low), (high, high)
};
bs_surface_data interpolate_net(std::vector<double> const& u, std::vector<double> const& v,
                                std::vector<QEBposition> const& points, net_borders const* = nullptr);
// Values are points (u[i], v[j]) at i * v.size() + j. The pointers of a net function are null where nothing is asked.
using net_function = std::function<void(double u, double v, QEBposition&, QEBvector* du, QEBvector* dv, QEBvector* duv)>;
struct net_fit {
    QEBinterval u, v;
    std::vector<double> breaks_u, breaks_v;     // inner parameters where the tangent jumps
    double tolerance = 0;
    std::vector<double> knots_u = {};           // of a curve that all lines along u follow: a grid over them mostly fits at once
};
bs_surface_data fit_net(net_function const&, net_fit const&, double& achieved);
}

#pragma GCC visibility pop
