// Every entity that a test made, or left behind anywhere, is deleted when the test ends. Each test program gets this
// without asking. Until then nothing is different: no block is open, and what is deleted is really gone.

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

extern "C" bool const models_go_after_each_test = [] { // the linker is told to want it
    testing::UnitTest::GetInstance()->listeners().Append(new cleaner); // the test program owns its listeners
    return true;
}();
