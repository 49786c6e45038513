// What the steps of the clean-up cost on a body that hardly needs them: a grid with one short edge.
#include "bench/growth.h"
#include "cleanup/body_cleanup.h"
#include "cleanup/scribe_edges.h"
#include "cleanup/vertex_cleanup.h"
#include "model/ko_bodytag.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/support/broken_bodies.h"

namespace {

// A step changes its body, so each iteration builds a new one in a stream of its own. Only the
// step itself is timed.
void cleanup(benchmark::State& state, char const* name, void (*step)(BODY*)) {
    double fastest = HUGE_VAL;
    for (auto _ : state) {
        HISTORY_STREAM history;
        set_default_stream(&history);
        BODY* const body = make_grid(static_cast<int>(state.range(0)));
        ENTITY_LIST edges;
        api_get_edges(body, edges);
        // 1e-4 is a tenth of the 1e-3 that small_edges and slivers pass as their limit.
        make_short_start(static_cast<EDGE*>(edges[0]), 1e-4);
        double const seconds = secondsOf([&] { step(body); });
        state.SetIterationTime(seconds);
        fastest = std::min(fastest, seconds);
        api_del_entity(body); // the next one finds the same heap
        // The stream ends with this iteration, so it may not stay the default. The body is deleted
        // first, while its stream is still set.
        set_default_stream(nullptr);
    }
    // The first call under a name becomes the base for later ones, so the smallest size has to run
    // first. This may also build a body and clear the default stream, so it stays outside the
    // loop.
    tellGrowth(state, name, fastest);
}

// Turns a member function and its fixed arguments into the plain function pointer that cleanup
// takes: step<&Ko_PostProcessUtil::removeSmallTolerantEdges, true> calls
// removeSmallTolerantEdges(true).
template <auto Member, auto... arguments>
void step(BODY* body) {
    (Ko_PostProcessUtil(Ko_BodyTag::of(body)).*Member)(arguments...);
}

} // namespace

// The step is variadic because the preprocessor splits at commas between angle brackets, as in
// step<..., true>. The sizes are 1000, 10000 and 100000, in that order.
#define CLEANUP(name, ...)                                                                                             \
    BENCHMARK_CAPTURE(cleanup, name, #name, __VA_ARGS__)                                                               \
        ->RangeMultiplier(10)                                                                                          \
        ->Range(1000, 100000)                                                                                          \
        ->Iterations(5)                                                                                                \
        ->UseManualTime()
CLEANUP(small_edges, [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeSmallEdges(1e-3, false); });
CLEANUP(slivers, [](BODY* body) { Ko_PostProcessUtil(Ko_BodyTag::of(body)).removeSliverFaces(1e-3, false); });
CLEANUP(small_tolerant_edges, step<&Ko_PostProcessUtil::removeSmallTolerantEdges, true>);
CLEANUP(curve_forms, step<&Ko_PostProcessUtil::fixCurveForms>);
CLEANUP(surface_forms, step<&Ko_PostProcessUtil::fixSurfaceForms>);
CLEANUP(closed_curves, step<&Ko_PostProcessUtil::MakeCurvesClosed>);
CLEANUP(edges_at_poles, step<&Ko_PostProcessUtil::splitEdgesAtPole>);
CLEANUP(scribes, [](BODY* body) { Ko_ScribeRem(Ko_BodyTag::of(body)).removeScribes(true); });
CLEANUP(redundant_vertices, [](BODY* body) { Ko_VertexUtil(body).removeRedundantVertices(); });
CLEANUP(doubled_vertices, [](BODY* body) { Ko_VertexUtil(body).remDuplVerticesByChangeVertGeom(); });
CLEANUP(standard_repair, [](BODY* body) { Ko_BodyTag::of(body)->doStandardRepair(); });
