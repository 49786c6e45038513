// Surfaces that a profile leaves on a path along which it may turn, twist and grow.

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/runtime/entry_check.h"

namespace {
using law_use = detail::use_of<law const>;

// Gives all inputs of the law the same v and returns all its outputs. Both arrays have at least
// one element, so callers may read the first without a check.
std::vector<double> value_of(law const& of, double v) {
    std::vector<double> const x(std::max(1, of.take_dim()), v);
    std::vector<double> y(std::max(1, of.return_dim()));
    of.evaluate(x.data(), y.data());
    return y;
}

double twist_at(law_use const& twist, double v) { return twist ? value_of(*twist, v)[0] : 0.0; }

// No law means factors of 1, and a law with fewer than three outputs scales evenly by its first:
// an output of 2 gives 2, 2, 2.
QEBvector scale_at(law_use const& scale, double v) {
    if (!scale) return {1.0, 1.0, 1.0};
    std::vector<double> const factors = value_of(*scale, v);
    return factors.size() < 3 ? QEBvector(factors[0], factors[0], factors[0])
                              : QEBvector(factors[0], factors[1], factors[2]);
}

// Indices into m_laws. Both constructors fill the array in this order, and sweep_law takes rail as
// the lowest and scale as the highest index.
enum { rail, twist, scale };
} // namespace

// The unnamed arguments are accepted and not used. is_plain reads m_laws, so the laws have to be
// initialised before m_plain.
sweep_spl_sur::sweep_spl_sur(curve const& profile, curve const& path, law* rail_law, law* twist_law, law* scale_law,
                             QEBinterval const& u, QEBinterval const& v, int, law*, law*,
                             optional_ref<QEBunit_vector const>, int, optional_ref<QEBunit_vector const>,
                             optional_ref<QEBunit_vector const>)
    : definition_kind(profile, path, u, v), m_laws{law_use::another(rail_law), law_use::another(twist_law),
                                                   law_use::another(scale_law)},
      m_plain(is_plain()) {}
// Makes a piece from new lines with the laws and frame of an existing sweep. m_plain can be copied
// because it depends on the laws alone.
sweep_spl_sur::sweep_spl_sur(lines const& of, sweep_spl_sur const& like)
    : definition_kind(*of.profile, *of.path), m_laws{like.m_laws[rail], like.m_laws[twist], like.m_laws[scale]},
      m_plain(like.m_plain), m_frame(like.m_frame) {}

law const* sweep_spl_sur::sweep_law(int i) const { return i < rail || i > scale ? nullptr : m_laws[i].get(); }

// A sweep is plain if the laws neither turn nor scale, and then sum_spl_sur can do the work. The
// factors must be exactly 1, as the tolerance is 0; a law that varies counts as not plain without
// being sampled.
bool sweep_spl_sur::is_plain() const {
    bool const straight_on = !m_laws[twist] || (m_laws[twist]->constant() && twist_at(m_laws[twist], 0.0) == 0.0);
    bool const one_size = !m_laws[scale] || (m_laws[scale]->constant() &&
                                             same_vector(scale_at(m_laws[scale], 0.0), {1.0, 1.0, 1.0}, 0.0));
    return straight_on && one_size;
}

