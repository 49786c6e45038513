// The library's hash containers beside the standard ones.
#include <benchmark/benchmark.h>

#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/hash_map.h"

namespace {

struct Entity {
    double fields[12];
};

std::vector<std::unique_ptr<Entity>> entities(std::int64_t count) {
    std::vector<std::unique_ptr<Entity>> made(count);
    for (auto& each : made) each = std::make_unique<Entity>();
    return made;
}

struct Ours {
    VORNHashMap<Entity*, int> map;
    void add(Entity* key, int value) { map.Add(key, value); }
    int find(Entity* key) { return *map.Find(key); }
};

struct Standard {
    std::unordered_map<Entity*, int> map;
    void add(Entity* key, int value) { map.emplace(key, value); }
    int find(Entity* key) { return map.find(key)->second; }
};

template <class Map>
void fill(benchmark::State& state) {
    auto const keys = entities(state.range(0));
    for (auto _ : state) {
        Map map;
        for (auto const& key : keys) map.add(key.get(), 1);
        benchmark::DoNotOptimize(map);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

template <class Map>
void find(benchmark::State& state) {
    auto const keys = entities(state.range(0));
    Map map;
    for (auto const& key : keys) map.add(key.get(), 1);
    for (auto _ : state)
        for (auto const& key : keys) benchmark::DoNotOptimize(map.find(key.get()));
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

} // namespace

BENCHMARK(fill<Ours>)->RangeMultiplier(100)->Range(10, 100000);
BENCHMARK(fill<Standard>)->RangeMultiplier(100)->Range(10, 100000);
BENCHMARK(find<Ours>)->RangeMultiplier(100)->Range(10, 100000);
BENCHMARK(find<Standard>)->RangeMultiplier(100)->Range(10, 100000);
