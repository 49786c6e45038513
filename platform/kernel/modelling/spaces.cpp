#include "platform/kernel/modelling/spaces.h"

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/modelling/disjoint_sets.h"
#include "platform/kernel/modelling/links.h"

namespace detail {

namespace {

// The next face round the edge, counter-clockwise; the same one when it is alone.
COEDGE* next_of_a_face(COEDGE* coedge) {
    COEDGE* next = coedge->partner();
    while (next && next != coedge && !next->loop()) next = next->partner();
    return next ? next : coedge;
}

} // namespace

spaces::spaces(ENTITY_LIST const& faces) {
    for (ENTITY* face : faces) m_places.emplace(static_cast<FACE*>(face), m_places.size());
    disjoint_sets sides(2 * m_places.size());
    auto const side = [&](COEDGE* coedge, bool front) { return 2 * m_places.at(coedge->loop()->face()) + front; };
    for (auto const& [face, place] : m_places)
        for (LOOP* loop : chain(face->loop()))
            for (COEDGE* coedge : ring(loop)) {
                if (!coedge->edge() || !coedge->edge()->geometry()) continue; // nothing goes round a point
                COEDGE* const next = next_of_a_face(coedge);
                if (!m_places.contains(next->loop()->face())) continue;
                // One against the edge has its material ahead, one along the edge has it behind.
                sides.join(side(coedge, !coedge->sense()), side(next, next->sense()));
            }
    auto const sets = sides.sets();
    m_space_of.resize(2 * m_places.size());
    m_spaces.resize(sets.size());
    for (std::size_t i = 0; i < sets.size(); ++i)
        for (std::size_t each : sets[i]) m_space_of[each] = i;

    for (auto const& [face, place] : m_places) {
        if (parts_nothing(face) || (face->sides() && !face->cont())) continue;
        ++m_spaces[at(face, false)].material;
        space& before = m_spaces[at(face, true)];
        ++(face->sides() ? before.material : before.outside);
    }
}

std::size_t spaces::at(FACE* face, bool front) const { return m_space_of[2 * m_places.at(face) + front]; }

bool spaces::parts_nothing(FACE* face) const { return at(face, false) == at(face, true); }

bool spaces::parts_cells(FACE* face) const {
    return !parts_nothing(face) && is_material(at(face, false)) && is_material(at(face, true));
}

} // namespace detail
