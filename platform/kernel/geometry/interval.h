#pragma once

#pragma GCC visibility push(default)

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
    double length() const;
    double mid_pt() const;
    double interpolate(double fraction) const;         // exact at 0 and 1
    QEBinterval& negate();                             // in place, and returns itself
    QEBinterval  operator-() const;                    // [a, b] -> [-b, -a], types 2 and 3 swap
    bool operator>>(double t) const;                   // contains t
    bool operator>>(QEBinterval const& inner) const;   // left encloses right
    bool operator==(QEBinterval const&) const;
    QEBinterval& operator|=(QEBinterval const&);       // union; an empty one adds nothing
};

#pragma GCC visibility pop
