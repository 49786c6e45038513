/*
 * Turns line, ellipse and B-spline definitions into kernel curves and, in the creator, fits them
 * to an edge. Each callback first inverts `m_map`, then makes `m_curve` and sets `m_bs3` to match,
 * null for anything but a spline. The creator does this inside `giveNewCurve`, puts the curve on
 * the edge with `fixCurve`, and settles the edge last. What `m_map` holds changes along the way,
 * so steps that need the map again work from a copy.
 */
#include "for_siblings/ko_curvexltr.h"

#include <utility>

#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "geometry_import/curves/curve_making.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/settle_edge.h"
#include "model/ko_curve.h"
#include "model/ko_curvetag.h"
#include "model/ko_edgetag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

constexpr Ko_EdgeFit::Door door = {"ko_curvexltr", 418, 1300};

} // namespace

Ko_CurveTranslator::Ko_CurveTranslator(Gk_Domain const& domain, double tolerance, VORNMorph3D const& morph,
                                       bool skipG1Fix)
    : VORNCurveCallback3D(domain, tolerance, morph), m_skipG1Fix(skipG1Fix) {}

Ko_CurveTranslator::~Ko_CurveTranslator() = default;

// A traversal gives the map from the definition's parameter to the curve's. Whoever makes the curve asks the other way.
void Ko_CurveTranslator::preProcessMap() { m_map = m_map.inverse(); }

void Ko_CurveTranslator::doCallback(VORNLineDef3D const& definition) {
    preProcessMap();
    m_curve = makeLine(Ko_Pt3(definition.rootPoint()), Ko_Pt3(definition.direction()), m_map, m_morph);
    m_bs3 = nullptr;
}

void Ko_CurveTranslator::doCallback(VORNEllipseDef3D const& definition) {
    preProcessMap();
    Gk_ErrMgr::checkAbort();
    // `makeEllipse` isn't given the map, so one that it would have to follow is reported here.
    if (!m_map.isUnit || m_map.isReversed) ko_report_assertion("ko_curvexltr", 107);
    m_curve = makeEllipse(Ko_Pt3(definition.center()), Ko_Pt3(definition.normal()), Ko_Pt3(definition.majorAxis()),
                          definition.radiusRatio(), m_morph);
    m_bs3 = nullptr;
    // Inverted a second time, the map is again the one from the definition's parameter to the
    // curve's.
    m_map = m_map.inverse(); // not taken up
}

void Ko_CurveTranslator::doCallback(VORNBSCurveDef3D const& definition) {
    preProcessMap();
    m_bs3 = nullptr;
    m_curve.reset();
    Gk_LinMap const map = m_map;
    VORNBSplineDef3D working = definition.getData();
    createSplineCurve(working);
    if (!optionValue(Ko_OptionDoc::FixCntrlPtCoincidence) || !hasCoincidentPoles(m_bs3, m_curve.get())) return;

    VORNBSplineDef3D spread = spreadPoles(definition.getData(), m_morph);
    // The poles come afresh from the definition, without the map, and `m_map` has been reset by
    // now, so the copy is applied here instead. If this second curve can't be made, the first one
    // stays.
    spread.apply(map); // m_map went into the first curve
    createSplineCurve(spread);
}

void Ko_CurveTranslator::createSplineCurve(VORNBSplineDef3D& definition) {
    std::unique_ptr<bs3_curve_def> shape = makeSpline(definition, m_map, m_morph, m_skipG1Fix);
    if (!shape) return;
    std::unique_ptr<curve> made;
    bs3_curve_def* under = nullptr;
    makeSplineCurve(std::move(shape), getDomain(), made, under);
    if (!made) return;
    // Curve, spline and map change together, and only on success: an early return above leaves all
    // three as they were.
    m_curve = std::move(made);
    m_bs3 = under;
    m_map = {}; // the definition has taken it up
}

VORNBaseCurve3DHandle Ko_CurveTranslator::getData() const {
    if (!m_curve) return {};
    // The curve entity is made from `m_curve`, which the translator keeps, so each call makes
    // another entity.
    return new Ko_BaseCurve(Ko_CurveTag::of(make_curve(*m_curve)), getDomain()); // the handle's
}

