/*
 * Tests the wrappers that show kernel curves, surfaces and pcurves as reference-counted platform
 * geometry. A wrapper is built from a kernel tag and a span, put into a handle and then looked at
 * from outside: through its clones, through a recorder passed to traverse, or through the count of
 * error reports. Two tests set options first, because what a surface answers depends on them. The
 * last one puts null in place of the tag.
 */
#include <gtest/gtest.h>

#include "model/ko_curve.h"
#include "model/ko_curvetag.h"
#include "model/ko_pcurve.h"
#include "model/ko_pcurvetag.h"
#include "model/ko_surface.h"
#include "model/ko_surfacetag.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "tests/support/default_options.h"
#include "tests/support/near_points.h"
#include "tests/support/sample_bodies.h"

namespace {

SURFACE* surfaceOf(BODY* body) { return first_face(body)->geometry(); }
Gk_Span span() { return {{0.5, 1, 1e-9}, {0.5, 1, 1e-9}}; }

TEST(GeometryWrappersTest, AWrapperKeepsItsCurveAndACloneHasItsOwn) {
    auto* const line = make_curve(straight({0, 0, 0}, {1, 0, 0}));
    VORNBaseCurve3DHandle wrapper = new Ko_BaseCurve(Ko_CurveTag::of(line), {0, 1, 1e-9});
    VORNBaseCurve3DHandle const clone = wrapper->clone();
    EXPECT_NE(clone->GetPersistentIdentifier(), wrapper->GetPersistentIdentifier());
    EXPECT_TRUE(clone->getDomain().isSame(wrapper->getDomain(), 0.0));
    // The temporary handle dies at the end of this statement. The curve must outlive it, because
    // the first wrapper still refers to the same line.
    VORNBaseCurve3DHandle(new Ko_BaseCurve(Ko_CurveTag::of(line), {0, 1, 1e-9})); // comes and goes
    EXPECT_FALSE(line->dead());

    // Turning the line changes its point at 1.0 from {1, 0, 0} to {-1, 0, 0}. The clone still
    // answers {1, 0, 0} below, so it can't share the line.
    Ko_CurveTag::of(line)->negate();
    wrapper = {};
    EXPECT_TRUE(line->dead());
    expectNear(clone->eval(1.0, nullptr), {1, 0, 0});
}

TEST(GeometryWrappersTest, WhatASurfaceStandsOnIsMadeOnce) {
    for (auto* const make : {make_spun, make_swept, make_offset}) {
        Gk_BaseSurface3Handle const wrapper = new Ko_BaseSurface(Ko_SurfaceTag::of(surfaceOf(make())), span());
        // Sends the surface to a recorder and returns the curve or surface its definition is built
        // on, or null if it is none of the three kinds.
        auto const base = [](Gk_BaseSurface3 const& surface) -> VORNReferenceCount* {
            Gk_SurfaceRecorder3 recorder;
            surface.traverse(&recorder);
            if (auto const* const spun = std::get_if<Gk_SpunSurface3Def>(&recorder.definition))
                return spun->RevolvedCurve();
            if (auto const* const swept = std::get_if<Gk_SweptSurface3Def>(&recorder.definition))
                return swept->SweptCurve();
            auto const* const offset = std::get_if<Gk_OffsetSurface3Def>(&recorder.definition);
            return offset ? offset->ReferenceSurface() : nullptr;
        };
        // Cloned before the wrapper is first asked for its base, while the other clone comes
        // after. Neither may share that base.
        Gk_BaseSurface3Handle const untouched = wrapper->clone();
        VORNReferenceCount* const first = base(*wrapper);
        ASSERT_TRUE(first);
        EXPECT_EQ(base(*wrapper), first);
        EXPECT_NE(base(*wrapper->clone()), first);
        EXPECT_NE(base(*untouched), first);
    }
}

using SurfaceOptionsTest = DefaultOptionsTest;

TEST_F(SurfaceOptionsTest, ASurfaceWithoutADefinitionSpeaksForItselfOverItsSpan) {
    Ko_OptionDoc::ExportSplineOnly->SetValue(true);
    Gk_BaseSurface3Handle const wrapper = new Ko_BaseSurface(Ko_SurfaceTag::of(surfaceOf(make_offset())), span());
    Gk_SurfaceRecorder3 recorder;
    recorder.map = {1, 2, 0, 1, 1, 3}; // u doubled, v moved
    wrapper->traverse(&recorder);
    ASSERT_TRUE(std::holds_alternative<Gk_BaseSurface3 const*>(recorder.definition));
    EXPECT_EQ(std::get<Gk_BaseSurface3 const*>(recorder.definition), wrapper);
    // The map works on the span of 0.5 to 1: u becomes 2 * 0.5 to 2 * 1, v becomes 0.5 + 3 to 1 +
    // 3.
    EXPECT_TRUE(recorder.span.u().isSame({1, 2, 1e-9}, 1e-9));
    EXPECT_TRUE(recorder.span.v().isSame({3.5, 4, 1e-9}, 1e-9));
}

TEST_F(SurfaceOptionsTest, ByItsOwnLimitsASurfaceIsItsWholeNet) {
    Gk_BaseSurface3Handle const wrapper = new Ko_BaseSurface(Ko_SurfaceTag::of(surfaceOf(make_patch())), span());
    Gk_SurfApproxInfoHandle made;
    Ko_OptionDoc::UseSurfaceLimits->SetValue(true);
    // The wrapper was given 0.5 to 1, yet the knots run from 0 to 1 and no approximation record is
    // made. Check this before the second call, which fills the same handle.
    EXPECT_TRUE(wrapper->bspline(nullptr, &made).uKnots().domain().isSame({0, 1, 1e-9}, 1e-9));
    EXPECT_FALSE(made.IsValid());
    Ko_OptionDoc::UseSurfaceLimits->SetValue(false);
    EXPECT_TRUE(wrapper->bspline(nullptr, &made).isDefined());
    EXPECT_TRUE(made.IsValid());
}

TEST(GeometryWrappersTest, NobodyMovesKernelGeometryThroughAWrapper) {
    auto* const line = make_curve(straight({0, 0, 0}, {1, 0, 0}));
    // Earlier reports would spoil the count, which allows one for each of the three apply calls.
    Gk_ErrMgr::ClearReports();
    VORNBaseCurve3DHandle(new Ko_BaseCurve(Ko_CurveTag::of(line), {0, 1, 1e-9}))->apply(VORNMorph3D(2.0));
    VORNBaseCurve2DHandle(new Ko_BasePCurve(Ko_PCurveTag::of(new PCURVE), {}))->apply(VORNMorph2D(2.0));
    Gk_BaseSurface3Handle(new Ko_BaseSurface(Ko_SurfaceTag::of(make_surface(plane())), {}))->apply(VORNMorph3D(2.0));
    EXPECT_EQ(Gk_ErrMgr::GetReportCount(), 3);
}

TEST(GeometryWrappersTest, OverNothingTheyAreSilent) {
    VORNCurveRecorder3D inSpace;
    VORNCurveRecorder2D inPlane;
    VORNBaseCurve3DHandle const curve = new Ko_BaseCurve(nullptr, {});
    VORNBaseCurve2DHandle const pcurve = new Ko_BasePCurve(nullptr, {});
    curve->traverse(&inSpace);
    pcurve->traverse(&inPlane);
    EXPECT_EQ(inSpace.calls + inPlane.calls, 0);
    EXPECT_EQ(curve->GetPersistentIdentifier(), nullptr);
    EXPECT_EQ(pcurve->GetPersistentIdentifier(), nullptr);
    // The interval has length 1, so the zero comes from the missing curve.
    EXPECT_EQ(curve->length({0, 1, 1e-9}), 0.0);
}

} // namespace
