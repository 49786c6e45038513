/*
 * Turns one coedge of the source into a trim whose 3-D curve and parameter curve cover one domain,
 * and settles which of them survives. Seeding takes the vertices first, then the parameter curve,
 * then the 3-D curve, because the first two help to tell which stretch of the 3-D curve is meant.
 * That range goes into _domain and is imposed on the parameter curve. Afterwards keepBetter drops
 * one of two curves that disagree, and smoothPieces cuts at corners and makes missing 3-D curves.
 */
#include "body_import/trims/trim.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>

#include "body_import/entity_making.h"
#include "body_import/ko_entitytransfer.h"
#include "body_import/source_walk.h"
#include "body_import/trims/ko_trimfacecntl.h"
#include "body_import/trims/trim_corners.h"
#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "geometry_import/curves/VORNTolmPCurveImporter.h"
#include "geometry_import/curves/curve_making.h"
#include "geometry_import/curves/edge_ends.h"
#include "geometry_import/curves/ko_trimgeometry.h"
#include "geometry_import/curves/settle_edge.h"
#include "geometry_import/curves/stretches.h"
#include "geometry_import/source_numbers.h"
#include "model/ko_curvetag.h"
#include "model/ko_pcurvetag.h"
#include "model/ko_surfacetag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

constexpr char const* reportedFile = "ko_trimfacecntl"; // in failed assertions

surface const* shapeOf(Ko_SurfaceTag const* tag) { return tag ? tag->getDef()->equation() : nullptr; }

template <class Tag>
void discard(Tag*& tag) {
    // The pointer is cleared before lose() runs, so a second call finds null and can't lose the
    // same entity twice.
    if (tag) std::exchange(tag, nullptr)->getDef()->lose();
}

Gk_Domain domainOf(QEBinterval const& told) {
    return told.is_empty() ? Gk_Domain() : Gk_Domain(told.low(), told.high(), Gk_Def::FuzzKnot);
}

// Empty when the vertex is invalid, the source has no point for it, or the point can't be read. An
// unknown end is thus told apart from one at the origin.
std::optional<QEBposition> placeOf(VORNIdentifier const& vertex, VORNBRepExporter& source,
                                   VORNGeometryExporter& geometry, VORNMorph3D const& morph) {
    VORNIdentifier point;
    QEBposition place;
    bool const isTold = vertex.IsValid() && source.GetVertexPoint(vertex, point).IsSuccess() &&
                        readPoint(geometry, point, morph, place);
    return isTold ? std::optional(place) : std::nullopt;
}

// Start and end are meant along the coedge: asked for the start with withEdge false, the choice
// falls on the edge's end vertex. Without an edge the result is an invalid identifier, which
// placeOf answers with no place.
VORNIdentifier vertexOf(VORNIdentifier const& coedge, bool atStart, VORNBRepExporter& source) {
    VORNIdentifier edge, vertex;
    bool withEdge = true;
    source.GetEdgeFromCoedge(coedge, edge);
    source.GetCoedgeEdgeOrientation(coedge, withEdge);
    if (edge.IsValid())
        atStart == withEdge ? source.GetEdgeStartVertex(edge, vertex) : source.GetEdgeEndVertex(edge, vertex);
    return vertex;
}

QEBposition placeOn(pcurve const& trace, double t) { return trace.surf()->eval_position(trace.eval_position(t)); }

// Does the stretch leave out a hair of a trace that closes? Then its range was rounded, and all of the ring is meant.
bool isNearlyAllOfRing(pcurve const& trace, QEBinterval const& stretch) {
    QEBinterval const whole = trace.param_range();
    auto const gap = [&](QEBinterval const& part) {
        return placeOn(trace, part.low()).distance_to_point(placeOn(trace, part.high()));
    };
    // For a trace over 0 to 1, a stretch from 0.0002 to 0.9998 has the length 0.9996 and passes
    // the 0.999. The ends of the whole must also lie over ten times nearer to each other than
    // those of the stretch. On an open trace both gaps are about equal, so the stretch stays as
    // told.
    return whole >> stretch && stretch.length() > 0.999 * whole.length() && 10.0 * gap(whole) < gap(stretch);
}

