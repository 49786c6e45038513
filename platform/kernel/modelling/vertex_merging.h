#pragma once

#include "platform/kernel/entities/entity.h"

#pragma GCC visibility push(default)

namespace detail {

// Takes out vertices at which exactly two edges run on as one, below a body or a face: same faces on both sides, both
// edges on one line or one ellipse; with `splines` also spline edges that meet with one tangent. The older edge stays
// and takes the joined curve.
void merge_at_redundant_vertices(ENTITY* below, bool splines);

bool may_be_merged(ENTITY const*);                               // carries no attribute that forbids it

}

#pragma GCC visibility pop
