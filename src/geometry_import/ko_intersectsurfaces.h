#pragma once

class VORNBox3D;
class curve;
class surface;
struct curve_surf_surf_int_options;

// The one curve along which two surfaces meet between two points.
//
// Points, directions and tangents are three doubles each; points lie in the target space. 0: the kernel found exactly
// one curve, which is the caller's. 1: none or several; the result stays as it was.

// Led by points, tangents and parameters (start, end) of both ends. The box grows to hold the ends, also on failure.
int IntersectSurfaces(double const* startPoint, double const* midPoint, double const* endPoint,
                      double const* midDirection, double const* startTangent, double const* endTangent,
                      double const* endParameters, VORNBox3D& box,
                      surface const* surface1, surface const* surface2, curve*& result);

// Led by the points and one direction.
int IntersectSurfaces(double const* startPoint, double const* midPoint, double const* endPoint,
                      double const* midDirection, VORNBox3D const& box,
                      surface const* surface1, surface const* surface2, curve*& result);

// Led by the chart seed that the caller has put into the options.
int IntersectionCurveUsingChart(double const* startPoint, double const* midPoint, double const* endPoint,
                                double const* midDirection, VORNBox3D const& box, curve_surf_surf_int_options* options,
                                surface const* surface1, surface const* surface2, curve*& result);
