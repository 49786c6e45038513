#include "platform/kernel/entities/face.h"

#include <memory>

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/links.h"

static mmgr_start const start;
REGISTER_ENTITY_CLASS(LOOP, ENTITY, "loop");
REGISTER_ENTITY_CLASS(FACE, ENTITY, "face");

QEBbox const* entity_box_container::get_ver_box() const {
    return m_box && m_undo_count == detail::undo_count() ? m_box.get() : nullptr;
}

void entity_box_container::set_box(ENTITY*, QEBbox const* box) {
    m_box = box ? std::make_shared<QEBbox const>(*box) : nullptr;
    m_undo_count = detail::undo_count();
}

// Loops.

LOOP::LOOP(COEDGE* start, LOOP* next) : m_start(start) {
    set_next(next);
    COEDGE* coedge = start;
    for (; coedge && coedge->owner() != this; coedge = coedge->next()) coedge->set_loop(this);
    if (coedge || !start) return;
    // The ring is still open at its end, so it may go on in front of the start.
    for (coedge = start->previous(); coedge && coedge->owner() != this; coedge = coedge->previous())
        coedge->set_loop(this);
}

void LOOP::set_classification(loop_type classification) {
    if (classification == m_classification) return;
    before_change();
    m_classification = classification;
}

ENTITY* LOOP::owner() const { return m_face; }

// Faces.

FACE::FACE(LOOP* first, FACE* next, SURFACE* surface, int sense) : m_loop(first), m_sense(sense) {
    set_geometry(surface); // may raise, so others name this face only afterwards
    set_next(next);
    detail::own_chain(first, this, &LOOP::set_face);
}

// The shell's note of its last face follows what is appended, put in or taken out behind this one.
void FACE::set_next(FACE* next, int) {
    if (m_shell && next != m_next && next != m_shell->m_face) {
        FACE* last = m_shell->m_known_last;
        bool const put_in = m_next && next && next->m_next == m_next;
        bool const taken_out = m_next && m_next->m_next == next;
        if (!m_next)
            last = next;
        else if (taken_out ? last == m_next : !put_in)
            last = this;
        if (last != m_shell->m_known_last) {
            m_shell->before_change();
            m_shell->m_known_last = last;
        }
    }
    chain_entity::set_next(next);
}

FACE* FACE::next_face() const { return next(); }

void FACE::set_geometry(SURFACE* surface, int) {
    before_change();
    detail::hold(m_surface, surface);
    m_boxes.set_box();
}

void FACE::set_sense(int sense, int) {
    before_change();
    if (sense == m_sense) return;
    m_sense = sense;
    for (LOOP* const loop : detail::on_chain(m_loop))
        loop->set_classification(0); // the material lies on their other side
}

void FACE::set_bound(QEBbox* box) {
    std::unique_ptr<QEBbox> const owned(box);
    m_boxes.set_box(this, box);
}

entity_box_container& FACE::boxes() { return m_boxes; }
std::optional<sound_face_loops>& FACE::sound_loops() { return m_sound_loops; }

ENTITY* FACE::owner() const { return m_shell; }
