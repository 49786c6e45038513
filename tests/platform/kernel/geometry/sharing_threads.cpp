/*
 * Lets four threads work at once on copies that share one definition, and checks that all of them
 * get the same pointer for the part that is computed on demand. The results are read only after
 * the joins, which make the writes of the threads visible.
 */
#include <gtest/gtest.h>

#include <memory>
#include <thread>
#include <vector>

#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/geometry/procedural.h"
#include "tests/platform/kernel/geometry/free_form_samples.h"

// A copied body still shares the surfaces under its edges with the original, and each may be used by a thread of its
// own.
TEST(shared_definition, is_completed_once_by_whoever_needs_it_first) {
    spline const base(hill()), offset(new off_spl_sur(base, 0.1));
    // Sized before the threads start, because each writes through a reference to its element.
    std::vector<bs3_surf_def*> nets(4);
    std::vector<std::thread> threads;
    for (bs3_surf_def*& net : nets)
        threads.emplace_back([&net, &base, &offset] {
            spline copy(offset);
            net = copy.sur();
            int count = 0;
            copy.discontinuities_u(count, 1);
            EXPECT_NEAR(base.param(base.eval_position({1.2, 0.7})).u, 1.2, 1e-8);
            // Moving the copy must not disturb the definition that the other threads still read.
            copy *= translate_transf({1, 0, 0});
        });
    for (std::thread& thread : threads) thread.join();
    for (bs3_surf_def const* const net : nets) EXPECT_EQ(net, nets[0]);
}

TEST(shared_definition, is_fitted_one_parameter_curve) {
    spline const base(hill());
    std::vector<QEBposition> points;
    std::vector<double> at;
    for (int i = 0; i <= 20; ++i) {
        at.push_back(0.1 * i);
        // The points follow v = u / 2 on the surface, from u = 0 to 2.
        points.push_back(base.eval_position({at.back(), 0.5 * at.back()}));
    }
    intcurve const edge(bs3_curve_interp_knots(21, points.data(), at.data(), NULL_REF, NULL_REF), 1e-4, base);
    std::vector<bs2_curve_def*> traces(4);
    std::vector<std::thread> threads;
    for (bs2_curve_def*& trace : traces)
        threads.emplace_back([&trace, &edge] {
            intcurve copy(edge);
            trace = pcurve(copy, 1).cur();
            copy *= translate_transf({1, 0, 0});
        });
    for (std::thread& thread : threads) thread.join();
    // Without this check four null pointers would pass as equal.
    EXPECT_TRUE(traces[0]);
    for (bs2_curve_def const* const trace : traces) EXPECT_EQ(trace, traces[0]);
}
