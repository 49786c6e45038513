/*
 * Represents a free-form surface by a counted definition, a sense flag and limits. Evaluation goes
 * straight to the definition. Exact definitions answer closure, poles and cutting from their
 * B-spline, the others from their formula or from sampled points. Copies share one definition, so
 * a change of shape either unshares it first or puts a new definition in its place. Calls that
 * cannot do without a definition raise through live(), while sur(), subset() and the parameter
 * lines return null.
 */
#include "platform/kernel/geometry/spline.h"

#include <cmath>
#include <utility>

#include "platform/kernel/bspline/feet.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/numbers.h"

namespace {
using definition = detail::use_of<spl_sur>;

[[noreturn]] void raise() { sys_error(qebtolm_api_errmod.message_code(0)); }

bool same_knots(detail::knot_line const& a, detail::knot_line const& b) {
    if (a.degree != b.degree || a.knots.size() != b.knots.size()) return false;
    for (std::size_t i = 0; i < a.knots.size(); ++i)
        if (!detail::same_number(a.knots[i], b.knots[i])) return false;
    return true;
}

bool same_net(bs3_surf_def const* a, bs3_surf_def const* b) {
    bs_surface_data const* const one = a ? a->get_sur() : nullptr;
    bs_surface_data const* const other = b ? b->get_sur() : nullptr;
    if (!one || !other) return one == other;
    if (!same_knots(one->u, other->u) || !same_knots(one->v, other->v)) return false;
    // Equal degrees and knot counts fix the number of poles, so the bounds of one serve for both.
    for (int i = 0; i < one->nu(); ++i)
        for (int j = 0; j < one->nv(); ++j)
            if (!detail::same_point(one->point(i, j), other->point(i, j)) ||
                !detail::same_number(one->weight(i, j), other->weight(i, j)))
                return false;
    return true;
}

// Whether a border line (all of it at `border`, running with the other parameter) is one point.
bool one_point(surface const& s, double border, QEBinterval const& along, bool border_is_u) {
    QEBinterval const range = detail::finite_part(along);
    auto const at = [&](double fraction) {
        double const other = range.interpolate(fraction);
        return s.eval_position(border_is_u ? QEBpar_pos{border, other} : QEBpar_pos{other, border});
    };
    QEBposition const first = at(0.0);
    // The ends of a closed line coincide too, so the inner samples are what tells it from a pole:
    // on a circle the point at 0.5 lies a diameter away from the one at 0.0.
    for (double const fraction : {0.31, 0.5, 0.77, 1.0})
        if (first.distance_to_point(at(fraction)) > detail::pole_size()) return false;
    return true;
}
} // namespace

spline::spline() = default;
spline::spline(spl_sur* definition) : m_reversed(definition && definition->starts_reversed()), m_def(definition) {}
spline::spline(bs3_surf_def* shape) {
    std::unique_ptr<bs3_surf_def> taken(shape);
    // A null shape leaves the spline undefined instead of wrapping nothing in an exact definition.
    if (taken) m_def = definition(new exact_spl_sur(taken.release()));
}

spline& spline::operator=(surface const& other) {
    if (!is_spline(&other)) raise();
    return *this = static_cast<spline const&>(other);
}
spline spline::operator-() const {
    spline turned(*this);
    turned.negate();
    return turned;
}

spl_sur& spline::live() const {
    if (!m_def) raise();
    return *m_def;
}

bool spline::undefined() const { return !m_def; }
spl_sur const& spline::def() const { return live(); }
bool spline::reversed() const { return m_reversed; }
double spline::fitol() const { return m_def ? m_def->fitol() : 0.0; }

bs3_surf_def* spline::sur(double fit) const {
    TOLMExceptionCheck("spline::sur");
    // For a procedural definition, asking for a tighter fit than the present one replaces its
    // B-spline, which ends the life of pointers handed out before.
    return m_def ? m_def->sur(fit) : nullptr;
}

void spline::set_sur(bs3_surf_def* shape, double fit) {
    bool const own = m_def && shape == m_def->present(); // handed back after an edit in place
    // A shape that is the definition's own is still owned there, and holding it here as well would
    // free it twice. A foreign one is held at once, so an exception on the way frees it.
    std::unique_ptr<bs3_surf_def> taken(own ? nullptr : shape);
    TOLMExceptionCheck("spline::set_sur");
    if (!m_def) {
        m_def = definition(new exact_spl_sur(taken.release(), fit < 0.0 ? 0.0 : fit));
        return;
    }
    unshare();
    // present() is read again because unshare() may have put a copy in place with a B-spline of
    // its own; the pointer passed in would then belong to the old definition.
    m_def->set_sur(own ? m_def->present() : taken.release(), fit);
}

