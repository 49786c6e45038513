/*
 * Turns kernel errors and exceptions into plain results. ko_contain is the core: ko_answer and
 * ko_attempt run their work in it and read the outcome from a local that starts as failure and
 * changes only when the work completes. Cancellation and memory shortage still leave as
 * exceptions.
 */
#include "foundation/kernel_check.h"

#include "platform/framework/base/errors.h"
#include "platform/framework/base/exception_words.h"
#include "platform/kernel/runtime/blocks.h"

void ko_report_assertion(char const* source, int line) {
    Gk_ErrMgr::checkAbort();
    Gk_ErrMgr::doAssert(source, line);
}

bool ko_check_outcome(outcome const& result, char const* source, int line) {
    Gk_ErrMgr::checkAbort();
    if (result.ok()) return true;
    Gk_ErrMgr::doAssert(source, line);
    return false;
}

void ko_need_memory(std::function<void()> const& work) {
    // Compares a count instead of catching, since the shortage may already have been trapped
    // further down. If the work itself throws, the comparison is skipped.
    long const before = memory_shortages();
    work();
    if (memory_shortages() != before) throw VORNAllocException();
}

void ko_contain(std::function<void()> const& work, std::string* words) {
    ko_need_memory([&] {
        try {
            // A kernel error ends in the trap and leaves `words` as it was; the handlers below see
            // only what passes through it.
            error_trap(work);
        } catch (VORNStopException const&) {
            // Has to stand before the catch-all, which would swallow the cancellation.
            throw;
        } catch (tolm_exception const&) { // the kernel was interrupted, and the trap passes that on
            detail::count_dropped();
        } catch (...) {
            detail::count_dropped();
            if (words)
                *words = framework_detail::words_of_exception();
            else
                framework_detail::warn_of_exception();
        }
    });
}

QEBIResult ko_answer(std::function<QEBIResult()> const& work, std::string* words) {
    QEBIResult result = VORN_E_FAIL;
    ko_contain([&] { result = work(); }, words);
    return result;
}

bool ko_attempt(std::function<void()> const& work, std::string* words) {
    bool isDone = false;
    ko_contain(
        [&] {
            all_or_nothing(work);
            // Skipped on failure, because all_or_nothing takes the changes back but lets the error
            // pass on to ko_contain.
            isDone = true;
        },
        words);
    return isDone;
}

void ko_contain_each(int count, std::function<void(int i)> const& item) {
    for (int i = 0; i < count; ++i) {
        ko_contain([&] { item(i); });
        Gk_ErrMgr::checkAbort();
    }
}
