#pragma once

#include <memory>
#include <vector>

#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"

#pragma GCC visibility push(default)

namespace detail {
// The straight lines and parameter lines of either surface that lie on both, from one point to another or round to the same
// one, the best first. All may be off by the tolerance. The surfaces lean against each other by this sine at most: 0.1 is
// what a touch comes to beside the end of a small fillet.
//
// Where surfaces touch, an intersection has no answer: rounding alone decides whether a fillet misses the face beside it or
// crosses it twice. But fillets, round ends and seams all end on such lines, and the points tell on which. Two planes have none.
std::vector<std::unique_ptr<curve>> common_lines(surface const&, surface const&, QEBposition const& start, QEBposition const& end,
                                                 double tolerance, double largest_lean = 1);
}

#pragma GCC visibility pop
