/*
 * Walks heaps in which regions are joined through the groups they share, and writes each walk down
 * as text to compare with the expected path. TableHeap makes the joins from a table, and Path
 * notes what the heap shows it. Visited marks stay in the heap after a walk, so resetHeap has to
 * come before the next one from the same root. The last test seeds a Ko_RepairLoopAxonHeap with
 * real loops and looks at its joins directly.
 */
#include <gtest/gtest.h>

#include <map>
#include <string>
#include <vector>

#include "for_siblings/ko_axonheap.h"
#include "for_siblings/ko_faceregion.h"
#include "model/ko_looptag.h"
#include "platform/kernel/modelling/links.h"
#include "tests/support/shaping.h"

namespace {

using Synapse = Ko_AxonHeap::Ko_Synapse;
using Axon = Ko_AxonHeap::Ko_Axon;

// Joins each region to the groups that its row names.
class TableHeap : public Ko_AxonHeap {
public:
    TableHeap(std::vector<std::vector<int>> const& groupsOf, int groups) : groupsOf_(groupsOf) {
        // Seeding needs createDendrites of this class. It is called here and not by the base
        // constructor, where the override would not be reached yet.
        seed({groups, {}}, {int(groupsOf.size()), {}});
    }

    void createDendrites(Synapse* synapse, VORNDynamicArray<Axon*> const& axons) override {
        // Regions are numbered in the order in which they come, starting from 0, and the number
        // picks the row. This holds only if each synapse comes once and in the order of the table.
        int const region = int(regions_.size());
        regions_[synapse] = region;
        for (int const group : groupsOf_[region]) {
            join(synapse, axons[group], nullptr);
            groups_[axons[group]] = group;
        }
    }

    int regionOf(Synapse* synapse) const { return regions_.at(synapse); }
    int groupOf(Axon* axon) const { return groups_.at(axon); }

private:
    std::vector<std::vector<int>> groupsOf_;
    std::map<Synapse*, int> regions_;
    std::map<Axon*, int> groups_;
};

// Regions as numbers, groups as letters. Stops at one region.
class Path : public Ko_AxonHeap::Ko_AxonHeapVisitor {
public:
    // Regions count from 0, so a stop of -1 never matches and the walk runs to its end.
    explicit Path(TableHeap const& heap, int stop = -1) : heap_(heap), stop_(stop) {}

    bool visit(Synapse* synapse) override {
        // Written before the answer is given, so the region that stops the walk is still in the
        // text.
        text += std::to_string(heap_.regionOf(synapse));
        return heap_.regionOf(synapse) != stop_;
    }
    bool visit(Ko_AxonHeap::Ko_Dendrite* dendrite, Axon* axon) override {
        // A join is shown only after the region it starts from, so a path can be read from left to
        // right.
        EXPECT_TRUE(dendrite->synapse->visited && dendrite->axon == axon);
        text += char('a' + heap_.groupOf(axon));
        return true;
    }

    std::string text;

private:
    TableHeap const& heap_;
    int stop_;
};

TEST(AxonHeap, LeadsThroughEachComponentOnce) {
    // The walk goes deep first. In "0a1c3b2" group a leads from 0 to 1, and c on to 3; only then
    // does the second group of 0, b, lead to 2. A region without groups is a root of its own, and
    // a double join is followed once.
    struct {
        std::vector<std::vector<int>> groupsOf;
        std::vector<std::string> paths; // from each root
    } const cases[] = {
        {{}, {}},
        {{{}, {}}, {"0", "1"}},
        {{{0}, {1}, {0}}, {"0a2", "1b"}},
        {{{0, 1}, {0, 2}, {1}, {2}}, {"0a1c3b2"}},
        {{{0, 1}, {2, 0}, {1, 2}}, {"0a1c2b"}}, // a ring
        {{{0, 0}, {0}}, {"0a1"}},
    };
    for (auto const& [groupsOf, paths] : cases) {
        // Always four groups, also where the table names fewer: a group without regions adds no
        // root.
        TableHeap heap(groupsOf, 4);
        ASSERT_EQ(heap.getRoots().count(), int(paths.size()));
        for (std::size_t i = 0; i < paths.size(); ++i) {
            Synapse* const root = heap.getRoots()[int(i)];
            Path first(heap), second(heap), third(heap);
            EXPECT_TRUE(heap.traverseHeap(&first, root));
            EXPECT_EQ(first.text, paths[i]);
            // Everything is marked as visited, so this walk shows nothing, yet it counts as
            // complete and returns true.
            EXPECT_TRUE(heap.traverseHeap(&second, root));
            EXPECT_EQ(second.text, "");
            heap.resetHeap(root);
            EXPECT_TRUE(heap.traverseHeap(&third, root));
            EXPECT_EQ(third.text, paths[i]);
        }
    }
}

TEST(AxonHeap, AVisitorEndsTheWalk) {
    TableHeap heap({{0, 1}, {0, 2}, {1}, {2}}, 3);
    Synapse* const root = heap.getRoots()[0];
    Path stopped(heap, 3), whole(heap);
    EXPECT_FALSE(heap.traverseHeap(&stopped, root));
    EXPECT_EQ(stopped.text, "0a1c3");
    // The walk was cut short before b and 2. The reset must still clear all marks that it left, or
    // the next walk would miss regions.
    heap.resetHeap(root);
    EXPECT_TRUE(heap.traverseHeap(&whole, root));
    EXPECT_EQ(whole.text, "0a1c3b2");
}

TEST(AxonHeap, ChainsMayBeLong) {
    int constexpr count = 200000;
    std::vector<std::vector<int>> groupsOf;
    // Region i shares group i + 1 with the next one, so all form a single chain. A search that
    // called itself for every join would go 200000 deep and could exhaust the stack.
    for (int i = 0; i < count; ++i) groupsOf.push_back({i, i + 1});
    TableHeap heap(groupsOf, count + 1);
    EXPECT_EQ(heap.getRoots().count(), 1);
}

TEST(RepairLoopAxonHeap, JoinsTheLoopsOfARegionToTheirGroups) {
    plane const flat({0, 0, 0}, QEBunit_vector(0, 0, 1));
    FACE* const face = make_squares(flat, {{0, 0, 9}, {1, 1, 2, true}, {4, 4, 2, true}});
    Ko_FaceRegionHandle const region = new Ko_PlanarFaceRegion(face);
    ASSERT_TRUE(region->classifyLoops());
    std::vector<LOOP*> const loops = detail::chain(face->loop());
    auto const groupOf = [&](int i) { return VORNDynamicArray<Ko_LoopTag*>(1, Ko_LoopTag::of(loops[i])); };
    // The groups are given in the reverse order of the loops, to show that the joins follow the
    // loops of the face.
    VORNDynamicArray<VORNDynamicArray<Ko_LoopTag*>> groups(1, groupOf(2)); // the second loop is in none
    groups.add(groupOf(0));

    Ko_RepairLoopAxonHeap heap;
    heap.seed(groups, {1, region});
    ASSERT_EQ(heap.getRoots().count(), 1);
    VORNDynamicArray<Ko_AxonHeap::Ko_Dendrite*> const& dendrites = heap.getRoots()[0]->dendrites;
    ASSERT_EQ(dendrites.count(), 2);
    for (int i = 0; i < 2; ++i) {
        // Joins 0 and 1 belong to loops 0 and 2; the loop between them has no group and gets no
        // join.
        EXPECT_EQ(dendrites[i]->loop, Ko_LoopTag::of(loops[2 * i]));
        EXPECT_EQ(dendrites[i]->axon->loops[0], dendrites[i]->loop);
    }
}

} // namespace
