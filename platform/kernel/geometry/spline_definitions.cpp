// What all definitions of spline surfaces share: their fitted net, moves and creases.

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <iterator>

#include "platform/kernel/bspline/feet.h"
#include "platform/kernel/bspline/interpolation.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/numbers.h"

namespace {
bool same_transform(QEBtransf const& a, QEBtransf const& b) {
    for (int i = 0; i < 3; ++i) {
        // Compared without a tolerance: for a transform that differs even slightly, the remembered
        // result would lie in a slightly wrong place.
        if (a.translation()[i] != b.translation()[i]) return false;
        for (int j = 0; j < 3; ++j)
            if (a.affine()[i][j] != b.affine()[i][j]) return false;
    }
    return a.scaling() == b.scaling();
}

void mix(std::size_t& hash, std::vector<double> const& values) {
    for (double const value : values) {
        std::uint64_t bits;
        // The bit pattern is hashed, since converting the value to an integer would lose its
        // fraction: 0.25 and 0.5 would both become 0.
        std::memcpy(&bits, &value, sizeof bits);
        hash = (hash ^ bits) * 1099511628211u;
        hash ^= hash >> 29;
    }
}

// A fit that nobody asked for by its tolerance may miss by this: less than `usual` on small shapes, which a model in
// metres is full of. Boxes grow by it.
double fit_for_size(spl_sur const& definition, double usual) {
    QEBpar_box const range = definition.range();
    QEBinterval const u = detail::finite_part(range.u_range()), v = detail::finite_part(range.v_range());
    QEBbox around;
    for (double const at_u : {0.0, 0.3, 0.7, 1.0})
        for (double const at_v : {0.0, 0.3, 0.7, 1.0}) {
            QEBposition p;
            definition.eval({u.interpolate(at_u), v.interpolate(at_v)}, p, nullptr, nullptr, 0);
            around |= p;
        }
    double const size = around.diagonal();
    // With a usual fit of 0.001, a shape of diagonal 0.02 gets 0.000002 if that is not below
    // QEBresabs, while one of diagonal 100 would get 0.01 and so keeps 0.001. If the samples all
    // fall on one point there is no size to go by, and the usual fit stands.
    return size > 0.0 ? std::min(usual, std::max(1e-4 * size, QEBresabs)) : usual;
}

// Of the profile that a surface follows along u.
std::vector<double> profile_knots(spl_sur const& definition) {
    // This runs while sur() is still making the net. The default u_line() calls sur() itself and
    // would start the same fit again without end, so the two classes are called by qualified name,
    // which also bypasses overrides in classes derived from them.
    double const start = definition.range().low().v;
    std::unique_ptr<curve> profile; // asked of these classes alone: others would fit a net for it
    if (auto const* const moved = dynamic_cast<sum_spl_sur const*>(&definition))
        profile.reset(moved->sum_spl_sur::u_line(start));
    else if (auto const* const turned = dynamic_cast<rot_spl_sur const*>(&definition))
        profile.reset(turned->rot_spl_sur::u_line(start));
    std::vector<double> knots;
    if (!profile || !is_intcurve(profile.get()) || !static_cast<intcurve const&>(*profile).cur()) return knots;
    // A reversed profile runs through its knots with the opposite sign: 0, 1, 3 become 0, -1, -3.
    for (bs_knot_run const& run : static_cast<intcurve const&>(*profile).cur()->get_cur()->runs)
        knots.push_back(profile->reversed() ? -run.knot : run.knot);
    return knots;
}

// The fitted net of a whole definition, with poles and forms as a spline over it answers them.
std::unique_ptr<bs3_surf_def> approximation(spl_sur& definition, double fit) {
    QEBpar_box const range = definition.range();
    // Fills u_disc and v_disc, from which the first-order breaks are handed to the fit. sur()
    // already holds m_lazy here, which works because that mutex is recursive.
    definition.find_discontinuities();
    auto const kinks = [](discontinuity_info const& info) {
        int count = 0;
        double const* const first = info.of_order(count, 1);
        return std::vector<double>(first, first + count);
    };
    detail::net_fit const wanted{detail::finite_part(range.u_range()),
                                 detail::finite_part(range.v_range()),
                                 kinks(definition.u_disc),
                                 kinks(definition.v_disc),
                                 fit,
                                 profile_knots(definition)};
    auto const point = [&](double u, double v, QEBposition& p, QEBvector* du, QEBvector* dv, QEBvector* duv) {
        QEBvector first[2], second[3];
        definition.eval({u, v}, p, du || dv ? first : nullptr, duv ? second : nullptr, 0);
        if (du) *du = first[0];
        if (dv) *dv = first[1];
        if (duv) *duv = second[1];
    };
    double achieved = 0.0;
    bs_surface_data net = detail::fit_net(point, wanted, achieved);
    // The default u_line() and v_line() read these marks from the net to refuse a line on a pole.
    detail::mark_poles(net, detail::pole_size());
    auto result = std::make_unique<bs3_surf_def>(std::move(net));
    // A seam that the formula runs over smoothly may have lost a little of that in the fit.
    auto const settle = [&](auto close, double period) {
        // Where the formula has a period, the ends may have drifted apart by as much as the fit
        // allows, so they are joined within that tolerance. Elsewhere they have to meet within
        // QEBresabs.
        period > 0.0 ? close(result.get(), fit, bs_periodic) : close(result.get(), QEBresabs, -1);
    };
    settle(bs3_surface_close_u, definition.periods().du);
    settle(bs3_surface_close_v, definition.periods().dv);
    return result;
}
} // namespace

