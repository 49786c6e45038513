#pragma once

#include "foundation/export.h"

class COEDGE;
class EDGE;
class VORNBSplineDef2D;
struct bs2_curve_def;

// Gives coedges on parametric surfaces sound parameter curves (see settle_edge.h). A wrong one that can't be made anew goes.
class VORN_TOLM_EXPORT Ko_FixPCurve {
public:
    static void addPCurve(COEDGE* coedge);                     // along its edge; a plane and its kin need none
    // For sibling libraries
    static void FixPCurveOnParametricSurface(COEDGE* coedge);  // adds a missing one; brings it under the edge
    static void FixPCurveOnParametricSurface(EDGE* edge);      // the same for all its coedges
    static bs2_curve_def* createBs2Curve(VORNBSplineDef2D const& definition);  // always rational; the caller's
};
