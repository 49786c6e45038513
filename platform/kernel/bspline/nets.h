#pragma once

#include <cstdio>
#include <map>
#include <vector>

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/bspline/definitions.h"

#pragma GCC visibility push(default)

// B-spline surfaces. Grids run along v inside, along u outside: point (i, j) stands at i * nv + j in every array.
//
// Pole codes say which borders are a single point: 1 the low end of that parameter, 2 the high end, 3 both.
void set_poles(QEBposition const* points, int nu, int nv, double tol, int& u_pole, int& v_pole);
// Forms as in bs_form, -1: as the ends lie; either way bs3_surface_close_u settles them, over gaps up to `point_tol`.
// Poles that are found join the given codes.
bs3_surf_def* bs3_surface_from_ctrlpts(int u_degree, int u_rational, int u_form, int& u_pole, int nu,
                                       int v_degree, int v_rational, int v_form, int& v_pole, int nv,
                                       QEBposition const* points, double const* weights, double point_tol,
                                       int u_knot_count, double const* u_knots, int v_knot_count, double const* v_knots,
                                       double knot_tol);
using bs3_point_function  = int (*)(double u, double v, void* data, QEBposition&);
using bs3_vector_function = int (*)(double u, double v, void* data, QEBvector&);
bs3_surf_def* bs3_surface_proc(QEBinterval const& u, QEBinterval const& v, bs3_point_function, bs3_vector_function du,
                               bs3_vector_function dv, bs3_vector_function duv, void* data, double tol);
// dv at both ends of v (2 * nu), du at both ends of u (2 * nv) and 4 twists, low end first; all zero: no conditions.
bs3_surf_def* bs3_surface_interp_knots(int nu, int nv, QEBposition const* grid, double const* u, double const* v,
                                       QEBvector const* dv_ends, QEBvector const* du_ends, QEBvector const* twists);
bs3_surf_def* bs3_surface_copy(bs3_surf_def const*);
void bs3_surface_delete(bs3_surf_def*&);

QEBpar_box bs3_surface_range(bs3_surf_def const*);
QEBinterval bs3_surface_range_u(bs3_surf_def const*);
QEBinterval bs3_surface_range_v(bs3_surf_def const*);
int bs3_surface_degree_u(bs3_surf_def const*);
int bs3_surface_degree_v(bs3_surf_def const*);
int bs3_surface_rational_u(bs3_surf_def const*);
int bs3_surface_rational_v(bs3_surf_def const*);
int bs3_surface_closed_u(bs3_surf_def const*);
int bs3_surface_closed_v(bs3_surf_def const*);
int bs3_surface_periodic_u(bs3_surf_def const*);
int bs3_surface_periodic_v(bs3_surf_def const*);
int bs3_surface_poles_u(bs3_surf_def const*);
int bs3_surface_poles_v(bs3_surf_def const*);
void bs3_surface_to_array(bs3_surf_def const*, int& dimension, int& u_rational, int& v_rational, int& u_form, int& v_form,
                          int& u_pole, int& v_pole, int& nu, int& nv, QEBposition*& points, double*& weights,
                          int& u_degree, int& u_knot_count, double*& u_knots,
                          int& v_degree, int& v_knot_count, double*& v_knots, int = 0);
void bs3_surface_control_points(bs3_surf_def const*, int& nu, int& nv, QEBposition*& points, int = 0);
void bs3_surface_weights(bs3_surf_def const*, int& nu, int& nv, double*& weights, int = 0);
void bs3_surface_knots_u(bs3_surf_def const*, int& count, double*& knots, int = 0);
void bs3_surface_knots_v(bs3_surf_def const*, int& count, double*& knots, int = 0);
int bs3_surface_ncu(bs3_surf_def const*, int = 0);                   // poles in u, in v
int bs3_surface_ncv(bs3_surf_def const*, int = 0);
int bs3_surface_nku(bs3_surf_def const*, int = 0);                   // knots in full
int bs3_surface_nkv(bs3_surf_def const*, int = 0);
// Counted from the low end of the range.
double bs3_surface_ij_knu(bs3_surf_def const*, int i, int j, int = 0);
double bs3_surface_ij_knv(bs3_surf_def const*, int i, int j, int = 0);
void bs3_surface_ij_ctrlpt(bs3_surf_def const*, int i, int j, QEBposition&, double& weight, int&, int&, int = 0);
double bs3_surface_knottol();
void bs3_surface_debug(bs3_surf_def const*, char const* leader, FILE*);

// Su, Sv and Suu, Suv, Svv. Quadrant 0: from above; 1: u from below; 2: both from below; 3: v from below.
void bs3_surface_eval(QEBpar_pos const&, bs3_surf_def const*, QEBposition&, QEBvector* first = nullptr,
                      QEBvector* second = nullptr, int quadrant = 0);
bs3_curve_def* bs3_curve_u_param_line(bs3_surf_def const*, double v);            // constant v, runs in u
bs3_curve_def* bs3_curve_v_param_line(bs3_surf_def const*, double u);            // constant u, runs in v

void bs3_surface_set_open_u(bs3_surf_def*);
void bs3_surface_set_open_v(bs3_surf_def*);
void bs3_surface_set_closed_u(bs3_surf_def*);
void bs3_surface_set_closed_v(bs3_surf_def*);
void bs3_surface_set_periodic_u(bs3_surf_def*);                                  // like v
void bs3_surface_set_periodic_v(bs3_surf_def*);
void bs3_surface_determine_form_u(bs3_surf_def*);
void bs3_surface_determine_form_v(bs3_surf_def*);
// What "closed" means, here and for everybody who makes a surface. A direction is closed when its end rows meet pole by
// pole. Rows farther apart than QEBresabs, but no farther than `gap`, are brought together first, each half the way; a gap
// as wide as a hundredth of the surface stays open. A closed direction gets the form asked for, -1: the one that its
// shape has. Returns the new form.
int bs3_surface_close_u(bs3_surf_def*, double gap, int form = -1);
int bs3_surface_close_v(bs3_surf_def*, double gap, int form = -1);

// for splines and modelling
QEBpar_pos bs3_surface_invert(QEBposition const&, bs3_surf_def const*, optional_ref<QEBpar_pos const> guess = NULL_REF);
bs3_surf_def* bs3_surface_subset(bs3_surf_def const*, QEBpar_box const&);
void bs3_surface_reparam_u(double low, double high, bs3_surf_def*);
void bs3_surface_reparam_v(double low, double high, bs3_surf_def*);
void bs3_surface_raise_degree(bs3_surf_def*, int u_degree, int v_degree);
void bs3_surface_trans(bs3_surf_def*, QEBtransf const&);
QEBbox bs3_surface_box(bs3_surf_def const*, optional_ref<QEBpar_box const> = NULL_REF);
std::map<double, int> bs3_surface_discontinuities_u(bs3_surf_def const*);       // each with its order, 1 to 3
std::map<double, int> bs3_surface_discontinuities_v(bs3_surf_def const*);

#pragma GCC visibility pop
