// What a pole costs when a B-spline surface comes in, from a hundred poles to a million.
//
// Memory gets slower as a net outgrows the caches. `times_copy` compares with copying the source's definition, measured
// in turn with it: that must not grow with the number of poles.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <memory>
#include <numbers>
#include <vector>

#include "geometry_import/surfaces/VORNTolmSurfaceImporter.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/runtime/numbers.h"
#include "tests/support/scripted_source.h"

namespace {

using Importer = VORNTolmSurfaceImporter;

// Cubic knots, fourfold at both ends and single between. The multiplicities must add up to poles +
// degree + 1: ten poles give 0 four times, 1 to 6 once each and 7 four times, 14 in all. It takes
// at least four poles.
Gk_Partition knots(int poles) {
    constexpr int degree = 3;
    std::vector<Gk_BreakPt> points{{0, degree + 1}};
    for (int i = 1; i < poles - degree; ++i) points.emplace_back(i, 1);
    points.emplace_back(poles - degree, degree + 1);
    return {degree, points};
}

// `side` poles each way, waves all over.
VORNBSplineNetDef3D sheet(int side) {
    VORNPolygonNetWeight3D poles(side);
    for (int i = 0; i < side; ++i)
        for (int j = 0; j < side; ++j)
            poles[i].emplace_back(VORNPoint3D(i, j, std::sin(0.7 * i) * std::cos(0.4 * j)), 1.0);
    return {knots(side), knots(side), poles, false, false, VORNBSplineNetDef3D::NoPole, VORNBSplineNetDef3D::NoPole,
            false};
}

// The weights run 1.0, 1.1, 1.2 and over again along each row and column. As they differ, the
// surface is truly rational, while the weights in sheet are all 1.
VORNBSplineNetDef3D weighted(int side) {
    VORNBSplineNetDef3D net = sheet(side);
    for (int i = 0; i < side; ++i)
        for (int j = 0; j < side; ++j)
            net.controlNet()[i][j] = {net.controlPoint(i, j).GetCoords(), 1.0 + 0.1 * ((i + j) % 3)};
    return net;
}

// Round an axis, with ends that miss each other by little.
VORNBSplineNetDef3D tornTube(int side) {
    VORNPolygonNetWeight3D poles(side);
    for (int i = 0; i < side; ++i)
        for (int j = 0; j < side; ++j) {
            // The last row comes round to the full angle and so meets the first in x and y. What
            // parts them is z: 9e-6 with ten poles a side, and below 1e-5 with any number. The
            // radius grows with side, which keeps neighbouring rows about as far apart in every
            // size.
            double const angle = 2 * std::numbers::pi * i / (side - 1);
            poles[i].emplace_back(VORNPoint3D(side * std::cos(angle), side * std::sin(angle), j + 1e-5 * i / side),
                                  1.0);
        }
    return {knots(side), knots(side), poles, true, false, VORNBSplineNetDef3D::NoPole, VORNBSplineNetDef3D::NoPole,
            false};
}

// Patches side by side that meet in corners, as many sources write them.
VORNBSplineNetDef3D patches(int side) {
    constexpr int degree = 3;
    std::vector<Gk_BreakPt> points{{0, degree + 1}};
    // Rounds down to whole patches, each of which adds three poles to the first one: side 10 gives
    // 3 spans and 10 poles, side 100 gives 33 and 100. An inner knot as often as the degree leaves
    // the patches joined in position only.
    int const spans = (side - 1) / degree, poles = spans * degree + 1;
    for (int i = 1; i < spans; ++i) points.emplace_back(i, degree);
    points.emplace_back(spans, degree + 1);
    Gk_Partition const line(degree, points);
    // Only the poles of this sheet are used; its single knots give way to line.
    VORNPolygonNetWeight3D net = sheet(poles).controlNet();
    return {line, line, net, false, false, VORNBSplineNetDef3D::NoPole, VORNBSplineNetDef3D::NoPole, false};
}

void import(benchmark::State& state, VORNBSplineNetDef3D (*shape)(int side), Importer::SurfaceRepairOpt repair,
            bool checked) {
    using Clock = std::chrono::steady_clock;
    int const side = static_cast<int>(state.range(0));
    ScriptedSource source;
    VORNBSplineNetDef3D const net = shape(side);
    VORNIdentifier const id = source.surface(net);
    // These options are shared by the whole program, so they are set before the first import and
    // reset after the last, or the next benchmark would run with them.
    Ko_OptionDoc::FixCntrlPtCoincidence->SetValue(checked);
    Ko_OptionDoc::FixBadSurfaceClosure->SetValue(checked);

    auto const secondsOf = [](auto const& run) {
        Clock::time_point const begin = Clock::now();
        run();
        return std::chrono::duration<double>(Clock::now() - begin).count();
    };
    // The fastest run of each is kept, since other work on the machine can only make a run slower.
    // Copy and import take turns, so both meet the same conditions.
    double fastest = HUGE_VAL, fastestCopy = HUGE_VAL;
    for (auto _ : state) {
        fastestCopy = std::min(fastestCopy, secondsOf([&] { benchmark::DoNotOptimize(net.Copy()); }));
        double const seconds = secondsOf([&] {
            // The importer and the surface both end inside the measured lambda, so the time
            // includes releasing them.
            Importer importer(&source, id, true, nullptr, VORNMorph3D(25.4), QEBresfit, repair);
            importer.CreateSurface();
            std::unique_ptr<surface> const made(importer.GetSurface());
            if (!made) state.SkipWithError("no surface came in");
        });
        fastest = std::min(fastest, seconds);
        state.SetIterationTime(seconds);
    }
    Ko_OptionDoc::Reset();
    // Inverting the rate turns poles per second into seconds per pole: 100 poles in a millisecond
    // show as 10 microseconds.
    state.counters["per_pole"] = benchmark::Counter(
        static_cast<double>(side) * side, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
    state.counters["times_copy"] = fastest / fastestCopy;
}

} // namespace

// The range is that of side, so the nets have 100, 10,000 and 1,000,000 poles. Manual time makes
// the benchmark count what import reports and leave out the copy.
#define IMPORT(name, ...)                                                                                              \
    BENCHMARK_CAPTURE(import, name, __VA_ARGS__)->RangeMultiplier(10)->Range(10, 1000)->UseManualTime()->MinTime(0.2)
IMPORT(plain, sheet, Importer::RepairDefault, false);
IMPORT(rational, weighted, Importer::RepairDefault, false);
IMPORT(support, sheet, Importer::RepairSupport, false);
IMPORT(smoothed, patches, Importer::RepairSupport, false);
IMPORT(checked, sheet, Importer::RepairDefault, true);
IMPORT(closed_anew, tornTube, Importer::RepairDefault, true);
