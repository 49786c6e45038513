/*
 * Builds the public services of a curve on a few virtual ones: evaluate gives points and
 * derivatives, nearest a foot, arc a length, and whole_range and whole_period the extent without
 * limits. Limits stand beside the shape in m_limits and come in when a range is asked for, so
 * param first searches the whole curve and only then moves the answer into the limited range. Feet
 * go from nearest through param to point_perp and on to test_point_tol. The fallback nearest and
 * arc work by numbers through evaluate alone, so a kind with a closed formula overrides them.
 */
#include "platform/kernel/geometry/curve.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "platform/kernel/bspline/feet.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/numbers.h"

namespace {
// The function refers to the curve and holds no copy, so it may be used only while the curve
// lives; both callers pass it straight into a search or an integration.
detail::curve_eval evaluator(curve const& c) {
    return [&c](double t, QEBposition& p, QEBvector& d1, QEBvector& d2) { c.eval(t, p, d1, d2); };
}

// The tolerance grows with the parameter but never falls below QEBresnor: at t = 1000 it is 1000 *
// QEBresnor, at t = 0.01 still QEBresnor.
double slack(double t) { return QEBresnor * std::max(1.0, std::fabs(t)); }
} // namespace

curve::~curve() = default;

bool curve::undefined() const { return false; }

// The caller owns the result. The copy sits in a unique_ptr until the end, so it is freed if the
// transform raises.
curve* curve::copy_curve(optional_ref<QEBtransf const> t, bool reversed) const {
    std::unique_ptr<curve> copy(clone());
    if (t) *copy *= *t;
    if (reversed) copy->negate();
    return copy.release();
}

QEBposition curve::eval_position(double t, int, int) const {
    QEBposition p;
    evaluate(t, p);
    return p;
}

QEBvector curve::eval_deriv(double t) const {
    QEBvector d1;
    QEBvector* derivs[] = {&d1};
    evaluate(t, NULL_REF, derivs, 1);
    return d1;
}

// With d2 but no d1 two derivatives are asked for and the first entry is null, so an evaluate has
// to pass over null entries.
void curve::eval(double t, QEBposition& p, optional_ref<QEBvector> d1, optional_ref<QEBvector> d2) const {
    QEBvector* derivs[] = {d1.get(), d2.get()};
    evaluate(t, p, derivs, d2 ? 2 : d1 ? 1 : 0);
}

// The box matters only for a range without an end. For a straight line the foot's parameter is
// linear in the point, so its extremes over a box lie at corners, and the feet of the eight
// corners enclose all others. A ray from 0 whose corner feet run from -3 to 5 gives [0, 5].
QEBinterval curve::param_range(optional_ref<QEBbox const> within) const {
    QEBinterval const range = m_limits.range(whole_range());
    if (!within || within->is_empty() || range.is_finite()) return range;
    QEBinterval beside;
    for (int corner = 0; corner < 8; ++corner) {
        QEBposition const low = within->low(), high = within->high();
        double const t =
            nearest({corner & 1 ? high.x : low.x, corner & 2 ? high.y : low.y, corner & 4 ? high.z : low.z}, NULL_REF);
        if (!std::isfinite(t)) return range; // a boundless box cuts nothing
        beside |= QEBinterval(t, t);
    }
    // The max keeps the interval in order when the whole box lies before the end: a ray from 0
    // with corner feet from -7 to -2 gives [0, 0].
    if (detail::has_low(range)) return {range.low(), std::max(range.low(), beside.high())};
    if (detail::has_high(range)) return {std::min(range.high(), beside.low()), range.high()};
    return beside;
}

double curve::param_period() const { return m_limits.period(whole_period()); }
bool curve::periodic() const { return param_period() > 0.0; }

bool curve::closed() const {
    if (periodic()) return true;
    QEBinterval const range = param_range();
    return range.is_finite() && !range.is_empty() &&
           eval_position(range.low()).distance_to_point(eval_position(range.high())) <= QEBresabs;
}

void curve::limit(QEBinterval const& range) { m_limits.put(range, whole_range(), whole_period()); }
void curve::unlimit() { m_limits.clear(); }

// A periodic curve takes the wanted range as it is, since that may run over the seam; any other is
// first cut to its present range. A piece no longer than the tolerance gives null. The caller owns
// the piece, and this curve stays as it was.
curve* curve::subset(QEBinterval const& wanted) const {
    TOLMExceptionCheck("curve::subset");
    QEBinterval const part = periodic() ? wanted : detail::common_part(wanted, param_range());
    if (part.length() <= slack(part.low())) return nullptr;
    std::unique_ptr<curve> piece(clone());
    piece->limit(part);
    return piece.release();
}

