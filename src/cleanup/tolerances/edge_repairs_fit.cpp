// Edges are brought into line with their vertices, loops and traces.

#include <algorithm>
#include <initializer_list>
#include <memory>
#include <vector>

#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "foundation/trial.h"
#include "foundation/units.h"
#include "geometry_import/curves/settle_edge.h"
#include "model/walks.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/collapse.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// What is farther off an edge isn't rounded: the edge was told another way, or another place. Sources with few digits,
// and small edges whose vertices lie beside them, stay below it.
double farFrom(EDGE const* edge) {
    double constexpr share = 0.02;
    QEBinterval const range = edge->param_range();
    double const size = 2.0 * edge->position_at(range.mid_pt()).distance_to_point(edge->position_at(range.low()));
    return std::max({share * size, edge->tolerance(), 0.1 * ko_millimetre()});
}

bool isAt(VERTEX const* vertex, COEDGE const* neighbour) {
    return neighbour->edge() && (vertex == neighbour->edge()->start() || vertex == neighbour->edge()->end());
}

bool runsAlikeOnBothSides(EDGE const* edge) {
    std::vector<COEDGE*> const sides = detail::ring(edge);
    return sides.front()->sense() == sides.back()->sense();
}

// From the edge before it to the one behind it. One of two arcs round a hole may run to the same end as the other:
// there the far side of the edge tells which of both is wrong.
void turnIntoLoop(COEDGE* coedge) {
    COEDGE const *const before = coedge->previous(), *const behind = coedge->next();
    if (!before || !behind || !coedge->edge()) return;
    bool const fits = isAt(coedge->start(), before) && isAt(coedge->end(), behind);
    bool const fitsTurned = isAt(coedge->end(), before) && isAt(coedge->start(), behind);
    bool const runsToSameEnd =
        coedge->end() == before->end() && coedge->start() != coedge->end() && runsAlikeOnBothSides(coedge->edge());
    if (fitsTurned && (!fits || runsToSameEnd)) coedge->set_sense(!coedge->sense());
}

bool missesItsVertices(EDGE const* edge) {
    if (!edge->start() || !edge->end() || !edge->start()->geometry() || !edge->end()->geometry()) return true;
    QEBposition const start = edge->position_at(edge->start_param()), end = edge->position_at(edge->end_param());
    double const off = std::max(start.distance_to_point(edge->start()->geometry()->coords()),
                                end.distance_to_point(edge->end()->geometry()->coords()));
    return !(off <= std::max({edge->start()->tolerance(), edge->end()->tolerance(), farFrom(edge)}));
}

// A trace of another edge would lead elsewhere.
void takeCurveFromTraces(EDGE* edge) {
    for (COEDGE* const side : detail::ring(edge))
        if (side->geometry() && detail::surface_of(side) &&
            ko_keep_if([&] { return takeCurveFromTrace(side) && !missesItsVertices(edge); }))
            return;
}

// Two planes meet along a line, on which no way leads from a vertex back to it.
bool isPointBetweenPlanes(EDGE const* edge) {
    std::vector<COEDGE*> const sides = detail::ring(edge);
    if (edge->start() != edge->end()) return false;
    surface const *const one = detail::surface_of(sides.front()), *const other = detail::surface_of(sides.back());
    if (!is_plane(one) || !is_plane(other)) return false;
    return (one->unit_normal({0, 0}) * other->unit_normal({0, 0})).len() > 0.01;
}

// Between its vertices the edge runs beside a face. Some places tell, also where it crosses the right way.
bool isFarOff(EDGE const* edge) {
    if (detail::fit_of(edge).gap <= QEBresabs) return false;
    double const reach = farFrom(edge);
    for (double const share : {0.3, 0.6}) {
        QEBposition const place = edge->position_at(edge->param_range().interpolate(share));
        for (COEDGE const* const side : detail::on_ring(edge)) {
            surface const* const ground = detail::surface_of(side);
            if (!ground) continue;
            QEBposition foot;
            ground->point_perp(place, foot);
            if (foot.distance_to_point(place) > reach) return true;
        }
    }
    return false;
}

