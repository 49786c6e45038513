#include "platform/kernel/runtime/history.h"

#include <memory>
#include <mutex>
#include <utility>

#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/undo.h"

namespace {

thread_local HISTORY_STREAM* default_stream = nullptr;

// Outlives its thread: callers keep addresses of the dead entities that it holds.
HISTORY_STREAM* make_lasting_stream() {
    static std::mutex mutex;
    static auto& streams = *new std::vector<std::unique_ptr<HISTORY_STREAM>>;
    std::lock_guard const lock(mutex);
    return streams.emplace_back(std::make_unique<HISTORY_STREAM>()).get();
}

} // namespace

constinit std::atomic<unsigned> detail::prunes{0};

HISTORY_STREAM::~HISTORY_STREAM() {
    prune();
    if (default_stream == this) default_stream = nullptr;
}

void HISTORY_STREAM::keep(undoable& dead) {
    m_dead.push_back(&dead);
    dead.m_mark = {this, static_cast<unsigned>(m_dead.size() - 1)};
}

void HISTORY_STREAM::forget(unsigned index) noexcept { m_dead[index] = nullptr; }

void HISTORY_STREAM::take_over(HISTORY_STREAM& child) {
    if (&child == this) return;
    m_dead.reserve(m_dead.size() + child.m_dead.size());
    for (undoable* const dead : child.m_dead) {
        if (!dead) continue;
        // An open block may have the entity on record; then the child stands behind that record.
        detail::mark* mark = &dead->m_mark;
        while (mark->where != &child) mark = mark->where->outer(mark->index);
        *mark = {this, static_cast<unsigned>(m_dead.size())};
        m_dead.push_back(dead);
    }
    child.m_dead.clear();
    m_finished_blocks += std::exchange(child.m_finished_blocks, 0);
}

void HISTORY_STREAM::prune() {
    if (!m_dead.empty()) detail::prunes.fetch_add(1, std::memory_order_relaxed);
    for (std::size_t i = 0; i < m_dead.size(); ++i) delete m_dead[i]; // its destructor clears the slot
    m_dead = std::vector<undoable*>(); // with its room: the stream may be that of a thread that ends
}

std::size_t HISTORY_STREAM::dead_entities() const {
    std::size_t count = 0;
    for (undoable const* const dead : m_dead) count += dead != nullptr;
    return count;
}

int HISTORY_STREAM::finished_blocks() const { return m_finished_blocks; }

HISTORY_STREAM* get_default_stream(bool create) {
    if (!default_stream && create) default_stream = make_lasting_stream();
    return default_stream;
}

void set_default_stream(HISTORY_STREAM* stream) { default_stream = stream; }

outcome api_create_history(HISTORY_STREAM*& stream) {
    return api_call("api_create_history", [&] { stream = new HISTORY_STREAM; });
}
