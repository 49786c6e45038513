/*
 * Passes events from the code that fires them to the registered listeners, and describes each as a
 * line of text. The static Fire functions fill an event only if someone listens and hand it to the
 * bus. The bus either stores a clone with the innermost QEBCHeldEvents of the thread or calls the
 * listeners in turn. One recursive mutex guards the list and the delivery counter, whereas the
 * listener count can be read without it.
 */
#include "platform/framework/base/events.h"

#include <algorithm>
#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <mutex>
#include <utility>

#include "platform/framework/base/held_events.h"

namespace {

std::recursive_mutex deliveryMutex;        // recursive: listeners may fire and change the list
std::vector<QEBCEventListener*> listeners; // null: removed while an event was on its way
int deliveriesUnderWay = 0;
std::atomic<int> listenerCount{0};                       // read without the lock by everything that might fire
constinit thread_local QEBCHeldEvents* holder = nullptr; // the innermost

std::string textOf(char const* text) { return text ? text : ""; }

// Builds an event only when somebody listens: a large model fires several for each face.
template <class Event, class Fill>
void fire(Fill const& fill) {
    if (!QEBCEventBus::HasListeners()) return;
    Event event;
    fill(event);
    QEBCEventBus::Fire(event);
}

} // namespace

void QEBCEventBus::Fire(QEBCEvent const& event) {
    if (!HasListeners()) return;
    // The clone is needed because the caller's event may be gone before Tell() runs. Nothing is
    // held while nobody listens, so a listener added later does not hear of it.
    if (holder) return holder->events_.push_back(event.Clone());
    std::lock_guard const lock(deliveryMutex);
    struct Delivery {
        // Counting in a constructor and destructor keeps the number right when a listener throws.
        // Only the outermost delivery clears the null entries, since an inner one would shift the
        // list under the loops around it.
        Delivery() { ++deliveriesUnderWay; }
        ~Delivery() {
            if (--deliveriesUnderWay == 0) std::erase(listeners, nullptr);
        }
    } const delivery;
    // A listener that is added on the way hears the next event first.
    std::size_t const count = listeners.size();
    // An index survives a listener that adds another, where push_back may move the storage and
    // leave iterators dangling.
    for (std::size_t i = 0; i < count; ++i)
        if (listeners[i]) listeners[i]->Notify(event);
}

void QEBCEventBus::AddListener(QEBCEventListener* listener) {
    std::lock_guard const lock(deliveryMutex);
    // A listener added twice hears each event twice and needs two removals.
    listeners.push_back(listener);
    ++listenerCount;
}

void QEBCEventBus::RemoveListener(QEBCEventListener* listener) {
    // Waits until a delivery in another thread has ended, so that thread is no longer inside the
    // listener when this returns.
    std::lock_guard const lock(deliveryMutex);
    auto const found = std::find(listeners.begin(), listeners.end(), listener);
    if (found == listeners.end()) return;
    --listenerCount;
    // Erasing would shift the others under the loop that delivers.
    if (deliveriesUnderWay > 0)
        *found = nullptr;
    else
        listeners.erase(found);
}

bool QEBCEventBus::HasListeners() { return listenerCount > 0; }

// Holders nest like a stack within a thread: each remembers the one before it and takes its place.
QEBCHeldEvents::QEBCHeldEvents() : outer_(std::exchange(holder, this)) {}

QEBCHeldEvents::~QEBCHeldEvents() {
    // After Tell() this one is no longer the holder, and whatever has taken over must stay.
    if (holder == this) holder = outer_;
}

void QEBCHeldEvents::Tell() {
    // Stepping aside first makes Fire pass the events on, to the outer holder if there is one,
    // else to the listeners. Otherwise they would land in events_ again.
    holder = outer_;
    // The list is emptied before the first event goes out, so a second Tell() repeats nothing.
    for (auto const& event : std::exchange(events_, {})) QEBCEventBus::Fire(*event);
}

namespace framework_detail {

event_line::event_line(char const* className) : line_(className) {}

event_line& event_line::operator<<(std::string const& text) {
    line_ += " \"" + text + "\"";
    return *this;
}

event_line& event_line::operator<<(VORNString const& text) {
    return *this << std::string(VORNStringAsciiCharUtil(text));
}

event_line& event_line::operator<<(int number) {
    line_ += " " + std::to_string(number);
    return *this;
}

event_line& event_line::operator<<(double number) {
    char digits[32];
    // Fifteen significant digits hide the rounding of binary fractions: 0.1 + 0.2 is written as
    // 0.3.
    std::snprintf(digits, sizeof digits, " %.15g", number);
    line_ += digits;
    return *this;
}

event_line& event_line::operator<<(bool flag) {
    line_ += flag ? " true" : " false";
    return *this;
}

event_line& event_line::operator<<(QEBIResult result) {
    char digits[32];
    // Zero appears as 0, and a code of 255 as 0xff.
    std::snprintf(digits, sizeof digits, result == 0 ? " %lx" : " 0x%lx", result.GetCode());
    line_ += digits;
    return *this;
}

} // namespace framework_detail

