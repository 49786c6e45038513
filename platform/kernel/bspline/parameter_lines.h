#pragma once

#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/bspline/intersections.h"

#pragma GCC visibility push(default)

void sg_surface_u_param_line(surface const&, double v, QEBbox const&, surf_surf_int*& line, surface*& auxiliary);
void sg_surface_v_param_line(surface const&, double u, QEBbox const&, surf_surf_int*& line, surface*& auxiliary);
void sg_surface_get_poles(surface const&, int& count, QEBposition* poles);

#pragma GCC visibility pop
