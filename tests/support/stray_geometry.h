#pragma once

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"

// Faults of one edge, as imports have them: its parts no longer lie where the others expect them.

// Off its faces and vertices. False: it has no curve.
inline bool move_curve(EDGE* edge, QEBvector const& by) {
    if (!detail::shape_of(edge)) return false;
    *edge->geometry()->change_equation() *= translate_transf(by);
    detail::touch(edge);
    return true;
}

// Its start, off all edges that meet there.
inline void move_vertex(EDGE* edge, QEBvector const& by) {
    edge->start()->set_geometry(new APOINT(edge->start()->geometry()->coords() + by));
}

// Its pcurves on spline faces, backwards. False: it has none.
inline bool turn_pcurves(EDGE* edge) {
    bool is_changed = false;
    for (COEDGE* const coedge : detail::ring(edge)) {
        surface const* const ground = detail::surface_of(coedge);
        if (!ground || !is_spline(ground) || detail::is_point(edge)) continue;
        pcurve trace = coedge->geometry()->equation();
        trace.negate();
        trace.reparam(coedge->param_range().low(), coedge->param_range().high());
        coedge->set_geometry(new PCURVE(trace));
        is_changed = true;
    }
    return is_changed;
}
