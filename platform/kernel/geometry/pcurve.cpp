/*
 * Evaluates, inverts, bounds and cuts a 2-D B-spline through a layer of its own: a sign on the
 * parameter and an offset on the point. Parameters pass through `along` on the way in and out, and
 * the offset is added to results and taken off points handed to the B-spline. Copies share the
 * B-spline, so a change needs `unshare` or a fresh piece from `cut` first.
 */
#include "platform/kernel/geometry/pcurve.h"

#include <algorithm>
#include <cmath>

#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/numbers.h"

namespace {
QEBpar_vec operator-(QEBpar_vec const& d) { return {-d.du, -d.dv}; }
} // namespace

pcurve::pcurve() = default;
// Takes ownership of `shape`, which the caller must not delete, but makes its own copy of the
// surface.
pcurve::pcurve(bs2_curve_def* shape, double fitol, surface const& on, int, int, int, int, int, double)
    : m_cur(shape), m_surf(on.copy_surf()), m_fitol(fitol) {}

pcurve::pcurve(intcurve const& along_surface, int index) {
    // Index 2 or -2 means side 1; index 0 gives side -1 and leaves the pcurve empty, as does a
    // side without a surface or trace.
    int const side = std::abs(index) - 1;
    if (side < 0 || side > 1 || along_surface.undefined()) return;
    int_cur& definition = *along_surface.m_def;
    if (!definition.m_surf[side]) return;
    m_cur = definition.trace(side);
    if (!m_cur) return;
    m_surf = definition.m_surf[side];
    m_fitol = definition.m_fitol;
    // Two reversals cancel: index -1 on a reversed curve gives a pcurve that is not reversed.
    m_reversed = (index < 0) != along_surface.reversed();
}

bs2_curve_def* pcurve::cur() const { return m_cur.get(); }
surface const* pcurve::surf() const { return m_surf.get(); }
double pcurve::fitol() const { return m_fitol; }
bool pcurve::reversed() const { return m_reversed; }
QEBpar_vec pcurve::offset() const { return m_offset; }
void pcurve::set_offset(QEBpar_vec const& offset) { m_offset = offset; }

// Changing the sign is its own inverse, so the same call also turns a B-spline parameter back into
// the coedge's.
double pcurve::along(double t) const { return m_reversed ? -t : t; }
QEBinterval pcurve::along(QEBinterval const& range) const { return m_reversed ? -range : range; }

QEBinterval pcurve::param_range() const { return along(bs2_curve_range(cur())); }
double pcurve::param_period() const { return bs2_curve_periodic(cur()) ? bs2_curve_range(cur()).length() : 0.0; }

void pcurve::eval(double t, QEBpar_pos& uv, optional_ref<QEBpar_vec> d1, optional_ref<QEBpar_vec> d2) const {
    QEBpar_vec derivatives[2];
    bs2_curve_evaluate(along(t), cur(), uv, derivatives, d2 ? 2 : d1 ? 1 : 0);
    uv = uv + m_offset;
    // Reversal changes the sign of the first derivative once and of the second twice, so the
    // second stays as it is. The offset is constant and touches neither.
    d1.set(m_reversed ? -derivatives[0] : derivatives[0]);
    d2.set(derivatives[1]);
}
QEBpar_pos pcurve::eval(double t) const {
    QEBpar_pos uv;
    eval(t, uv);
    return uv;
}
QEBpar_pos pcurve::eval_position(double t) const { return eval(t); }
QEBpar_pos pcurve::eval_position(QEBposition const& p, double t, int own) const {
    QEBpar_pos const here = eval(t);
    // Unless `own` is set, the answer is the parameter of `p` on the surface, with the curve's
    // point as the guess.
    return own || !m_surf ? here : m_surf->param(p, here);
}
QEBpar_vec pcurve::eval_deriv(double t) const {
    QEBpar_pos uv;
    QEBpar_vec d1;
    eval(t, uv, d1);
    return d1;
}

double pcurve::param(QEBpar_pos const& uv) const { return along(bs2_curve_invert(uv + -m_offset, cur())); }

