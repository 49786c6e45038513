#pragma once

#include <algorithm>
#include <array>
#include <initializer_list>
#include <limits>
#include <type_traits>
#include <vector>

#include "platform/kernel/geometry/position.h"

#pragma GCC visibility push(default)

namespace detail {
struct swept_box {
    std::array<double, 3> low, high;
    int group = 0;
    int index = 0;
};

inline swept_box box_around(std::initializer_list<QEBposition> points, double margin, int group, int index)
{
    constexpr double far = std::numeric_limits<double>::infinity();
    swept_box box{{far, far, far}, {-far, -far, -far}, group, index};
    for (QEBposition const& p : points)
        for (int k = 0; k < 3; ++k) {
            box.low[k] = std::min(box.low[k], p[k] - margin);
            box.high[k] = std::max(box.high[k], p[k] + margin);
        }
    return box;
}

// Calls `meet(a, b)` once for each pair of overlapping boxes. With two groups (0 and 1) only for pairs across them,
// a from group 0; else a is the one with the lower index. Boxes are sorted along the direction in which they spread
// most, so few pairs are looked at in vain. A `meet` that answers false ends it.
template<class Meet>
void sweep(std::vector<swept_box> boxes, bool two_groups, Meet const& meet)
{
    if (boxes.empty()) return;
    int along = 0;
    double widest = -1.0;
    for (int k = 0; k < 3; ++k) {
        auto const [first, last] = std::minmax_element(
            boxes.begin(), boxes.end(), [k](swept_box const& a, swept_box const& b) { return a.low[k] < b.low[k]; });
        if (double const spread = last->low[k] - first->low[k]; spread > widest) widest = spread, along = k;
    }
    std::sort(boxes.begin(), boxes.end(),
              [along](swept_box const& a, swept_box const& b) { return a.low[along] < b.low[along]; });

    std::vector<swept_box const*> open[2];
    for (swept_box const& box : boxes) {
        auto& others = open[two_groups ? 1 - box.group : 0];
        std::erase_if(others, [&](swept_box const* o) { return o->high[along] < box.low[along]; });
        for (swept_box const* other : others) {
            bool apart = false;
            for (int k = 0; k < 3; ++k) apart |= other->high[k] < box.low[k] || other->low[k] > box.high[k];
            if (apart) continue;
            bool const first = two_groups ? box.group == 0 : box.index < other->index;
            if constexpr (std::is_void_v<decltype(meet(box, box))>)
                first ? meet(box, *other) : meet(*other, box);
            else if (!(first ? meet(box, *other) : meet(*other, box)))
                return;
        }
        open[two_groups ? box.group : 0].push_back(&box);
    }
}
}

#pragma GCC visibility pop
