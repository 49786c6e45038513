#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <type_traits>

#pragma GCC visibility push(default)

// The kernel's heap. Arrays that a kernel function hands out come from it: give them back with tolm_discard, or hold them
// in a tolm_array_ptr. An allocation that fails raises, so no result is ever null. Kinds, sizes and places are not read.
void* tolm_allocate(std::size_t size, int kind = 0, char const* source = nullptr, int line = 0);
void  tolm_discard(void* memory, int kind = 0, std::size_t size = 0);     // null: nothing

template<class T>
T* tolm_array(std::size_t count)                                          // value-initialised
{
    static_assert(std::is_trivially_destructible_v<T>, "tolm_discard runs no destructors");
    if (count > SIZE_MAX / sizeof(T)) count = SIZE_MAX / sizeof(T);       // no such heap: the allocation fails
    T* const array = static_cast<T*>(tolm_allocate(count * sizeof(T)));
    std::uninitialized_value_construct_n(array, count);
    return array;
}

struct tolm_discarder { void operator()(void* memory) const { tolm_discard(memory); } };
template<class T> using tolm_array_ptr = std::unique_ptr<T[], tolm_discarder>;

struct kernel_object {                                                    // allocates its heirs on this heap
    static void* operator new(std::size_t size)     { return tolm_allocate(size); }
    static void* operator new[](std::size_t size)   { return tolm_allocate(size); }
    static void  operator delete(void* memory)      { tolm_discard(memory); }
    static void  operator delete[](void* memory)    { tolm_discard(memory); }
};

// Starts are merely counted: the heap works before the first and after the last. A source unit that registers something
// while its library loads begins with `static mmgr_start const start;`.
void initialize_mmgr_system();
void terminate_mmgr_system();
struct mmgr_start {                                                       // one counted start
    mmgr_start()  { initialize_mmgr_system(); }
    ~mmgr_start() { terminate_mmgr_system(); }
};

int  mmgr_starts();                                                       // starts without a stop yet
long allocated_blocks();                                                  // given out and not yet discarded

#pragma GCC visibility pop
