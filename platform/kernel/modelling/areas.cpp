// Areas of faces and of what consists of them, and the volumes that faces enclose.

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>
#include <unordered_map>

#include "platform/kernel/bspline/sampling.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/geometry/limits.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/settled_sum.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/modelling/volumes.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using detail::settled;

double constexpr infinite = std::numeric_limits<double>::infinity();
double constexpr roughest = 1e-3; // callers who ask for less get this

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

// Where the breaks of one direction of a surface lie, up to an order; `ask(count, order)` names them.
template <class Ask>
std::vector<double> breaks(int highest, Ask const& ask) {
    std::vector<double> places;
    for (int order = 1; order <= highest; ++order) {
        int count = 0;
        double const* const found = ask(count, order);
        places.insert(places.end(), found, found + count);
    }
    std::sort(places.begin(), places.end());
    return places;
}

// The edges of a plane face bound it in space.
class outline {
public:
    outline(QEBposition const& origin, QEBvector const& normal) : m_origin(origin), m_normal(normal) {}

    void add(EDGE const* edge, int times) {
        curve const* shape = detail::shape_of(edge);
        if (!shape) return;
        QEBinterval const range = detail::curve_range(edge);
        double const weight = (edge->sense() ? -0.5 : 0.5) * times;
        if (is_straight(shape)) {
            QEBvector const from = shape->eval_position(range.low()) - m_origin,
                            to = shape->eval_position(range.high()) - m_origin;
            m_straight += weight * dot(from * to, m_normal);
            return;
        }
        // A formula is smooth, but the next may bend another way however smoothly they join.
        std::vector<double> const stops = detail::stations(*shape, range.low(), range.high(), 1);
        for (std::size_t i = 1; i < stops.size(); ++i) m_pieces.push_back({shape, stops[i - 1], stops[i], weight});
    }

    settled area(double accuracy) const {
        auto const swept = [&](piece const& each) {
            return each.weight * integral(each.from, each.to, 1, [&](double t) {
                       QEBposition p;
                       QEBvector d;
                       each.shape->eval(t, p, d);
                       return dot((p - m_origin) * d, m_normal);
                   });
        };
        auto const halve = [](piece const& each) {
            double const middle = 0.5 * (each.from + each.to);
            return std::array{piece{each.shape, each.from, middle, each.weight},
                              piece{each.shape, middle, each.to, each.weight}};
        };
        return detail::settle(m_pieces, m_straight, accuracy, 0.0, swept, halve);
    }

private:
    struct piece {
        curve const* shape;
        double from, to, weight;
    };
    QEBposition const m_origin;
    QEBvector const m_normal;
    std::vector<piece> m_pieces;
    double m_straight = 0.0;
};

// An edge that is run both ways bounds nothing, and adding and subtracting it again would leave a rounding error where
// callers ask for exactly nothing.
settled plane_area(FACE* face, surface const& surf, double accuracy) {
    ENTITY_LIST edges;
    std::vector<int> runs;
    for (LOOP* loop : detail::on_chain(face->loop()))
        for (COEDGE* coedge : detail::on_ring(loop)) {
            if (!coedge->edge()) continue;
            std::size_t const at = edges.add(coedge->edge());
            runs.resize(edges.count());
            runs[at] += coedge->sense() ? -1 : 1;
        }
    if (runs.empty()) return {face->loop() ? 0.0 : infinite, 0.0};

    auto const edge = [&](std::size_t i) { return static_cast<EDGE*>(edges[int(i)]); };
    outline bounds(edge(0)->position_at(edge(0)->start_param()), surf.unit_normal(QEBpar_pos{}));
    for (std::size_t i = 0; i < runs.size(); ++i)
        if (runs[i]) bounds.add(edge(i), runs[i]);
    settled area = bounds.area(accuracy);
    if (face->sense()) area.sum = -area.sum;
    return area;
}

