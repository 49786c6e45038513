#pragma once

#include "for_siblings/ko_axonheap.h"
#include "for_siblings/ko_faceregion.h"
#include "for_siblings/ko_looprepairagent.h"
#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class Ko_LoopTag;

// Makes loops run the right way, and the same way across shared edges. Looks at all faces of the input.
//
// Loops that shared edges connect are a unit and only reversed together; one with loops of other faces stays as it is. The
// repair starts at the face with the largest tree whose loops all run the right way, and goes from unit to unit. A face that
// disagrees with the one from which it is reached is turned as a whole; then the unit is reversed, if it needs that.
class VORN_TOLM_EXPORT Ko_RepairLoopReversals : public Ko_LoopRepairAgent {
public:
    using Ko_LoopRepairAgent::Ko_LoopRepairAgent;

    bool repair(Ko_FaceRepairInput& input) override;

    // Its steps.
    VORNDynamicArray<Ko_FaceRegionHandle>           fetchReversalJunctions(Ko_FaceRepairInput& input) const;   // start first
    VORNDynamicArray<VORNDynamicArray<Ko_LoopTag*>> fetchReversalUnits(Ko_FaceRepairInput& input) const;
    VORNDynamicArray<Ko_LoopTag*>                   fetchConnectedLoops(Ko_LoopTag* loop) const;   // the unit of a loop
};

// Its walk over the heap. This does the reversing.
class VORN_TOLM_EXPORT Ko_RepairLoopReversalsWorker : public Ko_AxonHeap::Ko_AxonHeapVisitor {
public:
    explicit Ko_RepairLoopReversalsWorker(Ko_FaceRepairInput* input) : input_(input) {}

    bool visit(Ko_AxonHeap::Ko_Synapse* synapse) override;
    bool visit(Ko_AxonHeap::Ko_Dendrite* dendrite, Ko_AxonHeap::Ko_Axon* axon) override;

    VORNDynamicArray<Ko_FaceTag*> const& getChangedFaces() const { return changedFaces_; }     // to judge again; with repeats

private:
    Ko_FaceBndryComponent* componentOf(Ko_LoopTag* loop) const;    // null: its face is not in the input, or tells nothing
    bool needsReversal(Ko_LoopTag* loop) const;                    // as flagged at this moment
    void reverseFace(Ko_FaceTag* face);
    void reverseLoops(VORNDynamicArray<Ko_LoopTag*> const& loops);

    Ko_FaceRepairInput*           input_;
    VORNDynamicArray<Ko_FaceTag*> changedFaces_;
};
