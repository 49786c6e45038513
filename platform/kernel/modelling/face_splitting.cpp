// Faces cut along parameter lines of their surfaces.

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>

#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/crossings.h"
#include "platform/kernel/modelling/geometry_exchange.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using detail::line_end;
using detail::line_piece;

surface const& ground_of(FACE const* face) {
    surface const* surf = detail::surface_of(face);
    detail::need(surf);
    return *surf;
}

// A parameter line of a surface: u or v is fixed on it, and its own parameter is the other one.
struct parameter_line {
    bool of_u;
    double value;
    std::unique_ptr<curve> shape; // null: there is none
    QEBpar_pos at(double t) const { return of_u ? QEBpar_pos{value, t} : QEBpar_pos{t, value}; }
};

// One cut: first the edges that the line meets get their vertices, then each piece of the line becomes an edge, last
// the loops that no longer bound one region get faces of their own.
class face_cut {
public:
    face_cut(FACE* face, parameter_line const& place) : m_face(face), m_place(place), m_line(*place.shape) {}

    std::vector<FACE*> make(double beside) {
        std::vector<line_piece> pieces = detail::inside_pieces(m_face, m_line, beside);
        if (pieces.empty()) return {};
        place_vertices(pieces);
        for (line_piece const& piece : pieces) insert(piece);
        for (VERTEX* vertex : m_met) widen(vertex);
        return divide();
    }

private:
    void place_vertices(std::vector<line_piece>& pieces) {
        // Each edge from its end backwards, since the given edge keeps its first part.
        std::vector<line_end*> hits;
        for (line_piece& piece : pieces)
            for (line_end* end : {&piece.from, &piece.to})
                if (end->coedge && !end->vertex) hits.push_back(end);
        std::stable_sort(hits.begin(), hits.end(),
                         [](line_end const* a, line_end const* b) { return a->edge_param > b->edge_param; });
        std::map<std::pair<EDGE*, double>, VERTEX*> made;
        for (line_end* end : hits) {
            EDGE* const edge = end->coedge->edge();
            VERTEX*& vertex = made[{edge, end->edge_param}];
            if (!vertex) {
                vertex = detail::vertex_for(edge, end->edge_param);
                sg_split_edge_at_vertex(edge, vertex, end->edge_param);
            }
            end->vertex = vertex;
        }
    }

    // An end without a coedge is a pole, or the start of a line that closes inside the face.
    VERTEX* vertex_at(line_end const& end) {
        if (end.vertex) return end.vertex;
        QEBposition const point = m_line.eval_position(end.param);
        for (VERTEX* vertex : m_free)
            if (vertex->geometry()->coords().distance_to_point(point) <= QEBresabs) return vertex;
        m_free.push_back(new VERTEX(new APOINT(point)));
        return m_free.back();
    }

    void insert(line_piece const& piece) {
        VERTEX* const start = vertex_at(piece.from);
        VERTEX* const end = vertex_at(piece.to);
        QEBinterval const range(piece.from.param, piece.to.param);
        COEDGE* const leaving = detail::corner_at(m_face, start, m_line.eval_position(range.interpolate(0.01)));
        COEDGE* const arriving = detail::corner_at(m_face, end, m_line.eval_position(range.interpolate(0.99)));

        // A closed edge in one corner becomes a loop of its own on its left.
        bool const turned = leaving && leaving == arriving && goes_on_left(leaving, range);
        EDGE* const edge = new EDGE(start, end, make_curve(m_line), turned, 9, turned ? -range : range);
        bool const joins_loops = leaving && arriving && leaving->loop() != arriving->loop();
        if (leaving && arriving)
            detail::add_edge(leaving, arriving, edge);
        else if (leaving || arriving)
            add_branch(leaving ? leaving : arriving, edge, leaving ? 0 : 1);
        else
            add_loops(edge);
        if (ground_of(m_face).parametric())
            for (COEDGE* coedge : detail::ring(edge)) lay_trace(coedge);
        if (joins_loops) connect_traces(edge->coedge());
        renew_point_edges(edge);
        for (VERTEX* vertex : {start, end})
            if (std::find(m_met.begin(), m_met.end(), vertex) == m_met.end()) m_met.push_back(vertex);
    }

