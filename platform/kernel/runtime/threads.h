#pragma once

#include <atomic>

#include "platform/kernel/runtime/memory.h"

#pragma GCC visibility push(default)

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
