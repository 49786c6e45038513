// What it costs when the user cancels a conversion late: what was made until then is deleted again.
//
// `times_whole` compares the time until all is gone with that of the whole conversion, measured in turn with it. 2 is
// the limit: to delete may cost no more than to make.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>

#include "bench/large_bodies.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/runtime/history.h"
#include "tests/assembly/scripted_assembly.h"
#include "tests/body_export/exported.h"
#include "tests/body_import/importing.h"

namespace {

using Target = std::shared_ptr<void const>;

// How far it gets is counted in the questions whether the user has cancelled.
void cancelled(benchmark::State& state, HISTORY_STREAM& history, std::function<Target()> const& convert) {
    double whole = HUGE_VAL, fastest = HUGE_VAL;
    for (auto _ : state) {
        VORNCallbackShared::ClearAbort();
        Target target;
        whole = std::min(whole, secondsOf([&] { target = convert(); }));
        target.reset();
        history.prune();
        VORNCallbackShared::RequestAbort(VORNCallbackShared::GetPollCount() * state.range(1) / 100);
        double const seconds = secondsOf([&] {
            try {
                convert();
                state.SkipWithError("nobody cancelled it");
            } catch (VORNAbortException const&) {
            }
        });
        history.prune();
        state.SetIterationTime(seconds);
        fastest = std::min(fastest, seconds);
    }
    VORNCallbackShared::ClearAbort();
    state.counters["times_whole"] = fastest / whole;
}

void cancelledBody(benchmark::State& state, BODY* (*make)(int faces)) {
    HISTORY_STREAM history;
    set_default_stream(&history);
    BODY* const body = make(static_cast<int>(state.range(0)));
    {
        Exported const source{body};
        source.document->SetTranslatorName("Elsewhere"); // else the body would be copied
        cancelled(state, history, [&] { return std::make_shared<Imported>(*source.exporter); });
    }
    api_del_entity(body); // the next benchmark finds the same heap
    set_default_stream(nullptr);
}

void cancelledAssembly(benchmark::State& state) {
    AssemblyTranslators const translators;
    HISTORY_STREAM history;
    set_default_stream(&history);
    ScriptedAssembly source;
    for (int i = 0; i < 10; ++i) {
        int const faces = static_cast<int>(state.range(0)) / 10;
        VORNIdentifier const part = source->part("part", [faces] { return list_of({make_grid(faces)}); });
        source->place({}, part, "placed", movedBy(1000 * i, 0, 0));
    }
    cancelled(state, history, [&] { return std::make_shared<Assembled>(source); });
    set_default_stream(nullptr);
}

} // namespace

#define CANCELLED(...) __VA_ARGS__->ArgsProduct({{1000, 100000}, {50, 99}})->Iterations(3)->UseManualTime()
CANCELLED(BENCHMARK_CAPTURE(cancelledBody, planes, make_grid));
CANCELLED(BENCHMARK_CAPTURE(cancelledBody, drilled_blocks, drilled));
CANCELLED(BENCHMARK_CAPTURE(cancelledBody, wires, zigzag));
CANCELLED(BENCHMARK(cancelledAssembly));
