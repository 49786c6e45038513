#pragma once

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class BODY;
class EDGE;
class ENTITY;
class ENTITY_LIST;
class LOOP;
class VERTEX;

// Rids one body of vertices that it can do without. Kernel errors pass to the caller.
//
//     Ko_VertexUtil(body->getDef()).removeRedundantVertices();
class VORN_TOLM_EXPORT Ko_VertexUtil {
public:
    explicit Ko_VertexUtil(BODY* body) : body_(body) {}

    // Vertices that merely cut a line, circle or ellipse in two. The framework is told what took their place.
    void removeRedundantVertices();
    bool getPole(EDGE* edge, VERTEX* vertex) const;            // it must stay: at a pole of a face, or on a wire

    // Coincident vertices: the earlier one gives way to the later, and no point moves.
    void remDuplVerticesByReplaceVert();
    void remEntityDuplVerticesByReplaceVert(ENTITY* shellOrBody);

    // Vertices within tolerance of each other. A pair is moved apart where that can be; else the short edge between
    // them is collapsed; else one gives way to the other, which becomes tolerant. Overlapping edges are sewn first.
    void remDuplVerticesByChangeVertGeom();
    void remEntityDuplVerticesByChangeVertGeom(ENTITY* shellOrBody);
    void FixOverlappingEdges(LOOP* loop);                      // two free edges that run back on each other become one

    // One vertex for another. With `edge`, one of those at `removed`, the records of `kept` are in order afterwards.
    void replaceVertex(VERTEX* removed, VERTEX* kept, EDGE* edge) const;

    // The same, and `kept` becomes tolerant: its entry in `vertices` receives the new vertex, or null when that failed. The
    // flag is not read.
    void replaceVtxByAdjacentVtx(VERTEX* removed, VERTEX* kept, bool keptIsTolerant,
                                 VORNDynamicArray<ENTITY*>& vertices, int keptIndex);

    // Renews a vertex's tolerance. In a plain one's place comes a tolerant one, which is returned; null: that failed.
    VERTEX* UpdateTolerance(VERTEX* vertex);

    // To merge two vertices of one loop that no edge joins would pinch the loop.
    bool WillReplacementLeadToNMVer(VERTEX* first, VERTEX* second) const;
    bool BelongToSameLoop(VERTEX* first, VERTEX* second, LOOP*& loop) const;
    bool HaveCommonEdge(VERTEX* first, VERTEX* second) const;
    void loops_around_vertex(VERTEX* vertex, ENTITY_LIST* loops) const;    // adds them

    // The vertices' records of their edge groups; see Ko_EdgeProcessor.
    bool sameEdgeGroup(VERTEX* vertex, EDGE* first, EDGE* second) const;
    bool removeEdgeGroup(VERTEX* vertex, EDGE* edge) const;
    bool checkAndFixEdgeGroup(EDGE* edge);                     // one record at either end. True: that took a change

private:
    BODY* body_;
};
