#pragma once

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/framework/base/result.h"

#include "foundation/export.h"

// The library's own messages, registered with the kernel while the library is loaded.
enum VORNTolmMessage {                                         // index of each in the list
    VORN_TOLM_S_OK,
    VORN_TOLM_S_PARTIAL,
    VORN_TOLM_E_FAIL,
    VORN_TOLM_E_ERROR,
    VORN_TOLM_E_ABORT,
    VORN_TOLM_E_UNEXPECTED,
    VORN_TOLM_E_INVALID_COMPONENT,
    VORN_TOLM_E_INVALID_OBJECT,
    VORN_TOLM_E_INVALID_ARGUMENT,
    VORN_TOLM_E_FILE_NOT_FOUND,
    VORN_TOLM_E_NO_FILE_OPENED,
    VORN_TOLM_E_NO_FILE_SAVED,
    VORN_TOLM_S_NO_ENTITIES,
    VORN_TOLM_E_BOX_TOO_BIG,
    VORN_TOLM_E_BOX_TOO_SMALL,
    VORN_TOLM_E_INVALID_WRITE_LENGTH_UNIT,
    VORN_TOLM_E_FILE_ENCRYPTED,
    VORN_TOLM_E_BREP_JOIN_FAILED,
    VORN_TOLM_E_SOLID_OUTPUT_AS_SHEETS,
    VORN_TOLM_E_FILE_UNSUPPORTED_VERSION,
    VORN_TOLM_E_NOT_IMPLEMENTED,
    VORN_TOLM_S_NO_TRANSLATABLE_GEOMETRY,
    VORN_TOLM_MESSAGE_COUNT
};
extern message_list const xtolm2k_errorcode_msglst[VORN_TOLM_MESSAGE_COUNT + 1];      // ends with two nulls
extern VORN_TOLM_EXPORT message_module xtolm2k_errorcode_errmod;

// Framework results and kernel outcomes, each told in the other's terms. Not every code has a partner.
VORN_TOLM_EXPORT void mapVORNResultToOutcome(QEBIResult const& result, outcome& told);    // no partner: told stays as it is
VORN_TOLM_EXPORT void mapOutcomeToVORNResult(outcome const& told, QEBIResult& result);    // no partner: VORN_E_FAIL
VORN_TOLM_EXPORT void mapOutcomeToInt(outcome const& told, int& code);                    // the same codes; no partner: 2
