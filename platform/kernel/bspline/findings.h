#pragma once

#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/definitions.h"

#pragma GCC visibility push(default)

// What the checks look for, one question each, and the repairs.
namespace detail {
// On a row of poles: a curve, or a surface as one wide row along u or along v.
bool all_finite(spline_row const&);
bool has_gap(spline_row const&);                             // at an inner knot the two sides lie apart
bool badly_closed(spline_row const&, int form);              // the ends and the form flag disagree
bool has_coincident_poles(spline_row const&);                // a border of a surface that is one point is sound

// Repairs in place; true when something changed.
bool drop_surplus_knots(spline_row&);                        // beyond degree times, where no gap needs them
bool spread_poles(spline_row&);                              // drops surplus knots, then parts coincident poles
bool join_ends(spline_row&);                                 // when they nearly meet

bool stalls(bs_curve_data const&);                           // the derivative vanishes inside the range

struct normal_findings { bool vanishes = false, turns_over = false, against_base = false; };
normal_findings look_at_normals(spline const&, bs_surface_data const&);      // of the surface itself, inside its range
bool crosses_itself(bs3_surf_def const*);
}

#pragma GCC visibility pop
