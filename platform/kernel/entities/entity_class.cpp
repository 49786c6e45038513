/*
 * Keeps two registries, both as linked lists: the methods hung on a class, and the tree of classes
 * by identifier. Each restore_def enters itself in its parent's list when constructed and leaves
 * it when destroyed, and class_search walks down that tree one identifier at a time. One mutex
 * guards the tree; the method tables take no lock.
 */
#include "platform/kernel/entities/entity_class.h"

#include <atomic>
#include <mutex>
#include <utility>

#include "platform/kernel/entities/class_search.h"

struct METHOD_TABLE::entry {
    METHOD_ID id;
    function call;
    entry* next;
};

METHOD_TABLE::~METHOD_TABLE() {
    while (m_first) delete std::exchange(m_first, m_first->next);
}

static bool same(METHOD_ID const& a, METHOD_ID const& b) {
    return std::strcmp(a.method(), b.method()) == 0 && std::strcmp(a.argument_type(), b.argument_type()) == 0;
}

int METHOD_TABLE::add(METHOD_ID const& id, function call) {
    for (entry* known = m_first; known; known = known->next)
        if (same(known->id, id)) {
            // Replacing in place keeps one entry for each id.
            known->call = call;
            return 0;
        }
    m_first = new entry{id, call, m_first};
    return 1;
}

METHOD_TABLE::function METHOD_TABLE::find(METHOD_ID const& id) const {
    for (entry const* known = m_first; known; known = known->next)
        if (same(known->id, id)) return known->call;
    // On null, call_method() goes on to the parent class.
    return nullptr;
}

// Libraries may load on one thread while another restores a model.
static std::mutex& registrations() {
    static std::mutex& mutex = *new std::mutex; // classes leave as late as the process ends
    return mutex;
}

static std::atomic<int> next_type{3}; // 1 is ENTITY, 2 the part of an entity that no known class has

restore_def::restore_def(restore_def*& siblings, char const* identifier, int& type, ENTITY* (*restore)(),
                         restore_def* const* subclasses)
    : m_siblings(siblings), m_identifier(identifier), m_restore(restore), m_subclasses(subclasses) {
    std::lock_guard const lock(registrations());
    // A type that already has a number keeps it; the first class to register gets 3, the next 4.
    if (type == 0) type = next_type++;
    m_next = std::exchange(siblings, this); // in front: of two with one identifier the later one counts
}

restore_def::~restore_def() {
    std::lock_guard const lock(registrations());
    // Points at the link rather than the node, so the head of the list comes out like any other
    // member.
    restore_def** place = &m_siblings;
    while (*place && *place != this) place = &(*place)->m_next;
    if (*place) *place = m_next;
}

bool class_search::descend(std::string_view identifier) {
    std::lock_guard const lock(registrations());
    for (restore_def const* known = *m_subclasses; known; known = known->m_next)
        if (identifier == known->m_identifier) {
            // The next call searches below the class just found. Without a match both members stay
            // as they were, so m_restore still belongs to the last class that was found.
            m_subclasses = known->m_subclasses;
            m_restore = known->m_restore;
            return true;
        }
    return false;
}
