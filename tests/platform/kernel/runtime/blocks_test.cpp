#include <gtest/gtest.h>

#include <functional>
#include <stdexcept>

#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/test_plan.h"

namespace {

struct abort_exception : std::runtime_error {
    abort_exception() : std::runtime_error("abort") {}
};

void expect_nothing_open() {
    EXPECT_EQ(trap_depth(), 0);
    EXPECT_EQ(BULLETIN_BOARD::current(), nullptr);
    EXPECT_FALSE(logging_opt_on());
    EXPECT_FALSE(tolm_interrupted());
}

} // namespace

TEST(BlocksTest, EveryWayOutClosesThreeNestedBlocks) {
    struct way_out {
        char const* name;
        std::function<void()> take;
        bool leaves; // as an exception, out of all blocks
    };
    way_out const ways[] = {
        {"normal end", [] {}, false},
        {"kernel error", [] { sys_error(5); }, false},
        {"no memory", [] { throw std::bad_alloc(); }, false},
        {"framework exception", [] { throw abort_exception(); }, true},
        {"interruption", [] { interrupt_kernel(); }, true},
        {"interruption and error", [] { interrupt_kernel(), sys_error(5); }, true},
    };
    for (way_out const& way : ways) {
        SCOPED_TRACE(way.name);
        kernel_test_plan const plan;
        auto const nested = [&] {
            api_block(
                [&] {
                    EXPECT_TRUE(logging_opt_on());
                    error_trap([&] {
                        EXPECT_EQ(trap_depth(), 2);
                        api_block([&] { way.take(); });
                    });
                },
                block_kind::logged);
        };
        if (way.leaves)
            EXPECT_ANY_THROW(nested());
        else
            EXPECT_NO_THROW(nested());
        expect_nothing_open();
    }
}

TEST(BlocksTest, ABlockWhoseWorkSetsAFailureIsFiledAsOne) {
    kernel_test_plan const plan;
    api_block([](api_block_state& block) { block.result = outcome(12); }, block_kind::logged);
    api_block([](api_block_state& block) {
        block.early_exit = true;
        interrupt_kernel();
    });
    auto const problems = problems_list_prop::problems();
    ASSERT_EQ(problems.size(), 1u);
    EXPECT_EQ(problems[0].result.error_number(), 12);
    EXPECT_EQ(problems[0].kind, 2);
}

TEST(BlocksTest, TrapsCleanUpOnEveryWayOut) {
    int cleaned = 0;
    auto const clean = [&] { ++cleaned; };
    EXPECT_THROW(error_trap([] { sys_error(3); }, trap_end::raise_again, clean), tolm_exception);
    EXPECT_THROW(error_trap([] { throw abort_exception(); }, trap_end::drop, clean), abort_exception);
    EXPECT_EQ(
        error_trap([] { sys_error(3); }, trap_end::drop, [&](outcome const& seen) { cleaned += seen.error_number(); })
            .error_number(),
        3);
    EXPECT_EQ(cleaned, 5);

    EXPECT_FALSE(absorb_all([] { throw std::string("dropped"); }));
}

TEST(BlocksTest, ATestPlansTheNthCallOfAFunction) {
    auto const call = [] { return api_call("api_f", [] {}).error_number(); };
    {
        kernel_test_plan plan;
        plan.fail("api_f", 8, 2);
        plan.fail("api_f", 9, 3, failure::raised);
        plan.answer("api_f", {4, 5}, 4);
        EXPECT_EQ(call(), 0);
        EXPECT_EQ(call(), 8);
        EXPECT_THROW(call(), tolm_exception);
        api_call("api_f", [] { EXPECT_EQ(forced_answer("api_f"), (std::vector{4, 5})); });
        api_call("api_f", [] { EXPECT_FALSE(forced_answer("api_f")); });
        EXPECT_EQ(plan.calls("api_f"), 5);

        plan.fail("API", 7);
        EXPECT_EQ(api_block([] { ADD_FAILURE() << "the block must not begin its work"; }).error_number(), 7);
        plan.act(
            "api_f", [] { throw abort_exception(); }, 0);
        EXPECT_THROW(call(), abort_exception);
        EXPECT_THROW(call(), abort_exception);
    }
    EXPECT_EQ(call(), 0);
}
