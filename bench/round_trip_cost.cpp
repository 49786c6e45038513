// What it costs a body to go out through the library's exporter and to come in again through its importer.
//
// `times_copy` compares with the kernel's own copy of the body, measured in turn with it: 5 is the limit and 3 the aim,
// at a thousand faces as well as at a hundred thousand. `times_source` compares the memory that the whole trip takes at
// its peak with that of the source body: 4 is the limit.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <optional>
#include <string>

#include "bench/large_bodies.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/runtime/history.h"
#include "tests/body_export/exported.h"
#include "tests/body_import/importing.h"

namespace {

// Kilobytes that live on the heap.
double allocated() {
    struct mallinfo2 const heap = mallinfo2();
    return static_cast<double>(heap.uordblks + heap.hblkhd) / 1024;
}

// Kilobytes that the process has in memory, now or at the most since the last forgetPeak().
double memory(char const* kind) {
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;)
        if (double kilobytes = 0; word == kind && status >> kilobytes) return kilobytes;
    return 0;
}
void forgetPeak() {
    malloc_trim(0); // what lies unused on the heap would hide what is taken anew
    std::ofstream("/proc/self/clear_refs") << 5;
}

void roundTrip(benchmark::State& state, BODY* (*make)(int faces)) {
    HISTORY_STREAM models;
    set_default_stream(&models);
    double const before = allocated();
    BODY* const body = make(static_cast<int>(state.range(0)));
    double const ofSource = allocated() - before;
    double fastest = HUGE_VAL, copying = HUGE_VAL, peak = 0;
    for (auto _ : state) {
        HISTORY_STREAM history;
        set_default_stream(&history);
        forgetPeak(); // both begin with a heap that has to grow
        copying = std::min(copying, secondsOf([&] {
                               BODY* copy = nullptr;
                               api_copy_body(body, copy);
                           }));
        forgetPeak();
        double const start = memory("VmRSS:");
        std::optional<Exported> source;
        std::optional<Imported> target;
        double const seconds = secondsOf([&] {
            source.emplace(std::initializer_list<ENTITY*>{body});
            source->document->SetTranslatorName("Elsewhere"); // else the body would be copied
            target.emplace(*source->exporter);
        });
        if (target->bodies().size() != 1) state.SkipWithError("the body didn't come back");
        peak = std::max(peak, memory("VmHWM:") - start);
        state.SetIterationTime(seconds);
        fastest = std::min(fastest, seconds);
        set_default_stream(&models);
    }
    set_default_stream(nullptr);
    state.counters["per_face"] = fastest / static_cast<double>(state.range(0)); // seconds
    state.counters["times_copy"] = fastest / copying;
    state.counters["times_source"] = peak / ofSource;
}

} // namespace

#define ROUND_TRIP(name, make, largest)                                                                                \
    BENCHMARK_CAPTURE(roundTrip, name, make)->Arg(1000)->Arg(largest)->Iterations(3)->UseManualTime()
ROUND_TRIP(planes, make_grid, 100000);
ROUND_TRIP(drilled_blocks, drilled, 100000);
ROUND_TRIP(splines, ofSplines, 10000);
ROUND_TRIP(wires, zigzag, 100000); // edges, in place of faces
