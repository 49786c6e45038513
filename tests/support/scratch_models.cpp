#include "tests/support/scratch_models.h"

#include <gtest/gtest.h>

#include "platform/kernel/runtime/undo.h"

namespace {

class cleaner : public testing::EmptyTestEventListener {
    void OnTestStart(testing::TestInfo const&) override { BULLETIN_BOARD::open(); }
    void OnTestEnd(testing::TestInfo const&) override { BULLETIN_BOARD::close(true, detail::left_overs::deleted); }
};

} // namespace

bool delete_models_after_each_test() {
    testing::UnitTest::GetInstance()->listeners().Append(new cleaner); // the test program owns its listeners
    return true;
}
