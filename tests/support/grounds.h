#pragma once

#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/quadric.h"
#include "platform/kernel/geometry/surface.h"

// Surfaces of each kind, to lay loops on: open, closed one way, with poles, and closed both ways.
inline QEBunit_vector const up(0, 0, 1);
inline plane const  flat({0, 0, 0}, up);
inline cone const   tube(ellipse({0, 0, 0}, up, {2, 0, 0}, 1.0), 0.0, 1.0);
inline sphere const ball({0, 0, 0}, 2.0);
inline torus const  tyre({0, 0, 0}, up, 5, 2);

inline struct {
    char const*    name;
    surface const& ground;
} const grounds[] = {{"plane", flat}, {"cylinder", tube}, {"sphere", ball}, {"torus", tyre}};
