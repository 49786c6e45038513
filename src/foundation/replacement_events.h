#pragma once

#include "foundation/export.h"

class EDGE;
class VERTEX;

// Tell the framework that an entity has given way to another. Silent when either is null or both are one.
VORN_TOLM_EXPORT void VORNTolmVertexEndProcessEntityEventFire(VERTEX* replaced, VERTEX* replacement);
VORN_TOLM_EXPORT void VORNTolmEdgeEndProcessEntityEventFire(EDGE* replaced, EDGE* replacement);
