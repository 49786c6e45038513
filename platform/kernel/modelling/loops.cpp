#include "platform/kernel/modelling/loops.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <numeric>
#include <span>
#include <unordered_map>

#include "platform/kernel/bspline/box_sweep.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/chord_map.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/nesting.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

double constexpr infinite = std::numeric_limits<double>::infinity();

loop_type type_of(LOOP* loop, int* detail) {
    if (detail) std::fill_n(detail, 2, 0);
    loop_type type = 0;
    if (loop) error_trap([&] { type = ps_polygon(loop).get_type(); });
    return type;
}

} // namespace

loop_type get_loop_type(LOOP* loop, int* detail) {
    TOLMExceptionCheck("get_loop_type");
    if (auto const forced = forced_answer("get_loop_type"); forced && !forced->empty()) return forced->front();
    return type_of(loop, detail);
}

loop_type LOOP::get_classification() {
    if (m_classification == 0) set_classification(get_loop_type(this));
    return m_classification;
}

outcome api_loop_type(LOOP* loop, loop_type& type, int* detail, TolmOptions const*) {
    return api_call("api_loop_type", [&] {
        detail::need(loop);
        auto const forced = forced_answer("api_loop_type");
        type = forced && !forced->empty() ? forced->front() : get_loop_type(loop, detail);
    });
}

outcome api_loop_external(LOOP* loop, int& external, TolmOptions const*) {
    return api_call("api_loop_external", [&] {
        detail::need(loop);
        loop_type const type = get_loop_type(loop);
        external = type != 0 && type != 2;
    });
}

namespace detail {

// Going towards +v, the left side is that of low u; going towards +u it is that of high v.
int material_end(ps_polygon const& polygon) {
    return polygon.turns_v() ? (polygon.turns_v() * polygon.left() > 0 ? -1 : 1)
                             : (polygon.turns_u() * polygon.left() > 0 ? 1 : -1);
}

namespace {

bool turns(ps_polygon const& polygon) { return polygon.turns_u() || polygon.turns_v(); }

// Loops that turn in u and v at once lean: this much u for each v.
double lean(ps_polygon const& polygon) {
    if (!polygon.turns_u() || !polygon.turns_v()) return 0.0;
    return polygon.turns_u() * polygon.periods().du / (polygon.turns_v() * polygon.periods().dv);
}

// Where a turning loop lies across its turn. Of two that do not meet, the one above is the higher one.
double height(ps_polygon const& polygon) {
    QEBinterval heights;
    for (ps_polygon::corner const& each : polygon.corners()) {
        double const here = polygon.turns_v() ? each.uv.u - lean(polygon) * each.uv.v : each.uv.v;
        heights |= QEBinterval(here, here);
    }
    return heights.mid_pt();
}

double period_across(ps_polygon const& polygon) {
    return polygon.turns_v() ? polygon.periods().du : polygon.periods().dv;
}

// Moves the upper ring of a band to its lowest copy above the lower one: where the surface also closes across the
// turn, both may be the two sides of one cut.
void place_above(ps_polygon& upper, ps_polygon const& lower) {
    double const period = period_across(lower);
    if (period <= 0.0) return;
    double const apart = height(upper) - height(lower);
    QEBpar_vec best;
    double least = infinite;
    // Copies further along a leaning ring lie at other heights.
    for (int i = 0, copies = lean(lower) == 0.0 ? 1 : std::abs(lower.turns_v()); i < copies; ++i) {
        double const along = i * lower.periods().dv, up = apart - lean(lower) * along;
        double const across = -period * (std::ceil(up / period - 1e-7) - 1.0);
        if (up + across >= least) continue;
        least = up + across;
        best = lower.turns_v() ? QEBpar_vec{across, along} : QEBpar_vec{along, across};
    }
    upper.shift(best);
}

// Rings that bound one band: each with material above it takes the next one with material below it. Where the
// surface closes on itself, the last one meets the first from below.
std::vector<std::vector<ps_polygon const*>> bands(std::vector<ps_polygon const*> rings) {
    std::stable_sort(rings.begin(), rings.end(), [](auto a, auto b) { return height(*a) < height(*b); });
    // The two sides of one cut lie at one height: the band below ends before the next one begins.
    for (std::size_t i = 1; i < rings.size(); ++i) {
        double const apart = height(*rings[i]) - height(*rings[i - 1]);
        if (apart < 1e-9 * (1.0 + std::abs(height(*rings[i]))) && material_end(*rings[i - 1]) > material_end(*rings[i]))
            std::swap(rings[i - 1], rings[i]);
    }
    std::vector<std::vector<ps_polygon const*>> bands;
    if (!rings.empty() && period_across(*rings[0]) > 0.0) {
        auto const lower = std::find_if(rings.begin(), rings.end(), [](auto ring) { return material_end(*ring) > 0; });
        std::rotate(rings.begin(), lower, rings.end());
    }
    for (std::size_t i = 0; i < rings.size(); ++i) {
        bands.push_back({rings[i]});
        bool const pair = i + 1 < rings.size() && material_end(*rings[i]) > 0 && material_end(*rings[i + 1]) < 0;
        if (pair) bands.back().push_back(rings[++i]);
    }
    return bands;
}

// On which side of others does a loop that crosses none of them lie? Where they touch doesn't tell. One that runs along
// another all the way is on the boundary.
int side_of_loop(chord_map const& map, ps_polygon const& polygon) {
    auto const side = [&](QEBpar_pos const& uv) { return side_of(map, polygon.surf().eval_position(uv), uv); };
    for (ps_polygon::corner const& corner : polygon.corners())
        if (int const found = side(corner.uv); found != point_boundary) return found;
    for (std::size_t i = 0; i < polygon.corners().size(); ++i) {
        if (!polygon.on_coedge(i) || polygon.is_curved(i)) continue;
        QEBpar_pos const from = polygon.corners()[i].uv, to = polygon.after(i).uv;
        if (int const found = side({0.5 * (from.u + to.u), 0.5 * (from.v + to.v)}); found != point_boundary)
            return found;
    }
    return point_boundary;
}

// The way from one corner to the next, which a curve leaves a little.
struct stride {
    QEBpar_pos from, to;
    double bend;

