#pragma once

#include <cstdio>
#include <optional>
#include <utility>
#include <vector>

#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/bspline/feet.h"

#pragma GCC visibility push(default)

// What the functions for space curves, plane curves and surfaces have in common: all of them work on the same records.
namespace detail {
// The entry check of a function that returns a new curve or surface: true when a test wants it to return null.
inline bool answers_null(char const* function)
{
    TOLMExceptionCheck(function);
    return test_plan_active.load(std::memory_order_relaxed) && forced_answer(function).has_value();
}

inline double tolerance_or(double given, double usual) { return given > 0 ? given : usual; }

// Making. A row comes out clamped; nothing when the data make no B-spline.
std::optional<std::vector<double>> tidy_knots(int degree, int poles, int count, double const* knots, double tol);
// Whether a double still tells points there apart by 0.001. Farther out no fit ever comes near enough, and takes long to try.
bool within_reach(QEBposition const& point);                   // false for what is no number
// How near a fit can come to a shape there. Below what rounding leaves open it would follow the steps between the numbers.
double tolerance_at(QEBposition const& place, double wanted);
std::optional<std::vector<double>> weighted_poles(int count, QEBposition const* points, double const* weights);
std::optional<bs_curve_data> make_record(int degree, int rational, int form, int count, QEBposition const* points,
                                         double const* weights, int knot_count, double const* knots, double knot_tol);

// Periods. Only a periodic direction wraps; with a side given, the ends belong to the side from which t comes.
struct place { double t, turns; };
place wrapped(knot_line const&, int form, double t, int side);

// Evaluation, without allocation. That of curves leaves periods to the caller, who may have turns to add.
void evaluate(bs_curve_data const&, double t, int side, QEBposition&, QEBvector* derivatives = nullptr, int count = 0);
void evaluate(bs_surface_data const&, QEBpar_pos const&, QEBposition&, QEBvector* first = nullptr,
              QEBvector* second = nullptr, int quadrant = 0);
QEBunit_vector end_tangent(bs_curve_data const&, bool high);  // the way the curve runs there

// Pieces. A periodic row may be cut across its seam and whole periods away; `turn` is what it gains with each turn:
// nothing, but for plane curves round a tube.
void join_scaled(spline_row& first, spline_row second);      // the second one's weights follow the first one's
std::optional<spline_row> subset(spline_row const&, int& form, QEBinterval const& asked, QEBvector const& turn = {});
std::optional<bs_curve_data> subset(bs_curve_data const&, QEBinterval const& asked, QEBvector const& turn = {});

bool ends_meet(spline_row const&, double tol);               // on a wide row every pole with its partner
int form_of(spline_row const&);                              // as the ends lie
QEBbox box_of(bs_curve_data const&, QEBinterval const& range);
curve_eval eval_of(bs_curve_data const&);                    // keeps a reference to the record
double nearest(bs_curve_data&, QEBposition const&, double period, optional_ref<double const> guess);
bool may_break(knot_line const&);                            // a cheap look at the knots before the shape is asked
struct knot_break { double t; int order; };                   // the lowest order, 1 to 3
std::vector<knot_break> breaks_of(bs_curve_data const&);

void reparameterise(bs_curve_data&, double low, double high);
void set_pole(bs_curve_data&, int index, QEBposition const&, double weight);
void mark_poles(bs_surface_data&, double tol);               // adds the codes of borders that are one point
bool in_one_plane(std::vector<double> const& poles, QEBvector& normal, double tol);      // false on one line, too
void transform_poles(std::vector<double>& poles, QEBtransf const&);

// Arrays for a caller, who gives them back with tolm_discard.
double* new_array(std::vector<double> const&);
QEBposition* new_points(std::vector<double> const& poles);
double* new_weights(std::vector<double> const& poles);

void print_curve(bs_curve_data const*, char const* leader, char const* name, std::FILE*);
void print_line(knot_line const&, int form, char const* leader, char const* name, std::FILE*);
void print_poles(std::vector<double> const& poles, char const* leader, std::FILE*);
}

#pragma GCC visibility pop
