#include "platform/kernel/modelling/loops.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>

#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using corner = ps_polygon::corner;
using detail::coedge_track;
using detail::singular_line;

double constexpr straight_within = 1e-7; // of a coedge's extent: what inversion alone may add to a straight line
double constexpr chord_within = 1e-3;
int constexpr most_pieces = 256;

double distance_from_chord(QEBpar_pos const& p, QEBpar_pos const& a, QEBpar_pos const& b) {
    QEBpar_vec const chord = b - a, way = p - a;
    double const length = chord.len_sq();
    double const along = length > 0.0 ? std::clamp(dot(way, chord) / length, 0.0, 1.0) : 0.0;
    return QEBpar_vec{way.du - along * chord.du, way.dv - along * chord.dv}.len();
}

// One coedge's corners: its two ends when it is straight, else enough to follow it.
class sampler {
public:
    explicit sampler(coedge_track const& track) : m_track(track) {}

    std::vector<corner> corners(optional_ref<QEBpar_pos const> near) {
        QEBinterval const range = m_track.range();
        if (!range.is_finite()) detail::fail();
        int const pieces = m_track.pieces();
        std::vector<corner> samples{sample(range.low(), near)};
        for (int i = 1; i <= pieces; ++i)
            samples.push_back(sample(range.interpolate(double(i) / pieces), samples.back().uv));

        QEBpar_box box;
        for (corner const& each : samples) box |= each.uv;
        double const extent = (box.high() - box.low()).len();
        auto const off_chord = [&](corner const& each) {
            return distance_from_chord(each.uv, samples.front().uv, samples.back().uv) > straight_within * extent;
        };
        if (std::none_of(samples.begin(), samples.end(), off_chord)) return {samples.front(), samples.back()};

        m_corners = {samples.front()};
        m_budget = most_pieces - pieces;
        for (int i = 1; i <= pieces; ++i) halve(samples[i - 1], samples[i], chord_within * extent);
        return std::move(m_corners);
    }

private:
    corner sample(double t, optional_ref<QEBpar_pos const> near) const {
        return {m_track.at(t, m_track.has_pcurve() ? NULL_REF : near), m_track.coedge(), m_track.edge_param(t)};
    }

    void halve(corner const& from, corner const& to, double tolerance) {
        double const middle = 0.5 * (from.edge_param + to.edge_param);
        corner const between = sample(m_track.edge_param(middle), from.uv);
        if (m_budget > 0 && distance_from_chord(between.uv, from.uv, to.uv) > tolerance) {
            --m_budget;
            halve(from, between, tolerance);
            halve(between, to, tolerance);
        } else {
            m_corners.push_back(to);
        }
    }

    coedge_track const& m_track;
    std::vector<corner> m_corners;
    int m_budget = 0;
};

// Puts the coedges' stretches one behind the other.
//
// A loop that runs into a pole goes on along it with the material at its left until the next coedge leaves
// there: up to a whole turn, as where a seam goes up to the pole and comes back.
class joiner {
public:
    joiner(surface const& surf, int left)
        : m_poles(detail::singular_lines(surf)), m_periods(detail::periods_of(surf)), m_left(left) {}

    // The whole periods by which `next` moves so that it follows `end`.
    QEBpar_vec shift(QEBpar_pos const& end, QEBpar_pos const& next, singular_line const* pole) const {
        QEBpar_vec moved = detail::whole_periods(end - next, m_periods);
        if (!pole) return moved;
        double const period = pole->of_u ? m_periods.dv : m_periods.du;
        if (period <= 0.0) return moved;
        double const from = pole->of_u ? end.v : end.u, to = pole->of_u ? next.v : next.u;
        int const sense = direction(*pole);
        double way = std::fmod(sense * (to - from), period);
        if (way < 1e-6 * period) way += period;
        (pole->of_u ? moved.dv : moved.du) = from + sense * way - to;
        return moved;
    }

    // How many turns fewer the loop would make if it went from here to there round the other side of the pole.
    int other_way(QEBpar_pos const& from, QEBpar_pos const& to, singular_line const* pole) const {
        double const period = !pole ? 0.0 : pole->of_u ? m_periods.dv : m_periods.du;
        if (period <= 0.0) return 0;
        double const way = pole->of_u ? to.v - from.v : to.u - from.u;
        return (way > 0.0 ? 1 : -1) * (std::abs(way) > (1.0 - 1e-6) * period ? 2 : 1);
    }

