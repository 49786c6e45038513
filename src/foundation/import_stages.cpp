/*
 * Runs import items one at a time and folds their outcomes into one result, and frames a stage's
 * work with an opening and a closing event. Items and listeners are contained separately, so a
 * throwing listener can't change an item's answer.
 */
#include "foundation/import_stages.h"

#include "foundation/kernel_check.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/runtime/blocks.h"

QEBIResult importEach(int count, char const* kind, char const* category, std::function<QEBIResult(int i)> const& item) {
    QEBIResult result;
    for (int i = 0; i < count; ++i) {
        result &= ko_answer([&] {
            // Stays a failure unless item returns, because a trapped kernel error skips the
            // assignment.
            QEBIResult answer = VORN_E_FAIL;
            if (!error_trap([&] { answer = item(i); }).ok())
                VORNWarningEvent::Fire("%s %d could not be read and is left out", kind, i + 1);
            return answer;
        });
        ko_contain([&] { VORNStartTranslateEntityEvent::Fire(kind, category, i + 1); });
        Gk_ErrMgr::checkAbort();
    }
    return result;
}

void importStage(char const* name, int count, double weight, std::function<void()> const& work) {
    VORNConversionStageEvent stage(name, count, weight, false);
    ko_contain([&] { QEBCEventBus::Fire(stage); });
    // Not contained: an exception from the work passes on, and the stage is then never announced
    // as finished.
    work();
    stage.SetFinished();
    ko_contain([&] { QEBCEventBus::Fire(stage); });
}

QEBIResult bothResults(QEBIResult first, QEBIResult next) {
    if (first == VORN_S_NO_ENTITIES) return next;
    if (next == VORN_S_NO_ENTITIES || (first == VORN_S_OK && next == VORN_S_OK)) return first;
    // By now neither step was empty and they weren't both VORN_S_OK. VORN_S_OK with VORN_E_FAIL
    // gives VORN_S_PARTIAL; two failures give the first.
    return first.IsSuccess() || next.IsSuccess() ? QEBIResult(VORN_S_PARTIAL) : first;
}
