/*
 * Builds topology from geometry: edges from curves, wire bodies from edges, bodies round given
 * faces, and faces from a box in a surface's parameter plane. For wires, repeated edges are
 * dropped, ends that nearly meet are made to share a vertex, and only then are the edges grouped
 * by vertex, since the grouping compares pointers. For faces, the sides of the box become edges,
 * the edges a loop, and the coedges get parameter curves once the loop exists. The api functions
 * work inside api_call and set their results at the end.
 */
#include "platform/kernel/modelling/makers.h"

#include <array>
#include <cmath>
#include <map>
#include <memory>
#include <span>
#include <unordered_map>
#include <unordered_set>

#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/disjoint_sets.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/memory.h"

namespace {

// Points within QEBresabs of each other find one another by the cells of a grid.
class vertex_finder {
public:
    // The vertex that was met first at this place.
    VERTEX* at(VERTEX* vertex) {
        QEBposition const& point = vertex->geometry()->coords();
        // Probes the corners of a cube round the point. With r for the tolerance, cells are 4r
        // wide and the cube 2r, so the corners reach every cell that can hold a match. For x =
        // 3.5r the probes at 2.5r and 4.5r fall into cells 0 and 1, and a vertex at 4.2r is found
        // although it lies in the next cell.
        for (double x : {-QEBresabs, QEBresabs})
            for (double y : {-QEBresabs, QEBresabs})
                for (double z : {-QEBresabs, QEBresabs})
                    if (VERTEX* found = in_cell(cell(point + QEBvector(x, y, z)), point)) return found;
        // Registered vertices lie further apart than the tolerance, so one that is asked for again
        // finds itself. Nearness does not carry along a chain: of vertices at 0, 0.8r and 1.6r,
        // met in that order, the second yields the first, but the third is registered anew.
        m_cells.emplace(cell(point), vertex);
        return vertex;
    }

private:
    using key = std::array<double, 3>;

    static key cell(QEBposition const& point) {
        double const size = 4.0 * QEBresabs; // a ball of the tolerance touches two cells a direction at most
        return {std::floor(point.x / size), std::floor(point.y / size), std::floor(point.z / size)};
    }

    VERTEX* in_cell(key const& cell, QEBposition const& point) const {
        auto const [first, last] = m_cells.equal_range(cell);
        for (auto found = first; found != last; ++found)
            if (found->second->geometry()->coords().distance_to_point(point) <= QEBresabs) return found->second;
        return nullptr;
    }

