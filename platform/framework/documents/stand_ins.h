#pragma once

#pragma GCC visibility push(default)

// Copies that go out in place of a host's entities. As long as this lives, what comes of a copy, or of what that was split
// into or replaced by, is linked to its original.
class VORNStandIns {
public:
    VORNStandIns() = default;
    ~VORNStandIns();
    VORNStandIns(VORNStandIns const&) = delete;
    VORNStandIns& operator=(VORNStandIns const&) = delete;
    void Add(void const* copy, void* original);
    static void Inherit(void const* standIn, void const* successor); // stands for the same, if the first is one
    void Clear();

private:
    bool hasAny_ = false;
};

#pragma GCC visibility pop
