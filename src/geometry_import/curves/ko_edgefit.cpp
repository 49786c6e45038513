/*
 * Changes a kernel curve in the caller's hands until it suits its edge, copies it onto the edge,
 * and derives the parameter curves of the coedges from it. The fitting object works through
 * references to the caller's curve and B-spline, so each replacement shows there at once. The edge
 * gets a copy, so replacements must come before putOnEdge, and givePCurve after it, since it reads
 * the edge's curve. The free functions serve edges that have a curve already: curveOnFaces turns
 * both coedges' 2-D curves to the curve's direction and joins them with the faces' surfaces into
 * an intcurve, the kind that pcurveFromEdgeCurve needs.
 */
#include "geometry_import/curves/ko_edgefit.h"

#include <cmath>
#include <limits>
#include <utility>

#include "foundation/conversions.h"
#include "foundation/options.h"
#include "geometry_import/curves/create_intcurve.h"
#include "geometry_import/curves/curve_making.h"
#include "geometry_import/curves/ko_bscurves.h"
#include "geometry_import/surface_comparison.h"
#include "model/ko_edgetag.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// A seam has the same surface on both sides. Only the parameter curve that the coedge already has tells which is its
// own.
double distanceFromPresent(pcurve const& trace, COEDGE const* coedge) {
    pcurve const own = coedge->geometry()->equation();
    // When the coedge's own trace has no B-spline, both candidates measure infinite, neither is
    // less, and the first side stays chosen.
    if (!trace.cur() || !own.cur()) return std::numeric_limits<double>::infinity();
    double const middle = coedge->param_range().mid_pt();
    return (trace.eval_position(middle) - own.eval_position(middle)).len();
}

} // namespace

// Door, curve and B-spline are kept as references and must outlive this object. For a reversed
// edge the domain is negated, so 2 to 5 becomes -5 to -2 on the curve.
Ko_EdgeFit::Ko_EdgeFit(Door const& door, EDGE* edge, Gk_Domain const& domain, std::unique_ptr<curve>& made,
                       bs3_curve_def*& spline)
    : m_door(door), m_edge(edge), m_domain(edge && edge->sense() ? -domain : domain), m_made(made), m_spline(spline) {}

void Ko_EdgeFit::putOnEdge() const {
    Gk_ErrMgr::checkAbort();
    if (!m_made) {
        Gk_ErrMgr::doAssert(m_door.source, m_door.noCurve);
        return;
    }
    if (m_edge) m_edge->set_geometry(make_curve(*m_made));
}

void Ko_EdgeFit::replaceBy(std::unique_ptr<bs3_curve_def> shape) {
    // The address is taken before the move empties shape. Assigning m_made deletes the former
    // curve, so m_spline must be set anew right after it.
    bs3_curve_def* const under = shape.get();
    m_made = curveOver(std::move(shape));
    m_spline = under;
}

bool Ko_EdgeFit::isFarEllipse() const {
    // Beyond this distance a relative error of QEBresmch in a coordinate already amounts to more
    // than QEBresabs.
    return is_ellipse(m_made.get()) &&
           (static_cast<ellipse const&>(*m_made).centre - QEBposition()).len() > QEBresabs / QEBresmch;
}

void Ko_EdgeFit::replaceFarEllipse() {
    if (isFarEllipse()) replaceEllipse();
}

void Ko_EdgeFit::replaceEllipse() {
    if (!m_edge || !is_ellipse(m_made.get())) return;
    std::unique_ptr<bs3_curve_def> arc(
        bs3_curve_make_ell(static_cast<ellipse const&>(*m_made), m_domain.low(), m_domain.high(), QEBresabs));
    // When the kernel makes no arc, the ellipse stays.
    if (arc) m_made = curveOver(std::move(arc));
}

bool Ko_EdgeFit::makePeriodic(bool& changed) {
    changed = false;
    bs3_curve_def* const shape = splineOf(m_made.get());
    if (!m_edge || !bs3_curve_closed(shape) || bs3_curve_periodic(shape)) return false;
    QEBinterval const range = m_made->param_range();
    if (!range.is_finite() || !m_domain.isFinite() || !(m_domain.length() > 0.0)) return false;
    constexpr double slack = 0.01;
    // Counts the whole turns between the curve's range and the edge's start. With a range of 0 to
    // 1, an edge from 1.2 to 1.8 gives one turn and ends at 0.8, so it doesn't cross the seam; one
    // from 0.7 to 1.3 gives none and does. The slack lets a start at 0.995 count as on the seam.
    double const turns = std::floor((m_domain.low() + slack - range.low()) / range.length());
    if (!(m_domain.high() - turns * range.length() > range.high() + slack)) return false; // in another turn, but whole

    // A periodic copy that strays from the old shape is dropped. The result is still true then,
    // and changed stays false.
    if (std::unique_ptr<bs3_curve_def> periodic(MakeBs3CurvePeriodic(shape));
        periodic && staysBeside(shape, periodic.get())) {
        replaceBy(std::move(periodic));
        changed = true;
    }
    return true;
}

bool Ko_EdgeFit::givePCurve(COEDGE* coedge, FACE* face) const {
    return m_edge && pcurveFromEdgeCurve(coedge, face, m_door.source, m_door.noIntcurve);
}

