/*
 * Runs the roads with four threads and holds the outcome against the same trip without them.
 * OnThreads wraps a fixture, raises the thread count before the test body and sets it to one when
 * the fixture goes, also after a failed test.
 */
#include <gtest/gtest.h>

#include "platform/kernel/runtime/threads.h"
#include "tests/road/road.h"
#include "tests/support/model_texts.h"

namespace {

template <class Base>
class OnThreads : public Base {
protected:
    OnThreads() { set_thread_count(4); }
    ~OnThreads() override { set_thread_count(1); }
};
using RoadsThreads = OnThreads<RoadsTest>;
using BrokenRoadsThreads = OnThreads<BrokenRoadsTest>;

TEST_F(RoadsThreads, GiveWhatOneThreadGives) {
    for (std::size_t i = 0; i < std::size(sourceFormats); i += 3) {
        SCOPED_TRACE(sourceFormats[i].name);
        choose(sourceFormats[i], targetFormats[i % std::size(targetFormats)]);
        std::vector<RoadPart> const parts = partsWith(i);
        std::string texts[2];
        // The bool is the index too: texts[0] comes without threads, texts[1] with them.
        for (bool const onThreads : {false, true})
            texts[onThreads] =
                textWithoutNumbers(entitiesOf(goOutAndComeBack(saveAndRestore(arrive(parts, onThreads)), onThreads)));
        EXPECT_TRUE(texts[0] == texts[1]);
        EXPECT_TRUE(isWhole);
    }
}

TEST_F(BrokenRoadsThreads, LeaveNothingBehindWheneverTheUserCancels) { cancelAtEach(6 * thinning, true); }

} // namespace
