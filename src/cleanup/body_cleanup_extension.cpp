// Spline surfaces that end short of their face's loops.

#include <algorithm>
#include <cmath>
#include <memory>

#include "cleanup/body_cleanup.h"
#include "cleanup/spline_repairs.h"
#include "foundation/kernel_check.h"
#include "foundation/trial.h"
#include "foundation/units.h"
#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/reshaping.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Each margin is added at both ends, so a box grows by twice the margin. With u 0 to 10 and v 0 to
// 5, margins of 0.5 and 0.1 give -0.5 to 10.5 and -0.1 to 5.1.
QEBpar_box widened(QEBpar_box const& box, double u, double v) {
    return QEBpar_box(box.low() + QEBpar_vec(-u, -v), box.high() + QEBpar_vec(u, v));
}

} // namespace

int get_coedge_uv_box(COEDGE* coedge, QEBpar_box& box, double margin) {
    if (!coedge) return 1;
    if (!coedge->geometry()) return 0;
    // Bounds only the stretch of pcurve that the coedge uses. The box is replaced, not merged, so
    // a caller who gathers several coedges must unite the boxes himself, as boxOf does.
    box = widened(coedge->geometry()->equation().bound(coedge->param_range()), margin, margin);
    return 1;
}

namespace {

// What the pcurves of all loops cover.
QEBpar_box boxOf(FACE const* face) {
    QEBpar_box whole;
    for (LOOP* const loop : detail::chain(face->loop()))
        for (COEDGE* const coedge : detail::ring(loop)) {
            QEBpar_box covered;
            get_coedge_uv_box(coedge, covered, 0.0);
            whole |= covered;
        }
    return whole;
}

// A new surface of the face's own, as other faces may lie on the old one, and pcurves on it.
void extendTo(FACE* face, QEBpar_box const& box) {
    // Work goes on in a copy; the equation that other faces may share is not touched.
    spline wider(*ko_spline_of(face));
    extension_info u, v;
    error_trap([&] { extend_surface(wider, box, 1, u, v); });
    detail::mark_closures(wider, [&]() -> spline& { return wider; });
    face->set_geometry(make_surface(wider));
    // The old pcurves go before new ones are added, as they were made for the surface just
    // replaced.
    sg_rm_pcurves_from_entity(face);
    sg_add_pcurves_to_entity(face);
}

// The first distance at which an edge of the first loop leaves the surface. 0: they all lie on it.
double deviationOf(FACE const* face) {
    if (!face->loop()) return 0.0;
    double const fit = (QEBresfit + QEBresmch) * ko_millimetre();
    for (COEDGE const* const coedge : detail::ring(face->loop())) {
        EDGE const* const edge = coedge->edge();
        if (!edge || !detail::shape_of(edge)) continue;
        QEBinterval const range = edge->param_range();
        if (!range.is_finite() || range.length() <= QEBresabs) continue;
        // Edges with a tolerance below the fit get twice the fit, others their own tolerance. Were
        // the fit 0.001, an edge of 0.0005 would be allowed 0.002, and one of 0.0015 just 0.0015.
        double const allowed = edge->tolerance() < fit ? 2.0 * fit : edge->tolerance();
        // The samples keep half a percent away from both ends, so the vertices themselves are not
        // tested.
        for (double const fraction : {0.005, 0.205, 0.405, 0.605, 0.805, 0.995}) {
            QEBposition const point = edge->position_at(range.interpolate(fraction));
            QEBposition foot;
            detail::surface_of(face)->point_perp(point, foot);
            double const distance = foot.distance_to_point(point);
            // The first excess is returned, not the largest. From one pass of extendToEdges to the
            // next it may therefore come from another edge.
            if (distance > allowed) return distance;
        }
    }
    return 0.0;
}

// Step by step, as an extension strays the farther it goes. It is taken back when the edges stay off the surface for
// another reason than its size.
void extendToEdges(FACE* face) {
    double before = deviationOf(face);
    if (before <= 0.0) return;
    ko_keep_if([&] {
        // Read once, before the first pass: extendTo replaces the pcurves, and from here on the
        // box grows by itself.
        QEBpar_box box = boxOf(face);
        int withoutEffect = 0;
        for (int pass = 0; pass < 25 && withoutEffect < 4; ++pass) {
            // Growth compounds: each pass makes the box 1.1 times as wide in u and 1.04 times in
            // v. A u range 10 long becomes 11, then 12.1, and nearly eleven times as long after 25
            // passes.
            box = widened(box, box.u_range().length() / 20.0, box.v_range().length() / 50.0);
            extendTo(face, box);
            double const now = deviationOf(face);
            if (now <= 0.0) return true;
            // Counts passes that hardly changed the distance, over the whole loop and not just in
            // a row. The fourth ends it, and the false below then gives up the extension.
            withoutEffect += std::abs(before - now) <= Gk_Def::FuzzPos;
            before = now;
        }
        return false;
    });
}

// The extension counts only if the surface goes on smoothly. The pcurves stay: their parameters still mean the same
// points.
void extendSmoothly(FACE* face, QEBpar_box const& box) {
    spline wider(*ko_spline_of(face));
    extension_info u, v;
    outcome const result = error_trap([&] { extend_surface(wider, box, 1, u, v); });
    // After a failed extension the face keeps the surface it had.
    if (!result.ok() || !wider.sur()) return;
    int inU = 0, inV = 0;
    u.discontinuities(inU, bs3_surface_degree_u(wider.sur()) + 1);
    v.discontinuities(inV, bs3_surface_degree_v(wider.sur()) + 1);
    // One discontinuity in either direction is enough to drop the copy.
    if (inU + inV == 0) face->set_geometry(make_surface(wider));
}

} // namespace

