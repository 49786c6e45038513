// B-spline curves of the source.

#include <utility>

#include "foundation/options.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/curves/curve_making.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/source_splines.h"
#include "model/ko_edgetag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/edge.h"

// Both orders behind the option work on a copy of def and go through createSpline. They differ in
// when the edge gets its copy of the curve: CreateExactIntCurve hands it over before the periodic
// form is tried, the other one after.
QEBIResult VORNTolmCurveImporter::CreateBSpline() {
    if (!m_exporter) return VORN_E_FAIL;
    VORNBSplineDef3D def;
    if (QEBIResult const answer = readSpline(*m_exporter, m_curveId, def); !(answer == VORN_S_OK)) return answer;
    return optionValue(Ko_OptionDoc::CreateExactCurve) ? CreateExactIntCurve(def)
                                                       : CreateFromBSplineDefAndFixCurve(def);
}

void VORNTolmCurveImporter::CreateFromBSplineDef(VORNBSplineDef3D& def) {
    std::unique_ptr<bs3_curve_def> shape = makeSpline(def, m_map, m_morph, m_skipG1Check);
    // A failed makeSpline leaves m_curve as it was, so a caller that wants to notice a failure has
    // to empty m_curve first, as rebuildFrom does.
    if (!shape) return;
    // The source says whether its curve is periodic; whether any other is closed, only the curve itself tells.
    if (!bs3_curve_periodic(shape.get())) bs3_curve_set_form(shape.get());
    check_fix const request;
    check_fix applied;
    bs3_curve_fix_extra_knots(shape.get(), request, applied);
    bool const isAgainst = m_edge && m_edge->getDef()->sense();
    makeSplineCurve(std::move(shape), isAgainst ? -m_domain : m_domain, m_curve, m_bs3Curve);
    // Without this a second pass over the same def, as in rebuildFrom, would apply the map twice:
    // with scale 2 and shift 1 a knot at 3 becomes 7, and would then become 15.
    if (m_curve) m_map = Gk_LinMap(); // def has taken it up
}

bool VORNTolmCurveImporter::rebuildFrom(VORNBSplineDef3D& def) {
    // CreateFromBSplineDef gives no answer, so an empty m_curve afterwards is the sign of failure.
    // The spline pointer lies under the old curve and has to go and come back together with it.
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
    if (m_curve && NeedToCloseBSCurve(def)) {
        closePolygon(def);
        rebuildFrom(def);
    }
    // Comes after the closing, which changes the poles in def and builds the curve anew.
    FixCntrlPtCoincidence(def);
    return m_curve != nullptr;
}

QEBIResult VORNTolmCurveImporter::CreateFromBSplineDefAndFixCurve(VORNBSplineDef3D const& def) {
    VORNBSplineDef3D working = def.Copy();
    if (!createSpline(working)) return VORN_E_FAIL;
    if (!m_edge) return VORN_S_OK;
    // Has to precede fixCurve here, because the edge receives a copy and would miss a later
    // change.
    if (bool changed = false; optionValue(Ko_OptionDoc::MakeBs3CrvPeriodic)) FixIntcurvePeriodicity(changed);
    fixCurve();
    return VORN_S_OK;
}

// The edge keeps the curve as exact as it is: only who asks for the importer's own gets a periodic one.
QEBIResult VORNTolmCurveImporter::CreateExactIntCurve(VORNBSplineDef3D const& def) {
    VORNBSplineDef3D working = def.Copy();
    if (!createSpline(working)) return VORN_E_FAIL;
    if (!m_edge) return VORN_S_OK;
    fixCurve();
    if (bool changed = false; optionValue(Ko_OptionDoc::MakeBs3CrvPeriodic)) FixIntcurvePeriodicity(changed);
    return VORN_S_OK;
}

bool VORNTolmCurveImporter::FixIntcurvePeriodicity(bool& changed) { return edgeFit().makePeriodic(changed); }
