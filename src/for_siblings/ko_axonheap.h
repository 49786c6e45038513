#pragma once

#include <deque>

#include "for_siblings/ko_containmentclassifier.h"
#include "for_siblings/ko_faceregion.h"
#include "foundation/dynamic_array.h"
#include "foundation/export.h"
#include "foundation/hash_map.h"

class Ko_LoopTag;

// The graph along which loop orientation spreads from face to face.
//
// A synapse stands for the region of a face, an axon for a group of loops, and a dendrite joins the two through a loop
// that both hold. The heap owns them all and knows a root for each connected component. Heirs make the dendrites.
//
//     Ko_RepairLoopAxonHeap heap;
//     heap.seed(loopGroups, regions);
//     for (Ko_AxonHeap::Ko_Synapse* root : heap.getRoots()) heap.traverseHeap(&visitor, root);
class VORN_TOLM_EXPORT Ko_AxonHeap {
public:
    struct Ko_Axon;
    struct Ko_Synapse;
    struct Ko_Dendrite {
        Ko_Axon*    axon    = nullptr;
        Ko_Synapse* synapse = nullptr;
        Ko_LoopTag* loop    = nullptr;
    };
    struct Ko_Synapse {
        VORNDynamicArray<Ko_Dendrite*> dendrites;
        bool                           visited = false;        // by a traversal, since the last reset
        Ko_FaceRegionHandle            region;
    };
    struct Ko_Axon {
        VORNDynamicArray<Ko_Dendrite*> dendrites;
        bool                           visited = false;
        VORNDynamicArray<Ko_LoopTag*>  loops;
    };

    class Ko_AxonHeapVisitor {                                 // false ends the traversal
    public:
        virtual ~Ko_AxonHeapVisitor() = default;
        virtual bool visit(Ko_Synapse* synapse) = 0;
        virtual bool visit(Ko_Dendrite* dendrite, Ko_Axon* axon) = 0;  // the one through which the axon is reached
    };

    Ko_AxonHeap() = default;
    Ko_AxonHeap& operator=(Ko_AxonHeap&&) = delete;            // neither copied nor moved

    // Builds the graph, once. Each root is the first region that no earlier root reaches. True.
    bool seed(VORNDynamicArray<VORNDynamicArray<Ko_LoopTag*>> const& loopGroups,
              VORNDynamicArray<Ko_FaceRegionHandle> const& regions);
    VORNDynamicArray<Ko_Synapse*> const& getRoots() const { return roots_; }

    // Depth first through the synapse's component, past what is marked as visited: reset it before it is walked again.
    // False: the visitor ended the traversal, and what it stopped at is not marked.
    bool traverseHeap(Ko_AxonHeapVisitor* visitor, Ko_Synapse* synapse) const;
    void resetHeap(Ko_Synapse* synapse);

    // Joins a new synapse to the axons, by `join`. seed calls it for each.
    virtual void createDendrites(Ko_Synapse* synapse, VORNDynamicArray<Ko_Axon*> const& axons) = 0;
    Ko_Dendrite* join(Ko_Synapse* synapse, Ko_Axon* axon, Ko_LoopTag* loop);

protected:
    ~Ko_AxonHeap() = default;

private:
    std::deque<Ko_Synapse>        synapses_;                   // none ever moves: they name each other
    std::deque<Ko_Axon>           axons_;
    std::deque<Ko_Dendrite>       dendrites_;
    VORNDynamicArray<Ko_Synapse*> roots_;
};

// The heap of the loop repair: a dendrite for every loop in a region's tree that stands in a group.
class VORN_TOLM_EXPORT Ko_RepairLoopAxonHeap final : public Ko_AxonHeap {
public:
    void createDendrites(Ko_Synapse* synapse, VORNDynamicArray<Ko_Axon*> const& axons) override;

private:
    VORNHashMap<Ko_LoopTag*, Ko_Axon*> axonOf_;                // made at the first call: the axons stay the same
};

// Its walk over one region's tree.
class VORN_TOLM_EXPORT Ko_DendriteCreationWorker : public Ko_ContainmentClassifier::Ko_ContainmentSetElementVisitor {
public:
    using AxonMap = VORNHashMap<Ko_LoopTag*, Ko_AxonHeap::Ko_Axon*>;

    Ko_DendriteCreationWorker(Ko_AxonHeap& heap, Ko_AxonHeap::Ko_Synapse* synapse, AxonMap const& axonOf)
        : heap_(heap), synapse_(synapse), axonOf_(axonOf) {}
    bool visit(Ko_ContainmentClassifier::Ko_ContainmentSetElement* node, int depth) override;

private:
    Ko_AxonHeap&             heap_;
    Ko_AxonHeap::Ko_Synapse* synapse_;
    AxonMap const&           axonOf_;
};
