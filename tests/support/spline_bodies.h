#pragma once

#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/conversion.h"

// The same body on B-splines alone: all surfaces and all curves, which keep their parameters.
inline BODY* ofSplines(BODY* body) {
    convert_to_spline(body);
    return body;
}