// The integral of a density over a curved face, as one contour integral round all of its loops.
//
// With F(u, v) the integral of the density from a fixed u to this one, the whole is the integral of F dv. Where loops
// turn in u, the two change places. Any u will do for a loop that comes back to where it started; one beside it keeps
// the way short. Loops that turn have one in common.
template <class Density>
class contour {
public:
    contour(std::vector<ps_polygon> const& polygons, surface const& surf, Density const& density, double accuracy)
        : m_surface(surf), m_density(density), m_range(surf.param_range()), m_reach(m_range),
          m_periods(detail::periods_of(surf)), m_is_rough(accuracy >= roughest) {
        int turns = 0;
        for (ps_polygon const& polygon : polygons) {
            m_reach = m_reach | polygon.box();
            m_swapped |= polygon.turns_u() && !polygon.turns_v();
            turns += polygon.turns_u() + polygon.turns_v();
        }
        m_ends = is_spline(&surf) && m_reach.u_range().is_finite() && m_reach.v_range().is_finite();
        m_across = direction(!m_swapped);
        m_along = direction(m_swapped);
        // To look into every span of a large surface at each place of the way would cost too much. Along the way,
        // whoever wants to know exactly gets pieces of four spans: each is halved at least once.
        double constexpr affordable = 16.0;
        m_across.spans = std::min(m_across.spans, affordable);
        m_along.spans = std::max(std::min(m_along.spans, affordable), m_is_rough ? 1.0 : m_along.spans / 4.0);
        double const shared = turns ? end_of_surface(polygons, turns) : m_across.range.low();
        m_endless = shared == infinite;
        if (m_endless) return;
        for (ps_polygon const& polygon : polygons) {
            bool const ring = polygon.turns_u() || polygon.turns_v();
            collect(polygon, ring ? shared : across(polygon.box().low()), ring ? nullptr : &polygon);
        }
        drop_scribes();
        close(polygons, shared);
        cut();
    }

    // The whole surface as well, for loops that only take something away from it.
    void add_surface() {
        m_endless |= !m_range.u_range().is_finite() || !m_range.v_range().is_finite();
        if (m_endless) return;
        QEBpar_pos const from{m_range.high().u, m_range.low().v}, to = m_range.high();
        m_arcs.push_back({from, {from.u, 0.5 * (from.v + to.v)}, to, nullptr, 0.0, 0.0, 1.0, -1, m_range.low().u});
        cut();
    }

    settled sum(double accuracy, double least) {
        if (m_endless) return {infinite, 0.0};
        settled last = settle(accuracy, least);
        for (m_fineness = 2; m_fineness <= 16; m_fineness *= 2) {
            settled next = settle(accuracy, least);
            next.error += std::abs(next.sum - last.sum);
            last = next;
            if (next.error <= std::max(accuracy * std::abs(next.sum), least)) break;
        }
        if (m_swapped) last.sum = -last.sum;
        return last;
    }

private:
    struct arc { // a step of a polygon, followed through its middle
        QEBpar_pos from, middle, to;
        EDGE* edge; // null between coedges
        double edge_from, edge_to;
        double sign;
        int track; // -1: straight
        double base;
        ps_polygon const* loop = nullptr; // null for one that turns
    };

    // One direction of the surface: its range, its creases in all copies that loops reach, and how many spans it has.
    struct direction_data {
        QEBinterval range;
        double period = 0.0;
        std::vector<double> creases;
        double spans = 1.0;
    };

    direction_data direction(bool of_u) const {
        auto const ask = [&](int& count, int order) {
            return of_u ? m_surface.discontinuities_u(count, order) : m_surface.discontinuities_v(count, order);
        };
        direction_data made;
        made.range = of_u ? m_range.u_range() : m_range.v_range();
        made.period = of_u ? m_periods.du : m_periods.dv;
        if (!is_spline(&m_surface)) return made;
        made.spans = std::max(1.0 + breaks(3, ask).size(), waves(of_u));
        std::vector<double> kinks = breaks(1, ask);
        if (kinks.size() > 16) return made;                       // no creases but the grain of the surface
        if (made.period > 0.0) kinks.push_back(made.range.low()); // it may close at an angle
        for (double const copy : {-1.0, 0.0, 1.0, 2.0})
            if (copy == 0.0 || made.period > 0.0)
                for (double const kink : kinks) made.creases.push_back(kink + copy * made.period);
        std::sort(made.creases.begin(), made.creases.end());
        return made;
    }

    // Each span of a B-spline may bend another way, however smoothly they join. That makes some thousandths at the
    // most, and to look into each costs many times as much.
    double waves(bool of_u) const {
        if (m_is_rough) return 1.0;
        spline const& shape = static_cast<spline const&>(m_surface);
        if (!shape.def().exact() || !shape.sur()) return 1.0;
        detail::knot_line const& line = of_u ? shape.sur()->get_sur()->u : shape.sur()->get_sur()->v;
        return line.degree > 1 ? double(line.runs.size()) - 1.0 : 1.0;
    }

