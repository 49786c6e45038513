/*
 * Tells whether an edge is touched or crossed, away from its own ends, by another edge of the
 * faces beside it. For each such face, isMet looks through a stored set of edges and boxes. Cheap
 * tests come first: boxes that lie apart, then arcs that the other edge stays wholly inside or
 * outside of. Only what passes both goes to isMetBy, which looks at the corners of the other edge
 * and then at true crossings. Limits scale with the length of the edge asked about, so the answer
 * for a pair may depend on which of the two is asked.
 */
#include "cleanup/loops/ko_borders.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <utility>

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/modelling/boxes.h"
#include "platform/kernel/modelling/crossings.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// For an edge of length 100, whatever happens within 5 of its ends is ignored, and 0.01 still
// counts as touching.
double constexpr nearEnd = 0.05, touching = 1e-4; // of the length of the edge that is asked about

// Gathered in an entity list first, so that an edge with both sides on the face comes once. Edges
// without a shape are left out, as the later tests need a curve.
std::vector<EDGE*> edgesOf(FACE const* face) {
    ENTITY_LIST found;
    for (LOOP const* const loop : detail::chain(face->loop()))
        for (COEDGE const* const side : detail::on_ring(loop))
            if (side->edge() && detail::shape_of(side->edge())) found.add(side->edge());
    std::vector<EDGE*> edges;
    for (ENTITY* const each : found) edges.push_back(static_cast<EDGE*>(each));
    return edges;
}

// One box for each edge, in the same order: isMet uses the index of a box to find its edge. Where
// the box can't be had, an empty one keeps the place.
std::vector<QEBbox> boxesOf(std::vector<EDGE*> const& edges) {
    std::vector<QEBbox> boxes;
    for (EDGE* const each : edges) {
        boxes.emplace_back();
        error_trap([&] { boxes.back() = get_edge_box(each); }); // else it meets nobody
    }
    return boxes;
}

// Boxes that just share a border aren't apart, but an empty box is apart from everything.
bool areApart(QEBbox const& a, QEBbox const& b) {
    QEBposition const from = a.low(), to = a.high(), low = b.low(), high = b.high();
    if (a.is_empty() || b.is_empty()) return true;
    return from.x > high.x || to.x < low.x || from.y > high.y || to.y < low.y || from.z > high.z || to.z < low.z;
}

bool isBeside(EDGE const* edge, COEDGE const* other) {
    return other->loop() && std::ranges::any_of(detail::ring(edge), [&](COEDGE const* side) {
               return side->loop() && side->loop()->face() == other->loop()->face();
           });
}

// The ratio may be above 1, so the two are sorted: a major length of 10 with ratio 0.5 gives 5 to
// 10.
QEBinterval radiiOf(ellipse const& round) {
    double const major = round.GetMajorAxisLength(), minor = major * round.ratio;
    return {std::min(major, minor), std::max(major, minor)};
}

// A reversed edge runs its curve at the negated parameter. The derivative itself isn't turned
// round, which does no harm where only the size of a cross product counts.
QEBvector wayAt(EDGE const* edge, double t) { return detail::curve_of(edge)->eval_deriv(edge->sense() ? -t : t); }

// So far along a side from one of its ends, at most halfway.
QEBposition placeFrom(COEDGE const* side, bool isEnd, double far) {
    EDGE const* const edge = side->edge();
    // A share of the parameter range, so the distance is only approximate where the parameter runs
    // unevenly. With length 10 and far 2 it is 0.2: the end of a forward side gives 0.8 of the
    // range, that of a reversed one 0.2.
    double const share = std::min(0.5, far / edge->length(true));
    bool const isLast = isEnd != (side->sense() != 0); // of the edge itself
    return edge->position_at(edge->param_range().interpolate(isLast ? 1.0 - share : share));
}

// The border of a face may touch an edge in a corner. It neither runs over it from there, nor goes on behind it.
bool leadsOver(EDGE* edge, COEDGE const* side, bool isEnd, double length) {
    auto const off = [&](QEBposition const& place) {
        return place - edge->position_at(detail::nearest_on_edge(edge, place).edge_param);
    };
    double const near = touching * length, far = 0.02 * length;
    // The corner itself must lie on the edge, or there is nothing to lead over.
    if (off(isEnd ? side->end_position() : side->start_position()).len() > near) return false;
    QEBvector const before = off(placeFrom(side, isEnd, far));
    // Still on the edge a little farther along: the side runs over it.
    if (before.len() <= near) return true;
    COEDGE const* const next = isEnd ? side->next() : side->previous();
    // Offsets from the edge that point opposite ways mean that the border passes through: (0, 1,
    // 0) before the corner and (0, -1, 0) behind it give -1. On the same side the product is
    // positive, and the border only touches.
    return next && detail::shape_of(next->edge()) && dot(before, off(placeFrom(next, !isEnd, far))) < 0.0;
}

