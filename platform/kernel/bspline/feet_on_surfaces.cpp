// Feet of points on surfaces, and a surface's poles.

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <utility>

#include "platform/kernel/bspline/descent.h"
#include "platform/kernel/bspline/feet.h"
#include "platform/kernel/runtime/numbers.h"

namespace detail {

double pole_size() { return 2.0 * QEBresabs; }

bool singular_line::holds(QEBposition const& place, double tolerance) const {
    return point.distance_to_point(place) <= std::max(reach, tolerance);
}

bool singular_line::holds_all(std::function<QEBposition(double)> const& way, double tolerance) const {
    double constexpr shares[] = {0.0, 0.25, 0.5, 0.75, 1.0};
    return std::all_of(std::begin(shares), std::end(shares),
                       [&](double share) { return holds(way(share), tolerance); });
}

namespace {

// Vertices at a pole are placed less well than others, and so near to it the free coordinate means nothing. On a small
// surface, as in a model that counts in metres, that would be too much of it.
double pole_reach(double size) { return std::clamp(0.01 * size, pole_size(), 5.0 * pole_size()); }

} // namespace

std::vector<singular_line> singular_lines(QEBpar_box const& range, surface_point const& point,
                                          std::function<bool(bool of_u, double value)> const& is_singular) {
    std::vector<singular_line> lines;
    auto const place = [](QEBinterval const& along) { return along.is_finite() ? along.mid_pt() : 0.0; };
    for (bool const of_u : {true, false}) {
        QEBinterval const fixed = of_u ? range.u_range() : range.v_range();
        QEBinterval const free = of_u ? range.v_range() : range.u_range();
        auto const at = [&](double t, double other) {
            return point(of_u ? QEBpar_pos{t, other} : QEBpar_pos{other, t});
        };
        for (bool const high : {false, true}) {
            int const boundless_side = high ? QEBinterval::low_only : QEBinterval::high_only;
            if (fixed.type() == QEBinterval::boundless || fixed.type() == boundless_side) continue;
            double const value = high ? fixed.high() : fixed.low();
            if (!is_singular(of_u, value)) continue;
            // The line may be a tiny circle: then the pole is its middle.
            QEBposition const here = at(value, place(free));
            QEBposition const middle = here + 0.5 * (at(value, free.is_finite() ? free.low() : 0.0) - here);
            double const size = here.distance_to_point(at(place(fixed), place(free)));
            double const side = fixed.is_finite() ? 0.25 * fixed.length() : INFINITY;
            lines.push_back({of_u, high, value, middle, pole_reach(size), side});
        }
    }
    return lines;
}

singular_line const* line_at(std::vector<singular_line> const& lines, QEBpar_pos const& uv, QEBposition const& place,
                             double tolerance) {
    // Both ends of a torus that touches itself in one point lie there: the nearer parameter decides.
    singular_line const* found = nullptr;
    double nearest = INFINITY;
    for (singular_line const& line : lines) {
        double const away = std::abs(line.fixed_of(uv) - line.value);
        if (away > line.side || away >= nearest || !line.holds(place, tolerance)) continue;
        found = &line;
        nearest = away;
    }
    return found;
}

double way_clear_of(singular_line const& pole, std::function<QEBposition(double)> const& curve, double from,
                    double way) {
    // So much of a small surface may be as good as the pole that the usual little step would not lead out of it. A
    // curve that passes beside the pole runs in its own direction again only some way off.
    double const off = pole.point.distance_to_point(curve(from));
    double const clear = off <= pole.reach ? 3.0 * pole.reach : 30.0 * off;
    double share = 1e-4;
    while (share < 0.25 && pole.holds(curve(from + share * way), clear)) share *= 2.0;
    return std::min(share, 0.25) * way;
}

namespace {

using surface_foot = foot_of<QEBpar_pos>;

// One parameter of a surface on the search's way.
//
// On a crease the surface goes on differently to either side. So no step leads over one: it ends there, and the next
// one begins on the side that leads down.
class parameter_way {
public:
    parameter_way(QEBinterval const& range, double period, std::vector<double> const& creases)
        : m_range(range), m_period(period), m_creases(creases) {}

