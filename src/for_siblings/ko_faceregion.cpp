/*
 * Sorts the loops of a face into a tree by which lies inside which, and judges the face by the
 * shape of that tree. classifyLoops measures the loops as polygons, has their nesting worked out,
 * links a node for each below root_ or into unclassified_, and then walks the tree with an update
 * visitor. On a closed surface, the loops that go round it are set into the root first, so that
 * the rest nest inside them.
 */
#include "for_siblings/ko_faceregion.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "cleanup/loops/ko_nesting.h"
#include "for_siblings/ko_loopcontainment.h"
#include "model/ko_looptag.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/nesting.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using Node = Ko_ContainmentClassifier::Ko_ContainmentSetElement;

// How a new boundary relates to that of a node.
template <class Containment>
int relationOf(Ko_FaceBndry const& newBoundary, Ko_FaceBndry const& nodeBoundary) {
    auto const loopOf = [](Ko_FaceBndry const& each) { return each.first.loop ? each.first.loop->getDef() : nullptr; };
    // The node's loop is handed over first, so SecondInFirst means that the new boundary lies
    // inside the node.
    switch (Containment(loopOf(nodeBoundary), loopOf(newBoundary)).classify()) {
    case Ko_LoopContainment::SecondInFirst: return Ko_ContainmentClassifier::Inside;
    case Ko_LoopContainment::FirstInSecond: return Ko_ContainmentClassifier::Encloses;
    case Ko_LoopContainment::Apart: return Ko_ContainmentClassifier::Apart;
    case Ko_LoopContainment::Undecided: break;
    }
    return Ko_ContainmentClassifier::Undecided;
}

// This rests on the order of the enumerators: each type after Hole counts as a separation.
bool isSeparation(Ko_FaceBndry const& boundary) { return boundary.first.type > Ko_FaceBndryComponent::Hole; }

Ko_FaceBndryComponent componentOf(ps_polygon const& loop) {
    return {.loop = Ko_LoopTag::of(loop.loop()), .type = loop.get_type(), .processed = true};
}

std::vector<ps_polygon> polygonsOf(FACE const* face) {
    std::vector<ps_polygon> polygons;
    for (LOOP* const loop : detail::chain(face->loop())) polygons.emplace_back(loop);
    return polygons;
}

bool hasPole(surface const& ground, bool ofU, bool high) {
    auto const poles = detail::singular_lines(ground);
    return std::ranges::any_of(poles, [&](auto const& pole) { return pole.of_u == ofU && pole.high == high; });
}

// A loop that goes round alone closes over a pole. False: there is none on either side.
bool flagRing(Ko_FaceBndryComponent& ring, ps_polygon const& polygon) {
    // A ring that turns in v is closed at an end of u. With a pole at low u only, a ring whose
    // material_end is 1 finds none at the high end and is marked for reversal; the low pole then
    // makes the result true.
    bool const ofU = polygon.turns_v(), upwards = detail::material_end(polygon) > 0;
    ring.needsReversal = !hasPole(polygon.surf(), ofU, upwards);
    return !ring.needsReversal || hasPole(polygon.surf(), ofU, !upwards);
}

// Two have the material between them. Where the surface closes across them as well, it may be on either side. False:
// they go round in different ways.
bool flagBand(Ko_FaceBndry& band, ps_polygon const& first, ps_polygon const& second) {
    if (std::abs(first.turns_u()) != std::abs(second.turns_u()) ||
        std::abs(first.turns_v()) != std::abs(second.turns_v()))
        return false;
    bool const ofU = first.turns_v();
    if ((ofU ? first.periods().du : first.periods().dv) > 0.0) {
        // The first ring sets the side, and the second must have its material at the opposite end:
        // ends 1 and 1 reverse the second, 1 and -1 neither.
        band.second.needsReversal = detail::material_end(first) == detail::material_end(second);
        return true;
    }
    auto const height = [&](ps_polygon const& ring) { return ofU ? ring.box().mid().u : ring.box().mid().v; };
    // The lower ring needs its material upwards and the upper one downwards. With heights 1 and 3
    // upwards is 1, so a first ring with end 1 stays and a second with end 1 is reversed.
    int const upwards = height(first) < height(second) ? 1 : -1;
    band.first.needsReversal = detail::material_end(first) != upwards;
    band.second.needsReversal = detail::material_end(second) == upwards;
    return true;
}

} // namespace

Ko_FaceRegion::Ko_FaceRegion(FACE* face, Gk_SurfaceType3::Enum surfaceType) : face_(face), surfaceType_(surfaceType) {}

bool Ko_FaceRegion::isBadFace() const { return unclassified_ || !root_ || root_->next || isBadNode(root_, 0); }

bool Ko_FaceRegion::isBadNode(Node* node, int depth) const {
    for (Node const* each = node; each; each = each->next) {
        Ko_FaceBndry const& boundary = each->boundary;
        // Depth 0 is the outer loop and 1 its holes, so anything within a hole is bad. A second
        // loop in a boundary is enough too, whatever its direction, which is why only
        // first.needsReversal is asked.
        if (depth > 1 || boundary.second.loop || boundary.first.needsReversal || isBadNode(each->child, depth + 1))
            return true;
    }
    return false;
}

