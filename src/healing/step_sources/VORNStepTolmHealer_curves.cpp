// Edges whose curves have gaps, corners or surplus knots, and their parameter curves.

#include <algorithm>
#include <cmath>
#include <memory>
#include <span>
#include <vector>

#include "cleanup/edge_collapse.h"
#include "cleanup/spline_repairs.h"
#include "cleanup/tolerances/edge_repairs.h"
#include "cleanup/tolerances/ko_pcurvesamples.h"
#include "foundation/units.h"
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "model/ko_edgetag.h"
#include "model/walks.h"
#include "platform/kernel/bspline/checks.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

std::vector<COEDGE*> coedgesOf(std::span<EDGE* const> edges) {
    std::vector<COEDGE*> coedges;
    for (EDGE const* const edge : edges)
        for (COEDGE* const coedge : detail::ring(edge)) coedges.push_back(coedge);
    return coedges;
}

// Of whole loops at once, or both sides of a seam could land on one of them. The curves become plain: their surfaces
// would lead the new pcurves as they led the old ones.
void renewPCurves(std::vector<COEDGE*> const& coedges) {
    ENTITY_LIST onFaces;
    for (COEDGE* const coedge : coedges) {
        // Coedges without a surface get no pcurve, but the curve of their edge becomes plain all
        // the same.
        ko_make_curve_plain(coedge->edge(), QEBresabs);
        if (detail::surface_of(coedge)) onFaces.add(coedge);
    }
    ko_renew_pcurves(onFaces);
}

} // namespace

// Points

bool VORNStepTolmHealer::arePositionsEqual(QEBposition const& p, QEBposition const& q) {
    // A box, not a ball: points that differ by 0.9 QEBresabs along each axis are equal here,
    // though they lie about 1.56 QEBresabs apart.
    return std::abs(p.x - q.x) <= QEBresabs && std::abs(p.y - q.y) <= QEBresabs && std::abs(p.z - q.z) <= QEBresabs;
}

double VORNStepTolmHealer::getDistance(QEBposition const& p, QEBposition const& q) {
    double const distance = p.distance_to_point(q);
    // Not a number becomes 0, so isCloseInTolerance takes such a point for reached.
    return std::isnan(distance) ? 0.0 : distance;
}

bool VORNStepTolmHealer::isCloseInTolerance(QEBposition const& p, VERTEX* first, VERTEX* second) {
    if (!first || !second) return false;
    auto const reaches = [&](VERTEX const* vertex) {
        return getDistance(p, vertex->geometry()->coords()) < std::max(QEBresabs, vertex->tolerance());
    };
    return reaches(first) || reaches(second);
}

// Where a curve breaks

bool VORNStepTolmHealer::getG0Discont(EDGE* edge, VORNDynamicArray<double>& params) {
    intcurve const* const shape = ko_spline_of(edge);
    if (!shape) return false;
    bs_curve_data const& row = *shape->cur()->get_cur();
    // Evaluates the knot once from the span before it and once from the span behind it; the curve
    // is torn if the two points lie more than QEBresabs apart.
    auto const isTornAt = [&](double knot) {
        QEBposition before, behind;
        bs3_curve_evaluate(knot, shape->cur(), before, nullptr, 0, -1);
        bs3_curve_evaluate(knot, shape->cur(), behind, nullptr, 0, 1);
        return before.distance_to_point(behind) > QEBresabs;
    };
    for (bs_knot_run const& run : row.runs) {
        bool const isInside = run.knot - row.low() >= QEBresnor && row.high() - run.knot >= QEBresnor;
        // A position can jump only where a knot occurs more often than the degree: 4 times in a
        // cubic, while 3 times still holds together. The high end never counts as inside, so the
        // joint of a periodic curve is listed once, at its low end.
        bool const canBeTorn = run.knot == row.low() ? shape->periodic() // there the turns meet
                                                     : isInside && run.multiplicity > row.degree;
        // A reversed curve counts its parameters the other way: knot 2.5 is entered as -2.5.
        if (canBeTorn && isTornAt(run.knot)) params.add(shape->reversed() ? -run.knot : run.knot);
    }
    return params.count() > 0;
}

namespace {

// Where an edge is split at its corners. It keeps them all when it runs against its curve, or closes on one without a
// period.
QEBinterval stretchOfCorners(EDGE const* edge, intcurve const& shape) {
    if (!edge->start() || !edge->end()) return shape.param_range();
    bool const isClosed = VORNStepTolmHealer::arePositionsEqual(edge->start_position(), edge->end_position());
    // For a closed edge the period decides, whatever its sense; for an open one the sense does.
    if (isClosed ? !shape.periodic() : edge->sense() != 0) return {};
    return detail::curve_range(edge);
}

// The copy of a curve's parameter that an edge runs over, when it does.
double inTurnOf(QEBinterval const& range, double t, double period) {
    // Takes the first copy at or above the low end. With a range of 5 to 11 and a period of 6,
    // both 1 and 13 become 7.
    return period > 0.0 && range.is_finite() ? t + period * std::ceil((range.low() - t) / period) : t;
}

bool liesInside(QEBinterval const& range, double t) { return range >> t && t != range.low() && t != range.high(); }

} // namespace

