// Vertices within tolerance of each other.

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "cleanup/edge_collapse.h"
#include "cleanup/vertex_cleanup.h"
#include "cleanup/vertex_clusters.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "foundation/units.h"
#include "foundation/vertex_order.h"
#include "model/ko_edgetag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/box_tree.h"
#include "platform/kernel/modelling/collapse.h"
#include "platform/kernel/modelling/disjoint_sets.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

QEBposition const& pointOf(VERTEX const* vertex) { return vertex->geometry()->coords(); }

// Where a vertex would stand best, and the tolerance that it would need there.
struct Place {
    QEBposition point;
    double tolerance;
    bool isNew;
};

// The ends of the edges at a vertex. A tolerant edge has one for each of its faces, and its own curve's.
std::vector<QEBposition> edgeEndsAt(VERTEX const* vertex) {
    std::vector<QEBposition> ends;
    for (COEDGE const* const coedge : detail::around(vertex)) {
        EDGE const* const edge = coedge->edge();
        for (bool const isStart : {true, false}) {
            if ((isStart ? coedge->start() : coedge->end()) != vertex) continue;
            bool const isEdgeStart = isStart != (coedge->sense() != 0);
            QEBposition const own = edge->position_at(isEdgeStart ? edge->start_param() : edge->end_param());
            QEBposition const onFace = isStart ? coedge->start_position() : coedge->end_position();
            ends.push_back(is_TEDGE(edge) ? onFace : own);
            ends.push_back(is_TEDGE(edge) && edge->coedge() != coedge ? onFace : own);
        }
    }
    return ends;
}

// A tolerant vertex belongs amid the ends of its edges. A plain one stays, and so does one that they meet exactly.
Place bestPlaceOf(VERTEX* vertex) {
    Place const present{pointOf(vertex), get_tol(vertex, nullptr), false};
    std::vector<QEBposition> const ends = is_TVERTEX(vertex) ? edgeEndsAt(vertex) : std::vector<QEBposition>();
    if (ends.empty()) return present;
    QEBvector sum;
    double away = 0.0;
    for (QEBposition const& end : ends) {
        sum += end - present.point;
        away += end.distance_to_point(present.point);
    }
    double const share = 1.0 / static_cast<double>(ends.size());
    if (away * share <= QEBresabs) return present;
    Place best{present.point + share * sum, 0.0, true};
    for (QEBposition const& end : ends) best.tolerance = std::max(best.tolerance, end.distance_to_point(best.point));
    best.tolerance = detail::tolerance_for(best.tolerance);
    return best;
}

void move(VERTEX* vertex, Place const& place) {
    if (!place.isNew) return;
    for (EDGE* const edge : detail::edges_at(vertex)) // their traces cover the ranges that they have
        if (detail::shape_of(edge)) edge->set_param_range(edge->param_range());
    vertex->set_geometry(new APOINT(place.point));
    static_cast<TVERTEX*>(vertex)->set_tolerance(place.tolerance);
    detail::touch(vertex);
}

// Each goes where it belongs, if they are no duplicates there. Else neither moves.
bool moveApart(VERTEX* a, VERTEX* b) {
    Place const first = bestPlaceOf(a), second = bestPlaceOf(b);
    if (!(first.point.distance_to_point(second.point) > std::max(first.tolerance, second.tolerance))) return false;
    move(a, first);
    move(b, second);
    return true;
}

// Two vertices of a file may have moved apart since, each to its own edge's end. That is little, and less than the
// edges are long.
double mostMoved(EDGE const* first, EDGE const* second) {
    double constexpr ofLength = 0.1;
    return std::min({0.01 * ko_millimetre(), ofLength * first->length(), ofLength * second->length()});
}

// Where a loop ends an edge at one vertex and goes on from another. No loop jumps, so they are one, however far their
// tolerances reach. Each may miss the edge's end by its tolerance and the resolution.
std::vector<std::vector<VERTEX*>> tornCorners(ENTITY* shellOrBody) {
    std::vector<std::vector<VERTEX*>> found;
    for (ENTITY* const loop : ::found(api_get_loops, shellOrBody))
        for (COEDGE const* const side : detail::ring(static_cast<LOOP*>(loop))) {
            VERTEX *const end = side->end(), *const start = side->next() ? side->next()->start() : end;
            if (end == start || !end || !start || !end->geometry() || !start->geometry()) continue;
            double const reach = end->tolerance() + start->tolerance() + 2 * QEBresabs;
            double const apart = pointOf(end).distance_to_point(pointOf(start));
            if (apart <= reach || apart <= mostMoved(side->edge(), side->next()->edge())) found.push_back({end, start});
        }
    return found;
}

bool areJoinedWithin(double reach, VERTEX const* a, VERTEX const* b) {
    return std::ranges::any_of(
        detail::edges_at(a), [&](EDGE const* edge) { return GetOtherVertex(edge, a) == b && edge->length() <= reach; });
}