// Few digits let edges cross that run along each other, or leave a vertex nearly alike.
bool isMetBy(EDGE* edge, EDGE* other) {
    double const length = edge->length(true);
    auto const isBetweenEnds = [&](EDGE const* each, QEBposition const& place, double share) {
        return std::min(each->start_position().distance_to_point(place),
                        each->end_position().distance_to_point(place)) > share * length;
    };
    for (COEDGE const* const side : detail::ring(other))
        for (bool const isEnd : {false, true}) {
            if (!isBeside(edge, side)) continue;
            QEBposition const place = isEnd ? side->end_position() : side->start_position();
            if (isBetweenEnds(edge, place, nearEnd) && leadsOver(edge, side, isEnd, length)) return true;
        }
    edge_entity_rel const met(edge, other);
    for (edge_crossing const* each = met.first; each; each = each->next) {
        QEBvector const own = wayAt(edge, each->param), across = wayAt(other, each->other_param);
        // The sine of the angle between them must exceed 0.1, so a crossing at 5 degrees (0.087)
        // is passed over and one at 6 degrees (0.105) counts.
        bool const isCrossed = (own * across).len() > 0.1 * own.len() * across.len();
        QEBposition const place = edge->position_at(each->param);
        if (isCrossed && isBetweenEnds(edge, place, nearEnd) && isBetweenEnds(other, place, 0.01)) return true;
    }
    return false;
}

// Corners don't count, so others have to come here.
QEBbox boxBetweenCorners(EDGE const* edge) {
    curve const& shape = *detail::curve_of(edge);
    double const length = edge->length(true);
    QEBinterval stretch = detail::curve_range(edge);
    if (is_ellipse(&shape)) {
        // Divided by the larger radius, the angle never cuts off more than the ignored stretch. A
        // half circle of radius 10 is 31.4 long and loses 0.157 radians at each end.
        double const corner = nearEnd * length / radiiOf(static_cast<ellipse const&>(shape)).high();
        stretch = QEBinterval(stretch.low() + corner, stretch.high() - corner);
    }
    // Widened by as much as leadsOver allows for touching, or a corner just off the edge would be
    // sorted out too early.
    return enlarge_box(shape.bound(stretch), touching * length);
}

// How near a place an edge may come, and how far from it it may lead.
QEBinterval distancesFrom(QEBposition const& place, EDGE const* edge) {
    curve const* const shape = detail::curve_of(edge);
    if (is_ellipse(shape)) {
        auto const& round = static_cast<ellipse const&>(*shape);
        double const aside = place.distance_to_point(round.centre);
        QEBinterval const radii = radiiOf(round);
        // Bounds for the whole ellipse, even if the edge is only a part of it. For a circle of
        // radius 5, a place 2 from the centre gives 3 to 7, and one 12 away gives 7 to 17.
        return {std::max(aside - radii.high(), radii.low() - aside), aside + radii.high()};
    }
    // Nothing is known of other curves, and this widest range never rules them out.
    if (!is_straight(shape)) return {0.0, HUGE_VAL};
    return {0.0,
            std::max(place.distance_to_point(edge->start_position()), place.distance_to_point(edge->end_position()))};
}

// Arcs within each other, as of a thousand grooves, lie in boxes that overlap.
bool passesInOrOut(EDGE const* other, EDGE const* edge) {
    curve const* const shape = detail::curve_of(edge);
    if (!is_ellipse(shape)) return false;
    auto const& round = static_cast<ellipse const&>(*shape);
    QEBinterval const radii = radiiOf(round), distances = distancesFrom(round.centre, other);
    double const gap = touching * edge->length(true);
    // Within a half circle of radius 10, the gap is about 0.003. A concentric arc of radius 11 has
    // distances of 11 to 11, beyond 10.003, and so is ruled out without a search for crossings.
    return distances.high() < radii.low() - gap || distances.low() > radii.high() + gap;
}

} // namespace

// The boxes are made from the edges, so the class must declare edges before boxes.
Ko_Borders::Border::Border(FACE const* face) : edges(edgesOf(face)), boxes(boxesOf(edges)) {}

bool Ko_Borders::isMet(EDGE* edge) {
    if (edge->start() == edge->end()) return false; // the other way round, it lies where it did
    QEBbox const own = boxBetweenCorners(edge);
    bool isFound = false;
    for (COEDGE const* const side : detail::ring(edge)) {
        if (!side->loop() || !side->loop()->face()) continue;
        FACE const* const face = side->loop()->face();
        // A face is gathered at its first use and then reused, which saves work when many edges of
        // one face are asked about. Changes made to the face in between don't show here.
        Border const& border = borders_.try_emplace(face, face).first->second;
        // Once something is found, every box is refused, which cuts the rest of the search short.
        border.boxes.visit([&](QEBbox const& box) { return !isFound && !areApart(own, box); },
                           [&](std::size_t i) {
                               EDGE* const other = border.edges[i];
                               isFound =
                                   isFound || (other != edge && !passesInOrOut(other, edge) && isMetBy(edge, other));
                           });
    }
    return isFound;
}
