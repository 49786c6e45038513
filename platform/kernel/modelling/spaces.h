#pragma once

#include <cstddef>
#include <unordered_map>
#include <vector>

#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/face.h"

namespace detail {

// The spaces that faces part. Two sides of faces look into the same one when a way round edges leads from one to the other,
// so a face that ends somewhere, in a solid or outside, has one space on both sides. Around each edge the coedges must be
// sorted already.
class spaces {
public:
    spaces(ENTITY_LIST const& faces, ENTITY_LIST const& edges);
    bool parts_nothing(FACE*) const;
    bool parts_cells  (FACE*) const;                        // material on both sides, which hangs together nowhere
private:
    struct space { int material = 0, outside = 0; };        // how many faces say that it is that
    enum : std::size_t { back, front };                     // a single-sided face has its material at its back

    std::size_t side(FACE* face, std::size_t which) const { return 2 * m_places.at(face) + which; }
    std::size_t at  (FACE* face, std::size_t which) const { return m_space_of[side(face, which)]; }
    bool        is_material(std::size_t i) const { return m_spaces[i].material > 0 && m_spaces[i].material >= m_spaces[i].outside; }

    std::unordered_map<FACE*, std::size_t> m_places;
    std::vector<std::size_t>               m_space_of;      // of each side
    std::vector<space>                     m_spaces;
};

} // namespace detail
