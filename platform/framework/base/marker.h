#pragma once

#include <cstdint>

#pragma GCC visibility push(default)

// Tells one user's marks on shared things from everybody else's: whoever wants to mark takes the next one.
class Gk_Marker {
public:
    constexpr Gk_Marker() = default;                                      // zero
    explicit constexpr Gk_Marker(std::uintptr_t value) : value_(value) {}
    constexpr bool operator==(Gk_Marker const& other) const = default;
    static Gk_Marker Next();                                              // a marker not given out before
private:
    std::uintptr_t value_ = 0;
};

#pragma GCC visibility pop
