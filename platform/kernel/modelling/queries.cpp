/*
 * Collects the entities of one kind that hang below, at or above another, measures positions and
 * directions on edges and coedges, and tells whether shapes have changed or hold usable numbers.
 * The collecting functions share one walker, which compares the kind it starts from with the kind
 * wanted and then goes down through parts or up through owners. Results are appended to the
 * caller's list. The later functions build on this: the body tests count faces and wires that the
 * walker finds, and the check of measures goes through its edges and faces.
 */
#include "platform/kernel/modelling/queries.h"

#include <algorithm>
#include <cmath>

#include "platform/kernel/entities/solid.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

// The kinds from the top down. Loops and wires stand side by side: both own coedges.
enum class kind { none, body, lump, shell, face, loop, wire, coedge, edge, vertex };

// A null or dead entity is taken as kind none, the lowest value, and that is what stops the climb
// in walker::up. The table holds references to the type numbers, so each call compares with their
// present values and not with those at its first use.
kind kind_of(ENTITY const* entity) {
    static struct {
        int const& type;
        kind value;
    } const kinds[] = {{COEDGE_TYPE, kind::coedge}, {EDGE_TYPE, kind::edge},   {VERTEX_TYPE, kind::vertex},
                       {FACE_TYPE, kind::face},     {LOOP_TYPE, kind::loop},   {BODY_TYPE, kind::body},
                       {LUMP_TYPE, kind::lump},     {SHELL_TYPE, kind::shell}, {WIRE_TYPE, kind::wire}};
    int const type = entity && !entity->dead() ? entity->identity(1) : 0;
    for (auto const& known : kinds)
        if (known.type == type) return known.value;
    return kind::none;
}

// Collects the entities of one kind below, at or above a given one.
class walker {
public:
    walker(kind wanted, ENTITY_LIST& out) : m_wanted(wanted), m_out(out) {}

    // The order of the enum decides the way. A loop asked for wires goes down and finds nothing,
    // as its coedges lie below the wanted kind; a wire asked for loops goes up and passes them by.
    // Changing the order of the kinds changes these answers.
    void from(ENTITY* entity) {
        kind const here = kind_of(entity);
        if (here == kind::none) return;
        if (here <= m_wanted) return down(entity, here);
        // Vertices and edges are not climbed from by owner, which would lead to one user at most.
        // The search fans out to all coedges that detail::around or detail::ring gives and climbs
        // from each, so an edge between two faces yields both.
        if (here == kind::vertex) {
            auto* const vertex = static_cast<VERTEX*>(entity);
            if (m_wanted == kind::edge)
                add_all(detail::edges_at(vertex));
            else
                up_all(detail::around(vertex));
        } else if (here == kind::edge)
            up_all(detail::ring(static_cast<EDGE*>(entity)));
        else
            up(entity);
    }

private:
    template <class Entity>
    void add_all(std::vector<Entity*> const& entities) {
        for (Entity* entity : entities) m_out.add(entity);
    }

    void up_all(std::vector<COEDGE*> const& coedges) {
        for (COEDGE* coedge : coedges) up(coedge);
    }

    // Stops at the first owner that is not below the wanted kind, and adds it only if it is that
    // very kind. A coedge of a wire asked for its face goes from coedge to wire to shell or body,
    // which stand above face, so nothing is added. A null or dead owner ends the climb in the same
    // way.
    void up(ENTITY* entity) {
        while (kind_of(entity) > m_wanted) entity = entity->owner();
        if (kind_of(entity) == m_wanted) m_out.add(entity);
    }

