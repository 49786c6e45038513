// How a loop becomes a polygon in the (u, v) plane: each coedge is sampled on its own, then they are put one behind the
// other.

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

using corner = ps_polygon::corner;
using detail::coedge_track;
using detail::singular_line;

double constexpr straight_within = 1e-7; // of a coedge's extent: what inversion alone may add to a straight line
double constexpr chord_within = 1e-3;
double constexpr rounded_share = 1e-5; // of a period: by that much traces with few digits miss a whole turn
int constexpr most_pieces = 256;
double constexpr held_straight = -1.0; // the bend of a way that doesn't follow its coedge

QEBpar_box box_of(std::span<corner const> corners) {
    if (corners.empty()) return {};
    QEBpar_pos low = corners.front().uv, high = low;
    for (corner const& each : corners) {
        low = {std::min(low.u, each.uv.u), std::min(low.v, each.uv.v)};
        high = {std::max(high.u, each.uv.u), std::max(high.v, each.uv.v)};
    }
    return {low, high};
}

// Adds one coedge's corners to those of its loop: its two ends when it is straight, else enough to follow it.
class sampler {
public:
    sampler(coedge_track const& track, QEBpar_vec const& periods, std::vector<corner>& corners)
        : m_track(track), m_periods(periods), m_corners(corners), m_first(corners.size()) {}

    void add_corners(optional_ref<QEBpar_pos const> near) {
        if (!m_track.range().is_finite()) detail::fail();
        int const telling = m_track.telling_pieces();
        add_samples(telling, near);
        if (is_straight(own())) {
            m_corners.erase(m_corners.begin() + m_first + 1, m_corners.end() - 1);
            return;
        }
        int const pieces = m_track.pieces();
        if (telling != pieces) {
            m_corners.resize(m_first);
            add_samples(pieces, near);
        }
        std::vector<corner> const samples(m_corners.begin() + m_first, m_corners.end());
        m_corners.resize(m_first + 1);
        m_budget = most_pieces - pieces;
        double const tolerance = chord_within * extent_of(samples);
        for (int i = 1; i <= pieces; ++i) halve(samples[i - 1], samples[i], tolerance);
    }

private:
    std::span<corner const> own() const { return std::span(m_corners).subspan(m_first); }

    void add_samples(int pieces, optional_ref<QEBpar_pos const> near) {
        QEBinterval const range = m_track.range();
        m_corners.push_back(sample(range.low(), near));
        for (int i = 1; i <= pieces; ++i)
            m_corners.push_back(follow(m_corners.back(), range.interpolate(double(i) / pieces)));
    }

    static double extent_of(std::span<corner const> samples) {
        QEBpar_box const box = box_of(samples);
        return (box.high() - box.low()).len();
    }

    static bool is_straight(std::span<corner const> samples) {
        if (samples.size() == 2) return true;
        double const slight = straight_within * extent_of(samples);
        return std::none_of(samples.begin(), samples.end(), [&](corner const& each) {
            return detail::distance_from_chord(each.uv, samples.front().uv, samples.back().uv) > slight;
        });
    }

    corner sample(double t, optional_ref<QEBpar_pos const> near) const {
        return {m_track.at(t, m_track.has_pcurve() ? NULL_REF : near), m_track.coedge(), m_track.edge_param(t)};
    }

    // The sample at t, unwrapped from an earlier one. Closely past a pole the coedge turns by about half a period at
    // once: only shorter steps show which way round.
    corner follow(corner const& from, double t) {
        corner const next = sample(t, from.uv);
        double const start = m_track.edge_param(from.edge_param);
        auto const is_clear = [](double way, double period) { return period <= 0.0 || std::abs(way) <= 0.25 * period; };
        QEBpar_vec const way = next.uv - from.uv;
        if ((is_clear(way.du, m_periods.du) && is_clear(way.dv, m_periods.dv)) || m_track.has_pcurve() ||
            m_steps == 0 || t - start < 1e-9 * m_track.range().length())
            return next;
        --m_steps;
        return follow(follow(from, 0.5 * (start + t)), t);
    }

