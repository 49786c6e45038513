// Vertices that lie on each other, and how one takes another's place.

#include <vector>

#include "cleanup/edge_collapse.h"
#include "cleanup/vertex_cleanup.h"
#include "cleanup/vertex_clusters.h"
#include "model/walks.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/runtime/blocks.h"

// Merges coincident vertices part by part, then mends what the merging has upset. A part's
// vertices are gathered and clustered before the first one is replaced. Records are settled next,
// wires are joined if there was a cluster, and tolerances come last, when the kept vertices have
// taken over their edges. The single replacement and the tolerance update also serve callers that
// hold their vertices in an array.
void Ko_VertexUtil::remDuplVerticesByReplaceVert() {
    for (ENTITY* const each : partsToMerge(body_)) remEntityDuplVerticesByReplaceVert(each);
}

void Ko_VertexUtil::remEntityDuplVerticesByReplaceVert(ENTITY* shellOrBody) {
    std::vector<VERTEX*> vertices;
    for (VERTEX* const vertex : found<VERTEX>(shellOrBody)) vertices.push_back(vertex);
    std::vector<std::vector<VERTEX*>> const clusters = coincidentVertices(vertices);
    for (std::vector<VERTEX*> const& cluster : clusters)
        foldTogether(cluster, [&](VERTEX* removed, VERTEX* kept) { replaceVertex(removed, kept, nullptr); });
    settleRecords(shellOrBody);
    if (!clusters.empty()) joinWires(shellOrBody);
    for (std::vector<VERTEX*> const& cluster : clusters) { // one that went may have been more tolerant
        // Folding leaves the last of a cluster alive; the others must not be touched any more.
        VERTEX* const kept = cluster.back();
        if (detail::exceeds(detail::vertex_gap(kept), kept->tolerance())) UpdateTolerance(kept);
    }
}

void Ko_VertexUtil::replaceVertex(VERTEX* removed, VERTEX* kept, EDGE* edge) const {
    Ko_EdgeProcessor::replaceVertex(removed, kept, edge, nullptr);
}

void Ko_VertexUtil::replaceVtxByAdjacentVtx(VERTEX* removed, VERTEX* kept, bool, VORNDynamicArray<ENTITY*>& vertices,
                                            int keptIndex) {
    if (removed && kept) replaceVertex(removed, kept, removed->edge());
    // A plain vertex gives way to a new TVERTEX, so the slot must take the returned pointer. A
    // null kept vertex leaves null there.
    vertices[keptIndex] = UpdateTolerance(kept);
}

VERTEX* Ko_VertexUtil::UpdateTolerance(VERTEX* vertex) {
    if (!vertex) return nullptr;
    if (is_TVERTEX(vertex)) {
        update_vertex_tolerance(vertex);
        return vertex;
    }
    TVERTEX* tolerant = nullptr;
    api_block([&] { check_outcome(api_replace_vertex_with_tvertex(vertex, tolerant)); });
    return tolerant;
}
