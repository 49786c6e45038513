// Free edges of a loop that run back on each other.

#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "cleanup/vertex_cleanup.h"
#include "foundation/vertex_order.h"
#include "model/walks.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/sampling.h"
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
    return alike == opposite ? Match::none : alike ? Match::alike : Match::opposite;
}

bool onOneLine(straight const& first, straight const& second) {
    return (first.direction * second.direction).len() <= QEBresnor &&
           ((first.root - second.root) * first.direction).len() < QEBresabs;
}

bool ko_same_intcurves(bs3_curve_def const* first, double firstTolerance, bs3_curve_def const* second,
                       double secondTolerance) {
    double const tolerance = firstTolerance + secondTolerance;
    QEBinterval const ranges[] = {bs3_curve_range(first), bs3_curve_range(second)};
    Match const match =
        matchOf({bs3_curve_position(ranges[0].low(), first), bs3_curve_position(ranges[0].high(), first)},
                {bs3_curve_position(ranges[1].low(), second), bs3_curve_position(ranges[1].high(), second)}, tolerance);
    if (match == Match::none) return false;

    std::unique_ptr<bs3_curve_def> const a(bs3_curve_copy(first)), b(bs3_curve_copy(second));
    if (match == Match::opposite) bs3_curve_reverse(b.get());
    bs3_curve_reparam(ranges[0].low(), ranges[0].high(), b.get());
    bs3_curve_compat(a.get(), b.get());
    bs_curve_data const &row = *a->get_cur(), &other = *b->get_cur();
    if (row.count() == 0 || row.count() != other.count()) return false;
    for (int i = 0; i < row.count(); ++i)
        if (!areClose(row.point(i), other.point(i), tolerance)) return false;
    return true;
}

std::unique_ptr<bs3_curve_def> stretchOf(EDGE const* edge) {
    QEBinterval const range = detail::curve_range(edge);
    return std::unique_ptr<bs3_curve_def>(
        bs3_curve_make_cur(*detail::shape_of(edge), range.low(), range.high(), QEBresabs));
}

double toleranceOf(EDGE const* edge) { return is_TEDGE(edge) ? edge->tolerance() : 100 * QEBresabs; }

bool followOneCurve(EDGE const* first, EDGE const* second) {
    curve const *const a = detail::shape_of(first), *const b = detail::shape_of(second);
    if (!a || !b || a->type() != b->type()) return false;
    double const tolerances[] = {toleranceOf(first), toleranceOf(second)};
    auto const end = [](EDGE const* edge, double t) { return edge->position_at(t); };
    if (matchOf({end(first, first->start_param()), end(first, first->end_param())},
                {end(second, second->start_param()), end(second, second->end_param())},
                tolerances[0] + tolerances[1]) == Match::none)
        return false;
    if (is_straight(a)) return onOneLine(static_cast<straight const&>(*a), static_cast<straight const&>(*b));
    if (!is_intcurve(a)) return false;
    std::unique_ptr<bs3_curve_def> const spline = stretchOf(first), other = stretchOf(second);
    return spline && other && ko_same_intcurves(spline.get(), tolerances[0], other.get(), tolerances[1]);
}

bool meet(VERTEX* a, VERTEX* b) {
    if (!a || !b || !a->geometry() || !b->geometry()) return false;
    return a == b || a->geometry()->coords().distance_to_point(b->geometry()->coords()) <=
                         get_tol(a, nullptr) + get_tol(b, nullptr);
}

// Free edges on one curve, along which the loop leads there and back.
bool runBack(EDGE const* first, EDGE const* second) {
    COEDGE const *const there = first->coedge(), *const back = second->coedge();
    return !back->partner() && is_TEDGE(first) == is_TEDGE(second) && meet(there->start(), back->end()) &&
           meet(there->end(), back->start()) && followOneCurve(first, second);
}

// Two edges that run back on each other have their middles in one place, so one is found from the other. Empty: an end has
// no place.
QEBbox middleOf(EDGE const* edge) {
    VERTEX *const start = edge->start(), *const end = edge->end();
    if (!start || !end || !start->geometry() || !end->geometry()) return {};
    QEBposition const from = start->geometry()->coords();
    QEBposition const middle = from + 0.5 * (end->geometry()->coords() - from);
    if (!std::isfinite(middle.x + middle.y + middle.z)) return {};
    return enlarge_box(QEBbox(middle), 0.5 * (get_tol(start, nullptr) + get_tol(end, nullptr)));
}

// The side's edge goes, and the side joins its twin's.
void sew(COEDGE* side, COEDGE* twin) {
    EDGE *const lost = side->edge(), *const kept = twin->edge();
    if (side->start() != twin->end()) detail::replace(side->start(), twin->end());
    if (side->end() != twin->start()) detail::replace(side->end(), twin->start());
    VERTEX* const ends[] = {twin->start(), twin->end()};
    std::vector<EDGE*> const neighbours[] = {detail::edges_at(ends[0]), detail::edges_at(ends[1])};
    detail::join_edge(side, kept, !twin->sense());
    side->set_geometry(nullptr);
    merge_attrib(kept, lost);
    lost->lose();
    for (int const i : {0, 1}) detail::settle(ends[i], neighbours[i]);
    sg_add_pcurve_to_coedge(side);
}

} // namespace

void Ko_VertexUtil::FixOverlappingEdges(LOOP* loop) {
    ENTITY_LIST const all = found(api_get_edges, loop);
    if (all.count() <= 2) return;
    // An edge with a neighbour tells of a loop that has been sewn: there the search ends.
    bool isSewn = false;
    std::vector<EDGE*> edges;
    std::vector<QEBbox> middles;
    for (ENTITY* const each : all) {
        auto* const edge = static_cast<EDGE*>(each);
        if ((isSewn = edge->coedge()->partner())) break;
        edges.push_back(edge);
        middles.push_back(middleOf(edge));
    }
    detail::box_tree const places(std::move(middles));
    for (std::size_t i = 0; i < edges.size(); ++i) {
        COEDGE* const side = edges[i]->coedge();
        if (side->partner()) continue; // by now
        QEBbox const middle = middleOf(edges[i]);
        std::size_t twin = edges.size();
        places.visit([&](QEBbox const& box) { return detail::overlap(box, middle); },
                     [&](std::size_t other) {
                         if (other > i && other < twin && runBack(edges[i], edges[other])) twin = other;
                     });
        if (twin == edges.size()) {
            if (isSewn) return;
            continue;
        }
        EDGE* const kept = edges[twin];
        sew(side, kept->coedge());
        UpdateTolerance(kept->start());
        UpdateTolerance(kept->end());
        if (is_TEDGE(kept)) update_tolerance(kept);
    }
}
