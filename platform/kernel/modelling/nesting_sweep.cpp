// Which loop lies in which, when none comes near another.
//
// A line moves across all loops at once and keeps the sides that it crosses in order. Where it meets a loop first, the
// side right below tells what that lies in. As only neighbours on the line can come near each other first, only they
// are looked at: sides don't swap places unnoticed.
//
// Curves leave the straight sides a little. Where that could bring two together, halves take the place of the sides.
// And where a loop turns back, its curve may reach a little farther than its sides, to what the line hasn't met yet or
// has left behind.

#include <algorithm>
#include <cmath>
#include <deque>
#include <optional>
#include <set>

#include "platform/kernel/modelling/nesting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

int constexpr most_sweeps = 6;

struct outline_side;

// What the line crosses. Where a loop goes on to the right, its next side takes the place of the last.
struct strand {
    mutable outline_side* side;
    bool operator<(strand const& other) const;
};
using strands = std::set<strand>;

bool is_before(QEBpar_pos const& a, QEBpar_pos const& b) { return a.u < b.u || (a.u == b.u && a.v < b.v); }

// From here to where the next one starts: straight, or a little beside that along its coedge.
struct outline_side {
    QEBpar_pos start;
    double reach; // how far it may leave the straight way
    COEDGE* coedge = nullptr;
    double from = 0.0, to = 0.0; // on its edge
    strands::iterator place{};
    unsigned loop = 0;
    bool runs_right = false, inside_above = false, is_coarse = false;

    QEBpar_pos const& end() const { return this[1].start; }
    QEBpar_pos const& left() const { return runs_right ? start : end(); }
    QEBpar_pos const& right() const { return runs_right ? end() : start; }

    // Above zero for what lies above.
    double height_of(QEBpar_pos const& uv) const {
        QEBpar_pos const &low = left(), &high = right();
        return (high.u - low.u) * (uv.v - low.v) - (high.v - low.v) * (uv.u - low.u);
    }
    double height_of(outline_side const& other) const {
        double const first = height_of(other.left());
        return first != 0.0 ? first : height_of(other.right());
    }
    bool operator<(outline_side const& other) const { // of two that the line crosses at once
        return is_before(left(), other.left()) ? height_of(other) > 0.0 : other.height_of(*this) < 0.0;
    }
    bool comes_near(outline_side const& other) const {
        double const gap = reach + other.reach;
        if (has_beside(other, gap) || other.has_beside(*this, gap)) return false;
        return detail::distance_from_chord(start, other.start, other.end()) <= gap ||
               detail::distance_from_chord(end(), other.start, other.end()) <= gap ||
               detail::distance_from_chord(other.start, start, end()) <= gap ||
               detail::distance_from_chord(other.end(), start, end()) <= gap || (parts(other) && other.parts(*this));
    }

private:
    bool parts(outline_side const& other) const {
        return (height_of(other.start) > 0.0) != (height_of(other.end()) > 0.0);
    }
    bool has_beside(outline_side const& other, double gap) const { // all of it on one side
        double const from = height_of(other.start), to = height_of(other.end()), least = gap * (end() - start).len();
        return (from > least && to > least) || (from < -least && to < -least);
    }
};

bool strand::operator<(strand const& other) const { return *side < *other.side; }

// A loop's sides in their order; behind the last stands the first once more.
using outline = std::vector<outline_side>;

// Turned by an odd angle, so that the sides of upright rectangles don't lie along the line.
double const turned_along = std::cos(0.739), turned_across = std::sin(0.739);
QEBpar_pos turned(QEBpar_pos const& uv) {
    return {turned_along * uv.u + turned_across * uv.v, turned_along * uv.v - turned_across * uv.u};
}

