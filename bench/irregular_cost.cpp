// What it costs to convert bodies in which one thing is many: from each source format with its healing, face by face as
// trims, and for each target format with its preparation.
//
// `times_cpu` and `times_memory` tell how much more it took than a quarter of the things did: 5 is the limit.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <map>
#include <string>

#include "bench/conversions.h"
#include "bench/heap_peak.h"
#include "bench/irregular_bodies.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/documents/import_machine.h"
#include "platform/kernel/runtime/history.h"

namespace {

struct Road {
    char const* name;
    // Refers to the pointer itself, so the option is looked up when convert runs and not when the
    // table is set up.
    VORNOption* const& option;
    bool heals, asTrims = false;
};
// Gives the rows without an option something to refer to. convert takes the null to mean that none
// is to be set.
VORNOption* const none = nullptr;
Road const roads[] = {
    {"as_it_is", none, false},
    {"as_trims", none, false, true},
    {"from_ProE", Ko_OptionDoc::HealBodyPostProcessProE, true},
    {"from_Lorn", Ko_OptionDoc::HealBodyPostProcessLorn, true},
    {"from_Pell", Ko_OptionDoc::HealBodyPostProcessPell, true},
    {"from_Ug", Ko_OptionDoc::HealBodyPostProcessUg, true},
    {"from_Vda", Ko_OptionDoc::HealBodyPostProcessVda, true},
    {"from_Ps", Ko_OptionDoc::HealBodyPostProcessPs, true},
    {"from_Step", Ko_OptionDoc::HealBodyPostProcessStep, true},
    {"from_Iges", Ko_OptionDoc::HealBodyPostProcessIges, true},
    {"from_Ideas", Ko_OptionDoc::HealBodyPostProcessIdeas, true},
    {"from_Inventor", Ko_OptionDoc::HealBodyPostProcessInventor, true},
    {"from_JT", Ko_OptionDoc::HealBodyPostProcessJT, true},
    {"to_Lorn", Ko_OptionDoc::PreprocessBodyPreProcessLorn, false},
    {"to_Pell", Ko_OptionDoc::PreprocessBodyPreProcessPell, false},
    {"to_Step", Ko_OptionDoc::PreprocessBodyPreProcessStep, false},
    {"to_Vda", Ko_OptionDoc::PreprocessBodyPreProcessVda, false},
    {"to_Iges", Ko_OptionDoc::PreprocessBodyPreProcessIges, false},
    {"to_Generic", Ko_OptionDoc::PreprocessBodyPreProcessGeneric, false},
    {"to_Ideas", Ko_OptionDoc::PreprocessBodyPreProcessIdeas, false},
    {"to_Compare", Ko_OptionDoc::PreprocessBodyPreProcessCompare, false},
};

struct Cost {
    // Infinite stands for nothing measured: it loses to any real cost in std::min, and convert
    // recognises a failed conversion by it.
    double cpu = HUGE_VAL, memory = HUGE_VAL; // seconds, kilobytes
};

Cost costOf(irregular::family const& family, Road const& road, int n) {
    HISTORY_STREAM history;
    // The stream is a local of this function, so the default has to be cleared again before the
    // return.
    set_default_stream(&history);
    ENTITY_LIST model = family.make(n);
    Cost cost;
    {
        // The inner block releases both documents before the entities of the model are deleted.
        VORNHandleOf<VORNTolmDocument> const source = sourceOf(model);
        // Starts only when the source is complete, so that building the model counts neither as
        // time nor as memory.
        watchHeap();
        std::clock_t const begin = std::clock();
        VORNHandleOf<VORNTolmDocument> const target = converted(source, road.heals);
        cost = {static_cast<double>(std::clock() - begin) / CLOCKS_PER_SEC, heapPeak()};
        // The entities are counted after the watch has ended, which keeps the check out of the
        // figures.
        if (!entitiesIn(target)) cost = Cost();
    }
    api_del_entity_list(model); // the next one finds the same heap
    set_default_stream(nullptr);
    return cost;
}

void convert(benchmark::State& state, irregular::family const& family, Road const& road) {
    // Outlasts the single benchmark, so that a larger size finds the cost of the one a quarter as
    // large. The sizes must therefore run from small to large.
    static std::map<std::string, Cost> known;
    registerTranslators();
    Ko_OptionDoc::Reset();
    Ko_OptionDoc::TransferSelectionSets->SetValue(true);
    if (road.option) road.option->SetValue(true);
    if (road.asTrims)
        Gk_ImportMachine::SetAnswers(vornTolmTranslator().name.c_str(), "Elsewhere",
                                     {.tplgy = false, .tplgyToTrim = true});
    int const n = static_cast<int>(state.range(0));
    auto const name = [&](int of) { return std::string(family.name) + road.name + std::to_string(of); };
    // Stays valid while other entries are added, as a std::map doesn't move its elements. A new
    // entry starts infinite, and later calls for the same size keep lowering it.
    Cost& least = known[name(n)];
    for (auto _ : state) {
        Cost const cost = costOf(family, road, n);
        if (cost.cpu == HUGE_VAL) state.SkipWithError("nothing arrived");
        state.SetIterationTime(cost.cpu);
        least = {std::min(least.cpu, cost.cpu), std::min(least.memory, cost.memory)};
    }
    state.counters["megabytes"] = least.memory / 1024;
    // Size 400 looks for 100. The smallest size finds nothing and gets no ratios, and neither does
    // a larger one if a filter left out its quarter.
    if (auto const quarter = known.find(name(n / 4)); quarter != known.end()) {
        state.counters["times_cpu"] = least.cpu / quarter->second.cpu;
        state.counters["times_memory"] = least.memory / quarter->second.memory;
    }
    // Answers, options and translators belong to the whole program, so they are put back for the
    // next benchmark, which may take another road.
    Gk_ImportMachine::Reset();
    Ko_OptionDoc::Reset();
    VORNTranslators::Clear();
}

// The initialiser registers the benchmarks before main runs. It has to stand below roads, which it
// reads. The lambdas keep references to rows of both tables, which works because the tables last
// as long as the program.
int const registered = [] {
    for (irregular::family const& family : irregular::families)
        for (Road const& road : roads)
            benchmark::RegisterBenchmark(("irregular/" + std::string(family.name) + "/" + road.name).c_str(),
                                         [&](benchmark::State& state) { convert(state, family, road); })
                ->Arg(family.least)
                ->Arg(4 * family.least)
                ->Arg(16 * family.least)
                ->Iterations(10)
                ->UseManualTime()
                ->Unit(benchmark::kMillisecond);
    return 0;
}();

} // namespace
