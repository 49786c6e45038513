#pragma once

#include <string>
#include <tuple>
#include <vector>

#include "platform/kernel/entities/attrib.h"
#include "platform/kernel/entities/entity_class.h"

#pragma GCC visibility push(default)

namespace detail {

// What a model file said about an entity beyond the classes that this program knows.
//
// It hangs on the entity like an attribute, follows its copies, and is written back in its places when the entity is
// saved: a model passes through a program that knows less without loss. Searches for attributes never find it, and it never
// moves to another entity, which may be of another class.
class foreign_part;
class_record const& record_of(foreign_part const*);
class foreign_part : public entity_class<foreign_part, ATTRIB> {
public:
    explicit foreign_part(ENTITY* owner = nullptr) : entity_class(owner) {}
    static bool          is_one(ENTITY const* entity);
    static foreign_part* of(ENTITY const* entity);          // null: none

    void add_identifier(std::string_view item) { m_identifiers.emplace_back(item); }
    void read_items();                                      // the rest of the open record
    void write_identifiers() const;
    void write_items(ENTITY_LIST& save_list) const;

    void split_owner(ENTITY*) override {}
    void merge_owner(ENTITY*, int) override {}
    void copy_owner(ENTITY*) override {}

    static constexpr auto fields()
    {
        return std::tuple(value_field("identifiers", &foreign_part::m_identifiers), value_field("items", &foreign_part::m_items),
                          link_field("references", &foreign_part::m_references));
    }

private:
    bool is_saved_with_owner(ENTITY_LIST const&) const override { return false; }

    std::vector<std::string> m_identifiers;                 // most derived first, as they stand
    std::vector<std::string> m_items;                       // a mere "#" stands for the next reference
    std::vector<ENTITY*>     m_references;
};
}

#pragma GCC visibility pop
