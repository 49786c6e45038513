#pragma once

class outcome;

// How a failure reaches the host: it is recorded under the caller's source and line. First the user's cancellation, if
// there is one, passes on as an exception.

void ko_report_assertion(char const* source, int line);

// What follows a kernel call. True when it succeeded: then nothing is recorded.
//
//     if (!ko_check_outcome(api_clean_body(body), "ko_bodytag", 212)) return nullptr;
bool ko_check_outcome(outcome const& result, char const* source, int line);

// What follows kernel work of which a failure may cost just that work: nothing, unless memory ran out. Then a
// VORNAllocException tells the host, for nobody would miss the work's result.
void ko_pass_on_lack_of_memory(outcome const& result);
