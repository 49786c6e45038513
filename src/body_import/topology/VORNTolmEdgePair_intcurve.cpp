/*
 * Replaces the intcurve of an edge between faces by one made from a spline fitted along it. An
 * edge that gets no spline keeps its curve.
 */
#include "body_import/topology/VORNTolmEdgePair.h"

#include <memory>
#include <utility>

#include "geometry_import/curves/curve_making.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/ko_edgeutl.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/edge.h"

namespace {

// An edge with a single coedge, or with two of equal sense, doesn't count.
bool liesBetweenFaces(EDGE const* edge) {
    COEDGE const* const first = edge->coedge();
    COEDGE const* const second = first ? otherSide(first) : nullptr;
    return second && second->sense() != first->sense() && first->loop() && first->loop()->face();
}

} // namespace

void rebuildIntersectionCurve(EDGE* edge) {
    if (!edge->geometry() || edge->geometry()->identity() != INTCURVE_TYPE || !liesBetweenFaces(edge)) return;
    std::unique_ptr<bs3_curve_def> fitted = splineAlong(edge);
    if (!fitted) return;
    QEBinterval const range = bs3_curve_range(fitted.get());
    snapClosedEdge(edge, range.low());

    COEDGE const* const first = edge->coedge();
    // The spline is only lent here, so curveOver can still take it over. If neither gives a curve,
    // the edge keeps its old one.
    std::unique_ptr<intcurve> laid = curveOnFaces(fitted.get(), range, first, otherSide(first));
    if (!laid) laid = curveOver(std::move(fitted));
    if (laid) edge->set_geometry(make_curve(*laid));
    Ko_FixPCurve::FixPCurveOnParametricSurface(edge);
}
