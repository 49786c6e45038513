#pragma once

#include "foundation/export.h"

class BODY;
class EDGE;
class ENTITY_LIST;
class VERTEX;

// Passes over a body before it leaves. An edge or face that the kernel can't split stays whole.
VORN_TOLM_EXPORT void ko_body_split_periodic_edges(BODY* body);              // closed edges of faces, at their middle
VORN_TOLM_EXPORT void ko_body_split_discontinuous_edges(BODY* body);         // polylines, at their corners
VORN_TOLM_EXPORT void ko_wires_split_at_c2_discontinuous_edges(BODY* body);  // wire edges, where their curvature jumps
VORN_TOLM_EXPORT void ko_body_split_skin_surfaces(BODY* body);               // skinned faces with a pole at both ends

// Splits the edge where the curve's derivative of this order jumps. False: the kernel failed.
VORN_TOLM_EXPORT bool ko_split_at_disc(EDGE* edge, int order, ENTITY_LIST& newEdges);

// For sibling libraries. Splits the edge at a vertex that lies on it at its parameter t. The edge then ends there; the new
// one, returned, runs on to the old end. Coedges, parameter curves and attributes are shared out. Null: t is at an end,
// nothing changed.
VORN_TOLM_EXPORT EDGE* ko_split_edge_at_vert_par(EDGE* edge, VERTEX* vertex, double t);
