#pragma once

#include <memory>

#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/entities/edge.h"

// Tells whether a free-form shape is a simple one.
namespace detail {

// The plane, cylinder or sphere that the surface is over a box, within the tolerance; its normal runs the same way. Or null.
std::unique_ptr<surface> recognise(surface const&, QEBpar_box const& over, double tol);

// The line or circle that an edge runs along, with the edge, and its range there. Ends and middle stay where they are.
struct simple_curve { std::unique_ptr<curve> shape; QEBinterval range; };
simple_curve recognise(EDGE const&, double tol);

}
