// Counts what goes through new and delete while somebody watches.
#include "bench/heap_peak.h"

#include <malloc.h>

#include <atomic>
#include <cstdlib>
#include <new>

namespace {

std::atomic<bool> watched{false};
std::atomic<long> held{0}, most{0}; // bytes, beside what was there before

void* counted(void* memory) {
    if (!memory) throw std::bad_alloc();
    if (!watched.load(std::memory_order_relaxed)) return memory;
    long const now = held += static_cast<long>(malloc_usable_size(memory));
    // A failed exchange reloads top with the current peak, so the loop ends once another thread
    // has stored one at least as high.
    for (long top = most; now > top && !most.compare_exchange_weak(top, now);) {
    }
    return memory;
}

void release(void* memory) {
    // The size has to be read before the block is freed. A block from before the watch is
    // subtracted too, so held can fall below zero.
    if (watched.load(std::memory_order_relaxed)) held -= static_cast<long>(malloc_usable_size(memory));
    std::free(memory);
}

} // namespace

void watchHeap() {
    held = most = 0;
    watched = true;
}

double heapPeak() {
    watched = false;
    return static_cast<double>(most) / 1024;
}

// malloc may answer null for zero bytes, which counted would take for exhausted memory.
void* operator new(std::size_t size) { return counted(std::malloc(size ? size : 1)); }
void operator delete(void* memory) noexcept { release(memory); }
void operator delete(void* memory, std::size_t) noexcept { release(memory); }
