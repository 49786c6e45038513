/*
 * Computes the boxes that enclose model parts by joining the boxes of vertices, edges, loops and
 * faces from the bottom up. The hull struct handles single parts and carries a placement and the
 * choice between exact and tolerant boxes, while parts_box splits larger entities into faces and
 * wire edges. api_get_entity_box works with the exact hull, the get_..._box functions with the
 * tolerant one. Only get_face_box stores its result, on the face itself, and reset_boxes is the
 * counterpart that clears it.
 */
#include "platform/kernel/modelling/boxes.h"

#include "platform/kernel/bspline/records.h"
#include "platform/kernel/geometry/spline.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

using transform_ref = optional_ref<QEBtransf const>;

transform_ref ref(QEBtransf const* t) { return t ? transform_ref(*t) : NULL_REF; }
QEBposition placed(QEBposition const& point, transform_ref t) { return t ? point * *t : point; }

// Most surfaces that bend show it at a few places. The B-spline of a formula would have to be fitted first.
bool bends(surface const& surf) {
    QEBpar_box const range = surf.param_range();
    // An endless range has no middle to sample, so the answer is no and is_flat goes on to look at
    // the poles.
    if (!range.u_range().is_finite() || !range.v_range().is_finite()) return false;
    QEBunit_vector const first = surf.unit_normal(range.mid());
    // Six normals are compared with the one in the middle. The length of the cross product is the
    // sine of the angle between them, so 1e-3 lets about 0.06 degrees pass. A surface that passes
    // is not yet proven flat.
    for (double const u : {0.13, 0.41, 0.88})
        for (double const v : {0.17, 0.62})
            if ((surf.unit_normal({range.u_range().interpolate(u), range.v_range().interpolate(v)}) * first).len() >
                1e-3)
                return true;
    return false;
}

bool is_flat(surface const& surf) {
    if (!is_spline(&surf)) return is_plane(&surf);
    if (bends(surf)) return false;
    bs3_surf_def const* const shape = static_cast<spline const&>(surf).sur();
    QEBvector normal;
    // Only poles that lie in one plane prove a spline flat. Without a B-spline the answer is no,
    // which costs face boxes some tightness but never cuts them short.
    return shape && shape->get_sur() && detail::in_one_plane(shape->get_sur()->poles, normal, QEBresabs);
}

// The exact hulls. A tolerant entity's tolerance is added only where the caller wants it.
struct hull {
    transform_ref placement;
    // Also decides about endless edges: the exact hull refuses them, the tolerant one passes their
    // range on to the curve.
    bool tolerant;

    QEBbox of(VERTEX const* vertex) const {
        if (!vertex || !vertex->geometry()) return {};
        QEBbox const box(placed(vertex->geometry()->coords(), placement));
        return grown(box, vertex->tolerance());
    }

    // From the curve alone: a vertex that has strayed from it must be seen to lie outside.
    QEBbox of(EDGE const* edge) const {
        if (!edge) return {};
        curve const* shape = detail::shape_of(edge);
        // An edge without a curve is boxed as a single vertex, so the tolerance added is the
        // vertex's and not the edge's.
        if (!shape) return of(edge->start() ? edge->start() : edge->end());
        QEBinterval const range = detail::curve_range(edge);
        if (!tolerant && !range.is_finite()) detail::fail();
        return grown(shape->bound(range, placement), edge->tolerance());
    }

    QEBbox of(LOOP const* loop) const {
        QEBbox box;
        for (COEDGE const* coedge : detail::on_ring(loop)) box |= of(coedge->edge());
        return box;
    }

    QEBbox of(FACE* face) const {
        QEBbox box;
        for (LOOP* loop : detail::on_chain(face->loop())) box |= of(loop);
        surface const* surf = detail::surface_of(face);
        // A flat face cannot reach beyond its border, so its loops suffice. A curved one can: a
        // hemisphere bounded by its equator rises far above that circle. A flat face whose loops
        // give no box still needs its surface.
        if (!surf || (!box.is_empty() && is_flat(*surf))) return box;
        // A cone that is open at its apex ends at its loops.
        QEBpar_box range;
        if (!detail::range_of(detail::polygons_of(face), *surf, false, range)) detail::fail();
        return box | surf->bound(range, placement);
    }

private:
    QEBbox grown(QEBbox const& box, double by) const { return tolerant && by > 0.0 ? enlarge_box(box, by) : box; }
};

