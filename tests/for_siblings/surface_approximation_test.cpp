/*
 * Rebuilds a spline surface from samples of itself and checks the result, the ownership and the
 * refusals. A wavy sheet serves as the sound source and a folded strip as the faulty one.
 * replaceSurface changes both the surface and its definition on success and neither on failure, so
 * the tests follow who owns the surface at each step. A kernel test plan counts the calls and
 * makes them fail.
 */
#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "geometry_import/surfaces/ko_surfapproxutil.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/runtime/test_plan.h"

namespace {

using Surface = std::unique_ptr<surface>;

// A wavy sheet of unequal sides, so that u and v can't be taken for each other.
Surface wavySheet() {
    // x equals u and y equals v at the samples, and v starts at 10, so swapped parameters would
    // fall outside the sheet.
    std::vector<QEBposition> points;
    std::vector<double> const u{0, 1, 2, 4}, v{10, 11, 12, 13, 15};
    for (double const x : u)
        for (double const y : v) points.emplace_back(x, y, 0.1 * x * x - 0.05 * (y - 12) * (y - 12));
    return std::make_unique<spline>(
        bs3_surface_interp_knots(4, 5, points.data(), u.data(), v.data(), nullptr, nullptr, nullptr));
}
bs3_surf_def* shapeOf(Surface const& of) { return static_cast<spline&>(*of).sur(); }

TEST(SurfaceApproximationTest, ANewSurfaceRunsThroughTheSamplesAtTheirParameters) {
    for (auto* const attempt : {&Ko_SurfApproxUtil::makeUsingUisoparams, &Ko_SurfApproxUtil::makeUsingVisoparams}) {
        Surface const source = wavySheet();
        // Goes in as the source's definition and comes back as that of the new surface.
        bs3_surf_def* def = shapeOf(source);
        surface* made = nullptr;
        ASSERT_TRUE(attempt(made, def, 4));
        Surface const owner(made);
        EXPECT_EQ(def, shapeOf(owner));
        EXPECT_EQ(bs3_surface_ncu(def), 5);
        EXPECT_EQ(bs3_surface_ncv(def), 5);
        for (int i = 0; i <= 4; ++i)
            for (int j = 0; j <= 4; ++j) {
                // Four steps over u from 0 to 4 and v from 10 to 15 are 1 and 1.25 wide: j = 3
                // gives v = 13.75, which isn't a knot of the source.
                QEBpar_pos const at(i, 10 + j * 1.25);
                EXPECT_LE(made->eval_position(at).distance_to_point(source->eval_position(at)), 1e-9) << i << j;
            }
    }
}

TEST(SurfaceApproximationTest, OneWayIsEnoughAndTheOldSurfaceGoes) {
    // Released because a success puts a new surface in its place; the owner below takes that one.
    // It is built before the plan starts, so its own interpolation isn't counted.
    surface* shape = wavySheet().release();
    bs3_surf_def* def = static_cast<spline*>(shape)->sur();
    kernel_test_plan const plan;
    VORNEventRecorder const heard;
    ASSERT_TRUE(Ko_SurfApproxUtil::replaceSurface(def, shape, 8));
    Surface const owner(shape);
    EXPECT_EQ(plan.calls("bs3_surface_interp_knots"), 1);
    EXPECT_EQ(plan.calls("d3_sf_check"), 2);
    EXPECT_EQ(heard.GetLines().size(), 4u); // start and end of each check
}

TEST(SurfaceApproximationTest, AFailureLeavesEverythingAsItWas) {
    Surface const source = wavySheet();
    surface* shape = source.get();
    bs3_surf_def *const before = shapeOf(source), *def = before;
    // Zero steps give no samples to build from.
    EXPECT_FALSE(Ko_SurfApproxUtil::replaceSurface(def, shape, 0));
    {
        kernel_test_plan plan;
        plan.fail("bs3_surface_interp_knots", 1, 0, failure::raised);
        EXPECT_FALSE(Ko_SurfApproxUtil::replaceSurface(def, shape, 4));
        // When the first direction fails, the other is tried before giving up.
        EXPECT_EQ(plan.calls("bs3_surface_interp_knots"), 2);
    }
    EXPECT_EQ(shape, source.get());
    EXPECT_EQ(def, before);
    bs3_surf_def* none = nullptr;
    EXPECT_FALSE(Ko_SurfApproxUtil::replaceSurface(none, shape, 4));
}

// A sheet that folds back through itself.
TEST(SurfaceApproximationTest, FaultySurfacesAreRefused) {
    std::vector<QEBposition> points;
    std::vector<double> const u{0, 1, 2, 3, 4, 5, 6}, v{0, 1};
    // The profile runs along z = 0 from x = 0 to 4, loops round and comes down from 2, 2 to 4, -1.
    // Taken as straight lines, it crosses its own start near x = 3.3.
    double const x[] = {0, 4, 6, 4, 2, 4, 8}, z[] = {0, 0, 2, 4, 2, -1, -4};
    for (int i = 0; i < 7; ++i)
        for (double const y : v) points.emplace_back(x[i], y, z[i]);
    Surface const loop = std::make_unique<spline>(
        bs3_surface_interp_knots(7, 2, points.data(), u.data(), v.data(), nullptr, nullptr, nullptr));
    EXPECT_TRUE(Ko_SurfApproxUtil::srfSelfIntersects(loop.get()));
    // Crossing itself and being irregular are separate findings.
    EXPECT_FALSE(Ko_SurfApproxUtil::isSurfIrregular(loop.get()));
    // No surface is handed over here, so after the refusal it must still be null.
    surface* shape = nullptr;
    bs3_surf_def* def = shapeOf(loop);
    EXPECT_FALSE(Ko_SurfApproxUtil::replaceSurface(def, shape, 12));
    EXPECT_EQ(shape, nullptr);

    Surface const sound = wavySheet();
    EXPECT_FALSE(Ko_SurfApproxUtil::srfSelfIntersects(sound.get()));
    EXPECT_FALSE(Ko_SurfApproxUtil::srfSelfIntersects(nullptr));
}

} // namespace
