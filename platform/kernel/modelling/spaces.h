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
    explicit spaces(ENTITY_LIST const& faces);
    bool parts_nothing(FACE*) const;
    bool parts_cells  (FACE*) const;                        // material on both sides, which hangs together nowhere
private:
    struct space { int material = 0, outside = 0; };        // how many faces say that it is that

    std::size_t at(FACE*, bool front) const;                // of m_spaces; the back is where a single-sided face has its material
    bool        is_material(std::size_t i) const { return m_spaces[i].material > 0 && m_spaces[i].material >= m_spaces[i].outside; }

    std::unordered_map<FACE*, std::size_t> m_places;
    std::vector<std::size_t>               m_space_of;      // of each back and front
    std::vector<space>                     m_spaces;
};

} // namespace detail
