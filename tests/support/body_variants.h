/*
 * Gives tests the bodies they send out: shapes and structures that the sample bodies lack, and a
 * table of things hosts do to a body first. forEachBody() crosses a table of bodies with that
 * table of changes: for each pair it makes a fresh body, prepares it if asked to, applies the
 * change and passes on what comes back. A change may therefore alter its argument freely, since no
 * other pair sees it.
 */
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <numbers>

#include "platform/kernel/entities/model_file.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/modelling/copying.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/queries.h"
#include "tests/support/sample_bodies.h"

// What hosts do to a body before they export it. Each gives the body to export, mostly the same one.
struct BodyVariant {
    char const* name;
    // Callers have to go on with the body returned: "copied" and "restored" give a new one.
    BODY* (*apply)(BODY*);
};

// Flattening works the transform into the geometry, so that the body has none of its own left. The
// variant "placed by a transform of its own" leaves that step out.
inline BODY* moved(BODY* body, QEBtransf const& by) {
    api_apply_transf(body, by);
    api_flatten_body(body);
    return body;
}

inline ENTITY_LIST edgesOf(BODY* body) {
    ENTITY_LIST edges;
    api_get_edges(body, edges);
    return edges;
}

// Every curve runs the other way, and the edges on it stay as they are.
inline BODY* withCurvesTurned(BODY* body) {
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (!edge->geometry()) continue;
        // Turning the curve and flipping the sense cancel out, so the range holds as it was: for
        // an edge from 0 to 1 the curve now runs there from -1 to 0 but is read backwards. It is
        // saved first and set again last, so that neither step in between can change it.
        QEBinterval const range = edge->param_range();
        edge->geometry()->change_equation()->negate();
        edge->set_sense(1 - edge->sense());
        edge->set_param_range(range);
    }
    return body;
}

// Every edge runs the other way, and its curve and the loops round it stay as they are.
inline BODY* withEdgesTurned(BODY* body) {
    for (ENTITY* const entity : edgesOf(body)) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (!edge->geometry()) continue;
        QEBinterval const range = edge->param_range();
        VERTEX *const start = edge->start(), *const end = edge->end();
        for (COEDGE* const coedge : detail::ring(edge)) coedge->set_sense(1 - coedge->sense()); // while they still fit
        edge->set_start(end);
        edge->set_end(start);
        edge->set_sense(1 - edge->sense());
        // The edge's parameter changes sign with its direction: a range from 0 to 1 becomes -1 to
        // 0, and the new start, once at 1, is at -1.
        edge->set_param_range(-range);
    }
    return body;
}

inline BodyVariant const bodyVariants[] = {
    {"as made", [](BODY* body) { return body; }},
    {"inside out",
     [](BODY* body) {
         api_reverse_body(body);
         return body;
     }},
    {"turned and grown",
     [](BODY* body) {
         QEBtransf by = rotation_transf(0.7, {1, 0, 0}, QEBunit_vector(1, 2, 2));
         return moved(body, by *= scale_transf(2.5, 2.5, 2.5));
     }},
    {"placed by a transform of its own",
     [](BODY* body) {
         api_apply_transf(body, translate_transf({5, 6, 7}));
         return body;
     }},
    {"mirrored", [](BODY* body) { return moved(body, scale_transf(1, -1, 1)); }},
    {"copied",
     [](BODY* body) {
         BODY* copy = nullptr;
         api_copy_body(body, copy);
         return copy;
     }},
    {"restored",
     [](BODY* body) {
         ENTITY_LIST restored;
         EXPECT_TRUE(restore_model_text(model_text(list_of({body})), restored).ok());
         return static_cast<BODY*>(restored[0]);
     }},
    {"curves turned", withCurvesTurned},
    {"edges turned", withEdgesTurned},
};

// Parameter curves for all coedges, not only where the kernel needs them.
inline BODY* withPCurves(BODY* body) {
    ENTITY_LIST loops;
    api_get_loops(body, loops);
    for (ENTITY* const entity : loops) {
        auto* const loop = static_cast<LOOP*>(entity);
        // One polygon serves all coedges of the loop; those that have a curve already keep it.
        ps_polygon const polygon(loop);
        for (COEDGE* const coedge : detail::ring(loop))
            if (!coedge->geometry()) coedge->set_geometry(detail::make_pcurve(coedge, &polygon));
    }
    return body;
}

inline BODY* wireOf(curve const& shape) {
    EDGE* edge = nullptr;
    BODY* body = nullptr;
    api_make_edge_from_curve(&shape, edge);
    api_make_ewire(1, &edge, body);
    return body;
}

// Its length is 1 as written, 0.36 + 0.64, and it is square to x, along which the axes given with
// it lie.
inline QEBunit_vector const leaning(0, 0.6, 0.8);
inline QEBpar_box const region(QEBinterval(0.5, 2.0), QEBinterval(1.0, 4.0));

