/*
 * Looks for faults in a model and hands them out as lists of entities with message codes. For a
 * whole entity, insanities drives the work: link_check follows the pointers between loops,
 * coedges, edges and vertices, check_coedge measures vertices and curves against each other, and
 * shape_check looks at pcurves and areas. All of them add to one insanity_list, and coedges
 * without a live edge are dropped after the link check because the later steps need the edge.
 * api_check_face works apart from this and reports check_status values instead. The measurements
 * that take longer run in the entity check only when careful says so.
 */
#include "platform/kernel/modelling/checking.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <unordered_map>

#include "platform/kernel/entities/tolerant.h"
#include "platform/kernel/modelling/collapse.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/loops.h"
#include "platform/kernel/modelling/queries.h"
#include "platform/kernel/modelling/sound_links.h"
#include "platform/kernel/modelling/tolerance.h"
#include "platform/kernel/modelling/tracks.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/printing.h"

namespace {

// These numbers are looked up in qebtolm_insanity_errmod by code_of, so they cannot be renumbered
// at will. Findings store the resulting message code and not the number given here.
enum insanity {
    bad_neighbour = 1,
    bad_partner = 2,
    bad_owner = 3,
    missing_part = 4,
    closed_line = 5,
    missing_pcurve = 6,
    pcurve_off_edge = 7,
    no_area = 8,
    end_tolerance_too_small = 27,
    edge_off_surface = 38,
    start_tolerance_too_small = 41,
    end_vertex_off = 74,
    null_edge_at_apex = 107,
    start_vertex_off = 147
};

int code_of(insanity found) { return qebtolm_insanity_errmod.message_code(found); }

bool careful() {
    option_header const* const level = find_option("check_level");
    // When the option does not exist, the slower checks stay off.
    return level && level->as_int() >= 20;
}

// Where the coedge really ends: its own track or its edge's curve, not the vertex.
QEBposition curve_end(COEDGE* coedge, bool at_end) {
    if (is_TCOEDGE(coedge)) return at_end ? coedge->end_position() : coedge->start_position();
    EDGE const* const edge = coedge->edge();
    // A reversed coedge ends where its edge starts. For at_end true, a sense of 0 gives true !=
    // false, so the end parameter is taken; any other sense gives true != true, so the start
    // parameter is.
    bool const high = at_end != (coedge->sense() != 0);
    return edge->position_at(high ? edge->end_param() : edge->start_param());
}

void check_end(COEDGE* coedge, bool at_end, bool tolerant, insanity_list& found) {
    VERTEX* const vertex = at_end ? coedge->end() : coedge->start();
    // One call deals with one kind of vertex, which lets the caller decide the order in which the
    // two kinds are reported. A vertex that is missing is no matter of distance and is left to
    // link_check.
    if (!vertex || !vertex->geometry() || (is_TVERTEX(vertex) != 0) != tolerant) return;
    if (!detail::exceeds(vertex->geometry()->coords().distance_to_point(curve_end(coedge, at_end)),
                         vertex->tolerance()))
        return;
    // The finding names the vertex, while start and end are those of the coedge. A vertex shared
    // by several coedges may therefore appear several times, under either code.
    if (tolerant)
        found.add(vertex, code_of(at_end ? end_tolerance_too_small : start_tolerance_too_small));
    else
        found.add(vertex, code_of(at_end ? end_vertex_off : start_vertex_off));
}

// The links of a model. A wire may lack neighbours and vertices: an open polyline on its way in has neither at its
// ends.
class link_check {
public:
    explicit link_check(insanity_list& found) : m_found(found) {}

    // Goes by loops and not by coedges: a loop without a start has no coedge through which it
    // could be noticed.
    void owners(ENTITY const* entity) {
        ENTITY_LIST loops;
        api_get_loops(const_cast<ENTITY*>(entity), loops);
        for (ENTITY* part : loops) {
            auto* const loop = static_cast<LOOP*>(part);
            if (!loop->start()) m_found.add(loop, code_of(missing_part));
            for (COEDGE* coedge : detail::on_ring(loop))
                if (coedge->owner() != loop) m_found.add(coedge, code_of(bad_owner));
        }
    }

