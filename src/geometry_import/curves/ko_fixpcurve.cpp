/*
 * Gives a coedge on a parametric surface its parameter curve in two attempts. The kernel is asked
 * first, and its success ends the matter. Otherwise, on a spline surface, the edge's curve is
 * fitted, projected onto the surface's net, turned if the coedge runs against the curve, and
 * attached. A coedge for which neither way works gets no new curve from here.
 */
#include "geometry_import/curves/ko_fixpcurve.h"

#include "geometry_import/curves/ko_edgefit.h"
#include "model/walks.h"
#include "platform/framework/geometry/bspline_curves.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/projection.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// The edge's curve, laid on the spline. It has the curve's parameters: only the stretch that the edge uses can be
// trusted to lie on the surface.
std::unique_ptr<bs2_curve_def> projectEdge(EDGE const* edge, spline const& onto) {
    std::unique_ptr<bs2_curve_def> projected;
    curve const* const shape = detail::curve_of(edge);
    bs3_surf_def* const net = onto.sur();
    if (!shape || !net) return projected;

    // A reversed edge counts its parameters against its curve, so the interval is negated to get
    // the curve's own: 2 to 5 on the edge is -5 to -2 on the curve.
    QEBinterval const range = edge->sense() ? -edge->param_range() : edge->param_range();
    std::unique_ptr<bs3_curve_def> const fitted(bs3_curve_make_cur(*shape, range.low(), range.high(), 0.0));
    if (!fitted) return projected;
    api_block(
        [&] { projected.reset(bs2_curve_for_curve_on_surf(fitted.get(), range.low(), range.high(), net, QEBresabs)); },
        block_kind::logged);
    return projected;
}

} // namespace

void Ko_FixPCurve::addPCurve(COEDGE* coedge) {
    surface const* const shape = detail::surface_of(coedge);
    if (!shape || !shape->parametric()) return;
    if (api_block([&] { all_or_nothing([&] { sg_add_pcurve_to_coedge(coedge, 0, 0, 0, 1); }); }).ok()) return;

    // The cast below relies on this test.
    if (!is_spline(shape)) return;
    std::unique_ptr<bs2_curve_def> projected = projectEdge(coedge->edge(), static_cast<spline const&>(*shape));
    if (!projected) return;
    pcurve trace(projected.release(), QEBresfit, *shape);
    if (isAgainstCurve(coedge)) trace.negate(); // it runs with the curve so far
    coedge->set_geometry(new PCURVE(std::move(trace)));
}
