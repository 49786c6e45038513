/*
 * Keeps elements of one size in a single raw allocation that doubles when it is full. Elements
 * with an ops table are moved and copied through it, others as plain bytes. Memory and count are
 * handled here, while constructing an inserted element with ops and destroying a removed one are
 * left to the caller.
 */
#include "platform/framework/base/arrays.h"

#include <algorithm>
#include <cassert>
#include <cstring>
#include <limits>
#include <memory>

namespace {

char* element(VORNArrayHeader const* block, int index) {
    return static_cast<char*>(block->data) + static_cast<std::size_t>(index) * block->elementSize;
}

// Widened before multiplying: 300,000,000 elements of 8 bytes are 2,400,000,000 bytes, more than
// an int holds.
std::size_t bytes(VORNArrayHeader const* block, int elements) {
    return static_cast<std::size_t>(elements) * block->elementSize;
}

void moveElements(VORNArrayHeader const* block, char* to, char* from, int count) {
    if (count == 0) return;
    if (!block->ops) {
        std::memmove(to, from, bytes(block, count));
        return;
    }
    // Source and target may overlap: start at the end towards which the elements go.
    bool const upwards = to > from;
    // Each move fills a raw slot and leaves its source raw for the next one. Inserting at 1 among
    // four elements moves 3 to 4, 2 to 3, then 1 to 2; the other order would construct over live
    // elements.
    for (int i = 0; i < count; ++i) {
        std::size_t const offset = bytes(block, upwards ? count - 1 - i : i);
        block->ops->move(to + offset, from + offset);
    }
}

// Capacity goes 0, 4, 8, 16 and so on, and from above half the int range straight to its maximum.
// The new memory is allocated before the old is touched, so a failure there leaves the block
// intact.
void grow(VORNArrayHeader* block) {
    constexpr int most = std::numeric_limits<int>::max();
    if (block->capacity == most) throw std::bad_alloc();
    int const capacity = block->capacity > most / 2 ? most : std::max(4, 2 * block->capacity);
    auto* const data = static_cast<char*>(::operator new(bytes(block, capacity)));
    moveElements(block, data, element(block, 0), block->count);
    ::operator delete(block->data);
    block->data = data;
    block->capacity = capacity;
}

} // namespace

VORNArrayHeader* vornArrayAllocate(int capacity, int elementSize, VORNElementOps const* ops) {
    // The unique_ptr frees the header if allocating the data throws.
    auto block =
        std::make_unique<VORNArrayHeader>(VORNArrayHeader{0, std::max(capacity, 0), elementSize, 0, nullptr, ops});
    if (block->capacity > 0) block->data = ::operator new(bytes(block.get(), block->capacity));
    return block.release(); // the caller's, until vornArrayFree
}

void vornArrayAdd(VORNArrayHeader*& block, void const* value) { vornArrayInsertAt(block, block->count, value); }

void vornArrayClear(VORNArrayHeader*& block) {
    if (block) block->count = 0;
}

void vornArrayFree(VORNArrayHeader*& block) {
    if (!block) return;
    ::operator delete(block->data);
    delete block;
    block = nullptr;
}

VORNArrayHeader* vornArrayCopy(VORNArrayHeader const* block) {
    if (!block) return nullptr;
    VORNArrayHeader* copy = vornArrayAllocate(block->count, block->elementSize, block->ops);
    if (!block->ops) {
        if (block->count > 0) std::memcpy(copy->data, block->data, bytes(block, block->count));
        copy->count = block->count;
        return copy;
    }
    try {
        // The count rises only after an element is complete, so the handler destroys just the
        // finished ones: if the copy of element 2 throws, 0 and 1.
        for (; copy->count < block->count; ++copy->count)
            block->ops->copy(element(copy, copy->count), element(block, copy->count));
    } catch (...) {
        for (int i = 0; i < copy->count; ++i) block->ops->destroy(element(copy, i));
        vornArrayFree(copy);
        throw;
    }
    return copy;
}

void vornArrayInsertAt(VORNArrayHeader*& block, int index, void const* value) {
    assert(block && index >= 0 && index <= block->count);
    // Room comes first, since the last element moves one slot beyond the count. Growing replaces
    // the data, so element addresses taken earlier no longer hold.
    if (block->count == block->capacity) grow(block);
    moveElements(block, element(block, index + 1), element(block, index), block->count - index);
    if (!block->ops) std::memcpy(element(block, index), value, block->elementSize);
    ++block->count;
}

void vornArrayRemoveAt(VORNArrayHeader*& block, int index) {
    assert(block && index >= 0 && index < block->count);
    moveElements(block, element(block, index), element(block, index + 1), block->count - index - 1);
    --block->count;
}
