#pragma once

#include <cstdio>

#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/bspline/definitions.h"

#pragma GCC visibility push(default)

// B-spline curves in the parameter plane of a surface: the functions for space curves, with u in x and v in y.
//
// The form stays as asked, whatever the ends do: round a tube a periodic curve ends a whole period of the surface away
// from its start, and outside its range it goes on by as much with each turn.
bs2_curve_def* bs2_curve_from_ctrlpts(int degree, int rational, int closed, int periodic,
                                      int count, QEBposition const* points, double const* weights, double point_tol,
                                      int knot_count, double const* knots, double knot_tol);
bs2_curve_def* bs2_curve_copy(bs2_curve_def const*);
bs3_curve_def* bs2_curve_to_bs3_curve(bs2_curve_def const*);                     // = bs3_curve_from_bs2
bs2_curve_def* bs2_curve_subset(bs2_curve_def const*, QEBinterval const&, double tol);
void bs2_curve_delete(bs2_curve_def*&);

QEBinterval bs2_curve_range(bs2_curve_def const*);
int bs2_curve_degree(bs2_curve_def const*);
int bs2_curve_closed(bs2_curve_def const*);
int bs2_curve_periodic(bs2_curve_def const*);
void bs2_curve_to_array(bs2_curve_def const*, int& dimension, int& degree, int& rational, int& count, QEBposition*& points,
                        double*& weights, int& knot_count, double*& knots, int = 0);
void bs2_curve_knots(bs2_curve_def const*, int& count, double*& knots, int = 0);
double bs2_curve_knottol();
void bs2_curve_debug(bs2_curve_def const*, char const* leader, FILE*);

QEBpar_pos bs2_curve_position(double t, bs2_curve_def const*);
void bs2_curve_evaluate(double t, bs2_curve_def const*, QEBpar_pos&, QEBpar_vec* derivatives = nullptr, int count = 0, int side = 0);
QEBpar_box bs2_curve_box(bs2_curve_def const*, double tol);
double bs2_curve_invert(QEBpar_pos const&, bs2_curve_def const*);                // behind pcurve::param

void bs2_curve_reverse(bs2_curve_def*);
void bs2_curve_reparam(double low, double high, bs2_curve_def*);
void bs2_curve_par_trans(bs2_curve_def*, QEBpar_transf const&);
void bs2_curve_set_ctrlpt(bs2_curve_def*, int index, QEBpar_pos const&, double weight, int = 0);
void bs2_curve_set_open(bs2_curve_def*);
void bs2_curve_set_closed(bs2_curve_def*);
void bs2_curve_set_periodic(bs2_curve_def*);

#pragma GCC visibility pop
