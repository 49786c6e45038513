#include "body_import/wires/VORNTolmWEdgePair.h"

#include "body_import/entity_making.h"
#include "body_import/source_walk.h"
#include "body_import/topology/VORNTolmBRepCreator.h"
#include "foundation/options.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "model/ko_edgetag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/tolerance.h"

void VORNTolmWEdgePair::initSecond() {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = GetBRep();
    EDGE* const edge = GetEntity();
    if (!creator || !source || !edge) return;
    takeVertices(edge, GetSource(), *source, *creator);
    creator->TransferAliasAttributes(GetSource(), edge);
}

void VORNTolmWEdgePair::fixEntity() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = GetBRep();
    EDGE* const edge = GetEntity();
    VORNGeometryExporter* const geometry = source ? geometryOf(*source) : nullptr;
    if (!creator || !geometry || !edge) return;

    bool const isConverted = optionValue(Ko_OptionDoc::UseDefaultGeomImporter) &&
                             convertCurve(edge, GetSource(), *source, creator->GetBRepImporter());
    if (!isConverted) {
        VORNIdentifier curve;
        double lowHigh[2] = {0.0, 0.0};
        bool sameSense = true;
        source->GetEdgeCurve(GetSource(), curve);
        source->GetEdgeDomain(GetSource(), lowHigh);
        source->GetEdgeCurveOrientation(GetSource(), sameSense);
        Gk_Domain const domain(lowHigh[0], lowHigh[1], Gk_Def::FuzzKnot);
        VORNTolmCurveImporter importer(geometry, curve, Ko_EdgeTag::of(edge), sameSense, domain, creator->GetMorph(),
                                       true);
        importer.CreateCurve();
        completeEdge(edge, importer.getDomain());
    }
    new COEDGE(edge, 0); // the edge's
}
