// Surfaces that a profile leaves when it turns round an axis.

#include <cmath>

#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadrants.h"
#include "platform/kernel/runtime/numbers.h"

namespace {
QEBinterval const& whole_turn() {
    static QEBinterval const turn(0.0, detail::full_turn);
    return turn;
}

// Splits v into the part along the axis, which stays, and the part beside it, which turns; `axis *
// beside` is that part a quarter turn further on. The axis must have length 1. About z by a
// quarter turn, (1,0,5) becomes (0,1,5).
QEBvector turned(QEBvector const& v, QEBunit_vector const& axis, double angle) {
    QEBvector const along = dot(v, axis) * axis, beside = v - along;
    return along + std::cos(angle) * beside + std::sin(angle) * (axis * beside);
}
} // namespace

rot_spl_sur::rot_spl_sur(curve const& profile, QEBposition const& root, QEBunit_vector const& axis,
                         optional_ref<QEBinterval const> u, optional_ref<QEBinterval const> v)
    : m_root(root), m_axis(axis) {
    // The surface keeps its own copy, limited before it is stored as const, so later changes to
    // the caller's curve do not reach it.
    std::unique_ptr<curve> copy(profile.copy_curve());
    if (u) copy->limit(*u);
    m_profile = std::move(copy);
    if (v) m_angle.put(*v, whole_turn(), detail::full_turn);
}

// Evaluates the profile at u, with no more derivatives than are needed, and turns the results by
// v. Only the u side of the quadrant matters, since turning is smooth in v.
void rot_spl_sur::eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const {
    QEBposition on_profile;
    QEBvector along, bend;
    QEBvector* const derivs[] = {&along, &bend};
    m_profile->evaluate(uv.u, on_profile, const_cast<QEBvector**>(derivs),
                        d2   ? 2
                        : d1 ? 1
                             : 0,
                        detail::side_in_u(quadrant));
    QEBvector const spoke = turned(on_profile - m_root, m_axis, uv.v);
    p = m_root + spoke;
    if (d1) {
        d1[0] = turned(along, m_axis, uv.v);
        d1[1] = m_axis * spoke;
    }
    if (d2) {
        d2[0] = turned(bend, m_axis, uv.v);
        d2[1] = m_axis * turned(along, m_axis, uv.v);
        // Crossing with the axis twice leaves the negated part of the spoke beside it. With axis z
        // and spoke (2,0,5), the v derivative is (0,2,0) and this is (-2,0,0).
        d2[2] = m_axis * (m_axis * spoke);
    }
}

QEBpar_box rot_spl_sur::range(optional_ref<QEBbox const>) const {
    return {m_profile->param_range(), m_angle.range(whole_turn())};
}
QEBpar_vec rot_spl_sur::periods() const { return {m_profile->param_period(), m_angle.period(detail::full_turn)}; }

curve* rot_spl_sur::u_line(double v) const {
    // At angle 0 a plain copy avoids the rounding of a rotation.
    return v == 0.0 ? m_profile->copy_curve() : m_profile->copy_curve(rotation_transf(v, m_root, m_axis));
}

curve* rot_spl_sur::v_line(double u) const {
    QEBvector const spoke = m_profile->eval_position(u) - m_root;
    QEBvector const along = dot(spoke, m_axis) * m_axis;
    // The major axis runs from the axis of turning to the profile point, so the ellipse starts on
    // the profile and its parameter is v.
    auto circle = std::make_unique<ellipse>(m_root + along, m_axis, spoke - along, 1.0);
    if (m_angle.set()) circle->limit(m_angle.range(whole_turn()));
    return circle.release();
}

bool rot_spl_sur::near_foot(QEBposition const& p, QEBpar_pos& uv) const {
    // Turned into one half plane, profile and point keep their heights and distances from the axis.
    auto const lay_flat = [this](QEBposition& at, QEBvector& d1, QEBvector& d2) {
        QEBvector const from_root = at - m_root, spoke = detail::without_part_along(from_root, m_axis);
        QEBvector const step = detail::without_part_along(d1, m_axis), bend = detail::without_part_along(d2, m_axis);
        // Derivative of the distance from the axis. On the axis the quotient would be 0 / 0, so
        // the speed away from it is taken instead.
        double const out = spoke.len(), slope = out > 0.0 ? dot(spoke, step) / out : step.len();
        // Second derivative of the same distance: at distance 3, with a step of length 1 across
        // the spoke and no bend, it is (1 + 0 - 0) / 3.
        double const change = out > 0.0 ? (step.len_sq() + dot(spoke, bend) - slope * slope) / out : 0.0;
        // The inputs are overwritten only now that everything needed from their old values has
        // been computed.
        at = QEBposition(dot(from_root, m_axis), out, 0.0);
        d1 = QEBvector(dot(d1, m_axis), slope, 0.0);
        d2 = QEBvector(dot(d2, m_axis), change, 0.0);
    };
    uv.u = flat_foot(*m_profile, lay_flat, p);
    QEBvector const from = detail::without_part_along(m_profile->eval_position(uv.u) - m_root, m_axis);
    QEBvector const to = detail::without_part_along(p - m_root, m_axis);
    QEBinterval const angles = m_angle.range(whole_turn());
    // Signed angle round the axis from the profile's foot to the point. `atan2` gives -pi to pi
    // while a whole turn is counted from 0, so -pi/2 has to become 3pi/2.
    uv.v = detail::home_copy(std::atan2(dot(m_axis, from * to), dot(from, to)), angles, detail::full_turn);
    return angles >> uv.v; // beside a part of a turn another place may be nearer
}

spl_sur* rot_spl_sur::part(QEBpar_box const& over) const {
    std::unique_ptr<curve> const profile = stretch_of(*m_profile, over.u_range());
    if (!profile) return nullptr;
    auto piece = std::make_unique<rot_spl_sur>(*profile, m_root, m_axis);
    piece->m_angle = m_angle;
    // A box that spans a whole turn leaves the copied angle alone, so a surface with no limit in v
    // gives a piece with none.
    if (over.v_range().length() < detail::full_turn - QEBresnor)
        piece->m_angle.put(over.v_range(), whole_turn(), detail::full_turn);
    return piece.release();
}

void rot_spl_sur::transform(QEBtransf const& t) {
    // Replaces the profile with a transformed copy instead of changing it, as the pointer may be
    // shared.
    m_profile.reset(m_profile->copy_curve(t));
    m_root = m_root * t;
    // A mirror reverses the sense of rotation, and the reversed axis restores it: each point keeps
    // its v.
    m_axis = t.mirrors() ? -(m_axis * t) : m_axis * t; // so the angle goes on the same way as before
    transform_present(t);
}

void rot_spl_sur::add_discontinuities() {
    for (int order = 1; order <= 3; ++order) {
        int count = 0;
        double const* const found = m_profile->discontinuities(count, order);
        // Breaks of the profile become breaks in u; turning adds none in v.
        for (int i = 0; i < count; ++i) u_disc.add(found[i], order);
    }
}
