#pragma once

#include <vector>

#include "platform/framework/base/points.h"
#include "platform/framework/base/parameters.h"

#pragma GCC visibility push(default)

namespace framework_detail {
// What an evaluation fills beside its result. Whoever evaluates fills as many entries as the set has.
template <class Point> class derivative_set {
public:
    explicit derivative_set(int size) : entries_(size) {}     // position, first, second ... derivative
    int size() const { return static_cast<int>(entries_.size()); }
    Point& operator[](int i) { return entries_[i]; }
    Point const& operator[](int i) const { return entries_[i]; }
    Point const& location() const { return entries_[0]; }
    Point const& derivative(int order) const { return entries_[order]; }
private:
    std::vector<Point> entries_;
};
}
using VORNCurveDerivatives3D = framework_detail::derivative_set<VORNPoint3D>;
using VORNCurveDerivatives2D = framework_detail::derivative_set<VORNPoint2D>;

using VORNMatrixOfVORNPoint3D = std::vector<std::vector<VORNPoint3D>>;

// Point, partial derivatives and normal of a surface.
//
// flipNormal() marks the record: the surface's own normal runs against du x dv. A second call changes nothing,
// so that a record can be used again on the same surface.
class Gk_Flat3 {
public:
    explicit Gk_Flat3(int size = 2) : size_(size), elements_(size * size) {}    // all zero
    int uSize() const { return size_; }
    VORNPoint3D& elem(int i, int j) { return elements_[i * size_ + j]; }        // derivative of order i in u and j in v;
    VORNPoint3D const& elem(int i, int j) const { return elements_[i * size_ + j]; }    // (0, 0) is the point
    void flipNormal() { flipped_ = true; }
    bool isFlipped() const { return flipped_; }
    void apply(Gk_BiLinMap const& map);                       // the record of the same surface, seen through the map
    VORNPoint3D normal() const;                               // unit vector; zero where the derivatives are parallel
private:
    int size_;
    bool flipped_ = false;
    bool turnedByMap_ = false;                                // seen so, du x dv runs the other way; the normal does not
    std::vector<VORNPoint3D> elements_;
};

class Gk_SurfacePole {                                        // a line of the parameter space that the surface maps to one point
public:
    Gk_SurfacePole() = default;
    Gk_SurfacePole(VORNPoint3D const& point, VORNPoint2D const& first, VORNPoint2D const& second)
        : point_(point), first_(first), second_(second) {}
    VORNPoint3D const& point() const { return point_; }
    VORNPoint2D const& first() const { return first_; }
    VORNPoint2D const& second() const { return second_; }
private:
    VORNPoint3D point_;
    VORNPoint2D first_, second_;
};

#pragma GCC visibility pop
