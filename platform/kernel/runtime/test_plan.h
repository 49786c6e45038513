#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/kernel/runtime/entry_check.h"

#pragma GCC visibility push(default)

// What a test makes kernel functions do, and what it sees of them. Functions are named as in their entry check; "API" is
// the start of every api_block.
//
//     kernel_test_plan plan;
//     plan.fail("api_clean_body", 1, 2);              // the second call from now on, with error 1
//     ...
//     EXPECT_EQ(plan.calls("api_clean_body"), 2);
//
// `nth` counts from the planning, 0 is every call. Plans for one function hold side by side, on all threads. At its end a
// plan puts back what it or the test may have changed: resolutions, options, file information, logging, thread count,
// interruption and problems. There may be one plan at a time.
enum class failure {
    returned,                                      // an api_ function answers with a failure
    raised                                         // the error leaves it, as one from deep inside would
};

class kernel_test_plan {
public:
    kernel_test_plan();
    ~kernel_test_plan();
    kernel_test_plan(kernel_test_plan const&) = delete;
    kernel_test_plan& operator=(kernel_test_plan const&) = delete;

    void fail(char const* function, int error_number = 1, int nth = 1, failure how = failure::returned);
    void interrupt(char const* function, int nth = 1);                             // and the call goes on
    void act(char const* function, std::function<void()> action, int nth = 1);     // first; it may throw anything
    void answer(char const* function, std::vector<int> numbers, int nth = 1);      // forced_answer() of that call
    int  calls(char const* function) const;        // since the plan began

    void hide_option(char const* name);            // find_option answers null

    std::string const& printed() const;            // what tolm_printf wrote since the plan began

private:
    struct state;
    friend void detail::run_test_plan(char const* function);
    std::unique_ptr<state> m_state;
};

#pragma GCC visibility pop
