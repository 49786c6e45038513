// Surfaces at a distance from another one.

#include <algorithm>
#include <cmath>

#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/numbers.h"

namespace {
// A mirror turns the angle round the axis of a cone, sphere or torus. The offset keeps its parameters, and whoever
// reads its base reckons with the same ones, so the base is made to keep them too.
std::unique_ptr<surface> moved_with_parameters(surface const& base, QEBtransf const& t) {
    std::unique_ptr<surface> moved(base.copy_surf(t));
    if (!t.mirrors()) return moved;
    if (is_cone(&base)) { // the other way round about the opposite axis
        auto& turned = static_cast<cone&>(*moved);
        turned.base.normal = -turned.base.normal;
        turned.sine = 0.0 - turned.sine;
        turned.u_reversed = !turned.u_reversed;
        if (base.subsetted()) turned.limit(base.param_range());
    } else if (is_sphere(&base) || is_torus(&base)) { // no such surface runs that way: a law does
        auto const formula = std::make_unique<spline>(law_spl_sur::over(base));
        if (base.left_handed()) formula->negate();
        moved.reset(formula->copy_surf(t));
    }
    return moved;
}
} // namespace

off_spl_sur::off_spl_sur(optional_ref<surface const> base, double distance, optional_ref<QEBpar_box const> range, int,
                         int, int, int)
    : m_distance(distance) {
    if (!base) return;
    std::unique_ptr<surface> copy(base->copy_surf());
    if (range) copy->limit(*range);
    m_base = std::move(copy);
}

surface const* off_spl_sur::base() const { return m_base.get(); }
double off_spl_sur::distance() const { return m_distance; }
bool off_spl_sur::starts_reversed() const { return m_base && m_base->left_handed(); }

// A point's distances to parallel surfaces differ by the offset: it has one foot on both.
bool off_spl_sur::near_foot(QEBposition const& p, QEBpar_pos& uv) const {
    if (!m_base) return false;
    uv = m_base->param(p);
    return true;
}

void off_spl_sur::eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const {
    if (!m_base) sys_error(qebtolm_splsur_errmod.message_code(10));
    QEBvector first[2], second[3];
    m_base->eval(uv, p, first, d1 ? second : nullptr, quadrant);
    QEBunit_vector const normal = m_base->unit_normal(uv);
    p = p + m_distance * normal;
    if (d2) second_by_differences(uv, d2, quadrant);
    if (!d1) return;

    QEBvector const across = first[0] * first[1];
    double const size = across.len();
    QEBvector turn[2]; // of the base's normal
    if (size > QEBresnor * (first[0].len_sq() + first[1].len_sq())) {
        QEBvector const change[] = {second[0] * first[1] + first[0] * second[1],
                                    second[1] * first[1] + first[0] * second[2]};
        double const sense = dot(across, normal) < 0.0 ? -1.0 : 1.0;
        for (int i = 0; i < 2; ++i)
            turn[i] = sense / size * (change[i] - across * (dot(across, change[i]) / (size * size)));
    } else {
        // On a pole the normal is known only as what it runs out to, so its turn is measured. Along the pole that takes
        // both sides, also at a seam: else the two ends differ, and the offset does not close.
        QEBpar_box const range = m_base->param_range();
        auto const change = [](QEBinterval const& over, auto const& normal_at) {
            return (normal_at(over.high()) - normal_at(over.low())) * (1.0 / over.length());
        };
        turn[0] = change(detail::beside(uv.u, range.u_range(), m_base->param_period_u()), [&](double u) {
            return m_base->unit_normal(QEBpar_pos{u, uv.v});
        });
        turn[1] = change(detail::beside(uv.v, range.v_range(), m_base->param_period_v()), [&](double v) {
            return m_base->unit_normal(QEBpar_pos{uv.u, v});
        });
    }
    d1[0] = first[0] + m_distance * turn[0];
    d1[1] = first[1] + m_distance * turn[1];
}

QEBpar_box off_spl_sur::range(optional_ref<QEBbox const> within) const {
    return m_base ? m_base->param_range(within) : QEBpar_box();
}
QEBpar_vec off_spl_sur::periods() const {
    if (!m_base) return {};
    return {m_base->param_period_u(), m_base->param_period_v()};
}

spl_sur* off_spl_sur::part(QEBpar_box const& over) const {
    std::unique_ptr<surface> const base(m_base ? m_base->subset(over) : nullptr);
    return base ? new off_spl_sur(*base, m_distance) : nullptr;
}

void off_spl_sur::transform(QEBtransf const& t) {
    if (m_base) m_base = moved_with_parameters(*m_base, t);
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