    stride(ps_polygon const& polygon, std::size_t corner)
        : from(polygon.corners()[corner].uv), to(polygon.after(corner).uv), bend(bulge_of(polygon, corner)) {}

    QEBpar_pos middle() const { return {0.5 * (from.u + to.u), 0.5 * (from.v + to.v)}; }
    QEBpar_vec half() const { return {0.5 * std::abs(to.u - from.u) + bend, 0.5 * std::abs(to.v - from.v) + bend}; }
    bool meets(stride const& other) const {
        double const gap = bend + other.bend;
        auto const is_near = [gap](QEBpar_pos const& uv, stride const& way) {
            return distance_from_chord(uv, way.from, way.to) <= gap;
        };
        return (parts(other) && other.parts(*this)) || is_near(from, other) || is_near(to, other) ||
               is_near(other.from, *this) || is_near(other.to, *this);
    }

private:
    bool parts(stride const& other) const { return (turn(other.from) > 0.0) != (turn(other.to) > 0.0); }
    double turn(QEBpar_pos const& uv) const {
        return (to.u - from.u) * (uv.v - from.v) - (to.v - from.v) * (uv.u - from.u);
    }
};

// Whether a loop crosses others or comes as near to them as their curves leave the chords.
bool meets(chord_map const& map, ps_polygon const& polygon) {
    QEBpar_box const box = polygon.box();
    if (map.near(box.mid(), {0.5 * box.u_range().length(), 0.5 * box.v_range().length()}).empty()) return false;
    for (std::size_t i = 0; i < polygon.corners().size(); ++i) {
        stride const own(polygon, i);
        for (chord_map::chord const& each : map.near(own.middle(), own.half())) {
            stride other(*each.polygon, each.corner);
            QEBpar_vec const by = whole_periods(own.middle() - other.middle(), polygon.periods());
            other.from = other.from + by;
            other.to = other.to + by;
            if (own.meets(other)) return true;
        }
    }
    return false;
}

// Seen closely, nothing touches, neither the loop the others nor they each other.
bool are_clear(chord_map const& map, ps_polygon const& polygon) {
    std::vector<ps_polygon const*> all{&polygon};
    for (ps_polygon const& each : map.polygons()) all.push_back(&each);
    return parents_of_clear_loops(all).has_value();
}

// Where a hole meets the border, no corner of it may lie outside by more than a hair, as rounded numbers leave it: a
// little further on to the middle of the hole it is inside. A point may also lie on the border.
bool is_in_material(chord_map const& map, ps_polygon const& hole) {
    int const side = side_of_loop(map, hole);
    if (side == point_boundary) return hole.signed_area() == 0.0;
    if (!meets(map, hole) || are_clear(map, hole)) return side == point_inside;
    QEBpar_pos const middle = hole.box().mid();
    auto const is_outside = [&](QEBpar_pos const& uv) {
        return side_of(map, hole.surf().eval_position(uv), uv) == point_outside;
    };
    return std::ranges::none_of(hole.corners(), [&](ps_polygon::corner const& each) {
        QEBpar_vec const inwards = middle - each.uv;
        return is_outside(each.uv) && is_outside(each.uv + QEBpar_vec{0.01 * inwards.du, 0.01 * inwards.dv});
    });
}

// Two rings become the band between them. Polygons without a corner bound nothing.
std::vector<ps_polygon> laid_out(std::vector<ps_polygon> polygons) {
    std::erase_if(polygons, [](ps_polygon const& polygon) { return polygon.corners().empty(); });
    std::vector<std::size_t> rings;
    for (std::size_t i = 0; i < polygons.size(); ++i)
        if (turns(polygons[i])) rings.push_back(i);
    if (rings.size() != 2 || material_end(polygons[rings[0]]) == material_end(polygons[rings[1]])) return polygons;

    bool const first_below = material_end(polygons[rings[0]]) > 0;
    place_above(polygons[rings[first_below ? 1 : 0]], polygons[rings[first_below ? 0 : 1]]);
    return polygons;
}

} // namespace

std::vector<ps_polygon> polygons_of(FACE* face) {
    std::vector<ps_polygon> polygons;
    for (LOOP* loop : chain(face->loop())) polygons.emplace_back(loop);
    return laid_out(std::move(polygons));
}

namespace {

// What bounds the regions of a face from outside: a border each, or a band between rings. And the holes.
struct region_bounds {
    std::vector<std::vector<ps_polygon>> borders;
    std::vector<ps_polygon const*> holes;