// Recognises a straight path with a constant, nonzero twist. Otherwise it returns 0 before any of
// the outputs is set.
int sweep_spl_sur::helix(spline const& s, optional_ref<QEBposition> root, optional_ref<QEBunit_vector> axis,
                         optional_ref<double> radius, optional_ref<double> pitch, optional_ref<int> right_handed) {
    TOLMExceptionCheck("sweep_spl_sur::helix");
    auto const* const sweep = dynamic_cast<sweep_spl_sur const*>(&s.def());
    if (!sweep || !is_straight(&sweep->path())) return 0;
    law_use const& turning = sweep->m_laws[twist];
    double const turn = turning && turning->constant() ? twist_at(turning, 0.0) : 0.0;
    if (turn == 0.0) return 0;

    QEBvector const way = sweep->sweep_vector();
    QEBunit_vector const along = normalise(way);
    QEBposition const start = sweep->path().eval_position(sweep->path().param_range().low());
    curve const& profile = sweep->profile_at_start();
    // The middle of the profile's box stands for the profile, and the radius is its distance from
    // the axis once the part along the axis is taken off.
    QEBvector const out = profile.bound(profile.param_range()).mid() - start;
    root.set(start);
    axis.set(along);
    radius.set(detail::without_part_along(out, along).len());
    // A full turn takes full_turn / |turn| in v, as point turns by twist times v. With a way of
    // length 3 and a twist of pi the pitch is 3 * 2 = 6.
    pitch.set(way.len() * detail::full_turn / std::fabs(turn));
    // A positive twist is right-handed unless the frame mirrors, which reverses the sense of
    // turning.
    right_handed.set((turn > 0.0) != sweep->m_frame.mirrors());
    return 1;
}

// Takes the profile's offset from the start of the path, turns it about the path's direction at v,
// scales it and adds it to the path's point. Turning comes before scaling, and with unequal
// factors the other order would give another shape.
QEBposition sweep_spl_sur::point(QEBpar_pos const& uv) const {
    double const low = path().param_range().low();
    QEBposition on_path;
    QEBvector ahead;
    path().eval(uv.v, on_path, ahead);

    // The laws turn and scale in the space in which they were given.
    QEBtransf const back = m_frame.inverse();
    QEBunit_vector const axis = normalise(ahead * back);
    QEBvector out = (profile_at_start().eval_position(uv.u) - path().eval_position(low)) * back;
    // The angle is measured from the start of the path, so the profile is unturned there: a twist
    // of 0.5 with low 1 and v 5 turns by 2 radians.
    out = out * rotation_transf(twist_at(m_laws[twist], uv.v) * (uv.v - low), QEBposition(), axis);
    QEBvector const factors = scale_at(m_laws[scale], uv.v);
    return on_path + QEBvector(out.x * factors.x, out.y * factors.y, out.z * factors.z) * m_frame;
}

// Plain sweeps have their derivatives from the sum surface; for the others they are differences of
// point, and so approximate.
void sweep_spl_sur::eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const {
    if (plain()) return sum_spl_sur::eval(uv, p, d1, d2, quadrant);
    p = point(uv);
    for (int i = 0; d1 && i < 2; ++i)
        d1[i] = first_by_differences([this](QEBpar_pos const& at) { return point(at) - QEBposition(); }, uv, i);
    if (d2) second_by_differences(uv, d2, quadrant);
}

// m_frame has to follow the lines, because point uses its inverse to return to the space of the
// laws. Without this step a moved sweep would twist and scale about the wrong directions.
void sweep_spl_sur::transform(QEBtransf const& t) {
    sum_spl_sur::transform(t);
    m_frame *= t;
}

// The sum surface's foot takes no account of turning or scaling, so with such laws this returns
// false and leaves uv as it was.
bool sweep_spl_sur::near_foot(QEBposition const& p, QEBpar_pos& uv) const {
    return plain() && sum_spl_sur::near_foot(p, uv);
}

// With laws at work the piece keeps the whole path in v, so it can be longer than asked for.
// Starting a path at 2 instead of 0 under a twist of 0.5 would lose 1 radian. The caller owns the
// result, which is null if either line is missing.
spl_sur* sweep_spl_sur::part(QEBpar_box const& over) const {
    // Laws turn and scale from the start of the path on, so that stays.
    lines const found = lines_over(plain() ? over : QEBpar_box(over.u_range(), path().param_range()));
    return found.profile && found.path ? new sweep_spl_sur(found, *this) : nullptr;
}

curve* sweep_spl_sur::u_line(double v) const { return plain() ? sum_spl_sur::u_line(v) : spl_sur::u_line(v); }
curve* sweep_spl_sur::v_line(double u) const { return plain() ? sum_spl_sur::v_line(u) : spl_sur::v_line(u); }
