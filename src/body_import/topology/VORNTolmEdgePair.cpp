#include "body_import/topology/VORNTolmEdgePair.h"

#include "body_import/entity_making.h"
#include "body_import/source_walk.h"
#include "body_import/topology/VORNTolmBRepCreator.h"
#include "foundation/options.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/ko_edgeutl.h"
#include "model/ko_edgetag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/modelling/tracks.h"

void VORNTolmEdgePair::initSecond() {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = GetBRep();
    EDGE* const edge = GetEntity();
    if (!creator || !source || !edge) return;

    takeVertices(edge, GetSource(), *source, *creator);

    // Whoever shares an edge is partnered, whether or not the source names the partners too: the kernel finds the users
    // of an edge by their ring alone, and would delete it under those that stand outside.
    COEDGE* last = nullptr;
    forEachPart(*source, SourceParts::coedgesOfEdge, GetSource(), [&](VORNIdentifier const& id) {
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

// Curves with a range of their own keep it while it lies within the edge's; all others are cut to the edge.
void limitToRange(EDGE* edge) {
    curve const* const shape = detail::curve_of(edge);
    COEDGE const* const coedge = edge->coedge();
    if (!shape || is_intcurve(shape) || !coedge || coedge->start() == coedge->end()) return;
    QEBinterval const range = rangeOnCurve(edge), own = shape->param_range();
    bool const isWithin = !shape->periodic() && own.is_finite() && range >> own;
    if (!range.is_empty() && !isWithin) edge->geometry()->change_equation()->limit(range);
}

} // namespace

void VORNTolmEdgePair::fixEntity() const {
    VORNTolmBRepCreator* const creator = GetBRepCreator();
    VORNBRepExporter* const source = GetBRep();
    EDGE* const edge = GetEntity();
    if (!creator || !source || !edge || !geometryOf(*source)) return;

    // A curve that the importer of all edges doesn't know takes the usual road.
    bool const isConverted = optionValue(Ko_OptionDoc::UseDefaultGeomImporter) &&
                             convertCurve(edge, GetSource(), *source, creator->GetBRepImporter());
    if (isConverted) {
        Ko_FixPCurve::FixPCurveOnParametricSurface(edge);
    } else {
        VORNTolmCurveImporter importer(source, GetSource(), Ko_EdgeTag::of(edge), creator->GetMorph(), false);
        importer.CreateCurve();
        completeEdge(edge, importer.getDomain());
    }
    limitToRange(edge);
    creator->TransferAliasAttributes(GetSource(), edge);
    if (isConverted) rebuildIntersectionCurve(edge);
}
