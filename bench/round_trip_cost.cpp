// What it costs a body to go out through the library's exporter and to come in again through its importer.
//
// `times_copy` compares with the kernel's own copy of the body, measured in turn with it: 5 is the limit and 3 the aim,
// at a thousand faces as well as at a hundred thousand. `times_source` compares the memory that the whole trip takes at
// its peak with that of the source body: 4 is the limit.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "bench/large_bodies.h"
#include "bench/used_memory.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/runtime/history.h"
#include "tests/body_export/exported.h"
#include "tests/body_import/importing.h"

namespace {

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
        BODY* copy = nullptr;
        copying = std::min(copying, secondsOf([&] { api_copy_body(body, copy); }));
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
        api_del_entity(copy); // the next one finds the same heap
        target.reset();
        source.reset();
        set_default_stream(&models);
    }
    api_del_entity(body);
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