// This curve keeps the part after t, and the caller gets the part before it. A periodic curve
// becomes two whole turns instead: with a period of 6 and a cut at 2, the copy is opened at -4 and
// this one at 2. The position is not read here.
curve* curve::split(double t, optional_ref<QEBposition const>) {
    TOLMExceptionCheck("curve::split");
    std::unique_ptr<curve> before(clone());
    if (double const period = param_period(); period > 0.0) {
        before->m_limits.open_at(t - period, period);
        m_limits.open_at(t, period);
        return before.release();
    }
    QEBinterval const range = param_range();
    // A cut at an end or beyond it would leave a piece without length, so it gives null before
    // either curve is changed. A side without an end passes its test for every t.
    bool const above_low = !detail::has_low(range) || t > range.low() + slack(range.low());
    bool const below_high = !detail::has_high(range) || t < range.high() - slack(range.high());
    if (!above_low || !below_high) return nullptr;
    // The 0.0 is no bound, as the interval ends on one side only. Thus a line without ends falls
    // into two rays that meet at t.
    before->limit(detail::common_part(range, QEBinterval(0.0, t, QEBinterval::high_only)));
    limit(detail::common_part(range, QEBinterval(t, 0.0, QEBinterval::low_only)));
    return before.release();
}

// The foot is evaluated from the final parameter, so foot, tangent and actual belong to the same
// place on the curve.
void curve::point_perp(QEBposition const& p, QEBposition& foot, optional_ref<QEBunit_vector> tangent,
                       optional_ref<QEBparameter const> guess, optional_ref<QEBparameter> actual, int) const {
    double const t = param(p, guess);
    foot = eval_position(t);
    if (tangent) *tangent = normalise(eval_deriv(t));
    actual.set(t);
}

// nearest may answer with any copy of a periodic parameter; home_copy brings it to the range. The
// cheap test for an end comes first, because closed() may evaluate two points. On a closed curve
// over [0, 1] that is not periodic, a foot at 1 becomes 0 without a guess and stays 1 with a guess
// of 0.9; a guess of 0.5 is a tie and gives 0.
double curve::param(QEBposition const& p, optional_ref<QEBparameter const> guess) const {
    QEBinterval const range = param_range();
    double const t = detail::home_copy(nearest(p, guess), range, whole_period(), guess);
    bool const at_end = std::fabs(t - range.low()) <= slack(t) || std::fabs(t - range.high()) <= slack(t);
    if (!at_end || whole_period() > 0.0 || !closed()) return t;
    // Where a closed curve meets itself both ends are the answer: the guess chooses, else the low one.
    return guess && std::fabs(*guess - range.high()) < std::fabs(*guess - range.low()) ? range.high() : range.low();
}

bool curve::test_point_tol(QEBposition const& p, double tol, optional_ref<QEBparameter const> guess,
                           optional_ref<QEBparameter> actual) const {
    QEBposition foot;
    point_perp(p, foot, NULL_REF, guess, actual);
    return p.distance_to_point(foot) <= (tol > 0.0 ? tol : QEBresabs);
}

double curve::length(double t0, double t1, int) const { return arc(std::min(t0, t1), std::max(t0, t1)); }

double const* curve::discontinuities(int& count, int) const {
    count = 0;
    return nullptr;
}
void curve::update_discontinuities() const {}

bool curve::reversed() const { return false; }
void curve::unshare() {}

QEBinterval curve::whole_range() const { return detail::everywhere(); }
double curve::whole_period() const { return 0.0; }

// The search gets 33 evenly spaced starts, both ends included: over [0, 8] they lie 0.25 apart. A
// boundless range is first cut to a finite part, since it could not be divided.
double curve::nearest(QEBposition const& p, optional_ref<double const> guess) const {
    QEBinterval const range = detail::finite_part(whole_range());
    std::vector<double> starts;
    for (int i = 0; i <= 32; ++i) starts.push_back(range.interpolate(i / 32.0));
    return detail::nearest_on_curve(evaluator(*this), range, whole_period(), starts, p, guess);
}

// Each order comes as an ascending list of its own, so the joined list has to be sorted again. An
// order without breaks may give a null pointer, which with a count of 0 adds nothing.
double curve::arc(double low, double high) const {
    std::vector<double> breaks;
    for (int order = 1; order <= 3; ++order) {
        int count = 0;
        double const* const found = discontinuities(count, order);
        breaks.insert(breaks.end(), found, found + count);
    }
    std::sort(breaks.begin(), breaks.end());
    return detail::arc_length(evaluator(*this), breaks, low, high);
}

bool is_straight(curve const* c) { return c && c->type() == 1; }
bool is_ellipse(curve const* c) { return c && c->type() == 2; }
bool is_intcurve(curve const* c) { return c && c->type() == 11; }
