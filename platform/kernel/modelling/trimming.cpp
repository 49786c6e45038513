// The pieces of a line on a surface that lie inside a face.

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <numbers>
#include <optional>
#include <unordered_set>
#include <utility>

#include "platform/kernel/bspline/hits.h"
#include "platform/kernel/bspline/projection.h"
#include "platform/kernel/bspline/sampling.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/chord_map.h"
#include "platform/kernel/modelling/crossings.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using detail::line_end;
using detail::line_piece;

// Nearer than this a line runs through the vertex.
double snap(VERTEX const* vertex) { return std::max(10.0 * QEBresabs, vertex->tolerance()); }

bool has_length(EDGE const* edge) { return detail::shape_of(edge) && !detail::is_point(edge); }

// What all lines over a face need of it.
class face_border {
public:
    struct side {
        COEDGE* coedge; // the first one of its edge
        QEBbox box;     // no line that stays outside meets the edge or its vertices
        double most;    // farther from its face lies no edge
        double reach;   // a line that comes nearer meets the edge; below 0 until the first one is near
        double beside;  // its tolerance lets it run so far sideways on the surface, which no gap to that shows
    };

    explicit face_border(FACE* face)
        : m_face(face), m_surface(*face->geometry()->equation()), m_polygons(detail::polygons_of(face)),
          m_chords(m_polygons) {
        std::unordered_set<EDGE*> seen;
        for (ps_polygon const& polygon : m_polygons)
            for (COEDGE* coedge : detail::ring(polygon.loop()))
                if (coedge->edge() && seen.insert(coedge->edge()).second) m_sides.push_back(side_of(coedge));
    }
    face_border(face_border const&) = delete; // the chords refer to the polygons
    face_border& operator=(face_border const&) = delete;

    FACE* face() const { return m_face; }
    // Those that the line may meet. How far an edge lies off the surface takes long to find out, and most are far away.
    std::vector<side> sides_near(QEBbox const& line) const {
        std::vector<side> near;
        for (side& each : m_sides) {
            if (!detail::overlap(each.box, line)) continue;
            reach_of(each);
            near.push_back(each);
        }
        return near;
    }

    // Corners that stand for the pole at which a line ends, though they may lie a little beside it.
    std::vector<line_end> corners_at_pole(QEBposition const& end, double param) const {
        std::vector<line_end> corners;
        std::vector<detail::singular_line> const poles = detail::singular_lines(m_surface);
        if (std::none_of(poles.begin(), poles.end(), [&](auto const& pole) { return pole.holds(end); })) return corners;
        for (ps_polygon const& polygon : m_polygons)
            for (COEDGE* coedge : detail::ring(polygon.loop())) {
                std::size_t const first = polygon.first_of(coedge);
                if (first == polygon.corners().size() || !coedge->start() || !coedge->start()->geometry()) continue;
                detail::coedge_track const track(coedge, m_surface, poles);
                detail::singular_line const* const pole =
                    detail::line_at_end(poles, track, false, polygon.corners()[first].uv);
                if (pole && pole->holds(end)) corners.push_back({param, coedge, 0.0, coedge->start()});
            }
        return corners;
    }

    // A point_containment value for a place on a line that may miss by so much. Unknown: an edge or a vertex is too
    // near to tell on which side of it the place lies. Edges count as `most_beside` off their places at most.
    int side_at(QEBposition const& point, double miss, double most_beside) const {
        if (m_sides.empty()) return point_inside; // all of the surface
        double const clear = clearance(point, miss, most_beside);
        if (!(clear > 0.0)) return point_unknown;
        // The place itself is a bad one to ask at: borders run along parameter lines, and often along this one. What is
        // as near as the border isn't lies on the same side.
        QEBpar_pos const uv = beside(m_surface.param(point), 0.1 * clear);
        return detail::side_of(m_chords, m_surface.eval_position(uv), uv);
    }

private:
    // How far away the border is; 0 where it is so near that the sides can't be told apart.
    double clearance(QEBposition const& point, double miss, double most_beside) const {
        double clear = HUGE_VAL;
        auto const is_clear_of = [&](double distance, double reach) {
            clear = std::min(clear, distance);
            return distance > std::max(reach, miss) + QEBresabs;
        };
        for (side& each : m_sides) {
            EDGE const* const edge = each.coedge->edge();
            if (std::isfinite(clear) && !(enlarge_box(each.box, clear) >> point)) continue;
            for (VERTEX const* vertex : {edge->start(), edge->end()})
                if (vertex && vertex->geometry() &&
                    !is_clear_of(vertex->geometry()->coords().distance_to_point(point), vertex->tolerance()))
                    return 0.0;
            if (!has_length(edge)) continue;
            double const distance = detail::nearest_on_edge(edge, point).distance;
            double const beside = std::min(each.beside, most_beside);
            if (!is_clear_of(distance, distance > each.most ? beside : std::max(beside, reach_of(each)))) return 0.0;
        }
        return clear;
    }