void Ko_PostProcessUtil::extendSplineSurf(bool stepByStep) {
    if (!body_) return;
    for (Ko_FaceTag* const tag : body_->getFaces()) {
        FACE* const face = tag->getDef();
        if (!ko_spline_of(face)) continue;
        // extendToEdges decides through ko_keep_if whether its result stays; the single step has
        // no such test and gets its block here.
        ko_contain([&] { stepByStep ? extendToEdges(face) : all_or_nothing([&] { extendTo(face, boxOf(face)); }); });
    }
}

void Ko_PostProcessUtil::extendSplineSurf(FACE* face) {
    spline const* const ground = ko_spline_of(face);
    if (!ground) return;
    QEBpar_box const wanted = boxOf(face), range = ground->param_range();
    auto const isLonger = [](QEBinterval const& a, QEBinterval const& b) {
        // Lengths are compared, not positions: loops from 2 to 12 on a surface from 0 to 10 are no
        // longer than it, and nothing is extended.
        return a.length() > b.length() + QEBresabs;
    };
    if (isLonger(wanted.u_range(), range.u_range()) || isLonger(wanted.v_range(), range.v_range()))
        extendSmoothly(face, wanted);
}

void Ko_PostProcessUtil::extendSplineSurf(FACE* face, COEDGE* coedge, double t) {
    spline const* const ground = ko_spline_of(face);
    if (!ground || !coedge || !coedge->geometry()) return;
    QEBpar_pos const at = coedge->geometry()->equation().eval_position(t);
    QEBpar_box const range = ground->param_range();
    if (range >> at) return;
    auto const reaching = [](QEBinterval const& range, double value) {
        // Goes one percent of the value past it, and only on the side where it lies outside. For a
        // range of 0 to 10, a value of 12 gives 0 to 12.12, and -5 gives -5.05 to 10.
        double const margin = std::abs(0.01 * value);
        return QEBinterval(value < range.low() ? value - margin : range.low(),
                           value > range.high() ? value + margin : range.high());
    };
    extendSmoothly(face, QEBpar_box(reaching(range.u_range(), at.u), reaching(range.v_range(), at.v)));
}
