// The one deletion, behind lose() of everything that has parts and behind api_del_entity. It goes downwards: an edge
// goes with its last coedge, a vertex with its last edge. Nobody is searched for who may name the entity.

#include <algorithm>
#include <iterator>
#include <unordered_map>

#include "platform/kernel/modelling/editing.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/runtime/blocks.h"

namespace {

bool has_lost_edges(VERTEX const* vertex) {
    for (int i = 0; EDGE const* edge = vertex->edge(i); ++i)
        if (!edge->dead()) return false;
    return true;
}

class removal {
public:
    void take(BODY* body) {
        m_owners.push_back(body);
        take_all(detail::chain(body->lump()));
        take_all(detail::chain(body->wire()));
        if (TRANSFORM* transform = body->transform()) m_owners.push_back(transform);
    }
    void take(LUMP* lump) {
        m_owners.push_back(lump);
        take_all(detail::chain(lump->shell()));
    }
    void take(SHELL* shell) {
        m_owners.push_back(shell);
        take_all(detail::chain(shell->face()));
        take_all(detail::chain(shell->wire()));
    }
    void take(FACE* face) {
        m_owners.push_back(face);
        take_all(detail::chain(face->loop()));
    }
    void take(LOOP* loop) {
        m_owners.push_back(loop);
        for (COEDGE* coedge : detail::ring(loop)) take(coedge);
    }
    void take(WIRE* wire) {
        m_owners.push_back(wire);
        for (COEDGE* coedge : detail::ring(wire)) take(coedge);
    }
    void take(COEDGE* coedge) {
        m_coedges.add(coedge);
        if (coedge->edge()) take(coedge->edge());
    }
    void take(EDGE* edge) {
        if (!edge->dead()) m_edges.add(edge);
    }
    void take_out(COEDGE* coedge) { // of a loop or wire that goes on without it
        take(coedge);
        m_unlinked.push_back(coedge);
    }

    // With keep_edges the edges and vertices stay, also those that nothing uses any more.
    void finish(bool keep_edges = false) {
        std::vector<EDGE*> unused;
        std::vector<COEDGE*> leaving; // edges that stay
        ENTITY_LIST vertices;
        for (ENTITY* entity : m_edges) {
            auto* const edge = static_cast<EDGE*>(entity);
            std::vector<COEDGE*> const users = detail::ring(edge);
            if (keep_edges || !std::ranges::all_of(users, [&](COEDGE* user) { return is_inside(user); }))
                note_corners(edge);
            if (!keep_edges && std::ranges::all_of(users, [&](COEDGE* user) { return goes(user); }))
                unused.push_back(edge);
            else
                std::ranges::copy_if(users, std::back_inserter(leaving), [&](COEDGE* user) { return goes(user); });
            vertices.add(edge->start());
            vertices.add(edge->end());
        }
        for (COEDGE* coedge : m_unlinked) detail::unlink(coedge);
        for (COEDGE* coedge : leaving) detail::leave_edge(coedge);
        // Everything round these goes as well: no need for their own lose(), which would mend the ring each time.
        for (ENTITY* coedge : m_coedges) coedge->ENTITY::lose();
        for (EDGE* edge : unused) edge->lose();
        for (ENTITY* entity : vertices) {
            auto* const vertex = static_cast<VERTEX*>(entity);
            if (m_corners.empty() && has_lost_edges(vertex))
                vertex->set_edges({}); // needs no memory, and by now nobody else would find the vertex
            else
                detail::settle(vertex, m_corners.empty() ? std::vector<EDGE*>() : m_corners[vertex]);
            if (!vertex->edge() && !keep_edges) vertex->lose();
        }
        for (ENTITY* owner : m_owners) owner->ENTITY::lose();
    }

private:
    template <class Part>
    void take_all(std::vector<Part*> const& parts) {
        for (Part* part : parts) take(part);
    }

    bool goes(COEDGE const* coedge) const { return m_coedges.lookup(coedge) >= 0; }
    bool is_inside(COEDGE const* coedge) const { // among what goes
        return goes(coedge) && goes(coedge->next()) && goes(coedge->previous());
    }

    // The edges at the ends of one where something stays, as long as the links lead there: the only way may be an edge
    // that goes.
    void note_corners(EDGE* edge) {
        for (VERTEX* vertex : {edge->start(), edge->end()}) {
            if (!vertex) continue;
            std::vector<EDGE*>& known = m_corners[vertex];
            if (known.empty()) known = detail::edges_at(vertex);
            known.push_back(edge);
        }
    }