    void halve(corner const& from, corner const& to, double tolerance) {
        double const middle = 0.5 * (from.edge_param + to.edge_param);
        corner const between = follow(from, m_track.edge_param(middle));
        if (m_budget > 0 && detail::distance_from_chord(between.uv, from.uv, to.uv) > tolerance) {
            --m_budget;
            halve(from, between, tolerance);
            halve(between, to, tolerance);
        } else {
            m_corners.back().bend = detail::bend_of(from.uv, between.uv, to.uv);
            m_corners.push_back(to);
        }
    }

    coedge_track const& m_track;
    QEBpar_vec const& m_periods;
    std::vector<corner>& m_corners;
    std::size_t const m_first;
    int m_budget = 0;
    int m_steps = 1000; // a damaged coedge may jump everywhere
};

// One coedge's part of the polygon.
struct stretch {
    std::size_t count = 0;               // of its corners, which follow those of the stretch before
    singular_line const* from = nullptr; // the pole where it starts, and where it ends
    singular_line const* to = nullptr;
    QEBpar_pos leaves, arrives; // where it does so, as it runs clear of the pole
    bool point = false;         // no length in space, or none but what edges miss the pole by
    bool placed = false;        // its pcurve says where it lies, also along a pole
};

// An end of a coedge's corners, as the coedge runs clear of the pole at which it ends: right beside that the curve may
// have turned to any side. The corners there keep to that side, too: the polygon would go round the pole and back.
QEBpar_pos clear_end(singular_line const* pole, coedge_track const& track, std::span<corner> corners, bool at_end) {
    QEBpar_pos end = at_end ? corners.back().uv : corners.front().uv;
    double const from = at_end ? track.range().high() : track.range().low();
    if (!pole || track.is_point() || pole->holds(track.position(from))) return end; // carried on to there
    double const way = (at_end ? track.range().low() : track.range().high()) - from;
    double const clear = from + way_clear_of(
                                    *pole, [&](double t) { return track.position(t); }, from, way);
    // In the turn in which the corners lie.
    auto const is_there = [&](corner const& each) { return (track.edge_param(each.edge_param) - clear) * way >= 0.0; };
    QEBpar_pos const beside = at_end ? std::find_if(corners.rbegin(), corners.rend(), is_there)->uv
                                     : std::find_if(corners.begin(), corners.end(), is_there)->uv;
    double const side = pole->free_of(end) = pole->free_of(track.at(clear, beside));
    for (std::size_t i = 0; i < corners.size(); ++i) {
        if (is_there(corners[i])) continue;
        pole->free_of(corners[i].uv) = side;
        for (std::size_t const way_from : {i, i - 1})
            if (way_from < corners.size()) corners[way_from].bend = held_straight;
    }
    return end;
}

// Puts the stretches one behind the other.
//
// A loop that runs into a pole goes on along it with the material at its left until the next coedge leaves there: up to
// a whole turn, as where a seam goes up to the pole and comes back.
class loop_walk {
public:
    loop_walk(surface const& surf, int left)
        : m_surface(surf), m_poles(detail::singular_lines(surf)), m_periods(detail::periods_of(surf)), m_left(left) {}

    QEBpar_vec const& periods() const { return m_periods; }

    // Reads them where they are, then moves each behind the one before it.
    void go(LOOP const* loop) {
        std::vector<COEDGE*> const coedges = detail::ring(loop);
        m_corners.reserve(2 * coedges.size() + 4); // mostly all are straight, which a few samples have to show
        std::vector<stretch> stretches;
        stretches.reserve(coedges.size());
        std::optional<QEBpar_pos> last;
        for (COEDGE* coedge : coedges) {
            if (!coedge->edge()) continue;
            coedge_track const track(coedge, m_surface, m_poles, m_periods);
            optional_ref<QEBpar_pos const> const near = last ? optional_ref<QEBpar_pos const>(*last) : NULL_REF;
            stretches.push_back(read(track, near));
            if (!stretches.back().to) last = m_corners.back().uv;
        }
        if (stretches.empty()) return;
        // A point takes its place on a pole from its neighbours, so one of these comes first.
        std::size_t points = 0;
        auto curved = stretches.begin();
        for (; curved != stretches.end() && curved->point && !curved->placed; ++curved) points += curved->count;
        if (curved != stretches.end()) {
            std::rotate(stretches.begin(), curved, stretches.end());
            std::rotate(m_corners.begin(), m_corners.begin() + points, m_corners.end());
        }
        join(stretches);
    }