// False when it bounds nothing. Sides without length go: the line can't meet their ends one after the other.
bool close(outline& sides, unsigned loop) {
    auto const is_nowhere = [](outline_side const& each, outline_side const& next) {
        return each.start.u == next.start.u && each.start.v == next.start.v;
    };
    sides.erase(sides.begin(), std::unique(sides.rbegin(), sides.rend(), is_nowhere).base()); // the last of each stays
    while (sides.size() > 1 && is_nowhere(sides.back(), sides.front())) sides.pop_back();
    if (sides.empty()) return false;
    sides.push_back(sides.front());
    double area = 0.0;
    for (std::size_t i = 1; i + 2 < sides.size(); ++i) {
        QEBpar_vec const a = sides[i].start - sides[0].start, b = sides[i + 1].start - sides[0].start;
        area += a.du * b.dv - a.dv * b.du;
    }
    for (std::size_t i = 0; i + 1 < sides.size(); ++i) {
        sides[i].loop = loop;
        sides[i].runs_right = is_before(sides[i].start, sides[i].end());
        sides[i].inside_above = sides[i].runs_right == (area > 0.0);
    }
    return area != 0.0 && std::isfinite(area);
}

// Where one coedge ends a hair beside the next, they share the corner.
outline sides_of(ps_polygon const& polygon, double hair) {
    outline sides;
    sides.reserve(polygon.corners().size() + 1);
    for (std::size_t i = 0; i < polygon.corners().size(); ++i) {
        ps_polygon::corner const& corner = polygon.corners()[i];
        outline_side next{turned(corner.uv), hair + detail::bulge_of(polygon, i)};
        if (polygon.on_coedge(i) && polygon.is_curved(i)) {
            next.coedge = corner.coedge;
            next.from = corner.edge_param;
            next.to = polygon.after(i).edge_param;
        }
        if (i > 0 && !polygon.on_coedge(i - 1) && (next.start - sides.back().start).len() <= hair) {
            next.start = sides.back().start;
            sides.pop_back();
        }
        sides.push_back(next);
    }
    if (sides.size() > 1 && (sides.back().start - sides.front().start).len() <= hair) sides.pop_back();
    return sides;
}

// Halves of what is too coarse lie closer to the coedge: they bend a quarter as far. But a kink, as only splines have
// them, may stay as far from its half.
bool refine(outline& sides, surface const& surf, double hair) {
    auto const too_coarse = std::ranges::count(sides, true, &outline_side::is_coarse);
    if (too_coarse == 0) return true;
    outline finer;
    finer.reserve(sides.size() + too_coarse);
    std::optional<detail::coedge_track> track;
    for (std::size_t i = 0; i + 1 < sides.size(); ++i) {
        outline_side each = sides[i];
        finer.push_back(each);
        if (!std::exchange(finer.back().is_coarse, false)) continue;
        if (!track || track->coedge() != each.coedge) track.emplace(each.coedge, surf);
        bool const may_kink = track->has_pcurve() || is_intcurve(detail::curve_of(each.coedge->edge()));
        auto const at = [&](double share) {
            return turned(track->at(track->edge_param(std::lerp(each.from, each.to, share))));
        };
        QEBpar_pos const start = each.start, middle = at(0.5), end = sides[i + 1].start;
        double const smooth = hair + 0.25 * each.reach;
        double const first = may_kink ? hair + 2.0 * detail::bend_of(start, at(0.25), middle) : 0.0;
        double const second = may_kink ? hair + 2.0 * detail::bend_of(middle, at(0.75), end) : 0.0;
        finer.back().to = each.from = 0.5 * (each.from + each.to);
        finer.back().reach = std::max(smooth, first);
        each.reach = std::max(smooth, second);
        each.start = middle;
        each.is_coarse = false;
        finer.push_back(each);
    }
    unsigned const loop = sides.front().loop;
    sides = std::move(finer);
    return close(sides, loop);
}

