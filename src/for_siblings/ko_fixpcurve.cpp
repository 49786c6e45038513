// Parameter curves of single edges, mended where they stray. Conversions settle whole faces (settle_edge.h).

#include "geometry_import/curves/ko_fixpcurve.h"

#include "foundation/kernel_check.h"
#include "geometry_import/curves/curve_making.h"
#include "geometry_import/curves/settle_edge.h"
#include "model/walks.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/geometry/bspline_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/modelling/tracks.h"

void Ko_FixPCurve::FixPCurveOnParametricSurface(COEDGE* coedge) {
    surface const* const shape = detail::surface_of(coedge);
    if (!shape) return;
    // On a surface that is not parametric no trace is added, and a coedge without one is left
    // alone.
    if (!coedge->geometry() && shape->parametric()) addPCurve(coedge);
    PCURVE* const own = coedge->geometry();
    if (!own) return;
    Gk_ErrMgr::checkAbort();
    // A trace with an index other than 0 is reported, and the work goes on with it.
    if (own->index() != 0) ko_report_assertion("ko_edgeutl", 1124);

    settleTrace(coedge);
    // settleTrace can leave the coedge without a trace; one is then made anew.
    if (!coedge->geometry()) addPCurve(coedge);
}

void Ko_FixPCurve::FixPCurveOnParametricSurface(EDGE* edge) {
    if (!edge || !edge->geometry()) return;
    for (COEDGE* const coedge : linked(edge->coedge(), &COEDGE::partner)) FixPCurveOnParametricSurface(coedge);
}

bs2_curve_def* Ko_FixPCurve::createBs2Curve(VORNBSplineDef2D const& definition) {
    // release hands the spline over: from here on the caller owns it.
    return makePlaneSpline(definition, true).release();
}
