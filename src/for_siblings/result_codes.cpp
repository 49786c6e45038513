/*
 * Registers a table of messages with the kernel as a module, and translates between framework
 * results and kernel outcomes. One table of pairs serves both directions: a result is looked up to
 * get its message, whose number the module supplies, and an outcome's number is compared with the
 * numbers of those messages. Success and plain failure are dealt with before the table, as is a
 * result of nothing done. The translations ask the module for its numbers, so it must have been
 * constructed before they run.
 */
#include "for_siblings/result_codes.h"

#include <algorithm>
#include <iterator>

#include "platform/kernel/runtime/memory.h"

// An entry's place is its number in VORNTolmMessage: VORN_TOLM_E_ERROR is 3 and so comes fourth. A
// new message needs its entry at the same place here, or the later texts shift. The compiler
// rejects too many entries, but fills up too few with nulls.
constexpr message_list const xtolm2k_errorcode_msglst[VORN_TOLM_MESSAGE_COUNT + 1] = {
    {"VORN_TOLM_S_OK", "API successful"},
    {"VORN_TOLM_S_PARTIAL", "API is partially successful,some entities not translated"},
    {"VORN_TOLM_E_FAIL", "API unsuccessful"},
    {"VORN_TOLM_E_ERROR", "A problem occurred in the API"},
    {"VORN_TOLM_E_ABORT", "Exception, API aborted"},
    {"VORN_TOLM_E_UNEXPECTED", "System exception"},
    {"VORN_TOLM_E_INVALID_COMPONENT", "Invalid component"},
    {"VORN_TOLM_E_INVALID_OBJECT", "Invalid object"},
    {"VORN_TOLM_E_INVALID_ARGUMENT", "Invalid argument"},
    {"VORN_TOLM_E_FILE_NOT_FOUND", "File not found, check the path or the name of the file"},
    {"VORN_TOLM_E_NO_FILE_OPENED", "File could not be opened"},
    {"VORN_TOLM_E_NO_FILE_SAVED", "Output file could not be saved"},
    {"VORN_TOLM_S_NO_ENTITIES", "No entities to be converted"},
    {"VORN_TOLM_E_BOX_TOO_BIG", "Entity size exceeds valid tolm box"},
    {"VORN_TOLM_E_BOX_TOO_SMALL", "Entity size is smaller than valid tolm box"},
    {"VORN_TOLM_E_INVALID_WRITE_LENGTH_UNIT", "File write unit is invalid"},
    {"VORN_TOLM_E_FILE_ENCRYPTED", "Encrypted File"},
    {"VORN_TOLM_E_BREP_JOIN_FAILED", "Stitch operation unsuccessful"},
    {"VORN_TOLM_E_SOLID_OUTPUT_AS_SHEETS", "Unstitch on non-manifold tolm body was unsuccessful. Exploded into sheets"},
    {"VORN_TOLM_E_FILE_UNSUPPORTED_VERSION", "File version is not supported"},
    {"VORN_TOLM_E_NOT_IMPLEMENTED", "Method is not implemented"},
    {"VORN_TOLM_S_NO_TRANSLATABLE_GEOMETRY", "No translatable geometry"},
    {nullptr, nullptr},
};

static mmgr_start const start; // before the module, and so stopped after it
message_module xtolm2k_errorcode_errmod("xtolm2k/src", xtolm2k_errorcode_msglst);

