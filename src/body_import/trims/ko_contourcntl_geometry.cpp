// The curves of a contour: those that the source left out, and all of them laid on their surface.

#include "body_import/trims/ko_contourcntl.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

#include "foundation/conversions.h"
#include "foundation/units.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/ko_trimgeometry.h"
#include "geometry_import/curves/settle_edge.h"
#include "model/ko_curvetag.h"
#include "model/ko_pcurvetag.h"
#include "model/ko_surfacetag.h"
#include "platform/framework/base/events.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Where the loop leaves a side, or reaches it, in the parameters of the surface.
QEBpar_pos endOfTrace(Ko_ContourCntl::Side const& side, bool atStart) {
    Gk_Domain const& domain = side.trim->getDomain();
    return Ko_Pt2(side.trim->pcur()->eval(atStart == side.isBackward ? domain.high() : domain.low()));
}

double leastGap() { return ko_small_length(0.01); }

// Not a ring, which only a surface that closes has room for.
bool isPoint(surface const& ground, QEBposition const& from, QEBposition const& to) {
    if (from.distance_to_point(to) > leastGap()) return false;
    auto const poles = detail::singular_lines(ground);
    return (!ground.closed_u() && !ground.closed_v()) ||
           std::ranges::any_of(poles, [&](auto const& pole) { return pole.holds(from, leastGap()); });
}

bool isLineOn(surface const& ground, QEBposition const& from, QEBposition const& to) {
    double const length = from.distance_to_point(to);
    auto const isNear = [&](double share) {
        QEBposition const place = from + share * (to - from);
        return ground.eval_position(ground.param(place)).distance_to_point(place) <= 1e-3 * length;
    };
    return length > leastGap() && isNear(0.25) && isNear(0.5) && isNear(0.75);
}

// Where the loop goes on behind the end of a trace that came from `other`, towards `far`. Traces that keep to the range
// end where they run into a seam, and go on at its other side; one along the seam stays where it is. Sources may count
// their turns from 0, whatever the surface's own range.
double behindSeam(double end, double other, double far, double period, QEBinterval const& range) {
    double const slack = 1e-4 * period; // few digits
    if (!(period > 0.0)) return end;
    for (double const low : {range.low(), 0.0}) {
        double const high = low + period;
        auto const isInRange = [&](double t) { return low - slack <= t && t <= high + slack; };
        auto const runsInto = [&](double seam) {
            return std::abs(end - seam) <= slack && std::abs(other - seam) > slack;
        };
        if (!isInRange(other) || !isInRange(far)) continue;
        if (runsInto(low)) return high;
        if (runsInto(high)) return low;
    }
    return end;
}

// Where a missing side runs between the traces of its neighbours.
std::array<QEBpar_pos, 2> endsBetween(Ko_ContourCntl::Side const& before, Ko_ContourCntl::Side const& after,
                                      surface const& ground) {
    QEBpar_pos const from = endOfTrace(before, false), to = endOfTrace(after, true);
    QEBpar_pos const origin = endOfTrace(before, true), target = endOfTrace(after, false);
    QEBpar_vec const periods = detail::periods_of(ground);
    QEBinterval const us = ground.param_range_u(), vs = ground.param_range_v();
    std::array<QEBpar_pos, 2> ends{QEBpar_pos{behindSeam(from.u, origin.u, to.u, periods.du, us),
                                              behindSeam(from.v, origin.v, to.v, periods.dv, vs)},
                                   QEBpar_pos{behindSeam(to.u, target.u, from.u, periods.du, us),
                                              behindSeam(to.v, target.v, from.v, periods.dv, vs)}};
    // At a pole the side arrives as it runs elsewhere.
    for (detail::singular_line const& pole : detail::singular_lines(ground))
        for (int const i : {0, 1})
            if (pole.holds(ground.eval_position(ends[i]), leastGap()))
                pole.free_of(ends[i]) = pole.free_of(ends[1 - i]);
    return ends;
}

} // namespace

