#pragma once

#include <functional>
#include <vector>

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

#include "body_import/topology/VORNTolmBRepCreator.h"
#include "body_import/wires/VORNTolmWirePairs.h"

class Gk_ObsWraper;
class WIRE;

// Builds the wire bodies and the point bodies of one source body.
//
// Edges that meet at a source vertex share its kernel vertex and lie in one wire, whichever wires the source puts
// them in.
class VORN_TOLM_EXPORT VORNTolmWireCreator : public VORNTolmBRepCreator {
public:
    VORNTolmWireCreator(VORNBRepExporter* source, Gk_ImportContext* context, VORNTolmBRepImporter* importer);

    // Each answers a container of its own; an empty handle when the source can't be read. DoImport lists the bodies of all
    // calls, also of one that an exception ended. With PsetToPolyline on, free vertices come in only if they are a point set,
    // and as polylines.
    Ko_CocoonTagHandle ImportWire(VORNIdentifier const& body);         // one body, with a shell for each wire
    Ko_CocoonTagHandle ImportFreeVertices(VORNIdentifier const& body); // a body for each
    Ko_CocoonTagHandle ImportFreeVerticesAsPolylines(VORNIdentifier const& body);      // an open one for each acorn

    VERTEX* GetVertex(VORNIdentifier const& vertex) override;
    EDGE*   GetEdge(VORNIdentifier const& edge, bool create) override;

    // The steps of ImportWire.
    void  FixAllWires(bool connect);                           // all edges, and their links at the vertices
    void  ConnectWire(WIRE* wire, COEDGE* seed);               // gives the wire all that hangs together with the seed
    void  SetEntityCallback(int layer);                        // attributes and reports; the body's layer, -1 for none

    // A chain of wires: one for all edges that hang together or, without `connect`, one for each edge.
    WIRE* ConstructWire(VORNDynamicArray<VORNIdentifier> const& edges, bool connect);

    // The steps of the polylines: one wire through the edges in their order, whatever the flag; a vertex's attributes.
    WIRE* ConstructWire(VORNDynamicArray<EDGE*> const& edges, bool);
    void  TransferAttribute(VERTEX* created, VORNIdentifier& vertex, VORNIdentifier const& body);

    void FlushCatalogues();                                    // forgets edges and vertices; they stay in the model

private:
    Ko_CocoonTagHandle gather(std::function<void()> const& work);      // under the kernel's guard; what DoImport lists anew
    std::vector<BODY*> separateBodies(VORNDynamicArray<VORNIdentifier> const& edges);  // of edges that hang together, or none
    static BODY* bodyOf(WIRE* first);                          // of a chain of wires, each in a shell of its own
    void finishBody(BODY* made, VORNIdentifier const& source, Gk_ObsWraper& observer, bool withLayers = true);
    void finishPoints(BODY* made, VORNIdentifier const& source, Gk_ObsWraper& observer, bool withLayers);

    VORNTolmWEdgeCatalogue   wireEdges_;
    VORNTolmWVertexCatalogue wireVertices_;
};
