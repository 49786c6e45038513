/*
 * Collects a conversion's warnings and draws its progress on standard error. Creating the object
 * connects it to the event bus and the error output; from then on Notify sorts what arrives. Stage
 * events push and pop a stack of nested stages, entity events move the innermost one on, and both
 * update one overall fraction that the bar shows. Task events set and clear the prefix under which
 * warnings are counted.
 */
#pragma once

#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <map>
#include <string>
#include <vector>

#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"

// Hears what the library tells while it works. A terminal shows how far it is; a log stays clean.
class ConversionListener : public QEBCEventListener {
public:
    ConversionListener() {
        QEBCEventBus::AddListener(this);
        // Error texts count by their first line; without a line break, find returns npos and
        // substr keeps the whole text.
        VORNError::SetOutput([this](std::string const& text) { ++warnings_[about_ + text.substr(0, text.find('\n'))]; });
    }
    // Bus and error output both refer to this object, so both must let go of it before it dies.
    ~ConversionListener() override {
        QEBCEventBus::RemoveListener(this);
        VORNError::SetOutput({});
        if (isTerminal_) std::fputs("\r\033[K", stderr);
    }

    void Notify(QEBCEvent const& event) override {
        if (auto const* const stage = dynamic_cast<QEBCConversionStageEvent const*>(&event))
            stage->finished ? leave() : enter(*stage);
        else if (auto const* const start = dynamic_cast<VORNStartTranslateEntityEvent const*>(&event))
            advance(start->kind, start->number);
        else if (auto const* const warning = dynamic_cast<VORNWarningEvent const*>(&event))
            ++warnings_[about_ + warning->text];
        else if (auto const* const part = dynamic_cast<VORNStartTranslationTaskEvent const*>(&event))
            about_ = part->name + ": ";
        else if (dynamic_cast<VORNEndTranslationTaskEvent const*>(&event))
            about_.clear();
    }

    std::map<std::string, int> const& warnings() const { return warnings_; }       // and how often each came

private:
    using Clock = std::chrono::steady_clock;
    struct Stage {
        std::string name;
        int         count, done;
        double      start, share;                              // of the whole conversion
    };

    // A stage within another one covers its part of a single item there.
    void enter(QEBCConversionStageEvent const& stage) {
        // An outermost stage covers its weight of the whole bar. Inside one with share 0.5 and 10
        // items, a weight of 1 gives 0.05. The max avoids dividing by a count of zero.
        double const around = stages_.empty() ? 1.0 : stages_.back().share / std::max(stages_.back().count, 1);
        stages_.push_back({stage.name, stage.count, 0, done_, around * stage.weight});
        show();
    }
    void leave() {
        if (stages_.empty()) return;
        // Jumps to the stage's end, even if fewer items were announced than it counted.
        done_ = stages_.back().start + stages_.back().share;
        stages_.pop_back();
    }
    void advance(std::string const& kind, int number) {
        // Entities of another kind than the innermost stage's name don't move the bar.
        if (stages_.empty() || stages_.back().name != kind) return;
        Stage& stage = stages_.back();
        stage.done = number;
        // Start 0.2, share 0.5 and item 4 of 10 give 0.4.
        done_ = stage.start + stage.share * number / std::max(stage.count, 1);
        show();
    }

    void show() {
        if (!isTerminal_ || Clock::now() - shown_ < std::chrono::milliseconds(50)) return;
        shown_ = Clock::now();
        std::string text;
        for (Stage const& stage : stages_)
            text += "  " + stage.name + ' ' + std::to_string(stage.done) + '/' + std::to_string(stage.count);
        // A fraction of 0.45 gives 9 of 20 marks; the clamp keeps the length valid if done_ strays
        // outside 0 to 1.
        std::string const bar(static_cast<std::size_t>(20 * std::clamp(done_, 0.0, 1.0)), '#');
        constexpr char const* cutAtTheEdge = "\r\033[K\033[?7l%3.0f %% [%-20s]%s\033[?7h"; // no second line
        std::fprintf(stderr, cutAtTheEdge, 100 * done_, bar.c_str(), text.c_str());
    }

    bool const                 isTerminal_ = isatty(STDERR_FILENO);
    Clock::time_point          shown_{};
    std::vector<Stage>         stages_;
    double                     done_ = 0.0;
    std::string                about_;                         // the part of an assembly that is being translated
    std::map<std::string, int> warnings_;
};
