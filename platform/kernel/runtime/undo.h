#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <type_traits>
#include <typeinfo>
#include <vector>

#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/history.h"

#pragma GCC visibility push(default)

enum class roll_event {
    given_back,                                    // this entity has its state from before the failed block again
    left_over,                                     // this entity was made in the failed block and lives on
    settled                                        // one that was given back; all others have been told
};

namespace detail {
class scratch_scope;

// Now, for whoever keeps an answer that costs much: it holds until something that it rests on has changed_since() then. So take
// the moment before you ask.
std::uint64_t moment();
extern std::atomic<std::uint64_t> moments;         // so many were taken
}

// What a failed block can give its old state back: the part of ENTITY that knows of blocks, and base of nothing else.
//
// Whatever changes an entity first calls before_change(). The first call in a block saves a copy, and a failure assigns it
// back. So a class must be copied and assigned member by member, with members that copy what they own, and name its own type
// in make_copy():
//
//     ENTITY* make_copy() const override { return save_state(*this); }        // entity_class has it
//
// A member too large for a copy at each change stands behind a std::shared_ptr, which saved states share, and each edit of
// it gives record_step() its reverse.
class undoable : public kernel_object {
public:
    virtual undoable* make_copy() const = 0;
    virtual void roll_notify(roll_event) {}
    virtual ~undoable();

    bool dead() const { return is(dead_bit); }
    bool given_back() const { return is(given_back_bit); }     // while roll_notify runs for the block that gave it back
    bool changed_since(std::uint64_t moment) const { return m_changed > moment; }       // or made, or given back
    HISTORY_STREAM* history() const { return get_default_stream(false); }
    static long living();                          // entities of the process: not dead, not saved states

protected:
    undoable();                                    // on record as made in the open block
    undoable(undoable const& original);            // a saved state: on no record, not counted
    undoable& operator=(undoable const&) { return *this; }

    void before_change();                          // first statement of whatever changes the entity
    template<class Field> void change(Field& field, std::type_identity_t<Field> const& now) { before_change(); field = now; }
    void mark_dead();                              // last statement of lose()
    void record_step(std::function<void()> take_back);     // run, newest first, when the block fails

private:
    friend class BULLETIN_BOARD;
    friend class HISTORY_STREAM;
    friend class detail::roster;
    friend class detail::scratch_scope;
    virtual void give_back_to(undoable& entity);            // only detail::saved_state overrides it

    enum : unsigned char { dead_bit = 1, saved_bit = 2, given_back_bit = 4, left_over_bit = 8 };
    bool is(unsigned char bit) const { return (m_state & bit) != 0; }
    void set_dead(bool dead);
    void leave_for(detail::mark const& outer);     // its newest record ends, the one before it counts again

    [[no_unique_address]] detail::mark m_mark;             // leaves room for the state
    unsigned char m_state   = 0;
    std::uint64_t m_changed = detail::moments.load(std::memory_order_relaxed);
};

namespace detail {
template<class E>
class saved_state final : public E {
public:
    explicit saved_state(E const& entity) : E(entity)
    {
        if constexpr (requires(E* copy) { entity.fixup_copy(copy); }) entity.fixup_copy(this);
    }
private:
    void give_back_to(undoable& entity) override   // moves, for there may be no memory for copies
    {
        static_cast<E&>(entity) = static_cast<E&&>(*this);
    }
};
[[noreturn]] void raise_no_own_make_copy(std::type_info const& type);
}

template<class E>
E* save_state(E const& entity)
{
    if (typeid(entity) != typeid(E)) detail::raise_no_own_make_copy(typeid(entity));
    return new detail::saved_state<E>(entity);
}

namespace detail {
enum class left_overs { live_on, deleted };        // what becomes of entities that a failed block made

// For tests, one at a time: at its end it deletes the entities that the process made meanwhile and still has, living or
// dead.
class scratch_scope {
public:
    scratch_scope();
    ~scratch_scope();
    scratch_scope(scratch_scope const&) = delete;
    scratch_scope& operator=(scratch_scope const&) = delete;
};
}

struct BULLETIN {                                  // an entity as it was before a block first changed it
    undoable*                 entity;              // null: deleted directly since
    std::unique_ptr<undoable> saved;
    detail::mark              outer;               // where it was on record before
    bool                      was_dead;
};

// The undo record of one open block: an entity is on it once, from its first change or its making on. When the block ends
// well the record goes to the next outer block, which may still fail. The wrappers of blocks.h open and close it. Closing
// needs no memory: whatever comes on record finds room further out at once.
//
// Most entities on record are made, not changed. They stand on one roster of all open blocks of the thread, each block's
// behind those of the outer ones: so when a block ends well, they are the outer one's without a move.
class BULLETIN_BOARD final : private detail::keeper {
public:
    static BULLETIN_BOARD* current();              // the innermost of the calling thread, or null
    BULLETIN_BOARD();                              // which is this one now
    BULLETIN_BOARD(BULLETIN_BOARD const&) = delete;
    BULLETIN_BOARD& operator=(BULLETIN_BOARD const&) = delete;
    void close(bool failed, detail::left_overs made = detail::left_overs::live_on);     // before any that it stands in

private:
    friend class undoable;
    struct step { unsigned bulletin; std::function<void()> take_back; };

    void forget(unsigned index) noexcept override;
    detail::mark* outer(unsigned index) noexcept override { return &m_bulletins[index].outer; }
    bool        has(detail::mark const& record) const;
    void        add(BULLETIN&& bulletin);
    template<class Record> void make_room(std::vector<Record> BULLETIN_BOARD::* records);    // for one more, here and further out
    std::size_t all_records() const;               // on this board and further out
    void        hand_outward();                    // all of it, after a success
    void        release_made();                    // those of an outermost block
    void        undo(detail::left_overs made);

    BULLETIN_BOARD* const m_outer;
    BULLETIN_BOARD&       m_outermost;
    detail::roster        m_roster;                // the outermost board's serves all
    std::size_t const     m_first_made;            // there
    std::vector<BULLETIN> m_bulletins;
    std::vector<step>     m_steps;
};

#pragma GCC visibility pop
