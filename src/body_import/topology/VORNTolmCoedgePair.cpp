#include "body_import/topology/VORNTolmCoedgePair.h"

#include "body_import/source_walk.h"
#include "body_import/topology/VORNTolmBRepCreator.h"
#include "geometry_import/VORNTolmGeometryImporter.h"
#include "geometry_import/source_numbers.h"
#include "platform/framework/documents/geometry_exporter.h"

void VORNTolmCoedgePair::initSecond() const {
    VORNBRepExporter* const source = GetBRepCreator()->GetBRep();
    COEDGE* const coedge = GetEntity();
    if (!source) return;
    bool withEdge = false;
    source->GetCoedgeEdgeOrientation(GetSource(), withEdge);
    coedge->set_sense(withEdge ? 0 : 1);
}

// On a face that has its surface by the same importer. Its parameter curves run through their definition's parameters,
// whatever the source makes of them.
void VORNTolmCoedgePair::fixEntity() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = creator->GetBRep();
    COEDGE* const coedge = GetEntity();
    VORNGeometryExporter* const geometry = source ? geometryOf(*source) : nullptr;
    if (!geometry) return;
    FACE* const face = coedge->loop() ? coedge->loop()->face() : nullptr;
    VORNTolmGeometryImporter* const converter = creator->GetConverter();
    VORNIdentifier pcurveId;
    if (!converter || !face || !face->geometry() || creator->HasTakenTraces(face)) return;
    if (!source->GetCoedgePCurve(GetSource(), pcurveId).IsSuccess()) return;
    PCURVE* pcurve = nullptr;
    converter->ConvertPCurve(pcurveId, *face->geometry(), pcurve);
    if (!pcurve) return;
    coedge->set_geometry(pcurve); // before the source can throw

    bool withCoedge = true, sameSense = true;
    double scale = 1.0, shift = 0.0;
    source->GetCoedgePCurveOrientation(GetSource(), withCoedge);
    geometry->GetPCurveParameterization(pcurveId, scale, shift, sameSense);
    if (scale == 0.0 || !isFinite(scale) || !isFinite(shift)) scale = 1.0, shift = 0.0;
    bool const isTurned = withCoedge != (scale > 0.0);
    if (isTurned) pcurve->negate();
    // The coedge counts in its own direction, and so does the curve when it is turned.
    double const way = withCoedge ? scale : -scale, sign = isTurned ? -1.0 : 1.0;
    if (QEBinterval const told = coedgeDomain(*source, GetSource()); !told.is_empty())
        creator->KeepStretch(coedge, {sign * (way * told.low() + shift), sign * (way * told.high() + shift)});
}
