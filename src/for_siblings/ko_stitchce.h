#pragma once

#include "foundation/export.h"

class COEDGE;
class EDGE;
class ENTITY_LIST;
class FACE;
class Ko_CoedgeTag;
class VERTEX;

// Sewing two coedges into partners on one edge: for sibling libraries, as all sewing (see ko_stitchnode.h). Kernel errors and
// the user's cancellation pass through, and leave the model as far as the sewing had got.

// Whether two coedges run opposite ways along one course, nowhere further apart than the tolerance.
VORN_TOLM_EXPORT bool areCoedgesPairable(Ko_CoedgeTag* a, Ko_CoedgeTag* b, double tolerance);

// Moves `a`, with all partners that it has, onto the edge and vertices of `b`. Its old edge and vertices are lost, but
// for their attributes. `opposite`: `a` starts where `b` ends. False only when one is null or `b` has no edge.
VORN_TOLM_EXPORT bool stitch_coedge_pair(COEDGE* a, COEDGE* b, bool opposite);

// Its steps. A group holds the coedges that are reached from `a` round a vertex.
VORN_TOLM_EXPORT void merge_vertex_groups(VERTEX* vertex, COEDGE* a, COEDGE* b, ENTITY_LIST& group);   // fills the group
VORN_TOLM_EXPORT void replace_vertex(VERTEX* old, VERTEX* replacement, ENTITY_LIST& group);            // old is lost
VORN_TOLM_EXPORT void processEdgeIntcurve(EDGE* edge);         // fits an intersection curve to the faces that now meet
VORN_TOLM_EXPORT bool fixPCurve(COEDGE* coedge, FACE* face);   // takes the parameter curve from it; false: left as it was
