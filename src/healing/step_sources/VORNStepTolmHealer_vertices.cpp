// Vertices and coedge ends that miss their curves.

#include "foundation/replacement_events.h"
#include "healing/step_sources/VORNStepTolmHealer.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"

namespace {

bool isPlaced(VERTEX const* vertex) { return vertex && vertex->geometry(); }

// At an end of an edge with a curve, which has this parameter there.
void makeTolerantBeside(curve const& shape, double end, VERTEX* vertex) {
    if (!isPlaced(vertex) || is_TVERTEX(vertex)) return;
    QEBposition const point = vertex->geometry()->coords();
    if (shape.eval_position(end).distance_to_point(point) <= QEBresabs) return;
    if (shape.test_point_tol(point)) return; // it lies elsewhere on the curve
    TVERTEX* made = nullptr;
    api_replace_vertex_with_tvertex(vertex, made);
    VORNTolmVertexEndProcessEntityEventFire(vertex, made);
}

void widen(VERTEX* vertex, QEBposition const& end) {
    if (!is_TVERTEX(vertex)) return;
    double const gap = VORNStepTolmHealer::getDistance(end, vertex->geometry()->coords());
    if (gap - vertex->tolerance() > QEBresabs) static_cast<TVERTEX*>(vertex)->set_tolerance(gap);
}

} // namespace

void VORNStepTolmHealer::makeVertTolIfReqd(ENTITY* entity, bool repairCurveBreaks) {
    ENTITY_LIST edges;
    if (!api_get_edges(entity, edges).ok()) return;
    for (ENTITY* const each : edges) {
        auto* const edge = static_cast<EDGE*>(each);
        if (edge->dead()) continue; // a repair before this one took it along
        if (curve const* const shape = detail::curve_of(edge)) {
            double const way = edge->sense() ? -1.0 : 1.0;
            makeTolerantBeside(*shape, way * edge->end_param(), edge->end());
            makeTolerantBeside(*shape, way * edge->start_param(), edge->start());
        }
        for (COEDGE* const coedge : detail::ring(edge)) fixCoedgeStartEndTolErrors(coedge);
        if (repairCurveBreaks) fixCurveG0Errors(edge);
    }
}

// Round a loop each vertex starts a coedge, so the end has to be looked at only where the start can't be.
void VORNStepTolmHealer::fixCoedgeStartEndTolErrors(COEDGE* coedge) {
    if (!is_TCOEDGE(coedge) || !coedge->loop() || !coedge->loop()->face()) return;
    if (isPlaced(coedge->start()))
        widen(coedge->start(), coedge->start_position());
    else if (coedge->end() != coedge->start() && isPlaced(coedge->end()))
        widen(coedge->end(), coedge->end_position());
}