    // Does the loop that the line touches in one corner lie on the line's left? Near the corner both may run alike.
    bool goes_on_left(COEDGE* corner, QEBinterval const& range) const {
        ps_polygon const polygon(corner->loop());
        QEBpar_pos const start = polygon.corners()[polygon.first_of(corner)].uv;
        QEBpar_vec ahead = ground_of(m_face).param(m_line.eval_position(range.interpolate(0.01))) - start;
        QEBpar_vec const turns = detail::whole_periods(ahead, polygon.periods());
        ahead = {ahead.du - turns.du, ahead.dv - turns.dv};
        double farthest = 0.0;
        for (ps_polygon::corner const& each : polygon.corners()) {
            QEBpar_vec const way = each.uv - start;
            double const aside = ahead.du * way.dv - ahead.dv * way.du;
            if (std::abs(aside) > std::abs(farthest)) farthest = aside;
        }
        return farthest * polygon.left() > 0.0;
    }

    // The trace of the line is known, up to the turn in which the neighbours have theirs. At a pole they have none in
    // common.
    void lay_trace(COEDGE* coedge) const {
        QEBinterval const range = detail::coedge_range(coedge);
        bool const against = coedge->sense() != coedge->edge()->sense();
        QEBpar_pos const from = m_place.at(against ? -range.low() : range.low());
        QEBpar_pos const to = m_place.at(against ? -range.high() : range.high());
        QEBpar_vec const periods = detail::periods_of(ground_of(m_face));
        QEBpar_vec turns;
        double nearest = HUGE_VAL;
        auto const join = [&](COEDGE* neighbour, bool at_end, QEBpar_pos const& own) {
            if (!neighbour || neighbour == coedge || !neighbour->geometry()) return;
            QEBinterval const its = detail::coedge_range(neighbour);
            QEBpar_vec const way =
                neighbour->geometry()->equation().eval_position(at_end ? its.high() : its.low()) - own;
            QEBpar_vec const whole = detail::whole_periods(way, periods);
            double const gap = QEBpar_vec{way.du - whole.du, way.dv - whole.dv}.len();
            if (gap >= nearest) return;
            nearest = gap;
            turns = whole;
        };
        join(coedge->previous(), true, from);
        join(coedge->next(), false, to);
        coedge->set_geometry(detail::straight_pcurve(ground_of(m_face), from + turns, to + turns, range));
    }

    // Each of two loops has its traces in a turn of its own. In the one that they have become, each goes on where the
    // one before it ends, beginning on the surface's own range.
    void connect_traces(COEDGE* first) const {
        surface const& surf = ground_of(m_face);
        QEBpar_vec const periods = detail::periods_of(surf);
        if (!first->geometry() || (periods.du == 0.0 && periods.dv == 0.0)) return;
        auto const poles = detail::singular_lines(surf);
        auto const turns_home = [](double at, QEBinterval const& range, double period) {
            bool const is_off = period > 0.0 && (at < range.low() - 1e-6 * period || at > range.high() + 1e-6 * period);
            return is_off ? -period * std::floor((at - range.low()) / period) : 0.0;
        };
        QEBpar_pos const middle = first->geometry()->equation().eval_position(detail::coedge_range(first).mid_pt());
        QEBpar_vec turns{turns_home(middle.u, surf.param_range_u(), periods.du),
                         turns_home(middle.v, surf.param_range_v(), periods.dv)};
        QEBpar_pos end;
        for (COEDGE* coedge : detail::ring(first)) {
            if (!coedge->geometry()) return;
            pcurve trace = coedge->geometry()->equation();
            QEBinterval const range = detail::coedge_range(coedge);
            // At a pole any way along it is as short.
            if (coedge != first && !detail::line_at(poles, end, coedge->start_position()))
                turns = detail::whole_periods(end - trace.eval_position(range.low()), periods);
            end = trace.eval_position(range.high()) + turns;
            if (turns.du == 0.0 && turns.dv == 0.0) continue;
            trace.set_offset({trace.offset().du + turns.du, trace.offset().dv + turns.dv});
            coedge->set_geometry(new PCURVE(trace));
        }
    }

    // A point edge at a pole runs past the material, which now ends at the new edge.
    void renew_point_edges(EDGE* edge) const {
        std::vector<COEDGE*> changed;
        for (VERTEX* vertex : {edge->start(), edge->end()})
            for (COEDGE* coedge : detail::around(vertex)) {
                if (!coedge->geometry() || !coedge->loop() || coedge->loop()->face() != m_face ||
                    !detail::is_point(coedge->edge()))
                    continue;
                coedge->set_geometry(nullptr);
                changed.push_back(coedge);
            }
        for (COEDGE* coedge : changed) sg_add_pcurves_to_entity(coedge);
    }

