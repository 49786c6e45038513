#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/framework/base/result.h"
#include "platform/framework/base/text.h"
#include "platform/framework/base/files.h"

#pragma GCC visibility push(default)

// Something that a conversion tells whoever listens: a step begins or ends, a warning, a result.
//
//     VORNEventRecorder const heard;
//     VORNWarningEvent::Fire("%d faces left out", count);
//     heard.GetLines();                                      // VORNWarningEvent "3 faces left out"
class QEBCEvent {
public:
    virtual ~QEBCEvent() = default;
    virtual std::unique_ptr<QEBCEvent> Clone() const = 0;
    virtual std::string Describe() const = 0;
};
template <class Self, class Base = QEBCEvent> class QEBCEventOf : public Base {    // supplies Clone
public:
    using Base::Base;
    std::unique_ptr<QEBCEvent> Clone() const override { return std::make_unique<Self>(static_cast<Self const&>(*this)); }
};

namespace framework_detail {
// The line that an event describes itself with: its class, then the arguments, texts in quotes.
class event_line {
public:
    explicit event_line(char const* className);
    event_line& operator<<(std::string const& text);
    event_line& operator<<(VORNString const& text);
    event_line& operator<<(int number);
    event_line& operator<<(double number);
    event_line& operator<<(bool flag);
    event_line& operator<<(QEBIResult result);                // 0 or hexadecimal
    event_line& operator<<(void const*) = delete;             // would become a flag
    operator std::string() const { return line_; }
private:
    std::string line_;
};
}

class QEBCEventListener {                                     // the host's and the tests' ear
public:
    virtual ~QEBCEventListener() = default;
    virtual void Notify(QEBCEvent const& event) = 0;
};

// Carries events to whoever listens, one at a time even when several threads fire.
//
// A listener may fire, add or remove listeners; it must not wait for another thread that fires. Its exceptions
// leave Fire. The static Fire functions of the events build nothing while nobody listens.
class QEBCEventBus {
public:
    static void Fire(QEBCEvent const& event);                 // to every listener, in order of adding, before it returns
    static void AddListener(QEBCEventListener* listener);     // not owned
    static void RemoveListener(QEBCEventListener* listener);
    static bool HasListeners();
};

class QEBCStartTaskEvent : public QEBCEventOf<QEBCStartTaskEvent> {
public:
    std::string marker, task;                                 // "TrimFacesStart", "TrimFaces"
    int level = 0;
    static void Fire(char const* marker, char const* task, int level);
    std::string Describe() const override;
};

class VORNEndTaskEvent : public QEBCEventOf<VORNEndTaskEvent> {
public:
    QEBIResult result;
    std::string marker, task;
    int level = 0;
    bool flag = false;
    static void Fire(QEBIResult result, char const* marker, char const* task, int level, bool flag);
    std::string Describe() const override;
};

class VORNWarningEvent : public QEBCEventOf<VORNWarningEvent> {
public:
    std::string text;                                         // the format filled in
    [[gnu::format(printf, 1, 2)]] static void Fire(char const* format, ...);
    std::string Describe() const override;
};

// One object fired twice: open, then again after SetFinished().
class QEBCConversionStageEvent : public QEBCEvent {
public:
    QEBCConversionStageEvent(char const* name, int count, double weight, bool flag);
    void SetFinished();
    std::string name;
    int count;
    double weight;
    bool flag;
    bool finished = false;
    std::string Describe() const override;
};
class VORNConversionStageEvent : public QEBCEventOf<VORNConversionStageEvent, QEBCConversionStageEvent> {
public:
    using QEBCEventOf::QEBCEventOf;
};

class VORNStartTranslateEntityEvent : public QEBCEventOf<VORNStartTranslateEntityEvent> {
public:
    std::string kind, category;
    int number = 0;
    static void Fire(char const* kind, char const* category, int number);        // "Face", "BRep", faces done so far
    std::string Describe() const override;
};

class VORNStartTranslateRepairEvent : public QEBCEventOf<VORNStartTranslateRepairEvent> {
public:
    std::string stage, category;
    int number = 0;
    static void Fire(char const* stage, char const* category, int number);       // "ToTolmRepair", "BRep", n
    std::string Describe() const override;
};

class VORNStartTranslationTaskEvent : public QEBCEventOf<VORNStartTranslationTaskEvent> {
public:
    std::string name, target;
    bool flag = false;
    VORNFilePath source, destination;
    static void Fire(char const* name, char const* target, bool flag, VORNOutputStream* stream,
                     VORNFilePath const& source, VORNFilePath const& destination);
    std::string Describe() const override;
};

class VORNEndTranslationTaskEvent : public QEBCEventOf<VORNEndTranslationTaskEvent> {
public:
    long result = 0;
    bool flag = false;
    static void Fire(long result, bool flag);
    std::string Describe() const override;
};

class VORNConversionSummaryEvent : public QEBCEventOf<VORNConversionSummaryEvent> {
public:
    int total = 0, passed = 0;
    std::string translator;
    static void Fire(int total, int passed, char const* translator);             // bodies checked, bodies sound, "XTolm"
    std::string Describe() const override;
};

class VORNEventRecorder : public QEBCEventListener {          // listens from construction to destruction
public:
    VORNEventRecorder();
    ~VORNEventRecorder() override;
    void Notify(QEBCEvent const& event) override;             // keeps a clone
    std::vector<std::string> GetLines() const;                // Describe() of each, in order
    template <class Event> std::vector<Event> GetEvents() const {   // those of one class, in order
        std::vector<Event> found;
        for (auto const& event : events_)
            if (auto const* const match = dynamic_cast<Event const*>(event.get())) found.push_back(*match);
        return found;
    }
    void Clear();
private:
    std::vector<std::unique_ptr<QEBCEvent>> events_;
};

#pragma GCC visibility pop
