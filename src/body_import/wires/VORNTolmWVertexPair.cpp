#include "body_import/wires/VORNTolmWVertexPair.h"

#include "body_import/source_walk.h"
#include "body_import/topology/VORNTolmBRepCreator.h"
#include "body_import/topology/VORNTolmVertexPair.h"
#include "foundation/options.h"
#include "platform/connector/option_doc.h"

void VORNTolmWVertexPair::initSecond() { placeVertex(*this); }

namespace {

// The wire edges that the source lists at a vertex and that do end there.
template <class Use>
void forEachEdge(VORNTolmWVertexPair const& pair, Use const& use) {
    VORNTolmBRepCreator* const creator = pair.GetBRepCreator();
    VORNBRepExporter* const source = pair.GetBRep();
    VERTEX* const vertex = pair.GetEntity();
    if (!creator || !source || !vertex) return;
    forEachPart(*source, SourceParts::edgesOfVertex, pair.GetSource(), [&](VORNIdentifier const& id) {
        EDGE* const edge = creator->GetEdge(id, false);
        if (edge && edge->coedge() && (edge->start() == vertex || edge->end() == vertex)) use(vertex, edge);
    });
}

// An edge that closes at the vertex has both links there, and they lead the same way.
COEDGE* following(COEDGE const* coedge, VERTEX const* vertex) {
    return coedge->start() == vertex ? coedge->previous() : coedge->next();
}
void lead(COEDGE* coedge, VERTEX const* vertex, COEDGE* to) {
    if (coedge->start() == vertex) coedge->set_previous(to);
    if (coedge->end() == vertex) coedge->set_next(to);
}

// Takes a coedge into the ring at the vertex, behind another one. Null: it is the first.
void joinRing(COEDGE* coedge, VERTEX const* vertex, COEDGE* behind) {
    lead(coedge, vertex, behind ? following(behind, vertex) : coedge);
    if (behind) lead(behind, vertex, coedge);
}

void standAlone(COEDGE* coedge) {
    coedge->set_next(coedge);
    coedge->set_previous(coedge);
}

} // namespace

void VORNTolmWVertexPair::fixEntity() const {
    if (optionValue(Ko_OptionDoc::CreateSingleEdgeWires)) {
        FixForSingleEdgeWires();
        return;
    }
    COEDGE* last = nullptr;
    forEachEdge(*this, [&](VERTEX* vertex, EDGE* edge) {
        if (following(edge->coedge(), vertex)) return; // listed twice
        joinRing(edge->coedge(), vertex, last);
        last = edge->coedge();
        if (!vertex->edge()) vertex->set_edge(edge);
    });
}

void VORNTolmWVertexPair::FixForSingleEdgeWires() const {
    forEachEdge(*this, [](VERTEX* vertex, EDGE* edge) {
        vertex->add_edge(edge);
        standAlone(edge->coedge());
    });
}

void VORNTolmWVertexPair::FixUnlisted(EDGE* edge, bool connect) {
    COEDGE* const coedge = edge->coedge();
    if (!coedge) return;
    if (!connect) standAlone(coedge);
    for (VERTEX* const vertex : {edge->start(), edge->end()}) {
        if (vertex && !connect) vertex->add_edge(edge);
        if (following(coedge, vertex)) continue;
        EDGE const* const last = vertex ? vertex->edge() : nullptr;
        joinRing(coedge, vertex, last && last != edge ? last->coedge() : nullptr);
        if (vertex) vertex->set_edge(edge); // the next one comes behind it
    }
}
