#pragma once

#include <atomic>
#include <optional>
#include <vector>

#pragma GCC visibility push(default)

namespace detail {
inline std::atomic<bool> test_plan_active{false};
void run_test_plan(char const* function);
}

// The first statement of a kernel function, with the function's own name. It is where a kernel_test_plan counts the call,
// makes it fail or acts; without a plan it costs one load. (api_ functions have it from api_call.)
inline void TOLMExceptionCheck(char const* function)
{
    if (detail::test_plan_active.load(std::memory_order_relaxed)) detail::run_test_plan(function);
}

// Asked by checkers and queries after the entry check: what a test wants this call to answer. None: find out yourself.
std::optional<std::vector<int>> forced_answer(char const* function);

#pragma GCC visibility pop