    // A multimap, as vertices further apart than the tolerance can still share a cell; in_cell
    // decides by the real distance.
    std::multimap<key, VERTEX*> m_cells;
};

void join_near_ends(std::vector<EDGE*> const& edges) {
    vertex_finder finder;
    for (EDGE* edge : edges)
        for (VERTEX* vertex : {edge->start(), edge->end()}) {
            // Both ends are read before the body runs. On a closed edge the second entry is
            // therefore the same vertex again, perhaps just replaced, and a dead one must not be
            // looked up or registered.
            if (!vertex || vertex->dead() || !vertex->geometry()) continue;
            if (VERTEX* first = finder.at(vertex); first != vertex) detail::replace(vertex, first);
        }
}

// The edges in sets that hang together, each set and its edges in the order given.
std::vector<std::vector<EDGE*>> connected_sets(std::vector<EDGE*> const& edges) {
    detail::disjoint_sets joined(edges.size());
    // Maps a vertex to the first edge that had it; later edges there join that edge's set. With
    // edges A-B, C-D and B-C, the third joins set 0 through B and set 1 through C, which leaves
    // one set. An edge without vertices stays alone.
    std::unordered_map<VERTEX*, std::size_t> first_at;
    for (std::size_t i = 0; i < edges.size(); ++i)
        for (VERTEX* vertex : {edges[i]->start(), edges[i]->end()})
            if (vertex) joined.join(first_at.try_emplace(vertex, i).first->second, i);
    std::vector<std::vector<EDGE*>> sets;
    for (auto const& members : joined.sets()) {
        auto& set = sets.emplace_back();
        for (std::size_t i : members) set.push_back(edges[i]);
    }
    return sets;
}

// True for a coedge that nothing owns and that links to no other one, so wire_coedge can use it
// again instead of making a new one.
bool alone_in_itself(COEDGE const* coedge) {
    auto const none = [&](COEDGE const* other) { return !other || other == coedge; };
    return !coedge->owner() && none(coedge->next()) && none(coedge->previous()) && none(coedge->partner());
}

// A coedge for the new wire. An edge leaves the wire that it was in; the faces round it keep theirs.
COEDGE* wire_coedge(EDGE* edge) {
    COEDGE* const own = edge->coedge();
    if (own && alone_in_itself(own)) return own;
    for (COEDGE* coedge : detail::ring(edge))
        if (!coedge->loop()) coedge->lose();
    COEDGE* made = nullptr;
    if (is_TEDGE(edge))
        made = new TCOEDGE;
    else
        made = new COEDGE;
    detail::join_edge(made, edge, 0);
    return made;
}

BODY* wire_body(std::vector<EDGE*> const& edges) {
    std::vector<COEDGE*> coedges;
    for (EDGE* edge : edges) coedges.push_back(wire_coedge(edge));
    WIRE* const wire = new WIRE;
    detail::link_wire(coedges, wire);
    // Vertices are settled only after link_wire has seen all coedges. A closed edge is listed
    // twice at its vertex, once for each end.
    std::unordered_map<VERTEX*, std::vector<EDGE*>> met;
    for (EDGE* edge : edges)
        for (VERTEX* vertex : {edge->start(), edge->end()}) met[vertex].push_back(edge);
    for (auto const& [vertex, at] : met) detail::settle(vertex, at);
    SHELL* const shell = new SHELL;
    shell->set_wire(wire);
    wire->set_shell(shell);
    return detail::body_of(shell);
}

std::vector<std::vector<EDGE*>> wire_sets(int n, EDGE* edges[]) {
    if (n < 1 || !edges) detail::fail();
    std::vector<EDGE*> given;
    std::unordered_set<EDGE*> seen;
    for (EDGE* edge : std::span(edges, static_cast<std::size_t>(n))) {
        detail::need(edge);
        // A repeated edge must go: if it had a free coedge of its own, wire_coedge would return
        // that one twice and link_wire would get it twice.
        if (seen.insert(edge).second) given.push_back(edge);
    }
    join_near_ends(given);
    return connected_sets(given);
}

// One side of a rectangle in the parameter plane, from its corner of lower parameters to the other one.
struct box_side {
    QEBpar_pos from, to;
    bool along_u;
    EDGE* edge = nullptr;

    QEBinterval range() const { return along_u ? QEBinterval(from.u, to.u) : QEBinterval(from.v, to.v); }
    // The caller owns the curve returned.
    curve* iso_line(surface const& of) const { // null where the side is one point; some surfaces give a line even there
        if (along_u) return of.singular_at_v(from.v) ? nullptr : of.u_param_line(from.v);
        return of.singular_at_u(from.u) ? nullptr : of.v_param_line(from.u);
    }
};

// Compares lengths only, so a full period counts wherever it begins: on a period of 2 pi, 1 to 1 +
// 2 pi is a whole turn, 0 to pi is not.
bool whole_turn(bool closed, QEBinterval const& part, QEBinterval const& own) {
    return closed && std::fabs(part.length() - own.length()) <= QEBresnor * own.length();
}

// Corners that fall on one point share a vertex, as at the two ends of a side at a pole or across
// a seam. The list also tells make_face_spline which vertices to settle.
VERTEX* corner(surface const& on, QEBpar_pos const& uv, std::vector<VERTEX*>& known) {
    QEBposition const point = on.eval_position(uv);
    for (VERTEX* vertex : known)
        if (vertex->geometry()->coords().distance_to_point(point) <= QEBresabs) return vertex;
    return known.emplace_back(new VERTEX(new APOINT(point)));
}

// Along a curve of the caller's, or else the surface's own line; without a curve where the side is one point.
EDGE* edge_on(surface const& on, box_side const& side, optional_ref<curve const> given, std::vector<VERTEX*>& corners) {
    VERTEX* const start = corner(on, side.from, corners);
    VERTEX* const end = corner(on, side.to, corners);
    // The edge starts at the side's lower corner in either case, so a caller's curve has to run
    // towards rising parameters as well.
    if (given) return new EDGE(start, end, make_curve(*given), 0);
    std::unique_ptr<curve> const line(side.iso_line(on));
    return line ? new EDGE(start, end, make_curve(*line), 0, 9, side.range()) : new EDGE(start, end, nullptr, 0);
}

} // namespace