// The part of the trace that is meant: the one that the source tells, or all of it.
QEBinterval stretchOf(pcurve const& trace, QEBinterval const& told) {
    QEBinterval const whole = trace.param_range();
    // A periodic trace can be followed from anywhere, so its told range may lie outside the whole;
    // on another trace it may not.
    bool const isUsable = isRange(told) && (trace.param_period() > 0.0 || whole >> told);
    return isUsable && !isNearlyAllOfRing(trace, told) ? told : whole;
}

// The curve of a source edge, running as the coedge does. It is repaired within the coedge's domain alone: what it does
// beyond is no matter.
class CurveAlong {
public:
    CurveAlong(VORNGeometryExporter& geometry, VORNIdentifier const& id, bool withCurve, QEBinterval const& domain,
               VORNMorph3D const& morph)
        : withCurve_(withCurve) {
        VORNTolmCurveImporter importer(&geometry, id, onCurve(domain), QEBresfit, morph, true, false);
        importer.CreateCurve();
        if (!importer.GetCurve()) return;
        shape.reset(importer.GetCurve()->copy_curve());
        // An ellipse doesn't take up the source's parameters. So domains do, which may turn it round.
        if (is_ellipse(shape.get())) map_ = importer.getMap();
        if (isAgainst()) shape->negate();
    }
    // Turns the domain to the source curve's sense, maps it, and turns it back if the curve was
    // negated. With withCurve_ false and a map that changes nothing, 2 to 5 becomes -5 to -2 on
    // the source curve and 2 to 5 again on the negated one.
    QEBinterval rangeOf(QEBinterval const& domain) const { // of the coedge
        if (domain.is_empty()) return {};
        Gk_Domain there = onCurve(domain);
        there.apply(map_);
        return Ko_Domain(isAgainst() ? -there : there);
    }
    std::unique_ptr<curve> shape; // null: there is none

private:
    Gk_Domain onCurve(QEBinterval const& domain) const { return domainOf(withCurve_ ? domain : -domain); }
    // Two turnings cancel. With withCurve_ true a negative scale asks for negating; with
    // withCurve_ false a negative scale has already turned the curve round, and it stays as it is.
    bool isAgainst() const { return withCurve_ == (map_.scale < 0); }

    bool withCurve_;
    Gk_LinMap map_;
};

// Behind the seam of a surface that closes without being periodic there is nothing that a parameter curve could follow.
bool leavesSurface(Ko_JordonCntl const& trim) {
    if (!trim.pcur()) return false;
    pcurve const trace = trim.pcur()->getDef()->equation();
    QEBpar_box const box = trace.bound(Ko_Domain(trim.getDomain()));
    auto const leaves = [](QEBinterval const& way, QEBinterval const& range) {
        // For a range of 0 to 2 the slack is 0.002: a box that starts at -0.001 still counts as on
        // the surface, one that starts at -0.003 doesn't. An unbounded range can't be left.
        double const slack = 1e-3 * range.length(); // a source may overshoot
        return range.is_finite() && (way.low() < range.low() - slack || way.high() > range.high() + slack);
    };
    surface const& base = *trace.surf();
    return (!base.periodic_u() && leaves(box.u_range(), base.param_range_u())) ||
           (!base.periodic_v() && leaves(box.v_range(), base.param_range_v()));
}

void rebuildCurve(Ko_JordonCntl& trim) {
    // isDegenerate is also true when there is no parameter curve, so the dereference below is
    // reached with one in hand. A trim on a pole counts as one point in space and stays without a
    // 3-D curve.
    if (trim.cur() || trim.isDegenerate(true, QEBresabs) || trim.isPole()) return;
    if (auto const made = curveInSpace(trim.pcur()->getDef()->equation(), Ko_Domain(trim.getDomain())))
        trim.setCur(Ko_CurveTag::of(make_curve(*made)));
}

} // namespace

