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
QEBpar_box extend_surface(surface&, QEBpar_box const& wanted, int, extension_info& u, extension_info& v);
int sg_smooth_surface_at_disc(spline const&, double distance_tol, double angle_tol, spline*& smoothed);
surface* offset_surface(surface const& base, QEBbox const&, double distance, int& error, TolmOptions const* = nullptr, void* = nullptr);

#pragma GCC visibility pop
