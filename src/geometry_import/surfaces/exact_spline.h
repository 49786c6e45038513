#pragma once

#include "foundation/export.h"

class FACE;
class spline;
class surface;

// How close a new B-spline has to come to the surface: to QEBresfit, or closer for a small face, of which a model in metres is
// full. Without a face (null) the surface's own size counts; it may reach far beyond.
double ko_fit_for(surface const& shape, FACE* face);

// The spline surface `in`, of whatever kind, as an exact B-spline surface. `out` stays as it was when the fit fails.
// A very short edge of the face (null allowed) asks for a closer fit.
VORN_TOLM_EXPORT void ko_conv_inexact_surf_to_exact_surf(spline const& in, spline& out, FACE* face);
