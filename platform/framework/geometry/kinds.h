/*
 * Numbers the kinds of curves and surfaces twice, once for the exporter's answers and once for
 * those of the base classes. The scales disagree, so a value has to be translated by name and
 * never cast: a circle is 2 in the first and 3 in the second.
 */
#pragma once

#pragma GCC visibility push(default)

enum VORN3DCurveType : int {                  // VORNGeometryExporter::GetCurveType
    VORN3DCurveNone = 0, VORN3DCurveLine = 1, VORN3DCurveCircle = 2, VORN3DCurveEllipse = 3,
    VORN3DCurveBSpline = 4, VORN3DCurveIntersection = 5
};
enum VORNSurfaceType : int {                  // VORNGeometryExporter::GetSurfaceType
    VORNSurfaceNone = 0, VORNSurfacePlane = 1, VORNSurfaceCylinder = 2, VORNSurfaceCone = 3,
    VORNSurfaceSphere = 4, VORNSurfaceTorus = 5, VORNSurfaceBSpline = 6, VORNSurfaceSpun = 7,
    VORNSurfaceSwept = 8, VORNSurfaceOffset = 9, VORNSurfaceBlend = 10
};
struct VORNCurveType {                        // VORNBaseCurve3D::GetVORNCurveType
    enum Enum : int { Other = 0, Line = 1, Ellipse = 2, Circle = 3, BSpline = 4 };
};
// 5 is not used here, and a torus is 6 where VORNSurfaceType has 5.
struct Gk_SurfaceType3 {                      // Gk_BaseSurface3::GetGkSurfaceType3
    enum Enum : int { Other = 0, Plane = 1, Cylinder = 2, Cone = 3, Sphere = 4, Torus = 6,
                    Spun = 7, Offset = 8, Swept = 9, BSpline = 10 };
};

#pragma GCC visibility pop
