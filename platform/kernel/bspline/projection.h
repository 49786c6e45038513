#pragma once

#include <functional>
#include <vector>

#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/bspline/feet.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"

#pragma GCC visibility push(default)

// How curves lie on surfaces. A curve off the surface is projected all the same; the gap functions tell how far off it is.

// The curve in the surface's parameters, with its own parameter: continuous over seams, steady at poles, a straight line
// wherever one serves. Null when the range misses the curve or the fit stays worse than QEBresfit. `shift` is the whole
// periods to add to bring its middle into the surface's range. The two fits grow to the error, and never shrink. Where two
// borders of the surface all but meet, `start` tells on which of them the curve starts.
bs2_curve_def* fit_pcurve_bs2(curve const&, QEBinterval const& range, surface const&, double tol,
                              double& space_fit, double& parameter_fit, QEBpar_vec& shift,
                              optional_ref<QEBpar_pos const> start = NULL_REF);
bs2_curve_def* bs2_curve_for_curve_on_surf(bs3_curve_def*, double low, double high, bs3_surf_def*, double tol);
// The farthest that `measured` lies from `other`.
double calculate_curve_tolerance(QEBinterval const& over, curve const& other, QEBinterval const& other_range,
                                 curve const& measured, QEBinterval const& measured_range, int = 0);
// The farthest that a curve lies from a surface. A track, where the curve is said to run in the surface's parameters, spares
// the search for feet as far as it is right; a wrong one changes nothing. Whether it was found to be right all along.
using curve_track = std::function<QEBpar_pos(double t)>;
double curve_surface_gap(curve const&, QEBinterval const&, surface const&, curve_track const& = {}, optional_ref<bool> is_right = NULL_REF);
// Looks at a curve's projection at seven places. All arrays are the caller's, to be given back with tolm_discard, also
// after an error. `on_surface` stays inside the surface's range; `ignore` marks poles.
void initialize_fit_arrays(curve const&, surface const&, double& fit_tol, int, int,
                           QEBposition*& on_curve, QEBposition*& on_surface, QEBvector*& tangents, QEBpar_pos*& uv,
                           double*& parameters, double*& distances, QEBpar_dir*& directions, int*& ignore,
                           int& count, int& status, double);

namespace detail {
bool is_like_plane(surface const&);                            // a plane, or what one becomes as a B-spline
foot_target target_of(surface const&, double gap = 0.0);       // how far off it the first point may lie
foot_target target_of(bs3_surf_def const*);
// The one fit behind all parameter curves: u in x, v in y.
bs_curve_data fit_on_surface(curve_eval const&, QEBinterval const&, std::vector<double> const& breaks, foot_target const&,
                             double tol, double& achieved, optional_ref<QEBpar_pos const> start = NULL_REF);
}

#pragma GCC visibility pop
