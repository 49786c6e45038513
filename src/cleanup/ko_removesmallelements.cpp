#include "cleanup/ko_removesmallelements.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "cleanup/edge_collapse.h"
#include "cleanup/loops/ko_neighbours.h"
#include "foundation/trial.h"
#include "foundation/units.h"
#include "model/ko_bodytag.h"
#include "model/ko_edgetag.h"
#include "model/ko_facetag.h"
#include "model/walks.h"
#include "platform/framework/base/events.h"
#include "platform/kernel/bspline/projection.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/cleaning.h"
#include "platform/kernel/modelling/collapse.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// The sides of a four-sided face, in the order of its loop from a long one on.
using Sides = std::array<COEDGE*, 4>;

Sides startingAt(int first, Sides sides) {
    std::rotate(sides.begin(), sides.begin() + first, sides.end());
    return sides;
}

bool isStraight(COEDGE const* side) { return is_straight(detail::curve_of(side->edge())); }
double lengthOf(COEDGE const* side) { return side->edge()->length(); }

// Opposite sides are straight, and the longer ones when all four are. None: it is no strip.
std::optional<Sides> stripOf(FACE const* face) {
    std::vector<COEDGE*> const ring = detail::ring(face->loop());
    if (ring.size() != 4 || face->loop()->next() || !std::ranges::all_of(ring, &COEDGE::edge)) return {};
    Sides const sides{ring[0], ring[1], ring[2], ring[3]};
    bool const isFirstPair = isStraight(sides[0]) && isStraight(sides[2]);
    bool const isSecondPair = isStraight(sides[1]) && isStraight(sides[3]);
    if (!isFirstPair && !isSecondPair) return {};
    bool const isSecondLonger = lengthOf(sides[1]) + lengthOf(sides[3]) > lengthOf(sides[0]) + lengthOf(sides[2]);
    return startingAt(!isFirstPair || (isSecondPair && isSecondLonger) ? 1 : 0, sides);
}

bool staysBeside(EDGE const* first, EDGE const* second, double tolerance) {
    QEBinterval const ranges[] = {detail::curve_range(first), detail::curve_range(second)};
    return calculate_curve_tolerance(ranges[0], *detail::curve_of(second), ranges[1], *detail::curve_of(first),
                                     ranges[0]) <= tolerance;
}

// The face that alone shares the side. Null: there is none, or one that is turned the other way.
FACE* faceAcross(COEDGE const* side) {
    COEDGE const* const partner = side->partner();
    if (!partner || partner->partner() != side || partner->sense() == side->sense() || !partner->loop()) return nullptr;
    FACE* const face = partner->loop()->face();
    return face != side->loop()->face() ? face : nullptr;
}

// The neighbour across the first side takes the way round the sliver instead, along the other three.
void mergeInto(Sides const& sides) {
    FACE* const sliver = sides[0]->loop()->face();
    EDGE* const dropped = sides[0]->edge();
    COEDGE* const across = sides[0]->partner();
    std::vector<EDGE*> taken;
    for (int const i : {3, 2, 1}) {
        detail::unlink(sides[i]);
        detail::link_after(across, sides[i]);
        sides[i]->set_geometry(nullptr); // it lay on the sliver
        taken.push_back(sides[i]->edge());
    }
    across->lose();
    for (VERTEX* const end : {dropped->start(), dropped->end()})
        detail::settle(end, taken); // it may name that edge alone
    sliver->lose();
    for (EDGE* const edge : taken) {
        TEDGE* tolerant = nullptr;
        check_outcome(api_replace_edge_with_tedge(edge, tolerant));
        if (detail::has_no_extent(tolerant)) detail::collapse(tolerant); // its ends are one point
    }
}

// From the middle of a side into the face beyond it. Zero: there is none.
QEBvector wayOnAcross(COEDGE const* side) {
    double const middle = side->edge()->param_range().mid_pt();
    return into_face(side->partner(), middle, side->edge()->position_at(middle));
}

// Where the faces beyond lie over each other, it is the end of a thin plate, and with none it is a sheet of its own:
// both stay.
void closeBetweenNeighbours(FACE* strip, double width) {
    std::vector<COEDGE*> const sides = detail::ring(strip->loop());
    if (!sides[0]->partner() && !sides[1]->partner()) return;
    api_block([&] {
        if (dot(wayOnAcross(sides[0]), wayOnAcross(sides[1])) < 0.999) detail::close_strip(strip, width);
    });
}

// What is left between two edges that run together, a thousand times as long as they are apart.
void closeTwoSidedSliver(FACE* face, double tolerance) {
    if (detail::is_strip(face, tolerance)) closeBetweenNeighbours(face, lengthOf(face->loop()->start()) / 1000.0);
}

