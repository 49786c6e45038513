#pragma once

#include "platform/framework/geometry/bspline_nets.h"

#include "foundation/export.h"

// Pulls apart control points that coincide with their neighbours within the tolerance, which the kernel refuses.
//
// Each moves along the control polygon by a few times the tolerance; ends, weights and knots stay. A definition without
// such points comes back as it is, and so does one in which all points of a curve, row or column coincide.
class VORN_TOLM_EXPORT Gk_SplineUtil {
public:
    static VORNBSplineDef3D    correctCrvCoincidentVertices(VORNBSplineDef3D const& def, double tol);
    static VORNBSplineDef2D    correctCrvCoincidentVertices(VORNBSplineDef2D const& def, double tol);
    static VORNBSplineNetDef3D correctSrfCoincidentVertices(VORNBSplineNetDef3D const& def, double tol);
};