    // About so far from a place, towards the middle of the surface.
    QEBpar_pos beside(QEBpar_pos const& uv, double distance) const {
        QEBposition point;
        QEBvector first[2];
        m_surface.eval(uv, point, first);
        auto const moved = [&](double at, QEBinterval const& range, double speed) {
            double const longest = range.is_finite() ? 1e-2 * range.length() : HUGE_VAL;
            double const step = std::min(distance / std::max(speed, QEBresmch), longest);
            return range.is_finite() && at > range.mid_pt() ? at - step : at + step;
        };
        return {moved(uv.u, m_surface.param_range_u(), first[0].len()),
                moved(uv.v, m_surface.param_range_v(), first[1].len())};
    }

    static side side_of(COEDGE* coedge) {
        EDGE* const edge = coedge->edge();
        side made{coedge, {}, 0.0, -1.0, 4.0 * edge->tolerance()};
        if (has_length(edge)) {
            made.box = detail::shape_of(edge)->bound(detail::curve_range(edge));
            made.most = 0.1 * made.box.diagonal() + 10.0 * QEBresfit + 2.0 * edge->tolerance();
            made.box = enlarge_box(made.box, made.most);
        }
        for (VERTEX* vertex : {edge->start(), edge->end()})
            if (vertex && vertex->geometry()) {
                made.box |= enlarge_box(QEBbox(vertex->geometry()->coords()), 2.0 * snap(vertex));
                made.beside = std::max(made.beside, 4.0 * vertex->tolerance());
            }
        return made;
    }

    // An imported edge lies beside its surface, and so beside the line.
    double reach_of(side& each) const {
        EDGE const* const edge = each.coedge->edge();
        if (each.reach < 0.0 && !has_length(edge)) each.reach = 0.0;
        if (each.reach < 0.0) {
            double const gap = gap_of(each);
            each.reach = std::max({QEBresabs, edge->tolerance(), 2.0 * gap});
        }
        return each.reach;
    }

    // An edge that is elsewhere, as in a damaged model, needs no exact measure: each of its places would be looked for
    // all over the surface.
    double gap_of(side const& each) const {
        EDGE const* const edge = each.coedge->edge();
        for (double const share : {0.3, 0.6}) {
            QEBposition const place = edge->position_at(edge->param_range().interpolate(share));
            QEBposition foot;
            m_surface.point_perp(place, foot);
            if (!(foot.distance_to_point(place) <= each.most)) return each.most;
        }
        return curve_surface_gap(*detail::shape_of(edge), detail::curve_range(edge), m_surface);
    }

    FACE* m_face;
    surface const& m_surface;
    std::vector<ps_polygon> m_polygons;
    detail::chord_map m_chords;
    mutable std::vector<side> m_sides;
};

// The sum of the normals closely round a place: all the same, unless the surface has a crease there. One that passes
// beside the place by no more than rounding or a tolerance counts, too.
QEBvector normals_at(surface const& surf, QEBpar_pos const& uv) {
    if (!is_spline(&surf)) return surf.unit_normal(uv);
    QEBposition point;
    QEBvector first[2], sum;
    surf.eval(uv, point, first);
    QEBinterval const u = surf.param_range_u(), v = surf.param_range_v();
    auto const step = [](QEBvector const& speed, QEBinterval const& range) {
        return std::min(50.0 * QEBresabs / std::max(speed.len(), QEBresmch), 1e-3 * range.length());
    };
    double const du = step(first[0], u), dv = step(first[1], v);
    for (double const to_u : {-du, du})
        for (double const to_v : {-dv, dv}) {
            QEBpar_pos const near{surf.periodic_u() ? uv.u + to_u : std::clamp(uv.u + to_u, u.low(), u.high()),
                                  surf.periodic_v() ? uv.v + to_v : std::clamp(uv.v + to_v, v.low(), v.high())};
            sum += surf.unit_normal(near);
        }
    return sum;
}

