#include "platform/kernel/entities/copy.h"

#include <vector>

#include "platform/kernel/entities/collection.h"
#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/record_streams.h"
#include "platform/kernel/runtime/blocks.h"

ENTITY* pointer_map::find(ENTITY const* original) const {
    auto const found = m_copies.find(original);
    return found == m_copies.end() ? nullptr : found->second;
}

void pointer_map::add(ENTITY const* original, ENTITY* copy) { m_copies.insert_or_assign(original, copy); }

// The call around it deletes what a failure leaves unfinished.
void copy_entities(ENTITY_LIST const& originals, ENTITY_LIST& copies, SCAN_TYPE scan) {
    std::vector<ENTITY*> made;
    int asked_for = 0;
    check_outcome(api_call("copy_entities", [&] {
        ENTITY_LIST scanned;
        for (ENTITY* original : originals) scanned.add(original);
        asked_for = scanned.count();
        for (int i = 0; i < scanned.count(); ++i) scanned[i]->copy_scan(scanned, scan, i < asked_for);

        pointer_map map;
        for (int i = 0; i < scanned.count(); ++i) {
            made.push_back(scanned[i]->copy_data(scanned, &map, i < asked_for, scan));
            map.add(scanned[i], made.back());
        }
        detail::reference_pass const pass(made.data(), made.size());
        for (ENTITY* copy : made) copy->fix_pointers(made.data(), scan);

        ENTITY_LIST all;
        for (ENTITY* copy : made) all.add(copy);
        detail::settle_copied_vertices(all);
        detail::join_collections(all);
    }));
    for (int i = 0; i < asked_for; ++i) copies.add(made[i]);
}
