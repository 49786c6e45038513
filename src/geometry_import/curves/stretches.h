#pragma once

#include <array>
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

// All that tells where on its curve an edge lies, as the edge runs along the curve if its told sense is right.
struct StretchEnds {
    std::optional<QEBposition> low, high;                      // where it begins and ends; both may be one place
    bool                       mayBeHair = false;              // between two corners that few digits may have put in one place
    bool                       mayBeRest = false;              // or that a neighbour between them is the hair, and this the rest of its turn
    bool                       mayBeExchanged = false;         // the neighbours meet them the other way round
    // How far a place lies from the edge's traces, at this share of the way, or from its faces where there are none.
    std::function<double(QEBposition const& place, double share)> off = nullptr;
};

bool areOnePlace(StretchEnds const& ends);                     // and known
// Whether the neighbours of a ring are both sides of its seam: they come from, and lead to, one place beside it.
bool leadThereAndBack(curve const& ring, StretchEnds const& ofNeighbours);
// Whether an edge from start to end leads from one neighbour, which lies between two places, to the other only the other way round.
using EndPlaces = std::array<std::optional<QEBposition>, 2>;
bool leadsBack(EndPlaces const& ends, EndPlaces const& before, EndPlaces const& behind);
inline bool isInOnePlace(EndPlaces const& ends) { return areOnePlace({ends[0], ends[1]}); }
bool isRange(QEBinterval const& range);                        // it has two ends, and some length between them

struct Stretch {
    QEBinterval range;                                         // empty: nothing tells
    bool        isTurned = false;                              // the told sense is wrong: the edge runs the other way
    bool        areExchanged = false;                          // the places are: it begins where it was told to end
};

// The domain is empty where it is unknown. Where it ends at the places, it tells the stretch, also if it was told for the other
// sense; else the places do, in the turn next to it. If that leaves several stretches, the first counts unless traces or faces
// clearly favour another. On a curve that closes the range may run on over the end.
Stretch stretchMeant(curve const& shape, QEBinterval const& domain, StretchEnds const& ends);

// A place on the curve, also on a range that runs on over the end.
QEBposition placeAt(curve const& shape, double t);

// Cuts the curve to a range that stretchMeant gave, and opens it there if that runs across the corner at which the curve closes.
// Afterwards it runs over just that range.
void cutToRange(std::unique_ptr<curve>& shape, QEBinterval const& range);

// Cuts the trace, and counts it anew, so that it runs over the range and lies under the course at equal shares of the way, from
// 0 to 1. The range itself is tried first, then the stretch that the source told, then all of the trace. False: no part of it
// lies there at this pace, and it stays as it was.
using Course = std::function<QEBposition(double share)>;
bool bringUnder(pcurve& trace, Course const& course, QEBinterval const& range, QEBinterval const& told = {});

// A place of the trace, on its surface, at a share of the stretch that the source told, or else of all of it.
QEBposition placeOnTrace(pcurve const& trace, QEBinterval const& told, double share);

// Leaves the trace its part over the stretch, counted over the range.
void cutTrace(pcurve& trace, QEBinterval const& stretch, QEBinterval const& range);
