#pragma once

#include "platform/kernel/runtime/numbers.h"
#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"

#pragma GCC visibility push(default)

namespace detail {

// Base of what stands in a singly linked chain below one owner: faces, loops, shells, lumps and wires.
//
// Repairs take thousands of them out, one by one. So whoever is put behind another one also notes who stands before it.
template <class Self>
class chain_entity : public entity_class<Self, ENTITY> {
public:
    Self* next(PAT_NEXT_TYPE = 0) const { return m_next; }
    void  set_next(Self* next, int = TRUE);
    Self* previous() const;                                 // null: the first one, or not noted; then search from the start

    void fix_common(ENTITY** array, SCAN_TYPE);

protected:
    void empty_links() override;

    Self* m_next = nullptr;

private:
    void note_next(Self* next);

    Self* m_previous = nullptr;
};

template <class Self>
Self* chain_entity<Self>::previous() const
{
    return m_previous && m_previous->m_next == this ? m_previous : nullptr;
}

template <class Self>
void chain_entity<Self>::note_next(Self* next)
{
    if (m_next && m_next->m_previous == this) {
        m_next->before_change();
        m_next->m_previous = nullptr;
    }
    m_next = next;
    if (next) {
        next->before_change();
        next->m_previous = static_cast<Self*>(this);
    }
}

template <class Self>
void chain_entity<Self>::set_next(Self* next, int)
{
    this->before_change();
    note_next(next);
}

template <class Self>
void chain_entity<Self>::fix_common(ENTITY** array, SCAN_TYPE scan)
{
    entity_class<Self, ENTITY>::fix_common(array, scan);
    if (m_next) m_next->m_previous = static_cast<Self*>(this);
}

template <class Self>
void chain_entity<Self>::empty_links()
{
    note_next(nullptr);
    m_previous = nullptr;
    entity_class<Self, ENTITY>::empty_links();
}

// Makes a constructed entity the owner of a whole chain that it was given. Wrong links may have made a circle of it.
template <class Child, class Owner>
void own_chain(Child* first, Owner* owner, void (Child::*set_owner)(Owner*, int))
{
    for (Child* child = first; child && child->owner() != owner; child = child->next()) (child->*set_owner)(owner, TRUE);
}
}

#pragma GCC visibility pop