    // Expects a kind at or above the wanted one. Each level hands its parts on with their kind,
    // and the branch ends where the wanted kind is met or passed.
    void down(ENTITY* entity, kind here) {
        if (here == m_wanted) {
            m_out.add(entity);
            return;
        }
        switch (here) {
        case kind::body: {
            auto* const body = static_cast<BODY*>(entity);
            each(detail::on_chain(body->lump()), kind::lump);
            each(detail::on_chain(body->wire()), kind::wire);
            break;
        }
        case kind::lump: each(detail::on_chain(static_cast<LUMP*>(entity)->shell()), kind::shell); break;
        case kind::shell: {
            auto* const shell = static_cast<SHELL*>(entity);
            // No wire hangs below a face, so the faces are passed over when wires are wanted. The
            // result would be the same without this test, but each face and loop would be visited
            // in vain.
            if (m_wanted != kind::wire) each(detail::on_chain(shell->face()), kind::face);
            each(detail::on_chain(shell->wire()), kind::wire);
            break;
        }
        case kind::face: each(detail::on_chain(static_cast<FACE*>(entity)->loop()), kind::loop); break;
        case kind::loop: each(detail::on_ring(static_cast<LOOP*>(entity)), kind::coedge); break;
        case kind::wire: each(detail::ring(static_cast<WIRE*>(entity)), kind::coedge); break;
        case kind::coedge: {
            auto* const coedge = static_cast<COEDGE*>(entity);
            // Only edges and vertices lie below a coedge, so whatever is not an edge here is a
            // vertex. The vertices come straight from the coedge, without a step through its edge.
            if (m_wanted == kind::edge)
                add_living(coedge->edge());
            else
                add_ends(coedge->start(), coedge->end());
            break;
        }
        case kind::edge: {
            auto* const edge = static_cast<EDGE*>(entity);
            add_ends(edge->start(), edge->end());
            break;
        }
        default: break;
        }
    }

    template <class Parts>
    void each(Parts const& parts, kind here) {
        // Prunes the branches that cannot hold the wanted kind: with faces wanted, the wires of a
        // body or shell are skipped here.
        if (here > m_wanted) return;
        for (ENTITY* part : parts) down(part, here);
    }

    void add_living(ENTITY* entity) {
        if (entity && !entity->dead()) m_out.add(entity);
    }

    void add_ends(VERTEX* start, VERTEX* end) {
        add_living(start);
        add_living(end);
    }

    kind m_wanted;
    // Belongs to the caller and must outlive the walker. It is not emptied first, so several
    // searches can gather in one list.
    ENTITY_LIST& m_out;
};

// A null start is refused by need within the call. A dead one is not null: it gets through, has no
// kind, and leaves the list as it was.
outcome query(char const* function, kind wanted, ENTITY* from, ENTITY_LIST& out) {
    return api_call(function, [&] {
        detail::need(from);
        walker(wanted, out).from(from);
    });
}

template <class Test>
bool has_surface(FACE const* face, Test test) {
    return face && face->geometry() && test(face->geometry()->equation());
}

QEBposition placed(QEBposition const& point, optional_ref<QEBtransf const> transf) {
    return transf ? point * *transf : point;
}

} // namespace

// The PAT_NEXT_TYPE argument and the options have no effect here or in the sibling queries below.
outcome api_get_lumps(ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE, TolmOptions const*) {
    return query("api_get_lumps", kind::lump, from, out);
}
outcome api_get_shells(ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE, TolmOptions const*) {
    return query("api_get_shells", kind::shell, from, out);
}
outcome api_get_faces(ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE, TolmOptions const*) {
    return query("api_get_faces", kind::face, from, out);
}
outcome api_get_loops(ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE, TolmOptions const*) {
    return query("api_get_loops", kind::loop, from, out);
}
outcome api_get_wires(ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE, TolmOptions const*) {
    return query("api_get_wires", kind::wire, from, out);
}
outcome api_get_coedges(ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE, TolmOptions const*) {
    return query("api_get_coedges", kind::coedge, from, out);
}
outcome api_get_edges(ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE, TolmOptions const*) {
    return query("api_get_edges", kind::edge, from, out);
}
outcome api_get_vertices(ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE, TolmOptions const*) {
    return query("api_get_vertices", kind::vertex, from, out);
}

// These three go to the walker without api_call or need, so a null start adds nothing and is not
// reported.
void get_faces(ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE) { walker(kind::face, out).from(from); }
void get_edges(ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE) { walker(kind::edge, out).from(from); }
void get_vertices(ENTITY* from, ENTITY_LIST& out, PAT_NEXT_TYPE) { walker(kind::vertex, out).from(from); }

