/*
 * Keeps the parameters of breaks sorted by order, so that a query returns a ready array without
 * merging. Each level holds two lists: the breaks of exactly its order, and those of all orders up
 * to it. After add(0.5, 2) and add(0.3, 1), level 2 has {0.5} and {0.3, 0.5}.
 */
#include "platform/kernel/geometry/discontinuity.h"

#include <algorithm>
#include <cmath>

#include "platform/kernel/runtime/numbers.h"

namespace {
// First value that is not clearly below t: the place of t, and t itself when it is there.
std::vector<double>::const_iterator place_of(std::vector<double> const& values, double t) {
    return std::lower_bound(values.begin(), values.end(), t - QEBresnor * std::max(1.0, std::fabs(t)));
}

// Only the first candidate needs a look: the values ascend, so later ones lie further above t.
bool holds(std::vector<double> const& values, double t) {
    auto const at = place_of(values, t);
    return at != values.end() && *at <= t + QEBresnor * std::max(1.0, std::fabs(t));
}

double const* array_of(std::vector<double> const& values, int& count) {
    count = static_cast<int>(values.size());
    return values.empty() ? nullptr : values.data();
}
} // namespace

void discontinuity_info::add(double t, int order) {
    // The first order given for a value stays; a later add within the tolerance changes nothing.
    if (order < 1 || order_at(t) != 0) return;
    std::size_t const wanted = static_cast<std::size_t>(order);
    while (m_levels.size() < wanted)
        m_levels.push_back({{}, m_levels.empty() ? std::vector<double>() : m_levels.back().up_to});
    auto& exact = m_levels[wanted - 1].exact;
    exact.insert(place_of(exact, t), t);
    for (std::size_t i = wanted - 1; i < m_levels.size(); ++i) {
        auto& up_to = m_levels[i].up_to;
        up_to.insert(place_of(up_to, t), t);
    }
}

void discontinuity_info::clear() { m_levels.clear(); }

double const* discontinuity_info::discontinuities(int& count, int order) const {
    count = 0;
    if (order < 1 || m_levels.empty()) return nullptr;
    // Above the highest level nothing is added, so its list answers for higher orders too.
    return array_of(m_levels[std::min(m_levels.size(), static_cast<std::size_t>(order)) - 1].up_to, count);
}

double const* discontinuity_info::of_order(int& count, int order) const {
    count = 0;
    if (order < 1 || m_levels.size() < static_cast<std::size_t>(order)) return nullptr;
    return array_of(m_levels[static_cast<std::size_t>(order) - 1].exact, count);
}

int discontinuity_info::order_at(double t) const {
    for (std::size_t i = 0; i < m_levels.size(); ++i)
        if (holds(m_levels[i].exact, t)) return static_cast<int>(i) + 1;
    return 0;
}
