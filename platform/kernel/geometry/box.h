#pragma once

#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/transform.h"

#pragma GCC visibility push(default)

// A box along the axes, possibly boundless or empty. An empty one adds nothing to a union.
//
// Containment takes the faces in and forgives `QEBresabs`: an edge's box must hold the edge's own vertices.
class QEBbox {
public:
    QEBbox();                                          // empty
    QEBbox(QEBposition const& p);
    QEBbox(QEBposition const& low, QEBposition const& high);
    QEBbox(QEBinterval const& x, QEBinterval const& y, QEBinterval const& z);
    QEBposition low() const;
    QEBposition mid() const;
    QEBposition high() const;
    QEBinterval x_range() const;
    QEBinterval y_range() const;
    QEBinterval z_range() const;
    bool   is_empty() const;
    double diagonal() const;                           // its length
    bool operator>>(QEBposition const&) const;         // contains
    bool operator>>(QEBbox const& inner) const;
    QEBbox& operator|=(QEBbox const&);
    QEBbox  operator|(QEBbox const&) const;
    QEBbox& operator*=(double);                        // scales the coordinates, so the middle moves
    QEBbox& operator+=(QEBvector const&);              // moves it
private:
    QEBposition m_low, m_high;
};
QEBbox enlarge_box(QEBbox const&, double by);          // every side moves out by this distance
QEBbox operator*(QEBbox const&, QEBtransf const&);

#pragma GCC visibility pop
