#include "platform/kernel/geometry/interval.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/kernel/runtime/numbers.h"

namespace {
double slack(double end) { return QEBresnor * std::max(1.0, std::fabs(end)); }

QEBinterval interval_of(bool low_end, double low, bool high_end, double high) {
    int const type = low_end ? (high_end ? QEBinterval::bounded : QEBinterval::low_only)
                             : (high_end ? QEBinterval::high_only : QEBinterval::boundless);
    return {low_end ? low : 0.0, high_end ? high : 0.0, type};
}
} // namespace

namespace detail {
bool has_low(QEBinterval const& i) { return i.type() == QEBinterval::bounded || i.type() == QEBinterval::low_only; }
bool has_high(QEBinterval const& i) { return i.type() == QEBinterval::bounded || i.type() == QEBinterval::high_only; }

QEBinterval common_part(QEBinterval const& a, QEBinterval const& b) {
    if (a.is_empty() || b.is_empty()) return {};
    double const low = !has_low(a) ? b.low() : !has_low(b) ? a.low() : std::max(a.low(), b.low());
    double const high = !has_high(a) ? b.high() : !has_high(b) ? a.high() : std::min(a.high(), b.high());
    QEBinterval const common = interval_of(has_low(a) || has_low(b), low, has_high(a) || has_high(b), high);
    return common.is_empty() ? QEBinterval() : common;
}
} // namespace detail

QEBinterval::QEBinterval() : QEBinterval(1.0, 0.0) {}
QEBinterval::QEBinterval(double low, double high, int type) : m_low(low), m_high(high), m_type(type) {}

int QEBinterval::type() const { return m_type; }
double QEBinterval::low() const { return m_low; }
double QEBinterval::high() const { return m_high; }
bool QEBinterval::is_finite() const { return m_type == bounded; }
bool QEBinterval::is_empty() const { return m_type == bounded && m_low > m_high; }

double QEBinterval::length() const { return is_finite() ? m_high - m_low : std::numeric_limits<double>::infinity(); }

double QEBinterval::mid_pt() const { return interpolate(0.5); }
double QEBinterval::interpolate(double fraction) const { return std::lerp(m_low, m_high, fraction); }

QEBinterval& QEBinterval::negate() { return *this = -*this; }

QEBinterval QEBinterval::operator-() const {
    int const type = m_type == low_only ? high_only : m_type == high_only ? low_only : m_type;
    return {0.0 - m_high, 0.0 - m_low, type}; // 0 - x, so that 0 does not become -0
}

bool QEBinterval::operator>>(double t) const {
    if (is_empty()) return false;
    return (!detail::has_low(*this) || t >= m_low - slack(m_low)) &&
           (!detail::has_high(*this) || t <= m_high + slack(m_high));
}

bool QEBinterval::operator>>(QEBinterval const& inner) const {
    if (inner.is_empty()) return true;
    if (is_empty()) return false;
    bool const below = !detail::has_low(*this) || (detail::has_low(inner) && inner.m_low >= m_low - slack(m_low));
    bool const above = !detail::has_high(*this) || (detail::has_high(inner) && inner.m_high <= m_high + slack(m_high));
    return below && above;
}

bool QEBinterval::operator==(QEBinterval const& other) const { return *this >> other && other >> *this; }

QEBinterval& QEBinterval::operator|=(QEBinterval const& other) {
    if (other.is_empty()) return *this;
    if (is_empty()) return *this = other;
    return *this = interval_of(detail::has_low(*this) && detail::has_low(other), std::min(m_low, other.m_low),
                               detail::has_high(*this) && detail::has_high(other), std::max(m_high, other.m_high));
}
