#include "platform/kernel/bspline/projection.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <memory>
#include <memory_resource>
#include <optional>

#include "platform/kernel/bspline/greatest_value.h"
#include "platform/kernel/bspline/interpolation.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/parameter_lines.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/sampling.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/bspline/surface_trail.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/numbers.h"

namespace detail {

namespace {

bs_curve_data straight_line(QEBinterval const& range, QEBpar_pos const& from, QEBpar_pos const& to) {
    bs_curve_data line;
    line.degree = 1;
    line.knots = {range.low(), range.low(), range.high(), range.high()};
    line.poles = {from.u, from.v, 0.0, 1.0, to.u, to.v, 0.0, 1.0};
    line.changed();
    return line;
}

// The straight way between the feet of both ends, where it meets the curve all along: then no others have to be sought.
// The way to an end from the middle tells on which side of a seam it is meant.
std::optional<bs_curve_data> straight_between_ends(curve_eval const& curve, QEBinterval const& range,
                                                   foot_target const& target, double tol, double& achieved) {
    auto const place = [&](double share) {
        QEBposition p;
        QEBvector d1, d2;
        curve(range.interpolate(share), p, d1, d2);
        return p;
    };
    foot_walker walker(target);
    bool const may_go_round = target.periods.len_sq() > 0.0;
    auto const step_over = [&](double between, double end) {
        if (may_go_round) walker.step(place(between));
        return walker.step(place(end));
    };
    QEBposition const middle = place(0.5);
    QEBpar_pos const from_middle = walker.step(middle), from = step_over(0.25, 0.0);
    walker.start(from_middle, middle);
    QEBpar_pos const to = step_over(0.75, 1.0);
    QEBpar_vec const way = to - from;
    double worst = 0.0;
    for (int i = 0; i <= 32; ++i) { // each second place at an odd one, where waves of the surface don't meet the line
        double const share = (i / 2 + (i % 2 ? 0.382 : 0.0)) / 16.0;
        QEBpar_pos const uv = from + QEBpar_vec{share * way.du, share * way.dv};
        double const off = target.point(uv).distance_to_point(place(share));
        if (!(off <= tol)) return std::nullopt;
        worst = std::max(worst, off);
    }
    achieved = worst;
    return straight_line(range, from, to);
}

// Parameter lines and all lines on planes come out exact. What meets the way where that is known may still swing round
// it in between: a surface that was fitted anew has its knots there.
std::optional<bs_curve_data> straight_fit(surface_trail& trail, foot_target const& target, QEBinterval const& range,
                                          double tol, double& achieved) {
    QEBpar_pos const from = trail.known().begin()->second, to = trail.known().rbegin()->second;
    double worst = 0.0;
    auto const keeps_to_line = [&](double t, QEBpar_pos const& uv) {
        double const share = (t - range.low()) / range.length();
        QEBpar_pos const on_line{from.u + share * (to.u - from.u), from.v + share * (to.v - from.v)};
        worst = std::max(worst, target.point(on_line).distance_to_point(target.point(uv)));
        return worst <= tol;
    };
    std::vector<double> between;
    for (auto const& [t, uv] : trail.known()) {
        if (!keeps_to_line(t, uv)) return std::nullopt;
        if (auto const next = trail.known().upper_bound(t); next != trail.known().end())
            between.push_back(t + 0.382 * (next->first - t));
    }
    for (double const t : between)
        if (!keeps_to_line(t, trail.at(t))) return std::nullopt;
    achieved = worst;
    return straight_line(range, from, to);
}

} // namespace

namespace {

double usual_slack() { return 10 * QEBresabs; } // between an edge and its faces

// How far a curve was found to lie off its surface.
struct gaps_so_far {
    double last, worst;
};

// A surface that closes without a period is there on both sides of its seam. An edge that runs along it, told with few
// digits, is now a hair nearer to the one and now to the other, and has to keep to one of them.
bool keeps_its_side(foot_target const& target, QEBpar_pos const& here, QEBpar_pos const& there, double gap,
                    gaps_so_far const& known) {
    auto const is_far = [](double a, double b, QEBinterval const& range, double period) {
        return period == 0.0 && range.is_finite() && std::abs(a - b) > 0.5 * range.length();
    };
    return gap <= 16.0 * known.worst && (is_far(here.u, there.u, target.range.u_range(), target.periods.du) ||
                                         is_far(here.v, there.v, target.range.v_range(), target.periods.dv));
}

// A search that starts beside a fold or a crease may get stuck there. Where it leaves the point notably farther off
// than the last one, a search over the whole surface has the last word. It must come much nearer, though: the way of a
// curve beside the surface should not jump between two sheets that are about as far off.
found_foot foot_near(foot_target const& target, QEBposition const& p, optional_ref<QEBpar_pos const> guess,
                     gaps_so_far& known) {
    found_foot foot = target.foot(p, guess);
    double gap = foot.place.distance_to_point(p);
    if (guess && gap > std::max(usual_slack(), 1.5 * known.last)) {
        found_foot const anywhere = target.foot(p, NULL_REF);
        double const least = anywhere.place.distance_to_point(p);
        if (least < 0.5 * gap) {
            if (!keeps_its_side(target, foot.uv, anywhere.uv, gap, known)) foot = anywhere;
            gap = least;
        }
    }
    known = {guess ? gap : 0.0, std::max(known.worst, gap)};
    return foot;
}

// Takes a target whose foot is a plain search.
foot_target with_sure_feet(foot_target plain, double gap = 0.0) {
    foot_target sure = plain;
    sure.foot = [plain = std::move(plain), known = std::make_shared<gaps_so_far>(gap, gap)](
                    QEBposition const& p, optional_ref<QEBpar_pos const> guess) {
        return foot_near(plain, p, guess, *known);
    };
    return sure;
}

} // namespace

foot_target target_of(surface const& s, double gap) {
    foot_target target;
    target.range = s.param_range();
    target.periods = {s.param_period_u(), s.param_period_v()};
    target.point = [&s](QEBpar_pos const& uv) { return s.eval_position(uv); };
    target.foot = [&s](QEBposition const& p, optional_ref<QEBpar_pos const> guess) {
        found_foot foot;
        s.point_perp(p, foot.place, NULL_REF, NULL_REF, guess, foot.uv);
        return foot;
    };
    target.poles = singular_lines(s);
    return with_sure_feet(std::move(target), gap);
}

foot_target target_of(bs3_surf_def const* s) {
    foot_target target;
    target.range = bs3_surface_range(s);
    target.periods = {bs3_surface_periodic_u(s) ? target.range.u_range().length() : 0.0,
                      bs3_surface_periodic_v(s) ? target.range.v_range().length() : 0.0};
    target.point = [s](QEBpar_pos const& uv) {
        QEBposition p;
        bs3_surface_eval(uv, s, p);
        return p;
    };
    target.foot = [s](QEBposition const& p, optional_ref<QEBpar_pos const> guess) {
        found_foot foot{bs3_surface_invert(p, s, guess), {}};
        bs3_surface_eval(foot.uv, s, foot.place);
        return foot;
    };
    int const collapsed_u = bs3_surface_poles_u(s), collapsed_v = bs3_surface_poles_v(s);
    target.poles = singular_lines(target.range, target.point, [&](bool of_u, double value) {
        double const low = of_u ? target.range.low().u : target.range.low().v;
        return ((of_u ? collapsed_u : collapsed_v) & (value == low ? 1 : 2)) != 0;
    });
    return with_sure_feet(std::move(target));
}

bs_curve_data fit_on_surface(curve_eval const& curve, QEBinterval const& range, std::vector<double> const& breaks,
                             foot_target const& target, double tol, double& achieved,
                             optional_ref<QEBpar_pos const> start) {
    QEBposition middle;
    QEBvector d1, d2;
    curve(range.mid_pt(), middle, d1, d2);
    tol = tolerance_at(middle, tol);
    if (!start && target.poles.empty())
        if (auto line = straight_between_ends(curve, range, target, tol, achieved)) return *line;
    surface_trail trail(curve, range, breaks, target, tol, start);
    double off = 0.0, speed = QEBresmch;
    for (auto const& [t, uv] : trail.known()) {
        QEBposition p;
        QEBvector d1, d2;
        curve(t, p, d1, d2);
        off = std::max(off, p.distance_to_point(target.point(uv)));
        speed = std::max(speed, d1.len());
    }
    bool const beside = off > usual_slack();
    // Under a curve beside the surface a trace that strays by so little of the distance is still as near as can be.
    if (beside) tol = std::max(tol, std::min(off / 16, QEBresfit / 2));
    std::vector<double> const bridge_ends = trail.bridge_ends();
    if (bridge_ends.empty())
        if (auto line = straight_fit(trail, target, range, tol, achieved)) return *line;

    row_fit fit;
    fit.low = range.low();
    fit.high = range.high();
    fit.width = 2;
    fit.breaks = breaks;
    fit.breaks.insert(fit.breaks.end(), bridge_ends.begin(), bridge_ends.end());
    std::sort(fit.breaks.begin(), fit.breaks.end());
    fit.tolerance = tol;
    if (beside) fit.shortest = tol / speed;
    fit.miss = [&target](double, double const* foot, double const* fitted) {
        return target.point({foot[0], foot[1]}).distance_to_point(target.point({fitted[0], fitted[1]}));
    };
    auto const foot = [&trail](double t, double* value) {
        QEBpar_pos const uv = trail.at(t);
        value[0] = uv.u, value[1] = uv.v;
    };
    spline_row const fitted = fit_row(foot, fit, achieved);
    // Over a valley the foot jumps from side to side, at most twice the distance, and the trace runs through between.
    if (beside && achieved > tol) achieved = std::max(tol, achieved - 2 * off);
    return curve_of(fitted, 0, 2);
}

} // namespace detail

