#pragma once

#include <algorithm>
#include <vector>

#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/assembly/scripted_assembly.h"

// Where the corners of a body are, or would be if it were moved there from where it is.
inline std::vector<QEBposition> cornersOf(BODY* body, Place const& at = unmoved)
{
    std::vector<QEBposition> corners;
    ENTITY_LIST vertices;
    api_get_vertices(body, vertices);
    QEBtransf const own = get_owner_transf(body);
    for (ENTITY* const vertex : vertices) corners.push_back(put(static_cast<VERTEX*>(vertex)->geometry()->coords() * own, at));
    return corners;
}

inline bool isAt(BODY* body, BODY* original, Place const& at)
{
    std::vector<QEBposition> const is = cornersOf(body), want = cornersOf(original, at);
    return is.size() == want.size() && std::ranges::all_of(want, [&](QEBposition const& corner) {
        return std::ranges::any_of(is, [&](QEBposition const& other) { return (corner - other).len() < 1e-6; });
    });
}
