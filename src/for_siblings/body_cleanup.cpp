// Two repairs of edges, for whoever wants one of them alone.

#include "cleanup/body_cleanup.h"

#include "cleanup/vertex_cleanup.h"
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/runtime/blocks.h"

void Ko_PostProcessUtil::ReplaceEdgeCrvWithExactIntCurves(ENTITY_LIST const& edges) {
    VORNStepTolmHealer::changeEdgeCrvToExactIntCurves(edges);
}

bool Ko_PostProcessUtil::SplitWireEdgeAtDisc() {
    if (!body_ || !body_->isWireBody()) return false;
    outcome last;
    ENTITY_LIST made;
    for (Ko_EdgeTag* const edge : body_->getWireEdges())
        error_trap([&] { last = api_split_edge_at_disc(edge->getDef(), made, 1); });
    if (made.count() > 0) Ko_VertexUtil(body_->getDef()).remDuplVerticesByChangeVertGeom();
    return last.ok();
}
