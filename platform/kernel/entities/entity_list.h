#pragma once

#include <cstddef>
#include <iterator>
#include <vector>

#include "platform/kernel/runtime/memory.h"

#pragma GCC visibility push(default)

class ENTITY;
inline constexpr ENTITY* LIST_ENTRY_DELETED = nullptr;      // how a removed entry reads

// Entities in order, each once unless asked otherwise, with a look-up that costs the same at any length.
//
// A removal leaves a gap, so positions stay: other lists may run in parallel, and a walk goes on past what it removes.
// The list owns nothing, never looks into an entry and keeps the dead; whoever must not meet one asks dead().
class ENTITY_LIST : public kernel_object {
public:
    ENTITY_LIST() = default;
    ENTITY_LIST(ENTITY_LIST const& others);                 // entries and gaps; a copy starts with a cursor of its own
    ENTITY_LIST& operator=(ENTITY_LIST const& others);

    int  add(ENTITY* entity, int check = 1);                // its position, old or new; -1: nothing added
    void add(ENTITY_LIST const& others, int check = 1);     // all of them, in order
    int  remove(ENTITY const* entity);                      // the position it had, or -1
    void put_back(int position, ENTITY* entity);            // fills the gap of a removal
    void clear();

    int     lookup(ENTITY const* entity) const;             // its first position, or -1
    int     count() const;                                  // gaps included
    int     iteration_count() const;                        // gaps left out
    ENTITY* operator[](int position) const;                 // null for a gap and outside

    void    init() const;                                   // next() then gives the first entry
    ENTITY* first() const;                                  // the first entry; next() then gives the second
    ENTITY* next() const;                                   // null at the end

    class walk {                                            // for (ENTITY* entity : list)
    public:
        ENTITY* operator*() const;
        walk&   operator++();
        bool    operator==(std::default_sentinel_t) const;
    private:
        friend class ENTITY_LIST;
        ENTITY_LIST const* m_list     = nullptr;
        mutable int        m_position = 0;                  // at a gap: the comparison with end() moves it on
        mutable ENTITY*    m_given    = nullptr;            // the entry that the loop's body has
    };
    walk begin() const;
    std::default_sentinel_t end() const;

private:
    std::size_t slot_of(ENTITY const* entity) const;        // where its position stands, or else may be entered
    void        enter(ENTITY const* entity, int position);  // unless an earlier position stands there
    void        make_slots();                               // for one more, at least

    std::vector<ENTITY*> m_entries;
    std::vector<int>     m_slots;                           // hash table of positions; empty below 16 entries
    int                  m_slots_taken = 0;                 // once, at least: removals leave a mark
    int                  m_gaps        = 0;
    bool                 m_repeated    = false;             // some entity may stand here twice
    mutable int          m_cursor      = -1;
};

#pragma GCC visibility pop
