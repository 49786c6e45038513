/*
 * Cuts edges in two at a vertex, at breaks of their curves or where they pass over a pole of a
 * face's surface. The public functions all end in split_edge, which builds the new edge from the
 * whole curve, gives each coedge a partner on it, and shortens the old edge last. Until then curve
 * and traces must stay whole, because the new parts are copied from them. Tolerances are measured
 * again once the cuts are done.
 */
#include "platform/kernel/modelling/splitting.h"

#include <cmath>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "platform/kernel/bspline/sampling.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Each part of an edge gets its own stretch of the curve and of the traces, at the same parameters: thousands of parts
// with the whole would cost the square of their number. The part that keeps the EDGE has its geometry cut in place. In
// exchange for a new one the old would stay, as the dead are kept.

// Null: lines and conics cost the same, however long.
std::unique_ptr<curve> stretch_of(curve const& whole, QEBinterval const& range) {
    return std::unique_ptr<curve>(is_intcurve(&whole) ? whole.subset(range) : nullptr);
}

pcurve stretch_of(pcurve trace, QEBinterval const& range) {
    // An open trace is trimmed only when its own range takes in the wanted one. Otherwise it comes
    // back as it was.
    if (trace.cur() && (trace.param_period() > 0.0 || trace.param_range() >> range)) trace.trim(range);
    return trace;
}

// Nobody uses the edge's curve but the edge, and traces that the curve carries for it.
bool is_its_own(EDGE const* edge) {
    CURVE const* const shape = edge->geometry();
    // The edge itself is one use, and each trace that refers to the curve and has a single user
    // adds one. With two such traces the count must be exactly 3. A trace shared by several users
    // isn't counted, so the sums differ and the curve passes for shared.
    int uses = 1;
    for (COEDGE const* coedge : detail::ring(edge))
        if (PCURVE const* trace = coedge->geometry())
            uses += trace->reference() == shape && trace->use_count() == 1 ? 1 : 0;
    return shape->use_count() == uses;
}

void cut_curve(EDGE* edge, QEBinterval const& range) {
    CURVE* const whole = edge->geometry();
    // The range comes in the edge's parameters. On a reversed edge the curve runs the other way,
    // so 2 to 5 on the edge is -5 to -2 on the curve.
    std::unique_ptr<curve> const stretch = stretch_of(*whole->equation(), edge->sense() ? -range : range);
    if (stretch && is_its_own(edge)) {
        // The CURVE stays the same entity and just its equation shrinks, so traces that refer to
        // it need no change.
        static_cast<intcurve&>(*whole->change_equation()) = static_cast<intcurve const&>(*stretch);
    } else if (stretch) {
        CURVE* const own = make_curve(*stretch);
        split_attrib(whole, own);
        // Others still use the whole curve, so the edge moves to one of its own. Traces that the
        // old curve carried must move too, with the same index and offset, or they would go on
        // referring to a curve that the edge no longer has.
        for (COEDGE* coedge : detail::ring(edge))
            if (PCURVE const* trace = coedge->geometry(); trace && trace->reference() == whole)
                coedge->set_geometry(new PCURVE(own, trace->index(), 0, trace->equation().offset()));
        edge->set_geometry(own);
    }
    edge->set_param_range(range);
}

void cut_trace(COEDGE* coedge, QEBinterval const& range) {
    PCURVE* const trace = coedge->geometry();
    // A trace with an index other than 0 is carried by a curve and is dealt with there.
    if (!trace || trace->index() != 0) return;
    // A shared trace is replaced for this coedge alone; cutting it in place would shorten it for
    // its other users.
    if (trace->use_count() > 1)
        coedge->set_geometry(new PCURVE(stretch_of(trace->equation(), range)));
    else
        trace->set_def(stretch_of(trace->equation(), range));
}

// The range and the 3-D curve of a tolerant coedge that lose what lies outside `range`.
void cut(TCOEDGE* coedge, QEBinterval const& range, curve const* shape) {
    coedge->set_param_range(range);
    // Without a 3-D curve the range is all there is to cut.
    if (!shape) return;
    std::unique_ptr<curve> const part(shape->subset(range));
    coedge->set_3D_curve(make_curve(part ? *part : *shape));
}

