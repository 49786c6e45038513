#pragma once

#include <cstdio>
#include <vector>

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/bspline/definitions.h"

#pragma GCC visibility push(default)

// B-spline curves in space. Outside its range a periodic curve wraps, any other goes on with its end polynomial.

// making
// Any full knot vector, clamped or not. Null when the data make no curve; closed only when the ends lie within point_tol.
bs3_curve_def* bs3_curve_from_ctrlpts(int degree, int rational, int closed, int periodic,
                                      int count, QEBposition const* points, double const* weights, double point_tol,
                                      int knot_count, double const* knots, double knot_tol,
                                      optional_ref<int const> dimension = NULL_REF);
bs3_curve_def* bs3_curve_from_bs2(bs2_curve_def const*);
bs3_curve_def* bs3_curve_interp(int count, QEBposition const* points, optional_ref<QEBvector const> start,
                                optional_ref<QEBvector const> end, double fit, optional_ref<double> achieved = NULL_REF, int = 0);
bs3_curve_def* bs3_curve_interp_knots(int count, QEBposition const* points, double const* parameters,
                                      optional_ref<QEBvector const> start, optional_ref<QEBvector const> end);
bs3_curve_def* bs3_curve_copy(bs3_curve_def const*);
// Exact, with the same parameters; across the seam of a periodic curve too. Null when nothing is left.
bs3_curve_def* bs3_curve_subset(bs3_curve_def const*, QEBinterval const&, double tol, optional_ref<double> achieved = NULL_REF);
bs3_curve_def* bs3_curve_join(bs3_curve_def* first, bs3_curve_def* second);     // takes both over
void bs3_curve_delete(bs3_curve_def*&);

// reading
QEBinterval bs3_curve_range(bs3_curve_def const*);
double bs3_curve_period(bs3_curve_def const*);                       // 0 when not periodic
int bs3_curve_degree(bs3_curve_def const*);
int bs3_curve_rational(bs3_curve_def const*);
int bs3_curve_open(bs3_curve_def const*);
int bs3_curve_closed(bs3_curve_def const*);
int bs3_curve_periodic(bs3_curve_def const*);
int bs3_curve_planar(bs3_curve_def const*, QEBvector& normal, double tol);
void bs3_curve_to_array(bs3_curve_def const*, int& dimension, int& degree, int& rational, int& count, QEBposition*& points,
                        double*& weights, int& knot_count, double*& knots, int = 0);
void bs3_curve_control_points(bs3_curve_def const*, int& count, QEBposition*& points, int = 0);
void bs3_curve_weights(bs3_curve_def const*, int& count, double*& weights, int = 0);
void bs3_curve_knots(bs3_curve_def const*, int& count, double*& knots, int = 0);
double bs3_curve_knottol();
double bs3_curve_set_fitol(int count, QEBposition const* points, double requested);
void bs3_curve_debug(bs3_curve_def const*, char const* leader, FILE*);

// evaluating
QEBposition bs3_curve_position(double t, bs3_curve_def const*);
void bs3_curve_eval(double t, bs3_curve_def const*, QEBposition&, optional_ref<QEBvector> d1 = NULL_REF, optional_ref<QEBvector> d2 = NULL_REF);
void bs3_curve_evaluate(double t, bs3_curve_def const*, QEBposition&, QEBvector* derivatives, int count, int side);
QEBunit_vector bs3_curve_start_tangent(bs3_curve_def const*);
QEBunit_vector bs3_curve_end_tangent(bs3_curve_def const*);          // the way the curve runs there
double bs3_curve_length(bs3_curve_def const*, optional_ref<QEBinterval const> = NULL_REF, int = 0);
// The parameter of the nearest point; an end within the tolerance to the bit.
double bs3_curve_invert(QEBposition const&, double tol, bs3_curve_def const*, optional_ref<double const> guess = NULL_REF);
double bs3_curve_estimate_param(QEBposition const&, bs3_curve_def const*);
QEBbox bs3_curve_box(bs3_curve_def const*, optional_ref<QEBinterval const> = NULL_REF);
// The knots whose lowest break is of this order: 1 tangent or gap, 2 curvature, 3 its rate. A periodic curve that breaks
// at its seam tells the low end.
std::vector<double> bs3_curve_discontinuities(bs3_curve_def const*, int order);

// editing in place
void bs3_curve_reverse(bs3_curve_def*);
void bs3_curve_reparam(double low, double high, bs3_curve_def*);
void bs3_curve_trans(bs3_curve_def*, QEBtransf const&);
void bs3_curve_set_ctrlpt(bs3_curve_def*, int index, QEBposition const&, double weight, int = 0);
void bs3_curve_set_ctrlpt(bs3_curve_def*, int index, double const* xyz, double weight, int = 0);
bs3_curve_def* bs3_curve_degree_elevate(bs3_curve_def*);
void bs3_curve_compat(bs3_curve_def*, bs3_curve_def*, double knot_tol = 0);
void bs3_curve_set_open(bs3_curve_def*);
void bs3_curve_set_closed(bs3_curve_def*);
void bs3_curve_set_periodic(bs3_curve_def*);
void bs3_curve_set_form(bs3_curve_def*);
void bs3_curve_determine_form(bs3_curve_def*);

#pragma GCC visibility pop
