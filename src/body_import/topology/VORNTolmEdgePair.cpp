#include "body_import/topology/VORNTolmEdgePair.h"

#include "body_import/entity_making.h"
#include "body_import/source_walk.h"
#include "body_import/topology/VORNTolmBRepCreator.h"
#include "model/walks.h"

void takeVertices(VORNTolmPairOf<EDGE> const& pair) {
    VORNTolmBRepCreator* const creator = pair.GetBRepCreator();
    VORNIdentifier start, end;
    creator->GetBRep()->GetEdgeStartVertex(pair.GetSource(), start);
    pair.GetEntity()->set_start(creator->GetVertex(start));
    creator->GetBRep()->GetEdgeEndVertex(pair.GetSource(), end);
    pair.GetEntity()->set_end(creator->GetVertex(end));
}

void VORNTolmEdgePair::initSecond() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    EDGE* const edge = GetEntity();
    if (!source) return;

    takeVertices(*this);

    // Whoever shares an edge is partnered, whether or not the source names the partners too: the kernel finds the users
    // of an edge by their ring alone, and would delete it under those that stand outside.
    COEDGE* last = nullptr;
    forEachPart(*source, SourceParts::coedgesOfEdge, GetSource(), Walk::again, [&](VORNIdentifier const& id) {
        COEDGE* const coedge = creator->GetCoedge(id, false);
        if (!coedge || coedge->edge()) return; // of a face that isn't in the body, or listed by another edge too
        coedge->set_edge(edge);
        if (last)
            last->set_partner(coedge);
        else
            edge->set_coedge(coedge);
        last = coedge;
    });
    if (last && last != edge->coedge()) last->set_partner(edge->coedge());
}

namespace {

// All loops may go on at the edge's other end. Then the source has exchanged its vertices, and the curve would be
// turned or take its other arc. A single neighbour may have exchanged its own as well, unless both of them are one.
void exchangeVertices(EDGE* edge) {
    VERTEX *const start = edge->start(), *const end = edge->end();
    if (!start || !end || start == end) return;
    EDGE const* neighbour = nullptr;
    bool isSure = false;
    for (COEDGE const* const side : linked(edge->coedge(), &COEDGE::partner))
        for (bool const isBehind : {false, true}) {
            COEDGE const* const beside = isBehind ? side->next() : side->previous();
            EDGE const* const other = beside ? beside->edge() : nullptr;
            if (other == edge) continue; // a seam turns back at a pole
            if (!other || (isBehind ? beside->start() != side->start() : beside->end() != side->end())) return;
            isSure |= other->start() == other->end() || (neighbour && other != neighbour);
            neighbour = other;
        }
    if (!isSure) return;
    edge->set_start(nullptr); // one vertex at both ends would stand for a closed edge
    edge->set_end(start);
    edge->set_start(end);
}

} // namespace

void VORNTolmEdgePair::fixEntity() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    EDGE* const edge = GetEntity();
    if (!source || !geometryOf(*source)) return;
    exchangeVertices(edge);
    QEBinterval const domain =
        giveCurve(edge, GetSource(), *source, creator->GetConverter(), creator->GetMorph(), false);
    creator->KeepCourse(edge, domain);
    creator->TransferAliasAttributes(GetSource(), edge);
}