    std::vector<corner>& corners() { return m_corners; }
    int turns_u() const { return m_turns_u; }
    int turns_v() const { return m_turns_v; }

private:
    // Edges that miss a pole may leave a bit of one there, as where a cut runs between them and the pole. It may lie on
    // any side, and so is no way from one place to another.
    singular_line const* pole_along(coedge_track const& track) const {
        if (m_poles.empty() || track.is_point() || track.has_pcurve()) return nullptr;
        auto const way = [&](double share) { return track.position(track.range().interpolate(share)); };
        QEBposition const start = way(0.0), end = way(1.0);
        singular_line const* const pole = detail::line_at_end(m_poles, track, false, m_surface.param(start));
        if (!pole || pole != detail::line_at_end(m_poles, track, true, m_surface.param(end))) return nullptr;
        double const missed = std::max(pole->point.distance_to_point(start), pole->point.distance_to_point(end));
        return pole->holds_all(way, missed) ? pole : nullptr;
    }

    stretch read(coedge_track const& track, optional_ref<QEBpar_pos const> near) {
        std::size_t const first = m_corners.size();
        double const low = track.range().low(), high = track.range().high();
        singular_line const* const along = pole_along(track);
        stretch made;
        made.point = along || track.is_point();
        made.placed = track.has_pcurve();
        if (made.point && !made.placed) {
            QEBpar_pos uv = track.at(low, near);
            if (along) along->fixed_of(uv) = along->value;
            for (double const end : {low, high}) m_corners.push_back({uv, track.coedge(), track.edge_param(end)});
        } else {
            sampler(track, m_periods, m_corners).add_corners(near);
        }
        std::span<corner> const corners = std::span(m_corners).subspan(first);
        made.count = corners.size();
        made.from = along ? along : detail::line_at_end(m_poles, track, false, corners.front().uv);
        made.to = along ? along : detail::line_at_end(m_poles, track, true, corners.back().uv);
        made.leaves = along ? corners.front().uv : clear_end(made.from, track, corners, false);
        made.arrives = along ? corners.back().uv : clear_end(made.to, track, corners, true);
        return made;
    }

    void join(std::vector<stretch>& stretches) {
        std::size_t first = 0;
        for (std::size_t i = 0; i < stretches.size(); ++i) {
            stretch& each = stretches[i];
            std::span<corner> const corners = std::span(m_corners).subspan(first, each.count);
            if (i > 0) {
                singular_line const* pole = each.point || m_round_done ? nullptr : each.from;
                QEBpar_vec const by =
                    shift(m_arrived, each.leaves, pole, pole && comes_back(m_corners[first - 1], corners.front()));
                for (corner& own : corners) own.uv = own.uv + by;
                each.leaves = each.leaves + by;
                each.arrives = each.arrives + by;
                note_choice(m_arrived, each.leaves, pole, first);
            }
            if (each.point && each.from && !each.placed) go_round(each, next_clear_of(stretches, i), first);
            m_round_done = each.point && each.from;
            m_arrived = m_round_done ? corners.back().uv : each.arrives;
            first += each.count;
        }
        close(stretches.front().leaves, m_round_done || stretches.front().point ? nullptr : stretches.front().from);
    }

    // Several points may follow one another at a pole.
    static stretch const& next_clear_of(std::vector<stretch> const& stretches, std::size_t point) {
        std::size_t next = (point + 1) % stretches.size();
        while (next != point && stretches[next].point) next = (next + 1) % stretches.size();
        return stretches[next];
    }

    // A point edge is the way along the pole, up to where the next coedge leaves it.
    void go_round(stretch const& point, stretch const& next, std::size_t first) {
        QEBpar_pos &start = m_corners[first].uv, &end = m_corners[first + 1].uv;
        if (first > 0) start = m_arrived;
        if (m_round_done) {
            end = start;
            return;
        }
        end = next.point ? end_of_round(start, *point.from) : next.leaves + shift(start, next.leaves, point.from);
        note_choice(start, end, point.from, first + 1);
    }

