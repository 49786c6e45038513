#include "platform/kernel/bspline/feet.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <utility>

#include "platform/kernel/runtime/numbers.h"

namespace detail {

double pole_size() { return 2.0 * QEBresabs; }

namespace {

// One parameter's way back into its range: round a period, or no farther than the end.
double confined(double t, QEBinterval const& range, double period) {
    if (period > 0 && std::isfinite(t)) {
        if (t < range.low()) t += period * std::ceil((range.low() - t) / period);
        if (t > range.high()) t -= period * std::ceil((t - range.high()) / period);
    }
    return std::clamp(t, range.low(), range.high());
}

// Below this part of the range a step ends the search; below the second it is taken without a look at the distance,
// which no longer tells one parameter from the next.
constexpr double still = 1e-13, too_near_to_compare = 1e-7;

// A point without a slope from which the distance falls by more than this part of a straight line's growth is no foot.
constexpr double crest = 1e-3;

template <class Place>
struct foot_of {
    Place at{};
    double distance = HUGE_VAL;
    bool found = false;
};

// Goes down from a place to the foot near it. The distance never grows, so an end or a corner is left only for a
// nearer point.
template <class Search, class Place>
foot_of<Place> descend(Search search, Place const& start) {
    foot_of<Place> foot{search.moved(start, {}, 0)};
    foot.distance = search.look_at(foot.at);
    double last_size = HUGE_VAL;
    for (int round = 0; round < search.most_rounds(); ++round) {
        search.turn_downhill(foot.at);
        auto step = search.step_downhill(foot.at);
        double size = search.size_of(step);
        bool last_steps = size < too_near_to_compare;
        if (last_steps && size >= last_size) size = 0; // only rounding is left
        last_size = size;
        for (double part = 1;; part *= 0.5) {
            Place next = search.moved(foot.at, step, part);
            if (!(part * size > still) || search.same(next, foot.at)) {
                foot.found = true;
                return foot;
            }
            double distance = search.look_at(next);
            if (distance < foot.distance || last_steps) {
                foot.at = next;
                foot.distance = distance;
                break;
            }
        }
    }
    return foot;
}

// Newton on (C - P) . C' = 0.
class curve_search {
public:
    curve_search(curve_eval const& eval, QEBinterval const& range, double period, QEBposition const& point)
        : m_eval(eval), m_range(range), m_period(period), m_point(point) {}

    double moved(double t, double step, double part) const { return confined(t + part * step, m_range, m_period); }
    double size_of(double step) const { return std::abs(step) / m_range.length(); }
    static bool same(double a, double b) { return a == b; }

    static int most_rounds() { return 60; }
    static void turn_downhill(double) {} // a curve has one way on from each place

    double look_at(double t) {
        QEBposition p;
        m_eval(t, p, m_d1, m_d2);
        m_off = p - m_point;
        return m_off.len();
    }