// Tells whether two vertices within reach of each other are one, and moves apart what can be.
class Judge {
public:
    explicit Judge(Ko_VertexUtil const& util) : util_(util) {}

    // An edge no longer than points may be apart joins them however badly they fit.
    bool areNeighbours(VERTEX* a, VERTEX* b) const {
        return areJoinedWithin(isFar(a, b) ? QEBresabs : get_tol(a, b), a, b);
    }
    bool areOne(VERTEX* a, VERTEX* b) const {
        if (isFar(a, b) && !mayMove_) return false;
        if (mayMove_ && (isFar(a, b) || apart(a, b) > 0.0001 * millimetre_) && moveApart(a, b)) return false;
        return !isFar(a, b) || mayPinch_ || !util_.WillReplacementLeadToNMVer(a, b);
    }

private:
    static double apart(VERTEX const* a, VERTEX const* b) { return pointOf(a).distance_to_point(pointOf(b)); }
    // Beyond these lengths a tolerance may tell of a bad fit, not of a duplicate.
    bool isFar(VERTEX* a, VERTEX* b) const {
        return apart(a, b) > 0.01 * millimetre_ || get_tol(a, b) > 0.05 * millimetre_;
    }

    Ko_VertexUtil const& util_;
    double const millimetre_ = ko_millimetre();
    bool const mayMove_ = optionValue(Ko_OptionDoc::ChangeVertexGeom);
    bool const mayPinch_ = optionValue(Ko_OptionDoc::AllowNonManiVertex);
};

// By their distance from the first one; those without a finite point are left out.
std::vector<VERTEX*> sortedVertices(ENTITY* shellOrBody) {
    ENTITY_LIST const all = found(api_get_vertices, shellOrBody);
    double largest = 0.0;
    tolm_array_ptr<vertex_dist_sq> const records(make_sorted_vert_array(all, largest));
    std::vector<VERTEX*> vertices;
    for (int i = 0; i < all.iteration_count(); ++i)
        if (std::isfinite(records[i].dist_sq)) vertices.push_back(records[i].vertex);
    return vertices;
}

// Curves may be longer than their vertices are apart. One that leads round comes back, others would be left closed.
bool isCrossing(EDGE const* edge, double reach) {
    double const length = edge->length();
    return length <= reach && edge->geometry() &&
           edge->position_at(edge->start_param()).distance_to_point(edge->position_at(edge->end_param())) >
               0.5 * length;
}

// Of those that live.
void replaceByLast(ENTITY_LIST const& vertices, Ko_VertexUtil& util) {
    VORNDynamicArray<ENTITY*> left;
    std::vector<int> places;
    for (ENTITY* const vertex : vertices) {
        if (vertex->dead()) continue;
        places.push_back(left.count());
        left.add(vertex);
    }
    foldTogether(places, [&](int removed, int kept) {
        auto* first = static_cast<VERTEX*>(left[removed]);
        auto* second = static_cast<VERTEX*>(left[kept]);
        if (is_TVERTEX(second) && !is_TVERTEX(first)) std::swap(first, second);
        util.replaceVtxByAdjacentVtx(first, second, is_TVERTEX(second), left, kept);
    });
}

// Merges vertices that are one into the last of them. False: they stay as they are.
bool mergeAll(std::vector<VERTEX*> const& heap, Ko_VertexUtil& util) {
    ENTITY_LIST vertices;
    double reach = QEBresabs;
    for (VERTEX* const vertex : heap) {
        vertices.add(vertex);
        reach = std::max(reach, vertex->tolerance());
    }

    auto const isBetween = [&](EDGE const* edge) {
        return edge->start() != edge->end() && vertices.lookup(edge->start()) >= 0 &&
               vertices.lookup(edge->end()) >= 0 && (edge->length() <= reach || isCrossing(edge, 3.0 * reach));
    };
    std::vector<EDGE*> between;
    bool hasOthers = false; // else a body would shrink to nothing
    for (VERTEX* const vertex : heap)
        for (EDGE* const edge : detail::edges_at(vertex)) {
            if (!isBetween(edge))
                hasOthers = true;
            else if (edge->start() == vertex)
                between.push_back(edge);
        }
    if (!hasOthers) return false;
    auto const add = [&](VERTEX* left) { return vertices.add(left), left; };
    bool const hasCollapsed = detail::collapse_small(between, {isBetween, [](VERTEX const*) { return HUGE_VAL; }, add});
    // What is left keeps faces apart. Merged across these edges, the vertices would pinch them.
    if (!std::ranges::all_of(between, &EDGE::dead)) return hasCollapsed;
    replaceByLast(vertices, util);
    return true;
}