Ko_JordonCntl::Ko_JordonCntl(Ko_TrimImportContext* context)
    : _surface(context ? context->_surface : nullptr), _context(context) {
    if (!_surface) ko_report_assertion(reportedFile, __LINE__);
}

Ko_JordonCntl::~Ko_JordonCntl() { cleanUp(); }

// A source's curves may run on beyond the edge, count from elsewhere, or end where no vertex is. Afterwards both cover
// one range, from end to end.
bool Ko_JordonCntl::seed(VORNIdentifier const& coedge, VORNBRepExporter* exporter) {
    VORNGeometryExporter* const geometry = exporter ? geometryOf(*exporter) : nullptr;
    if (!geometry) return false;
    QEBinterval const told = coedgeDomain(*exporter, coedge);
    StretchEnds const ends = readVertices(coedge, *exporter, *geometry);

    pcurve trace = importPCurve(coedge, told, *exporter, *geometry);
    QEBinterval range = importCurve(coedge, told, ends, trace, *exporter, *geometry);
    if (!trace.cur()) return _cur;
    if (_cur) {
        curve const& shape = *_cur->getDef()->equation();
        auto const course = [&](double share) { return shape.eval_position(range.interpolate(share)); };
        // course gives points of the 3-D curve by share, from 0 at its start to 1 at its end. If
        // bringUnder declines, the stretch that the source tells is cut out of the trace and put
        // over the 3-D curve's range.
        if (!bringUnder(trace, course, range, told)) cutTrace(trace, stretchOf(trace, told), range);
    } else {
        range = stretchOf(trace, told);
        cutTrace(trace, range, range);
        _domain = Ko_Domain(range);
    }
    _pcur = Ko_PCurveTag::of(new PCURVE(trace));
    return true;
}

// As the coedge runs.
StretchEnds Ko_JordonCntl::readVertices(VORNIdentifier const& coedge, VORNBRepExporter& exporter,
                                        VORNGeometryExporter& geometry) {
    exporter.GetEdgeFromCoedge(coedge, _sourceEdge);
    _startVertex = vertexOf(coedge, true, exporter);
    _endVertex = vertexOf(coedge, false, exporter);
    VORNMorph3D const morph = morphOf(_context->_importContext);
    return {placeOf(_startVertex, exporter, geometry, morph), placeOf(_endVertex, exporter, geometry, morph)};
}

pcurve Ko_JordonCntl::importPCurve(VORNIdentifier const& coedge, QEBinterval const& told, VORNBRepExporter& exporter,
                                   VORNGeometryExporter& geometry) {
    surface const* const base = shapeOf(_surface);
    VORNIdentifier id;
    exporter.GetCoedgePCurve(coedge, id);
    if (!base || !id.IsValid()) return {};
    bool sameSense = true;
    exporter.GetCoedgePCurveOrientation(coedge, sameSense);

    VORNTolmPCurveImporter importer(&geometry, id, nullptr, _context->_parameterMap, domainOf(told), sameSense, {});
    importer.CreatePCurve();
    bs2_curve_def* const made = importer.GetPCurve();
    if (!made) return {};
    pcurve trace(made, QEBresfit, *base);
    Ko_RepairGeom::repair(trace);
    return trace;
}

