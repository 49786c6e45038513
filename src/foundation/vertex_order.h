#pragma once

#include "foundation/export.h"

class ENTITY_LIST;
class VERTEX;

// Vertices by their distance from the first of the list that has a point; those without one come last. The difference of
// two distances is never more than the way between the vertices, so a search for neighbours can stop as soon as that
// difference is too large.
struct vertex_dist_sq {
    VERTEX* vertex;
    double  dist_sq;
};

// One record a vertex, nearest first; null for an empty list. The caller gives it back with tolm_discard.
// `largest_tolerance` receives the largest of QEBresabs and the vertices' tolerances.
VORN_TOLM_EXPORT vertex_dist_sq* make_sorted_vert_array(ENTITY_LIST const& vertices, double& largest_tolerance);

// The largest of QEBresabs and the tolerances of the vertices given; either may be null.
VORN_TOLM_EXPORT double get_tol(VERTEX* a, VERTEX* b);
