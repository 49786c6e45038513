/*
 * Widens, smooths and offsets surfaces, handling a spline net one parameter direction at a time as
 * a row of weighted poles. Widening and smoothing work on a copy of the net: the u row and then
 * the v row is taken out, reshaped and put back, and changed() is called before the net goes into
 * a surface. Widening alters the surface it is given, while smoothing and offsetting build a new
 * one for the caller to own. Offsets of planes, spheres, tori and round cones stay of their own
 * kind; the rest become fitted splines.
 */
#include "platform/kernel/bspline/reshaping.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "platform/kernel/bspline/findings.h"
#include "platform/kernel/bspline/knots.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/numbers.h"

double const* extension_info::discontinuities(int& count, int order) const {
    return info.discontinuities(count, order);
}

namespace {

using detail::spline_row;

// Points are poles divided by weights, so a weight of zero or below would throw the surface to
// infinity. The negated test also turns down a weight that is no number.
bool weights_positive(spline_row const& row) {
    for (std::size_t i = 3; i < row.poles.size(); i += 4)
        if (!(row.poles[i] > 0)) return false;
    return true;
}

// A straight strip from the border of the row at `from` to the parameter `to`, as the row runs there.
spline_row strip(spline_row const& row, double from, double to) {
    std::vector<double> ends(std::size_t(2) * row.width);
    detail::evaluate(row, from, 0, 1, ends.data());
    spline_row result;
    result.degree = 1;
    result.width = row.width;
    double const low = std::min(from, to), high = std::max(from, to);
    result.knots = {low, low, high, high};
    std::vector<double> border(ends.begin(), ends.begin() + row.width), far(row.width);
    // With a stored x of 4 and weight 2 the point lies at 2. Slopes of 6 for x and 1 for the
    // weight give 6 - 1 * 4 / 2 = 4, the point's own slope 2 times the weight. A step of 0.5 leads
    // to 6, and 6 / 2 = 3 is where the tangent arrives.
    for (int i = 0; i < row.width; i += 4) {
        double const *p = &ends[i], *slope = &ends[row.width + i], weight = p[3];
        for (int k = 0; k < 3; ++k) // the derivative of the curve itself, not of its weighted poles
            far[i + k] = p[k] + (slope[k] - slope[3] * p[k] / weight) * (to - from);
        far[i + 3] = weight;
    }
    auto const& first = to < from ? far : border;
    auto const& second = to < from ? border : far;
    result.poles = first;
    result.poles.insert(result.poles.end(), second.begin(), second.end());
    return result;
}

// One parameter direction of a surface on its way to a wider range.
class widening {
public:
    // The quarter is taken of the range at the start, so growth at the low end does not raise the
    // allowance at the high one: a row from 0 to 8 may run on by 2 at either end. It is computed
    // from m_row, which must therefore stay declared before m_near.
    widening(spline_row row, int& form, extension_info& report)
        : m_row(std::move(row)), m_near(0.25 * (m_row.high() - m_row.low())), m_form(form), m_report(report) {}

    // Moves the row out at the end, so an object serves for one call.
    spline_row to(QEBinterval const& wanted) {
        if (wanted.low() < m_row.low() - QEBresnor) grow(m_row.low(), wanted.low());
        if (wanted.high() > m_row.high() + QEBresnor) grow(m_row.high(), wanted.high());
        return std::move(m_row);
    }

private:
    // The end polynomial serves for a little way only; beyond that it swings off.
    void grow(double from, double to) {
        bool const below = to < from;
        m_form = bs_open;
        if (std::abs(to - from) <= m_near) {
            spline_row longer = m_row;
            detail::extend(longer, std::min(to, m_row.low()), std::max(to, m_row.high()));
            // Even a short way can spoil the weights: one that falls evenly from 1 at 0 to 0.1 at
            // 1 would be -0.125 at 1.25. The trial is then dropped and the strip used.
            if (weights_positive(longer)) {
                m_row = std::move(longer);
                return;
            }
        }
        spline_row first = strip(m_row, from, to), second = m_row;
        // The pieces are joined in the order of their parameters, so a strip above the row goes
        // second.
        if (!below) std::swap(first, second);
        detail::join(first, std::move(second));
        m_row = std::move(first);
        // The strip takes over the slope at the border but not the curvature, hence a break of
        // order 2.
        m_report.info.add(from, 2);
    }

