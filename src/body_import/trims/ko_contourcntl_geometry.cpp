// The curves of a closed contour, laid on their surface.

#include "body_import/trims/ko_contourcntl.h"

#include <memory>

#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/settle_edge.h"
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
