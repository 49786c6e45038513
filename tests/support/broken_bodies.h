#pragma once

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/geometry/position.h"

class BODY;

#pragma GCC visibility push(default)

// One deliberate fault each, put into a sound body. They return the part that is at fault.

EDGE* make_short_start(EDGE*, double length);            // the edge's first stretch becomes an edge of its own
EDGE* make_closed_line(EDGE*, double length);            // the same, and its two ends are one vertex
EDGE* make_cut        (EDGE*);                           // its second half becomes an edge of its own, which is returned
VERTEX* make_doubled_start(EDGE*, QEBvector const& aside);   // it starts at a vertex of its own, which is returned
EDGE* make_scribe     (COEDGE* corner, QEBposition const& to);   // from where the coedge starts into its face
FACE* make_sliver     (FACE*, double width);             // of a face that is a rectangle in (u, v), along the low end of u
EDGE* make_apex_edge  (FACE* cone);                      // without length, between going up the seam and coming down
FACE* make_joined     (FACE*, FACE* other);                  // takes the loops of the other one, which goes
FACE* make_seamless(FACE*);                              // a band round its surface, bounded by two loops. Null: it has no seam
FACE* make_strip      (EDGE*);                           // a spline face without width, between a straight edge and its twin

// Where most of them can be put. Null: the body has no such place.
EDGE* straightEdge(BODY*);
FACE* rectangle   (BODY*);                               // plane, and its sides run along u and v

#pragma GCC visibility pop
