#pragma once

#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/position.h"

#include "geometry_import/curves/stretches.h"

class EDGE;

// Where does an edge end? Where its vertices say; without them, where its neighbours in the loops end; else where its curve does.
// A pole that any of these only just misses is meant.
//
// Ranges are the curve's, in its own parameters; the rest is in the edge's direction.

// What the edge's vertices say of its stretch of this curve, in the curve's direction.
StretchEnds endsOf(EDGE const* edge, curve const& shape);

// An edge without vertices gets those at which its neighbours in a loop end. False: they don't tell.
bool endAtNeighbours(EDGE* edge);

// To an edge that has none at one end, or at both: a neighbour's, or one at the place.
void giveVertices(EDGE* edge, QEBposition const& start, QEBposition const& end, double size);

// At how many of its ends the edge would meet its neighbours.
int countMet(EDGE* edge, QEBinterval const& range);

// Nothing but its seam may meet a ring, which leads there and back.
bool isBetweenOthers(EDGE const* edge);

// A vertex and the edges that end there may miss a pole on the same side. Then their distance doesn't tell that the pole is
// meant, and the face would be without area.
bool moveOntoPoles(EDGE* edge, QEBinterval const& range);

// Documents count lengths in any unit, so what is near depends on the size of things.

constexpr double cornerShare = 1e-3;                           // of an edge
QEBposition      placeOn(EDGE const* edge, QEBinterval const& range, double share);
double           sizeOf(EDGE const* edge, QEBinterval const& range);       // about how long it is

// By how much few digits move the end of an edge of this size. They round all lengths alike, and so a short edge may miss its
// corner by more of its own.
double roundingOfEnds(double size);

double reachOfEnds(double size);                               // how far it may end from a pole, a vertex or a corner that is meant
