/*
 * Computes points from stored definitions, so that tests know the right answer without a kernel. A
 * curve goes straight from its parameter to at(), while a surface first sends uv through map_ and
 * then picks the point() overload for the definition it holds. Derivatives and normals come from
 * differences of such points, and traverse() hands the stored definition to a callback. Queries
 * that need an approximation, an inversion or a box mostly return fixed placeholders.
 */
#pragma once

#include <cmath>
#include <functional>
#include <utility>
#include <variant>
#include <vector>

#include "platform/framework/geometry/curves.h"
#include "platform/framework/geometry/kinds.h"
#include "platform/framework/geometry/surfaces.h"
#include "tests/support/geometry_reader.h"

// Curves and surfaces that evaluate their own definitions, in place of the wrappers that a modelling kernel supplies.

template <class T>
class VORNDynamicArray : public std::vector<T> {};

// A curve over [0, 1] that runs through its definition. An ellipse may start on its minor axis.
class TestCurve : public VORNBaseCurve3D {
public:
    using Definition = std::variant<VORNLineDef3D, VORNEllipseDef3D, VORNBSCurveDef3D>;
    explicit TestCurve(Definition definition, bool startsOnMinor = false)
        : definition_(std::move(definition)), startsOnMinor_(startsOnMinor) {}

    VORNBaseCurve3DHandle clone() const override { return new TestCurve(*this); }
    int GetVORNCurveType() const override {
        // The comparison is exact, so a ratio that is off by rounding counts as an ellipse.
        if (auto const* const ellipse = std::get_if<VORNEllipseDef3D>(&definition_))
            return ellipse->radiusRatio() == 1.0 ? VORNCurveType::Circle : VORNCurveType::Ellipse;
        // The numbers used with index() here and in eval() follow the order of the alternatives in
        // Definition; reordering them changes the answers without a compile error.
        return definition_.index() == 0 ? VORNCurveType::Line : VORNCurveType::BSpline;
    }
    VORNPoint3D at(double t) const {
        if (auto const* const line = std::get_if<VORNLineDef3D>(&definition_))
            return line->rootPoint() + line->direction() * t;
        // Starting on the minor axis is the usual ellipse with t set back by a quarter turn: t = 0
        // gives center - minorAxis, and t = pi/2 gives center + majorAxis. The parameter is in
        // radians, so [0, 1] covers one radian.
        if (auto const* const e = std::get_if<VORNEllipseDef3D>(&definition_))
            return startsOnMinor_ ? e->center() - e->minorAxis() * std::cos(t) + e->majorAxis() * std::sin(t)
                                  : e->center() + e->majorAxis() * std::cos(t) + e->minorAxis() * std::sin(t);
        return evaluate(std::get<VORNBSCurveDef3D>(definition_).getData(), t);
    }
    VORNPoint3D eval(double t, VORNCurveDerivatives3D* derivatives) const override {
        if (derivatives) {
            // Differences of exact points; at the ends of a spline from inside only.
            double const h = 1e-4, middle = definition_.index() == 2 ? std::clamp(t, h, 1 - h) : t;
            VORNPoint3D const first = (at(middle + h) - at(middle - h)) * (0.5 / h);
            VORNPoint3D const second = (at(middle + h) + at(middle - h) - at(middle) * 2.0) * (1 / (h * h));
            // The first derivative was taken at middle, which may differ from t, and the second
            // carries it back. At t = 0 on a spline, middle is 1e-4 and the samples lie at 0, 1e-4
            // and 2e-4, so the correction is second * -1e-4.
            for (int i = 0; i < derivatives->size(); ++i)
                (*derivatives)[i] = i == 0 ? at(t) : i == 1 ? first + second * (t - middle) : second;
        }
        return at(t);
    }
    // Scans the range in steps of 1e-4, so the result is the nearest sample and no exact foot
    // point. The strict comparison keeps the earlier of two equally near samples, which on a
    // closed curve favours the start.
    double invert(VORNPoint3D const& point, VORNCurveDerivatives3D* derivatives) const override {
        double best = 0.0;
        for (double t = 0.0; t <= 1.0; t += 1e-4)
            if ((at(t) - point).Length() < (at(best) - point).Length()) best = t;
        eval(best, derivatives);
        return best;
    }
    // Fixed answers that do not depend on the definition; a test must not draw conclusions about
    // the curve from them.
    double length(Gk_Domain const&) const override { return 0.0; }
    Gk_Domain principalRange() const override { return {}; }
    void apply(VORNMorph3D const&) override {}
    QEBIResult GetBoundingBox(Gk_Domain const&, VORNBox3D&) const override { return VORN_E_DEFAULT; }
    // The tolerance is ignored and the achieved error is not written.
    VORNBSplineDef3D bspline(Gk_Domain const& domain, double, double*) const override { // a chain of 64 chords
        std::vector<Gk_BreakPt> knots;
        VORNPolygonWeight3D poles;
        for (int i = 0; i <= 64; ++i) {
            double const t = domain.locate(i / 64.0);
            // Double knots at both ends and single ones between give 67 knots, which is what 65
            // poles of degree 1 need.
            knots.emplace_back(t, i % 64 == 0 ? 2 : 1);
            poles.emplace_back(at(t), 1.0);
        }
        return {{1, knots}, poles, false};
    }
    VORNBSplineDef3D bspline(double tolerance, double* achieved) const override {
        return bspline(getDomain(), tolerance, achieved);
    }
    Gk_Domain getDomain() const override { return {0, 1, 1e-9}; }
    void traverse(VORNCurveCallback3D* callback) const override {
        // The visit selects the doCallback overload by the type that is held.
        std::visit([&](auto const& definition) { callback->doCallback(definition); }, definition_);
    }

private:
    Definition definition_;
    bool startsOnMinor_;
};

