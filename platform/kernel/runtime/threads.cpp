#include "platform/kernel/runtime/threads.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/options.h"

namespace {

constinit std::atomic<int> wanted_threads{1};

// One queue for the process. Threads start with the first item and end when it is empty and the pool closes.
class thread_pool {
public:
    ~thread_pool() { join(); }

    void add(std::function<void()> item, std::atomic<int>& open_items) {
        std::lock_guard const lock(m_mutex);
        while (static_cast<int>(m_threads.size()) < wanted_threads) m_threads.emplace_back([this] { serve(); });
        m_items.push_back(std::move(item));
        ++open_items;
        m_changed.notify_all();
    }

    // Called with the count of open items of one work object, which falls under the lock only.
    void wait_for_none(std::atomic<int> const& open_items) {
        std::unique_lock lock(m_mutex);
        m_changed.wait(lock, [&] { return open_items == 0; });
    }

    void one_less(std::atomic<int>& open_items) {
        std::lock_guard const lock(m_mutex);
        --open_items;
        m_changed.notify_all();
    }

    void join() {
        {
            std::lock_guard const lock(m_mutex);
            m_closing = true;
            m_changed.notify_all();
        }
        for (std::thread& thread : m_threads) thread.join();
        m_threads.clear();
        m_closing = false;
    }

private:
    void serve() {
        std::unique_lock lock(m_mutex);
        for (;;) {
            m_changed.wait(lock, [&] { return m_closing || !m_items.empty(); });
            if (m_items.empty()) return;
            std::function<void()> const item = std::move(m_items.front());
            m_items.pop_front();
            lock.unlock();
            item();
            lock.lock();
        }
    }

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::deque<std::function<void()>> m_items;
    std::vector<std::thread> m_threads;
    bool m_closing = false;
};

// Built at the first use, after the work objects of the loaded libraries, and so joined before they go.
thread_pool& pool() {
    static thread_pool the_pool;
    return the_pool;
}

void process_guarded(thread_work_base& work, void* item) {
    detail::trap_frame const frame; // leaves an interruption pending
    try {
        work.process(item);
    } catch (...) { // an item's failure is the item's affair
    }
}

} // namespace

void thread_work_base::run(void* item) {
    bool const is_handed_over = wanted_threads > 1 && absorb_all([&] {
                                    auto const work = [this, item, options = detail::option_loan()]() mutable {
                                        detail::option_help const help(options);
                                        process_guarded(*this, item);
                                        pool().one_less(m_open_items);
                                    };
                                    pool().add(work, m_open_items);
                                });
    if (!is_handed_over) process_guarded(*this, item); // also when there is no memory, or no thread to be had
}

void thread_work_base::sync() {
    if (m_open_items) pool().wait_for_none(m_open_items);
}

int thread_count() { return wanted_threads; }

void set_thread_count(int count) {
    if (wanted_threads > 1) pool().join();
    wanted_threads = std::max(count, 1);
}
