#pragma once

#include <cmath>

#include "platform/kernel/geometry/interval.h"

#pragma GCC visibility push(default)

// Parameters of curves, and points, steps and boxes in the parameter plane of a surface.

using QEBparameter = double;
struct QEBpar_vec {
    double du = 0.0, dv = 0.0;
    double len() const;
    double len_sq() const;
};
struct QEBpar_dir : QEBpar_vec { };                    // of unit length
struct QEBpar_pos { double u = 0.0, v = 0.0; };
QEBpar_vec operator-(QEBpar_pos const&, QEBpar_pos const&);
QEBpar_pos operator+(QEBpar_pos const&, QEBpar_vec const&);
double     dot(QEBpar_vec const&, QEBpar_vec const&);

// A rectangle of the parameter plane. An empty one adds nothing to a union and lies inside every other.
class QEBpar_box {
public:
    QEBpar_box();                                      // empty
    QEBpar_box(QEBinterval const& u, QEBinterval const& v);
    QEBpar_box(QEBpar_pos const& low, QEBpar_pos const& high);
    explicit QEBpar_box(QEBpar_pos const&);            // one point
    QEBinterval u_range() const;
    QEBinterval v_range() const;
    QEBpar_pos  low() const;
    QEBpar_pos  mid() const;
    QEBpar_pos  high() const;
    bool is_empty() const;
    bool operator>>(QEBpar_box const& inner) const;    // left contains right
    bool operator>>(QEBpar_pos const&) const;
    QEBpar_box& operator|=(QEBpar_box const&);
    QEBpar_box& operator|=(QEBpar_pos const&);
    QEBpar_box  operator|(QEBpar_box const&) const;
private:
    QEBinterval m_u, m_v;
};

// A set identity flag means "no change", whatever the numbers say: whoever sets a number clears it.
struct QEBpar_transf {                                 // u' = u_scale * u + u_offset, v likewise
    int    identity = 1;
    double u_scale = 1.0, v_scale = 1.0, u_offset = 0.0, v_offset = 0.0;
    QEBpar_transf() = default;
    QEBpar_transf(int identity, double u_scale, double v_scale, double u_offset, double v_offset);
    explicit QEBpar_transf(QEBpar_vec const& shift);   // sets the flag itself
};
QEBpar_pos operator*(QEBpar_pos const&, QEBpar_transf const&);

inline double QEBpar_vec::len_sq() const { return du * du + dv * dv; }
inline double QEBpar_vec::len() const    { return std::sqrt(len_sq()); }
inline QEBpar_vec operator-(QEBpar_pos const& a, QEBpar_pos const& b) { return {a.u - b.u, a.v - b.v}; }
inline QEBpar_pos operator+(QEBpar_pos const& p, QEBpar_vec const& d) { return {p.u + d.du, p.v + d.dv}; }
inline double     dot(QEBpar_vec const& a, QEBpar_vec const& b)       { return a.du * b.du + a.dv * b.dv; }

inline QEBpar_box::QEBpar_box() = default;
inline QEBpar_box::QEBpar_box(QEBinterval const& u, QEBinterval const& v) : m_u(u), m_v(v) {}
inline QEBpar_box::QEBpar_box(QEBpar_pos const& low, QEBpar_pos const& high) : m_u(low.u, high.u), m_v(low.v, high.v) {}
inline QEBpar_box::QEBpar_box(QEBpar_pos const& p) : QEBpar_box(p, p) {}

inline QEBinterval QEBpar_box::u_range() const  { return m_u; }
inline QEBinterval QEBpar_box::v_range() const  { return m_v; }
inline QEBpar_pos  QEBpar_box::low() const      { return {m_u.low(), m_v.low()}; }
inline QEBpar_pos  QEBpar_box::mid() const      { return {m_u.mid_pt(), m_v.mid_pt()}; }
inline QEBpar_pos  QEBpar_box::high() const     { return {m_u.high(), m_v.high()}; }
inline bool        QEBpar_box::is_empty() const { return m_u.is_empty() || m_v.is_empty(); }
inline bool        QEBpar_box::operator>>(QEBpar_pos const& p) const { return m_u >> p.u && m_v >> p.v; }

#pragma GCC visibility pop
