#pragma once

#include "platform/kernel/runtime/blocks.h"

#pragma GCC visibility push(default)

namespace detail {

// Tries work on a model that must stay as it is: what the work makes goes again with this object, and nothing else changes.
//
//     change_watch const watch([] { throw Changes(); });
//     clean(body);                                // gets no farther than the first thing that it would change
//
// `stop` should throw what nobody on the way swallows.
class change_watch {
public:
    explicit change_watch(void (*stop)());
    ~change_watch();
    change_watch(change_watch const&) = delete;
    change_watch& operator=(change_watch const&) = delete;
    void refuse() const { m_stop(); }

private:
    change_watch* m_outer;
    void (*m_stop)();
    outcome     m_result;                          // a failure: the block takes all back
    block_frame m_frame;
};

}

#pragma GCC visibility pop
