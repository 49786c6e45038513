#pragma once

#include <atomic>
#include <cstdlib>
#include <new>

// Replaces the program's allocation by one that fails where a test says. One source of a program may include it.
//
//     firstFailing = allocations + 1, lastFailing = LONG_MAX;        // there is none from now on
//     lastFailing = 0;                                               // there is again

inline std::atomic<long> allocations{0}, firstFailing{0}, lastFailing{0};  // counted from the program's start

#pragma GCC diagnostic ignored "-Wmismatched-new-delete"             // all of them come from malloc

void* operator new(std::size_t size, std::nothrow_t const&) noexcept
{
    long const number = ++allocations;
    bool const fails  = firstFailing <= number && number <= lastFailing;
    return fails ? nullptr : std::malloc(size ? size : 1);
}
void* operator new(std::size_t size)
{
    if (void* const memory = operator new(size, std::nothrow)) return memory;
    throw std::bad_alloc();
}
void* operator new[](std::size_t size) { return operator new(size); }
void  operator delete(void* memory) noexcept { std::free(memory); }
void  operator delete[](void* memory) noexcept { operator delete(memory); }
void  operator delete(void* memory, std::size_t) noexcept { operator delete(memory); }
void  operator delete[](void* memory, std::size_t) noexcept { operator delete(memory); }