void VORNStepTolmHealer::getG1Discont(EDGE* edge, VORNDynamicArray<double>& params, bool& extraKnots) {
    extraKnots = false;
    intcurve const* const shape = ko_spline_of(edge);
    if (!shape) return;
    int count = 0;
    shape->update_discontinuities();
    double const* const found = shape->discontinuities(count, 1);
    std::span<double const> const corners(found, static_cast<std::size_t>(count));
    // A curve without corners leaves here with extraKnots false, whatever its knots are.
    if (corners.empty()) return;
    // Needs the corners in rising order. With corners 1, 2, 3 and t = 2.0000004, the first one
    // above 1.9999994 is 2, and it lies below 2.0000014: a corner.
    auto const isCorner = [&](double t) {
        double constexpr slack = 1e-6;
        auto const next = std::ranges::upper_bound(corners, t - slack);
        return next != corners.end() && *next < t + slack;
    };

    QEBinterval const stretch = stretchOfCorners(edge, *shape);
    std::vector<double> const known(params.begin(), params.end());
    bs_curve_data const& row = *shape->cur()->get_cur();
    for (bs_knot_run const& run : row.runs) {
        if (run.knot == row.low() || run.knot == row.high()) continue;
        // In a cubic, a triple knot that is also a listed corner can be entered, a quadruple one
        // only raises the flag, and a single or double one is passed over.
        if (run.multiplicity > row.degree) extraKnots = true;
        double const t = shape->reversed() ? -run.knot : run.knot;
        if (run.multiplicity != row.degree || !isCorner(t)) continue;
        double const place = inTurnOf(stretch, t, shape->param_period());
        if (liesInside(stretch, place) && std::ranges::find(known, place) == known.end()) params.add(place);
    }
}

namespace {

// False: the spline needs all of its knots.
bool dropSurplusKnots(EDGE* edge) {
    // Works on a copy, which is freed if nothing changed and otherwise handed over by release().
    std::unique_ptr<bs3_curve_def> tidy(bs3_curve_copy(ko_spline_of(edge)->cur()));
    check_fix fix;
    bs3_curve_fix_extra_knots(tidy.get(), fix, fix);
    if (!fix.changed) return false;
    ko_set_plain_curve(edge, tidy.release(), QEBresabs);
    renewPCurves(detail::ring(edge));
    return true;
}

} // namespace

bool VORNStepTolmHealer::getG0G1DiscCont(EDGE* edge, VORNDynamicArray<double>& params) {
    if (!edge) return false;
    bool extraKnots = false;
    getG1Discont(edge, params, extraKnots);
    if (extraKnots && dropSurplusKnots(edge)) {
        // The edge has another curve now, so places found on the old one are void. This also
        // clears what the caller had in the list.
        params.clear();
        getG1Discont(edge, params, extraKnots);
    }
    return params.count() > 0 || getG0Discont(edge, params);
}

// Their repair

bool VORNStepTolmHealer::isEdgeNonMani(EDGE* edge) { return detail::ring(edge).size() > 2; }

void VORNStepTolmHealer::setEdgeParams(EDGE* edge) {
    if (edge) edge->set_param_range(NULL_REF);
}

namespace {

// The breaks inside the edge, in its own parameters and rising. They are farther apart than points must be.
std::vector<double> placesToSplit(EDGE* edge, VORNDynamicArray<double> const& breaks) {
    curve const& shape = *detail::curve_of(edge);
    QEBinterval const range = detail::curve_range(edge);
    std::vector<double> inside;
    for (double const t : breaks)
        if (double const place = inTurnOf(range, t, shape.param_period()); liesInside(range, place))
            inside.push_back(place);
    std::ranges::sort(inside);

    std::vector<double> places;
    double last = range.low();
    for (double const t : inside) {
        bool const isAtEnd = VORNStepTolmHealer::isCloseInTolerance(shape.eval_position(t), edge->start(), edge->end());
        // Length is measured from the last place kept. A break that is listed twice, as gaps are
        // when there were no corners, is cut once: the second lies at distance 0.
        if (isAtEnd || shape.length(last, t) <= QEBresabs) continue;
        // An edge that runs against its curve has negated parameters: places 2 and 5 become -2 and
        // -5, and the reversal below makes them rise again.
        places.push_back(edge->sense() ? -t : t);
        last = t;
    }
    if (edge->sense()) std::ranges::reverse(places);
    return places;
}

// By halves: from one end, each cut would copy all the rest of the curve. Where the kernel refuses, the piece goes on
// to the next place.
void split(EDGE* edge, std::span<double const> places, std::vector<EDGE*>& pieces) {
    if (places.empty()) return pieces.push_back(edge);
    // With 5 places the cut is at index 2, which leaves two on each side.
    std::size_t const middle = places.size() / 2;
    EDGE* behind = nullptr;
    outcome const result = error_trap([&] {
        all_or_nothing(
            [&] { behind = sg_split_edge_at_vertex(edge, detail::vertex_for(edge, places[middle]), places[middle]); });
    });
    split(edge, places.first(middle), pieces);
    if (!result.ok()) {
        // The last piece of the front half still runs on past the refused place, so it is taken
        // back and split further. The front half has to be done by now; it has added at least one
        // piece.
        behind = pieces.back();
        pieces.pop_back();
    }
    split(behind, places.subspan(middle + 1), pieces);
}

// A tolerance can hide a piece. It goes, unless there are so many that the edge would lose its shape.
void removeHiddenPieces(std::vector<EDGE*> const& pieces) {
    double const least = 1e-4 * ko_millimetre();
    ENTITY_LIST hidden;
    for (EDGE* const piece : pieces)
        if (is_TEDGE(piece) && piece->length() < least) hidden.add(piece);
    Ko_EdgeProcessor::removeEdges(
        listOf<Ko_EdgeTag>(hidden), [&](Ko_EdgeTag* edge) { return hidden.lookup(edge->getDef()) >= 0; },
        [&](VERTEX const* vertex) { return std::max(vertex->tolerance(), least); }, true);
}

} // namespace

