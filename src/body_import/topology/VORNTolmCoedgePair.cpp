#include "body_import/topology/VORNTolmCoedgePair.h"

#include "body_import/VORNTolmBRepImporter.h"
#include "body_import/topology/VORNTolmBRepCreator.h"
#include "geometry_import/VORNTolmGeometryImporter.h"
#include "platform/framework/documents/brep_exporter.h"

void VORNTolmCoedgePair::initSecond() {
    VORNBRepExporter* const source = GetBRep();
    COEDGE* const coedge = GetEntity();
    if (!source || !coedge) return;
    bool withEdge = false;
    source->GetCoedgeEdgeOrientation(GetSource(), withEdge);
    coedge->set_sense(withEdge ? 0 : 1);
}

void VORNTolmCoedgePair::fixEntity() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = GetBRep();
    COEDGE* const coedge = GetEntity();
    if (!creator || !source || !coedge) return;
    VORNGeometryExporter* geometry = nullptr;
    if (!source->GetGeometryExporter(geometry).IsSuccess()) return;
    FACE* const face = coedge->loop() ? coedge->loop()->face() : nullptr;
    SURFACE* const surface = face ? face->geometry() : nullptr;
    VORNIdentifier pcurveId;
    if (!surface || !source->GetCoedgePCurve(GetSource(), pcurveId).IsSuccess()) return;

    VORNTolmBRepImporter* const importer = creator->GetBRepImporter();
    VORNTolmGeometryImporter* const converter = importer ? importer->GetGeometryImporter() : nullptr;
    PCURVE* pcurve = nullptr;
    if (converter) converter->ConvertPCurve(pcurveId, *surface, pcurve);
    if (!pcurve) return;
    coedge->set_geometry(pcurve); // before the source can throw
    bool withCoedge = true;
    source->GetCoedgePCurveOrientation(GetSource(), withCoedge);
    if (!withCoedge) pcurve->negate();
}
