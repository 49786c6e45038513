#pragma once

#include <memory>
#include <vector>

#include "platform/kernel/entities/entity_list.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class VERTEX;

// A vertex in the graph below: at the head of its own list, or behind the head of a neighbour's.
struct VORN_TOLM_EXPORT GraphNode {
    VERTEX*    vertex    = nullptr;
    GraphNode* next      = nullptr;                            // owned: the rest of the list goes with the node
    int        index     = 0;                                  // of the vertex in the graph
    int        edgeCount = 0;                                  // edges of the body at the vertex, short or not

    ~GraphNode();
    GraphNode& operator=(GraphNode&&) = delete;                // neither copied nor moved
};

// The short edges that the kernel's detection left over, joined at their vertices.
//
// Where exactly two of them hang together, and exactly three edges of the body meet at the first vertex of the two,
// both are collapsed. All others stay.
class VORN_TOLM_EXPORT EdgeVertexGraph {
public:
    explicit EdgeVertexGraph(int vertexCount);
    ~EdgeVertexGraph();
    EdgeVertexGraph& operator=(EdgeVertexGraph&&) = delete;    // neither copied nor moved

    void CreateGraph(ENTITY_LIST const& vertices, ENTITY_LIST const& edges);
    void ProcessGraph();

    // Adds all edges that hang together with the node.
    void CreateChains(GraphNode* node, ENTITY_LIST& chain, VORNDynamicArray<bool>& visited) const;

private:
    // An entry a vertex, in the order in which the edges name them.
    std::vector<std::unique_ptr<GraphNode>> nodes_;            // behind each, the other ends of its edges
    std::vector<ENTITY_LIST>                edges_;            // the short ones at each
};

VORN_TOLM_EXPORT EdgeVertexGraph* BuildEdgeVertexGraph(ENTITY_LIST& edges);    // new, the caller's
VORN_TOLM_EXPORT void ProcessLeftOverEdges(ENTITY_LIST& edges);                // builds, processes and deletes it