// Sets _cur and _domain together or neither: each early return gives an empty range before either
// is touched, so that seed can go on with the parameter curve alone.
QEBinterval Ko_JordonCntl::importCurve(VORNIdentifier const& coedge, QEBinterval const& told, StretchEnds ends,
                                       pcurve const& trace, VORNBRepExporter& exporter,
                                       VORNGeometryExporter& geometry) {
    VORNIdentifier id;
    if (_sourceEdge.IsValid()) exporter.GetEdgeCurve(_sourceEdge, id);
    if (!id.IsValid()) return {};
    bool withEdge = true, edgeWithCurve = true;
    exporter.GetCoedgeEdgeOrientation(coedge, withEdge);
    exporter.GetEdgeCurveOrientation(_sourceEdge, edgeWithCurve);
    double limits[2] = {};
    exporter.GetEdgeDomain(_sourceEdge, limits);
    // Limits are told along the edge, so a coedge against it sees 0 to 4 as -4 to 0. If the edge
    // tells no domain, that of the coedge stands in.
    QEBinterval const own = withEdge ? domainFrom(limits) : -domainFrom(limits), domain = own.is_empty() ? told : own;
    // A coedge against its edge and an edge against its curve cancel: false == false gives true,
    // and the coedge runs with the curve.
    CurveAlong along(geometry, id, withEdge == edgeWithCurve, domain, morphOf(_context->_importContext));
    std::unique_ptr<curve>& made = along.shape;
    if (!made) return {};

    // Without neighbours, or on an edge that closes in one vertex, there is nothing to compare
    // with, and these hints keep the values that readVertices returned.
    if (_before.IsValid() && !(_startVertex == _endVertex)) {
        auto const placesOf = [&](VORNIdentifier const& neighbour) {
            VORNMorph3D const morph = morphOf(_context->_importContext);
            return EndPlaces{placeOf(vertexOf(neighbour, true, exporter), exporter, geometry, morph),
                             placeOf(vertexOf(neighbour, false, exporter), exporter, geometry, morph)};
        };
        EndPlaces const before = placesOf(_before), behind = placesOf(_behind);
        ends.mayBeHair = areOnePlace(ends) && !leadThereAndBack(*made, {before[0], behind[1]});
        ends.mayBeRest = isInOnePlace(before) || isInOnePlace(behind);
        ends.mayBeExchanged = leadsBack({ends.low, ends.high}, before, behind);
    }
    surface const* const ground = shapeOf(_surface);
    // An end is measured against the trace at the same share if there is a trace, else against the
    // surface at the place's own parameters, where the share doesn't matter. With neither, off
    // stays as it came.
    if (trace.cur())
        ends.off = [&](QEBposition const& place, double share) {
            return place.distance_to_point(placeOnTrace(trace, told, share));
        };
    else if (ground)
        ends.off = [&](QEBposition const& place, double) {
            return place.distance_to_point(ground->eval_position(ground->param(place)));
        };
    Stretch const meant = stretchMeant(*made, along.rangeOf(domain), ends);
    if (!isRange(meant.range)) return {};
    // areExchanged concerns the vertices and isTurned the curve, each on its own. Negating counts
    // the curve the other way, so a range of 2 to 5 has to become -5 to -2 along with it.
    if (meant.areExchanged) std::swap(_startVertex, _endVertex);
    if (meant.isTurned) made->negate();
    QEBinterval const range = meant.isTurned ? -meant.range : meant.range;
    if (made->closed() && !made->periodic()) cutToRange(made, range);
    Ko_RepairGeom::repair(*made);
    _cur = Ko_CurveTag::of(make_curve(*made));
    _domain = Ko_Domain(range);
    nameCurve();
    return range;
}

void Ko_JordonCntl::nameCurve() const {
    bool const isWanted = _context->_repairs && Ko_EntityTransfer(nullptr).wants(Ko_EntityTransfer::Edges);
    if (_cur && _sourceEdge.IsValid() && isWanted)
        Ko_TrimFaceCntl::_tolmCurveSourceEdgeMap.Add(_cur->getDef(), _sourceEdge);
}

