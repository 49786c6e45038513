// The road when memory runs out on the way, and stays short while everybody cleans up.
#include <gtest/gtest.h>

#include "tests/road/road.h"
#include "tests/support/scarce_memory.h"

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