// The new coedge beside the old one, in the loop or wire and on the new edge.
COEDGE* split_coedge(COEDGE* old, EDGE* edge, EDGE* piece, double edge_param) {
    bool const tolerant = is_TCOEDGE(old);
    bool const forward = old->sense() == 0;
    // A reversed coedge counts backwards. Over an edge from 0 to 10 it runs from -10 to 0, and a
    // cut at 4 lies at -4. The old coedge stays with the edge's first part, 0 to 4, which is -4 to
    // 0 here, hence the swap.
    double const at = forward ? edge_param : -edge_param;
    QEBinterval const range = detail::coedge_range(old);
    QEBinterval kept(range.low(), at), behind(at, range.high());
    if (!forward) std::swap(kept, behind);
    // Taken before the old coedge changes, as both parts are cut from it below.
    std::unique_ptr<curve> const shape = tolerant ? detail::curve_along(old) : nullptr;

    COEDGE* const added = tolerant ? new TCOEDGE : new COEDGE;
    detail::join_edge(added, piece, old->sense());
    if (PCURVE* own = old->geometry()) {
        // What the edge's curve carries is carried by the new edge's.
        CURVE* const carrier = own->reference() == edge->geometry() ? piece->geometry() : own->reference();
        // With a carrier, index and offset are enough. Without one, the new trace is copied from
        // the whole old one, so this must come before cut_trace shortens that.
        added->set_geometry(carrier ? new PCURVE(carrier, own->index(), 0, own->equation().offset())
                                    : new PCURVE(stretch_of(own->equation(), behind)));
        split_attrib(own, added->geometry());
        cut_trace(old, kept);
    }
    // Along the edge, the new part is met after the old. A reversed coedge meets it first, so
    // there the new one is linked in front.
    if (forward)
        detail::link_after(old, added);
    else
        detail::link_before(old, added);

    if (tolerant) {
        cut(static_cast<TCOEDGE*>(old), kept, shape.get());
        cut(static_cast<TCOEDGE*>(added), behind, shape.get());
    }
    split_attrib(old, added);
    return added;
}

// Both parts are long enough to be cut off.
bool is_inside(EDGE const* edge, double edge_param) {
    // Written as differences, so a parameter outside the range fails as well as one too close to
    // an end.
    QEBinterval const range = edge->param_range();
    return edge_param - range.low() > 2 * QEBresnor && range.high() - edge_param > 2 * QEBresnor;
}

EDGE* split_edge(EDGE* edge, VERTEX* vertex, double edge_param, ENTITY_LIST* new_coedges) {
    // Raised before anything is made or linked, so a refused cut leaves the model as it was.
    if (!detail::shape_of(edge) || !is_inside(edge, edge_param)) detail::fail();
    QEBinterval const range = edge->param_range();
    VERTEX* const end = edge->end();
    QEBinterval const before(range.low(), edge_param), behind(edge_param, range.high());
    curve const& whole = *edge->geometry()->equation();
    // As in cut_curve, a reversed edge needs the range with its sign turned. If no stretch comes
    // back, the new edge gets a copy of the whole curve and its range alone limits it.
    std::unique_ptr<curve> const stretch = stretch_of(whole, edge->sense() ? -behind : behind);
    CURVE* const shape = make_curve(stretch ? *stretch : whole);
    split_attrib(edge->geometry(), shape);
    EDGE* const piece = is_TEDGE(edge) ? new TEDGE(vertex, end, shape, edge->sense(), 9, behind)
                                       : new EDGE(vertex, end, shape, edge->sense(), 9, behind);
    if (is_TEDGE(edge)) static_cast<TEDGE*>(piece)->set_tolerance(edge->tolerance());

    // Needs the old edge still on its whole curve: split_coedge compares each trace's reference
    // with it to find the traces that must go over to the new edge's curve.
    for (COEDGE* coedge : detail::ring(edge)) {
        COEDGE* const added = split_coedge(coedge, edge, piece, edge_param);
        if (new_coedges) new_coedges->add(added);
    }
    edge->set_end(vertex);
    // Last of the cuts, since the new edge's curve and the coedges' traces have been taken from
    // the whole by now.
    cut_curve(edge, before);
    split_attrib(edge, piece);
    detail::settle(vertex, {edge, piece});
    if (end != vertex) detail::settle(end, {piece, edge});
    detail::touch(edge);
    detail::touch(piece);
    return piece;
}

