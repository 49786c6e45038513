#pragma once

#pragma GCC visibility push(default)

// A range of a parameter, with one end, both or none.
//
// Ends are kept exactly as given, whatever the kind. Comparisons take the ends in and forgive `QEBresnor` (relative
// for ends above 1), because ranges of edges come from point inversion and meet ranges of curves.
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
}

#pragma GCC visibility pop
