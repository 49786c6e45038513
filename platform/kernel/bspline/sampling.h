#pragma once

#include <vector>

#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/bspline/feet.h"
#include "platform/kernel/geometry/curve.h"

#pragma GCC visibility push(default)

// How searches and fits look at curves and ranges.
namespace detail {
double inner_value(QEBinterval const&);                                  // somewhere inside, also without ends

curve_eval eval_of(curve const&);                                        // keeps a reference to the curve

// Its breaks of an order strictly inside, in every turn that the range runs through. Order 1: kinks.
std::vector<double> breaks_of(curve const&, double low, double high, int order = 1);

// Ascending parameters from low to high, `a_span` steps for each stretch of one formula: a line, a quarter of an
// ellipse, a knot span. Between two neighbours the curve bends little.
std::vector<double> stations(curve const&, double low, double high, int a_span);
std::vector<double> stations(knot_line const&, double period, double low, double high);

// Where to look at what changes along a curve, such as its distance from something: at each knot and between them, so that
// no spike stays unseen, and the closer the longer a span is: in `least` parts over the whole range. One turn of a periodic
// curve is enough.
std::vector<double> places_along(curve const&, QEBinterval const&, int least = 20);

// The range as far as the curve has one, and at most a turn of it. Only a B-spline ends somewhere: all others keep any
// finite range, as they do with limits beside the shape.
QEBinterval own_part(curve const&, QEBinterval const&);
QEBinterval usable_range(curve const&, QEBinterval const&, QEBbox const&);       // the same; of a line only what lies in the box

bool overlap(QEBbox const&, QEBbox const&);
}

#pragma GCC visibility pop