namespace {

bool misses(curve const& c, QEBinterval const& range) {
    QEBinterval const own = c.param_range();
    return !c.periodic() && own.is_finite() &&
           (range.low() > own.high() - QEBresnor || range.high() < own.low() + QEBresnor);
}

// A length on the surface as a distance in parameters, where the surface moves slowest.
double in_parameters(double length, surface const& s, QEBpar_pos const& uv) {
    QEBposition p;
    QEBvector first[2];
    s.eval(uv, p, first);
    double const slowest = std::min(first[0].len(), first[1].len());
    return slowest > QEBresmch ? length / slowest : length;
}

QEBpar_dir direction_on(surface const& s, QEBpar_pos const& uv, QEBvector const& tangent) {
    QEBposition p;
    QEBvector d[2];
    s.eval(uv, p, d);
    double const uu = dot(d[0], d[0]), mixed = dot(d[0], d[1]), vv = dot(d[1], d[1]);
    double const along_u = dot(d[0], tangent), along_v = dot(d[1], tangent);
    QEBpar_dir direction;
    direction.du = along_u * vv - along_v * mixed;
    direction.dv = along_v * uu - along_u * mixed;
    if (double const length = direction.len(); length > 0) direction.du /= length, direction.dv /= length;
    return direction;
}

double clamped(double value, QEBinterval const& range) {
    return range.is_finite() && !range.is_empty() ? std::clamp(value, range.low(), range.high()) : value;
}

bool is_line(curve const& c) {
    bs3_curve_def const* const shape = is_intcurve(&c) ? static_cast<intcurve const&>(c).cur() : nullptr;
    bs_curve_data const* const data = shape ? shape->get_cur() : nullptr;
    return is_straight(&c) || (data && data->count() == 2 && !data->rational);
}

// Of a line on a plane, unless it leads over the border of a B-spline.
std::unique_ptr<bs2_curve_def> line_between_feet(curve const& c, QEBinterval const& range, surface const& s) {
    if (!detail::is_like_plane(s) || !is_line(c)) return nullptr;
    QEBpar_pos feet[2];
    for (int const end : {0, 1}) {
        QEBposition const p = c.eval_position(end ? range.high() : range.low());
        feet[end] = s.param(p);
        if (s.eval_position(feet[end]).distance_to_point(p) > QEBresabs) return nullptr;
    }
    return std::make_unique<bs2_curve_def>(detail::straight_line(range, feet[0], feet[1]));
}

// Up to a hundredth of its size. What leaves the surface has no trace there, and the search for one is long.
bool keeps_to(curve const& c, std::vector<double> const& places, surface const& s) {
    QEBbox box;
    for (double const t : places) box |= QEBbox(c.eval_position(t));
    return std::all_of(places.begin(), places.end(), [&](double t) {
        QEBposition const p = c.eval_position(t);
        return p.distance_to_point(s.eval_position(s.param(p))) <= 0.01 * box.diagonal() + QEBresfit;
    });
}

} // namespace

