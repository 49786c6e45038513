/*
 * Turns curves and surfaces into B-splines that the caller owns. The bs3 functions choose a way by
 * the kind of shape: lines and planes are built from their ends or corners, an intcurve or spline
 * gives a copy of the B-spline it has, and the rest is fitted to sampled points.
 * detail::fit_surface keeps the surface's own parameters, while detail::fit_surface_evenly
 * exchanges them, through two even_pace objects, for ones that follow the distance covered. Both
 * end in fitted(), which marks the poles and determines the forms. `achieved` receives the error,
 * which is 0 for lines and planes.
 */
#include "platform/kernel/bspline/conversion.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <memory>
#include <vector>

#include "platform/kernel/bspline/interpolation.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/sampling.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Room for knots between the ends, which are farther apart the farther they are from 0, and for slopes over them.
bool sound_range(double low, double high) {
    constexpr double shortest = 1e-100;
    double const far = std::max(std::abs(low), std::abs(high));
    // Also refuses a range that runs backwards or has a NaN at either end, since the comparison is
    // then false.
    return std::isfinite(far) && high - low > std::max(shortest, QEBresmch * far);
}

QEBvector one_sided_derivative(curve const& c, double t, int side) {
    QEBvector slope;
    QEBvector* slopes[] = {&slope};
    c.evaluate(t, NULL_REF, slopes, 1, side);
    return slope;
}

bs3_curve_def* line_of(straight const& line, double low, double high, optional_ref<double> achieved) {
    achieved.set(0.0);
    QEBposition const ends[] = {line.eval_position(low), line.eval_position(high)};
    // Degree 1 with doubled end knots: the line keeps its own parameters, low at the first point
    // and high at the second.
    double const knots[] = {low, low, high, high};
    return bs3_curve_from_ctrlpts(1, 0, 0, 0, 2, ends, nullptr, QEBresabs, 4, knots, QEBresnor);
}

// The curve's own B-spline, turned and cut: nothing is fitted.
bs3_curve_def* own_spline(intcurve const& c, double low, double high, double tol, optional_ref<double> achieved) {
    // A copy, because turning works in place and the curve still needs its own B-spline.
    std::unique_ptr<bs3_curve_def> whole(bs3_curve_copy(c.cur()));
    if (!whole) return nullptr;
    // Before the cut, since low and high are parameters of the curve in the sense in which it
    // runs, not of the stored B-spline.
    if (c.reversed()) bs3_curve_reverse(whole.get());
    return bs3_curve_subset(whole.get(), QEBinterval(low, high), tol, achieved);
}

bs3_surf_def* own_spline(spline const& s, double fit, optional_ref<double> achieved) {
    bs3_surf_def* const own = s.sur(fit);
    achieved.set(s.fitol());
    // Either way the caller gets a net of its own, and the one held by the surface stays
    // untouched.
    return s.subsetted() ? bs3_surface_subset(own, s.param_range()) : bs3_surface_copy(own);
}

bs3_surf_def* bilinear(surface const& s, QEBpar_box const& over) {
    QEBpar_pos const low = over.low(), high = over.high();
    // v runs fastest: both corners at low u come first, then both at high u. Swapping the middle
    // two would exchange the directions of the net.
    QEBposition const corners[] = {s.eval_position(low), s.eval_position({low.u, high.v}),
                                   s.eval_position({high.u, low.v}), s.eval_position(high)};
    double const u[] = {low.u, low.u, high.u, high.u};
    double const v[] = {low.v, low.v, high.v, high.v};
    int no_pole_u = 0, no_pole_v = 0;
    return bs3_surface_from_ctrlpts(1, 0, bs_open, no_pole_u, 2, 1, 0, bs_open, no_pole_v, 2, corners, nullptr,
                                    QEBresabs, 4, u, 4, v, QEBresnor);
}

// Leaves out kinks at the ends or within QEBresnor of them, where a break would leave a sliver of
// a span. Over [0, 1] the kinks 0, 0.5 and 1 give 0.5 alone.
std::vector<double> inner_kinks(double const* first, int count, QEBinterval const& range) {
    std::vector<double> inside;
    std::copy_if(first, first + count, std::back_inserter(inside),
                 [&](double t) { return t > range.low() + QEBresnor && t < range.high() - QEBresnor; });
    return inside;
}

