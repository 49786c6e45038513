// Free edges of a loop that run back on each other.

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "cleanup/vertex_cleanup.h"
#include "foundation/vertex_order.h"
#include "model/walks.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/box_tree.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

bool areClose(QEBposition const& a, QEBposition const& b, double tolerance) {
    return a.distance_to_point(b) < tolerance;
}

// The ends of two stretches meet in the same order or in the opposite one. Both: two closed curves through one point.
enum class Match { none, alike, opposite };
Match matchOf(QEBposition const (&first)[2], QEBposition const (&second)[2], double tolerance) {
    bool const alike = areClose(first[0], second[0], tolerance) && areClose(first[1], second[1], tolerance);
    bool const opposite = areClose(first[0], second[1], tolerance) && areClose(first[1], second[0], tolerance);
    // Equal flags mean neither order or both. Both also occurs when the stretches are so short
    // that all four ends lie within the tolerance: then no direction can be told, and they don't
    // match.
    return alike == opposite ? Match::none : alike ? Match::alike : Match::opposite;
}

bool onOneLine(straight const& first, straight const& second) {
    // Parallel either way round counts. The second product leaves out the offset along the line,
    // so the roots may lie anywhere on it.
    return (first.direction * second.direction).len() <= QEBresnor &&
           ((first.root - second.root) * first.direction).len() < QEBresabs;
}

std::vector<QEBposition> polesOf(bs3_curve_def const* shape) {
    int count = 0;
    QEBposition* found = nullptr;
    bs3_curve_control_points(shape, count, found);
    tolm_array_ptr<QEBposition> const poles(found);
    return {found, found + count};
}

bool ko_same_intcurves(bs3_curve_def const* first, double firstTolerance, bs3_curve_def const* second,
                       double secondTolerance) {
    double const tolerance = firstTolerance + secondTolerance;
    QEBinterval const ranges[] = {bs3_curve_range(first), bs3_curve_range(second)};
    Match const match =
        matchOf({bs3_curve_position(ranges[0].low(), first), bs3_curve_position(ranges[0].high(), first)},
                {bs3_curve_position(ranges[1].low(), second), bs3_curve_position(ranges[1].high(), second)}, tolerance);
    if (match == Match::none) return false;

    // Reversing, reparametrizing and matching change a curve in place, so they work on copies.
    std::unique_ptr<bs3_curve_def> const a(bs3_curve_copy(first)), b(bs3_curve_copy(second));
    if (match == Match::opposite) bs3_curve_reverse(b.get());
    // This follows the reversal, so that b ends up on the first one's range whichever way it ran.
    // Poles can be compared one by one once both curves share range and knots.
    bs3_curve_reparam(ranges[0].low(), ranges[0].high(), b.get());
    bs3_curve_compat(a.get(), b.get());
    std::vector<QEBposition> const poles = polesOf(a.get()), others = polesOf(b.get());
    // Two empty lists would count as equal, hence the check for poles.
    return !poles.empty() && std::ranges::equal(poles, others, [&](QEBposition const& pole, QEBposition const& other) {
        return areClose(pole, other, tolerance);
    });
}

std::unique_ptr<bs3_curve_def> stretchOf(EDGE const* edge) {
    QEBinterval const range = detail::curve_range(edge);
    return std::unique_ptr<bs3_curve_def>(
        bs3_curve_make_cur(*detail::shape_of(edge), range.low(), range.high(), QEBresabs));
}

// Two plain edges may thus lie 200 * QEBresabs apart in followOneCurve, which adds both values.
double toleranceOf(EDGE const* edge) { return is_TEDGE(edge) ? edge->tolerance() : 100 * QEBresabs; }

