#pragma once

#include <functional>
#include <string>

#include "platform/framework/base/result.h"

class outcome;

// Where errors end. Work stands in the innermost of these that fits, and nobody else catches anything:
//
//                     ends                                             and takes back
//     error_trap      kernel errors                                    nothing
//     api_block       kernel errors                                    all that the work changed
//     all_or_nothing  nothing                                          all that it changed and made, whatever the error
//     ko_contain      all but the user's cancellation and a lack       nothing
//                     of memory
//     ko_answer       the same                                         nothing
//     ko_attempt      the same                                         as all_or_nothing
//     absorb_all      everything                                       nothing
//
// The kernel's own, without ko_, stand in platform/kernel/runtime/blocks.h.

// How a failure reaches the host: it is recorded under the caller's source and line. First the user's cancellation, if
// there is one, passes on as an exception.

void ko_report_assertion(char const* source, int line);

// What follows a kernel call. True when it succeeded: then nothing is recorded.
//
//     if (!ko_check_outcome(api_clean_body(body), "ko_bodytag", 212)) return nullptr;
bool ko_check_outcome(outcome const& result, char const* source, int line);

// Runs work whose steps may fail and are done without. When memory ran out in it, however deep, a VORNAllocException tells
// the host: nobody else would miss what those steps had made.
void ko_need_memory(std::function<void()> const& work);

// Runs one item of many. Whatever goes wrong with it costs it alone: kernel errors, and what sources and listeners throw.
// A warning repeats what an exception says, unless `words` are to get it, for a caller who knows what it is about.
void ko_contain(std::function<void()> const& work, std::string* words = nullptr);

// The same for work that answers: VORN_E_FAIL when it can't. So end the steps of a conversion, which hosts call.
QEBIResult ko_answer(std::function<QEBIResult()> const& work, std::string* words = nullptr);

// The same for work on a model, which is taken back when it fails. True: it went well.
bool ko_attempt(std::function<void()> const& work, std::string* words = nullptr);

// Runs the items 0 to count - 1, each contained, until the user cancels: that passes on between two of them as well.
void ko_contain_each(int count, std::function<void(int i)> const& item);
