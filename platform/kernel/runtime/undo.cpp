/*
 * Records what open blocks change and make, so that a failed block can be taken back. The open
 * boards of a thread form a chain from innermost outwards. A first change puts a saved copy on the
 * innermost board, while new entities go on the outermost board's roster. An entity's mark names
 * its newest record, and that record keeps the mark before it, so the records of nested blocks can
 * be followed outwards. close() either undoes the innermost board or hands its records to the next
 * one.
 */
#include "platform/kernel/runtime/undo.h"

#include <atomic>
#include <mutex>
#include <string>
#include <unordered_set>
#include <utility>

#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/change_watch.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"

namespace {

thread_local BULLETIN_BOARD* innermost = nullptr;
thread_local detail::change_watch* watch = nullptr;
// Shares m_state with the bits of undoable's own enum, which end at 8.
constexpr unsigned char tried_bit = 16; // made while there is a watch
constinit std::atomic<long> living_entities{0};

class entity_set {
public:
    void add(undoable* entity) {
        std::lock_guard const lock(m_mutex);
        m_entities.insert(entity);
    }
    void remove(undoable* entity) {
        std::lock_guard const lock(m_mutex);
        m_entities.erase(entity);
    }
    std::unordered_set<undoable*> take_all() {
        std::lock_guard const lock(m_mutex);
        return std::exchange(m_entities, {});
    }

private:
    std::mutex m_mutex;
    std::unordered_set<undoable*> m_entities;
};

// What failed blocks made and nobody may name any more. It belongs to the process, so leak checkers must reach it.
entity_set& left_overs() {
    static auto& set = *new entity_set;
    return set;
}

constinit std::atomic<entity_set*> scratch_entities{nullptr}; // only while a scratch scope is open

} // namespace

constinit std::atomic<std::uint64_t> detail::moments{0};

// Returns the count before the increment. If it gives 7, the counter is 8 and later changes are
// stamped 8 or more, which is above 7; a change made just before was stamped 7 and does not count.
std::uint64_t detail::moment() { return moments.fetch_add(1, std::memory_order_relaxed); }

// No list may keep one whose making fails: whatever needs memory comes before it is on any.
undoable::undoable() {
    BULLETIN_BOARD* const board = innermost;
    if (board) board->m_outermost.m_roster.make_room();
    if (entity_set* const scratch = scratch_entities.load(std::memory_order_acquire)) scratch->add(this);
    if (board) board->m_outermost.m_roster.add(*this);
    if (watch) m_state |= tried_bit;
    living_entities.fetch_add(1, std::memory_order_relaxed);
}

undoable::undoable(undoable const&) : m_state(saved_bit) {}

undoable::~undoable() {
    // A saved state was neither counted nor put on record, so there is nothing to take back.
    if (is(saved_bit)) return;
    if (m_mark.where) m_mark.where->forget(m_mark.index);
    if (is(left_over_bit)) left_overs().remove(this);
    if (entity_set* const scratch = scratch_entities.load(std::memory_order_acquire)) scratch->remove(this);
    // Lowers the count only if the entity was still living; one that was marked dead has been
    // counted off already.
    set_dead(true);
}

long undoable::living() { return living_entities.load(std::memory_order_relaxed); }

void undoable::set_dead(bool dead) {
    if (dead == is(dead_bit)) return;
    m_state ^= dead_bit;
    living_entities.fetch_add(dead ? -1 : 1, std::memory_order_relaxed);
}

void undoable::before_change() {
    // Stamped ahead of the early return, since changed_since() must also notice changes outside
    // blocks and repeated ones within a block.
    m_changed = detail::moments.load(std::memory_order_relaxed);
    BULLETIN_BOARD* const board = innermost;
    if (!board || is(saved_bit) || board->has(m_mark)) return;
    if (watch && !is(tried_bit)) watch->refuse();
    // The bulletin takes the present mark as its outer one before add() overwrites it. If the copy
    // cannot be made, the entity is still unchanged and its mark intact.
    board->add({this, std::unique_ptr<undoable>(make_copy()), m_mark, dead()});
}

void undoable::mark_dead() {
    if (dead() || is(saved_bit)) return;
    before_change();
    // before_change() comes first so that all_records() includes this entity. The room is asked
    // for while an error can still fail the block, because leave_for() will add to the same list
    // during closing.
    if (innermost) // the stream gets it when the outermost block closes
        get_default_stream(true)->m_dead.make_room(innermost->all_records());
    set_dead(true);
    if (!innermost)
        absorb_all([this] { get_default_stream(true)->m_dead.add(*this); }); // without room there it is never freed
}

