#include "platform/kernel/entities/attrib.h"

#include <atomic>

#include "platform/kernel/entities/copy.h"
#include "platform/kernel/entities/entity_follower.h"
#include "platform/kernel/entities/foreign_part.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/scope.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(ATTRIB, ENTITY, "attrib");

ATTRIB::ATTRIB(ENTITY* owner) {
    TOLMExceptionCheck("ATTRIB::ATTRIB");
    if (owner) hang_on(owner);
}

// Deleted while it lives: the chain closes behind it.
ATTRIB::~ATTRIB() {
    if (deleted_alive() && hooked()) leave_chain();
}

ENTITY* ATTRIB::owner() const { return m_owner; }

bool ATTRIB::follows(ATTRIB const* before) const {
    return before && before->m_next == this && before->m_owner == m_owner;
}

// An owner that a failed block left over may still name attributes that went back to where they were. So the links are
// believed only as far as they agree.
void ATTRIB::hang_on(ENTITY* owner) {
    if (owner->dead()) return;
    before_change();
    owner->before_change(); // also tells a left-over attribute whether its owner is one too
    m_owner = owner;
    ATTRIB* const first = owner->m_first_attribute;
    if (!first || first->m_owner != owner) {
        owner->m_first_attribute = m_previous = this;
        return;
    }
    ATTRIB* last = first->m_previous;
    if (last != first && !last->follows(last->m_previous))
        for (last = first; last->m_next && last->m_next->follows(last);) last = last->m_next;
    last->before_change();
    first->before_change();
    last->m_next = this;
    m_previous = last;
    first->m_previous = this;
}

void ATTRIB::leave_chain() {
    ATTRIB* const first = m_owner->m_first_attribute;
    ATTRIB* const behind = m_next ? m_next : first; // its back link names who stands before
    if (this == first) {
        m_owner->before_change();
        m_owner->m_first_attribute = m_next;
    } else {
        m_previous->before_change();
        m_previous->m_next = m_next;
    }
    if (behind != this) {
        behind->before_change();
        behind->m_previous = m_previous;
    }
    m_owner = nullptr;
    m_next = m_previous = nullptr;
}

void ATTRIB::unhook() {
    if (!hooked()) return;
    before_change();
    ENTITY* const former = m_owner;
    leave_chain();
    left_owner(former);
}

// Made in a failed block: an owner from before the block does not name it any more, and one that is left over too gets
// its chain in order again.
void ATTRIB::roll_notify(roll_event event) {
    entity_class::roll_notify(event);
    if (event != roll_event::left_over || !hooked()) return;
    bool const owner_is_old = m_owner->given_back();
    if (!owner_is_old && (m_owner->m_first_attribute == this || follows(m_previous))) {
        if (m_next && !m_next->follows(this)) m_next = nullptr;
        return;
    }
    m_next = m_previous = nullptr;
    if (!owner_is_old) hang_on(m_owner);
}

void ATTRIB::left_owner(ENTITY*) {}

void ATTRIB::lose() {
    if (dead()) return;
    unhook();
    ENTITY::lose();
}

void ATTRIB::move(ENTITY* new_owner) {
    unhook();
    if (new_owner) hang_on(new_owner);
}

// The owner was stored like any other reference; a place in its chain is something to be taken.
void ATTRIB::fix_common(ENTITY** array, SCAN_TYPE scan) {
    entity_class::fix_common(array, scan);
    if (m_owner) hang_on(m_owner);
}

int ATTRIB::copyable() const { return 1; }

bool ATTRIB::is_saved_with_owner(ENTITY_LIST const&) const { return true; }

bool ATTRIB::is_copied_with_owner(SCAN_TYPE, ENTITY_LIST const&) const { return copyable() != 0; }

ATTRIB* ATTRIB::duplicate() const {
    ENTITY_LIST original, copies;
    original.add(const_cast<ATTRIB*>(this));
    copy_entities(original, copies, scan_copy_alone);
    return static_cast<ATTRIB*>(copies[0]);
}

void ATTRIB::split_owner(ENTITY* piece) {
    if (piece) duplicate()->move(piece);
}

