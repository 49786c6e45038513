/*
 * Checks the geometry definitions by numbers: mapped curves and surfaces, lines, knot vectors,
 * splines and trimmed arcs. Expected values come from a second route where there is one, such as
 * central differences for derivatives, the unmapped base for mapped geometry and dense sampling
 * for the nearest point. The rule behind the map tests is that mapped geometry at t equals its
 * base at map.apply(t).
 */
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "platform/framework/geometry/trimming_curves.h"
#include "tests/platform/framework/geometry/shapes.h"

namespace {

// The weights cycle through 1, 1.4 and 1.8, so the splines are truly rational and a lost weight
// changes the points.
VORNPolygonWeight3D somePoles(int count) {
    VORNPolygonWeight3D poles;
    for (int i = 0; i < count; ++i) poles.emplace_back(VORNPoint3D(i, std::sin(3 * i), 0.5 * i * i), 1 + 0.4 * (i % 3));
    return poles;
}

TEST(MappedCurves, EvaluateByTheChainRuleAndInvert) {
    VORNBaseCurve3DHandle const base = new TestCurve(VORNEllipseDef3D({1, 2, 3}, {3, 0, 0}, {0, 2, 0}));
    for (Gk_LinMap const& map : {Gk_LinMap(1, 0), Gk_LinMap(-1, 0), Gk_LinMap(0.25, 0.5), Gk_LinMap(-2, 1)}) {
        VORNCurve3DHandle const curve = VORNCurve3D::Create(base, &map)->Copy();
        Gk_Domain const domain = curve->getDomain();
        // A map with a negative factor swaps the ends of the domain, yet low must remain below
        // high.
        EXPECT_LT(domain.low(), domain.high());
        for (double const fraction : {0.1, 0.5, 0.8}) {
            double const t = domain.locate(fraction), h = 1e-3;
            VORNCurveDerivatives3D at(3);
            VORNPoint3D const point = curve->eval(t, &at), before = curve->eval(t - h), after = curve->eval(t + h);
            EXPECT_TRUE(point.IsWithinTolerance(base->eval(map.apply(t), nullptr), 0.0));
            // By the chain rule the map's factor enters the first derivative once and the second
            // one squared: -2 and 4 for Gk_LinMap(-2, 1). The second difference divides by h * h =
            // 1e-6, which magnifies rounding, hence its wider tolerance.
            EXPECT_LT((at.derivative(1) - (after - before) * (0.5 / h)).Length(), 1e-4);
            EXPECT_LT((at.derivative(2) - (after + before - point * 2.0) * (1 / (h * h))).Length(), 1e-3);
            EXPECT_NEAR(map.apply(curve->invert(point)), map.apply(t), 1e-4);
        }
    }
    EXPECT_FALSE(VORNCurve3D::Create({}).IsValid());
}

TEST(MappedSurfaces, CarryDerivativesAndKeepTheirNormal) {
    Gk_BaseSurface3Handle const base =
        new TestSurface(Gk_Torus3Def({1, 2, 3}, {0, 0, 1}, {5, 0, 0}, 2, true), Gk_BiLinMap(), false);
    for (Gk_BiLinMap const& map : {Gk_BiLinMap(), Gk_BiLinMap(1, -2, 0.5, 1, 3, 0), Gk_BiLinMap(0, 2, 0.5, 0, 3, 1)}) {
        Gk_Surface3Handle const surface = Gk_Surface3::Create(base, true, map);
        VORNPoint2D const uv(0.3, 0.7);
        double const h = 1e-4;
        Gk_Flat3 flat, own;
        // The second pass meets derivatives left by the first; if the map were applied on top of
        // them, the differences below would no longer agree.
        for (int again = 0; again < 2; ++again) surface->eval(uv, &flat); // a record may be used again
        base->eval(map.apply(uv), &own);
        VORNPoint3D const du =
            (surface->eval(uv + VORNPoint2D(h, 0)) - surface->eval(uv - VORNPoint2D(h, 0))) * (0.5 / h);
        VORNPoint3D const dv =
            (surface->eval(uv + VORNPoint2D(0, h)) - surface->eval(uv - VORNPoint2D(0, h))) * (0.5 / h);
        EXPECT_LT((flat.elem(1, 0) - du).Length(), 1e-5);
        EXPECT_LT((flat.elem(0, 1) - dv).Length(), 1e-5);
        // The map changes both derivatives but must not turn the normal, which stays that of the
        // base at the mapped point.
        EXPECT_LT((flat.normal() - own.normal()).Length(), 1e-9);
    }
}

TEST(Lines, RunAtUnitSpeedUntilTheyAreScaled) {
    VORNLine3D line({1, 0, 0}, {0, 0, 7});
    // The direction has length 7, yet parameter 2 lies 2 away from the origin, so the parameter is
    // a distance.
    EXPECT_TRUE(line.eval(2, nullptr).IsWithinTolerance(VORNPoint3D(1, 0, 2), 1e-15));
    EXPECT_EQ(line.invert({5, 5, 3}, nullptr), 3.0);
    EXPECT_EQ(VORNLine3D({1, 0, 0}, {}).invert({5, 5, 3}, nullptr), 0.0); // a point
    VORNBSplineDef3D const spline = line.bspline({1, 4, 1e-9}, 1e-6, nullptr);
    EXPECT_TRUE(evaluate(spline, 2.5).IsWithinTolerance(line.eval(2.5, nullptr), 1e-12));
    EXPECT_FALSE(line.bspline(1e-6, nullptr).isDefined()); // endless
    line.apply(VORNMorph3D(10.0));
    // Scaling moves the origin to x = 10 and raises the speed to 10, so parameter 2 now lies at z
    // = 20 instead of being normalised again.
    EXPECT_TRUE(line.eval(2, nullptr).IsWithinTolerance(VORNPoint3D(10, 0, 20), 1e-12));
}

TEST(Callbacks, GetOtherCurvesAsSplines) {
    struct Callback : VORNCurveRecorder3D {
        // Goes past the recorder to the default of the base class, which turns a curve it has no
        // definition for into a spline and hands that back to the recorder.
        void doDefaultCallback(VORNBaseCurve3D const* curve) override { VORNCurveCallback3D::doDefaultCallback(curve); }
    } callback;
    TestCurve const arc(VORNEllipseDef3D({}, {3, 0, 0}, {0, 3, 0}));
    callback.doDefaultCallback(&arc);
    auto const* const curve = std::get_if<VORNBSCurveDef3D>(&callback.definition);
    ASSERT_TRUE(curve);
    EXPECT_LT((evaluate(curve->getData(), 0.5) - arc.at(0.5)).Length(), 1e-3);
}

TEST(KnotVectors, JoinValuesAndKnowTheirDomain) {
    // 1e-12 lies within the tolerance of 0 and joins it, which leaves the knots 0, 1, 2, 3 with
    // multiplicities 4, 1, 1, 4. Four at both ends clamp degree 3, and the full list still has ten
    // entries.
    double const list[] = {0, 0, 0, 1e-12, 1, 2, 3, 3, 3, 3};
    Gk_Partition const clamped(3, list, 10, false, 1e-9);
    EXPECT_EQ(clamped.count(), 4);
    EXPECT_TRUE(clamped.isClamped());
    EXPECT_EQ(clamped.knotList().size(), 10u);
    double const loose[] = {-1e-3, 0, 1e-3, 2, 3, 4};
    // The first three values are 1e-3 apart, far beyond the tolerance, but still become one end
    // knot with the multiplicity 3 that degree 2 needs.
    EXPECT_EQ(Gk_Partition(2, loose, 6, true, 1e-9)[0].multiplicity, 3);
    double const tiny[] = {0, 0, 0, 5e-10, 5e-10, 5e-10}; // the ends of a short arc of a huge circle stay apart
    EXPECT_EQ(Gk_Partition(2, tiny, 6, true, 1e-9).domain().high(), 5e-10);

    double const open[] = {-2, -1, 0, 1, 2, 3, 4, 5};
    Gk_Partition const unclamped(2, open, 8, false, 1e-9);
    EXPECT_FALSE(unclamped.isClamped());
    // With degree 2 the domain runs from the third knot to the third from the end, here from 0 to
    // 3.
    EXPECT_TRUE(unclamped.domain().isSame({0, 3, 1e-9}, -1.0));
    EXPECT_FALSE(Gk_Partition().domain().isFinite());
}

TEST(SplineDefinitions, FollowAMap) {
    VORNBSplineDef3D const spline({2, {{1, 3}, {2, 1}, {4, 3}}}, somePoles(4), false);
    for (Gk_LinMap const& map : {Gk_LinMap(-1, 0), Gk_LinMap(2, 3), Gk_LinMap(-0.5, 1)}) {
        VORNBSplineDef3D mapped = spline.Copy();
        mapped.apply(map);
        Gk_Domain expected = spline.domain();
        // The new parameter is the one that the map sends to the old, so the domain follows the
        // inverse: [1, 4] under Gk_LinMap(2, 3) becomes [-1, 0.5].
        expected.apply(map.inverse());
        EXPECT_TRUE(mapped.domain().isSame(expected, -1.0));
        for (double const fraction : {0.05, 0.4, 0.9}) {
            double const t = mapped.domain().locate(fraction);
            EXPECT_LT((evaluate(mapped, t) - evaluate(spline, map.apply(t))).Length(), 1e-12);
        }
    }
}

TEST(SplineDefinitions, SurviveForeignCounts) {
    double const poles[] = {0, 0, 0, 1, 1, 1}, knots[] = {0, 0.5, 1};
    int const multiplicities[] = {2, -7, 2147483647};
    VORNBSplineDef3D const line(1, 2, poles, 3, knots, multiplicities, nullptr, false);
    // The knot with multiplicity -7 drops out, and 2147483647 is cut to 4 instead of setting the
    // length of the list.
    EXPECT_EQ(line.knots().knotList(), (std::vector<double>{0, 0, 1, 1, 1, 1}));
    EXPECT_FALSE(VORNBSplineDef3D(3, -1, poles, 3, knots, multiplicities, nullptr, false).isDefined());
    // No poles in u leave none in v either, whatever count was passed for it.
    EXPECT_EQ(
        VORNBSplineNetDef3D(1, 1, 0, 5, poles, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, false, false, false)
            .vSize(),
        0);
}

TEST(TrimmingCurves, FindTheNearestPointWithinTheirDomain) {
    VORNCurve3DHandle const arc = VORNCurve3D::Create(new TestCurve(VORNEllipseDef3D({}, {5, 0, 0}, {0, 1, 0})));
    Gk_Domain const domain(0.2, 3, 1e-9);
    Gk_Jordon const piece(Gk_Arc3(arc, domain));
    // The points lie off the plane, near the center and beyond the ends. For (0, -20, 0) the
    // nearest point of the piece is its end at 3, since the lower half of the ellipse is outside
    // the domain.
    for (VORNPoint3D const& point : {VORNPoint3D(4, 3, 1), VORNPoint3D(0.3, 0.1, 0), VORNPoint3D(-2, 0.2, 0),
                                     VORNPoint3D(9, -4, 0), VORNPoint3D(0, -20, 0)}) {
        double best = 1e9;
        // Samples include both ends exactly. Between them the step is 2.8e-5, and near a minimum
        // the distance grows with the square of the offset, so the sampled best is good enough for
        // 1e-7.
        for (int i = 0; i <= 100000; ++i) best = std::min(best, (arc->eval(domain.locate(i / 1e5)) - point).Length());
        EXPECT_NEAR((piece.nearest(point).pos() - point).Length(), best, 1e-7);
    }
}

} // namespace
