// The library's hash containers beside the standard ones. These keep pointers in the order of their addresses, which
// makes them quick where keys are asked for as they were made; `true` mixes the keys first.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <memory>
#include <random>
#include <unordered_map>
#include <vector>

#include "foundation/hash_map.h"

namespace {

// The fields are never read: they only give each key's address the spacing of an object of 96
// bytes, with doubles of eight.
struct Entity {
    double fields[12];
};

// Each entity is allocated by itself, so shuffling the vector moves the owning pointers but leaves
// the addresses that serve as keys unchanged.
std::vector<std::unique_ptr<Entity>> entities(std::int64_t count) {
    std::vector<std::unique_ptr<Entity>> made(count);
    for (auto& each : made) each = std::make_unique<Entity>();
    return made;
}

// Has the same two methods as Standard, so that fill and find can take either. A key must be
// present when it is looked up, since the result is dereferenced unchecked.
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
        // A new map each time, so growing from empty and destruction are both measured.
        Map map;
        for (auto const& key : keys) map.add(key.get(), 1);
        benchmark::DoNotOptimize(map);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

template <class Map, bool mixed = false>
void find(benchmark::State& state) {
    auto keys = entities(state.range(0));
    Map map;
    for (auto const& key : keys) map.add(key.get(), 1);
    // Mixed only after the map is filled, so both variants search a map built in the same order.
    // The fixed seed repeats the same order in every run.
    if (mixed) std::shuffle(keys.begin(), keys.end(), std::mt19937(1));
    for (auto _ : state)
        for (auto const& key : keys) benchmark::DoNotOptimize(map.find(key.get()));
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

} // namespace

// The sizes are 10, 100, 10000 and 100000: both ends of the range and the powers of 100 between
// them.
BENCHMARK(fill<Ours>)->RangeMultiplier(100)->Range(10, 100000);
BENCHMARK(fill<Standard>)->RangeMultiplier(100)->Range(10, 100000);
BENCHMARK(find<Ours>)->RangeMultiplier(100)->Range(10, 100000);
BENCHMARK(find<Standard>)->RangeMultiplier(100)->Range(10, 100000);
BENCHMARK_TEMPLATE(find, Ours, true)->RangeMultiplier(100)->Range(10, 100000);
BENCHMARK_TEMPLATE(find, Standard, true)->RangeMultiplier(100)->Range(10, 100000);