// `box_of` takes faces and the edges of wires.
template <class BoxOf>
QEBbox parts_box(ENTITY* entity, BoxOf const& box_of) {
    QEBbox box;
    if (!entity) return box;
    ENTITY_LIST faces, wires;
    get_faces(entity, faces);
    check_outcome(api_get_wires(entity, wires));
    // Edges of faces need no visit of their own, since the face's box already takes in its loops.
    for (ENTITY* face : faces) box |= box_of(static_cast<FACE*>(face));
    for (ENTITY* wire : wires)
        for (COEDGE* coedge : detail::ring(static_cast<WIRE*>(wire))) box |= box_of(coedge->edge());
    return box;
}

QEBbox entity_box(ENTITY* entity, QEBtransf const* into) {
    // The transform given leads from the frame to the model, so its inverse expresses model points
    // in the frame.
    QEBtransf placement = into ? into->inverse() : QEBtransf();
    if (is_BODY(entity)) {
        placement = get_owner_transf(entity);
        // Points are multiplied from the left, so the body's own transform acts first and the step
        // into the frame second. Swapping the two would give another place whenever they do not
        // commute.
        if (into) placement *= into->inverse();
    }
    transform_ref const at = is_BODY(entity) || into ? transform_ref(placement) : NULL_REF;
    hull const exact{at, false};
    if (is_VERTEX(entity)) return exact.of(static_cast<VERTEX*>(entity));
    if (is_EDGE(entity)) return exact.of(static_cast<EDGE*>(entity));
    if (is_COEDGE(entity)) return exact.of(static_cast<COEDGE*>(entity)->edge());
    if (is_LOOP(entity)) return exact.of(static_cast<LOOP*>(entity));
    if (is_FACE(entity)) return exact.of(static_cast<FACE*>(entity));
    if (is_APOINT(entity)) return QEBbox(placed(static_cast<APOINT*>(entity)->coords(), at));
    if (is_CURVE(entity)) {
        curve const* shape = static_cast<CURVE*>(entity)->equation();
        detail::need(shape);
        // A bare curve has no edge to limit it, so only its own parameter range can, and an
        // endless one has no box.
        if (!shape->param_range().is_finite()) detail::fail();
        return shape->bound(shape->param_range(), at);
    }
    if (is_SURFACE(entity)) {
        surface const* shape = static_cast<SURFACE*>(entity)->equation();
        detail::need(shape);
        QEBpar_box const range = shape->param_range();
        if (!range.u_range().is_finite() || !range.v_range().is_finite()) detail::fail();
        return shape->bound(range, at);
    }
    // Bodies and all other entities end here. The lambda is generic because parts_box hands it
    // both faces and edges.
    return parts_box(entity, [&](auto* part) { return exact.of(part); });
}

} // namespace

outcome api_get_entity_box(ENTITY_LIST const& entities, WCS* frame, QEBposition& low, QEBposition& high, int,
                           TolmOptions const*) {
    return api_call("api_get_entity_box", [&] {
        QEBbox box;
        for (ENTITY* entity : entities) box |= entity_box(entity, frame ? &frame->to_model() : nullptr);
        // An empty list, or one without geometry, is a failure, and low and high then keep their
        // former values.
        if (box.is_empty()) detail::fail();
        low = box.low();
        high = box.high();
    });
}

QEBbox get_edge_box(EDGE* edge, QEBtransf const* t, int, QEBbox*) { return hull{ref(t), true}.of(edge); }

QEBbox get_loop_box(LOOP* loop, QEBtransf const* t) { return loop ? hull{ref(t), true}.of(loop) : QEBbox(); }

QEBbox get_face_box(FACE* face, QEBtransf const* t, int, QEBbox*) {
    if (!face) return {};
    // With a transform the box is computed anew from the geometry and neither read from the face
    // nor stored there.
    if (t) return hull{*t, true}.of(face);
    // Nothing here compares the stored box with the present geometry, so whoever changes a face
    // has to reset its box.
    if (QEBbox const* cached = face->boxes().get_ver_box()) return *cached;
    QEBbox const box = hull{NULL_REF, true}.of(face);
    face->boxes().set_box(face, &box);
    return box;
}

QEBbox get_body_box(BODY* body, QEBtransf const* t, int) {
    return parts_box(body, [&](auto* part) {
        // The type of the part picks the function at compile time. Without a transform, faces
        // therefore use and fill their stored boxes, while wire edges are computed on each call.
        if constexpr (std::is_same_v<decltype(part), FACE*>)
            return get_face_box(part, t);
        else
            return get_edge_box(part, t);
    });
}

void reset_boxes(ENTITY* entity) {
    ENTITY_LIST faces;
    get_faces(entity, faces);
    for (ENTITY* face : faces) static_cast<FACE*>(face)->boxes().set_box();
}

outcome api_reset_boxes(BODY* body, TolmOptions const*) {
    return api_call("api_reset_boxes", [&] {
        detail::need(body);
        reset_boxes(body);
    });
}
