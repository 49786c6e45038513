#include "platform/kernel/modelling/collapse.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <unordered_set>

#include "platform/kernel/bspline/projection.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/disjoint_sets.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace detail {
namespace {

// The outward normals of the faces at a vertex that do not have the edge, as far as they look along it or against it.
std::vector<QEBunit_vector> caps(VERTEX const* vertex, QEBposition const& point, EDGE const* edge,
                                 QEBunit_vector const& way) {
    std::vector<QEBunit_vector> normals;
    std::vector<LOOP*> own;
    for (COEDGE const* coedge : ring(edge)) own.push_back(coedge->loop());
    for (COEDGE const* coedge : around(vertex)) {
        surface const* ground = surface_of(coedge);
        if (!ground || coedge->start() != vertex || std::find(own.begin(), own.end(), coedge->loop()) != own.end())
            continue;
        error_trap([&] { // at a pole there may be none
            QEBunit_vector const normal = ground->unit_normal(ground->param(point));
            if (std::fabs(dot(normal, way)) > 0.1)
                normals.push_back(coedge->loop()->face()->sense() ? -normal : normal);
        });
    }
    return normals;
}

// The edge is as long as a plate is thick, or a slot wide.
bool holds_faces_apart(EDGE const* edge) {
    if (edge->start() == edge->end() || !edge->geometry()) return false;
    if (edge->start_position().distance_to_point(edge->end_position()) < QEBresmch)
        return false; // they lie on each other
    // By its curve: a vertex may lie farther off than the edge is long.
    QEBposition const from = edge->position_at(edge->start_param()), to = edge->position_at(edge->end_param());
    if (!((to - from).len() > 0.0)) return false;
    QEBunit_vector const way = normalise(to - from);
    std::vector<QEBunit_vector> const low = caps(edge->start(), from, edge, way);
    if (low.empty()) return false;
    constexpr double opposite = -0.999; // flatter than some three degrees no wedge keeps its shape either
    for (QEBunit_vector const& normal : caps(edge->end(), to, edge, way))
        for (QEBunit_vector const& other : low)
            if (dot(normal, other) < opposite) return true;
    return false;
}

// What the edge bounds, each once.
template <class Owner>
std::vector<Owner*> owners_of(EDGE const* edge, Owner* (COEDGE::*owner)() const) {
    std::vector<Owner*> found;
    for (COEDGE const* coedge : ring(edge))
        if (Owner* const each = (coedge->*owner)(); each && std::find(found.begin(), found.end(), each) == found.end())
            found.push_back(each);
    return found;
}

// Moves a coedge to the edge beside its own, which runs the same way or not, with a pcurve if it had one.
void move_beside(COEDGE* coedge, EDGE* edge, bool same_way) {
    bool const had_pcurve = coedge->geometry();
    join_edge(coedge, edge, (coedge->sense() != 0) == same_way);
    coedge->set_geometry(nullptr);
    if (had_pcurve) sg_add_pcurve_to_coedge(coedge);
}

bool runs_beside(EDGE const* edge, EDGE const* other, double reach) {
    QEBinterval const range = curve_range(edge);
    if (nearest_on_edge(other, shape_of(edge)->eval_position(range.mid_pt())).distance > reach) return false; // as most
    return calculate_curve_tolerance(range, *shape_of(other), curve_range(other), *shape_of(edge), range) <= reach;
}

// How far apart two edges may run that are to be one.
double reach_across(EDGE const* edge, EDGE const* other, double width) {
    return width + edge->tolerance() + other->tolerance() + QEBresabs;
}

// On a ball or a ring, a loop bounds what lies inside it or all the rest.
bool is_whole_without_loops(FACE const* face) {
    surface const* const ground = surface_of(face);
    return ground && is_whole(*ground);
}

bool is_alone(FACE const* face) {
    SHELL const* const shell = face->shell();
    return !shell || (shell->face() == face && !face->next());
}

void lose_with_shell(FACE* face) {
    SHELL* const shell = face->shell();
    face->lose();
    drop_if_empty(shell);
}

} // namespace

bool is_shorter(EDGE const* edge, double length) {
    QEBinterval const range = edge->param_range();
    QEBposition const start = edge->position_at(range.low());
    for (double const share : {0.5, 1.0})
        if (edge->position_at(range.interpolate(share)).distance_to_point(start) > length) return false;
    return edge->length() < length;
}

bool has_no_extent(EDGE const* edge) {
    return shape_of(edge) && is_shorter(edge, QEBresabs + QEBresmch); // rounded lengths are often just that
}

double average_width(FACE const* face) {
    if (!surface_of(face) || !face->loop()) return HUGE_VAL;
    double area = 0.0, achieved = 0.0, outline = 0.0;
    if (!api_ent_area(const_cast<FACE*>(face), 1e-3, area, achieved).ok()) return HUGE_VAL;
    ENTITY_LIST edges;
    get_edges(const_cast<FACE*>(face), edges);
    for (ENTITY* edge : edges) outline += static_cast<EDGE*>(edge)->length();
    return area == 0.0 ? 0.0 : 2.0 * area / outline;
}

