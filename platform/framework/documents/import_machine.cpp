/*
 * Answers which kinds of bodies a conversion takes and hands out its observers, both looked up by
 * the names of target and source. Two tables under one mutex hold what SetAnswers and SetObserver
 * were given, and the yes-or-no queries go through ask. Names must match exactly: what was given
 * for a null source does not serve a named one.
 */
#include "platform/framework/documents/import_machine.h"

#include <map>
#include <mutex>
#include <string>
#include <tuple>

#include "platform/framework/base/option_names.h"
#include "platform/framework/base/options.h"

namespace {

using Pair = std::pair<std::string, std::string>; // target, source
using Answers = Gk_ImportMachine::Answers;

std::mutex lock;
std::map<Pair, Answers> answers;
std::map<std::pair<std::string, Pair>, Gk_ObsWraper> observers;

// Null and the empty text make the same key; a std::string cannot be made from a null pointer.
Pair pair_of(char const* target, char const* source) { return {target ? target : "", source ? source : ""}; }

// The member pointer picks the field, so one function serves every yes-or-no query. With neither
// answers nor an option, wire gives true and tplgyToTrim false, as preset in Answers.
bool ask(char const* target, char const* source, bool Answers::*question, char const* optionName = nullptr) {
    {
        // Held for the table alone; the option manager is asked after its release.
        std::lock_guard const guard(lock);
        auto const found = answers.find(pair_of(target, source));
        if (found != answers.end()) return found->second.*question;
    }
    VORNOption const* option = nullptr;
    // The path begins with the target's name, so without one there is no option to look for. The
    // two stitch flags pass no option name and go from the table straight to the presets.
    if (target && optionName) {
        option = VORNInternalOptionManager::GetOption(VORNInternalOptionManager::MakePath(target, optionName));
    }
    return option ? VORNOptionUtils::GetBoolValue(option) : Answers().*question;
}

} // namespace

void Gk_Observer::setMax(int) {}
void Gk_Observer::setDone(int) {}
void Gk_Observer::setOver() {}
void Gk_Observer::setEntityCallback(void*, ENTITY*) {}

void Gk_ObsWraper::setMax(int total) {
    if (observer) observer->setMax(total);
}

void Gk_ObsWraper::setDone(int done) {
    if (observer) observer->setDone(done);
}

void Gk_ObsWraper::setOver() {
    if (observer) observer->setOver();
}

void Gk_ObsWraper::setEntityCallback(void* source, ENTITY* created) {
    if (observer) observer->setEntityCallback(source, created);
}

bool Gk_ImportMachine::filterForTplgy(char const* target, char const* source) {
    return ask(target, source, &Answers::tplgy, VORNOptionName::Import_Mode_Solid_Tplgy);
}

bool Gk_ImportMachine::adapterForTplgyToTrim(char const* target, char const* source) {
    return ask(target, source, &Answers::tplgyToTrim, VORNOptionName::Import_Mode_Solid_Tplgy_false_Trim);
}

bool Gk_ImportMachine::filterForTrim(char const* target, char const* source) {
    return ask(target, source, &Answers::trim, VORNOptionName::Import_Mode_Solid_Trim);
}

bool Gk_ImportMachine::filterForWire(char const* target, char const* source) {
    return ask(target, source, &Answers::wire, VORNOptionName::Import_Mode_Solid_Wire);
}

bool Gk_ImportMachine::filterForPoint(char const* target, char const* source) {
    return ask(target, source, &Answers::point, VORNOptionName::Import_Mode_Solid_Point);
}

bool Gk_ImportMachine::flagForTplgyToTrimStitch(char const* target, char const* source) {
    return ask(target, source, &Answers::tplgyToTrimStitch);
}

bool Gk_ImportMachine::flagForTrimStitch(char const* target, char const* source) {
    return ask(target, source, &Answers::trimStitch);
}

// Gives out a copy, whose shared pointer keeps the observer alive even if Reset comes meanwhile.
// The kind must not be null, as it becomes a std::string; the last parameter has no effect.
Gk_ObsWraper Gk_ImportMachine::fetchCallbackForEntity(char const* kind, char const* target, char const* source, bool) {
    std::lock_guard const guard(lock);
    auto const found = observers.find({kind, pair_of(target, source)});
    return found == observers.end() ? Gk_ObsWraper() : found->second;
}

void Gk_ImportMachine::SetAnswers(char const* target, char const* source, Answers const& given) {
    std::lock_guard const guard(lock);
    // Replaces the whole record: if only trim was changed in it, the other six fields count as
    // given too, and the options are no longer asked for this pair.
    answers[pair_of(target, source)] = given;
}

void Gk_ImportMachine::SetObserver(char const* kind, char const* target, char const* source,
                                   Gk_ObsWraper const& observer) {
    std::lock_guard const guard(lock);
    observers.insert_or_assign({kind, pair_of(target, source)}, observer);
}

void Gk_ImportMachine::Reset() {
    std::lock_guard const guard(lock);
    answers.clear();
    observers.clear();
}
