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

// In these a seam, or a vertex on a rim, lies a hair beside the place of the cut, or a corner beside a pole. Without
// healing, seams also miss their poles.
TEST_F(RandomPartsTest, ComeApartWithoutHairs) {
    struct {
        unsigned seed;
        char const *kind, *accuracy;
        bool isHealed = true;
    } const parts[] = {
        {19, "shaft", "6"},      {3, "shaft", "slack"},    {9, "ring", "slack"},      {18, "ball of splines", "slack"},
        {2, "drilled", "slack"}, {14, "drilled", "slack"}, {22, "filleted", "slack"}, {39, "drilled", "slack", false},
        {11, "ball", "6", false}};
    for (auto const& part : parts) {
        random_kind const& kind = *std::ranges::find(random_kinds(), std::string(part.kind), &random_kind::name);
        Accuracy const& accuracy = *std::ranges::find(accuracies, std::string(part.accuracy), &Accuracy::name);
        EXPECT_EQ(RandomImport({.seed = part.seed,
                                .kind = kind,
                                .accuracy = accuracy,
                                .unit = sourceUnits[0],
                                .isHealed = part.isHealed,
                                .isCutOpen = true})
                      .fault(),
                  "")
            << part.seed << ' ' << part.kind;
    }
}

// Free forms, and faces that come alone, have their seams and tips at the mercy of each edge's own numbers.
TEST_F(RandomPartsTest, ArriveWholeWhateverTheirFormAndWay) {
    Accuracy const &slack = accuracies[7], &six = accuracies[3];
    unsigned turn = 0;
    auto const expect = [&](random_kind const& kind, Accuracy const& accuracy, bool isTrimmed) {
        SourceUnit const& unit = sourceUnits[turn % std::size(sourceUnits)];
        Pipeline const& format = pipelines[turn % std::size(pipelines)];
        ++turn;
        SCOPED_TRACE(testing::Message() << turn << ", " << kind.name << ", " << accuracy.name << ", in " << unit.name
                                        << ", from " << format.name << (isTrimmed ? ", face by face" : ""));
        EXPECT_EQ(RandomImport({turn, kind, accuracy, unit, &format, true, {}, isTrimmed}).fault(), "");
    };
    for (random_kind const& kind : free_form_kinds())
        for (Accuracy const& accuracy : {accuracies[0], six, slack})
            for (bool const isTrimmed : {false, true}) expect(kind, accuracy, isTrimmed);
    for (random_kind const& kind : random_kinds())
        for (int i = 0; i < 2; ++i) expect(kind, slack, true);
}

// In these both the seam and its vertices lie on the same side of a pole.
TEST_F(RandomPartsTest, ABallKeepsItsAreaWhereItsSeamMissesAPole) {
    random_kind const& ball = *std::ranges::find(random_kinds(), std::string("ball"), &random_kind::name);
    Accuracy const& slack = *std::ranges::find(accuracies, std::string("slack"), &Accuracy::name);
    for (unsigned const seed : {29, 37, 43})
        for (SourceUnit const& unit : sourceUnits)
            EXPECT_EQ(RandomImport({seed, ball, slack, unit}).fault(), "") << seed << " in " << unit.name;
}

} // namespace
