#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <map>
#include <string>

#include "bench/large_bodies.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/runtime/history.h"

// What a face costs more when there are many of them.
//
// Memory gets slower as a model outgrows the caches. A bare walk follows the same pointers and does nothing else: no
// operation's cost per face may grow by more than half again as much as the walk's does.

inline void bareWalk(BODY const* body) {
    double sum = 0.0;
    for (LUMP const* lump = body->lump(); lump; lump = lump->next())
        for (FACE const* face = lump->shell()->face(); face; face = face->next()) {
            COEDGE const* const start = face->loop()->start();
            COEDGE const* coedge = start;
            do sum += coedge->edge()->start()->geometry()->coords().x;
            while ((coedge = coedge->next()) != start);
        }
    benchmark::DoNotOptimize(sum);
}

// Seconds a face, on a new body.
inline double costOfWalk(std::int64_t faces) {
    static std::map<std::int64_t, double> known;
    if (auto const found = known.find(faces); found != known.end()) return found->second;
    HISTORY_STREAM history;
    set_default_stream(&history);
    BODY* const body = make_grid(static_cast<int>(faces));
    double fastest = HUGE_VAL;
    for (int i = 0; i < 5; ++i) fastest = std::min(fastest, secondsOf([&] { bareWalk(body); }));
    api_del_entity(body);
    set_default_stream(nullptr);
    return known[faces] = fastest / static_cast<double>(faces);
}

// Tells `per_face`, and `beside_walk`: how much more its cost has grown since the smallest body than the walk's. 1.5 is the
// limit.
inline void tellGrowth(benchmark::State& state, std::string const& name, double seconds) {
    struct Cost {
        std::int64_t faces;
        double       perFace;
    };
    static std::map<std::string, Cost> smallest;
    std::int64_t const faces = state.range(0);
    double const perFace = seconds / static_cast<double>(faces);
    Cost const& least = smallest.emplace(name, Cost{faces, perFace}).first->second;
    state.counters["per_face"] = perFace;
    state.counters["beside_walk"] = perFace / least.perFace / (costOfWalk(faces) / costOfWalk(least.faces));
}
