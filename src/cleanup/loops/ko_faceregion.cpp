/*
 * Sorts the loops of a face into a tree of boundaries, where a child lies inside its parent and
 * nodes linked by next stand side by side. classifyLoops makes one boundary of each loop, puts
 * loops that go round a closed surface into the root and flags those to be reversed, then adds the
 * rest from the outside in and sends an update object through the finished tree. It fails when
 * there is no root or something stays in unclassified_. isBadFace and fetchBoundary read that
 * tree, so classifyLoops has to run before them.
 */
#include "cleanup/loops/ko_faceregion.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <vector>

#include "cleanup/loops/ko_loopcontainment.h"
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
    // The node's loop goes in first and the new one second, so SecondInFirst means that the new
    // one is Inside. Swapping the two would turn the tree inside out.
    switch (Containment(loopOf(nodeBoundary), loopOf(newBoundary)).classify()) {
    case Ko_LoopContainment::SecondInFirst: return Ko_ContainmentClassifier::Inside;
    case Ko_LoopContainment::FirstInSecond: return Ko_ContainmentClassifier::Encloses;
    case Ko_LoopContainment::Apart: return Ko_ContainmentClassifier::Apart;
    case Ko_LoopContainment::Undecided: break;
    }
    return Ko_ContainmentClassifier::Undecided;
}

// Goes by the order of the enumeration: whatever comes after Hole counts. The type must have been
// worked out by process() before.
bool isSeparation(Ko_FaceBndry const& boundary) { return boundary.first.type > Ko_FaceBndryComponent::Hole; }

std::vector<Ko_FaceBndry> boundariesOf(FACE const* face) {
    std::vector<Ko_FaceBndry> boundaries;
    for (LOOP* const loop : detail::chain(face->loop())) {
        // The loop has to be set before process() runs. The second component stays empty here;
        // only a band fills it later.
        boundaries.emplace_back().first.loop = Ko_LoopTag::of(loop);
        boundaries.back().first.process();
    }
    return boundaries;
}

bool hasPole(surface const& ground, bool ofU, bool high) {
    auto const poles = detail::singular_lines(ground);
    return std::ranges::any_of(poles, [&](auto const& pole) { return pole.of_u == ofU && pole.high == high; });
}

// A loop that goes round alone closes over a pole. False: there is none on either side.
bool flagRing(Ko_FaceBndryComponent& ring) {
    ps_polygon const polygon(ring.loop->getDef());
    bool const ofU = polygon.turns_v(), upwards = detail::material_end(polygon) > 0;
    // A loop that turns in v closes over an end of u, and the other way about. If its material
    // lies towards high u but only low u has a pole, it needs reversal and the answer is true;
    // with no pole at either end the answer is false.
    ring.needsReversal = !hasPole(polygon.surf(), ofU, upwards);
    return !ring.needsReversal || hasPole(polygon.surf(), ofU, !upwards);
}

// Two have the material between them. Where the surface closes across them as well, it may be on either side. False:
// they go round in different ways.
bool flagBand(Ko_FaceBndry& band) {
    ps_polygon const first(band.first.loop->getDef()), second(band.second.loop->getDef());
    // Only the size of the turns counts, since the two loops of a band may run in opposite
    // directions.
    if (std::abs(first.turns_u()) != std::abs(second.turns_u()) ||
        std::abs(first.turns_v()) != std::abs(second.turns_v()))
        return false;
    bool const ofU = first.turns_v();
    // Across a period neither loop is the lower one, so the first keeps its way and the second
    // only has to face it.
    if ((ofU ? first.periods().du : first.periods().dv) > 0.0) {
        band.second.needsReversal = detail::material_end(first) == detail::material_end(second);
        return true;
    }
    auto const height = [&](ps_polygon const& ring) { return ofU ? ring.box().mid().u : ring.box().mid().v; };
    // The lower loop needs its material above it, the upper one below. With the first at height 2
    // and the second at 5, upwards is 1: a first loop with end 1 stays, a second one with end 1 is
    // reversed.
    int const upwards = height(first) < height(second) ? 1 : -1;
    band.first.needsReversal = detail::material_end(first) != upwards;
    band.second.needsReversal = detail::material_end(second) == upwards;
    return true;
}

} // namespace

Ko_FaceRegion::Ko_FaceRegion(FACE* face, Gk_SurfaceType3::Enum surfaceType) : face_(face), surfaceType_(surfaceType) {}

// A good face has exactly one outermost boundary, so a face without loops is bad, too.
bool Ko_FaceRegion::isBadFace() const { return unclassified_ || !root_ || root_->next || isBadNode(root_, 0); }

bool Ko_FaceRegion::isBadNode(Node* node, int depth) const {
    for (Node const* each = node; each; each = each->next) {
        Ko_FaceBndry const& boundary = each->boundary;
        // Depth 0 is the outermost boundary and 1 its holes; anything inside a hole is bad, and so
        // is a band of two loops.
        if (depth > 1 || boundary.second.loop || boundary.first.needsReversal || isBadNode(each->child, depth + 1))
            return true;
    }
    return false;
}