bool Ko_FaceRegion::fetchBoundary(Ko_LoopTag* loop, Ko_FaceBndry*& boundary, Node* node) const {
    if (!loop) return false;
    std::vector<Node*> lists{node};
    if (!node) lists = {root_, unclassified_};
    while (!lists.empty()) {
        // Each entry is the head of a sibling list and may be null, which the inner loop passes
        // over. If nothing is found, boundary stays as it was.
        Node* const first = lists.back();
        lists.pop_back();
        for (Node* each = first; each; each = each->next) {
            if (each->boundary.first.loop == loop || each->boundary.second.loop == loop) {
                boundary = &each->boundary;
                return true;
            }
            lists.push_back(each->child);
        }
    }
    return false;
}

Ko_FaceRegionHandle Ko_FaceRegion::subset(Node* node, FACE* face) const {
    Ko_FaceRegionHandle const made = create(face);
    made->root_ = node;
    return made;
}

Ko_PeripheryOrHoleBndryFaceRegion::Ko_PeripheryOrHoleBndryFaceRegion(FACE* face, Gk_SurfaceType3::Enum surfaceType)
    : Ko_FaceRegion(face, surfaceType) {}

int Ko_PeripheryOrHoleBndryFaceRegion::findRelation(Ko_FaceBndry const& newBoundary, Ko_FaceBndry const& nodeBoundary) {
    return relationOf<Ko_PeripheryOrHoleLoopContainment>(newBoundary, nodeBoundary);
}

void Ko_PeripheryOrHoleBndryFaceRegion::addNested(std::vector<ps_polygon> const& loops) {
    detail::nesting const nesting = ko_nesting_of(loops);
    std::vector<Node*> nodes;
    nodes.reserve(loops.size());
    for (ps_polygon const& loop : loops) { // until it has its place, each is unclassified
        unclassified_ = new Node{.next = unclassified_, .boundary = {.first = componentOf(loop), .second = {}}};
        ++nodeCount_;
        nodes.push_back(unclassified_);
    }
    std::vector<bool> hasPlace(loops.size(), true);
    for (std::size_t const i : nesting.undecided) hasPlace[i] = false;

    Node* const outermost = root_;
    // Until the loop below has linked them again, nodes alone holds these, so nothing from here on
    // may throw.
    unclassified_ = nullptr;
    // Linking from the last to the first keeps siblings in the order of loops: with 1 and 2 both
    // inside 0, 2 is linked first and 1 goes before it.
    for (std::size_t i = nodes.size(); i-- > 0;) { // each comes before those that are there
        // outermost was read before the loop because root_ changes in it; read here, a second
        // outer loop would hang below the first.
        Node* const around = nesting.parent[i] == detail::nesting::none ? outermost : nodes[nesting.parent[i]];
        Node*& list = !hasPlace[i] ? unclassified_ : around ? around->child : root_;
        nodes[i]->parent = hasPlace[i] ? around : nullptr;
        nodes[i]->next = std::exchange(list, nodes[i]);
    }
}

// A face whose loops can't be sorted has none that surely needs reversal.
bool Ko_PeripheryOrHoleBndryFaceRegion::classifyLoops() {
    error_trap([&] { addNested(polygonsOf(getFace())); });
    // After an error root_ is null or the nodes are still unclassified, so this gives false, as it
    // does for a face without loops.
    if (!root_ || unclassified_) return false;
    Ko_UpdatePeripheryOrHoleBndryType update;
    return traverse(&update, nullptr, 0);
}

int Ko_SeparationBndryFaceRegion::findRelation(Ko_FaceBndry const& newBoundary, Ko_FaceBndry const& nodeBoundary) {
    if (!isSeparation(nodeBoundary)) return Ko_PeripheryOrHoleBndryFaceRegion::findRelation(newBoundary, nodeBoundary);
    return relationOf<Ko_SeparationLoopContainment>(newBoundary, nodeBoundary);
}

bool Ko_SeparationBndryFaceRegion::classifyLoops() {
    bool areSorted = false;
    error_trap([&] {
        std::vector<ps_polygon> loops = polygonsOf(getFace());
        auto const turns = [](ps_polygon const& loop) { return loop.turns_u() || loop.turns_v(); };
        // Loops that go round come first and keep their order, so loops[0] and loops[1] are the
        // rings.
        auto const others = std::stable_partition(loops.begin(), loops.end(), turns);
        auto const rings = others - loops.begin();
        // The root has room for two rings. This and the returns below leave only the lambda,
        // before a node is made, and areSorted stays false.
        if (rings > 2) return;
        Ko_FaceBndry root;
        if (rings > 0) root.first = componentOf(loops[0]);
        if (rings > 1) root.second = componentOf(loops[1]);
        if (rings == 1 && !flagRing(root.first, loops[0])) return;
        if (rings == 2 && !flagBand(root, loops[0], loops[1])) return;
        if (rings > 0) addNode(root, nullptr); // everything else lies inside
        addNested({others, loops.end()});
        areSorted = root_ && !unclassified_;
    });
    if (!areSorted) return false;
    Ko_UpdateSeparationBndryType update;
    return traverse(&update, nullptr, 0);
}
