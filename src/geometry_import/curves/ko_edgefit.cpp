#include "geometry_import/curves/ko_edgefit.h"

#include <cmath>
#include <limits>
#include <utility>

#include "foundation/options.h"
#include "geometry_import/curves/curve_making.h"
#include "geometry_import/curves/ko_bscurves.h"
#include "geometry_import/curves/ko_curvexltr.h"
#include "geometry_import/curves/ko_edgeutl.h"
#include "geometry_import/ko_surfutl.h"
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
    if (!trace.cur() || !own.cur()) return std::numeric_limits<double>::infinity();
    double const middle = coedge->param_range().mid_pt();
    return (trace.eval_position(middle) - own.eval_position(middle)).len();
}

} // namespace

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

void Ko_EdgeFit::fitToEdge() {
    if (!m_edge) return;
    if (bool changed = false; optionValue(Ko_OptionDoc::MakeBs3CrvPeriodic)) makePeriodic(changed);
    openAtEdge();
    putOnEdge();
    if (!m_made) return;
    snapClosedEdge(m_edge, m_domain.low());

    COEDGE* const first = m_edge->coedge();
    if (!first || !first->loop() || !first->loop()->face()) return;
    addPCurves(m_edge);
    QEBinterval range = rangeOnCurve(m_edge);
    resetOtherArc(m_edge, m_domain, range);
    COEDGE* const second = otherSide(first);
    // A source's parameter curve may go on beyond the edge: it is cut then, not squeezed.
    for (COEDGE* const coedge : {first, second}) Ko_FixPCurve::FixPCurveOnParametricSurface(coedge);
    if (!layOnFaces(first, second, range)) return;

    putOnEdge();
    givePCurve(first, nullptr);
    givePCurve(second, nullptr);
    Ko_FixPCurve::FixPCurveOnParametricSurface(m_edge);
}

// An edge may run across a corner where its closed curve meets itself. The kernel can't say so of a curve that isn't
// periodic: the vertices would name the other arc. So the curve is opened where the edge begins instead.
void Ko_EdgeFit::openAtEdge() {
    bs3_curve_def* const whole = splineOf(m_made.get());
    if (!bs3_curve_closed(whole) || bs3_curve_periodic(whole) || !m_domain.isFinite()) return;
    QEBinterval const range = bs3_curve_range(whole);
    double const turns = std::floor((m_domain.low() - range.low()) / range.length());
    double const start = m_domain.low() - turns * range.length(), end = start + m_domain.length() - range.length();
    bool const acrossSeam =
        start < range.high() - QEBresabs && end > range.low() + QEBresabs && end <= start + QEBresabs;
    if (!acrossSeam) {
        // Vertices tell an edge's place in any turn. A free curve has only the domain, so it is counted like that.
        double const turn = std::floor((m_domain.locate(0.5) - range.low()) / range.length()) * range.length();
        if (m_edge || turn == 0.0) return;
        std::unique_ptr<bs3_curve_def> counted(bs3_curve_copy(whole));
        bs3_curve_reparam(range.low() + turn, range.high() + turn, counted.get());
        replaceBy(std::move(counted));
        return;
    }

    std::unique_ptr<bs3_curve_def> head(bs3_curve_subset(whole, QEBinterval(start, range.high()), QEBresabs));
    std::unique_ptr<bs3_curve_def> tail(bs3_curve_subset(whole, QEBinterval(range.low(), end), QEBresabs));
    if (!head || !tail) return;
    std::unique_ptr<bs3_curve_def> joined(bs3_curve_join(head.get(), tail.get()));
    if (!joined) return;
    head.release(); // the joined curve is the head, and has used up the tail
    tail.release();
    bs3_curve_set_form(joined.get()); // after a whole turn the ends meet again
    bs3_curve_reparam(m_domain.low(), m_domain.high(), joined.get());
    replaceBy(std::move(joined));
}

void Ko_EdgeFit::replaceBy(std::unique_ptr<bs3_curve_def> shape) {
    bs3_curve_def* const under = shape.get();
    m_made = curveOver(std::move(shape));
    m_spline = under;
}

