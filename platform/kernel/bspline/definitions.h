#pragma once

#include <memory>
#include <vector>

#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/bspline/knots.h"

#pragma GCC visibility push(default)

// The records behind B-spline curves and surfaces, and the handles that callers pass about.
//
// Everything is stored clamped; whether a curve or direction is closed or periodic is a flag beside the knots. Whoever
// writes on a record calls changed() afterwards.
//
// What holds for every function that takes these handles: a null one, or one without data, is legal; the answer is
// then null, 0 or the empty interval, and nothing changes. A returned curve or surface belongs to the caller, made with
// `new`; returned arrays go back with tolm_discard. Input arrays are copied. A tolerance of 0 or less means QEBresabs.
enum bs_form : int { bs_open = 0, bs_closed = 1, bs_periodic = 2 };

namespace detail {
struct curve_sample { double t = 0; QEBposition point; double bend = 0; };       // bend: length of the second derivative
}

struct bs_curve_data : detail::spline_row {
    int form = bs_open;
    bool rational = false;                // as given, also when all weights are 1
    std::vector<detail::curve_sample> starts;     // for nearest_on_curve, made at the first search
    QEBposition point(int i) const;
    double weight(int i) const;
    void changed();                       // after every edit: no knot a hair beside an end, regroup(), drop starts
};
struct bs_surface_data {
    detail::knot_line u, v;
    std::vector<double> poles;            // (wx, wy, wz, w), point (i, j) at 4 * (i * nv() + j)
    int form_u = bs_open, form_v = bs_open;
    int pole_u = 0, pole_v = 0;           // 0 none, 1 low end, 2 high end, 3 both; callers write them
    bool rational_u = false, rational_v = false;
    struct start { QEBpar_pos at; QEBposition point; };
    std::vector<start> starts;            // for nearest_on_surface, made at the first search
    int nu() const;
    int nv() const;
    QEBposition point(int i, int j) const;
    double weight(int i, int j) const;
    detail::spline_row row_u() const;     // the surface as one wide row along u, along v
    detail::spline_row row_v() const;
    void set_row_u(detail::spline_row);
    void set_row_v(detail::spline_row);
    void changed();
};

struct bs_curve {                         // what both kinds of curve are made of
    bs_curve() = default;                 // without data
    explicit bs_curve(bs_curve_data);
    bs_curve_data* get_cur() const;       // the record itself, editable; null without data
private:
    std::unique_ptr<bs_curve_data> data_;
};
struct bs2_curve_def : bs_curve { using bs_curve::bs_curve; };        // u in x, v in y, z = 0
struct bs3_curve_def : bs_curve { using bs_curve::bs_curve; };
struct bs3_surf_def {
    bs3_surf_def() = default;
    explicit bs3_surf_def(bs_surface_data);
    bs_surface_data* get_sur() const;
private:
    std::unique_ptr<bs_surface_data> data_;
};
namespace detail {
inline QEBposition point_of(double const* pole) { return {pole[0] / pole[3], pole[1] / pole[3], pole[2] / pole[3]}; }

// A grid of poles, four doubles each, with its two directions exchanged.
std::vector<double> transposed(std::vector<double> const& poles, std::size_t rows, std::size_t columns);
}
using bs2_curve = bs2_curve_def*;
using bs3_curve = bs3_curve_def*;
using bs3_surface = bs3_surf_def*;

#pragma GCC visibility pop