// How far apart the two sides of a face without area may run: each may miss a vertex to its own side.
double widthWithoutArea(FACE const* face) {
    double off = 0.0;
    for (COEDGE const* const side : detail::ring(face->loop()))
        if (VERTEX const* const corner = side->start()) off = std::max(off, corner->tolerance());
    return std::max(QEBresabs, 2.0 * off);
}

// Where vertices lie beside their curves, the two sides may cross, and what lies beyond the crossing counts against the
// face: its area can be below zero. Far below, the face was told inside out.
void closeWithoutArea(FACE* face) {
    double const width = widthWithoutArea(face);
    if (!detail::is_strip(face, width)) return;
    double const onAverage = detail::average_width(face);
    if (onAverage <= 2.0 * QEBresabs && onAverage > -ko_small_length(0.0005)) closeBetweenNeighbours(face, width);
}

// A spline face over a single parameter line. Its traces are rounded, so there is always some width.
bool lacksExtent(FACE* face) {
    surface const* const shape = detail::surface_of(face);
    QEBpar_box box;
    if (!is_spline(shape) || !sg_get_face_par_box(face, box)) return false;
    auto const isNothing = [](QEBinterval const& covered, QEBinterval const& whole) {
        double const measure = whole.is_finite() ? whole.length() : 1.0; // an offset cylinder goes on for ever
        return !(covered.length() > 1e-9 * measure);
    };
    return isNothing(box.u_range(), shape->param_range_u()) || isNothing(box.v_range(), shape->param_range_v());
}

// Its vertices are one, or stand in one place, but its curve doesn't come back there. What a short one had between them
// was rounded away.
bool isRoundedAway(EDGE const* edge) {
    if (edge->start_position().distance_to_point(edge->end_position()) > QEBresabs ||
        !detail::is_shorter(edge, ko_small_length(0.01)))
        return false;
    QEBposition const start = edge->position_at(edge->start_param()), end = edge->position_at(edge->end_param());
    return start.distance_to_point(end) > 0.5 * edge->length();
}

// As long as faces without an area may be wide at an end.
double widestEnd() { return 4.0 * QEBresabs; }

bool endsFaceWithoutArea(EDGE const* edge) {
    return detail::is_shorter(edge, widestEnd()) && std::ranges::any_of(detail::ring(edge), [](COEDGE const* side) {
               return side->loop() && detail::has_no_area(side->loop()->face());
           });
}

bool isPoint(EDGE const* edge) {
    return detail::shape_of(edge) && (detail::has_no_extent(edge) || isRoundedAway(edge) || endsFaceWithoutArea(edge));
}

} // namespace

void Ko_RemoveSmallElements::removeSliverFaces(double tolerance, bool useKernelTolerance) {
    double const sliver = determine_sliver_tolerance(body_->getDef());
    // It grows with the body, and would take ledges from long parts that are meant.
    tolerance = std::min(sliver, useKernelTolerance ? ko_small_length(0.02) : tolerance);
    for (Ko_FaceTag* const face : body_->getFaces())
        if (is4SidedSliver(face, tolerance))
            remove4SidedSliverFace(face, tolerance);
        else
            closeTwoSidedSliver(face->getDef(), tolerance);
}

bool Ko_RemoveSmallElements::is4SidedSliver(Ko_FaceTag* tag, double tolerance) const {
    if (!tag) return false;
    FACE* const face = tag->getDef();
    std::optional<Sides> const sides = stripOf(face);
    if (!sides) return false;
    auto const [p, q, r, s] = *sides;
    double const width = std::max(lengthOf(q), lengthOf(s)), extent = std::min(lengthOf(p), lengthOf(r));
    if (!(extent > 1000.0 * width) || !(width < 20.0 * tolerance)) return false;
    EDGE const *shorter = p->edge(), *longer = r->edge();
    if (shorter->length() > longer->length()) std::swap(shorter, longer);
    if (!staysBeside(shorter, longer, tolerance)) return false;
    double area = -1.0, accuracy = -1.0; // an integral: last
    api_ent_area(face, 0.999, area, accuracy);
    return area < 10.0 * ko_millimetre() * tolerance;
}

bool Ko_RemoveSmallElements::remove4SidedSliverFace(Ko_FaceTag* tag, double tolerance) {
    FACE* const face = tag->getDef();
    std::optional<Sides> sides = stripOf(face);
    if (!sides) return false;

    // Another sliver may go itself: then the neighbour on its side stays out of it. Else the longer side goes.
    auto const [p, q, r, s] = *sides;
    bool const isSliverAtP = is4SidedSliver(Ko_FaceTag::of(faceAcross(p)), tolerance);
    bool const isSliverAtR = is4SidedSliver(Ko_FaceTag::of(faceAcross(r)), tolerance);
    if (isSliverAtP != isSliverAtR ? isSliverAtP : lengthOf(r) > lengthOf(p)) sides = startingAt(2, *sides);

    FACE* const heir = faceAcross(sides->front());
    if (!heir) return false;
    for (int const i : {1, 2, 3})
        if (FACE const* const other = faceAcross((*sides)[i]); !other || other == heir) return false;

    return api_block([&] { mergeInto(*sides); }).ok();
}

