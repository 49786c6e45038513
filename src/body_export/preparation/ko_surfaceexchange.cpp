/*
 * Runs a piece of work over faces or other entities so that each succeeds or is rolled back alone.
 * Because failures are silent, callers follow up with ko_warn_of_kept, which looks at the faces
 * again and warns once per body. The other two functions serve inside such work and raise, so an
 * error undoes the change to that entity.
 */
#include "body_export/preparation/ko_surfaceexchange.h"

#include <algorithm>

#include "model/entity_name.h"
#include "model/walks.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

void ko_change_each(ENTITY_LIST const& entities, std::function<void(ENTITY*)> const& work) {
    // Work on an earlier entity may have deleted this one, as when a face is removed.
    for (ENTITY* const entity : entities)
        if (!entity->dead()) api_block([&] { all_or_nothing([&] { work(entity); }); });
}

void ko_change_faces(ENTITY* below, std::function<void(FACE*)> const& work) {
    ko_change_each(found(api_get_faces, below), [&](ENTITY* entity) {
        auto* const face = static_cast<FACE*>(entity);
        if (detail::surface_of(face)) work(face);
    });
}

void ko_warn_of_kept(ENTITY* below, std::function<bool(FACE*)> const& isKept) {
    int kept = 0;
    for (FACE* const face : found<FACE>(below)) kept += detail::surface_of(face) && isKept(face);
    if (kept == 0) return;
    VORNWarningEvent::Fire("%s has %d faces whose surfaces could not be converted for its target format",
                           ko_name_of(below).c_str(), kept);
}

spline ko_spline_like(surface const& old, bs3_surf_def* net) {
    // Checked before the spline is built, so that a missing net can't end up on a face.
    detail::need(net);
    spline made(net);
    if (old.left_handed()) made.negate();
    return made;
}

void ko_settle_edges(ENTITY* below) {
    ENTITY_LIST bad, replacements;
    ENTITY* worst = nullptr;
    double worstError = 0.0;
    check_outcome(
        api_check_edge_errors(found(api_get_edges, below), bad, worst, worstError, QEBresabs, 0, replacements));
    // Comes after the check, which may have made edges tolerant that the vertices must now match.
    update_tolerance(below, 1);
}
