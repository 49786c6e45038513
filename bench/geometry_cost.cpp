// What it costs a body to get its geometry back: out of the exporter and in through the geometry importers, face by
// face and edge by edge, as body import does it.
//
// `times_copy` compares with the kernel's own copy of the body, measured in turn with it. A whole round trip may cost
// ten copies, from a thousand faces to a hundred thousand: this is the part of it that geometry takes.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>

#include "bench/large_bodies.h"
#include "geometry_import/curves/VORNTolmCurveImporter.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/runtime/history.h"
#include "tests/body_export/exported.h"
#include "tests/support/regrowth.h"

namespace {

void regrow(benchmark::State& state, BODY* (*make)(int faces)) {
    HISTORY_STREAM models;
    set_default_stream(&models);
    BODY* const body = make(static_cast<int>(state.range(0)));
    double surfaces = HUGE_VAL, curves = HUGE_VAL, copying = HUGE_VAL;
    for (auto _ : state) {
        HISTORY_STREAM history;
        set_default_stream(&history);
        BODY* copy = nullptr;
        copying = std::min(copying, secondsOf([&] { api_copy_body(body, copy); }));
        strip(copy);
        Exported const source({body}); // anew: it keeps what it answered
        double const forSurfaces = secondsOf([&] {
            forEachPair<FACE>(api_get_faces, body, copy, [&](FACE* from, FACE* to) {
                if (!Ko_FaceTag::of(to)->attachSurface(idOf(from), source.exporter, VORNMorph3D()))
                    state.SkipWithError("a face got no surface");
            });
        });
        double const forCurves = secondsOf([&] {
            forEachPair<EDGE>(api_get_edges, body, copy, [&](EDGE* from, EDGE* to) {
                VORNTolmCurveImporter(source.exporter, idOf(from), Ko_EdgeTag::of(to), VORNMorph3D(), false)
                    .CreateCurve();
                if (!to->geometry()) state.SkipWithError("an edge got no curve");
            });
        });
        state.SetIterationTime(forSurfaces + forCurves);
        surfaces = std::min(surfaces, forSurfaces);
        curves = std::min(curves, forCurves);
        api_del_entity(copy); // the next one finds the same heap
        set_default_stream(&models);
    }
    api_del_entity(body);
    set_default_stream(nullptr);
    state.counters["per_face"] = (surfaces + curves) / static_cast<double>(state.range(0)); // seconds
    state.counters["surfaces"] = surfaces / copying;
    state.counters["curves"] = curves / copying;
    state.counters["times_copy"] = (surfaces + curves) / copying;
}

} // namespace

#define REGROW(name, make, largest)                                                                                    \
    BENCHMARK_CAPTURE(regrow, name, make)->Arg(1000)->Arg(largest)->Iterations(5)->UseManualTime()
REGROW(planes, make_grid, 100000);
REGROW(drilled_blocks, drilled, 10000);
REGROW(splines, ofSplines, 10000);
