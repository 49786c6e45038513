// Where a point lies: against a loop, a face, the edges of a face and a body.

#include "platform/kernel/modelling/containment.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>

#include "platform/kernel/bspline/hits.h"
#include "platform/kernel/bspline/intersections.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/chord_map.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using corner = ps_polygon::corner;
using detail::chord_map;

double constexpr endless = std::numeric_limits<double>::infinity();

// No boundary goes round its surface more often. Damaged parameters do, and would never come to an end.
double constexpr most_turns = 1000;

QEBpar_pos between(QEBpar_pos const& a, QEBpar_pos const& b) { return {0.5 * (a.u + b.u), 0.5 * (a.v + b.v)}; }

struct crossing {
    double way;           // from the point along the line
    int sense;            // 1: the material lies before it, -1: behind it
    COEDGE const* coedge; // null for the way along a pole
};

// What a parameter line through a point meets of the loops, period copies included.
//
// Near the point the chords give way to the coedges themselves, so a point between chord and curve is judged rightly.
class line_probe {
public:
    line_probe(QEBpar_pos const& point, bool along_u) : m_point(point), m_along_u(along_u) {}

    void meet(chord_map::chord const& chord) {
        m_polygon = chord.polygon;
        double const period = across(m_polygon->periods());
        corner const a = m_polygon->corners()[chord.corner], b = m_polygon->after(chord.corner);
        bool const curved = chord.is_curved();
        if (period <= 0.0) {
            meet(a, b, m_point, curved);
            return;
        }
        // A long chord may count in lengths, but none bends by more than a turn.
        double const reach = curved ? std::min(chord_map::reach(b.uv - a.uv, a.bend), period) : 0.0;
        double const low = std::min(across(a.uv), across(b.uv)) - reach;
        double const high = std::max(across(a.uv), across(b.uv)) + reach;
        double const first = std::ceil((low - across(m_point)) / period - 1e-9);
        double const last = std::floor((high - across(m_point)) / period + 1e-9);
        if (last - first > most_turns) detail::fail();
        for (double copy = first; copy <= last; ++copy) {
            QEBpar_pos moved = m_point;
            // A hair beside the point: a corner at its very height could get lost between two copies by rounding.
            (m_along_u ? moved.v : moved.u) += (copy + 1e-10) * period;
            meet(a, b, moved, curved);
        }
    }

    std::vector<crossing> const& crossings() const { return m_crossings; }

    // From the crossings up to this far away; 0 when none of them decides. Crossings closer together than `gap` are
    // one: at the tip of a notch they cancel out. At a seam they do too, as far apart as few digits leave its traces,
    // but there the material lies on both sides, unless the seam runs on through a hole: what lies behind it says more.
    int side(double gap, double reach) {
        std::sort(m_crossings.begin(), m_crossings.end(),
                  [](crossing const& a, crossing const& b) { return std::abs(a.way) < std::abs(b.way); });
        std::vector<bool> used(m_crossings.size());
        double const traces = 100.0 * gap;
        bool seam = false;
        for (std::size_t i = 0; i < m_crossings.size(); ++i) {
            if (used[i]) continue;
            if (std::abs(m_crossings[i].way) + traces > reach) return point_unknown;
            int sum = 0;
            std::vector<crossing> here;
            for (std::size_t j = i; j < m_crossings.size(); ++j) {
                if (std::abs(m_crossings[j].way) - std::abs(m_crossings[i].way) > traces) break;
                double const apart = std::abs(m_crossings[j].way - m_crossings[i].way);
                if (used[j] || apart > traces || (apart > gap && !holds_seam({m_crossings[i], m_crossings[j]})))
                    continue;
                used[j] = true;
                sum += m_crossings[j].sense;
                here.push_back(m_crossings[j]);
            }
            if (sum) return (m_crossings[i].way > 0.0) == (sum > 0) ? point_inside : point_outside;
            seam |= holds_seam(here);
        }
        return seam && reach == endless ? point_inside : point_unknown;
    }

private:
    // Two sides of one cut. A single coedge also comes and goes, where the line grazes the top of an arc.
    static bool holds_seam(std::vector<crossing> const& crossings) {
        auto const other_side = [](crossing const& a, crossing const& b) {
            return a.coedge != b.coedge && a.sense != b.sense && run_together(a.coedge->edge(), b.coedge->edge());
        };
        return std::any_of(crossings.begin(), crossings.end(), [&](crossing const& a) {
            return a.coedge && std::any_of(crossings.begin(), crossings.end(),
                                           [&](crossing const& b) { return b.coedge && other_side(a, b); });
        });
    }