    explicit region_bounds(std::vector<ps_polygon> const& polygons);
};

region_bounds::region_bounds(std::vector<ps_polygon> const& polygons) {
    std::vector<ps_polygon const*> rings;
    for (ps_polygon const& polygon : polygons) {
        loop_type const type = polygon.get_type();
        if (type == 1)
            borders.push_back({polygon});
        else if (turns(polygon))
            rings.push_back(&polygon);
        else
            holes.push_back(&polygon);
    }
    for (auto const& band : bands(std::move(rings))) {
        borders.emplace_back();
        for (ps_polygon const* ring : band) borders.back().push_back(*ring);
    }
}

// Adds each hole's loop to the group of the borders round it; one that lies nowhere, to the first.
void share_out_holes(region_bounds const& bounds, std::vector<std::vector<LOOP*>>& groups) {
    auto const& borders = bounds.borders;
    std::vector<chord_map> const maps(borders.begin(), borders.end());
    // An island in a hole has a border inside another one, so the smallest that holds a hole is its own. Bands hold all
    // that lies between their rings.
    std::vector<std::size_t> from_within(borders.size());
    std::iota(from_within.begin(), from_within.end(), std::size_t(0));
    auto const extent = [&](std::size_t i) {
        return turns(borders[i].front()) ? infinite : borders[i].front().signed_area();
    };
    std::stable_sort(from_within.begin(), from_within.end(),
                     [&](std::size_t a, std::size_t b) { return extent(a) < extent(b); });
    for (ps_polygon const* hole : bounds.holes) {
        auto const first = [&](auto const& holds) {
            return std::find_if(from_within.begin(), from_within.end(),
                                [&](std::size_t i) { return borders.size() == 1 || holds(maps[i]); });
        };
        // One beside a seam may reach over it by a hair, where others lie.
        auto home = first([&](chord_map const& map) { return is_in_material(map, *hole); });
        if (home == from_within.end())
            home = first([&](chord_map const& map) { return side_of_loop(map, *hole) != point_outside; });
        groups[home == from_within.end() ? 0 : *home].push_back(hole->loop());
    }
}

} // namespace

std::vector<std::vector<LOOP*>> regions(std::vector<LOOP*> const& loops) {
    std::vector<ps_polygon> polygons;
    polygons.reserve(loops.size());
    for (LOOP* loop : loops) polygons.emplace_back(loop);

    region_bounds const bounds(polygons);
    std::vector<std::vector<LOOP*>> groups;
    for (auto const& border : bounds.borders) {
        groups.emplace_back();
        for (ps_polygon const& polygon : border) groups.back().push_back(polygon.loop());
    }
    if (groups.empty()) groups.emplace_back();
    share_out_holes(bounds, groups);

    // In the order of their first loops: a face that is divided keeps the group of its own first one.
    std::unordered_map<LOOP*, std::size_t> place;
    for (std::size_t i = 0; i < loops.size(); ++i) place.emplace(loops[i], i);
    for (auto& group : groups)
        std::sort(group.begin(), group.end(), [&](LOOP* a, LOOP* b) { return place[a] < place[b]; });
    std::sort(groups.begin(), groups.end(), [&](auto const& a, auto const& b) {
        return !a.empty() && !b.empty() && place[a.front()] < place[b.front()];
    });
    return groups;
}

} // namespace detail

