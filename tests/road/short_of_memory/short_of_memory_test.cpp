// The road when memory runs out on the way, and stays short while everybody cleans up.
#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <new>

#include "tests/road/road.h"

#pragma GCC diagnostic ignored "-Wmismatched-new-delete" // all of them come from malloc

static std::atomic<long> allocations{0}, firstFailing{0}, lastFailing{0};

void* operator new(std::size_t size, std::nothrow_t const&) noexcept {
    long const number = ++allocations;
    bool const fails = firstFailing <= number && number <= lastFailing;
    return fails ? nullptr : std::malloc(size ? size : 1);
}
void* operator new(std::size_t size) {
    if (void* const memory = operator new(size, std::nothrow)) return memory;
    throw std::bad_alloc();
}
void* operator new[](std::size_t size) { return operator new(size); }
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete[](void* memory) noexcept { operator delete(memory); }
void operator delete(void* memory, std::size_t) noexcept { operator delete(memory); }
void operator delete[](void* memory, std::size_t) noexcept { operator delete(memory); }

namespace {

class RoadsShortOfMemory : public RoadsTest {
protected:
    RoadsShortOfMemory() { choose(sourceFormats[0], targetFormats[0]); }

    // Which allocations of the way fail. Nobody answers for what arrives then.
    void goWithout(long first, long last) {
        firstFailing = allocations + first;
        lastFailing = allocations + last;
        try {
            goOutAndComeBack(arrive(parts));
        } catch (std::exception const&) {
        }
        lastFailing = 0;
    }
    std::string arrival() { return textWithoutNumbers(entitiesOf(goOutAndComeBack(arrive(parts)))); }

private:
    std::vector<RoadPart> const parts{partsWith(9).front()};
};

TEST_F(RoadsShortOfMemory, EndInPeaceAndLeaveTheNextOnesWhole) {
    std::string const all = arrival();
    long const before = allocations;
    arrival();
    long const count = allocations - before;
    for (long first = 1; first < count; first += count / 300 * thinning) {
        SCOPED_TRACE(first);
        goWithout(first, first + 200);
        EXPECT_TRUE(arrival() == all);
    }
}

} // namespace
