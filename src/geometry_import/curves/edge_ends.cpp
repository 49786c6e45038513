#include "geometry_import/curves/edge_ends.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/units.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "model/walks.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/sampling.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/numbers.h"

QEBposition placeOn(EDGE const* edge, QEBinterval const& range, double share) {
    return placeAt(*detail::curve_of(edge), range.interpolate(edge->sense() ? 1.0 - share : share));
}

double sizeOf(EDGE const* edge, QEBinterval const& range) {
    double size = 0.0;
    QEBposition last = placeOn(edge, range, 0.0);
    for (double const share : {0.25, 0.5, 0.75, 1.0}) {
        QEBposition const next = placeOn(edge, range, share);
        size += last.distance_to_point(next);
        last = next;
    }
    return size;
}

double roundingOfEnds(double size) { return std::min(0.01 * ko_millimetre(), 0.02 * size); }

double reachOfEnds(double size) { return std::max(cornerShare * size, roundingOfEnds(size)); }

namespace {

std::optional<QEBposition> placeOf(VERTEX const* vertex) {
    return vertex && vertex->geometry() ? std::optional(vertex->geometry()->coords()) : std::nullopt;
}

} // namespace

bool isBetweenOthers(EDGE const* edge) {
    for (COEDGE const* const side : linked(edge->coedge(), &COEDGE::partner)) {
        COEDGE const *const before = side->previous(), *const behind = side->next();
        if (!before || !behind || before == side) continue;
        if (before == behind || before->edge() != behind->edge()) return true;
    }
    return false;
}

StretchEnds endsOf(EDGE const* edge, curve const& shape) {
    StretchEnds ends{placeOf(edge->start()), placeOf(edge->end())};
    auto const placesOf = [](COEDGE const* side) { return EndPlaces{placeOf(side->start()), placeOf(side->end())}; };
    int back = 0, sides = 0;
    for (COEDGE const* const side : linked(edge->coedge(), &COEDGE::partner)) {
        COEDGE const *const before = side->previous(), *const behind = side->next();
        if (edge->start() == edge->end() || !before || !behind || before == side) continue;
        if (areOnePlace(ends)) ends.mayBeHair |= !leadThereAndBack(shape, {placesOf(before)[0], placesOf(behind)[1]});
        ends.mayBeRest |= isInOnePlace(placesOf(before)) || isInOnePlace(placesOf(behind));
        ++sides;
        back += leadsBack(placesOf(side), placesOf(before), placesOf(behind));
    }
    ends.mayBeExchanged = back > 0 && back == sides;
    if (edge->sense()) std::swap(ends.low, ends.high);
    return ends;
}

namespace {

// An end of an edge. In the loops of its faces, others end there as well.
struct Corner {
    EDGE* edge;
    bool isStart;

