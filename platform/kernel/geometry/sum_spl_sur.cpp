// Surfaces that a profile leaves when it moves along a path without turning.

#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadrants.h"

namespace {
// Limits a copy, so the curve of the caller keeps its range.
std::shared_ptr<curve const> limited(curve const& c, QEBinterval const& range) {
    std::unique_ptr<curve> copy(c.copy_curve());
    copy->limit(range);
    return copy;
}

// Parameters are passed on unchanged, since u of the surface is the profile's own parameter and v
// that of the path.
void add_breaks(curve const& c, discontinuity_info& to) {
    for (int order = 1; order <= 3; ++order) {
        int count = 0;
        double const* const found = c.discontinuities(count, order);
        for (int i = 0; i < count; ++i) to.add(found[i], order);
    }
}

// Shifts are measured from this point, so at the low end of the path the surface is the profile
// where it lies.
QEBposition start_of(curve const& path) { return path.eval_position(path.param_range().low()); }
} // namespace

sum_spl_sur::sum_spl_sur(curve const& profile, curve const& path, QEBinterval const& u, QEBinterval const& v)
    : m_profile(limited(profile, u)), m_path(limited(path, v)) {}
sum_spl_sur::sum_spl_sur(curve const& profile, curve const& path)
    : m_profile(profile.copy_curve()), m_path(path.copy_curve()) {}
// Shares the curves with the other surface instead of copying them, which works because they are
// replaced and never changed in place. The cache of moved profiles starts empty.
sum_spl_sur::sum_spl_sur(sum_spl_sur const& other)
    : definition_kind(other), m_profile(other.m_profile), m_path(other.m_path) {}

curve const& sum_spl_sur::path() const { return *m_path; }
curve const& sum_spl_sur::profile_at_start() const { return *m_profile; }
int sum_spl_sur::path_kind() const { return m_path->type(); }

// Makes the profile at v once and keeps it, so the pointer stays the property of this surface. It
// lasts until transform empties the cache or the surface goes.
curve const* sum_spl_sur::profile(double v) const {
    std::lock_guard const guard(m_handing_out);
    std::unique_ptr<curve>& moved = m_moved[v];
    if (!moved) moved.reset(u_line(v));
    return moved.get();
}

QEBvector sum_spl_sur::sweep_vector() const { return m_path->eval_deriv(m_path->param_range().low()); }

// The point is profile(u) + path(v) - start of the path. With the profile at (1,0,0) and a path
// from (0,0,5) that has come to (0,0,8), it is (1,0,3).
void sum_spl_sur::eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const {
    int const orders = d2 ? 2 : d1 ? 1 : 0;
    QEBvector across[2], onwards[2];
    QEBvector* to_across[] = {&across[0], &across[1]};
    QEBvector* to_onwards[] = {&onwards[0], &onwards[1]};
    QEBposition on_path;
    m_profile->evaluate(uv.u, p, to_across, orders, detail::side_in_u(quadrant));
    m_path->evaluate(uv.v, on_path, to_onwards, orders, detail::side_in_v(quadrant));
    p = p + (on_path - start_of(*m_path));
    if (d1) {
        d1[0] = across[0];
        d1[1] = onwards[0];
    }
    if (d2) {
        d2[0] = across[1];
        // The mixed derivative is zero, as u and v stand in separate terms of the sum.
        d2[1] = QEBvector();
        d2[2] = onwards[1];
    }
}

QEBpar_box sum_spl_sur::range(optional_ref<QEBbox const>) const {
    return {m_profile->param_range(), m_path->param_range()};
}
QEBpar_vec sum_spl_sur::periods() const { return {m_profile->param_period(), m_path->param_period()}; }

curve* sum_spl_sur::u_line(double v) const {
    QEBvector const way = m_path->eval_position(v) - start_of(*m_path);
    return way.is_zero(0.0) ? m_profile->copy_curve() : m_profile->copy_curve(translate_transf(way));
}
// Here the path is moved, so that its start lies on the profile at u. The caller owns the new
// curve.
curve* sum_spl_sur::v_line(double u) const {
    return m_path->copy_curve(translate_transf(m_profile->eval_position(u) - start_of(*m_path)));
}

bool sum_spl_sur::near_foot(QEBposition const& p, QEBpar_pos& uv) const {
    // Only along a straight path does the search for a point come down to one curve. False does
    // not mean that uv was left alone.
    if (!is_straight(m_path.get())) return false;
    QEBvector const way = m_path->eval_deriv(0.0);
    if (way.is_zero(0.0)) return false;
    QEBunit_vector const along = normalise(way);
    // Seen along the path the surface is its profile.
    auto const lay_flat = [&](QEBposition& at, QEBvector& d1, QEBvector& d2) {
        // Drops the part along the path: with the path along z, (3,4,7) becomes (3,4,0).
        at = at - dot(at - QEBposition(), along) * along;
        d1 = detail::without_part_along(d1, along);
        d2 = detail::without_part_along(d2, along);
    };
    uv.u = flat_foot(*m_profile, lay_flat, p);
    // Solves for v on the line path(0) + v * way. With way (0,0,2) and a path starting at v = 1, a
    // point 6 above the profile gives up = 6 + 2 = 8 and v = 8 * 2 / 4 = 4.
    QEBvector const up = p - m_profile->eval_position(uv.u) + (start_of(*m_path) - m_path->eval_position(0.0));
    uv.v = dot(up, way) / way.len_sq();
    return m_path->param_range() >> uv.v; // beyond the ends another place may be nearer
}

sum_spl_sur::lines sum_spl_sur::lines_over(QEBpar_box const& over) const {
    // Either stretch may be null. With both, the profile must follow the new start: if a path from
    // height 0 is cut to begin at height 3, the profile rises by 3, or the part would lie too low.
    lines found{stretch_of(*m_profile, over.u_range()), stretch_of(*m_path, over.v_range())};
    // The path starts elsewhere, and the profile with it.
    if (found.profile && found.path) *found.profile *= translate_transf(start_of(*found.path) - start_of(*m_path));
    return found;
}

spl_sur* sum_spl_sur::part(QEBpar_box const& over) const {
    lines const found = lines_over(over);
    return found.profile && found.path ? new sum_spl_sur(*found.profile, *found.path) : nullptr;
}

void sum_spl_sur::transform(QEBtransf const& t) {
    // New curves are made because copies of this surface may share the old ones.
    m_profile.reset(m_profile->copy_curve(t));
    m_path.reset(m_path->copy_curve(t));
    // The moved profiles lie in the old place, so they have to go; pointers that profile() gave
    // out end here.
    m_moved.clear();
    transform_present(t);
}

void sum_spl_sur::add_discontinuities() {
    add_breaks(*m_profile, u_disc);
    add_breaks(*m_path, v_disc);
}