// Lets boundless directions run over [0, 1] and says how the surface's own parameters get there.
QEBpar_transf squeeze_boundless(surface const& s, bs3_surf_def* net, QEBpar_box const& over) {
    QEBpar_transf map;
    // The question is whether the surface itself is boundless. The box has already cut `over` down
    // to a finite stretch.
    if (!s.param_range_u().is_finite()) {
        map.identity = 0;
        map.u_scale = 1.0 / over.u_range().length();
        // New parameter = old one * scale + offset. For a stretch from 10 to 30 the scale is 0.05
        // and the offset -0.5, so 10 goes to 0 and 30 to 1.
        map.u_offset = -over.low().u * map.u_scale;
        bs3_surface_reparam_u(0.0, 1.0, net);
    }
    if (!s.param_range_v().is_finite()) {
        map.identity = 0;
        map.v_scale = 1.0 / over.v_range().length();
        map.v_offset = -over.low().v * map.v_scale;
        bs3_surface_reparam_v(0.0, 1.0, net);
    }
    return map;
}

bs3_surf_def* fitted(detail::net_function const& point, detail::net_fit const& fit, surface const& s,
                     QEBpar_box const& over, optional_ref<double> achieved) {
    double error = 0.0;
    auto result = std::make_unique<bs3_surf_def>(detail::fit_net(point, fit, error));
    bs_surface_data& net = *result->get_sur();
    // 1 stands for a pole at the low end, 2 for one at the high end and 3 for both. The ends of
    // `over` serve for evenly paced nets too, because even_pace leaves the ends of a range in
    // place.
    net.pole_u = s.singular_at_u(over.low().u) + 2 * s.singular_at_u(over.high().u);
    net.pole_v = s.singular_at_v(over.low().v) + 2 * s.singular_at_v(over.high().v);
    bs3_surface_determine_form_u(result.get());
    bs3_surface_determine_form_v(result.get());
    achieved.set(error);
    return result.release();
}

} // namespace

bs3_curve_def* detail::fit_curve(curve const& c, double low, double high, double tol, optional_ref<double> achieved) {
    QEBvector const at_low = one_sided_derivative(c, low, 0);
    QEBvector const at_high = one_sided_derivative(c, high, 1);
    row_fit fit;
    fit.low = low;
    fit.high = high;
    fit.breaks = detail::breaks_of(c, low, high);
    // The fit gets bare pointers to the first of three coordinates, so both vectors have to live
    // until fit_row is done.
    fit.ends = {&at_low.x, &at_high.x};
    fit.tolerance = detail::tolerance_at(c.eval_position(low), detail::tolerance_or(tol, QEBresabs));

    double error = 0.0;
    auto const point = [&c](double t, double* value) {
        QEBposition const p = c.eval_position(t);
        value[0] = p.x, value[1] = p.y, value[2] = p.z;
    };
    detail::spline_row const row = detail::fit_row(point, fit, error);
    auto result = std::make_unique<bs3_curve_def>(detail::curve_of(row, 0, 3));
    bs3_curve_determine_form(result.get());
    achieved.set(error);
    return result.release();
}

bs3_surf_def* detail::fit_surface(surface const& s, QEBpar_box const& over, double tol, optional_ref<double> achieved) {
    int in_u = 0, in_v = 0;
    double const* const kinks_u = s.discontinuities_u(in_u, 1);
    double const* const kinks_v = s.discontinuities_v(in_v, 1);
    // The fit has to know where the surface bends sharply, or it would try to smooth over the
    // kinks.
    detail::net_fit const fit{over.u_range(), over.v_range(), inner_kinks(kinks_u, in_u, over.u_range()),
                              inner_kinks(kinks_v, in_v, over.v_range()), tol};
    auto const point = [&s](double u, double v, QEBposition& p, QEBvector* du, QEBvector* dv, QEBvector* duv) {
        QEBvector first[2], second[3];
        s.eval({u, v}, p, du || dv ? first : nullptr, duv ? second : nullptr);
        if (du) *du = first[0];
        if (dv) *dv = first[1];
        // The second derivatives come as uu, uv, vv, so the mixed one is in the middle.
        if (duv) *duv = second[1];
    };
    return fitted(point, fit, s, over, achieved);
}

