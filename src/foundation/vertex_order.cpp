/*
 * Lines vertices up by distance from one reference point, so that a search for close pairs can run
 * along the array, and gives the tolerance for comparing two vertices.
 */
#include "foundation/vertex_order.h"

#include <algorithm>
#include <cmath>

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/numbers.h"

vertex_dist_sq* make_sorted_vert_array(ENTITY_LIST const& vertices, double& largest_tolerance) {
    int const count = vertices.iteration_count();
    if (count == 0) return nullptr;
    largest_tolerance = QEBresabs;
    tolm_array_ptr<vertex_dist_sq> records(tolm_array<vertex_dist_sq>(count));
    APOINT const* origin = nullptr;
    // The first vertex may lack a point, so the search goes on. If none has one, origin stays
    // null, but the distance below then never reads it.
    for (ENTITY* const vertex : vertices)
        if (!origin) origin = static_cast<VERTEX*>(vertex)->geometry();
    vertex_dist_sq* record = records.get();
    for (ENTITY* const entity : vertices) {
        auto* const vertex = static_cast<VERTEX*>(entity);
        APOINT const* const point = vertex->geometry();
        // Squared, so take roots before comparing differences: 9 and 16 stand for 3 and 4, which
        // differ by 1, not 7.
        double const distance = point ? (point->coords() - origin->coords()).len_sq() : HUGE_VAL;
        *record++ = {vertex, std::isnan(distance) ? HUGE_VAL : distance}; // a broken point would break the order
        largest_tolerance = std::max(largest_tolerance, vertex->tolerance());
    }
    std::sort(records.get(), records.get() + count,
              [](vertex_dist_sq const& a, vertex_dist_sq const& b) { return a.dist_sq < b.dist_sq; });
    return records.release(); // the caller's
}

double get_tol(VERTEX* a, VERTEX* b) {
    return std::max({QEBresabs, a ? a->tolerance() : 0.0, b ? b->tolerance() : 0.0});
}