// An edge without curves is the line between its neighbours. Where that leaves the surface, as round a tube, it is the
// line between their traces.
void Ko_ContourCntl::closeGap(std::size_t behind) {
    Side const &before = _sides[(behind + _sides.size() - 1) % _sides.size()], &after = _sides[behind];
    QEBposition const from = before.end(), to = after.start();
    surface const& ground = *_context->_surface->getDef()->equation();
    Ko_JordonCntlHandle const made(new Ko_JordonCntl(_context));
    made->setOwner(true);
    if (isLineOn(ground, from, to)) {
        made->setCur(Ko_CurveTag::of(make_curve(straight(from, normalise(to - from)))));
        made->setDomain(Gk_Domain(0.0, from.distance_to_point(to), Gk_Def::FuzzKnot));
    } else if (before.trim->pcur() && after.trim->pcur()) {
        auto const [first, last] = endsBetween(before, after, ground);
        QEBposition const ends[]{{first.u, first.v, 0.0}, {last.u, last.v, 0.0}};
        double const knots[]{0.0, 0.0, 1.0, 1.0};
        pcurve const trace(bs2_curve_from_ctrlpts(1, 0, 0, 0, 2, ends, nullptr, 0.0, 4, knots, QEBresnor), QEBresfit,
                           ground);
        std::unique_ptr<intcurve> const shape = curveInSpace(trace, {0.0, 1.0});
        if (!shape) return; // a point, as at a pole
        made->setCur(Ko_CurveTag::of(make_curve(*shape)));
        made->setPcur(Ko_PCurveTag::of(new PCURVE(trace)));
        made->setDomain(Gk_Domain(0.0, 1.0, Gk_Def::FuzzKnot));
    } else {
        if (!isPoint(ground, from, to)) VORNWarningEvent::Fire("The border of a face lacks an edge without curves");
        return;
    }
    _sides.insert(_sides.begin() + behind, {made, false});
}

namespace {

// A free curve becomes one on the face's surface, as long as the edge, with the coedge's parameter curve.
void layOnSurface(COEDGE* coedge) {
    EDGE* const edge = coedge->edge();
    surface const* const face = detail::surface_of(coedge);
    curve const* const shape = detail::curve_of(edge);
    if (!face || !is_intcurve(shape)) return;
    auto const& present = static_cast<intcurve const&>(*shape);
    if (!present.cur_present() || present.def().type() == par_int_cur::id()) return;

    std::unique_ptr<bs3_curve_def> spline = splineAlong(edge);
    std::unique_ptr<bs2_curve_def> trace = pcurveAlongCurve(coedge);
    if (!spline || !trace) return;
    edge->set_geometry(
        make_curve(intcurve(spline.release(), 10.0 * QEBresfit, *face, NULL_REF, trace.release(), nullptr)));
}

// The parameter curve closes as the edge's curve does.
void takeForm(COEDGE* coedge) {
    PCURVE* const own = coedge->geometry();
    curve const* const shape = detail::curve_of(coedge->edge());
    if (!own || own->index() != 0 || !shape) return;
    pcurve trace = own->equation();
    if (!trace.cur()) return;
    trace.unshare();
    auto* const setForm = shape->periodic() ? bs2_curve_set_periodic
                          : shape->closed() ? bs2_curve_set_closed
                                            : bs2_curve_set_open;
    setForm(trace.cur());
    own->set_def(trace);
}

void fitGeometry(COEDGE* coedge) {
    QEBinterval const range = rangeOnCurve(coedge->edge());
    if (range.length() > QEBresabs) settleAlone(coedge->edge(), range);
    takeForm(coedge);
    layOnSurface(coedge);
}

} // namespace

LOOP* Ko_ContourCntl::postProcess(LOOP* loop) const {
    for (COEDGE* const coedge : detail::ring(loop)) {
        if (!coedge->edge()) continue;
        if (!error_trap([&] { coedge->edge()->param_range(); }).ok()) {
            api_delent(loop);
            return nullptr;
        }
        fitGeometry(coedge);
    }
    return loop;
}