using framework_detail::event_line;

void QEBCStartTaskEvent::Fire(char const* marker, char const* task, int level) {
    fire<QEBCStartTaskEvent>([&](auto& event) {
        event.marker = textOf(marker);
        event.task = textOf(task);
        event.level = level;
    });
}

std::string QEBCStartTaskEvent::Describe() const { return event_line("QEBCStartTaskEvent") << marker << task << level; }

void VORNEndTaskEvent::Fire(QEBIResult result, char const* marker, char const* task, int level, bool flag) {
    fire<VORNEndTaskEvent>([&](auto& event) {
        event.result = result;
        event.marker = textOf(marker);
        event.task = textOf(task);
        event.level = level;
        event.flag = flag;
    });
}

std::string VORNEndTaskEvent::Describe() const {
    return event_line("VORNEndTaskEvent") << result << marker << task << level << flag;
}

void VORNWarningEvent::Fire(char const* format, ...) {
    // Asked here as well as in fire, so that the format is not filled in for nobody.
    if (!QEBCEventBus::HasListeners()) return;
    std::va_list arguments;
    va_start(arguments, format);
    std::string const text = vornFormat(format, arguments);
    va_end(arguments);
    fire<VORNWarningEvent>([&](auto& event) { event.text = text; });
}

std::string VORNWarningEvent::Describe() const { return event_line("VORNWarningEvent") << text; }

QEBCConversionStageEvent::QEBCConversionStageEvent(char const* name, int count, double weight, bool flag)
    : name(textOf(name)), count(count), weight(weight), flag(flag) {}

// Marks this object only; clones taken at the first firing still describe themselves as open.
void QEBCConversionStageEvent::SetFinished() { finished = true; }

std::string QEBCConversionStageEvent::Describe() const {
    // QEBCConversionStageEvent leaves Clone pure, so no object is of that class alone; the line
    // opens with the name of the derived class.
    std::string const line = event_line("VORNConversionStageEvent") << name << count << weight << flag;
    return line + (finished ? " finished" : " open");
}

void VORNStartTranslateEntityEvent::Fire(char const* kind, char const* category, int number) {
    fire<VORNStartTranslateEntityEvent>([&](auto& event) {
        event.kind = textOf(kind);
        event.category = textOf(category);
        event.number = number;
    });
}

std::string VORNStartTranslateEntityEvent::Describe() const {
    return event_line("VORNStartTranslateEntityEvent") << kind << category << number;
}

void VORNStartTranslateRepairEvent::Fire(char const* stage, char const* category, int number) {
    fire<VORNStartTranslateRepairEvent>([&](auto& event) {
        event.stage = textOf(stage);
        event.category = textOf(category);
        event.number = number;
    });
}

std::string VORNStartTranslateRepairEvent::Describe() const {
    return event_line("VORNStartTranslateRepairEvent") << stage << category << number;
}

void VORNStartTranslationTaskEvent::Fire(char const* name, char const* target, bool flag, VORNOutputStream*,
                                         VORNFilePath const& source, VORNFilePath const& destination) {
    fire<VORNStartTranslationTaskEvent>([&](auto& event) {
        event.name = textOf(name);
        event.target = textOf(target);
        event.flag = flag;
        event.source = source;
        event.destination = destination;
    });
}

std::string VORNStartTranslationTaskEvent::Describe() const {
    return event_line("VORNStartTranslationTaskEvent")
           << name << target << flag << source.GetName() << destination.GetName();
}

void VORNEndTranslationTaskEvent::Fire(long result, bool flag) {
    fire<VORNEndTranslationTaskEvent>([&](auto& event) {
        event.result = result;
        event.flag = flag;
    });
}

std::string VORNEndTranslationTaskEvent::Describe() const {
    // The conversion picks the hexadecimal overload; a bare long would fit int, double and bool
    // equally well.
    return event_line("VORNEndTranslationTaskEvent") << QEBIResult(result) << flag;
}

void VORNConversionSummaryEvent::Fire(int total, int passed, char const* translator) {
    fire<VORNConversionSummaryEvent>([&](auto& event) {
        event.total = total;
        event.passed = passed;
        event.translator = textOf(translator);
    });
}

std::string VORNConversionSummaryEvent::Describe() const {
    return event_line("VORNConversionSummaryEvent") << total << passed << translator;
}

VORNEventRecorder::VORNEventRecorder() { QEBCEventBus::AddListener(this); }

// Runs before events_ is destroyed, so no delivery can reach a recorder without its list.
VORNEventRecorder::~VORNEventRecorder() { QEBCEventBus::RemoveListener(this); }

// The event may live on the stack of whoever fires it, so the reference is good only during this
// call.
void VORNEventRecorder::Notify(QEBCEvent const& event) { events_.push_back(event.Clone()); }

std::vector<std::string> VORNEventRecorder::GetLines() const {
    std::vector<std::string> lines;
    for (auto const& event : events_) lines.push_back(event->Describe());
    return lines;
}

void VORNEventRecorder::Clear() { events_.clear(); }
