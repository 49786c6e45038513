/*
 * Represents a curve as a B-spline with, optionally, up to two surfaces it lies on and its
 * parameter curves there. An intcurve is a light handle with a direction and limits; the shape is
 * in a counted int_cur that several handles may share. Parameters and sides pass through the
 * direction on their way to the definition and back. Whatever changes the shape therefore calls
 * unshare first, while negate only turns the handle. Breaks and fitted parameter curves are worked
 * out on demand under m_lazy, and must be dropped when the shape they came from changes.
 */
#include "platform/kernel/geometry/intcurve.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/projection.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/numbers.h"

namespace {
bs3_curve_def* copy_of(std::unique_ptr<bs3_curve_def> const& c) { return c ? bs3_curve_copy(c.get()) : nullptr; }

// Whether a mirror turns the angle round the axis, so that parameter curves on the surface no longer fit.
bool mirror_turns(surface const& s) { return is_cone(&s) || is_sphere(&s) || is_torus(&s); }

// Whether a 2-D curve that is not marked periodic ends where it started, or whole periods of the surface away: then the
// next turn can follow on it.
bool goes_round(bs2_curve_def const& line, surface const& on) {
    QEBinterval const range = bs2_curve_range(&line);
    QEBpar_vec const way = bs2_curve_position(range.high(), &line) - bs2_curve_position(range.low(), &line);
    // In a periodic direction the remainder measures the distance to the nearest whole number of
    // periods: with a period of 6, a way of 12 passes and one of 3 does not. In any other
    // direction the ends themselves must meet.
    auto const whole = [](double part, double period) {
        return std::fabs(period > 0.0 ? std::remainder(part, period) : part) <= QEBresfit;
    };
    return !bs2_curve_periodic(&line) && whole(way.du, on.param_period_u()) && whole(way.dv, on.param_period_v());
}

// The surfaces given decide the class. A lone second surface moves to the first side, together
// with its parameter curve. A parameter curve whose surface is absent is not used and is freed
// here.
int_cur* definition_of(std::unique_ptr<bs3_curve_def> shape, double fitol, surface const* s1, surface const* s2,
                       std::unique_ptr<bs2_curve_def> p1, std::unique_ptr<bs2_curve_def> p2) {
    if (s1 && s2) return new int_int_cur(shape.release(), fitol, *s1, *s2, p1.release(), p2.release());
    if (s1) return new par_int_cur(shape.release(), fitol, *s1, p1.release());
    if (s2) return new par_int_cur(shape.release(), fitol, *s2, p2.release());
    return new exact_int_cur(shape.release(), fitol);
}
} // namespace

int_cur::int_cur(bs3_curve_def* shape, double fitol) : m_cur(shape), m_fitol(fitol) {}
// The B-splines are copied in depth, as they are edited in place after an unshare. The surfaces
// are shared, which works because a change puts a new surface in the slot and leaves the old one
// alone. Breaks and fits are not taken over.
int_cur::int_cur(int_cur const& other)
    : counted_object(other), m_cur(copy_of(other.m_cur)),
      m_fitol(other.m_fitol), m_surf{other.m_surf[0], other.m_surf[1]} {
    for (int i = 0; i < 2; ++i)
        if (other.m_pcur[i]) m_pcur[i].reset(bs2_curve_copy(other.m_pcur[i].get()));
}
int_cur::~int_cur() = default;

// Sides count from 1 here, the arrays from 0. The line is taken over first, so it has an owner
// while the surface is copied.
void int_cur::support(int side, surface const& on, bs2_curve_def* line) {
    m_pcur[side - 1].reset(line);
    m_surf[side - 1].reset(on.copy_surf());
}

// The fit tolerance is a length and grows with the transform. Fitted lines are dropped, since they
// belong to the old surface. A spline surface goes along with any transform; other kinds only with
// one that keeps angles.
void int_cur::transform(QEBtransf const& t) {
    if (m_cur) bs3_curve_trans(m_cur.get(), t);
    m_fitol *= t.factor();
    for (int i = 0; i < 2; ++i) {
        m_fitted[i].reset();
        if (!m_surf[i]) continue;
        if (!is_spline(m_surf[i].get()) &&
            !t.is_similarity()) { // no longer a surface of its kind: the curve lives without
            m_surf[i].reset();
            m_pcur[i].reset();
            continue;
        }
        if (t.mirrors() && mirror_turns(*m_surf[i])) m_pcur[i].reset();
        m_surf[i].reset(m_surf[i]->copy_surf(t));
    }
}

