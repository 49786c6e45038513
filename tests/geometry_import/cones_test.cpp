#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "geometry_import/surfaces/ko_surfapproxutil.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"

namespace {

// The cone opens as its line does, whichever side of the apex and of the axis' own point the line was given from.
TEST(ConesTest, ConesOpenAsTheirLinesDo) {
    straight const axis({0, 0, 0}, {0, 0, 1});
    double const h = std::sqrt(0.5), none[3] = {};
    struct {
        QEBposition root;
        QEBunit_vector along;
        double sine, cosine;
    } const cases[] = {
        {{1, 0, 0}, {1, 0, 1}, h, h},       {{1, 0, 0}, {-1, 0, -1}, -h, -h},
        {{1, 0, 9}, {1, 0, 1}, h, h},       {{1, 0, -9}, {1, 0, 1}, h, h},
        {{-1, 0, 9}, {1, 0, 1}, -h, h},     {{1, 0, 0}, {0, 0, 1}, 0, 1},
        {{1, 0, 0}, {0, 0, -1}, 0, -1},     {{0, 0, 0}, {1, 0, 1}, h, h},
        {{1, 0, 0}, {1e-6, 0, 1}, 1e-6, 1}, // a slight taper
        {{0, 0, 9}, {1, 0, -1}, h, -h},     // down from the apex
    };
    for (auto const& row : cases) {
        straight const line(row.root, row.along);
        std::unique_ptr<surface> const made(Ko_SurfApproxUtil::makeCone(&axis, &line, Ko_Pt3(row.root), none));
        ASSERT_TRUE(is_cone(made.get()));
        auto const& shape = static_cast<cone const&>(*made);
        EXPECT_NEAR(shape.sine, row.sine, 1e-12);
        EXPECT_NEAR(shape.cosine, row.cosine, 1e-12);
        double const far = row.cosine == 1 ? 1000 : 0.5;
        EXPECT_TRUE(made->test_point_tol(line.eval_position(far), 1e-9));
    }
    straight const upToApex({0, 0, -9}, {-1, 0, -1}); // it would go on widening below
    std::unique_ptr<surface> const above(Ko_SurfApproxUtil::makeCone(&axis, &upToApex, Ko_Pt3(upToApex.root), none));
    EXPECT_NEAR(static_cast<cone const&>(*above).sine, -h, 1e-12);
    straight const itself({0, 0, 5}, {0, 0, 1});
    EXPECT_FALSE(Ko_SurfApproxUtil::makeCone(&axis, &itself, Ko_Pt3(itself.root), none));
}

// Sources tell normals to a few digits, and of any length.
TEST(ConesTest, SurfacesLookTheirSourcesWay) {
    for (double const way : {1.0, -1.0}) {
        sphere ball({0, 0, 0}, 2.0);
        double const told[] = {way * 0.71, 0.0, way * 0.7};
        calculateSurfaceOrientation(&ball, VORNPoint3D(1.41, 0, 1.41), told);
        EXPECT_EQ(ball.unit_normal(QEBposition(2, 0, 0)).x, way);
    }
}

} // namespace