    // A lone point at a pole: the whole of that line.
    QEBpar_pos round_pole(QEBpar_pos const& from, singular_line const& pole, surface const& surf) const {
        double const period = pole.of_u ? m_periods.dv : m_periods.du;
        QEBinterval const free = pole.of_u ? surf.param_range_v() : surf.param_range_u();
        double const way = direction(pole) * (period > 0.0 ? period : free.is_finite() ? free.length() : 0.0);
        return from + (pole.of_u ? QEBpar_vec{0.0, way} : QEBpar_vec{way, 0.0});
    }

    singular_line const* pole_at(coedge_track const& track, double t, QEBpar_pos const& uv) const {
        return m_poles.empty() ? nullptr : detail::line_at(m_poles, uv, track.position(t));
    }
    std::vector<singular_line> const& poles() const { return m_poles; }
    QEBpar_vec const& periods() const { return m_periods; }

private:
    // Along the border of the range with the range at the left, turned round when the material is at the right.
    int direction(singular_line const& pole) const { return (pole.of_u == pole.high ? 1 : -1) * m_left; }

    std::vector<singular_line> m_poles;
    QEBpar_vec m_periods;
    int m_left;
};

struct stretch {
    std::vector<corner> corners;
    singular_line const* from = nullptr; // the pole where it starts, and where it ends
    singular_line const* to = nullptr;
    bool point = false;  // no length in space
    bool placed = false; // its pcurve says where it lies, also along a pole
};

void move(stretch& moved, QEBpar_vec const& by) {
    for (corner& each : moved.corners) each.uv = each.uv + by;
}

std::vector<stretch> stretches_of(LOOP* loop, surface const& surf, joiner const& join) {
    std::vector<stretch> stretches;
    std::optional<QEBpar_pos> last;
    for (COEDGE* coedge : detail::ring(loop)) {
        if (!coedge->edge()) continue;
        coedge_track const track(coedge, surf, join.poles());
        stretch next;
        next.point = track.is_point();
        next.placed = track.has_pcurve();
        if (next.point && !next.placed) {
            QEBinterval const range = track.range();
            QEBpar_pos const uv = track.at(range.low(), last ? optional_ref<QEBpar_pos const>(*last) : NULL_REF);
            next.corners = {{uv, coedge, track.edge_param(range.low())}, {uv, coedge, track.edge_param(range.high())}};
        } else {
            next.corners = sampler(track).corners(last ? optional_ref<QEBpar_pos const>(*last) : NULL_REF);
        }
        next.from = join.pole_at(track, track.range().low(), next.corners.front().uv);
        next.to = join.pole_at(track, track.range().high(), next.corners.back().uv);
        if (!next.to) last = next.corners.back().uv;
        stretches.push_back(std::move(next));
    }
    // A point takes its place on a pole from its neighbours, so one of these comes first.
    auto const curved = std::find_if(stretches.begin(), stretches.end(),
                                     [](stretch const& each) { return !each.point || each.placed; });
    if (curved != stretches.end()) std::rotate(stretches.begin(), curved, stretches.end());
    return stretches;
}

} // namespace