namespace {

// One direction of a surface, whose parameter is exchanged for one over the same range that keeps step with the way
// that the surface covers there, in the mean of a few lines across.
class even_pace {
public:
    // The surface is kept by reference in the stored functions and has to outlive this object.
    even_pace(surface const& s, bool along_u, QEBinterval const& range, QEBinterval const& across) : m_range(range) {
        constexpr int lines = 5;
        for (int i = 0; i < lines; ++i) {
            // The lines lie at 0.1, 0.3, 0.5, 0.7 and 0.9 of the range across. None runs along an
            // edge, which may have shrunk to a pole and would cover no way.
            double const beside = across.interpolate((i + 0.5) / lines);
            m_lines.push_back([&s, along_u, beside](double t, QEBposition& p, QEBvector& d1, QEBvector& d2) {
                QEBvector first[2], second[3];
                s.eval(along_u ? QEBpar_pos{t, beside} : QEBpar_pos{beside, t}, p, first, second);
                d1 = first[along_u ? 0 : 1];
                d2 = second[along_u ? 0 : 2];
            });
        }
        constexpr int steps = 256;
        // A table of the way covered up to each of 257 stops. Later questions measure only from
        // the stop before, not from the low end.
        m_stops.push_back({range.low(), 0.0});
        for (int i = 1; i <= steps; ++i) {
            double const t = range.interpolate(double(i) / steps);
            m_stops.push_back({t, m_stops.back().way + way(m_stops.back().t, t)});
        }
    }

    double whole_way() const { return m_stops.back().way; }
    // Divides by the whole way, which must be above 0. fit_surface_evenly makes sure of that
    // before it asks.
    double even(double own) const { // the new parameter of an old one
        // The search leaves out the first and the last stop, so `next` can always be read and
        // always has a stop before it, even for a parameter at an end.
        auto const next = std::upper_bound(m_stops.begin() + 1, m_stops.end() - 1, own,
                                           [](double t, stop const& each) { return t < each.t; });
        double const covered = std::prev(next)->way + way(std::prev(next)->t, own);
        return m_range.interpolate(std::clamp(covered / whole_way(), 0.0, 1.0));
    }
    // The inverse of even(). Answers are kept, because each costs a search with many arc lengths
    // and a fit over a grid asks for the same parameter again and again. This const method
    // therefore writes to m_known.
    double own(double even) const {
        auto const [place, is_new] = m_known.try_emplace(even);
        if (is_new) place->second = found(even);
        return place->second;
    }

private:
    struct stop {
        double t, way; // from the low end
    };

    double way(double from, double to) const {
        // The sum over the lines serves as well as their mean, since only its ratio to whole_way()
        // is used.
        double sum = 0.0;
        for (detail::curve_eval const& line : m_lines) sum += detail::arc_length(line, {}, from, to);
        return sum;
    }

    double found(double even) const {
        // The ends are answered exactly, so the edges of the net lie on the edges of the surface.
        if (even <= m_range.low()) return m_range.low();
        if (even >= m_range.high()) return m_range.high();
        double const wanted = whole_way() * (even - m_range.low()) / m_range.length();
        auto const next = std::upper_bound(m_stops.begin() + 1, m_stops.end() - 1, wanted,
                                           [](double covered, stop const& each) { return covered < each.way; });
        // False position between two stops. An end that stays twice counts half, or it might stay for good.
        stop low = *std::prev(next), high = *next;
        // How far the way at each end is from the wanted one: below is at most 0, above at least
        // 0. With below -2 and above 6 over a stretch from 0 to 8, the first try is at t = 2.
        double below = low.way - wanted, above = high.way - wanted;
        // The test also keeps the divisor in the next line above 0. If 60 rounds are not enough,
        // the middle of what is left is the answer.
        for (int i = 0, stayed = 0; i < 60 && above - below > 1e-14 * whole_way(); ++i) {
            double const t = std::clamp(low.t - below * (high.t - low.t) / (above - below), low.t, high.t);
            // Measured from the fixed stop rather than from `low`, so rounding does not add up
            // from round to round.
            double const off = std::prev(next)->way + way(std::prev(next)->t, t) - wanted;
            if (std::abs(off) <= 1e-14 * whole_way()) return t;
            if (off < 0.0) {
                low.t = t, below = off;
                if (stayed == 1) above *= 0.5;
                stayed = 1;
            } else {
                high.t = t, above = off;
                if (stayed == 2) below *= 0.5;
                stayed = 2;
            }
        }
        return 0.5 * (low.t + high.t);
    }

    QEBinterval m_range;
    std::vector<detail::curve_eval> m_lines;
    std::vector<stop> m_stops;
    mutable std::map<double, double> m_known;
};

// The derivative of a function at an end of its range, from three values inside.
template <class Function>
QEBvector end_slope(double t, QEBinterval const& range, Function const& value) {
    // The step points towards the middle of the range, so neither value falls outside. The formula
    // is exact for parabolas: for t * t on [0, 1] at t = 1 the step is -0.0001, the weighted sum
    // -0.0004 and the slope 2.
    double const step = (t < range.mid_pt() ? 1e-4 : -1e-4) * range.length();
    return (value(t + step) * 4.0 - value(t) * 3.0 - value(t + 2.0 * step)) * (0.5 / step);
}

} // namespace

