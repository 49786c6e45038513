#include "platform/kernel/runtime/history.h"

#include <memory>
#include <mutex>
#include <utility>

#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/undo.h"

namespace {

thread_local HISTORY_STREAM* default_stream = nullptr;

// The streams that threads get by themselves. One with dead entities outlives its thread, for callers keep their
// addresses; an empty one serves the next thread.
class lasting_streams {
public:
    static lasting_streams& all() {
        static auto& streams = *new lasting_streams;
        return streams;
    }
    HISTORY_STREAM* take() {
        std::lock_guard const lock(m_mutex);
        if (m_idle.empty()) {
            m_streams.push_back(std::make_unique<HISTORY_STREAM>());
            m_idle.reserve(m_streams.capacity()); // giving one back needs no memory
            return m_streams.back().get();
        }
        HISTORY_STREAM* const stream = m_idle.back();
        m_idle.pop_back();
        return stream;
    }
    void give_back(HISTORY_STREAM* stream) {
        if (stream->dead_entities() != 0) return;
        std::lock_guard const lock(m_mutex);
        m_idle.push_back(stream);
    }

private:
    std::mutex m_mutex;
    std::vector<std::unique_ptr<HISTORY_STREAM>> m_streams;
    std::vector<HISTORY_STREAM*> m_idle;
};

constinit thread_local bool is_thread_over = false; // what still ends gets a stream that stays

struct stream_of_thread {
    HISTORY_STREAM* const own = lasting_streams::all().take();
    ~stream_of_thread() {
        is_thread_over = true;
        if (default_stream == own) default_stream = nullptr;
        lasting_streams::all().give_back(own);
    }
};

HISTORY_STREAM* own_stream() {
    if (is_thread_over) return lasting_streams::all().take();
    thread_local stream_of_thread const stream;
    return stream.own;
}

} // namespace

constinit std::atomic<unsigned> detail::prunes{0};

void detail::roster::add(undoable& entity) {
    entities.push_back(&entity);
    entity.m_mark = {this, static_cast<unsigned>(entities.size() - 1)};
}

HISTORY_STREAM::~HISTORY_STREAM() {
    prune();
    if (default_stream == this) default_stream = nullptr;
}

void HISTORY_STREAM::take_over(HISTORY_STREAM& child) {
    if (&child == this) return;
    std::vector<undoable*>& all = m_dead.entities;
    all.reserve(all.size() + child.m_dead.entities.size());
    for (undoable* const dead : child.m_dead.entities) {
        if (!dead) continue;
        // An open block may have the entity on record; then the child stands behind that record.
        detail::mark* mark = &dead->m_mark;
        while (mark->where != &child.m_dead) mark = mark->where->outer(mark->index);
        *mark = {&m_dead, static_cast<unsigned>(all.size())};
        all.push_back(dead);
    }
    child.m_dead.entities.clear();
    m_finished_blocks += std::exchange(child.m_finished_blocks, 0);
}

void HISTORY_STREAM::prune() {
    std::vector<undoable*>& all = m_dead.entities;
    if (!all.empty()) detail::prunes.fetch_add(1, std::memory_order_relaxed);
    for (std::size_t i = 0; i < all.size(); ++i) delete all[i]; // its destructor clears the slot
    all = std::vector<undoable*>(); // with its room: the stream may be that of a thread that ends
}

std::size_t HISTORY_STREAM::dead_entities() const {
    std::size_t count = 0;
    for (undoable const* const dead : m_dead.entities) count += dead != nullptr;
    return count;
}

int HISTORY_STREAM::finished_blocks() const { return m_finished_blocks; }

HISTORY_STREAM* get_default_stream(bool create) {
    if (!default_stream && create) default_stream = own_stream();
    return default_stream;
}

void set_default_stream(HISTORY_STREAM* stream) { default_stream = stream; }

outcome api_create_history(HISTORY_STREAM*& stream) {
    return api_call("api_create_history", [&] { stream = new HISTORY_STREAM; });
}