    // A lone point at a pole: the whole of that line.
    QEBpar_pos end_of_round(QEBpar_pos const& from, singular_line const& pole) const {
        QEBinterval const free = pole.of_u ? m_surface.param_range_v() : m_surface.param_range_u();
        double const period = free_period(pole);
        double const way = direction(pole) * (period > 0.0 ? period : free.is_finite() ? free.length() : 0.0);
        return from + (pole.of_u ? QEBpar_vec{0.0, way} : QEBpar_vec{way, 0.0});
    }

    // From a pole along the edge that led there, as a seam does. Each side of the seam may have an edge of its own: the
    // two lie no farther apart than such edges miss their vertices.
    static bool comes_back(corner const& end, corner const& next) {
        EDGE const *there = end.coedge->edge(), *back = next.coedge->edge();
        if (end.coedge == next.coedge || there == back) return end.coedge != next.coedge;
        if (!detail::shape_of(there) || !detail::shape_of(back)) return false;
        double missed = 0.0;
        for (EDGE const* const edge : {there, back})
            for (bool const at_end : {false, true}) {
                VERTEX const* const vertex = at_end ? edge->end() : edge->start();
                double const t = at_end ? edge->end_param() : edge->start_param();
                if (!vertex || !vertex->geometry()) return false;
                missed = std::max(missed, vertex->geometry()->coords().distance_to_point(edge->position_at(t)));
            }
        QEBposition const middle = there->position_at(0.5 * (there->start_param() + there->end_param()));
        return missed > QEBresabs && detail::nearest_on_edge(back, middle).distance <= 4.0 * missed;
    }

    // The whole periods by which `next` moves so that it follows `end`. Beside a pole directions are vague: a loop that
    // comes back goes once round it, whether it seems to leave a little before or behind where it arrived.
    QEBpar_vec shift(QEBpar_pos const& end, QEBpar_pos const& next, singular_line const* pole,
                     bool comes_back = false) const {
        QEBpar_vec moved = detail::whole_periods(end - next, m_periods);
        double const period = pole ? free_period(*pole) : 0.0;
        if (period <= 0.0) return moved;
        double const from = pole->of_u ? end.v : end.u, to = pole->of_u ? next.v : next.u;
        int const sense = direction(*pole);
        double way = std::fmod(sense * (to - from), period);
        if (way < 0.0) way += period;
        if (way < (comes_back ? 0.5 : rounded_share) * period) way += period;
        (pole->of_u ? moved.dv : moved.du) = from + sense * way - to;
        return moved;
    }

    // A way along a pole could have gone round its other side. Notes how many turns fewer that would make, and the
    // corner behind it.
    void note_choice(QEBpar_pos const& from, QEBpar_pos const& to, singular_line const* pole, std::size_t behind) {
        double const period = pole ? free_period(*pole) : 0.0;
        if (period <= 0.0) return;
        double const way = pole->of_u ? to.v - from.v : to.u - from.u;
        m_saved = (way > 0.0 ? 1 : -1) * (std::abs(way) > (1.0 - rounded_share) * period ? 2 : 1);
        m_behind = behind;
    }

    void close(QEBpar_pos const& first, singular_line const* pole) {
        QEBpar_vec const closing =
            shift(m_arrived, first, pole, pole && comes_back(m_corners.back(), m_corners.front()));
        note_choice(m_arrived, first + closing, pole, m_corners.size());
        if (m_periods.du > 0.0) m_turns_u = int(std::lround(closing.du / m_periods.du));
        if (m_periods.dv > 0.0) m_turns_v = int(std::lround(closing.dv / m_periods.dv));

        // With the material at its left the loop went all round something that only touches the pole, or round the
        // wrong side of it. The other way it closes: a hole, not a ring.
        if (!m_saved || m_turns_u + m_turns_v != m_saved || (m_turns_u && m_turns_v)) return;
        for (std::size_t i = m_behind; i < m_corners.size(); ++i)
            m_corners[i].uv = m_corners[i].uv + QEBpar_vec{-closing.du, -closing.dv};
        m_turns_u = m_turns_v = 0;
    }

