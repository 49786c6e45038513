#pragma once

#include <unordered_map>

#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"

#pragma GCC visibility push(default)

class pointer_map {                                         // from the originals of one copy to the copies
public:
    ENTITY* find(ENTITY const* original) const;             // null: not copied
    void    add(ENTITY const* original, ENTITY* copy);
private:
    std::unordered_map<ENTITY const*, ENTITY*> m_copies;
};
void copy_entities(ENTITY_LIST const& originals, ENTITY_LIST& copies, SCAN_TYPE = scan_copy);

#pragma GCC visibility pop
