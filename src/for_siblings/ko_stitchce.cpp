#include "for_siblings/ko_stitchce.h"

#include <algorithm>
#include <vector>

#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/ko_fixpcurve.h"
#include "geometry_import/curves/settle_edge.h"
#include "model/ko_coedgetag.h"
#include "model/walks.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

bool isComplete(COEDGE const* coedge) { return coedge && coedge->edge() && coedge->start() && coedge->end(); }

// Two places in its first half will do: the other coedge is asked in its own first half, which is this one's second.
bool runsAlong(COEDGE const* coedge, EDGE const* edge, double tolerance) {
    QEBinterval const range = coedge->param_range();
    auto const isNear = [&](double share) {
        double const t = range.interpolate(share);
        QEBposition const place = coedge->edge()->position_at(coedge->sense() ? -t : t);
        return detail::nearest_on_edge(edge, place).distance <= tolerance;
    };
    return isNear(0.25) && isNear(0.5);
}

// Onto an edge that runs the same way as the old one, or against it.
void moveOnto(EDGE* edge, COEDGE* coedge, bool sameWay) {
    coedge->set_sense(sameWay ? coedge->sense() : 1 - coedge->sense());
    coedge->set_edge(edge);
}

// The coedge goes where it went, but its new edge may count otherwise, or lie a little beside the old one.
void renewTrace(COEDGE* coedge) {
    settleTrace(coedge);
    if (!coedge->geometry()) Ko_FixPCurve::addPCurve(coedge);
}

} // namespace

bool areCoedgesPairable(Ko_CoedgeTag* first, Ko_CoedgeTag* second, double tolerance) {
    COEDGE const *const a = first ? first->getDef() : nullptr, *const b = second ? second->getDef() : nullptr;
    if (a == b || !isComplete(a) || !isComplete(b)) return false;
    auto const meet = [&](QEBposition const& end, QEBposition const& start) {
        return end.distance_to_point(start) <= tolerance;
    };
    return meet(b->end_position(), a->start_position()) && meet(a->end_position(), b->start_position()) &&
           runsAlong(a, b->edge(), tolerance) && runsAlong(b, a->edge(), tolerance);
}

bool stitch_coedge_pair(COEDGE* a, COEDGE* b, bool opposite) {
    if (!a || !b || !b->edge()) return false;
    std::vector<COEDGE*> moving;
    for (COEDGE* const partner : linked(a, &COEDGE::partner)) moving.push_back(partner);
    if (std::find(moving.begin(), moving.end(), b) != moving.end()) return true;
    Gk_ErrMgr::checkAbort(); // here alone: vertices that are half merged name edges that they have lost

    EDGE *const old = a->edge(), *const kept = b->edge();
    bool const isClosed = a->start() == a->end();
    ENTITY_LIST atStart, atEnd;
    merge_vertex_groups(a->start(), a, b, atStart);
    if (!isClosed) merge_vertex_groups(a->end(), a, b, atEnd);
    replace_vertex(a->start(), opposite ? b->end() : b->start(), atStart);
    if (!isClosed) replace_vertex(a->end(), opposite ? b->start() : b->end(), atEnd);

    if (old != kept) {
        bool const sameWay = !detail::curve_of(old) || (a->sense() != b->sense()) == opposite;
        for (COEDGE* const coedge : moving) moveOnto(kept, coedge, sameWay);
        merge_attrib(kept, old);
        if (old) old->lose();
    }
    COEDGE *const afterA = a->partner() ? a->partner() : a, *const afterB = b->partner() ? b->partner() : b;
    a->set_partner(afterB);
    b->set_partner(afterA);

    // A vertex may have named more edges than one for each fan, the lost one among them.
    for (VERTEX* const end : {b->start(), b->end()}) detail::settle(end, {kept});
    for (COEDGE* const coedge : moving) renewTrace(coedge);
    processEdgeIntcurve(kept);
    return true;
}

void merge_vertex_groups(VERTEX* vertex, COEDGE* a, COEDGE* b, ENTITY_LIST& group) {
    if (!vertex || !a || !b) return;
    ENTITY_LIST edges;
    auto const reach = [&](COEDGE* neighbour) {
        if (neighbour && (neighbour->start() == vertex || neighbour->end() == vertex)) group.add(neighbour);
    };
    group.add(a);
    for (ENTITY* const entity : group) { // grows meanwhile
        auto* const coedge = static_cast<COEDGE*>(entity);
        edges.add(coedge->edge());
        group.add(coedge->partner());
        reach(coedge->next());
        reach(coedge->previous());
    }

    if (group.lookup(b) >= 0) { // one group already: only the edge that goes must not be the one that is named
        if (!vertex->edge_linked(a->edge())) return;
        vertex->delete_edge(a->edge());
        vertex->add_edge(b->edge());
        return;
    }
    for (int i = 0; EDGE* const named = vertex->edge(i); ++i)
        if (edges.lookup(named) >= 0) return vertex->delete_edge(named);
}

void replace_vertex(VERTEX* old, VERTEX* replacement, ENTITY_LIST& group) {
    if (!old || !replacement || old == replacement) return;
    merge_attrib(replacement, old);
    ENTITY_LIST edges;
    for (ENTITY* const coedge : group) edges.add(static_cast<COEDGE*>(coedge)->edge());
    for (EDGE* const edge : detail::edges_at(old)) edges.add(edge); // other groups may meet there
    for (int i = 0; EDGE* const named = old->edge(i); ++i) replacement->add_edge(named);
    for (ENTITY* const entity : edges) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (edge->start() == old) edge->set_start(replacement);
        if (edge->end() == old) edge->set_end(replacement);
    }
    old->lose();
}

void processEdgeIntcurve(EDGE* edge) {
    if (edge) layOnFaces(edge);
}

bool fixPCurve(COEDGE* coedge, FACE* face) { return face && pcurveFromEdgeCurve(coedge, face, "ko_stitchce", 50); }