void spline::reparam_u(double low, double high) {
    TOLMExceptionCheck("spline::reparam_u");
    reparam(low, high, true);
}
void spline::reparam_v(double low, double high) {
    TOLMExceptionCheck("spline::reparam_v");
    reparam(low, high, false);
}

void spline::reparam(double low, double high, bool along_u) {
    if (!m_def || !std::isfinite(low) || !std::isfinite(high) || !(low < high)) return;
    // become_exact() installs a fresh definition that has no sharers, so only an exact one needs
    // unsharing before its net is edited in place.
    m_def->exact() ? unshare() : become_exact();
    bs3_surf_def* const shape = m_def->present();
    detail::limits& limits = along_u ? m_limits_u : m_limits_v;
    QEBinterval const whole = along_u ? whole_range().u_range() : whole_range().v_range();
    QEBinterval const now = detail::finite_part(limits.range(whole));
    // The range in use is sent to low..high, and the rest of the net follows on the same line.
    // With a whole range 0..10 limited to 2..4 and a wanted 0..1, the scale is 0.5 and the net
    // then runs from -1 to 4. The top end returns `high` itself, which rounding could otherwise
    // miss.
    auto const mapped = [&](double t) {
        if (t == now.high()) return high;
        return low + (t - now.low()) * ((high - low) / now.length());
    };
    (along_u ? bs3_surface_reparam_u : bs3_surface_reparam_v)(mapped(whole.low()), mapped(whole.high()), shape);
    // The old limits are values of the old parameter and would now cut out a different part.
    if (limits.set()) along_u ? limit_u(QEBinterval(low, high)) : limit_v(QEBinterval(low, high));
    m_def->find_discontinuities(true);
}

surface* spline::subset(QEBpar_box const& wanted) const {
    TOLMExceptionCheck("spline::subset");
    if (!m_def) return nullptr;
    if (!m_def->exact()) {
        // The piece keeps following the formula; keep_own_part() then swaps in a smaller
        // definition where the kind offers one.
        std::unique_ptr<surface> piece(surface::subset(wanted));
        if (piece) static_cast<spline&>(*piece).keep_own_part();
        return piece.release();
    }
    QEBpar_box const range = param_range();
    // A periodic direction is not clipped, so that a part may run across the seam: on a period
    // 0..10, clipping 8..12 would leave just 8..10.
    QEBpar_box const part(periodic_u() ? wanted.u_range() : detail::common_part(wanted.u_range(), range.u_range()),
                          periodic_v() ? wanted.v_range() : detail::common_part(wanted.v_range(), range.v_range()));
    std::unique_ptr<bs3_surf_def> cut(part.is_empty() ? nullptr : bs3_surface_subset(m_def->present(), part));
    if (!cut) return nullptr;
    auto piece = std::make_unique<spline>(*this);
    // The range of the cut net already is the piece. set_sur() unshares before it replaces the
    // net, so this spline's definition stays whole.
    piece->unlimit();
    piece->set_sur(cut.release());
    return piece.release();
}

void spline::eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const {
    live().eval(uv, p, d1, d2, quadrant);
}

QEBunit_vector spline::unit_normal(QEBpar_pos const& uv) const {
    QEBposition p;
    QEBvector first[2], second[3];
    eval(uv, p, first);
    auto const flat = [&] { return (first[0] * first[1]).len() <= QEBresmch * first[0].len() * first[1].len(); };

    QEBpar_box const range = param_range();
    QEBinterval const u = detail::finite_part(range.u_range()), v = detail::finite_part(range.v_range());
    // Signs that lead towards the middle of the range, so that a step from a border stays inside
    // it.
    double const into_u = uv.u > u.mid_pt() ? -1.0 : 1.0, into_v = uv.v > v.mid_pt() ? -1.0 : 1.0;
    bool const u_stands = first[0].len() * u.length() <= 1e-3 * QEBresabs;
    bool const v_stands = first[1].len() * v.length() <= 1e-3 * QEBresabs;
    // If Su vanishes at the upper v border, into_v is -1, and a short step inside makes Su about
    // -Suv times the step. The length drops out in normalise(), so -second[1] can stand in for Su.
    if (u_stands != v_stands) {
        // On a pole one derivative vanishes. On the way inside it grows along the mixed one.
        eval(uv, p, first, second);
        (u_stands ? first[0] : first[1]) = (u_stands ? into_v : into_u) * second[1];
    }
    // Derivatives that both vanish or run parallel give no direction, so the normal is taken a
    // ten-thousandth of the range further in: at u = 10 on 0..10 that is u = 9.999.
    if ((u_stands && v_stands) || flat())
        eval({uv.u + 1e-4 * into_u * u.length(), uv.v + 1e-4 * into_v * v.length()}, p, first);
    QEBunit_vector const across = normalise(first[0] * first[1]);
    return m_reversed ? -across : across;
}

