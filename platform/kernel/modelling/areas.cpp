// Areas of faces and of what consists of them.

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>
#include <unordered_map>

#include "platform/kernel/entities/solid.h"
#include "platform/kernel/geometry/limits.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

double constexpr infinite = std::numeric_limits<double>::infinity();

// Five-point Gauss rule over `pieces` equal parts.
template <class Function>
double integral(double from, double to, int pieces, Function const& f) {
    static constexpr std::array<std::array<double, 2>, 5> rule{{{0.0, 0.5688888888888889},
                                                                {-0.5384693101056831, 0.4786286704993665},
                                                                {0.5384693101056831, 0.4786286704993665},
                                                                {-0.9061798459386640, 0.2369268850561891},
                                                                {0.9061798459386640, 0.2369268850561891}}};
    double const half = 0.5 * (to - from) / pieces;
    double sum = 0.0;
    for (int i = 0; i < pieces; ++i)
        for (auto const& [place, weight] : rule) sum += weight * f(from + half * (2 * i + 1 + place));
    return sum * half;
}

// Doubles the pieces until two answers agree. They may agree by luck, so they must do it ten times better than asked.
template <class Function>
double refined(double accuracy, double& achieved, Function const& f) {
    double last = f(1);
    for (int pieces = 2; pieces <= 64; pieces *= 2) {
        double const next = f(pieces);
        double const change = std::abs(next - last);
        achieved = change == 0.0 ? 0.0 : change / std::max(std::abs(next), 1e-300);
        last = next;
        if (achieved <= 0.1 * accuracy) break;
    }
    return last;
}

// Half the integral of (p - origin) x dp . normal along an edge, in its own direction.
double swept(EDGE const* edge, QEBposition const& origin, QEBvector const& normal, double accuracy) {
    curve const* shape = detail::shape_of(edge);
    if (!shape) return 0.0;
    QEBinterval const range = detail::curve_range(edge);
    double const sense = edge->sense() ? -0.5 : 0.5;
    if (is_straight(shape)) {
        QEBvector const from = shape->eval_position(range.low()) - origin,
                        to = shape->eval_position(range.high()) - origin;
        return sense * dot(from * to, normal);
    }
    double achieved = 0.0;
    return sense * refined(accuracy, achieved, [&](int pieces) {
               return integral(range.low(), range.high(), 4 * pieces, [&](double t) {
                   QEBposition p;
                   QEBvector d;
                   shape->eval(t, p, d);
                   return dot((p - origin) * d, normal);
               });
           });
}

// The edges of a plane face bound it in space. An edge that is run both ways bounds nothing, and adding and
// subtracting it again would leave a rounding error where callers ask for exactly nothing.
double plane_area(FACE* face, surface const& surf, double accuracy) {
    std::unordered_map<EDGE*, int> runs;
    std::vector<EDGE*> edges;
    for (LOOP* loop : detail::chain(face->loop()))
        for (COEDGE* coedge : detail::ring(loop)) {
            if (!coedge->edge()) continue;
            if (runs.find(coedge->edge()) == runs.end()) edges.push_back(coedge->edge());
            runs[coedge->edge()] += coedge->sense() ? -1 : 1;
        }
    if (edges.empty()) return face->loop() ? 0.0 : infinite;

    QEBposition const origin = edges.front()->position_at(edges.front()->start_param());
    QEBunit_vector const normal = surf.unit_normal(QEBpar_pos{});
    double area = 0.0;
    for (EDGE* edge : edges)
        if (int const times = runs[edge]) area += times * swept(edge, origin, normal, accuracy);
    return face->sense() ? -area : area;
}

// The area of a curved face as one contour integral round all of its loops.
//
// With F(u, v) the integral of |Su x Sv| from a fixed u to this one, the area is the integral of F dv. Where loops
// turn in u, the two change places.
class contour {
public:
    contour(std::vector<ps_polygon> const& polygons, surface const& surf)
        : m_surface(surf), m_range(surf.param_range()), m_periods(detail::periods_of(surf)) {
        int turns = 0;
        for (ps_polygon const& polygon : polygons) {
            m_swapped |= polygon.turns_u() && !polygon.turns_v();
            turns += polygon.turns_u() + polygon.turns_v();
            collect(polygon);
        }
        drop_scribes();
        close(polygons);
        if (turns) {
            // The loops leave one end of the surface in the face, and the integral begins there.
            ps_polygon const* ring = &polygons.front();
            for (ps_polygon const& polygon : polygons)
                if ((polygon.turns_u() + polygon.turns_v()) * turns > 0) ring = &polygon;
            QEBinterval const range = m_swapped ? m_range.v_range() : m_range.u_range();
            bool const high = detail::material_end(*ring) > 0;
            bool const ends = range.type() == QEBinterval::bounded ||
                              range.type() == (high ? QEBinterval::high_only : QEBinterval::low_only);
            m_from = !ends ? infinite : high ? range.high() : range.low();
        } else {
            QEBpar_box box;
            for (ps_polygon const& polygon : polygons) box |= polygon.box();
            m_from = m_swapped ? box.low().v : box.low().u;
        }
    }