bool detail::on_pole(int code, QEBinterval const& range, double t) {
    return ((code & 1) && std::fabs(t - range.low()) <= QEBresnor) ||
           ((code & 2) && std::fabs(t - range.high()) <= QEBresnor);
}

// Remembers one move: the transform, its result, and the fingerprints of the source and the result
// just after it, by which moved() notices later edits on either side.
struct spl_sur::last_move {
    QEBtransf by;
    detail::use_of<spl_sur> result;
    std::size_t from, to;
};

spl_sur::spl_sur() : m_fitol(QEBresfit) {}
spl_sur::spl_sur(bs3_surf_def* shape, double fitol) : m_sur(shape), m_fitol(fitol) {}
// The remembered move and the flat profile samples are not copied; the new object makes its own
// when it needs them.
spl_sur::spl_sur(spl_sur const& other) : counted_object(other), m_fitol(other.fitol()) {
    std::lock_guard const guard(other.m_lazy);
    u_disc = other.u_disc;
    v_disc = other.v_disc;
    m_breaks_known = other.m_breaks_known;
    if (other.m_sur) m_sur.reset(bs3_surface_copy(other.m_sur.get()));
}
// Defined here because the unique_ptr to last_move needs the complete type to destroy it.
spl_sur::~spl_sur() = default;

bool spl_sur::exact() const { return false; }
bool spl_sur::starts_reversed() const { return false; }
bool spl_sur::near_foot(QEBposition const&, QEBpar_pos&) const { return false; }
spl_sur* spl_sur::part(QEBpar_box const&) const { return nullptr; }
double spl_sur::fitol() const { return m_fitol; }
bs3_surf_def* spl_sur::present() const { return m_sur.get(); }

bs3_surf_def* spl_sur::sur(double fit) {
    if (exact()) return m_sur.get();
    std::lock_guard const guard(m_lazy);
    // Only a tighter request leads to a new fit. With a net at 0.001, asking for 0.01 returns that
    // net, while asking for 0.0001 replaces it.
    bool const tighter = fit > 0.0 && fit < m_fitol;
    if (!m_sur || tighter) {
        double const wanted = fit > 0.0 ? fit : fit_for_size(*this, fitol());
        // The tolerance is stored after the fit has succeeded, so an exception leaves the old net
        // and its tolerance together.
        m_sur = approximation(*this, wanted);
        m_fitol = wanted;
    }
    return m_sur.get();
}

void spl_sur::set_sur(bs3_surf_def* shape, double fit) {
    std::lock_guard const guard(m_lazy);
    // Resetting a unique_ptr to the pointer it already holds would delete the object and keep its
    // address.
    if (shape != m_sur.get()) m_sur.reset(shape);
    if (fit >= 0.0) m_fitol = fit;
    // Breaks of an exact definition come from its net. Those of a formula do not depend on which
    // approximation is held.
    if (exact()) m_breaks_known = false;
}

void spl_sur::find_discontinuities(bool anew) {
    std::lock_guard const guard(m_lazy);
    if (m_breaks_known && !anew) return;
    u_disc.clear();
    v_disc.clear();
    add_discontinuities();
    m_breaks_known = true;
}
void spl_sur::add_discontinuities() {}

