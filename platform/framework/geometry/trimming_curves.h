#pragma once

#include "platform/framework/base/points.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/handles.h"

#pragma GCC visibility push(default)

class Gk_Ray3 {                               // a point of a curve with its tangent
public:
    Gk_Ray3(VORNPoint3D const& position, VORNPoint3D const& direction);
    VORNPoint3D const& pos() const;
    VORNPoint3D const& dir() const;
};
class Gk_Arc3 {                               // a curve over a domain
public:
    Gk_Arc3() = default;
    Gk_Arc3(VORNCurve3DHandle const& curve, Gk_Domain const& domain);
    Gk_Ray3 frame(double t) const;
    Gk_Ray3 nearest(VORNPoint3D const& point) const;
};
class Gk_Jordon {                             // a piece of a face's boundary
public:
    explicit Gk_Jordon(Gk_Arc3 const& arc, Gk_Surface3Handle const& surface = {}, VORNCurve2DHandle const& pcurve = {}, int flag = 0);
    Gk_Ray3 frame(double t) const;              // those of the arc
    Gk_Ray3 nearest(VORNPoint3D const& point) const;
};

#pragma GCC visibility pop
