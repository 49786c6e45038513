/*
 * Keeps a caller's limits on one parameter direction as a range and a flag, apart from the whole
 * range, which is passed in when needed. `put` decides both, `range` and `period` read them, and
 * an unset range stands for no limits. The free functions choose among parameters a period apart
 * and give boundless ranges finite ends.
 */
#include "platform/kernel/geometry/limits.h"

#include <algorithm>
#include <cmath>

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/numbers.h"

namespace detail {
bool limits::set() const { return m_range.type() != QEBinterval::unset; }
QEBinterval limits::range(QEBinterval const& whole) const { return set() ? m_range : whole; }
double limits::period(double whole) const { return !set() || m_periodic ? whole : 0.0; }

bool limits::put(QEBinterval const& wanted, QEBinterval const& whole, double period) {
    if (wanted.type() == QEBinterval::boundless || wanted.type() == QEBinterval::unset) {
        clear();
        return true;
    }
    // A periodic direction is not clipped to the whole range, since its limits may run across the
    // seam.
    QEBinterval kept = common_part(wanted, period > 0.0 ? everywhere() : whole);
    if (kept.is_empty()) return false;
    bool turns = false;
    if (period > 0.0) {
        // With period 6, limits 1 to 9 become 1 to 7 and stay periodic, 1 to 4 are kept and end
        // the periodicity, and a lone high end 5 gives -1 to 5.
        double const low = has_low(kept) ? kept.low() : kept.high() - period;
        turns = !kept.is_finite() || kept.length() >= period - QEBresnor * std::max(1.0, period);
        if (turns && !(kept.is_finite() && kept.length() <= period)) kept = QEBinterval(low, low + period);
    }
    m_range = kept;
    m_periodic = turns;
    return true;
}

void limits::open_at(double t, double period) {
    m_range = QEBinterval(t, t + period);
    m_periodic = false;
}

void limits::clear() { *this = limits(); }
void limits::negate() { m_range.negate(); }

void limits::store(field_sink& sink) const {
    sink.put(m_range.type());
    sink.put(m_range.low());
    sink.put(m_range.high());
    sink.put(m_periodic ? 1 : 0);
}

void limits::load(field_source& source) {
    int const type = source.get_int();
    double const low = source.get_double();
    double const high = source.get_double();
    // Checked before any member changes, so a bad record leaves the limits as they were.
    if (type < QEBinterval::unset || type > QEBinterval::boundless || !std::isfinite(low) || !std::isfinite(high))
        sys_error(qebtolm_api_errmod.message_code(0));
    m_range = QEBinterval(low, high, type);
    m_periodic = source.get_int() != 0;
}

double home_copy(double t, QEBinterval const& range, double period, optional_ref<double const> guess) {
    if (!(period > 0.0) || !std::isfinite(t)) return t;
    if (guess) return t + period * std::round((*guess - t) / period);
    if (!has_low(range)) return t;
    // With range 0 to 2 and period 6, 5.5 lies 3.5 above the high end but its copy -0.5 just 0.5
    // below the low end, so -0.5 is returned.
    double home = t - period * std::floor((t - range.low()) / period);
    // Just below the seam is the seam: a start point that was read a hair too low still has the low parameter.
    if (range.low() + period - home <= QEBresnor * std::max(1.0, period)) home = range.low();
    // Beside limits that leave a part of the turn out: the copy that lies nearer to them.
    if (has_high(range) && home > range.high() && range.low() - (home - period) < home - range.high()) home -= period;
    return home;
}

QEBinterval const& everywhere() {
    static QEBinterval const all(0.0, 0.0, QEBinterval::boundless);
    return all;
}

QEBinterval finite_part(QEBinterval const& range) {
    constexpr double far = 10000.0;
    if (range.is_finite()) return range;
    // An open side reaches at least 10000 beyond the given end: from 5 upwards gives 5 to 10005,
    // from -20000 upwards gives -20000 to 10000.
    double const low = has_low(range) ? range.low() : has_high(range) ? std::min(-far, range.high() - far) : -far;
    double const high = has_high(range) ? range.high() : has_low(range) ? std::max(far, range.low() + far) : far;
    return {low, high};
}
} // namespace detail
