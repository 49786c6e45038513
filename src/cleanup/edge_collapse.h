#pragma once

#include <functional>

#include "platform/kernel/entities/entity_list.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class EDGE;
class VERTEX;
class Ko_EdgeTag;

// Collapses an edge into one of its vertices.
//
// A vertex records one edge of each edge group at it: of the edges that a walk around the vertex connects, from coedge
// to partner and along the loops. Faces that touch at nothing but the vertex have groups of their own. removeEdge
// keeps the records so. Kernel errors pass to the caller.
class VORN_TOLM_EXPORT Ko_EdgeProcessor {
public:
    // What stands at the place afterwards: the vertex with the larger tolerance, else the start, or a new one where that
    // had to become tolerant. The other one, the edge, and every loop and face that is left without extent are deleted.
    // Null when nothing is left there, and when nothing has changed: the edge is all that keeps two faces apart.
    static VERTEX* removeEdge(Ko_EdgeTag* edge, bool renewTolerances);     // of the other edges at that vertex

    // Collapses those that are small, and their neighbours that are small then; see detail::collapse_small. What lies within
    // reach of a vertex is one with it. False: nothing has changed.
    static bool removeEdges(VORNDynamicArray<Ko_EdgeTag*> const& edges, std::function<bool(Ko_EdgeTag*)> const& isSmall,
                            std::function<double(VERTEX const*)> const& reach, bool renewTolerances);

    static bool isEdgeCurveDegenerate(Ko_EdgeTag* edge, double tolerance);     // a point, or no longer than this

    // `removed` hands its edges, records and attributes to `kept` and is deleted. `edge` is the one being collapsed, or
    // null. `touching`, when given and when the edge has two faces, tells whether these now meet at `kept` alone.
    static void replaceVertex(VERTEX* removed, VERTEX* kept, EDGE* edge, bool* touching);

    static bool sameEdgeGroup(VERTEX* vertex, EDGE* first, EDGE* second);
    static bool removeEdgeGroup(VERTEX* vertex, EDGE* edge);   // drops the record of the edge's group. False: none
};

VORN_TOLM_EXPORT VERTEX* GetOtherVertex(EDGE const* edge, VERTEX const* vertex);   // null: not a vertex of the edge
VORN_TOLM_EXPORT VERTEX* GetCommonVertex(EDGE const* first, EDGE const* second);   // null: none
