// The curves of a contour: those that the source left out, and all of them laid on their surface.

#include "body_import/trims/ko_contourcntl.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <optional>
#include <ranges>

#include "foundation/conversions.h"
#include "foundation/units.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/ko_trimgeometry.h"
#include "geometry_import/curves/missing_side.h"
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
    return {QEBpar_pos{behindSeam(from.u, origin.u, to.u, periods.du, us),
                       behindSeam(from.v, origin.v, to.v, periods.dv, vs)},
            QEBpar_pos{behindSeam(to.u, target.u, from.u, periods.du, us),
                       behindSeam(to.v, target.v, from.v, periods.dv, vs)}};
}

// The same for neighbours without traces, by the feet of all sides. None: near a pole these tell nothing.
TraceEnds endsByFeet(std::vector<Ko_ContourCntl::Side> const& sides, std::size_t behind, surface const& ground) {
    auto const poles = detail::singular_lines(ground);
    WayRound way(ground, ground.param(sides[behind].start()));
    for (std::size_t k = 0; k < sides.size(); ++k) {
        Ko_ContourCntl::Side const& side = sides[(behind + k) % sides.size()];
        Gk_Domain const& domain = side.trim->getDomain();
        int constexpr steps = 32;
        for (int i = 0; i <= steps; ++i) {
            double const share = double(side.isBackward ? steps - i : i) / steps;
            QEBposition const place = Ko_Pt3(side.trim->eval(std::lerp(domain.low(), domain.high(), share), false));
            if (std::ranges::any_of(poles, [&](auto const& pole) { return pole.holds(place); })) return std::nullopt;
            if (i > 0) way.go(ground.param(place));
        }
    }
    return way.ends();
}

TraceEnds endsOfGap(std::vector<Ko_ContourCntl::Side> const& sides, Ko_ContourCntl::Gap const& gap,
                    surface const& ground) {
    auto const &before = sides[(gap.behind + sides.size() - 1) % sides.size()], &after = sides[gap.behind];
    bool const isTold = before.trim->pcur() && after.trim->pcur();
    TraceEnds ends;
    if (!isTold || gap.starts.size() > 1) ends = endsByFeet(sides, gap.behind, ground); // one of several may be a seam
    return ends || !isTold ? ends : endsBetween(before, after, ground);
}

// Of a corner between the ends of a gap. A missing side that closes makes a turn there.
QEBpar_pos traceAt(std::vector<QEBposition> const& corners, std::size_t i, std::array<QEBpar_pos, 2> const& ends,
                   surface const& ground) {
    auto const& [first, last] = ends;
    if (i == 0) return first;
    if (i + 1 == corners.size()) return last;
    double const share = corners[i].distance_to_point(corners[i - 1]) <= QEBresfit   ? 1.0
                         : corners[i].distance_to_point(corners[i + 1]) <= QEBresfit ? 0.0
                                                                                     : 0.5;
    QEBpar_pos const near{std::lerp(first.u, last.u, share), std::lerp(first.v, last.v, share)};
    QEBpar_pos const foot = ground.param(corners[i]);
    return foot + detail::whole_periods(near - foot, detail::periods_of(ground));
}

} // namespace

// Ends that only miss each other lie near the other's curve: in sound contours within 0.5 % of the way round, whatever
// their numbers were rounded to. One that leads on along its neighbour is a little short.
bool Ko_ContourCntl::lacksSideBefore(std::size_t i, double length) const {
    double constexpr farOff = 0.02;
    Side const &before = _sides[(i + _sides.size() - 1) % _sides.size()], &after = _sides[i];
    QEBposition const end = before.end(), start = after.start();
    double const gap = end.distance_to_point(start);
    if (_sides.size() == 1) return gap > farOff * length && gap < 0.999 * length;
    return gap > farOff * length && std::min(after.missedBy(end), before.missedBy(start)) > farOff * length;
}

void Ko_ContourCntl::closeGaps(std::vector<Gap> gaps) {
    double length = 0.0;
    for (Side const& side : _sides) length += side.trim->size();
    for (std::size_t i = 0; i < _sides.size(); ++i) {
        auto const behind = std::ranges::lower_bound(gaps, i, {}, &Gap::behind);
        if ((behind != gaps.end() && behind->behind == i) || !lacksSideBefore(i, length)) continue;
        VORNWarningEvent::Fire("The border of a face had a gap, which was closed");
        gaps.insert(behind, {i, {}});
    }
    for (Gap const& gap : std::views::reverse(gaps)) closeGap(gap);
}

void Ko_ContourCntl::closeGap(Gap const& gap) {
    Side const &before = _sides[(gap.behind + _sides.size() - 1) % _sides.size()], &after = _sides[gap.behind];
    surface const& ground = *_context->_surface->getDef()->equation();
    std::vector<QEBposition> corners{before.end()};
    if (gap.starts.size() > 1) corners.insert(corners.end(), gap.starts.begin() + 1, gap.starts.end());
    corners.push_back(after.start());

    std::vector<Side> made;
    for (std::size_t i = 1; i < corners.size(); ++i) {
        MissingSide const side = missingSide(ground, corners[i - 1], corners[i], [&]() -> TraceEnds {
            TraceEnds const all = endsOfGap(_sides, gap, ground);
            if (!all) return std::nullopt;
            return {{traceAt(corners, i - 1, *all, ground), traceAt(corners, i, *all, ground)}};
        });
        if (!side.shape) {
            if (!side.isPoint) warnOfMissingSide();
            continue;
        }
        Ko_JordonCntlHandle const trim(new Ko_JordonCntl(_context));
        trim->setOwner(true);
        trim->setCur(Ko_CurveTag::of(make_curve(*side.shape)));
        if (side.trace) trim->setPcur(Ko_PCurveTag::of(new PCURVE(*side.trace)));
        trim->setDomain(Gk_Domain(side.range.low(), side.range.high(), Gk_Def::FuzzKnot));
        made.push_back({trim, false});
    }
    _sides.insert(_sides.begin() + gap.behind, made.begin(), made.end());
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
