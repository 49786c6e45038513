#include "platform/kernel/entities/solid.h"

#include <vector>

#include "platform/kernel/entities/transform_pass.h"
#include "platform/kernel/modelling/links.h"
#include "platform/kernel/modelling/tracks.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(WIRE, ENTITY, "wire");
REGISTER_ENTITY_CLASS(SHELL, ENTITY, "shell");
REGISTER_ENTITY_CLASS(LUMP, ENTITY, "lump");
REGISTER_ENTITY_CLASS(BODY, ENTITY, "body");

// Wires.

// Neighbours in a wire may name each other by either link.
WIRE::WIRE(COEDGE* first, WIRE* next) : m_coedge(first) {
    set_next(next);
    std::vector<COEDGE*> open{first};
    while (!open.empty()) {
        COEDGE* const coedge = open.back();
        open.pop_back();
        if (!coedge || coedge->owner() == this) continue;
        coedge->set_wire(this);
        open.push_back(coedge->previous());
        open.push_back(coedge->next());
    }
}

ENTITY* WIRE::owner() const { return m_shell ? static_cast<ENTITY*>(m_shell) : m_body; }

// Shells.

SHELL::SHELL(FACE* first, SHELL* next) : m_face(first) {
    set_next(next);
    detail::own_chain(first, this, &FACE::set_shell);
}

// The note of the last face stands when one face was taken off or put on in front; else the chain is another one.
void SHELL::set_face(FACE* face, int) {
    before_change();
    bool const one_less = m_face && face && m_face->next() == face && m_known_last != m_face;
    bool const one_more = m_face && face && face->next() == m_face;
    if (!one_less && !one_more) m_known_last = nullptr;
    m_face = face;
}

FACE* SHELL::last_face() const {
    FACE* const known = m_known_last && m_known_last->shell() == this ? m_known_last : m_face;
    FACE* last = known;
    for (FACE* const face : detail::on_chain(known)) last = face; // ends where wrong links made a circle, too
    return last;
}

ENTITY* SHELL::owner() const { return m_lump; }

void SHELL::empty_links() {
    m_known_last = nullptr;
    chain_entity::empty_links();
}

// A border is free unless another coedge runs along it. The edge at a pole is a point and has no other side.
static bool has_free_border(LOOP const* loop) {
    for (COEDGE const* const coedge : detail::on_ring(loop)) {
        bool const partnered = coedge->partner() && coedge->partner() != coedge;
        if (!partnered && coedge->edge() && !detail::is_point(coedge->edge())) return true;
    }
    return false;
}

bool SHELL::is_closed() const {
    for (FACE const* face : detail::on_chain(m_face)) {
        bool is_bounded = false; // a damaged face may have a loop without coedges
        for (LOOP const* loop : detail::on_chain(face->loop())) {
            if (has_free_border(loop)) return false;
            is_bounded |= loop->start() != nullptr;
        }
        if (is_bounded) continue;
        if (surface const* const ground = detail::surface_of(face); !ground || !detail::is_whole(*ground)) return false;
    }
    return m_face != nullptr;
}

// Lumps.

LUMP::LUMP(SHELL* first, LUMP* next) : m_shell(first) {
    set_next(next);
    detail::own_chain(first, this, &SHELL::set_lump);
}

ENTITY* LUMP::owner() const { return m_body; }

// Bodies.

BODY::BODY(LUMP* first) : m_lump(first) { detail::own_chain(first, this, &LUMP::set_body); }

BODY::BODY(WIRE* first) : m_wire(first) {
    for (WIRE* wire = first; wire && wire->owner() != this; wire = wire->next()) {
        wire->set_shell(nullptr);
        wire->set_body(this);
    }
}

int BODY::apply_transform(QEBtransf const& transform, ENTITY_LIST& done, int, int) {
    return detail::transform_once(this, transform, done, [&] {
        if (!m_transform) set_transform(new TRANSFORM);
        *m_transform *= transform;
    });
}
