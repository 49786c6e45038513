// Coedges split at given parameters, tiny gaps closed, and the faults of a face for a display.

#include "cleanup/tolerances/edge_repairs.h"

#include <memory>
#include <string>

#include "cleanup/spline_repairs.h"
#include "cleanup/tolerances/VORNTolmEntityTolerizer.h"
#include "foundation/units.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/modelling/checking.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"

// Splits coedges, shows the faults of a face and mends the spline curves of edges. These are three
// separate jobs. The splitting steps from part to part along the loop, the display gathers the
// edges and coedges of the face and draws the faults of each, and fixCurves closes a tiny gap
// before it looks for a curve that crosses itself.
COEDGE* split_coedge_at_params1(COEDGE* coedge, int count, double* params, ENTITY_LIST& newCoedges) {
    if (count == 0 || !coedge || !coedge->edge() || !detail::curve_of(coedge->edge())) return coedge;
    COEDGE* const before = coedge->previous();
    // A reversed edge runs against its curve, so its parameters have the opposite sign: 2.5 on the
    // curve is -2.5 on the edge.
    double const sign = coedge->edge()->sense() ? -1.0 : 1.0;
    for (int i = 0; i < count; ++i) {
        COEDGE* const behind = coedge->next();
        EDGE* const edge = coedge->edge();
        double const place = sign * params[i];
        sg_split_edge_at_vertex(edge, detail::vertex_for(edge, place), place, newCoedges);
        // If the next coedge is still the one from before the split, the new part was put in
        // front, otherwise behind. The loop goes on with the new part, so the parameters must come
        // in an order in which each one lies on the part just added.
        coedge = coedge->next() == behind ? coedge->previous() : coedge->next(); // where the other part went
    }
    // Without a predecessor the chain is open, and the loop below walks back to its first coedge.
    // It also stops at a coedge that is its own predecessor.
    if (before) return before->next();
    while (coedge->previous() && coedge->previous() != coedge) coedge = coedge->previous();
    return coedge;
}

void show_face_error_internal(FACE* face, RenderingObject* display) {
    if (!face) return;
    int constexpr pcurveColour = 29, curveColour = 30, textColour = 33;
    show_surface_errors(face, display);
    ENTITY_LIST edges, coedges;
    api_get_edges(face, edges);
    api_get_coedges(face, coedges);
    for (ENTITY* const entity : edges) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (entity == edges[0])
            show_text(("No. Edge in Face: " + std::to_string(edges.count())).c_str(), edge->start_position(),
                      textColour, display);
        // An edge without a curve has nothing to compare here, but can still be labelled as
        // tolerant below.
        if (edge->geometry()) show_curve_errors(edge, display, 0, curveColour);
        if (is_TEDGE(edge)) show_text("TEDGE", edge->middle_position(), textColour, display);
    }
    for (ENTITY* const coedge : coedges) show_pcurve_errors(static_cast<COEDGE*>(coedge), display, pcurveColour);
}

namespace {

// A single vertex closes the edge, but its spline stops a hair's breadth short of its own start.
void closeGap(EDGE* edge) {
    intcurve const* const shape = ko_spline_of(edge);
    if (!shape || shape->closed() || !edge->start() || edge->start() != edge->end()) return;
    double const gap_heuristic = 0.00013 * ko_millimetre();
    // The unique_ptr owns this copy until set_cur takes it over. If the gap turns out too wide,
    // the return drops it and the edge keeps its curve.
    auto closed = std::make_unique<bs3_curve_def>(*shape->cur()->get_cur());
    bs_curve_data const& row = *closed->get_cur();
    int const last = row.count() - 1;
    // Compares the first and last control points: with 8 of them, 0 and 7. A gap of exactly the
    // limit is already left open.
    if (row.point(0).distance_to_point(row.point(last)) >= gap_heuristic) return;
    // Only the position is taken from the first point; the last one keeps its own weight. It moves
    // before the curve is marked as closed, so that the ends really meet by then.
    bs3_curve_set_ctrlpt(closed.get(), last, row.point(0), row.weight(last));
    bs3_curve_set_closed(closed.get());
    // The fit tolerance of the old curve is kept for the new one.
    static_cast<intcurve*>(edge->geometry()->change_equation())->set_cur(closed.release(), shape->fitol());
}

} // namespace

void fixCurves(EDGE* edge) {
    if (!edge) return;
    closeGap(edge);
    // Asked for again, because closeGap may have given the edge another curve.
    intcurve const* const shape = ko_spline_of(edge);
    if (shape && VORNTolmEntityTolerizer::check_curve_self_intersection(*shape)) subsetCurve(edge);
}
