#pragma once

#include <optional>

#include "platform/kernel/geometry/interval.h"

class EDGE;

// A seam that goes up to a pole and comes back, as on a round end or the tip of a cone, is one edge for both ways. Without
// vertices, a wrong sense or domain leads it to the other pole, or past one.

// Whether the edge may be one, and has no vertices. Then its neighbours have to be settled first.
bool mayLeadToPole(EDGE const* edge);

// Gives such a seam its vertices, and the sense that goes with them: it leads from where its neighbours meet into the face, up
// to the pole. The range on its curve, or none: nothing tells, and all stays as it was.
std::optional<QEBinterval> endSeamAtPole(EDGE* edge, QEBinterval const& domain, double reach);