namespace {

// A loop seen along its longest side. Long ones that lie aslant side by side have a way between them there, though
// their boxes overlap.
class shadow {
public:
    explicit shadow(ps_polygon const& polygon) {
        if (polygon.periods().du > 0.0 || polygon.periods().dv > 0.0) return; // copies of it lie elsewhere
        QEBpar_vec longest;
        for (std::size_t i = 0; i < polygon.corners().size(); ++i)
            if (QEBpar_vec const side = polygon.after(i).uv - polygon.corners()[i].uv; side.len() > longest.len())
                longest = side;
        if (double const length = longest.len(); length > 0.0) m_across = {-longest.dv / length, longest.du / length};
        m_span = span_of(polygon);
    }

    bool is_beside(ps_polygon const& other) const {
        QEBinterval const span = span_of(other);
        return span.low() > m_span.high() || span.high() < m_span.low();
    }

private:
    QEBinterval span_of(ps_polygon const& polygon) const {
        double low = infinite, high = -infinite;
        for (std::size_t i = 0; i < polygon.corners().size(); ++i) {
            ps_polygon::corner const& each = polygon.corners()[i];
            double const place = m_across.du * each.uv.u + m_across.dv * each.uv.v;
            double const bend = detail::bulge_of(polygon, i); // both ends of a way tell it
            low = std::min(low, place - bend);
            high = std::max(high, place + bend);
        }
        return {low, high};
    }

