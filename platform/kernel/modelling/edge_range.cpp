// The part of a curve that an edge's vertices bound.

#include <algorithm>
#include <cmath>

#include "platform/kernel/modelling/links.h"

namespace detail {
namespace {

constexpr double same_end = 1e-9; // a parameter this close to the curve's own end is that end, to the last bit

double end_or(double t, QEBinterval const& own) {
    if (std::fabs(t - own.low()) <= same_end) return own.low();
    if (std::fabs(t - own.high()) <= same_end) return own.high();
    return t;
}

double foot(curve const& equation, QEBposition const& point, QEBinterval const& own) {
    double const t = equation.param(point);
    if (!std::isfinite(t)) fail();
    return own.is_finite() ? end_or(t, own) : t;
}

// Counted in whole periods from the low end, so that rounding cannot leave b outside (a, a + period].
QEBinterval periodic_range(QEBinterval const& own, double period, double a, double b, bool whole_turn) {
    a = end_or(a - period * std::floor((a - own.low()) / period), own);
    if (a >= own.high()) a = own.low();
    if (whole_turn) return a == own.low() ? own : QEBinterval(a, a + period);
    while (b <= a) b += period;
    while (b > a + period) b -= period;
    return {a, end_or(b, own)};
}

} // namespace

QEBinterval range_between(curve const& equation, QEBposition const& from, QEBposition const& to, bool one_vertex) {
    if (equation.undefined()) fail();
    QEBinterval const own = equation.param_range();
    double const period = equation.param_period();
    if (period > 0.0) {
        bool const whole_turn = one_vertex || from.distance_to_point(to) <= QEBresabs;
        return periodic_range(own, period, foot(equation, from, own), foot(equation, to, own), whole_turn);
    }
    if (one_vertex) return own;

    double a = foot(equation, from, own);
    double b = foot(equation, to, own);
    if (own.is_finite() && equation.closed()) {
        // Where the curve meets itself a point has two parameters; the edge starts at the low one and ends at the high.
        QEBposition const seam = equation.eval_position(own.low());
        if (from.distance_to_point(seam) <= QEBresabs) a = own.low();
        if (to.distance_to_point(seam) <= QEBresabs) b = own.high();
    }
    return {std::min(a, b), std::max(a, b)};
}

} // namespace detail
