#pragma once

#include <new>
#include <type_traits>
#include <utility>

#pragma GCC visibility push(default)

// Untyped blocks of equal elements, the storage under typed dynamic arrays.
//
// A block knows the size of its elements and nothing of their type. Elements that are more than their bytes
// (texts, handles) need functions that copy, move and destroy them: allocate their block with vornElementOps<T>().
struct VORNElementOps {
    void (*copy)(void* to, void const* from);                 // copy-constructs into raw memory
    void (*move)(void* to, void* from);                       // move-constructs, then destroys the source
    void (*destroy)(void* element);
};
template <class T> VORNElementOps const* vornElementOps() {   // null when T is trivially copyable
    static_assert(alignof(T) <= __STDCPP_DEFAULT_NEW_ALIGNMENT__);
    if constexpr (std::is_trivially_copyable_v<T>) {
        return nullptr;
    } else {
        static constexpr VORNElementOps ops{
            [](void* to, void const* from) { new (to) T(*static_cast<T const*>(from)); },
            [](void* to, void* from) {
                new (to) T(std::move(*static_cast<T*>(from)));
                static_cast<T*>(from)->~T();
            },
            [](void* element) { static_cast<T*>(element)->~T(); }};
        return &ops;
    }
}

struct VORNArrayHeader {
    int count;
    int capacity;
    int elementSize;
    int borrowed;                  // non-zero: the elements are somebody else's, and are not destroyed with the block
    void* data;                    // element i lies i * elementSize bytes after it
    VORNElementOps const* ops;
};

// Adding and inserting make room and raise the count. Plain bytes are stored as well; of other elements the new
// slot is raw memory, into which the caller copy-constructs. Growth frees the old data: a value that may lie in
// the array itself is copied to a local first.
VORNArrayHeader* vornArrayAllocate(int capacity, int elementSize, VORNElementOps const* ops = nullptr);
void vornArrayAdd(VORNArrayHeader*& block, void const* value);
inline int vornArrayCount(VORNArrayHeader const* block) { return block ? block->count : 0; }
void vornArrayClear(VORNArrayHeader*& block);                 // count 0, memory kept; the template destroyed the elements
void vornArrayFree(VORNArrayHeader*& block);                  // releases memory only and nulls the pointer; null is fine
VORNArrayHeader* vornArrayCopy(VORNArrayHeader const* block); // its own elements; null for null
void vornArrayInsertAt(VORNArrayHeader*& block, int index, void const* value);
void vornArrayRemoveAt(VORNArrayHeader*& block, int index);   // the template destroyed that element; the later ones close up

#pragma GCC visibility pop