    QEBpar_vec m_across; // of length 1
    QEBinterval m_span{-infinite, infinite};
};

// How far a loop's curves may lead out of the box of its corners.
double reach_beyond(ps_polygon const& polygon) {
    double farthest = 0.0;
    for (std::size_t i = 0; i < polygon.corners().size(); ++i)
        farthest = std::max(farthest, detail::bulge_of(polygon, i));
    return farthest;
}

// The places of loops by pairs whose boxes overlap, whichever copy of them, until `meet` answers false.
template <class Meet>
void overlapping(std::vector<ps_polygon const*> const& loops, Meet const& meet) {
    std::vector<detail::swept_box> boxes;
    for (std::size_t i = 0; i < loops.size(); ++i) {
        QEBpar_box const box = loops[i]->box();
        QEBpar_vec const periods = loops[i]->periods();
        double const beyond = reach_beyond(*loops[i]);
        for (int u = 0; u <= (periods.du > 0.0); ++u)
            for (int v = 0; v <= (periods.dv > 0.0); ++v) {
                QEBpar_vec const by{u * periods.du, v * periods.dv};
                QEBpar_pos const low = box.low() + by, high = box.high() + by;
                boxes.push_back(detail::box_around({{low.u, low.v, 0.0}, {high.u, high.v, 0.0}}, beyond, 0, int(i)));
            }
    }
    detail::sweep(std::move(boxes), false, [&](detail::swept_box const& a, detail::swept_box const& b) {
        return a.index == b.index || meet(std::size_t(a.index), std::size_t(b.index));
    });
}

// Too many pairs to ask about each: long loops side by side aslant, or many in one another.
bool overlap_often(std::vector<ps_polygon const*> const& loops) {
    std::size_t left = 8 * loops.size();
    overlapping(loops, [&](std::size_t, std::size_t) { return --left > 0; });
    return left == 0;
}

// The places of loops by pairs that may meet or lie one inside the other, until `meet` answers false.
template <class Meet>
void neighbours(std::vector<ps_polygon const*> const& loops, Meet const& meet) {
    std::vector<shadow> shadows;
    for (ps_polygon const* loop : loops) shadows.emplace_back(*loop);
    overlapping(loops, [&](std::size_t a, std::size_t b) {
        return shadows[a].is_beside(*loops[b]) || shadows[b].is_beside(*loops[a]) || meet(a, b);
    });
}

// A loop, whichever way it runs, and the map of its chords, made when somebody first asks what is inside.
class fence {
public:
    explicit fence(ps_polygon const& polygon) : m_polygon(&polygon), m_area(polygon.signed_area()) {}

    ps_polygon const& polygon() const { return *m_polygon; }
    double size() const { return std::abs(m_area); }

    int side_of(QEBpar_pos const& uv) const {
        return turned(detail::side_of(map(), m_polygon->surf().eval_position(uv), uv));
    }
    int side_of(fence const& other) const { return turned(detail::side_of_loop(map(), *other.m_polygon)); }

    bool meets(fence const& other) const { return detail::meets(map(), *other.m_polygon); }

    std::size_t outer = detail::nesting::none; // the smallest fence round it
    bool is_undecided = false;

    detail::chord_map const& map() const {
        if (!m_map) m_map = std::make_unique<detail::chord_map const>(std::span(m_polygon, 1));
        return *m_map;
    }

private:
    int turned(int side) const {
        if (m_area >= 0.0) return side;
        return side == point_inside ? point_outside : side == point_outside ? point_inside : side;
    }

