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
        double reach;   // a line that comes nearer meets the edge; below 0 until the first one is near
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
            if (each.reach < 0.0) each.reach = reach_of(each.coedge->edge());
            near.push_back(each);
        }
        return near;
    }
    bool is_inside(QEBposition const& point) const {
        return detail::side_of(m_chords, point, m_surface.param(point)) == point_inside;
    }

private:
    static side side_of(COEDGE* coedge) {
        EDGE* const edge = coedge->edge();
        side made{coedge, {}, -1.0};
        if (has_length(edge)) {
            made.box = detail::shape_of(edge)->bound(detail::curve_range(edge));
            // More than any edge lies off its face.
            made.box = enlarge_box(made.box, 0.1 * made.box.diagonal() + 10.0 * QEBresfit + 2.0 * edge->tolerance());
        }
        for (VERTEX* vertex : {edge->start(), edge->end()})
            if (vertex && vertex->geometry())
                made.box |= enlarge_box(QEBbox(vertex->geometry()->coords()), 2.0 * snap(vertex));
        return made;
    }

    // An imported edge lies beside its surface, and so beside the line.
    double reach_of(EDGE const* edge) const {
        if (!has_length(edge)) return 0.0;
        double const gap = curve_surface_gap(*detail::shape_of(edge), detail::curve_range(edge), m_surface);
        return std::max({QEBresabs, edge->tolerance(), 2.0 * gap});
    }

    FACE* m_face;
    surface const& m_surface;
    std::vector<ps_polygon> m_polygons;
    detail::chord_map m_chords;
    mutable std::vector<side> m_sides;
};

class line_trimmer {
public:
    line_trimmer(face_border const& border, curve const& line) : m_border(border), m_line(line) {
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
            line_end const whole{m_range.low(), nullptr, 0.0, nullptr};
            if (runs_inside(m_range.low(), m_range.high())) inside.push_back({whole, whole});
            if (!inside.empty()) inside.back().to.param = m_range.high();
            return inside;
        }
        std::size_t const count = m_stops.size();
        for (std::size_t i = 0; i < count; ++i) {
            if (i + 1 == count && m_period == 0.0) break;
            line_piece next{m_stops[i], m_stops[(i + 1) % count]};
            if (i + 1 == count) next.to.param += m_period;
            if (!runs_inside(next.from.param, next.to.param) || runs_beside_edge(next)) continue;
            find_corner(next.from, next.to.param);
            find_corner(next.to, next.from.param);
            inside.push_back(next);
        }
        return inside;
    }