    QEBinterval const& range() const { return m_range; }
    bool below() const { return m_below; } // the search stands on a crease and looks at the side below it
    bool on_crease(double t) const { return std::binary_search(m_creases.begin(), m_creases.end(), t); }

    double moved(double t, double step) const {
        if (ends_at(t, step)) return settled(t);
        double to = t + step;
        if (step > 0) {
            auto const next = std::upper_bound(m_creases.begin(), m_creases.end(), t);
            if (next != m_creases.end()) to = std::min(to, *next);
        } else if (step < 0) {
            auto const next = std::lower_bound(m_creases.begin(), m_creases.end(), t);
            if (next != m_creases.begin()) to = std::max(to, *std::prev(next));
        }
        return settled(to);
    }

    // At the end of the range, on a crease that holds the search, or on one whose other side it looks at.
    bool ends_at(double t, double step) const {
        if (m_held) return true;
        if (on_crease(t)) return m_below ? step > 0 : step < 0;
        return m_period <= 0 && ((t <= m_range.low() && step < 0) || (t >= m_range.high() && step > 0));
    }

    void leave_crease() { m_below = m_held = m_ridge = false; }
    // With the slopes of the distance on both sides: to the steeper way down, or nowhere.
    void choose_side(double slope_below, double slope_above) {
        m_held = slope_below <= 0 && slope_above >= 0;
        m_ridge = slope_below > 0 && slope_above < 0;
        m_below = !m_held && slope_below >= -slope_above;
    }
    // From a ridge the distance falls to both sides. A place on the one that was not chosen; none elsewhere.
    std::optional<double> across_ridge(double t) const {
        if (!m_ridge) return std::nullopt;
        return confined(t + (m_below ? 1e-4 : -1e-4) * m_range.length(), m_range, m_period);
    }

private:
    // In the range, and on a crease that only rounding keeps it off: a step would end there, no nearer than before.
    double settled(double t) const {
        t = confined(t, m_range, m_period);
        double const hair = 10.0 * still * m_range.length();
        auto const next = std::lower_bound(m_creases.begin(), m_creases.end(), t - hair);
        return next != m_creases.end() && *next <= t + hair ? *next : t;
    }

    QEBinterval m_range;
    double m_period;
    std::vector<double> const& m_creases;
    bool m_below = false, m_held = false, m_ridge = false;
};

class surface_search {
public:
    surface_search(searched_surface const& surface, QEBposition const& point)
        : m_eval(surface.eval), m_u(surface.range.u_range(), surface.periods.du, surface.creases_u),
          m_v(surface.range.v_range(), surface.periods.dv, surface.creases_v),
          m_most_rounds(60 + static_cast<int>(surface.creases_u.size() + surface.creases_v.size())), m_point(point) {}

    int most_rounds() const { return m_most_rounds; }

    QEBpar_pos moved(QEBpar_pos const& at, QEBpar_vec const& step, double part) const {
        return {m_u.moved(at.u, part * step.du), m_v.moved(at.v, part * step.dv)};
    }

    double size_of(QEBpar_vec const& step) const {
        return std::max(std::abs(step.du) / m_u.range().length(), std::abs(step.dv) / m_v.range().length());
    }
    static bool same(QEBpar_pos const& a, QEBpar_pos const& b) { return a.u == b.u && a.v == b.v; }

    double look_at(QEBpar_pos const& at) { return look_at(at, 0); }

    // From a pole and from a crease several ways lead on. Turns to the one on which the distance falls most.
    void turn_downhill(QEBpar_pos& at) {
        m_u.leave_crease();
        m_v.leave_crease();
        for (bool const along_u : {true, false}) turn_on_pole(at, along_u);
        choose_sides(at);
    }

