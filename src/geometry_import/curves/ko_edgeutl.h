#pragma once

#include <memory>

#include "platform/kernel/geometry/interval.h"

#include "foundation/export.h"

class BODY;
class COEDGE;
class EDGE;
class ENTITY_LIST;
class VERTEX;
class VORNBSplineDef2D;
class curve;
struct bs2_curve_def;
struct bs3_curve_def;
enum check_status : int;

// Gives coedges on parametric surfaces sound parameter curves (see settle_edge.h). A wrong one that can't be made anew goes.
class VORN_TOLM_EXPORT Ko_FixPCurve {
public:
    static void addPCurve(COEDGE* coedge);                     // along its edge; a plane and its kin need none
    static void FixPCurveOnParametricSurface(COEDGE* coedge);  // adds a missing one; brings it under the edge
    static void FixPCurveOnParametricSurface(EDGE* edge);      // the same for all its coedges
    static bs2_curve_def* createBs2Curve(VORNBSplineDef2D const& definition);  // always rational; the caller's
};

// Finds faulty curves, and rebuilds them without the loops in which they run back through themselves.
class VORN_TOLM_EXPORT Ko_CrvApproxUtil {
public:
    // This is the first fault that the kernel finds. An irregular curve also counts as self-intersecting.
    static bool CheckCurve(curve const* crv, check_status status);
    // Interpolates bs3 within QEBresfit, in so many or more steps between two loops. True: bs3 is new, over the old range, and crv
    // is a new curve over it; the old curve is deleted with its B-spline. Without a curve the new B-spline is the
    // caller's. False: nothing changed.
    static bool replaceCurve(bs3_curve_def*& bs3, std::unique_ptr<curve>& crv, int steps);
    static bool makeUsingGrid(bs3_curve_def*& bs3, std::unique_ptr<curve>& crv, int steps);    // the same
};

// The curve over the range as a non-rational B-spline within the tolerance. The caller's; null when there is none.
VORN_TOLM_EXPORT bs3_curve_def* ko_make_curve_nonrational(curve const& crv, QEBinterval const& range, double tol);

// Passes over a body before it leaves. An edge or face that the kernel can't split stays whole.
VORN_TOLM_EXPORT void ko_body_split_periodic_edges(BODY* body);              // closed edges of faces, at their middle
VORN_TOLM_EXPORT void ko_body_split_discontinuous_edges(BODY* body);         // polylines, at their corners
VORN_TOLM_EXPORT void ko_wires_split_at_c2_discontinuous_edges(BODY* body);  // wire edges, where their curvature jumps
VORN_TOLM_EXPORT void ko_body_split_skin_surfaces(BODY* body);               // skinned faces with a pole at both ends

// Splits the edge where the curve's derivative of this order jumps. False: the kernel failed.
VORN_TOLM_EXPORT bool ko_split_at_disc(EDGE* edge, int order, ENTITY_LIST& newEdges);

// Splits the edge at a vertex that lies on it at its parameter t. The edge then ends there; the new one, returned, runs
// on to the old end. Coedges, parameter curves and attributes are shared out. Null: t is at an end, nothing changed.
VORN_TOLM_EXPORT EDGE* ko_split_edge_at_vert_par(EDGE* edge, VERTEX* vertex, double t);