// At seven places each curve's point has to lie on the other curve, or on the surface. Parameters may run unevenly.
bool Ko_JordonCntl::doMatch() const {
    surface const* const base = shapeOf(_surface);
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
        QEBvector along;
        shape.eval(t, point, along);
        base->point_perp(point, feet[i], NULL_REF, NULL_REF, uv, footUv);
        // Compared with the lengths, since a curve may take any number of parameters for its way.
        auto const isAlongAt = [&](QEBpar_pos const& place) {
            QEBposition there;
            QEBvector partials[2];
            base->eval(place, there, partials);
            QEBvector const traceAlong = partials[0] * slope.du + partials[1] * slope.dv;
            // A cosine test without dividing. Where a tangent has no length both sides are 0 and
            // the strict comparison fails, so such a place counts as not along.
            return dot(along, traceAlong) > Gk_Def::FuzzReal * along.len() * traceAlong.len();
        };
        // Beside a pole the foot may lie behind it, where the trace would run the other way.
        if (!isAlongAt(footUv) && !isAlongAt(uv)) return false;

        QEBposition const tracePoint = base->eval_position(uv);
        QEBposition nearest;
        shape.point_perp(tracePoint, nearest, NULL_REF, t);
        off = std::max({off, feet[i].distance_to_point(point), nearest.distance_to_point(tracePoint)});
        if (i > 0) way += feet[i].distance_to_point(feet[i - 1]);
    }
    // way adds up the six chords between the feet. For a way of 5 the tolerance handed on is at
    // least 0.05 and at most 0.1, since 0.02 * way caps the part that comes from QEBresfit.
    double const least = std::min(QEBresfit, 0.02 * way); // small trims are small in any unit
    return off < bs3_curve_set_fitol(last + 1, feet, std::max(0.01 * way, least));
}

namespace {

// How far a curve's ends lie from the neighbours' nearest ones, whichever way the three run.
double missed(Ko_JordonCntl const& trim, bool byPCurve, Ko_JordonCntl const& before, Ko_JordonCntl const& behind) {
    auto const off = [](VORNPoint3D const& end, Ko_JordonCntl const& other) {
        return std::min({(end - other.start(false)).Length(), (end - other.end(false)).Length(),
                         (end - other.start(true)).Length(), (end - other.end(true)).Length()});
    };
    VORNPoint3D const start = trim.start(byPCurve), end = trim.end(byPCurve);
    return std::min(off(start, before) + off(end, behind), off(end, before) + off(start, behind));
}

} // namespace

void Ko_JordonCntl::keepBetter(Ko_JordonCntl const& before, Ko_JordonCntl const& behind) {
    if (!_cur || !_pcur || doMatch()) return;
    // A curve without length can't stand for a stretch of the boundary, whatever is preferred.
    bool const isPCurveFit = !isDegenerate(true, QEBresabs) && !leavesSurface(*this);
    bool const isCurveFit = !isDegenerate(false, QEBresabs) || isPole();
    bool pcurveWins = isPCurveFit != isCurveFit ? isPCurveFit : _context->_preferPCurves;
    if (isPCurveFit == isCurveFit) {
        double const byCurve = missed(*this, false, before, behind), byPCurve = missed(*this, true, before, behind);
        double constexpr reachOfEnds = 1e-3; // of a trim's length: an end that near meets its neighbour
        // For a trim of size 100 the margin is 0.1. Misses of 0.5 and 0.02 compare as 0.5 against
        // 0.3, so the curve with 0.02 wins; with 0.25 and 0.02 the limit isn't reached and the
        // preference decides.
        if (std::max(byCurve, byPCurve) > 10.0 * std::min(byCurve, byPCurve) + reachOfEnds * size())
            pcurveWins = byPCurve < byCurve;
    }
    pcurveWins ? discardCur() : discardPcur();
}

VORNDynamicArray<Ko_JordonCntlHandle> Ko_JordonCntl::smoothPieces() {
    double const cosineOfTurn = 0.866; // 30 degrees
    VORNDynamicArray<Ko_JordonCntlHandle> pieces{1, Ko_JordonCntlHandle(this)};
    if (_context->_repairs) {
        Ko_JordonDiscontinuity const corners(this, cosineOfTurn);
        pieces = _pcur ? corners.splitNonG1() : corners.splitNonG1Crv();
    }
    for (Ko_JordonCntlHandle const& piece : pieces) rebuildCurve(*piece);
    nameCurve(); // of several pieces the last one alone: a name belongs to one edge
    return pieces;
}