// A surface given by a map from its parameters to those of its definition. `along` says whether its own normal runs
// along du x dv of the definition's parameters; for an offset, whether it runs like its base's.
class TestSurface : public Gk_BaseSurface3 {
public:
    using Definition = std::variant<Gk_Plane3Def, Gk_Cone3Def, Gk_Ellipsoid3Def, Gk_Torus3Def, Gk_SpunSurface3Def,
                                    Gk_SweptSurface3Def, Gk_OffsetSurface3Def, VORNBSplineNetDef3D>;
    static constexpr double profileAt = 0.25; // spun and swept definitions have their profile at this v

    TestSurface(Definition definition, Gk_BiLinMap const& map, bool along)
        : definition_(std::move(definition)), map_(map), along_(along) {}

    Gk_BaseSurface3Handle clone() const override { return new TestSurface(*this); }
    int GetGkSurfaceType3() const override {
        // One definition serves for cones and cylinders, so it is settled before the table, whose
        // second entry is therefore only a filler. The table follows the order of Definition.
        if (auto const* const cone = std::get_if<Gk_Cone3Def>(&definition_))
            return cone->isCylinder() ? Gk_SurfaceType3::Cylinder : Gk_SurfaceType3::Cone;
        constexpr int types[] = {Gk_SurfaceType3::Plane,  0,
                                 Gk_SurfaceType3::Sphere, Gk_SurfaceType3::Torus,
                                 Gk_SurfaceType3::Spun,   Gk_SurfaceType3::Swept,
                                 Gk_SurfaceType3::Offset, Gk_SurfaceType3::BSpline};
        return types[definition_.index()];
    }
    // along_ refers to the definition's parameters, so a map that is not forward turns the answer
    // round: along_ false with isForward() false gives true. An offset, index 6, takes its answer
    // from along_ alone.
    bool IsRightHandedUV() const override { return definition_.index() == 6 ? along_ : along_ == map_.isForward(); }
    bool isAnalytic() const override { return definition_.index() < 4; }
    VORNPoint3D eval(VORNPoint2D const& uv, Gk_Flat3* flat) const override {
        if (flat) {
            double const h = 1e-4;
            flat->elem(0, 0) = at(uv);
            // The differences are taken in the surface's own uv, so the scale and any exchange of
            // directions in map_ are already contained in them.
            flat->elem(1, 0) = (at(uv + VORNPoint2D(h, 0)) - at(uv - VORNPoint2D(h, 0))) * (0.5 / h);
            flat->elem(0, 1) = (at(uv + VORNPoint2D(0, h)) - at(uv - VORNPoint2D(0, h))) * (0.5 / h);
            // The cross product of the derivatives may run against the surface's own normal.
            // Offsets rely on this flip, because they move their base's points along
            // flat.normal().
            if (dot(ownNormal(uv), cross(flat->elem(1, 0), flat->elem(0, 1))) < 0) flat->flipNormal();
        }
        return at(uv);
    }
    // Placeholders again, from here to the two bspline() overloads and the box below: they look at
    // neither the arguments nor the definition.
    VORNPoint2D invert(VORNPoint3D const&, Gk_Flat3*) const override { return {}; }
    Gk_Domain uPrincipalRange() const override { return {}; }
    Gk_Domain vPrincipalRange() const override { return {}; }
    using Gk_BaseSurface3::bspline;
    VORNBSplineNetDef3D bspline(Gk_Span const&, Gk_ApproxInfo const*, Gk_SurfApproxInfoHandle*) const override {
        return {};
    }
    VORNBSplineNetDef3D bspline(Gk_ApproxInfo const*, Gk_SurfApproxInfoHandle*) const override { return {}; }
    QEBIResult GetBoundingBox(Gk_Span const&, VORNBox3D&) const override { return VORN_E_DEFAULT; }
    void apply(VORNMorph3D const&) override {}
    void traverse(Gk_SurfaceCallback3* callback) const override {
        // The map must be in the callback before the definition arrives, since the definition
        // alone does not say how uv relates to it.
        callback->map.compose(map_, false);
        std::visit([&](auto const& definition) { callback->doCallback(definition, IsRightHandedUV()); }, definition_);
    }
    VORNDynamicArray<Gk_SurfacePole> getPoles() const override { return {}; }

private:
    VORNPoint3D at(VORNPoint2D const& uv) const {
        VORNPoint2D const st = map_.apply(uv);
        return std::visit([&](auto const& definition) { return point(definition, st[0], st[1]); }, definition_);
    }
    VORNPoint3D ownNormal(VORNPoint2D const& uv) const {
        VORNPoint2D const st = map_.apply(uv);
        // An offset takes its direction from its base, evaluated at the mapped parameters, instead
        // of differencing its own points. Past a centre of curvature those could turn over.
        if (auto const* const offset = std::get_if<Gk_OffsetSurface3Def>(&definition_)) {
            Gk_Flat3 flat;
            offset->ReferenceSurface()->eval(st, &flat);
            return along_ ? flat.normal() : -flat.normal();
        }
        double const h = 1e-4;
        // Steps in the definition's parameters, beyond the map, because along_ is stated in terms
        // of those.
        auto const at = [&](double s, double t) {
            return std::visit([&](auto const& definition) { return point(definition, st[0] + s, st[1] + t); },
                              definition_);
        };
        // Only the direction matters, so the differences are not divided by the step.
        VORNPoint3D const normal = cross(at(h, 0) - at(-h, 0), at(0, h) - at(0, -h)).Normalize();
        return along_ ? normal : -normal;
    }