bool detail::is_like_plane(surface const& s) {
    if (!is_spline(&s) || !static_cast<spline const&>(s).def().exact()) return is_plane(&s);
    bs3_surf_def const* const net = static_cast<spline const&>(s).sur();
    bs_surface_data const* const data = net ? net->get_sur() : nullptr;
    if (!data || data->nu() != 2 || data->nv() != 2 || data->rational_u || data->rational_v) return false;
    QEBvector const sides[] = {data->point(0, 1) - data->point(0, 0), data->point(1, 1) - data->point(1, 0)};
    return (sides[1] - sides[0]).len() < QEBresnor;
}

bs2_curve_def* fit_pcurve_bs2(curve const& c, QEBinterval const& range, surface const& s, double tol, double& space_fit,
                              double& parameter_fit, QEBpar_vec& shift, optional_ref<QEBpar_pos const> start) {
    if (detail::answers_null("fit_pcurve_bs2") || c.undefined()) return nullptr;
    if (!range.is_finite() || !(range.low() < range.high()) || misses(c, range)) return nullptr;
    if (auto line = line_between_feet(c, range, s)) {
        shift = QEBpar_vec();
        return line.release();
    }

    double const gap = start ? s.eval_position(*start).distance_to_point(c.eval_position(range.low())) : 0.0;
    detail::foot_target const target = detail::target_of(s, gap);
    double achieved = 0.0;
    std::unique_ptr<bs2_curve_def> fitted;
    auto const fits = [&](std::vector<double> const& breaks, optional_ref<QEBpar_pos const> from) {
        fitted = std::make_unique<bs2_curve_def>(detail::fit_on_surface(
            detail::eval_of(c), range, breaks, target, detail::tolerance_or(tol, QEBresabs), achieved, from));
        return achieved <= QEBresfit;
    };
    // A curve may go round the surface within a few short spans, between any two places that were looked at. And the
    // way to its start from further inside may lead to the wrong side of a fold.
    if (!fits(detail::breaks_of(c, range.low(), range.high()), start)) {
        std::vector<double> const knots = detail::stations(c, range.low(), range.high(), 1);
        if (!keeps_to(c, knots, s)) return nullptr;
        if (!fits(knots, start) && (start || !fits(knots, s.param(c.eval_position(range.low()))))) return nullptr;
    }

    QEBpar_pos const middle = bs2_curve_position(range.mid_pt(), fitted.get());
    space_fit = std::max(space_fit, achieved);
    parameter_fit = std::max(parameter_fit, in_parameters(achieved, s, middle));
    shift = detail::foot_walker(target).home_shift(middle);
    return fitted.release();
}