curve* spl_sur::u_line(double v) const {
    bs3_surf_def const* const shape = const_cast<spl_sur*>(this)->sur(-1.0);
    // On a pole in v the whole line along u is a single point, so there is no curve to return.
    if (detail::on_pole(bs3_surface_poles_v(shape), bs3_surface_range_v(shape), v)) return nullptr;
    std::unique_ptr<bs3_curve_def> line(bs3_curve_u_param_line(shape, v));
    return line ? new intcurve(line.release(), m_fitol) : nullptr;
}
curve* spl_sur::v_line(double u) const {
    bs3_surf_def const* const shape = const_cast<spl_sur*>(this)->sur(-1.0);
    if (detail::on_pole(bs3_surface_poles_u(shape), bs3_surface_range_u(shape), u)) return nullptr;
    std::unique_ptr<bs3_curve_def> line(bs3_curve_v_param_line(shape, u));
    return line ? new intcurve(line.release(), m_fitol) : nullptr;
}

std::size_t spl_sur::fingerprint() const {
    std::size_t hash = 14695981039346656037u;
    bs_surface_data const* const data = m_sur ? m_sur->get_sur() : nullptr;
    if (!data) return hash;
    mix(hash, data->poles);
    mix(hash, data->u.knots);
    mix(hash, data->v.knots);
    // Closing a seam or marking a pole may leave the numbers as they are, so forms and pole codes
    // count too. Forms 1 and 2 with pole codes 0 and 3 add 1 + 8 + 0 + 192 = 201.
    return hash + static_cast<std::size_t>(data->form_u + 4 * data->form_v + 16 * data->pole_u + 64 * data->pole_v);
}

spl_sur* spl_sur::moved(QEBtransf const& t) {
    // Sharers moved one after another by the same transform get one result and so go on sharing.
    // An approximation made or refitted in the meantime changes the fingerprint as well and leads
    // to a new copy.
    std::lock_guard const guard(m_lazy);
    // Callers edit B-splines in place. What was edited since the last move is another surface.
    if (!m_last_move || !same_transform(m_last_move->by, t) || m_last_move->from != fingerprint() ||
        m_last_move->to != m_last_move->result->fingerprint()) {
        detail::use_of<spl_sur> const result(copy());
        // Forgotten before the transform runs, so that an exception there leaves no remembered
        // move behind; the local handle then lets go of the half-made copy.
        m_last_move.reset();
        result->transform(t);
        m_last_move.reset(new last_move{t, result, fingerprint(), result->fingerprint()});
    }
    // The remembered move keeps a use of its own, so the caller needs another to release.
    m_last_move->result->add();
    return m_last_move->result.get();
}

void spl_sur::transform_present(QEBtransf const& t) {
    // The samples were taken from the profile in its old position.
    m_flat_profile.clear();
    if (!m_sur) return; // one that is still to be made keeps the tolerance wanted for it
    bs3_surface_trans(m_sur.get(), t);
    m_fitol = m_fitol * t.factor();
}

namespace {

// Evenly, and where the profile bends suddenly.
std::vector<double> search_starts(curve const& profile, QEBinterval const& range) {
    std::vector<double> starts;
    // These are 33 values with both ends: on a range 0..8 they lie 0.25 apart. Breaks are appended
    // behind them, which is why the list is sorted at the end.
    for (int i = 0; i <= 32; ++i) starts.push_back(range.interpolate(i / 32.0));
    for (int order = 1; order <= 3; ++order) {
        int count = 0;
        double const* const found = profile.discontinuities(count, order);
        std::copy_if(found, found + count, std::back_inserter(starts), [&](double t) { return range >> t; });
    }
    std::sort(starts.begin(), starts.end());
    return starts;
}

} // namespace

double spl_sur::flat_foot(curve const& profile, flattening const& lay_flat, QEBposition const& point) const {
    QEBinterval const range = detail::finite_part(profile.param_range());
    auto const flat = [&](double t, QEBposition& p, QEBvector& d1, QEBvector& d2) {
        profile.eval(t, p, d1, d2);
        lay_flat(p, d1, d2);
    };
    // The lock covers both the test and the filling, so two first searches do not fill the samples
    // twice. They are kept for later points too, which is why each call on one definition has to
    // pass the same profile and flattening.
    if (std::lock_guard const guard(m_lazy); m_flat_profile.empty())
        m_flat_profile = detail::samples_of(flat, range, search_starts(profile, range));
    QEBposition target = point;
    QEBvector unused[2];
    lay_flat(target, unused[0], unused[1]);
    return detail::nearest_on_curve(flat, range, profile.param_period(), m_flat_profile, target);
}

