// What it costs a host to walk a body down to its vertices through the exporter.
//
// `times_bare` compares it with the same walk over bare kernel pointers: 5 is the limit, at every size.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdint>

#include "model/VORNTolmBRepExporter.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/runtime/history.h"
#include "tests/support/sample_bodies.h"

namespace {

using Id = VORNIdentifier;

// The address itself is the number, so the walks agree only if an identifier's native entity has
// the same address as the kernel's vertex pointer.
std::uintptr_t numberOf(void const* pointer) { return reinterpret_cast<std::uintptr_t>(pointer); }

// Combining the two ends by exclusive or makes their order irrelevant: 0x10 and 0x30 give 0x20
// either way round. An edge that starts and ends at the same vertex adds zero. The sum is
// unsigned, so it may wrap around without harm to the comparison.
std::uintptr_t walkPointers(BODY* body) {
    std::uintptr_t met = 0;
    for (LUMP* lump = body->lump(); lump; lump = lump->next())
        for (SHELL* shell = lump->shell(); shell; shell = shell->next())
            for (FACE* face = shell->face(); face; face = face->next())
                for (LOOP* loop = face->loop(); loop; loop = loop->next()) {
                    COEDGE* coedge = loop->start();
                    do {
                        EDGE const* const edge = coedge->edge();
                        met += numberOf(edge->start()) ^ numberOf(edge->end());
                    } while ((coedge = coedge->next()) != loop->start());
                }
    return met;
}

// Identifiers that serve one step of the walk after the other, or new ones for each.
enum class Identifiers { Kept, New };

// Only the four identifiers of the innermost step differ between the two modes; those of shell,
// face and loop are reused in both. The mode is tested at each coedge, so that test is part of
// both times.
std::uintptr_t walkIdentifiers(VORNBRepExporter& exporter, Id const& body, Identifiers identifiers) {
    struct Step {
        Id coedge, edge, start, end;
    } kept;
    std::uintptr_t met = 0;
    // Each count is written again for every new owner before its loop reads it.
    int shells = 0, faces = 0, loops = 0, coedges = 0;
    Id shell, face, loop;
    exporter.GetNumberOfShellsFromBody(body, shells);
    for (int s = 0; s < shells; ++s) {
        exporter.GetShellFromBodyAt(body, s, shell);
        exporter.GetNumberOfFacesFromShell(shell, faces);
        for (int f = 0; f < faces; ++f) {
            exporter.GetFaceFromShellAt(shell, f, face);
            exporter.GetNumberOfLoopsFromFace(face, loops);
            for (int l = 0; l < loops; ++l) {
                exporter.GetLoopFromFaceAt(face, l, loop);
                exporter.GetNumberOfCoedgesFromLoop(loop, coedges);
                for (int c = 0; c < coedges; ++c) {
                    // Both modes make the same four calls through this, so they differ only in
                    // where the identifiers live.
                    auto const take = [&](Step& step) {
                        exporter.GetCoedgeFromLoopAt(loop, c, step.coedge);
                        exporter.GetEdgeFromCoedge(step.coedge, step.edge);
                        exporter.GetEdgeStartVertex(step.edge, step.start);
                        exporter.GetEdgeEndVertex(step.edge, step.end);
                        met += numberOf(step.start.GetNativeEntity()) ^ numberOf(step.end.GetNativeEntity());
                    };
                    if (identifiers == Identifiers::Kept) {
                        take(kept);
                    } else {
                        // Four identifiers are built and destroyed again for every coedge.
                        Step own;
                        take(own);
                    }
                }
            }
        }
    }
    return met;
}

// Small models are walked as often as it takes for caches and predictions to settle.
template <class Work>
double fastest(int faces, Work const& work) {
    using Clock = std::chrono::steady_clock;
    double best = HUGE_VAL;
    // 1000 faces are walked 500 times, 100000 only 5 times. The number of faces must be positive,
    // or the loop would never advance.
    for (int walked = 0; walked < 500000; walked += faces) {
        Clock::time_point const begin = Clock::now();
        benchmark::DoNotOptimize(work());
        best = std::min(best, std::chrono::duration<double>(Clock::now() - begin).count());
    }
    return best;
}

void exportWalk(benchmark::State& state) {
    HISTORY_STREAM history;
    set_default_stream(&history);
    {
        // The inner block ends the handles to document and exporter while the stream is still the
        // default and alive.
        int const faces = static_cast<int>(state.range(0));
        BODY* const model = make_grid(faces);
        VORNHandleOf<VORNTolmDocument> const document(new VORNTolmDocument(list_of({model})));
        VORNHandleOf<VORNTolmBRepExporter> const exporter(new VORNTolmBRepExporter(document));
        exporter->DoPreProcess();
        Id body;
        exporter->GetBodyAt(0, body);
        // Runs before the walks because they need a prepared body. It is repeated like them, and
        // the last repetition leaves the body ready.
        double const preparation = fastest(faces, [&] { return exporter->PreProcessBody(body).GetCode(); });
        double walk = HUGE_VAL;
        for (auto _ : state) {
            // An iteration reports the fastest of its many walks, and the ratio below uses the
            // best of all iterations.
            double const seconds = fastest(faces, [&] { return walkIdentifiers(*exporter, body, Identifiers::Kept); });
            state.SetIterationTime(seconds);
            walk = std::min(walk, seconds);
        }
        double const withNew = fastest(faces, [&] { return walkIdentifiers(*exporter, body, Identifiers::New); });
        double const bare = fastest(faces, [&] { return walkPointers(model); });
        // Compared once and outside the timing, so the check adds nothing to the figures.
        if (walkIdentifiers(*exporter, body, Identifiers::Kept) != walkPointers(model))
            state.SkipWithError("the walks differ");
        // All three figures share the bare walk as divisor: 4 ms against 1 ms gives 4.
        state.counters["times_bare"] = walk / bare;
        state.counters["new_identifiers_times_bare"] = withNew / bare;
        state.counters["preparation_times_bare"] = preparation / bare;
        model->lose();
    }
    set_default_stream(nullptr);
}

} // namespace

// Five iterations are enough, as each holds many walks: 2500 in all for 1000 faces and 25 for
// 100000.
BENCHMARK(exportWalk)->Arg(1000)->Arg(100000)->Iterations(5)->UseManualTime();
