#include "platform/kernel/modelling/collapse.h"

#include <algorithm>
#include <cmath>

#include "platform/kernel/bspline/projection.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace detail {
namespace {

// The outward normals at a vertex of the faces that do not have the edge, as far as they look along it or against it.
std::vector<QEBunit_vector> caps(VERTEX const* vertex, EDGE const* edge, QEBunit_vector const& way) {
    std::vector<QEBunit_vector> normals;
    if (!vertex || !vertex->geometry()) return normals;
    QEBposition const point = vertex->geometry()->coords();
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
    if (edge->start() == edge->end()) return false;
    QEBvector const chord = edge->end_position() - edge->start_position();
    if (!(chord.len() > 0.0)) return false;
    QEBunit_vector const way = normalise(chord);
    std::vector<QEBunit_vector> const low = caps(edge->start(), edge, way);
    if (low.empty()) return false;
    constexpr double opposite = -0.999; // flatter than some three degrees no wedge keeps its shape either
    for (QEBunit_vector const& normal : caps(edge->end(), edge, way))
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
    return calculate_curve_tolerance(range, *shape_of(other), curve_range(other), *shape_of(edge), range) <= reach;
}

} // namespace

bool close_strip(FACE* face, double width) {
    std::vector<COEDGE*> const sides = face ? ring(face->loop()) : std::vector<COEDGE*>();
    if (sides.size() != 2 || face->loop()->next()) return false;
    EDGE *kept = sides[0]->edge(), *lost = sides[1]->edge();
    if (kept == lost || !shape_of(kept) || !shape_of(lost)) return false;
    double const reach = width + kept->tolerance() + lost->tolerance() + QEBresabs;
    if (!runs_beside(kept, lost, reach) || !runs_beside(lost, kept, reach)) return false;

    // Round the strip one side leads there and the other back.
    bool const same_way = sides[0]->sense() != sides[1]->sense();
    face->lose();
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

VERTEX* collapse(EDGE* edge) {
    need(edge);
    if (holds_faces_apart(edge)) return nullptr;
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
    for (LOOP* loop : loops) {
        if (loop->start()) {
            close_strip(loop->face(), width);
            continue;
        }
        FACE* const face = loop->face();
        loop->lose();
        if (face && !face->loop()) face->lose();
    }
    return stays && !stays->dead() ? stays : nullptr;
}

} // namespace detail