// The parameter of the vertex point's foot; it may lie outside the edge.
double foot_on(EDGE const* edge, VERTEX const* vertex) {
    curve const* shape = detail::shape_of(edge);
    detail::need(shape);
    detail::need(vertex->geometry());
    double t = shape->param(vertex->geometry()->coords());
    if (edge->sense()) t = -t;
    double const period = shape->param_period();
    QEBinterval const range = edge->param_range();
    // On a periodic curve the foot moves by whole turns to the first one from the range's start
    // on. With period 10, start 12 and foot 3, one turn is added and gives 13. The small slack
    // keeps a foot just under the start from jumping a full turn.
    return period > 0.0 ? t + period * std::ceil((range.low() - t) / period - QEBresnor) : t;
}

// Where the edge breaks, in its own parameters and rising. What would part off less than a tolerance is no break.
std::vector<double> breaks_along(EDGE const* edge, int order) {
    curve const& shape = *detail::shape_of(edge);
    QEBinterval const range = detail::curve_range(edge);
    // Being close in space isn't enough: a closed curve comes back to its start after a long way.
    // So the length between must be small too.
    auto const meet = [&shape](double from, double to) {
        return shape.eval_position(from).distance_to_point(shape.eval_position(to)) <= QEBresabs &&
               shape.length(from, to) <= QEBresabs;
    };
    // The start stands in as the first break, so that one right behind it is dropped as well. It
    // is taken out again below, and the loop over the end never removes it.
    std::vector<double> breaks{range.low()};
    for (double const t : detail::breaks_of(shape, range.low(), range.high(), order))
        if (!meet(breaks.back(), t)) breaks.push_back(t);
    while (breaks.size() > 1 && meet(breaks.back(), range.high())) breaks.pop_back();
    breaks.erase(breaks.begin());
    if (!edge->sense()) return breaks;
    // Turned to the edge's parameters, breaks at 2 and 5 become -2 and -5. Read from the back they
    // rise again.
    for (double& t : breaks) t = -t;
    return {breaks.rbegin(), breaks.rend()};
}

// By halves: from one end, each cut would copy all the rest.
void split_at(EDGE* edge, std::span<double const> breaks, ENTITY_LIST& made) {
    if (breaks.empty()) return;
    std::size_t const middle = breaks.size() / 2;
    double const at = breaks[middle];
    EDGE* const behind = split_edge(edge, detail::vertex_for(edge, at), at, nullptr);
    // After the cut the old edge holds the breaks before the middle and the new one those after
    // it. Adding between the two calls lists the new edges in order along the old: breaks 1, 2, 3
    // give the parts from 1, from 2 and from 3.
    split_at(edge, breaks.first(middle), made);
    made.add(behind);
    split_at(behind, breaks.subspan(middle + 1), made);
}

std::vector<detail::singular_line> poles_of(FACE const* face) {
    surface const* surf = detail::surface_of(face);
    return surf ? detail::singular_lines(*surf) : std::vector<detail::singular_line>();
}

std::vector<EDGE*> part_at(EDGE* edge, detail::singular_line const& pole) {
    // Nothing is cut when the edge misses the pole or already ends there. So an edge shared by two
    // faces with the same pole is cut once.
    std::optional<double> const param = detail::param_at_pole(edge, pole);
    if (!param) return {};
    return {edge, split_edge(edge, detail::vertex_for(edge, *param), *param, nullptr)};
}

