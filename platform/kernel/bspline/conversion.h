#pragma once

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/bspline/definitions.h"

#pragma GCC visibility push(default)

class curve; class straight; class ellipse; class surface;

// B-splines made from other curves and surfaces. They keep the parameters of their source, so that edge ranges and
// parameter curves fit both. What is a B-spline already is copied, lines and planes come out exact, and everything else
// is fitted within the tolerance. A new curve or surface is the caller's.

// Over [low, high], also across the seam of a periodic curve. Null unless low < high and both are finite.
bs3_curve_def* bs3_curve_make_str(straight const&, double low, double high, double tol, optional_ref<double> achieved = NULL_REF);
bs3_curve_def* bs3_curve_make_ell(ellipse const&, double low, double high, double tol, optional_ref<double> achieved = NULL_REF);
bs3_curve_def* bs3_curve_make_cur(curve const&, double low, double high, double tol, optional_ref<double> achieved = NULL_REF);
// As far as the box reaches. With `map`, boundless directions run over [0, 1] instead, and `map` leads there.
bs3_surf_def*  bs3_surface_make_sur(surface const&, QEBbox const&, double fit, optional_ref<double> achieved = NULL_REF,
                                    optional_ref<QEBpar_transf> map = NULL_REF);

namespace detail { // new cubics through a shape of any kind, never rational, with its own parameters
bs3_curve_def* fit_curve(curve const&, double low, double high, double tol, optional_ref<double> achieved = NULL_REF);
bs3_surf_def*  fit_surface(surface const&, QEBpar_box const& over, double tol, optional_ref<double> achieved = NULL_REF);
// Over the same box, but at an even pace: where the parameters of a surface stand still or race, those of this one do not.
// Null for a surface without extent.
bs3_surf_def*  fit_surface_evenly(surface const&, QEBpar_box const& over, double tol, optional_ref<double> achieved = NULL_REF);
}

#pragma GCC visibility pop