bs3_surf_def* detail::fit_surface_evenly(surface const& s, QEBpar_box const& over, double tol,
                                         optional_ref<double> achieved) {
    QEBinterval const in_u = over.u_range(), in_v = over.v_range();
    even_pace const u_pace(s, true, in_u, in_v), v_pace(s, false, in_v, in_u);
    // A direction without length has no pace to keep. Written as a negation so that a NaN ends
    // here as well.
    if (!(u_pace.whole_way() > QEBresabs && v_pace.whole_way() > QEBresabs)) return nullptr;

    int count_u = 0, count_v = 0;
    double const* const kinks_u = s.discontinuities_u(count_u, 1);
    double const* const kinks_v = s.discontinuities_v(count_v, 1);
    net_fit fit{in_u, in_v, inner_kinks(kinks_u, count_u, in_u), inner_kinks(kinks_v, count_v, in_v), tol};
    // The net is fitted in the new parameters, so the kinks have to be moved there too.
    for (double& kink : fit.breaks_u) kink = u_pace.even(kink);
    for (double& kink : fit.breaks_v) kink = v_pace.even(kink);

    // The point of the surface for a pair of new parameters, as a vector, because end_slope has to
    // scale and subtract such values.
    auto const place = [&](double u, double v) {
        return s.eval_position({u_pace.own(u), v_pace.own(v)}) - QEBposition();
    };
    auto const slope_v = [&](double u, double v) {
        return end_slope(v, in_v, [&](double at) { return place(u, at); });
    };
    auto const point = [&](double u, double v, QEBposition& p, QEBvector* du, QEBvector* dv, QEBvector* duv) {
        p = QEBposition() + place(u, v);
        if (du) *du = end_slope(u, in_u, [&](double at) { return place(at, v); });
        if (dv) *dv = slope_v(u, v);
        // A slope along u of slopes along v, which takes nine points of the surface.
        if (duv) *duv = end_slope(u, in_u, [&](double at) { return slope_v(at, v); });
    };
    return fitted(point, fit, s, over, achieved);
}

bs3_curve_def* bs3_curve_make_str(straight const& line, double low, double high, double,
                                  optional_ref<double> achieved) {
    if (detail::answers_null("bs3_curve_make_str") || !sound_range(low, high)) return nullptr;
    // The tolerance goes unused, since a line needs no fit.
    return line_of(line, low, high, achieved);
}

bs3_curve_def* bs3_curve_make_ell(ellipse const& c, double low, double high, double tol,
                                  optional_ref<double> achieved) {
    if (detail::answers_null("bs3_curve_make_ell") || !sound_range(low, high)) return nullptr;
    return detail::fit_curve(c, low, high, tol, achieved);
}

bs3_curve_def* bs3_curve_make_cur(curve const& c, double low, double high, double tol, optional_ref<double> achieved) {
    // An undefined curve has no points to sample. Past this line the kind decides, and whatever is
    // neither straight nor an intcurve is fitted.
    if (detail::answers_null("bs3_curve_make_cur") || !sound_range(low, high) || c.undefined()) return nullptr;
    if (is_straight(&c)) return line_of(static_cast<straight const&>(c), low, high, achieved);
    if (is_intcurve(&c)) return own_spline(static_cast<intcurve const&>(c), low, high, tol, achieved);
    return detail::fit_curve(c, low, high, tol, achieved);
}

bs3_surf_def* bs3_surface_make_sur(surface const& s, QEBbox const& box, double fit, optional_ref<double> achieved,
                                   optional_ref<QEBpar_transf> map) {
    if (detail::answers_null("bs3_surface_make_sur")) return nullptr;
    map.set(QEBpar_transf());
    // A caller may ask for a closer fit than QEBresfit, but not for a looser one.
    double const tol = std::min(detail::tolerance_or(fit, QEBresabs), QEBresfit);
    // Before the box is looked at: a spline comes back over its whole range, whatever the box.
    if (is_spline(&s)) return own_spline(static_cast<spline const&>(s), tol, achieved);

    QEBpar_box const over = s.param_range(box);
    // A boundless surface in a boundless box ends here, as there is no finite stretch to cover.
    if (!sound_range(over.low().u, over.high().u) || !sound_range(over.low().v, over.high().v)) return nullptr;
    achieved.set(0.0);
    bs3_surf_def* const net = is_plane(&s) ? bilinear(s, over) : detail::fit_surface(s, over, tol, achieved);
    // Without a map the net keeps the surface's own parameters, since the caller could not be told
    // of the change.
    if (net && map) *map = squeeze_boundless(s, net, over);
    return net;
}
