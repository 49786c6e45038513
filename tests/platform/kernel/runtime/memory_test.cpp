// Blocks close without memory: whatever can't be had is an error of the work, and the model stays whole.
#include <gtest/gtest.h>

#include <climits>

#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/runtime/blocks.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/scarce_memory.h"

namespace {

TEST(BlocksWithoutMemory, EndInAnErrorWhereverItRunsOut) {
    int failures = 0;
    for (long granted = 0;; ++granted) {
        SCOPED_TRACE(granted);
        auto* const group = new QEBGROUP;
        std::vector<VERTEX*> members(20);
        for (VERTEX*& member : members) group->add_member(member = new VERTEX);

        outcome inner, outer;
        firstFailing = allocations + granted + 1;
        lastFailing = LONG_MAX;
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
        lastFailing = 0;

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

// An importer that ran out of memory deletes what it made.
TEST_F(BlocksWithoutMemory, BodiesGoAllTheSame) {
    long const before = undoable::living();
    for (sample_body const& sample : sample_bodies()) {
        SCOPED_TRACE(sample.name);
        BODY* const body = sample.make();
        firstFailing = allocations + 1;
        lastFailing = LONG_MAX;
        body->lose();
        lastFailing = 0;
        EXPECT_EQ(undoable::living(), before);
    }
}

} // namespace
