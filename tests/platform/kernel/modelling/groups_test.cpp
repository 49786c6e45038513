#include <gtest/gtest.h>

#include "platform/kernel/modelling/groups.h"
#include "tests/support/sample_bodies.h"

namespace {

TEST(Groups, MembersJoinOnceAndLeaveOnce) {
    BODY* const body = make_point({0, 0, 0});
    QEBGROUP* const group = new QEBGROUP;
    QEBGROUP* const outer = new QEBGROUP;
    QEBCOLLECTION* const collection = new QEBCOLLECTION;
    ASSERT_TRUE(api_ct_add_to_group(body, group).ok());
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
    EXPECT_EQ(collections.count(), 2);

    ASSERT_TRUE(api_ct_remove_from_group(body, group).ok());
    EXPECT_FALSE(api_ct_remove_from_group(body, group).ok());
    EXPECT_FALSE(group->dead()) << "an empty group stays unless told otherwise";
    group->set_collection_empty_behavior(1);
    ASSERT_TRUE(api_ct_add_to_group(body, group).ok());
    ASSERT_TRUE(api_ct_remove_from_group(body, group).ok());
    EXPECT_TRUE(group->dead());

    ASSERT_TRUE(api_remove_from_collection(one, collection).ok());
    EXPECT_FALSE(api_remove_from_collection(one, collection).ok());
    ASSERT_TRUE(api_ct_lose_group(outer).ok());
    EXPECT_FALSE(body->dead());
}

TEST(Groups, NamedAttributes) {
    BODY* const body = make_point({0, 0, 0});
    ATTRIB_GEN_NAME* found = nullptr;
    ASSERT_TRUE(api_find_named_attribute(body, "length", found).ok());
    EXPECT_EQ(found, nullptr);
    ASSERT_TRUE(api_add_generic_named_attribute(body, "length", 2.5, 1, 1, 1, 2).ok());
    ASSERT_TRUE(api_add_generic_named_attribute(body, "length", 3, 1, 1, 1, 2).ok());
    std::string text = "steel";
    ASSERT_TRUE(api_add_generic_named_attribute(body, "material", text.c_str(), 1, 1, 1, 2).ok());
    text = "brass";
    ASSERT_TRUE(api_find_named_attribute(body, "material", found).ok());
    EXPECT_STREQ(static_cast<ATTRIB_GEN_STRING*>(found)->value(), "steel");
    ASSERT_TRUE(api_find_named_attribute(body, "length", found).ok());
    EXPECT_EQ(static_cast<ATTRIB_GEN_REAL*>(found)->value(), 2.5) << "the first of a name";

    ASSERT_TRUE(api_remove_generic_named_attribute(body, "length").ok());
    ASSERT_TRUE(api_remove_generic_named_attribute(body, "length").ok());
    EXPECT_EQ(find_named_attribute(body, "length"), nullptr);
    EXPECT_TRUE(find_named_attribute(body, "material"));
}

} // namespace
