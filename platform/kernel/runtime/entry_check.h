#pragma once

#include <atomic>
#include <optional>
#include <vector>

#pragma GCC visibility push(default)

namespace detail {
inline std::atomic<bool> test_plan_active{false};
void run_test_plan(char const* function);
}

inline void TOLMExceptionCheck(char const* function)
{
    if (detail::test_plan_active.load(std::memory_order_relaxed)) detail::run_test_plan(function);
}

std::optional<std::vector<int>> forced_answer(char const* function);

#pragma GCC visibility pop