    double across(QEBpar_pos const& uv) const { return m_swapped ? uv.v : uv.u; }
    double along(QEBpar_pos const& uv) const { return m_swapped ? uv.u : uv.v; }

    // The loops leave one end of the surface in the face, and the integral begins there.
    double end_of_surface(std::vector<ps_polygon> const& polygons, int turns) const {
        ps_polygon const* ring = &polygons.front();
        for (ps_polygon const& polygon : polygons)
            if (int const own = polygon.turns_u() + polygon.turns_v(); own != 0 && (own > 0) == (turns > 0))
                ring = &polygon;
        QEBinterval const& range = m_across.range;
        bool const high = detail::material_end(*ring) > 0;
        bool const ends = range.type() == QEBinterval::bounded ||
                          range.type() == (high ? QEBinterval::high_only : QEBinterval::low_only);
        return !ends ? infinite : high ? range.high() : range.low();
    }

    void collect(ps_polygon const& polygon, double base, ps_polygon const* loop) {
        auto const& corners = polygon.corners();
        for (std::size_t i = 0; i < corners.size(); ++i) {
            ps_polygon::corner const a = corners[i], b = polygon.after(i);
            bool const joint = !polygon.on_coedge(i);
            arc next{a.uv,
                     middle_of(a.uv, b.uv),
                     b.uv,
                     joint ? nullptr : a.coedge->edge(),
                     a.edge_param,
                     b.edge_param,
                     double(polygon.left()),
                     -1,
                     base,
                     loop};
            if (!joint && polygon.is_curved(i)) {
                if (m_tracks.empty() || m_tracks.back().coedge() != a.coedge)
                    m_tracks.emplace_back(a.coedge, m_surface);
                next.track = static_cast<int>(m_tracks.size()) - 1;
                next.middle = place(next, 0.5, next.middle);
            }
            m_arcs.push_back(next);
        }
    }

    // Loops that turn both ways end at another u than they began with, so the way from one to the next counts.
    void close(std::vector<ps_polygon> const& polygons, double base) {
        std::vector<ps_polygon const*> leaning;
        for (ps_polygon const& polygon : polygons)
            if (polygon.turns_u() && polygon.turns_v()) leaning.push_back(&polygon);
        for (std::size_t i = 0; i < leaning.size(); ++i) {
            ps_polygon const& next = *leaning[(i + 1) % leaning.size()];
            QEBpar_pos const from = leaning[i]->after(leaning[i]->corners().size() - 1).uv;
            QEBpar_pos const to = next.corners().front().uv;
            m_arcs.push_back({from, middle_of(from, to), to, nullptr, 0.0, 0.0, double(next.left()), -1, base});
        }
    }

    // An edge that a loop runs both ways at the same place bounds nothing (a seam's sides are a period apart).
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
                return back.loop == each.loop && back.edge_from == each.edge_to && back.edge_to == each.edge_from &&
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

    // Drops what runs square to the way, and cuts straight arcs where they cross creases and spans. Curved ones come in
    // short steps, and halving finds their creases.
    void cut() {
        std::vector<arc> pieces;
        for (arc const& each : m_arcs) {
            double const from = along(each.from), to = along(each.to);
            if (from == to && along(each.middle) == from) continue;
            if (each.track >= 0) {
                pieces.push_back(each);
                continue;
            }
            double last = 0.0;
            auto const up_to = [&](double share) {
                arc piece = each;
                piece.from = place(each, last), piece.to = share == 1.0 ? each.to : place(each, share);
                piece.middle = middle_of(piece.from, piece.to);
                pieces.push_back(piece);
                last = share;
            };
            stretches(m_along, from, to, [&](double a, double b) {
                int const parts = spans_in(m_along, a, b);
                for (int i = 1; i <= parts; ++i)
                    up_to(b == to && i == parts ? 1.0 : (a + (b - a) * i / parts - from) / (to - from));
            });
        }
        m_arcs = std::move(pieces);
    }

    // The ways from crease to crease, in order.
    template <class Use>
    static void stretches(direction_data const& over, double from, double to, Use const& use) {
        double const low = std::min(from, to), high = std::max(from, to), hair = 1e-12 * (high - low);
        auto first = std::upper_bound(over.creases.begin(), over.creases.end(), low + hair);
        auto last = std::lower_bound(first, over.creases.end(), high - hair);
        double at = from;
        while (first != last) {
            double const next = from < to ? *first++ : *--last;
            use(at, next);
            at = next;
        }
        use(at, to);
    }

