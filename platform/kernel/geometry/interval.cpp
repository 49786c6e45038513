/*
 * Combines, reverses and compares parameter ranges whose ends may be missing. The type decides
 * which stored ends count, so each operation settles the type before it trusts a number.
 */
#include "platform/kernel/geometry/interval.h"

namespace {
QEBinterval interval_of(bool low_end, double low, bool high_end, double high) {
    int const type = low_end ? (high_end ? QEBinterval::bounded : QEBinterval::low_only)
                             : (high_end ? QEBinterval::high_only : QEBinterval::boundless);
    // A missing end is stored as 0, whatever number was passed for it.
    return {low_end ? low : 0.0, high_end ? high : 0.0, type};
}
} // namespace

namespace detail {
QEBinterval common_part(QEBinterval const& a, QEBinterval const& b) {
    if (a.is_empty() || b.is_empty()) return {};
    // If neither range has a low end, this picks a meaningless number, which `interval_of` then
    // drops.
    double const low = !has_low(a) ? b.low() : !has_low(b) ? a.low() : std::max(a.low(), b.low());
    double const high = !has_high(a) ? b.high() : !has_high(b) ? a.high() : std::min(a.high(), b.high());
    QEBinterval const common = interval_of(has_low(a) || has_low(b), low, has_high(a) || has_high(b), high);
    // [0, 1] and [2, 3] give low 2 above high 1, replaced by the standard empty interval. Ranges
    // that touch keep one point, as no slack is applied here.
    return common.is_empty() ? QEBinterval() : common;
}
} // namespace detail

QEBinterval& QEBinterval::negate() { return *this = -*this; }

QEBinterval QEBinterval::operator-() const {
    int const type = m_type == low_only ? high_only : m_type == high_only ? low_only : m_type;
    return {0.0 - m_high, 0.0 - m_low, type}; // 0 - x, so that 0 does not become -0
}

bool QEBinterval::operator>>(QEBinterval const& inner) const {
    if (inner.is_empty()) return true;
    if (is_empty()) return false;
    // An inner range open below cannot fit into one that has a low end.
    bool const below =
        !detail::has_low(*this) || (detail::has_low(inner) && inner.m_low >= m_low - detail::slack(m_low));
    bool const above =
        !detail::has_high(*this) || (detail::has_high(inner) && inner.m_high <= m_high + detail::slack(m_high));
    return below && above;
}

// Equality is within slack, so it does not carry over a chain of nearly equal ranges.
bool QEBinterval::operator==(QEBinterval const& other) const { return *this >> other && other >> *this; }

QEBinterval& QEBinterval::operator|=(QEBinterval const& other) {
    if (other.is_empty()) return *this;
    if (is_empty()) return *this = other;
    // The result spans any gap: [0, 1] with [3, 4] becomes [0, 4]. An end survives only if both
    // ranges have it.
    return *this = interval_of(detail::has_low(*this) && detail::has_low(other), std::min(m_low, other.m_low),
                               detail::has_high(*this) && detail::has_high(other), std::max(m_high, other.m_high));
}