bs2_curve_def* bs2_curve_for_curve_on_surf(bs3_curve_def* c, double low, double high, bs3_surf_def* s, double tol) {
    if (detail::answers_null("bs2_curve_for_curve_on_surf")) return nullptr;
    if (!c || !c->get_cur() || !s || !s->get_sur() || !(low < high)) return nullptr;
    QEBinterval const own = bs3_curve_range(c);
    if (!bs3_curve_periodic(c) && (low > own.high() - QEBresnor || high < own.low() + QEBresnor)) return nullptr;

    std::vector<double> breaks = bs3_curve_discontinuities(c, 1);
    std::erase_if(breaks, [&](double t) { return t <= low + QEBresnor || t >= high - QEBresnor; });
    auto const eval = [c](double t, QEBposition& p, QEBvector& d1, QEBvector& d2) { bs3_curve_eval(t, c, p, d1, d2); };
    detail::foot_target const target = detail::target_of(s);
    double achieved = 0.0;
    auto fitted = std::make_unique<bs2_curve_def>(detail::fit_on_surface(
        eval, QEBinterval(low, high), breaks, target, detail::tolerance_or(tol, QEBresabs), achieved));
    if (!(achieved <= QEBresfit)) return nullptr;

    QEBpar_pos const middle = bs2_curve_position((low + high) / 2, fitted.get());
    bs2_curve_par_trans(fitted.get(), QEBpar_transf(detail::foot_walker(target).home_shift(middle)));
    return fitted.release();
}

