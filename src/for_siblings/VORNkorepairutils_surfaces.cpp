// Spline surfaces

#include "foundation/kernel_check.h"

#include "for_siblings/ko_facesurface.h"
#include "foundation/surface_check.h"
#include "healing/pipelines/VORNkorepairutils.h"
#include "model/ko_bodytag.h"
#include "model/ko_facetag.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

// Looks for faults in spline surfaces and trims the faces that have them. isSurfValid judges a
// bare surface, needsTrimming a face by its kind alone, and subsetSurfacesIfSingular walks the
// faces of a body and subsets the singular ones, each in a ko_attempt of its own.
bool VORNKoRepairUtils::isSurfValid(surface const& shape) {
    bool isValid = true;
    outcome const asked = error_trap([&] {
        // Each fault is asked for alone and the first one found ends the search. Without the
        // return, the second turn would overwrite isValid.
        for (check_status const fault : {check_irregular, check_self_intersecting}) {
            auto const found = ko_check_surface(shape, {fault}, QEBresfit);
            isValid = !found || (found->status() != fault && found->status() != check_illegal);
            if (!isValid) return;
        }
    });
    // An error during the checks counts as invalid too, even if isValid is still true.
    return isValid && asked.ok();
}

bool VORNKoRepairUtils::needsTrimming(FACE* face) { return face && is_spline_face(face); }

void VORNKoRepairUtils::subsetSurfacesIfSingular(Ko_BodyTag* body) {
    for (Ko_FaceTag* const tag : body->getFaces()) {
        FACE* const face = tag->getDef();
        if (!is_spline_face(face)) continue;
        ko_attempt([&] {
            auto const found = ko_check_surface(*detail::surface_of(face), {check_self_intersecting, check_singular});
            // A surface reported as crossing itself is left as it is; only a singular one is cut
            // down.
            if (found && found->status() == check_singular) ko_subset_surface(face, false);
        });
    }
}
