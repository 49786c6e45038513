#pragma once

#include <vector>

#include "platform/kernel/modelling/nesting.h"

#include "foundation/export.h"

// How the loops of one face nest, whichever way each of them runs. A polygon for each loop tells, and where two of them meet,
// lines across the face. Loops are undecided when they meet so that nobody can tell which of them lies in which: then the
// face has no answer, and had better stay as it is.
VORN_TOLM_EXPORT detail::nesting ko_nesting_of(std::vector<ps_polygon> const& polygons);
