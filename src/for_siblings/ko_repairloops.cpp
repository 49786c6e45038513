#include "for_siblings/ko_repairloops.h"

#include <algorithm>
#include <cstdlib>

#include "cleanup/loops/ko_seams.h"
#include "for_siblings/ko_facerepairinput.h"
#include "foundation/options.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/ko_looptag.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

int constexpr usualLoopLimit = 16;

// By how the surface closes. One that closes in a single direction may come to a point at either end of the other one.
Ko_FaceRegionHandle createSplineRegion(FACE* face, surface const& ground) {
    bool const inU = ground.closed_u(), inV = ground.closed_v();
    if (inU && inV) return new Ko_ToroidalFaceRegion(face);
    if (!inU && !inV) return new Ko_PlanarFaceRegion(face);
    QEBinterval const across = inU ? ground.param_range_v() : ground.param_range_u();
    auto const isPoint = [&](double at) { return inU ? ground.singular_at_v(at) : ground.singular_at_u(at); };
    bool const low = isPoint(across.low()), high = isPoint(across.high());
    if (low && high) return new Ko_SphericalFaceRegion(face);
    if (low || high) return new Ko_ConicalFaceRegion(face);
    return new Ko_CylindricalFaceRegion(face);
}

// For the face's kind of surface; empty: there is none.
Ko_FaceRegionHandle createRegion(FACE* face) {
    surface const* const ground = detail::surface_of(face);
    if (is_plane(ground)) return new Ko_PlanarFaceRegion(face);
    if (is_cylinder(ground)) return new Ko_CylindricalFaceRegion(face);
    if (is_cone(ground)) return new Ko_ConicalFaceRegion(face);
    if (is_sphere(ground)) return new Ko_SphericalFaceRegion(face);
    if (is_torus(ground)) return new Ko_ToroidalFaceRegion(face);
    return is_spline(ground) ? createSplineRegion(face, *ground) : Ko_FaceRegionHandle();
}

// Whether a face is to be mended by the tree of its loops. On a surface that is closed all round, loops side by side
// may as well be holes in the rest of it as peripheries, and a sound face may have nothing but holes.
bool canBeJudged(Ko_FaceRegion* region) {
    if (!region->isBadFace()) return true;
    auto const* const root = region->getRoot();
    if (root && root->boundary.second.loop) return true; // a band, which lacks a seam
    if (root && root->next && detail::is_whole(*detail::surface_of(region->getFace()))) return false;
    return !detail::loop_check(region->getFace()).is_sound;
}

} // namespace

Ko_RepairLoops::Ko_RepairLoops(Ko_BodyTag* body) {
    Ko_LoopClassifierPreConditions const conditions(body);
    preconditionsMet = conditions.validCoedgeSequences() && conditions.validCoedgeOrdering();
    if (!preconditionsMet) return;
    ko_divide_balls(body);
    int const limit = optionValue(Ko_OptionDoc::_loopsRepairLimit, usualLoopLimit);
    for (Ko_FaceTag* const face : body->getFaces())
        if (face->getNumberOfLoops() <= limit) faces_.add(face);
}

Ko_RepairLoops::Ko_RepairLoops(Ko_FaceTag* face) {
    preconditionsMet = face && face->getNumberOfLoops() <= usualLoopLimit;
    if (preconditionsMet) faces_.add(face);
}

bool Ko_RepairLoops::classify(Ko_FaceRepairInput& input) {
    for (Ko_FaceTag* const face : faces_) {
        Ko_FaceRegionHandle const region = createRegion(face->getDef());
        if (!region) continue;
        bool const isClassified = region->classifyLoops();
        if (!canBeJudged(region)) continue;
        input.faceRegions.Add(face, region);
        auto& list = !isClassified ? input.unclassifiedFaces : region->isBadFace() ? input.badFaces : input.goodFaces;
        list.add(face);
    }
    return true;
}

VORNDynamicArray<Ko_FaceTag*> Ko_RepairLoops::repair(Ko_FaceRepairInput& input) {
    if (input.badFaces.count() > 0) peripheries_.repair(input);
    return input.getFaces();
}

bool Ko_LoopClassifierPreConditions::validCoedgeSequences() const {
    for (Ko_FaceTag* const face : body_->getFaces())
        for (Ko_LoopTag* const loop : face->getLoops())
            for (COEDGE const* const coedge : detail::ring(loop->getDef()))
                if (coedge->next() && coedge->end() != coedge->next()->start()) return false;
    return true;
}

bool Ko_LoopClassifierPreConditions::validCoedgeOrdering() const {
    return std::ranges::none_of(body_->getEdges(), [&](Ko_EdgeTag* edge) { return hasBadOrdering(edge); });
}

bool Ko_LoopClassifierPreConditions::hasBadOrdering(Ko_EdgeTag* edge) const {
    if (!edge || !edge->getDef()->coedge()) return false;
    int surplus = 0;
    for (COEDGE const* const coedge : detail::ring(edge->getDef())) surplus += coedge->sense() ? -1 : 1;
    return std::abs(surplus) > 1;
}
