/*
 * Keeps named sets of entities and plain entity lists in step with undo, saving and copying. A
 * membership is stored twice, as an attribute in the member's chain and as an entry in the
 * collection's shared list, and the attribute drives both: hooking it on calls join, taking it off
 * calls leave. Undo steps hold the shared list itself, so they still work once the collection
 * object is gone. When the last member leaves, the collection may be lost too, which can empty
 * others in turn. After a restore or a copy, members enter their lists only when join_collections
 * runs, in the order of their stored places.
 */
#include "platform/kernel/entities/collection.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/kernel/entities/emptied_collections.h"
#include "platform/kernel/entities/transform_pass.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/scope.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(QEBCOLLECTION, ENTITY, "qebcollection");
REGISTER_ENTITY_CLASS(QEBGROUP, QEBCOLLECTION, "qebgroup");
REGISTER_ENTITY_CLASS(ATTRIB_CT, ATTRIB, "attrib_ct");
REGISTER_ENTITY_CLASS(ATTRIB_QEBCOLLECTION, ATTRIB_CT, "attrib_qebcollection");
REGISTER_ENTITY_CLASS(EE_LIST, ENTITY, "ee_list");

// Collections.

static ATTRIB_QEBCOLLECTION* membership(ENTITY const* entity, QEBCOLLECTION const* collection) {
    // An entity has one such attribute for each collection it lies in, so the chain is searched
    // until the collection matches as well as the type.
    ATTRIB* found = find_attrib(entity, ATTRIB_QEBCOLLECTION_TYPE);
    while (found && static_cast<ATTRIB_QEBCOLLECTION*>(found)->collection() != collection)
        found = find_next_attrib(found, ATTRIB_QEBCOLLECTION_TYPE);
    return static_cast<ATTRIB_QEBCOLLECTION*>(found);
}

QEBCOLLECTION::QEBCOLLECTION() : m_members(std::make_shared<ENTITY_LIST>()) {}

// Deleted while it lives: no member may go on naming it.
QEBCOLLECTION::~QEBCOLLECTION() {
    if (!deleted_alive()) return;
    // Taking out the last member would otherwise make lose_if_emptied lose an object that is
    // already being destroyed.
    m_empty_behavior = 0;
    // Each removal changes the list, so the walk goes over a copy.
    for (ENTITY* member : ENTITY_LIST(*m_members)) remove_member(member);
}

// Outside of blocks no undo needs the places of those who left, and exporters read the members by index.
ENTITY_LIST const& QEBCOLLECTION::members() const {
    // The two counts differ when removed members have left gaps. Inside a block the gaps stay,
    // because put_back needs the old places.
    if (!BULLETIN_BOARD::current() && m_members->iteration_count() != m_members->count())
        absorb_all([this] { // without memory the gaps stay
            ENTITY_LIST present;
            for (ENTITY* member : *m_members) present.add(member);
            *m_members = present;
        });
    return *m_members;
}

bool QEBCOLLECTION::add_member(ENTITY* entity) {
    if (!entity || entity->dead() || dead() || m_members->lookup(entity) >= 0) return false;
    // The constructor hooks the attribute onto the entity and then calls enter, which puts the
    // entity into the list.
    new ATTRIB_QEBCOLLECTION(entity, this); // the entity's chain holds it
    return true;
}

bool QEBCOLLECTION::remove_member(ENTITY* entity) {
    auto* const attribute = entity ? membership(entity, this) : nullptr;
    if (!attribute) return false;
    // Losing the attribute unhooks it, and left_owner then calls leave, so the list needs no
    // separate removal here.
    attribute->lose();
    return true;
}

// A member that has an owner of its own is not owned here, even if it is in the list. Derived
// classes own members only with m_save_behavior 1.
bool QEBCOLLECTION::owns(ENTITY const* member) const {
    bool const owns_any = m_save_behavior == 1 || identity() == QEBCOLLECTION_TYPE;
    return owns_any && m_members->lookup(member) >= 0 && !member->dead() && !member->owner();
}

// The walk meets what it adds.
void add_owned_members(ENTITY_LIST& entities) {
    for (ENTITY* entity : entities) {
        if (!is_QEBCOLLECTION(entity)) continue;
        auto const* const collection = static_cast<QEBCOLLECTION*>(entity);
        for (ENTITY* member : collection->members())
            if (collection->owns(member)) entities.add(member);
    }
}

// The innermost living emptied_collections of this thread. Each one restores its predecessor when
// it ends, so they must end in reverse order of their making.
static thread_local emptied_collections* noted = nullptr;

emptied_collections::emptied_collections() : m_outer(std::exchange(noted, this)) {}
emptied_collections::~emptied_collections() { noted = m_outer; }

int QEBCOLLECTION::apply_transform(QEBtransf const& transform, ENTITY_LIST& done, int first, int second) {
    return detail::transform_once(this, transform, done, [&] {
        for (ENTITY* member : ENTITY_LIST(*m_members))
            if (owns(member)) member->apply_transform(transform, done, first, second);
    });
}

