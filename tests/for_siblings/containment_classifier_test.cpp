/*
 * Tests how Ko_ContainmentClassifier sorts boundaries into a tree of what lies in what. Integer
 * stretches take the place of real loops: the derived class answers findRelation from a table, and
 * addNode places the boundaries by these answers. The outcome is read back as text or through
 * visitors handed to traverse. Boundaries that can't be related to the others end up in a separate
 * unclassified list.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <string>

#include "for_siblings/ko_containmentclassifier.h"
#include "model/ko_looptag.h"
#include "platform/kernel/entities/solid.h"

namespace {

using Node = Ko_ContainmentClassifier::Ko_ContainmentSetElement;

// Boundaries that are stretches of a line, each under the name of its loop. Those that merely overlap can't be related.
class Stretches : public Ko_ContainmentClassifier {
public:
    ~Stretches() = default;

    // A new LOOP for every call gives every boundary a key of its own, even when names or extents
    // repeat. The extent must be entered before addNode runs, since findRelation looks it up
    // there.
    Ko_FaceBndry boundary(std::string const& name, int low, int high) {
        Ko_FaceBndry made;
        made.first.loop = Ko_LoopTag::of(new LOOP);
        extents_[made.first.loop] = {name, low, high};
        return made;
    }

    // Answers from the side of the added boundary: Encloses means that it surrounds the present
    // one. The comparisons are strict, so 0..1 and 2..3 are Apart, but 0..1 and 1..2, which share
    // an end, are Undecided, as are two equal stretches.
    int findRelation(Ko_FaceBndry const& added, Ko_FaceBndry const& present) override {
        auto const &a = extents_[added.first.loop], &b = extents_[present.first.loop];
        if (a.high < b.low || b.high < a.low) return Apart;
        if (a.low < b.low && b.high < a.high) return Encloses;
        return b.low < a.low && a.high < b.high ? Inside : Undecided;
    }

    // A(B C(D)) | unclassified
    std::string text() const { return text(getRoot()) + (getUnclassified() ? " | " + text(getUnclassified()) : ""); }

private:
    struct Extent {
        std::string name;
        int low, high;
    };

    // Writes a chain of siblings through `next` and goes down through `child` in brackets. On the
    // way it checks that the children point back to their parent, so each call of text() also
    // tests the links.
    std::string text(Node const* first) const {
        std::string list;
        for (Node const* each = first; each; each = each->next) {
            list += (each == first ? "" : " ") + extents_.at(each->boundary.first.loop).name;
            if (each->child) list += "(" + text(each->child) + ")";
            for (Node const* child = each->child; child; child = child->next) EXPECT_EQ(child->parent, each);
        }
        return list;
    }

    // Keyed by the loop's tag, which is what a boundary carries along into its node.
    std::map<Ko_LoopTag*, Extent> extents_;
};

TEST(ContainmentClassifier, BoundariesFindTheirPlaces) {
    struct Stretch {
        char const* name;
        int low, high;
    };
    // The stretches are added in the order listed. In "between two levels", d (2..5) goes into a
    // (0..9) and takes b (3..4) over from it, while c (6..7) stays. In "undecided", c (1..5)
    // surrounds a but merely overlaps b (4..7), and that one doubt keeps it out of the tree
    // altogether; the later d then stands before it in the unclassified list.
    struct {
        char const* what;
        std::vector<Stretch> stretches;
        char const* tree;
    } const cases[] = {
        {"side by side", {{"a", 0, 1}, {"b", 4, 5}, {"c", 2, 3}}, "a b c"},
        {"inside a later sibling", {{"a", 0, 1}, {"b", 2, 9}, {"c", 4, 5}}, "a b(c)"},
        {"round all", {{"a", 1, 2}, {"b", 3, 4}, {"c", 0, 9}}, "c(a b)"},
        {"round the outer two", {{"a", 1, 2}, {"b", 11, 12}, {"c", 3, 4}, {"d", 0, 9}}, "b d(a c)"},
        {"between two levels", {{"a", 0, 9}, {"b", 3, 4}, {"c", 6, 7}, {"d", 2, 5}}, "a(c d(b))"},
        {"undecided", {{"a", 2, 3}, {"b", 4, 7}, {"c", 1, 5}, {"d", 6, 8}, {"e", 5, 6}}, "a b(e) | d c"},
    };
    for (auto const& [what, stretches, tree] : cases) {
        SCOPED_TRACE(what);
        Stretches classifier;
        for (auto const& [name, low, high] : stretches)
            classifier.addNode(classifier.boundary(name, low, high), nullptr);
        EXPECT_EQ(classifier.text(), tree);
        // The unclassified boundaries count as well: the last case expects 5, of which the tree
        // holds only 3.
        EXPECT_EQ(classifier.getCount(), int(stretches.size()));
    }
}

// In which order loops come does not change how they nest.
TEST(ContainmentClassifier, AnyOrderGivesTheSameNesting) {
    // A fixed seed, so that a failing order comes up again in the next run.
    std::mt19937 random(1);
    std::vector<std::pair<int, int>> nested; // each holds two of half its size
    // Both ends draw in by one per level, which keeps the nesting strict: (0, 1023) holds (1, 510)
    // and (513, 1022), and (1, 510) holds (2, 253) and (258, 509). Six levels make 63 stretches.
    for (int level = 0; level < 6; ++level)
        for (int size = 1024 >> level, low = 0; low < 1024; low += size)
            nested.emplace_back(low + level, low + size - level - 1);
    for (int round = 0; round < 20; ++round) {
        std::ranges::shuffle(nested, random);
        Stretches classifier;
        std::map<Ko_LoopTag*, std::pair<int, int>> extents;
        for (auto const& [low, high] : nested) {
            Ko_FaceBndry const boundary = classifier.boundary("", low, high);
            extents[boundary.first.loop] = {low, high};
            ASSERT_TRUE(classifier.addNode(boundary, nullptr));
        }
        // A local class can't reach the variables of the function around it, so it gets the
        // extents through a pointer, which must be set before the traversal.
        struct : Ko_ContainmentClassifier::Ko_ContainmentSetElementVisitor {
            bool visit(Node* node, int depth) override {
                auto const [low, high] = (*extents)[node->boundary.first.loop];
                int around = 0;
                // Strict comparison leaves the node itself out of the count. For (2, 253) it finds
                // (1, 510) and (0, 1023), hence depth 2.
                for (auto const& [loop, other] : *extents) around += other.first < low && high < other.second;
                EXPECT_EQ(depth, around);
                return ++count, true;
            }
            std::map<Ko_LoopTag*, std::pair<int, int>>* extents;
            int count = 0;
        } depths;
        depths.extents = &extents;
        EXPECT_TRUE(classifier.traverse(&depths, nullptr, 0));
        // The depths are only checked for nodes that are visited, so the count has to show that
        // none was passed over.
        EXPECT_EQ(depths.count, int(nested.size()));
    }
}

// Names the nodes as it meets them, and stops where it is told to.
struct Walk : Ko_ContainmentClassifier::Ko_ContainmentSetElementVisitor {
    explicit Walk(int most) : most(most) {}
    bool visit(Node* node, int depth) override {
        met += std::to_string(node->boundary.first.type) + "@" + std::to_string(depth) + " ";
        // The node is noted before the count is taken, so the one that stops the walk still
        // appears: with 2, two nodes are met and the second visit returns false.
        return --most > 0;
    }
    std::string met;
    int most;
};

TEST(ContainmentClassifier, LoopsThatContradictTheirDepthNeedReversal) {
    Stretches classifier;
    // In this table type 1 needs reversal at depth 1 but not at depth 2, and type 2 at depth 0 but
    // not at depth 1. The stretch 95..105 overlaps 0..100, so it can't be placed and addNode
    // returns false, yet the visitor still reaches it, at depth 0.
    struct {
        int low, high;
        loop_type type;
        bool needsReversal;
    } const loops[] = {{0, 100, 2, true},  {10, 50, 1, true},  {20, 30, 1, false},
                       {60, 90, 2, false}, {70, 80, 4, false}, {95, 105, 2, true}};
    for (auto const& each : loops) {
        Ko_FaceBndry boundary = classifier.boundary("", each.low, each.high);
        boundary.first.type = each.type;
        boundary.first.processed = true;
        EXPECT_EQ(classifier.addNode(boundary, nullptr), each.low != 95);
    }
    Ko_UpdatePeripheryOrHoleBndryType update;
    EXPECT_TRUE(classifier.traverse(&update, nullptr, 0));
    EXPECT_EQ(update.getCount(), 6);
    Node const* const outer = classifier.getRoot();
    // In the order of `loops`, since the check below pairs them by index: 0..100, in it 10..50
    // with 20..30 and 60..90 with 70..80, and last the unclassified 95..105.
    Node const* const nodes[] = {outer,
                                 outer->child,
                                 outer->child->child,
                                 outer->child->next,
                                 outer->child->next->child,
                                 classifier.getUnclassified()};
    for (std::size_t i = 0; i < std::size(loops); ++i)
        EXPECT_EQ(nodes[i]->boundary.first.needsReversal, loops[i].needsReversal) << i;

    Walk whole(9), short_(2);
    EXPECT_TRUE(classifier.traverse(&whole, nullptr, 0));
    // Siblings come before children, and the children of the later sibling before those of the
    // earlier: 10..50 and 60..90 at depth 1, then 70..80, then 20..30.
    EXPECT_EQ(whole.met, "2@0 2@0 1@1 2@1 4@2 1@2 ");
    EXPECT_FALSE(classifier.traverse(&short_, nullptr, 0));
    EXPECT_EQ(short_.met, "2@0 2@0 ");
}

} // namespace