bool has_no_area(FACE const* face) { return std::abs(average_width(face)) <= 2.0 * QEBresabs; }

bool run_together(EDGE const* edge, EDGE const* other, double width) {
    double const reach = reach_across(edge, other, width);
    return runs_beside(edge, other, reach) && runs_beside(other, edge, reach);
}

bool is_strip(FACE const* face, double width) {
    std::vector<COEDGE*> const sides = face ? ring(face->loop()) : std::vector<COEDGE*>();
    if (sides.size() != 2 || face->loop()->next()) return false;
    EDGE const *const first = sides[0]->edge(), *const second = sides[1]->edge();
    if (first == second || !shape_of(first) || !shape_of(second) || !run_together(first, second, width)) return false;
    return !is_whole_without_loops(face) || std::abs(average_width(face)) <= 2.0 * reach_across(first, second, width);
}

bool close_strip(FACE* face, double width) {
    if (!is_strip(face, width)) return false;
    std::vector<COEDGE*> const sides = ring(face->loop());
    EDGE *kept = sides[0]->edge(), *lost = sides[1]->edge();

    // Round the strip one side leads there and the other back.
    bool const same_way = sides[0]->sense() != sides[1]->sense();
    lose_with_shell(face);
    if (kept->dead() || lost->dead()) return true;
    VERTEX* const ends[] = {lost->start(), lost->end()};
    std::vector<EDGE*> const neighbours[] = {edges_at(ends[0]), edges_at(ends[1])};
    for (COEDGE* coedge : ring(lost)) move_beside(coedge, kept, same_way);
    merge_attrib(kept, lost);
    lost->lose();
    for (int i : {0, 1}) settle(ends[i], neighbours[i]);
    if (edge_gap(kept) > QEBresabs) {
        TEDGE* now = nullptr;
        check_outcome(api_replace_edge_with_tedge(kept, now));
    }
    return true;
}

void drop_if_empty(SHELL* shell) {
    if (!shell || shell->face() || shell->wire()) return;
    LUMP* const lump = shell->lump();
    if (lump && (lump->shell() != shell || shell->next()))
        shell->lose();
    else if (BODY const* const body = lump ? lump->body() : nullptr; body && (body->lump() != lump || lump->next()))
        lump->lose();
}

std::optional<VERTEX*> collapse(EDGE* edge) {
    need(edge);
    if (holds_faces_apart(edge)) return {};
    double const width = edge->length();
    std::vector<LOOP*> const loops = owners_of(edge, &COEDGE::loop);
    std::vector<WIRE*> const wires = owners_of(edge, &COEDGE::wire);
    VERTEX *stays = edge->start(), *goes = edge->end();
    if (stays && goes && goes->tolerance() > stays->tolerance()) std::swap(stays, goes);

    if (stays && goes && stays != goes) replace(goes, stays);
    check_outcome(api_del_entity(edge));
    // Before anything else becomes tolerant: what is so already is widened in place.
    if (stays && !stays->dead() && exceeds(vertex_gap(stays), stays->tolerance())) {
        TVERTEX* widened = nullptr;
        check_outcome(api_replace_vertex_with_tvertex(stays, widened));
        stays = widened;
    }
    for (WIRE* wire : wires) {
        if (wire->coedge()) continue;
        SHELL* const shell = wire->shell();
        wire->lose();
        drop_if_empty(shell);
    }
    std::vector<FACE*> unbound;
    for (LOOP* loop : loops) {
        if (loop->start()) {
            close_strip(loop->face(), width);
            continue;
        }
        FACE* const face = loop->face();
        loop->lose();
        if (face && !face->loop()) unbound.push_back(face);
    }
    // A ball alone in its shell lost a hole as small as a point. Beside others it was the point.
    std::ranges::stable_partition(unbound, [](FACE const* face) { return !is_whole_without_loops(face); });
    for (FACE* face : unbound)
        if (!is_whole_without_loops(face) || !is_alone(face)) lose_with_shell(face);
    return stays && !stays->dead() ? stays : nullptr;
}

