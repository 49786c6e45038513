#pragma once

#include "platform/framework/base/points.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/handles.h"

#pragma GCC visibility push(default)

class Gk_Ray3 {                                               // a point of a curve with its tangent
public:
    Gk_Ray3(VORNPoint3D const& position, VORNPoint3D const& direction) : position_(position), direction_(direction) {}
    VORNPoint3D const& pos() const { return position_; }
    VORNPoint3D const& dir() const { return direction_; }     // the first derivative
private:
    VORNPoint3D position_, direction_;
};

class Gk_Arc3 {                                               // a curve over a finite domain
public:
    Gk_Arc3() = default;
    Gk_Arc3(VORNCurve3DHandle const& curve, Gk_Domain const& domain) : curve_(curve), domain_(domain) {}
    Gk_Ray3 frame(double t) const;
    Gk_Ray3 nearest(VORNPoint3D const& point) const;          // never leaves the domain
private:
    VORNCurve3DHandle curve_;
    Gk_Domain domain_;
};

class Gk_Jordon {                                             // a piece of a face's boundary, seen as its arc
public:
    explicit Gk_Jordon(Gk_Arc3 const& arc, Gk_Surface3Handle const& = {}, VORNCurve2DHandle const& = {}, int = 0) : arc_(arc) {}
    Gk_Ray3 frame(double t) const { return arc_.frame(t); }
    Gk_Ray3 nearest(VORNPoint3D const& point) const { return arc_.nearest(point); }
private:
    Gk_Arc3 arc_;
};

#pragma GCC visibility pop
