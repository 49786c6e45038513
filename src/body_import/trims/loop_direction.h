#pragma once

#include <optional>
#include <vector>

#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/position.h"

// Which way the sides of a loop run. A source lists them in the order of the loop, but may give any of them backwards.

// A side as the source gives it.
struct LoopSide {
    struct Trace { QEBpar_pos start, end; };                   // in the parameters of the surface

    QEBposition          start, end;
    double               length = 0.0;                         // roughly
    std::optional<Trace> trace;                                // tells the direction of one that closes, as between two seams
};

// For each side whether it has to be turned round. Of all ways through the loop this is the one that leaves the smallest gaps,
// whatever the size of the sides; where gaps don't tell, as few sides as possible are turned.
//
// Of one side or two the ends say only whether they run against each other, never which way the loop runs.
std::vector<bool> backwardSides(std::vector<LoopSide> const& sides);