// What shows the turns at a point of a surface. On a crease or at a pole the normals round it are summed: none of them
// alone sees the others' directions in order.
QEBvector view_of(surface const& surf, QEBposition const& point) {
    QEBpar_pos const uv = surf.param(point);
    std::vector<detail::singular_line> const poles = detail::singular_lines(surf);
    detail::singular_line const* pole = detail::line_at(poles, uv, point);
    if (!pole) return normals_at(surf, uv);
    QEBinterval const free = pole->of_u ? surf.param_range_v() : surf.param_range_u();
    QEBinterval const fixed = pole->of_u ? surf.param_range_u() : surf.param_range_v();
    double const inwards = 1e-3 * (fixed.is_finite() ? fixed.length() : 1.0) * (pole->high ? -1.0 : 1.0);
    QEBvector sum;
    int constexpr places = 8;
    for (int i = 0; i < places; ++i) {
        double const at = free.interpolate((i + 0.5) / places), near = pole->value + inwards;
        sum += surf.unit_normal(pole->of_u ? QEBpar_pos{near, at} : QEBpar_pos{at, near});
    }
    return sum;
}

// Where a coedge has gone from the point at one of its parameters, on its way to another one, at about this distance.
QEBvector way_along(COEDGE* coedge, double from, double to, QEBposition const& point, double distance) {
    std::unique_ptr<curve> const shape = detail::curve_along(coedge);
    detail::need(shape.get());
    auto const way = [&](double share) { return shape->eval_position(std::lerp(from, to, share)) - point; };
    double const near = way(0.01).len();
    return way(near > 0.0 ? std::clamp(0.01 * distance / near, 1e-4, 0.3) : 0.01);
}

// From one direction to another, counter-clockwise about the axis: 0 to a whole turn.
double turn_about(QEBunit_vector const& axis, QEBvector const& from, QEBvector const& to) {
    QEBvector const a = from - axis * dot(from, axis), b = to - axis * dot(to, axis);
    double const turn = std::atan2(dot(a * b, axis), dot(a, b));
    return turn < 0.0 ? turn + 2.0 * std::numbers::pi : turn;
}

// Where a face's border comes in along one coedge and goes out along another, or passes along a single one.
struct border_corner {
    COEDGE* coedge; // which stands for it
    COEDGE* in;
    double in_at;
    COEDGE* out;
    double out_at;
};

std::vector<border_corner> corners_at(FACE const* face, VERTEX const* vertex) {
    std::vector<border_corner> corners;
    for (COEDGE* const coedge : detail::around(vertex)) {
        if (coedge->start() != vertex || !coedge->loop() || coedge->loop()->face() != face) continue;
        if (std::any_of(corners.begin(), corners.end(), [&](auto const& each) { return each.coedge == coedge; }))
            continue;
        // A point edge lies in the corner of its neighbours.
        COEDGE *out = coedge, *const in = coedge->previous();
        while (detail::is_point(out->edge()) && out->next() != coedge) out = out->next();
        corners.push_back(
            {coedge, in, in ? detail::coedge_range(in).high() : 0.0, out, detail::coedge_range(out).low()});
    }
    return corners;
}

std::vector<border_corner> corners_at(FACE const* face, EDGE const* edge, double edge_param) {
    std::vector<border_corner> corners;
    for (COEDGE* const coedge : detail::ring(edge)) {
        double const at = coedge->sense() ? -edge_param : edge_param;
        if (coedge->loop() && coedge->loop()->face() == face) corners.push_back({coedge, coedge, at, coedge, at});
    }
    return corners;
}

struct corner_depth {
    COEDGE* coedge;
    double depth; // from the nearer side of the corner to the way, as an angle; below 0 outside
};

