/*
 * Puts yes-or-no questions about a group to Ko_AttribTransfer and returns the answers as outcomes
 * and ints. Most queries go through ask, which stores the answer and lets doneIf turn success into
 * an outcome. A good outcome can therefore still carry the answer 0; a failed one means that the
 * question itself failed.
 */
#include "for_siblings/group_queries.h"

#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/runtime/messages.h"

namespace {

// Number 0 stands for success in an outcome, so a failure takes its number from message 0 of the
// module instead.
outcome doneIf(bool done) { return outcome(done ? 0 : qebtolm_api_errmod.message_code(0)); }

// The answer is written whatever became of the question.
outcome ask(bool (*question)(ENTITY*, bool&), ENTITY* group, int& answer) {
    // A question that fails without setting this leaves the answer 0.
    bool yes = false;
    bool const answered = question(group, yes);
    answer = yes;
    return doneIf(answered);
}

} // namespace

outcome api_is_layer_entity(ENTITY* group, int& answer) { return ask(Ko_AttribTransfer::isLayer, group, answer); }

outcome api_is_layer_filter_entity(ENTITY* group, int& answer) {
    return ask(Ko_AttribTransfer::isLayerFilter, group, answer);
}

outcome api_is_selection_set_entity(ENTITY* group, int& answer) {
    return ask(Ko_AttribTransfer::isSelectionSet, group, answer);
}

outcome api_get_current(ENTITY* group, int& answer) { return ask(Ko_AttribTransfer::getCurrent, group, answer); }

outcome api_set_current(ENTITY* group, int current) {
    return doneIf(Ko_AttribTransfer::setCurrent(group, current == 1));
}

outcome api_is_all_layer_filter(ENTITY* group, int& answer) {
    bool isFilter = false;
    // An entity that answers but is no layer filter fails just like one that can't answer.
    if (!Ko_AttribTransfer::isLayerFilter(group, isFilter) || !isFilter) return doneIf(false);
    // Starts off 0, so that a failed query that leaves it alone doesn't read as a yes.
    int type = -1;
    bool const answered = Ko_AttribTransfer::getLayerFilterType(group, type);
    answer = type == 0;
    return doneIf(answered);
}