// Cuts the curve to the edge, and ties it to the surfaces of both faces. False: there is nothing to cut.
bool Ko_EdgeFit::layOnFaces(COEDGE const* first, COEDGE const* second, QEBinterval const& range) {
    bs3_curve_def* const whole = splineOf(m_made.get());
    if (!(bs3_curve_range(whole).length() > QEBresabs && range.length() > QEBresabs)) return false;
    if (std::unique_ptr<intcurve> laid = curveOnFaces(whole, range, first, second)) {
        m_made = std::move(laid);
        m_spline = splineOf(m_made.get());
    }
    return true;
}

void Ko_EdgeFit::stripEdge() const {
    if (!m_edge) return;
    m_edge->set_geometry(nullptr);
    for (COEDGE* const coedge : linked(m_edge->coedge(), &COEDGE::partner)) coedge->set_geometry(nullptr);
}

void Ko_EdgeFit::replaceFarEllipse() {
    if (!is_ellipse(m_made.get())) return;
    QEBposition const& centre = static_cast<ellipse const&>(*m_made).centre;
    if ((centre - QEBposition()).len() > QEBresabs / QEBresmch) replaceEllipse();
}

void Ko_EdgeFit::replaceEllipse() {
    if (!m_edge || !is_ellipse(m_made.get())) return;
    std::unique_ptr<bs3_curve_def> arc(
        bs3_curve_make_ell(static_cast<ellipse const&>(*m_made), m_domain.low(), m_domain.high(), QEBresabs));
    if (arc) m_made = curveOver(std::move(arc));
}

bool Ko_EdgeFit::makePeriodic(bool& changed) {
    changed = false;
    bs3_curve_def* const shape = splineOf(m_made.get());
    if (!m_edge || !bs3_curve_closed(shape) || bs3_curve_periodic(shape)) return false;
    QEBinterval const range = m_made->param_range();
    if (!range.is_finite() || !m_domain.isFinite() || !(m_domain.length() > 0.0)) return false;
    if (!(m_domain.low() - range.low() < -0.01 || m_domain.high() - range.high() > 0.01)) return false;

    if (std::unique_ptr<bs3_curve_def> periodic(MakeBs3CurvePeriodic(shape)); periodic) {
        replaceBy(std::move(periodic));
        changed = true;
    }
    return true;
}

bool Ko_EdgeFit::givePCurve(COEDGE* coedge, FACE* face) const {
    return m_edge && pcurveFromEdgeCurve(coedge, face, m_door.source, m_door.noIntcurve);
}

bool needsClosing(EDGE const* edge, Gk_Domain const& domain, VORNBSplineDef3D const& definition) {
    double const asked = std::abs(domain.length());
    if (!edge || !(asked >= 1e-5) || !definition.isDefined() || !definition.isPeriodic()) return false;
    bs3_curve_def* const shape = splineOf(detail::curve_of(edge));
    if (!bs3_curve_open(shape)) return false;

    // The edge holds one part of a closed curve, and its domain names the other.
    double const held = edge->param_range().length();
    if (!(std::abs(held - asked) > 1e-4 && std::abs(definition.domain().length() - (asked + held)) < 1e-5))
        return false;
    return (definition.controlPoints().front() - definition.controlPoints().back()).Length() <= 1e-4 &&
           bs3_curve_length(shape) >= 10.0;
}

EDGE* kernelEdge(Ko_EdgeTag* edge) { return edge ? edge->getDef() : nullptr; }

COEDGE* otherSide(COEDGE const* coedge) { return coedge->partner() != coedge ? coedge->partner() : nullptr; }

bool isAgainstCurve(COEDGE const* coedge) { return coedge->sense() != coedge->edge()->sense(); }