Ko_CurveCreator::Ko_CurveCreator(Ko_EdgeTag* edge, Gk_Domain const& domain, VORNMorph3D const& morph, bool skipG1Fix)
    : Ko_CurveTranslator(domain, QEBresfit, morph, skipG1Fix), m_edge(edge) {}

Ko_EdgeFit Ko_CurveCreator::edgeFit() { return {door, kernelEdge(m_edge), getDomain(), m_curve, m_bs3}; }

// An edge that runs against its curve counts -t. So the map is turned round before it is inverted: a shift would
// otherwise go the wrong way.
void Ko_CurveCreator::preProcessMap() {
    // The flip is relative to the edge's present sense: going through here twice with a reversed
    // map would undo it.
    if (m_map.isReversed) {
        m_map.reverse();
        if (EDGE* const edge = kernelEdge(m_edge)) edge->set_sense(!edge->sense());
    }
    Ko_CurveTranslator::preProcessMap();
}

void Ko_CurveCreator::doCallback(VORNLineDef3D const& definition) {
    giveNewCurve(kernelEdge(m_edge), [&] {
        Ko_CurveTranslator::doCallback(definition);
        fixCurve();
    });
    settle();
}

void Ko_CurveCreator::doCallback(VORNEllipseDef3D const& definition) {
    giveNewCurve(kernelEdge(m_edge), [&] {
        Ko_CurveTranslator::doCallback(definition);
        // Has to come before `fixCurve`, so that the curve put on the edge is already the
        // replacement.
        FixBigEllipses();
        fixCurve();
    });
    settle();
}

void Ko_CurveCreator::doCallback(VORNBSCurveDef3D const& definition) {
    Gk_LinMap map = m_map;
    InternalCallBack(definition);
    // A second `InternalCallBack` with the reversed map would flip the edge's sense back. The
    // cleared copy also brings the definition into the curve's parameter, which is what
    // `domainOnCurve` gives for the comparison in `NeedToCloseBSCurve`.
    if (map.isReversed) map.reverse(); // the edge has taken that up
    VORNBSCurveDef3D const onCurve = definition;
    onCurve.getData().apply(map.inverse());
    if (m_curve && NeedToCloseBSCurve(onCurve)) {
        // Closing needs a whole new curve from the changed definition, so the callback runs again.
        closePolygon(definition.getData());
        m_map = map; // it went into the first curve
        InternalCallBack(definition);
    }
    // Once, after the possible second curve, so that the edge is settled on the final one.
    settle();
}

void Ko_CurveCreator::InternalCallBack(VORNBSCurveDef3D const& definition) {
    if (!m_edge) return;
    giveNewCurve(kernelEdge(m_edge), [&] {
        Ko_CurveTranslator::doCallback(definition);
        // Before `fixCurve` for the same reason as with ellipses. Whether anything changed makes
        // no difference here.
        if (bool changed = false; optionValue(Ko_OptionDoc::MakeBs3CrvPeriodic)) FixIntcurvePeriodicity(changed);
        fixCurve();
    });
}

QEBinterval Ko_CurveCreator::domainOnCurve() const {
    QEBinterval const domain = Ko_Domain(getDomain());
    // On an edge with reversed sense, a domain of 2 to 5 becomes -5 to -2 on the curve. The sense
    // is read at the time of the call, so this is right only after `preProcessMap` has had its
    // chance to flip it.
    return m_edge && m_edge->getDef()->sense() ? -domain : domain;
}

void Ko_CurveCreator::settle() {
    // Without an edge, or when no curve could be made, there is nothing to settle.
    if (m_curve && m_edge) settleAlone(m_edge->getDef(), domainOnCurve());
}

void Ko_CurveCreator::fixCurve() { edgeFit().putOnEdge(); }
bool Ko_CurveCreator::fixPCurve(COEDGE* coedge, FACE* face) { return face && edgeFit().givePCurve(coedge, face); }
void Ko_CurveCreator::FixBigEllipses() { edgeFit().replaceFarEllipse(); }
bool Ko_CurveCreator::FixIntcurvePeriodicity(bool& made) { return edgeFit().makePeriodic(made); }

bool Ko_CurveCreator::NeedToCloseBSCurve(VORNBSCurveDef3D const& definition) const {
    // Without an edge the answer is false, so the polygon is left as it is.
    return m_edge && needsClosing(domainOnCurve(), definition.getData());
}