bool spline::closed_u() const {
    // The net can only answer for its whole range, so a limited spline, like a procedural one, is
    // left to the base class. Without a definition the answer is false.
    if (!m_def || !m_def->exact() || m_limits_u.set()) return m_def && surface::closed_u();
    return bs3_surface_closed_u(m_def->present());
}
bool spline::closed_v() const {
    if (!m_def || !m_def->exact() || m_limits_v.set()) return m_def && surface::closed_v();
    return bs3_surface_closed_v(m_def->present());
}

bool spline::singular_at_u(double u) const {
    if (!m_def) return false;
    // An exact net carries a code for its poles. For a formula the border line is sampled instead,
    // which does not need the approximation.
    if (m_def->exact()) return detail::on_pole(bs3_surface_poles_u(m_def->present()), whole_range().u_range(), u);
    return one_point(*this, u, whole_range().v_range(), true);
}
bool spline::singular_at_v(double v) const {
    if (!m_def) return false;
    if (m_def->exact()) return detail::on_pole(bs3_surface_poles_v(m_def->present()), whole_range().v_range(), v);
    return one_point(*this, v, whole_range().u_range(), false);
}

double const* spline::discontinuities_u(int& count, int order) const {
    live().find_discontinuities();
    return m_def->u_disc.of_order(count, order);
}
double const* spline::discontinuities_v(int& count, int order) const {
    live().find_discontinuities();
    return m_def->v_disc.of_order(count, order);
}
int spline::discontinuity_at_u(double u) const {
    live().find_discontinuities();
    return m_def->u_disc.order_at(u);
}
int spline::discontinuity_at_v(double v) const {
    live().find_discontinuities();
    return m_def->v_disc.order_at(v);
}
void spline::update_discontinuities() const {
    // An edit in place through sur() leaves the known lists as they were, so the search has to be
    // forced.
    if (m_def) m_def->find_discontinuities(true);
}

int spline::parametric() const { return 1; }
int spline::left_handed() const { return m_reversed; }
void spline::negate() { m_reversed = !m_reversed; }

curve* spline::u_param_line(double v) const {
    if (!m_def || !(periodic_v() || param_range_v() >> v)) return nullptr;
    std::unique_ptr<curve> line(m_def->u_line(v));
    // The line at a fixed v runs along u, hence the limits of u. The definition may return null,
    // as it does on a pole by default.
    if (line && m_limits_u.set()) line->limit(param_range_u());
    return line.release();
}
curve* spline::v_param_line(double u) const {
    if (!m_def || !(periodic_u() || param_range_u() >> u)) return nullptr;
    std::unique_ptr<curve> line(m_def->v_line(u));
    if (line && m_limits_v.set()) line->limit(param_range_v());
    return line.release();
}

namespace {

// All lines along u are the same one, moved.
bool is_sum(spl_sur const& definition) {
    auto const* const sweep = dynamic_cast<sweep_spl_sur const*>(&definition);
    return sweep ? sweep->plain() : definition.type() == sum_spl_sur::id();
}

// The box of one of them, moved as far as they lead: that takes no approximation.
QEBbox box_of_sum(spl_sur const& sum, QEBpar_box const& over, optional_ref<QEBtransf const> t) {
    // A point of the surface is profile(u) + path(v) - meeting, where meeting is the corner both
    // lines pass through. The boxes therefore add up, less that point: with profile x in 1..3,
    // path x in 1..5 and meeting x = 1, the sum spans 1 + (1 - 1) = 1 to 3 + (5 - 1) = 7.
    QEBpar_pos const first = sum.range().low();
    std::unique_ptr<curve> const profile(sum.u_line(first.v)), path(sum.v_line(first.u));
    QEBposition const meeting = path->eval_position(first.v), from = t ? meeting * *t : meeting;
    QEBbox const across = profile->bound(over.u_range(), t), way = path->bound(over.v_range(), t);
    return {across.low() + (way.low() - from), across.high() + (way.high() - from)};
}

} // namespace

