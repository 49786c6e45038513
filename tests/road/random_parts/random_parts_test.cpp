#include "tests/road/random_parts/random_import.h"

#include <gtest/gtest.h>

#include "tests/support/default_options.h"

namespace {

class RandomPartsTest : public DefaultOptionsTest {};

// Each kind, told in each way; units and formats take turns. No part comes twice.
TEST_F(RandomPartsTest, ArriveWithTheirAreaAndVolume) {
    unsigned turn = 0;
    for (random_kind const& kind : random_kinds())
        for (Accuracy const& accuracy : accuracies) {
            SourceUnit const& unit = sourceUnits[turn % std::size(sourceUnits)];
            Pipeline const& format = pipelines[turn % std::size(pipelines)];
            ++turn;
            SCOPED_TRACE(testing::Message() << turn << ", " << kind.name << ", " << accuracy.name << ", in "
                                            << unit.name << ", from " << format.name);
            EXPECT_EQ(RandomImport({turn, kind, accuracy, unit, &format}).fault(), "");
        }
}

} // namespace
