#pragma once

#include <cstddef>
#include <vector>

#include "platform/kernel/modelling/loops.h"

#pragma GCC visibility push(default)

namespace detail {
// Which loop lies how deep in others of the same face, whichever way each of them runs. Loops that turn round their
// surface and points have nothing inside them; of two loops that run along each other neither is in the other.
struct nesting {
    static constexpr std::size_t none = -1;
    std::vector<std::size_t> parent;                             // of each polygon the smallest other one round it
    std::vector<int>         depth;                              // 0: none is round it
};
nesting nesting_of(std::vector<ps_polygon> const&);
}

#pragma GCC visibility pop
