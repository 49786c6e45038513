#include "platform/kernel/runtime/undo.h"

#include <algorithm>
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

// Without an end to growing by one.
template <class Record>
void grow(std::vector<Record>& records, std::size_t wanted) {
    if (records.capacity() < wanted) records.reserve(std::max(wanted, 2 * records.capacity()));
}

} // namespace

constinit std::atomic<std::uint64_t> detail::moments{0};

std::uint64_t detail::moment() { return moments.fetch_add(1, std::memory_order_relaxed); }

// No list may keep one whose making fails: whatever needs memory comes before it is on any.
undoable::undoable() {
    BULLETIN_BOARD* const board = innermost;
    if (board) board->make_room(&BULLETIN_BOARD::m_bulletins);
    if (entity_set* const scratch = scratch_entities.load(std::memory_order_acquire)) scratch->add(this);
    if (board) board->add({this, nullptr, {}, false});
    if (watch) m_state |= tried_bit;
    living_entities.fetch_add(1, std::memory_order_relaxed);
}

undoable::undoable(undoable const&) : m_state(saved_bit) {}

undoable::~undoable() {
    if (is(saved_bit)) return;
    if (m_mark.where) m_mark.where->forget(m_mark.index);
    if (is(left_over_bit)) left_overs().remove(this);
    if (entity_set* const scratch = scratch_entities.load(std::memory_order_acquire)) scratch->remove(this);
    set_dead(true);
}

long undoable::living() { return living_entities.load(std::memory_order_relaxed); }

void undoable::set_dead(bool dead) {
    if (dead == is(dead_bit)) return;
    m_state ^= dead_bit;
    living_entities.fetch_add(dead ? -1 : 1, std::memory_order_relaxed);
}

void undoable::before_change() {
    m_changed = detail::moments.load(std::memory_order_relaxed);
    BULLETIN_BOARD* const board = innermost;
    if (!board || m_mark.where == board || is(saved_bit)) return;
    if (watch && !is(tried_bit)) watch->refuse();
    board->add({this, std::unique_ptr<undoable>(make_copy()), m_mark, dead()});
}

void undoable::mark_dead() {
    if (dead() || is(saved_bit)) return;
    before_change();
    if (innermost) {
        std::vector<undoable*>& kept = get_default_stream(true)->m_dead; // when the outermost block closes
        grow(kept, kept.size() + innermost->all_records());
    }
    set_dead(true);
    if (!innermost)
        absorb_all([this] { get_default_stream(true)->keep(*this); }); // without room there it is never freed
}

void undoable::record_step(std::function<void()> take_back) {
    before_change();
    if (!innermost || !innermost->m_bulletins[m_mark.index].saved) return;
    innermost->make_room(&BULLETIN_BOARD::m_steps);
    innermost->m_steps.push_back({m_mark.index, std::move(take_back)});
}

void undoable::give_back_to(undoable&) {}

detail::change_watch::change_watch(void (*stop)())
    : m_outer(watch), m_stop(stop), m_result(qebtolm_api_errmod.message_code(0)),
      m_frame(m_result, block_kind::plain, left_overs::deleted) {
    watch = this;
}

detail::change_watch::~change_watch() { watch = m_outer; }

void detail::raise_no_own_make_copy(std::type_info const& type) {
    sys_error(qebtolm_api_errmod.message_code(0),
              std::make_shared<error_info>(std::string("no make_copy of its own: ") + type.name()));
}

detail::scratch_scope::scratch_scope() { scratch_entities = new entity_set; }

detail::scratch_scope::~scratch_scope() {
    std::unique_ptr<entity_set> const made(scratch_entities.exchange(nullptr));
    std::unordered_set<undoable*> const entities = made->take_all();
    for (undoable* const entity : entities) entity->set_dead(true); // all go together, as in BULLETIN_BOARD::undo
    for (undoable* const entity : entities) delete entity;
}

BULLETIN_BOARD* BULLETIN_BOARD::current() { return innermost; }

void BULLETIN_BOARD::open() {
    auto* const board = new BULLETIN_BOARD;
    board->m_outer = innermost;
    innermost = board;
}

void BULLETIN_BOARD::close(bool failed, detail::left_overs made) {
    std::unique_ptr<BULLETIN_BOARD> const board(std::exchange(innermost, innermost->m_outer));
    if (failed)
        board->undo(made);
    else
        board->hand_outward();
    HISTORY_STREAM* const stream = get_default_stream(false);
    if (!innermost && stream) ++stream->m_finished_blocks;
}