// The one into which the way from the point leads.
corner_depth deepest_of(std::vector<border_corner> const& corners, FACE const* face, QEBposition const& point,
                        QEBposition const& towards) {
    corner_depth best{corners.empty() ? nullptr : corners.front().coedge, -HUGE_VAL};
    if (corners.empty()) return best;
    surface const& surf = *face->geometry()->equation();
    QEBunit_vector const normal = normalise(view_of(surf, point) * (face->sense() ? -1.0 : 1.0));
    // As far from the vertex as the given point: where curves touch, only equal distances tell which one is inside.
    double const reach = towards.distance_to_point(point);
    for (border_corner const& each : corners) {
        if (!each.in || detail::is_point(each.in->edge()) || detail::is_point(each.out->edge())) continue;
        QEBvector const leaving = way_along(each.out, each.out_at, detail::coedge_range(each.out).high(), point, reach);
        QEBvector const arriving = way_along(each.in, each.in_at, detail::coedge_range(each.in).low(), point, reach);
        double opening = turn_about(normal, leaving, arriving);
        if (opening < 1e-6) opening = 2.0 * std::numbers::pi; // a single edge: all round it
        double const turn = turn_about(normal, leaving, towards - point);
        double const depth = std::min(turn, opening - turn);
        if (depth > best.depth) best = {each.coedge, depth};
    }
    return best;
}

// Alone where there is nothing to compare it with.
corner_depth deepest_corner(FACE* face, line_end const& end, QEBposition const& towards, bool is_compared) {
    if (!end.coedge) return {nullptr, -HUGE_VAL};
    if (!is_compared) return {detail::corner_at(face, end.vertex, towards), 0.0};
    EDGE const* const edge = end.coedge->edge();
    return end.vertex
               ? deepest_of(corners_at(face, end.vertex), face, end.vertex->geometry()->coords(), towards)
               : deepest_of(corners_at(face, edge, end.edge_param), face, edge->position_at(end.edge_param), towards);
}

class line_trimmer {
public:
    // No piece runs nearer than `beside` along an edge that is there.
    line_trimmer(face_border const& border, curve const& line, double beside = 0.0)
        : m_border(border), m_line(line), m_beside(std::max(beside, 10.0 * QEBresabs)) {
        m_range = line.param_range();
        if (!m_range.is_finite()) m_range = line.param_range(enlarge_box(get_face_box(border.face()), 1.0));
        if (!m_range.is_finite()) detail::fail();
        m_period = line.periodic() ? line.param_period() : 0.0;
        if (m_period == 0.0 && line.closed()) m_period = m_range.length();
    }

    std::vector<line_piece> pieces() {
        find_stops();
        std::vector<line_piece> inside;
        if (m_stops.empty()) {
            line_piece const whole{{m_range.low(), nullptr, 0.0, nullptr}, {m_range.high(), nullptr, 0.0, nullptr}};
            if (is_cut(whole)) inside.push_back(whole);
            return inside;
        }
        std::size_t const count = m_stops.size();
        for (std::size_t i = 0; i < count; ++i) {
            if (i + 1 == count && m_period == 0.0) break;
            stop const &first = m_stops[i], &last = m_stops[(i + 1) % count];
            line_piece next{first.front(), last.front()};
            if (i + 1 == count) next.to.param += m_period;
            if (!is_cut(next)) continue;
            inside.push_back(
                {end_at(first, next.from.param, next.to.param), end_at(last, next.to.param, next.from.param)});
        }
        return inside;
    }

private:
    // All that the line meets in one place, the surest first: a vertex, then an edge, then a bare end of the line.
    // Edges and corners may lie on each other: a seam may be told as two edges, and loops may touch.
    using stop = std::vector<line_end>;