void snapClosedEdge(EDGE* edge, double t) {
    if (!edge->closed() || !detail::curve_of(edge)) return;
    APOINT* const ends[] = {edge->start() ? edge->start()->geometry() : nullptr,
                            edge->end() ? edge->end()->geometry() : nullptr};
    if (!ends[0] || !ends[1]) return;
    QEBposition const onCurve = detail::curve_of(edge)->eval_position(t);
    for (APOINT* const end : ends) {
        double const off = (onCurve - end->coords()).len();
        if (QEBresabs < off && off < Gk_Def::FuzzSnap) end->set_coords(onCurve);
    }
}

void giveNewCurve(EDGE* edge, std::function<void()> const& work) {
    CURVE const* const ownCurve = edge ? edge->geometry() : nullptr;
    int const ownSense = edge ? edge->sense() : 0;
    error_trap(work, trap_end::raise_again, [&] {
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
    if (!range.is_finite() || !(range.length() > QEBresabs)) return nullptr;
    return std::unique_ptr<bs3_curve_def>(bs3_curve_make_cur(*whole, range.low(), range.high(), QEBresabs));
}

void resetOtherArc(EDGE* edge, Gk_Domain const& domain, QEBinterval& range) {
    if (range.is_empty() || !(std::abs(range.high() - domain.low()) < QEBresabs) || !detail::curve_of(edge)) return;
    std::unique_ptr<curve> const whole(detail::curve_of(edge)->copy_curve());
    whole->unlimit();
    double const both = std::abs(domain.high() - range.low());
    if (!(std::abs(both - whole->param_range().length()) < QEBresabs)) return;
    edge->geometry()->change_equation()->unlimit();
    edge->set_param_range(NULL_REF);
    range = detail::curve_range(edge);
}

void addPCurves(EDGE* edge) {
    for (COEDGE* const coedge : linked(edge->coedge(), &COEDGE::partner)) {
        COEDGE const* const other = otherSide(coedge);
        bool const isScar = other && other->owner() == coedge->owner();
        if (coedge->geometry() && !(isScar && optionValue(Ko_OptionDoc::OverridePCurvesOnScarEdges))) continue;
        coedge->set_geometry(nullptr);
        Ko_FixPCurve::addPCurve(coedge);
    }
}

void keepPace(COEDGE* coedge) {
    surface const* const ground = detail::surface_of(coedge);
    if (!ground || !coedge->geometry()) return;
    pcurve const trace = coedge->geometry()->equation();
    if (!trace.cur()) return;
    QEBinterval const range = coedge->param_range();
    auto const keeps = [&](double share) {
        double const t = range.interpolate(share);
        QEBposition const inSpace = coedge->edge()->position_at(coedge->sense() ? -t : t);
        return ground->eval_position(trace.eval_position(t)).distance_to_point(inSpace) <= QEBresfit;
    };
    if (keeps(0.3) && keeps(0.7)) return;
    coedge->set_geometry(nullptr);
    Ko_FixPCurve::addPCurve(coedge);
    if (!coedge->geometry() && ground->parametric()) coedge->set_geometry(new PCURVE(trace));
}

std::unique_ptr<intcurve> curveOnFaces(bs3_curve_def const* whole, QEBinterval const& range, COEDGE const* first,
                                       COEDGE const* second) {
    // Whatever create_intcurve leaves here goes with them.
    Ko_Bs3Curve shape(range == bs3_curve_range(whole) ? nullptr : bs3_curve_subset(whole, range, QEBresabs));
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
    auto const traceOn = [&](int side) { return pcurve(laid, isAgainstCurve(coedge) ? -side : side); };
    bool const onFirst = isOn(laid.surf1()), onSecond = isOn(laid.surf2());
    if (!onFirst && !onSecond) return false;
    pcurve trace = traceOn(onFirst ? 1 : 2);
    if (onFirst && onSecond && coedge->geometry())
        if (pcurve const other = traceOn(2); distanceFromPresent(other, coedge) < distanceFromPresent(trace, coedge))
            trace = other;
    if (!trace.cur()) return false;
    coedge->set_geometry(new PCURVE(std::move(trace))); // the coedge's
    return true;
}
