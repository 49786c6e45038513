/*
 * Keeps a knot vector as distinct values with multiplicities, built either from a full list or
 * from separate arrays. Questions about the domain expand it to the full list again, while changes
 * of parameter work on the distinct values and keep them ascending.
 */
#include "platform/framework/geometry/knots.h"

#include <algorithm>
#include <cmath>

#include "platform/framework/base/tolerance.h"

Gk_Partition::Gk_Partition(int degree, double const* knots, int count, bool clampedStart, double tolerance)
    : degree_(degree) {
    for (int i = 0; i < count; ++i) {
        // No knot stands more often than degree + 1 times: over a very short domain both ends are within the tolerance.
        bool const joins = i > 0 && knots_.back().multiplicity <= degree &&
                           ((clampedStart && i <= degree) || std::abs(knots[i] - knots_.back().value) <= tolerance);
        if (joins)
            ++knots_.back().multiplicity;
        else
            knots_.emplace_back(knots[i], 1);
    }
}

Gk_Partition Gk_Partition::FromArrays(int degree, int poleCount, int count, double const* knots,
                                      int const* multiplicities) {
    std::vector<Gk_BreakPt> points;
    // The longest full list has poles + degree + 1 values, so 4 poles of degree 3 cap a
    // multiplicity at 8. The sum is taken in long long because large counts would overflow an int.
    long long const poles = std::max(poleCount, 0), most = 1 + poles + std::clamp<long long>(degree, 0, poles);
    for (int i = 0; i < count && knots; ++i) {
        int const multiplicity = multiplicities ? static_cast<int>(std::min<long long>(multiplicities[i], most)) : 1;
        if (multiplicity > 0) points.emplace_back(knots[i], multiplicity);
    }
    return {degree, points};
}

std::vector<double> Gk_Partition::knotList(bool) const {
    std::vector<double> list;
    for (Gk_BreakPt const& knot : knots_) list.insert(list.end(), knot.multiplicity, knot.value);
    return list;
}

Gk_Domain Gk_Partition::domain() const {
    std::vector<double> const list = knotList();
    // The sign is tested first: a degree of -1 would wrap to a required size of 0, pass, and index
    // before the list.
    if (degree_ < 0 || list.size() < 2 * static_cast<std::size_t>(degree_) + 2) return {};
    // For degree 3 and the list 0 0 0 0 1 1 1 1 these are entries 3 and 4, which gives [0, 1].
    return {Gk_Domain::Bounded, list[degree_], list[list.size() - 1 - degree_], Gk_Def::FuzzKnot};
}

bool Gk_Partition::isClamped() const {
    return !knots_.empty() && knots_.front().multiplicity > degree_ && knots_.back().multiplicity > degree_;
}

void Gk_Partition::apply(Gk_LinMap const& map) {
    if (map.scale == 0.0) return; // leads nowhere back
    // Solves scale * x + shift = knot for x: with scale 2 and shift 1, knot 5 becomes 2.
    for (Gk_BreakPt& knot : knots_) knot.value = (knot.value - map.shift) / map.scale;
    if (map.scale < 0.0) std::reverse(knots_.begin(), knots_.end());
}

void Gk_Partition::reverse() { apply({-1.0, 0.0}); }
