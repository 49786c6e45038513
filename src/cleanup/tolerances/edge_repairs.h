#pragma once

#include "platform/kernel/runtime/optional_ref.h"

#include "foundation/export.h"

class COEDGE;
class EDGE;
class ENTITY;
class ENTITY_LIST;
class FACE;
class RenderingObject;
class surface;
struct bs3_curve_def;

// Repairs of one edge, coedge or face, shared by the repairs of whole bodies, the tolerizer and the clean-up.
//
// They work in place, and do nothing where the curve, face or surface that they need is missing. Kernel errors can
// pass to the caller.

// Turns coedges the way their loops run, moves vertices to where their edges meet, and lays edges from vertex to vertex: a curve
// that lies elsewhere gives way to the one along which its faces meet. What is a point between two planes collapses, and sides
// without a trace get one.
void ko_fit_edges(ENTITY* entity);

// The curve along which its two faces meet becomes an edge's curve, and its coedges get pcurves. Edges that miss theirs
// together are asked for together: the way round one rim shows only where the others run the right way.
VORN_TOLM_EXPORT bool AddCurveToEdge(EDGE* edge);              // false: there is no such curve, and nothing has changed
void ko_add_curves(ENTITY_LIST const& edges);                  // to those without one; rims and arcs that lead the wrong way turn
bool ko_lacks_curve(EDGE const* edge);                         // and is no point either

VORN_TOLM_EXPORT void subsetCurve(EDGE* edge);                 // cuts an intcurve down to the edge's range

// For sibling libraries: closes a tiny gap; cuts down an intcurve that crosses itself.
VORN_TOLM_EXPORT void fixCurves(EDGE* edge);

// Give the edge a plain intcurve: a spline without surfaces, which runs as the edge's old intcurve did, over the same range.
void ko_set_plain_curve(EDGE* edge, bs3_curve_def* shape, double fitol);   // on this spline, which it takes over
bool ko_make_curve_plain(EDGE* edge, double fitol);            // on a copy of its own; false: it is none, or is plain already

// Makes a coedge's pcurve anew, after the edge's curve if that is to become plain. A coedge on an offset surface that
// the kernel finds illegal or irregular keeps its pcurve.
VORN_TOLM_EXPORT void regenPcurve(COEDGE* coedge, bool makeCurvePlain);
VORN_TOLM_EXPORT bool isOffsetSurfaceIllegalIrregular(surface const* shape);
void ko_renew_pcurve(COEDGE* coedge);                          // on any surface; the edge's tolerant vertices are due for update

// Several of a loop together: a new one is laid on the side of a seam where its neighbours lead, so that none of these may be
// wrong. Where that fails, the loop keeps its old ones.
void ko_renew_pcurves(ENTITY_LIST const& coedges);

// Splits the edge of a face's coedge where its curve is not smooth, and adds the pieces to `edges`, the old edge last.
// False: the curve is smooth, and the coedge only got a new pcurve.
VORN_TOLM_EXPORT bool splitEdge(ENTITY* coedge, optional_ref<ENTITY_LIST> edges);

// For sibling libraries. Splits at parameters of the curve, in the order in which the coedge meets them. Returns the first
// piece's coedge.
VORN_TOLM_EXPORT COEDGE* split_coedge_at_params1(COEDGE* coedge, int count, double* params, ENTITY_LIST& newCoedges);

// True when the face's surface is bad. A sound one is cut down to the face, when the option for it is on.
VORN_TOLM_EXPORT bool checkAndTrimSurface(FACE* face);

// For the developer at the debugger. The first is called for every face about to be resurfaced, and does nothing.
VORN_TOLM_EXPORT void show_face_error(FACE* face);
VORN_TOLM_EXPORT void show_face_error_internal(FACE* face, RenderingObject* display);