bool followOneCurve(EDGE const* first, EDGE const* second) {
    curve const *const a = detail::shape_of(first), *const b = detail::shape_of(second);
    if (!a || !b || a->type() != b->type()) return false;
    double const tolerances[] = {toleranceOf(first), toleranceOf(second)};
    auto const end = [](EDGE const* edge, double t) { return edge->position_at(t); };
    // The ends are cheap to compare and rule out most pairs before any spline is made. Either
    // direction passes here; runBack asks for the opposite one.
    if (matchOf({end(first, first->start_param()), end(first, first->end_param())},
                {end(second, second->start_param()), end(second, second->end_param())},
                tolerances[0] + tolerances[1]) == Match::none)
        return false;
    if (is_straight(a)) return onOneLine(static_cast<straight const&>(*a), static_cast<straight const&>(*b));
    // Other kinds, such as ellipses, are never held to be one curve, even if their ends match.
    if (!is_intcurve(a)) return false;
    std::unique_ptr<bs3_curve_def> const spline = stretchOf(first), other = stretchOf(second);
    return spline && other && ko_same_intcurves(spline.get(), tolerances[0], other.get(), tolerances[1]);
}

bool meet(VERTEX* a, VERTEX* b) {
    return a->geometry()->coords().distance_to_point(b->geometry()->coords()) <=
           get_tol(a, nullptr) + get_tol(b, nullptr);
}

bool runBack(COEDGE const* there, COEDGE const* back) {
    return meet(there->start(), back->end()) && meet(there->end(), back->start());
}

// Two edges that run back on each other have their middles in one place, so one is found from the other.
struct Middle {
    QEBposition point;
    double reach;
};

Middle middleOf(COEDGE const* side) {
    VERTEX *const start = side->start(), *const end = side->end();
    QEBposition const from = start->geometry()->coords();
    // This is the middle of the chord, not of the curve. If both pairs of ends meet, the middles
    // are no farther apart than half of all four tolerances, which is the sum of the two reaches.
    // End tolerances of 0.02 and 0.04 give a reach of 0.03.
    return {from + 0.5 * (end->geometry()->coords() - from), 0.5 * (get_tol(start, nullptr) + get_tol(end, nullptr))};
}

bool hasMiddle(COEDGE const* side) {
    for (VERTEX const* const end : {side->start(), side->end()})
        if (!end || !end->geometry()) return false;
    QEBposition const point = middleOf(side).point;
    // One infinite or undefined coordinate spoils the sum, so a single test covers all three.
    return std::isfinite(point.x + point.y + point.z);
}

// The edges of a loop in order, and where each free one lies.
class LoopEdges {
public:
    explicit LoopEdges(LOOP* loop) {
        for (EDGE* const edge : found<EDGE>(loop)) {
            // The index must be noted before the edge is added: count() is then the place that it
            // is about to get.
            if (!edge->coedge()->partner() && hasMiddle(edge->coedge())) free_.push_back(count());
            edges_.push_back({edge, edge->coedge()->partner() != nullptr, is_TEDGE(edge) != 0});
        }
        std::vector<QEBbox> boxes;
        for (int const i : free_) {
            Middle const middle = middleOf(sideAt(i));
            boxes.push_back(enlarge_box(QEBbox(middle.point), middle.reach));
        }
        // Box k belongs to free_[k], so both must be filled in the same order.
        places_ = detail::box_tree(std::move(boxes));
    }

    int count() const { return static_cast<int>(edges_.size()); }
    COEDGE* sideAt(int i) const { return edges_[i].edge->coedge(); }
    void take(int i) { edges_[i].isTaken = true; }
    bool isTaken(int i) const { return edges_[i].isTaken; }

    // The first edge behind the i-th that can't be held against it because one of them has a neighbour.
    int firstSharedBehind(int i) {
        int& next = nextShared_[edges_[i].isTolerant];
        // Requires that i never falls between calls: the mark of each kind doesn't go back, which
        // spares scanning the loop anew for every edge.
        next = std::max(next, i + 1);
        while (next < count() && !(edges_[next].isShared && isOfKind(i, next))) ++next;
        if (!edges_[i].isShared) return next;
        // A shared edge can't be held against anything, so the very next one of its kind is
        // already the limit.
        int any = i + 1;
        while (any < count() && !isOfKind(i, any)) ++any;
        return any;
    }

