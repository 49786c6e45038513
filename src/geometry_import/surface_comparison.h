#pragma once

#include <memory>

#include "foundation/export.h"

class QEBpar_box;
class surface;

// Whether both have the same shape and normals, whatever points and axes describe them. Only planes, cones, spheres,
// tori and splines are compared. Near the tolerances the order counts: distances are measured from the first.
VORN_TOLM_EXPORT bool ko_same_surfaces(surface const& first, surface const& second);

// Whether a new surface has points that the kernel can tell apart. Sources' numbers may be finite and too large all the same.
bool ko_has_points(surface const& shape);

// A copy that goes on to the wanted range, or as near as the kernel gets. Null when it fails, or when that leads too far away.
std::unique_ptr<surface> ko_extended(surface const& shape, QEBpar_box const& wanted);