ps_polygon::ps_polygon(LOOP* loop, int) : m_loop(loop) {
    FACE const* face = loop ? loop->face() : nullptr;
    m_surface = face && face->geometry() ? face->geometry()->equation() : nullptr;
    detail::need(m_surface);
    m_left = (m_surface->left_handed() ? -1 : 1) * (face->sense() ? -1 : 1);
    joiner const join(*m_surface, m_left);
    m_periods = join.periods();

    std::vector<stretch> stretches = stretches_of(loop, *m_surface, join);
    if (stretches.empty()) return;

    bool round_done = false; // the way along the pole where the loop stands now
    int other_way = 0;       // the turns that the last such way could save, and the corner behind it
    std::size_t behind = 0;
    for (std::size_t i = 0; i < stretches.size(); ++i) {
        stretch& each = stretches[i];
        if (i > 0) {
            singular_line const* pole = each.point || round_done ? nullptr : each.from;
            move(each, join.shift(m_corners.back().uv, each.corners.front().uv, pole));
            if (int const saved = join.other_way(m_corners.back().uv, each.corners.front().uv, pole)) {
                other_way = saved;
                behind = m_corners.size();
            }
        }
        if (each.point && each.from && !each.placed) {
            // The point edge is the way along the pole, up to where the next coedge leaves it.
            stretch const& next = stretches[(i + 1) % stretches.size()];
            QEBpar_pos& start = each.corners.front().uv;
            if (i > 0) start = m_corners.back().uv;
            QEBpar_pos& end = each.corners.back().uv;
            if (round_done)
                end = start;
            else if (next.point)
                end = join.round_pole(start, *each.from, *m_surface);
            else
                end = next.corners.front().uv + join.shift(start, next.corners.front().uv, each.from);
            if (!round_done) {
                other_way = join.other_way(start, end, each.from);
                behind = m_corners.size() + 1;
            }
        }
        round_done = each.point && each.from;
        m_corners.insert(m_corners.end(), each.corners.begin(), each.corners.end());
    }

    QEBpar_pos const first = m_corners.front().uv, last = m_corners.back().uv;
    singular_line const* pole = round_done || stretches.front().point ? nullptr : stretches.front().from;
    QEBpar_vec const closing = join.shift(last, first, pole);
    if (int const saved = join.other_way(last, first + closing, pole)) {
        other_way = saved;
        behind = m_corners.size();
    }
    if (m_periods.du > 0.0) m_turns_u = int(std::lround(closing.du / m_periods.du));
    if (m_periods.dv > 0.0) m_turns_v = int(std::lround(closing.dv / m_periods.dv));
    if (other_way && m_turns_u + m_turns_v == other_way && (!m_turns_u || !m_turns_v)) {
        // With the material at its left the loop went all round something that touches the pole, or round the wrong
        // side of it. The other way it closes: a hole, not a ring.
        for (std::size_t i = behind; i < m_corners.size(); ++i)
            m_corners[i].uv = m_corners[i].uv + QEBpar_vec{-closing.du, -closing.dv};
        m_turns_u = m_turns_v = 0;
    }

    // Into the surface's own range; a polygon that lies half on either side of the seam stays at the high one.
    QEBpar_pos const middle = box().mid();
    auto const home = [](double at, double period, QEBinterval const& range) {
        return period > 0.0 && range.is_finite() ? -period * (std::ceil((at - range.low()) / period - 1e-9) - 1.0)
                                                 : 0.0;
    };
    QEBpar_vec const home_way{home(middle.u, m_periods.du, m_surface->param_range_u()),
                              home(middle.v, m_periods.dv, m_surface->param_range_v())};
    shift(home_way);
}

void ps_polygon::shift(QEBpar_vec const& by) {
    for (corner& each : m_corners) each.uv = each.uv + by;
}

ps_polygon::corner ps_polygon::after(std::size_t i) const {
    if (i + 1 < m_corners.size()) return m_corners[i + 1];
    corner first = m_corners.front();
    first.uv = first.uv + QEBpar_vec{m_turns_u * m_periods.du, m_turns_v * m_periods.dv};
    return first;
}

std::size_t ps_polygon::first_of(COEDGE const* coedge) const {
    if (m_first.empty())
        for (std::size_t i = 0; i < m_corners.size(); ++i) m_first.emplace(m_corners[i].coedge, i);
    auto const found = m_first.find(coedge);
    return found == m_first.end() ? m_corners.size() : found->second;
}

QEBpar_box ps_polygon::box() const {
    QEBpar_box box;
    for (corner const& each : m_corners) box |= each.uv;
    return box;
}

double ps_polygon::signed_area() const {
    if (m_corners.empty()) return 0.0;
    QEBpar_pos const origin = m_corners.front().uv;
    double twice = 0.0;
    for (std::size_t i = 0; i < m_corners.size(); ++i) {
        QEBpar_vec const from = m_corners[i].uv - origin, to = after(i).uv - origin;
        twice += from.du * to.dv - from.dv * to.du;
    }
    return 0.5 * twice * m_left;
}

loop_type ps_polygon::get_type(int* detail) const {
    if (detail) *detail = 0;
    if (m_corners.empty()) return 0;
    if (m_turns_u && m_turns_v) return 5;
    if (std::abs(m_turns_u) > 1 || std::abs(m_turns_v) > 1) return 6;
    if (m_turns_u) return 3;
    if (m_turns_v) return 4;

    double const extent = (box().high() - box().low()).len();
    if (extent == 0.0) return 2;                            // a point inside the face
    return signed_area() < -1e-8 * extent * extent ? 2 : 1; // out and back counts as a periphery
}