QEBpar_box pcurve::bound(QEBinterval const& over, optional_ref<curve const>) const {
    if (!cur() || over.is_empty()) return {};
    std::unique_ptr<bs2_curve_def> const piece(over.is_finite() ? bs2_curve_subset(cur(), along(over), QEBresabs)
                                                                : nullptr);
    // The range was too short to cut a piece from, so the box spans its two end points. `eval` has
    // already added the offset to them.
    if (!piece && over.is_finite()) return QEBpar_box(eval(over.low())) | QEBpar_box(eval(over.high())); // a point
    QEBpar_box const box = bs2_curve_box(piece ? piece.get() : cur(), 0.0);
    return {box.low() + m_offset, box.high() + m_offset};
}

void pcurve::negate() { m_reversed = !m_reversed; }

void pcurve::reparam(double low, double high) {
    if (!cur()) return;
    unshare();
    // When reversed, 2 to 5 becomes -5 to -2 on the B-spline, so the coedge still sees 2 to 5.
    QEBinterval const range = along(QEBinterval(low, high));
    bs2_curve_reparam(range.low(), range.high(), cur());
}

bool pcurve::cut(QEBinterval const& range) {
    std::shared_ptr<bs2_curve_def> piece(bs2_curve_subset(cur(), along(range), QEBresabs));
    if (!piece) return false;
    // The old B-spline is replaced, not changed, so copies that share it keep their full length.
    m_cur = std::move(piece);
    return true;
}

pcurve* pcurve::split(double t, optional_ref<QEBpar_pos const> at, optional_ref<QEBpar_dir const>) {
    TOLMExceptionCheck("pcurve::split");
    if (!cur()) return nullptr;
    QEBinterval const range = param_range();
    // Copied before the first cut, while the whole curve is still there: the copy becomes the part
    // before `t` and is returned, and this one keeps the part after it.
    auto before = std::make_unique<pcurve>(*this);
    if (double const period = param_period(); period > 0.0) {
        // One whole turn to either side of the cut, each open from now on.
        before->cut(QEBinterval(t - period, t));
        // With period 6 and a cut at 2, the copy runs from -4 to 2 and this one from 2 to 8.
        cut(QEBinterval(t, t + period));
        bs2_curve_set_closed(before->cur());
        bs2_curve_set_closed(cur());
    } else {
        double const slack = QEBresnor * std::max(1.0, std::fabs(t));
        // A cut at or beside an end would leave one part without length; null is returned and this
        // curve is unchanged.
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

int pcurve::trim(QEBinterval const& wanted, optional_ref<QEBpar_pos const> start, optional_ref<QEBpar_dir const>,
                 optional_ref<QEBpar_pos const> end, optional_ref<QEBpar_dir const>) {
    TOLMExceptionCheck("pcurve::trim");
    // A periodic curve is not clipped to its range, because the wanted part may cross the seam.
    QEBinterval const part = param_period() > 0.0 ? wanted : detail::common_part(wanted, param_range());
    bool const left = cur() && !part.is_empty() && part.length() > bs2_curve_knottol();
    if (!left || !cut(part)) sys_error(qebtolm_api_errmod.message_code(0));
    if (start) move_end(false, *start);
    if (end) move_end(true, *end);
    return 1;
}

void pcurve::move_end(bool high, QEBpar_pos const& to) {
    bs_curve_data const& data = *cur()->get_cur();
    // The high end is the last control point, or the first when reversed; the low end is the
    // opposite one.
    int const pole = high == m_reversed ? 0 : data.count() - 1;
    QEBpar_pos const wanted = to + -m_offset, now{data.point(pole).x, data.point(pole).y};
    // Just small gaps, up to `QEBresfit`, are closed; a target farther off leaves the end where it
    // is. The change is made in place, so callers cut first to have a B-spline of their own.
    if ((wanted - now).len() <= QEBresfit) bs2_curve_set_ctrlpt(cur(), pole, wanted, data.weight(pole));
}

int pcurve::check_hull_curve_enclosure(curve const&, surface const*, int, int, double*, int, QEBpar_pos*) const {
    return 0;
}

void pcurve::unshare() {
    // A sole owner keeps its B-spline, so repeated calls do not copy again.
    if (m_cur && m_cur.use_count() > 1) m_cur.reset(bs2_curve_copy(cur()));
}
