#include "platform/kernel/bspline/feet.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace detail {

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

struct curve_foot {
    double t = 0, distance = HUGE_VAL;
    bool found = false;
};

// Newton on (C - P) . C' = 0. The distance never grows, so an end or a corner is left only for a nearer point.
class curve_search {
public:
    curve_search(curve_eval const& eval, QEBinterval const& range, double period, QEBposition const& point)
        : m_eval(eval), m_range(range), m_period(period), m_point(point) {}

    curve_foot from(double t) const {
        double length = m_range.length();
        QEBposition p;
        QEBvector d1, d2;
        t = confined(t, m_range, m_period);
        m_eval(t, p, d1, d2);
        curve_foot foot{t, p.distance_to_point(m_point)};
        for (int round = 0; round < 60; ++round) {
            QEBvector off = p - m_point;
            double slope = dot(off, d1), speed = d1.len_sq(), bend = speed + dot(off, d2);
            // Where the curve stands still, as on coincident poles, any step inwards shows more.
            double inwards = foot.t < m_range.mid_pt() ? 0.01 * length : -0.01 * length;
            double step = speed == 0 ? inwards : -slope / (bend > 0.01 * speed ? bend : speed);
            bool last_steps = std::abs(step) < too_near_to_compare * length;
            while (true) {
                double next = confined(foot.t + step, m_range, m_period);
                if (std::abs(step) <= still * length || next == foot.t) {
                    foot.found = true;
                    return foot;
                }
                m_eval(next, p, d1, d2);
                double next_distance = p.distance_to_point(m_point);
                if (next_distance < foot.distance || last_steps) {
                    foot.t = next;
                    foot.distance = next_distance;
                    break;
                }
                step *= 0.5;
            }
        }
        return foot;
    }

private:
    curve_eval const& m_eval;
    QEBinterval const& m_range;
    double m_period;
    QEBposition const& m_point;
};

// Equally near feet are told apart by their parameter, but not two answers for the same foot.
bool comes_first(double difference, double distance, double other_distance, double length) {
    bool equal = std::abs(distance - other_distance) <= 1e-12 * std::max(1.0, distance);
    if (equal && std::abs(difference) > 1e-6 * length) return difference < 0;
    return distance < other_distance;
}

struct sample {
    double t = 0;
    QEBposition position;
    double bend = 0;
};

// What lies between two samples: the parameter at which its chord comes nearest to the point, and how near the curve
// itself may come, which bulges from the chord.
struct stretch {
    double t, least;
};

stretch look_at(sample const& a, sample const& b, QEBposition const& point) {
    QEBvector chord = b.position - a.position;
    double length = chord.len_sq();
    double part = length > 0 ? std::clamp(dot(point - a.position, chord) / length, 0.0, 1.0) : 0.5;
    double distance = point.distance_to_point(a.position + chord * part);
    double step = b.t - a.t, bulge = 0.25 * step * step * std::max(a.bend, b.bend);
    return {part == 1 ? b.t : a.t + part * step, distance - bulge};
}

} // namespace

double nearest_on_curve(curve_eval const& eval, QEBinterval const& range, double period,
                        std::vector<double> const& starts, QEBposition const& point, optional_ref<double const> guess) {
    curve_search search(eval, range, period, point);
    if (guess) {
        curve_foot foot = search.from(*guess);
        if (foot.found) return foot.t;
    }

    std::vector<sample> samples;
    samples.reserve(starts.size() + 2);
    auto add = [&](double t) {
        QEBvector d1, d2;
        sample& s = samples.emplace_back();
        s.t = t;
        eval(t, s.position, d1, d2);
        s.bend = d2.len();
    };
    add(range.low());
    for (double t : starts) {
        if (t > range.low() && t < range.high()) add(t);
    }
    add(range.high());

    // Stretch by stretch, the most promising first, until none left can come nearer than what was found.
    std::vector<stretch> stretches;
    stretches.reserve(samples.size());
    for (std::size_t i = 1; i < samples.size(); ++i) stretches.push_back(look_at(samples[i - 1], samples[i], point));
    constexpr std::size_t most = 16;
    std::size_t count = std::min(stretches.size(), most);
    std::partial_sort(stretches.begin(), stretches.begin() + count, stretches.end(),
                      [](stretch const& a, stretch const& b) { return a.least < b.least; });
    curve_foot best{range.low()};
    auto try_from = [&](double t) {
        curve_foot foot = search.from(t);
        if (comes_first(foot.t - best.t, foot.distance, best.distance, range.length())) best = foot;
    };
    for (std::size_t i = 0; i < count && stretches[i].least <= best.distance; ++i) try_from(stretches[i].t);
    for (sample const* end : {&samples.front(), &samples.back()}) {
        if (end->position.distance_to_point(point) <= best.distance + 1e-12) try_from(end->t);
    }
    return best.t;
}

namespace {

struct surface_foot {
    QEBpar_pos uv;
    double distance = HUGE_VAL;
    bool found = false;
};

class surface_search {
public:
    surface_search(surface_eval const& eval, QEBpar_box const& range, QEBpar_vec const& periods,
                   QEBposition const& point)
        : m_eval(eval), m_u(range.u_range()), m_v(range.v_range()), m_periods(periods), m_point(point) {}

    double distance(QEBpar_pos const& uv) const {
        QEBposition p;
        m_eval(uv, p, nullptr, nullptr);
        return p.distance_to_point(m_point);
    }

