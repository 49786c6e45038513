// What it costs to walk a body down to its vertices through the exporter.
//
// `times_bare` compares with the same walk over the kernel's pointers, measured in turn with it: 5 is the limit.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>

#include "body_export/VORNTolmBRepExporter.h"
#include "platform/connector/tolm_document.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/editing.h"
#include "tests/support/sample_bodies.h"

namespace {

using Ids = VORNBRepExporter;
using Tags = VORNDefaultBRepExporter;
using Id = VORNIdentifier;

// Each walk meets a vertex as often as a coedge has it for an end, and adds up the numbers of those it meets.
long numberOf(void* vertex) { return static_cast<VERTEX*>(static_cast<ENTITY*>(vertex))->number(); }

// Gives the sum that the other walks must reach. Lumps, shells, faces and loops end in null, but
// coedges form a ring, so that walk stops when it is back at the start and needs at least one
// coedge. A cube has 6 faces of 4 coedges, so 48 numbers are added.
long walkBare(BODY* body) {
    long sum = 0;
    for (LUMP const* lump = body->lump(); lump; lump = lump->next())
        for (SHELL const* shell = lump->shell(); shell; shell = shell->next())
            for (FACE const* face = shell->face(); face; face = face->next())
                for (LOOP const* loop = face->loop(); loop; loop = loop->next()) {
                    COEDGE const* coedge = loop->start();
                    do sum += numberOf(coedge->edge()->start()) + numberOf(coedge->edge()->end());
                    while ((coedge = coedge->next()) != loop->start());
                }
    return sum;
}

// A host may let one identifier serve step after step, or take a new one each time.
enum class Identifiers { Kept, New };

// With New, the identifier is replaced by an empty one before the exporter writes to it. With
// Kept, the branch is compiled out and the old content is simply overwritten.
template <Identifiers identifiers>
Id& next(Id& id) {
    if constexpr (identifiers == Identifiers::New) id = Id();
    return id;
}

// Asks for the count and then for each part by index, through pointers to the exporter's methods.
// Index is deduced, so it fits whatever index type the method takes.
template <Identifiers identifiers, class Index, class Visit>
void forEach(Ids& exporter, Id const& owner, QEBIResult (Ids::*count)(Id const&, int&),
             QEBIResult (Ids::*at)(Id const&, Index, Id&), Visit const& visit) {
    // Starts at zero, so nothing is visited if the call leaves it untouched.
    int n = 0;
    (exporter.*count)(owner, n);
    // One identifier serves all parts of this owner; the next owner's call starts with another,
    // even with Kept.
    Id part;
    for (int i = 0; i < n; ++i) {
        (exporter.*at)(owner, i, next<identifiers>(part));
        visit(part);
    }
}

// The unused body parameter gives this the same signature as walkByTag, so that walk can call
// either.
template <Identifiers identifiers>
long walkByIdentifier(Tags& tags, BODY*) {
    // Going through the base class selects the methods that take identifiers, not those of the
    // same names that take bare pointers.
    Ids& exporter = tags;
    auto const each = [&](auto const&... arguments) { forEach<identifiers>(exporter, arguments...); };
    long sum = 0;
    // These outlast all the nested calls, so with Kept one edge and one vertex serve the whole
    // walk. The start vertex must be read before the end vertex overwrites it.
    Id body, edge, vertex;
    exporter.GetBodyAt(0, body);
    each(body, &Ids::GetNumberOfShellsFromBody, &Ids::GetShellFromBodyAt, [&](Id const& shell) {
        each(shell, &Ids::GetNumberOfFacesFromShell, &Ids::GetFaceFromShellAt, [&](Id const& face) {
            each(face, &Ids::GetNumberOfLoopsFromFace, &Ids::GetLoopFromFaceAt, [&](Id const& loop) {
                each(loop, &Ids::GetNumberOfCoedgesFromLoop, &Ids::GetCoedgeFromLoopAt, [&](Id const& coedge) {
                    exporter.GetEdgeFromCoedge(coedge, next<identifiers>(edge));
                    exporter.GetEdgeStartVertex(edge, next<identifiers>(vertex));
                    sum += numberOf(vertex.GetNativeEntity());
                    exporter.GetEdgeEndVertex(edge, next<identifiers>(vertex));
                    sum += numberOf(vertex.GetNativeEntity());
                });
            });
        });
    });
    return sum;
}

// The counterpart for bare pointers: counts and parts come back as return values, so no identifier
// is built or assigned.
template <class Visit>
void forEach(Tags const& exporter, void* owner, int (Tags::*count)(void*) const, void* (Tags::*at)(void*, int) const,
             Visit const& visit) {
    int const n = (exporter.*count)(owner);
    for (int i = 0; i < n; ++i) visit((exporter.*at)(owner, i));
}

// Goes from the body straight to its faces, without the shells between. The sum doesn't depend on
// the order in which faces come, so it still has to equal the bare one.
long walkByTag(Tags& exporter, BODY* body) {
    long sum = 0;
    forEach(exporter, body, &Tags::GetNumberOfFacesFromBody, &Tags::GetFaceFromBodyAt, [&](void* face) {
        forEach(exporter, face, &Tags::GetNumberOfLoopsFromFace, &Tags::GetLoopFromFaceAt, [&](void* loop) {
            forEach(exporter, loop, &Tags::GetNumberOfCoedgesFromLoop, &Tags::GetCoedgeFromLoopAt, [&](void* coedge) {
                void* const edge = exporter.GetEdgeFromCoedge(coedge);
                sum += numberOf(exporter.GetEdgeStartVertex(edge)) + numberOf(exporter.GetEdgeEndVertex(edge));
            });
        });
    });
    return sum;
}

void walk(benchmark::State& state, long (*walkThrough)(Tags&, BODY*)) {
    using Clock = std::chrono::steady_clock;
    BODY* const body = make_grid(static_cast<int>(state.range(0)));
    VORNDocumentHandle const document(new VORNTolmDocument(list_of({body})));
    Ids* made = nullptr;
    VORNCreateTolmBRepExporter(document, &made);
    // The factory hands out the base interface; walkByTag needs the derived class with the pointer
    // methods.
    VORNHandleOf<Tags> const exporter(dynamic_cast<Tags*>(made));
    exporter->DoPreProcess();
    Id id;
    exporter->GetBodyAt(0, id);
    // The body is prepared before any timing, so the figures hold the walk alone.
    exporter->PreProcessBody(id);

    // Hands the sum out beside the time; comparing the sums below also keeps the compiler from
    // dropping a walk as unused.
    auto const secondsOf = [](auto const& run, long& sum) {
        Clock::time_point const begin = Clock::now();
        sum = run();
        return std::chrono::duration<double>(Clock::now() - begin).count();
    };
    double fastest = HUGE_VAL, fastestBare = HUGE_VAL;
    for (auto _ : state) {
        long sum = 0, bareSum = 0;
        fastestBare = std::min(fastestBare, secondsOf([&] { return walkBare(body); }, bareSum));
        double const seconds = secondsOf([&] { return walkThrough(*exporter, body); }, sum);
        if (sum != bareSum) state.SkipWithError("the walks met different vertices");
        fastest = std::min(fastest, seconds);
        state.SetIterationTime(seconds);
    }
    // The rate is faces times iterations over the total time, and inverting it gives seconds per
    // face: 1000 faces in 10 iterations taking 0.01 s together give 1e-6.
    state.counters["per_face"] =
        benchmark::Counter(static_cast<double>(state.range(0)),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
    // Each fastest time is taken on its own, so the two may come from different iterations: 3 ms
    // against 1 ms gives 3.
    state.counters["times_bare"] = fastest / fastestBare;
    // The exporter finishes with the body before it is deleted.
    exporter->PostProcessBody(id);
    api_del_entity(body);
}

} // namespace

BENCHMARK_CAPTURE(walk, by_identifier, walkByIdentifier<Identifiers::Kept>)->Arg(1000)->Arg(100000)->UseManualTime();
BENCHMARK_CAPTURE(walk, by_new_identifiers, walkByIdentifier<Identifiers::New>)
    ->Arg(1000)
    ->Arg(100000)
    ->UseManualTime();
BENCHMARK_CAPTURE(walk, by_tag, walkByTag)->Arg(1000)->Arg(100000)->UseManualTime();
