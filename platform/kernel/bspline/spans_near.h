#pragma once

#include <functional>

#include "platform/kernel/bspline/definitions.h"

#pragma GCC visibility push(default)

namespace detail {
// Calls `search` with a place in each span of the surface that may come nearer to the point than `distance`, which it may
// lower. A span stays in the box round its poles: so none is passed over, however narrow the surface is folded.
void search_spans_near(bs_surface_data const&, QEBposition const&, double& distance,
                       std::function<void(QEBpar_pos const&)> const& search);
}

#pragma GCC visibility pop