    ps_polygon const* m_polygon;
    double m_area;
    mutable std::unique_ptr<detail::chord_map const> m_map;
};

// Holes on one face, none of which may lie in another.
bool lie_apart(std::span<ps_polygon const> polygons) {
    if (polygons.size() < 2) return true;
    std::vector<ps_polygon const*> holes;
    for (ps_polygon const& each : polygons) holes.push_back(&each);
    if (overlap_often(holes))
        if (auto const parents = detail::parents_of_clear_loops(holes))
            return std::ranges::count(*parents, detail::nesting::none) == std::ssize(holes);
    std::vector<fence> fences;
    for (ps_polygon const* hole : holes) fences.emplace_back(*hole);
    bool apart = true;
    neighbours(holes, [&](std::size_t a, std::size_t b) {
        for (auto const& [outer, inner] : {std::pair(a, b), std::pair(b, a)}) {
            if (holes[outer]->signed_area() == 0.0) continue; // a point holds nothing
            apart &= detail::is_in_material(fences[outer].map(), *holes[inner]);
        }
        return apart;
    });
    return apart;
}

// Where the corners of the smaller of two loops that meet lie; unknown when they lie on both sides, or the larger one
// has a corner inside the smaller one.
int side_of_corners(fence const& outer, fence const& inner) {
    bool inside = false, outside = false;
    for (ps_polygon::corner const& each : inner.polygon().corners()) {
        int const side = outer.side_of(each.uv);
        inside |= side == point_inside;
        outside |= side == point_outside;
        if (inside && outside) return point_unknown;
    }
    if (!inside) return point_outside;
    auto const pokes_in = [&](ps_polygon::corner const& each) { return inner.side_of(each.uv) == point_inside; };
    return std::ranges::any_of(outer.polygon().corners(), pokes_in) ? point_unknown : point_inside;
}

// Finds the smallest fence that holds each. They run from the largest to the smallest, so each comes behind all that it
// may lie in.
void find_outers(std::vector<fence>& fences, detail::meeting const& ask) {
    auto const side = [&](fence const& outer, fence const& inner) -> int {
        if (!outer.meets(inner)) return outer.side_of(inner);
        int const found = side_of_corners(outer, inner);
        return found == point_inside ? found : ask(outer.polygon(), inner.polygon(), found);
    };
    std::vector<ps_polygon const*> polygons;
    for (fence const& each : fences) polygons.push_back(&each.polygon());
    if (overlap_often(polygons))
        if (auto const parents = detail::parents_of_clear_loops(polygons)) {
            for (std::size_t i = 0; i < fences.size(); ++i) fences[i].outer = (*parents)[i];
            return;
        }
    std::vector<std::vector<unsigned>> around(fences.size()); // what each may lie in
    overlapping(polygons, [&](std::size_t a, std::size_t b) {
        around[std::max(a, b)].push_back(unsigned(std::min(a, b)));
        return true;
    });
    std::vector<shadow> shadows;
    for (ps_polygon const* each : polygons) shadows.emplace_back(*each);
    for (std::size_t i = 0; i < fences.size(); ++i) {
        fence& inner = fences[i];
        // From the smallest outwards: the first that holds it tells, and mostly it comes early.
        std::ranges::make_heap(around[i]);
        for (; !around[i].empty(); around[i].pop_back()) {
            std::ranges::pop_heap(around[i]);
            std::size_t const outer = around[i].back();
            if (fences[outer].size() == 0.0 || shadows[outer].is_beside(*polygons[i]) ||
                shadows[i].is_beside(*polygons[outer]))
                continue;
            int const found = side(fences[outer], inner);
            inner.is_undecided = found == point_unknown;
            if (found == point_inside) inner.outer = outer;
            if (found == point_inside || inner.is_undecided) break;
        }
    }
}

} // namespace

detail::nesting detail::nesting_of(std::vector<ps_polygon> const& polygons, meeting const& ask) {
    std::vector<fence> fences;
    for (ps_polygon const& polygon : polygons)
        if (!turns(polygon) && !polygon.corners().empty()) fences.emplace_back(polygon);
    std::ranges::stable_sort(fences, std::greater(), &fence::size);
    find_outers(fences, ask);

    nesting found{std::vector<std::size_t>(polygons.size(), nesting::none), std::vector<int>(polygons.size()), {}};
    auto const place_of = [&](fence const& each) -> std::size_t { return &each.polygon() - polygons.data(); };
    for (fence& each : fences) {
        std::size_t const here = place_of(each);
        // What lies in a loop of which nobody knows where it is lies nowhere else.
        each.is_undecided |= each.outer != nesting::none && fences[each.outer].is_undecided;
        if (each.is_undecided) found.undecided.push_back(here);
        if (each.is_undecided || each.outer == nesting::none) continue;
        std::size_t const parent = place_of(fences[each.outer]);
        found.parent[here] = parent;
        found.depth[here] = found.depth[parent] + 1;
    }
    return found;
}