void undoable::leave_for(detail::mark const& outer) {
    m_mark = outer;
    // With no record further out, no block can bring the entity back, so a dead one goes to the
    // stream.
    if (dead() && !outer.where) get_default_stream(true)->m_dead.add(*this);
}

void undoable::record_step(std::function<void()> take_back) {
    before_change();
    if (!innermost || m_mark.where != innermost) return; // made in this block, it goes with it
    innermost->make_room(&BULLETIN_BOARD::m_steps);
    // The step refers to its bulletin by index, which stays valid because forget() empties a
    // bulletin without removing it.
    innermost->m_steps.push_back({m_mark.index, std::move(take_back)});
}

void undoable::give_back_to(undoable&) {}

detail::change_watch::change_watch(void (*stop)())
    : m_outer(watch), m_stop(stop), m_result(qebtolm_api_errmod.message_code(0)),
      m_frame(m_result, block_kind::plain, left_overs::deleted) {
    // Watches nest: the one before waits in m_outer until the destructor brings it back.
    watch = this;
}

detail::change_watch::~change_watch() { watch = m_outer; }

void detail::raise_no_own_make_copy(std::type_info const& type) {
    sys_error(qebtolm_api_errmod.message_code(0),
              std::make_shared<error_info>(std::string("no make_copy of its own: ") + type.name()));
}

detail::scratch_scope::scratch_scope() { scratch_entities = new entity_set; }

detail::scratch_scope::~scratch_scope() {
    // The pointer is cleared first, so the destructors run below no longer look for this set.
    std::unique_ptr<entity_set> const made(scratch_entities.exchange(nullptr));
    std::unordered_set<undoable*> const entities = made->take_all();
    for (undoable* const entity : entities) entity->set_dead(true); // all go together, as in BULLETIN_BOARD::undo
    for (undoable* const entity : entities) delete entity;
}

BULLETIN_BOARD* BULLETIN_BOARD::current() { return innermost; }

// m_first_made is the roster's length at opening: if outer blocks have made 3 entities, this
// block's start at index 3. The outermost board reads its own roster here, so m_roster must stay
// declared before m_first_made.
BULLETIN_BOARD::BULLETIN_BOARD()
    : m_outer(innermost), m_outermost(m_outer ? m_outer->m_outermost : *this),
      m_first_made(m_outermost.m_roster.entities.size()) {
    innermost = this;
}

void BULLETIN_BOARD::close(bool failed, detail::left_overs made) {
    // Done first, so that changes made by roll_notify() during an undo are recorded for the outer
    // block and not on the board being undone.
    innermost = m_outer;
    if (failed)
        undo(made);
    else
        hand_outward();
    HISTORY_STREAM* const stream = get_default_stream(false);
    if (!innermost && stream) ++stream->m_finished_blocks;
}

template <class Record>
void BULLETIN_BOARD::make_room(std::vector<Record> BULLETIN_BOARD::*records) {
    // An outer board may receive everything from the boards inside it. With 2 records here and 5
    // on the next board, this one grows for 3 and the next for 1 + 2 + 5 = 8.
    std::size_t coming = 1;
    for (BULLETIN_BOARD* board = this; board; board = board->m_outer) {
        coming += (board->*records).size();
        detail::grow(board->*records, coming);
    }
}

std::size_t BULLETIN_BOARD::all_records() const {
    // An upper bound: an entity changed in several nested blocks is counted once for each record.
    std::size_t count = m_outermost.m_roster.entities.size();
    for (BULLETIN_BOARD const* board = this; board; board = board->m_outer) count += board->m_bulletins.size();
    return count;
}

bool BULLETIN_BOARD::has(detail::mark const& record) const {
    // Entities made in this block have no bulletin; their place on the roster tells. With
    // m_first_made 3, index 2 belongs further out and index 4 to this block.
    return record.where == this || (record.where == &m_outermost.m_roster && record.index >= m_first_made);
}

void BULLETIN_BOARD::add(BULLETIN&& bulletin) {
    make_room(&BULLETIN_BOARD::m_bulletins);
    m_bulletins.push_back(std::move(bulletin));
    m_bulletins.back().entity->m_mark = {this, static_cast<unsigned>(m_bulletins.size() - 1)};
}