    static int spans_in(direction_data const& over, double from, double to) {
        if (over.spans == 1.0) return 1;
        double const share = std::abs(to - from) / over.range.length();
        return std::max(1, static_cast<int>(std::ceil(share * over.spans - 1e-6)));
    }

    static QEBpar_pos middle_of(QEBpar_pos const& a, QEBpar_pos const& b) {
        return {0.5 * (a.u + b.u), 0.5 * (a.v + b.v)};
    }

    QEBpar_pos place(arc const& on, double share) const {
        return {on.from.u + share * (on.to.u - on.from.u), on.from.v + share * (on.to.v - on.from.v)};
    }
    QEBpar_pos place(arc const& on, double share, QEBpar_pos const& near) const {
        detail::coedge_track const& track = m_tracks[on.track];
        return track.at(track.edge_param(on.edge_from + share * (on.edge_to - on.edge_from)), near);
    }

    std::array<arc, 2> halve(arc const& each) const {
        arc first = each, second = each;
        first.to = second.from = each.middle;
        first.edge_to = second.edge_from = 0.5 * (each.edge_from + each.edge_to);
        for (arc* half : {&first, &second}) {
            half->middle = middle_of(half->from, half->to);
            if (each.track >= 0) half->middle = place(*half, 0.5, half->middle);
        }
        return {first, second};
    }

    settled settle(double accuracy, double least) const {
        return detail::settle(
            m_arcs, 0.0, accuracy, least, [&](arc const& each) { return under(each); },
            [&](arc const& each) { return halve(each); });
    }

    double under(arc const& each) const {
        double const from = along(each.from), middle = along(each.middle), to = along(each.to);
        return each.sign * integral(0.0, 1.0, turns_in(each), [&](double t) {
                   double const a = (1.0 - t) * (1.0 - 2.0 * t), b = 4.0 * t * (1.0 - t), c = t * (2.0 * t - 1.0);
                   QEBpar_pos const uv{a * each.from.u + b * each.middle.u + c * each.to.u,
                                       a * each.from.v + b * each.middle.v + c * each.to.v};
                   double const speed = (4.0 * t - 3.0) * from + (4.0 - 8.0 * t) * middle + (4.0 * t - 1.0) * to;
                   return speed == 0.0 ? 0.0 : up_to(uv, each.base) * speed;
               });
    }

    // Right beside a pole an edge may go half round it between any two places. However often such an arc is halved, one
    // half is as the whole was, so the rule has to be exact enough for the turn itself.
    int turns_in(arc const& each) const {
        double const whole = m_along.period > 0.0        ? m_along.period
                             : m_along.range.is_finite() ? m_along.range.length()
                                                         : 0.0;
        if (each.track < 0 || whole == 0.0) return 1;
        return static_cast<int>(std::clamp(16.0 * std::abs(along(each.to) - along(each.from)) / whole, 1.0, 64.0));
    }

    double up_to(QEBpar_pos const& uv, double base) const {
        double const to = across(uv);
        if (to == base) return 0.0;
        double sum = 0.0;
        stretches(m_across, base, to, [&](double a, double b) {
            sum += integral(a, b, m_fineness * spans_in(m_across, a, b), [&](double x) {
                return density_at(m_swapped ? QEBpar_pos{uv.u, x} : QEBpar_pos{x, uv.v});
            });
        });
        return sum;
    }

    // Loops go on across a seam. A surface that closes without being periodic has nothing there: the place lies at its
    // other end. Where a loop turns sharply, an arc's parabola swings out beyond the surface and all loops, and a
    // B-spline may be miles away there.
    double density_at(QEBpar_pos const& uv) const {
        QEBposition p;
        QEBvector d[2];
        m_surface.eval({home(uv.u, m_range.u_range(), m_periods.du, m_reach.u_range()),
                        home(uv.v, m_range.v_range(), m_periods.dv, m_reach.v_range())},
                       p, d);
        return m_density(p, d[0] * d[1]);
    }
    double home(double at, QEBinterval const& range, double period, QEBinterval const& reach) const {
        return m_ends && period == 0.0 ? std::clamp(at, reach.low(), reach.high())
                                       : detail::home_copy(at, range, period);
    }

