/*
 * Fills a kernel loop in two steps: initSecond chains the coedges into a ring in the source's
 * order, and fixEntity later sees to it that a loop the source calls degenerate is a single coedge
 * on its vertex. The second step reads the ring that the first one closed, and leaves other loops
 * alone.
 */
#include "body_import/topology/VORNTolmLoopPair.h"

#include "body_import/entity_making.h"
#include "body_import/source_walk.h"
#include "body_import/topology/VORNTolmBRepCreator.h"
#include "platform/kernel/modelling/links.h"

void VORNTolmLoopPair::initSecond() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    LOOP* const loop = GetEntity();
    if (!source) return;

    COEDGE* last = nullptr;
    forEachPart(*source, SourceParts::coedgesOfLoop, GetSource(), [&](VORNIdentifier const& id) {
        COEDGE* const coedge = creator->GetCoedge(id, true);
        // Listed as a, b, a, the last is skipped: linking it again would break the chain.
        if (!coedge || coedge->loop()) return; // a source may list it twice
        coedge->set_owner(loop);
        if (last) {
            coedge->set_previous(last);
            last->set_next(coedge);
        } else {
            loop->set_start(coedge);
        }
        last = coedge;
    });
    // A single coedge becomes its own next and previous; with none, the loop gets no start.
    if (!last) return;
    loop->start()->set_previous(last);
    last->set_next(loop->start());
}

void VORNTolmLoopPair::fixEntity() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    LOOP* const loop = GetEntity();
    if (!source) return;
    bool isPoint = false;
    source->IsLoopDegenerate(GetSource(), isPoint);
    if (!isPoint) return;
    VORNIdentifier vertexId;
    source->GetVertexFromDegenerateLoop(GetSource(), vertexId);
    VERTEX* const vertex = creator->GetVertex(vertexId);
    if (!vertex) return;

    std::vector<COEDGE*> const listed = detail::ring(loop);
    bool const isListed = listed.size() == 1 && listed[0]->start() == vertex && listed[0]->end() == vertex;
    if (!isListed) { // else it may have a parameter curve
        // The ring was copied to a list first, so its coedges can be detached one by one.
        for (COEDGE* const coedge : listed) coedge->set_owner(nullptr);
        COEDGE* const coedge = makePointCoedge(vertex);
        loop->set_start(coedge);
        coedge->set_loop(loop);
    }
    // Without a parameter curve, the point's stretch is kept as 0 to 0, of no length.
    if (!loop->start()->geometry()) creator->KeepStretch(loop->start(), QEBinterval(0.0, 0.0));
}
