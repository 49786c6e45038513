#pragma once

#include <vector>

#pragma GCC visibility push(default)

struct bs_knot_run { double knot; int multiplicity; };      // one entry of a knot vector

namespace detail {
struct knot_line {                        // one parameter direction
    int degree = 0;
    std::vector<double> knots;            // count() + degree + 1 values, ascending, each end degree + 1 times
    std::vector<bs_knot_run> runs;        // the same knots, one entry each
    int count() const;                    // number of poles
    double low() const;                   // knots[degree]
    double high() const;                  // knots[count()]
    void regroup();                       // makes runs out of equal values
};
struct spline_row : knot_line {           // a B-spline whose poles are `width` doubles wide
    int width = 4;
    std::vector<double> poles;            // count() * width
};

int  span_at(knot_line const&, double t, int side = 0);
void basis_at(knot_line const&, int span, double t, int derivatives, double* out);
void evaluate(spline_row const&, double t, int side, int derivatives, double* out);
void blossom(spline_row const&, int span, double const* arguments, double* out);
void insert_knot(spline_row&, double t, int times);
bool clamp_ends(spline_row&);
void cut(spline_row&, double low, double high);
void extend(spline_row&, double low, double high);
void join(spline_row& first, spline_row second);
void raise_degree(spline_row&, int degree);
void make_alike(spline_row&, spline_row&);
void map_range(spline_row&, double low, double high);
void reverse(spline_row&);
std::vector<spline_row> bezier_pieces(spline_row);
}

#pragma GCC visibility pop
