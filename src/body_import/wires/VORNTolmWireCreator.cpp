/*
 * Turns the wires of a source body into kernel wire bodies, with the catalogues of edges and
 * vertices as shared state and cocoon_ as the place where results collect. ImportWire creates the
 * edges, and FixAllWires gives them coedges and links these at the vertices. Then either the
 * kernel groups the edges into bodies, or the links are walked here to form wires. Attributes
 * follow once the bodies stand, because edges and vertices that are still loose get none. The
 * catalogues must stay filled until then, since these steps look their entities up there.
 */
#include "body_import/wires/VORNTolmWireCreator.h"

#include <vector>

#include "body_import/VORNTolmBRepImporter.h"
#include "body_import/ko_entitytransfer.h"
#include "body_import/source_walk.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "model/ko_bodytag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/scope.h"

using Id = VORNIdentifier;
using Source = VORNBRepExporter;

VORNTolmWireCreator::VORNTolmWireCreator(VORNBRepExporter* source, Gk_ImportContext* context,
                                         VORNTolmBRepImporter* importer)
    : VORNTolmBRepCreator(source, context, importer), wireEdges_(this), wireVertices_(this) {}

VERTEX* VORNTolmWireCreator::GetVertex(Id const& vertex) {
    return vertex.IsValid() ? wireVertices_.GetEntity(vertex, true) : nullptr;
}

// Without `create` this only looks the edge up, so a caller can ask for an edge that was never
// made and gets no new one.
EDGE* VORNTolmWireCreator::GetEdge(Id const& edge, bool create) {
    return edge.IsValid() ? wireEdges_.GetEntity(edge, create) : nullptr;
}

void VORNTolmWireCreator::FlushCatalogues() {
    wireEdges_.Clear();
    wireVertices_.Clear();
}

// What the work made is told by position: with 3 solids before and 5 after, entries 3 and 4 are
// answered. So the work may only append to cocoon_, and bodies that it added before a failure are
// still handed out.
Ko_CocoonTagHandle VORNTolmWireCreator::gather(std::function<void()> const& work) {
    int const before = cocoon_->getSolids().count();
    if (!api_block(work).ok())
        VORNWarningEvent::Fire(
            "A body of wires or points could not be built completely, and what is missing is left out");
    Ko_CocoonTagHandle const made(new Ko_CocoonTag);
    for (int i = before; i < cocoon_->getSolids().count(); ++i) made->insertSolids(cocoon_->getSolids()[i]);
    return made;
}

Ko_CocoonTagHandle VORNTolmWireCreator::ImportWire(Id const& body) {
    if (!GetBRep()) return {};
    VORNDynamicArray<Id> edges;
    forEachPart(*GetBRep(), SourceParts::wiresOfBody, body, [&](Id const& wire) {
        forEachPart(*GetBRep(), SourceParts::edgesOfWire, wire, [&](Id const& edge) { edges.add(edge); });
    });
    // A body without edges is no failure: it gives an empty container, not the empty handle of an
    // unreadable source.
    if (edges.count() == 0) return new Ko_CocoonTag;

    // Runs on every way out, after gather has its result. Edges and vertices that ended up in no
    // body belong to nobody else, so they are deleted here.
    scope_exit const tidyUp([&] {
        absorb_all([&] {
            wireEdges_.DeleteLooseEntities();
            wireVertices_.DeleteLooseEntities();
        });
    });
    return gather([&] {
        bool const connect = !optionValue(Ko_OptionDoc::CreateSingleEdgeWires);
        // All edges must exist before FixAllWires, which walks the catalogue and not this list.
        for (Id const& edge : edges) GetEdge(edge, true);
        FixAllWires(connect);

        std::vector<BODY*> bodies;
        all_or_nothing([&] {
            if (optionValue(Ko_OptionDoc::CreateSeparateWireBodies)) bodies = separateBodies(edges);
            // Also the way out when separate bodies were asked for and none came back, as with a
            // single edge.
            if (bodies.empty()) bodies.push_back(bodyOf(ConstructWire(edges, connect)));
        });
        // The bodies go in before their attributes are transferred, so that a failure in the later
        // steps doesn't lose them.
        for (BODY* const made : bodies) cocoon_->insertSolids(Ko_BodyTag::of(made));
        for (BODY* const made : bodies) TransferAliasAttributes(body, made);
        SetEntityCallback(layerOf(body));
        Gk_ObsWraper observer = Ko_EntityTransfer::fetchObserver(GetImportContext(), "WireBody");
        for (BODY* const made : bodies) finishBody(made, body, observer);
    });
}

std::vector<BODY*> VORNTolmWireCreator::separateBodies(VORNDynamicArray<Id> const& ids) {
    std::vector<EDGE*> edges;
    // Edges that got no coedge are passed over, as ConstructWire does too.
    for (Id const& id : ids)
        if (EDGE* const edge = GetEdge(id, false); edge && edge->coedge()) edges.push_back(edge);
    int count = 0;
    BODY** made = nullptr;
    if (edges.size() > 1) api_make_ewires(static_cast<int>(edges.size()), edges.data(), count, made);
    tolm_array_ptr<BODY*> const bodies(made);
    // With nothing made this is the empty range from null to null, and ImportWire then builds one
    // body itself.
    return {made, made + count};
}

