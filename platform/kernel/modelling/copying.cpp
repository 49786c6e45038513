/*
 * Copies entities, moves them, and swaps the placement of a body while its shape stays where it is
 * in space. The copy calls all go through one helper and differ in the kind of scan they ask for.
 * A change of placement works out the shift between the old and the new transform and carries it
 * into the geometry before the new transform is set. That move first gives the body its own copy
 * of geometry which others use too, then moves faces, coedges, edges and vertices, and under a
 * mirror turns the loops round. The lists of entities are gathered before anything changes, and
 * the order of these steps matters.
 */
#include "platform/kernel/modelling/copying.h"

#include <cmath>
#include <unordered_map>

#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/copy.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/pcurves.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// Fails on null and on a dead entity. The original is the one entry put in, so its copy is read
// from the first place of the result.
ENTITY* copy_of(ENTITY* original, SCAN_TYPE how) {
    detail::need(original);
    if (original->dead()) detail::fail();
    ENTITY_LIST originals, copies;
    originals.add(original);
    copy_entities(originals, copies, how);
    return copies[0];
}

// Whether a shape would lose a dimension under it, or all its places.
bool unusable(QEBtransf const& transf) {
    // A NaN would pass the two comparisons as harmless, so finiteness is tested as well. The
    // product covers determinant and scaling in one test, as either being infinite or NaN makes it
    // so too. A matrix that flattens z to 0 has determinant 0 and is refused.
    double const determinant = transf.affine().determinant();
    return !std::isfinite(determinant * transf.scaling()) || !std::isfinite(transf.translation().len()) ||
           std::fabs(determinant) <= QEBresmch || transf.scaling() == 0.0;
}

// Scaling and translation are compared exactly: a translation of 1e-12 is already a move.
bool is_identity(QEBtransf const& transf) {
    return transf.affine().is_identity() && transf.scaling() == 1.0 && transf.translation().len() == 0.0;
}

// These share their points and curves with their neighbours and cannot move alone.
bool is_part_of_a_shape(ENTITY const* entity) {
    return is_LUMP(entity) || is_SHELL(entity) || is_FACE(entity) || is_LOOP(entity) || is_WIRE(entity) ||
           is_COEDGE(entity) || is_EDGE(entity);
}

// Gives a body geometry of its own where somebody else uses it as well: another body, or a view that was handed out.
class geometry_split {
public:
    // Counts how often this body uses each geometry entity and compares that with its total use
    // count. What has more uses than the body accounts for is copied. A pcurve shared by several
    // coedges holds its curve once, so the curve is counted only when the pcurve is first met.
    void run(ENTITY_LIST const& faces, ENTITY_LIST const& coedges, ENTITY_LIST const& edges,
             ENTITY_LIST const& vertices) {
        for (ENTITY* face : faces) count(static_cast<FACE*>(face)->geometry());
        for (ENTITY* coedge : coedges)
            if (PCURVE* trace = static_cast<COEDGE*>(coedge)->geometry(); trace && count(trace) == 1)
                count(trace->reference());
        for (ENTITY* edge : edges) count(static_cast<EDGE*>(edge)->geometry());
        for (ENTITY* vertex : vertices) count(static_cast<VERTEX*>(vertex)->geometry());
        // A curve with a use count of 3 and 2 uses here stays in the map and gets copied; with 2
        // and 2 it drops out. What stays has a holder elsewhere, so it outlives the swaps below
        // and its address remains a valid key.
        std::erase_if(m_uses, [](auto const& each) { return each.first->use_count() <= each.second; });
        if (m_uses.empty()) return;

        for (ENTITY* entity : faces) give_own(static_cast<FACE*>(entity));
        for (ENTITY* entity : coedges) give_own_trace(static_cast<COEDGE*>(entity));
        for (ENTITY* entity : edges) {
            EDGE* const edge = static_cast<EDGE*>(entity);
            // Read before the curve is swapped and set again after it, so the edge keeps its ends
            // on the new curve.
            QEBinterval const range = edge->param_range();
            if (give_own(edge)) edge->set_param_range(range);
        }
        for (ENTITY* entity : vertices) give_own(static_cast<VERTEX*>(entity));
    }

private:
    int count(ENTITY* used) { return used ? ++m_uses[used] : 0; }

    template <class Geometry>
    Geometry* own(Geometry* used) {
        // Getting the same pointer back, null included, means that there is nothing to replace.
        if (!used || !m_uses.contains(used)) return used;
        // One copy per original: two edges of the body on one curve share the copy as they shared
        // the curve.
        ENTITY*& copy = m_copies[used];
        if (!copy) copy = copy_of(used, scan_copy_alone);
        return static_cast<Geometry*>(copy);
    }

    template <class User>
    bool give_own(User* user) {
        auto* const now = own(user->geometry());
        if (now == user->geometry()) return false;
        user->set_geometry(now);
        return true;
    }

    // One that its edge's curve carries goes along with the copy of that.
    void give_own_trace(COEDGE* coedge) {
        PCURVE* const trace = coedge->geometry();
        CURVE* const carrier = trace ? trace->reference() : nullptr;
        // A pcurve without a carrier has null on both sides and is treated like other geometry.
        // Otherwise a new one is built on the copied curve with the same index and offset; the
        // second call to own finds the copy made by the first.
        if (own(carrier) == carrier)
            give_own(coedge);
        else
            coedge->set_geometry(new PCURVE(own(carrier), trace->index(), 0, trace->equation().offset()));
    }

    std::unordered_map<ENTITY*, int> m_uses; // by this body; in the end of what others use, too
    std::unordered_map<ENTITY*, ENTITY*> m_copies;
};

