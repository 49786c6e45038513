/*
 * Reads a B-spline parameter curve from the exporter and rebuilds it as a kernel 2-D B-spline. The
 * source's parameter map goes into the knots first; then the poles go through the surface map, the
 * direction is turned if needed and the ends are clamped. The result may be built again with poles
 * moved apart, and only then is it hung on the coedge, if there is one. m_bs2Curve and m_taken
 * together record the current curve and whether this object must still delete it.
 */
#include "geometry_import/curves/VORNTolmPCurveImporter.h"

#include <memory>
#include <utility>

#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "geometry_import/Gk_SplineUtil.h"
#include "geometry_import/curves/curve_making.h"
#include "geometry_import/source_splines.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/geometry/bspline_utilities.h"
#include "platform/framework/geometry/curve_definitions.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// The curve as the kernel wants it: in the parameters of its surface and of the coedge, and with clamped ends.
VORNBSplineDef2D inKernelTerms(VORNBSplineDef2D const& source, Gk_BiLinMap const& surfaceMap, bool sense) {
    VORNBSpline2D spline(source);
    for (VORNWeightPoint2D& pole : spline.controlPoints())
        pole = {surfaceMap.apply(pole.GetCoords()), pole.GetWeight()};
    // Negating the parameter reverses the curve without touching the poles' positions: a knot
    // domain of 2 to 5 becomes -5 to -2.
    if (!sense) spline.apply(Gk_LinMap(-1.0, 0.0));
    Gk_ErrMgr::checkAbort();
    if (spline.isClampedEnds()) return spline;
    Gk_ErrMgr::doAssert("VORNTolmPCurveImporter", __LINE__);
    if (spline.knots().count() < 2) return spline;
    // Cutting the spline to its own full domain leaves the shape alone and yields clamped ends.
    return VORNBSplineSplitUtilWeight2D(spline).subset(spline.knots().domain());
}

// Null when the definition makes no curve.
std::unique_ptr<bs2_curve_def> makeSpline(VORNBSplineDef2D const& definition) {
    std::unique_ptr<bs2_curve_def> made;
    if (definition.controlPoints().size() < 2)
        ko_report_assertion("VORNTolmPCurveImporter", __LINE__);
    else
        error_trap([&] { made = makePlaneSpline(definition, definition.isRational()); }, trap_end::raise_again);
    return made;
}

} // namespace

VORNTolmPCurveImporter::VORNTolmPCurveImporter(VORNGeometryExporter* exporter, VORNIdentifier const& pcurveId,
                                               COEDGE* coedge, Gk_BiLinMap const& surfaceMap, Gk_Domain const& domain,
                                               bool sense, Gk_SurfApproxInfoHandle)
    : m_exporter(exporter), m_pcurveId(pcurveId), m_coedge(coedge), m_surfaceMap(surfaceMap), m_sense(sense),
      m_domain(domain) {}

// With no coedge to run against, sense is true and the curve is never reversed.
VORNTolmPCurveImporter::VORNTolmPCurveImporter(VORNGeometryExporter* exporter, VORNIdentifier const& pcurveId,
                                               Gk_BiLinMap const& surfaceMap, Gk_Domain const& domain,
                                               Gk_SurfApproxInfoHandle approximation)
    : VORNTolmPCurveImporter(exporter, pcurveId, nullptr, surfaceMap, domain, true, approximation) {}

VORNTolmPCurveImporter::~VORNTolmPCurveImporter() {
    if (!m_taken) bs2_curve_delete(m_bs2Curve);
}

QEBIResult VORNTolmPCurveImporter::CreatePCurve() {
    if (!m_exporter) return VORN_E_FAIL;
    double scale = 1.0, shift = 0.0;
    bool sameSense = true;
    m_exporter->GetPCurveParameterization(m_pcurveId, scale, shift, sameSense);
    m_map.compose(Gk_LinMap(scale, shift), false);

    constexpr int bspline = 1; // the only kind that exporters know
    int type = 0;
    m_exporter->GetPCurveType(m_pcurveId, type);
    if (type != bspline) return VORN_E_FAIL;
    CreateBSpline();
    return VORN_S_OK;
}

// Without a coedge, asking for the curve hands it over, so the destructor and keep() will no
// longer delete it. That is why m_taken is mutable.
bs2_curve_def* VORNTolmPCurveImporter::GetPCurve() const {
    m_taken |= !m_coedge;
    return m_bs2Curve;
}

// Handed back as it was given: the B-spline is not trimmed to it.
Gk_Domain VORNTolmPCurveImporter::getDomain() const { return m_domain; }
Gk_LinMap VORNTolmPCurveImporter::getMap() const { return m_map; }

QEBIResult VORNTolmPCurveImporter::CreateBSpline() {
    if (!m_exporter) return VORN_E_FAIL;
    VORNBSplineDef2D definition;
    QEBIResult const answer = readSpline(*m_exporter, m_pcurveId, definition);
    if (!(answer == VORN_S_OK)) return answer;
    // A curve that is built a second time, with other control points, must run through the same parameters.
    definition.apply(std::exchange(m_map, Gk_LinMap()));
    VORNBSCurveDef2D const source(std::move(definition));
    CreateFromBSCurveDef2D(source);
    if (!m_bs2Curve) return VORN_E_FAIL;
    FixControlPointCoincidence(source);
    // The curve is tested again because the coincidence step may have replaced it with null.
    if (!m_coedge || !m_bs2Curve) return VORN_S_OK;

    surface const* const shape = detail::surface_of(m_coedge);
    // Leaving before the hand-over keeps m_taken false, so the destructor still deletes the curve.
    if (!shape) return VORN_E_FAIL;
    // The member is emptied as the pointer is passed on, so a failure on the way cannot lead the
    // destructor to delete it a second time. Afterwards it is read back from the coedge for
    // GetPCurve(), now merely borrowed.
    m_coedge->set_geometry(new PCURVE(pcurve(std::exchange(m_bs2Curve, nullptr), QEBresfit, *shape)));
    m_bs2Curve = m_coedge->geometry()->equation().cur();
    m_taken = true;
    return VORN_S_OK;
}

void VORNTolmPCurveImporter::CreateFromBSCurveDef2D(VORNBSCurveDef2D const& def) {
    keep(makeSpline(inKernelTerms(def.getData(), m_surfaceMap, m_sense)));
}

void VORNTolmPCurveImporter::keep(std::unique_ptr<bs2_curve_def> made) {
    // A curve already taken belongs to the coedge or the caller, so it is just forgotten here. The
    // new one starts as ours, even after an earlier hand-over.
    if (!m_taken) bs2_curve_delete(m_bs2Curve);
    m_bs2Curve = made.release();
    m_taken = false;
}

void VORNTolmPCurveImporter::FixControlPointCoincidence(VORNBSCurveDef2D const& def) {
    if (!m_bs2Curve || !optionValue(Ko_OptionDoc::FixCtrlPtCoinOfPCurve)) return;
    intcurve const inSpace(bs2_curve_to_bs3_curve(m_bs2Curve), QEBresabs);
    if (!hasCoincidentPoles(inSpace.cur(), &inSpace)) return;

    // Poles must lie apart as the kernel sees them: a surface map that shrinks would undo what is done in the source's
    // parameters.
    VORNBSplineDef2D const seen = inKernelTerms(def.getData(), m_surfaceMap, m_sense);
    // These poles are already mapped and turned, so they go straight to makeSpline();
    // CreateFromBSCurveDef2D() would apply the surface map and the reversal twice.
    keep(makeSpline(Gk_SplineUtil::correctCrvCoincidentVertices(seen, QEBresabs / 10.0)));
}