void int_cur::cut(QEBinterval const& range) {
    // Both values describe the uncut curve and are needed in the loop below, so they are read
    // before m_cur is replaced.
    bool const turns = bs3_curve_periodic(m_cur.get()) != 0;
    QEBinterval const whole = bs3_curve_range(m_cur.get());
    m_cur.reset(bs3_curve_subset(m_cur.get(), range, QEBresabs));
    for (int i = 0; i < 2; ++i) {
        m_fitted[i].reset();
        auto& line = m_pcur[i];
        if (!line) continue;
        // A cut of a periodic curve may run over its seam, for example [4, 8] on a curve over [0,
        // 6]. The parameter curve can follow there only if it is periodic too, so one that goes
        // round is marked so before it is cut.
        if (turns && m_surf[i] && bs2_curve_range(line.get()) == whole && goes_round(*line, *m_surf[i])) {
            line.reset(bs2_curve_copy(line.get())); // parameter curves may share it
            bs2_curve_set_periodic(line.get());
        }
        line.reset(bs2_curve_subset(line.get(), range, QEBresabs));
        // One that covers a part of the piece only would lead astray on the rest. None is better: it can be made anew.
        if (line && !(bs2_curve_range(line.get()) == range)) line.reset();
    }
    m_breaks_known = false;
}

// Both directions are filled at once, a break at 0.3 also as -0.3, because handles of either
// direction may share this definition. Finding them anew clears the arrays, so pointers handed out
// earlier end with that.
void int_cur::find_discontinuities(bool anew) {
    std::lock_guard const guard(m_lazy);
    if (m_breaks_known && !anew) return;
    for (auto& breaks : m_breaks) breaks.clear();
    if (m_cur && m_cur->get_cur())
        for (auto const& [t, order] : detail::breaks_of(*m_cur->get_cur())) {
            m_breaks[0].add(t, order);
            m_breaks[1].add(-t, order);
        }
    m_breaks_known = true;
}

// Parameter curves that refer to this one ask at every evaluation, so a fit is made once. It stands apart from m_pcur:
// it is no part of the model, and others read m_pcur without a lock.
std::shared_ptr<bs2_curve_def> int_cur::trace(int side) {
    // The side is 0 or 1 here, unlike in support. A parameter curve of the model goes before any
    // fit, and without a surface or shape there is nothing to fit.
    if (m_pcur[side] || !m_surf[side] || !m_cur) return m_pcur[side];
    std::lock_guard const guard(m_lazy);
    auto& fitted = m_fitted[side];
    // This asks whether a fit was tried, not whether it gave a line: a null result is kept as well
    // and not tried again.
    if (fitted) return *fitted;

    // The handle below takes over one use of this definition and gives it up when it goes. add()
    // provides that use; without it the count would end one too low.
    add();
    intcurve const whole(this);
    double space_fit = 0.0, parameter_fit = 0.0;
    QEBpar_vec shift;
    fitted = std::shared_ptr<bs2_curve_def>(
        fit_pcurve_bs2(whole, whole.param_range(), *m_surf[side], m_fitol, space_fit, parameter_fit, shift));
    bs2_curve_def* const line = fitted->get();
    bs2_curve_par_trans(line, QEBpar_transf(shift));
    // Marked periodic, the line can be followed past the seam just as the curve can.
    if (line && whole.periodic() && goes_round(*line, *m_surf[side])) bs2_curve_set_periodic(line);
    return *fitted;
}

exact_int_cur::exact_int_cur(bs3_curve_def* shape, double fitol) : definition_kind(shape, fitol) {}

par_int_cur::par_int_cur(bs3_curve_def* shape, double fitol, surface const& on, bs2_curve_def* line, int,
                         optional_ref<discontinuity_info const>)
    : definition_kind(shape, fitol) {
    support(1, on, line);
}

int_int_cur::int_int_cur(bs3_curve_def* shape, double fitol, surface const& s1, surface const& s2, bs2_curve_def* p1,
                         bs2_curve_def* p2)
    : definition_kind(shape, fitol) {
    // Until side 2 takes it, p2 needs an owner: copying the first surface may raise.
    std::unique_ptr<bs2_curve_def> second(p2);
    support(1, s1, p1);
    support(2, s2, second.release());
}

intcurve::intcurve() = default;
intcurve::intcurve(int_cur* definition, int reversed) : m_reversed(reversed != 0), m_def(definition) {}
intcurve::intcurve(bs3_curve_def* shape, double fitol, optional_ref<surface const> s1, optional_ref<surface const> s2,
                   bs2_curve_def* p1, bs2_curve_def* p2, optional_ref<QEBinterval const> safe, int, int)
    : m_def(definition_of(std::unique_ptr<bs3_curve_def>(shape), fitol, s1.get(), s2.get(),
                          std::unique_ptr<bs2_curve_def>(p1), std::unique_ptr<bs2_curve_def>(p2))) {
    // Limits are set only when the given range leaves out some of the curve.
    if (safe && !(*safe >> whole_range())) limit(*safe);
}

