// What it costs to convert bodies that each lie in a selection set, on a layer and in a group of their own. `per_body`
// is to stay the same however many there are.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "attributes/VORNTolmDocFeatureExporter.h"
#include "attributes/VORNTolmDocFeatureImporter.h"
#include "bench/large_bodies.h"
#include "body_export/VORNTolmBRepExporter.h"
#include "body_import/VORNTolmBRepImporter.h"
#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/documents/converter.h"
#include "platform/kernel/runtime/history.h"

namespace {

void registerTranslators() {
    VORNTranslator target = vornTolmTranslator(), source{.name = "Elsewhere"};
    source.exporters["BRep"] = vornFactory<VORNExportRepresentation>(&VORNCreateTolmBRepExporter);
    source.exporters["DocumentFeature"] = vornFactory<VORNExportRepresentation>(&VORNCreateTolmDocFeatureExporter);
    target.importers["BRep"] = vornFactory<VORNImportRepresentation>(&VORNCreateTolmBRepImporter);
    target.importers["DocumentFeature"] = vornFactory<VORNImportRepresentation>(&VORNCreateTolmDocFeatureImporter);
    VORNTranslators::Register(source);
    VORNTranslators::Register(target);
}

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
    VORNHandleOf<VORNTolmDocument> const source(new VORNTolmDocument(setsOfOneBody(count)));
    source->SetTranslatorName("Elsewhere");
    double fastest = HUGE_VAL;
    for (auto _ : state) {
        VORNHandleOf<VORNTolmDocument> const target(new VORNTolmDocument);
        double const seconds = secondsOf([&] {
            VORNConverter context;
            QEBIConverter(&context).Convert(QEBIDocument(VORNDocumentHandle(source)),
                                            QEBIDocument(VORNDocumentHandle(target)));
        });
        ENTITY_LIST* made = nullptr;
        target->GetNativeEntityList(made);
        if (made->count() != 4 * count) state.SkipWithError("not all features arrived");
        state.SetIterationTime(seconds);
        fastest = std::min(fastest, seconds);
    }
    state.counters["per_body"] = fastest / count; // seconds
    set_default_stream(nullptr);
    Ko_OptionDoc::Reset();
    VORNTranslators::Clear();
}

} // namespace

BENCHMARK(features)->Arg(1000)->Arg(10000)->Arg(40000)->Iterations(3)->UseManualTime();
