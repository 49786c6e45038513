#pragma once

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/store.h"

#pragma GCC visibility push(default)

namespace detail {
// The limits that a caller put on one parameter direction of a curve or surface.
//
// The shape behind them stays whole, so they can be moved or taken off at any time. A periodic direction may be
// limited to any range of up to a period, also across its seam; a whole period only moves the seam.
class limits {
public:
    bool        set() const;
    QEBinterval range(QEBinterval const& whole) const;      // the limits, or the whole range without any
    double      period(double whole) const;                 // 0.0 once a part of a period is cut off
    bool        put(QEBinterval const& wanted, QEBinterval const& whole, double period);  // false: a miss, nothing done
    void        open_at(double t, double period);           // one whole turn from t on, no longer periodic
    void        clear();
    void        negate();
    void        store(field_sink&) const;
    void        load(field_source&);
private:
    QEBinterval m_range = QEBinterval(0.0, 0.0, QEBinterval::unset);
    bool        m_periodic = false;                         // the limits only say where the seam is
};

// Of all parameters a period apart the one nearest the guess, else the one inside the range.
double home_copy(double t, QEBinterval const& range, double period, optional_ref<double const> guess = NULL_REF);

QEBinterval const& everywhere();                            // no bounds
QEBinterval finite_part(QEBinterval const&);                // boundless sides cut at 10000 from the origin
}

#pragma GCC visibility pop
