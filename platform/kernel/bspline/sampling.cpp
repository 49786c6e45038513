#include "platform/kernel/bspline/sampling.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/runtime/numbers.h"

namespace detail {

double inner_value(QEBinterval const& range) {
    if (range.is_finite()) return range.mid_pt();
    if (range.type() == QEBinterval::low_only) return range.low() + 1.0;
    return range.type() == QEBinterval::high_only ? range.high() - 1.0 : 0.0;
}

curve_eval eval_of(curve const& c) {
    return [&c](double t, QEBposition& p, QEBvector& d1, QEBvector& d2) { c.eval(t, p, d1, d2); };
}

namespace {

// Adds `places` and their copies whole periods away, as far as they lie strictly between low and high.
void add_inside(std::vector<double>& to, std::vector<double> const& places, double period, double low, double high) {
    for (double place : places) {
        if (period > 0) place += std::ceil((low - place) / period) * period;
        for (; place < high; place += period) {
            if (place > low + QEBresnor && place < high - QEBresnor) to.push_back(place);
            if (!(place + period > place)) break; // no period, or one that the last bits do not show
        }
    }
    std::sort(to.begin(), to.end());
    to.erase(std::unique(to.begin(), to.end()), to.end());
}

// Of its shape: limits that run across the seam leave knots and breaks where they are, but the curve without a period.
double period_of(curve const& c) {
    return is_intcurve(&c) ? bs3_curve_period(static_cast<intcurve const&>(c).cur()) : c.param_period();
}

// Only those that matter, unless the range goes over a seam, behind which all may come again.
std::vector<double> knots_between(knot_line const& line, double low, double high) {
    auto first = line.runs.begin(), last = line.runs.end();
    if (low >= line.low() && high <= line.high()) {
        first = std::partition_point(first, last, [low](bs_knot_run const& run) { return run.knot < low; });
        last = std::partition_point(first, last, [high](bs_knot_run const& run) { return run.knot <= high; });
    }
    std::vector<double> knots;
    for (; first != last; ++first) knots.push_back(first->knot);
    return knots;
}

// Where one formula gives way to the next.
std::vector<double> formula_ends(curve const& c, double low, double high) {
    std::vector<double> places;
    if (is_straight(&c)) return places;
    if (is_intcurve(&c)) {
        if (bs3_curve_def* own = static_cast<intcurve const&>(c).cur(); own && own->get_cur()) {
            if (!c.reversed()) return knots_between(*own->get_cur(), low, high);
            places = knots_between(*own->get_cur(), -high, -low);
            for (double& place : places) place = -place;
            return places;
        }
    }
    double const step = is_ellipse(&c) ? std::numbers::pi / 2 : (high - low) / 8;
    for (int i = 1; low + i * step < high; ++i) places.push_back(low + i * step);
    return places;
}

// Where the stretches of one formula each end, the last one at high.
std::vector<double> stretch_ends(curve const& c, double low, double high) {
    std::vector<double> ends;
    add_inside(ends, formula_ends(c, low, high), is_intcurve(&c) ? period_of(c) : 0.0, low, high);
    ends.push_back(high);
    return ends;
}

// From low over all the ends, each stretch in so many parts, and in more where these would be longer than `most`.
std::vector<double> divided(double low, std::vector<double> const& ends, int a_span, double most = HUGE_VAL) {
    std::vector<double> result{low};
    double from = low;
    for (double to : ends) {
        int const parts = to - from > a_span * most ? int(std::ceil((to - from) / most - QEBresnor)) : a_span;
        for (int i = 1; i < parts; ++i) result.push_back(from + (to - from) * i / parts);
        result.push_back(to);
        from = to;
    }
    return result;
}

} // namespace

std::vector<double> breaks_of(curve const& c, double low, double high, int order) {
    int count = 0;
    double const* first = c.discontinuities(count, order);
    std::vector<double> inside;
    if (!first) return inside;
    QEBinterval const once = own_part(c, QEBinterval(low, high));
    add_inside(inside, {first, first + count}, period_of(c), once.low(), once.high());
    return inside;
}

std::vector<double> stations(curve const& c, double low, double high, int a_span) {
    return divided(low, stretch_ends(c, low, high), a_span);
}

std::vector<double> stations(knot_line const& line, double period, double low, double high) {
    std::vector<double> ends;
    add_inside(ends, knots_between(line, low, high), period, low, high);
    ends.push_back(high);
    return divided(low, ends, 1);
}

namespace {

// What of a line lies in the box; empty when it passes by.
QEBinterval inside(straight const& line, QEBbox const& box) {
    if (box.is_empty()) return QEBinterval();
    QEBposition const start = line.eval_position(0.0), low = box.low(), high = box.high();
    QEBvector const way = line.eval_deriv(0.0);
    double from = -HUGE_VAL, to = HUGE_VAL;
    for (int k = 0; k < 3; ++k) {
        double const a = low[k] - start[k], b = high[k] - start[k];
        if (way[k] == 0) {
            if (a > 0 || b < 0) return QEBinterval();
            continue;
        }
        from = std::max(from, std::min(a / way[k], b / way[k]));
        to = std::min(to, std::max(a / way[k], b / way[k]));
    }
    return QEBinterval(from, to);
}

} // namespace

QEBinterval own_part(curve const& c, QEBinterval const& asked) {
    bool const goes_on = c.periodic() || !is_intcurve(&c);
    if (!asked.is_finite() || !goes_on) return common_part(asked, c.param_range());
    // A damaged model may ask for billions of turns, which only repeat the first.
    double const turn = is_ellipse(&c) ? 2.0 * std::numbers::pi : c.param_period();
    return turn > 0.0 && asked.length() > turn ? QEBinterval(asked.low(), asked.low() + turn) : asked;
}

std::vector<double> places_along(curve const& c, QEBinterval const& asked, int least) {
    // A curve through given points leaves a surface between them, first to one side, then to the other.
    constexpr int a_span = 4;
    QEBinterval const range = c.periodic() || is_ellipse(&c) ? own_part(c, asked) : asked;
    return divided(range.low(), stretch_ends(c, range.low(), range.high()), a_span, range.length() / least);
}

QEBinterval usable_range(curve const& c, QEBinterval const& asked, QEBbox const& box) {
    QEBinterval const own = own_part(c, asked);
    return is_straight(&c) ? common_part(own, inside(static_cast<straight const&>(c), box)) : own;
}

bool overlap(QEBbox const& a, QEBbox const& b) {
    if (a.is_empty() || b.is_empty()) return false;
    QEBposition const al = a.low(), ah = a.high(), bl = b.low(), bh = b.high();
    for (int k = 0; k < 3; ++k)
        if (al[k] > bh[k] || ah[k] < bl[k]) return false;
    return true;
}

} // namespace detail
