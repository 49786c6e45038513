/*
 * Puts entities into collections and groups, lists what belongs to what, and adds, finds and
 * removes named attributes. The work of a call runs as a lambda inside api_call, under the name of
 * that call. Entity, group, collection and name arguments go through detail::need first, so a null
 * one fails before anything is changed. Membership is read from two sides: the members from the
 * group's own list, the groups from the collection attributes on the entity.
 */
#include "platform/kernel/modelling/groups.h"

#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// The collections that hold an entity, in order of joining: all of them or the groups alone.
void collections_of(ENTITY const* entity, ENTITY_LIST& out, bool groups_only) {
    for (ATTRIB* at = find_attrib(entity, ATTRIB_QEBCOLLECTION_TYPE); at;
         at = find_next_attrib(at, ATTRIB_QEBCOLLECTION_TYPE)) {
        QEBCOLLECTION* const collection = static_cast<ATTRIB_QEBCOLLECTION*>(at)->collection();
        // An attribute may name no collection and is then passed over. `out` is added to and not
        // cleared, so what the caller had in it stays.
        if (collection && (!groups_only || is_QEBGROUP(collection))) out.add(collection);
    }
}

// A refused removal is a failure, while adding a member twice to a group is not.
void take_out(ENTITY* member, QEBCOLLECTION* collection) {
    if (!collection->remove_member(member)) detail::fail();
}

// No attribute of that name is looked for first: a second call with the same name makes a second
// attribute beside the first.
template <class Attribute, class Value>
outcome add_named(ENTITY* entity, char const* name, Value value, split_action split, merge_action merge,
                  trans_action trans, copy_action copy) {
    return api_call("api_add_generic_named_attribute", [&] {
        detail::need(entity);
        detail::need(name);
        new Attribute(entity, name, value, split, merge, trans, copy); // the entity's chain holds it
    });
}

} // namespace

outcome api_ct_add_to_group(ENTITY* entity, QEBGROUP* group, TolmOptions const*) {
    return api_call("api_ct_add_to_group", [&] {
        detail::need(entity);
        detail::need(group);
        // A refusal by add_member alone is no failure. An entity that is in the group already has
        // a place of 0 or more in the list, so adding it again succeeds.
        if (!group->add_member(entity) && group->members().lookup(entity) < 0) detail::fail(); // one of them is deleted
    });
}

outcome api_ct_remove_from_group(ENTITY* entity, QEBGROUP* group, TolmOptions const*) {
    return api_call("api_ct_remove_from_group", [&] {
        detail::need(entity);
        detail::need(group);
        take_out(entity, group);
    });
}

outcome api_ct_lose_group(QEBGROUP* group, TolmOptions const*) {
    return api_call("api_ct_lose_group", [&] {
        detail::need(group);
        group->lose();
    });
}

outcome api_ct_return_ents(QEBGROUP* group, ENTITY_LIST& members, TolmOptions const*) {
    return api_call("api_ct_return_ents", [&] {
        detail::need(group);
        for (ENTITY* member : group->members()) members.add(member);
    });
}

outcome api_ct_return_groups(ENTITY* entity, ENTITY_LIST& groups, TolmOptions const*) {
    return api_call("api_ct_return_groups", [&] {
        detail::need(entity);
        collections_of(entity, groups, true);
    });
}

outcome api_return_collections(ENTITY* entity, ENTITY_LIST& collections, TolmOptions const*) {
    return api_call("api_return_collections", [&] {
        detail::need(entity);
        collections_of(entity, collections, false);
    });
}

outcome api_add_to_collection(ENTITY_LIST& members, QEBCOLLECTION* collection, TolmOptions const*) {
    return api_call("api_add_to_collection", [&] {
        detail::need(collection);
        // The result is not looked at: a member that the collection refuses is passed over, and
        // the rest still get their turn.
        for (ENTITY* member : members) collection->add_member(member);
    });
}

outcome api_remove_from_collection(ENTITY_LIST& members, QEBCOLLECTION* collection, TolmOptions const*) {
    return api_call("api_remove_from_collection", [&] {
        detail::need(collection);
        // The first member that is refused ends the walk, so those behind it are not tried.
        for (ENTITY* member : members) take_out(member, collection);
    });
}

outcome api_find_named_attribute(ENTITY* entity, char const* name, ATTRIB_GEN_NAME*& found, TolmOptions const*) {
    return api_call("api_find_named_attribute", [&] {
        detail::need(entity);
        detail::need(name);
        // `found` is written on a hit alone. A miss is no failure and leaves the caller's pointer
        // as it was.
        if (ATTRIB_GEN_NAME* attribute = find_named_attribute(entity, name)) found = attribute;
    });
}

outcome api_add_generic_named_attribute(ENTITY* entity, char const* name, int value, split_action split,
                                        merge_action merge, trans_action trans, copy_action copy, TolmOptions const*) {
    return add_named<ATTRIB_GEN_INTEGER>(entity, name, value, split, merge, trans, copy);
}

outcome api_add_generic_named_attribute(ENTITY* entity, char const* name, double value, split_action split,
                                        merge_action merge, trans_action trans, copy_action copy, TolmOptions const*) {
    return add_named<ATTRIB_GEN_REAL>(entity, name, value, split, merge, trans, copy);
}

outcome api_add_generic_named_attribute(ENTITY* entity, char const* name, char const* value, split_action split,
                                        merge_action merge, trans_action trans, copy_action copy, TolmOptions const*) {
    return add_named<ATTRIB_GEN_STRING>(entity, name, value, split, merge, trans, copy);
}

// Loses every attribute of that name, not just the first. The search starts anew from the entity
// each time, so no link of a lost attribute is followed: with two of the name, the third search
// finds nothing and ends the loop. It relies on lose() hiding the attribute from the search.
// Without a match the call changes nothing.
outcome api_remove_generic_named_attribute(ENTITY* entity, char const* name, TolmOptions const*) {
    return api_call("api_remove_generic_named_attribute", [&] {
        detail::need(entity);
        detail::need(name);
        while (ATTRIB_GEN_NAME* attribute = find_named_attribute(entity, name)) attribute->lose();
    });
}
