#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/kernel/runtime/numbers.h"

#pragma GCC visibility push(default)

// A range of a parameter, with one end, both or none.
//
// Ends are kept exactly as given, whatever the kind. Comparisons take the ends in and forgive `QEBresnor` (relative
// for ends above 1), because ranges of edges come from point inversion and meet ranges of curves. What searches ask all the
// time is inline.
class QEBinterval {
public:
    enum kind { unset = 0, bounded = 1, low_only = 2, high_only = 3, boundless = 4 };
    QEBinterval();                                     // bounded, low 1.0, high 0.0: the empty interval
    QEBinterval(double low, double high, int type = bounded);
    int    type() const;
    double low() const;
    double high() const;
    bool   is_finite() const;                          // type 1
    bool   is_empty() const;                           // type 1 with low above high
    double length() const;                             // negative for an empty one, else infinite without an end
    double mid_pt() const;
    double interpolate(double fraction) const;         // exact at 0 and 1
    QEBinterval& negate();                             // in place, and returns itself
    QEBinterval  operator-() const;                    // [a, b] -> [-b, -a], types 2 and 3 swap
    bool operator>>(double t) const;                   // contains t
    bool operator>>(QEBinterval const& inner) const;   // left encloses right
    bool operator==(QEBinterval const&) const;
    QEBinterval& operator|=(QEBinterval const&);       // union; an empty one adds nothing
private:
    double m_low, m_high;
    int    m_type;
};

namespace detail {
bool        has_low(QEBinterval const&);               // bounded below, above
bool        has_high(QEBinterval const&);
QEBinterval common_part(QEBinterval const&, QEBinterval const&);      // empty when they miss each other
inline double slack(double end) { return QEBresnor * std::max(1.0, std::fabs(end)); }
}

inline QEBinterval::QEBinterval() : QEBinterval(1.0, 0.0) {}
inline QEBinterval::QEBinterval(double low, double high, int type) : m_low(low), m_high(high), m_type(type) {}

inline int    QEBinterval::type() const      { return m_type; }
inline double QEBinterval::low() const       { return m_low; }
inline double QEBinterval::high() const      { return m_high; }
inline bool   QEBinterval::is_finite() const { return m_type == bounded; }
inline bool   QEBinterval::is_empty() const  { return m_type == bounded && m_low > m_high; }
inline double QEBinterval::length() const    { return is_finite() ? m_high - m_low : std::numeric_limits<double>::infinity(); }
inline double QEBinterval::mid_pt() const    { return interpolate(0.5); }
inline double QEBinterval::interpolate(double fraction) const { return std::lerp(m_low, m_high, fraction); }

inline bool detail::has_low(QEBinterval const& i)  { return i.type() == QEBinterval::bounded || i.type() == QEBinterval::low_only; }
inline bool detail::has_high(QEBinterval const& i) { return i.type() == QEBinterval::bounded || i.type() == QEBinterval::high_only; }

inline bool QEBinterval::operator>>(double t) const
{
    return !is_empty() && (!detail::has_low(*this) || t >= m_low - detail::slack(m_low)) &&
           (!detail::has_high(*this) || t <= m_high + detail::slack(m_high));
}

#pragma GCC visibility pop
