#include <gtest/gtest.h>

#include <memory>
#include <thread>
#include <vector>

#include "platform/kernel/geometry/procedural.h"
#include "tests/platform/kernel/geometry/free_form_samples.h"

// A copied body still shares the surfaces under its edges with the original, and each may be used by a thread of its
// own.
TEST(shared_definition, is_completed_once_by_whoever_needs_it_first) {
    spline const base(hill()), offset(new off_spl_sur(base, 0.1));
    std::vector<bs3_surf_def*> nets(4);
    std::vector<std::thread> threads;
    for (bs3_surf_def*& net : nets)
        threads.emplace_back([&net, &base, &offset] {
            spline copy(offset);
            net = copy.sur();
            int count = 0;
            copy.discontinuities_u(count, 1);
            EXPECT_NEAR(base.param(base.eval_position({1.2, 0.7})).u, 1.2, 1e-8);
            copy *= translate_transf({1, 0, 0});
        });
    for (std::thread& thread : threads) thread.join();
    for (bs3_surf_def const* const net : nets) EXPECT_EQ(net, nets[0]);
}
