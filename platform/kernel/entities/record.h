#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"

#pragma GCC visibility push(default)

// What entity classes write into a model file and read back, item by item in the same order.
//
// An entity is one record: one line of items, separated by blanks.
//
//     @attrib_vda:3 @attrib_prav_vda:2 @attrib:1 #3 7 "abc"
//
// Class identifiers come first, the most derived one in front; then ints, reals, texts and references (#3: the record of
// that number, #-: null). Reading an item of another kind, or past the end of the record, raises; only the text readers
// answer an empty text at the end. All functions work on the calling thread's open record and raise when none is open.
void write_id_level(char const* identifier, int level);     // identifiers: letters, digits, '_', '-'
void write_int(int value);
void write_real(double value);                              // the shortest form that reads back the same
void write_literal(char const* text, int = 0);
void write_ptr(ENTITY* entity, ENTITY_LIST& save_list);     // puts it on the list when it is not there

int         read_int();
double      read_real();                                    // takes an int too
std::string read_text();
void        read_string(char* buffer, std::size_t size);    // cut to fit, always terminated
template <std::size_t N> void read_string(char (&buffer)[N]) { read_string(buffer, N); }
void*       read_ptr();                                     // a disguised number
bool        record_ended();

namespace detail {
// References that wait for fix_pointers: positions dressed up as pointers, null for "no entity".
inline void* disguised(std::int64_t position) { return reinterpret_cast<void*>(position + 1); }
inline std::int64_t position_in(void const* disguise) { return reinterpret_cast<std::int64_t>(disguise) - 1; }

[[noreturn]] void raise_bad_record(std::string const& what);

template <class Entity>
Entity* entity_of_class(ENTITY* entity)
{
    auto* const fitting = dynamic_cast<Entity*>(entity);
    if (entity && !fitting) raise_bad_record("a reference names an entity of another class, " + std::string(entity->type_name()));
    return fitting;
}
}
ENTITY* read_array(ENTITY** array, void const* stored);     // the entity it stands for; null for a null reference
template <class Entity>
Entity* read_array(ENTITY** array, Entity* stored)          // the same for a typed field
{
    return detail::entity_of_class<Entity>(read_array(array, static_cast<void const*>(stored)));
}

// Whole values: numbers, enumerations, texts, optional values, vectors, and every type with a write_fields and a
// read_fields of its own.
template <class T> void write_value(T const& value);
template <class T> void read_value(T& value);

void write_fields(QEBvector const&);      void read_fields(QEBvector&);
void write_fields(QEBposition const&);    void read_fields(QEBposition&);
void write_fields(QEBpar_pos const&);     void read_fields(QEBpar_pos&);
void write_fields(QEBpar_vec const&);     void read_fields(QEBpar_vec&);
void write_fields(QEBinterval const&);    void read_fields(QEBinterval&);
void write_fields(QEBtransf const&);      void read_fields(QEBtransf&);

namespace detail {
void         write_text(std::string_view text);
void         write_wide_text(std::wstring const& text);     // as UTF-8
std::wstring read_wide_text();
std::string  text_of_items(void (*write)(void const* value), void const* value);       // as a record shows them
int          read_count();                                  // never more than items are left in the record

template <class T> inline constexpr bool is_optional = false;
template <class T> inline constexpr bool is_optional<std::optional<T>> = true;
template <class T> inline constexpr bool is_vector = false;
template <class T> inline constexpr bool is_vector<std::vector<T>> = true;
}

template <class T>
void write_value(T const& value)
{
    if constexpr (std::is_enum_v<T> || std::is_same_v<T, int> || std::is_same_v<T, bool>) write_int(static_cast<int>(value));
    else if constexpr (std::is_same_v<T, double>)       write_real(value);
    else if constexpr (std::is_same_v<T, std::string>)  detail::write_text(value);
    else if constexpr (std::is_same_v<T, std::wstring>) detail::write_wide_text(value);
    else if constexpr (detail::is_optional<T>) {
        write_int(value.has_value());
        if (value) write_value(*value);
    }
    else if constexpr (detail::is_vector<T>) {
        write_int(static_cast<int>(value.size()));
        for (auto const& part : value) write_value(part);
    }
    else write_fields(value);
}

template <class T>
void read_value(T& value)
{
    if constexpr (std::is_enum_v<T>)                    value = static_cast<T>(read_int());
    else if constexpr (std::is_same_v<T, int>)          value = read_int();
    else if constexpr (std::is_same_v<T, bool>)         value = read_int() != 0;
    else if constexpr (std::is_same_v<T, double>)       value = read_real();
    else if constexpr (std::is_same_v<T, std::string>)  value = read_text();
    else if constexpr (std::is_same_v<T, std::wstring>) value = detail::read_wide_text();
    else if constexpr (detail::is_optional<T>) {
        value.reset();
        if (read_int() != 0) read_value(value.emplace());
    }
    else if constexpr (detail::is_vector<T>) {
        value.resize(detail::read_count());
        for (auto& part : value) read_value(part);
    }
    else read_fields(value);
}

#pragma GCC visibility pop
