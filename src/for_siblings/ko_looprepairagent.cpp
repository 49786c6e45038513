/*
 * Mends bad faces in a chain of steps. A step collects the bad faces that it is for, repairs them
 * and has the input judge the results before it hands on. Splitting and turning change the
 * region's tree along with the kernel's face, since later steps read that tree.
 */
#include "for_siblings/ko_looprepairagent.h"

#include <utility>
#include <vector>

#include "cleanup/loops/ko_seams.h"
#include "cleanup/loops/ko_splitoffface.h"
#include "for_siblings/ko_facerepairinput.h"
#include "model/ko_facetag.h"
#include "model/ko_looptag.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

using Node = Ko_ContainmentClassifier::Ko_ContainmentSetElement;

void addLoops(Ko_FaceBndry const& boundary, std::vector<LOOP*>& loops) {
    for (Ko_LoopTag* const loop : {boundary.first.loop, boundary.second.loop})
        if (loop) loops.push_back(loop->getDef());
}

// Of a face of its own: the periphery's, and those of the holes in it.
std::vector<LOOP*> loopsOf(Node const* periphery) {
    std::vector<LOOP*> loops;
    addLoops(periphery->boundary, loops);
    for (Node const* hole = periphery->child; hole; hole = hole->next) addLoops(hole->boundary, loops);
    return loops;
}

} // namespace

bool Ko_LoopRepairAgent::repair(Ko_FaceRepairInput& input) {
    VORNDynamicArray<Ko_FaceTag*> repaired;
    for (Ko_FaceTag* const bad : findBadFaces(input))
        for (Ko_FaceTag* const face : repairFace(bad, input)) repaired.add(face);
    input.judge(repaired);
    return handOn(input);
}

bool Ko_LoopRepairAgent::handOn(Ko_FaceRepairInput& input) const {
    return !next_ || input.badFaces.count() == 0 || next_->repair(input);
}

// With these defaults repair finds no face and merely hands on; a step that overrides repair
// itself can leave them.
bool Ko_LoopRepairAgent::isBadFace(Ko_FaceTag*, Ko_FaceRepairInput&) const { return false; }
VORNDynamicArray<Ko_FaceTag*> Ko_LoopRepairAgent::repairFace(Ko_FaceTag*, Ko_FaceRepairInput&) const { return {}; }

VORNDynamicArray<Ko_FaceTag*> Ko_LoopRepairAgent::findBadFaces(Ko_FaceRepairInput& input) const {
    VORNDynamicArray<Ko_FaceTag*> found;
    for (Ko_FaceTag* const face : input.badFaces)
        if (isBadFace(face, input)) found.add(face);
    return found;
}

bool Ko_SplitPeripheryLoops::isBadFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const {
    Node const* const root = input.fetchRegion(face)->getRoot();
    if (!root || detail::is_whole(*detail::surface_of(face->getDef()))) return false;
    // The root and its siblings are outer loops, their children holes, and a hole's child is an
    // island. The root's own holes are enough to look at, as a sibling alone makes the face bad.
    bool isBad = root->next != nullptr;
    for (Node const* hole = root->child; hole; hole = hole->next) isBad |= hole->child != nullptr;
    return isBad;
}

VORNDynamicArray<Ko_FaceTag*> Ko_SplitPeripheryLoops::repairFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const {
    Ko_FaceRegionHandle const region = input.fetchRegion(face);
    VORNDynamicArray<Ko_FaceTag*> faces;
    std::vector<Node*> peripheries{region->getRoot()}; // each cut loose from its parent and from the one before it
    // The list grows as it is walked: with a root A, its sibling B and an island C in a hole of A,
    // taking up A appends B, then C, which makes three faces.
    for (std::size_t i = 0; i < peripheries.size(); ++i) {
        Node* const periphery = peripheries[i];
        // Takes the link by reference, so that the tree lets go of the node which the list gains.
        auto const cut = [&](Node*& link) {
            if (!link) return;
            link->parent = nullptr;
            peripheries.push_back(std::exchange(link, nullptr));
        };
        cut(periphery->next);
        for (Node* hole = periphery->child; hole; hole = hole->next) cut(hole->child);

        FACE* const part = i == 0 ? face->getDef() : ko_split_off_face(face->getDef(), true);
        // The first periphery keeps the old face and its region. For the others the cuts must come
        // first, so that each subset starts from one outer loop with only its own holes.
        if (i > 0) input.faceRegions.Add(Ko_FaceTag::of(part), region->subset(periphery, part));
        detail::set_parts(part, loopsOf(periphery));
        faces.add(Ko_FaceTag::of(part));
    }
    detail::touch(face->getDef());
    return faces;
}

bool Ko_RepairFaceSenseReversals::isBadFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const {
    Ko_RepairFaceSenseReversalWorker check(true);
    return input.fetchRegion(face)->traverse(&check, nullptr, 0);
}

VORNDynamicArray<Ko_FaceTag*> Ko_RepairFaceSenseReversals::repairFace(Ko_FaceTag* face,
                                                                      Ko_FaceRepairInput& input) const {
    // Turning the face changes which way its loops count as running, not the loops themselves, so
    // the walk only has to bring the flags into line.
    face->getDef()->set_sense(!face->getDef()->sense());
    Ko_RepairFaceSenseReversalWorker reverse(false);
    input.fetchRegion(face)->traverse(&reverse, nullptr, 0);
    return {1, face};
}

bool Ko_RepairFaceSenseReversalWorker::visit(Node* node, int) {
    auto& [first, second] = node->boundary;
    // A band of which just one loop needs reversal gives false: turning the face would right that
    // one and spoil the other.
    if (checkOnly_) return first.needsReversal && (!second.loop || second.needsReversal);
    first.reverse();
    if (second.loop) second.reverse();
    return true;
}

bool Ko_AddPropEdgeOnPeriodicFaces::isBadFace(Ko_FaceTag* face, Ko_FaceRepairInput& input) const {
    Node const* const root = input.fetchRegion(face)->getRoot();
    return root && root->boundary.second.loop && detail::loop_check(face->getDef()).is_sound;
}

// Only for a face that isBadFace has accepted, since the root is used without a null test.
VORNDynamicArray<Ko_FaceTag*> Ko_AddPropEdgeOnPeriodicFaces::repairFace(Ko_FaceTag* face,
                                                                        Ko_FaceRepairInput& input) const {
    std::vector<LOOP*> rings;
    addLoops(input.fetchRegion(face)->getRoot()->boundary, rings);
    ko_add_seam(face->getDef(), rings);
    return {1, face};
}

bool Ko_AddPropEdgeOnPeriodicFaces::splitAtParam(FACE* face, double param, bool isU) const {
    return ko_split_across(face, param, isU);
}
