/*
 * Turns loops, faces and whole bodies round, cuts a face out of its body, and puts loops and
 * partner coedges in order. Reversal runs down from the body through faces and loops to the single
 * coedge. Cutting out first gives the face twins of the edges and vertices that others use too,
 * then moves it into a new shell and body. Both gather rings into lists before they change links,
 * because the walk follows those same links. Sorting measures each face's direction and bend at
 * the middle of the edge, then relinks the partners by angle.
 */
#include "platform/kernel/modelling/editing.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <unordered_map>
#include <unordered_set>

#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/makers.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

void reverse_coedge(COEDGE* coedge) {
    COEDGE* const next = coedge->next();
    coedge->set_next(coedge->previous());
    coedge->set_previous(next);
    coedge->set_sense(!coedge->sense());
    if (PCURVE* pcurve = coedge->geometry()) {
        // Somebody else may hold the same pcurve, and negating it in place would turn theirs as
        // well, so a shared one is copied first.
        if (pcurve->use_count() > 1) coedge->set_geometry(pcurve = new PCURVE(pcurve->equation()));
        pcurve->negate();
    }
    if (!is_TCOEDGE(coedge)) return;
    auto* const tolerant = static_cast<TCOEDGE*>(coedge);
    // Range and 3-D curve have to turn together: a stretch from 2 to 5 becomes -5 to -2 on the
    // negated curve.
    tolerant->set_param_range(-tolerant->param_range());
    if (CURVE* track = tolerant->get_3D_curve(); track && track->equation()) {
        if (track->use_count() > 1) tolerant->set_3D_curve(track = make_curve(*track->equation()));
        track->change_equation()->negate();
    }
}

// Sense and loops change together, so that the loops still run the right way round as seen from
// the face's new outer side.
void reverse_face(FACE* face) {
    face->set_sense(!face->sense());
    reverse_loops(face);
}

// Gives the face edges and vertices of its own wherever others use them too.
class unhooking {
public:
    explicit unhooking(FACE* face) {
        // Coedges without an edge are left out here, so run() may use edge() without a check.
        for (LOOP* loop : detail::chain(face->loop()))
            for (COEDGE* coedge : detail::ring(loop))
                if (coedge->edge()) m_own.insert(coedge), m_coedges.push_back(coedge);
    }

    void run() {
        // The neighbours are noted while all links are whole; once coedges have moved, the old
        // edges may no longer lead to each other.
        for (COEDGE* coedge : m_coedges)
            for (VERTEX* vertex : {coedge->start(), coedge->end()})
                if (vertex && !m_neighbours.contains(vertex)) {
                    m_vertices.push_back(vertex);
                    m_neighbours[vertex] = detail::edges_at(vertex);
                }
        // One foreign edge at a vertex is enough for a twin. At a cube's corner the third edge
        // does not belong to the face, so the face gets a new vertex there. This is settled before
        // any coedge moves, since shared() reads the rings that the moves change.
        for (VERTEX* vertex : m_vertices)
            if (std::any_of(m_neighbours[vertex].begin(), m_neighbours[vertex].end(),
                            [&](EDGE* e) { return shared(e); }))
                m_new_vertices[vertex] = detail::twin(vertex);

        for (COEDGE* coedge : m_coedges) {
            EDGE* const edge = coedge->edge();
            // A shared edge stays with the others and the face's coedge moves to the twin. An edge
            // that only the face uses is kept and just put on the new vertices, once, even if two
            // coedges of the face run along it.
            if (m_new_edges.contains(edge) || shared(edge))
                detail::move_to(own_edge(edge), coedge);
            else if (m_moved.insert(edge).second)
                move_ends(edge);
        }
        for (VERTEX* vertex : m_vertices) {
            detail::settle(vertex, m_neighbours[vertex]);
            if (auto const found = m_new_vertices.find(vertex); found != m_new_vertices.end())
                detail::settle(found->second);
        }
    }

private:
    bool shared(EDGE* edge) const // somebody but the face uses it
    {
        std::vector<COEDGE*> const users = detail::ring(edge);
        // An edge without coedges counts as foreign: the face does not reach it through a loop, so
        // it must not be taken along.
        return users.empty() || std::any_of(users.begin(), users.end(), [&](COEDGE* c) { return !m_own.contains(c); });
    }

    // A vertex without a twin comes back unchanged, and so does null, for edges that lack an end.
    VERTEX* own_vertex(VERTEX* vertex) const {
        auto const found = m_new_vertices.find(vertex);
        return found == m_new_vertices.end() ? vertex : found->second;
    }

    EDGE* own_edge(EDGE* edge) {
        // The reference into the map makes both coedges of a seam share one twin instead of
        // getting one each.
        EDGE*& own = m_new_edges[edge];
        if (!own) own = detail::twin(edge, own_vertex(edge->start()), own_vertex(edge->end()));
        return own;
    }

    void move_ends(EDGE* edge) {
        VERTEX* const start = own_vertex(edge->start());
        VERTEX* const end = own_vertex(edge->end());
        if (start != edge->start()) edge->set_start(start), start->add_edge(edge);
        if (end != edge->end()) edge->set_end(end), end->add_edge(edge);
    }