void BULLETIN_BOARD::forget(unsigned index) noexcept {
    BULLETIN& bulletin = m_bulletins[index];
    // Emptied in place, to keep the other indexes right. The call then follows the marks outwards,
    // so that no outer record keeps a pointer to the deleted entity.
    bulletin.entity = nullptr;
    if (bulletin.outer.where) bulletin.outer.where->forget(bulletin.outer.index);
}

// The record of a block that went well becomes part of the next outer block's, where that has none of its own.
void BULLETIN_BOARD::hand_outward() {
    for (BULLETIN& bulletin : m_bulletins) {
        if (!bulletin.entity) continue;
        // If the outer block already has a record, its copy is the older one and wins; this copy
        // is dropped and the mark goes back to that record.
        if (m_outer && !m_outer->has(bulletin.outer))
            m_outer->add(std::move(bulletin));
        else
            bulletin.entity->leave_for(bulletin.outer);
    }
    if (!m_outer) return release_made();
    // Steps follow the bulletins because they need the entity's new index on the outer board. They
    // are dropped if the entity was made in the outer block, whose failure takes it away whole.
    // record_step() has already made the room.
    for (step& each : m_steps) {
        undoable const* const entity = m_bulletins[each.bulletin].entity;
        if (entity && entity->m_mark.where == m_outer)
            m_outer->m_steps.push_back({entity->m_mark.index, std::move(each.take_back)});
    }
}

void BULLETIN_BOARD::release_made() {
    for (undoable* const entity : m_roster.entities)
        if (entity) entity->leave_for({});
}

// The work may have failed for want of memory, which is no better now. What is told of the undo may need some: whoever
// gets none stays as he is.
void BULLETIN_BOARD::undo(detail::left_overs made) {
    // Steps run before the saved copies return, while entities still have the state that the block
    // left.
    for (auto each = m_steps.rbegin(); each != m_steps.rend(); ++each)
        if (m_bulletins[each->bulletin].entity) absorb_all(each->take_back);

    for (BULLETIN& bulletin : m_bulletins) {
        if (!bulletin.entity) continue;
        undoable& entity = *bulletin.entity;
        // Assignment leaves the mark and state bits of undoable alone, so they are set one by one
        // below.
        bulletin.saved->give_back_to(entity);
        entity.m_changed = detail::moments.load(std::memory_order_relaxed);
        entity.set_dead(bulletin.was_dead);
        entity.m_mark = bulletin.outer;
        entity.m_state |= undoable::given_back_bit;
    }

    std::vector<undoable*>& roster = m_outermost.m_roster.entities; // which gets longer while entities are told
    // Fixed now and walked by index: entities made during the notifications may move the vector's
    // storage and are not this block's.
    std::size_t const end = roster.size();
    auto const for_each_made = [&](auto const& action) {
        for (std::size_t i = m_first_made; i < end; ++i)
            if (roster[i]) action(*roster[i]);
    };
    auto const for_each_changed = [this](auto const& action) {
        for (BULLETIN const& bulletin : m_bulletins)
            if (bulletin.entity) action(*bulletin.entity);
    };
    auto const tell = [](undoable& entity, roll_event event) { absorb_all([&] { entity.roll_notify(event); }); };
    if (made == detail::left_overs::deleted) {
        // Clearing the marks also keeps the destructors from reaching into the roster while it is
        // walked.
        for_each_made([](undoable& entity) { // all go together: no destructor needs to take itself off another
            entity.m_mark = {};
            entity.set_dead(true);
        });
        for_each_made([](undoable& entity) { delete &entity; });
        // The entries still hold the deleted pointers, so they are cut off before roll_notify()
        // runs.
        roster.resize(m_first_made);
    } else if (!m_outer)
        release_made();
    for_each_changed([&](undoable& entity) { tell(entity, roll_event::given_back); });
    if (made == detail::left_overs::live_on)
        for_each_made([&](undoable& entity) {
            if (entity.dead()) return;
            // The bit is set only if the set took the entity, so the destructor looks there just
            // when needed.
            if (absorb_all([&] { left_overs().add(&entity); })) entity.m_state |= undoable::left_over_bit;
            tell(entity, roll_event::left_over);
        });
    // Cleared for all before the last round, so given_back() is already false when settled
    // arrives.
    for_each_changed([](undoable& entity) { entity.m_state &= ~undoable::given_back_bit; });
    for_each_changed([&](undoable& entity) { tell(entity, roll_event::settled); });
}