private:
    void find_stops() {
        if (m_period == 0.0)
            for (double const end : {m_range.low(), m_range.high()}) add({end, nullptr, 0.0, nullptr});
        for (face_border::side const& side : m_border.sides_near(m_line.bound(m_range))) meet(side);
        sort_stops();
    }

    void meet(face_border::side const& side) {
        COEDGE* const coedge = side.coedge;
        EDGE* const edge = coedge->edge();
        curve const* shape = detail::shape_of(edge);
        if (!shape || detail::is_point(edge)) {
            if (VERTEX* vertex = edge->start()) meet(coedge, vertex);
            return;
        }
        // A tolerant edge is near the line for a while, and a line that closes there meets it at its ends as well: the
        // nearest place counts.
        std::vector<curve_curve_int> places;
        auto const gap = [&](curve_curve_int const& hit) {
            return m_line.eval_position(hit.param1).distance_to_point(shape->eval_position(hit.param2));
        };
        QEBinterval const range = detail::curve_range(edge);
        for (curve_curve_int const& hit : detail::take_hits(d3_cu_cu_int(m_line, m_range, *shape, range, side.reach))) {
            if (vertex_at(edge, hit.point)) continue;
            auto const known = std::find_if(places.begin(), places.end(), [&](curve_curve_int const& place) {
                return place.point.distance_to_point(hit.point) <= 2.0 * side.reach;
            });
            if (known == places.end())
                places.push_back(hit);
            else if (gap(hit) < gap(*known))
                *known = hit;
        }
        for (curve_curve_int const& hit : places)
            add({hit.param1, coedge, edge->sense() ? -hit.param2 : hit.param2, nullptr});
        for (VERTEX* vertex : {edge->start(), edge->end()})
            if (vertex) meet(coedge, vertex);
    }

    // Vertices stand on their own: the line may pass one that two edges only nearly reach.
    void meet(COEDGE* coedge, VERTEX* vertex) {
        if (!vertex->geometry()) return;
        QEBposition const point = vertex->geometry()->coords();
        double t = 0.0;
        if (!m_line.test_point_tol(point, snap(vertex), NULL_REF, t)) return;
        if (m_period == 0.0 && !(m_range >> t)) {
            double const end = t < m_range.low() ? m_range.low() : m_range.high();
            if (m_line.eval_position(end).distance_to_point(point) > 10.0 * QEBresabs) return;
            t = end;
        }
        add({t, coedge, 0.0, vertex});
    }

    static VERTEX* vertex_at(EDGE const* edge, QEBposition const& point) {
        for (VERTEX* vertex : {edge->start(), edge->end()})
            if (vertex && vertex->geometry() && vertex->geometry()->coords().distance_to_point(point) <= snap(vertex))
                return vertex;
        return nullptr;
    }

    void add(line_end stop) {
        if (m_period > 0.0) {
            stop.param -= m_period * std::floor((stop.param - m_range.low()) / m_period);
            if (m_range.high() - stop.param < 1e-9 * m_period) stop.param = m_range.low();
        }
        m_stops.push_back(stop);
    }

    // Along the line. Each place once, and a vertex before an edge before a bare end of the line, else the first found.
    void sort_stops() {
        std::vector<line_end*> places;
        for (line_end& stop : m_stops) places.push_back(&stop);
        std::stable_sort(places.begin(), places.end(), [](auto a, auto b) { return a->param < b->param; });
        auto const rank = [](line_end const* end) { return std::pair(end->vertex ? 0 : end->coedge ? 1 : 2, end); };
        auto const better = [&](line_end* a, line_end* b) {
            line_end* const found = rank(a) < rank(b) ? a : b;
            if (VERTEX* const corner = corner_between(*a, *b)) {
                found->vertex = corner;
                found->param = m_line.param(corner->geometry()->coords(), found->param);
            }
            return found;
        };
        std::vector<line_end*> kept;
        for (line_end* stop : places)
            if (!kept.empty() && is_same_place(*kept.back(), *stop))
                kept.back() = better(kept.back(), stop);
            else
                kept.push_back(stop);
        if (kept.size() > 1 && is_same_place(*kept.front(), *kept.back())) // on both sides of a closed line's start
            kept.erase(better(kept.front(), kept.back()) == kept.front() ? kept.end() - 1 : kept.begin());
        std::vector<line_end> sorted;
        for (line_end* stop : kept) sorted.push_back(*stop);
        m_stops = std::move(sorted);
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

    bool is_same_place(line_end const& a, line_end const& b) const {
        double const away = std::abs(a.param - b.param);
        return std::min(away, std::abs(m_period - away)) < 1e-2 * m_range.length() &&
               m_line.eval_position(a.param).distance_to_point(m_line.eval_position(b.param)) < 10.0 * QEBresabs;
    }

    bool runs_inside(double from, double to) const {
        return m_border.is_inside(m_line.eval_position(0.5 * (from + to)));
    }

    // Between both vertices of an edge, as near to it as to them: it would part off a face without area.
    bool runs_beside_edge(line_piece const& piece) const {
        if (!piece.from.vertex || !piece.to.vertex) return false;
        QEBposition const middle = m_line.eval_position(0.5 * (piece.from.param + piece.to.param));
        double const near = std::max(snap(piece.from.vertex), snap(piece.to.vertex));
        for (EDGE* edge : detail::edges_at(piece.from.vertex)) {
            bool const leads_there = (edge->start() == piece.from.vertex && edge->end() == piece.to.vertex) ||
                                     (edge->end() == piece.from.vertex && edge->start() == piece.to.vertex);
            if (leads_there && has_length(edge) &&
                detail::nearest_on_edge(edge, middle).distance <= std::max(near, 2.0 * edge->tolerance()))
                return true;
        }
        return false;
    }

    // A piece may be short: its own first stretch shows the way.
    void find_corner(line_end& end, double other) const {
        if (!end.vertex) return;
        end.coedge = detail::corner_at(m_border.face(), end.vertex,
                                       m_line.eval_position(end.param + 1e-2 * (other - end.param)));
    }

    face_border const& m_border;
    curve const& m_line;
    QEBinterval m_range;
    double m_period = 0.0; // of a line that closes
    std::vector<line_end> m_stops;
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

// Where the coedge has gone from the point at its start, or comes from towards the one at its end, at about this
// distance from it.
QEBvector way_at(COEDGE* coedge, bool at_end, QEBposition const& point, double distance) {
    std::unique_ptr<curve> const shape = detail::curve_along(coedge);
    detail::need(shape.get());
    QEBinterval const range = detail::coedge_range(coedge);
    auto const way = [&](double share) {
        return shape->eval_position(range.interpolate(at_end ? 1.0 - share : share)) - point;
    };
    double const near = way(0.01).len();
    return way(near > 0.0 ? std::clamp(0.01 * distance / near, 1e-4, 0.3) : 0.01);
}

// From one direction to another, counter-clockwise about the axis: 0 to a whole turn.
double turn_about(QEBunit_vector const& axis, QEBvector const& from, QEBvector const& to) {
    QEBvector const a = from - axis * dot(from, axis), b = to - axis * dot(to, axis);
    double const turn = std::atan2(dot(a * b, axis), dot(a, b));
    return turn < 0.0 ? turn + 2.0 * std::numbers::pi : turn;
}

} // namespace

