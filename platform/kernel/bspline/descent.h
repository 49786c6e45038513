#pragma once

#include <algorithm>
#include <cmath>

#include "platform/kernel/geometry/interval.h"

// The way down to a nearest point, which the searches on curves and on surfaces have in common. Each of them says
//
//     moved(at, step, part)    the place after that part of a step, kept inside the range
//     look_at(at)              the distance there; what follows is asked about the last place looked at
//     turn_downhill(at)        chooses among several ways on
//     step_downhill(at)        a step towards the foot
//     distance_after(step)     the distance behind one too short for a bend, without a look
//     size_of(step)            as a share of the range
//     same(a, b), most_rounds()
namespace detail {

// One parameter's way back into its range: round a period, or no farther than the end.
inline double confined(double t, QEBinterval const& range, double period) {
    if (period > 0 && std::isfinite(t)) {
        if (t < range.low()) t += period * std::ceil((range.low() - t) / period);
        if (t > range.high()) t -= period * std::ceil((t - range.high()) / period);
    }
    return std::clamp(t, range.low(), range.high());
}

// Below this part of the range a step ends the search; below the second it is taken without a look at the distance,
// which no longer tells one parameter from the next.
inline constexpr double still = 1e-13, too_near_to_compare = 1e-7;

// A point without a slope from which the distance falls by more than this part of a straight line's growth is no foot.
inline constexpr double crest = 1e-3;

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
        // Steps that shrink so fast leave none behind this one that counts.
        bool is_last = last_steps && round > 0 && size * size < still * last_size;
        last_size = size;
        for (double part = 1;; part *= 0.5) {
            Place next = search.moved(foot.at, step, part);
            if (!(part * size > still) || search.same(next, foot.at)) {
                foot.found = true;
                return foot;
            }
            if (is_last && search.same(next, foot.at + step)) return {next, search.distance_after(step), true};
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

// Equally near feet are told apart by their parameter, but not two answers for the same foot.
inline bool comes_first(double difference, double distance, double other_distance, double length) {
    bool equal = std::abs(distance - other_distance) <= 1e-12 * std::max(1.0, distance);
    if (equal && std::abs(difference) > 1e-6 * length) return difference < 0;
    return distance < other_distance;
}

}