template <class Record>
void BULLETIN_BOARD::make_room(std::vector<Record> BULLETIN_BOARD::*records) {
    std::size_t coming = 1;
    for (BULLETIN_BOARD* board = this; board; board = board->m_outer) {
        coming += (board->*records).size();
        grow(board->*records, coming);
    }
}

std::size_t BULLETIN_BOARD::all_records() const {
    std::size_t count = 0;
    for (BULLETIN_BOARD const* board = this; board; board = board->m_outer) count += board->m_bulletins.size();
    return count;
}

unsigned BULLETIN_BOARD::add(BULLETIN&& bulletin) {
    make_room(&BULLETIN_BOARD::m_bulletins);
    unsigned const index = static_cast<unsigned>(m_bulletins.size());
    m_bulletins.push_back(std::move(bulletin));
    m_bulletins.back().entity->m_mark = {this, index};
    return index;
}

void BULLETIN_BOARD::forget(unsigned index) noexcept {
    BULLETIN& bulletin = m_bulletins[index];
    bulletin.entity = nullptr;
    if (bulletin.outer.where) bulletin.outer.where->forget(bulletin.outer.index);
}

// The record of a block that went well becomes part of the next outer block's, where that has none of its own.
void BULLETIN_BOARD::hand_outward() {
    for (BULLETIN& bulletin : m_bulletins) {
        if (!bulletin.entity) continue;
        if (m_outer && bulletin.outer.where == m_outer)
            bulletin.entity->m_mark = bulletin.outer;
        else
            hand_outward(bulletin);
    }
    if (!m_outer) return;
    for (step& each : m_steps) {
        undoable const* const entity = m_bulletins[each.bulletin].entity;
        if (!entity) continue;
        unsigned const place = entity->m_mark.index;
        if (m_outer->m_bulletins[place].saved) m_outer->m_steps.push_back({place, std::move(each.take_back)});
    }
}

void BULLETIN_BOARD::hand_outward(BULLETIN& bulletin) {
    undoable& entity = *bulletin.entity;
    if (m_outer) {
        m_outer->add(std::move(bulletin));
        return;
    }
    entity.m_mark = bulletin.outer;
    if (entity.dead() && !entity.m_mark.where) get_default_stream(true)->keep(entity);
}

// The work may have failed for want of memory, which is no better now. What is told of the undo may need some: whoever
// gets none stays as he is.
void BULLETIN_BOARD::undo(detail::left_overs made) {
    for (auto each = m_steps.rbegin(); each != m_steps.rend(); ++each)
        if (m_bulletins[each->bulletin].entity) absorb_all(each->take_back);

    for (BULLETIN& bulletin : m_bulletins) {
        if (!bulletin.entity) continue;
        undoable& entity = *bulletin.entity;
        if (bulletin.saved) {
            bulletin.saved->give_back_to(entity);
            entity.m_changed = detail::moments.load(std::memory_order_relaxed);
            entity.set_dead(bulletin.was_dead);
            entity.m_mark = bulletin.outer;
            entity.m_state |= undoable::given_back_bit;
        } else if (made == detail::left_overs::live_on)
            hand_outward(bulletin);
        else {
            entity.m_mark = {};
            entity.set_dead(true); // all go together: no destructor needs to take itself off another
        }
    }

    auto const for_each = [this](bool are_old, auto const& action) {
        for (BULLETIN const& bulletin : m_bulletins)
            if (bulletin.entity && (bulletin.saved != nullptr) == are_old) action(*bulletin.entity);
    };
    auto const tell = [](undoable& entity, roll_event event) { absorb_all([&] { entity.roll_notify(event); }); };
    if (made == detail::left_overs::deleted) for_each(false, [](undoable& entity) { delete &entity; });
    for_each(true, [&](undoable& entity) { tell(entity, roll_event::given_back); });
    if (made == detail::left_overs::live_on)
        for_each(false, [&](undoable& entity) {
            if (entity.dead()) return;
            if (absorb_all([&] { left_overs().add(&entity); })) entity.m_state |= undoable::left_over_bit;
            tell(entity, roll_event::left_over);
        });
    for_each(true, [](undoable& entity) { entity.m_state &= ~undoable::given_back_bit; });
    for_each(true, [&](undoable& entity) { tell(entity, roll_event::settled); });
}