void sg_q_edges_around_vertex(VERTEX* vertex, ENTITY_LIST& out) {
    TOLMExceptionCheck("sg_q_edges_around_vertex");
    walker(kind::edge, out).from(vertex);
}

void sg_q_coedges_around_vertex(VERTEX* vertex, ENTITY_LIST* out) {
    TOLMExceptionCheck("sg_q_coedges_around_vertex");
    // What detail::around gives are coedges already, so the climb ends where it begins and adds
    // them themselves, except dead ones.
    if (out) walker(kind::coedge, *out).from(vertex);
}

outcome api_get_entity_id(ENTITY* entity, int& id, TolmOptions const*) {
    return api_call("api_get_entity_id", [&] {
        detail::need(entity);
        id = entity->number();
    });
}

// Passes over dead entities on the way up, a dead body included, where the walker would stop at
// them. Gives null if the owners run out before a living body is found.
BODY* detail::body_above(ENTITY* entity) {
    while (entity && (entity->dead() || !is_BODY(entity))) entity = entity->owner();
    return static_cast<BODY*>(entity);
}

// Makes a new TRANSFORM with the same value, so that two bodies need not share one. The caller has
// to take charge of it.
TRANSFORM* detail::copied_transform(BODY const* body) {
    return body && body->transform() ? new TRANSFORM(body->transform()->value()) : nullptr;
}

QEBtransf get_owner_transf(ENTITY* entity) {
    BODY const* const body = detail::body_above(entity);
    return body && body->transform() ? body->transform()->value() : QEBtransf();
}

// Demands that each shell is closed and that sides() is 0 for each face. The count of faces keeps
// a body without any from passing as solid. Wires beside the shells do not matter.
int is_closed_solid_body(ENTITY* entity) {
    if (kind_of(entity) != kind::body) return 0;
    ENTITY_LIST shells;
    walker(kind::shell, shells).from(entity);
    int faces = 0;
    for (ENTITY* part : shells) {
        auto* const shell = static_cast<SHELL*>(part);
        if (!shell->is_closed()) return 0;
        for (FACE* face : detail::on_chain(shell->face())) {
            if (face->sides() != 0) return 0;
            ++faces;
        }
    }
    return faces > 0;
}

// A single face is enough to say no, and an empty body is no wire body either. Wires below shells
// count as well as those directly on the body.
int is_wire_body(ENTITY* entity) {
    if (kind_of(entity) != kind::body) return 0;
    ENTITY_LIST faces, wires;
    walker(kind::face, faces).from(entity);
    if (faces.count() > 0) return 0;
    walker(kind::wire, wires).from(entity);
    return wires.count() > 0;
}

bool is_planar_face(FACE const* face) { return has_surface(face, is_plane); }
bool is_conical_face(FACE const* face) { return has_surface(face, is_cone); }
bool is_cylindrical_face(FACE const* face) { return has_surface(face, is_cylinder); }
bool is_spline_face(FACE const* face) { return has_surface(face, is_spline); }

QEBposition coedge_start_pos(COEDGE* coedge, optional_ref<QEBtransf const> transf) {
    return coedge ? placed(coedge->start_position(), transf) : QEBposition();
}

QEBposition coedge_mid_pos(COEDGE* coedge, optional_ref<QEBtransf const> transf) {
    if (!coedge || !coedge->edge()) return {};
    // A tolerant coedge may have a curve of its own, apart from the edge's, and its middle is then
    // taken on that curve over the coedge's own range. In all other cases both coedges of an edge
    // get the same point.
    if (is_TCOEDGE(coedge))
        if (CURVE const* track = static_cast<TCOEDGE*>(coedge)->made_3D_curve(); track && track->equation())
            return placed(track->equation()->eval_position(coedge->param_range().mid_pt()), transf);
    return placed(coedge->edge()->middle_position(), transf);
}

QEBposition edge_start_pos(EDGE* edge, optional_ref<QEBtransf const> transf) {
    return edge ? placed(edge->start_position(), transf) : QEBposition();
}

