#include "tests/road/random_parts/random_import.h"

#include <gtest/gtest.h>

#include "tests/support/default_options.h"

namespace {

class RandomPartsTest : public DefaultOptionsTest {};

// Each kind with each accuracy in every unit, through one format after the other.
TEST_F(RandomPartsTest, ArriveWithTheirAreaAndVolume) {
    unsigned turn = 0;
    for (random_kind const& kind : random_kinds())
        for (Accuracy const& accuracy : accuracies)
            for (SourceUnit const& unit : sourceUnits) {
                Pipeline const& format = pipelines[turn++ % std::size(pipelines)];
                SCOPED_TRACE(testing::Message() << turn << ' ' << kind.name << ' ' << accuracy.name << ' ' << unit.name << ' ' << format.name);
                EXPECT_EQ(RandomImport({turn, kind, accuracy, unit, &format}).fault(), "");
            }
}

} // namespace