    // From a corner to a free end and back.
    static void add_branch(COEDGE* corner, EDGE* edge, int sense) {
        COEDGE* const out = new COEDGE;
        COEDGE* const back = new COEDGE;
        detail::join_edge(out, edge, sense);
        detail::join_edge(back, edge, 1 - sense);
        detail::link_before(corner, out);
        detail::link_after(out, back);
        for (VERTEX* vertex : {edge->start(), edge->end()}) detail::settle(vertex, {edge});
        detail::touch(edge);
    }

    // A closed edge bounds the face on both of its sides; one from pole to pole is a single loop, out and back.
    void add_loops(EDGE* edge) {
        std::vector<LOOP*> loops = detail::chain(m_face->loop());
        if (edge->start() == edge->end()) {
            loops.push_back(detail::make_loop({{edge, 0}}));
            loops.push_back(detail::make_loop({{edge, 1}}));
        } else {
            loops.push_back(detail::make_loop({{edge, 0}, {edge, 1}}));
        }
        detail::set_parts(m_face, loops);
        for (VERTEX* vertex : {edge->start(), edge->end()}) detail::settle(vertex, {edge});
        detail::touch(m_face);
    }

    // Where an edge lay beside the surface, the line ends beside its vertex. Once all pieces are in: the vertex may be
    // replaced, and several of them may end there.
    static void widen(VERTEX* vertex) {
        if (is_TVERTEX(vertex)) return update_vertex_tolerance(vertex);
        if (detail::vertex_gap(vertex) <= QEBresabs) return;
        TVERTEX* widened = nullptr;
        check_outcome(api_replace_vertex_with_tvertex(vertex, widened));
    }

    std::vector<FACE*> divide() {
        std::vector<std::vector<LOOP*>> const regions = detail::regions(detail::chain(m_face->loop()));
        std::vector<FACE*> made;
        FACE* last = m_face;
        if (regions.size() > 1) detail::set_parts(m_face, regions.front());
        for (std::size_t i = 1; i < regions.size(); ++i) {
            FACE* const face = new FACE(nullptr, last->next(), make_surface(ground_of(m_face)), m_face->sense());
            face->set_sides(m_face->sides());
            face->set_cont(m_face->cont());
            face->set_shell(m_face->shell());
            last->set_next(face);
            detail::set_parts(face, regions[i]);
            split_attrib(m_face, face);
            detail::touch(face);
            made.push_back(last = face);
        }
        detail::touch(m_face);
        return made;
    }

    FACE* m_face;
    parameter_line const& m_place;
    curve const& m_line;
    std::vector<VERTEX*> m_free;
    std::vector<VERTEX*> m_met; // by the pieces
};

QEBinterval range_of(surface const& surf, bool is_u) { return is_u ? surf.param_range_u() : surf.param_range_v(); }
double period_of(surface const& surf, bool is_u) { return is_u ? surf.param_period_u() : surf.param_period_v(); }

// A value of the surface's own range, when a period brings it there.
double homed(double value, QEBinterval const& range, double period) {
    if (period <= 0.0 || !range.is_finite()) return value;
    double const low = range.low();
    double const home = value - period * std::floor((value - low) / period + QEBresnor);
    return std::max(home, low);
}

std::vector<FACE*> split_along(FACE* face, bool is_u, double value, double beside = 0.0) {
    if (!std::isfinite(value)) detail::fail();
    surface const& surf = ground_of(face);
    double const at = homed(value, range_of(surf, is_u), period_of(surf, is_u));
    parameter_line const line{is_u, at, std::unique_ptr<curve>(is_u ? surf.v_param_line(at) : surf.u_param_line(at))};
    return line.shape ? face_cut(face, line).make(beside) : std::vector<FACE*>();
}

// Cuts the face and what it has become so far; new parts join the list.
void split_all(std::vector<FACE*>& parts, bool is_u, double value, double beside = 0.0) {
    for (std::size_t i = 0, count = parts.size(); i < count; ++i)
        for (FACE* made : split_along(parts[i], is_u, value, beside)) parts.push_back(made);
}