int_cur const& intcurve::def() const {
    if (!m_def) sys_error(qebtolm_api_errmod.message_code(0));
    return *m_def;
}
bs3_curve_def* intcurve::cur(double, int) const { return m_def ? m_def->m_cur.get() : nullptr; }
int intcurve::cur_present() const { return cur() != nullptr; }

// A new shape is taken over at once, so it is freed if a later step raises. Whether it is the
// present one must be settled before unshare, which may put a copy in its place and so change what
// cur() returns. A negative fitol keeps the old tolerance.
void intcurve::set_cur(bs3_curve_def* shape, double fitol, int, int) {
    bool const own = shape && shape == cur(); // handed back after an edit in place
    std::unique_ptr<bs3_curve_def> taken(own ? nullptr : shape);
    TOLMExceptionCheck("intcurve::set_cur");
    if (!m_def) m_def = detail::use_of<int_cur>(new exact_int_cur(nullptr, 0.0));
    unshare();
    if (!own) m_def->m_cur = std::move(taken);
    if (fitol >= 0.0) m_def->m_fitol = fitol;
    // Breaks and fits came from the former shape and have to be found again.
    m_def->m_breaks_known = false;
    for (auto& fitted : m_def->m_fitted) fitted.reset();
    // Limits that reach beyond the new shape are set again, so that they are cut to its range.
    // They are cleared first: if they miss the new shape altogether, limit changes nothing and the
    // curve ends up without limits.
    if (m_limits.set() && !(whole_range() >> m_limits.range(whole_range()))) {
        QEBinterval const before = m_limits.range(whole_range());
        unlimit();
        limit(before);
    }
}

double intcurve::fitol() const { return m_def ? m_def->m_fitol : 0.0; }
surface const* intcurve::surf1(int) const { return m_def ? m_def->m_surf[0].get() : nullptr; }
surface const* intcurve::surf2(int) const { return m_def ? m_def->m_surf[1].get() : nullptr; }
bs2_curve_def* intcurve::pcur1(int) const { return m_def ? m_def->m_pcur[0].get() : nullptr; }
bs2_curve_def* intcurve::pcur2(int) const { return m_def ? m_def->m_pcur[1].get() : nullptr; }
int intcurve::support(int side) const {
    return side == 1 ? surf1() || pcur1() : side == 2 ? surf2() || pcur2() : false;
}

// The same step leads to the definition's parameter and back, being its own inverse. For a
// reversed curve [1, 3] becomes [-3, -1], with low and high still in order.
double intcurve::along(double t) const { return m_reversed ? -t : t; }
QEBinterval intcurve::along(QEBinterval const& range) const { return m_reversed ? -range : range; }

bool intcurve::undefined() const { return !cur() || !cur()->get_cur(); }
bool intcurve::reversed() const { return m_reversed; }

void intcurve::evaluate(double t, optional_ref<QEBposition> p, QEBvector** derivs, int n, int side) const {
    if (undefined()) sys_error(qebtolm_api_errmod.message_code(0));
    if (!derivs) n = 0;
    // Up to four derivatives fit on the stack; only more of them cost an allocation.
    QEBvector few[4];
    std::vector<QEBvector> many(n > 4 ? n : 0);
    QEBvector* const found = n > 4 ? many.data() : few;
    int const from_above = m_reversed ? -1 : 1;
    QEBposition at;
    // Above t on a reversed curve is below -t on the B-spline, so the side changes over along with
    // the parameter.
    bs3_curve_evaluate(along(t), cur(), at, found, n, side == 0 ? from_above : side == 1 ? -from_above : 0);
    p.set(at);
    // Each derivation of c(-t) brings a factor of -1, so the first, third and further odd
    // derivatives change sign. These are at the even indices.
    for (int i = 0; i < n; ++i)
        if (derivs[i]) *derivs[i] = m_reversed && i % 2 == 0 ? -found[i] : found[i];
}

bool intcurve::closed() const { return m_limits.set() ? curve::closed() : bs3_curve_closed(cur()) != 0; }
QEBinterval intcurve::whole_range() const { return along(bs3_curve_range(cur())); }
double intcurve::whole_period() const { return bs3_curve_period(cur()); }

// Unlike limit, this shortens the B-spline itself, so the definition must be this curve's own
// first. The old limits then have nothing left to say and go.
void intcurve::cut(QEBinterval const& range) {
    unshare();
    m_def->cut(along(range));
    unlimit();
}

