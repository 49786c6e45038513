#pragma once

#include <vector>

#include "platform/kernel/entities/solid.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/modelling/makers.h"

#pragma GCC visibility push(default)

// The steps in which the sample bodies and real parts are put together by hand: edges, faces of loops, a body of faces.

EDGE* make_circle(QEBposition const& centre, QEBunit_vector const& normal, QEBvector const& radius); // closed at centre + radius
FACE* make_face  (surface const&, std::vector<std::vector<detail::loop_side>> const& loops, int sense = 0);
BODY* make_body  (std::vector<FACE*> const& faces);                  // in one shell
void  settle_ends(std::vector<EDGE*> const& edges);                  // a sound vertex keeps one edge a fan

#pragma GCC visibility pop