std::unique_ptr<curve> spl_sur::stretch_of(curve const& profile, QEBinterval const& range) {
    double const period = profile.param_period();
    // A range of a full period or more gives a copy of the closed profile instead of a piece cut
    // open at the seam. The slack grows with the period, so rounding in the range does not turn a
    // whole turn into a piece.
    bool const is_whole = period > 0.0 && range.length() >= period - QEBresnor * std::max(1.0, period);
    return std::unique_ptr<curve>(is_whole ? profile.copy_curve() : profile.subset(range));
}

QEBvector spl_sur::first_by_differences(point_formula const& point, QEBpar_pos const& uv, int direction) const {
    // Four points: the error is the fourth power of the step.
    QEBpar_box const whole = range();
    // The formula is evaluated up to two steps to either side, so at a border it has to answer for
    // points 0.2 percent of the range outside.
    double const step = 1e-3 * detail::finite_part(direction == 0 ? whole.u_range() : whole.v_range()).length();
    auto const at = [&](double steps) {
        return point(uv + (direction == 0 ? QEBpar_vec{steps * step, 0.0} : QEBpar_vec{0.0, steps * step}));
    };
    // For f(x) = x the bracket is 8 * 2h - 4h = 12h, which gives the slope 1. For x cubed at 0 it
    // is 16 - 16 = 0 times h cubed, so the cubic error cancels.
    return (8.0 * (at(1.0) - at(-1.0)) - (at(2.0) - at(-2.0))) * (1.0 / (12.0 * step));
}

void spl_sur::second_by_differences(QEBpar_pos const& uv, QEBvector* d2, int quadrant) const {
    QEBpar_box const whole = range();
    QEBinterval const u = detail::beside(uv.u, whole.u_range(), periods().du),
                      v = detail::beside(uv.v, whole.v_range(), periods().dv);
    QEBposition p;
    QEBvector low[2], high[2];
    // Only first derivatives are requested, so an eval() that relies on this function for its
    // second ones does not come back here. Dividing by the actual width of the interval also suits
    // one that lies to one side: Su = 2u between 1.0 and 1.2 gives (2.4 - 2.0) / 0.2 = 2.
    eval({u.low(), uv.v}, p, low, nullptr, quadrant);
    eval({u.high(), uv.v}, p, high, nullptr, quadrant);
    d2[0] = (high[0] - low[0]) * (1.0 / u.length());
    eval({uv.u, v.low()}, p, low, nullptr, quadrant);
    eval({uv.u, v.high()}, p, high, nullptr, quadrant);
    // d2 is ordered uu, uv, vv: the change of Su along v fills the mixed entry, that of Sv the
    // last one.
    d2[1] = (high[0] - low[0]) * (1.0 / v.length());
    d2[2] = (high[1] - low[1]) * (1.0 / v.length());
}

exact_spl_sur::exact_spl_sur(bs3_surf_def* shape, double fitol) : definition_kind(shape, fitol) {}
bool exact_spl_sur::exact() const { return true; }

void exact_spl_sur::eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const {
    bs3_surface_eval(uv, present(), p, d1, d2, quadrant);
}
QEBpar_box exact_spl_sur::range(optional_ref<QEBbox const>) const { return bs3_surface_range(present()); }
QEBpar_vec exact_spl_sur::periods() const {
    // A period is the length of the net's range, for instance 4 for a periodic range 0..4; 0.0
    // stands for none, and approximation() tests for that.
    return {bs3_surface_periodic_u(present()) ? bs3_surface_range_u(present()).length() : 0.0,
            bs3_surface_periodic_v(present()) ? bs3_surface_range_v(present()).length() : 0.0};
}
void exact_spl_sur::transform(QEBtransf const& t) { transform_present(t); }

void exact_spl_sur::add_discontinuities() {
    // The lists are only added to here; find_discontinuities() has emptied them before, so a
    // repeated search does not enter breaks twice.
    for (auto const& [u, order] : bs3_surface_discontinuities_u(present())) u_disc.add(u, order);
    for (auto const& [v, order] : bs3_surface_discontinuities_v(present())) v_disc.add(v, order);
}
