#pragma once

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <vector>

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/memory.h"

#pragma GCC visibility push(default)

class undoable;

namespace detail {
class keeper;
struct mark { keeper* where = nullptr; unsigned index = 0; };

class keeper {                                 // where an entity is on record: an open board or a roster
public:
    virtual void  forget(unsigned index) noexcept = 0;
    virtual mark* outer(unsigned index) noexcept = 0;           // the entity's record before this one; null: none can be
protected:
    ~keeper() = default;
};

template<class Record>
void grow(std::vector<Record>& records, std::size_t wanted)     // room without an end to growing by one
{
    if (records.capacity() < wanted) records.reserve(std::max(wanted, 2 * records.capacity()));
}

// Entities of which no more is on record than that they stand here.
class roster final : public keeper {
public:
    void make_room(std::size_t more = 1) { grow(entities, entities.size() + more); }    // add() needs no memory then
    void add(undoable& entity);
    void forget(unsigned index) noexcept override { entities[index] = nullptr; }
    mark* outer(unsigned) noexcept override { return nullptr; }

    std::vector<undoable*> entities;               // null: deleted since
};

extern std::atomic<unsigned> prunes;           // of all streams: after each, new entities may stand where dead ones did
}

// Keeps the dead. An entity that was lost can still be read at its address, until the stream that holds it is pruned or
// deleted: so prune only when nobody has addresses of dead entities any more, lists included.
//
// Each thread has a default stream, which its outermost blocks close into. Its own one serves other threads after it. So a
// worker whose dead are needed later gets one of yours, by set_default_stream, which is handed over when it is done:
//     parent->take_over(*child);                  // then the child may be deleted
class HISTORY_STREAM final : public kernel_object {
public:
    HISTORY_STREAM() = default;
    ~HISTORY_STREAM();
    HISTORY_STREAM(HISTORY_STREAM const&) = delete;
    HISTORY_STREAM& operator=(HISTORY_STREAM const&) = delete;

    void        take_over(HISTORY_STREAM& child);  // leaves the child empty
    void        prune();                           // frees the dead entities it holds
    std::size_t dead_entities() const;
    int         finished_blocks() const;           // outermost blocks closed into it

private:
    friend class undoable;
    friend class BULLETIN_BOARD;

    detail::roster m_dead;
    int            m_finished_blocks = 0;
};

HISTORY_STREAM* get_default_stream(bool create);   // of the calling thread; null: none, and none wanted
void            set_default_stream(HISTORY_STREAM* stream);
outcome         api_create_history(HISTORY_STREAM*& stream);       // a new one, the caller's

#pragma GCC visibility pop
