#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"

#pragma GCC visibility push(default)

namespace detail {
// The whole lines, circles and ellipses along which a plane meets another plane, a sphere, a cylinder, or a cone that it
// cuts straight across. Without a value for all other pairs, which have no such closed form.
std::optional<std::vector<std::unique_ptr<curve>>> plane_cuts(surface const&, surface const&);
}

#pragma GCC visibility pop
