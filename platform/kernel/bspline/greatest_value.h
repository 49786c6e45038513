#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <vector>

#pragma GCC visibility push(default)

namespace detail {
// How far something lies off along a range, at its farthest: never more than that, and less by a thousandth at most.
// What stays below `slight` is not looked into.
//
// `near_value` may answer too much, because a search stopped early; `value` has the last word and is asked only about
// places that matter. The stations, at least three, should leave one bend or one spike between two neighbours. There the
// values rise at most as fast as just outside, so lines carried on from both sides bound them like a tent; the search goes
// on under the highest one.
template<class NearValue, class Value>
double greatest_value(std::vector<double> const& stations, double slight, NearValue const& near_value, Value const& value)
{
    struct place { double t, value; bool sure; };
    std::vector<place> places;
    for (double t : stations) places.push_back({t, near_value(t), false});
    double const shortest = 1e-9 * (stations.back() - stations.front());

    double surely = 0.0; // the greatest value that is sure
    for (int rounds = 200;;) {
        auto const top = std::max_element(places.begin(), places.end(), [](place const& a, place const& b) { return a.value < b.value; });
        double highest = std::max(1.001 * surely, slight), where = 0.0;
        if (!top->sure && top->value > highest) {
            top->value = std::min(top->value, value(top->t));
            top->sure = true;
            surely = std::max(surely, top->value);
            continue;
        }
        std::size_t behind = 0;
        for (std::size_t i = 0; i + 1 < places.size(); ++i) {
            place const &a = places[i], &b = places[i + 1];
            double const width = b.t - a.t;
            auto const slope = [](place const& outer, place const& inner) { return (inner.value - outer.value) / std::abs(inner.t - outer.t); };
            double const up = i > 0 ? slope(places[i - 1], a) : HUGE_VAL, down = i + 2 < places.size() ? slope(places[i + 2], b) : HUGE_VAL;
            if (width < shortest || !(up > 0.0) || !(down > 0.0)) continue;
            double const along = up == HUGE_VAL ? 0.0 : down == HUGE_VAL ? width : (b.value - a.value + down * width) / (up + down);
            double const height = up == HUGE_VAL ? b.value + down * width : a.value + up * along;
            if (along < 0.0 || along > width || height <= highest) continue;
            highest = height;
            where = a.t + std::clamp(along, 0.1 * width, 0.9 * width);
            behind = i + 1;
        }
        for (std::size_t i = 1; i + 1 < places.size(); ++i) {
            place const &a = places[i - 1], &b = places[i], &c = places[i + 1];
            double const before = b.t - a.t, after = c.t - b.t, rise = (b.value - a.value) / before, fall = (b.value - c.value) / after;
            if (rise < 0.0 || fall < 0.0 || !(rise + fall > 0.0) || std::min(before, after) < shortest) continue;
            double const slope = (rise * after - fall * before) / (before + after), bend = (rise + fall) / (before + after);
            // Twice what a parabola adds: it may be more pointed. Nobody knows how high a spike is that this place alone met.
            bool const is_spike = 2.0 * std::max(a.value, c.value) < b.value;
            double const height = is_spike ? 2.0 * b.value : b.value + 0.5 * slope * slope / bend;
            if (height <= highest) continue;
            highest = height;
            if (is_spike) {
                where = b.t + (after > before ? 0.5 * after : -0.5 * before);
                behind = after > before ? i + 1 : i;
                continue;
            }
            where = b.t + (slope > 0.0 ? std::clamp(0.5 * slope / bend, 0.1 * after, 0.9 * after) : -std::clamp(-0.5 * slope / bend, 0.1 * before, 0.9 * before));
            behind = slope > 0.0 ? i + 1 : i;
        }
        if (behind == 0 || --rounds < 0) return surely > 0.0 ? surely : top->value;
        places.insert(places.begin() + behind, {where, near_value(where), false});
    }
}
}

#pragma GCC visibility pop
