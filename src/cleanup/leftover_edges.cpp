/*
 * Joins edges at their shared vertices and has the short chains among them collapsed.
 * BuildEdgeVertexGraph lists the vertices and sizes the graph by them, CreateGraph fills it, and
 * ProcessGraph walks each connected group once through CreateChains. Nodes hold plain pointers to
 * vertices and edge counts taken beforehand, so edges are removed only after the walk is over.
 */
#include "cleanup/leftover_edges.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "cleanup/edge_collapse.h"
#include "model/ko_edgetag.h"
#include "model/walks.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/links.h"

GraphNode::~GraphNode() {
    while (next) { // one by one: a node that took the rest along would need a stack as deep as the list
        GraphNode* const behind = std::exchange(next->next, nullptr);
        delete std::exchange(next, behind);
    }
    vertex = nullptr;
}

EdgeVertexGraph::EdgeVertexGraph(int vertexCount) : nodes_(vertexCount), edges_(vertexCount) {}
EdgeVertexGraph::~EdgeVertexGraph() = default;

void EdgeVertexGraph::CreateGraph(ENTITY_LIST const& vertices, ENTITY_LIST const& edges) {
    for (std::size_t i = 0; i < nodes_.size(); ++i) {
        auto* const vertex = static_cast<VERTEX*>(vertices[static_cast<int>(i)]);
        if (!vertex) continue;
        std::vector<EDGE*> const all = detail::edges_at(vertex);
        nodes_[i].reset(new GraphNode{vertex, nullptr, static_cast<int>(i), static_cast<int>(all.size())});
        for (EDGE* const edge : all)
            if (edges.lookup(edge) >= 0) edges_[i].add(edge);
    }
    // A second pass, since a neighbour's edge count is read from its own head node, which must
    // exist by then.
    for (std::size_t i = 0; i < nodes_.size(); ++i)
        for (ENTITY* const edge : edges_[i]) {
            VERTEX* const other = GetOtherVertex(static_cast<EDGE*>(edge), nodes_[i]->vertex);
            int const at = vertices.lookup(other);
            if (at < 0) continue;
            // New nodes go in right behind the head, so the list runs against the order of the
            // edges.
            nodes_[i]->next = new GraphNode{other, nodes_[i]->next, at, nodes_[at]->edgeCount};
        }
}

void EdgeVertexGraph::CreateChains(GraphNode* node, ENTITY_LIST& chain, VORNDynamicArray<bool>& visited) const {
    std::vector<GraphNode const*> open{node};
    while (!open.empty()) {
        GraphNode const* const at = open.back();
        open.pop_back();
        // Nodes in the lists repeat the index of a head, so marking by index ends the walk on
        // rings and on double edges.
        if (!at || std::exchange(visited[at->index], true)) continue;
        chain.add(edges_[at->index]);
        std::size_t const first = open.size();
        for (GraphNode const* next = nodes_[at->index]->next; next; next = next->next) open.push_back(next);
        std::reverse(open.begin() + first, open.end()); // the first neighbour and all behind it come before the second
    }
}

void EdgeVertexGraph::ProcessGraph() {
    VORNDynamicArray<bool> visited(static_cast<int>(nodes_.size()), false);
    ENTITY_LIST chosen;
    for (auto const& node : nodes_) {
        if (!node || visited[node->index]) continue;
        ENTITY_LIST chain;
        CreateChains(node.get(), chain, visited);
        // The count is that of the vertex named first: for edges B-A and B-C it is B, in the
        // middle, but for A-B and B-C it is A, at one end.
        if (chain.count() == 2 && node->edgeCount == 3) chosen.add(chain);
    }
    Ko_EdgeProcessor::removeEdges(
        listOf<Ko_EdgeTag>(chosen), [&](Ko_EdgeTag* edge) { return chosen.lookup(edge->getDef()) >= 0; },
        [](VERTEX const*) { return HUGE_VAL; }, false); // two in a row have no shape to lose
}

EdgeVertexGraph* BuildEdgeVertexGraph(ENTITY_LIST& edges) {
    ENTITY_LIST vertices;
    for (ENTITY* const entity : edges) {
        auto const* const edge = static_cast<EDGE*>(entity);
        vertices.add(edge->start());
        vertices.add(edge->end());
    }
    auto* const graph = new EdgeVertexGraph(vertices.count());
    graph->CreateGraph(vertices, edges);
    return graph;
}

void ProcessLeftOverEdges(ENTITY_LIST& edges) {
    std::unique_ptr<EdgeVertexGraph> const graph(BuildEdgeVertexGraph(edges));
    graph->ProcessGraph();
}
