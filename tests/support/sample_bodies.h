#pragma once

#include <vector>

#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

BODY* make_polyhedron(std::vector<QEBposition> const& points, std::vector<std::vector<int>> const& faces);
BODY* make_block   (QEBposition const& low, QEBposition const& high);
BODY* make_frustum (QEBposition const& base, QEBvector const& axis, double base_radius, double top_radius);
BODY* make_sphere  (QEBposition const& centre, double radius);
BODY* make_torus   (QEBposition const& centre, QEBunit_vector const& axis, double major, double minor);
BODY* make_sheet   (surface const&, QEBpar_box const&);

#pragma GCC visibility pop