namespace detail {

PCURVE* straight_pcurve(surface const& on, QEBpar_pos const& from, QEBpar_pos const& to, QEBinterval const& over) {
    QEBposition const points[] = {{from.u, from.v, 0.0}, {to.u, to.v, 0.0}};
    // Degree 1 with doubled end knots makes the trace linear in the parameter: over 0 to 2, from
    // (0, 0) to (4, 0), parameter 1 gives (2, 0). This suits an edge whose parameter is that of
    // the surface line.
    double const knots[] = {over.low(), over.low(), over.high(), over.high()};
    bs2_curve_def* const line = bs2_curve_from_ctrlpts(1, 0, 0, 0, 2, points, nullptr, 0.0, 4, knots, QEBresnor);
    if (!line) fail();
    pcurve const trace(line, 0.0, on); // owns it before anything else is allocated
    return new PCURVE(trace);
}

LOOP* make_loop(std::vector<loop_side> const& sides) {
    COEDGE* last = nullptr;
    for (loop_side const& side : sides) {
        COEDGE* const coedge = new COEDGE;
        join_edge(coedge, side.edge, side.sense);
        if (last)
            link_after(last, coedge);
        else
            unlink(coedge);
        last = coedge;
    }
    // The ring's last coedge leads back to the first, so the loop starts at the first side given.
    // make_face_spline relies on this when it walks the coedges in step with its own order.
    return new LOOP(last ? last->next() : nullptr);
}

BODY* body_of(SHELL* shell) { return new BODY(new LUMP(shell)); }

} // namespace detail

outcome api_make_edge_from_curve(curve const* equation, EDGE*& out, TolmOptions const*) {
    return api_call("api_make_edge_from_curve", [&] {
        detail::need(equation);
        QEBinterval const range = equation->undefined() ? QEBinterval() : equation->param_range();
        if (!range.is_finite() || range.is_empty()) detail::fail();
        auto const vertex_at = [&](double t) { return new VERTEX(new APOINT(equation->eval_position(t))); };
        VERTEX* const start = vertex_at(range.low());
        // A closed curve gets a single vertex, which serves as both ends.
        VERTEX* const end = equation->closed() ? start : vertex_at(range.high());
        out = new EDGE(start, end, make_curve(*equation), 0, 9, range);
    });
}

outcome api_make_ewire(int n, EDGE* edges[], BODY*& out, TolmOptions const*) {
    return api_call("api_make_ewire", [&] {
        auto const sets = wire_sets(n, edges);
        // Edges that fall into several connected sets are refused here; api_make_ewires makes a
        // body of each set instead.
        if (sets.size() != 1) detail::fail();
        out = wire_body(sets.front());
    });
}

outcome api_make_ewires(int n, EDGE* edges[], int& count, BODY**& bodies, TolmOptions const*) {
    return api_call("api_make_ewires", [&] {
        auto const sets = wire_sets(n, edges);
        // The holder keeps the array until every body is made; release() then hands it to the
        // caller.
        tolm_array_ptr<BODY*> made(tolm_array<BODY*>(sets.size()));
        for (std::size_t i = 0; i < sets.size(); ++i) made[i] = wire_body(sets[i]);
        count = static_cast<int>(sets.size());
        bodies = made.release();
    });
}

outcome api_mk_by_faces(BODY* add_to, int n, FACE* faces[], BODY*& out, TolmOptions const*) {
    return api_call("api_mk_by_faces", [&] {
        if (n < 1 || !faces) detail::fail();
        // All faces are checked before the first one is taken out of its old shell.
        for (int i = 0; i < n; ++i) detail::need(faces[i]);
        SHELL* const shell = new SHELL;
        for (int i = 0; i < n; ++i) {
            if (faces[i]->shell()) detail::detach_face(faces[i]);
            detail::attach_face(shell, faces[i]);
        }
        if (!add_to) {
            out = detail::body_of(shell);
            return;
        }
        detail::append(add_to, new LUMP(shell));
        out = add_to;
    });
}