namespace {

// Where a free-form surface changes from one formula to the next, along u or along v, as far as a curve reaches.
class formula_lines {
public:
    formula_lines(surface const& s, bool of_u, QEBinterval const& reach)
        : m_period(of_u ? s.param_period_u() : s.param_period_v()) {
        if (reach.length() > QEBresnor) m_places = places(s, of_u, m_period > 0.0 ? QEBinterval() : reach);
    }

    bool none_inside() const { return m_places.size() <= 2; }

    // How many lie on the shorter way from one parameter to another. A way along a line meets none.
    int passed(double from, double to) const {
        if (none_inside()) return 0;
        if (m_period > 0.0) to -= m_period * std::round((to - from) / m_period);
        return std::max(0, below(std::max(from, to), false) - below(std::min(from, to), true));
    }

private:
    static std::vector<double> places(surface const& s, bool of_u, QEBinterval const& reach) { // empty: all
        if (s.parametric() == 0) return {};
        spl_sur const& made = static_cast<spline const&>(s).def();
        if (made.type() == off_spl_sur::id())
            if (surface const* base = static_cast<off_spl_sur const&>(made).base()) return places(*base, of_u, reach);
        QEBinterval const across = of_u ? s.param_range_v() : s.param_range_u();
        QEBinterval along = of_u ? s.param_range_u() : s.param_range_v();
        if (!along.is_finite()) return {};
        if (!reach.is_empty()) along = detail::common_part(along, reach);
        if (along.is_empty()) return {};
        if (made.exact()) {
            bs3_surf_def const* const own = static_cast<spline const&>(s).sur();
            if (!own || !own->get_sur()) return {};
            detail::knot_line const& line = of_u ? own->get_sur()->u : own->get_sur()->v;
            return detail::stations(line, of_u ? s.param_period_u() : s.param_period_v(), along.low(), along.high());
        }
        std::unique_ptr<curve> line(of_u ? made.u_line(profile_start(made, across)) : nullptr);
        if (!line)
            line.reset(of_u ? made.u_line(detail::inner_value(across)) : made.v_line(detail::inner_value(across)));
        return line ? detail::stations(*line, along.low(), along.high(), 1) : std::vector<double>();
    }

    // Where a profile stands as it was given: a line there shares it, and elsewhere would be a copy that was moved.
    static double profile_start(spl_sur const& made, QEBinterval const& across) {
        return made.type() == rot_spl_sur::id() ? 0.0 : across.low();
    }

    // Counted on through all turns of a periodic surface, whose first and last line are one.
    int below(double t, bool itself) const {
        double const turns = m_period > 0.0 ? std::floor((t - m_places.front()) / m_period) : 0.0;
        t -= turns * m_period;
        auto const end = itself ? std::upper_bound(m_places.begin(), m_places.end(), t)
                                : std::lower_bound(m_places.begin(), m_places.end(), t);
        return int(turns) * int(m_places.size() - 1) + int(end - m_places.begin());
    }

    std::vector<double> m_places;
    double m_period;
};

struct known_foot {
    QEBpar_pos uv;
    double gap;
};

using known_feet = std::pmr::map<double, known_foot>;

// A straight edge may pass many waves of a surface: each line between two of its formulas brings more places.
std::vector<double> with_waves(std::vector<double> const& places, surface const& s, known_feet const& feet) {
    constexpr int most = 16; // what looks like more is a jump over the seam
    QEBpar_pos low = feet.begin()->second.uv, high = low;
    for (auto const& [t, foot] : feet) {
        low = {std::min(low.u, foot.uv.u), std::min(low.v, foot.uv.v)};
        high = {std::max(high.u, foot.uv.u), std::max(high.v, foot.uv.v)};
    }
    formula_lines const of_u(s, true, QEBinterval(low.u, high.u)), of_v(s, false, QEBinterval(low.v, high.v));
    if (of_u.none_inside() && of_v.none_inside()) return places;

    std::vector<double> all{places.front()};
    for (auto before = feet.begin(), at = std::next(before); at != feet.end(); before = at++) {
        QEBpar_pos const from = before->second.uv, to = at->second.uv;
        int const more = 3 * std::min(of_u.passed(from.u, to.u) + of_v.passed(from.v, to.v), most);
        for (int k = 1; k <= more; ++k) all.push_back(before->first + (at->first - before->first) * k / (more + 1));
        all.push_back(at->first);
    }
    return all;
}

} // namespace

