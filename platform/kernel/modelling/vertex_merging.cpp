/*
 * Removes vertices where two edges continue each other, letting one edge take over the other's
 * stretch. The links around a vertex are checked first, then the geometry decides between running
 * a line or ellipse on and joining two splines. The topology changes only after the kept edge has
 * its new curve and range, because the geometric steps still read both edges and the vertex
 * between them.
 */
#include "platform/kernel/modelling/vertex_merging.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/queries.h"

namespace detail {
namespace {

// Two edges at a vertex and, for each coedge of the first, the one of the second that follows or precedes it there.
struct junction {
    VERTEX* vertex;
    EDGE *kept, *lost;
    std::vector<std::pair<COEDGE*, COEDGE*>> sides;
    bool at_end; // the vertex ends the kept edge

    VERTEX* far_vertex() const { return lost->start() == vertex ? lost->end() : lost->start(); }
};

// A closed edge is ruled out because it has the vertex at both ends, and the equation is tested
// here since later steps dereference it unchecked.
bool plain(EDGE* edge) {
    return edge->geometry() && edge->geometry()->equation() && edge->start() != edge->end() && !is_TEDGE(edge) &&
           may_be_merged(edge);
}

std::optional<junction> junction_at(VERTEX* vertex) {
    std::vector<EDGE*> edges = edges_at(vertex);
    std::sort(edges.begin(), edges.end(), [](EDGE* a, EDGE* b) { return a->number() < b->number(); });
    if (edges.size() != 2 || is_TVERTEX(vertex) || !may_be_merged(vertex) || !plain(edges[0]) || !plain(edges[1]))
        return {};
    junction found{vertex, edges[0], edges[1], {}, edges[0]->end() == vertex};
    if (VERTEX const* const far = found.far_vertex(); !far || !far->geometry()) return {};
    std::vector<COEDGE*> const coedges = ring(found.kept);
    // Equal counts, together with the pairing below, leave no coedge of the lost edge without a
    // partner on the kept one.
    if (coedges.empty() || coedges.size() != ring(found.lost).size()) return {};
    for (COEDGE* coedge : coedges) {
        // A coedge may run against its edge, so its own end, not at_end, tells on which side the
        // other edge follows.
        COEDGE* const other = coedge->end() == vertex ? coedge->next() : coedge->previous();
        if (!coedge->loop() || !other || other->edge() != found.lost || other->loop() != coedge->loop()) return {};
        found.sides.emplace_back(coedge, other);
    }
    return found;
}

QEBvector tangent(EDGE const* edge, bool at_end) { // the way the edge runs there, of unit length
    double const t = curve_param(edge, at_end ? edge->end_param() : edge->start_param());
    QEBvector const along = normalise(edge->geometry()->equation()->eval_deriv(t));
    return edge->sense() ? -along : along;
}

// How far the way ahead changes at the vertex: 0 when one edge runs on as the other, 2 when it turns back.
double turn(junction const& here) {
    QEBvector const kept = tangent(here.kept, here.at_end);
    bool const lost_ends = here.lost->end() == here.vertex;
    QEBvector const lost = tangent(here.lost, lost_ends);
    // Edges that both end, or both start, at the vertex run towards each other, so one tangent is
    // flipped first: with kept (1,0,0) and lost (-1,0,0), both ending here, the difference is 0.
    return (kept - (lost_ends == here.at_end ? -lost : lost)).len();
}

// Both on one line or one ellipse: then a few points of the one that goes tell.
bool on_one_curve(junction const& here) {
    curve const& kept = *here.kept->geometry()->equation();
    curve const& lost = *here.lost->geometry()->equation();
    // Points of an edge that folds back over the kept one would also lie on the curve; the turn, 2
    // in that case, keeps it out.
    if (kept.type() != lost.type() || !(is_straight(&kept) || is_ellipse(&kept)) || turn(here) > 1.0) return false;
    std::unique_ptr<curve> const whole(kept.copy_curve());
    whole->unlimit();
    QEBinterval const range = here.lost->param_range();
    for (double fraction : {0.0, 0.25, 0.5, 0.75, 1.0}) {
        QEBposition const point = here.lost->position_at(range.interpolate(fraction));
        if (whole->eval_position(whole->param(point)).distance_to_point(point) > QEBresabs) return false;
    }
    return true;
}

// The kept edge's curve runs on over the other one's stretch.
void extend(junction const& here) {
    std::unique_ptr<curve> const whole(here.kept->geometry()->equation()->copy_curve());
    whole->unlimit();
    QEBinterval const range = here.kept->param_range();
    double const period = whole->param_period();
    // Parameters of a reversed edge are the negated ones of its curve, so the far point's
    // parameter changes sign to be comparable with range.
    double far = whole->param(here.far_vertex()->geometry()->coords()) * (here.kept->sense() ? -1.0 : 1.0);
    // On a periodic curve the far parameter is moved by whole periods until it lies beyond the
    // joined end, at most one period away. With at_end, a high end of 5, a period of 6.28 and far
    // at 0.5, it becomes 6.78.
    if (period > 0.0) {
        while (here.at_end && far <= range.high()) far += period;
        while (here.at_end && far > range.high() + period) far -= period;
        while (!here.at_end && far >= range.low()) far -= period;
        while (!here.at_end && far < range.low() - period) far += period;
    }
    here.kept->set_geometry(make_curve(*whole));
    here.kept->set_param_range(here.at_end ? QEBinterval(range.low(), far) : QEBinterval(far, range.high()));
}

// The stretch of an edge as a B-spline that runs with it, or against it.
bs3_curve_def* stretch(EDGE const* edge, bool backwards) {
    // The copy is reversed when exactly one of the edge's sense and backwards asks for it. Turning
    // an edge round negates its parameters, so a range of 2 to 5 becomes -5 to -2.
    std::unique_ptr<curve> const along(
        edge->geometry()->equation()->copy_curve(NULL_REF, (edge->sense() != 0) != backwards));
    QEBinterval const range = backwards ? -edge->param_range() : edge->param_range();
    bs3_curve_def* const made = bs3_curve_make_cur(*along, range.low(), range.high(), QEBresabs);
    if (!made) fail();
    return made;
}

void join_splines(junction const& here) {
    bool const lost_backwards = (here.lost->start() == here.vertex) != here.at_end;
    bs3_curve_def* const kept = stretch(here.kept, false);
    bs3_curve_def* const lost = stretch(here.lost, lost_backwards);
    bs3_curve_def* const joined = here.at_end ? bs3_curve_join(kept, lost) : bs3_curve_join(lost, kept);
    if (!joined) fail();
    intcurve const equation(joined, 0.0);
    // The stretches already run in the kept edge's direction, so a reversed sense left standing
    // would turn the curve round again.
    here.kept->set_sense(0);
    here.kept->set_geometry(make_curve(equation));
    here.kept->set_param_range(equation.param_range());
}

void merge(junction const& here) {
    VERTEX* const far = here.far_vertex();
    std::vector<EDGE*> const neighbours = edges_at(far);
    QEBinterval const joined = here.kept->param_range();
    if (here.at_end)
        here.kept->set_end(far);
    else
        here.kept->set_start(far);
    here.kept->set_param_range(joined); // of the new curve; the new vertex would have it forgotten
    for (auto const& [kept, lost] : here.sides) {
        // Noted before the old pcurve is dropped, so that a new one is made only where there was
        // one.
        bool const had_pcurve = kept->geometry();
        lost->lose();
        kept->set_geometry(nullptr);
        if (had_pcurve) sg_add_pcurve_to_coedge(kept);
    }
    merge_attrib(here.kept, here.lost);
    here.lost->lose();
    here.vertex->lose();
    std::vector<EDGE*> candidates{here.kept};
    candidates.insert(candidates.end(), neighbours.begin(), neighbours.end());
    settle(far, candidates);
    touch(here.kept);
}

} // namespace

bool may_be_merged(ENTITY const* entity) { return !find_attrib(entity, ATTRIB_ST_TYPE, NO_MERGE_ATTRIB_TYPE); }

void merge_at_redundant_vertices(ENTITY* below, bool splines) {
    ENTITY_LIST vertices;
    get_vertices(below, vertices);
    // Each junction is looked up afresh, so a chain collapses step by step: of edges 1, 2 and 3 in
    // line, 1 can absorb 2 and then meet 3 at the next vertex.
    for (ENTITY* entity : vertices) {
        auto const here = junction_at(static_cast<VERTEX*>(entity));
        if (!here) continue;
        if (on_one_curve(*here))
            extend(*here);
        else if (splines && is_intcurve(here->kept->geometry()->equation()) &&
                 is_intcurve(here->lost->geometry()->equation()) && turn(*here) <= QEBresfit)
            join_splines(*here);
        else
            continue;
        merge(*here);
    }
}

} // namespace detail
