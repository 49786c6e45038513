/*
 * Box containment and union in the parameter plane, with empty boxes settled before the ranges are
 * compared or joined, and the scaling and shifting of points.
 */
#include "platform/kernel/geometry/parameter.h"

bool QEBpar_box::operator>>(QEBpar_box const& inner) const {
    return inner.is_empty() || (m_u >> inner.m_u && m_v >> inner.m_v);
}

QEBpar_box& QEBpar_box::operator|=(QEBpar_box const& other) {
    // A box with one empty range is empty as a whole; joined range by range, its other range would
    // still widen this box.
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
    // The flag wins over the numbers, so a scale set beside a set flag has no effect.
    if (t.identity) return p;
    return {t.u_scale * p.u + t.u_offset, t.v_scale * p.v + t.v_offset};
}
