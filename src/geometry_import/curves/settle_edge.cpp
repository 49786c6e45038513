#include "geometry_import/curves/settle_edge.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <utility>

#include "foundation/options.h"
#include "geometry_import/curves/edge_ends.h"
#include "geometry_import/curves/ko_edgefit.h"
#include "geometry_import/curves/ko_fixpcurve.h"
#include "geometry_import/curves/ko_trimgeometry.h"
#include "geometry_import/curves/missing_side.h"
#include "geometry_import/curves/seam_to_pole.h"
#include "geometry_import/surface_seam.h"
#include "model/walks.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/framework/base/tolerance.h"
#include "platform/kernel/bspline/records.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/pcurve.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

QEBinterval stretchFor(COEDGE const* coedge, ToldStretches const& told) {
    auto const known = told.find(coedge);
    return known != told.end() ? known->second : QEBinterval();
}

// How far a place lies from where the faces have the edge, at a share of the way along its curve. Of several traces one
// may be wrong, and so the nearest counts. Without any, the place has to lie on all faces.
double offFaces(EDGE const* edge, ToldStretches const& told, QEBposition const& place, double share) {
    std::optional<double> offTraces;
    for (COEDGE const* const side : linked(edge->coedge(), &COEDGE::partner)) {
        if (!side->geometry()) continue;
        pcurve const trace = side->geometry()->equation();
        if (!trace.cur() || !trace.surf()) continue;
        QEBposition const there =
            placeOnTrace(trace, stretchFor(side, told), isAgainstCurve(side) ? 1.0 - share : share);
        offTraces = std::min(place.distance_to_point(there), offTraces.value_or(HUGE_VAL));
    }
    if (offTraces) return *offTraces;
    double off = 0.0;
    for (COEDGE const* const side : linked(edge->coedge(), &COEDGE::partner))
        if (surface const* const ground = detail::surface_of(side))
            off = std::max(off, place.distance_to_point(ground->eval_position(ground->param(place))));
    return off;
}

} // namespace

QEBinterval takeStretch(EDGE* edge, curve const& shape, QEBinterval const& domain, ToldStretches const& told) {
    StretchEnds ends = endsOf(edge, shape);
    ends.off = [&](QEBposition const& place, double share) { return offFaces(edge, told, place, share); };
    Stretch const meant = stretchMeant(shape, domain, ends);
    if (meant.isTurned) edge->set_sense(!edge->sense());
    if (meant.areExchanged) {
        VERTEX* const start = edge->start();
        edge->set_start(edge->end());
        edge->set_end(start);
    }
    return meant.range;
}

namespace {

// The vertex of a closed edge may lie a little beside the curve that closes there.
void moveOntoCurve(EDGE* edge, QEBinterval const& range) {
    if (edge->start() != edge->end() || !edge->start()->geometry()) return;
    APOINT* const point = edge->start()->geometry();
    QEBposition const place = placeOn(edge, range, 0.0);
    double const off = place.distance_to_point(point->coords());
    if (QEBresabs < off && off < std::min(Gk_Def::FuzzSnap, cornerShare * sizeOf(edge, range)))
        point->set_coords(place);
}

// The kernel could not tell the two arcs of a closed curve apart later. Lines and conics end with their edges, too.
void cutCurve(EDGE* edge, QEBinterval const& range) {
    curve const& present = *detail::curve_of(edge);
    bool const isWhole = present.param_range() == range || (present.periodic() && edge->start() == edge->end());
    if (isWhole) return;
    if (!is_intcurve(&present)) {
        edge->geometry()->change_equation()->limit(range);
    } else if (present.closed()) {
        std::unique_ptr<curve> cut(present.copy_curve());
        cutToRange(cut, range);
        static_cast<intcurve&>(*edge->geometry()->change_equation()) = static_cast<intcurve const&>(*cut);
    }
}

// Gives the edge the vertices that its source didn't name: where its domain ends, if its neighbours in the loops end
// there as well, else theirs. The domain, as it counts then.
QEBinterval endedAtNeighbours(EDGE* edge, QEBinterval const& domain) {
    if (edge->start() && edge->end()) return domain;
    curve const& shape = *detail::curve_of(edge);
    QEBinterval const range = stretchMeant(shape, domain, endsOf(edge, shape)).range;
    double const size = isRange(range) ? sizeOf(edge, range) : 0.0;
    if (size > 0.0 && mayLeadToPole(edge))
        if (auto const seam = endSeamAtPole(edge, range, reachOfEnds(size))) return *seam;
    if (countMet(edge, range) < 2) endAtNeighbours(edge);
    if (size > 0.0) giveVertices(edge, placeOn(edge, range, 0.0), placeOn(edge, range, 1.0), size);
    return domain;
}

} // namespace