    void find_stops() {
        std::vector<line_end> found;
        std::vector<line_end> at_poles;
        if (m_period == 0.0)
            for (double const end : {m_range.low(), m_range.high()}) {
                found.push_back({end, nullptr, 0.0, nullptr});
                for (line_end const& corner : m_border.corners_at_pole(m_line.eval_position(end), end))
                    at_poles.push_back(corner);
            }
        for (face_border::side const& side : m_border.sides_near(m_line.bound(m_range))) meet(side, found);
        for (line_end const& corner : at_poles) join(corner, found);
        for (line_end& end : found) take_home(end);
        std::stable_sort(found.begin(), found.end(), [](auto const& a, auto const& b) { return a.param < b.param; });
        for (line_end const& end : found)
            if (!m_stops.empty() && is_same_place(m_stops.back().front(), end))
                m_stops.back().push_back(end);
            else
                m_stops.push_back({end});
        if (m_stops.size() > 1 && is_same_place(m_stops.front().front(), m_stops.back().front())) {
            for (line_end end : m_stops.back()) { // on the other side of a closed line's start
                end.param = std::max(end.param - m_period, m_line.periodic() ? -HUGE_VAL : m_range.low());
                m_stops.front().push_back(end);
            }
            m_stops.pop_back();
        }
        for (stop& each : m_stops) settle(each);
        // A line that closes without a period has to end there.
        if (m_period > 0.0 && !m_line.periodic() && !m_stops.empty() && m_stops.front().front().param > m_range.low())
            m_stops.insert(m_stops.begin(), {{m_range.low(), nullptr, 0.0, nullptr}});
    }

    // Adds a corner at a pole. The edges that end there may miss it, and cross the line once more right before it.
    void join(line_end const& corner, std::vector<line_end>& found) const {
        QEBposition const place = corner.vertex->geometry()->coords(), pole = m_line.eval_position(corner.param);
        double const near = 4.0 * std::max(place.distance_to_point(pole), snap(corner.vertex));
        std::erase_if(found, [&](line_end const& end) {
            EDGE const* const edge = end.coedge && !end.vertex ? end.coedge->edge() : nullptr;
            return edge && (edge->start() == corner.vertex || edge->end() == corner.vertex) &&
                   m_line.eval_position(end.param).distance_to_point(pole) <= near;
        });
        found.push_back(corner);
    }

    void meet(face_border::side const& side, std::vector<line_end>& found) const {
        COEDGE* const coedge = side.coedge;
        EDGE* const edge = coedge->edge();
        curve const* shape = detail::shape_of(edge);
        if (!shape || detail::is_point(edge)) {
            if (VERTEX* vertex = edge->start()) meet(coedge, vertex, snap(vertex), found);
            return;
        }
        // A tolerant edge is near the line for a while, and a line that closes there meets it at its ends as well: the
        // nearest place counts.
        std::vector<curve_curve_int> places;
        auto const gap = [&](curve_curve_int const& hit) {
            return m_line.eval_position(hit.param1).distance_to_point(shape->eval_position(hit.param2));
        };
        QEBinterval const range = detail::curve_range(edge);
        VERTEX const* ends[2] = {}; // where the line meets the edge
        for (curve_curve_int const& hit : detail::take_hits(d3_cu_cu_int(m_line, m_range, *shape, range, side.reach))) {
            double const place = edge->sense() ? -hit.param2 : hit.param2;
            if (VERTEX const* const vertex = vertex_at(edge, hit.point, place, side.reach)) {
                ends[vertex == edge->end()] = vertex;
                continue;
            }
            auto const known = std::find_if(places.begin(), places.end(), [&](curve_curve_int const& place) {
                return place.point.distance_to_point(hit.point) <= 2.0 * side.reach;
            });
            if (known == places.end())
                places.push_back(hit);
            else if (gap(hit) < gap(*known))
                *known = hit;
        }
        for (curve_curve_int const& hit : places)
            found.push_back({hit.param1, coedge, edge->sense() ? -hit.param2 : hit.param2, nullptr});
        // What meets an edge at its vertex runs through that, also where the vertex lies off the surface.
        for (VERTEX* vertex : {edge->start(), edge->end()})
            if (vertex)
                meet(coedge, vertex, snap(vertex) + (vertex == ends[0] || vertex == ends[1] ? side.reach : 0.0), found);
    }

    // Vertices stand on their own: the line may pass one that two edges only nearly reach.
    void meet(COEDGE* coedge, VERTEX* vertex, double reach, std::vector<line_end>& found) const {
        if (!vertex->geometry()) return;
        QEBposition const point = vertex->geometry()->coords();
        double t = 0.0;
        if (!m_line.test_point_tol(point, reach, NULL_REF, t)) return;
        if (m_period == 0.0 && !(m_range >> t)) {
            double const end = t < m_range.low() ? m_range.low() : m_range.high();
            if (m_line.eval_position(end).distance_to_point(point) > reach) return;
            t = end;
        }
        found.push_back({t, coedge, 0.0, vertex});
    }