void ATTRIB::copy_owner(ENTITY* copy) {
    if (copy) duplicate()->move(copy);
}

void ATTRIB::merge_owner(ENTITY* other, int owner_goes) {
    if (other && owner_goes && !find_attrib(other, identity())) move(other);
}

void ATTRIB::trans_owner(QEBtransf const&) {}

// Searches.

static bool is_of(ATTRIB const* attribute, int type) {
    if (type == -1) return true;
    int level = 1;
    while (attribute->identity(level) != type)
        if (attribute->identity(level++) == -1) return false;
    return true;
}

static ATTRIB* first_fitting(ATTRIB* attribute, int type1, int type2, int type3, int type4) {
    for (; attribute; attribute = attribute->next())
        if (is_of(attribute, type1) && is_of(attribute, type2) && is_of(attribute, type3) && is_of(attribute, type4) &&
            !detail::foreign_part::is_one(attribute))
            return attribute;
    return nullptr;
}

ATTRIB* find_attrib(ENTITY const* entity, int type1, int type2, int type3, int type4) {
    return entity ? first_fitting(entity->first_attribute(), type1, type2, type3, type4) : nullptr;
}

ATTRIB* find_next_attrib(ATTRIB const* after, int type1, int type2, int type3, int type4) {
    return after ? first_fitting(after->next(), type1, type2, type3, type4) : nullptr;
}

// Telling the attributes. Each call may add or take away some, so the lists are made beforehand.

static ENTITY_LIST attributes_of(ENTITY const* entity) {
    ENTITY_LIST attributes;
    if (entity)
        for (ATTRIB* attribute = entity->first_attribute(); attribute; attribute = attribute->next())
            attributes.add(attribute);
    return attributes;
}

template <class Action>
static void tell_attributes(ENTITY_LIST const& attributes, Action action) {
    for (ENTITY* attribute : attributes)
        if (!attribute->dead()) action(*static_cast<ATTRIB*>(attribute));
}

static constinit std::atomic<entity_follower*> follower{nullptr};

void follow_entities(entity_follower* each) { follower = each; }

namespace {

// Entities record the steps of their own changes. This is somebody else's, which goes back with them.
struct other_steps : ENTITY {
    static void record(ENTITY& entity, entity_follower::take_back const& step) {
        (entity.*&other_steps::record_step)(step);
    }
};

} // namespace

// He comes last, and what he does about it is undone with the rest.
template <class Tell>
static void tell_follower(ENTITY& subject, Tell const& tell) {
    entity_follower* const each = follower;
    entity_follower::take_back const take_back = each ? tell(*each) : nullptr;
    if (!take_back) return;
    bool is_recorded = false;
    scope_exit const no_memory([&] {
        if (!is_recorded) absorb_all(take_back);
    });
    other_steps::record(subject, take_back);
    is_recorded = true;
}

void tell_follower(ENTITY* kept, ENTITY* lost) {
    tell_follower(*lost, [&](entity_follower& each) { return each.merged(kept, lost); });
}

void copy_attrib(ENTITY* from, ENTITY* to) {
    if (to) tell_attributes(attributes_of(from), [&](ATTRIB& attribute) { attribute.copy_owner(to); });
}

void split_attrib(ENTITY* old, ENTITY* piece) {
    if (!old || !piece) return;
    tell_attributes(attributes_of(old), [&](ATTRIB& attribute) { attribute.split_owner(piece); });
    tell_follower(*old, [&](entity_follower& each) { return each.split(old, piece); });
}

void merge_attrib(ENTITY* kept, ENTITY* lost) {
    if (!kept || !lost || kept == lost) return;
    auto const coming = attributes_of(lost), present = attributes_of(kept);
    tell_attributes(coming, [&](ATTRIB& attribute) { attribute.merge_owner(kept, 1); });
    tell_attributes(present, [&](ATTRIB& attribute) { attribute.merge_owner(lost, 0); });
    tell_follower(kept, lost);
}

void trans_attrib(ENTITY* entity, QEBtransf const& transform, ENTITY_LIST*) {
    tell_attributes(attributes_of(entity), [&](ATTRIB& attribute) { attribute.trans_owner(transform); });
}
