#pragma once

#include <atomic>

#include "platform/kernel/runtime/memory.h"

#pragma GCC visibility push(default)

// One kind of work for the process's pool of threads. Derive, say in process() what to do with one item, hand the items
// over and wait:
//
//     for (BODY* body : bodies) work.run(body);
//     work.sync();                                // all that process() wrote can be seen now
//
// With a thread count of 1, the start value, run() does the work itself. What process() throws ends there. One model is for
// one thread at a time, and sync() must have been called before the object goes.
class thread_work_base : public kernel_object {
public:
    virtual void process(void* item) = 0;
    virtual ~thread_work_base() = default;

    void run(void* item);                          // hands process(item) to the pool
    void sync();                                   // returns when every item given to run is done

private:
    std::atomic<int> m_open_items{0};
};

int  thread_count();
void set_thread_count(int count);                  // at least 1; joins the present threads first

#pragma GCC visibility pop