void settleTrace(COEDGE* coedge, QEBinterval const& told) {
    PCURVE* const own = coedge->geometry();
    if (!own || !detail::curve_of(coedge->edge())) return;
    pcurve trace = own->equation();
    QEBinterval const range = coedge->param_range();
    if (!trace.cur() || !trace.surf() || !isRange(range)) return;
    auto const course = [&](double share) {
        double const t = range.interpolate(share);
        return coedge->edge()->position_at(coedge->sense() ? -t : t);
    };
    bs2_curve_def const* const before = trace.cur();
    if (!bringUnder(trace, course, range, told))
        coedge->set_geometry(nullptr);
    else if (trace.cur() == before)
        return;
    else if (own->use_count() > 1)
        coedge->set_geometry(new PCURVE(std::move(trace))); // the others' stays
    else
        own->set_def(std::move(trace));
}

void settleEdge(EDGE* edge, QEBinterval const& domain, ToldStretches const& told) {
    if (!edge || !detail::curve_of(edge) || detail::curve_of(edge)->undefined()) return;
    auto const take = [&](QEBinterval const& known) { return takeStretch(edge, *detail::curve_of(edge), known, told); };
    QEBinterval range = take(endedAtNeighbours(edge, domain));
    if (!isRange(range) || !edge->start() || !edge->end()) return;
    if (moveOntoPoles(edge, range)) range = take(range);
    moveOntoCurve(edge, range);
    cutCurve(edge, range);
    edge->set_param_range(edge->sense() ? -range : range); // last: it would not outlive a change of the others
    for (COEDGE* const side : linked(edge->coedge(), &COEDGE::partner)) settleTrace(side, stretchFor(side, told));
}

void settleEdges(std::vector<ToldEdge> const& edges, ToldStretches const& told) {
    auto const isBare = [](EDGE const* edge) {
        curve const* const shape = detail::curve_of(edge);
        return !edge->start() && !edge->end() && shape && !shape->undefined();
    };
    for (auto const& [edge, domain] : edges)
        if (isBare(edge) && isRange(domain)) edge->set_param_range(edge->sense() ? -domain : domain);
    std::vector<ToldEdge> rings, inDoubt, seams; // a ring can hardly be wrong in itself
    for (ToldEdge const& each : edges) {
        Gk_ErrMgr::checkAbort(); // a body may have any number of them
        auto const& [edge, domain] = each;
        QEBinterval const range = isBare(edge) ? stretchMeant(*detail::curve_of(edge), domain, {}).range : domain;
        if (mayLeadToPole(edge))
            seams.push_back(each);
        else if (!isBare(edge) || countMet(edge, range) == 2)
            settleEdge(edge, domain, told);
        else
            (isBetweenOthers(edge) ? inDoubt : rings).push_back(each);
    }
    for (std::vector<ToldEdge> const* const later : {&rings, &inDoubt, &seams})
        for (auto const& [edge, domain] : *later) settleEdge(edge, domain, told);
}

namespace {

// Such a trace is exact. The one on the other side may be a fit to the same course.
bool hasStraightTrace(COEDGE const* coedge) {
    pcurve const trace = coedge->geometry()->equation();
    return trace.cur() && trace.cur()->get_cur()->degree == 1 && trace.cur()->get_cur()->count() == 2;
}

} // namespace

bool runsAlongPole(surface const& ground, std::function<QEBposition(double share)> const& placeAt, double reach) {
    std::vector<detail::singular_line> const poles = detail::singular_lines(ground);
    return std::ranges::any_of(poles, [&](auto const& pole) { return pole.holds_all(placeAt, reach); });
}