namespace {

loop_type type_of(LOOP* loop, int* detail) {
    if (detail) *detail = 0;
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

// Where a turning loop lies across its turn.
double height(ps_polygon const& polygon) { return polygon.turns_v() ? polygon.box().mid().u : polygon.box().mid().v; }

double period_across(ps_polygon const& polygon) {
    return polygon.turns_v() ? polygon.periods().du : polygon.periods().dv;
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

} // namespace

std::vector<ps_polygon> polygons_of(FACE* face) {
    std::vector<ps_polygon> polygons;
    std::vector<std::size_t> rings;
    for (LOOP* loop : chain(face->loop())) {
        ps_polygon polygon(loop);
        if (polygon.corners().empty()) continue;
        if (turns(polygon)) rings.push_back(polygons.size());
        polygons.push_back(std::move(polygon));
    }
    if (rings.size() != 2 || material_end(polygons[rings[0]]) == material_end(polygons[rings[1]])) return polygons;

    // A band on a surface that also closes across the turn: its upper end is the next copy of that ring.
    bool const first_below = material_end(polygons[rings[0]]) > 0;
    ps_polygon const& lower = polygons[rings[first_below ? 0 : 1]];
    ps_polygon& upper = polygons[rings[first_below ? 1 : 0]];
    double const period = period_across(lower);
    if (period > 0.0 && height(upper) - height(lower) < 1e-9 * period)
        upper.shift(lower.turns_v() ? QEBpar_vec{period, 0.0} : QEBpar_vec{0.0, period});
    return polygons;
}

std::vector<std::vector<LOOP*>> regions(std::vector<LOOP*> const& loops) {
    std::vector<ps_polygon> polygons;
    polygons.reserve(loops.size());
    for (LOOP* loop : loops) polygons.emplace_back(loop);

    std::vector<ps_polygon const*> rings, holes;
    std::vector<std::vector<ps_polygon>> borders;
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

    std::vector<std::vector<LOOP*>> groups;
    for (auto const& border : borders) {
        groups.emplace_back();
        for (ps_polygon const& polygon : border) groups.back().push_back(polygon.loop());
    }
    if (groups.empty()) groups.emplace_back();
    for (ps_polygon const* hole : holes) {
        std::size_t home = 0;
        if (borders.size() > 1 && !hole->corners().empty()) {
            QEBpar_pos const uv = hole->corners().front().uv;
            QEBposition const point = hole->surf().eval_position(uv);
            while (home < borders.size() && side_of(borders[home], point, uv) == point_outside) ++home;
            if (home == borders.size()) home = 0;
        }
        groups[home].push_back(hole->loop());
    }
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

// Do these loops bound one region, all of it?
bool bound_one_region(std::vector<ps_polygon> const& polygons, surface const& surf) {
    std::vector<ps_polygon> border;
    std::vector<ps_polygon const*> holes;
    int peripheries = 0, upwards = 0, downwards = 0;
    bool in_u = false, in_v = false;
    for (ps_polygon const& polygon : polygons) {
        loop_type const type = polygon.get_type();
        if (type == 0 || type > 4) return false;
        if (type == 2) {
            holes.push_back(&polygon);
            continue;
        }
        border.push_back(polygon);
        if (type == 1)
            ++peripheries;
        else
            ++(detail::material_end(polygon) > 0 ? upwards : downwards);
        in_u |= type == 3;
        in_v |= type == 4;
    }
    if (peripheries) {
        if (peripheries > 1 || upwards || downwards) return false;
    } else if (upwards || downwards) {
        if (upwards > 1 || downwards > 1 || (in_u && in_v)) return false;
        if (upwards + downwards == 1) {
            auto const poles = detail::singular_lines(surf);
            bool const closes = std::any_of(poles.begin(), poles.end(), [&](detail::singular_line const& pole) {
                return pole.of_u == in_v && pole.high == (upwards == 1);
            });
            if (!closes) return false;
        }
    } else {
        QEBpar_box const range = surf.param_range();
        if (!range.u_range().is_finite() || !range.v_range().is_finite()) return false;
    }
    return border.empty() || std::all_of(holes.begin(), holes.end(), [&](ps_polygon const* hole) {
               QEBpar_pos const uv = hole->corners().front().uv;
               return detail::side_of(border, surf.eval_position(uv), uv) != point_outside;
           });
}

} // namespace

outcome api_check_face_loops(FACE* face, int* counts, TolmOptions const*) {
    return api_call("api_check_face_loops", [&] {
        if (auto const forced = forced_answer("api_check_face_loops"); forced && forced->size() >= 5) {
            std::copy_n(forced->begin(), 5, counts);
            if (forced->size() > 5 && forced->at(5)) sys_error(forced->at(5));
            return;
        }
        if (!face || !face->geometry() || !face->geometry()->equation()) detail::fail();

        int found[5] = {};
        bool readable = true;
        for (LOOP* loop : detail::chain(face->loop())) {
            loop_type const type = type_of(loop, nullptr);
            int const slots[] = {4, 0, 1, 3, 2, 4, 4}; // by type: rings round a cylinder are counted third
            ++found[slots[type]];
            readable &= type != 0;
        }
        std::copy_n(found, 5, counts);
        if (!readable || !bound_one_region(detail::polygons_of(face), *face->geometry()->equation())) detail::fail();
    });
}
