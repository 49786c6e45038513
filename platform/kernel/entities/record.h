#pragma once

#include <cstddef>
#include <string>

#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/entity.h"

#pragma GCC visibility push(default)

void write_id_level(char const* identifier, int level);     // identifiers: letters, digits, '_', '-'
void write_int(int value);
void write_real(double value);
void write_literal(char const* text, int = 0);
void write_ptr(ENTITY* entity, ENTITY_LIST& save_list);     // puts it on the list when it is not there

int         read_int();
double      read_real();                                    // takes an int too
std::string read_text();
void        read_string(char* buffer, std::size_t size);    // cut to fit, always terminated
template <std::size_t N> void read_string(char (&buffer)[N]) { read_string(buffer, N); }
void*       read_ptr();                                     // a disguised number
bool        record_ended();

namespace detail { template <class Entity> Entity* entity_of_class(ENTITY* entity); }
ENTITY* read_array(ENTITY** array, void const* stored);     // the entity it stands for; null for a null reference
template <class Entity>
Entity* read_array(ENTITY** array, Entity* stored)          // the same for a typed field
{
    return detail::entity_of_class<Entity>(read_array(array, static_cast<void const*>(stored)));
}

template <class T> void write_value(T const& value);
template <class T> void read_value(T& value);

#pragma GCC visibility pop
