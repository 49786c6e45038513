// What a placed body costs in an assembly of ten parts, which share three layers and a selection set. `per_body` is to
// stay the same however many there are, at the top or in sub-assemblies of a hundred.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>

#include "bench/large_bodies.h"
#include "platform/kernel/runtime/history.h"
#include "tests/assembly/scripted_assembly.h"

namespace {

// When grouped, the sub-assembly takes 100 placements and is itself placed count / 100 times, so
// 1000 bodies come from ten placements of it. The count must then be a multiple of 100, or the
// number that arrives won't match.
void assembly(benchmark::State& state, bool grouped) {
    AssemblyTranslators const translators;
    int const count = static_cast<int>(state.range(0));
    HISTORY_STREAM models;
    set_default_stream(&models);
    ScriptedAssembly source;
    std::vector<VORNIdentifier> parts;
    for (int i = 0; i < 10; ++i)
        parts.push_back(source->part("part", [i] {
            BODY* const body = make_cube();
            // With i % 3, parts 0, 3, 6 and 9 share layer 0, while the other six divide between
            // layers 1 and 2.
            std::vector<QEBGROUP*> const groups = decorate({body}, {.layer = i % 3, .selection_set = "all"});
            return list_of({body, groups[0], groups[1]});
        }));
    VORNIdentifier const hundred = source->AddSubAssembly("hundred");
    for (int i = 0; i < (grouped ? 100 : count); ++i)
        source->place(grouped ? hundred : VORNIdentifier(), parts[i % 10], "placed", movedBy(2 * i, 0, 0));
    for (int i = 0; grouped && i < count / 100; ++i) source->place({}, hundred, "group", movedBy(0, 2 * i, 0));

    double fastest = HUGE_VAL;
    for (auto _ : state) {
        std::size_t arrived = 0;
        // Set back before each run, as the check below expects exactly ten for this conversion
        // alone.
        source->translations = 0;
        double const seconds = secondsOf([&] {
            // The target lives only inside the timed function, so the time covers taking it down
            // as well as building it.
            Assembled const target(source, {{"TranslateLayersAndFilters", true}, {"TranslateSelectionSets", true}});
            arrived = target.bodies().size();
        });
        if (arrived != static_cast<std::size_t>(count) || source->translations != 10)
            state.SkipWithError("not every body arrived, or a part was translated twice");
        state.SetIterationTime(seconds);
        fastest = std::min(fastest, seconds);
    }
    state.counters["per_body"] = fastest / count; // seconds
    // The stream is a local of this function, so it must stop being the default before it goes.
    set_default_stream(nullptr);
}

} // namespace

BENCHMARK_CAPTURE(assembly, flat, false)->Arg(100)->Arg(1000)->Arg(10000)->Iterations(3)->UseManualTime();
BENCHMARK_CAPTURE(assembly, grouped, true)->Arg(100)->Arg(1000)->Arg(10000)->Iterations(3)->UseManualTime();
