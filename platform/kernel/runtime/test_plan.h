#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/kernel/runtime/entry_check.h"

#pragma GCC visibility push(default)

enum class failure { returned, raised };

class kernel_test_plan {                           // one at a time
public:
    kernel_test_plan();
    ~kernel_test_plan();
    kernel_test_plan(kernel_test_plan const&) = delete;
    kernel_test_plan& operator=(kernel_test_plan const&) = delete;

    void fail(char const* function, int error_number = 1, int nth = 1, failure how = failure::returned);
    void interrupt(char const* function, int nth = 1);
    void act(char const* function, std::function<void()> action, int nth = 1);
    void answer(char const* function, std::vector<int> numbers, int nth = 1);
    int  calls(char const* function) const;        // since the plan began

    void hide_option(char const* name);            // find_option answers null

    std::string const& printed() const;            // what tolm_printf wrote since the plan began

private:
    struct state;
    friend void detail::run_test_plan(char const* function);
    std::unique_ptr<state> m_state;
};

#pragma GCC visibility pop
