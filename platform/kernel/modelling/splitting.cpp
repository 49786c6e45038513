#include "platform/kernel/modelling/splitting.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "platform/kernel/bspline/parameter_lines.h"
#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// A reference to the edge curve's own 2-D curve becomes one to the new edge's.
PCURVE* copy_of(PCURVE* original, CURVE* old_curve, CURVE* new_curve) {
    if (original->index() == 0) return new PCURVE(original->equation());
    CURVE* const referred = original->reference() == old_curve ? new_curve : original->reference();
    return new PCURVE(referred, original->index(), 0, original->equation().offset());
}

// The range and the 3-D curve of a tolerant coedge that lose what lies outside `range`.
void cut(TCOEDGE* coedge, QEBinterval const& range, curve const* shape) {
    coedge->set_param_range(range);
    if (!shape) return;
    std::unique_ptr<curve> const part(shape->subset(range));
    coedge->set_3D_curve(make_curve(part ? *part : *shape));
}

// The new coedge beside the old one, in the loop or wire and on the new edge.
COEDGE* split_coedge(COEDGE* old, EDGE* edge, EDGE* piece, double edge_param) {
    bool const tolerant = is_TCOEDGE(old);
    bool const forward = old->sense() == 0;
    QEBinterval const range = detail::coedge_range(old);
    std::unique_ptr<curve> const shape = tolerant ? detail::curve_along(old) : nullptr;

    COEDGE* const added = tolerant ? new TCOEDGE : new COEDGE;
    detail::join_edge(added, piece, old->sense());
    if (PCURVE* own = old->geometry()) added->set_geometry(copy_of(own, edge->geometry(), piece->geometry()));
    if (forward)
        detail::link_after(old, added);
    else
        detail::link_before(old, added);

    if (tolerant) {
        double const at = forward ? edge_param : -edge_param;
        QEBinterval const before(range.low(), at), behind(at, range.high());
        cut(static_cast<TCOEDGE*>(old), forward ? before : behind, shape.get());
        cut(static_cast<TCOEDGE*>(added), forward ? behind : before, shape.get());
    }
    split_attrib(old, added);
    return added;
}

EDGE* split_edge(EDGE* edge, VERTEX* vertex, double edge_param, ENTITY_LIST* new_coedges) {
    QEBinterval const range = edge->param_range();
    bool const inside = edge_param - range.low() > QEBresnor && range.high() - edge_param > QEBresnor;
    if (!detail::shape_of(edge) || !inside) detail::fail();

    VERTEX* const end = edge->end();
    QEBinterval const before(range.low(), edge_param), behind(edge_param, range.high());
    CURVE* const shape = make_curve(*edge->geometry()->equation());
    EDGE* const piece = is_TEDGE(edge) ? new TEDGE(vertex, end, shape, edge->sense(), 9, behind)
                                       : new EDGE(vertex, end, shape, edge->sense(), 9, behind);
    if (is_TEDGE(edge)) // each is measured when its tolerance is asked for
        for (EDGE* part : {edge, piece}) static_cast<TEDGE*>(part)->set_update(1);

    for (COEDGE* coedge : detail::ring(edge)) {
        COEDGE* const added = split_coedge(coedge, edge, piece, edge_param);
        if (new_coedges) new_coedges->add(added);
    }
    edge->set_end(vertex);
    edge->set_param_range(before);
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
    return period > 0.0 ? t + period * std::ceil((range.low() - t) / period - QEBresnor) : t;
}

void split_at_poles(ENTITY* entity) {
    ENTITY_LIST faces;
    get_faces(entity, faces);
    for (ENTITY* each : faces) {
        SURFACE const* surf = static_cast<FACE*>(each)->geometry();
        if (!surf || !surf->equation()) continue;
        int count = 0;
        QEBposition poles[2];
        sg_surface_get_poles(*surf->equation(), count, poles);
        for (int i = 0; i < count; ++i) {
            ENTITY_LIST edges;
            get_edges(each, edges);
            for (ENTITY* entry : edges) {
                EDGE* const edge = static_cast<EDGE*>(entry);
                if (!detail::shape_of(edge)) continue;
                auto const [distance, param] = detail::nearest_on_edge(edge, poles[i]);
                auto const at_end = [&](VERTEX const* vertex) {
                    return vertex && vertex->geometry() &&
                           vertex->geometry()->coords().distance_to_point(poles[i]) <= QEBresabs;
                };
                if (distance > QEBresabs || at_end(edge->start()) || at_end(edge->end())) continue;
                split_edge(edge, detail::vertex_for(edge, param), param, nullptr);
            }
        }
    }
}

} // namespace

namespace detail {

VERTEX* vertex_for(EDGE const* edge, double edge_param) {
    APOINT* const point = new APOINT(edge->position_at(edge_param));
    return is_TEDGE(edge) ? new TVERTEX(point, 0.0) : new VERTEX(point);
}

} // namespace detail

EDGE* sg_split_edge_at_vertex(EDGE* edge, VERTEX* vertex, double edge_param, optional_ref<ENTITY_LIST> new_coedges,
                              int) {
    TOLMExceptionCheck("sg_split_edge_at_vertex");
    return edge && vertex ? split_edge(edge, vertex, edge_param, new_coedges.get()) : nullptr;
}

EDGE* sg_split_edge_at_vertex(EDGE* edge, VERTEX* vertex, optional_ref<ENTITY_LIST> new_coedges, int) {
    TOLMExceptionCheck("sg_split_edge_at_vertex");
    return edge && vertex ? split_edge(edge, vertex, foot_on(edge, vertex), new_coedges.get()) : nullptr;
}

outcome api_split_edge_at_disc(EDGE* edge, ENTITY_LIST& new_edges, int order, TolmOptions const*) {
    return api_call("api_split_edge_at_disc", [&] {
        detail::need(edge);
        curve const* shape = detail::shape_of(edge);
        detail::need(shape);
        int count = 0;
        double const* const found = shape->discontinuities(count, order);
        std::vector<double> breaks(found, found + count);
        if (edge->sense())
            for (double& each : breaks) each = -each;
        std::sort(breaks.begin(), breaks.end());
        QEBinterval const range = edge->param_range();

        ENTITY_LIST made;
        EDGE* last = edge;
        for (double const at : breaks) {
            if (at - range.low() <= QEBresnor || range.high() - at <= QEBresnor) continue;
            last = split_edge(last, detail::vertex_for(last, at), at, nullptr);
            made.add(last);
        }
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
    if (entity) all_or_nothing([&] { split_at_poles(entity); });
}
