/*
 * Runs each way of giving up inside ko_contain: those marked endsAll must come out as
 * VORNStopException, the others must be swallowed.
 */
#include "foundation/kernel_check.h"

#include <gtest/gtest.h>

#include "tests/support/giving_up.h"

TEST(KernelCheckTest, WhatIsContainedLetsOnlyCancellationAndLackOfMemoryPass) {
    for (GivingUp const& way : waysToGiveUp) {
        SCOPED_TRACE(way.name);
        auto const item = [&] { ko_contain([&] { way.act(); }); };
        if (way.endsAll)
            EXPECT_THROW(item(), VORNStopException);
        else
            EXPECT_NO_THROW(item());
    }
}
