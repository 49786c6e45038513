#pragma once

#include <vector>

#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

namespace detail {
// What faces enclose together: below zero when they look inwards, as those of a cavity do. Like the volume of a whole body
// (loops.h), it is without the body's transform.
double enclosed_volume(std::vector<FACE*> const&, double accuracy);
}

#pragma GCC visibility pop
