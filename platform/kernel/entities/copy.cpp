/*
 * Copies a set of entities together in phases: gather what goes along, copy the data, then
 * redirect links among the copies. The phases rely on one numbering, in which the copy of
 * scanned[i] is made[i].
 */
#include "platform/kernel/entities/copy.h"

#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/record_streams.h"
#include "platform/kernel/runtime/blocks.h"

ENTITY* pointer_map::find(ENTITY const* original) const {
    int const position = m_originals.lookup(original);
    // The copies are still growing while this is asked: with three made, an original at position 5
    // gives null until its turn has come.
    return position >= 0 && position < static_cast<int>(m_copies.size()) ? m_copies[position] : nullptr;
}

// The call around it deletes what a failure leaves unfinished.
void copy_entities(ENTITY_LIST const& originals, ENTITY_LIST& copies, SCAN_TYPE scan) {
    std::vector<ENTITY*> made;
    int returned = 0;
    check_outcome(api_call("copy_entities", [&] {
        ENTITY_LIST scanned;
        for (ENTITY* original : originals) scanned.add(original);
        returned = scanned.count();
        if (scan != scan_copy_alone) add_owned_members(scanned);
        int const asked_for = scanned.count();
        // The count is read anew on each pass, since copy_scan may append entities that need
        // scanning too.
        for (int i = 0; i < scanned.count(); ++i) scanned[i]->copy_scan(scanned, scan, i < asked_for);

        pointer_map map(scanned, made);
        made.reserve(scanned.count());
        for (int i = 0; i < scanned.count(); ++i)
            made.push_back(scanned[i]->copy_data(scanned, &map, i < asked_for, scan));
        detail::reference_pass const pass(made.data(), made.size());
        // Waits until the last copy exists, because a link may lead to one made later.
        for (ENTITY* copy : made) copy->fix_pointers(made.data(), scan);
        detail::settle_copied_vertices(made);
        detail::join_collections(made);
    }));
    // What was asked for stands first in the list; copies of things that were pulled in are not
    // returned.
    for (int i = 0; i < returned; ++i) copies.add(made[i]);
}