    // Where to begin besides, so that a start on a ridge finds the feet on both sides of it.
    std::vector<QEBpar_pos> across_ridges(QEBpar_pos at) {
        std::vector<QEBpar_pos> places;
        if (!m_u.on_crease(at.u) && !m_v.on_crease(at.v)) return places;
        look_at(at);
        turn_downhill(at);
        if (auto const u = m_u.across_ridge(at.u)) places.push_back({*u, at.v});
        if (auto const v = m_v.across_ridge(at.v)) places.push_back({at.u, *v});
        return places;
    }

    QEBpar_vec step_downhill(QEBpar_pos const& at) const {
        double slope_u = dot(m_off, m_first[0]), slope_v = dot(m_off, m_first[1]);
        double uu = m_first[0].len_sq(), uv = dot(m_first[0], m_first[1]), vv = m_first[1].len_sq();
        double bend_uu = uu + dot(m_off, m_second[0]), bend_uv = uv + dot(m_off, m_second[1]),
               bend_vv = vv + dot(m_off, m_second[2]);
        // Where one parameter is held back only the other moves on.
        bool u_held = uu == 0 || m_u.ends_at(at.u, -slope_u), v_held = vv == 0 || m_v.ends_at(at.v, -slope_v);

        auto alone = [](double slope, double bend, double speed) {
            return -slope / (bend > 0.01 * speed ? bend : speed);
        };
        QEBpar_vec step{u_held ? 0 : alone(slope_u, bend_uu, uu), v_held ? 0 : alone(slope_v, bend_vv, vv)};
        if (!u_held && !v_held) {
            // Where the distance is not bent like a bowl, the squares of the first derivatives always are.
            bool bowl = bend_uu > 0 && bend_uu * bend_vv - bend_uv * bend_uv > 1e-4 * uu * vv;
            double a = bowl ? bend_uu : uu, b = bowl ? bend_uv : uv, c = bowl ? bend_vv : vv;
            double determinant = a * c - b * b;
            if (determinant > 1e-12 * uu * vv) {
                step = {(b * slope_v - c * slope_u) / determinant, (b * slope_u - a * slope_v) / determinant};
            }
        }
        if (size_of(step) >= too_near_to_compare) return step;
        return off_crest(at, u_held, v_held, {bend_uu, bend_uv, bend_vv}, uu, vv).value_or(step);
    }

    double distance_after(QEBpar_vec const& step) const {
        return (m_off + step.du * m_first[0] + step.dv * m_first[1]).len();
    }

private:
    // No slope is left: at a foot, or on a crest or saddle, which lies between two feet. From there the way leads where
    // the distance bends down most; nothing at a foot.
    std::optional<QEBpar_vec> off_crest(QEBpar_pos const& at, bool u_held, bool v_held,
                                        std::array<double, 3> const& bend, double uu, double vv) const {
        double a = u_held ? 1 : bend[0] / uu, c = v_held ? 1 : bend[2] / vv;
        double b = u_held || v_held ? 0 : bend[1] / std::sqrt(uu * vv);
        if (0.5 * (a + c) - std::hypot(0.5 * (a - c), b) > -crest) return std::nullopt;
        double angle = 0.5 * std::atan2(2 * b, a - c);
        QEBpar_vec down{u_held ? 0 : -std::sin(angle) / std::sqrt(uu), v_held ? 0 : std::cos(angle) / std::sqrt(vv)};
        double scale = 0.01 / size_of(down);
        // Of two equal feet the one with the lower parameters counts.
        if (std::abs(down.du) > 1e-9 * std::abs(down.dv) ? down.du > 0 : down.dv > 0) scale = -scale;
        if (m_u.ends_at(at.u, down.du * scale) || m_v.ends_at(at.v, down.dv * scale)) scale = -scale;
        return QEBpar_vec{down.du * scale, down.dv * scale};
    }

    double look_at(QEBpar_pos const& at, int quadrant) {
        m_eval(at, m_here, m_first, m_second, quadrant);
        m_off = m_here - m_point;
        return m_off.len();
    }