namespace {

struct Correspondence {
    VORNResultCode result;
    VORNTolmMessage message;
    bool bothWays; // else the outcome tells the framework no more than a failure
};

// Rows with false work only from result to outcome: VORN_E_NOT_IMPLEMENTED goes out as its own
// message, but comes back as whatever the caller passes for no partner.
// VORN_TOLM_E_BREP_JOIN_FAILED has no row and comes back the same way.
constexpr Correspondence correspondences[] = {
    {VORN_S_PARTIAL, VORN_TOLM_S_PARTIAL, true},
    {VORN_E_ERROR, VORN_TOLM_E_ERROR, true},
    {VORN_E_ABORT, VORN_TOLM_E_ABORT, true},
    {VORN_E_UNEXPECTED, VORN_TOLM_E_UNEXPECTED, true},
    {VORN_E_INVALID_COMPONENT, VORN_TOLM_E_INVALID_COMPONENT, true},
    {VORN_E_INVALID_OBJECT, VORN_TOLM_E_INVALID_OBJECT, true},
    {VORN_E_INVALID_ARGUMENT, VORN_TOLM_E_INVALID_ARGUMENT, true},
    {VORN_E_FILE_NOT_FOUND, VORN_TOLM_E_FILE_NOT_FOUND, true},
    {VORN_E_NO_FILE_OPENED, VORN_TOLM_E_NO_FILE_OPENED, true},
    {VORN_E_NO_FILE_SAVED, VORN_TOLM_E_NO_FILE_SAVED, true},
    {VORN_S_NO_ENTITIES, VORN_TOLM_S_NO_ENTITIES, true},
    {VORN_E_BOX_TOO_BIG, VORN_TOLM_E_BOX_TOO_BIG, true},
    {VORN_E_BOX_TOO_SMALL, VORN_TOLM_E_BOX_TOO_SMALL, true},
    {VORN_E_INVALID_WRITE_UNIT, VORN_TOLM_E_INVALID_WRITE_LENGTH_UNIT, true},
    {VORN_E_FILE_ENCRYPTED, VORN_TOLM_E_FILE_ENCRYPTED, true},
    {VORN_E_SOLID_AS_SHEETS, VORN_TOLM_E_SOLID_OUTPUT_AS_SHEETS, false},
    {VORN_E_UNSUPPORTED_VERSION, VORN_TOLM_E_FILE_UNSUPPORTED_VERSION, false},
    {VORN_E_NOT_IMPLEMENTED, VORN_TOLM_E_NOT_IMPLEMENTED, false},
    {VORN_S_NO_TRANSLATABLE_GEOMETRY, VORN_TOLM_S_NO_TRANSLATABLE_GEOMETRY, false},
};

// Number 0 is success, and the first message of the kernel's API module is the plain failure.
// Neither depends on noPartner, which is only for numbers that no two-way row explains.
long resultOf(outcome const& told, long noPartner) {
    int const number = told.error_number();
    if (number == 0) return VORN_S_OK;
    if (number == qebtolm_api_errmod.message_code(0)) return VORN_E_FAIL;
    auto const* const found = std::find_if(std::begin(correspondences), std::end(correspondences), [&](auto& each) {
        return each.bothWays && number == xtolm2k_errorcode_errmod.message_code(each.message);
    });
    return found == std::end(correspondences) ? noPartner : found->result;
}

} // namespace

// A plain failure takes the API module's number, not that of VORN_TOLM_E_FAIL, because resultOf()
// recognises it by that number on the way back.
void mapVORNResultToOutcome(QEBIResult const& result, outcome& told) {
    switch (result.GetCode()) {
    case VORN_S_OK: told = outcome(); return;
    case VORN_E_FAIL: told = outcome(qebtolm_api_errmod.message_code(0)); return;
    case VORN_E_NOTHING_DONE: told = outcome(VORN_E_NOTHING_DONE); return; // its own number, of no module
    }
    // Each result stands in one row at most, so the loop needs no break.
    for (Correspondence const& each : correspondences)
        if (each.result == result.GetCode()) told = outcome(xtolm2k_errorcode_errmod.message_code(each.message));
}

void mapOutcomeToVORNResult(outcome const& told, QEBIResult& result) { result = resultOf(told, VORN_E_FAIL); }

// A plain failure still gives VORN_E_FAIL here; 2 is for numbers without a two-way row.
void mapOutcomeToInt(outcome const& told, int& code) { code = static_cast<int>(resultOf(told, 2)); }
