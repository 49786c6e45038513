#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

namespace detail {
bool is_shorter(EDGE const*, double length);                  // quick for all edges that lead farther than that
bool has_no_extent(EDGE const*);                              // it has a curve, but one no longer than points may be apart

// The one measure of what is too narrow to be a face: on average no wider than its two long sides may each be off. Its ends
// may be up to four times QEBresabs long.
bool has_no_area(FACE const*);                                // a whole surface, or one without an end, has some
double average_width(FACE const*);                            // of a long face; below zero where it is inside out

// Shrinks an edge to one of its vertices: the more tolerant one, else its start. Returns what stands there afterwards, which
// is a new vertex when the old one had to become tolerant; go on with that. Null: nothing is left there.
//
// All that is left without extent goes along: loops without edges, faces without loops, and faces between two edges that now
// run as one, whose neighbours then share one of these. Edges and faces listed earlier may be dead. A ball or a ring that is
// alone in its shell stays: it only lost a hole.
//
// No answer: the edge stays, and nothing has changed. It holds two faces apart that lie back to back, as those of a thin
// plate.
std::optional<VERTEX*> collapse(EDGE*);

// What is small to whom.
struct small_edges {
    std::function<bool(EDGE*)> is_short;                     // asked again whenever something near has changed
    std::function<double(VERTEX const*)> reach;              // what lies nearer to the vertex is one with it
    std::function<VERTEX*(VERTEX*)> settle = {};             // brings in order what a collapse leaves; returns what stands there then
};

// Collapses short edges, and those beside them that are short then. Where short edges hang together over more than a vertex
// reaches, they are a finely divided curve and would lose its shape: of these, only edges that are no longer than points may
// be apart go, and a long row of such edges stays, too. A body of short edges alone stays as it is. An edge that resists costs
// the others nothing. False: nothing has changed.
bool collapse_small(std::vector<EDGE*> edges, small_edges const&);

// Whether two edges run within `width` of each other, tolerances aside.
bool run_together(EDGE const*, EDGE const*, double width);

// A face between two edges that run within `width` of each other. When it closes it goes, and its neighbours meet on one edge.
bool is_strip(FACE const*, double width);
bool close_strip(FACE*, double width);                         // false: it is none

// A shell that has lost its last part goes, and a lump with its last shell, unless the body has no other.
void drop_if_empty(SHELL*);
}

#pragma GCC visibility pop
