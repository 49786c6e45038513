// Questions and single repairs of a face's loops

#include <numeric>

#include "cleanup/loops/ko_scars.h"
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "model/ko_facetag.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

// How many loops of each kind the kernel's loop check counts: round a piece of the surface, round a hole, and round the
// surface itself, in v and in u.
enum LoopKinds { peripheries, holes, ringsInV, ringsInU, others, kinds };

} // namespace

bool VORNStepTolmHealer::removeFaceIfNeeded(FACE* face, int* counts) {
    surface const* const shape = face ? detail::surface_of(face) : nullptr;
    if (!shape || counts[peripheries] != 0) return false;
    bool const hasRingInV = counts[ringsInV] == 1, hasRingInU = counts[ringsInU] == 1;
    return is_cylinder(shape) ? hasRingInV : is_torus(shape) && (hasRingInV || hasRingInU);
}

bool VORNStepTolmHealer::needsSplineFaceSplit(FACE* face, int* counts) {
    surface const* const shape = face ? detail::surface_of(face) : nullptr;
    if (!shape || !is_spline(shape)) return false;
    bool const goesRound = counts[ringsInV] >= 1 || counts[ringsInU] >= 1;
    if (!goesRound || std::accumulate(counts, counts + kinds, 0) == 1) return false;
    Ko_FaceTag::of(face)->processForPeriodicity(false);
    return true;
}

void VORNStepTolmHealer::negateFaceGeom(FACE* face) {
    if (!face || !detail::surface_of(face)) return;
    if (face->geometry()->use_count() > 1) face->set_geometry(make_surface(*detail::surface_of(face)));
    face->geometry()->change_equation()->negate();
    detail::touch(face);
}

bool VORNStepTolmHealer::checkAndRemoveWireLoops(FACE* face) { return face && ko_remove_scars(face); }
