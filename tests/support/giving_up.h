#pragma once

#include <functional>
#include <new>
#include <stdexcept>

#include "platform/framework/base/errors.h"
#include "platform/framework/base/result.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"

// How a source may answer instead of telling what it was asked.
struct GivingUp {
    char const* name;
    std::function<QEBIResult()> act;
    bool endsAll = false;                                      // the whole conversion, by an exception
};
inline GivingUp const waysToGiveUp[] = {
    {"fails", [] { return VORN_E_FAIL; }},
    {"throws", []() -> QEBIResult { throw std::runtime_error("lost"); }},
    {"raises a kernel error", []() -> QEBIResult { sys_error(qebtolm_api_errmod.message_code(0)); }},
    {"sees the user cancel", []() -> QEBIResult { throw VORNAbortException(); }, true},
    {"finds no memory", []() -> QEBIResult { throw std::bad_alloc(); }, true},
};