    surface_foot from(QEBpar_pos const& start) const {
        QEBposition p;
        QEBvector first[2], second[3];
        surface_foot foot{confined({start.u, start.v})};
        m_eval(foot.uv, p, first, second);
        foot.distance = p.distance_to_point(m_point);
        for (int round = 0; round < 60; ++round) {
            QEBpar_vec step = newton_step(foot.uv, p - m_point, first, second);
            auto size_of = [&] { return std::max(std::abs(step.du) / m_u.length(), std::abs(step.dv) / m_v.length()); };
            bool last_steps = size_of() < too_near_to_compare;
            while (true) {
                double size = size_of();
                QEBpar_pos next = confined(foot.uv + step);
                if (!(size > still) || (next.u == foot.uv.u && next.v == foot.uv.v)) {
                    foot.found = true;
                    return foot;
                }
                m_eval(next, p, first, second);
                double next_distance = p.distance_to_point(m_point);
                if (next_distance < foot.distance || last_steps) {
                    foot.uv = next;
                    foot.distance = next_distance;
                    break;
                }
                step.du *= 0.5;
                step.dv *= 0.5;
            }
        }
        return foot;
    }

private:
    QEBpar_pos confined(QEBpar_pos const& uv) const {
        return {detail::confined(uv.u, m_u, m_periods.du), detail::confined(uv.v, m_v, m_periods.dv)};
    }

    // At a border that holds the search back only the other parameter moves on.
    static bool held(double t, double slope, QEBinterval const& range, double period) {
        return period <= 0 && ((t <= range.low() && slope > 0) || (t >= range.high() && slope < 0));
    }

    QEBpar_vec newton_step(QEBpar_pos const& uv, QEBvector const& off, QEBvector const* first,
                           QEBvector const* second) const {
        double slope_u = dot(off, first[0]), slope_v = dot(off, first[1]);
        double uu = first[0].len_sq(), uv_ = dot(first[0], first[1]), vv = first[1].len_sq();
        double bend_uu = uu + dot(off, second[0]), bend_uv = uv_ + dot(off, second[1]),
               bend_vv = vv + dot(off, second[2]);
        auto alone = [](double slope, double bend, double speed) {
            if (speed == 0) return 0.0;
            return -slope / (bend > 0.01 * speed ? bend : speed);
        };
        bool u_held = held(uv.u, slope_u, m_u, m_periods.du), v_held = held(uv.v, slope_v, m_v, m_periods.dv);
        if (u_held || v_held) {
            return {u_held ? 0.0 : alone(slope_u, bend_uu, uu), v_held ? 0.0 : alone(slope_v, bend_vv, vv)};
        }
        double determinant = bend_uu * bend_vv - bend_uv * bend_uv;
        if (!(bend_uu > 0 && determinant > 1e-4 * uu * vv)) {
            // Not bent like a bowl here: the squares of the first derivatives always are.
            bend_uu = uu;
            bend_uv = uv_;
            bend_vv = vv;
            determinant = uu * vv - uv_ * uv_;
        }
        if (!(determinant > 1e-12 * uu * vv)) return {alone(slope_u, 0, uu), alone(slope_v, 0, vv)};
        return {(bend_uv * slope_v - bend_vv * slope_u) / determinant,
                (bend_uv * slope_u - bend_uu * slope_v) / determinant};
    }

    surface_eval const& m_eval;
    QEBinterval m_u, m_v;
    QEBpar_vec m_periods;
    QEBposition const& m_point;
};

} // namespace

QEBpar_pos nearest_on_surface(surface_eval const& eval, QEBpar_box const& range, QEBpar_vec const& periods,
                              std::vector<QEBpar_pos> const& starts, QEBposition const& point,
                              optional_ref<QEBpar_pos const> guess) {
    surface_search search(eval, range, periods, point);
    if (guess) {
        surface_foot foot = search.from(*guess);
        if (foot.found) return foot.uv;
    }

    std::array<surface_foot, 3> nearest;
    auto add = [&](QEBpar_pos const& uv) {
        surface_foot sample{uv, search.distance(uv)};
        auto place = std::upper_bound(nearest.begin(), nearest.end(), sample,
                                      [](auto const& a, auto const& b) { return a.distance < b.distance; });
        if (place == nearest.end()) return;
        std::move_backward(place, nearest.end() - 1, nearest.end());
        *place = sample;
    };
    QEBpar_pos low = range.low(), high = range.high();
    for (QEBpar_pos const& corner : {low, {low.u, high.v}, {high.u, low.v}, high}) add(corner);
    for (QEBpar_pos const& start : starts) add(start);

    surface_foot best{low};
    for (surface_foot const& sample : nearest) {
        if (sample.distance == HUGE_VAL) continue;
        surface_foot foot = search.from(sample.uv);
        double length_u = range.u_range().length(), length_v = range.v_range().length();
        bool same_u = std::abs(foot.uv.u - best.uv.u) <= 1e-6 * length_u;
        bool first = same_u ? comes_first(foot.uv.v - best.uv.v, foot.distance, best.distance, length_v)
                            : comes_first(foot.uv.u - best.uv.u, foot.distance, best.distance, length_u);
        if (first) best = foot;
    }
    return best.uv;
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

double settled_length(curve_eval const& eval, double from, double to, double whole, int depth) {
    double middle = 0.5 * (from + to);
    double first = gauss_length(eval, from, middle), second = gauss_length(eval, middle, to);
    if (std::abs(first + second - whole) <= std::max(1e-10, 1e-14 * whole) || depth == 0) return first + second;
    return settled_length(eval, from, middle, first, depth - 1) + settled_length(eval, middle, to, second, depth - 1);
}

} // namespace

double arc_length(curve_eval const& eval, std::vector<double> const& breaks, double from, double to) {
    if (from > to) return -arc_length(eval, breaks, to, from);
    double length = 0;
    auto add = [&](double end) {
        if (!(end > from)) return;
        length += settled_length(eval, from, end, gauss_length(eval, from, end), 20);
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