    spline_row m_row;
    double m_near;
    int& m_form;
    extension_info& m_report;
};

// A direction that closes has no end to move: beyond it the surface would lie on itself. So it would beyond a pole, as
// the bits of `poles` tell them: 1 the low end, 2 the high one. None can be made boundless.
QEBinterval grown(QEBinterval const& now, QEBinterval const& wanted, spline_row const& row, int form, int poles) {
    bool const closes = form != bs_open || detail::ends_meet(row, QEBresabs);
    // Two finite ends can still be too far apart: from -1e308 to 1e308 the length overflows.
    if (closes || !wanted.is_finite() || !std::isfinite(wanted.length())) return now;
    // The result never shrinks the present range. From 0 to 1 with -1 to 3 wanted and a pole at
    // the low end, it is 0 to 3.
    return {poles & 1 ? now.low() : std::min(now.low(), wanted.low()),
            poles & 2 ? now.high() : std::max(now.high(), wanted.high())};
}

} // namespace

// Returns the range the surface has afterwards. The early returns leave the surface, `u` and `v`
// untouched.
QEBpar_box extend_surface(surface& s, QEBpar_box const& wanted, int, extension_info& u, extension_info& v) {
    TOLMExceptionCheck("extend_surface");
    QEBpar_box const now = s.param_range();
    if (!is_spline(&s) || wanted.is_empty() || now >> wanted) return now;
    auto& shape = static_cast<spline&>(s);
    bs3_surf_def const* const present = shape.sur(-1.0);
    if (!present || !present->get_sur()) return now;

    // All on a copy: an error up to here leaves the surface as it was.
    bs_surface_data net = *present->get_sur();
    QEBpar_box const target(grown(now.u_range(), wanted.u_range(), net.row_u(), net.form_u, net.pole_u),
                            grown(now.v_range(), wanted.v_range(), net.row_v(), net.form_v, net.pole_v));
    if (now >> target) return now;
    extension_info in_u, in_v;
    if (!(now.u_range() >> target.u_range()))
        net.set_row_u(widening(net.row_u(), net.form_u, in_u).to(target.u_range()));
    if (!(now.v_range() >> target.v_range()))
        net.set_row_v(widening(net.row_v(), net.form_v, in_v).to(target.v_range()));
    net.changed();

    bool const limited = s.subsetted();
    if (shape.def().exact()) {
        s.unshare();
        *shape.sur(-1.0)->get_sur() = std::move(net); // in place: callers keep the pointer
    } else {
        // The new definition holds just the widened net, with the old fit tolerance. A new spline
        // does not take over the sense, so it is noted before the assignment and restored after
        // it.
        bool const reversed = shape.reversed();
        shape = spline(new exact_spl_sur(new bs3_surf_def(std::move(net)), shape.fitol()));
        if (shape.reversed() != reversed) shape.negate();
    }
    // A limited surface may have a net that already reaches the target. With a net from 0 to 10,
    // limits 2 to 4 and 1 to 5 wanted, the row stays as it is and only the limits move.
    if (limited) s.limit(target);
    s.update_discontinuities();
    u = std::move(in_u);
    v = std::move(in_v);
    return s.param_range();
}

namespace {

// Smooths the joints of one direction; false when nothing had to move.
bool smooth_row(spline_row& row, double distance_tol, double angle_tol) {
    bool changed = false;
    int first = row.degree + 1; // the run's first knot; its joint is the pole before
    for (std::size_t i = 1; i + 1 < row.runs.size(); first += row.runs[i++].multiplicity) {
        // Only where the multiplicity equals the degree does the curve pass through a pole at an
        // inner knot. For a cubic with knots 0 0 0 0 1 1 1 2 2 2 2, `first` is 4 and the joint is
        // pole 3.
        if (row.runs[i].multiplicity != row.degree) continue;
        double const before = row.runs[i].knot - row.runs[i - 1].knot;
        double const behind = row.runs[i + 1].knot - row.runs[i].knot;
        double* const joint = &row.poles[std::size_t(first - 1) * row.width];
        double const *const last = joint - row.width, *const next = joint + row.width;

        std::vector<double> moved(row.width);
        double kink = 0.0, farthest = 0.0;
        for (int c = 0; c < row.width; c += 4) {
            // This is the place where the slopes on both sides agree. With spans of 1 before and 3
            // behind, and neighbours at 0 and 4, the joint goes to (3 * 0 + 1 * 4) / 4 = 1.
            // Weights are averaged as well, since the slopes are those of the weighted poles.
            for (int k = 0; k < 4; ++k)
                moved[c + k] = (behind * last[c + k] + before * next[c + k]) / (before + behind);
            auto const at = [c](double const* p) {
                return QEBposition(p[c] / p[c + 3], p[c + 1] / p[c + 3], p[c + 2] / p[c + 3]);
            };
            QEBvector const in = at(joint) - at(last), out = at(next) - at(joint);
            kink = std::max(kink, std::atan2((in * out).len(), dot(in, out)));
            farthest = std::max(farthest, at(joint).distance_to_point(at(moved.data())));
        }
        // The worst values across the whole width decide, so a joint moves in all its columns or
        // in none. A kink of angle_tol or more counts as an edge to keep.
        if (kink < QEBresnor || kink >= angle_tol || farthest > distance_tol) continue;
        std::copy(moved.begin(), moved.end(), joint);
        changed = true;
    }
    return changed;
}

} // namespace

