#pragma once

#include <new>
#include <type_traits>
#include <typeinfo>

#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/undo.h"

#pragma GCC visibility push(default)

// Where kernel errors end. Whoever calls functions that raise does so inside one of two wrappers:
//
// api_block is for work that changes a model. A kernel error ends the work and becomes the outcome, and every entity that
// existed before has its old state again. What the work made lives on, but nothing older names it.
//
//     outcome const result = api_block([&] {
//         sg_split_edges_at_poles(body);              // raises
//         check_outcome(api_clean_body(body));        // a failed outcome ends the block as well
//     });
//
// error_trap undoes nothing: for questions, and for work whose finished part may stay.
//
// Both nest in any order. Other exceptions leave them, and the changes made so far stay; only std::bad_alloc itself counts
// as a kernel error. A pending interruption is raised by each wrapper that closes; the thread's outermost one clears it.
enum class block_kind { plain = 1, logged = 2 };       // logged: with logging_opt_on() inside; undo is the same
enum class trap_end { drop, raise_again };             // what becomes of the trapped error, beside the outcome

bool tolm_interrupted();                           // the user's interruption is pending
void interrupt_kernel(bool pending = true);
bool logging_opt_on();
void set_logging(int on);
int  trap_depth();                                 // blocks and traps open on this thread
long memory_shortages();                           // how often this thread's wrappers caught a lack of memory so far

struct api_block_state {
    outcome result;                                // set to a failure by the work: the block is undone
    bool    early_exit = false;                    // set by the work: close without the interruption test
};

namespace detail {
class block_frame {                                // board, logging, trap depth
public:
    block_frame(outcome const& result, block_kind kind, left_overs made = left_overs::live_on);
    ~block_frame();                                // closes them; undoes when result is a failure
    block_frame(block_frame const&) = delete;
    block_frame& operator=(block_frame const&) = delete;
private:
    BULLETIN_BOARD m_board;
    outcome const& m_result;
    left_overs     m_made;
    bool           m_logging;                      // as it was outside
};
class trap_frame {                                 // trap depth alone
public:
    trap_frame();
    ~trap_frame();
    trap_frame(trap_frame const&) = delete;
    trap_frame& operator=(trap_frame const&) = delete;
};

outcome caught(outcome const& result);             // counts it if it is a lack of memory
void    count_dropped() noexcept;                  // the same for the exception in the air

template<class Work>
void trap(outcome& result, Work&& work)
{
    try { work(); }
    catch (tolm_exception const& error) { result = caught(error.result()); }
    catch (std::bad_alloc const& error) {
        if (typeid(error) != typeid(std::bad_alloc)) throw;
        result = caught(outcome(qebtolm_mmgr_errmod.message_code(8)));
    }
}
void pass_on_interruption(outcome const& result);
void pass_on_planned_error(outcome const& result); // when a test wants this api_ function to raise
}

template<class Work>
outcome api_block(Work&& work, block_kind kind = block_kind::plain)
{
    api_block_state block;
    {
        detail::block_frame frame(block.result, kind);
        detail::trap(block.result, [&] {
            TOLMExceptionCheck("API");
            if constexpr (std::is_invocable_v<Work&, api_block_state&>) work(block);
            else work();
        });
    }
    if (!block.early_exit) {
        detail::pass_on_interruption(block.result);
        problems_list_prop::process_result(block.result, static_cast<int>(kind));
    }
    return block.result;
}

struct no_clean_up { void operator()() const {} };

// The clean-up runs on every way out, before anything is raised again. It may take the outcome.
template<class Work, class CleanUp = no_clean_up>
outcome error_trap(Work&& work, trap_end end = trap_end::drop, CleanUp&& clean_up = CleanUp{})
{
    outcome result;
    auto const finish = [&] {
        if constexpr (std::is_invocable_v<CleanUp&, outcome const&>) clean_up(result);
        else clean_up();
    };
    try {
        detail::trap_frame frame;
        detail::trap(result, work);
    }
    catch (...) { finish(); throw; }
    finish();
    detail::pass_on_interruption(result);
    if (end == trap_end::raise_again) check_outcome(result);
    return result;
}

// Runs work that may throw anything and lets nothing out: for destructors, and for answers that are done without.
template<class Work>
bool absorb_all(Work&& work)                       // false: an exception was dropped
{
    try { work(); return true; }
    catch (...) { detail::count_dropped(); return false; }
}

// Work that is undone whole when an error leaves it, whatever the error. What it made is deleted.
template<class Work>
void all_or_nothing(Work&& work)
{
    outcome result(qebtolm_api_errmod.message_code(0));     // stands while an error passes
    detail::block_frame const frame(result, block_kind::plain, detail::left_overs::deleted);
    work();
    result = outcome();
}

// The body of every api_ function: it does its work or changes nothing, and raises no kernel error. `function` is the name
// by which a test plan knows it.
template<class Work>
outcome api_call(char const* function, Work&& work)
{
    outcome result;
    bool    entered = false;
    detail::trap(result, [&] {
        all_or_nothing([&] {
            TOLMExceptionCheck(function);
            entered = true;
            work();
        });
    });
    if (!entered) detail::pass_on_planned_error(result);
    return result;
}

#pragma GCC visibility pop
