/*
 * Checks two things that lean on each other: the chain of attributes an entity carries, and
 * collections, which mark each member with an attribute that leads back to them. The tests build
 * small entities, change them by hand, by split, copy and merge, or inside a block that fails and
 * is undone, and then read the chain or the member list again. Order matters as much as content,
 * so the expectations name places as well as values.
 */
#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/runtime/history.h"
#include "tests/platform/kernel/entities/scratch_model.h"

namespace {

using Attributes = scratch_model;
using Collections = scratch_model;

// "a=1 b=2": the whole numbers that an entity carries, in order.
std::string carried(ENTITY const* entity) {
    // Attributes of other classes on the same entity are passed over, so an empty text means no
    // whole numbers, not a bare entity.
    std::string text;
    for (ATTRIB* at = find_attrib(entity, ATTRIB_GEN_INTEGER_TYPE); at;
         at = find_next_attrib(at, ATTRIB_GEN_INTEGER_TYPE)) {
        auto const* const number = static_cast<ATTRIB_GEN_INTEGER*>(at);
        text += (text.empty() ? "" : " ") + std::string(number->name()) + "=" + std::to_string(number->value());
        // A chain that was relinked wrongly could still read well, so each link is also asked for
        // its owner.
        EXPECT_EQ(at->owner(), entity);
    }
    return text;
}

TEST_F(Attributes, StandInOrderOfJoining) {
    ENTITY* const owner = new VERTEX;
    auto* const a = new ATTRIB_GEN_INTEGER(owner, "a", 1);
    new ATTRIB_GEN_INTEGER(owner, "b", 2);
    auto* const c = new ATTRIB_GEN_INTEGER(owner, "c", 3);
    // Unhooking takes the attribute off its owner but leaves it alive, so it can be moved back
    // later. It then joins at the end: "a" was first, and now follows "b".
    a->unhook();
    EXPECT_EQ(carried(owner), "b=2 c=3");
    c->lose();
    a->move(owner);
    EXPECT_EQ(carried(owner), "b=2 a=1");
    owner->lose();
    EXPECT_TRUE(a->dead());
    // A lost attribute is marked dead but its value can still be read.
    EXPECT_EQ(a->value(), 1);
}

TEST_F(Attributes, AreFoundByEveryClassTheyAreOf) {
    VERTEX owner;
    new ATTRIB_COL(&owner, 3);
    auto* const color = new ATTRIB_RGB(&owner, rgb_color(2));
    auto* const no_merge = new NO_MERGE_ATTRIB(&owner);
    // The ATTRIB_COL stands first in the chain but is not of class ATTRIB_ST, so the search passes
    // it and ends at the colour. A second code narrows the search further, and both must hold.
    EXPECT_EQ(find_attrib(&owner, ATTRIB_ST_TYPE), color);
    EXPECT_EQ(find_attrib(&owner, ATTRIB_ST_TYPE, NO_MERGE_ATTRIB_TYPE), no_merge);
    EXPECT_EQ(find_attrib(&owner, ATTRIB_ST_TYPE, ATTRIB_COL_TYPE), nullptr);
    EXPECT_EQ(find_next_attrib(color), no_merge);

    new ATTRIB_GEN_STRING(&owner, "Name", "first");
    // Two attributes may bear one name, even with values of different types. The search by name
    // gives them in order of joining and tells capitals from small letters.
    new ATTRIB_GEN_WSTRING(&owner, "Name", L"second");
    ATTRIB_GEN_NAME* const first = find_named_attribute(&owner, "Name");
    ASSERT_TRUE(first);
    EXPECT_STREQ(static_cast<ATTRIB_GEN_STRING*>(first)->value(), "first");
    EXPECT_TRUE(is_ATTRIB_GEN_WSTRING(find_next_named_attribute(first)));
    EXPECT_EQ(find_named_attribute(&owner, "name"), nullptr);
}

TEST_F(Attributes, FollowSplitsCopiesAndMerges) {
    auto *const old = new VERTEX, *const piece = new VERTEX, *const copy = new VERTEX;
    new ATTRIB_GEN_INTEGER(old, "kept", 1);
    // The trailing arguments keep this one from following: after the split and the copy it is
    // found on the old vertex alone.
    new ATTRIB_GEN_INTEGER(old, "dropped", 2, 0, 0, 1, 0);
    new ATTRIB_GEN_INTEGER(copy, "own", 5);
    split_attrib(old, piece);
    copy_attrib(old, copy);
    EXPECT_EQ(carried(old), "kept=1 dropped=2");
    EXPECT_EQ(carried(piece), "kept=1");
    EXPECT_EQ(carried(copy), "own=5 kept=1");

    // Now "kept" differs between piece (9) and copy (1), so the merge below must take over the 1
    // as well and not treat equal names as equal attributes.
    static_cast<ATTRIB_GEN_INTEGER*>(find_named_attribute(piece, "kept"))->set_value(9);
    merge_attrib(piece, copy);
    EXPECT_EQ(carried(piece), "kept=9 own=5 kept=1");
    merge_attrib(piece, old);
    EXPECT_EQ(carried(piece), "kept=9 own=5 kept=1") << "an equal one is there already";
    // A null on either side is accepted and changes nothing.
    split_attrib(nullptr, piece);
    merge_attrib(piece, nullptr);
}

TEST_F(Attributes, OfAFailedBlock) {
    auto* const old = new VERTEX;
    auto* const b = new ATTRIB_GEN_INTEGER(old, "b", 2);
    new ATTRIB_GEN_INTEGER(old, "c", 3);
    VERTEX* made = nullptr;
    ATTRIB* on_old = nullptr;
    // The block threads "b" between "x" and "y" on another owner. Undoing it has to take "b" out
    // of that chain and put it back before "c", with its old value 2.
    in_failed_block([&] {
        made = new VERTEX;
        new ATTRIB_GEN_INTEGER(made, "x", 7);
        b->move(made);
        new ATTRIB_GEN_INTEGER(made, "y", 8);
        on_old = new ATTRIB_GEN_INTEGER(old, "z", 9);
        b->set_value(0);
    });
    EXPECT_EQ(carried(old), "b=2 c=3");
    EXPECT_EQ(carried(made), "x=7 y=8") << "what the block made can still be read";
    // What the block made is still linked among itself, but losing it must not reach back into the
    // chain of the old vertex.
    on_old->lose();
    made->lose();
    EXPECT_EQ(carried(old), "b=2 c=3");
    // A new attribute lands behind "c" only if the undo also left the end of the chain right.
    new ATTRIB_GEN_INTEGER(old, "d", 4);
    EXPECT_EQ(carried(old), "b=2 c=3 d=4");
}

TEST_F(Collections, StayInStepWithTheirMembers) {
    auto* const group = new QEBGROUP;
    auto *const a = new VERTEX, *const b = new VERTEX, *const c = new VERTEX;
    for (ENTITY* entity : {a, b, c}) EXPECT_TRUE(group->add_member(entity));
    EXPECT_FALSE(group->add_member(b));

    // Inside the block "b" leaves and joins again at the end, and "a" goes by being lost.
    // Afterwards the three members stand as before, with "b" at place 1.
    in_failed_block([&] {
        group->remove_member(b);
        group->add_member(new VERTEX);
        a->lose();
        group->add_member(b);
    });
    ENTITY_LIST const& members = group->members();
    EXPECT_EQ(members.iteration_count(), 3);
    EXPECT_EQ(members.lookup(b), 1);

    EXPECT_TRUE(group->remove_member(a));
    EXPECT_FALSE(group->remove_member(a));
    // Membership is itself an attribute of the member, so leaving the group leaves the vertex
    // bare.
    EXPECT_EQ(find_attrib(a), nullptr);
    // Losing a member and deleting it outright both take it out of the group. Without the empty
    // behaviour set, the group outlives its last member.
    b->lose();
    delete c;
    EXPECT_EQ(members.iteration_count(), 0);
    EXPECT_FALSE(group->dead());

    auto* const d = new VERTEX;
    group->add_member(d);
    group->lose();
    EXPECT_EQ(find_attrib(d), nullptr);
    EXPECT_FALSE(d->dead());
}

TEST_F(Collections, ForgetAMemberThatIsDeletedInAFailedBlock) {
    auto* const group = new QEBGROUP;
    auto *const kept = new VERTEX, *const deleted = new VERTEX;
    group->add_member(deleted);
    group->add_member(kept);
    // Deletion cannot be undone, so the rollback must not put the deleted vertex back. The member
    // that is left moves up from place 1 to place 0.
    in_failed_block([&] {
        new ATTRIB(deleted);
        delete deleted;
    });
    EXPECT_EQ(group->members().iteration_count(), 1);
    EXPECT_EQ(group->members().lookup(kept), 0);
}

TEST_F(Collections, OfListsAreReadableWhenLost) {
    auto* const list = new EE_LIST(1);
    auto *const a = new VERTEX, *const b = new VERTEX;
    // The second add of the same entity has no effect, so the count is 1 once the failed add of
    // "b" is undone.
    list->add(a);
    list->add(a);
    in_failed_block([&] { list->add(b); });
    EXPECT_EQ(list->entities().count(), 1);
    list->lose();
    EXPECT_EQ(list->entities()[0], a);
    EXPECT_FALSE(a->dead());
}

TEST_F(Collections, GoWithTheirLastMemberWhenAsked) {
    auto* const member = new VERTEX;
    QEBCOLLECTION* innermost = nullptr;
    ENTITY* inside = member;
    // Each turn wraps the collection before it, so emptying the innermost one empties 20000 in a
    // row. Handling that by one nested call per level would need a very deep stack.
    for (int i = 0; i < 20000; ++i) {
        auto* const around = new QEBCOLLECTION;
        around->set_collection_empty_behavior(1);
        around->add_member(inside);
        inside = around;
        if (!innermost) innermost = around;
    }
    innermost->remove_member(member);
    EXPECT_TRUE(innermost->dead());
    EXPECT_TRUE(inside->dead()) << "the outermost one, however deep";

    // Two collections that hold each other: losing one empties the other, and the chain of losses
    // must stop when it comes back to the first.
    auto *const one = new QEBCOLLECTION, *const other = new QEBCOLLECTION;
    one->set_collection_empty_behavior(1);
    other->set_collection_empty_behavior(1);
    one->add_member(other);
    other->add_member(one);
    one->lose();
    EXPECT_TRUE(other->dead());
}

TEST_F(Collections, AreTakenOverByWhoReplacesAMember) {
    auto* const group = new QEBGROUP;
    group->set_collection_empty_behavior(1);
    auto *const old = new VERTEX, *const now = new VERTEX;
    group->add_member(old);
    // The merge makes the new vertex a member before the old one goes, so the group is never empty
    // and does not end itself.
    merge_attrib(now, old);
    old->lose();
    ASSERT_FALSE(group->dead());
    // The last place is asked for because the old member may leave a gap in front.
    EXPECT_EQ(group->members()[group->members().count() - 1], now);
    delete group;
    EXPECT_EQ(find_attrib(now), nullptr);
}

} // namespace
