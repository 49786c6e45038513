/*
 * Places the vertices of wires and joins the coedges that meet at them. After initSecond has set
 * the point, fixEntity links the coedges in a ring round the vertex or, by option, closes each on
 * itself as a wire of its own. The edges must exist by then, with their vertices set, since
 * forEachEdge passes over others.
 */
#include "body_import/VORNTolmWVertexPair.h"

#include "body_import/VORNTolmBRepCreator.h"
#include "body_import/edge_making.h"
#include "body_import/source_walk.h"
#include "foundation/options.h"
#include "platform/connector/option_doc.h"

void VORNTolmWVertexPair::initSecond() {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = GetBRep();
    VERTEX* const vertex = GetEntity();
    VORNGeometryExporter* const geometry = source ? geometryOf(*source) : nullptr;
    if (!creator || !geometry || !vertex) return;
    vertex->set_geometry(new APOINT(placeOfVertex(*source, *geometry, GetSource(), creator->GetMorph())));
}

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
        if (edge && (edge->start() == vertex || edge->end() == vertex)) use(vertex, edge);
    });
}

} // namespace

void VORNTolmWVertexPair::fixEntity() const {
    if (optionValue(Ko_OptionDoc::CreateSingleEdgeWires)) {
        FixForSingleEdgeWires();
        return;
    }
    COEDGE *first = nullptr, *last = nullptr;
    // Links whichever side of the last coedge touches this vertex; a closed one touches it with
    // both and gets both links.
    auto const linkLastTo = [&](COEDGE* coedge) {
        if (last->start() == GetEntity()) last->set_previous(coedge);
        if (last->end() == GetEntity()) last->set_next(coedge);
    };
    forEachEdge(*this, [&](VERTEX* vertex, EDGE* edge) {
        if (!vertex->edge()) vertex->set_edge(edge);
        COEDGE* const coedge = edge->coedge();
        // A coedge gets its link here only when the next one comes, so for a list A, A, B this
        // test catches the second A. For A, B, A the link to B already gives it away below.
        if (!coedge || coedge == last) return;
        if (coedge->start() == vertex ? coedge->previous() : coedge->next()) return; // listed twice
        if (last)
            linkLastTo(coedge);
        else
            first = coedge;
        last = coedge;
    });
    // Closes the ring: after A, B, C, the last link leads from C to A. A single coedge is linked
    // to itself.
    if (last) linkLastTo(first);
}

void VORNTolmWVertexPair::FixForSingleEdgeWires() const {
    forEachEdge(*this, [](VERTEX* vertex, EDGE* edge) {
        vertex->add_edge(edge);
        COEDGE* const coedge = edge->coedge();
        if (!coedge) return;
        coedge->set_next(coedge);
        coedge->set_previous(coedge);
    });
}