QEBposition edge_end_pos(EDGE* edge, optional_ref<QEBtransf const> transf) {
    return edge ? placed(edge->end_position(), transf) : QEBposition();
}

// Gives parameters on the curve, not on the edge, by projecting the vertices onto it. The guess
// matters on closed curves: on a full circle with one vertex the same point belongs to 0 and to 2
// pi, and only the guess tells start from end. Without a curve or a vertex point the guess itself
// is the answer. A null edge leaves both outputs untouched.
void sg_get_params(EDGE* edge, double& start, double& end) {
    TOLMExceptionCheck("sg_get_params");
    if (!edge) return;
    QEBinterval const range = edge->param_range();
    curve const* const equation = detail::curve_of(edge);
    auto const parameter = [&](VERTEX const* vertex, double edge_param) {
        QEBparameter const guess = detail::curve_param(edge, edge_param);
        return equation && vertex && vertex->geometry() ? equation->param(vertex->geometry()->coords(), guess) : guess;
    };
    // Held back until the end has been found too, so a failure in the second projection leaves
    // both outputs as they were.
    double const at_start = parameter(edge->start(), range.low());
    end = parameter(edge->end(), range.high());
    start = at_start;
}

// The unit direction that lies in the surface at the given point, square to the coedge and to its
// left, where the face is. Without a curve, face or surface it is a default vector, which callers
// must expect.
QEBunit_vector into_face(COEDGE* coedge, double edge_param, QEBposition const& position,
                         optional_ref<QEBtransf const> transf) {
    EDGE const* const edge = coedge ? coedge->edge() : nullptr;
    FACE const* const face = coedge && coedge->loop() ? coedge->loop()->face() : nullptr;
    if (!edge || !edge->geometry() || !edge->geometry()->equation() || !face || !face->geometry()) return {};

    // Curve and surface know nothing of the transform, so the point is taken back to their space
    // first and the result is carried forward at the end.
    QEBposition const point = transf ? position * transf->inverse() : position;
    curve const& equation = *edge->geometry()->equation();
    // Some callers have the parameter of the curve in hand, not the edge's: the position tells.
    double t = detail::curve_param(edge, edge_param);
    if (equation.eval_position(t).distance_to_point(point) > QEBresfit) t = equation.param(point);

    QEBvector along = equation.eval_deriv(t);
    // The derivative follows the curve. Edge and coedge may each run against it, and two reversals
    // cancel out, so only unequal senses turn it round.
    if (edge->sense() != coedge->sense()) along = -along;
    QEBvector normal = face->geometry()->equation()->unit_normal(point);
    if (face->sense()) normal = -normal;
    // The cross product of normal and direction: with the normal along z and the coedge running
    // along x it points along y, to the left as seen from above. Swapping the factors would point
    // out of the face.
    QEBunit_vector const left = normalise(normal * along);
    return transf ? left * *transf : left;
}

namespace {

// Null parts count as unchanged, so callers can pass optional geometry without testing it.
bool any_changed(std::uint64_t moment, auto const*... parts) {
    return ((parts && parts->changed_since(moment)) || ...);
}

template <class Tolerant>
bool is_measured(ENTITY const* entity, int (*is_tolerant)(ENTITY const*)) {
    return is_tolerant(entity) && static_cast<Tolerant const*>(entity)->is_measured();
}

bool has_measured_tolerance(EDGE const* edge) {
    return edge && (is_measured<TEDGE>(edge, is_TEDGE) || is_measured<TVERTEX>(edge->start(), is_TVERTEX) ||
                    is_measured<TVERTEX>(edge->end(), is_TVERTEX));
}

bool edge_changed(EDGE const* edge, std::uint64_t moment) {
    if (!edge) return false;
    for (VERTEX const* end : {edge->start(), edge->end()})
        if (end && any_changed(moment, end, end->geometry())) return true;
    return any_changed(moment, edge, edge->geometry());
}

// A pcurve may refer to another entity's curve, and a tolerant coedge may carry its own. A change
// in either alters this side although the coedge itself stays untouched.
bool side_changed(COEDGE const* side, std::uint64_t moment) {
    PCURVE const* const trace = side->geometry();
    CURVE const* const own = is_TCOEDGE(side) ? static_cast<TCOEDGE const*>(side)->made_3D_curve() : nullptr;
    return any_changed(moment, side, trace, trace ? trace->reference() : nullptr, own);
}

} // namespace

