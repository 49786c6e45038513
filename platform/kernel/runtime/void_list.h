#pragma once

#include <vector>

#include "platform/kernel/runtime/memory.h"

#pragma GCC visibility push(default)

// Untyped pointers in order, each once; it owns none. Looking one up walks the list, so it is for a few dozen: entities go
// into an ENTITY_LIST.
class VOID_LIST : public kernel_object {
public:
    int   add(void* item);                     // appended unless present; its position
    int   lookup(void const* item) const;      // position or -1
    int   count() const;
    void* operator[](int position) const;      // null outside
    std::vector<void*>::const_iterator begin() const;
    std::vector<void*>::const_iterator end() const;

private:
    std::vector<void*> m_items;
};

#pragma GCC visibility pop
