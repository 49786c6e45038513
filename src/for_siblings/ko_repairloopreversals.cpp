#include "for_siblings/ko_repairloopreversals.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "for_siblings/ko_facerepairinput.h"
#include "model/ko_facetag.h"
#include "model/ko_looptag.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

// Whichever way the only loop on a surface closed all round runs, it bounds a sound face: it follows those beside it.
bool runsEitherWay(Ko_LoopTag* loop) {
    surface const* const ground = detail::surface_of(loop->getFace()->getDef());
    return loop->getFace()->getNumberOfLoops() == 1 && ground && detail::is_whole(*ground);
}

class NoneNeedsReversal : public Ko_ContainmentClassifier::Ko_ContainmentSetElementVisitor {
public:
    bool visit(Ko_ContainmentClassifier::Ko_ContainmentSetElement* node, int) override {
        return !node->boundary.first.needsReversal && !node->boundary.second.needsReversal;
    }
};

// What lies beside a band on a surface closed all round is a band as well. So its flags only tell whether both rings
// agree, and two that are opposite tell the same.
bool isEndlessBand(Ko_FaceRegionHandle const& region) {
    return region->getRoot()->boundary.second.loop && detail::is_whole(*detail::surface_of(region->getFace()));
}

// How well a walk may begin at a face: the more loops it has, the better. Below zero: one of them is wrong, or they
// can't tell. That a seam is missing is no matter.
int trustIn(Ko_FaceRegionHandle const& region) {
    if (isEndlessBand(region)) return -2;
    NoneNeedsReversal check;
    return region->traverse(&check, nullptr, 0) ? region->getCount() : -1;
}

} // namespace

bool Ko_RepairLoopReversals::repair(Ko_FaceRepairInput& input) {
    Ko_RepairLoopAxonHeap heap;
    heap.seed(fetchReversalUnits(input), fetchReversalJunctions(input));
    Ko_RepairLoopReversalsWorker worker(&input);
    for (Ko_AxonHeap::Ko_Synapse* const root : heap.getRoots()) heap.traverseHeap(&worker, root);
    input.judge(worker.getChangedFaces());
    return handOn(input);
}

VORNDynamicArray<Ko_FaceRegionHandle> Ko_RepairLoopReversals::fetchReversalJunctions(Ko_FaceRepairInput& input) const {
    VORNDynamicArray<Ko_FaceRegionHandle> junctions;
    for (Ko_FaceTag* const face : input.getFaces())
        if (face->getNumberOfLoops() > 1)
            if (Ko_FaceRegionHandle const region = input.fetchRegion(face); region->getRoot()) junctions.add(region);
    auto const isLess = [](auto const& a, auto const& b) { return trustIn(a) < trustIn(b); };
    auto const start = std::max_element(junctions.begin(), junctions.end(), isLess);
    if (start != junctions.end()) std::rotate(junctions.begin(), start, start + 1);
    return junctions;
}

VORNDynamicArray<VORNDynamicArray<Ko_LoopTag*>>
Ko_RepairLoopReversals::fetchReversalUnits(Ko_FaceRepairInput& input) const {
    VORNDynamicArray<VORNDynamicArray<Ko_LoopTag*>> units;
    std::unordered_set<Ko_LoopTag*> grouped;
    for (Ko_FaceTag* const face : input.getFaces())
        for (Ko_LoopTag* const loop : face->getLoops()) {
            if (grouped.contains(loop)) continue;
            units.add(fetchConnectedLoops(loop));
            grouped.insert(units[units.count() - 1].begin(), units[units.count() - 1].end());
        }
    return units;
}

VORNDynamicArray<Ko_LoopTag*> Ko_RepairLoopReversals::fetchConnectedLoops(Ko_LoopTag* loop) const {
    VORNDynamicArray<Ko_LoopTag*> unit(1, loop);
    std::unordered_set<Ko_LoopTag*> known{loop};
    for (int i = 0; i < unit.count(); ++i)
        for (COEDGE const* const coedge : detail::ring(unit[i]->getDef())) {
            if (!coedge->edge()) continue;
            for (COEDGE const* const partner : detail::ring(coedge->edge()))
                if (partner->loop() && known.insert(Ko_LoopTag::of(partner->loop())).second)
                    unit.add(Ko_LoopTag::of(partner->loop()));
        }
    return unit;
}

