#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <vector>

#pragma GCC visibility push(default)

struct bs_knot_run { double knot; int multiplicity; };      // one entry of a knot vector

// The algebra of knots. It works on rows, whose poles are any number of doubles wide, so the same few functions
// serve curves (four doubles: weighted point and weight) and both directions of a surface (four for each pole across).
//
// A row is clamped: each end knot stands degree + 1 times. Only clamp_ends takes others. Every function keeps the
// shape; none refreshes `runs`, which the owner's changed() does once at the end of an edit.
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

// Working room that costs no allocation at the usual degrees.
class scratch {
public:
    explicit scratch(std::size_t size) : far_(size > near_.size() ? new double[size] : nullptr) {}
    operator double*() { return far_ ? far_.get() : near_.data(); }
private:
    std::array<double, 96> near_;
    std::unique_ptr<double[]> far_;
};

// The last span that is not empty and begins at or before t; with side -1, before t. Beyond the range the end span.
int  span_at(knot_line const&, double t, int side = 0);
// The degree + 1 basis functions that live on the span, then their first derivatives, and so on.
void basis_at(knot_line const&, int span, double t, int derivatives, double* out);
// (derivatives + 1) * width doubles.
void evaluate(spline_row const&, double t, int side, int derivatives, double* out);
// The polar form of the span's polynomial: one argument for each degree, best in rising order. It is what reaches
// beyond a span, and with knots as arguments it gives poles.
void blossom(spline_row const&, int span, double const* arguments, double* out);

void insert_knot(spline_row&, double t, int times);         // up to degree + 1 copies; poles out of reach keep their bits
bool clamp_ends(spline_row&);                               // any ascending full vector; false when it is not one
void cut(spline_row&, double low, double high);             // at a gap each piece keeps its own side
void extend(spline_row&, double low, double high);          // the end polynomials go on; no knot is added
// Moved to begin where the first one ends. Ends apart by more than the tolerance (0: QEBresabs) leave a gap.
void join(spline_row& first, spline_row second, double tol = 0);
void raise_degree(spline_row&, int degree);
// Same degree and knots; the ranges must be equal, and knots nearer than the tolerance count as one.
void make_alike(spline_row&, spline_row&, double knot_tol = 0);
void map_range(spline_row&, double low, double high);
void reverse(spline_row&);                                  // [a, b] becomes [-b, -a]
std::vector<spline_row> bezier_pieces(spline_row);          // one for each span
}

#pragma GCC visibility pop
