/*
 * Wraps malloc and free and counts the blocks given out as well as starts and stops; the counts
 * are only reported and steer nothing here.
 */
#include "platform/kernel/runtime/memory.h"

#include <atomic>
#include <cstdlib>

#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"

namespace {
constinit std::atomic<long> blocks{0};
constinit std::atomic<int> starts{0};
} // namespace

void* tolm_allocate(std::size_t size, int, char const*, int) {
    TOLMExceptionCheck("tolm_allocate");
    // malloc(0) may return null, which would pass for a failure, so an empty request takes one
    // byte.
    void* const memory = std::malloc(size ? size : 1);
    if (!memory) sys_error(qebtolm_mmgr_errmod.message_code(8));
    blocks.fetch_add(1, std::memory_order_relaxed);
    return memory;
}

void tolm_discard(void* memory, int, std::size_t) {
    // Leaves before the count, since null was never counted.
    if (!memory) return;
    blocks.fetch_sub(1, std::memory_order_relaxed);
    std::free(memory);
}

void initialize_mmgr_system() { ++starts; }
void terminate_mmgr_system() { --starts; }
int mmgr_starts() { return starts; }
long allocated_blocks() { return blocks.load(std::memory_order_relaxed); }
