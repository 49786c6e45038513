#pragma once

#include "platform/kernel/runtime/options.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/discontinuity.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/geometry/spline.h"

#pragma GCC visibility push(default)

class extension_info {                    // what an extension brought in, one direction; empty when made
public:
    discontinuity_info info;
    double const* discontinuities(int& count, int order) const;      // those of `info`: of all orders up to this one
};
// Makes the range of a spline cover the wanted box and returns the new range. The old part keeps its shape and
// parameters, and an error leaves the surface as it was. Directions that close and other surfaces stay as they are.
QEBpar_box extend_surface(surface&, QEBpar_box const& wanted, int, extension_info& u, extension_info& v);
// Takes away creases below the angle that need no pole to move farther than the distance. 1 for success; `smoothed` is
// a new spline, or null when there was nothing to do.
int sg_smooth_surface_at_disc(spline const&, double distance_tol, double angle_tol, spline*& smoothed);
// The surface at a distance along the normal of the base, made anew: of the same kind when that has a closed form, else a
// spline. Null where it would shrink to a line or point, with `error` 1 for a spline without a normal somewhere.
surface* offset_surface(surface const& base, QEBbox const&, double distance, int& error, TolmOptions const* = nullptr, void* = nullptr);

#pragma GCC visibility pop