curve* intcurve::subset(QEBinterval const& wanted) const {
    TOLMExceptionCheck("curve::subset");
    QEBinterval const part = periodic() ? wanted : detail::common_part(wanted, param_range());
    if (part.is_empty() || part.length() <= QEBresnor) return nullptr;
    // A cut needs two ends, so a range without them gives a copy of the whole curve with its
    // limits.
    if (!part.is_finite()) return copy_curve();
    auto piece = std::make_unique<intcurve>(*this);
    piece->cut(part);
    return piece->undefined() ? nullptr : piece.release();
}

curve* intcurve::split(double t, optional_ref<QEBposition const> at) {
    TOLMExceptionCheck("curve::split");
    if (undefined()) return nullptr;
    QEBinterval range = param_range();
    // The copy and this curve start on the same definition; each cut gives its curve one of its
    // own.
    auto before = std::make_unique<intcurve>(*this);
    if (double const period = param_period(); period > 0.0) {
        // One whole turn to either side of the cut, each open from now on.
        before->cut(QEBinterval(t - period, t));
        cut(QEBinterval(t, t + period));
        for (intcurve* const part : {before.get(), this}) {
            bs3_curve_set_closed(part->cur());
            for (bs2_curve_def* const line : {part->pcur1(), part->pcur2()})
                if (line && bs2_curve_periodic(line)) bs2_curve_set_closed(line);
        }
        // Both pieces of a periodic curve start and end at the cut, so here their outer ends move
        // to the position as well; the inner ends follow below.
        if (at) {
            before->move_end(false, *at);
            move_end(true, *at);
        }
    } else {
        double const slack = QEBresnor * std::max(1.0, std::fabs(t));
        if (!(t > range.low() + slack && t < range.high() - slack)) return nullptr;
        before->cut(QEBinterval(range.low(), t));
        cut(QEBinterval(t, range.high()));
    }
    if (at) {
        before->move_end(true, *at);
        move_end(false, *at);
    }
    return before.release();
}

// The high end of a reversed curve is the first control point of the B-spline. A point further off
// than QEBresfit is ignored, so that a wrong position cannot bend the curve.
void intcurve::move_end(bool high, QEBposition const& to) {
    bs_curve_data const& data = *cur()->get_cur();
    int const pole = high == m_reversed ? 0 : data.count() - 1;
    if (data.point(pole).distance_to_point(to) <= QEBresfit) bs3_curve_set_ctrlpt(cur(), pole, to, data.weight(pole));
}

double intcurve::nearest(QEBposition const& p, optional_ref<double const> guess) const {
    if (undefined()) sys_error(qebtolm_api_errmod.message_code(0));
    double const start = guess ? along(*guess) : 0.0;
    std::lock_guard const guard(m_def->m_lazy); // the first search leaves its starts with the B-spline
    return along(guess ? bs3_curve_invert(p, QEBresabs, cur(), start) : bs3_curve_invert(p, QEBresabs, cur()));
}

double intcurve::arc(double low, double high) const { return bs3_curve_length(cur(), along(QEBinterval(low, high))); }

QEBbox intcurve::bound(QEBinterval const& over, optional_ref<QEBtransf const> t) const {
    if (undefined() || over.is_empty()) return {};
    // A range that lacks an end stands for the whole B-spline.
    QEBinterval const piece = over.is_finite() ? along(over) : bs3_curve_range(cur());
    if (!t) return bs3_curve_box(cur(), piece);
    // The shape is moved and then boxed, as a box that is itself turned would come out larger.
    // Working on a copy keeps the curve where it is.
    std::unique_ptr<bs3_curve_def> const moved(bs3_curve_copy(cur()));
    bs3_curve_trans(moved.get(), *t);
    return bs3_curve_box(moved.get(), piece);
}

double const* intcurve::discontinuities(int& count, int order) const {
    count = 0;
    if (undefined()) return nullptr;
    m_def->find_discontinuities(false);
    return m_def->m_breaks[m_reversed ? 1 : 0].of_order(count, order);
}
void intcurve::update_discontinuities() const {
    if (!undefined()) m_def->find_discontinuities(true);
}

// The shared definition stays as it is, so no unshare is needed: the point that was at 2 is now
// found at -2, and the limits turn with it.
void intcurve::negate() {
    m_reversed = !m_reversed;
    m_limits.negate();
}

curve& intcurve::operator*=(QEBtransf const& t) {
    if (!m_def) return *this;
    // Without this, every other curve on the same definition would move too. The limits need no
    // change, since parameters survive a transform.
    unshare();
    m_def->transform(t);
    return *this;
}

void intcurve::unshare() { m_def.unshare(); }