    void coedge(COEDGE* at) {
        // One finding stands for both sides, even if the previous and the next neighbour are wrong
        // together.
        if (!neighbour_is_sound(at, false) || !neighbour_is_sound(at, true)) m_found.add(at, code_of(bad_neighbour));
        if (!at->owner()) m_found.add(at, code_of(bad_owner));
        EDGE* const edge = at->edge();
        if (!edge || edge->dead()) {
            m_found.add(at, code_of(missing_part));
            return;
        }
        // The ring of an edge is judged once, when its first coedge comes by. Later coedges of
        // that edge only look up whether they were accepted.
        if (is_new(edge)) partners(edge);
        if (m_partnered.lookup(at) < 0) m_found.add(at, code_of(bad_partner));
        // Only the edges of loops must have their vertices; coedges of wires pass without this
        // check.
        if (at->loop())
            for (VERTEX* vertex : {edge->start(), edge->end()}) corner(edge, vertex);
    }

private:
    bool is_new(ENTITY* entity) {
        int const known = m_seen.count();
        // Adding an entity that is already listed returns its old index. With three entries, a new
        // one gets index 3, equal to the former count, while a known one gets 0, 1 or 2.
        return m_seen.add(entity) == known;
    }

    bool neighbour_is_sound(COEDGE* at, bool at_end) {
        COEDGE* const neighbour = at_end ? at->next() : at->previous();
        // A loop has to close, so each of its coedges needs both neighbours. Elsewhere a missing
        // one is an open end.
        if (!neighbour) return !at->loop();
        if (neighbour->dead() || !m_links.lead_back(at, at_end)) return false;
        // Within a loop the neighbours must share the very same vertex object. Two vertices at the
        // same position do not count as joined.
        return !at->loop() || (at_end ? neighbour->start() == at->end() : neighbour->end() == at->start());
    }

    void partners(EDGE* edge) {
        std::vector<COEDGE*> const ring = detail::ring(edge);
        if (ring.empty()) return;
        COEDGE* const back = ring.back()->partner();
        // Sound are a ring that closes on its first coedge and a lone coedge without a partner. If
        // two coedges are found and the last has no partner, the function returns before accepting
        // either, and both are reported as bad partners.
        if (back != ring.front() && (back || ring.size() > 1)) return;
        for (COEDGE* coedge : ring)
            if (coedge->edge() == edge) m_partnered.add(coedge);
    }

    // A vertex leads to every edge at it, by the edge itself or by another one of its fan.
    void corner(EDGE* edge, VERTEX* vertex) {
        if (!vertex || vertex->dead()) {
            m_found.add(edge, code_of(missing_part));
            return;
        }
        // The edges around a vertex are gathered on the first visit only, since many edges ask
        // about the same vertex.
        if (is_new(vertex))
            for (EDGE* reached : detail::edges_at(vertex)) m_reached.add(reached);
        if (m_reached.lookup(edge) < 0) m_found.add(vertex, code_of(bad_owner));
    }

    insanity_list& m_found;
    detail::sound_links m_links;
    // These grow while the coedges go by: m_seen holds the edges and vertices met so far,
    // m_partnered the coedges of accepted rings, m_reached the edges found from vertices. One
    // object must therefore serve the whole entity.
    ENTITY_LIST m_seen, m_partnered, m_reached;
};

// What keeps a face from being seen as it is. Each coedge and edge of a loop is looked at, none of a wire: a wire with
// a finding is taken apart by its repair, and has nothing of this anyway.
class shape_check {
public:
    explicit shape_check(insanity_list& found) : m_found(found) {}

    void coedge(COEDGE* at) {
        EDGE* const edge = at->edge();
        curve const* const shape = detail::shape_of(edge);
        surface const* const surf = detail::surface_of(at);
        if (!shape || !surf) return;
        // A straight line cannot come back to its start, so one vertex at both ends is a
        // contradiction. The comparison with the edge's first coedge keeps the finding from being
        // repeated for each partner.
        if (edge->start() == edge->end() && is_straight(shape) && edge->coedge() == at)
            m_found.add(edge, code_of(closed_line));
        // A pcurve counts only if it holds a curve; an empty shell is treated like none at all.
        // Surfaces that are not parametric may do without.
        bool const placed = at->geometry() && at->geometry()->equation().cur();
        if (!placed && surf->parametric()) m_found.add(at, code_of(missing_pcurve));
        if (placed && m_careful && detail::strays(at, detail::stray_share)) m_found.add(at, code_of(pcurve_off_edge));
    }