void split_at_poles(ENTITY* entity) {
    ENTITY_LIST faces, parts, changed;
    get_faces(entity, faces);
    for (ENTITY* face : faces)
        for (detail::singular_line const& pole : poles_of(static_cast<FACE*>(face))) {
            // Gathered anew for each pole, because a cut for the one before may have added edges
            // to the face.
            ENTITY_LIST edges;
            get_edges(face, edges);
            for (ENTITY* edge : edges)
                for (EDGE* part : part_at(static_cast<EDGE*>(edge), pole)) parts.add(part);
        }
    // One curve in the parameter plane cannot leave a pole on another side than it came. Those of the parts can.
    for (ENTITY* part : parts)
        for (COEDGE* coedge : detail::ring(static_cast<EDGE*>(part))) {
            FACE* const face = coedge->loop() ? coedge->loop()->face() : nullptr;
            if (!coedge->geometry() || poles_of(face).empty()) continue;
            coedge->set_geometry(nullptr);
            changed.add(face);
        }
    // Faces are done after the traces of all parts are gone, and each tolerance after that, since
    // it is measured against the new traces.
    for (ENTITY* face : changed) sg_add_pcurves_to_entity(face);
    for (ENTITY* part : parts) update_edge_tolerance(static_cast<EDGE*>(part));
}

} // namespace

namespace detail {

std::optional<double> param_at_pole(EDGE const* edge, singular_line const& pole) {
    if (!shape_of(edge)) return std::nullopt;
    auto const [distance, param] = nearest_on_edge(edge, pole.point);
    // The vertex counts besides the curve's end: with its own tolerance it may reach the pole
    // where the curve stops short.
    auto const ends_there = [&](double end, VERTEX const* vertex) {
        return pole.holds(edge->position_at(end)) ||
               (vertex && vertex->geometry() && pole.holds(vertex->geometry()->coords(), vertex->tolerance()));
    };
    if (distance > pole.reach || !is_inside(edge, param) || ends_there(edge->start_param(), edge->start()) ||
        ends_there(edge->end_param(), edge->end()))
        return std::nullopt;
    return param;
}

VERTEX* vertex_for(EDGE const* edge, double edge_param) {
    APOINT* const point = new APOINT(edge->position_at(edge_param));
    // The point is taken from the edge itself, so a tolerant vertex can start with no tolerance.
    return is_TEDGE(edge) ? new TVERTEX(point, 0.0) : new VERTEX(point);
}

} // namespace detail

EDGE* sg_split_edge_at_vertex(EDGE* edge, VERTEX* vertex, double edge_param, optional_ref<ENTITY_LIST> new_coedges,
                              int) {
    TOLMExceptionCheck("sg_split_edge_at_vertex");
    if (!edge || !vertex) return nullptr;
    EDGE* const behind = split_edge(edge, vertex, edge_param, new_coedges.get());
    // Each part covers less than the whole did, so the old tolerance may be wider than it needs.
    // Plain edges are left alone.
    for (EDGE* part : {edge, behind}) update_edge_tolerance(part);
    return behind;
}

EDGE* sg_split_edge_at_vertex(EDGE* edge, VERTEX* vertex, optional_ref<ENTITY_LIST> new_coedges, int) {
    TOLMExceptionCheck("sg_split_edge_at_vertex");
    return edge && vertex ? sg_split_edge_at_vertex(edge, vertex, foot_on(edge, vertex), new_coedges) : nullptr;
}

outcome api_split_edge_at_disc(EDGE* edge, ENTITY_LIST& new_edges, int order, TolmOptions const*) {
    return api_call("api_split_edge_at_disc", [&] {
        detail::need(edge);
        detail::need(detail::shape_of(edge));
        ENTITY_LIST made;
        split_at(edge, breaks_along(edge, order), made);
        // An edge without breaks keeps its tolerance unmeasured.
        if (made.count() > 0) update_edge_tolerance(edge);
        for (ENTITY* part : made) update_edge_tolerance(static_cast<EDGE*>(part));
        // Handed over at the very end, so a failure on the way leaves the caller's list as it was.
        new_edges.add(made);
    });
}

outcome api_split_edges_at_poles(ENTITY* entity, TolmOptions const*) {
    return api_call("api_split_edges_at_poles", [&] {
        detail::need(entity);
        split_at_poles(entity);
    });
}

void sg_split_edges_at_poles(ENTITY* entity) {
    TOLMExceptionCheck("sg_split_edges_at_poles");
    // Null is passed over in silence here, while the api function raises for it.
    if (entity) all_or_nothing([&] { split_at_poles(entity); });
}
