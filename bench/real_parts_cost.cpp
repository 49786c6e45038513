// What it costs a face to bring in parts as workshops make them, and to heal them: filleted, free-form, embossed; with
// their traces, and without, so that each of these has to be found.
#include <benchmark/benchmark.h>

#include <array>
#include <cmath>
#include <ctime>
#include <numbers>
#include <string>
#include <vector>

#include "bench/conversions.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/history.h"
#include "tests/support/random_parts.h"

namespace {

// A relief's rim: free-form waves all round, each a wall of its own.
random_part embossed(unsigned seed) {
    outline rim;
    int const waves = 12 + static_cast<int>(seed);
    // Turns a place counted in waves into a point: with 12 waves, at(3, 20) lies a quarter turn
    // on, about (0, 20).
    auto const at = [&](double wave, double far) {
        double const angle = 2 * std::numbers::pi * wave / waves;
        return std::array{far * std::cos(angle), far * std::sin(angle)};
    };
    for (int i = 0; i < waves; ++i) rim.push_back({at(i, 20)[0], at(i, 20)[1], 0, {at(i + 0.3, 22), at(i + 0.7, 19)}});
    return {make_plate(rim, 0.5, {{0, 0, 5, 0.2}}), 0, 0};
}

ENTITY_LIST partsOf(random_kind const& kind, bool hasTraces) {
    ENTITY_LIST parts;
    for (unsigned seed = 0; seed < 10; ++seed) parts.add(kind.make(seed).body);
    // The traces come off finished parts, so both variants of a benchmark start from the same
    // shapes.
    if (!hasTraces)
        for (ENTITY* const part : parts) sg_rm_pcurves_from_entity(part);
    return parts;
}

void bringIn(benchmark::State& state, random_kind const& kind, bool hasTraces) {
    registerTranslators();
    // The options are shared between benchmarks: the reset drops what an earlier one set, and the
    // one at the end does so for the next.
    Ko_OptionDoc::Reset();
    Ko_OptionDoc::HealBodyPostProcessStep->SetValue(true);
    int faces = 0;
    for (auto _ : state) {
        HISTORY_STREAM history;
        // The stream is a local of the iteration, so the default goes back to null before the
        // iteration's end destroys it.
        set_default_stream(&history);
        ENTITY_LIST parts = partsOf(kind, hasTraces), found;
        for (ENTITY* const part : parts) api_get_faces(part, found);
        faces = found.count();
        VORNHandleOf<VORNTolmDocument> const source = sourceOf(parts);
        // Takes processor time of the conversion alone; making the parts, counting faces and
        // building the source stay outside.
        std::clock_t const begin = std::clock();
        VORNHandleOf<VORNTolmDocument> const target = converted(source, true);
        state.SetIterationTime(static_cast<double>(std::clock() - begin) / CLOCKS_PER_SEC);
        if (!entitiesIn(target)) state.SkipWithError("nothing arrived");
        set_default_stream(nullptr);
    }
    // An inverted rate, time divided by iterations and faces: 0.6 s an iteration for 120 faces
    // shows 0.005. The last iteration's count serves, as each uses the same seeds.
    state.counters["per_face"] = benchmark::Counter(faces, benchmark::Counter::kIsIterationInvariantRate |
                                                               benchmark::Counter::kInvert); // seconds
    Ko_OptionDoc::Reset();
    VORNTranslators::Clear();
}

// Registers the benchmarks as this constant is initialised, ahead of their run.
int const registered = [] {
    std::vector<random_kind> kinds{{"embossed", embossed}};
    for (auto const* const more : {&random_kinds(), &free_form_kinds()})
        kinds.insert(kinds.end(), more->begin(), more->end());
    // Each lambda copies its kind, because the vector is gone when the benchmark runs. One kind
    // gives two names, such as real_parts/embossed/with_traces and real_parts/embossed/without.
    for (random_kind const& kind : kinds)
        for (bool const hasTraces : {true, false})
            benchmark::RegisterBenchmark(
                ("real_parts/" + std::string(kind.name) + (hasTraces ? "/with_traces" : "/without")).c_str(),
                [=](benchmark::State& state) { bringIn(state, kind, hasTraces); })
                ->UseManualTime()
                ->Unit(benchmark::kMillisecond);
    return 0;
}();

} // namespace
