// Vertices within tolerance of each other.

#include <algorithm>
#include <cmath>
#include <vector>

#include "cleanup/ko_edgeprocessor.h"
#include "cleanup/ko_vertexutil.h"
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
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

QEBposition const& pointOf(VERTEX const* vertex) { return vertex->geometry()->coords(); }

double distance(VERTEX const* a, VERTEX const* b) { return pointOf(a).distance_to_point(pointOf(b)); }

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

// Tells whether two vertices are one, and moves apart what can be.
class Judge {
public:
    explicit Judge(Ko_VertexUtil const& util) : util_(util) {}

    bool areOne(VERTEX* a, VERTEX* b, double apart) const {
        double const reach = get_tol(a, b);
        if (apart >= reach) return false;
        // Beyond these lengths a tolerance may tell of a bad fit, not of a duplicate.
        bool const isFar = apart > 0.01 * millimetre_ || reach > 0.05 * millimetre_;
        if (isFar && !mayMove_) return false;
        if (mayMove_ && (isFar || apart > 0.0001 * millimetre_) && moveApart(a, b)) return false;
        return !isFar || mayPinch_ || !util_.WillReplacementLeadToNMVer(a, b);
    }

private:
    Ko_VertexUtil const& util_;
    double const millimetre_ = ko_millimetre();
    bool const mayMove_ = optionValue(Ko_OptionDoc::ChangeVertexGeom);
    bool const mayPinch_ = optionValue(Ko_OptionDoc::AllowNonManiVertex);
};

// The edges between two vertices that lie within their tolerances.
std::vector<EDGE*> shortEdgesBetween(VERTEX* a, VERTEX* b) {
    std::vector<EDGE*> edges = detail::edges_at(a);
    double const reach = get_tol(a, b);
    std::erase_if(edges,
                  [&](EDGE const* edge) { return (edge->start() != b && edge->end() != b) || edge->length() > reach; });
    return edges;
}

// Returns what stands there then. Null: they keep faces apart, or nothing would be left without them.
VERTEX* collapse(std::vector<EDGE*> const& edges) {
    EDGE const* const first = edges.front();
    if (detail::edges_at(first->start()).size() == edges.size() &&
        detail::edges_at(first->end()).size() == edges.size())
        return nullptr;
    VERTEX* kept = nullptr;
    for (bool goesOn = true; goesOn;) { // one that keeps faces apart no longer does when another has gone
        goesOn = false;
        for (EDGE* const edge : edges) {
            VERTEX* const left = edge->dead() ? nullptr : Ko_EdgeProcessor::removeEdge(Ko_EdgeTag::of(edge), false);
            if (!left) continue;
            kept = left;
            goesOn = true;
        }
    }
    return kept;
}

// Returns the vertex to go on with; null: no edge here can be collapsed.
VERTEX* collapseOneAt(VERTEX* vertex, Judge const& judge) {
    for (EDGE* const edge : detail::edges_at(vertex)) {
        VERTEX* const other = GetOtherVertex(edge, vertex);
        if (!other || other == vertex || !other->geometry() || edge->length() >= get_tol(vertex, other)) continue;
        if (!judge.areOne(vertex, other, edge->length())) continue;
        if (VERTEX* const kept = collapse(shortEdgesBetween(vertex, other))) return kept;
    }
    return nullptr;
}

// Edges within the tolerance of a vertex go first. Else the vertices at their far ends could be merged across them, and
// pinch the faces between.
void collapseAtTolerantVertices(ENTITY* shellOrBody, Judge const& judge) {
    for (ENTITY* const entity : found(api_get_vertices, shellOrBody)) {
        auto* vertex = static_cast<VERTEX*>(entity);
        while (vertex && !vertex->dead() && is_TVERTEX(vertex) && vertex->geometry())
            vertex = collapseOneAt(vertex, judge);
    }
}

// The vertices of a shell or wire body, by their distance from the first one. Of two that become one, one entry
// remains.
class Duplicates {
public:
    Duplicates(Ko_VertexUtil& util, ENTITY* shellOrBody) : util_(util) {
        double largest = 0.0;
        ENTITY_LIST const all = found(api_get_vertices, shellOrBody);
        tolm_array_ptr<vertex_dist_sq> const records(make_sorted_vert_array(all, largest));
        for (int i = 0; i < all.iteration_count(); ++i)
            if (std::isfinite(records[i].dist_sq)) vertices_.add(records[i].vertex);
    }

    void mergeCoincident() {
        std::vector<VERTEX*> all;
        for (int i = 0; i < vertices_.count(); ++i) all.push_back(at(i));
        for (std::vector<int> const& cluster : coincidentVertices(all))
            foldTogether(cluster, [&](int i, int j) { merge(i, j); });
    }