    std::vector<ENTITY*> m_owners;
    ENTITY_LIST m_coedges, m_edges;
    std::vector<COEDGE*> m_unlinked;
    std::unordered_map<VERTEX*, std::vector<EDGE*>> m_corners;
};

template <class Entity>
void erase(Entity* entity) {
    removal parts;
    parts.take(entity);
    parts.finish();
}

// Coedges leave the loops and wires that go on without them. Their edge goes along unless others use it.
void erase_sides(EDGE* edge, std::vector<COEDGE*> const& going) {
    removal parts;
    if (edge) parts.take(edge);
    for (COEDGE* coedge : going) parts.take_out(coedge);
    parts.finish();
}

void erase_any(ENTITY* entity) {
    if (entity->dead()) return;
    if (is_EDGE(entity)) {
        auto* const edge = static_cast<EDGE*>(entity);
        erase_sides(edge, detail::ring(edge));
    } else if (is_COEDGE(entity)) {
        auto* const coedge = static_cast<COEDGE*>(entity);
        erase_sides(coedge->edge(), {coedge});
    } else
        entity->lose();
}

// Without memory for lists. All that a body reaches is its own, so nobody's links need mending.
class abandonment {
public:
    void take(BODY* body) {
        for_chain(body->lump(), [&](LUMP* lump) {
            for_chain(lump->shell(), [&](SHELL* shell) {
                for_chain(shell->face(),
                          [&](FACE* face) { for_chain(face->loop(), [&](LOOP* loop) { take_ring(loop->start()); }); });
                for_chain(shell->wire(), [&](WIRE* wire) { take_ring(wire->coedge()); });
            });
        });
        for_chain(body->wire(), [&](WIRE* wire) { take_ring(wire->coedge()); });
        lose(body->transform());
        lose(body);
    }

private:
    static void lose(ENTITY* entity) {
        if (entity) absorb_all([&] { entity->ENTITY::lose(); });
    }

    template <class Part, class Use>
    static void for_chain(Part* part, Use use) {
        while (part && !part->dead()) {
            Part* const next = part->next();
            use(part);
            lose(part);
            part = next;
        }
    }

    static void take_ring(COEDGE* coedge) {
        while (coedge && !coedge->dead()) {
            COEDGE *const next = coedge->next(), *const previous = coedge->previous();
            bool const isBranch = previous && previous->next() != coedge; // of a wire
            if (EDGE* const edge = coedge->edge()) {
                lose(edge);
                for (VERTEX* const vertex : {edge->start(), edge->end()}) // another body may stand on it
                    if (vertex && has_lost_edges(vertex)) lose(vertex);
            }
            lose(coedge);
            if (isBranch) take_ring(previous);
            coedge = next;
        }
    }
};

} // namespace

// Outside blocks it can't fail: nobody would take it back, and importers that ran out of memory delete what they made.
void BODY::lose() {
    if (dead()) return;
    if (BULLETIN_BOARD::current())
        erase(this);
    else if (!absorb_all([this] { erase(this); }))
        abandonment().take(this);
}

void LUMP::lose() {
    if (dead()) return;
    detail::detach(this);
    erase(this);
}

void SHELL::lose() {
    if (dead()) return;
    detail::detach(this);
    erase(this);
}

void WIRE::lose() {
    if (dead()) return;
    detail::detach(this);
    erase(this);
}

void FACE::lose() {
    if (dead()) return;
    detail::detach_face(this);
    erase(this);
}

void LOOP::lose() {
    if (dead()) return;
    detail::touch(face());
    detail::detach(this);
    erase(this);
}

void COEDGE::lose() {
    if (dead()) return;
    detail::unlink(this);
    detail::leave_edge(this);
    ENTITY::lose();
}

outcome api_del_entity(ENTITY* entity, TolmOptions const*) {
    return api_call("api_del_entity", [&] {
        detail::need(entity);
        erase_any(entity);
    });
}

outcome api_delent(ENTITY* entity, TolmOptions const*) {
    return api_call("api_delent", [&] {
        detail::need(entity);
        erase_any(entity);
    });
}

outcome api_del_entity_list(ENTITY_LIST const& entities, TolmOptions const*) {
    // Not one block: what could be deleted stays deleted when another entry fails.
    outcome first_failure = api_call("api_del_entity_list", [] {});
    if (!first_failure.ok()) return first_failure;
    for (ENTITY* entity : entities)
        if (outcome const result = api_del_entity(entity); first_failure.ok()) first_failure = result;
    return first_failure;
}

outcome api_remove_face(FACE* face, TolmOptions const*) {
    return api_call("api_remove_face", [&] {
        detail::need(face);
        face->lose();
    });
}

void sg_remove_face_from_body(FACE* face, int) {
    TOLMExceptionCheck("sg_remove_face_from_body");
    if (face) face->lose();
}

void kf(FACE* face, int) {
    if (!face || face->dead()) return;
    detail::detach_face(face);
    removal parts;
    parts.take(face);
    parts.finish(true);
}

void remove_loop(LOOP* loop) {
    if (loop) loop->lose();
}