namespace {

// Do holes alone leave something of their surface? One that has a border of its own needs a loop there.
bool leave_area(std::span<ps_polygon const> holes, surface const& surf) {
    QEBpar_box const range = surf.param_range();
    if (!range.u_range().is_finite() || !range.v_range().is_finite()) return false;
    double rest = range.u_range().length() * range.v_range().length();
    double const least = 1e-9 * rest;
    for (ps_polygon const& hole : holes) rest += hole.signed_area();
    return rest > least && detail::is_whole(surf);
}

// A ring closes over a pole, two have the material between them. Where the surface closes across them, any two have.
bool bound_a_band(std::span<ps_polygon const> rings, surface const& surf) {
    ps_polygon const& first = rings.front();
    bool const upwards = detail::material_end(first) > 0;
    if (rings.size() == 1) {
        auto const poles = detail::singular_lines(surf);
        return std::any_of(poles.begin(), poles.end(), [&](detail::singular_line const& pole) {
            return pole.of_u == (first.turns_v() != 0) && pole.high == upwards;
        });
    }
    ps_polygon const& second = rings.back();
    if (rings.size() > 2 || long(first.turns_u()) * second.turns_v() != long(first.turns_v()) * second.turns_u() ||
        upwards == (detail::material_end(second) > 0))
        return false;
    double const apart = detail::height(second) - detail::height(first);
    return detail::period_across(first) > 0.0 || (upwards ? apart : -apart) > 0.0;
}

// Do these loops bound one region, all of it?
bool bound_one_region(std::vector<ps_polygon> polygons, surface const& surf) {
    auto const first_hole =
        std::ranges::stable_partition(polygons, [](ps_polygon const& each) { return each.get_type() != 2; }).begin();
    std::span<ps_polygon const> const border(polygons.begin(), first_hole), holes(first_hole, polygons.end());
    if (border.empty()) return leave_area(holes, surf) && lie_apart(holes);
    if (border.size() > 1 && !std::ranges::all_of(border, detail::turns)) return false;
    if (detail::turns(border.front()) && !bound_a_band(border, surf)) return false;
    // A border that leads there and back leaves nothing, and rounding would say on which side of it holes lie.
    QEBpar_box const extent = border.front().box();
    double const least = 1e-12 * extent.u_range().length() * extent.v_range().length();
    if (!detail::turns(border.front()) && !(border.front().signed_area() > least)) return false;
    if (holes.empty()) return true;

    detail::chord_map const map(border);
    return std::ranges::all_of(holes, [&](ps_polygon const& hole) { return detail::is_in_material(map, hole); }) &&
           lie_apart(holes);
}

} // namespace

outcome api_check_face_loops(FACE* face, int* counts, TolmOptions const*) {
    return api_call("api_check_face_loops", [&] {
        if (auto const forced = forced_answer("api_check_face_loops"); forced && forced->size() >= 5) {
            std::copy_n(forced->begin(), 5, counts);
            if (forced->size() > 5 && forced->at(5)) sys_error(forced->at(5));
            return;
        }
        surface const* surf = detail::surface_of(face);
        detail::need(surf);
        if (auto const& known = face->sound_loops(); known && !detail::shape_changed_since(face, known->asked)) {
            std::ranges::copy(known->counts, counts);
            return;
        }

        std::uint64_t const now = detail::moment();
        std::array<int, 5> found{};
        bool may_bound = true;
        std::vector<ps_polygon> polygons;
        for (LOOP* loop : detail::on_chain(face->loop())) {
            loop_type type = 0;
            error_trap([&] { type = polygons.emplace_back(loop).get_type(); });
            int const slots[] = {4, 0, 1, 3, 2, 4, 4}; // by type: rings round a cylinder are counted third
            ++found[slots[type]];
            may_bound &= type != 0 && type != 6;
        }
        std::ranges::copy(found, counts);
        if (!may_bound || !bound_one_region(detail::laid_out(std::move(polygons)), *surf)) detail::fail();
        face->sound_loops() = {found, now};
    });
}