    std::unordered_set<COEDGE*> m_own;
    std::vector<COEDGE*> m_coedges;
    // In the order they were first met. The loops run over this list and the maps are only looked
    // up, so twins are made in an order that does not depend on addresses.
    std::vector<VERTEX*> m_vertices;
    std::unordered_map<VERTEX*, std::vector<EDGE*>> m_neighbours;
    std::unordered_map<VERTEX*, VERTEX*> m_new_vertices;
    std::unordered_map<EDGE*, EDGE*> m_new_edges;
    std::unordered_set<EDGE*> m_moved;
};

} // namespace

namespace detail {

VERTEX* twin(VERTEX const* vertex) {
    APOINT* const point = vertex->geometry() ? new APOINT(vertex->geometry()->coords()) : nullptr;
    VERTEX* const made = is_TVERTEX(vertex) ? new TVERTEX(point, vertex->tolerance()) : new VERTEX(point);
    copy_attrib(const_cast<VERTEX*>(vertex), made);
    return made;
}

EDGE* twin(EDGE const* edge, VERTEX* start, VERTEX* end) {
    curve const* const equation = detail::curve_of(edge);
    CURVE* const curve = equation ? make_curve(*equation) : nullptr;
    // Handed on explicitly, because on a closed curve the two vertices alone do not tell which
    // stretch is meant.
    QEBinterval const range = edge->param_range();
    EDGE* made;
    if (is_TEDGE(edge)) {
        auto* const tolerant = new TEDGE(start, end, curve, edge->sense(), 9, range);
        tolerant->set_tolerance(edge->tolerance());
        made = tolerant;
    } else
        made = new EDGE(start, end, curve, edge->sense(), 9, range);
    copy_attrib(const_cast<EDGE*>(edge), made);
    return made;
}

void move_to(EDGE* twin, COEDGE* coedge) {
    if (!is_TCOEDGE(coedge)) return join_edge(coedge, twin, coedge->sense());
    auto* const tolerant = static_cast<TCOEDGE*>(coedge);
    QEBinterval const range = tolerant->param_range();
    CURVE* const track = tolerant->get_3D_curve();
    // The extra reference keeps the curve alive between join_edge() and set_3D_curve(), and is
    // given back afterwards.
    if (track) track->add(); // the coedge lets go of it on its way
    join_edge(coedge, twin, coedge->sense());
    tolerant->set_param_range(range);
    tolerant->set_3D_curve(track);
    if (track) track->remove();
}

} // namespace detail

void LOOP::reverse() { reverse_loop(this); }

void reverse_loops(FACE* face) {
    for (LOOP* loop : detail::chain(face->loop())) reverse_loop(loop);
}

void reverse_loop(LOOP* loop) {
    if (!loop) return;
    for (COEDGE* coedge : detail::ring(loop)) reverse_coedge(coedge);
    detail::touch(loop);
}

outcome api_reverse_face(FACE* face, TolmOptions const*) {
    return api_call("api_reverse_face", [&] {
        detail::need(face);
        reverse_face(face);
    });
}

outcome api_reverse_body(BODY* body, TolmOptions const*) {
    return api_call("api_reverse_body", [&] {
        detail::need(body);
        ENTITY_LIST faces;
        get_faces(body, faces);
        // Every face turns, so the two coedges of an ordinary edge swap senses, 0 and 1 becoming 1
        // and 0, and stay opposite.
        for (ENTITY* face : faces) reverse_face(static_cast<FACE*>(face));
    });
}

outcome api_unhook_face(FACE* face, BODY*& out, TolmOptions const*) {
    return api_call("api_unhook_face", [&] {
        detail::need(face);
        if (face->dead()) detail::fail();
        // Looked up before the face is detached, after which it no longer leads there. The
        // transform is copied from it so that the face keeps its place.
        BODY const* const old_body = detail::body_above(face);
        unhooking(face).run();
        detail::detach_face(face);
        SHELL* const shell = new SHELL;
        detail::attach_face(shell, face);
        out = detail::body_of(shell);
        out->set_transform(detail::copied_transform(old_body));
    });
}

void set_periphery_first_loop(FACE* face) {
    if (!face) return;
    constexpr loop_type periphery = 1;
    std::vector<LOOP*> const loops = detail::chain(face->loop());
    auto const is_periphery = [](LOOP* loop) { return loop->get_classification() == periphery; };
    auto const found = std::find_if(loops.begin(), loops.end(), is_periphery);
    // Nothing to do without a periphery loop or with one in front already. Otherwise it moves
    // forward and the rest keep their order: A, B, P, C becomes P, A, B, C.
    if (found == loops.end() || found == loops.begin()) return;
    (*(found - 1))->set_next((*found)->next());
    (*found)->set_next(loops.front());
    face->set_loop(*found);
}

void extract_loop(LOOP* loop, int) {
    if (!loop) return;
    detail::touch(loop->face());
    detail::detach(loop);
}