double calculate_curve_tolerance(QEBinterval const& over, curve const& other, QEBinterval const& other_range,
                                 curve const& measured, QEBinterval const&, int) {
    QEBinterval const range = detail::own_part(other, other_range);
    if (!over.is_finite() || over.is_empty() || range.is_empty()) return 0.0;

    detail::curve_eval const eval = detail::eval_of(other);
    std::vector<detail::curve_sample> samples;
    if (range.is_finite())
        samples = detail::samples_of(eval, range, detail::stations(other, range.low(), range.high(), 2));
    auto const gap = [&](double t) {
        QEBposition const p = measured.eval_position(t);
        double const foot = samples.empty() ? other.param(p) : detail::nearest_on_curve(eval, range, 0.0, samples, p);
        return p.distance_to_point(other.eval_position(foot));
    };
    return detail::greatest_value(detail::places_along(measured, over), QEBresabs, gap, gap);
}

namespace {

// How far a curve lies off a surface, place by place. What is known of one place helps at the next.
class surface_gaps {
public:
    surface_gaps(curve const& c, surface const& s, curve_track const& track)
        : m_curve(c), m_surface(s), m_track(track) {}

    known_feet const& feet() const { return m_feet; }
    bool keeps_to_track() const { return m_track && !m_has_left; }

    // By the track, where it meets the curve; else by the foot near that of the nearest place.
    double beside_known(double t) {
        auto at = not_before(t);
        if (at != m_feet.end() && at->first == t) return m_last = at, at->second.gap;
        QEBposition const p = m_curve.eval_position(t);
        if (m_track) {
            QEBpar_pos const uv = m_track(t);
            double const off = p.distance_to_point(m_surface.eval_position(uv));
            if (off <= QEBresabs) {
                m_last = m_feet.emplace_hint(at, t, known_foot{uv, off});
                return off;
            }
            m_has_left = true;
        }
        auto near = at;
        if (at == m_feet.end() || (at != m_feet.begin() && t - std::prev(at)->first < at->first - t))
            near = m_feet.empty() ? at : std::prev(at);
        QEBpar_pos const uv = near == m_feet.end() ? m_surface.param(p) : m_surface.param(p, near->second.uv);
        double const off = p.distance_to_point(m_surface.eval_position(uv));
        m_last = m_feet.emplace_hint(at, t, known_foot{uv, off});
        return off;
    }

    // By the nearest of all feet: a search may stop in a fold, or at a crease, so others set out from all over the
    // surface, and from both neighbours in small steps.
    double surely(double t) {
        auto const here = m_feet.find(t);
        auto const take = [&](QEBpar_pos const& foot) {
            double const off = m_curve.eval_position(t).distance_to_point(m_surface.eval_position(foot));
            if (off < here->second.gap) here->second = {foot, off};
        };
        take(m_surface.param(m_curve.eval_position(t)));
        if (here != m_feet.begin()) take(walked(*std::prev(here), t));
        if (std::next(here) != m_feet.end()) take(walked(*std::next(here), t));
        return here->second.gap;
    }

private:
    // The first known place that doesn't lie before t: mostly the one behind the last.
    known_feet::iterator not_before(double t) {
        if (m_last != m_feet.end() && m_last->first < t)
            if (auto const next = std::next(m_last); next == m_feet.end() || next->first >= t) return next;
        return m_feet.lower_bound(t);
    }