bool needsClosing(QEBinterval const& domain, VORNBSplineDef3D const& definition) {
    if (!definition.isDefined() || !definition.isPeriodic()) return false;
    VORNPolygonWeight3D const& poles = definition.controlPoints();
    double length = 0.0;
    for (std::size_t i = 1; i < poles.size(); ++i) length += (poles[i] - poles[i - 1]).Length();
    // The gap is measured against the length of the control polygon: at length 200 it may be up to
    // 0.002. A gap of exactly zero needs no closing.
    double const gap = (poles.front() - poles.back()).Length();
    QEBinterval const own = Ko_Domain(definition.domain());
    bool const runsOn = domain.low() < own.low() - Gk_Def::FuzzPos || domain.high() > own.high() + Gk_Def::FuzzPos;
    return gap > 0.0 && gap <= 1e-5 * length && runsOn && !domain.is_empty();
}

EDGE* kernelEdge(Ko_EdgeTag* edge) { return edge ? edge->getDef() : nullptr; }

// A coedge without a partner and one that is its own partner both give null.
COEDGE* otherSide(COEDGE const* coedge) { return coedge->partner() != coedge ? coedge->partner() : nullptr; }

// Two reversals cancel out: a reversed coedge on a reversed edge runs with the curve.
bool isAgainstCurve(COEDGE const* coedge) { return coedge->sense() != coedge->edge()->sense(); }

void giveNewCurve(EDGE* edge, std::function<void()> const& work) {
    CURVE const* const ownCurve = edge ? edge->geometry() : nullptr;
    int const ownSense = edge ? edge->sense() : 0;
    error_trap(work, trap_end::raise_again, [&] {
        // The CURVE pointer tells whether a new curve came. Work that alters the old CURVE in
        // place counts as not having come to it, and the sense is put back.
        if (edge && edge->geometry() == ownCurve && edge->sense() != ownSense) edge->set_sense(ownSense);
    });
}

QEBinterval rangeOnCurve(EDGE const* edge) {
    QEBinterval range;
    api_block([&] { range = detail::curve_range(edge); });
    return range;
}

std::unique_ptr<bs3_curve_def> splineAlong(EDGE const* edge) {
    curve const* const whole = detail::curve_of(edge);
    QEBinterval const range = whole ? rangeOnCurve(edge) : QEBinterval();
    // Also turns away the empty range that rangeOnCurve gives on failure.
    if (!range.is_finite() || !(range.length() > QEBresabs)) return nullptr;
    return std::unique_ptr<bs3_curve_def>(bs3_curve_make_cur(*whole, range.low(), range.high(), QEBresabs));
}

std::unique_ptr<intcurve> curveOnFaces(bs3_curve_def const* whole, QEBinterval const& range, COEDGE const* first,
                                       COEDGE const* second) {
    // Whatever create_intcurve leaves here goes with them.
    Ko_Bs3Curve shape(range == bs3_curve_range(whole) ? nullptr : bs3_curve_subset(whole, range, QEBresabs));
    // Copies when the range is the whole one, and also when no subset could be made, so the
    // caller's B-spline is never handed on.
    if (!shape.m_bsCurve) shape.m_bsCurve = bs3_curve_copy(whole);
    Ko_Bs2Curve onFirst(first ? pcurveAlongCurve(first).release() : nullptr);
    Ko_Bs2Curve onSecond(second ? pcurveAlongCurve(second).release() : nullptr);

    intcurve laid;
    int answer = 0;
    outcome const result = api_block([&] {
        answer = create_intcurve(shape.m_bsCurve, QEBresfit, detail::surface_of(first), detail::surface_of(second),
                                 onFirst.m_bsCurve, onSecond.m_bsCurve, laid);
    });
    return result.ok() && answer == 0 ? std::make_unique<intcurve>(laid) : nullptr;
}

std::unique_ptr<bs2_curve_def> pcurveAlongCurve(COEDGE const* coedge) {
    if (!coedge->geometry()) return nullptr;
    pcurve trace = coedge->geometry()->equation();
    if (isAgainstCurve(coedge)) trace.negate();
    return planeSplineOf(trace);
}

bool pcurveFromEdgeCurve(COEDGE* coedge, FACE* face, char const* source, int line) {
    if (!coedge) return false;
    surface const* const shape = face ? detail::surface_of(face) : detail::surface_of(coedge);
    if (!shape || !shape->parametric()) return false;

    Gk_ErrMgr::checkAbort();
    curve const* const along = detail::curve_of(coedge->edge());
    if (!along) return false;
    if (!is_intcurve(along)) {
        Gk_ErrMgr::doAssert(source, line);
        return false;
    }
    auto const& laid = static_cast<intcurve const&>(*along);
    auto const isOn = [&](surface const* own) { return own && ko_same_surfaces(*own, *shape); };
    // A negative side asks for the trace reversed, so that it runs with the coedge.
    auto const traceOn = [&](int side) { return pcurve(laid, isAgainstCurve(coedge) ? -side : side); };
    bool const onFirst = isOn(laid.surf1()), onSecond = isOn(laid.surf2());
    if (!onFirst && !onSecond) return false;
    pcurve trace = traceOn(onFirst ? 1 : 2);
    // Both sides match on a seam. The second trace wins only when it is strictly nearer to the
    // present one at the middle of the coedge.
    if (onFirst && onSecond && coedge->geometry())
        if (pcurve const other = traceOn(2); distanceFromPresent(other, coedge) < distanceFromPresent(trace, coedge))
            trace = other;
    // The coedge is not touched before this point, so a false result leaves its parameter curve as
    // it was.
    if (!trace.cur()) return false;
    coedge->set_geometry(new PCURVE(std::move(trace))); // the coedge's
    return true;
}