std::vector<double> breaks_of(surface const& surf, bool is_u, int order) {
    int count = 0;
    double const* const found = is_u ? surf.discontinuities_u(count, order) : surf.discontinuities_v(count, order);
    return {found, found + count};
}

// The length of a parameter's unit, where it is longest.
double speed_of(surface const& surf, QEBpar_box const& box, bool is_u) {
    double speed = 0.0;
    for (double const u : {0.0, 0.5, 1.0})
        for (double const v : {0.0, 0.5, 1.0}) {
            QEBposition point;
            QEBvector first[2];
            surf.eval({box.u_range().interpolate(u), box.v_range().interpolate(v)}, point, first);
            speed = std::max(speed, first[is_u ? 0 : 1].len());
        }
    return speed;
}

// How far behind a line, in parameters, a face may reach and still end there. A cut runs through the corners that it
// passes closely, and past the tips of narrow ones.
double slack_of(surface const& surf, QEBpar_box const& box, bool is_u) {
    double const length = (is_u ? box.u_range() : box.v_range()).length();
    return std::clamp(50.0 * QEBresabs / std::max(speed_of(surf, box, is_u), QEBresmch), 1e-9 * length, 1e-2 * length);
}

// Where the face does not reach, nobody need look for a cut; nor where it ends within this share of its length.
void keep_reached(std::vector<double>& values, FACE* face, bool is_u, double end = 1e-9) {
    QEBpar_box box;
    if (values.empty() || !sg_get_face_par_box(face, box)) return;
    QEBinterval const range = is_u ? box.u_range() : box.v_range();
    QEBpar_vec const periods = detail::periods_of(ground_of(face));
    double const period = is_u ? periods.du : periods.dv, rounding = end * range.length();
    if (detail::covers_turn(range, period)) return;
    std::erase_if(values, [&](double value) {
        if (period > 0.0) value += period * std::ceil((range.low() + rounding - value) / period);
        return value <= range.low() + rounding || value >= range.high() - rounding;
    });
}

// From the nearest break at or before the stretch to the nearest behind it. All of a periodic direction when that is a
// turn.
QEBinterval between(std::vector<double> const& breaks, QEBinterval const& stretch, double slack,
                    QEBinterval const& whole, double period) {
    // Over the seam of a surface that is only closed. Imported edges may run a little beside its border, too.
    double const beyond = std::max(whole.low() - stretch.low(), stretch.high() - whole.high());
    if (period == 0.0 && beyond > 1e-3 * whole.length()) return whole;
    double low = period > 0.0 ? -HUGE_VAL : whole.low(), high = period > 0.0 ? HUGE_VAL : whole.high();
    for (double const value : breaks) {
        double const turns_low = period > 0.0 ? std::floor((stretch.low() + slack - value) / period) : 0.0;
        double const turns_high = period > 0.0 ? std::ceil((stretch.high() - slack - value) / period) : 0.0;
        double const before = value + turns_low * period, behind = value + turns_high * period;
        if (before <= stretch.low() + slack) low = std::max(low, before);
        if (behind >= stretch.high() - slack) high = std::min(high, behind);
    }
    QEBinterval const found(low, high);
    return !std::isfinite(high - low) || detail::covers_turn(found, period) ? whole : found;
}

// What reached a little over a line lies beside the piece that ends there.
void tolerate_beside(FACE* face) {
    ENTITY_LIST edges;
    get_edges(face, edges);
    for (ENTITY* entity : edges) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (detail::edge_gap(edge) <= std::max(edge->tolerance(), QEBresabs)) continue;
        for (COEDGE* coedge : detail::ring(edge))
            if (coedge->loop() && coedge->loop()->face() == face) coedge->set_geometry(nullptr);
        TEDGE* tolerant = nullptr;
        check_outcome(api_replace_edge_with_tedge(edge, tolerant));
    }
}