QEBbox spline::bound(optional_ref<QEBpar_box const> over, optional_ref<QEBtransf const> t) const {
    if (!m_def) return {};
    if (is_sum(*m_def) && !periodic_u() && !periodic_v()) {
        QEBpar_box const whole = m_def->range(), asked = over ? *over : param_range();
        QEBpar_box const part(detail::common_part(asked.u_range(), whole.u_range()),
                              detail::common_part(asked.v_range(), whole.v_range()));
        if (!part.is_empty()) return box_of_sum(*m_def, part, t);
    }
    bs3_surf_def const* shape = m_def->sur(-1.0);
    std::unique_ptr<bs3_surf_def> moved;
    // The B-spline belongs to the definition and its sharers, so a copy is moved.
    if (t) {
        moved.reset(bs3_surface_copy(shape));
        bs3_surface_trans(moved.get(), *t);
        shape = moved.get();
    }
    QEBbox const hull = over          ? bs3_surface_box(shape, *over)
                        : subsetted() ? bs3_surface_box(shape, param_range())
                                      : bs3_surface_box(shape);
    // The surface may lie off its approximation by fitol, scaled by the transform: 0.01 under a
    // factor of 2 widens the box by 0.02. The tolerance is read after sur(), which may have set
    // it.
    return m_def->exact() ? hull : enlarge_box(hull, m_def->fitol() * (t ? t->factor() : 1.0));
}

// The B-spline of a formula is as large as all that it follows: many pieces that each had one of the whole would cost
// the square of their number.
void spline::keep_own_part() {
    QEBpar_box const own = param_range(), whole = whole_range();
    if (own.u_range() == whole.u_range() && own.v_range() == whole.v_range()) return;
    spl_sur* const part = m_def->part(own);
    if (!part) return;
    part->m_fitol = m_def->fitol();
    m_def = definition(part);
    // The new definition brings a range of its own, so the old limits are dropped and set again
    // only in a direction where that range differs from the wanted one.
    unlimit();
    if (!(own.u_range() == whole_range().u_range())) limit_u(own.u_range());
    if (!(own.v_range() == whole_range().v_range())) limit_v(own.v_range());
}

void spline::become_exact() {
    // Copied, because sharers keep the old definition. sur() comes before fitol(), since making
    // the approximation may change the tolerance.
    std::unique_ptr<bs3_surf_def> shape(bs3_surface_copy(m_def->sur(-1.0)));
    double const fit = m_def->fitol();
    m_def = definition(new exact_spl_sur(shape.release(), fit));
}

surface& spline::operator*=(QEBtransf const& t) {
    t.inverse();                                                        // raises for a singular one
    if (m_def && !m_def->exact() && !t.is_similarity()) become_exact(); // no formula survives a shear
    if (m_def) m_def = definition(m_def->moved(t));
    // A mirror turns Su x Sv against the image of the normal. Mirrored in the plane z = 0, Su =
    // (1,0,0) and Sv = (0,1,0) stay put and their product still points to +z, while the normal's
    // image points to -z; the flipped sense makes up for it.
    if (t.mirrors()) m_reversed = !m_reversed;
    return *this;
}

bool spline::operator==(surface const& other) const {
    if (!is_spline(&other)) return false;
    auto const& s = static_cast<spline const&>(other);
    if (m_reversed != s.m_reversed) return false;
    if (m_def.get() == s.m_def.get()) return true;
    if (!m_def || !s.m_def) return false;

    // A look at ranges and corners spares the fit of a procedural surface.
    QEBpar_box const mine = whole_range(), its = s.whole_range();
    if (!(mine.u_range() == its.u_range()) || !(mine.v_range() == its.v_range())) return false;
    QEBinterval const u = detail::finite_part(mine.u_range()), v = detail::finite_part(mine.v_range());
    for (QEBpar_pos const& corner : {QEBpar_pos{u.low(), v.low()}, QEBpar_pos{u.high(), v.low()},
                                     QEBpar_pos{u.low(), v.high()}, QEBpar_pos{u.high(), v.high()}})
        if (!detail::same_point(eval_position(corner), s.eval_position(corner))) return false;
    return same_net(m_def->sur(-1.0), s.m_def->sur(-1.0));
}

void spline::unshare() { m_def.unshare(); }

QEBpar_box spline::whole_range() const { return m_def ? m_def->range() : QEBpar_box(); }
QEBpar_vec spline::whole_periods() const { return m_def ? m_def->periods() : QEBpar_vec(); }

QEBpar_pos spline::nearest(QEBposition const& p, optional_ref<QEBpar_pos const> guess) const {
    if (!live().exact()) {
        QEBpar_pos start;
        // A caller's guess takes precedence. Without one, near_foot() is asked for a start, which
        // is used only when it returns true.
        return !guess && m_def->near_foot(p, start) ? surface::nearest(p, start) : surface::nearest(p, guess);
    }
    std::lock_guard const guard(m_def->m_lazy); // the first search leaves its starts with the B-spline
    return bs3_surface_invert(p, m_def->present(), guess);
}