    // Where the line runs through an edge's vertex, the edge may come near it a little before that, or go on behind it.
    // A place at the edge's very end is its vertex, however far that lies off.
    VERTEX* vertex_at(EDGE const* edge, QEBposition const& point, double place, double reach) const {
        for (auto const& [vertex, end] :
             {std::pair(edge->start(), edge->start_param()), {edge->end(), edge->end_param()}}) {
            if (!vertex || !vertex->geometry()) continue;
            QEBposition const corner = vertex->geometry()->coords();
            double const away = corner.distance_to_point(point);
            if (away <= snap(vertex) || std::abs(place - end) <= QEBresnor) return vertex;
            double const missed = edge->position_at(end).distance_to_point(corner);
            if (away <= 2.0 * reach + missed && m_line.test_point_tol(corner, snap(vertex))) return vertex;
        }
        return nullptr;
    }

    void take_home(line_end& end) const {
        if (m_period == 0.0) return;
        end.param -= m_period * std::floor((end.param - m_range.low()) / m_period);
        if (m_range.high() - end.param < 1e-9 * m_period) end.param = m_range.low();
    }

    bool is_same_place(line_end const& a, line_end const& b) const {
        double const away = std::abs(a.param - b.param);
        return std::min(away, std::abs(m_period - away)) < 1e-2 * m_range.length() &&
               m_line.eval_position(a.param).distance_to_point(m_line.eval_position(b.param)) < 10.0 * QEBresabs;
    }

    void settle(stop& ends) const {
        for (auto a = ends.begin(); a != ends.end(); ++a)
            for (auto b = ends.begin(); b != a; ++b)
                if (VERTEX* const corner = corner_between(*a, *b)) {
                    a->vertex = corner;
                    a->param = m_line.param(corner->geometry()->coords(), a->param);
                }
        auto const rank = [](line_end const& end) { return end.vertex ? 0 : end.coedge ? 1 : 2; };
        std::stable_sort(ends.begin(), ends.end(), [&](auto const& a, auto const& b) { return rank(a) < rank(b); });
        stop kept;
        for (line_end const& end : ends)
            if (std::none_of(kept.begin(), kept.end(), [&](line_end const& known) { return holds(known, end); }))
                kept.push_back(end);
        ends = std::move(kept);
    }

    // A vertex stands for the edges that end there.
    static bool holds(line_end const& known, line_end const& other) {
        if (!other.coedge) return true;
        if (other.vertex) return known.vertex == other.vertex;
        EDGE const* const edge = other.coedge->edge();
        return known.vertex ? known.vertex == edge->start() || known.vertex == edge->end()
                            : known.coedge && known.coedge->edge() == edge;
    }

    // A line that meets two neighbouring edges in one place passes the tip of their corner, and so runs through it.
    static VERTEX* corner_between(line_end const& a, line_end const& b) {
        if (!a.coedge || !b.coedge || a.vertex || b.vertex || a.coedge->edge() == b.coedge->edge()) return nullptr;
        EDGE const *const one = a.coedge->edge(), *const other = b.coedge->edge();
        for (VERTEX* vertex : {one->start(), one->end()})
            if (vertex && vertex->geometry() && (vertex == other->start() || vertex == other->end()) &&
                vertex->geometry()->coords().distance_to_point(one->position_at(a.edge_param)) <= 10.0 * snap(vertex))
                return vertex;
        return nullptr;
    }

