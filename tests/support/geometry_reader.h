/*
 * Turns the answers of a geometry exporter into functions that can be evaluated, so that tests can
 * compare points and normals. GeometryReader asks for the type and the parameterization first,
 * then for the data of that type, and returns closures over copies of them. Splines and nets go
 * through the recursive basis functions here, the other kinds through closed formulas. Spun, swept
 * and offset surfaces call the reader again for the curve or surface they rest on. A refused
 * request fails the test's expectation but does not stop the reading.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <type_traits>
#include <vector>

#include "platform/framework/documents/geometry_exporter.h"
#include "platform/framework/geometry/bspline_curves.h"
#include "platform/framework/geometry/bspline_nets.h"
#include "platform/framework/geometry/kinds.h"

// Geometry as it arrives on the other side: plain formulas for what definitions mean, and a reader that builds curves
// and surfaces from the answers of a geometry exporter.

inline VORNPoint3D cross(VORNPoint3D const& a, VORNPoint3D const& b) { return VORNPoint3D::VectorProduct(a, b); }
inline double dot(VORNPoint3D const& a, VORNPoint3D const& b) { return VORNPoint3D::DotProduct(a, b); }
// Rodrigues' formula. The axis must have length 1, and v may have a part along it, which stays as
// it is.
inline VORNPoint3D turned(VORNPoint3D const& v, VORNPoint3D const& axis, double angle) {
    return v * std::cos(angle) + cross(axis, v) * std::sin(angle) + axis * (dot(axis, v) * (1 - std::cos(angle)));
}

// The basis functions straight from their recursion, over the full knot list.
inline double basis(std::vector<double> const& knots, int degree, int i, double t) {
    // Spans are half open, so that a joint counts for one span only. The end of the last span that
    // has a length is the exception: with knots 0 0 1 1, t = 1 belongs to the span from 0 to 1.
    // Without that the shares at the end would sum to 0.
    if (degree == 0) {
        bool const lastSpan = t == knots.back() && knots[i + 1] == t && knots[i] < t;
        return (knots[i] <= t && t < knots[i + 1]) || lastSpan;
    }
    // Repeated knots make spans without length. Their term counts as 0 instead of dividing by 0.
    double const left = knots[i + degree] - knots[i], right = knots[i + degree + 1] - knots[i + 1];
    return (left > 0 ? (t - knots[i]) / left * basis(knots, degree - 1, i, t) : 0.0) +
           (right > 0 ? (knots[i + degree + 1] - t) / right * basis(knots, degree - 1, i + 1, t) : 0.0);
}

// For curves in space and in the parameter plane alike, as the sum takes the type of the poles'
// coordinates. The division by the summed weights makes it right for rational ones. t must lie
// within the knots, since outside them all shares are 0.
template <class Spline>
auto evaluate(Spline const& spline, double t) {
    std::vector<double> const knots = spline.knots().knotList();
    std::remove_cvref_t<decltype(spline.controlPoint(0).GetCoords())> sum;
    double weight = 0.0;
    for (int i = 0; i < static_cast<int>(spline.controlPoints().size()); ++i) {
        double const share = basis(knots, spline.degree(), i, t) * spline.controlPoint(i).GetWeight();
        sum.Add(spline.controlPoint(i).GetCoords() * share);
        weight += share;
    }
    return sum * (1.0 / weight);
}

inline VORNPoint3D evaluate(VORNBSplineNetDef3D const& net, double u, double v) {
    std::vector<double> const uKnots = net.uKnots().knotList(), vKnots = net.vKnots().knotList();
    VORNPoint3D sum;
    double weight = 0.0;
    for (int i = 0; i < net.uSize(); ++i)
        for (int j = 0; j < net.vSize(); ++j) {
            double const share = basis(uKnots, net.uDegree(), i, u) * basis(vKnots, net.vDegree(), j, v) *
                                 net.controlPoint(i, j).GetWeight();
            sum.Add(net.controlPoint(i, j).GetCoords() * share);
            weight += share;
        }
    return sum * (1.0 / weight);
}

// The exporter fills it as an array of three doubles, and the formulas read it as a point.
struct Xyz {
    double c[3] = {};
    operator double*() { return c; }
    operator VORNPoint3D() const { return {c[0], c[1], c[2]}; }
    VORNPoint3D operator*(double f) const { return VORNPoint3D(*this) * f; }
};

// The unit circle about `axis`, from `start` on.
inline VORNPoint3D around(VORNPoint3D const& start, VORNPoint3D const& axis, double angle) {
    // Shorter than turned(), as it leaves out the part along the axis: `start` must be square to
    // it, and both of length 1.
    return start * std::cos(angle) + cross(axis, start) * std::sin(angle);
}

// What an importer makes of the exporter's answers, by nothing but their meaning.
class GeometryReader {
public:
    // The reader keeps a reference, so the exporter must outlive it. The functions it returns hold
    // their own data and need neither of the two.
    explicit GeometryReader(VORNGeometryExporter& exporter) : exporter_(exporter) {}

    std::function<VORNPoint3D(double)> curve(VORNIdentifier const& id) {
        int type = 0;
        // The source's t becomes scale * t + shift on the exported curve: with scale 2 and shift
        // 1, t = 3 is 7 there.
        double scale = 1, shift = 0;
        bool sameSense = true;
        EXPECT_EQ(exporter_.GetCurveType(id, type), VORN_S_OK);
        EXPECT_EQ(exporter_.GetCurveParameterization(id, scale, shift, sameSense), VORN_S_OK);
        if (type == VORN3DCurveLine) {
            Xyz root, direction;
            EXPECT_EQ(exporter_.GetLine(id, root, direction), VORN_S_OK);
            return [=](double t) { return root + direction * (scale * t + shift); };
        }
        if (type == VORN3DCurveBSpline || type == VORN3DCurveIntersection) {
            VORNBSplineDef3D const spline = this->spline(id);
            Gk_Domain const all = spline.domain();
            return [=](double t) { // round a closed curve it goes on, beyond an open one there is nothing
                double const own = scale * t + shift;
                bool const isInside = all.low() <= own && own <= all.high();
                if (spline.isPeriodic() && !isInside) return evaluate(spline, all.principalParam(own));
                return evaluate(spline, std::clamp(own, all.low(), all.high()));
            };
        }
        // A circle is read as an ellipse with equal radii, and any type not handled above is asked
        // for as an ellipse.
        double first = 0, second = 0;
        Xyz center, major, normal;
        if (type == VORN3DCurveCircle) {
            EXPECT_EQ(exporter_.GetCircle(id, first, center, major, normal), VORN_S_OK);
            second = first;
        } else {
            EXPECT_EQ(exporter_.GetEllipse(id, first, second, center, major, normal), VORN_S_OK);
        }
        return [=](double t) {
            double const angle = scale * t + shift;
            // The second axis is normal x major, so the angle grows anticlockwise about the
            // normal.
            return center + major * (first * std::cos(angle)) + cross(normal, major) * (second * std::sin(angle));
        };
    }

    VORNBSplineDef3D spline(VORNIdentifier const& id) {
        return spline<VORNBSplineDef3D>(id, &VORNGeometryExporter::GetBSplineCurve,
                                        &VORNGeometryExporter::ReleaseBSplineCurve);
    }

    VORNBSplineDef2D trace(VORNIdentifier const& id) {
        return spline<VORNBSplineDef2D>(id, &VORNGeometryExporter::GetBSplinePCurve,
                                        &VORNGeometryExporter::ReleaseBSplinePCurve);
    }

    VORNBSplineNetDef3D net(VORNIdentifier const& id) {
        int uDegree = 0, vDegree = 0, uCount = 0, vCount = 0, uKnotCount = 0, vKnotCount = 0, uForm = 0, vForm = 0;
        int *uMultiplicities = nullptr, *vMultiplicities = nullptr;
        double *poles = nullptr, *weights = nullptr, *uKnots = nullptr, *vKnots = nullptr;
        EXPECT_EQ(exporter_.GetBSplineSurface(id, uDegree, vDegree, uCount, vCount, poles, weights, uKnotCount, uKnots,
                                              uMultiplicities, vKnotCount, vKnots, vMultiplicities, uForm, vForm),
                  VORN_S_OK);
        // The net is made before the arrays go back to the exporter, as their pointers are of no
        // use afterwards. A form of 1 gives false for its direction, any other true.
        VORNBSplineNetDef3D const net(uDegree, vDegree, uCount, vCount, poles, weights, uKnotCount, uKnots,
                                      uMultiplicities, vKnotCount, vKnots, vMultiplicities, uForm != 1, vForm != 1,
                                      false);
        exporter_.ReleaseBSplineSurface(poles, weights, uKnots, uMultiplicities, vKnots, vMultiplicities);
        return net;
    }

    // By the coedge's parameter, in the source's own parameters of the surface.
    std::function<VORNPoint2D(double)> pcurve(VORNIdentifier const& id) {
        double scale = 1, shift = 0;
        bool sameSense = true;
        EXPECT_EQ(exporter_.GetPCurveParameterization(id, scale, shift, sameSense), VORN_S_OK);
        return [=, spline = trace(id)](double t) { return evaluate(spline, scale * t + shift); };
    }

    struct Surface {
        // Callers send their parameters through this map before they call `point` or `normal`.
        Gk_BiLinMap map;                                  // from the source's parameters to the standard ones
        bool sense = true;                                // the source's own normal is the natural one
        std::function<VORNPoint3D(double, double)> point; // both in standard parameters
        std::function<VORNPoint3D(double, double)> normal;
    };

    Surface surface(VORNIdentifier const& id) {
        int type = 0;
        double n[6];
        Surface made;
        EXPECT_EQ(exporter_.GetSurfaceType(id, type), VORN_S_OK);
        EXPECT_EQ(exporter_.GetSurfaceParameterization(id, n[0], n[1], n[2], n[3], n[4], n[5], made.sense), VORN_S_OK);
        made.map = {n[0], n[1], n[2], n[3], n[4], n[5]};
        // For these two kinds a map that is not forward turns the answered sense over. The others
        // keep it as it came.
        if ((type == VORNSurfaceTorus || type == VORNSurfaceSpun) && !made.map.isForward()) made.sense = !made.sense;

        // Shared by all kinds, each with its own meaning for them. What a kind does not ask for
        // stays 0, and the cylinder relies on that.
        Xyz a, b, c;
        double r = 0, q = 0, s = 0;
        VORNIdentifier part;
        switch (type) {
        case VORNSurfacePlane:
            EXPECT_EQ(exporter_.GetPlane(id, a, b, c), VORN_S_OK);
            made.point = [=](double u, double v) { return a + b * u + cross(c, b) * v; };
            made.normal = [=](double, double) { return VORNPoint3D(c); };
            break;
        case VORNSurfaceCylinder:
        case VORNSurfaceCone: {
            bool const isCone = type == VORNSurfaceCone;
            EXPECT_EQ(isCone ? exporter_.GetCone(id, r, q, s, a, b, c) : exporter_.GetCylinder(id, r, a, b, c),
                      VORN_S_OK);
            EXPECT_NEAR(s, -std::sin(q), 1e-12);
            // One formula for both: a cylinder has q = 0, which leaves the radius r throughout. u
            // runs against the axis c. For a cone with r = 10 and q = 30 degrees, u = 4 gives the
            // radius 8, and the apex is at u = 20.
            made.point = [=](double u, double v) {
                return a - c * (u * std::cos(q)) + around(b, c, v) * (r - u * std::sin(q));
            };
            // Beyond the apex the radius is negative and the point lies opposite to around(b, c,
            // v), hence the change of sign.
            made.normal = [=](double u, double v) { // beyond the apex, too, away from the axis
                return (around(b, c, v) * std::cos(q) - c * std::sin(q)) * (r - u * std::sin(q) < 0 ? -1.0 : 1.0);
            };
            break;
        }
        case VORNSurfaceSphere:
            EXPECT_EQ(exporter_.GetSphere(id, r, a, b, c), VORN_S_OK);
            // Here u is the latitude and v the longitude. It is set before the point, which is the
            // centre plus r times this direction.
            made.normal = [=](double u, double v) { return around(b, c, v) * std::cos(u) + c * std::sin(u); };
            made.point = [=, out = made.normal](double u, double v) { return a + out(u, v) * r; };
            break;
        case VORNSurfaceTorus: {
            int kind = 0;
            EXPECT_EQ(exporter_.GetTorus(id, r, q, kind, a, b, c), VORN_S_OK);
            // From here on the formulas take a negative distance between the axis and the tube's
            // centre for this kind.
            if (kind == 3) r = -r;
            auto const out = [=](double u, double v) { return around(b, c, u) * std::cos(v) + c * std::sin(v); };
            made.point = [=](double u, double v) { return a + around(b, c, u) * r + out(u, v) * q; };
            // With r = 2 and q = 3 the inner side, v = pi, is at 2 - 3 = -1, past the axis, and
            // the normal turns round there.
            made.normal = [=](double u, double v) { // behind the axis, into the tube
                return out(u, v) * (r + q * std::cos(v) < 0 ? -1.0 : 1.0);
            };
            break;
        }
        case VORNSurfaceSpun: {
            EXPECT_EQ(exporter_.GetSpunSurface(id, a, b, c, part), VORN_S_OK);
            // The profile is fetched once, when the closure is made. u runs along it and v is the
            // angle about the axis b through a.
            made.point = [=, profile = curve(part)](double u, double v) { return a + turned(profile(u) - a, b, v); };
            break;
        }
        case VORNSurfaceSwept:
            EXPECT_EQ(exporter_.GetSweptSurface(id, a, part), VORN_S_OK);
            made.point = [=, profile = curve(part)](double u, double v) { return profile(u) + a * v; };
            break;
        case VORNSurfaceOffset: {
            EXPECT_EQ(exporter_.GetOffsetSurface(id, r, part), VORN_S_OK);
            // The base may be of any kind, even an offset itself. The distance counts along the
            // source's normal, so it changes sign where that one is opposite to the natural one.
            // An offset keeps the normals of its base.
            Surface const base = surface(part);
            made.point = [=](double u, double v) {
                return base.point(u, v) + base.normal(u, v) * (base.sense ? r : -r);
            };
            made.normal = base.normal;
            break;
        }
        default: {
            // Whatever has no case of its own is read as a net.
            VORNBSplineNetDef3D const net = this->net(id);
            Gk_Domain const us = net.uKnots().domain(), vs = net.vKnots().domain();
            made.point = [=](double u, double v) { // there is nothing beyond the ends
                return evaluate(net, std::clamp(u, us.low(), us.high()), std::clamp(v, vs.low(), vs.high()));
            };
        }
        }
        if (!made.normal)
            made.normal = [point = made.point](double u, double v) {
                // For the kinds that set no normal: the cross product of differences along u and
                // v. At the end of a net the clamping cuts one side off, which halves the
                // difference but leaves its direction.
                double const h = 1e-6;
                return cross(point(u + h, v) - point(u - h, v), point(u, v + h) - point(u, v - h)).Normalize();
            };
        return made;
    }

private:
    // Works for curves in space and in the parameter plane, which differ in the result type and in
    // the pair of exporter methods.
    template <class Spline, class Get, class Release>
    Spline spline(VORNIdentifier const& id, Get get, Release release) {
        int degree = 0, poleCount = 0, knotCount = 0, form = 0, *multiplicities = nullptr;
        double *poles = nullptr, *knots = nullptr, *weights = nullptr;
        EXPECT_EQ((exporter_.*get)(id, degree, poleCount, poles, knotCount, knots, multiplicities, weights, form),
                  VORN_S_OK);
        Spline const spline(degree, poleCount, poles, knotCount, knots, multiplicities, weights, form != 1);
        // Only after the spline is made, as this gives the arrays back. The exporter must also set
        // the pointer to the poles to null.
        EXPECT_EQ((exporter_.*release)(poles, knots, multiplicities, weights), VORN_S_OK);
        EXPECT_EQ(poles, nullptr);
        return spline;
    }

    VORNGeometryExporter& exporter_;
};
