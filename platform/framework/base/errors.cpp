/*
 * Keeps the process-wide record of failed checks and traps, the user's cancellation and the
 * channel for printed messages. The host asks for an abort, and the polls behind checkAbort and
 * IsAborted count down to it and then throw. Reports wait in a bounded queue behind a mutex, while
 * counters and flags are atomics, so that polling takes no lock.
 */
#include "platform/framework/base/errors.h"

#include <atomic>
#include <cstdarg>
#include <deque>
#include <memory>
#include <mutex>
#include <new>
#include <utility>

#include "platform/framework/base/text.h"

namespace {

// Below zero nothing is requested, above zero that many polls still pass, and at zero polls throw.
constexpr long notRequested = -1;
std::atomic<long> pollsUntilAbort{notRequested};
std::atomic<long> pollCount{0};

void poll() {
    ++pollCount;
    long left = pollsUntilAbort;
    // A failed exchange reloads left, so two threads never use up the same poll. left keeps the
    // value from before the step: after RequestAbort(1) the first poll reads 1 and passes, the
    // second reads 0 and throws.
    while (left > 0 && !pollsUntilAbort.compare_exchange_weak(left, left - 1)) {
    }
    // Clean-up code may poll while an exception unwinds the stack.
    if (left == 0 && std::uncaught_exceptions() == 0) throw VORNAbortException();
}

constexpr std::size_t keptReports = 1000;
std::mutex reportsMutex;
std::deque<Gk_ErrMgr::Report> reports;
std::atomic<long> reportCount{0};
std::atomic<long> trapCount{0};
std::atomic<bool> raiseReturns{false};

using Output = std::function<void(std::string const&)>;
std::mutex outputMutex;
std::shared_ptr<Output const> output; // null: standard error

} // namespace

char const* VORNAbortException::what() const noexcept { return "cancelled by the user"; }

char const* VORNAllocException::what() const noexcept { return "out of memory"; }

Gk_Exception::Gk_Exception(char const* text) : text_(text ? text : "") {}

char const* Gk_Exception::GetText() const { return text_.c_str(); }

char const* Gk_Exception::what() const noexcept { return text_.c_str(); }

void Gk_ErrMgr::checkAbort() { poll(); }

void Gk_ErrMgr::doAssert(char const* source, int line) {
    // Counted outside the try block, so the count also covers reports that were dropped or could
    // not be stored.
    ++reportCount;
    try {
        std::lock_guard const lock(reportsMutex);
        reports.push_back({source ? source : "", line});
        if (reports.size() > keptReports) reports.pop_front();
    } catch (std::bad_alloc const&) {
        // Callers go on after a failed check, whatever happens: then it is counted only.
    }
}

void Gk_ErrMgr::trap() { ++trapCount; }

void Gk_ErrMgr::raise(Gk_Exception const& error) {
    if (!raiseReturns) throw error;
}

std::vector<Gk_ErrMgr::Report> Gk_ErrMgr::GetReports() {
    std::lock_guard const lock(reportsMutex);
    return {reports.begin(), reports.end()};
}

long Gk_ErrMgr::GetReportCount() { return reportCount; }

long Gk_ErrMgr::GetTrapCount() { return trapCount; }

void Gk_ErrMgr::ClearReports() {
    std::lock_guard const lock(reportsMutex);
    reports.clear();
    reportCount = 0;
    trapCount = 0;
}

void Gk_ErrMgr::SetRaiseReturns(bool returns) { raiseReturns = returns; }

bool VORNCallbackShared::IsAborted() {
    poll();
    return false;
}

void VORNCallbackShared::RequestAbort(long polls) { pollsUntilAbort = polls > 0 ? polls : 0; }

void VORNCallbackShared::ClearAbort() {
    pollsUntilAbort = notRequested;
    pollCount = 0;
}

long VORNCallbackShared::GetPollCount() { return pollCount; }

void VORNError::Printf(char const* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    std::string const text = vornFormat(format, arguments);
    va_end(arguments);

    std::unique_lock lock(outputMutex);
    // The copy shares ownership, so the receiver outlives its call even if SetOutput replaces it
    // meanwhile.
    std::shared_ptr<Output const> const receiver = output;
    lock.unlock(); // the receiver may print, or set another one
    if (receiver)
        (*receiver)(text);
    else
        std::fputs(text.c_str(), stderr);
}

void VORNError::SetOutput(std::function<void(std::string const&)> newOutput) {
    auto receiver = newOutput ? std::make_shared<Output const>(std::move(newOutput)) : nullptr;
    std::lock_guard const lock(outputMutex);
    // The old receiver ends up in the local pointer and is let go after the lock is released, as
    // locals are destroyed in reverse order.
    output.swap(receiver);
}
