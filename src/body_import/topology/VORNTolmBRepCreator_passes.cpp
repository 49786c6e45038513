// What goes over all created entities once more: layers, geometry, vertices, source identifiers.

#include "body_import/topology/VORNTolmBRepCreator.h"

#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

#include "attributes/VORNTolmLayerImporter.h"
#include "body_import/VORNTolmBRepImporter.h"
#include "body_import/ko_entitytransfer.h"
#include "body_import/source_walk.h"
#include "foundation/options.h"
#include "foundation/progress.h"
#include "model/ko_bodytag.h"
#include "model/ko_vertextag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/modelling/links.h"

using Id = VORNIdentifier;
using Source = VORNBRepExporter;

// One run of fixAll over a catalogue. The weights are shares of one body's building: 0.8 for faces
// and 0.2 for edges make up the whole.
struct VORNTolmBRepCreator::Pass {
    char const* kind; // of the stage, the observer and the progress events
    double weight;    // in the building of one body
    char const* typeTag;
    Ko_EntityTransfer::Kind names;
    SourceTopology::Kind topology;
    Gk_ObsWraper& progress;
};

// The :: is needed: without it the name finds this member, which takes one argument, and the call
// doesn't compile.
int VORNTolmBRepCreator::layerOf(Id const& body) const { return ::layerOf(body, attributes_); }

namespace {

// Faces are in no group yet but the layer that they don't share with their body. An edge would seem to lie there, too.
bool hasFaceOnOwnLayer(ENTITY* created) {
    // Faces and vertices stop here and so inherit the body's layer.
    if (!is_EDGE(created)) return false;
    // One such face is enough. A coedge without a loop has no face to ask and is passed over.
    for (COEDGE const* const side : detail::ring(static_cast<EDGE*>(created)))
        if (side->loop() && find_attrib(side->loop()->face(), ATTRIB_QEBCOLLECTION_TYPE)) return true;
    return false;
}

} // namespace

void VORNTolmBRepCreator::placeOnLayer(ENTITY* created, Id const& source, int bodyLayer) const {
    if (!importer_) return;
    // With the body on layer 5, an edge passes on 5, but -1, for none, as soon as one of its faces
    // has a collection of its own. The faces must therefore have their layers before the edges
    // come here.
    int const inherited = hasFaceOnOwnLayer(created) ? -1 : bodyLayer;
    importer_->TransferLayers(created, source, attributes_, nullptr, inherited);
}

// Takes each pair through all its steps before the next one. The caller ends the progress phase,
// since more work may belong to it.
template <class Catalogue>
void VORNTolmBRepCreator::fixAll(Catalogue& entities, Pass const& pass, int bodyLayer) {
    Ko_EntityTransfer const transfer(attributes_);
    int const count = entities.GetCount();
    pass.progress.setMax(count);
    Ko_StageScope const stage(pass.kind, count, pass.weight, true);
    Gk_ObsWraper observer = Ko_EntityTransfer::fetchObserver(context_, pass.kind);
    int done = 0;
    entities.forEachPair([&](auto const& pair) {
        // Comes before the release below, as it reads the source's geometry of this entity.
        pair.fixEntity();
        Id const& id = pair.GetSource();
        ENTITY* const made = pair.GetEntity();
        transfer.transferAttributes(made, id);
        transfer.transferNames(made, id, pass.names);
        if (transfer.wantsLayers()) placeOnLayer(made, id, bodyLayer);
        observer.setEntityCallback(id.GetNativeEntity(), made);
        Ko_EntityTransfer::report(id, made, pass.typeTag);
        source_->ReleaseGeometryOfTopology(id, pass.topology);
        pass.progress.setDone(++done);
        VORNStartTranslateEntityEvent::Fire(pass.kind, "BRep", done);
    });
}

// Edges are laid on the surfaces of their faces, and faces are turned round when all else is done.
void VORNTolmBRepCreator::FixAllEntities(Id const& body) {
    // fixAll uses both without asking, and this method can be called without build, which checks
    // them too.
    if (!source_ || !context_) return;
    int const layer = layerOf(body);
    // Faces go first: the coedges below skip a face without a surface, and the edges look at the
    // layers given here.
    fixAll(faces_,
           {"Face", 0.8, Source::VORNBRepTypeFace, Ko_EntityTransfer::Faces, SourceTopology::Face,
            Ko_OptionDoc::ImportSurfacePhase},
           layer);
    VORNGeometryExporter* geometry = nullptr;
    bool const isServed = source_->GetGeometryExporter(geometry).IsSuccess() && geometry;
    // Between faces and edges, because a parameter curve is converted against the surface of its
    // face. Faces whose traces were taken over already are left alone by the pair itself.
    if (isServed && optionValue(Ko_OptionDoc::UseDefaultGeomImporter))
        coedges_.forEachPair([&](VORNTolmCoedgePair const& coedge) {
            coedge.fixEntity();
            source_->ReleaseGeometryOfTopology(coedge.GetSource(), SourceTopology::Coedge);
        });
    Ko_OptionDoc::ImportSurfacePhase.setOver();

    Ko_EntityTransfer const transfer(attributes_);
    Gk_ObsWraper observer = Ko_EntityTransfer::fetchObserver(context_, "Loop");
    loops_.forEachPair([&](VORNTolmLoopPair const& loop) {
        loop.fixEntity();
        transfer.transferAttributes(loop.GetEntity(), loop.GetSource(), false);
        observer.setEntityCallback(loop.GetSource().GetNativeEntity(), loop.GetEntity());
        Ko_EntityTransfer::report(loop.GetSource(), loop.GetEntity(), Source::VORNBRepTypeLoop);
        source_->ReleaseGeometryOfTopology(loop.GetSource(), SourceTopology::Loop);
    });

    // Each edge notes at most one course in its fixEntity.
    courses_.reserve(static_cast<std::size_t>(edges_.GetCount()));
    fixAll(edges_,
           {"Edge", 0.2, Source::VORNBRepTypeEdge, Ko_EntityTransfer::Edges, SourceTopology::Edge,
            Ko_OptionDoc::ImportCurvePhase},
           layer);
    // Needs the courses of all edges, so it can't be part of the pass above. It empties courses_,
    // and still fetches traces for edges that got no curve.
    settleCreatedFaces();
    faces_.forEachPair([](VORNTolmFacePair const& face) { face.fixEntity2(); });
    Ko_OptionDoc::ImportCurvePhase.setOver();
}