    surface const& m_surface;
    Density const& m_density;
    QEBpar_box m_range, m_reach; // of the surface alone, and with all loops
    QEBpar_vec m_periods;
    bool m_is_rough;
    direction_data m_across, m_along;
    std::vector<detail::coedge_track> m_tracks;
    std::vector<arc> m_arcs;
    bool m_swapped = false;
    bool m_endless = false;
    bool m_ends = false; // a B-spline with borders
    int m_fineness = 1;
};

template <class Density>
settled over_curved_face(FACE* face, surface const& surf, double accuracy, double least, Density const& density) {
    std::vector<ps_polygon> const polygons = detail::polygons_of(face);
    contour<Density> round(polygons, surf, density, accuracy);
    auto const hole = [](ps_polygon const& polygon) { return polygon.get_type() == 2; };
    bool const only_holes = std::all_of(polygons.begin(), polygons.end(), hole);
    if (polygons.empty() || (only_holes && detail::is_whole(surf))) round.add_surface();
    return round.sum(accuracy, least);
}

settled area_of(FACE* face, double accuracy) {
    surface const* surf = detail::surface_of(face);
    if (!surf) return {0.0, 0.0};
    if (is_plane(surf)) return plane_area(face, *surf, accuracy);
    return over_curved_face(face, *surf, accuracy, 0.0,
                            [](QEBposition const&, QEBvector const& normal) { return normal.len(); });
}

// The volume of the cone from a point to a face, positive when the face looks away from there.
settled cone_to(FACE* face, QEBposition const& apex, double accuracy) {
    settled const area = area_of(face, accuracy);
    surface const* surf = detail::surface_of(face);
    if (!surf || area.sum == infinite) return area;
    if (is_plane(surf)) {
        QEBvector const normal = surf->unit_normal(QEBpar_pos{});
        double const height = dot(surf->eval_position({}) - apex, normal) / (face->sense() ? -3.0 : 3.0);
        return {height * area.sum, std::abs(height) * area.error};
    }
    // The cones of a face may cancel out, so their size is that of one with its point as far away.
    QEBpar_box range;
    QEBposition const there = surf->eval_position(sg_get_face_par_box(face, range) ? range.mid() : QEBpar_pos{});
    double const least =
        accuracy * std::abs(area.sum) * (there.distance_to_point(apex) + std::sqrt(std::abs(area.sum)));
    double const side = detail::material_side(face) / 3.0;
    return over_curved_face(face, *surf, accuracy, least / 3.0, [&](QEBposition const& p, QEBvector const& normal) {
        return side * dot(p - apex, normal);
    });
}

std::vector<FACE*> faces_of(ENTITY* entity) {
    ENTITY_LIST faces;
    if (is_BODY(entity) || is_LUMP(entity) || is_SHELL(entity) || is_FACE(entity)) get_faces(entity, faces);
    std::vector<FACE*> found;
    for (ENTITY* face : faces) found.push_back(static_cast<FACE*>(face));
    return found;
}

template <class Measure>
settled over_faces(std::vector<FACE*> const& faces, double accuracy, Measure const& measure) {
    settled all{0.0, 0.0};
    for (FACE* face : faces) {
        settled const own = measure(face, std::clamp(accuracy, 1e-9, roughest));
        all.sum += own.sum;
        all.error += own.error;
    }
    return all;
}

double area_of(ENTITY* entity, double accuracy, double& achieved) {
    settled const area =
        over_faces(faces_of(entity), accuracy, [](FACE* face, double wanted) { return area_of(face, wanted); });
    achieved = area.error == 0.0 ? 0.0 : std::min(1.0, area.error / std::abs(area.sum));
    return area.sum;
}

} // namespace

namespace detail {

double enclosed_volume(std::vector<FACE*> const& faces, double accuracy) {
    // A point near the faces keeps their cones small: far away they would be large numbers with a small difference.
    QEBposition near;
    for (FACE* face : faces) {
        ENTITY_LIST vertices;
        get_vertices(face, vertices);
        if (vertices.count() == 0) continue;
        if (APOINT const* point = static_cast<VERTEX*>(vertices[0])->geometry()) near = point->coords();
        break;
    }
    return over_faces(faces, accuracy, [&](FACE* face, double wanted) { return cone_to(face, near, wanted); }).sum;
}

double enclosed_volume(BODY* body, double accuracy) { return enclosed_volume(faces_of(body), accuracy); }

} // namespace detail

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
