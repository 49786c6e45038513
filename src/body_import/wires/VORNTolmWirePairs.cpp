#include "body_import/wires/VORNTolmWirePairs.h"

#include <vector>

#include "body_import/entity_making.h"
#include "body_import/source_walk.h"
#include "body_import/topology/VORNTolmBRepCreator.h"
#include "geometry_import/curves/settle_edge.h"

// Vertices

void VORNTolmWVertexPair::initSecond() const { placeVertex(*this); }

namespace {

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

// Those in the ring, where the order counts: of two, each follows the other whatever the source says.
std::vector<COEDGE*> crossingAt(VERTEX const* vertex) {
    COEDGE* const first = vertex->edge() ? vertex->edge()->coedge() : nullptr;
    if (!first || following(following(first, vertex), vertex) == first) return {};
    std::vector<COEDGE*> met{first};
    for (COEDGE* at = first; (at = following(at, vertex)) != first;) met.push_back(at);
    return met;
}

} // namespace

void VORNTolmWVertexPair::TakeEdge(EDGE* edge) {
    COEDGE* const coedge = edge->coedge();
    if (!coedge) return;
    for (VERTEX* const vertex : {edge->start(), edge->end()}) {
        if (following(coedge, vertex)) continue; // it closes here
        EDGE const* const last = vertex ? vertex->edge() : nullptr;
        joinRing(coedge, vertex, last ? last->coedge() : nullptr);
        if (vertex) vertex->set_edge(edge); // the next one comes behind it
    }
}

void VORNTolmWVertexPair::TakeEdgeAlone(EDGE* edge) {
    COEDGE* const coedge = edge->coedge();
    if (!coedge) return;
    coedge->set_next(coedge);
    coedge->set_previous(coedge);
    for (VERTEX* const vertex : {edge->start(), edge->end()})
        if (vertex) vertex->add_edge(edge);
}

// The source need not list all that meet here.
void VORNTolmWVertexPair::fixEntity() const {
    VERTEX* const vertex = GetEntity();
    std::vector<COEDGE*> const met = crossingAt(vertex);
    if (met.empty()) return;
    for (COEDGE* const coedge : met) lead(coedge, vertex, nullptr);
    COEDGE* last = nullptr;
    auto const join = [&](COEDGE* coedge) {
        if (following(coedge, vertex)) return; // listed twice
        joinRing(coedge, vertex, last);
        last = coedge;
    };
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    forEachPart(*creator->GetBRep(), SourceParts::edgesOfVertex, GetSource(), Walk::again,
                [&](VORNIdentifier const& id) {
                    EDGE const* const edge = creator->GetEdge(id, false);
                    if (edge && edge->coedge() && (edge->start() == vertex || edge->end() == vertex))
                        join(edge->coedge());
                });
    for (COEDGE* const coedge : met) join(coedge);
}

// Edges

void VORNTolmWEdgePair::initSecond() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    if (!creator->GetBRep()) return;
    takeVertices(*this);
    creator->TransferAliasAttributes(GetSource(), GetEntity());
}

void VORNTolmWEdgePair::fixEntity() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    EDGE* const edge = GetEntity();
    if (!source || !geometryOf(*source)) return;
    settleEdge(edge, giveCurve(edge, GetSource(), *source, creator->GetConverter(), creator->GetMorph(), true));
    if (!edge->start() || !edge->end()) settleEdge(edge, QEBinterval(0.0, 1.0)); // endless lines, as free ones
    if (!edge->geometry() && edge->start() != edge->end()) VORNWarningEvent::Fire("An edge of a wire has no curve");
    new COEDGE(edge, 0); // the edge's
}
