/*
 * Holds a fixed table of curves, analytic and spline, that a test can put into a scripted source
 * under a linear map of the parameters. sourceCurves describes the open ones; an entry without
 * numbers is a spline, and its net is looked up by the same name in sourceSpline, so the two
 * tables must agree on names and ranges. The closed and periodic splines are in sourceSpline alone
 * and have to be asked for by name.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "foundation/conversions.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/scripted_source.h"

// The curves that other formats give out, for tests that hold for all of them.

inline VORNBSplineDef3D sourceSpline(std::string const& name) {
    // Poles are flat x, y, z triples. The multiplicities must add up to poles + degree + 1: the
    // clamped cubic has 18 / 3 = 6 poles and 4 + 1 + 1 + 4 = 10 = 6 + 3 + 1.
    struct Shape {
        char const* name;
        int degree;
        std::vector<double> poles, knots;
        std::vector<int> multiplicities;
        std::vector<double> weights;
        bool periodic;
    };
    // The cosine of 45 degrees, the weight that turns a quadratic with its middle pole on the
    // corner of a square into an exact quarter circle.
    double const c = std::sqrt(0.5);
    // The definition returned below is built from pointers into these vectors, so they must
    // outlive the call; static keeps them.
    static std::vector<Shape> const shapes = {
        {"clamped cubic",
         3,
         {0, 0, 0, 2, 3, 1, 5, 3, -1, 7, -2, 0, 9, 0, 3, 12, 1, 1},
         {0, 1, 2.5, 4},
         {4, 1, 1, 4},
         {},
         false},
        {"rational half circle",
         2,
         {3, 0, 0, 3, 3, 0, 0, 3, 0, -3, 3, 0, -3, 0, 0},
         {0, 1, 2},
         {3, 2, 3},
         {1, c, 1, c, 1},
         false},
        {"unclamped cubic",
         3,
         {0, 0, 0, 2, 3, 1, 5, 3, -1, 7, -2, 0, 9, 0, 3},
         {-3, -2, -1, 0, 1, 2, 3, 4, 5},
         {1, 1, 1, 1, 1, 1, 1, 1, 1},
         {},
         false},
        {"clamped at one end",
         3,
         {0, 0, 0, 2, 3, 1, 5, 3, -1, 7, -2, 0, 9, 0, 3},
         {0, 1, 2, 3, 4, 5},
         {4, 1, 1, 1, 1, 1},
         {},
         false},
        {"polyline with corners", 1, {0, 0, 0, 4, 0, 0, 4, 5, 0, 9, 5, 2}, {0, 1, 2, 4}, {2, 1, 1, 2}, {}, false},
        // closed ones; the last poles of the periodic one repeat its first
        {"closed, with a corner",
         3,
         {0, 0, 0, 5, -4, 0, 12, -3, 2, 12, 6, 2, 3, 8, 0, 0, 0, 0},
         {0, 1, 2, 3},
         {4, 1, 1, 4},
         {},
         true},
        {"rational circle",
         2,
         {3, 0, 0, 3, 3, 0, 0, 3, 0, -3, 3, 0, -3, 0, 0, -3, -3, 0, 0, -3, 0, 3, -3, 0, 3, 0, 0},
         {0, 1, 2, 3, 4},
         {3, 2, 2, 2, 3},
         {1, c, 1, c, 1, c, 1, c, 1},
         true},
        {"periodic",
         3,
         {6, 0, 0, 3, 5, 1, -3, 5, 0, -6, 0, 1, -3, -5, 0, 3, -5, 1, 6, 0, 0, 3, 5, 1, -3, 5, 0},
         {-3, -2, -1, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9},
         {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1},
         {},
         true}};
    for (Shape const& shape : shapes)
        if (name == shape.name)
            return {shape.degree,
                    static_cast<int>(shape.poles.size() / 3),
                    shape.poles.data(),
                    static_cast<int>(shape.knots.size()),
                    shape.knots.data(),
                    shape.multiplicities.data(),
                    shape.weights.empty() ? nullptr : shape.weights.data(),
                    shape.periodic};
    // The failure does not stop the test, so an empty definition goes back.
    ADD_FAILURE() << "no spline is called " << name;
    return {};
}

struct SourceCurve {
    char const* name;
    VORN3DCurveType type;
    std::vector<double> numbers; // none: a spline
    // For an unclamped spline this is less than its knots span: knots -3 to 5 with degree 3 and
    // five poles leave 0 to 2.
    double low, high;            // in the parameters of the definition
    int kernelType;

    VORNIdentifier addTo(ScriptedSource& source, Gk_LinMap const& map) const {
        return numbers.empty() ? source.curve(sourceSpline(name), map.scale, map.shift)
                               : source.curve(type, numbers, map.scale, map.shift);
    }
    // The map leads from the source's parameters to those of the definition, hence the inverse.
    // With 2t + 1 as the map, 0 to 4 becomes -0.5 to 1.5.
    Gk_Domain ownDomain(Gk_LinMap const& map) const { // in the source's own parameters
        Gk_Domain own(low, high, 1e-9);
        own.apply(map.inverse());
        return own;
    }
};

// Circles and ellipses stop at 4, short of a full turn, and so stay open.
inline std::vector<SourceCurve> const& sourceCurves() { // all open over their range
    static std::vector<SourceCurve> const curves = {
        {"line", VORN3DCurveLine, {1, 2, 3, 0.5, -1, 2}, -1, 4, 1},
        {"circle", VORN3DCurveCircle, {3, 1, 0, 2, 0, 1, 0, 0, 0, 1}, 0.5, 4, 2},
        {"ellipse", VORN3DCurveEllipse, {3, 1, 1, 0, 2, 0.6, 0.8, 0, 0, 0, 1}, 0.5, 4, 2},
        {"upright ellipse", VORN3DCurveEllipse, {1, 3, 1, 0, 2, 0, 1, 0, 1, 0, 0}, 0.5, 4, 2},
        {"clamped cubic", VORN3DCurveBSpline, {}, 0, 4, 11},
        {"rational half circle", VORN3DCurveBSpline, {}, 0, 2, 11},
        {"unclamped cubic", VORN3DCurveBSpline, {}, 0, 2, 11},
        {"clamped at one end", VORN3DCurveBSpline, {}, 0, 2, 11},
        {"polyline with corners", VORN3DCurveBSpline, {}, 0, 4, 11}};
    return curves;
}

inline EDGE* bareEdge(QEBposition const& from, QEBposition const& to) { // it has no curve yet
    return new EDGE(vertex_at(from), vertex_at(to), nullptr, 0);
}