    // Each side of a cut may have an edge of its own, or several. Those at the tip of a notch only meet.
    static bool run_together(EDGE const* a, EDGE const* b) {
        auto const leads_along = [](EDGE const* one, EDGE const* other) {
            return !detail::is_point(other) &&
                   detail::nearest_on_edge(one, other->middle_position()).distance <= 10.0 * QEBresabs;
        };
        return a == b || leads_along(a, b) || leads_along(b, a);
    }

    double along(QEBpar_pos const& uv) const { return m_along_u ? uv.u : uv.v; }
    double across(QEBpar_pos const& uv) const { return m_along_u ? uv.v : uv.u; }
    double along(QEBpar_vec const& uv) const { return m_along_u ? uv.du : uv.dv; }
    double across(QEBpar_vec const& uv) const { return m_along_u ? uv.dv : uv.du; }

    void meet(corner const& a, corner const& b, QEBpar_pos point, bool curved) {
        if (curved) {
            double const period = along(m_polygon->periods());
            if (period > 0.0) {
                double const way = along(between(a.uv, b.uv)) - along(point);
                (m_along_u ? point.u : point.v) += period * std::round(way / period);
            }
            if (!m_track || m_track->coedge() != a.coedge) m_track.emplace(a.coedge, m_polygon->surf());
        }
        meet(a, b, point, curved ? 30 : 0);
    }

    void meet(corner const& a, corner const& b, QEBpar_pos const& point, int depth) {
        if (depth > 0 && detail::distance_from_chord(point, a.uv, b.uv) < chord_map::reach(b.uv - a.uv, a.bend)) {
            corner first = a, middle{{}, a.coedge, 0.5 * (a.edge_param + b.edge_param)};
            middle.uv = m_track->at(m_track->edge_param(middle.edge_param), between(a.uv, b.uv));
            // The halves bend a quarter as far, round a kink up to half.
            first.bend = middle.bend = 0.5 * detail::bend_of(a.uv, middle.uv, b.uv);
            meet(first, middle, point, depth - 1);
            meet(middle, b, point, depth - 1);
            return;
        }
        double const line = across(point), from = across(a.uv), to = across(b.uv);
        if ((from <= line) == (to <= line)) return;
        double const place = along(a.uv) + (line - from) / (to - from) * (along(b.uv) - along(a.uv));
        int const sense = ((to > from) == m_along_u ? 1 : -1) * m_polygon->left();

        COEDGE const* coedge = a.coedge == b.coedge ? a.coedge : nullptr;
        double const period = along(m_polygon->periods());
        double const way = place - along(m_point);
        if (!std::isfinite(way)) return; // damaged parameters
        if (period <= 0.0) {
            m_crossings.push_back({way, sense, coedge});
            return;
        }
        double const ahead = way - period * std::floor(way / period);
        m_crossings.push_back({ahead, sense, coedge});
        m_crossings.push_back({ahead - period, sense, coedge});
    }

    QEBpar_pos m_point;
    bool m_along_u;
    ps_polygon const* m_polygon = nullptr;
    std::optional<detail::coedge_track> m_track;
    std::vector<crossing> m_crossings;
};

