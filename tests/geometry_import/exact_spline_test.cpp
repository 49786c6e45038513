/*
 * Converts spline surfaces of several kinds into exact ones and compares position, sense, poles
 * and closure before and after. The face handed along with the surface affects how close the fit
 * is: both the extent it covers and the length of its edges count. The last test scripts the
 * kernel's fitting routine through a test plan, to see that the surface held before survives a
 * failure.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "geometry_import/surfaces/exact_spline.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/test_plan.h"
#include "tests/support/sample_bodies.h"

namespace {

surface const& surfaceOf(FACE const* face) { return *face->geometry()->equation(); }

TEST(ExactSplineTest, ASplineOfAnyKindBecomesAnExactOneOfTheSameSense) {
    for (auto const make : {make_swept, make_spun, make_offset, make_patch, make_ring})
        for (bool const reversed : {false, true}) {
            FACE* const face = first_face(make());
            spline in = static_cast<spline const&>(surfaceOf(face));
            // Turned surfaces go through as well, since the result must carry the same reversed
            // flag and still match point for point at equal parameters.
            if (reversed) in.negate();
            spline out = in;
            ko_conv_inexact_surf_to_exact_surf(in, out, face);
            EXPECT_EQ(out.def().type(), exact_spl_sur::id());
            EXPECT_EQ(out.reversed(), in.reversed());
            QEBpar_box const range = in.param_range();
            for (double const u : {0.0, 0.3, 1.0})
                for (double const v : {0.0, 0.6, 1.0}) {
                    // The fractions 0 and 1 reach the borders of the range, where a fit could
                    // drift from its original unnoticed by inner samples.
                    QEBpar_pos const uv(range.u_range().interpolate(u), range.v_range().interpolate(v));
                    EXPECT_LE(in.eval_position(uv).distance_to_point(out.eval_position(uv)), QEBresfit);
                }
        }
}

// A ball, as small in metres as a millimetre.
TEST(ExactSplineTest, PolesSeamsAndSmallSizesStay) {
    double const pi = std::numbers::pi, radius = 1e-3;
    // Over -pi/2 to pi/2 this circle runs from (0, 0, -radius) through (radius, 0, 0) to (0, 0,
    // radius). Both ends lie on the axis, so spinning it gives a ball with a pole at either end of
    // u.
    ellipse const half({0, 0, 0}, QEBunit_vector(0, -1, 0), {radius, 0, 0}, 1.0);
    spline const in(
        new rot_spl_sur(half, {0, 0, 0}, QEBunit_vector(0, 0, 1), QEBinterval(-pi / 2, pi / 2), QEBinterval(-pi, pi)));
    spline out = in;
    ko_conv_inexact_surf_to_exact_surf(in, out, nullptr);
    ASSERT_EQ(out.def().type(), exact_spl_sur::id());
    EXPECT_EQ(out.sur()->get_sur()->pole_u, 3); // at both ends
    EXPECT_EQ(out.closed_v(), in.closed_v());
    for (double const v : {-2.0, 0.1, 1.7})
        EXPECT_NEAR(out.eval_position(QEBpar_pos(0.3, v)).distance_to_point({0, 0, 0}), radius, 2e-6);

    // What a face covers of its surface may be small, too.
    FACE* const face = first_face(make_spun());
    // A pipe of radius 5 and length 1800. Fitted for its whole length it gets a coarse tolerance;
    // the small face must bring that below half.
    spline const large = spline(new rot_spl_sur(straight({5, 0, 0}, QEBunit_vector(0, 0, 1)), {0, 0, 0},
                                                QEBunit_vector(0, 0, 1), QEBinterval(-900.0, 900.0)));
    EXPECT_LT(ko_fit_for(large, face), 0.5 * ko_fit_for(large, nullptr));
}

TEST(ExactSplineTest, ATinyEdgeAsksForACloserFit) {
    FACE* const face = first_face(make_spun());
    auto const& in = static_cast<spline const&>(surfaceOf(face));
    // Gives the pole count of the converted surface when the ends of the face's first edge lie
    // this far apart. Each call sets the end vertex anew from the start vertex, so moves don't add
    // up.
    auto const polesWhen = [&](double edgeLength) {
        EDGE* const edge = face->loop()->start()->edge();
        edge->end()->geometry()->set_coords(edge->start()->geometry()->coords() + QEBvector(edgeLength, 0, 0));
        spline out;
        ko_conv_inexact_surf_to_exact_surf(in, out, face);
        return bs3_surface_ncu(out.sur()) * bs3_surface_ncv(out.sur());
    };
    // The two lengths lie on either side of half QEBresfit; the shorter one must cost more poles.
    EXPECT_LT(polesWhen(0.51 * QEBresfit), polesWhen(0.49 * QEBresfit));
}

TEST(ExactSplineTest, AFailingFitLeavesTheOldSurface) {
    spline const& in = static_cast<spline const&>(surfaceOf(first_face(make_swept())));
    for (bool const raises : {true, false}) {
        // Starts out turned against the input, so the flag checked below shows that the result was
        // left alone and not overwritten with a copy of the input.
        spline out = -in;
        kernel_test_plan plan;
        if (raises)
            plan.fail("bs3_surface_proc", 1, 1, failure::raised);
        else
            plan.answer("bs3_surface_proc", {});
        ko_conv_inexact_surf_to_exact_surf(in, out, nullptr);
        EXPECT_NE(out.def().type(), exact_spl_sur::id());
        EXPECT_TRUE(out.reversed());
    }
}

} // namespace
