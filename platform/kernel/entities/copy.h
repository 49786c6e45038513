#pragma once

#include <vector>

#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"

#pragma GCC visibility push(default)

class pointer_map {                                         // from the originals of one copy to the copies made so far
public:
    pointer_map(ENTITY_LIST const& originals, std::vector<ENTITY*> const& copies) : m_originals(originals), m_copies(copies) {}
    ENTITY* find(ENTITY const* original) const;             // null: not copied
private:
    ENTITY_LIST const&          m_originals;
    std::vector<ENTITY*> const& m_copies;                   // in the order of the originals
};
void copy_entities(ENTITY_LIST const& originals, ENTITY_LIST& copies, SCAN_TYPE = scan_copy);

#pragma GCC visibility pop