// It meets the chords that come this near to the point.
line_probe probe_of(chord_map const& map, QEBpar_pos const& uv, double reach) {
    line_probe probe(uv, map.along_u());
    for (chord_map::chord const& each : map.near(uv, map.along_u() ? QEBpar_vec{reach, 0.0} : QEBpar_vec{0.0, reach}))
        probe.meet(each);
    return probe;
}

bool on_border(std::vector<chord_map::chord> const& chords, QEBposition const& point, QEBpar_pos const& uv,
               QEBpar_vec const& scale) {
    COEDGE const* tried = nullptr;
    for (chord_map::chord const& chord : chords) {
        ps_polygon const& polygon = *chord.polygon;
        corner const& a = polygon.corners()[chord.corner];
        if (!polygon.on_coedge(chord.corner) || a.coedge == tried) continue;
        QEBpar_pos const& b = polygon.corners()[chord.corner + 1].uv;
        QEBpar_pos const near = uv + detail::whole_periods(between(a.uv, b) - uv, polygon.periods());
        QEBpar_vec const way{(b.u - a.uv.u) * scale.du, (b.v - a.uv.v) * scale.dv}; // in lengths
        double const reach = 10.0 * QEBresabs + (chord.is_curved() ? chord_map::reach(way, 0.0) : 0.0);
        if (detail::distance_from_chord(near, a.uv, b, scale) > reach) continue;
        tried = a.coedge;
        if (detail::nearest_on_edge(a.coedge->edge(), point).distance <= QEBresabs) return true;
    }
    return false;
}

} // namespace

namespace detail {

int side_of(std::vector<ps_polygon> const& polygons, QEBposition const& point, QEBpar_pos const& uv) {
    return side_of(chord_map(polygons), point, uv);
}

int side_of(chord_map const& map, QEBposition const& point, QEBpar_pos const& uv) {
    std::span<ps_polygon const> const polygons = map.polygons();
    if (polygons.empty()) return point_inside;
    QEBposition there;
    QEBvector d[2];
    polygons.front().surf().eval(uv, there, d);
    QEBpar_vec const scale{d[0].len(), d[1].len()};
    // A point beside the surface is on the border when its foot is, unless the surface ends there before the point.
    QEBvector const off = point - there;
    double const away = off.len();
    bool const beyond = away > QEBresabs && (off * (d[0] * d[1])).len() > 0.1 * away * (d[0] * d[1]).len();
    auto const near = map.near(uv, {10.0 * QEBresabs / scale.du, 10.0 * QEBresabs / scale.dv});
    if (on_border(near, point, uv, scale)) return point_boundary;
    if (away > QEBresabs && on_border(near, there, uv, scale)) return beyond ? point_outside : point_boundary;

    // The nearest crossing decides, and mostly it is not far.
    double const speed = map.along_u() ? scale.du : scale.dv;
    double const gap = speed > QEBresabs ? 10.0 * QEBresabs / speed : 0.0;
    double const extent = map.along_u() ? map.extent().du : map.extent().dv;
    for (double reach = 8.0 * extent / static_cast<double>(map.count()); reach < extent; reach *= 4.0)
        if (int const side = probe_of(map, uv, reach).side(gap, reach)) return side;
    if (int const side = probe_of(map, uv, endless).side(gap, endless)) return side;
    bool const enclosed =
        std::any_of(polygons.begin(), polygons.end(), [](auto const& each) { return each.get_type() == 1; });
    return enclosed ? point_outside : point_inside;
}

// Lines at 1/2, 1/4, 3/4, 1/8 ... of the face, and on each a place in the widest stretch inside: its middle first, then
// others, since the middle may lie opposite a seam time and again.
bool interior_point(std::vector<ps_polygon> const& polygons, surface const& surf, QEBpar_pos& inside, int attempt) {
    QEBpar_box box;
    if (!range_of(polygons, surf, true, box)) return false;
    double fraction = 0.0, digit = 0.5;
    for (int n = attempt + 1; n > 0; n /= 2, digit *= 0.5) fraction += (n % 2) * digit;

    chord_map const map(polygons);
    bool const along_u = map.along_u();
    QEBinterval const along = along_u ? box.u_range() : box.v_range();
    double const across = (along_u ? box.v_range() : box.u_range()).interpolate(fraction);
    auto const place = [&](double way) {
        return along_u ? QEBpar_pos{along.low() + way, across} : QEBpar_pos{across, along.low() + way};
    };
    line_probe const probe = probe_of(map, place(0.0), endless);
    std::vector<double> stops{0.0, along.length()};
    for (crossing const& each : probe.crossings())
        if (each.way > 0.0 && each.way < along.length()) stops.push_back(each.way);
    std::sort(stops.begin(), stops.end());
    double const golden = 0.6180339887498949 * attempt;
    double const share = attempt ? 0.2 + 0.6 * (golden - std::floor(golden)) : 0.5;
    double widest = 0.0;
    for (std::size_t i = 1; i < stops.size(); ++i) {
        QEBpar_pos const uv = place(stops[i - 1] + share * (stops[i] - stops[i - 1]));
        if (stops[i] - stops[i - 1] <= widest || side_of(map, surf.eval_position(uv), uv) != point_inside) continue;
        widest = stops[i] - stops[i - 1];
        inside = uv;
    }
    return widest > 0.0;
}

} // namespace detail