bool QEBCOLLECTION::join(ENTITY* entity) {
    if (m_members->lookup(entity) >= 0) return false;
    // The step comes before the change: if recording it fails, the list is still as it was.
    record_step([members = m_members, entity] { members->remove(entity); });
    m_members->add(entity);
    return true;
}

// With entity_goes the entity is being destroyed, so no step may keep a pointer to it. Otherwise
// undo puts it back at its old place, which keeps the order of the members.
void QEBCOLLECTION::leave(ENTITY* entity, bool entity_goes) {
    int const place = m_members->lookup(entity);
    if (place < 0) return;
    if (!entity_goes && BULLETIN_BOARD::current()) // the step needs memory
        record_step([members = m_members, place, entity] { members->put_back(place, entity); });
    m_members->remove(entity); // only now: there may have been no memory for the way back
    // Gaps do not count here: a list whose three members have all left still has places, but
    // nothing to iterate over.
    if (m_members->iteration_count() != 0) return;
    if (noted) absorb_all([this] { noted->add(this); }); // without memory for this it stays, empty
    lose_if_emptied();
}

// A lost collection leaves those that hold it, which may empty them in turn. They wait in a row, so that no nesting is
// too deep for the stack, while there is memory for it.
void QEBCOLLECTION::lose_if_emptied() {
    static thread_local std::vector<QEBCOLLECTION*>* waiting = nullptr;
    if (m_empty_behavior != 1 || dead()) return;
    if (waiting && absorb_all([this] { waiting->push_back(this); })) return;
    // There was no memory to queue this one, so it is lost at once, nested in the call that is
    // running.
    if (waiting) return lose();
    std::vector<QEBCOLLECTION*> emptied;
    waiting = &emptied;
    scope_exit const no_longer([] { waiting = nullptr; });
    lose();
    // The row can grow during the loop, hence the index. If A was the last member of B, and B of
    // C, losing A queues B, and losing B at index 0 queues C for index 1.
    for (std::size_t i = 0; i < emptied.size(); ++i) emptied[i]->lose();
}

void QEBCOLLECTION::lose() {
    if (dead()) return;
    // Members are removed during the walk, which works because a removal leaves a gap and does not
    // shift the rest.
    for (ENTITY* member : *m_members) remove_member(member); // a copy of the list would need memory
    ENTITY::lose();
}

// What comes along with a copied member is gone again when that member is moved on to another collection.
void QEBCOLLECTION::copy_common(ENTITY_LIST& scanned, QEBCOLLECTION const* from, pointer_map* copies, int asked_for,
                                SCAN_TYPE scan) {
    entity_class::copy_common(scanned, from, copies, asked_for, scan);
    if (!asked_for) m_empty_behavior = 1;
}

// Memberships.

ATTRIB_QEBCOLLECTION::ATTRIB_QEBCOLLECTION(ENTITY* owner, QEBCOLLECTION* collection)
    : entity_class(owner), m_collection(collection) {
    enter();
}

// m_joined is true only if this attribute brought the owner into the list. If the entity was
// already in, it stays false, and this attribute will not take the entity out when it goes.
void ATTRIB_QEBCOLLECTION::enter() { m_joined = hooked() && m_collection && m_collection->join(owner()); }

ATTRIB_QEBCOLLECTION::~ATTRIB_QEBCOLLECTION() {
    // The base destructor has not run yet, so owner() still names the member.
    if (deleted_alive() && m_joined) m_collection->leave(owner(), true);
}

// The attribute is already unhooked and owner() is null, hence the former owner as an argument.
void ATTRIB_QEBCOLLECTION::left_owner(ENTITY* former) {
    if (!m_joined) return;
    m_joined = false;
    m_collection->leave(former, false);
}

void ATTRIB_QEBCOLLECTION::move(ENTITY* new_owner) {
    QEBCOLLECTION* const collection = m_collection;
    if (new_owner && collection && !collection->dead()) {
        // First in, then out: the collection must not be empty in between.
        bool const joins = collection->join(new_owner);
        // Unhooking calls left_owner, which takes the former owner out and clears m_joined. So the
        // result of join is stored only afterwards.
        ATTRIB::move(new_owner);
        m_joined = joins;
    } else
        ATTRIB::move(new_owner);
}

void ATTRIB_QEBCOLLECTION::split_owner(ENTITY* piece) {
    // A new membership is made in place of a duplicate of this attribute. add_member turns away
    // null, dead and already present entities.
    if (m_collection) m_collection->add_member(piece);
}

void ATTRIB_QEBCOLLECTION::copy_owner(ENTITY* copy) {
    if (m_collection) m_collection->add_member(copy);
}

void ATTRIB_QEBCOLLECTION::merge_owner(ENTITY* other, int owner_goes) {
    if (m_collection && owner_goes) m_collection->add_member(other);
}

// A collection from before the failed block has dropped the member again.
void ATTRIB_QEBCOLLECTION::roll_notify(roll_event event) {
    entity_class::roll_notify(event);
    if (event == roll_event::left_over && m_joined && m_collection->given_back()) m_joined = false;
}

