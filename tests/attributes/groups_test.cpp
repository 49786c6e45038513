#include <gtest/gtest.h>

#include "attributes/VORNTolmGroupUtil.h"
#include "attributes/VORNTolmSelectionSetImporter.h"
#include "attributes/group_queries.h"
#include "model/VORNTolmLayerUtil.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/support/sample_bodies.h"

namespace {

QEBGROUP* layer(int number, std::vector<ENTITY*> const& members = {}) {
    return decorate(members, {.layer = number}).front();
}
QEBGROUP* selectionSet(char const* name, std::vector<ENTITY*> const& members = {}) {
    return decorate(members, {.selection_set = name}).front();
}
QEBGROUP* layerFilter() {
    auto* const filter = new QEBGROUP;
    Ko_AttribTransfer::setGroupType(filter, Ko_AttribTransfer::LayerFilterGroup);
    return filter;
}

TEST(GroupUtilTest, GroupsOfThePartsComeBeforeThoseOfTheEntityEachOnce) {
    BODY* const body = make_cube();
    ENTITY_LIST faces, vertices;
    api_get_faces(body, faces);
    api_get_vertices(body, vertices);
    QEBGROUP* const set = selectionSet("all", {body, vertices[0]});
    QEBGROUP* const walls = layer(3, {faces[1], faces[2]});

    ENTITY_LIST own, all, none;
    EXPECT_TRUE(VORNTolmGroupUtil::GetGroups(body, 0, own));
    EXPECT_EQ(entries_of(own), (std::vector<ENTITY*>{set}));
    EXPECT_TRUE(VORNTolmGroupUtil::GetGroups(body, 1, all));
    EXPECT_EQ(entries_of(all), (std::vector<ENTITY*>{walls, set}));

    for (int const mode : {2, -1}) {
        EXPECT_FALSE(VORNTolmGroupUtil::GetGroups(body, mode, none));
        EXPECT_FALSE(VORNTolmGroupUtil::RemoveFromGroups(body, mode, 0));
    }
    EXPECT_FALSE(VORNTolmGroupUtil::GetGroups(nullptr, 0, none));
    EXPECT_FALSE(VORNTolmGroupUtil::RemoveFromGroups(nullptr, 1, 0));
    EXPECT_EQ(none.count(), 0);
    EXPECT_EQ(walls->members().count(), 2);
}

// A collection that goes with its last member is gone for good; one that stays behaves as before.
TEST(GroupUtilTest, AnEntityLeavesAllItsCollections) {
    for (collection_empty_behavior const emptied : {0, 1}) {
        BODY* const body = make_cube();
        FACE* const face = first_face(body);
        QEBGROUP* const faceAlone = layer(1, {face});
        QEBGROUP* const shared = layer(2, {body, make_cube()});
        auto* const bodyAlone = new QEBCOLLECTION;
        bodyAlone->add_member(body);
        for (QEBCOLLECTION* const each : {static_cast<QEBCOLLECTION*>(shared), bodyAlone})
            each->set_collection_empty_behavior(1 - emptied);

        EXPECT_TRUE(VORNTolmGroupUtil::RemoveFromGroups(body, 1, emptied));
        ENTITY_LIST left;
        api_return_collections(body, left);
        api_return_collections(face, left);
        EXPECT_EQ(left.count(), 0);
        EXPECT_EQ(faceAlone->dead(), emptied == 1);
        EXPECT_EQ(bodyAlone->dead(), emptied == 1);
        EXPECT_EQ(shared->members().count(), 1);
        EXPECT_EQ(shared->get_collection_empty_behavior(), 1 - emptied);
        EXPECT_EQ(bodyAlone->get_collection_empty_behavior(), 1); // its own again, or left as it died
    }
}

TEST(GroupUtilTest, LayersAreTheSameByNumberAndSelectionSetsByName) {
    QEBGROUP* const unnumbered = new QEBGROUP;
    Ko_AttribTransfer::setGroupType(unnumbered, Ko_AttribTransfer::LayerGroup);
    QEBGROUP* const negative = layer(0);
    Ko_AttribTransfer::setID(negative, -4);
    QEBGROUP* const three = layer(3);
    QEBGROUP* const roof = selectionSet("roof");
    Ko_AttribTransfer::setID(roof, 3);
    Ko_AttribTransfer::setLabel(three, "roof");

    struct {
        char const* what;
        ENTITY *first, *second;
        bool same;
    } const cases[] = {
        {"equal numbers", three, layer(3), true},
        {"other numbers", three, layer(4), false},
        {"no numbers", unnumbered, unnumbered, false},
        {"negative numbers", negative, negative, false},
        {"equal names", roof, selectionSet("roof"), true},
        {"other case", roof, selectionSet("Roof"), false},
        {"no names", selectionSet(""), selectionSet(""), false},
        {"a layer and a set", three, roof, false},
        {"nothing", nullptr, nullptr, false},
    };
    for (auto const& each : cases)
        EXPECT_EQ(VORNTolmGroupUtil::AreSameVantriGroups(each.first, each.second), each.same) << each.what;

    EXPECT_TRUE(VORNTolmGroupUtil::IsVantriGroupType(three));
    EXPECT_TRUE(VORNTolmGroupUtil::IsVantriGroupType(roof));
    EXPECT_FALSE(VORNTolmGroupUtil::IsVantriGroupType(layerFilter()));
    EXPECT_FALSE(VORNTolmGroupUtil::IsVantriGroupType(make_cube()));
}

TEST(SelectionSetImporterTest, FindsTheFirstThatLivesAndHasTheName) {
    QEBGROUP *const gone = selectionSet("roof"), *const renamed = selectionSet("walls"),
                    *const roof = selectionSet("roof");
    VORNDynamicArray<QEBGROUP*> sets;
    for (QEBGROUP* const each : {gone, renamed, roof}) sets.add(each);
    VORNTolmSelectionSetImporter importer;
    EXPECT_TRUE(importer.SetSelectionSetList(sets));
    gone->lose();
    Ko_AttribTransfer::setLabel(renamed, "floor");
    std::pair<char const*, QEBGROUP*> const cases[] = {{"roof", roof}, {"floor", renamed}, {"walls", nullptr}};
    for (auto const& [name, set] : cases) {
        QEBGROUP* found = gone;
        EXPECT_EQ(importer.GetSelectionSet(name, found), set ? VORN_S_OK : VORN_E_FAIL) << name;
        EXPECT_EQ(found, set) << name;
    }
}

TEST(LayerUtilTest, LayersAndFiltersAreSortedOutBehindWhatTheListsHold) {
    BODY* const body = make_cube();
    QEBGROUP *const before = layer(1), *const walls = layer(2), *const filter = layerFilter(),
                    *const set = selectionSet("roof");
    ENTITY* mixed[] = {set, nullptr, filter, walls, body};
    ENTITY_LIST others, layers, filters;
    layers.add(before);
    VORNTolmLayerUtil::SeperateLayersAndLayerFilters(mixed, 5, others, layers, filters);
    VORNTolmLayerUtil::SeperateLayersAndLayerFilters(nullptr, 5, others, layers, filters);
    VORNTolmLayerUtil::SeperateLayersAndLayerFilters(mixed, -1, others, layers, filters);
    EXPECT_EQ(entries_of(others), (std::vector<ENTITY*>{set, body}));
    EXPECT_EQ(entries_of(layers), (std::vector<ENTITY*>{before, walls}));
    EXPECT_EQ(entries_of(filters), (std::vector<ENTITY*>{filter}));
}

// The kernel's manner of asking: 1 and 0 are answers, and whoever has no kind at all gives none.
TEST(GroupQueriesTest, TellWhatAGroupIs) {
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
    for (auto const& [value, expected] : {std::pair(1, 1), {2, 0}, {1, 1}, {-1, 0}, {1, 1}, {0, 0}}) {
        EXPECT_TRUE(api_set_current(group, value).ok());
        EXPECT_TRUE(api_get_current(group, isCurrent).ok());
        EXPECT_EQ(isCurrent, expected) << value;
    }
    EXPECT_FALSE(api_set_current(nullptr, 1).ok());
}

} // namespace