int ps_polygon::side_of(QEBpar_pos const& uv) const {
    return detail::side_of(chord_map({this, 1}), m_surface->eval_position(uv), uv);
}

int point_in_loop(QEBposition const& point, LOOP* loop, optional_ref<QEBtransf const> t,
                  optional_ref<ps_polygon const> polygon, optional_ref<QEBpar_pos const> guess) {
    TOLMExceptionCheck("point_in_loop");
    if (auto const forced = forced_answer("point_in_loop"); forced && !forced->empty()) return forced->front();
    if (!loop) return point_unknown;
    std::vector<ps_polygon> const polygons{polygon ? *polygon : ps_polygon(loop)};
    if (polygons.front().corners().empty()) return point_unknown;
    QEBposition const here = t ? point * t->inverse() : point;
    return detail::side_of(polygons, here, polygons.front().surf().param(here, guess));
}

int point_in_face(QEBposition const& point, FACE* face, optional_ref<QEBtransf const> t,
                  optional_ref<QEBpar_pos const> guess, int, int) {
    TOLMExceptionCheck("point_in_face");
    if (auto const forced = forced_answer("point_in_face"); forced && !forced->empty()) return forced->front();
    surface const* surf = detail::surface_of(face);
    if (!surf) return point_unknown;
    QEBposition const here = t ? point * t->inverse() : point;
    if (QEBbox const* bound = face->boxes().get_ver_box(); bound && !(*bound >> here)) return point_outside;
    return detail::side_of(detail::polygons_of(face), here, surf->param(here, guess));
}

bool sg_point_on_boundary(QEBposition const& point, FACE* face, ENTITY*& boundary, double tol, int) {
    TOLMExceptionCheck("sg_point_on_boundary");
    if (!face) return false;
    COEDGE* nearest = nullptr;
    double distance = tol;
    for (LOOP* loop : detail::chain(face->loop()))
        for (COEDGE* coedge : detail::ring(loop)) {
            if (!coedge->edge()) continue;
            double const away = detail::nearest_on_edge(coedge->edge(), point).distance;
            if (away > distance || (nearest && away == distance)) continue;
            nearest = coedge;
            distance = away;
        }
    if (!nearest) return false;
    boundary = nearest;
    for (VERTEX* vertex : {nearest->end(), nearest->start()})
        if (vertex && vertex->geometry() && vertex->geometry()->coords().distance_to_point(point) <= tol)
            boundary = vertex;
    return true;
}