// The heaps of vertices that are one because their tolerances say so. Asks areOne(first, second) of those within reach.
template <class AreOne>
std::vector<std::vector<VERTEX*>> heapsOf(std::vector<VERTEX*> const& vertices, AreOne const& areOne) {
    std::vector<std::vector<VERTEX*>> found;
    if (std::ranges::none_of(vertices, [](VERTEX const* vertex) { return is_TVERTEX(vertex); })) return found;
    std::vector<QEBbox> places;
    for (VERTEX const* const vertex : vertices) places.emplace_back(pointOf(vertex));
    detail::box_tree const tree(std::move(places));
    detail::disjoint_sets heaps(vertices.size());
    for (std::size_t own = 0; own < vertices.size(); ++own) {
        // The one that reaches farther finds the other; plain ones needn't look.
        if (!is_TVERTEX(vertices[own])) continue;
        double const reach = vertices[own]->tolerance();
        QEBposition const point = pointOf(vertices[own]);
        tree.visit([&](QEBbox const& box) { return enlarge_box(box, reach + QEBresabs) >> point; },
                   [&](std::size_t other) {
                       double const others = vertices[other]->tolerance();
                       if (others > reach || (others == reach && other <= own)) return;
                       // One that lies beside its edge, not along it, is a little farther from the other end than its
                       // tolerance.
                       if (pointOf(vertices[other]).distance_to_point(point) >= reach + QEBresabs) return;
                       VERTEX *const first = vertices[std::min(own, other)], *const second =
                                                                                 vertices[std::max(own, other)];
                       if (areOne(first, second)) heaps.join(own, other);
                   });
    }
    for (std::vector<std::size_t> const& heap : heaps.sets()) {
        if (heap.size() < 2) continue;
        std::vector<VERTEX*> members;
        QEBbox extent;
        double reach = 0.0;
        for (std::size_t const i : heap) {
            members.push_back(vertices[i]);
            extent |= QEBbox(pointOf(vertices[i]));
            reach = std::max(reach, vertices[i]->tolerance());
        }
        // A chain that leads beyond the tolerance is no heap but a finely divided curve.
        if (extent.diagonal() <= 2 * reach) found.push_back(std::move(members));
    }
    return found;
}

} // namespace

void Ko_VertexUtil::remDuplVerticesByChangeVertGeom() {
    std::vector<ENTITY*> const parts = partsToMerge(body_);
    if (parts.empty()) return;
    Ko_TaskScope const task("RemDuplVerticesByChangeVertGeomStart", "RemDuplVerticesByChangeVertGeomEnd",
                            "RemoveDuplicateVertices");
    settleRecords(body_); // what follows finds edges by them
    for (ENTITY* const each : parts) remEntityDuplVerticesByChangeVertGeom(each);
}

void Ko_VertexUtil::remEntityDuplVerticesByChangeVertGeom(ENTITY* shellOrBody) {
    for (LOOP* const loop : found<LOOP>(shellOrBody)) FixOverlappingEdges(loop);
    std::vector<VERTEX*> vertices = sortedVertices(shellOrBody);
    auto const mergeEach = [&](std::vector<std::vector<VERTEX*>> const& heaps) {
        bool hasMerged = false;
        for (std::vector<VERTEX*> const& heap : heaps)
            if (std::ranges::none_of(heap, &VERTEX::dead)) hasMerged |= mergeAll(heap, *this);
        if (!hasMerged) return false;
        joinWires(shellOrBody);
        vertices = sortedVertices(shellOrBody);
        return true;
    };
    mergeEach(coincidentVertices(vertices));
    // What has merged may reach farther than before. Neighbours come first: a vertex that moves away from a third one
    // loses the tolerance by which the short edge beside it can go.
    Judge const judge(*this);
    auto const areNeighbours = [&](VERTEX* a, VERTEX* b) { return judge.areNeighbours(a, b); };
    auto const areOne = [&](VERTEX* a, VERTEX* b) { return judge.areOne(a, b); };
    while (mergeEach(heapsOf(vertices, areNeighbours)) || mergeEach(tornCorners(shellOrBody)) ||
           mergeEach(heapsOf(vertices, areOne))) {
    }
}

// What pinches a loop

bool Ko_VertexUtil::WillReplacementLeadToNMVer(VERTEX* first, VERTEX* second) const {
    LOOP* shared = nullptr;
    return BelongToSameLoop(first, second, shared) && !HaveCommonEdge(first, second);
}

bool Ko_VertexUtil::BelongToSameLoop(VERTEX* first, VERTEX* second, LOOP*& loop) const {
    ENTITY_LIST ofFirst, ofSecond;
    loops_around_vertex(first, &ofFirst);
    loops_around_vertex(second, &ofSecond);
    for (ENTITY* const each : ofFirst)
        if (ofSecond.lookup(each) >= 0) return loop = static_cast<LOOP*>(each), true;
    return false;
}

bool Ko_VertexUtil::HaveCommonEdge(VERTEX* first, VERTEX* second) const {
    return second && std::ranges::any_of(detail::edges_at(first), [&](EDGE const* edge) {
               return edge->start() == second || edge->end() == second;
           });
}

void Ko_VertexUtil::loops_around_vertex(VERTEX* vertex, ENTITY_LIST* loops) const {
    if (!loops) return;
    for (COEDGE const* const coedge : detail::around(vertex))
        if (coedge->loop()) loops->add(coedge->loop());
}
