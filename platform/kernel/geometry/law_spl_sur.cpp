// Surfaces that laws describe.

#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/numbers.h"

namespace {
using law_use = detail::use_of<law const>;

law const& wanted(law const* followed) {
    if (!followed) sys_error(qebtolm_api_errmod.message_code(0));
    return *followed;
}

QEBvector value_of(law const& of, QEBpar_pos const& uv) {
    double const x[] = {uv.u, uv.v};
    double y[3] = {};
    of.evaluate(x, y);
    return {y[0], y[1], y[2]};
}
} // namespace

// The use that `deriv` hands out is taken over as it is, while the caller's law gets one use more.
// The braces run from left to right, so the null check in `wanted` comes before the second
// `deriv`.
law_spl_sur::law_spl_sur(law* followed, QEBinterval const& u, QEBinterval const& v, double tol, int, void*)
    : definition_kind(nullptr, tol),
      m_law(law_use::another(followed)), m_first{law_use(wanted(followed).deriv(0)), law_use(followed->deriv(1))},
      m_u(u), m_v(v) {}
law_spl_sur::law_spl_sur(law_spl_sur const& like, QEBpar_box const& over)
    : m_law(like.m_law), m_first{like.m_first[0], like.m_first[1]}, m_u(over.u_range()), m_v(over.v_range()),
      m_placed(like.m_placed) {}

spl_sur* law_spl_sur::over(surface const& s) {
    QEBpar_box const range = s.param_range();
    // The law works on a copy of the surface, so the result does not depend on `s` afterwards.
    // Both locals give their use back on return; the uses kept further in hold the law and its
    // data.
    detail::use_of const data(new surface_law_data(s, range.u_range(), range.v_range()));
    detail::use_of const points(new surface_law(data.get()));
    return new law_spl_sur(points.get(), range.u_range(), range.v_range(), QEBresfit);
}

void law_spl_sur::eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const {
    // The law knows nothing of moves: its point and slopes are worked out in its own place first,
    // then put through `m_placed`.
    p = (QEBposition() + value_of(*m_law, uv)) * m_placed;
    for (int i = 0; d1 && i < 2; ++i) {
        QEBvector const slope =
            m_first[i] ? value_of(*m_first[i], uv)
                       : first_by_differences([this](QEBpar_pos const& at) { return value_of(*m_law, at); }, uv, i);
        d1[i] = slope * m_placed;
    }
    if (d2) second_by_differences(uv, d2, quadrant);
}

QEBpar_box law_spl_sur::range(optional_ref<QEBbox const>) const { return {m_u, m_v}; }
QEBpar_vec law_spl_sur::periods() const {
    surface const* const on = m_law->isa(surface_law::id()) ? static_cast<surface_law const&>(*m_law).on() : nullptr;
    if (!on) return {};
    // A period holds while the range spans it: with a period of 6, the range 0 to 6 keeps 6 and
    // the range 0 to 3 gives 0.0.
    auto const kept = [](double period, QEBinterval const& range) {
        return range.is_finite() && detail::same_number(range.length(), period) ? period : 0.0;
    };
    return {kept(on->param_period_u(), m_u), kept(on->param_period_v(), m_v)};
}

spl_sur* law_spl_sur::part(QEBpar_box const& over) const { return new law_spl_sur(*this, over); }

void law_spl_sur::transform(QEBtransf const& t) {
    // Moves are gathered here because the laws may be shared with parts, which must stay where
    // they are.
    m_placed *= t;
    transform_present(t);
}
