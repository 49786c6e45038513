// Spline surfaces

#include <memory>

#include "for_siblings/ko_facesurface.h"
#include "foundation/kernel_check.h"
#include "foundation/surface_check.h"
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "platform/kernel/modelling/geometry_exchange.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

bool VORNStepTolmHealer::isSurfValid(surface const& shape) {
    // Looks for one fault at a time and stops at the first one found. No answer, or an answer with
    // another status, doesn't count against the surface.
    for (check_status const fault : {check_coincident_ctrlpts, check_irregular, check_self_intersecting})
        if (auto const found = ko_check_surface(shape, {fault}, QEBresfit); found && found->status() == fault)
            return false;
    return true;
}

// Cuts the surface of a face down to the parameter range that the face uses. The face must have a
// surface. False means that no range or no part could be had, and the face is unchanged.
bool ko_subset_surface(FACE* face, bool renewTraces) {
    surface const& whole = *detail::surface_of(face);
    QEBpar_box box;
    if (!sg_get_face_par_box(face, box)) return false;
    // A direction in which the face goes all round stays periodic.
    QEBpar_vec const periods = detail::periods_of(whole);
    // If the box covers a whole turn in u but only 0.2 to 0.5 in v, the part keeps the full u
    // range and just that piece of v.
    QEBinterval const u = detail::covers_turn(box.u_range(), periods.du) ? whole.param_range_u() : box.u_range();
    QEBinterval const v = detail::covers_turn(box.v_range(), periods.dv) ? whole.param_range_v() : box.v_range();
    std::unique_ptr<surface> const part(whole.subset(detail::part_around(whole, {u, v})));
    if (!part) return false;
    // The new surface goes in first, since the pcurves are to be made on it.
    all_or_nothing([&] {
        detail::keep_part(face, *part);
        if (renewTraces) detail::renew_pcurves(face);
    });
    return true;
}

void VORNStepTolmHealer::subsetFaces(VORNDynamicArray<FACE*> const& faces) {
    for (FACE* const face : faces) {
        if (!face || !is_spline_face(face)) continue;
        ko_attempt([&] {
            // On a surface that folds back on itself nobody finds a trace again.
            auto const found =
                ko_check_surface(*detail::surface_of(face), {check_irregular, check_self_intersecting}, QEBresfit);
            // Only these two faults count; without an answer the traces are renewed.
            bool const isLost =
                found && (found->status() == check_irregular || found->status() == check_self_intersecting);
            // A faulty surface is cut down too, but its pcurves are left alone. Whether the cut
            // succeeded isn't reported.
            ko_subset_surface(face, !isLost);
        });
    }
}
