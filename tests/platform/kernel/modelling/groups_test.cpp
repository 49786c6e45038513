/*
 * Checks how groups and collections take members, and what travels along when they are copied,
 * saved or moved. Bodies are decorated with layers, names, colours and named attributes, then
 * copied or taken apart, and the results are read back through the query calls. The central
 * distinction is between collections that own their members and those that merely refer to them;
 * collectionsOfAllKinds builds both, and pointsIn reduces each to a short text for comparison.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "platform/connector/attrib_transfer.h"
#include "platform/kernel/entities/copy.h"
#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/groups.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/support/sample_bodies.h"

namespace {

TEST(Groups, MembersJoinOnceAndLeaveOnce) {
    BODY* const body = make_point({0, 0, 0});
    QEBGROUP* const group = new QEBGROUP;
    QEBGROUP* const outer = new QEBGROUP;
    QEBCOLLECTION* const collection = new QEBCOLLECTION;
    ASSERT_TRUE(api_ct_add_to_group(body, group).ok());
    // Adding a member twice succeeds but has no further effect, as the member count of 1 below
    // shows.
    ASSERT_TRUE(api_ct_add_to_group(body, group).ok());
    ASSERT_TRUE(api_ct_add_to_group(group, outer).ok()) << "a group may be a member";
    ENTITY_LIST one, members, groups, collections;
    one.add(body);
    ASSERT_TRUE(api_add_to_collection(one, collection).ok());

    ASSERT_TRUE(api_ct_return_ents(group, members).ok());
    ASSERT_TRUE(api_ct_return_groups(body, groups).ok());
    ASSERT_TRUE(api_return_collections(body, collections).ok());
    EXPECT_EQ(members.count(), 1);
    EXPECT_EQ(groups.count(), 1);
    // A group is also a collection, so the body is found in two collections but only in one group.
    EXPECT_EQ(collections.count(), 2);

    ASSERT_TRUE(api_ct_remove_from_group(body, group).ok());
    // Removing what is not a member fails, unlike adding what already is one.
    EXPECT_FALSE(api_ct_remove_from_group(body, group).ok());
    EXPECT_FALSE(group->dead()) << "an empty group stays unless told otherwise";
    // With this setting the group dies along with its last membership; before, the same removal
    // left it alive and empty.
    group->set_collection_empty_behavior(1);
    ASSERT_TRUE(api_ct_add_to_group(body, group).ok());
    ASSERT_TRUE(api_ct_remove_from_group(body, group).ok());
    EXPECT_TRUE(group->dead());

    ASSERT_TRUE(api_remove_from_collection(one, collection).ok());
    EXPECT_FALSE(api_remove_from_collection(one, collection).ok());
    ASSERT_TRUE(api_ct_lose_group(outer).ok());
    EXPECT_FALSE(api_ct_add_to_group(body, outer).ok()) << "a deleted group takes nobody";
    EXPECT_FALSE(body->dead());
}

TEST(Groups, WhatAModelCarriesGoesWithItsCopiesAndPieces) {
    BODY* const body = make_cube();
    ENTITY* const face = first_face(body);
    // The layer and the selection set each become a group, hence two; name and colour belong to
    // the face itself.
    auto const groups =
        decorate({face}, {.layer = 7, .selection_set = "seals", .name = "lid", .colour = rgb_color(1, 0, 0)});
    ASSERT_EQ(groups.size(), 2u);
    BODY *copy = nullptr, *alone = nullptr;
    ASSERT_TRUE(api_copy_body(body, copy).ok());
    // The face goes through two steps, copied with its body and then cut out of the copy, and must
    // bring everything through both.
    ASSERT_TRUE(api_unhook_face(first_face(copy), alone).ok());
    ENTITY* const copied = first_face(alone);

    ENTITY_LIST layers;
    ASSERT_TRUE(api_ct_return_groups(copied, layers).ok());
    ASSERT_EQ(layers.count(), 2);
    EXPECT_NE(layers[0], groups[0]) << "a copy lies in copies of the groups";
    int number = 0;
    EXPECT_TRUE(Ko_AttribTransfer::getID(layers[0], number));
    EXPECT_EQ(number, 7);
    VORNString name;
    EXPECT_TRUE(Ko_AttribTransfer::getLabel(copied, name));
    EXPECT_TRUE(name.equals("lid"));
    rgb_color colour;
    EXPECT_TRUE(Ko_AttribTransfer::getColor(copied, colour));
    EXPECT_EQ(colour.red(), 1.0);
    ASSERT_TRUE(api_del_entity(alone).ok());
    // Deleting the copy empties only the copied groups; the first layer still holds the original
    // face.
    EXPECT_EQ(groups[0]->members().count(), 1);
}

// A collection with a member of its own beside the face of a body that stands elsewhere.
struct Owner {
    char const* name;
    QEBCOLLECTION* collection;
    ENTITY* member;
    // Whether copying, saving or moving the collection takes the member along.
    bool owns;
};

std::vector<Owner> collectionsOfAllKinds() {
    auto* const points = new QEBGROUP;
    points->set_collection_save_behavior(1);
    auto* const layer = new QEBGROUP;
    Ko_AttribTransfer::setGroupType(layer, Ko_AttribTransfer::LayerGroup);
    auto* const set = new QEBGROUP;
    auto* const folder = new QEBCOLLECTION;
    // The set sits inside the folder, so that ownership has to be found one level down.
    folder->add_member(set);
    set->set_collection_save_behavior(1);
    std::vector<Owner> const all = {{"points of a set", points, vertex_at({1, 2, 3}), true},
                                    {"tool of a cut", new QEBCOLLECTION, make_point({1, 2, 3}), true},
                                    {"set within a collection", folder, vertex_at({1, 2, 3}), true},
                                    {"layer", layer, vertex_at({1, 2, 3}), false}};
    FACE* const face = first_face(make_cube());
    // Each member goes directly into its collection, except for the folder, whose vertex goes into
    // the inner set. The face is added to the outer collection in all cases and must not be taken
    // along, since it belongs to the cube.
    for (Owner const& each : all) {
        (each.collection == folder ? set : each.collection)->add_member(each.member);
        each.collection->add_member(face);
    }
    return all;
}

// Where the points below a collection lie.
std::string pointsIn(QEBCOLLECTION const* collection) {
    std::string text;
    for (ENTITY* const member : collection->members()) {
        // Nested collections are followed, so that the folder shows the vertex of the set inside
        // it.
        if (is_QEBCOLLECTION(member)) text += pointsIn(static_cast<QEBCOLLECTION*>(member));
        if (is_FACE(member)) continue;
        // The placement is worked into the vertices first, as their coordinates alone would not
        // show a move. This changes the body itself, not just the text.
        if (is_BODY(member)) api_flatten_body(static_cast<BODY*>(member));
        ENTITY_LIST vertices;
        api_get_vertices(member, vertices);
        // Each vertex adds its rounded x and a space, so a single point at (1, 2, 3) gives "1 ".
        for (ENTITY* const vertex : vertices)
            text += std::to_string(std::lround(static_cast<VERTEX*>(vertex)->geometry()->coords().x)) + ' ';
    }
    return text;
}

TEST(Groups, TakeAlongWhatTheyOwn) {
    for (Owner const& each : collectionsOfAllKinds()) {
        SCOPED_TRACE(each.name);
        std::string const own = each.owns ? "1 " : "";
        ENTITY* copy = nullptr;
        ASSERT_TRUE(api_copy_entity(each.collection, copy).ok());
        EXPECT_EQ(pointsIn(static_cast<QEBCOLLECTION*>(copy)), own);

        ENTITY_LIST restored;
        ASSERT_TRUE(restore_model_text(text_of(each.collection), restored).ok());
        ASSERT_EQ(restored.count(), 1);
        EXPECT_EQ(pointsIn(static_cast<QEBCOLLECTION*>(restored[0])), own);
        // Copying and saving must agree on what belongs to the collection, so both results have to
        // read the same.
        EXPECT_EQ(text_of(copy), text_of(restored[0]));

        ASSERT_TRUE(api_apply_transf(each.collection, translate_transf({4, 0, 0})).ok());
        // An owned point moves from x = 1 to 1 + 4 = 5. The point in the layer stays at 1 although
        // it is still a member.
        EXPECT_EQ(pointsIn(each.collection), each.owns ? "5 " : "1 ");
        EXPECT_EQ(pointsIn(static_cast<QEBCOLLECTION*>(copy)), own) << "a copy shares nothing";
    }
}

// Whoever copies a whole document copies its collections and bodies at once.
TEST(Groups, CopiedWithTheirMembersHoldTheCopies) {
    auto* const collection = new QEBCOLLECTION;
    BODY* const body = make_cube();
    collection->add_member(body);
    collection->add_member(first_face(body));
    ENTITY_LIST copies;
    // Both go into one call, so links between them can be led to the copies. The results come in
    // the order of the list: the body first, then the collection.
    copy_entities(list_of({body, collection}), copies);
    ENTITY_LIST const& members = static_cast<QEBCOLLECTION*>(copies[1])->members();
    ASSERT_EQ(members.count(), 2);
    EXPECT_EQ(members[0], copies[0]);
    // The face was not in the list itself, but its body was, so this member too must be the copied
    // one.
    EXPECT_EQ(members[1], first_face(static_cast<BODY*>(copies[0])));
}

TEST(Groups, NamedAttributes) {
    BODY* const body = make_point({0, 0, 0});
    ATTRIB_GEN_NAME* found = nullptr;
    ASSERT_TRUE(api_find_named_attribute(body, "length", found).ok());
    // A name that is not there is no error: the call succeeds and returns null.
    EXPECT_EQ(found, nullptr);
    ASSERT_TRUE(api_add_generic_named_attribute(body, "length", 2.5, 1, 1, 1, 2).ok());
    // A second attribute of the same name is accepted and stands behind the first, which is the
    // one a search finds.
    ASSERT_TRUE(api_add_generic_named_attribute(body, "length", 3, 1, 1, 1, 2).ok());
    std::string text = "steel";
    ASSERT_TRUE(api_add_generic_named_attribute(body, "material", text.c_str(), 1, 1, 1, 2).ok());
    // The string is changed after the call, so finding "steel" shows that the attribute holds its
    // own copy.
    text = "brass";
    ASSERT_TRUE(api_find_named_attribute(body, "material", found).ok());
    EXPECT_STREQ(static_cast<ATTRIB_GEN_STRING*>(found)->value(), "steel");
    ASSERT_TRUE(api_find_named_attribute(body, "length", found).ok());
    EXPECT_EQ(static_cast<ATTRIB_GEN_REAL*>(found)->value(), 2.5) << "the first of a name";

    // The name was added twice and is removed twice; after that it must be gone while the other
    // name stays.
    ASSERT_TRUE(api_remove_generic_named_attribute(body, "length").ok());
    ASSERT_TRUE(api_remove_generic_named_attribute(body, "length").ok());
    EXPECT_EQ(find_named_attribute(body, "length"), nullptr);
    EXPECT_TRUE(find_named_attribute(body, "material"));
}

} // namespace