    double step_downhill(double t) const {
        double slope = dot(m_off, m_d1), speed = m_d1.len_sq(), bend = speed + dot(m_off, m_d2);
        double step = speed == 0 ? 0 : -slope / (bend > 0.01 * speed ? bend : speed);
        // Where the curve stands still, as on coincident poles, and on the farthest point any step inwards shows more.
        if (speed == 0 || (bend < -crest * speed && size_of(step) < too_near_to_compare)) {
            step = (t < m_range.mid_pt() ? 0.01 : -0.01) * m_range.length();
        }
        return step;
    }

private:
    curve_eval const& m_eval;
    QEBinterval const& m_range;
    double m_period;
    QEBposition const& m_point;
    QEBvector m_off, m_d1, m_d2; // at the last place looked at
};

// Equally near feet are told apart by their parameter, but not two answers for the same foot.
bool comes_first(double difference, double distance, double other_distance, double length) {
    bool equal = std::abs(distance - other_distance) <= 1e-12 * std::max(1.0, distance);
    if (equal && std::abs(difference) > 1e-6 * length) return difference < 0;
    return distance < other_distance;
}

// What lies between two samples: the parameter at which its chord comes nearest to the point, and how near the curve
// itself may come, which bulges from the chord.
struct stretch {
    double t, least;
};

double bulge(curve_sample const& a, curve_sample const& b) {
    double step = b.t - a.t;
    return 0.25 * step * step * std::max(a.bend, b.bend);
}

stretch look_at(curve_sample const& a, curve_sample const& b, QEBposition const& point) {
    QEBvector chord = b.point - a.point;
    double length = chord.len_sq();
    double part = length > 0 ? std::clamp(dot(point - a.point, chord) / length, 0.0, 1.0) : 0.5;
    double distance = point.distance_to_point(a.point + chord * part);
    return {part == 1 ? b.t : a.t + part * (b.t - a.t), distance - bulge(a, b)};
}

} // namespace

std::vector<curve_sample> samples_of(curve_eval const& eval, QEBinterval const& range,
                                     std::vector<double> const& starts) {
    std::vector<curve_sample> samples;
    samples.reserve(starts.size() + 2);
    auto sample_at = [&](double t) {
        curve_sample sample;
        sample.t = t;
        QEBvector d1, d2;
        eval(t, sample.point, d1, d2);
        sample.bend = d2.len();
        return sample;
    };
    auto add = [&](auto& self, curve_sample const& next, int halvings) -> void {
        curve_sample const last = samples.back();
        if (halvings > 0 && bulge(last, next) > 0.15 * last.point.distance_to_point(next.point)) {
            self(self, sample_at(0.5 * (last.t + next.t)), halvings - 1);
            self(self, next, halvings - 1);
        } else {
            samples.push_back(next);
        }
    };
    samples.push_back(sample_at(range.low()));
    for (double t : starts) {
        if (t > range.low() && t < range.high()) add(add, sample_at(t), 4);
    }
    add(add, sample_at(range.high()), 4);
    return samples;
}

double nearest_on_curve(curve_eval const& eval, QEBinterval const& range, double period,
                        std::vector<double> const& starts, QEBposition const& point, optional_ref<double const> guess) {
    // Near the curve the samples are not needed.
    if (guess) {
        auto foot = descend(curve_search(eval, range, period, point), *guess);
        if (foot.found && foot.distance <= QEBresabs) return foot.at;
    }
    return nearest_on_curve(eval, range, period, samples_of(eval, range, starts), point, guess);
}

double nearest_on_curve(curve_eval const& eval, QEBinterval const& range, double period,
                        std::vector<curve_sample> const& samples, QEBposition const& point,
                        optional_ref<double const> guess) {
    curve_search search(eval, range, period, point);
    foot_of<double> beside_guess;
    if (guess) {
        beside_guess = descend(search, *guess);
        if (beside_guess.found && beside_guess.distance <= QEBresabs) return beside_guess.at;
    }

    // Stretch by stretch, the most promising first, until none left can come nearer than what was found.
    std::vector<stretch> stretches;
    stretches.reserve(samples.size());
    for (std::size_t i = 1; i < samples.size(); ++i) stretches.push_back(look_at(samples[i - 1], samples[i], point));
    constexpr std::size_t most = 16;
    std::size_t count = std::min(stretches.size(), most);
    std::partial_sort(stretches.begin(), stretches.begin() + count, stretches.end(),
                      [](stretch const& a, stretch const& b) { return a.least < b.least; });
    foot_of<double> best{range.low()};
    auto try_from = [&](double t) {
        auto foot = descend(search, t);
        if (comes_first(foot.at - best.at, foot.distance, best.distance, range.length())) best = foot;
    };
    for (std::size_t i = 0; i < count && stretches[i].least <= best.distance; ++i) try_from(stretches[i].t);
    for (curve_sample const* end : {&samples.front(), &samples.back()}) {
        if (end->point.distance_to_point(point) <= best.distance + 1e-12) try_from(end->t);
    }
    // The foot near a guess may be a lesser one, or the end at which a search that began beyond it stops.
    return beside_guess.found && beside_guess.distance <= best.distance + QEBresabs ? beside_guess.at : best.at;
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
        if (ends_at(t, step)) return confined(t, m_range, m_period);
        double to = t + step;
        if (step > 0) {
            auto const next = std::upper_bound(m_creases.begin(), m_creases.end(), t);
            if (next != m_creases.end()) to = std::min(to, *next);
        } else if (step < 0) {
            auto const next = std::lower_bound(m_creases.begin(), m_creases.end(), t);
            if (next != m_creases.begin()) to = std::max(to, *std::prev(next));
        }
        return confined(to, m_range, m_period);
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

    // A border that is one point: all its meridians begin here. Takes the steepest of eight.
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
        for (int i = 0; i < 8; ++i) {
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
    std::ptrdiff_t m_count, m_row = 0;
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

namespace {

double gauss_length(curve_eval const& eval, double from, double to) {
    static constexpr double place[] = {0.1488743389816312, 0.4333953941292472, 0.6794095682990244, 0.8650633666889845,
                                       0.9739065285171717};
    static constexpr double share[] = {0.2955242247147529, 0.2692667193099963, 0.2190863625159820, 0.1494513491505806,
                                       0.0666713443086881};
    double middle = 0.5 * (from + to), half = 0.5 * (to - from), sum = 0;
    QEBposition p;
    QEBvector d1, d2;
    for (int i = 0; i < 5; ++i) {
        for (double side : {-1.0, 1.0}) {
            eval(middle + side * place[i] * half, p, d1, d2);
            sum += share[i] * d1.len();
        }
    }
    return sum * half;
}

// Halves until both halves together are as long as the whole. `halvings` ends that on curves of countless turns; one
// that runs off to infinity is left at once.
double settled_length(curve_eval const& eval, double from, double to, double whole, double tolerance, int depth,
                      int& halvings) {
    double middle = 0.5 * (from + to);
    double first = gauss_length(eval, from, middle), second = gauss_length(eval, middle, to);
    bool apart = std::abs(first + second - whole) > tolerance;
    if (!apart || depth == 0 || --halvings < 0) return first + second;
    return settled_length(eval, from, middle, first, tolerance, depth - 1, halvings) +
           settled_length(eval, middle, to, second, tolerance, depth - 1, halvings);
}

} // namespace

double arc_length(curve_eval const& eval, std::vector<double> const& breaks, double from, double to) {
    if (from > to) return -arc_length(eval, breaks, to, from);
    double length = 0;
    auto add = [&](double end) {
        if (!(end > from)) return;
        int halvings = 10000;
        double whole = gauss_length(eval, from, end);
        // Relative to all of the stretch: where a huge curve slows down, its speed is mostly rounding.
        length += settled_length(eval, from, end, whole, std::max(1e-10, 1e-14 * whole), 20, halvings);
        from = end;
    };
    for (double t : breaks) {
        if (t < to) add(t);
    }
    add(to);
    return length;
}

foot_walker::foot_walker(foot_target target) : m_target(std::move(target)) {}

QEBpar_vec foot_walker::home_shift(QEBpar_pos const& uv) const {
    auto shift = [](double t, QEBinterval const& range, double period) {
        // A foot on the border stays where it is, whatever its last bits say.
        double slack = 1e-9 * range.length();
        if (period <= 0 || (t >= range.low() - slack && t <= range.high() + slack)) return 0.0;
        return -period * std::floor((t - range.low() + slack) / period);
    };
    return {shift(uv.u, m_target.range.u_range(), m_target.periods.du),
            shift(uv.v, m_target.range.v_range(), m_target.periods.dv)};
}

QEBpar_pos foot_walker::step(QEBposition const& point) {
    QEBpar_pos foot;
    if (!m_started) {
        foot = m_target.foot(point, NULL_REF);
    } else {
        QEBpar_pos guess = m_foot + home_shift(m_foot);
        foot = m_target.foot(point, guess);
        double allowed = m_distance + 1.000001 * point.distance_to_point(m_point) + 1e-12;
        if (m_target.point(foot).distance_to_point(point) > allowed) foot = m_target.foot(point, NULL_REF);

        auto unwrap = [](double& t, double last, double period) {
            if (period > 0) t += period * std::round((last - t) / period);
        };
        unwrap(foot.u, m_foot.u, m_target.periods.du);
        unwrap(foot.v, m_foot.v, m_target.periods.dv);
        int free = m_target.free_direction ? m_target.free_direction(foot + home_shift(foot)) : 0;
        if (free == 1) foot.u = m_foot.u;
        if (free == 2) foot.v = m_foot.v;
    }
    m_started = true;
    m_foot = foot;
    m_point = point;
    m_distance = m_target.point(foot + home_shift(foot)).distance_to_point(point);
    return foot;
}

} // namespace detail
