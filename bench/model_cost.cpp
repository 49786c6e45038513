// What the kernel's operations on whole models cost.
#include <utility>

#include "bench/growth.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/queries.h"

namespace {

// Carries results from one step to the next: make fills body, save fills text from it, and restore
// reads that text. What copy and restore create goes into further, to be deleted at the end.
struct Model {
    int faces = 0;
    BODY* body = nullptr;
    ENTITY_LIST further; // that a step made
    std::string text;
};

void make(Model& model) { model.body = make_grid(model.faces); }

void query(Model& model) {
    ENTITY_LIST vertices;
    api_get_vertices(model.body, vertices);
}

void copy(Model& model) {
    BODY* copied = nullptr;
    api_copy_body(model.body, copied);
    model.further.add(copied);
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

void restore(Model& model) { restore_model_text(model.text, model.further); }

// Takes the body out of the model while deleting it, so that the cleanup in cost doesn't get hold
// of it again.
void lose(Model& model) { api_del_entity(std::exchange(model.body, nullptr)); }

// Runs the steps on a new model each time; only the last one is measured.
template <class... Steps>
void cost(benchmark::State& state, std::string const& name, Steps... steps) {
    double fastest = HUGE_VAL;
    for (auto _ : state) {
        HISTORY_STREAM history;
        set_default_stream(&history);
        Model model;
        model.faces = static_cast<int>(state.range(0));
        // The steps run from left to right and each overwrites the time of the one before. With
        // make, save, restore it is the time of restore that remains.
        double seconds = 0.0;
        ((seconds = secondsOf([&] { steps(model); })), ...);
        state.SetIterationTime(seconds);
        fastest = std::min(fastest, seconds);
        // The body joins what the steps made, so one call deletes everything, outside the measured
        // time.
        model.further.add(model.body);
        api_del_entity_list(model.further); // the next one finds the same heap
        // The history ends with this round, so it must not stay the default stream.
        set_default_stream(nullptr);
    }
    tellGrowth(state, name, fastest);
}

} // namespace

// A list of steps has to begin with make, since the others work on its body, and restore needs
// save before it. The sizes are 1000, 10,000 and 100,000 faces asked for. The name is passed as
// text as well, for tellGrowth.
#define COST(name, ...)                                                                                                \
    BENCHMARK_CAPTURE(cost, name, #name, __VA_ARGS__)                                                                  \
        ->RangeMultiplier(10)                                                                                          \
        ->Range(1000, 100000)                                                                                          \
        ->Iterations(5)                                                                                                \
        ->UseManualTime()
COST(make, make);
COST(query, make, query);
COST(copy, make, copy);
COST(transform, make, transform);
COST(save, make, save);
COST(restore, make, save, restore);
COST(lose, make, lose);
