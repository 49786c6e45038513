#pragma once

#include <unordered_set>

#include "platform/kernel/entities/edge.h"

#pragma GCC visibility push(default)

namespace detail {
// Whether those whom coedges name lead back to them. One walk round a vertex answers for all ends of wires that meet there, as
// long as no link changes.
class sound_links {
public:
    bool lead_back(COEDGE const*, bool at_end);          // also when it names nobody there
private:
    std::unordered_set<COEDGE const*> m_sound[2];        // by their starts and by their ends
};
}

#pragma GCC visibility pop
