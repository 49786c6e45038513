// What it costs to convert bodies that each lie in a selection set, on a layer and in a group of their own. `per_body`
// is to stay the same however many there are.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "bench/conversions.h"
#include "bench/large_bodies.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/runtime/history.h"

namespace {

ENTITY_LIST setsOfOneBody(int count) {
    ENTITY_LIST model;
    for (int i = 0; i < count; ++i) {
        BODY* const body = make_point({1.0 * i, 0, 0});
        model.add(body);
        std::string const name = "set " + std::to_string(i);
        for (QEBGROUP* const group : decorate({body}, {.layer = i, .selection_set = name.c_str()})) model.add(group);
        auto* const collection = new QEBCOLLECTION;
        collection->add_member(body);
        model.add(collection);
    }
    return model;
}

void features(benchmark::State& state) {
    registerTranslators();
    for (VORNOption* const option : {Ko_OptionDoc::TransferLayer, Ko_OptionDoc::TransferSelectionSets})
        option->SetValue(true);
    int const count = static_cast<int>(state.range(0));
    HISTORY_STREAM models;
    set_default_stream(&models);
    ENTITY_LIST const model = setsOfOneBody(count);
    VORNHandleOf<VORNTolmDocument> source = sourceOf(model);
    double fastest = HUGE_VAL;
    for (auto _ : state) {
        VORNHandleOf<VORNTolmDocument> target;
        double const seconds = secondsOf([&] { target = converted(source); });
        if (entitiesIn(target) != 4 * count) state.SkipWithError("not all features arrived");
        state.SetIterationTime(seconds);
        fastest = std::min(fastest, seconds);
    }
    state.counters["per_body"] = fastest / count; // seconds
    source = {};
    api_del_entity_list(model); // the next benchmark finds the same heap
    set_default_stream(nullptr);
    Ko_OptionDoc::Reset();
    VORNTranslators::Clear();
}

} // namespace

BENCHMARK(features)->Arg(1000)->Arg(10000)->Arg(40000)->Iterations(3)->UseManualTime();