// Moves the shape of a body in space. Each point, curve and surface moves once, however many entities share it.
class shape_move {
public:
    shape_move(BODY* body, QEBtransf const& transf) : m_transf(detail::without_rounding(transf)), m_body(body) {
        get_faces(body, m_faces);
        get_edges(body, m_edges);
        get_vertices(body, m_vertices);
        check_outcome(api_get_coedges(body, m_coedges));
    }

    // The split has to come first, or other bodies on the same geometry would move along. Loops
    // are turned after all geometry has moved, because pcurves made anew must fit the moved
    // surfaces and curves.
    void run() {
        geometry_split().run(m_faces, m_coedges, m_edges, m_vertices);
        for (ENTITY* entity : m_faces) move_face(static_cast<FACE*>(entity));
        for (ENTITY* entity : m_coedges) move_coedge(static_cast<COEDGE*>(entity));
        for (ENTITY* entity : m_edges) move_edge(static_cast<EDGE*>(entity));
        for (ENTITY* entity : m_vertices) move_vertex(static_cast<VERTEX*>(entity));
        // Under a mirror the angle round an axis runs the other way: the pcurves there no longer fit.
        if (m_transf.mirrors())
            for (ENTITY* entity : m_faces) mirror_loops(static_cast<FACE*>(entity));
        for (ENTITY* entity : m_faces) detail::touch(entity);
        trans_attrib(m_body, m_transf);
    }

private:
    // The list of finished entities goes into each call, so that a curve under two edges is not
    // shifted by 5 twice and left at 10.
    void move(ENTITY* shared) {
        if (shared) shared->apply_transform(m_transf, m_done, 0, 0);
    }

    void move_face(FACE* face) {
        move(face->geometry());
        trans_attrib(face, m_transf);
    }

    void move_coedge(COEDGE* coedge) {
        move(coedge->geometry());
        if (is_TCOEDGE(coedge)) move(static_cast<TCOEDGE*>(coedge)->made_3D_curve());
    }

    // A tolerance is a length and grows with the scale: 0.001 under a factor of 2 becomes 0.002.
    // The edge's box belongs to the old place and is reset.
    void move_edge(EDGE* edge) {
        move(edge->geometry());
        if (is_TEDGE(edge)) static_cast<TEDGE*>(edge)->scale_tolerance(m_transf.factor());
        edge->boxes().set_box();
        trans_attrib(edge, m_transf);
    }

    void move_vertex(VERTEX* vertex) {
        move(vertex->geometry());
        if (is_TVERTEX(vertex)) static_cast<TVERTEX*>(vertex)->scale_tolerance(m_transf.factor());
        trans_attrib(vertex, m_transf);
    }

    // Loops are reversed on each face, since a mirror swaps the sense in which they run round the
    // normal. Pcurves are replaced only on cones, spheres and tori, where a point at 30 degrees
    // would now be found at -30.
    void mirror_loops(FACE* face) {
        surface const* const ground = detail::surface_of(face);
        bool const angle_turns = is_cone(ground) || is_sphere(ground) || is_torus(ground);
        reverse_loops(face);
        if (!angle_turns) return;
        sg_rm_pcurves_from_entity(face);
        sg_add_pcurves_to_entity(face);
    }

    QEBtransf const m_transf;
    BODY* const m_body;
    // m_done lasts for the whole run and is not emptied, so one object serves for one run.
    ENTITY_LIST m_faces, m_coedges, m_edges, m_vertices, m_done;
};

} // namespace

// The result is assigned after the copy has succeeded; a failure leaves the caller's pointer as it
// was.
outcome api_copy_body(BODY* body, BODY*& copy, TolmOptions const*) {
    return api_call("api_copy_body", [&] { copy = static_cast<BODY*>(copy_of(body, scan_copy)); });
}

outcome api_copy_entity(ENTITY* entity, ENTITY*& copy, TolmOptions const*) {
    return api_call("api_copy_entity", [&] { copy = copy_of(entity, scan_copy); });
}

outcome copy_single_entity(ENTITY* entity, ENTITY*& copy, TolmOptions const*) {
    return api_call("copy_single_entity", [&] { copy = copy_of(entity, scan_copy_alone); });
}

outcome api_apply_transf(ENTITY* entity, QEBtransf const& transf, TolmOptions const*) {
    return api_call("api_apply_transf", [&] {
        detail::need(entity);
        // A bad transform or a part of a shape is an error even when the entity is dead; a dead
        // entity that passes both tests is left alone, and the call succeeds.
        if (unusable(transf) || is_part_of_a_shape(entity)) detail::fail();
        if (entity->dead()) return; // it would take on a living transformation
        ENTITY_LIST done;
        entity->apply_transform(transf, done, 0, 0);
    });
}

outcome api_change_body_trans(BODY* body, TRANSFORM* now, int, TolmOptions const*) {
    return api_call("api_change_body_trans", [&] {
        detail::need(body);
        // The old placement followed by the inverse of the new one. With a translation of 10
        // before and 4 after, the shift is 6: a point at 1 lay at 11 in space, moves to 7, and 7 +
        // 4 is 11 again. Without a new placement the shift is the whole old one.
        QEBtransf shift = get_owner_transf(body);
        if (now) {
            // Checked before the inverse is taken and before any geometry has moved.
            if (unusable(now->value())) detail::fail();
            shift *= now->value().inverse();
        }
        // Without a shift no geometry is copied, moved or touched.
        if (!is_identity(shift)) shape_move(body, shift).run();
        // The old transform is released after the body has let go of it, and not when the caller
        // passes in the one the body already has.
        TRANSFORM* const old = body->transform();
        body->set_transform(now);
        if (old && old != now) old->lose();
    });
}

outcome api_flatten_body(BODY* body, TolmOptions const*) {
    return api_call("api_flatten_body", [&] { check_outcome(api_change_body_trans(body, nullptr)); });
}
