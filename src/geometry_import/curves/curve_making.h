#pragma once

#include <memory>

#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/framework/base/morphs.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/bspline_curves.h"

// How a source's curve becomes a kernel curve, whether or not an edge waits for it (see ko_edgefit.h).

// A source's line and ellipse, moved by the morph. Null when the numbers lead nowhere: no direction, no size or no numbers at
// all. The line runs through map(t) at t; an ellipse is counted by its angle from the major axis.
std::unique_ptr<curve> makeLine(QEBposition const& root, QEBvector const& direction, Gk_LinMap const& map,
                                VORNMorph3D const& morph);
std::unique_ptr<curve> makeEllipse(QEBposition const& centre, QEBvector const& normal, QEBvector const& major, double ratio,
                                   VORNMorph3D const& morph);

// A definition as the kernel's B-spline, moved by the morph and running through map(t) at t. Null when there is none to make.
// The definition is left in the new parameters, its kinks smoothed where the options ask for that.
std::unique_ptr<bs3_curve_def> makeSpline(VORNBSplineDef3D& definition, Gk_LinMap const& map, VORNMorph3D const& morph,
                                          bool skipG1Check);
// The curve over it. Where the part that is used (without ends: all) runs back through itself and the options ask for that, the
// curve is cut to that part and rebuilt. `spline` then shows the B-spline under the curve. Both stay null when the kernel makes
// none.
void makeSplineCurve(std::unique_ptr<bs3_curve_def> shape, Gk_Domain const& used, std::unique_ptr<curve>& made,
                     bs3_curve_def*& spline);

// A definition in the parameter plane of a surface as the kernel's 2-D B-spline, just as it is. Null when there is none to make.
std::unique_ptr<bs2_curve_def> makePlaneSpline(VORNBSplineDef2D const& definition, bool rational);
// A copy of what lies under a parameter curve, with its offset and direction taken up; null when there is nothing.
std::unique_ptr<bs2_curve_def> planeSplineOf(pcurve const& trace);

// The curve over a B-spline, and what lies under a curve: null unless that is an intcurve.
std::unique_ptr<intcurve> curveOver(std::unique_ptr<bs3_curve_def> shape);
bs3_curve_def*            splineOf(curve const* made);

// Control points.
bool hasCoincidentPoles(bs3_curve_def* shape, curve const* over);        // the kernel's check finds some; false without a curve
VORNBSplineDef3D spreadPoles(VORNBSplineDef3D const& definition, VORNMorph3D const& morph);     // pulls those apart
void closePolygon(VORNBSplineDef3D& definition);               // its last one becomes its first
