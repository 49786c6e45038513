#pragma once

#include "platform/kernel/geometry/parameter.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class LOOP;

// Picks a line of constant parameter on a face that crosses the given loops well away from their vertices.
//
// The first loop leads: the line runs through the middle of the widest gap that the vertices of all loops leave in its
// extent. One that goes round its surface is crossed. Else the direction follows from where the surface is closed, then from
// where it comes to a point, then it is that of the loop's shorter side.
class VORN_TOLM_EXPORT Ko_SelectIsoLine {
public:
    explicit Ko_SelectIsoLine(VORNDynamicArray<LOOP*> const& loops) : loops_(loops) {}     // one or more, all of one face

    // The constant parameter, both as u and as v. Sets alongV: true for a line along v, at this u. `flip` asks for the
    // other direction.
    QEBpar_pos selectParam(bool& alongV, bool flip) const;

private:
    VORNDynamicArray<LOOP*> loops_;
};