// Once joined, the list knows the current place. Before that, the number that was read or copied
// counts.
int ATTRIB_QEBCOLLECTION::place() const { return m_joined ? m_collection->m_members->lookup(owner()) : m_place; }

bool ATTRIB_QEBCOLLECTION::is_saved_with_owner(ENTITY_LIST const& save_list) const {
    return m_collection && (m_collection->m_save_behavior == 1 || save_list.lookup(m_collection) >= 0);
}

// A copied body lies in groups again, but brings no plain collection along.
bool ATTRIB_QEBCOLLECTION::is_copied_with_owner(SCAN_TYPE scan, ENTITY_LIST const& copied) const {
    // With scan_copy_alone, which duplicate() uses, the collection is never drawn into the copy.
    return scan != scan_copy_alone && (is_QEBGROUP(m_collection) || copied.lookup(m_collection) >= 0);
}

void ATTRIB_QEBCOLLECTION::copy_scan(ENTITY_LIST& list, SCAN_TYPE scan, int asked_for) const {
    entity_class::copy_scan(list, scan, asked_for);
    if (is_copied_with_owner(scan, list)) list.add(m_collection);
}

void ATTRIB_QEBCOLLECTION::save_common(ENTITY_LIST& save_list) const {
    entity_class::save_common(save_list);
    write_int(place());
}

void ATTRIB_QEBCOLLECTION::restore_common() {
    entity_class::restore_common();
    m_place = read_int();
}

void ATTRIB_QEBCOLLECTION::copy_common(ENTITY_LIST& scanned, ATTRIB_QEBCOLLECTION const* from, pointer_map* copies,
                                       int asked_for, SCAN_TYPE scan) {
    entity_class::copy_common(scanned, from, copies, asked_for, scan);
    // The original's current place is taken, so that join_collections can give the copies the same
    // order.
    m_place = from->place();
}

void detail::join_collections(std::vector<ENTITY*> const& made) {
    std::vector<ATTRIB_QEBCOLLECTION*> memberships;
    for (ENTITY* entity : made)
        if (is_ATTRIB_QEBCOLLECTION(entity)) memberships.push_back(static_cast<ATTRIB_QEBCOLLECTION*>(entity));
    // One sort serves all collections together, since only the order within each matters. Places
    // 5, 0 and 3 enter as 0, 3, 5, and the gaps close up. Equal places keep their order in made.
    std::stable_sort(memberships.begin(), memberships.end(),
                     [](auto const* a, auto const* b) { return a->m_place < b->m_place; });
    for (auto* const membership : memberships) membership->enter();
}

// Lists.

EE_LIST::EE_LIST(int) : m_entities(std::make_shared<ENTITY_LIST>()) {}

void EE_LIST::add(ENTITY* entity) {
    if (!entity || m_entities->lookup(entity) >= 0) return;
    record_step([entities = m_entities, entity] { entities->remove(entity); });
    m_entities->add(entity);
}

ENTITY_LIST& EE_LIST::entities() { return *m_entities; }

ENTITY_LIST const& EE_LIST::entities() const { return *m_entities; }

void EE_LIST::copy_scan(ENTITY_LIST& list, SCAN_TYPE scan, int asked_for) const {
    entity_class::copy_scan(list, scan, asked_for);
    for (ENTITY* entity : *m_entities)
        if (!entity->dead()) list.add(entity);
}

void EE_LIST::save_common(ENTITY_LIST& save_list) const {
    entity_class::save_common(save_list);
    write_int(m_entities->count());
    for (int i = 0; i < m_entities->count(); ++i) write_ptr((*m_entities)[i], save_list);
}

// Until fix_common the list holds stored references.
void EE_LIST::restore_common() {
    entity_class::restore_common();
    for (int left = detail::read_count(); left > 0; --left) m_entities->add(static_cast<ENTITY*>(read_ptr()), 0);
}

void EE_LIST::copy_common(ENTITY_LIST& scanned, EE_LIST const* from, pointer_map* copies, int asked_for,
                          SCAN_TYPE scan) {
    entity_class::copy_common(scanned, from, copies, asked_for, scan);
    // The copy first holds positions in scanned, disguised as pointers. They must not be followed
    // before fix_common has turned them into entities.
    for (int i = 0; i < from->m_entities->count(); ++i)
        m_entities->add(static_cast<ENTITY*>(detail::disguised(scanned.lookup((*from->m_entities)[i]))), 0);
}

void EE_LIST::fix_common(ENTITY** array, SCAN_TYPE scan) {
    entity_class::fix_common(array, scan);
    // The resolved entities go into a fresh list, so that references and real pointers never stand
    // side by side in one.
    ENTITY_LIST fixed;
    for (int i = 0; i < m_entities->count(); ++i)
        fixed.add(read_array(array, static_cast<void const*>((*m_entities)[i])), 0);
    *m_entities = fixed;
}