    // The first edge behind the i-th, and before `limit`, that runs back on it; else `limit`.
    int twinOf(int i, int limit) const {
        if (edges_[i].isShared || !hasMiddle(sideAt(i))) return limit;
        Middle const middle = middleOf(sideAt(i));
        // The boxes have their own reach already; adding this one's gives the full distance that
        // the two middles may be apart.
        places_.visit([&](QEBbox const& box) { return enlarge_box(box, middle.reach) >> middle.point; },
                      [&](std::size_t at) {
                          int const other = free_[at];
                          // The tree reports hits in no promised order. As limit shrinks with each
                          // twin found, the one with the lowest index wins.
                          if (other <= i || other >= limit || !isOfKind(i, other)) return;
                          if (followOneCurve(edges_[i].edge, edges_[other].edge) && runBack(sideAt(i), sideAt(other)))
                              limit = other;
                      });
        return limit;
    }

private:
    struct Entry {
        EDGE* edge;
        // Noted once, when the loop is read. Sewing doesn't update isShared; isTaken keeps a sewn
        // twin out instead.
        bool isShared, isTolerant, isTaken = false;
    };
    bool isOfKind(int i, int other) const {
        return !edges_[other].isTaken && edges_[i].isTolerant == edges_[other].isTolerant;
    }

    std::vector<Entry> edges_;
    std::vector<int> free_;
    detail::box_tree places_{{}};
    int nextShared_[2] = {0, 0}; // of plain edges and of tolerant ones; it only moves on
};

// The side's edge goes, and the side joins its twin's.
void sew(COEDGE* side, COEDGE* twin) {
    EDGE *const lost = side->edge(), *const kept = twin->edge();
    // The two sides run against each other, so the start of one belongs to the end of the other.
    if (side->start() != twin->end()) detail::replace(side->start(), twin->end());
    if (side->end() != twin->start()) detail::replace(side->end(), twin->start());
    VERTEX* const ends[] = {twin->start(), twin->end()};
    // Gathered after the vertices are united and before the lost edge goes, for settling the ends
    // afterwards.
    std::vector<EDGE*> const neighbours[] = {detail::edges_at(ends[0]), detail::edges_at(ends[1])};
    // Opposite sides of one edge need opposite senses: if the twin runs with the edge, this side
    // runs against it.
    detail::join_edge(side, kept, !twin->sense());
    // The old trace belonged to the lost edge. A new one is made at the very end, when the side
    // has its final edge and vertices.
    side->set_geometry(nullptr);
    merge_attrib(kept, lost);
    lost->lose();
    for (int const i : {0, 1}) detail::settle(ends[i], neighbours[i]);
    sg_add_pcurve_to_coedge(side);
}

} // namespace

// Closes slits in a loop: each free edge is sewn to the first later one that runs back along the
// same curve, and the later edge survives. LoopEdges finds the pairs, sew joins them, and the
// tolerances are renewed after each pair.
void Ko_VertexUtil::FixOverlappingEdges(LOOP* loop) {
    if (std::ranges::all_of(detail::ring(loop), &COEDGE::partner)) return;
    LoopEdges edges(loop);
    if (edges.count() <= 2) return; // the face has these two alone
    for (int i = 0; i < edges.count(); ++i) {
        if (edges.isTaken(i)) continue;
        // An edge with a neighbour tells of a loop that has been sewn: there the search ends.
        int const limit = edges.firstSharedBehind(i), twin = edges.twinOf(i, limit);
        // No twin and no limit short of the end: later edges may still have one. If the limit lies
        // before the end, the next line gives up the whole loop. With edges 0 and 1 free, 2 shared
        // and all plain, edge 0 has limit 2; if 1 isn't its twin, the search is over.
        if (twin == edges.count()) continue;
        if (twin == limit) return;
        COEDGE* const kept = edges.sideAt(twin);
        sew(edges.sideAt(i), kept);
        // Keeps the sewn edge from being visited or paired again. The lost one needs no mark,
        // since i moves past it and twins are sought behind i.
        edges.take(twin);
        // This may put a new TVERTEX in the vertex's place, so the ends are asked of the side each
        // time and not held in variables.
        UpdateTolerance(kept->start());
        UpdateTolerance(kept->end());
        if (is_TEDGE(kept->edge())) update_tolerance(kept->edge());
    }
}
