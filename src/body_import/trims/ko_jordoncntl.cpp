/*
 * Brings one coedge's stretch of a face boundary in from the source as a curve in the surface's
 * parameters, a curve in space, or both, and keeps the two on one shared domain and in one
 * direction. Seeding reads the parameter curve first, since the space curve read after it may move
 * that domain. Repairing then drops one of the two where they don't match, splits what is left at
 * its corners and rebuilds missing space curves from parameter curves. Either curve may be
 * missing, so the queries at the end fall back on the other one or treat the gap as degenerate.
 */
#include "body_import/trims/ko_jordoncntl.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "body_import/ko_entitytransfer.h"
#include "body_import/source_walk.h"
#include "body_import/trims/ko_jordondiscontinuity.h"
#include "body_import/trims/ko_trimfacecntl.h"
#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/curves/VORNTolmPCurveImporter.h"
#include "geometry_import/curves/curve_making.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/ko_trimgeometry.h"
#include "geometry_import/source_numbers.h"
#include "model/ko_curvetag.h"
#include "model/ko_pcurvetag.h"
#include "model/ko_surfacetag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

constexpr char const* reportedFile = "ko_trimfacecntl"; // in failed assertions
constexpr Ko_EdgeFit::Door door = {reportedFile, 1, 2};

surface const* shapeOf(Ko_SurfaceTag const* tag) { return tag ? tag->getDef()->equation() : nullptr; }

template <class Tag>
void discard(Tag*& tag) {
    // The caller's pointer is cleared before the entity is given up, so a second call does
    // nothing.
    if (tag) std::exchange(tag, nullptr)->getDef()->lose();
}

// Gives the parameter curve the parameters to which its trim's domain has moved.
void follow(PCURVE& trace, Gk_Domain const& from, Gk_Domain const& to) {
    // A domain without length, or with a length that is not a number, would give no usable scale.
    if (from.isSame(to, Gk_Def::FuzzKnot) || !(from.length() > 0)) return;
    pcurve shape = trace.equation();
    double const scale = to.length() / from.length();
    QEBinterval const range = shape.param_range();
    // Range and domain may differ, so what overhangs is scaled too. With a move from 0..2 to
    // 10..20 the scale is 5, and a curve that ranges over -1..2 gets 5..20.
    shape.reparam(to.low() + scale * (range.low() - from.low()), to.high() + scale * (range.high() - from.high()));
    trace.set_def(shape);
}

// Behind the seam of a surface that closes without being periodic there is nothing that a parameter curve could follow.
bool leavesSurface(Ko_JordonCntl const& trim) {
    if (!trim.pcur()) return false;
    pcurve const trace = trim.pcur()->getDef()->equation();
    QEBpar_box const box = trace.bound(Ko_Domain(trim.getDomain()));
    auto const leaves = [](QEBinterval const& way, QEBinterval const& range) {
        // On a range of 0..10 the slack is 0.01: a trace that starts at -0.005 still counts as
        // inside, one at -0.02 doesn't.
        double const slack = 1e-3 * range.length(); // a source may overshoot
        return range.is_finite() && (way.low() < range.low() - slack || way.high() > range.high() + slack);
    };
    surface const& base = *trace.surf();
    // A periodic direction is left out, because there parameters beyond the range only mean
    // another turn.
    return (!base.periodic_u() && leaves(box.u_range(), base.param_range_u())) ||
           (!base.periodic_v() && leaves(box.v_range(), base.param_range_v()));
}

void rebuildCurve(Ko_JordonCntl& trim) {
    // A trim without a parameter curve counts as degenerate here, which is what keeps the next
    // line from a null pointer.
    if (trim.cur() || trim.isDegenerate(true, QEBresabs)) return;
    if (auto const made = curveInSpace(trim.pcur()->getDef()->equation(), Ko_Domain(trim.getDomain())))
        trim.setCur(Ko_CurveTag::of(make_curve(*made)));
}

} // namespace

Ko_JordonCntl::Ko_JordonCntl(Ko_TrimImportContext* context)
    : _surface(context ? context->_surface : nullptr), _context(context) {
    if (!_surface) ko_report_assertion(reportedFile, __LINE__);
}

Ko_JordonCntl::~Ko_JordonCntl() { cleanUp(); }

bool Ko_JordonCntl::seed(VORNIdentifier const& coedge, VORNBRepExporter* exporter) {
    VORNGeometryExporter* const geometry = exporter ? geometryOf(*exporter) : nullptr;
    if (!geometry) return false;
    double ends[2];
    readCoedgeDomain(*exporter, coedge, ends);
    // Equal ends pass; only a domain that runs backwards or isn't finite is refused.
    if (!isFinite(ends[0]) || !isFinite(ends[1]) || ends[1] < ends[0]) return false;
    _domain = Gk_Domain(ends[0], ends[1], Gk_Def::FuzzKnot);
    // This order matters: importCurve may replace _domain, and can only take along a parameter
    // curve that is already there.
    importPCurve(coedge, *exporter, *geometry);
    importCurve(coedge, *exporter, *geometry);
    return _pcur || _cur;
}

