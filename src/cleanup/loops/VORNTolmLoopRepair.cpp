/*
 * Sorts the loops of a face into regions and gives each region a face, for a single face or for a
 * whole body. Each attempt runs as a unit that is undone when it fails, and a face counts as
 * repaired only when the loop check passes. The face repair tries the mildest remedy first:
 * nothing, then settled senses, then a split. The body repair treats an only face separately,
 * because what is split off there goes into new bodies, not into the shell.
 */
#include "cleanup/loops/VORNTolmLoopRepair.h"

#include <algorithm>
#include <unordered_map>

#include "cleanup/loops/ko_neighbours.h"
#include "cleanup/loops/ko_nesting.h"
#include "cleanup/loops/ko_settlesenses.h"
#include "cleanup/loops/ko_splitoffface.h"
#include "model/ko_bodytag.h"
#include "model/ko_vertextag.h"
#include "model/walks.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Turns a bad check into a failure, so that the succeeds around it undoes all the work done before
// it.
void requireSound(FACE* face) {
    if (!detail::loop_check(face).is_sound) detail::fail();
}

// False: the work failed, and nothing of it stays.
template <class Work>
bool succeeds(Work const& work) {
    return error_trap([&] { all_or_nothing(work); }).ok();
}

} // namespace

VORNTolmLoop::VORNTolmLoop(LOOP* loop) : loop(loop), type(get_loop_type(loop)) {}

VORNTolmFaceLoopRepair::VORNTolmFaceLoopRepair(FACE* face, bool multiFaceBody)
    : face_(face), multiFaceBody_(multiFaceBody) {
    for (LOOP* const loop : detail::chain(face->loop())) loops_.add(VORNTolmLoop(loop));
}

bool VORNTolmFaceLoopRepair::FixLoops() {
    auto const isSound = [&] { return succeeds([&] { requireSound(face_); }); };
    if (isSound()) return true;
    ENTITY_LIST alone;
    alone.add(face_);
    // The result is ignored on purpose: the check that follows decides, whether this worked or was
    // undone.
    succeeds([&] { ko_settle_senses(alone); });
    return isSound() || splitFaceForPeripheryLoops();
}

namespace {

using Regions = std::vector<std::vector<LOOP*>>; // in the order of their first loops

// Each loop inside an odd number of others is a hole in the one next to it. But on a surface that is closed all round
// the outermost may be holes in the rest of it: there most loops tell.
Regions nestedRegions(std::vector<ps_polygon> const& polygons) {
    detail::nesting const nesting = ko_nesting_of(polygons);
    if (polygons.empty() || !nesting.undecided.empty()) detail::fail();
    std::size_t asRest = 0;
    // Counts the loops that turn against their depth: an even one with negative area, or an odd
    // one without.
    for (std::size_t i = 0; i < polygons.size(); ++i)
        asRest += (nesting.depth[i] % 2 == 0) == (polygons[i].signed_area() < 0.0);
    // It takes more than half: two of three loops will do (4 > 3), one of two won't (2 > 2).
    bool const isRest = detail::is_whole(polygons[0].surf()) && 2 * asRest > polygons.size();
    Regions regions;
    std::unordered_map<std::size_t, std::size_t> regionOf; // by the loop round it
    for (std::size_t i = 0; i < polygons.size(); ++i) {
        bool const isHole = (nesting.depth[i] % 2 == 1) != isRest;
        // Peripheries must have positive area and holes negative, so a loop that turns the other
        // way is reversed.
        if (isHole == (polygons[i].signed_area() > 0.0)) reverse_loop(polygons[i].loop());
        // A hole goes by the loop round it, a periphery by itself, so either may come first. With
        // loops 1 and 2 in loop 0, and loop 3 in loop 1, the regions are {0, 1, 2} and {3}.
        auto const [region, isNew] = regionOf.emplace(isHole ? nesting.parent[i] : i, regions.size());
        if (isNew) regions.emplace_back();
        regions[region->second].push_back(polygons[i].loop());
    }
    return regions;
}

} // namespace

bool VORNTolmFaceLoopRepair::splitFaceForPeripheryLoops() {
    VORNDynamicArray<FACE*> made;
    bool const isSplit = succeeds([&] {
        std::vector<ps_polygon> polygons;
        polygons.reserve(loops_.count());
        for (VORNTolmLoop const& each : loops_) polygons.emplace_back(each.loop);
        auto const goesRound = [](ps_polygon const& each) { return each.turns_u() || each.turns_v(); };
        // Once any loop goes round the surface in u or v, nesting isn't used for any of them.
        Regions const regions = std::ranges::any_of(polygons, goesRound) ? detail::regions(detail::chain(face_->loop()))
                                                                         : nestedRegions(polygons);
        detail::set_parts(face_, regions.front());
        for (std::size_t i = 1; i < regions.size(); ++i) {
            made.add(ko_split_off_face(face_, multiFaceBody_));
            detail::set_parts(made[made.count() - 1], regions[i]);
        }
        // One unsound face is enough to undo the whole split, reversed loops included.
        requireSound(face_);
        for (FACE* const face : made) requireSound(face);
    });
    // Copied only on success, so that no face of an undone split is handed out.
    if (isSplit) newFaces_ = made;
    return isSplit;
}

bool VORNTolmBodyLoopRepair::FixLoops() {
    auto const settle = [&] { succeeds([&] { ko_settle_senses(found(api_get_faces, body_)); }); };
    ENTITY_LIST const faces = found(api_get_faces, body_);
    if (faces.count() == 1) {
        fixOnlyFace(static_cast<FACE*>(faces[0]));
        return true;
    }
    if (ko_are_settled(faces)) return true;
    // Senses are settled for the body as a whole before single faces are tried, and once more
    // after a split, when the list fetched anew holds the new faces too.
    settle();
    bool isSplit = false;
    for (ENTITY* const face : faces) {
        VORNTolmFaceLoopRepair repair(static_cast<FACE*>(face), true);
        repair.FixLoops();
        isSplit |= repair.GetNewFaces().count() > 0;
    }
    if (isSplit) {
        settle();
        minimizeReferals(Ko_BodyTag::of(body_));
    }
    return true;
}

// A part that found no body would be lost, so the face is split only if all of them do. Where loops touch, each body
// needs vertices of its own.
void VORNTolmBodyLoopRepair::fixOnlyFace(FACE* face) {
    VORNDynamicArray<Ko_BodyTag*> made;
    // The split inside may have succeeded by itself, but a failure to make a body undoes it as
    // well. If there was nothing to split, no new faces come back and the list of bodies stays
    // empty.
    bool const isDone = succeeds([&] {
        VORNTolmFaceLoopRepair repair(face, false);
        repair.FixLoops();
        for (FACE* const part : repair.GetNewFaces()) {
            BODY* body = nullptr;
            check_outcome(api_unhook_face(part, body));
            body->set_transform(detail::copied_transform(body_));
            split_attrib(body_, body);
            made.add(Ko_BodyTag::of(body));
        }
    });
    if (isDone) newBodies_ = made;
}

void minimizeReferals(Ko_BodyTag* body) {
    for (Ko_VertexTag* const vertex : body->getVertices()) vertex->minimizeReferals();
}

void loop_reverse(LOOP* loop) { reverse_loop(loop); }
