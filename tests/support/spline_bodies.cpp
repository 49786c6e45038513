/*
 * Turns a test body into one of splines, then spoils its curves or surfaces in place. Two
 * collectors walk the body and hand out pointers to the spline data inside it, which the fault
 * functions overwrite. Shapes that are not splines are passed over, so a body is converted before
 * faults are put in.
 */
#include "tests/support/spline_bodies.h"

#include <vector>

#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/conversion.h"
#include "platform/kernel/modelling/queries.h"

namespace {

// Of the edges of faces, opened for change.
std::vector<bs3_curve_def*> curvesOf(
    BODY* body, bool (*isWanted)(EDGE*) = [](EDGE*) { return true; }) {
    std::vector<bs3_curve_def*> found;
    ENTITY_LIST edges;
    api_get_edges(body, edges);
    for (ENTITY* const entity : edges) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (is_INTCURVE(edge->geometry()) && edge->coedge()->loop() && isWanted(edge))
            found.push_back(static_cast<intcurve*>(edge->geometry()->change_equation())->cur());
    }
    return found;
}

std::vector<bs_surface_data*> netsOf(BODY* body) {
    std::vector<bs_surface_data*> found;
    ENTITY_LIST faces;
    api_get_faces(body, faces);
    for (ENTITY* const entity : faces) {
        SURFACE* const shape = static_cast<FACE*>(entity)->geometry();
        if (is_SPLINE(shape)) found.push_back(static_cast<spline*>(shape->change_equation())->sur()->get_sur());
    }
    return found;
}

// By a surplus knot.
void doublePole(detail::spline_row& row) {
    // The knot goes in at 40 % of the range, for 0 to 10 at 4, so away from both ends.
    detail::insert_knot(row, 0.6 * row.low() + 0.4 * row.high(), row.degree + 1);
}

} // namespace

BODY* ofSplines(BODY* body) {
    convert_to_spline(body);
    return body;
}

void markCurves(BODY* body, int form) {
    for (bs3_curve_def* const shape : curvesOf(body)) shape->get_cur()->form = form;
}

void markSurfaces(BODY* body, int form) {
    for (bs_surface_data* const net : netsOf(body)) net->form_u = net->form_v = form;
}

void openCurves(BODY* body, double gap) {
    // An edge is closed here when it starts and ends at one vertex. Just the last control point
    // moves, by gap against the end tangent, and it keeps its weight.
    for (bs3_curve_def* const shape : curvesOf(body, [](EDGE* edge) { return edge->start() == edge->end(); })) {
        bs_curve_data const& row = *shape->get_cur();
        int const last = row.count() - 1;
        bs3_curve_set_ctrlpt(shape, last, row.point(last) - gap * bs3_curve_end_tangent(shape), row.weight(last));
        bs3_curve_set_open(shape);
    }
}

void doubleCurvePoles(BODY* body) {
    for (bs3_curve_def* const shape : curvesOf(body)) {
        doublePole(*shape->get_cur());
        shape->get_cur()->changed();
    }
}

void doubleSurfacePoles(BODY* body) {
    for (bs_surface_data* const net : netsOf(body)) {
        detail::spline_row row = net->row_u();
        doublePole(row);
        // The row was changed apart from the net, so it has to be put back; v stays as it was.
        net->set_row_u(row);
        net->changed();
    }
}
