// Which loop lies in which, when none comes near another.
//
// A line moves across all loops at once and keeps the sides that it crosses in order. Where it meets a loop first, the
// side right below tells what that lies in. As only neighbours on the line can come near each other first, only they
// are looked at: sides don't swap places unnoticed.

#include <algorithm>
#include <cmath>
#include <set>

#include "platform/kernel/modelling/nesting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Turned by an odd angle, so that the sides of upright rectangles don't lie along the line.
QEBpar_pos turned(QEBpar_pos const& uv) {
    static double const along = std::cos(0.739), across = std::sin(0.739);
    return {along * uv.u + across * uv.v, along * uv.v - across * uv.u};
}

bool is_before(QEBpar_pos const& a, QEBpar_pos const& b) { return a.u < b.u || (a.u == b.u && a.v < b.v); }

struct loop_side {
    QEBpar_pos left, right;
    double reach; // how far it may leave the straight way
    std::size_t loop, place;
    bool inside_above;

    // Above zero for what lies above.
    double height_of(QEBpar_pos const& uv) const {
        return (right.u - left.u) * (uv.v - left.v) - (right.v - left.v) * (uv.u - left.u);
    }
    double height_of(loop_side const& other) const {
        double const first = height_of(other.left);
        return first != 0.0 ? first : height_of(other.right);
    }
    bool operator<(loop_side const& other) const { // of two that the line crosses at once
        return is_before(left, other.left) ? height_of(other) > 0.0 : other.height_of(*this) < 0.0;
    }
    bool comes_near(loop_side const& other) const {
        double const gap = reach + other.reach;
        return detail::distance_from_chord(left, other.left, other.right) <= gap ||
               detail::distance_from_chord(right, other.left, other.right) <= gap ||
               detail::distance_from_chord(other.left, left, right) <= gap ||
               detail::distance_from_chord(other.right, left, right) <= gap ||
               ((height_of(other.left) > 0.0) != (height_of(other.right) > 0.0) &&
                (other.height_of(left) > 0.0) != (other.height_of(right) > 0.0));
    }
};

// A loop's sides in their order. Where one coedge ends a hair beside the next, they share the corner.
bool add_sides(ps_polygon const& polygon, std::size_t loop, double hair, std::vector<loop_side>& sides) {
    struct corner {
        QEBpar_pos at;
        double bend;
    };
    std::vector<corner> corners;
    for (std::size_t i = 0; i < polygon.corners().size(); ++i) {
        corner const here{turned(polygon.corners()[i].uv),
                          polygon.is_curved(i) ? 2.0 * polygon.corners()[i].bend : 0.0};
        if (i > 0 && !polygon.on_coedge(i - 1) && (here.at - corners.back().at).len() <= hair)
            corners.back().bend = here.bend;
        else
            corners.push_back(here);
    }
    if (corners.size() > 1 && (corners.back().at - corners.front().at).len() <= hair) corners.pop_back();
    double area = 0.0;
    for (std::size_t i = 1; i + 1 < corners.size(); ++i) {
        QEBpar_vec const a = corners[i].at - corners[0].at, b = corners[i + 1].at - corners[0].at;
        area += a.du * b.dv - a.dv * b.du;
    }
    for (std::size_t i = 0; i < corners.size(); ++i) {
        QEBpar_pos const from = corners[i].at, to = corners[(i + 1) % corners.size()].at;
        bool const rightwards = is_before(from, to);
        sides.push_back({rightwards ? from : to, rightwards ? to : from, corners[i].bend + hair, loop, i,
                         rightwards == (area > 0.0)});
    }
    return area != 0.0;
}

} // namespace

std::optional<std::vector<std::size_t>> detail::parents_of_clear_loops(std::vector<ps_polygon const*> const& loops) {
    QEBpar_box all;
    for (ps_polygon const* loop : loops) all |= loop->box();
    double const hair = std::max(10.0 * QEBresabs, 1e-7 * (all.high() - all.low()).len());
    std::vector<loop_side> sides;
    std::vector<std::size_t> counts;
    for (std::size_t i = 0; i < loops.size(); ++i) {
        std::size_t const before = sides.size();
        if (loops[i]->periods().len() > 0.0 || !add_sides(*loops[i], i, hair, sides)) return std::nullopt;
        counts.push_back(sides.size() - before);
    }
    auto const near = [&](loop_side const& a, loop_side const& b) {
        if (a.loop != b.loop) return a.comes_near(b);
        std::size_t const apart = a.place > b.place ? a.place - b.place : b.place - a.place;
        return apart != 1 && apart + 1 != counts[a.loop] && a.comes_near(b); // neighbours share a corner
    };

    struct event {
        QEBpar_pos at;
        bool begins;
        loop_side const* side;
    };
    std::vector<event> events;
    for (loop_side const& each : sides) {
        events.push_back({each.left, true, &each});
        events.push_back({each.right, false, &each});
    }
    std::ranges::sort(events, [](event const& a, event const& b) {
        return is_before(a.at, b.at) || (!is_before(b.at, a.at) && a.begins < b.begins);
    });

    auto const is_below = [](loop_side const* a, loop_side const* b) { return *a < *b; };
    std::set<loop_side const*, decltype(is_below)> crossed(is_below);
    std::vector<decltype(crossed)::iterator> places(sides.size());
    std::vector<std::size_t> parents(loops.size(), nesting::none);
    std::vector<bool> is_met(loops.size());
    for (event const& each : events) {
        auto& place = places[each.side - sides.data()];
        if (each.begins) {
            bool is_new = false;
            std::tie(place, is_new) = crossed.insert(each.side);
            if (!is_new) return std::nullopt;
        }
        loop_side const* const below = place == crossed.begin() ? nullptr : *std::prev(place);
        loop_side const* const above = std::next(place) == crossed.end() ? nullptr : *std::next(place);
        if (!each.begins) {
            crossed.erase(place);
            if (below && above && near(*below, *above)) return std::nullopt;
            continue;
        }
        if ((below && near(*below, *each.side)) || (above && near(*each.side, *above))) return std::nullopt;
        std::size_t const loop = each.side->loop;
        if (below && !is_met[loop]) parents[loop] = below->inside_above ? below->loop : parents[below->loop];
        is_met[loop] = true;
    }
    return parents;
}
