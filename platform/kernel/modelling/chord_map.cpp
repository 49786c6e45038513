/*
 * Finds the chords of polygons in parameter space that come near a given point, without looking at
 * each of them. The constructor gives each chord a box, moves it into the first period and has
 * halve build a binary tree of bounds over the boxes. A query in near moves its window the same
 * way, sends shifted copies of it down the tree through find, and collects the chords whose boxes
 * are met. The tree is not updated later, so it reflects the polygons as they were at
 * construction.
 */
#include "platform/kernel/modelling/chord_map.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

double constexpr endless = std::numeric_limits<double>::infinity();
std::size_t constexpr few = 8; // are looked through faster than halved

// Moves a range so that it starts in the first period. Damaged parameters lie everywhere.
void take_home(double& low, double& high, double period) {
    // With a period of 4, the range 9 to 10 becomes 1 to 2, and -1 to 1 becomes 3 to 5, which
    // reaches into the second period.
    if (period > 0.0 && high - low < period) {
        double const home = period * std::floor(low / period);
        low -= home;
        high -= home;
    } else if (period > 0.0) {
        // A range as wide as a period covers every parameter. One with a NaN end also comes here,
        // as the comparison above fails for it, and so is met rather than lost.
        low = 0.0;
        high = period;
    } else if (!(low <= high)) {
        low = -endless;
        high = endless;
    }
}

} // namespace

namespace detail {

chord_map::chord_map(std::span<ps_polygon const> polygons)
    : m_polygons(polygons), m_along_u(std::none_of(polygons.begin(), polygons.end(), [](auto const& each) {
          return each.turns_u() && !each.turns_v();
      })) {
    if (polygons.empty()) return;
    // One pair of periods serves for all, so the polygons must lie in the same parameter space.
    m_periods = {polygons.front().periods().du, polygons.front().periods().dv};
    for (ps_polygon const& polygon : polygons)
        for (std::size_t i = 0; i < polygon.corners().size(); ++i) {
            QEBpar_pos const a = polygon.corners()[i].uv, b = polygon.after(i).uv;
            // The chord keeps a pointer to its polygon, and near hands out copies, so the polygons
            // must outlive the map and its answers.
            chord const each{&polygon, i};
            double const margin = each.is_curved() ? reach(b - a, polygon.corners()[i].bend) : 0.0;
            // A curved chord leaves the straight line between its corners, hence the margin. The
            // box remembers the chord's index because halve reorders the boxes but not m_chords.
            box around{{std::min(a.u, b.u) - margin, std::min(a.v, b.v) - margin},
                       {std::max(a.u, b.u) + margin, std::max(a.v, b.v) + margin},
                       m_chords.size()};
            for (int k = 0; k < 2; ++k) take_home(around.low[k], around.high[k], m_periods[k]);
            m_chords.push_back(each);
            m_boxes.push_back(around);
        }
    if (!m_boxes.empty()) halve(0, 0, m_boxes.size());
}

// The children of a node are 2n+1 and 2n+2, and their spans are not stored. For 20 boxes the root
// splits into 10 and 10, and these into leaves of 5. It needs at least one box.
void chord_map::halve(std::size_t node, std::size_t first, std::size_t last) {
    box bound = m_boxes[first];
    for (std::size_t i = first + 1; i < last; ++i)
        for (int k = 0; k < 2; ++k) {
            bound.low[k] = std::min(bound.low[k], m_boxes[i].low[k]);
            bound.high[k] = std::max(bound.high[k], m_boxes[i].high[k]);
        }
    if (m_bounds.size() <= node) m_bounds.resize(node + 1);
    m_bounds[node] = bound;
    if (last - first <= few) return;

    int const along = bound.high[1] - bound.low[1] > bound.high[0] - bound.low[0] ? 1 : 0;
    std::size_t const middle = first + (last - first) / 2;
    auto const begin = m_boxes.begin();
    // A full sort is not needed, only that no box in the left half starts after one in the right.
    std::nth_element(begin + first, begin + middle, begin + last,
                     [along](box const& a, box const& b) { return a.low[along] < b.low[along]; });
    halve(2 * node + 1, first, middle);
    halve(2 * node + 2, middle, last);
}

QEBpar_vec chord_map::extent() const {
    if (m_bounds.empty()) return {};
    box const& all = m_bounds.front();
    return {all.high[0] - all.low[0], all.high[1] - all.low[1]};
}

std::vector<chord_map::chord> chord_map::near(QEBpar_pos const& uv, QEBpar_vec const& reach) const {
    if (m_boxes.empty()) return {};
    box window{{uv.u - reach.du, uv.v - reach.dv}, {uv.u + reach.du, uv.v + reach.dv}, 0};
    for (int k = 0; k < 2; ++k) {
        double const hair = 1e-9 * m_periods[k]; // rounding between copies
        take_home(window.low[k] -= hair, window.high[k] += hair, m_periods[k]);
    }
    // Both a window and a chord that start in the first period may reach on into the second.
    int const turns_u = m_periods[0] > 0.0, turns_v = m_periods[1] > 0.0;
    std::vector<std::size_t> found;
    // With a period of 4, a chord at 3 to 5 misses a window at 0.5 to 0.7, but meets its copy at
    // 4.5 to 4.7. Without a period the loop runs just once, unshifted.
    for (int i = -turns_u; i <= turns_u; ++i)
        for (int k = -turns_v; k <= turns_v; ++k) {
            double const u = i * m_periods[0], v = k * m_periods[1];
            find({{window.low[0] + u, window.low[1] + v}, {window.high[0] + u, window.high[1] + v}, 0}, 0, 0,
                 m_boxes.size(), found);
        }
    // Several copies of the window may meet the same chord. Sorting by index lets it be kept once
    // and returns chords in the order of the polygons.
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    std::vector<chord> chords;
    for (std::size_t each : found) chords.push_back(m_chords[each]);
    return chords;
}

void chord_map::find(box const& window, std::size_t node, std::size_t first, std::size_t last,
                     std::vector<std::size_t>& found) const {
    auto const meets = [&](box const& other) {
        // Touching counts as meeting, so boxes and windows without any width are still found.
        return other.low[0] <= window.high[0] && window.low[0] <= other.high[0] && other.low[1] <= window.high[1] &&
               window.low[1] <= other.high[1];
    };
    if (!meets(m_bounds[node])) return;
    if (last - first <= few) {
        for (std::size_t i = first; i < last; ++i)
            if (meets(m_boxes[i])) found.push_back(m_boxes[i].chord);
        return;
    }
    // Must be the same split, with the same leaf size, as in halve; otherwise bounds and boxes
    // would no longer belong together.
    std::size_t const middle = first + (last - first) / 2;
    find(window, 2 * node + 1, first, middle, found);
    find(window, 2 * node + 2, middle, last, found);
}

} // namespace detail