// Looks at the edge with its ends and then at the loop, face and surface of each coedge round it,
// so a change in a neighbouring face's surface counts as a change of the edge. Coedges of wires
// have no loop and are judged by themselves.
bool detail::shape_changed_since(EDGE const* edge, std::uint64_t moment) {
    if (edge_changed(edge, moment)) return true;
    for (COEDGE const* side : on_ring(edge)) {
        LOOP const* const loop = side->loop();
        FACE const* const face = loop ? loop->face() : nullptr;
        if (side_changed(side, moment) || any_changed(moment, loop, face, face ? face->geometry() : nullptr))
            return true;
    }
    return false;
}

// The face must not be null. Other faces at its edges are not looked at. An edge or end vertex
// with a measured tolerance makes the answer true whatever the moment, so results kept for such a
// face are not reused on the strength of this test.
bool detail::shape_changed_since(FACE const* face, std::uint64_t moment) {
    if (any_changed(moment, face, face->geometry())) return true;
    for (LOOP const* loop : on_chain(face->loop())) {
        if (any_changed(moment, loop)) return true;
        for (COEDGE const* side : on_ring(loop)) {
            COEDGE const* const before = side->previous();
            if (before && before->next() != side) return true; // damaged links: who stands there is not on the way
            if (side_changed(side, moment) || edge_changed(side->edge(), moment) ||
                has_measured_tolerance(side->edge()))
                return true;
        }
    }
    return false;
}

// Fails at the first coordinate or parameter that is not a number or lies too far out. With a
// QEBresabs of 1e-6 the limit is 1e10.
void detail::need_measures(ENTITY* entity) {
    // Rounding moves points there by as much as they may lie apart. Surveyors' coordinates in millimetres stay below.
    double const farthest = 1e16 * QEBresabs;
    // The form of the comparison matters: with NaN it is false, so NaN is refused. Asking for
    // values greater than the limit and negating the answer would let it through.
    auto const is_near = [&](double value) { return std::abs(value) <= farthest; }; // and a number
    auto const is_placed = [&](QEBposition const& point) {
        return is_near(point.x) && is_near(point.y) && is_near(point.z);
    };
    auto const check = [](bool is_sound) {
        if (!is_sound) fail();
    };
    ENTITY_LIST edges, faces;
    get_edges(entity, edges);
    for (ENTITY* each : edges) {
        auto const* const edge = static_cast<EDGE*>(each);
        for (VERTEX const* end : {edge->start(), edge->end()})
            if (APOINT const* const point = end ? end->geometry() : nullptr) check(is_placed(point->coords()));
        if (!edge->start() || !shape_of(edge)) continue; // without a vertex a line may be endless
        QEBinterval const range = edge->param_range();
        check(is_near(range.low()) && is_near(range.high()));
        // Samples the curve between its ends too, since sound vertices do not prove a sound curve.
        // A range from 0 to 10 is tried at 0, 3 and 7.
        for (double const share : {0.0, 0.3, 0.7}) check(is_placed(edge->position_at(range.interpolate(share))));
    }
    get_faces(entity, faces);
    for (ENTITY* each : faces) {
        auto const* const face = static_cast<FACE*>(each);
        surface const* const ground = surface_of(face);
        COEDGE const* const first = face->loop() ? face->loop()->start() : nullptr;
        if (!ground || !first || !first->start() || !first->start()->geometry()) continue;
        // One point per face is tried. A spline has a bounded range with a middle, while a plane's
        // is endless, so other surfaces are tried where the first vertex of the loop falls on
        // them.
        QEBpar_pos const uv =
            is_spline(ground) ? ground->param_range().mid() : ground->param(first->start()->geometry()->coords());
        check(is_near(uv.u) && is_near(uv.v) && is_placed(ground->eval_position(uv)));
    }
}
