#pragma once

#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/bspline/feet.h"
#include "platform/kernel/bspline/intersections.h"

#pragma GCC visibility push(default)

// Lines of constant parameter, as records like those of an intersection. The u line runs along u, with u as its
// parameter; the v line along v. Boundless ones are cut to the box. `line` is null when the surface has none there, and
// `auxiliary` always is.
void sg_surface_u_param_line(surface const&, double v, QEBbox const&, surf_surf_int*& line, surface*& auxiliary);
void sg_surface_v_param_line(surface const&, double u, QEBbox const&, surf_surf_int*& line, surface*& auxiliary);
// The points into which whole parameter lines shrink: two at most.
void sg_surface_get_poles(surface const&, int& count, QEBposition* poles);
namespace detail { std::vector<singular_line> singular_lines(surface const&); }

#pragma GCC visibility pop