    double area(double accuracy, double& achieved) const {
        if (m_from == infinite) return infinite;
        return refined(accuracy, achieved, [&](int pieces) {
            double sum = 0.0;
            for (arc const& each : m_arcs) sum += along(each, pieces);
            return m_swapped ? -sum : sum;
        });
    }

private:
    struct arc { // a step of a polygon, followed through its middle
        QEBpar_pos from, middle, to;
        EDGE* edge; // null between coedges
        double edge_from, edge_to;
        double sign;
        bool straight;
    };

    void collect(ps_polygon const& polygon) {
        auto const& corners = polygon.corners();
        std::optional<detail::coedge_track> track;
        for (std::size_t i = 0; i < corners.size(); ++i) {
            ps_polygon::corner const a = corners[i], b = polygon.after(i);
            bool const joint = !polygon.on_coedge(i);
            bool const single = joint || !polygon.is_curved(i);
            arc next{a.uv,
                     {0.5 * (a.uv.u + b.uv.u), 0.5 * (a.uv.v + b.uv.v)},
                     b.uv,
                     joint ? nullptr : a.coedge->edge(),
                     a.edge_param,
                     b.edge_param,
                     double(polygon.left()),
                     single};
            if (!single) {
                if (!track || track->coedge() != a.coedge) track.emplace(a.coedge, m_surface);
                next.middle = track->at(track->edge_param(0.5 * (a.edge_param + b.edge_param)), next.middle);
            }
            m_arcs.push_back(next);
        }
    }

    // Loops that turn both ways end at another u than they began with, so the way from one to the next counts.
    void close(std::vector<ps_polygon> const& polygons) {
        std::vector<ps_polygon const*> leaning;
        for (ps_polygon const& polygon : polygons)
            if (polygon.turns_u() && polygon.turns_v()) leaning.push_back(&polygon);
        for (std::size_t i = 0; i < leaning.size(); ++i) {
            ps_polygon const& next = *leaning[(i + 1) % leaning.size()];
            QEBpar_pos const from = leaning[i]->after(leaning[i]->corners().size() - 1).uv;
            QEBpar_pos const to = next.corners().front().uv;
            QEBpar_pos const middle{0.5 * (from.u + to.u), 0.5 * (from.v + to.v)};
            m_arcs.push_back({from, middle, to, nullptr, 0.0, 0.0, double(next.left()), true});
        }
    }

    // An edge that the loops run both ways at the same place bounds nothing (a seam's sides are a period apart).
    void drop_scribes() {
        std::unordered_multimap<EDGE*, std::size_t> open;
        std::vector<bool> gone(m_arcs.size());
        for (std::size_t i = 0; i < m_arcs.size(); ++i) {
            arc const& each = m_arcs[i];
            if (!each.edge) continue;
            auto const [first, last] = open.equal_range(each.edge);
            auto const other = std::find_if(first, last, [&](auto const& entry) {
                arc const& back = m_arcs[entry.second];
                double const size = 1e-6 * (1.0 + (each.to - each.from).len());
                return back.edge_from == each.edge_to && back.edge_to == each.edge_from &&
                       (back.from - each.to).len() < size && (back.to - each.from).len() < size;
            });
            if (other == last) {
                open.emplace(each.edge, i);
                continue;
            }
            gone[i] = gone[other->second] = true;
            open.erase(other);
        }
        std::size_t kept = 0;
        for (std::size_t i = 0; i < m_arcs.size(); ++i)
            if (!gone[i]) m_arcs[kept++] = m_arcs[i];
        m_arcs.resize(kept);
    }

    double across(QEBpar_pos const& uv, int pieces) const {
        double const to = m_swapped ? uv.v : uv.u;
        if (to == m_from) return 0.0;
        return integral(m_from, to, pieces, [&](double x) {
            return stretch_at(m_swapped ? QEBpar_pos{uv.u, x} : QEBpar_pos{x, uv.v});
        });
    }

