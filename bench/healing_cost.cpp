// What the standard repair costs a sound body that has just come in.
//
// `times_import` compares with the import, measured in turn with it: 3 is the limit. `per_face` must not grow with the
// body.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <optional>
#include <string>

#include "bench/large_bodies.h"
#include "model/ko_bodytag.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/runtime/history.h"
#include "tests/body_export/exported.h"
#include "tests/body_import/importing.h"
#include "tests/support/real_parts.h"

namespace {

// Both run on one thread, so that what else the machine does hardly shows in its time.
double workOf(auto const& run) {
    std::clock_t const begin = std::clock();
    run();
    return static_cast<double>(std::clock() - begin) / CLOCKS_PER_SEC;
}

void heal(benchmark::State& state, BODY* source, int faces) {
    std::optional<Exported> exported(std::in_place, std::initializer_list<ENTITY*>{source});
    exported->document->SetTranslatorName("Elsewhere"); // else the body would be copied
    HISTORY_STREAM* const models = get_default_stream(false);
    double fastest = HUGE_VAL, importing = HUGE_VAL;
    for (auto _ : state) {
        HISTORY_STREAM history;
        set_default_stream(&history);
        std::optional<Imported> target;
        importing = std::min(importing, workOf([&] {
                                 target.emplace(*exported->exporter, Imported::Options{{"Healing", false}});
                             }));
        if (target->bodies().size() != 1) state.SkipWithError("the body didn't arrive");
        double const seconds = workOf([&] { Ko_BodyTag::of(target->bodies()[0])->doStandardRepair(); });
        state.SetIterationTime(seconds);
        fastest = std::min(fastest, seconds);
        target.reset();
        set_default_stream(models);
    }
    exported.reset();
    api_del_entity(source);                       // the next benchmark finds the same heap
    state.counters["per_face"] = fastest / faces; // seconds
    state.counters["times_import"] = fastest / importing;
}

void healLarge(benchmark::State& state, BODY* (*make)(int faces)) {
    int const faces = static_cast<int>(state.range(0));
    heal(state, make(faces), faces);
}

int const registered = [] {
    for (bool const splines : {false, true})
        for (real_part const& part : real_parts())
            benchmark::RegisterBenchmark(("heal/" + std::string(part.name) + (splines ? ", of splines" : "")).c_str(),
                                         [=, make = part.make](benchmark::State& state) {
                                             BODY* const body = make();
                                             if (splines) convert_to_spline(body);
                                             heal(state, body, Ko_BodyTag::of(body)->getFaces().count());
                                         })
                ->UseManualTime()
                ->Iterations(10);
    return 0;
}();

} // namespace

#define HEAL(name, make, largest)                                                                                      \
    BENCHMARK_CAPTURE(healLarge, name, make)->Arg(1000)->Arg(largest)->Iterations(3)->UseManualTime()
HEAL(planes, make_grid, 100000);
HEAL(drilled_blocks, drilled, 100000);
HEAL(splines, ofSplines, 10000);