outcome api_face_plane(QEBposition const& centre, double width, double height, QEBunit_vector const* normal, FACE*& out,
                       TolmOptions const*) {
    return api_call("api_face_plane", [&] {
        // Written as a negated test so that NaN is refused too.
        if (!(width > 0.0 && height > 0.0)) detail::fail();
        plane const ground(centre, normal ? *normal : QEBunit_vector(0.0, 0.0, 1.0));
        // The plane's origin is the centre, so the box lies evenly about zero: width 4 and height
        // 2 give u from -2 to 2 and v from -1 to 1.
        QEBpar_box const box(QEBpar_pos{-width / 2, -height / 2}, QEBpar_pos{width / 2, height / 2});
        out = make_face_spline(ground, NULL_REF, NULL_REF, NULL_REF, NULL_REF, box);
    });
}

FACE* make_face_spline(surface const& on, optional_ref<curve const> low_v, optional_ref<curve const> high_u,
                       optional_ref<curve const> high_v, optional_ref<curve const> low_u,
                       optional_ref<QEBpar_box const> within) {
    TOLMExceptionCheck("make_face_spline");
    QEBpar_box const own = on.param_range();
    QEBpar_box const box = within ? *within : own;
    QEBinterval const u = box.u_range(), v = box.v_range();
    if (!u.is_finite() || !v.is_finite() || box.is_empty()) detail::fail();

    QEBpar_pos const low = box.low(), high = box.high();
    QEBpar_pos const right{high.u, low.v}, left{low.u, high.v};
    // Sides 0 to 3 are low v, high u, high v and low u, the order of the curve arguments. Each
    // runs towards rising parameters; the direction in the loop comes from the coedge senses.
    box_side sides[] = {{low, right, true}, {right, high, false}, {left, high, true}, {low, left, false}};
    optional_ref<curve const> const given[] = {low_v, high_u, high_v, low_u};
    bool const seam[] = {false, false, whole_turn(on.closed_v(), v, own.v_range()),
                         whole_turn(on.closed_u(), u, own.u_range())};

    std::vector<VERTEX*> corners;
    for (int i = 0; i < 4; ++i) {
        // Across a seam side 2 takes the edge of side 0, and side 3 that of side 1. Both are made
        // earlier in this loop, so the order of the sides matters.
        int const opposite = i == 2 ? 0 : 1;
        sides[i].edge = seam[i] ? sides[opposite].edge : edge_on(on, sides[i], given[i], corners);
    }

    // Counter-clockwise seen along the normal; where (u, v) is left-handed that is the other way round the box.
    bool const left_handed = on.left_handed() != 0;
    std::array<int, 4> const order = left_handed ? std::array{3, 2, 1, 0} : std::array{0, 1, 2, 3};
    std::vector<detail::loop_side> round;
    // Right-handed, sides 0 and 1 run forward, 2 and 3 reversed: right, up, left, down.
    // Left-handed, the order 3, 2, 1, 0 has 3 and 2 forward, 1 and 0 reversed: up, right, down,
    // left.
    for (int i : order) round.push_back({sides[i].edge, (i >= 2) != left_handed});
    LOOP* const loop = detail::make_loop(round);
    COEDGE* coedge = loop->start();
    for (int i : order) {
        QEBpar_pos const &from = sides[i].from, &to = sides[i].to;
        bool const against = coedge->sense() != 0;
        // The trace follows the coedge, so a reversed one begins at the side's upper corner.
        // Taking it from the side keeps the two coedges of a seam edge apart, one at each end of
        // the period. A caller's curve need not be straight in (u, v) and is left to
        // sg_add_pcurves_to_entity below.
        if (on.parametric() && !given[i])
            coedge->set_geometry(detail::straight_pcurve(on, against ? to : from, against ? from : to, //
                                                         detail::coedge_range(coedge)));
        coedge = coedge->next();
    }
    FACE* const face = new FACE(loop, nullptr, make_surface(on), 0);
    for (VERTEX* vertex : corners) detail::settle(vertex);
    bool const iso_lines_alone = !low_v && !high_u && !high_v && !low_u;
    if (!iso_lines_alone) sg_add_pcurves_to_entity(face);
    return face;
}