    double free_period(singular_line const& pole) const { return pole.of_u ? m_periods.dv : m_periods.du; }
    // Along the border of the range with the range at the left, turned round when the material is at the right.
    int direction(singular_line const& pole) const { return (pole.of_u == pole.high ? 1 : -1) * m_left; }

    surface const& m_surface;
    std::vector<singular_line> m_poles;
    QEBpar_vec m_periods;
    int m_left;
    std::vector<corner> m_corners;
    QEBpar_pos m_arrived;      // at the end of the last of them, clear of a pole
    bool m_round_done = false; // the way along the pole where the walk stands now
    int m_saved = 0;
    std::size_t m_behind = 0;
    int m_turns_u = 0, m_turns_v = 0;
};

// The way into the surface's own range; what lies half on either side of the seam stays at the high one.
double home_way(double middle, double period, QEBinterval const& range) {
    if (period <= 0.0 || !range.is_finite()) return 0.0;
    return -period * (std::ceil((middle - range.low()) / period - 1e-9) - 1.0);
}

} // namespace

ps_polygon::ps_polygon(LOOP* loop, int) : m_loop(loop) {
    FACE const* face = loop ? loop->face() : nullptr;
    m_surface = detail::surface_of(face);
    detail::need(m_surface);
    m_left = detail::material_side(face);

    loop_walk walk(*m_surface, m_left);
    walk.go(loop);
    m_corners = std::move(walk.corners());
    m_periods = walk.periods();
    m_turns_u = walk.turns_u();
    m_turns_v = walk.turns_v();
    if (m_corners.empty() || m_periods.len_sq() == 0.0) return;
    QEBpar_pos const middle = box().mid();
    shift({home_way(middle.u, m_periods.du, m_surface->param_range_u()),
           home_way(middle.v, m_periods.dv, m_surface->param_range_v())});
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

bool ps_polygon::on_coedge(std::size_t i) const {
    return i + 1 < m_corners.size() && m_corners[i + 1].coedge == m_corners[i].coedge;
}

bool ps_polygon::is_curved(std::size_t i) const {
    if (m_corners[i].bend == held_straight) return false;
    bool const before = i > 0 && on_coedge(i - 1), behind = on_coedge(i);
    return (before && behind) || (before && i > 1 && on_coedge(i - 2)) || (behind && on_coedge(i + 1));
}

std::size_t ps_polygon::first_of(COEDGE const* coedge) const {
    if (m_first.empty())
        for (std::size_t i = 0; i < m_corners.size(); ++i) m_first.emplace(m_corners[i].coedge, i);
    auto const found = m_first.find(coedge);
    return found == m_first.end() ? m_corners.size() : found->second;
}

QEBpar_box ps_polygon::box() const { return box_of(m_corners); }

double ps_polygon::signed_area() const {
    if (m_corners.empty()) return 0.0;
    QEBpar_pos const origin = m_corners.front().uv;
    QEBpar_vec from;
    double twice = 0.0;
    for (std::size_t i = 1; i <= m_corners.size(); ++i) {
        QEBpar_vec const to = (i < m_corners.size() ? m_corners[i] : after(i - 1)).uv - origin;
        twice += from.du * to.dv - from.dv * to.du;
        from = to;
    }
    return 0.5 * twice * m_left;
}

loop_type ps_polygon::get_type(int* detail) const {
    if (detail) std::fill_n(detail, 2, 0);
    if (m_corners.empty()) return 0;
    if (m_turns_u && m_turns_v) return 5;
    if (std::abs(m_turns_u) > 1 || std::abs(m_turns_v) > 1) return 6;
    if (m_turns_u) return 3;
    if (m_turns_v) return 4;

    QEBpar_box const own = box();
    double const extent = (own.high() - own.low()).len();
    if (extent == 0.0) return 2;                            // a point inside the face
    return signed_area() < -1e-8 * extent * extent ? 2 : 1; // out and back counts as a periphery
}
