#pragma once

#include "foundation/export.h"

class BODY;
class FACE;
class SURFACE;
class surface;

// A B-spline surface has no boundary of its own. These give it the largest one: a loop of four edges along the
// ends of its parameter ranges, with seams where it is closed and an edge without a curve at a pole.
VORN_TOLM_EXPORT void  set_maximal_loop_on_spline_face(FACE* face);       // null, or on another surface: nothing
VORN_TOLM_EXPORT BODY* ko_makeSplineBody(surface const* shape);           // a new sheet body; null unless it is a spline
BODY*                  ko_makeSplineBody(SURFACE* shape);                 // on this very entity, which must hold a spline
