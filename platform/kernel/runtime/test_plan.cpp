/*
 * Keeps a call count and a list of planned steps under each function name, and runs the steps that
 * are due when run_test_plan is called with that name. Failures, interruptions, actions and
 * answers are all stored as such steps. Two kinds of step leave something behind for the calling
 * thread: numbers that forced_answer takes, and a flag that pass_on_planned_error takes. The state
 * reads the process's settings as it is built, and the plan's destructor writes them back.
 */
#include "platform/kernel/runtime/test_plan.h"

#include <array>
#include <map>
#include <mutex>
#include <utility>

#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/file_info.h"
#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/runtime/printing.h"
#include "platform/kernel/runtime/threads.h"

namespace {

struct planned_step {
    int at; // this call, counted since the plan began; 0: every one
    std::function<void()> step;
};

struct function_plan {
    int calls = 0;
    std::vector<planned_step> steps;
};

thread_local std::map<std::string, std::vector<int>> answers; // planned for the call that this thread is in
thread_local bool error_shall_be_raised = false;

} // namespace

struct kernel_test_plan::state {
    std::mutex mutex;
    std::map<std::string, function_plan> functions;
    std::string printed;

    // What the destructor puts back.
    std::array<double, 4> resolutions{QEBresabs, QEBresfit, QEBresnor, QEBresmch};
    std::vector<option_header> options = detail::all_options();
    FileInfo* file_info = save_info;
    // The record is kept beside the pointer because a test may write into it as well as replace
    // it.
    FileInfo file_record = save_info ? *save_info : FileInfo();
    bool logging = logging_opt_on();
    int threads = thread_count();
    bool interrupted = tolm_interrupted();

    static inline state* running = nullptr;

    void plan(char const* function, int nth, std::function<void()> step) {
        std::lock_guard const lock(mutex);
        function_plan& plan = functions[function];
        // Turned into an absolute call number: after 3 calls, nth 2 is stored as 5. An nth of 0
        // stays 0.
        plan.steps.push_back({nth ? plan.calls + nth : 0, std::move(step)});
    }
};

kernel_test_plan::kernel_test_plan() : m_state(std::make_unique<state>()) {
    // Comes before anything global is touched: a constructor that throws gets no destructor call,
    // and the running plan must stay in force.
    if (state::running) sys_error(qebtolm_api_errmod.message_code(0));
    state::running = m_state.get();
    detail::capture_printing(&m_state->printed);
    detail::test_plan_active = true;
}

kernel_test_plan::~kernel_test_plan() {
    set_thread_count(m_state->threads); // joins threads that may still ask the plan
    detail::test_plan_active = false;
    // The pointer leads into m_state, which is freed right after this body.
    detail::capture_printing(nullptr);
    state::running = nullptr;
    answers.clear();
    std::tie(QEBresabs, QEBresfit, QEBresnor, QEBresmch) = std::tuple_cat(m_state->resolutions);
    detail::put_options_back(m_state->options);
    save_info = m_state->file_info;
    if (save_info) *save_info = m_state->file_record;
    set_logging(m_state->logging);
    interrupt_kernel(m_state->interrupted);
    problems_list_prop::clear();
}

void kernel_test_plan::fail(char const* function, int error_number, int nth, failure how) {
    m_state->plan(function, nth, [=] {
        // Set before sys_error, which does not come back. The flag stays with this thread until
        // pass_on_planned_error sees the failed outcome.
        error_shall_be_raised = how == failure::raised;
        sys_error(error_number);
    });
}

void kernel_test_plan::interrupt(char const* function, int nth) {
    m_state->plan(function, nth, [] { interrupt_kernel(); });
}

void kernel_test_plan::act(char const* function, std::function<void()> action, int nth) {
    m_state->plan(function, nth, std::move(action));
}

void kernel_test_plan::answer(char const* function, std::vector<int> numbers, int nth) {
    m_state->plan(function, nth,
                  [name = std::string(function), numbers = std::move(numbers)] { answers[name] = numbers; });
}

int kernel_test_plan::calls(char const* function) const {
    std::lock_guard const lock(m_state->mutex);
    auto const found = m_state->functions.find(function);
    return found == m_state->functions.end() ? 0 : found->second.calls;
}

void kernel_test_plan::hide_option(char const* name) { detail::hide_option(name); }
std::string const& kernel_test_plan::printed() const { return m_state->printed; }

void detail::run_test_plan(char const* function) {
    kernel_test_plan::state* const plan = kernel_test_plan::state::running;
    if (!plan) return;
    answers.erase(function); // of an earlier call that did not ask
    std::vector<std::function<void()>> due;
    {
        std::lock_guard const lock(plan->mutex);
        function_plan& known = plan->functions[function];
        // Counted before the comparison, so that a step planned with nth 1 before the first call,
        // stored as 1, is due in that call.
        ++known.calls;
        for (planned_step const& each : known.steps)
            if (each.at == 0 || each.at == known.calls) due.push_back(each.step);
    }
    // Run from copies and without the lock: a step may plan more, ask for calls() or enter a
    // kernel function that comes back here, and the mutex is not recursive. A step that throws
    // keeps the later ones from running, so the order of planning counts.
    for (auto const& step : due) step();
}

void detail::pass_on_planned_error(outcome const& result) {
    // The exchange clears the flag, so one planned error is raised once and later failures are
    // returned as usual.
    if (std::exchange(error_shall_be_raised, false)) sys_error(result.error_number(), result.info());
}

std::optional<std::vector<int>> forced_answer(char const* function) {
    if (!detail::test_plan_active.load(std::memory_order_relaxed)) return std::nullopt;
    // Taken out, not read: a second question in the same call gets nullopt.
    auto const planned = answers.extract(function);
    if (planned.empty()) return std::nullopt;
    return std::move(planned.mapped());
}
