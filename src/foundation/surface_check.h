#pragma once

#include <initializer_list>
#include <memory>

#include "platform/kernel/bspline/checks.h"

// Has the kernel look for these faults, and announces the check to the framework. Null: it found nothing.
//
// The list can name other faults than those asked for. Kernel errors pass to the caller.
std::unique_ptr<check_status_list> ko_check_surface(surface const& shape, std::initializer_list<check_status> asked,
                                                    double tolerance = 0.0);   // 0: the kernel's own
