/*
 * Spoils sound bodies in known ways: edges too short, vertices set aside, slivers, loops and seams
 * that do not fit. The functions change the body in place and return an entity that is new or
 * changed. Where one gives an edge another end vertex, it reads the range before and sets it again
 * after, as the curve stays. The last two only look for a suitable edge or face, and give null
 * where there is none.
 */
#include "tests/support/broken_bodies.h"

#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/splitting.h"
#include "platform/kernel/modelling/tracks.h"
#include "tests/support/body_variants.h"
#include "tests/support/sample_bodies.h"
#include "tests/support/shaping.h"
#include "tests/support/structure.h"

EDGE* make_short_start(EDGE* edge, double length) {
    double const start = edge->start_param();
    double const speed = detail::shape_of(edge)->eval_deriv(detail::curve_param(edge, start)).len();
    // The speed turns a length into a step of the parameter: at speed 2 a length of 0.01 is a step
    // of 0.005. This holds for short lengths, over which the speed hardly changes.
    double const at = start + length / speed;
    sg_split_edge_at_vertex(edge, detail::vertex_for(edge, at), at);
    return edge;
}

EDGE* make_cut(EDGE* edge) {
    double const at = edge->param_range().mid_pt();
    return sg_split_edge_at_vertex(edge, detail::vertex_for(edge, at), at);
}

VERTEX* make_doubled_start(EDGE* edge, QEBvector const& aside) {
    VERTEX* const left = edge->start();
    VERTEX* const made = vertex_at(left->geometry()->coords() + aside);
    std::vector<EDGE*> const neighbours = detail::edges_at(left);
    QEBinterval const range = edge->param_range();
    edge->set_start(made);
    edge->set_param_range(range);
    detail::settle(made, {edge});
    detail::settle(left, neighbours);
    return made;
}

EDGE* make_closed_line(EDGE* edge, double length) {
    make_short_start(edge, length);
    QEBinterval const range = edge->param_range();
    detail::replace(edge->end(), edge->start());
    edge->set_param_range(range);
    return edge;
}

EDGE* make_scribe(COEDGE* corner, QEBposition const& to) {
    EDGE* const made = line_between(corner->start(), vertex_at(to));
    for (COEDGE* const side : {new COEDGE, new COEDGE}) {
        // The first side finds the edge without a coedge and gets sense 0, the second gets 1. Each
        // goes in right before the corner, so the loop runs out to the point, back and on.
        detail::join_edge(side, made, made->coedge() ? 1 : 0);
        detail::link_before(corner, side);
    }
    detail::settle(made->end(), {made});
    detail::settle(made->start());
    return made;
}

FACE* make_sliver(FACE* face, double width) {
    QEBpar_box box;
    sg_get_face_par_box(face, box);
    QEBvector along[2];
    QEBposition at;
    surface const* const ground = detail::surface_of(face);
    ground->eval({box.u_range().low(), box.v_range().mid_pt()}, at, along);
    sg_split_face_at_parameter(face, 1, box.u_range().low() + width / along[0].len());
    FACE* const made = face->next();
    sg_get_face_par_box(face, box);
    // Either half may have stayed in face. The sliver is the one whose middle lies near the point
    // on the low border: for a width of 0.01 that is about 0.005 away.
    return ground->eval_position(box.mid()).distance_to_point(at) < width ? face : made;
}

EDGE* make_apex_edge(FACE* mantle) {
    COEDGE* const up = mantle->loop()->start()->next();
    QEBposition const apex = up->end_position(), beside = apex + QEBvector(0, 0, -1e-7);
    QEBposition const ends[] = {apex, beside};
    double const knots[] = {0, 0, 1, 1};
    bs3_curve_def* const line = bs3_curve_from_ctrlpts(1, 0, 0, 0, 2, ends, nullptr, QEBresabs, 4, knots, QEBresnor);
    intcurve const shape(new int_int_cur(line, 0.0, *mantle->geometry()->equation(), plane(apex, {1, 0, 0})));
    EDGE* const edge = new EDGE(up->end(), up->end(), make_curve(shape), 0, 9, QEBinterval(0.0, 1.0));
    COEDGE* const between = new COEDGE(edge, 0, up, up->next());
    between->set_owner(mantle->loop());
    // up->next() has to be the old neighbour still, so up itself is linked last.
    up->next()->set_previous(between);
    up->set_next(between);
    return edge;
}

FACE* make_joined(FACE* face, FACE* other) {
    std::vector<LOOP*> loops = detail::chain(face->loop());
    for (LOOP* const loop : detail::chain(other->loop())) loops.push_back(loop);
    // The loops are collected already, and the other face gives them up before it is lost, so that
    // they do not go with it.
    detail::set_parts(other, {});
    detail::set_parts(face, loops);
    detail::detach_face(other);
    other->lose();
    return face;
}

FACE* make_strip(EDGE* edge) {
    COEDGE *const first = edge->coedge(), *const second = first->partner();
    EDGE* const twin = line_between(edge->start(), edge->end());
    // The second face moves to the twin, a line between the same two vertices. For a straight edge
    // that opens a gap of no width, which the new face fills; it runs against its neighbours on
    // both edges.
    detail::join_edge(second, twin, second->sense());

    QEBposition const from = edge->start_position(), to = edge->end_position();
    QEBvector const aside(1, 2, 3);
    QEBposition const net[] = {from, from + aside, to, to + aside};
    double const knots[] = {0, 0, 1, 1};
    int uPole = 0, vPole = 0;
    spline const ground(bs3_surface_from_ctrlpts(1, 0, 0, uPole, 2, 1, 0, 0, vPole, 2, net, nullptr, QEBresabs, 4,
                                                 knots, 4, knots, QEBresnor));
    FACE* const made = make_face(ground, {{{edge, 1 - first->sense()}, {twin, 1 - second->sense()}}});
    detail::attach_face(first->loop()->face()->shell(), made);
    for (VERTEX* const end : {edge->start(), edge->end()}) detail::settle(end);
    return made;
}

FACE* make_seamless(FACE* face) {
    for (COEDGE* const coedge : detail::ring(face->loop())) {
        COEDGE* const back = coedge->partner();
        // A seam has both its coedges in one loop. Where they follow each other directly, the edge
        // is a spur and no seam.
        if (!back || back->loop() != coedge->loop() || coedge->next() == back || coedge->previous() == back) continue;
        detail::drop_edge(coedge->edge());
        return face;
    }
    return nullptr;
}

EDGE* straightEdge(BODY* body) {
    for (ENTITY* const entity : edgesOf(body))
        if (auto* const edge = static_cast<EDGE*>(entity); is_straight(detail::shape_of(edge))) return edge;
    return nullptr;
}

FACE* rectangle(BODY* body) {
    for (FACE* const face : detail::chain(body->lump()->shell()->face())) {
        QEBpar_box box;
        // Four edges are not enough: in a box of 2 by 3 the area has to exceed 5.994, so a slanted
        // face is out.
        if (is_planar_face(face) && detail::ring(face->loop()).size() == 4 && sg_get_face_par_box(face, box) &&
            areaOf(face) > 0.999 * box.u_range().length() * box.v_range().length())
            return face;
    }
    return nullptr;
}
