/*
 * Checks the helpers that find an entity's groups, take it out of them, tell whether two groups
 * are the same, and sort a mixed array into layers, filters and the rest. Each test builds small
 * bodies and groups of its own and compares whole lists, so order and duplicates count as much as
 * content. Refused input is checked as well: it has to give false or leave the lists as they were.
 */
#include <gtest/gtest.h>

#include "attributes/VORNTolmGroupUtil.h"
#include "model/VORNTolmLayerUtil.h"
#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/support/groups.h"

namespace {

TEST(GroupUtilTest, GroupsOfThePartsComeBeforeThoseOfTheEntityEachOnce) {
    BODY* const body = make_cube();
    ENTITY_LIST faces, vertices;
    api_get_faces(body, faces);
    api_get_vertices(body, vertices);
    // In mode 1 this set is reached through the vertex and through the body, and walls through two
    // faces, yet each is expected once. Mode 0 asks for the body's own groups alone and so misses
    // walls.
    QEBGROUP* const set = selectionSet("all", {body, vertices[0]});
    QEBGROUP* const walls = layer(3, {faces[1], faces[2]});

    ENTITY_LIST own, all, none;
    EXPECT_TRUE(VORNTolmGroupUtil::GetGroups(body, 0, own));
    EXPECT_EQ(entries_of(own), (std::vector<ENTITY*>{set}));
    EXPECT_TRUE(VORNTolmGroupUtil::GetGroups(body, 1, all));
    EXPECT_EQ(entries_of(all), (std::vector<ENTITY*>{walls, set}));

    // Modes other than 0 and 1 are refused, and the refused removals must change nothing: walls
    // still has both faces at the end.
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
        // Set to the opposite of what the call asks for, so the argument has to win over the
        // collection's own setting during the removal.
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
        // With emptied 0 its own value was 1 and is put back. With emptied 1 its own was 0, but it
        // died while set to 1. Both passes therefore end at 1.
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
    // The set gets the layer's number and the layer gets the set's name, so in the mixed rows
    // below only the difference in kind can make the answer false.
    Ko_AttribTransfer::setID(roof, 3);
    Ko_AttribTransfer::setLabel(three, "roof");

    // Being the same entity is not enough: a layer without a number, or with a negative one, does
    // not even equal itself.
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
        {"a set and a layer", roof, three, false},
        {"nothing", nullptr, nullptr, false},
    };
    for (auto const& each : cases)
        EXPECT_EQ(VORNTolmGroupUtil::AreSameVantriGroups(each.first, each.second), each.same) << each.what;

    EXPECT_TRUE(VORNTolmGroupUtil::IsVantriGroupType(three));
    EXPECT_TRUE(VORNTolmGroupUtil::IsVantriGroupType(roof));
    EXPECT_FALSE(VORNTolmGroupUtil::IsVantriGroupType(layerFilter()));
    EXPECT_FALSE(VORNTolmGroupUtil::IsVantriGroupType(make_cube()));
}

TEST(LayerUtilTest, LayersAndFiltersAreSortedOutBehindWhatTheListsHold) {
    BODY* const body = make_cube();
    QEBGROUP *const before = layer(1), *const walls = layer(2), *const filter = layerFilter(),
                    *const set = selectionSet("roof");
    ENTITY* mixed[] = {set, nullptr, filter, walls, body};
    ENTITY_LIST others, layers, filters;
    layers.add(before);
    // New finds go behind what a list already holds, so before stays first. The null entry is
    // skipped, and the selection set goes to the others with the body. A null array or a negative
    // count adds nothing.
    VORNTolmLayerUtil::SeperateLayersAndLayerFilters(mixed, 5, others, layers, filters);
    VORNTolmLayerUtil::SeperateLayersAndLayerFilters(nullptr, 5, others, layers, filters);
    VORNTolmLayerUtil::SeperateLayersAndLayerFilters(mixed, -1, others, layers, filters);
    EXPECT_EQ(entries_of(others), (std::vector<ENTITY*>{set, body}));
    EXPECT_EQ(entries_of(layers), (std::vector<ENTITY*>{before, walls}));
    EXPECT_EQ(entries_of(filters), (std::vector<ENTITY*>{filter}));
}

} // namespace
