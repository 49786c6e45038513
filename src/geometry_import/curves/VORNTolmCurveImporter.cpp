#include "geometry_import/curves/VORNTolmCurveImporter.h"

#include <atomic>
#include <cmath>
#include <utility>

#include "foundation/conversions.h"
#include "foundation/options.h"
#include "geometry_import/curves/curve_making.h"
#include "geometry_import/curves/edge_ends.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/settle_edge.h"
#include "geometry_import/curves/stretches.h"
#include "geometry_import/source_numbers.h"
#include "model/ko_edgetag.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/brep_exporter.h"
#include "platform/framework/documents/geometry_exporter.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

constexpr Ko_EdgeFit::Door door = {"VORNTolmCurveImporter", 1, 2};

// Whether it leads from one place to another beside it.
bool isShort(EDGE const* edge) {
    VERTEX const *const start = edge->start(), *const end = edge->end();
    return start && end && start != end && start->geometry() && end->geometry() &&
           start->geometry()->coords().distance_to_point(end->geometry()->coords()) <= QEBresfit;
}

} // namespace

VORNTolmCurveImporter::VORNTolmCurveImporter(VORNGeometryExporter* exporter, VORNIdentifier const& curveId,
                                             Gk_Domain const& domain, double tolerance, VORNMorph3D const& morph,
                                             bool skipG1Check, bool limitToDomain)
    : m_exporter(curveId.IsValid() ? exporter : nullptr), m_curveId(curveId), m_edge(nullptr), m_sense(true),
      m_domain(domain), m_tolerance(tolerance), m_morph(morph), m_skipG1Check(skipG1Check), m_subset(limitToDomain),
      m_brepExporter(nullptr) {
    if (m_exporter) m_exporter->GetCurveType(m_curveId, m_curveType);
}

VORNTolmCurveImporter::VORNTolmCurveImporter(VORNGeometryExporter* exporter, VORNIdentifier const& curveId,
                                             Ko_EdgeTag* edge, bool sense, Gk_Domain const& domain,
                                             VORNMorph3D const& morph, bool skipG1Check)
    : VORNTolmCurveImporter(exporter, curveId, domain, QEBresfit, morph, skipG1Check, false) {
    m_edge = edge;
    m_sense = sense;
}

VORNTolmCurveImporter::VORNTolmCurveImporter(VORNBRepExporter* brepExporter, VORNIdentifier const& edgeId,
                                             Ko_EdgeTag* edge, VORNMorph3D const& morph, bool skipG1Check)
    : m_exporter(nullptr), m_edge(edge), m_sense(true), m_domain(0.0, 0.0, Gk_Def::FuzzKnot), m_tolerance(QEBresfit),
      m_morph(morph), m_skipG1Check(skipG1Check), m_subset(false), m_edgeId(edgeId), m_brepExporter(brepExporter) {
    if (!m_brepExporter) return;
    m_brepExporter->GetGeometryExporter(m_exporter);
    m_brepExporter->GetEdgeCurve(m_edgeId, m_curveId);
    if (!m_curveId.IsValid()) m_exporter = nullptr;
    if (m_exporter) m_exporter->GetCurveType(m_curveId, m_curveType);
    double ends[2] = {0.0, 0.0};
    m_brepExporter->GetEdgeDomain(m_edgeId, ends);
    if (QEBinterval const told = domainFrom(ends); !told.is_empty()) m_domain = Ko_Domain(told);
    m_brepExporter->GetEdgeCurveOrientation(m_edgeId, m_sense);
    double edgeTolerance = 0.0;
    m_brepExporter->IsEdgePrecise(m_edgeId, m_edgePrecise, edgeTolerance);
    if (!m_edgePrecise) m_tolerance = edgeTolerance;
}

VORNTolmCurveImporter::~VORNTolmCurveImporter() = default;