    static VORNPoint3D point(Gk_Plane3Def const& plane, double u, double v) {
        return plane.origin() + plane.uAxis() * u + plane.vAxis() * v;
    }
    static VORNPoint3D point(Gk_Cone3Def const& cone, double u, double v) { // u leads away from the apex
        VORNEllipseDef3D const& base = cone.base();
        // The base ellipse is scaled by the growth of its major radius. With radius 2, sine 0.6
        // and length 5 the factor is 1 + 3 / 2 = 2.5, giving radius 5. A sine of zero leaves the
        // factor at 1, a cylinder.
        double const length = u * cone.uScale(), grown = 1 + length * cone.sine() / base.majorAxis().Length();
        return base.center() - base.normal() * (length * cone.cosine()) +
               (base.majorAxis() * std::cos(v) + base.minorAxis() * std::sin(v)) * grown;
    }
    static VORNPoint3D point(Gk_Ellipsoid3Def const& sphere, double u, double v) {
        // u runs round the third axis and v is the latitude: v = 0 is the equator, and v = pi/2
        // gives center + thirdAxis for every u.
        return sphere.center() + (sphere.firstAxis() * std::cos(u) + sphere.secondAxis() * std::sin(u)) * std::cos(v) +
               sphere.thirdAxis() * std::sin(v);
    }
    static VORNPoint3D point(Gk_Torus3Def const& torus, double u, double v) {
        // The sign decides which side of the axis the tube's centre lies on. For major length 1
        // and minor radius 3, v = 0 lies 4 outward if positive, and -1 + 3 = 2 if not.
        double const major = torus.isPositive() ? torus.major().Length() : -torus.major().Length();
        VORNPoint3D const outward = turned(torus.major().Normalize(), torus.axis(), u);
        return torus.center() + outward * (major + torus.minorRadius() * std::cos(v)) +
               torus.axis() * (torus.minorRadius() * std::sin(v));
    }
    static VORNPoint3D point(Gk_SpunSurface3Def const& spun, double u, double v) {
        // At v = profileAt the turn is zero, and the point lies on the revolved curve itself.
        return spun.axisPoint() +
               turned(spun.RevolvedCurve()->eval(u) - spun.axisPoint(), spun.axisDirection(), v - profileAt);
    }
    static VORNPoint3D point(Gk_SweptSurface3Def const& swept, double u, double v) {
        return swept.SweptCurve()->eval(u) + swept.vector() * (v - profileAt);
    }
    static VORNPoint3D point(Gk_OffsetSurface3Def const& offset, double u, double v) {
        Gk_Flat3 flat;
        // Asking for the flat is what yields the base's normal, with the sense that the base gives
        // it.
        VORNPoint3D const base = offset.ReferenceSurface()->eval({u, v}, &flat);
        return base + flat.normal() * offset.distance();
    }
    static VORNPoint3D point(VORNBSplineNetDef3D const& net, double u, double v) { return evaluate(net, u, v); }

    Definition definition_;
    Gk_BiLinMap map_;
    bool along_;
};