void VORNTolmWireCreator::FixAllWires(bool connect) {
    if (!GetBRep()) return;
    Ko_StageScope const stage("WireEdge", wireEdges_.GetCount(), 1.0, true);
    int done = 0;
    auto const takeEdge = connect ? VORNTolmWVertexPair::TakeEdge : VORNTolmWVertexPair::TakeEdgeAlone;
    wireEdges_.forEachPair([&](VORNTolmWEdgePair const& edge) {
        // The coedge comes from fixEntity, and takeEdge does nothing for an edge without one, so
        // the two can't change places.
        edge.fixEntity();
        takeEdge(edge.GetEntity());
        VORNStartTranslateEntityEvent::Fire("WireEdge", "BRep", ++done);
    });
    // A second pass, because a ring can be put in order only when every edge has joined it. Edges
    // that stand alone have no rings to order.
    if (connect) wireVertices_.forEachPair([](VORNTolmWVertexPair const& vertex) { vertex.fixEntity(); });
}

WIRE* VORNTolmWireCreator::ConstructWire(VORNDynamicArray<Id> const& edges, bool connect) {
    WIRE *first = nullptr, *last = nullptr;
    for (Id const& id : edges) {
        EDGE* const edge = GetEdge(id, true);
        COEDGE* const coedge = edge ? edge->coedge() : nullptr;
        // A coedge that already has a wire was reached from an earlier seed or is listed twice. If
        // A and B meet and C lies apart, A's wire takes B, B is skipped here, and C starts the
        // second wire of the chain.
        if (!coedge || coedge->wire()) continue;
        WIRE* const wire = new WIRE;
        wire->set_coedge(coedge);
        if (connect)
            ConnectWire(wire, coedge);
        else
            coedge->set_wire(wire);
        if (last)
            last->set_next(wire);
        else
            first = wire;
        last = wire;
    }
    return first;
}

// Floods outwards from the seed. A coedge's two links lead into the rings at its two ends, and
// each ring closes, so following both reaches all that hangs together. The wire set on a coedge
// doubles as the mark that it was visited and ends the walk on closed loops.
void VORNTolmWireCreator::ConnectWire(WIRE* wire, COEDGE* seed) {
    std::vector<COEDGE*> reached;
    auto const reach = [&](COEDGE* coedge) {
        if (!coedge || coedge->wire()) return;
        coedge->set_wire(wire);
        reached.push_back(coedge);
    };
    reach(seed);
    // The list grows while it is walked, so it is read by index; an iterator would not survive a
    // reallocation.
    for (std::size_t i = 0; i < reached.size(); ++i) {
        reach(reached[i]->next());
        reach(reached[i]->previous());
    }
}

BODY* VORNTolmWireCreator::bodyOf(WIRE* first) {
    std::vector<SHELL*> shells;
    for (WIRE* const wire : detail::chain(first)) {
        // Each wire leaves the chain, as it is to be the only one in its shell.
        wire->set_next(nullptr);
        SHELL* const shell = new SHELL;
        shell->set_wire(wire);
        wire->set_shell(shell);
        shells.push_back(shell);
    }
    LUMP* const lump = new LUMP;
    detail::set_parts(lump, shells);
    return new BODY(lump);
}

// What the source has beside the shape

void VORNTolmWireCreator::SetEntityCallback(int layer) {
    if (!GetBRepImporter() || !GetBRep()) return;
    Ko_EntityTransfer const transfer(GetAttributeExporter());
    Gk_ObsWraper edgeObserver = Ko_EntityTransfer::fetchObserver(GetImportContext(), "WireEdge");
    wireEdges_.forEachPair([&](VORNTolmWEdgePair const& pair) {
        Id const& id = pair.GetSource();
        // Loose edges are left out of attributes and reports, since ImportWire deletes them at its
        // end.
        if (EDGE* const edge = pair.GetEntity(); !isLoose(edge)) {
            transfer.transferAttributes(edge, id);
            transfer.transferNames(edge, id, Ko_EntityTransfer::Faces); // the bit that users know for wire edges
            if (transfer.wantsLayers()) placeOnLayer(edge, id, layer);
            Ko_EntityTransfer::report(id, edge, Source::VORNBRepTypeEdge);
            edgeObserver.setEntityCallback(id.GetNativeEntity(), edge);
        }
        // Released for loose edges too, and only after the attributes have been read.
        GetBRep()->ReleaseGeometryOfTopology(id, SourceTopology::Edge);
    });

    Gk_ObsWraper vertexObserver = Ko_EntityTransfer::fetchObserver(GetImportContext(), "WireVertex");
    wireVertices_.forEachPair([&](VORNTolmWVertexPair const& pair) {
        Id const& id = pair.GetSource();
        VERTEX* const vertex = pair.GetEntity();
        bool const isInBody = !isLoose(vertex);
        if (isInBody) {
            transfer.transferAttributes(vertex, id);
            transfer.transferNames(vertex, id, Ko_EntityTransfer::Vertices);
            Ko_EntityTransfer::report(id, vertex, Source::VORNBRepTypeVertex);
        }
        GetBRep()->ReleaseGeometryOfTopology(id, SourceTopology::Vertex);
        if (!isInBody) return;
        if (transfer.wantsLayers()) placeOnLayer(vertex, id, layer);
        vertexObserver.setEntityCallback(id.GetNativeEntity(), vertex);
    });
}

// Shared with the point bodies, which pass withLayers as false when the vertex carries the body's
// layers instead.
void VORNTolmWireCreator::finishBody(BODY* made, Id const& source, Gk_ObsWraper& observer, bool withLayers) {
    observer.setEntityCallback(source.GetNativeEntity(), made);
    Ko_EntityTransfer(GetAttributeExporter()).transferAttributes(made, source);
    Ko_EntityTransfer::report(source, made, Source::VORNBRepTypeBody);
    if (withLayers && GetBRepImporter()) GetBRepImporter()->TransferLayers(made, source, GetAttributeExporter());
}
