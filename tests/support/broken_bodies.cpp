#include "tests/support/broken_bodies.h"

#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"

EDGE* make_short_start(EDGE* edge, double length) {
    double const start = edge->start_param();
    double const speed = detail::shape_of(edge)->eval_deriv(detail::curve_param(edge, start)).len();
    double const at = start + length / speed;
    sg_split_edge_at_vertex(edge, detail::vertex_for(edge, at), at);
    return edge;
}