VORNDynamicArray<Ko_JordonCntlHandle> Ko_JordonCntl::repair() {
    // As its own neighbour the trim finds each of its ends at distance 0. Both misses are then 0,
    // the comparison with the margin fails, and fitness or else the preference decides.
    keepBetter(*this, *this);
    return smoothPieces();
}

VORNPoint3D Ko_JordonCntl::eval(double t, bool preferPCurve) const {
    if (_pcur && _surface && (preferPCurve || !_cur)) return _surface->eval(_pcur->eval(t));
    if (_cur) return _cur->eval(t);
    ko_report_assertion(reportedFile, __LINE__);
    return {};
}

VORNPoint3D Ko_JordonCntl::start(bool preferPCurve) const { return eval(_domain.low(), preferPCurve); }
VORNPoint3D Ko_JordonCntl::mid(bool preferPCurve) const { return eval(_domain.locate(0.5), preferPCurve); }
VORNPoint3D Ko_JordonCntl::end(bool preferPCurve) const { return eval(_domain.high(), preferPCurve); }

bool Ko_JordonCntl::isUnbounded() const {
    if (_cur && is_STRAIGHT(_cur->getDef())) return true;
    double const tolerance = optionValue(Ko_OptionDoc::TrimCurveGapTolerance, QEBresabs);
    return !start(false).IsWithinTolerance(end(false), tolerance);
}

bool Ko_JordonCntl::isDegenerate(bool byPCurve, double tolerance) const {
    // The tolerance means a length in space for the 3-D curve, but surface parameters for the
    // other one. There both sides of the box have to be below it: a box of 0 by 0.5 isn't
    // degenerate for a tolerance of 0.1.
    if (!byPCurve) return !_cur || _cur->length(_domain) < tolerance;
    if (!_pcur) return true;
    QEBpar_box const box = _pcur->getDef()->equation().bound(Ko_Domain(_domain));
    return box.u_range().length() < tolerance && box.v_range().length() < tolerance;
}

bool Ko_JordonCntl::isPole() const {
    if (_runsAlongPole || (!_pcur && !_cur)) return true;
    VORNPoint3D const first = start(true);
    // The middle is needed to tell a pole from a closed trim, whose start and end meet as well.
    return first.IsWithinTolerance(mid(true), Gk_Def::FuzzPos) && first.IsWithinTolerance(end(true), Gk_Def::FuzzPos);
}

// The answer is stored for isPole, so this has to run before keepBetter and smoothPieces to have a
// say in them. It replaces the answer of an earlier call.
void Ko_JordonCntl::findPole(double longestSide) {
    auto const placeAt = [this](double share) { return QEBposition(Ko_Pt3(eval(_domain.locate(share), false))); };
    _runsAlongPole = _surface && runsAlongPole(*_surface->getDef()->equation(), placeAt, roundingOfEnds(longestSide));
}

// Three chords instead of one, so that a closed trim doesn't come out as 0. A full circle of
// radius 1 gives about 5.2, where its true length is 6.28.
double Ko_JordonCntl::size() const {
    VORNPoint3D const third = eval(_domain.locate(0.33), false), next = eval(_domain.locate(0.67), false);
    return (third - start(false)).Length() + (next - third).Length() + (end(false) - next).Length();
}

// Vertices, curves and domain have to turn together. A negated curve counts backwards, so a domain
// of 1 to 4 becomes -4 to -1 and still covers the same points.
void Ko_JordonCntl::reverse() {
    std::swap(_startVertex, _endVertex);
    if (_cur) _cur->negate();
    if (_pcur) _pcur->negate();
    _domain = -_domain;
}

void Ko_JordonCntl::discardCur() { discard(_cur); }
void Ko_JordonCntl::discardPcur() { discard(_pcur); }

void Ko_JordonCntl::cleanUp() {
    // Each discard below is wrapped by itself, so a failure in the first doesn't keep the second
    // from running. A repeated call does no harm, since discarding nulls the members.
    if (!_owner) return;
    absorb_all([this] { discardPcur(); }); // there may be no memory to lose them: they go with the failed block then
    absorb_all([this] { discardCur(); });
}
