/*
 * Turns a type and a short list of numbers into a scripted piece, adds it to the base exporter and
 * returns its identifier, which can then serve as a part of another piece. Curves and surfaces
 * also get an evaluator that reads the piece back through a GeometryReader on this same exporter.
 * It does so when called and not when the piece is made, so a spline or a change set later through
 * geometry(id) is what gets evaluated.
 */
#pragma once

#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "tests/support/scripted_geometry_exporter.h"
#include "platform/framework/geometry/kinds.h"

#include "tests/support/geometry_reader.h"

// A foreign format whose shapes are a line each:
//
//     ScriptedSource source;
//     VORNIdentifier const circle = source.curve(VORN3DCurveCircle, {5, /*centre*/ 0, 0, 0, /*major*/ 1, 0, 0,
//     /*normal*/ 0, 0, 1});
//
// Numbers stand in the order of the type's query. Points and normals that an importer asks for are worked out from
// them. What is not said here is set through geometry(id).
class ScriptedSource : public VORNScriptedGeometryExporter {
public:
    VORNAttributeExporter* attributes = nullptr; // for geometry of no body

    // Without an exporter the call fails and leaves out untouched.
    QEBIResult GetAttributeExporter(VORNAttributeExporter*& out) override {
        if (attributes) out = attributes;
        return attributes ? VORN_S_OK : VORN_E_FAIL;
    }
    VORNIdentifier curve(VORN3DCurveType type, std::vector<double> numbers, double scale = 1, double shift = 0) {
        VORNScriptedGeometry shape;
        shape.type = type;
        shape.numbers = std::move(numbers);
        shape.scale = scale;
        shape.shift = shift;
        return evaluated(std::move(shape), VORNGeometryTypeCurve);
    }
    // The piece is added first and gets its spline afterwards. That order works because the
    // evaluator looks at the piece no earlier than its first call.
    VORNIdentifier curve(VORNBSplineDef3D const& spline, double scale = 1, double shift = 0) {
        VORNIdentifier const id = curve(VORN3DCurveBSpline, {}, scale, shift);
        geometry(id).spline = spline;
        geometry(id).form[0] = formOf(spline.isPeriodic(), spline.isClampedEnds());
        return id;
    }
    // Goes straight to add() and gets no evaluator, since the exporter has evaluation queries for
    // curves and surfaces alone.
    VORNIdentifier pcurve(VORNBSplineDef2D const& spline, double scale = 1, double shift = 0) {
        VORNScriptedGeometry shape;
        shape.type = 1; // B-spline, the only kind
        shape.scale = scale;
        shape.shift = shift;
        VORNIdentifier const id = add(std::move(shape), VORNGeometryTypePCurve);
        geometry(id).spline = spline;
        geometry(id).form[0] = formOf(spline.isPeriodic(), spline.isClampedEnds());
        return id;
    }
    VORNIdentifier surface(VORNSurfaceType type, std::vector<double> numbers, std::vector<VORNIdentifier> parts = {},
                           Gk_BiLinMap const& map = {}, bool sense = true) {
        VORNScriptedGeometry shape;
        shape.type = type;
        shape.numbers = std::move(numbers);
        shape.parts = std::move(parts);
        shape.map = map;
        shape.sense = sense;
        return evaluated(std::move(shape), VORNGeometryTypeSurface);
    }
    // The form is worked out for u and v apart, as a net may be periodic in one direction and not
    // in the other.
    VORNIdentifier surface(VORNBSplineNetDef3D const& net, Gk_BiLinMap const& map = {}, bool sense = true) {
        VORNIdentifier const id = surface(VORNSurfaceBSpline, {}, {}, map, sense);
        geometry(id).spline = net;
        geometry(id).form[0] = formOf(net.isUPeriodic(), net.uKnots().isClamped());
        geometry(id).form[1] = formOf(net.isVPeriodic(), net.vKnots().isClamped());
        return id;
    }
    VORNIdentifier point(double x, double y, double z) {
        VORNScriptedGeometry shape;
        shape.numbers = {x, y, z};
        return add(std::move(shape), VORNGeometryTypePoint);
    }

private:
    // Clamping matters just for periodic splines: an open one is 1 either way, a periodic one is 2
    // if clamped and 3 if not.
    static int formOf(bool periodic, bool clamped) { return !periodic ? 1 : clamped ? 2 : 3; }

    VORNIdentifier evaluated(VORNScriptedGeometry shape, char const* typeTag) {
        VORNIdentifier const id = add(std::move(shape), typeTag);
        bool const isCurve = std::string_view(typeTag) == VORNGeometryTypeCurve;
        // The evaluator keeps a pointer to this source, so the source must stay where it is for as
        // long as its pieces are evaluated.
        geometry(id).evaluate = [this, id, isCurve](double u, double v, double* point, double* direction) {
            // The reader asks this exporter's own queries, so an evaluation also adds to calls()
            // and can run into a failure that was scheduled for one of them.
            GeometryReader reader(*this);
            VORNPoint3D at, along;
            if (isCurve) {
                // A central difference gives the derivative by the exporter's parameter, not a
                // unit vector: where the curve moves 5 per unit, the two points are 1e-5 apart,
                // and times 0.5 / h = 5e5 that is 5 again. At the ends of a domain it evaluates h
                // beyond them.
                double const h = 1e-6;
                auto const curve = reader.curve(id);
                at = curve(u);
                along = (curve(u + h) - curve(u - h)) * (0.5 / h);
            } else {
                auto const surface = reader.surface(id);
                // The caller's u and v are in the exporter's parameters, and the map takes them to
                // those of the surface that was read.
                VORNPoint2D const uv = surface.map.apply({u, v});
                at = surface.point(uv[0], uv[1]);
                along = surface.normal(uv[0], uv[1]);
            }
            if (point) VORNGetDoublesFromVORNPoint3D(at, point);
            if (direction) VORNGetDoublesFromVORNPoint3D(along, direction);
        };
        return id;
    }
};