void Ko_RemoveSmallElements::removeWhatHasNoExtent() {
    // A face that loses one of its ends is narrower, and may go for that at the other one.
    auto const collapsePoints = [this] {
        std::vector<EDGE*> points;
        for (EDGE* const edge : found<EDGE>(body_->getDef()))
            if (isPoint(edge)) points.push_back(edge);
        return detail::collapse_small(std::move(points), {isPoint, [](VERTEX const*) { return widestEnd(); }});
    };
    while (collapsePoints()) {
    }
    for (Ko_FaceTag* const face : body_->getFaces()) closeWithoutArea(face->getDef());
}

void Ko_RemoveSmallElements::removeSmallTolEdges(TolCriterion) {
    auto const reach = [](VERTEX const* vertex) { return vertex->tolerance(); };
    Ko_EdgeProcessor::removeEdges(body_->getEdges(), ko_doTolVerticesOverlap, reach, true);
}

bool Ko_RemoveSmallElements::removeBadUVFace(FACE* face) {
    if (!lacksExtent(face)) return false;
    // A closed surface comes apart first. The pieces stand where the face stood.
    surface const& shape = *detail::surface_of(face);
    FACE* const behind = face->next_face();
    if (shape.closed_u() || shape.closed_v()) ko_split_periodic_spline(face, shape.closed_u());
    std::vector<FACE*> pieces;
    for (FACE* piece = face; piece != behind; piece = piece->next_face()) pieces.push_back(piece);
    for (FACE* const piece : pieces)
        if (lacksExtent(piece)) ko_remove_face(piece);
    return true;
}

void ko_remove_face(FACE* face) {
    if (!detail::close_strip(face, widthWithoutArea(face))) check_outcome(api_remove_face(face));
}

namespace {

bool isTiny(FACE* face) {
    double area = 0.0, accuracy = 0.0;
    return api_ent_area(face, 0.001, area, accuracy).ok() && std::abs(area) < QEBresnor;
}

} // namespace

void ko_remove_tiny_faces(Ko_BodyTag* body) {
    std::optional<double> closable; // most bodies have no such face
    int left = body->getFaces().count();
    for (Ko_FaceTag* const tag : body->getFaces()) {
        if (left == 1) return;
        FACE* const face = tag->getDef();
        if (detail::ring(face->loop()).size() != 1) continue;
        COEDGE const* const side = face->loop()->start();
        EDGE* const edge = side->edge();
        if (!edge) continue;
        if (!closable) closable = determine_sliver_tolerance(body->getDef());
        if (side->partner() && !detail::is_shorter(edge, *closable)) continue;
        if (!isTiny(face)) continue; // an integral: last
        FACE* const beyond = faceAcross(side);
        left -= ko_keep_if([&] { // a cone closes in a tip there, but a needle would lose its end
            ko_remove_face(face);
            if (!edge->dead()) detail::collapse(edge);
            return !beyond || beyond->dead() || ko_is_bound(beyond);
        });
    }
}

int ko_remove_faces_without_surface(Ko_BodyTag* body, char const* warning) {
    int removed = 0;
    for (Ko_FaceTag* const face : body->getFaces()) {
        if (face->getDef()->geometry()) continue;
        BODY* alone = nullptr;
        if (!api_unhook_face(face->getDef(), alone).ok()) continue;
        api_delent(alone);
        VORNWarningEvent::Fire("%s", warning);
        ++removed;
    }
    return removed;
}

bool ko_doTolVerticesOverlap(Ko_EdgeTag* tag) {
    EDGE const* const edge = tag->getDef();
    VERTEX const *const start = edge->start(), *const end = edge->end();
    if (!detail::shape_of(edge) || !start || !end || start == end) return false;
    double const tolerances[] = {start->tolerance(), end->tolerance()};
    double const larger = std::max(tolerances[0], tolerances[1]);
    if (larger == 0.0) return false;

    double const reach = std::max(larger, QEBresabs),
                 distance = edge->start_position().distance_to_point(edge->end_position());
    auto const reachesAlong = [&] { return reach > (is_straight(detail::shape_of(edge)) ? distance : edge->length()); };
    // Between the two bounds a tolerance tells of a bad fit, not of a small edge.
    double const millimetre = ko_millimetre();
    if (std::min(tolerances[0], tolerances[1]) > 1.0 * millimetre) return reachesAlong();
    // No longer than points may be apart, and a vertex as far off as it says: where it lies beside the edge, not along
    // it, the other one is a little farther away.
    if (distance <= larger + QEBresabs && detail::has_no_extent(edge)) return true;
    return reach <= 0.1 * millimetre && reach > distance && reachesAlong();
}
