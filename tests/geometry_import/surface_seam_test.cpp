/*
 * Builds an exact tube whose seam lies at parameter 0 and asks openedAt for the same tube with its
 * seam elsewhere. The points and normals of the result are compared with those of the tube it came
 * from, round in u and in v, as it is and reversed. Null means that the seam may stay where it is.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "geometry_import/surface_seam.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/geometry/spline.h"

namespace {

// An exact tube of radius 2 and height 3, round z. It may go round in v, and may be called periodic.
spline tube(bool roundInU, int form) {
    std::vector<QEBposition> poles;
    std::vector<double> weights;
    double const x[] = {2, 2, 0, -2, -2, -2, 0, 2, 2}, y[] = {0, 2, 2, 2, 0, -2, -2, -2, 0};
    for (int k = 0; k < 18; ++k) {
        // v runs fastest in the list of poles. Odd poles are the corners of the square round the
        // circle, and their weight, the cosine of 45 degrees, is what makes the quarters exact
        // arcs.
        int const i = roundInU ? k / 2 : k % 9, j = roundInU ? k % 2 : k / 9;
        poles.emplace_back(x[i], y[i], 3.0 * j);
        weights.push_back(i % 2 ? std::sqrt(0.5) : 1.0);
    }
    double const round[] = {0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4}, up[] = {0, 0, 1, 1};
    int none = 0;
    if (roundInU)
        return spline(bs3_surface_from_ctrlpts(2, 1, form, none, 9, 1, 1, 0, none, 2, poles.data(), weights.data(), 0,
                                               12, round, 4, up, 0));
    return spline(bs3_surface_from_ctrlpts(1, 1, 0, none, 2, 2, 1, form, none, 9, poles.data(), weights.data(), 0, 4,
                                           up, 12, round, 0));
}

TEST(SurfaceSeamTest, AClosedSurfaceBeginsWhereItsFaceDoes) {
    int const closed = bs_closed;
    for (bool const roundInU : {true, false})
        for (bool const reversed : {false, true}) {
            SCOPED_TRACE(std::string(roundInU ? "round in u" : "round in v") + (reversed ? ", reversed" : ""));
            spline shape = tube(roundInU, closed);
            if (reversed) shape.negate();
            auto const at = [&](double way, double up) { return roundInU ? QEBpar_pos(way, up) : QEBpar_pos(up, way); };
            std::unique_ptr<spline> const opened = openedAt(shape, at(1.3, 0.5));
            ASSERT_TRUE(opened);
            QEBinterval const range = roundInU ? opened->param_range_u() : opened->param_range_v();
            EXPECT_NEAR(range.low(), 1.3, 1e-9);
            EXPECT_NEAR(range.high(), 5.3, 1e-9);
            for (double const way : {1.5, 2.7, 3.9, 4.4, 5.2}) {
                // Once round is 4, so a seam at 1.3 gives the range 1.3 to 5.3, and 4.4 there is
                // 0.4 on the old tube.
                QEBpar_pos const there = at(way, 0.4), before = at(way > 4 ? way - 4 : way, 0.4);
                EXPECT_LT(opened->eval_position(there).distance_to_point(shape.eval_position(before)), 1e-9) << way;
                EXPECT_GT(dot(opened->unit_normal(there), shape.unit_normal(before)), 0.999) << way;
            }
            // A face that begins within 1e-7 of the seam, on either side, gets no new surface.
            for (double const end : {1e-7, 4 - 1e-7}) EXPECT_FALSE(openedAt(shape, at(end, 0.5))) << "it begins there";
        }
}

TEST(SurfaceSeamTest, OneThatGoesOnNeedsNoOtherSeam) {
    int const periodic = bs_periodic;
    EXPECT_FALSE(openedAt(tube(true, periodic), {1.3, 0.5}));
    EXPECT_FALSE(openedAt(tube(false, periodic), {0.5, 1.3}));
}

} // namespace