    void choose_sides(QEBpar_pos const& at) {
        bool const on_u = m_u.on_crease(at.u), on_v = m_v.on_crease(at.v);
        if (!on_u && !on_v) return;
        constexpr int above = 0, below_u = 1, below = 2, below_v = 3;
        double const above_u = dot(m_off, m_first[0]), above_v = dot(m_off, m_first[1]);
        look_at(at, below);
        if (on_u) m_u.choose_side(dot(m_off, m_first[0]), above_u);
        if (on_v) m_v.choose_side(dot(m_off, m_first[1]), above_v);
        look_at(at, m_u.below() ? m_v.below() ? below : below_u : m_v.below() ? below_v : above);
    }

    // A border that is one point: all its meridians begin here. Takes the steepest of nine, both borders among them.
    void turn_on_pole(QEBpar_pos& at, bool along_u) {
        parameter_way const &free = along_u ? m_u : m_v, &fixed = along_u ? m_v : m_u;
        double const border = along_u ? at.v : at.u;
        bool const low = border <= fixed.range().low(), high = border >= fixed.range().high();
        if ((!low && !high) || m_first[along_u ? 0 : 1].len() * free.range().length() > 4.0 * pole_size()) return;
        QEBposition const pole = m_here;
        auto const fall = [&] {
            double slope = dot(m_off, normalise(m_first[along_u ? 1 : 0]));
            return low ? -slope : slope;
        };
        double steepest = std::max(fall(), 0.0) + 1e-9 * m_off.len();
        QEBpar_pos best = at;
        for (int i = 0; i <= 8; ++i) {
            double const t = free.range().interpolate(i / 8.0);
            QEBpar_pos const meridian = along_u ? QEBpar_pos{t, at.v} : QEBpar_pos{at.u, t};
            look_at(meridian);
            if (m_here.distance_to_point(pole) > pole_size()) { // the border only stands still here
                best = at;
                break;
            }
            if (fall() <= steepest) continue;
            steepest = fall();
            best = meridian;
        }
        look_at(at = best);
    }

    surface_eval const& m_eval;
    parameter_way m_u, m_v;
    int m_most_rounds;
    QEBposition const& m_point;
    QEBposition m_here; // the last place looked at, and what belongs to it
    QEBvector m_off, m_first[2], m_second[3];
};

} // namespace

std::optional<QEBpar_pos> foot_beside(searched_surface const& surface, QEBposition const& point,
                                      QEBpar_pos const& guess) {
    surface_foot const foot = descend(surface_search(surface, point), guess);
    return foot.found ? std::optional(foot.at) : std::nullopt;
}

std::vector<bs_surface_data::start> samples_of(surface_eval const& eval, std::vector<double> const& at_u,
                                               std::vector<double> const& at_v) {
    std::vector<bs_surface_data::start> samples;
    samples.reserve(at_u.size() * at_v.size());
    for (double const u : at_u)
        for (double const v : at_v) {
            samples.push_back({{u, v}, {}});
            eval({u, v}, samples.back().point, nullptr, nullptr, 0);
        }
    return samples;
}

namespace {

// Where a search begins best: at the nearest samples, and at those that have no nearer neighbour and so lie in valleys
// of their own.
class best_starts {
public:
    best_starts(std::vector<bs_surface_data::start> const& samples, QEBposition const& point)
        : m_samples(samples), m_count(std::ssize(samples)), m_point(point) {
        while (m_row < m_count && samples[m_row].at.u == samples.front().at.u) ++m_row;
        for (std::ptrdiff_t i = 0; i < m_count; ++i) {
            double const own = distance(i);
            if (own >= m_valleys.back().distance) continue;                           // so none of the nearest either
            if (!on_pole(i) || i == 0 || !on_pole(i - 1)) enter(m_nearest, {own, i}); // one of a pole's is enough
            if (is_valley(i, own)) enter(m_valleys, {own, i});
        }
    }

