/*
 * Finds the parameter at which a curve comes nearest to a point, measures arc length, and follows
 * the foot of a moving point on a target. The nearest-point search cuts the curve into sampled
 * stretches, ranks them by how near each may come, and sends a Newton descent down from the best
 * ones. A guess is tried first and ends the search if it leads onto the point. The walker keeps
 * its last foot, point and distance, and uses them to guess, check and unwrap the next foot.
 */
#include "platform/kernel/bspline/feet.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/kernel/bspline/descent.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/runtime/numbers.h"

namespace detail {

namespace {

// Newton on (C - P) . C' = 0.
class curve_search {
public:
    // Range, evaluator and point are held by reference and must outlive the search. descend()
    // takes the search by value, so each descent has its own offset and derivatives.
    curve_search(curve_eval const& eval, QEBinterval const& range, double period, QEBposition const& point)
        : m_eval(eval), m_range(range), m_period(period), m_point(point) {}

    double moved(double t, double step, double part) const { return confined(t + part * step, m_range, m_period); }
    double size_of(double step) const { return std::abs(step) / m_range.length(); }
    static bool same(double a, double b) { return a == b; }

    static int most_rounds() { return 60; }
    static void turn_downhill(double) {} // a curve has one way on from each place

    // Leaves the offset and both derivatives behind for step_downhill and distance_after, which
    // therefore speak of the last place looked at.
    double look_at(double t) {
        QEBposition p;
        m_eval(t, p, m_d1, m_d2);
        m_off = p - m_point;
        return m_off.len();
    }

    double step_downhill(double t) const {
        double slope = dot(m_off, m_d1), speed = m_d1.len_sq(), bend = speed + dot(m_off, m_d2);
        // A small or negative bend would send Newton far off or uphill, so the squared speed
        // replaces it. With slope 2, speed 4 and bend -1, the step is -2 / 4 = -0.5 instead of +2.
        double step = speed == 0 ? 0 : -slope / (bend > 0.01 * speed ? bend : speed);
        // Where the curve stands still, as on coincident poles, and on the farthest point any step inwards shows more.
        if (speed == 0 || (bend < -crest * speed && size_of(step) < too_near_to_compare)) {
            // Towards the middle, because a step beyond an end would be clamped back to the same
            // place and end the search. On [0, 10] this leads from 0 to 0.1 and from 10 to 9.9.
            step = (t < m_range.mid_pt() ? 0.01 : -0.01) * m_range.length();
        }
        return step;
    }

    double distance_after(double step) const { return (m_off + step * m_d1).len(); }

private:
    curve_eval const& m_eval;
    QEBinterval const& m_range;
    double m_period;
    QEBposition const& m_point;
    QEBvector m_off, m_d1, m_d2; // at the last place looked at
};

// What lies between two samples: the parameter at which its chord comes nearest to the point, and how near the curve
// itself may come, which bulges from the chord.
struct stretch {
    double t, least;
};

// A curve strays from its chord by at most step² / 8 times its largest second derivative. That is
// known only at the two samples, and the factor 0.25 leaves twofold room for more in between. Step
// 0.5 with bends 4 and 2 gives 0.25 * 0.25 * 4 = 0.25.
double bulge(curve_sample const& a, curve_sample const& b) {
    double step = b.t - a.t;
    return 0.25 * step * step * std::max(a.bend, b.bend);
}

stretch look_at(curve_sample const& a, curve_sample const& b, QEBposition const& point) {
    QEBvector chord = b.point - a.point;
    double length = chord.len_sq();
    // The point's projection on the chord, held between its ends; a chord of no length takes the
    // middle. For a chord from (0, 0) to (4, 0) and the point (1, 3), part is 4 / 16 = 0.25 and
    // the distance 3.
    double part = length > 0 ? std::clamp(dot(point - a.point, chord) / length, 0.0, 1.0) : 0.5;
    double distance = point.distance_to_point(a.point + chord * part);
    // b.t is returned as it is, since a.t + (b.t - a.t) may round to a neighbour. The bound turns
    // negative when the bulge exceeds the distance.
    return {part == 1 ? b.t : a.t + part * (b.t - a.t), distance - bulge(a, b)};
}

} // namespace

// The samples come out in ascending order only if the starts do. Both ends of the range are always
// among them, so the result is never empty.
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
        // Halving the step quarters the bulge but only halves the chord: a bulge of 0.25 on a
        // chord of 1 is split, while halves with about 0.06 on 0.5 pass. Four halvings allow at
        // most 16 pieces for each gap.
        if (halvings > 0 && bulge(last, next) > 0.15 * last.point.distance_to_point(next.point)) {
            self(self, sample_at(0.5 * (last.t + next.t)), halvings - 1);
            // Starts from the sample that the call before has just added, so the order of the two
            // calls matters.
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
    // Only the 16 lowest bounds are sorted to the front; the remaining stretches are not searched.
    std::partial_sort(stretches.begin(), stretches.begin() + count, stretches.end(),
                      [](stretch const& a, stretch const& b) { return a.least < b.least; });
    // Its distance is still HUGE_VAL, so the first foot at a finite distance replaces it.
    foot_of<double> best{range.low()};
    auto try_from = [&](double t) {
        auto foot = descend(search, t);
        if (comes_first(foot.at - best.at, foot.distance, best.distance, range.length())) best = foot;
    };
    // The bounds ascend, so the first one beyond the best distance rules out those after it.
    for (std::size_t i = 0; i < count && stretches[i].least <= best.distance; ++i) try_from(stretches[i].t);
    for (curve_sample const* end : {&samples.front(), &samples.back()}) {
        // The slack lets in an end that is just as near. Where both ends of a closed curve tie,
        // comes_first then settles on the lower parameter.
        if (end->point.distance_to_point(point) <= best.distance + 1e-12) try_from(end->t);
    }
    // The foot near a guess may be a lesser one, or the end at which a search that began beyond it stops.
    return beside_guess.found && beside_guess.distance <= best.distance + QEBresabs ? beside_guess.at : best.at;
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
        // Ten-point Gauss-Legendre rule, with each place used on both sides of the middle. The
        // shares add up to 1 a side: a steady speed of 3 over [2, 6] gives a sum of 6, times half
        // = 2, which is 12.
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
    // Once whole and halves are infinite, their difference is NaN, which compares false and stops
    // the halving.
    bool apart = std::abs(first + second - whole) > tolerance;
    if (!apart || depth == 0 || --halvings < 0) return first + second;
    return settled_length(eval, from, middle, first, tolerance, depth - 1, halvings) +
           settled_length(eval, middle, to, second, tolerance, depth - 1, halvings);
}

} // namespace