void Ko_JordonCntl::importPCurve(VORNIdentifier const& coedge, VORNBRepExporter& exporter,
                                 VORNGeometryExporter& geometry) {
    surface const* const base = shapeOf(_surface);
    VORNIdentifier id;
    exporter.GetCoedgePCurve(coedge, id);
    if (!base || !id.IsValid()) return;
    bool sameSense = true;
    exporter.GetCoedgePCurveOrientation(coedge, sameSense);

    VORNTolmPCurveImporter importer(&geometry, id, nullptr, _context->_parameterMap, _domain, sameSense, {});
    importer.CreatePCurve();
    bs2_curve_def* const made = importer.GetPCurve();
    if (!made) return;
    pcurve shape(made, QEBresfit, *base);
    Ko_RepairGeom::repair(shape);
    _pcur = Ko_PCurveTag::of(new PCURVE(shape));
}

void Ko_JordonCntl::importCurve(VORNIdentifier const& coedge, VORNBRepExporter& exporter,
                                VORNGeometryExporter& geometry) {
    VORNIdentifier id;
    exporter.GetEdgeFromCoedge(coedge, _sourceEdge);
    if (_sourceEdge.IsValid()) exporter.GetEdgeCurve(_sourceEdge, id);
    if (!id.IsValid()) return;
    bool withEdge = true, edgeWithCurve = true;
    exporter.GetCoedgeEdgeOrientation(coedge, withEdge);
    exporter.GetEdgeCurveOrientation(_sourceEdge, edgeWithCurve);
    // Two reversals cancel out: a coedge against its edge, on an edge against its curve, runs
    // along the curve.
    bool const withCurve = withEdge == edgeWithCurve;

    VORNTolmCurveImporter importer(&geometry, id, withCurve ? _domain : -_domain, QEBresfit,
                                   _context->_importContext->unitMorph, true, false);
    importer.CreateCurve();
    if (!importer.GetCurve()) return;
    std::unique_ptr<curve> made(importer.GetCurve()->copy_curve());
    bs3_curve_def* spline = splineOf(made.get());
    Ko_EdgeFit(door, nullptr, importer.getDomain(), made, spline).openAtEdge();
    // An ellipse doesn't take up the source's parameters. The domain does, which may turn it round.
    bool const turned = is_ellipse(made.get()) && importer.getMap().scale < 0;
    // Likewise, a coedge against the curve whose ellipse was also turned round needs no further
    // turn. If just one of the two holds, curve and domain are both negated.
    bool const runsAlong = withCurve != turned;
    if (!runsAlong) made->negate();
    Gk_Domain const domain = runsAlong ? importer.getDomain() : -importer.getDomain();
    // Has to come before _domain is overwritten, since the scale is taken from the old domain and
    // the new one.
    if (_pcur) follow(*_pcur->getDef(), _domain, domain);
    _domain = domain;

    Ko_RepairGeom::repair(*made);
    _cur = Ko_CurveTag::of(make_curve(*made));
    nameCurve();
}

void Ko_JordonCntl::nameCurve() const {
    if (_cur && _sourceEdge.IsValid() && Ko_EntityTransfer(nullptr).wants(Ko_EntityTransfer::Edges))
        Ko_TrimFaceCntl::_tolmCurveSourceEdgeMap.Add(_cur->getDef(), _sourceEdge);
}

// At seven places each curve's point has to lie on the other curve, or on the surface. Parameters may run unevenly.
bool Ko_JordonCntl::doMatch() const {
    surface const* const base = shapeOf(_surface);
    // A missing curve counts as a mismatch, so repair also goes through its choice for trims that
    // have only one.
    if (!base || !_pcur || !_cur) return false;
    pcurve const trace = _pcur->getDef()->equation();
    curve const& shape = *_cur->getDef()->equation();

    constexpr int last = 6;
    QEBposition feet[last + 1];
    double off = 0.0, way = 0.0;
    for (int i = 0; i <= last; ++i) {
        double const t = _domain.locate(double(i) / last);
        QEBpar_pos uv, footUv;
        QEBpar_vec slope;
        trace.eval(t, uv, slope);
        QEBposition point;
        QEBvector along, partials[2];
        shape.eval(t, point, along);
        // The trace's own parameters serve as the first guess, which matters where a surface
        // closes and one point has several.
        base->point_perp(point, feet[i], NULL_REF, NULL_REF, uv, footUv);
        base->eval(footUv, feet[i], partials);
        // Compared with the lengths, since a curve may take any number of parameters for its way.
        QEBvector const traceAlong = partials[0] * slope.du + partials[1] * slope.dv;
        // Fails for curves that run against each other or at right angles, and also where either
        // has no speed, as 0 <= 0 holds.
        if (dot(along, traceAlong) <= Gk_Def::FuzzReal * along.len() * traceAlong.len()) return false;

        QEBposition const tracePoint = base->eval_position(uv);
        QEBposition nearest;
        // The opposite check to the foot on the surface: the trace's point is dropped onto the
        // space curve, with t as the guess.
        shape.point_perp(tracePoint, nearest, NULL_REF, t);
        off = std::max({off, feet[i].distance_to_point(point), nearest.distance_to_point(tracePoint)});
        if (i > 0) way += feet[i].distance_to_point(feet[i - 1]);
    }
    // The allowance handed over grows with the size: a way of 200, summed over the chords between
    // the feet, gives 2, and a tiny one gives QEBresfit.
    return off < bs3_curve_set_fitol(last + 1, feet, std::max(0.01 * way, QEBresfit));
}