curve* VORNTolmCurveImporter::GetCurve() const { return m_curve.get(); }
Gk_Domain VORNTolmCurveImporter::getDomain() const { return m_domain; }
Gk_LinMap VORNTolmCurveImporter::getMap() const { return m_map; }
QEBinterval VORNTolmCurveImporter::domainOnCurve() const {
    if (!m_domain.isFinite() || !std::isfinite(m_domain.length())) return {};
    QEBinterval const domain = Ko_Domain(m_domain);
    return m_edge && m_edge->getDef()->sense() ? -domain : domain;
}
bool VORNTolmCurveImporter::isReversed() const { return !m_forward; }

Ko_EdgeFit VORNTolmCurveImporter::edgeFit() { return {door, kernelEdge(m_edge), m_domain, m_curve, m_bs3Curve}; }

QEBIResult VORNTolmCurveImporter::CreateCurve() {
    MakeCurve();
    if (m_edge)
        settleAlone(m_edge->getDef(), domainOnCurve());
    else
        SubsetCurve();
    return VORN_S_OK;
}

void VORNTolmCurveImporter::MakeCurve() {
    double scale = 1.0, shift = 0.0;
    bool sameSense = true;
    if (m_exporter) m_exporter->GetCurveParameterization(m_curveId, scale, shift, sameSense);
    bool const leadsSomewhere = scale != 0.0 && std::isfinite(scale) && std::isfinite(shift);
    apply(leadsSomewhere ? Gk_LinMap(scale, shift) : Gk_LinMap(), m_sense);
    giveNewCurve(kernelEdge(m_edge), [this] {
        preProcessMap();

        // An edge that is called imprecise, but has no tolerance, needs a better curve than the source's own.
        int const sourceType = m_curveType;
        if (!m_edgePrecise && m_tolerance <= QEBresabs) m_curveType = VORN3DCurveIntersection;
        createByType(m_curveType);
        if (!m_curve && m_curveType != sourceType) createByType(sourceType);
    });
}

void VORNTolmCurveImporter::createByType(int type) {
    switch (type) {
    case VORN3DCurveLine: CreateLine(); break;
    case VORN3DCurveCircle: CreateEllipse(true); break;
    case VORN3DCurveEllipse: CreateEllipse(false); break;
    case VORN3DCurveBSpline: CreateBSpline(); break;
    case VORN3DCurveIntersection:
        if (optionValue(Ko_OptionDoc::CreateIntersectionCurve)) {
            static std::atomic<int> attempts = 0; // numbers the edges, for whoever looks into a model afterwards
            int const number = attempts++;
            if (m_edge) Ko_AttribTransfer::setID(m_edge->getDef(), number);
            if (CreateIntersectionCurve() == VORN_S_OK && m_curve) {
                // From one end of the edge to the other, but not always through the source's parameters.
                Gk_Domain const made = Ko_Domain(m_curve->param_range());
                m_domain = m_edge->getDef()->sense() ? -made : made;
                break;
            }
            m_curve.reset();
        }
        CreateBSpline();
        break;
    default: break;
    }
}

// An edge takes up in its sense whether it runs against its source curve, and whether that runs against its own
// definition; the kernel curve then always runs with the definition. A free curve has no such sense to give, so it
// follows the source's own parameter.
//
// What the edge still has to take up is marked by the reversed flag, and both numbers stand negated meanwhile.
void VORNTolmCurveImporter::apply(Gk_LinMap const& map, bool sense) {
    m_map.compose(map, false);
    if (!m_edge) m_map.isReversed = false;
    // With the parameter counted the other way, scale * -t + shift: the shift keeps its sign.
    if (m_map.isReversed) m_map.shift = -m_map.shift;
    if (!sense) m_map.reverse();
}

void VORNTolmCurveImporter::preProcessMap() {
    if (m_map.isReversed) {
        m_forward = !m_forward;
        m_map.reverse();
        if (EDGE* const edge = kernelEdge(m_edge)) edge->set_sense(!edge->sense());
    }
    m_map = Gk_LinMap(m_map.scale, m_map.shift);
}