    // Between two meetings with the border the line is a cut when some place on it is inside, and clear of the border:
    // else it runs along that, and would part off a face without width. Where it runs through a vertex it may miss as
    // much as that, but never so much that a short stretch could not be judged.
    bool is_cut(line_piece const& piece) const {
        double const from = piece.from.param, to = piece.to.param;
        double length = 0.0, miss = m_beside;
        int constexpr places = 16;
        for (int i = 0; i < 4; ++i)
            length += m_line.eval_position(std::lerp(from, to, 0.25 * i))
                          .distance_to_point(m_line.eval_position(std::lerp(from, to, 0.25 * (i + 1))));
        for (line_end const& end : {piece.from, piece.to})
            if (end.vertex) miss = std::max(miss, end.vertex->tolerance());
        double const most_beside = 0.25 * length;
        miss = std::min(miss, most_beside);
        auto const side_at = [&](double share) {
            return m_border.side_at(m_line.eval_position(std::lerp(from, to, share)), miss, most_beside);
        };
        for (int step = places / 2; step > 0; step /= 2)
            for (int i = step; i < places; i += 2 * step)
                if (int const side = side_at(double(i) / places); side == point_inside || side == point_outside)
                    return side == point_inside;
        // What is near all along may be a long slot, which ends before the line does.
        if (m_beside > 10.0 * QEBresabs)
            for (double share = 0.5 / places; share > 1e-3; share *= 0.5)
                if (side_at(share) == point_inside || side_at(1.0 - share) == point_inside) return true;
        return false;
    }

    // Of what lies there the one in whose corner the piece runs. It may be short: its own first stretch shows the way.
    line_end end_at(stop const& ends, double param, double other) const {
        QEBposition const ahead = m_line.eval_position(std::lerp(param, other, 0.01));
        line_end const* best = &ends.front();
        COEDGE* coedge = best->coedge;
        if (ends.size() > 1 || best->vertex) {
            double deepest = -HUGE_VAL;
            for (line_end const& end : ends) {
                auto const [corner, depth] = deepest_corner(m_border.face(), end, ahead, ends.size() > 1);
                if (depth <= deepest) continue;
                deepest = depth;
                best = &end;
                coedge = corner;
            }
        }
        return {param, coedge, best->edge_param, best->vertex};
    }

    face_border const& m_border;
    curve const& m_line;
    double m_beside;
    QEBinterval m_range;
    double m_period = 0.0; // of a line that closes
    std::vector<stop> m_stops;
};

} // namespace

namespace detail {

COEDGE* corner_at(FACE* face, VERTEX* vertex, QEBposition const& towards) {
    std::vector<border_corner> const corners = corners_at(face, vertex);
    if (corners.size() < 2) return corners.empty() ? nullptr : corners.front().coedge;
    return deepest_of(corners, face, vertex->geometry()->coords(), towards).coedge;
}

std::vector<line_piece> inside_pieces(FACE* face, curve const& line, double beside) {
    need(surface_of(face));
    return line_trimmer(face_border(face), line, beside).pieces();
}

} // namespace detail

class ff_header : public kernel_object {
public:
    struct trimmed {
        surf_surf_int const* line;
        std::vector<line_piece> pieces;
    };
    explicit ff_header(FACE* face) : border(face) {}
    face_border const border;
    std::vector<trimmed> lines;
};

void sg_trim_curves_to_face(FACE* face, QEBtransf const& t, surface*, surface*, surf_surf_int*& lines,
                            ff_header*& pieces, optional_ref<double const>) {
    TOLMExceptionCheck("sg_trim_curves_to_face");
    detail::need(detail::surface_of(face));
    if (!pieces) pieces = new ff_header(face);
    pieces->lines.clear();
    QEBtransf const back = t.inverse();
    for (surf_surf_int const* line = lines; line; line = line->next) {
        if (!line->cur) continue;
        std::unique_ptr<curve> const own(line->cur->copy_curve(back));
        pieces->lines.push_back({line, line_trimmer(pieces->border, *own).pieces()});
    }
}

void sg_make_curve_edges(FACE*, QEBtransf const&, surf_surf_int*, ff_header* pieces, ENTITY_LIST& out) {
    TOLMExceptionCheck("sg_make_curve_edges");
    if (!pieces) return;
    for (ff_header::trimmed const& each : pieces->lines)
        for (line_piece const& piece : each.pieces) {
            curve const& line = *each.line->cur;
            QEBposition const from = line.eval_position(piece.from.param), to = line.eval_position(piece.to.param);
            VERTEX* const start = new VERTEX(new APOINT(from));
            VERTEX* const end = from.distance_to_point(to) <= QEBresabs ? start : new VERTEX(new APOINT(to));
            out.add(new EDGE(start, end, make_curve(line), 0, 9, QEBinterval(piece.from.param, piece.to.param)));
        }
}

void sg_delete_ff_header(ff_header* pieces) {
    TOLMExceptionCheck("sg_delete_ff_header");
    delete pieces;
}
