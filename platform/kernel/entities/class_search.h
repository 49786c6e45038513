#pragma once

#include <string_view>

#include "platform/kernel/entities/entity_class.h"

#pragma GCC visibility push(default)

// The way from ENTITY down to the deepest registered class of a record.
class class_search {
public:
    bool    descend(std::string_view identifier);           // false: the present class has no such subclass
    ENTITY* restore() const { return m_restore(); }         // an object of the present class, read from the open record

private:
    static ENTITY* plain_entity() { return new ENTITY; }

    restore_def* const* m_subclasses = &ENTITY_subclasses;
    ENTITY*           (*m_restore)() = plain_entity;
};

#pragma GCC visibility pop
