// Loops of faces

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <numeric>

#include "cleanup/edge_collapse.h"
#include "cleanup/ko_removesmallelements.h"
#include "cleanup/loops/VORNTolmLoopRepair.h"
#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/loops/ko_scars.h"
#include "cleanup/loops/ko_settlesenses.h"
#include "cleanup/spline_repairs.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "foundation/kernel_check.h"
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/walks.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/modelling/volumes.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using detail::loop_check;

double areaOf(FACE* face) {
    double achieved = 0.0;
    return ent_area_prop(face, 0.001, achieved).area();
}

// Loops side by side, of which one runs the wrong way, cancel each other out. That is no face without extent.
bool isVanishing(FACE* face, double area) {
    if (!(std::abs(area) < QEBresabs * QEBresabs)) return false;
    double sum = 0.0, size = 0.0;
    for (ps_polygon const& polygon : detail::polygons_of(face)) {
        sum += polygon.signed_area();
        size += std::abs(polygon.signed_area());
    }
    return std::abs(sum) >= 1e-3 * size;
}

// Where the pieces would have loops that still fail the check, the face stays whole.
void splitIfNeeded(FACE* face, loop_check& check) {
    FACE const* const behind = face->next();
    error_trap([&] {
        all_or_nothing([&] {
            if (!VORNStepTolmHealer::needsSplineFaceSplit(face, check.counts)) return;
            for (FACE* piece = face; piece && piece != behind; piece = piece->next())
                if (!loop_check(piece).is_sound) detail::fail();
        });
    });
}

// True: it had no area, and has gone.
bool goesByArea(FACE* face) {
    return isVanishing(face, areaOf(face)) && api_block([&] { ko_remove_face(face); }).ok();
}

// False: there is nothing more to be done.
bool repairCurved(FACE* face, loop_check& check) {
    if (check.is_sound) {
        bool const mayVanish = is_conical_face(face) && check.counts[loop_check::peripheries] != 1 &&
                               check.counts[loop_check::rings_in_v] != 2;
        return !(mayVanish && goesByArea(face));
    }
    if (VORNStepTolmHealer::removeFaceIfNeeded(face, check.counts)) return false; // it stays, as it is
    splitIfNeeded(face, check);
    return true;
}

// True: they were sound before.
bool repairLoops(FACE* face) {
    if (!detail::surface_of(face)) return true;
    loop_check check(face);
    if (is_planar_face(face))
        goesByArea(face);
    else if (repairCurved(face, check) && is_conical_face(face) && !is_cylindrical_face(face))
        VORNStepTolmHealer::checkAndFixNullEdgeAtApexProb(face);
    return check.is_sound;
}

// Each alone. True: all were sound before.
bool repairLoopsOf(ENTITY_LIST const& faces) {
    bool areSound = true;
    for (ENTITY* const face : faces)
        if (!face->dead()) // it may have gone with one before it
            ko_attempt([&] { areSound &= repairLoops(static_cast<FACE*>(face)); });
    return areSound;
}

} // namespace

// The senses first: cut along loops that run the wrong way, a face becomes its complement.
void VORNStepTolmHealer::ko_repair_face_loops(BODY* body) {
    ENTITY_LIST const faces = found(api_get_faces, body);
    ko_attempt([&] {
        if (!ko_are_settled(faces)) ko_settle_senses(faces);
    });
    // Faces that bound several regions are split then. The parts of an only face need bodies of their own, which the
    // caller sees to.
    if (!repairLoopsOf(faces) && found(api_get_faces, body).count() > 1)
        ko_attempt([&] { VORNTolmBodyLoopRepair(body).FixLoops(); });
}

bool VORNStepTolmHealer::removeFaceIfNeeded(FACE* face, int* counts) {
    surface const* const shape = face ? detail::surface_of(face) : nullptr;
    if (!shape || counts[loop_check::peripheries] != 0) return false;
    bool const hasRingInV = counts[loop_check::rings_in_v] == 1, hasRingInU = counts[loop_check::rings_in_u] == 1;
    return is_cylinder(shape) ? hasRingInV : is_torus(shape) && (hasRingInV || hasRingInU);
}

bool VORNStepTolmHealer::needsSplineFaceSplit(FACE* face, int* counts) {
    surface const* const shape = face ? detail::surface_of(face) : nullptr;
    if (!shape || !is_spline(shape)) return false;
    bool const goesRound = counts[loop_check::rings_in_v] >= 1 || counts[loop_check::rings_in_u] >= 1;
    if (!goesRound || std::accumulate(counts, counts + loop_check::kinds, 0) == 1) return false;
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

// Apices of cones

namespace {

// Short edges that lead to the apex of a cone along an approximated curve.
VORNDynamicArray<Ko_EdgeTag*> nullEdgesAtApex(FACE* face) {
    int constexpr nullEdgeAtApex = 107;
    VORNDynamicArray<Ko_EdgeTag*> edges;
    std::unique_ptr<insanity_list> found;
    error_trap([&] { found.reset(sg_check_conical_face(face)); });
    for (insanity_list const* at = found.get(); at; at = at->next())
        if (at->data() && at->data()->get_insane_id() == qebtolm_insanity_errmod.message_code(nullEdgeAtApex))
            edges.add(Ko_EdgeTag::of(static_cast<EDGE*>(at->data()->get_entity())));
    return edges;
}

} // namespace

void VORNStepTolmHealer::checkAndFixNullEdgeAtApexProb(FACE* face) {
    VORNDynamicArray<Ko_EdgeTag*> const nullEdges = nullEdgesAtApex(face);
    if (nullEdges.count() == 0) return;
    // Those without any length are no edges, whatever their curve.
    auto const isPoint = [](Ko_EdgeTag* edge) { return Ko_EdgeProcessor::isEdgeCurveDegenerate(edge, QEBresabs); };
    auto const apex = [](VERTEX const*) { return 10 * QEBresabs; }; // as near as the check looks for them
    Ko_EdgeProcessor::removeEdges(nullEdges, isPoint, apex, false);
    if (!face->dead() && nullEdgesAtApex(face).count() > 0) changeEdgeCrvToExactIntCurves(found(api_get_edges, face));
}

void VORNStepTolmHealer::changeEdgeCrvToExactIntCurves(ENTITY_LIST const& edges) {
    // All curves first: a tolerance depends on the neighbours' as well.
    std::vector<EDGE*> changed;
    for (ENTITY* const entity : edges)
        if (is_EDGE(entity) && ko_make_curve_plain(static_cast<EDGE*>(entity), QEBresabs))
            changed.push_back(static_cast<EDGE*>(entity));
    for (EDGE* const edge : changed) ko_follow_curve(edge);
}