VORNDynamicArray<Ko_JordonCntlHandle> Ko_JordonCntl::repair() {
    if (!doMatch()) {
        // A curve without length can't stand for a stretch of the boundary, whatever is preferred.
        bool const pcurveWins = _context->_preferPCurves
                                    ? !isDegenerate(true, QEBresabs) && !(_cur && leavesSurface(*this))
                                    : isDegenerate(false, QEBresabs) && !isPole();
        // If the parameter curve loses but there is no space curve, neither branch runs, so a pole
        // keeps its only curve.
        if (pcurveWins)
            discardCur();
        else if (_cur)
            discardPcur();
    }
    double const cosineOfTurn = 0.866; // 30 degrees
    Ko_JordonDiscontinuity const corners(this, cosineOfTurn);
    VORNDynamicArray<Ko_JordonCntlHandle> pieces = _pcur ? corners.splitNonG1() : corners.splitNonG1Crv();
    // This also replaces a space curve discarded above, now made from the parameter curve that
    // won.
    for (Ko_JordonCntlHandle const& piece : pieces) rebuildCurve(*piece);
    nameCurve(); // of several pieces the last one alone: a name belongs to one edge
    return pieces;
}

VORNPoint3D Ko_JordonCntl::eval(double t, bool preferPCurve) const {
    // The preference is only a wish: a trim with a single curve is evaluated on that one,
    // whichever was asked for.
    if (_pcur && _surface && (preferPCurve || !_cur)) return _surface->eval(_pcur->eval(t));
    if (_cur) return _cur->eval(t);
    ko_report_assertion(reportedFile, __LINE__);
    return {};
}

VORNPoint3D Ko_JordonCntl::start(bool preferPCurve) const { return eval(_domain.low(), preferPCurve); }
VORNPoint3D Ko_JordonCntl::mid(bool preferPCurve) const { return eval(_domain.locate(0.5), preferPCurve); }
VORNPoint3D Ko_JordonCntl::end(bool preferPCurve) const { return eval(_domain.high(), preferPCurve); }

bool Ko_JordonCntl::isUnbounded() const {
    // A straight line can't return to its start, so its ends needn't be compared. For other
    // curves, true means that the ends lie further apart than the tolerance.
    if (_cur && is_STRAIGHT(_cur->getDef())) return true;
    double const tolerance = optionValue(Ko_OptionDoc::TrimCurveGapTolerance, QEBresabs);
    return !start(false).IsWithinTolerance(end(false), tolerance);
}

bool Ko_JordonCntl::isDegenerate(bool byPCurve, double tolerance) const {
    // Here the tolerance is a length in space, while below it is measured in surface parameters. A
    // trace that runs along a pole thus has no length here, yet isn't degenerate by its box.
    if (!byPCurve) return !_cur || _cur->length(_domain) < tolerance;
    if (!_pcur) return true;
    QEBpar_box const box = _pcur->getDef()->equation().bound(Ko_Domain(_domain));
    return box.u_range().length() < tolerance && box.v_range().length() < tolerance;
}

bool Ko_JordonCntl::isPole() const {
    // Has to come first, as eval raises an assertion when there is no curve at all.
    if (!_pcur && !_cur) return true;
    VORNPoint3D const first = start(true);
    // The middle is checked too, because a closed curve also starts and ends at one point.
    return first.IsWithinTolerance(mid(true), Gk_Def::FuzzPos) && first.IsWithinTolerance(end(true), Gk_Def::FuzzPos);
}

// Both curves and the domain turn together; turning one alone would leave the same parameter
// naming different places.
void Ko_JordonCntl::reverse() {
    if (_cur) _cur->negate();
    if (_pcur) _pcur->negate();
    _domain = -_domain;
}

void Ko_JordonCntl::discardCur() { discard(_cur); }
void Ko_JordonCntl::discardPcur() { discard(_pcur); }

void Ko_JordonCntl::cleanUp() {
    // A trim that isn't the owner leaves the curves alone, as another may still use them.
    if (!_owner) return;
    discardPcur();
    discardCur();
}
