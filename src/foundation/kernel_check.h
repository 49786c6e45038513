#pragma once

class outcome;

// What follows a kernel call: the user's cancellation passes on as an exception, and a failure is recorded for the
// host under the caller's source and line. True when the call succeeded.
//
//     if (!ko_check_outcome(api_clean_body(body), "ko_bodytag", 212)) return nullptr;
bool ko_check_outcome(outcome const& result, char const* source, int line);
