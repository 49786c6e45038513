/*
 * Collapses short edges into a vertex and answers questions about edges and the vertices they
 * share. The topology changes themselves are made by the detail functions; the code here turns
 * tags into kernel edges, passes on the caller's tests and, on request, renews tolerances at the
 * vertex that is left. That renewal can put another vertex in its place, so callers must go on
 * with the returned one.
 */
#include "cleanup/edge_collapse.h"

#include <algorithm>
#include <vector>

#include "cleanup/spline_repairs.h"
#include "model/ko_edgetag.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/collapse.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// The collapse made sure of the vertex. A tolerant edge may still need wider ends: then another vertex stands there.
VERTEX* renewTolerancesAt(VERTEX* vertex) {
    for (EDGE* const edge : detail::edges_at(vertex)) {
        // Noted before the tolerance is set, since both the edge and its vertex may be replaced by
        // that. The same end of the new edge then gives the vertex that now stands there.
        bool const starts = edge->start() == vertex;
        EDGE* now = edge;
        Ko_EdgeTag::of(edge)->setTolerance(&now, true);
        vertex = starts ? now->start() : now->end();
    }
    if (is_TVERTEX(vertex)) static_cast<TVERTEX*>(vertex)->set_update(1);
    return vertex;
}

// What one entity and another have in common.
ENTITY_LIST common(void (*get)(ENTITY*, ENTITY_LIST&, PAT_NEXT_TYPE), ENTITY* first, ENTITY* second) {
    ENTITY_LIST ofFirst, ofSecond, both;
    get(first, ofFirst, 0);
    get(second, ofSecond, 0);
    for (ENTITY* const each : ofFirst)
        if (ofSecond.lookup(each) >= 0) both.add(each);
    return both;
}

// When an edge between them has shrunk to a vertex.
bool meetInOnePoint(FACE* first, FACE* second) {
    return common(get_vertices, first, second).count() == 1 && common(get_edges, first, second).count() == 1;
}

bool isPoint(bs3_curve_def const* shape) {
    int count = 0;
    QEBposition* found = nullptr;
    bs3_curve_control_points(shape, count, found);
    tolm_array_ptr<QEBposition> const poles(found);
    // A spline stays within the hull of its control points, so if all of them coincide with the
    // first, the whole curve is a point.
    return std::all_of(found, found + count, [&](QEBposition const& pole) {
        return Gk_Func::equal(0.0, pole.distance_to_point(found[0]), Gk_Def::FuzzPos);
    });
}

} // namespace

VERTEX* Ko_EdgeProcessor::removeEdge(Ko_EdgeTag* edge, bool renewTolerances) {
    if (!edge) return nullptr;
    VERTEX* const kept = detail::collapse(edge->getDef()).value_or(nullptr);
    return kept && renewTolerances ? renewTolerancesAt(kept) : kept;
}

bool Ko_EdgeProcessor::removeEdges(VORNDynamicArray<Ko_EdgeTag*> const& edges,
                                   std::function<bool(Ko_EdgeTag*)> const& isSmall,
                                   std::function<double(VERTEX const*)> const& reach, bool renewTolerances) {
    std::vector<EDGE*> all;
    for (Ko_EdgeTag* const edge : edges) all.push_back(edge->getDef());
    // The kernel side works on edges while isSmall wants tags, hence the wrapper. It refers to the
    // caller's function and is good for this call only. Without renewal a null function is passed.
    return detail::collapse_small(std::move(all), {[&](EDGE* edge) { return isSmall(Ko_EdgeTag::of(edge)); }, reach,
                                                   renewTolerances ? renewTolerancesAt : nullptr});
}

bool Ko_EdgeProcessor::isEdgeCurveDegenerate(Ko_EdgeTag* tag, double tolerance) {
    if (!tag) return false;
    EDGE const* const edge = tag->getDef();
    if (intcurve const* const shape = ko_spline_of(edge); shape && isPoint(shape->cur())) return true;
    bool isShort = false;
    // The small addition lets an edge exactly as long as the tolerance count as short. If
    // measuring fails, the answer stays false.
    error_trap([&] { isShort = detail::is_shorter(edge, tolerance + QEBresmch); });
    return isShort;
}

void Ko_EdgeProcessor::replaceVertex(VERTEX* removed, VERTEX* kept, EDGE* edge, bool* touching) {
    if (!removed || !kept || removed == kept) return;
    ENTITY_LIST faces;
    if (edge) get_faces(edge, faces);
    detail::replace(removed, kept);
    if (edge) detail::settle(kept); // the edge joins the groups at its two ends
    // In all other cases the flag isn't written, so the caller has to give it a value beforehand.
    if (touching && faces.count() == 2)
        *touching = meetInOnePoint(static_cast<FACE*>(faces[0]), static_cast<FACE*>(faces[1]));
}

VERTEX* GetOtherVertex(EDGE const* edge, VERTEX const* vertex) {
    if (!edge || !vertex) return nullptr;
    if (edge->start() == vertex) return edge->end();
    return edge->end() == vertex ? edge->start() : nullptr;
}

VERTEX* GetCommonVertex(EDGE const* first, EDGE const* second) {
    if (!first || !second) return nullptr;
    // Two edges that form a ring share both vertices; the start of the first one is returned then.
    for (VERTEX* const vertex : {first->start(), first->end()})
        if (vertex && (vertex == second->start() || vertex == second->end())) return vertex;
    return nullptr;
}