// All edges of a vertex at once: one by one, each would be looked for among those before it.
void VORNTolmBRepCreator::FixVertices() {
    using End = std::pair<VERTEX*, EDGE*>;
    // An edge from A to B stands here twice, as (A, edge) and (B, edge).
    std::vector<End> ends;
    ends.reserve(2 * edges_.GetEntities().size());
    for (EDGE* const edge : edges_.GetEntities()) {
        if (edge->start()) ends.emplace_back(edge->start(), edge);
        // A closed edge meets its vertex with both ends but is entered once.
        if (edge->end() && edge->end() != edge->start()) ends.emplace_back(edge->end(), edge);
    }
    // Brings the ends of one vertex together. Edges e1 from A to B and e2 from B to A give A: e1,
    // e2 and B: e1, e2, each in catalogue order because the sort is stable. The order of the
    // vertices follows their addresses and doesn't matter, as each is handled alone.
    std::ranges::stable_sort(ends, std::less(), &End::first);

    // The inner loop moves the iterator on, by at least one, to the first end of the next vertex.
    for (auto first = ends.begin(); first != ends.end();) {
        VERTEX* const vertex = first->first;
        std::vector<EDGE*> met;
        for (; first != ends.end() && first->first == vertex; ++first) met.push_back(first->second);
        // The whole list is only handed to a vertex that has no edges yet; one that has some gets
        // the new ones added.
        if (!vertex->edge())
            vertex->set_edges(std::move(met));
        else
            for (EDGE* const edge : met) vertex->add_edge(edge);
    }
}

// Works on the lists that FixVertices filled, so it must come after it.
void VORNTolmBRepCreator::MinimizeVertexReferals() {
    for (VERTEX* const vertex : vertices_.GetEntities()) minimizeVertexReferals(Ko_VertexTag::of(vertex));
}

// Runs after the assembly, which fills lumps_ and the container; before it, lumps and bodies would
// go without their attributes.
void VORNTolmBRepCreator::SetAssociationData(Id const& body) {
    if (!context_) return;
    Ko_EntityTransfer const transfer(attributes_);
    int const layer = layerOf(body);

    Gk_ObsWraper vertexObserver = Ko_EntityTransfer::fetchObserver(context_, "Vertex");
    vertices_.forEachPair([&](VORNTolmVertexPair const& pair) {
        Id const& id = pair.GetSource();
        VERTEX* const vertex = pair.GetEntity();
        transfer.transferAttributes(vertex, id);
        Ko_EntityTransfer::report(id, vertex, Source::VORNBRepTypeVertex);
        transfer.transferNames(vertex, id, Ko_EntityTransfer::Vertices);
        if (transfer.wantsLayers()) placeOnLayer(vertex, id, layer);
        vertexObserver.setEntityCallback(id.GetNativeEntity(), vertex);
    });

    Gk_ObsWraper lumpObserver = Ko_EntityTransfer::fetchObserver(context_, "Lump");
    // Empty, and so without effect, for bodies built from sheets or loose faces.
    for (auto const& [id, lump] : lumps_) {
        transfer.transferAttributes(lump, id, false);
        lumpObserver.setEntityCallback(id.GetNativeEntity(), lump);
    }

    Gk_ObsWraper bodyObserver = Ko_EntityTransfer::fetchObserver(context_, "TplgyBody");
    // Loose faces may end up in several bodies; each then gets the attributes of the same source
    // body.
    for (Ko_BodyTag* const view : cocoon_->extractSolids()) {
        BODY* const made = view->getDef();
        transfer.transferAttributes(made, body);
        if (importer_) importer_->TransferLayers(made, body, attributes_);
        bodyObserver.setEntityCallback(body.GetNativeEntity(), made);
        Ko_EntityTransfer::report(body, made, Source::VORNBRepTypeBody);
    }
}
