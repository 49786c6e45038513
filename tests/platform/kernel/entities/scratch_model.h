#pragma once

#include <gtest/gtest.h>

#include "platform/kernel/runtime/blocks.h"

// A test that makes entities: they all go when it ends.
class scratch_model : public testing::Test {
    outcome const       m_failed{1};
    detail::block_frame m_block{m_failed, block_kind::plain, detail::left_overs::deleted};
};

// Work whose block fails when all of it is done.
template <class Work>
void in_failed_block(Work work)
{
    api_block([&](api_block_state& block) {
        work();
        block.result = outcome(1);
    });
}
