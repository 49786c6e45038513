#include <utility>

#include "foundation/options.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/curves/curve_making.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/ko_edgeutl.h"
#include "geometry_import/source_splines.h"
#include "model/ko_edgetag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/edge.h"

QEBIResult VORNTolmCurveImporter::CreateBSpline() {
    if (!m_exporter) return VORN_E_FAIL;
    VORNBSplineDef3D def;
    if (QEBIResult const answer = readSpline(*m_exporter, m_curveId, def); !(answer == VORN_S_OK)) return answer;
    return optionValue(Ko_OptionDoc::CreateExactCurve) ? CreateExactIntCurve(def)
                                                       : CreateFromBSplineDefAndFixCurve(def);
}

void VORNTolmCurveImporter::CreateFromBSplineDef(VORNBSplineDef3D& def) {
    std::unique_ptr<bs3_curve_def> shape = makeSpline(def, m_map, m_morph, m_skipG1Check);
    if (!shape) return;
    // The source says whether its curve is periodic; whether any other is closed, only the curve itself tells.
    if (!bs3_curve_periodic(shape.get())) bs3_curve_set_form(shape.get());
    check_fix const request;
    check_fix applied;
    bs3_curve_fix_extra_knots(shape.get(), request, applied);
    makeSplineCurve(std::move(shape), m_curve, m_bs3Curve);
    if (m_curve) m_map = Gk_LinMap(); // def has taken it up
}

bool VORNTolmCurveImporter::rebuildFrom(VORNBSplineDef3D& def) {
    std::unique_ptr<curve> old = std::move(m_curve);
    bs3_curve_def* const oldShape = std::exchange(m_bs3Curve, nullptr);
    CreateFromBSplineDef(def);
    if (m_curve) return true;
    m_curve = std::move(old);
    m_bs3Curve = oldShape;
    return false;
}

void VORNTolmCurveImporter::FixCntrlPtCoincidence(VORNBSplineDef3D const& def) {
    if (!optionValue(Ko_OptionDoc::FixCntrlPtCoincidence) || !hasCoincidentPoles(m_bs3Curve, m_curve.get())) return;
    VORNBSplineDef3D spread = spreadPoles(def, m_morph);
    rebuildFrom(spread);
}

bool VORNTolmCurveImporter::createSpline(VORNBSplineDef3D& def) {
    CreateFromBSplineDef(def);
    FixCntrlPtCoincidence(def);
    return m_curve != nullptr;
}

QEBIResult VORNTolmCurveImporter::CreateFromBSplineDefAndFixCurve(VORNBSplineDef3D const& def) {
    VORNBSplineDef3D working = def.Copy();
    if (!createSpline(working)) return VORN_E_FAIL;
    edgeFit().fitToEdge();

    // Only on the edge does it show that the curve should have been closed. Once closed it stays so: no third pass.
    if (!NeedToCloseBSCurve(working)) return VORN_S_OK;
    closePolygon(working);
    if (!rebuildFrom(working)) return VORN_S_OK;
    FixCntrlPtCoincidence(working);
    edgeFit().stripEdge();
    edgeFit().fitToEdge();
    return VORN_S_OK;
}

// The curve is as exact as the source's, so it is not laid on the faces. Only the edge's copy is cut, and only where
// the edge would lose its way.
QEBIResult VORNTolmCurveImporter::CreateExactIntCurve(VORNBSplineDef3D const& def) {
    VORNBSplineDef3D working = def.Copy();
    if (NeedToCloseBSCurve(working)) closePolygon(working);
    if (!createSpline(working)) return VORN_E_FAIL;
    if (!m_edge) return VORN_S_OK;

    EDGE* const edge = m_edge->getDef();
    Gk_Domain const onCurve = edge->sense() ? -m_domain : m_domain;
    std::unique_ptr<curve> whole(m_curve->copy_curve());
    edgeFit().openAtEdge();
    fixCurve();
    m_curve = std::move(whole);
    m_bs3Curve = splineOf(m_curve.get());
    snapClosedEdge(edge, onCurve.low());
    COEDGE* const first = edge->coedge();
    if (!first || !first->loop()) return VORN_S_OK;
    QEBinterval range = rangeOnCurve(edge);
    resetOtherArc(edge, onCurve, range);
    addPCurves(edge);
    // The edge keeps the exact curve. Only who asks for the importer's own gets the periodic one.
    if (bool changed = false; optionValue(Ko_OptionDoc::MakeBs3CrvPeriodic)) FixIntcurvePeriodicity(changed);
    Ko_FixPCurve::FixPCurveOnParametricSurface(first);
    Ko_FixPCurve::FixPCurveOnParametricSurface(otherSide(first));
    return VORN_S_OK;
}

bool VORNTolmCurveImporter::FixIntcurvePeriodicity(bool& changed) { return edgeFit().makePeriodic(changed); }
