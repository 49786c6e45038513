/*
 * Forms the root at which the calls of derived classes end: attributes, numbers, use counts and
 * dying are handled here, fields by the classes that declare them. An entity's life ends in two
 * ways: lose() empties it and marks it dead but leaves the object, while the destructor takes its
 * attributes along. Holders' uses and pins add up to one count, and a use-counted class may be
 * lost when that reaches zero.
 */
#include "platform/kernel/entities/entity.h"

#include <atomic>
#include <cstring>

#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/foreign_part.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/entry_check.h"
#include "platform/kernel/runtime/printing.h"

constinit int ENTITY_TYPE = 1; // registered classes count on from here
constinit restore_def* ENTITY_subclasses = nullptr;

static std::atomic<int> next_number{0};
static std::atomic<unsigned> undone{0};

unsigned detail::undo_count() { return undone.load(std::memory_order_relaxed); }

ENTITY::ENTITY() : m_number(next_number.fetch_add(1, std::memory_order_relaxed)) {}

// The attributes go too: one that lived on would name freed memory, and keep that address in its group.
ENTITY::~ENTITY() {
    // A saved state carries the same m_first_attribute as its original, so deleting through it
    // would destroy the original's attributes. The loop relies on each deletion moving
    // m_first_attribute on.
    if (!deleted_alive()) return;
    while (m_first_attribute && m_first_attribute->owner() == this) delete m_first_attribute;
}

bool ENTITY::deleted_alive() const { return m_object.original && !dead(); }

void ENTITY::roll_notify(roll_event event) {
    switch (event) {
    case roll_event::given_back: undone.fetch_add(1, std::memory_order_relaxed); break;
    case roll_event::left_over:
        if (m_first_attribute && m_first_attribute->owner() != this)
            m_first_attribute = nullptr; // back at its old owner
        break;
    case roll_event::settled: // the last pin may have gone in the failed block, and comes back with no undo
        // An undo restores m_uses but not pins. With one pin and no uses, a block that calls add()
        // and then unpin() leaves 1 + 0; undone, that is 0 + 0, and no remove() will follow to
        // lose the entity.
        if (m_object.pinned && is_use_counted() && use_count() == 0) absorb_all([&] { lose(); });
        break;
    }
}

// Derived classes pass a negative level up one step nearer zero: -1 asked of a class at level 2
// yields its parent's type, while -3 gets here as -1 and runs past the root.
int ENTITY::identity(int level) const { return level == 0 ? ENTITY_TYPE : -1; }

char const* ENTITY::type_name() const { return "entity"; }

unsigned ENTITY::size() const { return sizeof(ENTITY); }

int ENTITY::call_method(METHOD_ID const&, METHOD_ARGS const&) { return 0; }

void ENTITY::lose() {
    if (dead()) return;
    before_change();
    while (ATTRIB* attribute = m_first_attribute) {
        attribute->lose();
        if (m_first_attribute == attribute) attribute->unhook(); // its class refuses to be lost
    }
    // Comes after the attributes have gone, so that they still find the entity's links while they
    // are being lost.
    empty_links();
    mark_dead();
}

void ENTITY::empty_links() {}

ENTITY* ENTITY::owner() const { return nullptr; }

int ENTITY::number() const { return m_number; }

int ENTITY::is_use_counted() const { return 0; }

void ENTITY::add() {
    TOLMExceptionCheck("ENTITY::add");
    before_change();
    ++m_uses;
}

void ENTITY::remove(int lose_unused) {
    before_change();
    // Stops at zero, so a surplus remove() cannot eat into the pins. With one use and one pin, the
    // entity outlives this call and is lost at unpin().
    if (m_uses > 0) --m_uses;
    if (lose_unused && is_use_counted() && use_count() == 0) lose();
}

int ENTITY::use_count() const { return m_uses + m_object.pins; }

void ENTITY::pin() {
    m_object.pinned = true;
    ++m_object.pins;
}

void ENTITY::unpin() {
    if (m_object.pins > 0) --m_object.pins;
    if (is_use_counted() && use_count() == 0) lose();
}

void ENTITY::save(ENTITY_LIST& save_list) const {
    save_begin(0);
    save_common(save_list);
    save_end(save_list);
}

void ENTITY::save_begin(int) const {
    // Identifiers run from the most derived class to the root and fields the other way, so the
    // part of an unknown class writes its identifiers first and its items last.
    if (auto const* rest = detail::foreign_part::of(this)) rest->write_identifiers();
}

void ENTITY::save_common(ENTITY_LIST& save_list) const {
    for (ATTRIB* attribute = m_first_attribute; attribute; attribute = attribute->next())
        if (attribute->is_saved_with_owner(save_list)) save_list.add(attribute);
}

void ENTITY::save_end(ENTITY_LIST& save_list) const {
    if (auto const* rest = detail::foreign_part::of(this)) rest->write_items(save_list);
}

void ENTITY::restore_common() {}

void ENTITY::fix_pointers(ENTITY** array, SCAN_TYPE scan) { fix_common(array, scan); }

void ENTITY::fix_common(ENTITY**, SCAN_TYPE) {}

void ENTITY::copy_scan(ENTITY_LIST& list, SCAN_TYPE scan, int) const {
    for (ATTRIB* attribute = m_first_attribute; attribute; attribute = attribute->next())
        if (attribute->is_copied_with_owner(scan, list)) list.add(attribute);
}

ENTITY* ENTITY::copy_data(ENTITY_LIST& list, pointer_map* copies, int asked_for, SCAN_TYPE scan) const {
    auto* copy = new ENTITY;
    copy->copy_common(list, this, copies, asked_for, scan);
    return copy;
}

// Takes nothing over: the copy keeps its own number and starts without attributes or uses. Its
// uses are counted as the holders' fix_common() calls add().
void ENTITY::copy_common(ENTITY_LIST&, ENTITY const*, pointer_map*, int, SCAN_TYPE) {}

int ENTITY::is_deepcopyable() const { return 1; }

ENTITY* ENTITY::make_copy() const { return save_state(*this); }

void ENTITY::fixup_copy(ENTITY*) const {}

int ENTITY::apply_transform(QEBtransf const&, ENTITY_LIST&, int, int) { return 1; }

void ENTITY::debug_ent(std::FILE* file) const { tolm_fprintf(file, "%s %d\n", type_name(), lookup(1)); }

int ENTITY::lookup(int add) const { return debug_lookup(&ENTITY_TYPE, "entity", this, add); }
