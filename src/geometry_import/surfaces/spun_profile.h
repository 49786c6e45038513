#pragma once

#include <vector>

#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/position.h"

class curve;
class straight;

// How much of its profile a spun surface takes.
//
// A profile may meet the axis that it turns about. There the surface has a pole, and beyond it comes a second time, looking the
// other way: no face lies on both sides.

// The range with its ends on the axis where they lie beside it but for rounding, a share of the range. A B-spline that ends so
// itself is moved there.
QEBinterval endedOnAxis(curve& profile, straight const& axis, QEBinterval const& range, double rounding);

// What a face needs of which nothing is known but places on its border: the side of the axis on which these lie, the longer one
// if they don't say, and of an endless profile only a stretch around them. `told`: how much the source takes; it may have no end.
QEBinterval partBesideAxis(curve const& profile, straight const& axis, std::vector<QEBposition> const& places,
                           QEBinterval const& told);