    void face(FACE* at) {
        if (m_careful && detail::has_no_area(at)) m_found.add(at, code_of(no_area));
    }

private:
    insanity_list& m_found;
    // Read once, so that all coedges and faces of one run are judged by the same level.
    bool const m_careful = careful();
};

// Whether edges lie off their faces. Many of these may meet at one edge, and each of its coedges would ask again.
struct strays_of_edges {
    bool const are_wanted = careful();
    std::unordered_map<EDGE const*, bool> known{};
};

void check_coedge(COEDGE* coedge, insanity_list* out, strays_of_edges& strays) {
    TOLMExceptionCheck("sg_check_coedge");
    if (!coedge || !out) return;
    // Forced codes take the place of the measurements: they are all set down on the coedge, and
    // nothing is computed.
    if (auto const forced = forced_answer("sg_check_coedge")) {
        for (int code : *forced) out->add(coedge, code);
        return;
    }
    EDGE* const edge = coedge->edge();
    if (!edge || !edge->geometry() || !edge->geometry()->equation()) return;
    for (bool tolerant :
         {false, true}) // repairs look at the first finding alone: plain vertices come before tolerant ones
        for (bool at_end : {false, true}) check_end(coedge, at_end, tolerant, *out);
    if (!strays.are_wanted) return;
    // The entry is made with false and corrected only when it is new. An edge between two faces is
    // thus measured once, yet reported from both of its coedges.
    auto const [known, is_new] = strays.known.try_emplace(edge, false);
    if (is_new) known->second = detail::exceeds(detail::edge_gap(edge), edge->tolerance());
    if (known->second) out->add(edge, code_of(edge_off_surface));
}

// Everything that is wrong below an entity; null when it is sound.
std::unique_ptr<insanity_list> insanities(ENTITY const* entity) {
    auto found = std::make_unique<insanity_list>();
    if (auto const forced = forced_answer("api_check_entity")) {
        for (int code : *forced) found->add(const_cast<ENTITY*>(entity), code);
    } else {
        ENTITY_LIST coedges;
        check_outcome(api_get_coedges(const_cast<ENTITY*>(entity), coedges));
        link_check links(*found);
        links.owners(entity);
        shape_check shapes(*found);
        strays_of_edges strays;
        for (ENTITY* part : coedges) {
            auto* const coedge = static_cast<COEDGE*>(part);
            links.coedge(coedge);
            // link_check has already reported this coedge, and the shape checks would reach
            // through an edge that is gone.
            if (!coedge->edge() || coedge->edge()->dead()) continue;
            check_coedge(coedge, found.get(), strays);
            shapes.coedge(coedge);
        }
        ENTITY_LIST faces;
        get_faces(const_cast<ENTITY*>(entity), faces);
        for (ENTITY* face : faces) shapes.face(static_cast<FACE*>(face));
    }
    // The first entry is the first to be filled, so if it has no data, nothing was found.
    if (!found->data()) found.reset();
    return found;
}

// Repairs exchange such curves for exact ones, which must end the complaint.
bool is_approximated(EDGE const* edge) {
    curve const* shape = detail::shape_of(edge);
    return is_intcurve(shape) && static_cast<intcurve const*>(shape)->def().type() != exact_int_cur::id();
}

bool ring_is_closed(LOOP const* loop) {
    std::vector<COEDGE*> const ring = detail::ring(loop);
    // An open chain also yields a ring of coedges, so the step from the last to the first is what
    // proves closure. A loop without coedges counts as not closed.
    return !ring.empty() && ring.back()->next() == ring.front();
}

} // namespace

insanity_data::insanity_data(ENTITY* entity, int code) : m_entity(entity), m_code(code) {}
int insanity_data::get_insane_id() const { return m_code; }
ENTITY* insanity_data::get_entity() const { return m_entity; }

// A chain may be handed over ready-made, so m_last is moved to its real end. Otherwise add would
// overwrite a link and lose the entries behind it.
insanity_list::insanity_list(insanity_data* data, insanity_list* next, int) : m_data(data), m_next(next), m_last(this) {
    while (m_last->m_next) m_last = m_last->m_next;
}

insanity_list::~insanity_list() {
    delete m_data;
    while (insanity_list* const next = m_next) { // one by one: a long list must not nest its destructors
        m_next = next->m_next;
        // The entry is unhooked before it is deleted, because its destructor would otherwise
        // delete the rest that m_next here still points to.
        next->m_next = nullptr;
        delete next;
    }
}

insanity_data* insanity_list::data() const { return m_data; }
insanity_list* insanity_list::next() const { return m_next; }

void insanity_list::add(ENTITY* entity, int code) {
    // The data is held by a unique_ptr until an entry has taken it. If making the new entry fails,
    // the data is freed and the list stays as it was.
    auto data = std::make_unique<insanity_data>(entity, code);
    insanity_list* const place = m_data ? m_last = m_last->m_next = new insanity_list : this;
    place->m_data = data.release();
}

