#pragma once

#include <cstdio>
#include <string>
#include <unordered_map>

#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/runtime/void_list.h"

#pragma GCC visibility push(default)

// tolm_printf writes to standard output, or into a running kernel_test_plan; a null file is ignored.
[[gnu::format(printf, 1, 2)]] void tolm_printf(char const* format, ...);
[[gnu::format(printf, 2, 3)]] void tolm_fprintf(std::FILE* file, char const* format, ...);

namespace detail { void capture_printing(std::string* text); }    // tolm_printf appends to it; null: no more

// Entities are printed as a class name and a small number, given at first sight. A DEBUG_LIST has the numbers of one class;
// dmap has the lists of all classes, and debug_lookup is the way through it.
class DEBUG_LIST : public kernel_object {
public:
    explicit DEBUG_LIST(char const* class_name);
    int lookup(void const* entity, int add);   // its number, from 0; added when add is set, else -1

private:
    std::unordered_map<void const*, int> m_numbers;
};

struct debug_map {
    VOID_LIST lists;                           // position by position: a DEBUG_LIST*
    VOID_LIST keys;                            //   and a VOID_LIST* of class keys
};
extern debug_map& dmap;

int debug_lookup(void const* class_key, char const* class_name, void const* entity, int add);

template<class E>
void debug_new_pointer(char const* label, E const* entity, std::FILE* file)
{
    if (entity) tolm_fprintf(file, "%s\t: %s %d\n", label, entity->type_name(), entity->lookup(1));
    else        tolm_fprintf(file, "%s\t: (null)\n", label);
}

#pragma GCC visibility pop