namespace {

double sizeOf(pcurve const& trace) {
    auto const placeOn = [&](double share) { return placeOnTrace(trace, {}, share); };
    return placeOn(0.5).distance_to_point(placeOn(0.0)) + placeOn(0.5).distance_to_point(placeOn(1.0));
}

// Whether a side without a curve is the way along a pole, and so a point in space. How much few digits may keep its
// trace off the pole, the edges beside it show. One of them may go on along it.
bool isPointAtPole(COEDGE const* coedge) {
    pcurve const trace = coedge->geometry()->equation();
    if (!trace.cur() || !trace.surf() || coedge->next() == coedge) return false;
    double size = 0.0;
    for (COEDGE const* const beside : {coedge->previous(), coedge->next()}) {
        if (!beside || !beside->edge()) continue;
        if (beside->edge()->geometry())
            size = std::max(size, sizeOf(beside->edge(), rangeOnCurve(beside->edge())));
        else if (beside->geometry())
            size = std::max(size, sizeOf(beside->geometry()->equation()));
    }
    return runsAlongPole(
        *trace.surf(), [&](double share) { return placeOnTrace(trace, {}, share); }, reachOfEnds(size));
}

} // namespace

bool takeCurveFromTrace(COEDGE* coedge, ToldStretches const& told) {
    if (isPointAtPole(coedge)) return false;
    pcurve const trace = coedge->geometry()->equation();
    std::unique_ptr<intcurve> made;
    api_block([&] { made = curveInSpace(trace, trace.param_range()); });
    if (!made) return false;
    if (coedge->sense()) made->negate();
    coedge->edge()->set_geometry(make_curve(*made));
    coedge->edge()->set_sense(0);
    QEBinterval const stretch = stretchFor(coedge, told);
    settleEdge(coedge->edge(), coedge->sense() ? -stretch : stretch, told);
    return true;
}

namespace {

// At a pole the edge is a point, and only the trace runs on. So the edge's range is that of its first trace.
void settlePoint(COEDGE* coedge, QEBinterval const& told) {
    EDGE* const edge = coedge->edge();
    std::vector<COEDGE*> sides = detail::ring(edge);
    std::erase_if(sides, [](COEDGE const* side) { return !side->geometry(); });
    if (edge->geometry() || sides.front() != coedge) return;
    pcurve trace = coedge->geometry()->equation();
    if (!trace.cur() || !trace.surf()) return;
    QEBinterval const whole = trace.param_range();
    QEBinterval const stretch = isRange(told) && whole >> told ? told : whole;
    QEBposition const place = trace.surf()->eval_position(trace.eval_position(stretch.mid_pt()));
    giveVertices(edge, place, place, 0.0);
    edge->set_param_range(coedge->sense() ? -stretch : stretch);
    for (COEDGE* const side : sides) {
        pcurve own = side->geometry()->equation();
        if (!own.cur()) continue;
        cutTrace(own, side == coedge ? stretch : own.param_range(), side->param_range());
        side->geometry()->set_def(own);
    }
}

std::vector<COEDGE*> coedgesOf(FACE const* face) {
    std::vector<COEDGE*> all;
    for (LOOP const* const loop : detail::chain(face->loop())) {
        std::vector<COEDGE*> const round = detail::ring(loop);
        all.insert(all.end(), round.begin(), round.end());
    }
    std::erase_if(all, [](COEDGE const* coedge) { return !coedge->edge(); });
    return all;
}

// Both sides of a scar belong to one loop.
bool isOnScar(COEDGE const* coedge) {
    COEDGE const* const other = otherSide(coedge);
    return other && other->owner() == coedge->owner();
}

// An edge ran across the seam of the face's surface, which closes there without a period. The face has its own seam
// where that edge begins.
void openSurface(FACE* face, std::vector<COEDGE*> const& coedges, COEDGE const* across) {
    surface const* const ground = detail::surface_of(face);
    if (!is_spline(ground)) return;
    std::unique_ptr<spline> const opened =
        openedAt(static_cast<spline const&>(*ground), ground->param(across->start_position()));
    if (!opened) return;
    api_block([&] { // or everything stays as it was
        face->set_geometry(make_surface(*opened));
        for (COEDGE* const coedge : coedges) coedge->set_geometry(nullptr);
        sg_add_pcurves_to_entity(face);
    });
}

// A loop as a whole tells on which side of a seam each of its coedges runs.
void giveTraces(FACE* face, std::vector<COEDGE*> const& coedges) {
    surface const* const ground = detail::surface_of(face);
    if (!ground || !ground->parametric()) return;
    auto const isMissing = [](COEDGE const* coedge) { return !coedge->geometry(); };
    if (std::none_of(coedges.begin(), coedges.end(), isMissing)) return;
    if (error_trap([&] { sg_add_pcurves_to_entity(face); }).ok()) return;
    for (COEDGE* const coedge : coedges) // one that can't be made costs the face no other
        if (isMissing(coedge)) Ko_FixPCurve::addPCurve(coedge);
    auto const lost = std::find_if(coedges.begin(), coedges.end(), [&](COEDGE const* coedge) {
        return isMissing(coedge) && coedge->edge()->geometry();
    });
    if (lost != coedges.end()) openSurface(face, coedges, *lost);
}

bool areScarsBare() { return optionValue(Ko_OptionDoc::OverridePCurvesOnScarEdges); }

void forgetTracesOnScars(std::vector<COEDGE*> const& coedges) {
    for (COEDGE* const coedge : coedges)
        if (isOnScar(coedge)) coedge->set_geometry(nullptr);
}

bool areCurvesLaid() {
    return optionValue(Ko_OptionDoc::CreateIntCurve) && !optionValue(Ko_OptionDoc::CreateExactCurve);
}

} // namespace

