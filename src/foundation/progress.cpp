/*
 * Ties start and end events to the lifetime of a scope object. Each constructor notes how many
 * exceptions are in flight and fires the start; the destructor compares that count before it fires
 * the end.
 */
#include "foundation/progress.h"

#include <exception>
#include <string>

namespace {

constexpr int taskLevel = 50;

} // namespace

Ko_TaskScope::Ko_TaskScope(char const* task)
    : task_(task), endMarker_(nullptr), exceptions_(std::uncaught_exceptions()) {
    QEBCStartTaskEvent::Fire((std::string(task) + "Start").c_str(), task, taskLevel);
}

Ko_TaskScope::Ko_TaskScope(char const* startMarker, char const* endMarker, char const* task)
    : task_(task), endMarker_(endMarker), exceptions_(std::uncaught_exceptions()) {
    QEBCStartTaskEvent::Fire(startMarker, task ? task : startMarker, taskLevel);
}

Ko_TaskScope::~Ko_TaskScope() noexcept(false) {
    // Compared with the count at the start, not with zero: a scope opened during unwinding starts
    // at 1 and still reports its end, unless a further exception makes it 2.
    if (std::uncaught_exceptions() > exceptions_) return;
    std::string const marker = endMarker_ ? endMarker_ : std::string(task_) + "End";
    VORNEndTaskEvent::Fire(VORN_S_OK, marker.c_str(), task_ ? task_ : marker.c_str(), taskLevel, true);
}

Ko_StageScope::Ko_StageScope(char const* name, int count, double weight, bool flag)
    : event_(name, count, weight, flag), exceptions_(std::uncaught_exceptions()) {
    QEBCEventBus::Fire(event_);
}

Ko_StageScope::~Ko_StageScope() noexcept(false) {
    if (std::uncaught_exceptions() > exceptions_) return;
    event_.SetFinished();
    QEBCEventBus::Fire(event_);
}