namespace detail {

COEDGE* corner_at(FACE* face, VERTEX* vertex, QEBposition const& towards) {
    std::vector<COEDGE*> corners;
    for (COEDGE* coedge : around(vertex))
        if (coedge->start() == vertex && coedge->loop() && coedge->loop()->face() == face &&
            std::find(corners.begin(), corners.end(), coedge) == corners.end())
            corners.push_back(coedge);
    if (corners.size() < 2) return corners.empty() ? nullptr : corners.front();

    surface const& surf = *face->geometry()->equation();
    QEBposition const point = vertex->geometry()->coords();
    QEBunit_vector const normal = normalise(view_of(surf, point) * (face->sense() ? -1.0 : 1.0));
    // As far from the vertex as the given point: where curves touch, only equal distances tell which one is inside.
    double const reach = towards.distance_to_point(point);
    COEDGE* best = corners.front();
    double deepest = -std::numeric_limits<double>::infinity();
    for (COEDGE* corner : corners) {
        // A point edge lies in the corner of its neighbours.
        COEDGE* out = corner;
        COEDGE* const in = corner->previous();
        while (is_point(out->edge()) && out->next() != corner) out = out->next();
        if (!in || is_point(in->edge()) || is_point(out->edge())) continue;
        QEBvector const leaving = way_at(out, false, point, reach);
        double opening = turn_about(normal, leaving, way_at(in, true, point, reach));
        if (opening < 1e-6) opening = 2.0 * std::numbers::pi; // a single edge: all round it
        double const turn = turn_about(normal, leaving, towards - point);
        double const depth = std::min(turn, opening - turn);
        if (depth <= deepest) continue;
        deepest = depth;
        best = corner;
    }
    return best;
}

std::vector<line_piece> inside_pieces(FACE* face, curve const& line) {
    need(surface_of(face));
    return line_trimmer(face_border(face), line).pieces();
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