// Leaves a part no more of its surface than the stretch between the breaks round it: many parts that all kept the whole
// would cost the square of their number, and each would still break.
void keep_own_stretch(FACE* face, int order) {
    surface const& whole = ground_of(face);
    QEBpar_box box;
    if (!sg_get_face_par_box(face, box)) return;
    bool reaches_over = false;
    auto const stretch = [&](bool is_u, QEBinterval const& all, double period) {
        QEBinterval const own = is_u ? box.u_range() : box.v_range();
        double const slack = slack_of(whole, box, is_u);
        QEBinterval const found = between(breaks_of(whole, is_u, order), own, slack, all, period);
        double const hair = 0.01 * slack;
        reaches_over |= found != all && (own.low() < found.low() - hair || own.high() > found.high() + hair);
        return found;
    };
    QEBinterval const all_u = whole.param_range_u(), all_v = whole.param_range_v();
    QEBinterval const u = stretch(true, all_u, whole.param_period_u()),
                      v = stretch(false, all_v, whole.param_period_v());
    std::unique_ptr<surface> const piece(whole.subset({u, v}));
    if (!piece) return;
    detail::keep_part(face, *piece);
    if (reaches_over) tolerate_beside(face);
}

// By halves, so that a face has few edges and little surface left when its turn comes. The parts are listed in order.
void split_at(FACE* face, bool is_u, int order, std::vector<double> values, std::vector<FACE*>& parts) {
    keep_reached(values, face, is_u);
    if (values.empty()) return parts.push_back(face);
    auto const middle = values.begin() + values.size() / 2;
    std::vector<FACE*> halves = split_along(face, is_u, *middle);
    halves.insert(halves.begin(), face);
    values.erase(middle);
    for (FACE* half : halves) {
        double const period = period_of(ground_of(half), is_u);
        if (halves.size() > 1) keep_own_stretch(half, order);
        std::vector<double> its = values; // in the turn that is left to it
        for (double& value : its) value = homed(value, range_of(ground_of(half), is_u), period);
        split_at(half, is_u, order, std::move(its), parts);
    }
}

// A surface that closes without a period ends where it closes, and so must its faces before they are parted further.
void open_at_closure(std::vector<FACE*>& parts, bool is_u) {
    surface const& surf = ground_of(parts.front());
    bool const is_closed = is_u ? surf.closed_u() : surf.closed_v();
    if (is_closed && period_of(surf, is_u) == 0.0) split_all(parts, is_u, range_of(surf, is_u).low());
}

// How near an edge that is there is as good as a cut that opens a closed face. One beside it would part off a hair.
double good_enough(surface const& surf, QEBpar_box const& face, bool is_u) {
    double const turn = (is_u ? face.u_range() : face.v_range()).length();
    return 1e-3 * turn * speed_of(surf, face, is_u);
}

// In halves. Where an edge runs so closely beside nearly all of a cut that none is made, the face is cut elsewhere.
void open(std::vector<FACE*>& parts, bool is_u, double near) {
    QEBinterval const range = range_of(ground_of(parts.front()), is_u);
    // A half that ends where the next cut would run is done. Told seams may lead through a hole, which reaches out of
    // it.
    for (double const share : {0.0, 0.5})
        for (std::size_t i = 0, count = parts.size(); i < count; ++i) {
            std::vector<double> at{range.interpolate(share)};
            keep_reached(at, parts[i], is_u, 1e-3);
            if (at.empty()) continue;
            for (FACE* made : split_along(parts[i], is_u, at.front(), near)) parts.push_back(made);
        }
    auto const leads_round = [is_u](FACE* part) {
        QEBpar_box box;
        return sg_get_face_par_box(part, box) &&
               detail::covers_turn(is_u ? box.u_range() : box.v_range(), period_of(ground_of(part), is_u));
    };
    // It may be a half already: an edge that goes on over a pole has its trace on the far side there.
    for (FACE* part : parts)
        if (leads_round(part)) sg_split_edges_at_poles(part);
    for (double const share : {0.4, 0.6, 0.3, 0.7})
        for (std::size_t i = 0, count = parts.size(); i < count; ++i)
            if (leads_round(parts[i]))
                for (FACE* made : split_along(parts[i], is_u, range.interpolate(share), near)) parts.push_back(made);
}