    // A tolerant vertex looks as far as it reaches. So one of each pair finds the other, and plain ones needn't look.
    void mergeWithinTolerance(Judge const& judge) {
        std::vector<int> waiting;
        std::vector<QEBbox> places;
        for (int i = 0; i < vertices_.count(); ++i) {
            places.push_back(at(i) ? QEBbox(pointOf(at(i))) : QEBbox());
            if (at(i) && is_TVERTEX(at(i))) waiting.push_back(i);
        }
        if (waiting.empty()) return;
        detail::box_tree const tree(std::move(places));
        for (std::size_t next = 0; next < waiting.size(); ++next) {
            int own = waiting[next];
            if (!at(own)) continue;
            QEBposition const point = pointOf(at(own));
            double const reach = at(own)->tolerance();
            std::vector<int> near;
            tree.visit([&](QEBbox const& box) { return enlarge_box(box, reach) >> point; },
                       [&](std::size_t i) { near.push_back(static_cast<int>(i)); });
            std::sort(near.begin(), near.end());
            bool hasMerged = false;
            for (int const other : near) {
                if (other == own || !at(other) || !at(own)) continue;
                int const first = std::min(own, other), second = std::max(own, other);
                if (!judge.areOne(at(first), at(second), distance(at(first), at(second)))) continue;
                int const left = merge(first, second);
                if (left == none) continue;
                own = left;
                hasMerged = true;
            }
            if (hasMerged) waiting.push_back(own); // it may reach farther now
        }
    }

private:
    static constexpr int none = -1;

    VERTEX* at(int i) const {
        auto* const vertex = static_cast<VERTEX*>(vertices_[i]);
        return vertex && !vertex->dead() ? vertex : nullptr; // a collapse takes others along
    }

    // The first gives way, unless only the second is tolerant. Returns the entry that is left; none: both are.
    int merge(int i, int j) {
        if (!at(i) || !at(j)) return none;
        if (std::vector<EDGE*> const edges = shortEdgesBetween(at(i), at(j)); !edges.empty()) {
            APOINT const* const point = at(i)->geometry();
            VERTEX* const kept = collapse(edges);
            if (!kept) return none;
            if (kept->geometry() == point) std::swap(i, j);
            vertices_[j] = kept;
        } else {
            if (is_TVERTEX(at(j)) && !is_TVERTEX(at(i))) std::swap(i, j);
            util_.replaceVtxByAdjacentVtx(at(i), at(j), is_TVERTEX(at(j)), vertices_, j);
        }
        vertices_[i] = nullptr;
        return j;
    }

    Ko_VertexUtil& util_;
    VORNDynamicArray<ENTITY*> vertices_;
};

} // namespace

void Ko_VertexUtil::remDuplVerticesByChangeVertGeom() {
    ENTITY_LIST shells;
    if (!api_get_shells(body_, shells).ok()) return;
    Ko_TaskScope const task("RemDuplVerticesByChangeVertGeomStart", "RemDuplVerticesByChangeVertGeomEnd",
                            "RemoveDuplicateVertices");
    settleRecords(body_);                       // what follows finds edges by them
    if (shells.count() == 0) shells.add(body_); // a wire body
    for (ENTITY* const each : shells) remEntityDuplVerticesByChangeVertGeom(each);
}

void Ko_VertexUtil::remEntityDuplVerticesByChangeVertGeom(ENTITY* shellOrBody) {
    for (ENTITY* const loop : found(api_get_loops, shellOrBody)) FixOverlappingEdges(static_cast<LOOP*>(loop));
    Judge const judge(*this);
    collapseAtTolerantVertices(shellOrBody, judge);
    Duplicates duplicates(*this, shellOrBody);
    duplicates.mergeCoincident();
    duplicates.mergeWithinTolerance(judge);
}

// What pinches a loop

bool Ko_VertexUtil::WillReplacementLeadToNMVer(VERTEX* first, VERTEX* second) const {
    LOOP* shared = nullptr;
    return BelongToSameLoop(first, second, shared) && !HaveCommonEdge(first, second);
}

bool Ko_VertexUtil::BelongToSameLoop(VERTEX* first, VERTEX* second, LOOP*& loop) const {
    if (!first || !second) return false;
    ENTITY_LIST ofFirst, ofSecond;
    loops_around_vertex(first, &ofFirst);
    loops_around_vertex(second, &ofSecond);
    for (ENTITY* const each : ofFirst)
        if (ofSecond.lookup(each) >= 0) return loop = static_cast<LOOP*>(each), true;
    return false;
}

bool Ko_VertexUtil::HaveCommonEdge(VERTEX* first, VERTEX* second) const {
    if (!first || !second) return false;
    std::vector<EDGE*> const edges = detail::edges_at(first);
    return std::any_of(edges.begin(), edges.end(), [&](EDGE const* edge) {
        return first == second || edge->start() == second || edge->end() == second;
    });
}

void Ko_VertexUtil::loops_around_vertex(VERTEX* vertex, ENTITY_LIST* loops) const {
    if (!loops) return;
    for (COEDGE const* const coedge : detail::around(vertex))
        if (coedge->loop()) loops->add(coedge->loop());
}
