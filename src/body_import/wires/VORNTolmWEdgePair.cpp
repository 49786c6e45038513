/*
 * Fills a wire's kernel edge in two steps: initSecond needs only its vertices and aliases, while
 * fixEntity later adds the curve and then the coedge, without which the edge can't join others at
 * its vertices.
 */
#include "body_import/wires/VORNTolmWEdgePair.h"

#include "body_import/entity_making.h"
#include "body_import/source_walk.h"
#include "body_import/topology/VORNTolmBRepCreator.h"
#include "geometry_import/curves/settle_edge.h"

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
    // An edge that starts and ends at one vertex may lack a curve without a warning.
    if (!edge->geometry() && edge->start() != edge->end()) VORNWarningEvent::Fire("An edge of a wire has no curve");
    new COEDGE(edge, 0); // the edge's
}