// Some tell the seams of a whole torus as its border, and a hole that lies across them. There they bound nothing: cuts
// would take what the hole leaves for its outside.
bool drop_crossed_border(FACE* face) {
    QEBpar_vec const periods = detail::periods_of(ground_of(face));
    if (periods.du == 0.0 || periods.dv == 0.0 || !face->loop() || !face->loop()->next()) return false;
    auto const lies_across = [](QEBinterval const& hole, double seam, double period) {
        double const hair = 1e-5 * period;
        return seam + period * std::ceil((hole.low() + hair - seam) / period) < hole.high() - hair;
    };
    std::vector<ps_polygon> const polygons = detail::polygons_of(face);
    auto const is_border = [&](ps_polygon const& each) {
        return each.get_type() == 1 && each.signed_area() > (1.0 - 1e-3) * periods.du * periods.dv;
    };
    auto const border = std::ranges::find_if(polygons, is_border);
    if (border == polygons.end()) return false;
    QEBpar_pos const seam = border->box().low();
    auto const is_crossing = [&](ps_polygon const& each) {
        return each.get_type() == 2 && (lies_across(each.box().u_range(), seam.u, periods.du) ||
                                        lies_across(each.box().v_range(), seam.v, periods.dv));
    };
    if (std::ranges::none_of(polygons, is_crossing)) return false;
    border->loop()->lose();
    return true;
}

void split_periodic(ENTITY* entity) {
    ENTITY_LIST faces;
    get_faces(entity, faces);
    for (ENTITY* each : faces) {
        std::vector<FACE*> parts{static_cast<FACE*>(each)};
        if (!parts[0]->geometry() || !parts[0]->geometry()->equation()) continue;
        surface const& surf = ground_of(parts[0]);
        QEBpar_box box;
        if (!sg_get_face_par_box(parts[0], box)) continue;
        bool const in_u = detail::covers_turn(box.u_range(), surf.param_period_u()),
                   in_v = detail::covers_turn(box.v_range(), surf.param_period_v());
        if ((in_u || in_v) && drop_crossed_border(parts[0]))
            for (bool const is_u : {true, false}) open_at_closure(parts, is_u);
        double const near_u = in_u ? good_enough(surf, box, true) : 0.0,
                     near_v = in_v ? good_enough(surf, box, false) : 0.0;
        if (in_u) open(parts, true, near_u);
        if (in_v) open(parts, false, near_v);
    }
}

} // namespace

void sg_split_face_at_parameter(FACE* face, int is_u, double value, bool opens) {
    TOLMExceptionCheck("sg_split_face_at_parameter");
    QEBpar_box box;
    if (!face) return;
    double const near = opens && sg_get_face_par_box(face, box) ? good_enough(ground_of(face), box, is_u != 0) : 0.0;
    all_or_nothing([&] { split_along(face, is_u != 0, value, near); });
}

outcome api_split_face(FACE* face, int is_u, int, double value, TolmOptions const*) {
    return api_call("api_split_face", [&] {
        detail::need(face);
        surface const& surf = ground_of(face);
        // A value that the face does not reach is taken for a fraction of its range, where it can be one.
        QEBpar_box box;
        double at = value;
        if (sg_get_face_par_box(face, box)) {
            QEBinterval const range = is_u ? box.u_range() : box.v_range();
            double const period = is_u ? surf.param_period_u() : surf.param_period_v();
            bool const covered =
                range >>
                (period > 0.0 ? value + period * std::ceil((range.low() - value) / period - QEBresnor) : value);
            if (!covered && value > 0.0 && value < 1.0) at = range.interpolate(value);
        }
        split_along(face, is_u != 0, at);
    });
}

outcome api_split_face_at_disc(FACE* face, ENTITY_LIST& pieces, int order, TolmOptions const*) {
    return api_call("api_split_face_at_disc", [&] {
        detail::need(face);
        std::vector<FACE*> parts{face};
        for (bool const is_u : {true, false}) {
            std::vector<FACE*> made;
            for (FACE* part : parts) {
                std::vector<double> const breaks = breaks_of(ground_of(part), is_u, order);
                std::vector<FACE*> opened{part};
                if (!breaks.empty()) open_at_closure(opened, is_u);
                for (FACE* each : opened) split_at(each, is_u, order, breaks, made);
            }
            parts = std::move(made);
        }
        for (FACE* part : parts) pieces.add(part);
    });
}

outcome api_split_periodic_faces(ENTITY* entity, TolmOptions const*) {
    return api_call("api_split_periodic_faces", [&] {
        detail::need(entity);
        split_periodic(entity);
    });
}

void sg_split_periodic_faces(ENTITY* entity) {
    TOLMExceptionCheck("sg_split_periodic_faces");
    if (entity) all_or_nothing([&] { split_periodic(entity); });
}
