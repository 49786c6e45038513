#include "platform/kernel/bspline/feet.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "platform/kernel/runtime/numbers.h"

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
    for (int round = 0; round < 60; ++round) {
        auto step = search.next_step(foot.at);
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

    double look_at(double t) {
        QEBposition p;
        m_eval(t, p, m_d1, m_d2);
        m_off = p - m_point;
        return m_off.len();
    }

    double next_step(double t) const {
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
    if (guess) {
        auto foot = descend(curve_search(eval, range, period, point), *guess);
        if (foot.found) return foot.at;
    }
    return nearest_on_curve(eval, range, period, samples_of(eval, range, starts), point);
}

double nearest_on_curve(curve_eval const& eval, QEBinterval const& range, double period,
                        std::vector<curve_sample> const& samples, QEBposition const& point,
                        optional_ref<double const> guess) {
    curve_search search(eval, range, period, point);
    if (guess) {
        auto foot = descend(search, *guess);
        if (foot.found) return foot.at;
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
    return best.at;
}

namespace {

using surface_foot = foot_of<QEBpar_pos>;

class surface_search {
public:
    surface_search(surface_eval const& eval, QEBpar_box const& range, QEBpar_vec const& periods,
                   QEBposition const& point)
        : m_eval(eval), m_u(range.u_range()), m_v(range.v_range()), m_periods(periods), m_point(point) {}

    QEBpar_pos moved(QEBpar_pos const& at, QEBpar_vec const& step, double part) const {
        return {confined(at.u + part * step.du, m_u, m_periods.du), confined(at.v + part * step.dv, m_v, m_periods.dv)};
    }

    double size_of(QEBpar_vec const& step) const {
        return std::max(std::abs(step.du) / m_u.length(), std::abs(step.dv) / m_v.length());
    }
    static bool same(QEBpar_pos const& a, QEBpar_pos const& b) { return a.u == b.u && a.v == b.v; }

    double look_at(QEBpar_pos const& at) {
        QEBposition p;
        m_eval(at, p, m_first, m_second);
        m_off = p - m_point;
        return m_off.len();
    }

    // On a pole, where every value of one parameter is the same point: 1 when it is u, 2 when it is v. Else 0.
    int free_direction() const {
        bool u_free = m_first[0].len() * m_u.length() < QEBresabs, v_free = m_first[1].len() * m_v.length() < QEBresabs;
        return u_free == v_free ? 0 : u_free ? 1 : 2;
    }

    QEBpar_vec next_step(QEBpar_pos& at) {
        if (int free = free_direction()) leave_pole(at, free == 1);
        double slope_u = dot(m_off, m_first[0]), slope_v = dot(m_off, m_first[1]);
        double uu = m_first[0].len_sq(), uv = dot(m_first[0], m_first[1]), vv = m_first[1].len_sq();
        double bend_uu = uu + dot(m_off, m_second[0]), bend_uv = uv + dot(m_off, m_second[1]),
               bend_vv = vv + dot(m_off, m_second[2]);
        // At a border that holds the search back only the other parameter moves on.
        bool u_held = uu == 0 || leaves(at.u, -slope_u, m_u, m_periods.du);
        bool v_held = vv == 0 || leaves(at.v, -slope_v, m_v, m_periods.dv);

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

        // No slope is left: at a foot, or on a crest or saddle, which lies between two feet. From there the way leads
        // where the distance bends down most.
        double a = u_held ? 1 : bend_uu / uu, c = v_held ? 1 : bend_vv / vv;
        double b = u_held || v_held ? 0 : bend_uv / std::sqrt(uu * vv);
        if (0.5 * (a + c) - std::hypot(0.5 * (a - c), b) > -crest) return step;
        double angle = 0.5 * std::atan2(2 * b, a - c);
        QEBpar_vec down{u_held ? 0 : -std::sin(angle) / std::sqrt(uu), v_held ? 0 : std::cos(angle) / std::sqrt(vv)};
        double scale = 0.01 / size_of(down);
        // Of two equal feet the one with the lower parameters counts.
        if (std::abs(down.du) > 1e-9 * std::abs(down.dv) ? down.du > 0 : down.dv > 0) scale = -scale;
        if (leaves(at.u, down.du * scale, m_u, m_periods.du) || leaves(at.v, down.dv * scale, m_v, m_periods.dv)) {
            scale = -scale;
        }
        return {down.du * scale, down.dv * scale};
    }

private:
    static bool leaves(double t, double step, QEBinterval const& range, double period) {
        return period <= 0 && ((t <= range.low() && step < 0) || (t >= range.high() && step > 0));
    }

    // From a pole only some values of the free parameter lead down. Takes the steepest.
    void leave_pole(QEBpar_pos& at, bool u_free) {
        QEBinterval const &free = u_free ? m_u : m_v, &other = u_free ? m_v : m_u;
        bool low = (u_free ? at.v : at.u) <= other.low(), high = (u_free ? at.v : at.u) >= other.high();
        if (!low && !high) return;
        auto fall = [&] {
            double slope = dot(m_off, normalise(m_first[u_free ? 1 : 0]));
            return low ? -slope : slope;
        };
        double steepest = std::max(fall(), 0.0) + 1e-9 * m_off.len();
        QEBpar_pos best = at;
        for (int i = 0; i < 8; ++i) {
            double t = free.interpolate(i / 8.0);
            QEBpar_pos other_way = u_free ? QEBpar_pos{t, at.v} : QEBpar_pos{at.u, t};
            look_at(other_way);
            if (fall() <= steepest) continue;
            steepest = fall();
            best = other_way;
        }
        look_at(at = best);
    }

    surface_eval const& m_eval;
    QEBinterval m_u, m_v;
    QEBpar_vec m_periods;
    QEBposition const& m_point;
    QEBvector m_off, m_first[2], m_second[3]; // at the last place looked at
};

} // namespace

std::optional<QEBpar_pos> foot_beside(surface_eval const& eval, QEBpar_box const& range, QEBpar_vec const& periods,
                                      QEBposition const& point, QEBpar_pos const& guess) {
    surface_foot const foot = descend(surface_search(eval, range, periods, point), guess);
    return foot.found ? std::optional(foot.at) : std::nullopt;
}

QEBpar_pos nearest_on_surface(surface_eval const& eval, QEBpar_box const& range, QEBpar_vec const& periods,
                              std::vector<QEBpar_pos> const& starts, QEBposition const& point,
                              optional_ref<QEBpar_pos const> guess) {
    if (guess)
        if (auto const foot = foot_beside(eval, range, periods, point, *guess)) return *foot;

    surface_search search(eval, range, periods, point);
    std::array<surface_foot, 3> nearest;
    auto add = [&](QEBpar_pos const& uv) {
        QEBposition position;
        eval(uv, position, nullptr, nullptr);
        surface_foot sample{uv, position.distance_to_point(point)};
        // One start at a pole is enough: equally near ones would keep the others out.
        for (surface_foot const& known : nearest) {
            if (std::abs(known.distance - sample.distance) > 1e-12 * std::max(1.0, sample.distance)) continue;
            search.look_at(uv);
            int free = search.free_direction();
            if (free == 1 ? known.at.v == uv.v : free == 2 && known.at.u == uv.u) return;
        }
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
        surface_foot foot = descend(search, sample.at);
        double length_u = range.u_range().length(), length_v = range.v_range().length();
        bool same_u = std::abs(foot.at.u - best.at.u) <= 1e-6 * length_u;
        bool first = same_u ? comes_first(foot.at.v - best.at.v, foot.distance, best.distance, length_v)
                            : comes_first(foot.at.u - best.at.u, foot.distance, best.distance, length_u);
        if (first) best = foot;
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
