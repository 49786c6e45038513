/*
 * Plays the part of a foreign body with a single edge, and supplies two crossing pipes whose
 * common curve the edge can follow. The constructor takes the curve as a function and derives the
 * scripted geometry, the end points and the bounding box from it, so these agree until a test
 * changes the public fields. Queries about the edge ignore the Id they get, as there is just one
 * edge. Queries about a vertex find their Point through the native entity that the Id carries.
 */
#pragma once

#include <cmath>
#include <functional>

#include "platform/framework/base/boxes.h"
#include "platform/framework/documents/brep_exporter.h"
#include "platform/kernel/geometry/quadric.h"
#include "tests/support/scripted_source.h"

// Two pipes that cross, and half of the curve on which they do: from the top over the side to the bottom.
inline cone const upright({0, 0, 0}, QEBunit_vector(0, 0, 1), {2, 0, 0}, 1.0, 0.0, 1.0, 1.0);
// Sine 0 and cosine 1 make both cones cylinders: the upright one has radius 2 about z, this one
// radius 1 about x.
inline cone const lying({0, 0, 0}, QEBunit_vector(1, 0, 0), {0, 0, 1}, 1.0, 0.0, 1.0, 1.0);
// Solves x² + y² = 4 and y² + z² = 1 for positive x. The angle 0 gives (2, 0, 1), pi/2 gives (√3,
// 1, 0) and pi gives (2, 0, -1).
inline VORNPoint3D pipeCrossing(double a) {
    return {std::sqrt(4 - std::sin(a) * std::sin(a)), std::sin(a), std::cos(a)};
}

// A source with one edge, on a curve that it knows only by its points.
class EdgeSource : public VORNBRepExporter {
public:
    struct Point {
        VORNPoint3D at;
        bool precise = true;
        Id id;
    };
    // The edge runs over these parameters of the curve, or back over them.
    EdgeSource(std::function<VORNPoint3D(double)> const& points, double low, double high, bool sense = true)
        : VORNBRepExporter(nullptr), sense_(sense) {
        VORNScriptedGeometry shape;
        shape.type = VORN3DCurveIntersection;
        shape.uRange[0] = domain[0] = low;
        shape.uRange[1] = domain[1] = high;
        shape.evaluate = [points](double t, double, double* point, double* tangent) {
            VORNGetDoublesFromVORNPoint3D(points(t), point);
            // A central difference: the two places lie 2e-6 apart in the parameter, and
            // multiplying by 5e5 divides by that.
            VORNGetDoublesFromVORNPoint3D((points(t + 1e-6) - points(t - 1e-6)) * 5e5, tangent);
        };
        curve = geometry.add(shape, VORNGeometryExporter::VORNGeometryTypeCurve);
        start.at = points(sense ? low : high);
        end.at = points(sense ? high : low);
        // The box holds 41 samples, not the exact extent; a curve that bulges between two of them
        // may stick out slightly.
        for (int i = 0; i <= 40; ++i) box.ExtendTo(points(std::lerp(low, high, i / 40.0)));
    }

    QEBIResult GetGeometryExporter(VORNGeometryExporter*& exporter) override { return exporter = &geometry, VORN_S_OK; }
    QEBIResult GetEdgeCurve(Id const&, Id& id) override { return id = curve, VORN_S_OK; }
    QEBIResult GetEdgeDomain(Id const&, double* lowHigh) override {
        // An edge that runs against its curve counts by the negated parameter. A curve domain of 1
        // to 3 becomes -3 to -1, so low stays below high.
        lowHigh[0] = sense_ ? domain[0] : -domain[1];
        lowHigh[1] = sense_ ? domain[1] : -domain[0];
        return VORN_S_OK;
    }
    QEBIResult GetEdgeCurveOrientation(Id const&, bool& same) override { return same = sense_, VORN_S_OK; }
    QEBIResult IsEdgePrecise(Id const&, bool& isPrecise, double& tolerance) override {
        isPrecise = precise;
        tolerance = 0.0;
        return VORN_S_OK;
    }
    QEBIResult GetEdgeStartVertex(Id const&, Id& vertex) override { return vertex = named(start), VORN_S_OK; }
    QEBIResult GetEdgeEndVertex(Id const&, Id& vertex) override { return vertex = named(end), VORN_S_OK; }
    QEBIResult GetVertexPoint(Id const& vertex, Id& point) override {
        Point& own = *static_cast<Point*>(vertex.GetNativeEntity());
        own.id = geometry.point(own.at[0], own.at[1], own.at[2]);
        return point = own.id, VORN_S_OK;
    }
    QEBIResult IsVertexPrecise(Id const& vertex, bool& isPrecise, double&) override {
        return isPrecise = static_cast<Point*>(vertex.GetNativeEntity())->precise, VORN_S_OK;
    }
    QEBIResult GetBoundingBox(Id const&, double* low, double* high) override {
        if (box.isEmpty()) return VORN_E_FAIL;
        VORNGetDoublesFromVORNPoint3D(box.low(), low);
        VORNGetDoublesFromVORNPoint3D(box.high(), high);
        return VORN_S_OK;
    }

    ScriptedSource geometry;
    Id curve;
    Point start, end;
    double domain[2];
    bool precise = true;
    VORNBox3D box;

private:
    // The Id points into this object, so it is good only while the source lives and stays where it
    // is.
    static Id named(Point& point) { return {&point, VORNBRepTypeVertex, nullptr, "VERTEX", {}}; }
    bool sense_;
};