namespace {

QEBposition const& point_of(VERTEX const* vertex) { return vertex->geometry()->coords(); }

bool has_points(EDGE const* edge) {
    return edge->start() && edge->end() && edge->start()->geometry() && edge->end()->geometry();
}

// Short edges that hang together, and the vertices between and round them.
struct heap {
    std::vector<EDGE*> edges;
    std::vector<VERTEX*> vertices;
};

std::vector<heap> heaps_of(std::vector<EDGE*> const& edges) {
    ENTITY_LIST vertices;
    for (EDGE const* edge : edges)
        for (VERTEX* end : {edge->start(), edge->end()}) vertices.add(end);
    disjoint_sets joined(vertices.count());
    for (EDGE const* edge : edges) joined.join(vertices.lookup(edge->start()), vertices.lookup(edge->end()));
    std::vector<heap> heaps;
    std::vector<std::size_t> place(vertices.count());
    for (std::vector<std::size_t> const& members : joined.sets()) {
        heap& made = heaps.emplace_back();
        for (std::size_t i : members) {
            place[i] = heaps.size() - 1;
            made.vertices.push_back(static_cast<VERTEX*>(vertices[static_cast<int>(i)]));
        }
    }
    for (EDGE* edge : edges) heaps[place[vertices.lookup(edge->start())]].edges.push_back(edge);
    return heaps;
}

// All its vertices lie within reach of the middle one.
bool is_one_place(heap const& here, std::function<double(VERTEX const*)> const& reach_of) {
    QEBbox extent;
    double reach = 0.0;
    for (VERTEX const* vertex : here.vertices) {
        extent |= QEBbox(point_of(vertex));
        reach = std::max(reach, reach_of(vertex));
    }
    auto const off_centre = [&](VERTEX const* vertex) { return point_of(vertex).distance_to_point(extent.mid()); };
    QEBposition const& middle = point_of(*std::ranges::min_element(here.vertices, {}, off_centre));
    return std::ranges::all_of(
        here.vertices, [&](VERTEX const* vertex) { return middle.distance_to_point(point_of(vertex)) <= reach; });
}

template <class Part>
bool is_only(Part const* part, Part const* first) {
    return part == first && !part->next();
}

bool is_all_of_its_body(WIRE const* wire) {
    if (BODY const* const body = wire->body()) return is_only(wire, body->wire()) && !body->lump();
    SHELL const* const shell = wire->shell();
    LUMP const* const lump = shell ? shell->lump() : nullptr;
    return lump && lump->body() && is_only(wire, shell->wire()) && !shell->face() && is_only(shell, lump->shell()) &&
           is_only(lump, lump->body()->lump());
}

// Nothing else would be left of a body that is a wire.
bool is_whole_body(heap const& here) {
    COEDGE const* const first = here.edges.front()->coedge();
    if (!first || !first->wire() || !is_all_of_its_body(first->wire())) return false;
    std::unordered_set<EDGE const*> const own(here.edges.begin(), here.edges.end());
    return std::ranges::all_of(here.vertices, [&](VERTEX const* vertex) {
        return std::ranges::all_of(edges_at(vertex), [&](EDGE const* edge) { return own.contains(edge); });
    });
}

// How far a vertex may lie from another one that is the same point.
double slack(VERTEX const* vertex) { return std::max(vertex->tolerance(), QEBresabs); }

// It is no longer than points may be apart, and its vertices lie there as well as they can tell.
bool is_point_like(EDGE const* edge) {
    VERTEX const *const start = edge->start(), *const end = edge->end();
    return has_no_extent(edge) &&
           point_of(start).distance_to_point(point_of(end)) <= QEBresabs + slack(start) + slack(end);
}

// Those of a heap that go. Points in a row are a curve, too: one by one, each would widen the vertex for the next.
std::vector<EDGE*> small_ones(heap const& here, small_edges const& small) {
    if (is_one_place(here, small.reach)) return here.edges;
    std::vector<EDGE*> points, found;
    std::ranges::copy_if(here.edges, std::back_inserter(points), is_point_like);
    for (heap const& row : heaps_of(points))
        if (is_one_place(row, [](VERTEX const* vertex) { return 5.0 * slack(vertex); }))
            found.insert(found.end(), row.edges.begin(), row.edges.end());
    return found;
}

} // namespace

bool collapse_small(std::vector<EDGE*> edges, small_edges const& small) {
    bool has_changed = false;
    while (!edges.empty()) {
        std::erase_if(edges, [&](EDGE* edge) { return edge->dead() || !has_points(edge) || !small.is_short(edge); });
        std::vector<VERTEX*> left;
        std::vector<EDGE*> postponed;
        for (heap const& here : heaps_of(edges)) {
            if (std::ranges::any_of(here.vertices, &VERTEX::dead)) { // others stand there since a collapse
                postponed.insert(postponed.end(), here.edges.begin(), here.edges.end());
                continue;
            }
            if (is_whole_body(here)) continue;
            for (EDGE* edge : small_ones(here, small)) {
                // What went before may have taken it along, or made more of it than it was.
                if (edge->dead() || !small.is_short(edge)) continue;
                std::optional<VERTEX*> kept;
                outcome const result = error_trap([&] {
                    all_or_nothing([&] {
                        kept = collapse(edge);
                        if (kept && *kept && small.settle) kept = small.settle(*kept);
                    });
                });
                if (!result.ok() || !kept) continue;
                has_changed = true;
                left.push_back(*kept);
            }
        }
        ENTITY_LIST beside;
        for (EDGE* edge : postponed) beside.add(edge);
        for (VERTEX const* vertex : left)
            for (EDGE* edge : edges_at(vertex)) beside.add(edge);
        edges.clear();
        for (ENTITY* edge : beside) edges.push_back(static_cast<EDGE*>(edge));
    }
    return has_changed;
}

} // namespace detail