namespace {

// A face as it leaves an edge, seen along the edge.
struct leaf {
    COEDGE* coedge;
    double angle; // counter-clockwise about the edge
    double bend;  // how fast the angle grows on the way into the face
};

// The curvature of the face's section across the edge, positive when it turns counter-clockwise.
double bend_into_face(COEDGE* coedge, QEBposition const& point, QEBvector const& inwards, QEBvector const& along) {
    surface const* const surf = detail::surface_of(coedge);
    if (!surf) return 0.0;
    QEBposition there;
    QEBvector d[2], dd[3];
    surf->eval(surf->param(point), there, d, dd);
    double const uu = d[0].len_sq(), uv = dot(d[0], d[1]), vv = d[1].len_sq(), size = uu * vv - uv * uv;
    // Where the derivatives vanish or are parallel, as at a pole, no direction can be solved for
    // and the face counts as flat. The negated test catches NaN too.
    if (!(size > QEBresnor * uu * vv)) return 0.0;
    // Solves inwards = u * d[0] + v * d[1] for derivatives that need be neither unit length nor
    // perpendicular.
    double const u = (vv * dot(inwards, d[0]) - uv * dot(inwards, d[1])) / size;
    double const v = (uu * dot(inwards, d[1]) - uv * dot(inwards, d[0])) / size;
    QEBvector const normal = normalise(d[0] * d[1]);
    // The normal curvature along inwards, signed by whether the normal points the
    // counter-clockwise way. A cylinder of radius 10 leaving a straight ruling gives 0.1 or -0.1.
    return dot(dd[0] * (u * u) + dd[1] * (2.0 * u * v) + dd[2] * (v * v), normal) * dot(normal, along * inwards);
}

// Faces that touch along the edge start at one angle. A little further in, those that bend more have turned further.
void turn_by_bends(std::vector<leaf>& leaves) {
    double strongest = 0.0;
    for (leaf const& each : leaves) strongest = std::max(strongest, std::abs(each.bend));
    if (strongest == 0.0) return;
    // The strongest bend turns by 0.001 radians and the others in proportion, so faces more than
    // 0.002 apart cannot change places.
    for (leaf& each : leaves) each.angle += 1e-3 * each.bend / strongest;
}

// Counts their angles from the middle of the widest gap, so that rounding takes none round to the other end.
void count_from_widest_gap(std::vector<leaf>& leaves) {
    constexpr double turn = 2.0 * std::numbers::pi;
    std::sort(leaves.begin(), leaves.end(), [](leaf const& a, leaf const& b) { return a.angle < b.angle; });
    // The list must not be empty. The first gap tried is the one across the jump from pi to -pi.
    double widest = leaves.front().angle + turn - leaves.back().angle, start = leaves.front().angle - 0.5 * widest;
    for (std::size_t i = 1; i < leaves.size(); ++i) {
        double const gap = leaves[i].angle - leaves[i - 1].angle;
        if (gap > widest) {
            widest = gap;
            start = leaves[i].angle - 0.5 * gap;
        }
    }
    // With -3.1, 0.5 and 3.1 the widest gap is 3.6 and start is -1.3, which gives about 4.48, 1.8
    // and 4.4. The two near the jump are now neighbours, but the list needs sorting again.
    for (leaf& each : leaves) each.angle -= start + (each.angle < start ? -turn : 0.0);
}

} // namespace

void sort_coedges(EDGE* edge) {
    if (!edge || !edge->geometry()) return;
    std::vector<COEDGE*> const partners = detail::ring(edge);
    // One or two partners have only one cyclic order.
    if (partners.size() < 3) return;

    double const middle = edge->param_range().mid_pt();
    QEBposition const point = edge->position_at(middle);
    QEBvector along = edge->geometry()->equation()->eval_deriv(detail::curve_param(edge, middle));
    if (edge->sense()) along = -along;
    along = normalise(along);
    QEBvector const first = into_face(partners.front(), middle, point);
    // Angles count from the first partner's face, counter-clockwise about the edge's own
    // direction, hence the sign change for a reversed edge above.
    QEBvector const second = normalise(along * first);

    std::vector<leaf> leaves;
    for (COEDGE* coedge : partners) {
        QEBvector const inwards = into_face(coedge, middle, point);
        leaves.push_back({coedge, std::atan2(dot(inwards, second), dot(inwards, first)),
                          bend_into_face(coedge, point, inwards, along)});
    }
    turn_by_bends(leaves);
    count_from_widest_gap(leaves);
    // Two faces back to back start at the very same angle. There is nothing between them, so the one with its material
    // behind it comes first.
    std::sort(leaves.begin(), leaves.end(), [](leaf const& a, leaf const& b) {
        return std::pair(a.angle, a.coedge->sense()) < std::pair(b.angle, b.coedge->sense());
    });
    // Every partner link is set anew, and the last coedge leads back to the first to close the
    // ring.
    for (std::size_t i = 0; i < leaves.size(); ++i)
        leaves[i].coedge->set_partner(leaves[(i + 1) % leaves.size()].coedge);
}
