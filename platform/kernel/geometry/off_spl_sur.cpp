#include <algorithm>
#include <cmath>

#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/numbers.h"

off_spl_sur::off_spl_sur(optional_ref<surface const> base, double distance, optional_ref<QEBpar_box const> range, int,
                         int, int, int)
    : m_distance(distance) {
    if (!base) return;
    std::unique_ptr<surface> copy(base->copy_surf());
    if (range) copy->limit(*range);
    m_base = std::move(copy);
    m_range = m_base->param_range();
}

surface const* off_spl_sur::base() const { return m_base.get(); }
double off_spl_sur::distance() const { return m_distance; }
int off_spl_sur::id() { return 5; }
int off_spl_sur::type() const { return id(); }
spl_sur* off_spl_sur::copy() const { return new off_spl_sur(*this); }
bool off_spl_sur::starts_reversed() const { return m_base && m_base->left_handed(); }

QEBpar_pos off_spl_sur::on_base(QEBpar_pos const& uv) const { return {m_u_sense * uv.u, m_v_sense * uv.v}; }

// A point's distances to parallel surfaces differ by the offset: it has one foot on both.
bool off_spl_sur::near_foot(QEBposition const& p, QEBpar_pos& uv) const {
    if (!m_base) return false;
    uv = on_base(m_base->param(p));
    return true;
}

void off_spl_sur::eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const {
    if (!m_base) sys_error(qebtolm_splsur_errmod.message_code(10));
    QEBpar_pos const at = on_base(uv);
    QEBvector first[2], second[3];
    m_base->eval(at, p, first, d1 ? second : nullptr, quadrant);
    p = p + m_distance * m_base->unit_normal(at);
    if (d2) second_by_differences(uv, d2, quadrant);
    if (!d1) return;

    QEBvector const across = first[0] * first[1];
    double const size = across.len();
    QEBvector turn[2]; // of the base's normal
    if (size > QEBresnor * (first[0].len_sq() + first[1].len_sq())) {
        QEBvector const change[] = {second[0] * first[1] + first[0] * second[1],
                                    second[1] * first[1] + first[0] * second[2]};
        double const sense = m_base->left_handed() ? -1.0 : 1.0;
        for (int i = 0; i < 2; ++i)
            turn[i] = sense / size * (change[i] - across * (dot(across, change[i]) / (size * size)));
    } else {
        // On a pole the normal is known only as what it runs out to, so its turn is measured towards the inside.
        QEBpar_box const range = m_base->param_range();
        QEBinterval const u = detail::finite_part(range.u_range()), v = detail::finite_part(range.v_range());
        double const du = (at.u > u.mid_pt() ? -1e-5 : 1e-5) * u.length(),
                     dv = (at.v > v.mid_pt() ? -1e-5 : 1e-5) * v.length();
        QEBunit_vector const here = m_base->unit_normal(at);
        turn[0] = (m_base->unit_normal(QEBpar_pos{at.u + du, at.v}) - here) * (1.0 / du);
        turn[1] = (m_base->unit_normal(QEBpar_pos{at.u, at.v + dv}) - here) * (1.0 / dv);
    }
    d1[0] = m_u_sense * (first[0] + m_distance * turn[0]);
    d1[1] = m_v_sense * (first[1] + m_distance * turn[1]);
}

QEBpar_box off_spl_sur::range(optional_ref<QEBbox const> within) const {
    if (!within || !m_base) return m_range;
    // Only straight directions are boundless, and no mirror turns those.
    QEBpar_box const beside = m_base->param_range(within);
    return {m_range.u_range().is_finite() ? m_range.u_range() : beside.u_range(),
            m_range.v_range().is_finite() ? m_range.v_range() : beside.v_range()};
}
QEBpar_vec off_spl_sur::periods() const {
    if (!m_base) return {};
    return {m_base->param_period_u(), m_base->param_period_v()};
}

void off_spl_sur::transform(QEBtransf const& t) {
    if (m_base) {
        m_base.reset(m_base->copy_surf(t));
        if (t.mirrors()) {
            if (is_torus(m_base.get())) m_u_sense = -m_u_sense;
            if (is_cone(m_base.get()) || is_sphere(m_base.get())) m_v_sense = -m_v_sense;
        }
    }
    m_distance *= t.factor();
    transform_present(t);
}

void off_spl_sur::add_discontinuities() {
    if (!m_base) return;
    for (int order = 1; order <= 3; ++order) {
        int count = 0;
        double const* found = m_base->discontinuities_u(count, order);
        for (int i = 0; i < count; ++i) u_disc.add(found[i], order);
        found = m_base->discontinuities_v(count, order);
        for (int i = 0; i < count; ++i) v_disc.add(found[i], order);
    }
}