    VERTEX* vertex() const { return isStart ? edge->start() : edge->end(); }
    void give(VERTEX* made) const {
        isStart ? edge->set_start(made) : edge->set_end(made);
        made->add_edge(edge);
    }
    bool operator==(Corner const&) const = default;
};

bool isNear(VERTEX const* vertex, QEBposition const& place, double reach) {
    return vertex->geometry() && vertex->geometry()->coords().distance_to_point(place) <= reach;
}

double missOf(EDGE const* edge) {
    if (!detail::curve_of(edge)) return 0.0;
    QEBinterval const range = rangeOnCurve(edge);
    return range.is_finite() ? reachOfEnds(sizeOf(edge, range)) : 0.0;
}

// What the first answers that is asked: the corner itself, or those of neighbours in the loops that meet there.
template <class Ask>
auto askCorners(Corner const& own, Ask const& ask) {
    std::vector<Corner> met{own};
    for (std::size_t i = 0; i < met.size(); ++i) { // grows meanwhile
        if (auto const answer = ask(met[i])) return answer;
        for (COEDGE const* const side : linked(met[i].edge->coedge(), &COEDGE::partner)) {
            if (!side->loop()) continue;
            bool const startsHere = met[i].isStart == (side->sense() == 0);
            COEDGE const* const next = startsHere ? side->previous() : side->next();
            if (!next || !next->edge()) continue;
            Corner const there{next->edge(), startsHere == (next->sense() != 0)};
            if (std::find(met.begin(), met.end(), there) == met.end()) met.push_back(there);
        }
    }
    return decltype(ask(own)){};
}

// How far apart two edges that meet may end.
double reachBetween(double missed, EDGE const* neighbour) { return std::max(missed + missOf(neighbour), QEBresabs); }

// The vertex that a neighbour has at the corner, if it lies no farther from the place than the two edges may miss it.
VERTEX* vertexOfNeighbours(Corner const& own, QEBposition const& place, double size) {
    double const missed = reachOfEnds(size);
    return askCorners(own, [&](Corner const& met) {
        VERTEX* const known = met.vertex();
        return known && isNear(known, place, reachBetween(missed, met.edge)) ? known : nullptr;
    });
}

// Whether a neighbour ends at the place. One that has no vertex yet ends where it was told to.
bool isMetByNeighbours(Corner const& own, QEBposition const& place, double size) {
    double const missed = reachOfEnds(size);
    return askCorners(own, [&](Corner const& met) {
        if (VERTEX const* const known = met.vertex()) return isNear(known, place, reachBetween(missed, met.edge));
        if (met.edge == own.edge || !detail::curve_of(met.edge)) return false;
        QEBinterval const range = rangeOnCurve(met.edge);
        return range.is_finite() && placeOn(met.edge, range, met.isStart ? 0.0 : 1.0).distance_to_point(place) <=
                                        reachBetween(missed, met.edge);
    });
}

// How far from the pole a side may end and is still meant to end there. Its loop may go on along an edge that stays by
// the pole: along the pole itself, or round a needle's flat tip, which must not be moved by more than its own size
// allows.
double reachOfPole(COEDGE const* side, detail::singular_line const& pole, double size) {
    double const beside = reachOfEnds(size);
    double reach = beside;
    for (COEDGE const* const next : {side->previous(), side->next()}) {
        EDGE const* const other = next ? next->edge() : nullptr;
        if (!other || other == side->edge()) continue;
        QEBinterval const range = detail::curve_of(other) ? rangeOnCurve(other) : QEBinterval();
        auto const stays = [&](VERTEX const* vertex, double share) {
            if (vertex) return isNear(vertex, pole.point, beside);
            return isRange(range) && pole.holds(placeOn(other, range, share), beside);
        };
        if (!stays(other->start(), 0.0) || !stays(other->end(), 1.0)) continue;
        reach = std::min(reach, roundingOfEnds(isRange(range) ? std::min(size, sizeOf(other, range)) : size));
    }
    return reach;
}

// Whether a face of the edge has a pole. Most have none.
bool hasPoles(EDGE const* edge) {
    for (COEDGE const* const side : linked(edge->coedge(), &COEDGE::partner))
        if (surface const* const ground = detail::surface_of(side))
            if (!detail::singular_lines(*ground).empty()) return true;
    return false;
}

// Where the edge ends: the pole that the place misses, or the place itself. Past a pole its traces would run on the far
// side of the face, and before it the face would be open there.
QEBposition endAtPole(EDGE const* edge, QEBposition const& place, double size) {
    for (COEDGE const* const side : linked(edge->coedge(), &COEDGE::partner))
        if (surface const* const ground = detail::surface_of(side))
            for (detail::singular_line const& pole : detail::singular_lines(*ground))
                if (pole.holds(place, reachOfPole(side, pole, size))) return pole.point;
    return place;
}

} // namespace

void giveVertices(EDGE* edge, QEBposition const& start, QEBposition const& end, double size) {
    for (Corner const corner : {Corner{edge, true}, Corner{edge, false}}) {
        if (corner.vertex()) continue;
        QEBposition const place = endAtPole(edge, corner.isStart ? start : end, size);
        VERTEX* vertex = vertexOfNeighbours(corner, place, size);
        VERTEX* const opposite = corner.isStart ? edge->end() : edge->start();
        if (!vertex && opposite && isNear(opposite, place, QEBresabs)) vertex = opposite;
        corner.give(vertex ? vertex : new VERTEX(new APOINT(place)));
    }
}

int countMet(EDGE* edge, QEBinterval const& range) {
    if (!range.is_finite() || range.is_empty()) return 0;
    double const size = sizeOf(edge, range);
    return isMetByNeighbours({edge, true}, placeOn(edge, range, 0.0), size) +
           isMetByNeighbours({edge, false}, placeOn(edge, range, 1.0), size);
}

bool endAtNeighbours(EDGE* edge) {
    if (edge->start() || edge->end()) return false;
    for (COEDGE const* const side : linked(edge->coedge(), &COEDGE::partner)) {
        COEDGE const *const before = side->previous(), *const behind = side->next();
        if (!before || !behind || before == side || !before->edge() || !behind->edge()) continue;
        if (!before->end() || !behind->start()) continue;
        Corner{edge, side->sense() == 0}.give(before->end());
        Corner{edge, side->sense() != 0}.give(behind->start());
        return true;
    }
    return false;
}

bool moveOntoPoles(EDGE* edge, QEBinterval const& range) {
    if (!hasPoles(edge)) return false;
    double const size = sizeOf(edge, range);
    bool isMoved = false;
    for (Corner const corner : {Corner{edge, true}, Corner{edge, false}}) {
        if (!corner.vertex()->geometry()) continue;
        QEBposition const place = corner.vertex()->geometry()->coords();
        QEBposition const pole = endAtPole(edge, place, size);
        if (pole.distance_to_point(place) == 0.0) continue;
        corner.vertex()->geometry()->set_coords(pole);
        isMoved = true;
    }
    return isMoved;
}
