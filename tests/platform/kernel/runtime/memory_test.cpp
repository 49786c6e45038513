// Blocks close without memory: whatever can't be had is an error of the work, and the model stays whole.
#include <gtest/gtest.h>

#include <cstdlib>
#include <new>

#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/runtime/blocks.h"
#include "tests/support/scratch_models.h"

#pragma GCC diagnostic ignored "-Wmismatched-new-delete" // all of them come from malloc

static thread_local long allocations_left = -1; // negative: without end

void* operator new(std::size_t size) {
    if (allocations_left == 0) throw std::bad_alloc();
    if (allocations_left > 0) --allocations_left;
    if (void* const memory = std::malloc(size ? size : 1)) return memory;
    throw std::bad_alloc();
}
void* operator new[](std::size_t size) { return operator new(size); }
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete[](void* memory) noexcept { operator delete(memory); }
void operator delete(void* memory, std::size_t) noexcept { operator delete(memory); }
void operator delete[](void* memory, std::size_t) noexcept { operator delete(memory); }

namespace {

class BlocksWithoutMemory : public testing::Test {
    inline static bool const deleted = delete_models_after_each_test();
};

TEST_F(BlocksWithoutMemory, EndInAnErrorWhereverItRunsOut) {
    int failures = 0;
    for (long allocations = 0;; ++allocations) {
        SCOPED_TRACE(allocations);
        auto* const group = new QEBGROUP;
        std::vector<VERTEX*> members(20);
        for (VERTEX*& member : members) group->add_member(member = new VERTEX);

        outcome inner, outer;
        allocations_left = allocations;
        try {
            outer = api_block([&] {
                inner = api_block([&] {
                    for (VERTEX* const member : members) {
                        member->add_edge(new EDGE);
                        new ATTRIB_GEN_INTEGER(member, "number", 1);
                    }
                    members.back()->lose();
                });
                check_outcome(inner);
            });
        } catch (std::bad_alloc const&) { // the block could not even open
            outer = outcome(1);
        }
        allocations_left = -1;

        ASSERT_EQ(BULLETIN_BOARD::current(), nullptr);
        bool const succeeded = outer.ok();
        EXPECT_EQ(group->members().iteration_count(), succeeded ? 19 : 20);
        EXPECT_EQ(members.back()->dead(), succeeded);
        for (std::size_t i = 0; i + 1 < members.size(); ++i) {
            EXPECT_EQ(members[i]->edge() != nullptr, succeeded);
            EXPECT_EQ(find_named_attribute(members[i], "number") != nullptr, succeeded);
        }
        if (succeeded) break;
        ++failures;
        ASSERT_FALSE(HasFailure());
    }
    EXPECT_GT(failures, 50);
}

} // namespace
