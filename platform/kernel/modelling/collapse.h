#pragma once

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

namespace detail {
// Shrinks an edge to one of its vertices: the more tolerant one, else its start. Returns what stands there afterwards, which
// is a new vertex when the old one had to become tolerant; go on with that.
//
// All that is left without extent goes along: loops without edges, faces without loops, and faces between two edges that now
// run as one, whose neighbours then share one of these. Edges and faces listed earlier may be dead.
//
// Null: nothing has changed. Two faces that lie back to back as near as the edge is long, as those of a thin plate, would
// have nothing left between them. Or the edge was all that its vertex had, and both are gone.
VERTEX* collapse(EDGE*);

// A face between two edges that run within `width` of each other goes, and its neighbours meet on one edge. False: it is none.
bool close_strip(FACE*, double width);

// A shell that has lost its last part goes, and a lump with its last shell, unless the body has no other.
void drop_if_empty(SHELL*);
}

#pragma GCC visibility pop
