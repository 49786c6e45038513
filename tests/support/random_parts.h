#pragma once

#include <vector>

#include "platform/kernel/entities/solid.h"
#include "tests/support/real_parts.h"

#pragma GCC visibility push(default)

// Parts of chance, in millimetres, each with the area and the volume that formulas give. A seed always makes the same one.
//
//     random_part const part = random_kinds()[3].make(42);
//     volumeOf(part.body) == part.volume
struct random_part {
    BODY* body;
    double area, volume;
};
struct random_kind {
    char const* name;
    random_part (*make)(unsigned seed);
};
std::vector<random_kind> const& random_kinds();
std::vector<random_kind> const& free_form_kinds();

#pragma GCC visibility pop
