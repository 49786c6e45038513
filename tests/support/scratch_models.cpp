#include "tests/support/scratch_models.h"

#include <optional>

#include <gtest/gtest.h>

#include "platform/kernel/runtime/undo.h"

namespace {

class cleaner : public testing::EmptyTestEventListener {
    void OnTestStart(testing::TestInfo const&) override { m_scratch.emplace(); }
    void OnTestEnd(testing::TestInfo const&) override { m_scratch.reset(); }

    std::optional<detail::scratch_scope> m_scratch;
};

} // namespace

bool delete_models_after_each_test() {
    static bool const listening = [] {
        testing::UnitTest::GetInstance()->listeners().Append(new cleaner); // the test program owns its listeners
        return true;
    }();
    return listening;
}
