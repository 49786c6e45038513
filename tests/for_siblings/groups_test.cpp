/*
 * Checks how selection sets are found by name and how groups answer questions about their kind.
 * The importer is given its list once but looks at the groups again at each request, so deaths and
 * new names that come later count. The query functions answer through an outcome and an integer
 * argument, which have to be read together.
 */
#include <gtest/gtest.h>

#include "for_siblings/VORNTolmSelectionSetImporter.h"
#include "for_siblings/group_queries.h"
#include "platform/connector/attrib_transfer.h"
#include "tests/support/groups.h"

namespace {

TEST(SelectionSetImporterTest, FindsTheFirstThatLivesAndHasTheName) {
    QEBGROUP *const gone = selectionSet("roof"), *const renamed = selectionSet("walls"),
                    *const roof = selectionSet("roof");
    VORNDynamicArray<QEBGROUP*> sets;
    for (QEBGROUP* const each : {gone, renamed, roof}) sets.add(each);
    VORNTolmSelectionSetImporter importer;
    EXPECT_TRUE(importer.SetSelectionSetList(sets));
    // The loss and the renaming come after the list was handed over, so names remembered at that
    // time would give wrong answers.
    gone->lose();
    Ko_AttribTransfer::setLabel(renamed, "floor");
    std::pair<char const*, QEBGROUP*> const cases[] = {{"roof", roof}, {"floor", renamed}, {"walls", nullptr}};
    for (auto const& [name, set] : cases) {
        // It starts with a group that is no right answer, which shows that a miss sets it to null.
        QEBGROUP* found = gone;
        EXPECT_EQ(importer.GetSelectionSet(name, found), set ? VORN_S_OK : VORN_E_FAIL) << name;
        EXPECT_EQ(found, set) << name;
    }
}

// The kernel's manner of asking: 1 and 0 are answers, and whoever has no kind at all gives none.
TEST(GroupQueriesTest, TellWhatAGroupIs) {
    // A value that no query gives, so that an argument left alone can be told from the answer 0.
    constexpr int untouched = -7;
    auto const filterOf = [](int type) {
        QEBGROUP* const filter = layerFilter();
        Ko_AttribTransfer::setLayerFilterType(filter, type);
        return filter;
    };
    struct Row {
        char const* name;
        ENTITY* group;
        bool hasKind;
        int isLayer, isFilter, isSet, isAll;
    };
    // For the body the first three queries fail and still write 0. The last one answers for
    // filters alone and otherwise leaves its argument as it was.
    for (Row const& row : {Row{"layer", layer(3), true, 1, 0, 0, untouched},
                           {"selection set", selectionSet("bolts"), true, 0, 0, 1, untouched},
                           {"filter of all layers", filterOf(0), true, 0, 1, 0, 1},
                           {"another filter", filterOf(2), true, 0, 1, 0, 0},
                           {"body", make_cube(), false, 0, 0, 0, untouched}}) {
        SCOPED_TRACE(row.name);
        int isLayer = untouched, isFilter = untouched, isSet = untouched, isAll = untouched;
        EXPECT_EQ(api_is_layer_entity(row.group, isLayer).ok(), row.hasKind);
        EXPECT_EQ(api_is_layer_filter_entity(row.group, isFilter).ok(), row.hasKind);
        EXPECT_EQ(api_is_selection_set_entity(row.group, isSet).ok(), row.hasKind);
        EXPECT_EQ(api_is_all_layer_filter(row.group, isAll).ok(), row.isAll != untouched);
        EXPECT_EQ((std::vector{isLayer, isFilter, isSet, isAll}),
                  (std::vector{row.isLayer, row.isFilter, row.isSet, row.isAll}));
    }
}

TEST(GroupQueriesTest, OnlyOneMakesAGroupTheCurrentOne) {
    QEBGROUP* const group = layer(3);
    int isCurrent = -1;
    EXPECT_FALSE(api_get_current(group, isCurrent).ok()) << "nobody has said so far";
    // Only the value 1 makes the group current; 2, -1 and 0 all unset it. The 1 in between sets it
    // again, so that each 0 is a real change.
    for (auto const& [value, expected] : {std::pair(1, 1), {2, 0}, {1, 1}, {-1, 0}, {1, 1}, {0, 0}}) {
        EXPECT_TRUE(api_set_current(group, value).ok());
        EXPECT_TRUE(api_get_current(group, isCurrent).ok());
        EXPECT_EQ(isCurrent, expected) << value;
    }
    EXPECT_FALSE(api_set_current(nullptr, 1).ok());
}

} // namespace
