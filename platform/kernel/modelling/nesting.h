#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <vector>

#include "platform/kernel/modelling/loops.h"

#pragma GCC visibility push(default)

namespace detail {
// How far the coedge may leave the straight way from this corner to the next.
inline double bulge_of(ps_polygon const& polygon, std::size_t corner) {
    return polygon.is_curved(corner) ? 2.0 * polygon.corners()[corner].bend : 0.0;
}

// Which loop lies how deep in others of the same face, whichever way each of them runs. Loops that turn round their
// surface and points have nothing inside them; of two loops that run along each other neither is in the other.
struct nesting {
    static constexpr std::size_t none = -1;
    std::vector<std::size_t> parent;                             // of each polygon the smallest other one round it
    std::vector<int>         depth;                              // 0: none is round it
    std::vector<std::size_t> undecided;                          // they lie in a loop or beside it, nobody knows: no parent, depth 0
};

// Asked about two loops that meet: there the polygons alone don't tell. `side` is where the corners of the smaller one lie,
// unknown when some lie inside and some outside; so is the answer, each of them a point_containment value.
using meeting = std::function<int(ps_polygon const& outer, ps_polygon const& inner, int side)>;
nesting nesting_of(std::vector<ps_polygon> const&, meeting const&);

// The parent of each loop, found in one pass over all of them, however many boxes overlap. Nothing when two come near each
// other, or when one lies on a surface that closes or bounds nothing: then they have to be asked about by pairs.
std::optional<std::vector<std::size_t>> parents_of_clear_loops(std::vector<ps_polygon const*> const&);
}

#pragma GCC visibility pop