bool insanity_list::exist(int code) const {
    for (insanity_list const* at = this; at; at = at->m_next)
        if (at->m_data && at->m_data->get_insane_id() == code) return true;
    return false;
}

void insanity_list::make_entity_list(ENTITY_LIST* out, int type) const {
    constexpr int errors = 0;
    if (!out || type != errors) return;
    for (insanity_list const* at = this; at; at = at->m_next)
        if (at->m_data) out->add(at->m_data->get_entity());
}

outcome api_check_entity(ENTITY const* entity, insanity_list*& out, TolmOptions const*) {
    return api_call("api_check_entity", [&] {
        detail::need(entity);
        out = insanities(entity).release();
    });
}

outcome api_check_entity(ENTITY const* entity, ENTITY_LIST& problems, FILE* file, TolmOptions const*) {
    return api_call("api_check_entity", [&] {
        detail::need(entity);
        auto const found = insanities(entity);
        // For a sound entity the function succeeds with the caller's list untouched and nothing
        // printed.
        if (!found) return;
        found->make_entity_list(&problems, 0);
        // Without a file the loop does not start. Each entry has data here, since insanities fills
        // the list through add alone.
        for (insanity_list const* at = found.get(); file && at; at = at->next())
            tolm_fprintf(file, "%s %d: %s\n", at->data()->get_entity()->type_name(), at->data()->get_entity()->number(),
                         message_text(at->data()->get_insane_id()));
    });
}

outcome api_check_face(FACE* face, check_status_list*& problems, TolmOptions const*) {
    return api_call("api_check_face", [&] {
        detail::need(face);
        std::unique_ptr<check_status_list> found;
        auto const add = [&](check_status status) { check_status_list::add_error(found, status); };
        for (LOOP* loop : detail::chain(face->loop()))
            if (!ring_is_closed(loop)) add(check_bad_closure);

        ENTITY_LIST edges;
        get_edges(face, edges);
        for (ENTITY* entity : edges) {
            EDGE const* const edge = static_cast<EDGE*>(entity);
            // This is measured whatever the check level is, unlike the same question in
            // check_coedge.
            if (detail::exceeds(detail::edge_gap(edge), edge->tolerance())) add(check_irregular);
        }

        if (surface const* const whole = detail::surface_of(face)) {
            QEBpar_box box;
            // Only the part of the surface that the face uses is checked, so a flaw elsewhere on
            // it does not count against the face. If that part cannot be had, the whole surface is
            // checked.
            std::unique_ptr<surface> const part(sg_get_face_par_box(face, box) ? whole->subset(box) : nullptr);
            std::unique_ptr<check_status_list> const shape(d3_sf_check(part ? *part : *whole));
            for (check_status_list const* at = shape.get(); at; at = at->next()) add(at->status());
        } else
            add(check_illegal);
        problems = found.release();
    });
}

void sg_check_coedge(COEDGE* coedge, QEBtransf const*, insanity_list* out) {
    // The memory of measured edges lasts for this one call, so a caller that goes through many
    // coedges measures a shared edge again each time.
    strays_of_edges strays;
    check_coedge(coedge, out, strays);
}

insanity_list* sg_check_conical_face(FACE* face) {
    TOLMExceptionCheck("sg_check_conical_face");
    auto found = std::make_unique<insanity_list>();
    if (auto const forced = forced_answer("sg_check_conical_face")) {
        for (int code : *forced) found->add(face, code);
    } else if (is_conical_face(face) && !is_cylindrical_face(face)) {
        QEBposition const apex = static_cast<cone const*>(face->geometry()->equation())->apex();
        double const short_edge = 10.0 * QEBresabs;
        for (LOOP* loop : detail::chain(face->loop())) {
            std::vector<COEDGE*> const ring = detail::ring(loop);
            if (ring.size() < 2) continue; // a lone apex loop is sound
            for (COEDGE* coedge : ring) {
                EDGE* const edge = coedge->edge();
                // Testing the start alone is enough: it lies within 10 QEBresabs of the apex and
                // the edge is shorter than that, so the far end is within 20.
                if (is_approximated(edge) && edge->length() < short_edge &&
                    edge->start_position().distance_to_point(apex) <= short_edge)
                    found->add(edge, code_of(null_edge_at_apex));
            }
        }
    }
    return found->data() ? found.release() : nullptr;
}

void show_surface_errors(FACE*, RenderingObject*) {}
void show_curve_errors(EDGE*, RenderingObject*, int, int) {}
void show_pcurve_errors(COEDGE*, RenderingObject*, int) {}
void show_text(char const*, QEBposition const&, int, RenderingObject*) {}