// The kinds of geometry that no sample body has.
inline sample_body const furtherShapes[] = {
    {"lemon",
     [] {
         // The distance from the axis is -1 + 3 cos v, which is zero at v = 1.23 on either side.
         // From -1 to 1 it stays above 0.6, clear of both tips.
         QEBpar_box const betweenTips(region.u_range(), QEBinterval(-1.0, 1.0));
         return make_sheet(torus({1, 2, 3}, leaning, -1.0, 3.0, QEBunit_vector(1, 0, 0)), betweenTips);
     }},
    {"half an ellipse",
     [] {
         ellipse arc({4, 1, 0}, leaning, QEBvector(2, 0, 0), 0.5);
         arc.limit(QEBinterval(0.5, 0.5 + std::numbers::pi));
         return wireOf(arc);
     }},
    {"free-form curve",
     [] {
         std::unique_ptr<curve> const line(first_face(make_patch())->geometry()->equation()->u_param_line(0.3));
         return wireOf(*line);
     }},
};

inline BODY* wholeOf(surface const& closed) { // a face without loops
    return detail::body_of(new SHELL(new FACE(nullptr, nullptr, make_surface(closed), 0)));
}

// Surfaces that the framework has no form for. They go out as B-splines, fitted to QEBresfit, and the edges, which stay exact,
// lie as far off them when they come back.
inline sample_body const fittedShapes[] = {
    {"oval cone",
     [] {
         return make_sheet(cone({1, 0, 2}, leaning, QEBvector(2, 0, 0), 0.5, 0.6, 0.8, 1.5), region);
     }},
    {"sum along an arc",
     [] {
         ellipse const arc({4, 1, 0}, QEBunit_vector(0, -1, 0), QEBvector(2, 0, 0), 0.5);
         ellipse const path({0, 0, 0}, leaning, QEBvector(9, 0, 0), 1.0);
         return make_sheet(spline(new sum_spl_sur(arc, path, region.u_range(), region.v_range())), region);
     }},
};

// The structures that no sample body has.
inline sample_body const furtherBodies[] = {
    {"hollow block",
     [] {
         // The inner block is turned inside out, so that its faces look into the hollow; the
         // volume is 729 - 27 = 702.
         BODY *const body = make_block({0, 0, 0}, {9, 9, 9}), *const hollow = make_block({3, 3, 3}, {6, 6, 6});
         api_reverse_body(hollow);
         SHELL* const inner = hollow->lump()->shell();
         detail::detach(inner);
         // set_parts() names all the shells the lump is to have, so the outer one is given again.
         detail::set_parts(body->lump(), {body->lump()->shell(), inner});
         return body;
     }},
    {"two blocks in one body",
     [] {
         BODY *const body = make_cube(), *const other = make_block({3, 3, 3}, {6, 6, 6});
         LUMP* const second = other->lump();
         detail::detach(second);
         detail::append(body, second);
         return body;
     }},
    {"point in a face",
     [] {
         BODY* const body = make_cube();
         VERTEX* const vertex = vertex_at({0.5, 0.5, 0});
         FACE* const face = first_face(body);
         // An edge without a curve, with one vertex at both ends, makes the point a loop of its
         // own. The functions above that turn curves and edges pass it over.
         detail::set_parts(face, {face->loop(), detail::make_loop({{new EDGE(vertex, vertex, nullptr, 0), 0}})});
         return body;
     }},
    {"three faces at an edge",
     [] {
         std::vector<QEBposition> const points{{0, 0, 0},  {0, 0, 1},  {1, 0, 0},   {1, 0, 1},
                                               {-1, 1, 0}, {-1, 1, 1}, {-1, -1, 0}, {-1, -1, 1}};
         // Each face runs through points 0 and 1, so all three share that edge. They enclose
         // nothing and have to count from both sides.
         BODY* const body = make_polyhedron(points, {{0, 2, 3, 1}, {0, 4, 5, 1}, {0, 6, 7, 1}});
         for (FACE* const face : detail::chain(body->lump()->shell()->face())) face->set_sides(1);
         return body;
     }},
    {"whole sphere", [] { return wholeOf(sphere({1, 2, 3}, 2.0)); }},
    {"whole torus", [] { return wholeOf(torus({1, 2, 3}, leaning, 3.0, 1.0)); }},
};

// Every variant of every body, and what tells them apart.
template <class Bodies>
void forEachBody(Bodies const& bodies, std::function<void(BODY*)> const& use, BODY* (*prepare)(BODY*) = nullptr) {
    for (sample_body const& sample : bodies)
        for (BodyVariant const& variant : bodyVariants) {
            SCOPED_TRACE(testing::Message() << sample.name << ", " << variant.name);
            BODY* const body = sample.make();
            // prepare comes before the variant, so what it adds goes through the change as well.
            use(variant.apply(prepare ? prepare(body) : body));
        }
}
