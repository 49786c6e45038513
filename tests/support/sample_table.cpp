/*
 * Holds the table of sample bodies and the one sample with tolerances. That one starts as an exact
 * block, and one edge is then exchanged for tolerant entities in a fixed order: the edge, its
 * coedges, its vertices.
 */
#include <cmath>

#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "tests/support/sample_bodies.h"

BODY* make_tolerant_block() {
    BODY* const body = make_block({0, 0, 0}, {10, 10, 10});
    EDGE* const edge = first_face(body)->loop()->start()->edge();
    straight beside = static_cast<straight const&>(*edge->geometry()->equation());
    // Each coordinate moves by about 0.000115, together 0.0002. This stays below the tolerance of
    // 0.0003, which has to bridge the gap to the untouched faces and points.
    beside.root = beside.root + QEBvector(1, 1, 1) * (0.0002 / std::sqrt(3.0));

    double const tolerance = 0.0003;
    TEDGE* const tolerant = new TEDGE(edge->start(), edge->end(), make_curve(beside), 0, 9, edge->param_range());
    tolerant->set_tolerance(tolerance);
    // From here on the new edge stands in the old one's place, so its ring yields the coedges to
    // exchange.
    detail::replace(edge, tolerant);
    for (COEDGE* coedge : detail::ring(tolerant)) {
        surface const& ground = *coedge->loop()->face()->geometry()->equation();
        TCOEDGE* const now = new TCOEDGE;
        // The surface is looked up through the old coedge before this. The new one can be asked
        // for its ends and range only when it has taken over the place.
        detail::replace(coedge, now);
        // Each face gets its own line in its parameters, drawn between the exact corner points and
        // not along the shifted curve.
        now->set_geometry(detail::straight_pcurve(ground, ground.param(now->start()->geometry()->coords()),
                                                  ground.param(now->end()->geometry()->coords()), now->param_range()));
    }
    // Both ends are read before the first is exchanged. The new vertices keep the old points and
    // only add the tolerance.
    for (VERTEX* end : {tolerant->start(), tolerant->end()})
        detail::replace(end, new TVERTEX(new APOINT(end->geometry()->coords()), tolerance));
    return body;
}

// The table is built once, but each call of `make` builds a new body, so tests may change theirs.
// Lambdas without captures turn into plain function pointers and fix the sizes. decorated_samples
// numbers its layers by this order.
std::vector<sample_body> const& sample_bodies() {
    static std::vector<sample_body> const samples{
        {"block",
         [] {
             return make_block({0, 0, 0}, {3, 4, 5});
         }},
        {"drilled block",
         [] {
             return make_drilled_block({0, 0, 0}, {10, 10, 4}, 2);
         }},
        {"touching blocks", make_touching_blocks},
        {"grid", [] { return make_grid(12); }},
        {"cylinder",
         [] {
             return make_frustum({1, 2, 3}, {0, 0, 5}, 2, 2);
         }},
        {"frustum",
         [] {
             // The axis leans and has length 5, so this sample also covers directions off the
             // coordinate axes.
             return make_frustum({0, 0, 0}, {3, 0, 4}, 2, 1);
         }},
        {"cone",
         [] {
             return make_frustum({0, 0, 0}, {0, 6, 0}, 2, 0);
         }},
        {"sphere",
         [] {
             return make_sphere({1, 1, 1}, 3);
         }},
        {"torus",
         [] {
             return make_torus({0, 0, 0}, QEBunit_vector(0, 0, 1), 5, 2);
         }},
        {"patch", make_patch},
        {"ring", make_ring},
        {"swept face", make_swept},
        {"spun face", make_spun},
        {"offset face", make_offset},
        {"branched wire",
         [] {
             return make_wire({{0, 0, 0}, {4, 0, 0}, {8, 3, 0}, {8, -3, 0}}, {{0, 1}, {1, 2}, {1, 3}});
         }},
        {"point",
         [] {
             return make_point({1, 2, 3});
         }},
        {"tolerant block", make_tolerant_block}};
    return samples;
}
