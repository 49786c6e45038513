// What a face costs, from a thousand to a hundred thousand of them.
//
// Memory gets slower as a model outgrows the caches. `bare_walk` follows the same pointers and does nothing else:
// no operation's cost per face may grow by more than half again as much as the walk's does. `beside_walk` tells how
// much more it grew: 1.5 is the limit.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <map>
#include <string>

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/runtime/history.h"
#include "tests/support/sample_bodies.h"

namespace {

struct Model {
    int faces = 0;
    BODY* body = nullptr;
    std::string text;
};

void make(Model& model) { model.body = make_grid(model.faces); }

void bareWalk(Model& model) {
    double sum = 0.0;
    for (FACE* face = model.body->lump()->shell()->face(); face; face = face->next()) {
        COEDGE const* const start = face->loop()->start();
        COEDGE const* coedge = start;
        do sum += coedge->edge()->start()->geometry()->coords().x;
        while ((coedge = coedge->next()) != start);
    }
    benchmark::DoNotOptimize(sum);
}

void query(Model& model) {
    ENTITY_LIST vertices;
    api_get_vertices(model.body, vertices);
}

void copy(Model& model) {
    BODY* copied = nullptr;
    api_copy_body(model.body, copied);
}

void transform(Model& model) {
    api_apply_transf(model.body, rotation_transf(0.1, QEBposition(), QEBunit_vector(0, 0, 1)));
    api_change_body_trans(model.body, nullptr);
}

void save(Model& model) {
    ENTITY_LIST bodies;
    bodies.add(model.body);
    model.text = model_text(bodies);
}

void restore(Model& model) {
    ENTITY_LIST bodies;
    restore_model_text(model.text, bodies);
}

void lose(Model& model) { api_del_entity(model.body); }

// How much more a face costs than in the smallest model, as a multiple of what it costs the walk more.
double besideWalk(std::string const& name, std::int64_t faces, double seconds) {
    static std::map<std::string, double> smallest;
    static std::map<std::int64_t, double> walk; // measured before all others
    double const perFace = seconds / static_cast<double>(faces);
    double const growth = perFace / smallest.emplace(name, perFace).first->second;
    if (name == "bare_walk") walk[faces] = growth;
    return growth / walk[faces];
}

// Runs the steps on a new model each time; only the last one is measured.
template <class... Steps>
void cost(benchmark::State& state, std::string const& name, Steps... steps) {
    using Clock = std::chrono::steady_clock;
    double fastest = HUGE_VAL;
    for (auto _ : state) {
        HISTORY_STREAM history;
        set_default_stream(&history);
        Model model;
        model.faces = static_cast<int>(state.range(0));
        Clock::time_point begin;
        ((begin = Clock::now(), steps(model)), ...);
        double const seconds = std::chrono::duration<double>(Clock::now() - begin).count();
        state.SetIterationTime(seconds);
        fastest = std::min(fastest, seconds);
        set_default_stream(nullptr);
    }
    state.counters["per_face"] =
        benchmark::Counter(static_cast<double>(state.range(0)),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
    state.counters["beside_walk"] = besideWalk(name, state.range(0), fastest);
}

} // namespace

#define COST(name, ...)                                                                                                \
    BENCHMARK_CAPTURE(cost, name, #name, __VA_ARGS__)                                                                  \
        ->RangeMultiplier(10)                                                                                          \
        ->Range(1000, 100000)                                                                                          \
        ->Iterations(5)                                                                                                \
        ->UseManualTime()
COST(bare_walk, make, bareWalk);
COST(make, make);
COST(query, make, query);
COST(copy, make, copy);
COST(transform, make, transform);
COST(save, make, save);
COST(restore, make, save, restore);
COST(lose, make, lose);
