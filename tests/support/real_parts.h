#pragma once

#include <array>
#include <vector>

#include "platform/kernel/entities/solid.h"

#pragma GCC visibility push(default)

// Parts as workshops make them, in millimetres, each with the area and the volume that plain formulas give.
struct real_part {
    char const* name;
    BODY* (*make)();
    double area, volume;
};
std::vector<real_part> const& real_parts();

// A corner of an outline, and how it goes on to the next one: straight; in an arc, which turns left when `bend`, the
// tangent of a quarter of its angle, is positive; or as a cubic with two poles between the corners.
struct outline_corner {
    double x, y;
    double bend = 0;
    std::vector<std::array<double, 2>> poles{};
};
using outline = std::vector<outline_corner>;                         // counter-clockwise


// A hole from the top of a plate: `sink` deep is its 90 degree countersink, `depth` deep a blind one down to where its end
// begins. That is flat, or goes on for `tip` to a point, bent as an outline is.
struct bore { double x, y, radius, sink = 0, depth = 0, tip = 0, bend = 0; };

BODY* make_plate (outline const&, double height, std::vector<bore> const& = {});     // on z = 0
BODY* make_turned(outline const&);                                   // about the z axis; x is the radius, y the height

struct measures { double area, volume; };
measures plate_measures (outline const&, double height, std::vector<bore> const& = {});
measures turned_measures(outline const&);

#pragma GCC visibility pop