namespace {

// After which part of the way from a point by `way` it enters this box; none when it passes by.
std::optional<double> entry_into(QEBbox const& box, QEBposition const& from, QEBvector const& way) {
    double low = 0.0, high = 1.0;
    for (int i = 0; i < 3; ++i) {
        double const a = box.low()[i] - QEBresabs - from[i], b = box.high()[i] + QEBresabs - from[i];
        if (way[i] == 0.0) {
            if (a > 0.0 || b < 0.0) return std::nullopt;
            continue;
        }
        low = std::max(low, std::min(a / way[i], b / way[i]));
        high = std::min(high, std::max(a / way[i], b / way[i]));
    }
    return low <= high ? std::optional(low) : std::nullopt;
}

surface const& surface_under(FACE* face) { return *face->geometry()->equation(); }

std::vector<QEBbox> boxes_of(std::vector<FACE*> const& faces) {
    std::vector<QEBbox> boxes;
    for (FACE* face : faces) boxes.push_back(get_face_box(face));
    return boxes;
}

// Unknown where the ray grazes the face, and on a crease whose sides it meets from different sides.
point_containment side_left(FACE* face, curve_surf_int const& hit, QEBvector const& direction) {
    surface const& ground = surface_under(face);
    QEBposition there;
    QEBvector d[2];
    ground.eval(hit.uv, there, d);
    // Beside it, as far as the hit may be off: on each side of a crease that runs along u or v, or of two that cross.
    auto const step = [](QEBvector const& speed, QEBinterval const& range) {
        double const most = range.is_finite() ? 0.01 * range.length() : 0.01;
        return std::min(most, 10.0 * QEBresabs / std::max(speed.len(), QEBresmch));
    };
    double const du = step(d[0], ground.param_range_u()), dv = step(d[1], ground.param_range_v());
    point_containment side = point_unknown;
    for (int const along_u : {-1, 1})
        for (int const along_v : {-1, 1}) {
            QEBpar_pos const beside{hit.uv.u + along_u * du, hit.uv.v + along_v * dv};
            QEBunit_vector const normal = ground.unit_normal(detail::home_of(beside, ground));
            double const outwards = dot(normal, direction) * (face->sense() ? -1.0 : 1.0);
            point_containment const here = outwards > 0.0 ? point_inside : point_outside;
            if (std::abs(outwards) < 1e-6 || (side != point_unknown && here != side)) return point_unknown;
            side = here;
        }
    return side;
}

} // namespace