double arc_length(curve_eval const& eval, std::vector<double> const& breaks, double from, double to) {
    // Length is signed: from 3 to 1 it is minus the length from 1 to 3.
    if (from > to) return -arc_length(eval, breaks, to, from);
    double length = 0;
    auto add = [&](double end) {
        // Passes over breaks before the start and repeated ones. With breaks 0, 1, 1, 2, the way
        // from 0.5 to 1.5 is measured as [0.5, 1] and [1, 1.5].
        if (!(end > from)) return;
        int halvings = 10000;
        double whole = gauss_length(eval, from, end);
        // Where a huge curve slows down, or one far from the origin runs, its speed is mostly rounding.
        QEBposition start;
        QEBvector d1, d2;
        eval(from, start, d1, d2);
        // Outgrows 1e-10 once length and distance from the origin together pass 1e4; at 1e6 the
        // tolerance is 1e-8.
        double rounding = 1e-14 * (whole + (start - QEBposition()).len());
        length += settled_length(eval, from, end, whole, std::max(1e-10, rounding), 20, halvings);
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
        // With range [0, 1] and period 1, 2.3 is shifted by -2 to 0.3, and -0.2 by +1 to 0.8.
        return -period * std::floor((t - range.low() + slack) / period);
    };
    return {shift(uv.u, m_target.range.u_range(), m_target.periods.du),
            shift(uv.v, m_target.range.v_range(), m_target.periods.dv)};
}

// Gives the first step() a foot to guess from; without this call that step searches with no guess.
// The foot may lie whole periods outside the range and is kept so.
void foot_walker::start(QEBpar_pos const& foot, QEBposition const& point) {
    m_started = true;
    m_foot = foot;
    m_point = point;
    m_distance = m_target.point(foot + home_shift(foot)).distance_to_point(point);
}

QEBpar_pos foot_walker::step(QEBposition const& point) {
    found_foot found;
    if (!m_started) {
        found = m_target.foot(point, NULL_REF);
    } else {
        QEBpar_pos guess = m_foot + home_shift(m_foot);
        found = m_target.foot(point, guess);
        // The old foot is at most its old distance plus the point's movement away from the new
        // point, so the nearest one cannot be farther. After a distance of 2 and a move of 0.5, a
        // foot beyond about 2.5 is a wrong one, and the search runs again without the guess.
        double allowed = m_distance + 1.000001 * point.distance_to_point(m_point) + tolerance_at(point, 1e-12);
        if (found.place.distance_to_point(point) > allowed) found = m_target.foot(point, NULL_REF);

        auto unwrap = [](double& t, double last, double period) {
            // Picks the copy nearest to the last foot, so a path across the seam runs on: after
            // 0.95 with period 1, 0.05 becomes 1.05.
            if (period > 0) t += period * std::round((last - t) / period);
        };
        unwrap(found.uv.u, m_foot.u, m_target.periods.du);
        unwrap(found.uv.v, m_foot.v, m_target.periods.dv);
        // On a pole the free parameter is carried over from the last foot, so it does not jump
        // there. This must follow the unwrapping and precede the update of m_foot.
        if (singular_line const* pole = m_target.pole_at({found.uv + home_shift(found.uv), found.place}))
            pole->free_of(found.uv) = pole->free_of(m_foot);
    }
    m_started = true;
    m_foot = found.uv;
    m_point = point;
    m_distance = found.place.distance_to_point(point);
    return m_foot;
}

} // namespace detail
