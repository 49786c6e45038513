/*
 * Sorts the two sides of each face into spaces and finds which spaces hold material. The
 * constructor does the work: it numbers the faces, joins the sides that look at each other across
 * an edge, and then lets the faces vote on what each space is. The queries just look up that
 * result, and throw for a face that was not in the list.
 */
#include "platform/kernel/modelling/spaces.h"

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/disjoint_sets.h"
#include "platform/kernel/modelling/links.h"

namespace detail {

spaces::spaces(ENTITY_LIST const& faces, ENTITY_LIST const& edges) {
    for (ENTITY* face : faces) m_places.emplace(static_cast<FACE*>(face), m_places.size());
    disjoint_sets sides(2 * m_places.size());
    for (ENTITY* entity : edges) {
        auto* const edge = static_cast<EDGE*>(entity);
        if (!edge->geometry()) continue; // nothing goes round a point
        std::vector<COEDGE*> users = ring(edge);
        std::erase_if(users, [&](COEDGE* user) { return !user->loop() || !m_places.contains(user->loop()->face()); });
        for (std::size_t i = 0; i < users.size(); ++i) {
            // They turn counter-clockwise. One against the edge has its material ahead, one along it has it behind.
            COEDGE const *const here = users[i], *const next = users[(i + 1) % users.size()];
            // A face alone at an edge is its own neighbour: with sense 0 its front is joined to
            // its back, so it parts nothing.
            std::size_t const ahead = here->sense() ? back : front, behind = next->sense() ? front : back;
            sides.join(side(here->loop()->face(), ahead), side(next->loop()->face(), behind));
        }
    }
    auto const sets = sides.sets();
    m_space_of.resize(2 * m_places.size());
    m_spaces.resize(sets.size());
    for (std::size_t i = 0; i < sets.size(); ++i)
        for (std::size_t each : sets[i]) m_space_of[each] = i;

    for (auto const& [face, place] : m_places) {
        // These cast no vote. A space that no other face bounds keeps zero counts and is not
        // material.
        if (parts_nothing(face) || (face->sides() && !face->cont())) continue;
        ++m_spaces[at(face, back)].material;
        space& before = m_spaces[at(face, front)];
        ++(face->sides() ? before.material : before.outside);
    }
}

bool spaces::parts_nothing(FACE* face) const { return at(face, back) == at(face, front); }

bool spaces::parts_cells(FACE* face) const {
    return !parts_nothing(face) && is_material(at(face, back)) && is_material(at(face, front));
}

} // namespace detail