bool Ko_FaceRegion::fetchBoundary(Ko_LoopTag* loop, Ko_FaceBndry*& boundary, Node* node) const {
    if (!loop) return false;
    std::vector<Node*> lists{node};
    // Without a node both lists are searched; with one, that node, those after it and all below
    // them. Null entries do no harm, as the inner loop then has nothing to visit.
    if (!node) lists = {root_, unclassified_};
    while (!lists.empty()) {
        Node* const first = lists.back();
        lists.pop_back();
        for (Node* each = first; each; each = each->next) {
            if (each->boundary.first.loop == loop || each->boundary.second.loop == loop) {
                // Points into the tree itself, so a change made through it changes the node. When
                // nothing is found, the caller's pointer is left as it was.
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
    // The nodes are shared, not copied, and those that follow this one by next come along as
    // further outermost ones.
    made->root_ = node;
    return made;
}

Ko_PeripheryOrHoleBndryFaceRegion::Ko_PeripheryOrHoleBndryFaceRegion(FACE* face, Gk_SurfaceType3::Enum surfaceType)
    : Ko_FaceRegion(face, surfaceType) {}

int Ko_PeripheryOrHoleBndryFaceRegion::findRelation(Ko_FaceBndry const& newBoundary, Ko_FaceBndry const& nodeBoundary) {
    return relationOf<Ko_PeripheryOrHoleLoopContainment>(newBoundary, nodeBoundary);
}

// From the outermost loops inwards, each beside the last one that lies in the same loop. Compared with all that came
// before it, the holes of a perforated sheet would take minutes.
void Ko_PeripheryOrHoleBndryFaceRegion::addNested(std::vector<Ko_FaceBndry> const& boundaries) {
    detail::nesting nesting;
    error_trap([&] {
        std::vector<ps_polygon> polygons;
        polygons.reserve(boundaries.size());
        for (Ko_FaceBndry const& each : boundaries) polygons.emplace_back(each.first.loop->getDef());
        nesting = detail::nesting_of(polygons);
    });
    // An error above leaves the depths empty; then each loop is added with no hint where to start.
    if (nesting.depth.empty()) {
        for (Ko_FaceBndry const& each : boundaries) addNode(each, nullptr);
        return;
    }
    std::vector<std::size_t> order(boundaries.size());
    std::iota(order.begin(), order.end(), std::size_t(0));
    // Parents come before what lies in them, so that their places are known by then.
    std::ranges::stable_sort(order, {}, [&](std::size_t i) { return nesting.depth[i]; });

    struct Place {
        Node* node = nullptr;
        Node* lastInside = nullptr;
    };
    std::vector<Place> places(boundaries.size());
    Place outside{root_};
    for (std::size_t const i : order) {
        bool const isOutermost = nesting.parent[i] == detail::nesting::none;
        Place& around = isOutermost ? outside : places[nesting.parent[i]];
        // With a periphery and three holes, the first hole starts at the periphery and becomes its
        // child, the second starts at the first hole, the third at the second.
        Node* const before = around.lastInside;
        if (!addNode(boundaries[i], before ? before : around.node) || (!around.node && !isOutermost)) continue;
        // Counts on addNode linking the new node right behind the one it started beside, or as the
        // first child. If that changes, later loops start in the wrong place.
        places[i].node = before ? before->next : around.node ? around.node->child : root_;
        around.lastInside = places[i].node;
    }
}

bool Ko_PeripheryOrHoleBndryFaceRegion::classifyLoops() {
    addNested(boundariesOf(getFace()));
    Ko_UpdatePeripheryOrHoleBndryType update;
    traverse(&update, nullptr, 0);
    return root_ && !unclassified_;
}

int Ko_SeparationBndryFaceRegion::findRelation(Ko_FaceBndry const& newBoundary, Ko_FaceBndry const& nodeBoundary) {
    // Only the node's type matters: loops that go round are in the root before any other is added.
    if (!isSeparation(nodeBoundary)) return Ko_PeripheryOrHoleBndryFaceRegion::findRelation(newBoundary, nodeBoundary);
    return relationOf<Ko_SeparationLoopContainment>(newBoundary, nodeBoundary);
}

bool Ko_SeparationBndryFaceRegion::classifyLoops() {
    std::vector<Ko_FaceBndry> boundaries = boundariesOf(getFace());
    auto const others = std::stable_partition(boundaries.begin(), boundaries.end(), isSeparation);
    auto const rings = others - boundaries.begin();
    // With three or more there is no telling which two bound the face, so it gives up before any
    // node is made.
    if (rings > 2) return false;
    if (rings > 0) {
        Ko_FaceBndry root = boundaries[0];
        if (rings == 2) root.second = boundaries[1].first;
        bool isBand = false;
        // An error leaves isBand false, and the face counts as unclassified instead of getting a
        // root with half its flags.
        error_trap([&] { isBand = rings == 2 ? flagBand(root) : flagRing(root.first); });
        if (!isBand) return false;
        addNode(root, nullptr); // the first: everything else lies inside
    }
    addNested({others, boundaries.end()});
    Ko_UpdateSeparationBndryType update;
    traverse(&update, nullptr, 0);
    return root_ && !unclassified_;
}
