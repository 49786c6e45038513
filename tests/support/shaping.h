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

struct uv_square { double u, v, size; bool is_hole = false; };       // from its low corner
FACE* make_squares(surface const&, std::vector<uv_square> const&); // a face: each of them is a loop of its own

#pragma GCC visibility pop
