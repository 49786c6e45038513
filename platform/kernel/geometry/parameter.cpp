#include "platform/kernel/geometry/parameter.h"

#include <cmath>

double QEBpar_vec::len_sq() const { return du * du + dv * dv; }
double QEBpar_vec::len() const { return std::sqrt(len_sq()); }
QEBpar_vec operator-(QEBpar_pos const& a, QEBpar_pos const& b) { return {a.u - b.u, a.v - b.v}; }
QEBpar_pos operator+(QEBpar_pos const& p, QEBpar_vec const& d) { return {p.u + d.du, p.v + d.dv}; }
double dot(QEBpar_vec const& a, QEBpar_vec const& b) { return a.du * b.du + a.dv * b.dv; }

QEBpar_box::QEBpar_box() = default;
QEBpar_box::QEBpar_box(QEBinterval const& u, QEBinterval const& v) : m_u(u), m_v(v) {}
QEBpar_box::QEBpar_box(QEBpar_pos const& low, QEBpar_pos const& high) : m_u(low.u, high.u), m_v(low.v, high.v) {}
QEBpar_box::QEBpar_box(QEBpar_pos const& p) : QEBpar_box(p, p) {}

QEBinterval QEBpar_box::u_range() const { return m_u; }
QEBinterval QEBpar_box::v_range() const { return m_v; }
QEBpar_pos QEBpar_box::low() const { return {m_u.low(), m_v.low()}; }
QEBpar_pos QEBpar_box::mid() const { return {m_u.mid_pt(), m_v.mid_pt()}; }
QEBpar_pos QEBpar_box::high() const { return {m_u.high(), m_v.high()}; }
bool QEBpar_box::is_empty() const { return m_u.is_empty() || m_v.is_empty(); }

bool QEBpar_box::operator>>(QEBpar_box const& inner) const {
    return inner.is_empty() || (m_u >> inner.m_u && m_v >> inner.m_v);
}
bool QEBpar_box::operator>>(QEBpar_pos const& p) const { return m_u >> p.u && m_v >> p.v; }

QEBpar_box& QEBpar_box::operator|=(QEBpar_box const& other) {
    if (other.is_empty()) return *this;
    if (is_empty()) return *this = other;
    m_u |= other.m_u;
    m_v |= other.m_v;
    return *this;
}
QEBpar_box& QEBpar_box::operator|=(QEBpar_pos const& p) { return *this |= QEBpar_box(p); }
QEBpar_box QEBpar_box::operator|(QEBpar_box const& other) const { return QEBpar_box(*this) |= other; }

QEBpar_transf::QEBpar_transf(int identity_, double u_scale_, double v_scale_, double u_offset_, double v_offset_)
    : identity(identity_), u_scale(u_scale_), v_scale(v_scale_), u_offset(u_offset_), v_offset(v_offset_) {}
QEBpar_transf::QEBpar_transf(QEBpar_vec const& shift)
    : QEBpar_transf(shift.du == 0.0 && shift.dv == 0.0, 1.0, 1.0, shift.du, shift.dv) {}

QEBpar_pos operator*(QEBpar_pos const& p, QEBpar_transf const& t) {
    if (t.identity) return p;
    return {t.u_scale * p.u + t.u_offset, t.v_scale * p.v + t.v_offset};
}
