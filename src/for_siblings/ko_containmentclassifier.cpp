/*
 * Keeps the loops of a face in a tree by containment and then checks their types against their
 * depth. `addNode` walks down from the root or a given node, asking `findRelation` at each step,
 * and puts the new node under the innermost boundary that holds it. Once the tree is complete,
 * `traverse` hands nodes and depths to a visitor, and the two visitors here flag loops whose type
 * doesn't suit an even or odd depth.
 */
#include "for_siblings/ko_containmentclassifier.h"

#include <utility>
#include <vector>

#include "model/ko_looptag.h"
#include "platform/kernel/modelling/loops.h"

bool Ko_FaceBndryComponent::process() {
    // A failure is reported once: later calls return true while the type stays Unknown.
    if (std::exchange(processed, true) || !loop) return true;
    outcome const asked = api_loop_type(loop->getDef(), type);
    if (!asked.ok()) type = Unknown;
    return asked.ok();
}

void Ko_FaceBndryComponent::reverse() {
    needsReversal = !needsReversal;
    if (type == Periphery || type == Hole) type = type == Periphery ? Hole : Periphery;
}

bool Ko_FaceBndry::operator==(Ko_FaceBndry const& other) const { return first.loop == other.first.loop; }

Ko_ContainmentClassifier::~Ko_ContainmentClassifier() {
    for (Ko_ContainmentSetElement* const list : {root_, unclassified_}) {
        if (list) destroy(list);
        delete list;
    }
}

// Without recursion: a face may have thousands of loops side by side.
void Ko_ContainmentClassifier::destroy(Ko_ContainmentSetElement* node) {
    // The links are cut first, so the node itself stays usable. Its later siblings go as well as
    // its children.
    std::vector<Ko_ContainmentSetElement*> rest{std::exchange(node->next, nullptr),
                                                std::exchange(node->child, nullptr)};
    while (!rest.empty()) {
        Ko_ContainmentSetElement* const each = rest.back();
        rest.pop_back();
        if (!each) continue;
        rest.push_back(each->next);
        rest.push_back(each->child);
        delete each;
    }
}

bool Ko_ContainmentClassifier::addNode(Ko_FaceBndry const& boundary, Ko_ContainmentSetElement* start) {
    Ko_ContainmentSetElement* parent = start ? start->parent : nullptr;
    Ko_ContainmentSetElement* at = start ? start : root_;
    std::vector<Ko_ContainmentSetElement*> enclosed; // siblings, in their order
    while (at) {
        int const relation = findRelation(boundary, at->boundary);
        if (relation == Undecided) {
            // Nothing in the tree has changed yet, as enclosed siblings are only collected during
            // the walk. The new node goes to the front of the list, without a parent.
            unclassified_ = new Ko_ContainmentSetElement{.next = unclassified_, .boundary = boundary};
            ++nodeCount_;
            return false;
        }
        if (relation == Encloses) enclosed.push_back(at);
        if (relation == Inside) {
            // What was collected lies one level too high now. The relinking below needs all
            // enclosed nodes in the one list that the new node joins.
            enclosed.clear();
            parent = at;
        }
        at = relation == Inside ? at->child : at->next;
    }

    auto* const node = new Ko_ContainmentSetElement{.parent = parent, .boundary = boundary};
    ++nodeCount_;
    Ko_ContainmentSetElement** link = parent ? &parent->child : &root_;
    Ko_ContainmentSetElement** inside = &node->child;
    // Moves the enclosed siblings under the new node in one pass, which works because they were
    // collected in list order. With siblings A, B, C and a new N around A and C, the list becomes
    // B, N, and N's children are A, C.
    for (Ko_ContainmentSetElement* const each : enclosed) {
        while (*link != each) link = &(*link)->next;
        *link = std::exchange(each->next, nullptr);
        each->parent = node;
        *inside = each;
        inside = &each->next;
    }
    while (*link) link = &(*link)->next;
    *link = node;
    return true;
}

bool Ko_ContainmentClassifier::traverse(Ko_ContainmentSetElementVisitor* visitor, Ko_ContainmentSetElement* node,
                                        int depth) {
    if (!node) {
        if (unclassified_ && !traverse(visitor, unclassified_, depth)) return false;
        if (!root_) return true;
        node = root_;
    }
    // All siblings first, then what lies inside them, from the last one back.
    std::vector<std::pair<Ko_ContainmentSetElement*, int>> lists{{node, depth}};
    // For siblings A and B with children a and b, the order is A, B, b, a. The visitor must not
    // delete the node it is given, whose links are read afterwards.
    while (!lists.empty()) {
        auto const [first, level] = lists.back();
        lists.pop_back();
        for (Ko_ContainmentSetElement* each = first; each; each = each->next) {
            if (!visitor->visit(each, level)) return false;
            if (each->child) lists.emplace_back(each->child, level + 1);
        }
    }
    return true;
}

bool Ko_UpdatePeripheryOrHoleBndryType::visit(Ko_ContainmentClassifier::Ko_ContainmentSetElement* node, int depth) {
    ++count_;
    Ko_FaceBndryComponent& loop = node->boundary.first;
    loop.process();
    loop_type const wrong = depth % 2 == 0 ? Ko_FaceBndryComponent::Hole : Ko_FaceBndryComponent::Periphery;
    // Only a clear contradiction counts: a periphery at depth 1 is flagged, but an unknown type or
    // one from 3 to 6 never is.
    if (loop.type == wrong) loop.needsReversal = true;
    return true;
}

bool Ko_UpdateSeparationBndryType::visit(Ko_ContainmentClassifier::Ko_ContainmentSetElement* node, int depth) {
    if (!node->boundary.second.loop) return Ko_UpdatePeripheryOrHoleBndryType::visit(node, depth);
    ++count_;
    return true;
}