QEBIResult VORNTolmCurveImporter::CreateLine() {
    if (!m_exporter) return VORN_E_FAIL;
    SourceTriple point, direction;
    if (QEBIResult const result = m_exporter->GetLine(m_curveId, point, direction); !(result == VORN_S_OK))
        return result;

    m_curve = makeLine(point.point(), direction.vector(), m_map, m_morph);
    if (!m_curve) return VORN_E_FAIL;
    if (m_edge) fixCurve();
    return VORN_S_OK;
}

// The kernel counts an ellipse by its angle from the major axis. So not the curve takes the source's map up, but the
// domain.
QEBIResult VORNTolmCurveImporter::CreateEllipse(bool isCircle) {
    if (!m_exporter) return VORN_E_FAIL;
    double majorRadius = 0.0, minorRadius = 0.0;
    SourceTriple centre, major, normal;
    QEBIResult const result = isCircle
                                  ? m_exporter->GetCircle(m_curveId, majorRadius, centre, major, normal)
                                  : m_exporter->GetEllipse(m_curveId, majorRadius, minorRadius, centre, major, normal);
    if (!(result == VORN_S_OK)) return result;

    m_curve = makeEllipse(centre.point(), normal.vector(), majorRadius * major.vector(),
                          isCircle ? 1.0 : minorRadius / majorRadius, m_morph);
    if (!m_curve) return VORN_E_FAIL;
    bool const againstCurve = m_edge && m_edge->getDef()->sense();
    if (againstCurve) m_domain = -m_domain;
    m_domain.apply(m_map);
    if (againstCurve) m_domain = -m_domain;
    if (!m_edge) return VORN_S_OK;
    // An arc that becomes a B-spline is cut at once, so it has to be the right one. Any other may wait until all edges
    // have their curves.
    EDGE* const edge = m_edge->getDef();
    if (m_domain.isFinite() || edgeFit().isFarEllipse() || isShort(edge)) {
        QEBinterval const arc = takeStretch(edge, *m_curve, domainOnCurve());
        if (!arc.is_empty()) m_domain = Ko_Domain(edge->sense() ? -arc : arc);
        FixBigEllipses();
        FixSmallEllipses();
    }
    fixCurve();
    return VORN_S_OK;
}

void VORNTolmCurveImporter::SubsetCurve() {
    if (!m_curve || !m_subset || domainOnCurve().is_empty()) return;
    cutToRange(m_curve, stretchMeant(*m_curve, domainOnCurve(), {}).range);
    m_bs3Curve = splineOf(m_curve.get());
}

void VORNTolmCurveImporter::fixCurve() { edgeFit().putOnEdge(); }

bool VORNTolmCurveImporter::fixPCurve(COEDGE* coedge, FACE* face) { return edgeFit().givePCurve(coedge, face); }

bool VORNTolmCurveImporter::NeedToCloseBSCurve(VORNBSplineDef3D const& def) const {
    return m_edge && needsClosing(domainOnCurve(), def);
}

void VORNTolmCurveImporter::FixBigEllipses() { edgeFit().replaceFarEllipse(); }

// The kernel can't tell the ends of such an arc apart, and would take the edge for a whole turn.
void VORNTolmCurveImporter::FixSmallEllipses() {
    if (!m_edge || !is_ellipse(m_curve.get()) || !(m_domain.length() < 0.0006)) return;
    QEBvector const chord = m_curve->eval_position(m_domain.high()) - m_curve->eval_position(m_domain.low());
    if (chord.len_sq() < QEBresabs * QEBresabs) edgeFit().replaceEllipse();
}

void LogIntCurveTranslationResult(VORNIdentifier const&, VORNIdentifier const&, VORN3DCurveType const&, int, int,
                                  char const*) {}
