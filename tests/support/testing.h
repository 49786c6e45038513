#pragma once

#pragma GCC visibility push(default)

// Puts everything process-wide back to its start: cancellation, reports, counters, units, output, tolerances.
// Listeners and options stay: they belong to others. A test calls it first.
void vornResetBase();

#pragma GCC visibility pop