    QEBpar_pos walked(std::pair<double const, known_foot> const& from, double to) const {
        constexpr int steps = 8;
        QEBpar_pos foot = from.second.uv;
        for (int i = 1; i <= steps; ++i)
            foot = m_surface.param(m_curve.eval_position(from.first + (to - from.first) * i / steps), foot);
        return foot;
    }

    curve const& m_curve;
    surface const& m_surface;
    curve_track const& m_track;
    bool m_has_left = false;
    std::pmr::monotonic_buffer_resource m_memory; // hundreds of feet that go together
    known_feet m_feet{&m_memory};
    known_feet::iterator m_last = m_feet.end();
};

} // namespace

double curve_surface_gap(curve const& c, QEBinterval const& range, surface const& s, curve_track const& track,
                         optional_ref<bool> is_right) {
    is_right.set(false);
    if (c.undefined() || !range.is_finite() || range.is_empty()) return 0.0;
    bool const is_simple = !is_intcurve(&c) && !is_spline(&s);
    if (is_simple) {
        auto const farthest = [&](QEBinterval const& over, int steps) {
            double worst = 0.0;
            for (int i = 0; i <= steps; ++i) {
                QEBposition const p = c.eval_position(over.interpolate(double(i) / steps));
                worst = std::max(worst, p.distance_to_point(s.eval_position(s.param(p))));
            }
            return worst;
        };
        if (is_straight(&c) && is_plane(&s)) return farthest(range, 1); // which is at an end
        // Unless it lies on the surface, as most edges do, a line meets it twice at most, a conic four times, and a
        // torus has room for twice as many.
        int const most = (is_straight(&c) ? 2 : 4) * (is_torus(&s) ? 2 : 1);
        double const gap = farthest(detail::own_part(c, range), most + 1);
        if (gap <= 0.1 * QEBresabs) return gap;
    }
    surface_gaps gaps(c, s, track);
    constexpr int few = 12; // it may part from the surface and come back a few times
    std::vector<double> const places = is_simple ? detail::places_along(c, range, few) : detail::places_along(c, range);
    for (double t : places) gaps.beside_known(t);
    double const gap = detail::greatest_value(
        with_waves(places, s, gaps.feet()), QEBresabs, [&](double t) { return gaps.beside_known(t); },
        [&](double t) { return gaps.surely(t); });
    is_right.set(gaps.keeps_to_track());
    return gap;
}

void initialize_fit_arrays(curve const& c, surface const& s, double&, int, int, QEBposition*& on_curve,
                           QEBposition*& on_surface, QEBvector*& tangents, QEBpar_pos*& uv, double*& parameters,
                           double*& distances, QEBpar_dir*& directions, int*& ignore, int& count, int& status, double) {
    TOLMExceptionCheck("initialize_fit_arrays");
    constexpr int places = 7;
    on_curve = tolm_array<QEBposition>(places);
    on_surface = tolm_array<QEBposition>(places);
    tangents = tolm_array<QEBvector>(places);
    uv = tolm_array<QEBpar_pos>(places);
    parameters = tolm_array<double>(places);
    distances = tolm_array<double>(places);
    directions = tolm_array<QEBpar_dir>(places);
    ignore = tolm_array<int>(places);
    count = 0;
    status = 1;

    QEBinterval const range = c.param_range();
    if (c.undefined() || !range.is_finite() || range.is_empty()) return;
    QEBinterval const in_u = s.param_range_u(), in_v = s.param_range_v();
    detail::foot_target const target = detail::target_of(s);
    for (int i = 0; i < places; ++i) {
        parameters[i] = range.interpolate(double(i) / (places - 1));
        c.eval(parameters[i], on_curve[i], tangents[i]);
        // On the surface proper: a curve that overruns a patch then leaves the normal, which shows that it does not
        // project cleanly.
        QEBpar_pos const foot = s.param(on_curve[i]);
        uv[i] = {clamped(foot.u, in_u), clamped(foot.v, in_v)};
        on_surface[i] = s.eval_position(uv[i]);
        distances[i] = on_curve[i].distance_to_point(on_surface[i]);
        directions[i] = direction_on(s, uv[i], tangents[i]);
        ignore[i] = target.pole_at({uv[i], on_surface[i]}) != nullptr;
    }
    count = places;
}
