/*
 * Keeps the state behind the error wrappers: logging, nesting depth and the count of memory
 * shortages belong to one thread, the pending interruption to all. The frames raise the depth on
 * entry and lower it on exit.
 */
#include "platform/kernel/runtime/blocks.h"

#include <atomic>
#include <utility>

namespace {
constinit std::atomic<bool> interrupted{false};
thread_local bool logging = false;
thread_local int depth = 0;
thread_local long shortages = 0;
} // namespace

bool tolm_interrupted() { return interrupted; }
void interrupt_kernel(bool pending) { interrupted = pending; }
bool logging_opt_on() { return logging; }
void set_logging(int on) { logging = on != 0; }
int trap_depth() { return depth; }
long memory_shortages() { return shortages; }

outcome detail::caught(outcome const& result) {
    if (result.error_number() == qebtolm_mmgr_errmod.message_code(8)) ++shortages;
    return result;
}

void detail::count_dropped() noexcept {
    outcome result;
    try {
        // Rethrows the exception being handled so that trap can sort it; outside a handler this
        // would terminate the program.
        trap(result, [] { throw; });
    } catch (...) { // of another kind
    }
}

detail::trap_frame::trap_frame() { ++depth; }
detail::trap_frame::~trap_frame() { --depth; }

detail::block_frame::block_frame(outcome const& result, block_kind kind, left_overs made)
    : m_result(result), m_made(made), m_logging(logging) {
    if (kind == block_kind::logged) logging = true;
    ++depth;
}

detail::block_frame::~block_frame() {
    m_board.close(!m_result.ok(), m_made);
    logging = m_logging;
    --depth;
}

void detail::pass_on_interruption(outcome const& result) {
    if (!interrupted) return;
    // Depth 0 means that no wrapper is left open on this thread; inner ones leave the flag set for
    // those around them.
    if (depth == 0) interrupted = false;
    sys_error(result.error_number(), result.info());
}
