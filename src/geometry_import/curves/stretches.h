#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/position.h"

class curve;
class pcurve;

// Which part of a source's curve, and of a trace (a parameter curve), is meant. A source says so by a domain and by points, which
// may disagree: a domain may count from elsewhere or have few digits, a point may lie beside the curve.
//
// A curve's parameters are its own, in its own direction.

// Where the part begins and ends, as far as that is known. Both may be one place.
struct StretchEnds {
    std::optional<QEBposition> low, high;
    bool                       areTwoCorners = false;          // though few digits may have put them in one place
};

// The domain, where it ends at the points; else the points' places on the curve, in the turn next to the domain. Empty when
// nothing tells. On a curve that closes the range may run on over the end.
QEBinterval rangeBetween(curve const& shape, QEBinterval const& domain, StretchEnds const& ends);

// On a closed curve two arcs lead from point to point, and the domain names one of them. Whoever runs along the curve was told
// the wrong sense where the domain ends at the points only when it is counted the other way, or when they are exchanged.
bool isCountedAgainst(curve const& shape, QEBinterval const& domain, StretchEnds const& ends);
bool endsExchanged   (curve const& shape, QEBinterval const& domain, StretchEnds const& ends);

// A place on the curve, also on a range that runs on over the end.
QEBposition placeAt(curve const& shape, double t);

// Cuts the curve to a range that rangeBetween gave, and opens it there if that runs across the corner at which the curve closes.
// Afterwards it runs over just that range.
void cutToRange(std::unique_ptr<curve>& shape, QEBinterval const& range);

// Cuts the trace, and counts it anew, so that it runs over the range and lies under the course at equal shares of the way, from
// 0 to 1. The range itself is tried first, then the stretch that the source told, then all of the trace. False: no part of it
// lies there at this pace, and it stays as it was.
using Course = std::function<QEBposition(double share)>;
bool bringUnder(pcurve& trace, Course const& course, QEBinterval const& range, QEBinterval const& told = {});

// Leaves the trace its part over the stretch, counted over the range.
void cutTrace(pcurve& trace, QEBinterval const& stretch, QEBinterval const& range);
