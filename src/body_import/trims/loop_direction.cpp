#include "body_import/trims/loop_direction.h"

#include <array>
#include <cmath>
#include <cstddef>
#include <limits>
#include <utility>

namespace {

// In shares of a side's length. Sources are right more often than wrong, so a gap has to be worth a turn; and traces of
// neighbours may lie a turn of the surface apart, so they only speak where places in space are silent.
constexpr double costOfTurning = 1e-3, costOfTraceGap = 1e-2;

// How far apart the traces are where one side follows the other, measured by what a trace covers of its closed side.
double traceGap(LoopSide const& before, bool beforeTurned, LoopSide const& after, bool afterTurned) {
    if (!before.trace || !after.trace) return 0.0;
    QEBpar_pos const from = beforeTurned ? before.trace->start : before.trace->end;
    QEBpar_pos const to = afterTurned ? after.trace->end : after.trace->start;
    double cost = 0.0;
    for (LoopSide const* const side : {&before, &after}) {
        double const covered = (side->trace->end - side->trace->start).len();
        if (!(covered > 0.0)) continue;
        cost += costOfTraceGap * side->length * std::fmin((to - from).len() / covered, 1.0);
    }
    return cost;
}

double gap(LoopSide const& before, bool beforeTurned, LoopSide const& after, bool afterTurned) {
    QEBposition const& from = beforeTurned ? before.start : before.end;
    QEBposition const& to = afterTurned ? after.end : after.start;
    return from.distance_to_point(to) + traceGap(before, beforeTurned, after, afterTurned);
}

struct Way {
    double cost = std::numeric_limits<double>::infinity();
    std::vector<bool> turned;
};

// The best way round with the first side as given or turned. Each further side costs the same work: of the ways that
// lead to it, only the better one in either direction can be part of the best.
Way bestWay(std::vector<LoopSide> const& sides, bool firstTurned) {
    std::size_t const count = sides.size();
    std::vector<std::array<bool, 2>> cameFrom(count);
    std::array<double, 2> costs{std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};
    costs[firstTurned] = firstTurned ? costOfTurning * sides[0].length : 0.0;
    for (std::size_t i = 1; i < count; ++i) {
        std::array<double, 2> next;
        for (bool const turned : {false, true}) {
            double const fromGiven = costs[0] + gap(sides[i - 1], false, sides[i], turned);
            double const fromTurned = costs[1] + gap(sides[i - 1], true, sides[i], turned);
            cameFrom[i][turned] = fromTurned < fromGiven;
            next[turned] = std::fmin(fromGiven, fromTurned) + (turned ? costOfTurning * sides[i].length : 0.0);
        }
        costs = next;
    }
    for (bool const turned : {false, true}) costs[turned] += gap(sides.back(), turned, sides.front(), firstTurned);

    Way way{std::fmin(costs[0], costs[1]), std::vector<bool>(count)};
    bool turned = costs[1] < costs[0];
    for (std::size_t i = count; i-- > 0;) {
        way.turned[i] = turned;
        turned = cameFrom[i][turned];
    }
    return way;
}

} // namespace

std::vector<bool> backwardSides(std::vector<LoopSide> const& sides) {
    if (sides.size() < 2) return std::vector<bool>(sides.size());
    Way asGiven = bestWay(sides, false), turned = bestWay(sides, true);
    return turned.cost < asGiven.cost ? std::move(turned.turned) : std::move(asGiven.turned);
}