// Where its edges end together, far from it, they are right and the vertex was told in the wrong place.
void moveToItsEdges(VERTEX* vertex) {
    std::vector<QEBposition> ends;
    for (EDGE const* const edge : detail::edges_at(vertex)) {
        if (isFarOff(edge)) return;
        if (edge->start() == vertex) ends.push_back(edge->position_at(edge->start_param()));
        if (edge->end() == vertex) ends.push_back(edge->position_at(edge->end_param()));
    }
    if (ends.size() < 3) return;
    QEBbox meeting;
    for (QEBposition const& end : ends) meeting |= QEBbox(end);
    if (10.0 * meeting.diagonal() < meeting.mid().distance_to_point(vertex->geometry()->coords()))
        vertex->geometry()->set_coords(meeting.mid());
}

void moveVertices(EDGE const* edge) {
    auto const settle = [&](VERTEX* vertex, double t) {
        if (vertex && vertex->geometry() &&
            edge->position_at(t).distance_to_point(vertex->geometry()->coords()) > ko_small_length(0.001))
            moveToItsEdges(vertex);
    };
    settle(edge->start(), edge->start_param());
    settle(edge->end(), edge->end_param());
}

// A surface that crosses itself, as that of a pipe elbow bent more tightly than the pipe is wide, may lack a part along
// which its edges run. There another curve would only tear the neighbour.
bool areBound(std::vector<FACE*> const& faces) { return std::ranges::all_of(faces, ko_is_bound); }

// Else no line along which its faces meet leads from its start, and a search would take long to say so.
bool startsOnItsFaces(EDGE const* edge) {
    if (!edge->start() || !edge->start()->geometry()) return true;
    QEBposition const start = edge->start()->geometry()->coords();
    return std::ranges::all_of(detail::ring(edge), [&](COEDGE const* side) {
        surface const* const ground = detail::surface_of(side);
        if (!ground) return true;
        QEBposition foot;
        ground->point_perp(start, foot);
        return foot.distance_to_point(start) <= 1.0 * ko_millimetre();
    });
}

// By that of a trace, or the one along which its faces meet. If that is no better, the old one stays.
void replaceCurve(EDGE* edge) {
    std::vector<FACE*> bound;
    for (COEDGE const* const side : detail::ring(edge))
        if (detail::surface_of(side) && ko_is_bound(side->loop()->face())) bound.push_back(side->loop()->face());
    auto const tryWith = [&](auto const& make) {
        return ko_keep_if([&] {
            edge->set_geometry(nullptr);
            make();
            return edge->geometry() && !missesItsVertices(edge) && !isFarOff(edge) && areBound(bound);
        });
    };
    auto const fromBothFaces = [&] {
        AddCurveToEdge(edge);
        // Its neighbours may still lack their curves, without which nobody can tell the sides of a seam.
        for (COEDGE* const side : detail::ring(edge)) side->set_geometry(nullptr);
    };
    if (!tryWith([&] { takeCurveFromTraces(edge); }) && startsOnItsFaces(edge)) tryWith(fromBothFaces);
}

} // namespace

void ko_fit_edges(ENTITY* entity) {
    for (LOOP* const loop : found<LOOP>(entity))
        for (COEDGE* const coedge : detail::ring(loop)) error_trap([&] { turnIntoLoop(coedge); });
    for (EDGE const* const edge : found<EDGE>(entity)) error_trap([&] { moveVertices(edge); });
    ENTITY_LIST bare; // sides that lost their traces
    for (EDGE* const edge : found<EDGE>(entity))
        error_trap([&] {
            if (edge->dead()) return; // with a face that was bound by a point
            if (ko_lacks_curve(edge))
                takeCurveFromTraces(edge);
            else if (missesItsVertices(edge))
                settleEdge(edge, detail::curve_range(edge));
            if (!edge->geometry() && isPointBetweenPlanes(edge)) detail::collapse(edge);
            if (!edge->geometry()) return;
            if (missesItsVertices(edge) || isFarOff(edge)) replaceCurve(edge);
            for (COEDGE* const side : detail::on_ring(edge))
                if (surface const* const ground = detail::surface_of(side);
                    ground && ground->parametric() && !side->geometry())
                    bare.add(side);
        });
    if (bare.count() > 0) ko_renew_pcurves(bare);
}