// Where a walk begins at a face with a wrong loop, either that or its loops may be at fault: most of the loops
// connected to them decide. Otherwise one turned face could turn its whole body inside out.
bool Ko_RepairLoopReversalsWorker::visit(Ko_AxonHeap::Ko_Synapse* synapse) {
    auto const isReached = [](Ko_AxonHeap::Ko_Dendrite const* dendrite) { return dendrite->axon->visited; };
    if (trustIn(synapse->region) >= 0 || std::ranges::any_of(synapse->dendrites, isReached)) return true;
    Ko_FaceTag* const face = Ko_FaceTag::of(synapse->region->getFace());
    int disagreeing = 0;
    for (Ko_AxonHeap::Ko_Dendrite const* const dendrite : synapse->dendrites) {
        bool const isWrong = needsReversal(dendrite->loop);
        for (Ko_LoopTag* const loop : dendrite->axon->loops) {
            Ko_FaceBndryComponent const* const other = loop->getFace() == face ? nullptr : componentOf(loop);
            if (other) disagreeing += other->needsReversal == isWrong ? -1 : 1;
        }
    }
    if (disagreeing > 0) reverseFace(face);
    return true;
}

bool Ko_RepairLoopReversalsWorker::visit(Ko_AxonHeap::Ko_Dendrite* dendrite, Ko_AxonHeap::Ko_Axon* axon) {
    bool const isWrong = needsReversal(dendrite->loop);
    // Reversed in part, a unit would no longer fit together at its edges.
    auto const isFixed = [&](Ko_LoopTag* loop) { return !componentOf(loop) && !runsEitherWay(loop); };
    if (isWrong && std::ranges::any_of(axon->loops, isFixed)) return true;
    for (Ko_AxonHeap::Ko_Dendrite const* const other : axon->dendrites)
        if (!other->synapse->visited && needsReversal(other->loop) != isWrong) reverseFace(other->loop->getFace());
    if (isWrong) reverseLoops(axon->loops);
    return true;
}

Ko_FaceBndryComponent* Ko_RepairLoopReversalsWorker::componentOf(Ko_LoopTag* loop) const {
    Ko_FaceRegionHandle* const region = input_->faceRegions.Find(loop->getFace());
    if (!region || !(*region)->getRoot() || runsEitherWay(loop)) return nullptr;
    Ko_FaceBndry* boundary = nullptr;
    if (!(*region)->fetchBoundary(loop, boundary, nullptr)) {
        Gk_ErrMgr::raise(Gk_Exception("Unknown_Error"));
        return nullptr;
    }
    return boundary->first.loop == loop ? &boundary->first : &boundary->second;
}

bool Ko_RepairLoopReversalsWorker::needsReversal(Ko_LoopTag* loop) const {
    Ko_FaceBndryComponent const* const component = componentOf(loop);
    return component && component->needsReversal;
}

void Ko_RepairLoopReversalsWorker::reverseFace(Ko_FaceTag* face) {
    if (Ko_FaceRegionHandle const region = input_->fetchRegion(face); isEndlessBand(region)) {
        auto& [first, second] = region->getRoot()->boundary;
        first.reverse();
        second.reverse();
        return;
    }
    Ko_RepairFaceSenseReversals(nullptr).repairFace(face, *input_);
    changedFaces_.add(face);
}

void Ko_RepairLoopReversalsWorker::reverseLoops(VORNDynamicArray<Ko_LoopTag*> const& loops) {
    for (Ko_LoopTag* const loop : loops) {
        loop->reverse();
        Ko_FaceBndryComponent* const component = componentOf(loop);
        if (!component) continue;
        component->reverse();
        changedFaces_.add(loop->getFace());
    }
}
