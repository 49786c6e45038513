#pragma once

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/bspline/definitions.h"

#pragma GCC visibility push(default)

class curve; class straight; class ellipse; class intcurve; class surface; class spline;     // every header from here on begins so

bs3_curve_def* bs3_curve_make_str(straight const&, double low, double high, double tol, optional_ref<double> achieved = NULL_REF);
bs3_curve_def* bs3_curve_make_ell(ellipse const&, double low, double high, double tol, optional_ref<double> achieved = NULL_REF);
bs3_curve_def* bs3_curve_make_cur(curve const&, double low, double high, double tol, optional_ref<double> achieved = NULL_REF);
bs3_surf_def*  bs3_surface_make_sur(surface const&, QEBbox const&, double fit, optional_ref<double> achieved = NULL_REF,
                                    optional_ref<QEBpar_transf> map = NULL_REF);

namespace detail { // new cubics through a shape of any kind, never rational, with its own parameters
bs3_curve_def* fit_curve(curve const&, double low, double high, double tol, optional_ref<double> achieved = NULL_REF);
bs3_surf_def*  fit_surface(surface const&, QEBpar_box const& over, double tol, optional_ref<double> achieved = NULL_REF);
}

#pragma GCC visibility pop
