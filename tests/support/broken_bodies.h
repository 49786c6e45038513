#pragma once

#include "platform/kernel/entities/edge.h"
#include "platform/kernel/entities/face.h"

#pragma GCC visibility push(default)

// One deliberate fault each, put into a sound body. They return the part that is at fault.

EDGE* make_short_start(EDGE*, double length);            // the edge's first stretch becomes an edge of its own

#pragma GCC visibility pop
