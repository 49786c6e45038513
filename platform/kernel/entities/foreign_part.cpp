/*
 * Carries the unread rest of an entity's record from reading to saving. Reading splits it into
 * texts and entity pointers; writing merges the two again in the old order, identifiers going out
 * by a call of their own.
 */
#include "platform/kernel/entities/foreign_part.h"

#include "platform/kernel/entities/record_streams.h"

namespace detail {

// No file may name this class, so it is not registered, and its code is a fixed one.
static constinit int foreign_part_type = 2;

class_record const& record_of(foreign_part const*) {
    static METHOD_TABLE methods;
    // Built at the first call, so the order in which files are initialised does not matter.
    static class_record const record{"foreign_part", foreign_part_type, methods};
    return record;
}

bool foreign_part::is_one(ENTITY const* entity) { return entity->identity() == foreign_part_type; }

foreign_part* foreign_part::of(ENTITY const* entity) {
    ATTRIB* attribute = entity->first_attribute();
    while (attribute && !is_one(attribute)) attribute = attribute->next();
    // The loop ends at a match or at null, and null stays null through the cast.
    return static_cast<foreign_part*>(attribute);
}

void foreign_part::read_items() {
    auto& reader = record_reader::current();
    while (!reader.ended()) {
        if (reader.kind() == '#') {
            m_items.emplace_back("#");
            // Each "#" needs exactly one reference, in the same order: 5 # 7 # gives four items
            // and two references.
            m_references.push_back(static_cast<ENTITY*>(read_ptr()));
        } else {
            auto const item = reader.item();
            check_item(item); // it will be written back as it stands
            m_items.emplace_back(item);
        }
    }
}

void foreign_part::write_identifiers() const {
    for (auto const& identifier : m_identifiers) record_writer::current().begin_item() += identifier;
}

void foreign_part::write_items(ENTITY_LIST& save_list) const {
    // Moves on only at a "#", so the second "#" gets the second reference.
    auto reference = m_references.begin();
    for (auto const& item : m_items) {
        if (item == "#")
            write_ptr(*reference++, save_list);
        else
            record_writer::current().begin_item() += item;
    }
}
} // namespace detail
