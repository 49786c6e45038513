/*
 * Builds a graph that links face regions (synapses) to loop groups (axons) through shared loops,
 * and walks it one connected component at a time. `seed` makes the nodes, has `createDendrites`
 * link each region by way of `join`, then finds one root per component with a marking walk.
 * `traverseHeap` sets the `visited` flags that `resetHeap` clears, so a component has to be reset
 * between two walks.
 */
#include "for_siblings/ko_axonheap.h"

#include <utility>
#include <vector>

namespace {

class VisitAll : public Ko_AxonHeap::Ko_AxonHeapVisitor {
public:
    bool visit(Ko_AxonHeap::Ko_Synapse*) override { return true; }
    bool visit(Ko_AxonHeap::Ko_Dendrite*, Ko_AxonHeap::Ko_Axon*) override { return true; }
};

} // namespace

bool Ko_AxonHeap::seed(VORNDynamicArray<VORNDynamicArray<Ko_LoopTag*>> const& loopGroups,
                       VORNDynamicArray<Ko_FaceRegionHandle> const& regions) {
    VORNDynamicArray<Ko_Axon*> axons;
    for (auto const& loops : loopGroups) {
        axons_.emplace_back().loops = loops;
        axons.add(&axons_.back());
    }
    for (Ko_FaceRegionHandle const& region : regions) {
        synapses_.emplace_back().region = region;
        createDendrites(&synapses_.back(), axons);
    }
    VisitAll mark;
    // A synapse still unvisited belongs to no component walked so far. A region without dendrites
    // thus becomes its own root, while a group that no region touches is reached from none.
    for (Ko_Synapse& each : synapses_)
        if (!each.visited) {
            roots_.add(&each);
            traverseHeap(&mark, &each);
        }
    // Cleared only once all roots are known: sooner, and the other regions of a component would
    // become roots too.
    for (Ko_Synapse* const root : roots_) resetHeap(root);
    return true;
}

Ko_AxonHeap::Ko_Dendrite* Ko_AxonHeap::join(Ko_Synapse* synapse, Ko_Axon* axon, Ko_LoopTag* loop) {
    Ko_Dendrite* const made = &dendrites_.emplace_back(Ko_Dendrite{axon, synapse, loop});
    synapse->dendrites.add(made);
    axon->dendrites.add(made);
    return made;
}

// Without recursion: a chain may be a hundred thousand faces long.
bool Ko_AxonHeap::traverseHeap(Ko_AxonHeapVisitor* visitor, Ko_Synapse* synapse) const {
    std::vector<Ko_Dendrite*> ahead; // the next one last
    auto const follow = [&](VORNDynamicArray<Ko_Dendrite*> const& dendrites) {
        ahead.insert(ahead.end(), std::make_reverse_iterator(dendrites.end()),
                     std::make_reverse_iterator(dendrites.begin()));
    };
    auto const enter = [&](Ko_Synapse* next) {
        if (next->visited) return true;
        if (!visitor->visit(next)) return false;
        next->visited = true;
        follow(next->dendrites);
        return true;
    };
    if (synapse && !enter(synapse)) return false;
    while (!ahead.empty()) {
        Ko_Dendrite* const dendrite = ahead.back(); // one of its ends has been visited
        ahead.pop_back();
        // With synapses S1 and S2 joined to axon A, a walk from S1 visits S1, A, S2: A's dendrites
        // lead back to S1, which `enter` skips, and on to S2.
        if (dendrite->axon->visited) {
            if (!enter(dendrite->synapse)) return false;
            continue;
        }
        if (!visitor->visit(dendrite, dendrite->axon)) return false;
        dendrite->axon->visited = true;
        follow(dendrite->axon->dendrites);
    }
    return true;
}

void Ko_AxonHeap::resetHeap(Ko_Synapse* synapse) {
    std::vector<Ko_Synapse*> marked{synapse};
    while (!marked.empty()) {
        Ko_Synapse* const each = marked.back();
        marked.pop_back();
        // Clearing the mark before going on ends the walk on cycles. Unmarked synapses stop it, so
        // after a traversal that ended early it has to start at a marked one, such as where that
        // traversal began.
        if (!each || !std::exchange(each->visited, false)) continue;
        for (Ko_Dendrite const* const dendrite : each->dendrites)
            if (std::exchange(dendrite->axon->visited, false))
                for (Ko_Dendrite const* const other : dendrite->axon->dendrites) marked.push_back(other->synapse);
    }
}

void Ko_RepairLoopAxonHeap::createDendrites(Ko_Synapse* synapse, VORNDynamicArray<Ko_Axon*> const& axons) {
    if (!synapse) return;
    if (axonOf_.GetCount() == 0)
        for (Ko_Axon* const axon : axons)
            for (Ko_LoopTag* const loop : axon->loops) axonOf_.Add(loop, axon);
    Ko_DendriteCreationWorker worker(*this, synapse, axonOf_);
    synapse->region->traverse(&worker, nullptr, 0);
}

bool Ko_DendriteCreationWorker::visit(Ko_ContainmentClassifier::Ko_ContainmentSetElement* node, int) {
    // A band with both loops in one group gets two dendrites to the same axon; a traversal visits
    // the axon through just one of them.
    for (Ko_LoopTag* const loop : {node->boundary.first.loop, node->boundary.second.loop})
        if (Ko_AxonHeap::Ko_Axon* const* const axon = axonOf_.Find(loop)) heap_.join(synapse_, *axon, loop);
    return true;
}