void VORNStepTolmHealer::fixCurveG0Errors(EDGE* edge) {
    if (!edge || !edge->coedge() || !ko_spline_of(edge) || isEdgeNonMani(edge)) return;
    VORNDynamicArray<double> breaks, gaps;
    if (!getG0G1DiscCont(edge, breaks)) return;
    bool const isTorn = getG0Discont(edge, gaps);
    for (double const gap : gaps) breaks.add(gap); // corners come without them

    std::vector<EDGE*> pieces;
    split(edge, placesToSplit(edge, breaks), pieces);
    // One piece means that no cut was made. Surplus knots can be gone all the same, as
    // getG0G1DiscCont drops them.
    if (pieces.size() == 1) return;

    // The address lets setTolerance put another edge into the slot, so the coedges are gathered
    // only after this.
    for (EDGE*& piece : pieces) Ko_EdgeTag::of(piece)->setTolerance(&piece, true);
    std::vector<COEDGE*> coedges = coedgesOf(pieces);
    // After a tear all pcurves are renewed. With corners alone, an edge that is not tolerant and
    // whose pcurve shows no error keeps the one it has.
    std::erase_if(coedges, [&](COEDGE* coedge) {
        return !isTorn && !is_TEDGE(coedge->edge()) &&
               !(coedge->loop() && hasPCurveErrors(coedge, coedge->loop()->face()));
    });
    renewPCurves(coedges);
    // Joints only: three pieces have two, and the last piece ends where the whole edge did.
    for (EDGE const* const piece : std::span(pieces).first(pieces.size() - 1)) {
        TVERTEX* made = nullptr;
        api_replace_vertex_with_tvertex(piece->end(), made);
    }
    // Comes last, because it picks tolerant pieces, which the steps above settle, and can remove
    // edges that the list still names.
    removeHiddenPieces(pieces);
}

bool VORNStepTolmHealer::changeGeomIfReqdForDeg1(EDGE* edge) {
    intcurve const* const shape = ko_spline_of(edge);
    if (!shape) return false;
    bs_curve_data const& old = *shape->cur()->get_cur();
    // Two spans of degree 1 have three points. The middle one is dropped and the parameter range
    // kept: a curve over 0 to 2 gets the knots 0, 0, 2, 2.
    if (old.degree != 1 || old.count() != 3) return false;
    QEBposition const points[] = {old.point(0), old.point(2)};
    double const weights[] = {old.weight(0), old.weight(2)};
    double const knots[] = {old.low(), old.low(), old.high(), old.high()};
    bs3_curve_def* const straightened =
        bs3_curve_from_ctrlpts(1, old.rational, 0, 0, 2, points, weights, QEBresabs, 4, knots, bs3_curve_knottol());
    if (!straightened) return false;
    // The edge's old curve is replaced here, so neither shape nor old may be read below.
    ko_set_plain_curve(edge, straightened, shape->fitol()); // of its own: others may share the old one
    setEdgeParams(edge);
    renewPCurves(detail::ring(edge));
    if (is_TEDGE(edge))
        update_edge_tolerance(edge);
    else
        Ko_EdgeTag::of(edge)->setTolerance(nullptr, true);
    return true;
}

// Pcurves

bool VORNStepTolmHealer::hasPCurveErrors(COEDGE* coedge, FACE* face) {
    if (!coedge || !coedge->geometry() || !detail::curve_of(coedge->edge()) || !detail::surface_of(face)) return false;
    bool isFound = false;
    // A comparison that throws counts as no error found.
    error_trap([&] { isFound = ko_pcurve_leaves_edge(coedge, face, false); });
    return isFound;
}

void VORNStepTolmHealer::regenPCurve(COEDGE* coedge) {
    if (!coedge || !coedge->edge()) return;
    // Other coedges of the edge keep their pcurves, while the curve that they share becomes plain.
    ko_make_curve_plain(coedge->edge(), QEBresabs);
    ko_renew_pcurve(coedge);
}