namespace detail {

QEBposition place_on(std::vector<FACE*> const& faces) {
    for (FACE* const face : faces)
        for (LOOP const* const loop : chain(face->loop()))
            for (COEDGE const* const coedge : ring(loop))
                if (VERTEX const* const corner = coedge->start(); corner && corner->geometry())
                    return corner->geometry()->coords();
    surface const* const whole = faces.empty() ? nullptr : surface_of(faces.front());
    return whole ? whole->eval_position(whole->param_range().mid()) : QEBposition();
}

static constexpr int attempts = 32;

enclosure::enclosure(std::vector<FACE*> faces) : m_faces(std::move(faces)), m_places(boxes_of(m_faces)) {}

bool enclosure::on_face(QEBposition const& point) const {
    bool found = false;
    m_places.visit([&](QEBbox const& box) { return !found && box >> point; },
                   [&](std::size_t i) {
                       QEBpar_pos uv;
                       found = found || (surface_under(m_faces[i]).test_point_tol(point, QEBresabs, NULL_REF, uv) &&
                                         detail::side_of(polygons_of(m_faces[i]), point, uv) != point_outside);
                   });
    return found;
}

// Which side of its nearest face a point is on, seen along a ray at an inner point of some face. A ray that meets an
// edge or grazes a face tells nothing.
//
// Crossings are not counted: for a solid turned inside out everything far away is inside.
point_containment enclosure::side_along_ray(QEBposition const& from, FACE* target, int attempt) const {
    QEBpar_pos uv;
    if (!interior_point(polygons_of(target), surface_under(target), uv, attempt)) return point_unknown;
    QEBvector const way = surface_under(target).eval_position(uv) - from;
    double const length = way.len();
    straight const ray(from, normalise(way));

    // Which side of a film comes first, rounding decides. Only when there is nothing else, that has to do.
    double const film = attempt < attempts / 2 ? 10.0 * QEBresabs : 0.0;
    double nearest = length + 10.0 * QEBresabs;
    point_containment answer = point_unknown;
    bool is_hit = false;
    auto const meet = [&](std::size_t i) {
        FACE* const face = m_faces[i];
        std::optional<std::vector<ps_polygon>> polygons;
        // On past the aim: a hit is least sure at the very end of the line.
        auto const hits =
            take_hits(d3_cu_sf_int(ray, {0.0, 1.5 * length}, surface_under(face), m_places[i], QEBresabs));
        for (curve_surf_int const& hit : hits) {
            if (hit.param >= nearest + (is_hit ? film : 0.0)) continue;
            if (!polygons) polygons = polygons_of(face);
            int const side = detail::side_of(*polygons, hit.point, hit.uv);
            if (side == point_outside) continue;
            point_containment const here = side == point_boundary ? point_unknown : side_left(face, hit, ray.direction);
            bool const is_beside = is_hit && std::abs(hit.param - nearest) < film;
            answer = !is_beside || here == answer ? here : point_unknown;
            nearest = std::min(nearest, hit.param);
            is_hit = true;
        }
    };
    std::vector<std::pair<double, std::size_t>> ahead;
    m_places.visit([&](QEBbox const& box) { return entry_into(box, from, way).has_value(); },
                   [&](std::size_t i) { ahead.emplace_back(*entry_into(m_places[i], from, way), i); });
    std::sort(ahead.begin(), ahead.end());
    for (auto const& [entry, i] : ahead) {
        if (entry * length > nearest + film) break; // the rest lies behind the nearest hit
        meet(i);
    }
    return answer;
}

point_containment enclosure::side_of(QEBposition const& point) const {
    if (on_face(point)) return point_boundary;
    point_containment side = point_unknown;
    for (int attempt = 0; attempt < attempts && side == point_unknown; ++attempt)
        side = side_along_ray(point, m_faces[attempt % m_faces.size()], attempt);
    if (side == point_unknown) fail();
    return side;
}

point_containment enclosure::side_of(std::vector<FACE*> const& others) const {
    ENTITY_LIST corners;
    int asked = 0;
    for (FACE* const face : others)
        for (get_vertices(face, corners); asked < corners.count(); ++asked)
            if (auto const side = side_of(static_cast<VERTEX*>(corners[asked])->geometry()->coords());
                side != point_boundary)
                return side;
    for (FACE* const face : others) { // whole balls and rings have no corners
        surface const* const surf = surface_of(face);
        if (!surf) continue;
        QEBpar_pos uv = surf->param_range().mid();
        if (face->loop() && !interior_point(polygons_of(face), *surf, uv, 0)) continue;
        if (auto const side = side_of(surf->eval_position(uv)); side != point_boundary) return side;
    }
    return point_boundary;
}

} // namespace detail

outcome api_point_in_body(QEBposition const& point, BODY* body, point_containment& answer, int use_box,
                          TolmOptions const*) {
    return api_call("api_point_in_body", [&] {
        if (auto const forced = forced_answer("api_point_in_body"); forced && !forced->empty()) {
            answer = point_containment(forced->front());
            return;
        }
        detail::need(body);

        QEBposition const here = body->transform() ? point * body->transform()->value().inverse() : point;
        std::vector<FACE*> faces;
        bool closed = true;
        for (LUMP* lump : detail::chain(body->lump()))
            for (SHELL* shell : detail::chain(lump->shell())) {
                closed &= !shell->face() || shell->is_closed();
                for (FACE* face : detail::chain(shell->face()))
                    if (detail::surface_of(face)) faces.push_back(face);
            }
        if (!closed || faces.empty() || (use_box && !(get_body_box(body) >> here))) {
            answer = point_outside;
            return;
        }
        answer = detail::enclosure(std::move(faces)).side_of(here);
    });
}