    std::vector<QEBpar_pos> places() const {
        std::vector<QEBpar_pos> places;
        for (ranked const& each : m_nearest)
            if (each.sample >= 0) places.push_back(m_samples[each.sample].at);
        for (ranked const& each : m_valleys) {
            // One whose samples lie closer together than it is farther off holds no nearer point.
            double const lead = std::sqrt(each.distance) - std::sqrt(m_nearest.front().distance);
            auto const is_close = [&](std::ptrdiff_t other) {
                return m_samples[other].point.distance_to_point(m_samples[each.sample].point) < lead;
            };
            if (each.sample >= 0 && lead > 0 && !all_beside(each.sample, is_close))
                places.push_back(m_samples[each.sample].at);
        }
        return places;
    }

private:
    struct ranked {
        double distance = HUGE_VAL; // squared
        std::ptrdiff_t sample = -1;
    };
    using ranking = std::array<ranked, 3>;

    static void enter(ranking& kept, ranked candidate) {
        for (ranked& each : kept)
            if (candidate.distance < each.distance) std::swap(candidate, each);
    }

    double distance(std::ptrdiff_t i) const { return (m_samples[i].point - m_point).len_sq(); }

    template <class Holds>
    bool all_beside(std::ptrdiff_t i, Holds const& holds) const {
        std::ptrdiff_t const column = i % m_row;
        for (std::ptrdiff_t const line : {-m_row, std::ptrdiff_t(0), m_row})
            for (std::ptrdiff_t const step : {-1, 0, 1}) {
                std::ptrdiff_t const other = i + line + step;
                bool const there = column + step >= 0 && column + step < m_row && other >= 0 && other < m_count;
                if (there && other != i && !holds(other)) return false;
            }
        return true;
    }

    // Of equally near neighbours the first counts. Every valley may run down to a pole, so that one hides none of them.
    bool is_valley(std::ptrdiff_t i, double own) const {
        return all_beside(i, [&](std::ptrdiff_t other) {
            if (on_pole(other) && !on_pole(i)) return true;
            return other < i ? distance(other) > own : distance(other) >= own;
        });
    }

    bool on_pole(std::ptrdiff_t i) const {
        std::ptrdiff_t const column = i % m_row;
        auto const is_here = [&](std::ptrdiff_t other) {
            return other >= 0 && other < m_count &&
                   m_samples[i].point.distance_to_point(m_samples[other].point) <= pole_size();
        };
        if ((i < m_row || i >= m_count - m_row) && is_here(column > 0 ? i - 1 : i + 1)) return true;
        return (column == 0 || column == m_row - 1) && is_here(i >= m_row ? i - m_row : i + m_row);
    }

    std::vector<bs_surface_data::start> const& m_samples;
    std::ptrdiff_t m_count, m_row = 1; // how many samples stand on a line of one u
    QEBposition const& m_point;
    ranking m_nearest, m_valleys;
};

} // namespace

QEBpar_pos nearest_on_surface(searched_surface const& surface, std::vector<bs_surface_data::start> const& samples,
                              QEBposition const& point, optional_ref<QEBpar_pos const> guess) {
    if (guess)
        if (auto const foot = foot_beside(surface, point, *guess)) return *foot;

    QEBinterval const u = surface.range.u_range(), v = surface.range.v_range();
    surface_foot best{surface.range.low()};
    surface_search search(surface, point);
    auto const search_from = [&](QEBpar_pos const& start) {
        surface_foot const foot = descend(search, start);
        bool const same_u = std::abs(foot.at.u - best.at.u) <= 1e-6 * u.length();
        if (same_u ? comes_first(foot.at.v - best.at.v, foot.distance, best.distance, v.length())
                   : comes_first(foot.at.u - best.at.u, foot.distance, best.distance, u.length()))
            best = foot;
    };
    auto const inside = [](double t, QEBinterval const& range) { return t > range.low() && t < range.high(); };
    for (QEBpar_pos const& start : best_starts(samples, point).places()) {
        search_from(start);
        // On the surface nothing is nearer, and only at a seam or pole another place with lower parameters as near.
        if (best.distance <= QEBresabs && inside(best.at.u, u) && inside(best.at.v, v)) break;
        for (QEBpar_pos const& other : search.across_ridges(start)) search_from(other);
    }
    return best.at;
}

} // namespace detail