// Returns 0 when there is no net to work on and 1 otherwise. With 1, `smoothed` is still null if
// no joint had to move.
int sg_smooth_surface_at_disc(spline const& s, double distance_tol, double angle_tol, spline*& smoothed) {
    TOLMExceptionCheck("sg_smooth_surface_at_disc");
    smoothed = nullptr;
    bs3_surf_def const* const own = s.sur(-1.0);
    if (!own || !own->get_sur()) return 0;
    bs_surface_data net = *own->get_sur();
    bool changed = false;
    if (spline_row row = net.row_u(); smooth_row(row, distance_tol, angle_tol)) {
        net.set_row_u(std::move(row));
        changed = true;
    }
    // Read after the u row went back, so v is measured on the net as already smoothed in u.
    if (spline_row row = net.row_v(); smooth_row(row, distance_tol, angle_tol)) {
        net.set_row_v(std::move(row));
        changed = true;
    }
    if (!changed) return 1;
    net.changed();
    std::unique_ptr<spline> result(new spline(new bs3_surf_def(std::move(net))));
    if (s.reversed()) result->negate();
    smoothed = result.release();
    return 1;
}

namespace {

surface* offset_of(plane const& p, double distance) {
    auto moved = std::make_unique<plane>(p);
    moved->root = p.root + p.normal * distance;
    return moved.release();
}

// Radii below 0 are hollow, so the sum tells both size and side.
surface* offset_of(sphere const& s, double distance) {
    auto moved = std::make_unique<sphere>(s);
    moved->radius = s.radius + distance;
    return std::abs(moved->radius) < QEBresabs ? nullptr : moved.release();
}

surface* offset_of(torus const& t, double distance) {
    auto moved = std::make_unique<torus>(t);
    moved->minor_radius = t.minor_radius + distance;
    return std::abs(moved->minor_radius) < QEBresabs ? nullptr : moved.release();
}

surface* offset_of(cone const& c, double distance) {
    auto moved = std::make_unique<cone>(c);
    // A negative cosine means the normal points to the axis, so a positive distance then makes the
    // cone thinner.
    double const outward = c.cosine < 0 ? -distance : distance;
    if (!c.cylinder()) {
        // The same cone, farther along its axis.
        double const widening = c.cosine < 0 ? -c.sine : c.sine;
        // With sine 0.6, cosine 0.8 and distance 3 the centre goes back by 5. At a given height
        // the radius grows by 5 * 0.6 / 0.8 = 3.75, which is 3 measured square to the slope.
        moved->base.centre = c.base.centre - c.base.normal * (outward / widening);
        return moved.release();
    }
    double const radius = c.base.major.len() + outward;
    if (std::abs(radius) < QEBresabs) return nullptr;
    moved->base.major = normalise(c.base.major) * std::abs(radius);
    if (radius < 0) moved->negate(); // beyond the axis the old normal points the other way
    return moved.release();
}

surface* fitted_offset(surface const& base, QEBbox const& box, double distance, int& error) {
    spline const exact(is_spline(&base) ? new off_spl_sur(base, distance)
                                        : new off_spl_sur(base, distance, base.param_range(box)));
    // The copy gives the result a net of its own, as `exact` ends with this function.
    std::unique_ptr<spline> result(new spline(bs3_surface_copy(exact.sur(QEBresfit))));
    if (exact.reversed() != result->reversed()) result->negate();
    // Asked of the exact offset: the fit rounds off the cusp at which it turns inside out.
    bs3_surf_def const* const net = result->sur(-1.0);
    if (net && !detail::look_at_normals(exact, *net->get_sur()).vanishes) return result.release();
    error = 1;
    return nullptr;
}

} // namespace

surface* offset_surface(surface const& base, QEBbox const& box, double distance, int& error, TolmOptions const*,
                        void*) {
    if (detail::answers_null("offset_surface")) return nullptr;
    error = 0;
    if (is_plane(&base)) return offset_of(static_cast<plane const&>(base), distance);
    if (is_sphere(&base)) return offset_of(static_cast<sphere const&>(base), distance);
    if (is_torus(&base)) return offset_of(static_cast<torus const&>(base), distance);
    // The offset of an ellipse is no ellipse, so cones with another ratio are fitted.
    if (is_cone(&base) && static_cast<cone const&>(base).base.ratio == 1.0)
        return offset_of(static_cast<cone const&>(base), distance);
    return fitted_offset(base, box, distance, error);
}