void settleFaces(std::vector<FACE*> const& faces, ToldStretches const& told) {
    std::vector<std::vector<COEDGE*>> coedges;
    for (FACE const* const face : faces) coedges.push_back(coedgesOf(face));
    std::vector<COEDGE*> lenders, points;
    for (auto const& round : coedges)
        for (COEDGE* const coedge : round)
            if (!coedge->edge()->geometry() && coedge->geometry()) lenders.push_back(coedge);
    std::stable_partition(lenders.begin(), lenders.end(), hasStraightTrace);
    for (COEDGE* const coedge : lenders)
        if (!coedge->edge()->geometry() && !takeCurveFromTrace(coedge, told)) points.push_back(coedge);
    for (COEDGE* const coedge : points) settlePoint(coedge, stretchFor(coedge, told));

    bool const areBare = areScarsBare();
    for (std::size_t i = 0; i < faces.size(); ++i) {
        Gk_ErrMgr::checkAbort(); // a body may have any number of them
        if (areBare) forgetTracesOnScars(coedges[i]);
        std::vector<COEDGE*> missing = missingSides(coedges[i]);
        std::erase_if(missing, [&](COEDGE const* side) { return told.contains(side); }); // a point
        addSides(missing);
        giveTraces(faces[i], coedges[i]);
    }
    if (!areCurvesLaid()) return;
    for (auto const& round : coedges)
        for (COEDGE const* const coedge : round)
            if (coedge == coedge->edge()->coedge()) layOnFaces(coedge->edge());
}

void settleAlone(EDGE* edge, QEBinterval const& domain) {
    settleEdge(edge, domain);
    if (!edge || !edge->geometry()) return;
    std::vector<COEDGE*> const sides = detail::ring(edge);
    if (areScarsBare()) forgetTracesOnScars(sides);
    for (COEDGE* const side : sides)
        if (!side->geometry()) Ko_FixPCurve::addPCurve(side);
    if (areCurvesLaid()) layOnFaces(edge);
}

// The curve becomes one that knows the surfaces on both sides, as long as the edge, and each side takes its trace from
// it.
void layOnFaces(EDGE* edge) {
    curve const* const shape = detail::curve_of(edge);
    COEDGE* const first = edge->coedge();
    if (!is_intcurve(shape) || !detail::surface_of(first)) return;
    auto const& present = static_cast<intcurve const&>(*shape);
    if (present.surf1() && present.surf2()) return;
    QEBinterval const range = rangeOnCurve(edge);
    std::unique_ptr<bs3_curve_def> const spline = splineAlong(edge);
    COEDGE* const second = otherSide(first);
    std::unique_ptr<intcurve> const laid = spline ? curveOnFaces(spline.get(), range, first, second) : nullptr;
    if (!laid) return;
    edge->set_geometry(make_curve(*laid));
    edge->set_param_range(edge->sense() ? -range : range);
    for (COEDGE* const side : {first, second})
        if (side && pcurveFromEdgeCurve(side, nullptr, "settle_edge", __LINE__)) settleTrace(side);
}