// The parent of each loop. Tells of neighbours that come near each other, until `meet` answers false: nothing, then.
template <class Meet>
std::optional<std::vector<std::size_t>> swept(std::vector<outline>& loops, Meet const& meet) {
    std::size_t count = 0;
    for (outline const& loop : loops) count += loop.size() - 1;
    std::vector<outline_side*> corners;
    corners.reserve(count);
    for (outline& loop : loops)
        for (std::size_t i = 0; i + 1 < loop.size(); ++i) corners.push_back(&loop[i]);
    std::ranges::sort(corners, is_before, &outline_side::start);

    strands crossed;
    auto const below = [&](auto place) { return place == crossed.begin() ? nullptr : std::prev(place)->side; };
    auto const above = [&](auto place) { return std::next(place) == crossed.end() ? nullptr : std::next(place)->side; };
    auto const are_clear = [&](outline_side* a, outline_side* b) {
        return !a || !b || !a->comes_near(*b) || meet(*a, *b);
    };
    auto const is_clear = [&](auto place) {
        return are_clear(below(place), place->side) && are_clear(place->side, above(place));
    };

    double widest = 0.0;
    for (outline const& loop : loops) widest = std::max(widest, std::ranges::max(loop, {}, &outline_side::reach).reach);
    std::deque<outline_side*> passed, turned_back; // a curve from here on may still reach them
    auto const is_clear_of = [&](std::deque<outline_side*>& behind, outline_side* side) {
        while (!behind.empty() && behind.front()->right().u + 2.0 * widest < side->left().u) behind.pop_front();
        return std::ranges::all_of(behind, [&](outline_side* each) { return are_clear(each, side); });
    };

    std::vector<std::size_t> parents(loops.size(), detail::nesting::none);
    std::vector<bool> is_met(loops.size());
    for (outline_side* next : corners) {
        outline& loop = loops[next->loop];
        outline_side* last = next == loop.data() ? &loop[loop.size() - 2] : next - 1;
        if (last->runs_right == next->runs_right) {
            if (!next->runs_right) std::swap(last, next);
            next->place = last->place;
            next->place->side = next;
            passed.push_back(last);
            if (!is_clear(next->place) || !is_clear_of(turned_back, next)) return std::nullopt;
        } else if (next->runs_right) {
            for (outline_side* each : {last, next}) {
                bool is_new = false;
                std::tie(each->place, is_new) = crossed.insert({each});
                if (!is_new || !is_clear(each->place) || !is_clear_of(passed, each) || !is_clear_of(turned_back, each))
                    return std::nullopt;
            }
            outline_side const* const outer = below((*last < *next ? last : next)->place);
            if (outer && !is_met[next->loop])
                parents[next->loop] = outer->inside_above ? outer->loop : parents[outer->loop];
            is_met[next->loop] = true;
        } else {
            for (outline_side* each : {last, next}) {
                outline_side *const lower = below(each->place), *const upper = above(each->place);
                crossed.erase(each->place);
                turned_back.push_back(each);
                if (!are_clear(lower, upper)) return std::nullopt;
            }
        }
    }
    return parents;
}

} // namespace

std::optional<std::vector<std::size_t>> detail::parents_of_clear_loops(std::vector<ps_polygon const*> const& polygons) {
    QEBpar_box all;
    for (ps_polygon const* each : polygons) all |= each->box();
    double const hair = std::max(10.0 * QEBresabs, 1e-7 * (all.high() - all.low()).len());
    std::vector<outline> loops;
    for (ps_polygon const* each : polygons) {
        loops.push_back(sides_of(*each, hair));
        if (each->periods().len() > 0.0 || !close(loops.back(), unsigned(loops.size() - 1))) return std::nullopt;
    }
    for (int i = 0; i < most_sweeps; ++i) {
        bool is_clear = true;
        auto const meet = [&](outline_side& a, outline_side& b) {
            std::ptrdiff_t const apart = std::abs(&a - &b);
            if (a.loop == b.loop && (apart == 1 || apart + 2 == std::ssize(loops[a.loop]))) return true; // at a corner
            is_clear = false;
            for (outline_side* each : {&a, &b}) each->is_coarse = each->coedge && each->reach > 2.0 * hair;
            return a.is_coarse || b.is_coarse;
        };
        auto const parents = swept(loops, meet);
        if (!parents || is_clear) return parents;
        for (std::size_t k = 0; k < loops.size(); ++k)
            if (!refine(loops[k], polygons[k]->surf(), hair)) return std::nullopt;
    }
    return std::nullopt;
}
