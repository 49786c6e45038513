#pragma once

#include "platform/framework/base/parameters.h"
#include "platform/kernel/geometry/parameter.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class COEDGE;
class EDGE;
class LOOP;

// Picks a line of constant parameter on a face that crosses the given loops well away from their vertices.
//
// The first loop leads: the line runs through the middle of the widest gap that the vertices of all loops leave in its
// extent. Its direction follows from where the surface is closed, else from where it comes to a point, else it is that
// of the loop's shorter side. On a closed surface, parameters are followed over the seam.
class VORN_TOLM_EXPORT Ko_SelectIsoLine {
public:
    explicit Ko_SelectIsoLine(VORNDynamicArray<LOOP*> const& loops) : loops_(loops) {}     // all of one face

    // The line as a new edge, which the caller deletes; null: there is none.
    EDGE* select(bool flip) const;                             // true: in the other direction
    EDGE* select(double param, bool alongV) const;

    // The constant parameter, both as u and as v. Sets alongV: true for a line along v, at this u.
    QEBpar_pos selectParam(bool& alongV, bool flip) const;

    // Its steps.
    bool       selectAlongV(QEBpar_box const& box) const;
    QEBpar_box loopParBox(LOOP* loop) const;
    QEBpar_box coedgeParBox(COEDGE* coedge, QEBpar_pos& last, bool first) const;   // last: the latest sample
    QEBpar_pos findDatum(COEDGE* coedge) const;                // beside the coedge, just inside the face
    void       periodicAdjust(QEBpar_pos const& ref, QEBpar_pos& p) const;     // brings p next to ref, by whole periods
    VORNDynamicArray<double> findVertexLines(QEBpar_box const& box, bool alongV) const;
    Gk_Domain  findLongestDomain(VORNDynamicArray<double> const& lines) const;

private:
    VORNDynamicArray<LOOP*> loops_;
};