    // Loops go on across a seam. A surface that closes without being periodic has nothing there: the place lies at its
    // other end.
    double stretch_at(QEBpar_pos const& uv) const {
        QEBposition p;
        QEBvector d[2];
        m_surface.eval({detail::home_copy(uv.u, m_range.u_range(), m_periods.du),
                        detail::home_copy(uv.v, m_range.v_range(), m_periods.dv)},
                       p, d);
        return (d[0] * d[1]).len();
    }

    double along(arc const& each, int pieces) const {
        auto const along_line = [&](QEBpar_pos const& uv) { return m_swapped ? uv.u : uv.v; };
        double const from = along_line(each.from), middle = along_line(each.middle), to = along_line(each.to);
        if (from == to && middle == from) return 0.0;
        int const parts = each.straight ? pieces : std::max(1, pieces / 16);
        return each.sign * integral(0.0, 1.0, parts, [&](double t) {
                   double const a = (1.0 - t) * (1.0 - 2.0 * t), b = 4.0 * t * (1.0 - t), c = t * (2.0 * t - 1.0);
                   QEBpar_pos const uv{a * each.from.u + b * each.middle.u + c * each.to.u,
                                       a * each.from.v + b * each.middle.v + c * each.to.v};
                   double const speed = (4.0 * t - 3.0) * from + (4.0 - 8.0 * t) * middle + (4.0 * t - 1.0) * to;
                   return speed == 0.0 ? 0.0 : across(uv, pieces) * speed;
               });
    }

    surface const& m_surface;
    QEBpar_box m_range;
    QEBpar_vec m_periods;
    std::vector<arc> m_arcs;
    bool m_swapped = false;
    double m_from = 0.0;
};

double surface_area(surface const& surf, double accuracy, double& achieved) {
    QEBpar_box const range = surf.param_range();
    if (!range.u_range().is_finite() || !range.v_range().is_finite()) return infinite;
    return refined(accuracy, achieved, [&](int pieces) {
        return integral(range.low().v, range.high().v, pieces, [&](double v) {
            return integral(range.low().u, range.high().u, pieces, [&](double u) {
                QEBposition p;
                QEBvector d[2];
                surf.eval({u, v}, p, d);
                return (d[0] * d[1]).len();
            });
        });
    });
}

double face_area(FACE* face, double accuracy, double& achieved) {
    surface const* surf = detail::surface_of(face);
    if (!surf) return 0.0;
    if (is_plane(surf)) return plane_area(face, *surf, accuracy);
    std::vector<ps_polygon> const polygons = detail::polygons_of(face);
    if (polygons.empty()) return surface_area(*surf, accuracy, achieved);

    double area = contour(polygons, *surf).area(accuracy, achieved);
    auto const hole = [](ps_polygon const& polygon) { return polygon.get_type() == 2; };
    if (std::all_of(polygons.begin(), polygons.end(), hole) && detail::is_whole(*surf))
        area += surface_area(*surf, accuracy, achieved);
    return area;
}

double area_of(ENTITY* entity, double accuracy, double& achieved) {
    double const wanted = std::clamp(accuracy, 1e-9, 1e-3);
    achieved = 0.0;
    ENTITY_LIST faces;
    if (is_BODY(entity) || is_LUMP(entity) || is_SHELL(entity) || is_FACE(entity)) get_faces(entity, faces);
    double sum = 0.0;
    for (ENTITY* face : faces) {
        double own = 0.0;
        sum += face_area(static_cast<FACE*>(face), wanted, own);
        achieved = std::max(achieved, own);
    }
    return sum;
}

} // namespace

area_property ent_area_prop(ENTITY* entity, double accuracy, double& achieved, int) {
    TOLMExceptionCheck("ent_area_prop");
    if (auto const forced = forced_answer("ent_area_prop"); forced && !forced->empty())
        return area_property(forced->front());
    return area_property(entity ? area_of(entity, accuracy, achieved) : 0.0);
}

outcome api_ent_area(ENTITY* entity, double accuracy, double& area, double& achieved, TolmOptions const*) {
    return api_call("api_ent_area", [&] {
        if (auto const forced = forced_answer("api_ent_area"); forced && !forced->empty()) {
            area = forced->front();
            return;
        }
        detail::need(entity);
        double reached = 0.0;
        double const found = area_of(entity, accuracy, reached);
        area = found;
        achieved = reached;
    });
}
