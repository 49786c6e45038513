#pragma once

#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/options.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/geometry/spline.h"

#pragma GCC visibility push(default)

// The surface that a ball leaves when it rolls along two supports and touches both. u runs from 0 on the first support to
// 1 on the second, v along the way. The supports stay the caller's; their radii are above 0 and may differ.
class support_data { public: virtual ~support_data() = default; };
class support_surface : public support_data {
public:
    support_surface(surface const*, double radius);
    surface const* support;
    double radius;
};
struct blend_surface_create_options { QEBposition start; QEBbox box; };      // start: near the way of the ball's centre
// A failure, and `blend` null, when the ball finds no way in the box.
outcome api_make_blend_surface(support_data const&, support_data const&, spline*& blend,
                               blend_surface_create_options const&, TolmOptions const* = nullptr);

#pragma GCC visibility pop
