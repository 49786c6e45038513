#pragma once

#include <vector>

#include "platform/kernel/bspline/intersections.h"

class VORNBox3D;
class VORNGeometryExporter;
class VORNIdentifier;
class VORNMorph3D;

// The one curve along which two surfaces meet between two points.
//
// Points, directions and tangents are three doubles each; points lie in the target space. 0: the kernel found exactly
// one curve, which is the caller's. 1: none or several; the result stays as it was. Kernel errors pass to the caller.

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

// What a source lists of the curve that two surfaces share: points in the order of its parameter, in the target space.
// The (u, v) of the records are not set. An end is marked where the surfaces touch there, so that the curve has no
// tangent of its own; its neighbour then tells how the curve arrives.
struct Ko_ListedCurve {
    std::vector<ssi_chart_point> points;
    bool firstIsEnd = false, lastIsEnd = false;
};
// Without points when the source lists none, or some that can't be used.
Ko_ListedCurve readListedCurve(VORNGeometryExporter& exporter, VORNIdentifier const& curveId, VORNMorph3D const& morph);

// A chart seed over them, which needs two points at least. A curve between these ends is looked for: an end takes the
// place of the first or last point, unless that is marked.
class Ko_IntersectionChart {
public:
    Ko_IntersectionChart(surface const& surface1, surface const& surface2, Ko_ListedCurve const& listed,
                         double const* startPoint, double const* endPoint);
    Ko_IntersectionChart(Ko_IntersectionChart const&) = delete;
    Ko_IntersectionChart& operator=(Ko_IntersectionChart const&) = delete;

    ssi_chart_seed const& seed() const { return m_seed; }      // lives as long as the chart
    void growBox(VORNBox3D& box) const;                        // to hold every point of the chart

private:
    std::vector<ssi_chart_point> m_interior;
    ssi_chart_seed               m_seed;
};
