#pragma once

#include <vector>

#pragma GCC visibility push(default)

// Copies that go out in place of a host's entities. As long as this lives, what comes of a copy is linked to its original.
class VORNStandIns {
public:
    VORNStandIns() = default;
    ~VORNStandIns();
    VORNStandIns(VORNStandIns const&) = delete;
    VORNStandIns& operator=(VORNStandIns const&) = delete;
    void Add(void const* copy, void* original);
    void Clear();

private:
    std::vector<void const*> copies_;
};

#pragma GCC visibility pop
