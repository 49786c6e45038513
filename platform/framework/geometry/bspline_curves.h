#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/framework/base/points.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/knots.h"

#pragma GCC visibility push(default)

namespace framework_detail {
template <class Point> class weight_point {
public:
    weight_point() = default;                                 // origin, weight 1
    weight_point(Point const& coords, double weight, bool ordinary = true)    // false: coords are multiplied by the weight
        : coords_(coords), weight_(weight) { if (!ordinary) coords_.Divide(weight); }
    Point const& GetCoords() const { return coords_; }
    double GetWeight() const { return weight_; }
private:
    Point coords_;
    double weight_ = 1.0;
};
template <class Point> Point operator-(weight_point<Point> const& a, weight_point<Point> const& b) {    // of the coordinates
    return a.GetCoords() - b.GetCoords();
}
}
using VORNWeightPoint3D    = framework_detail::weight_point<VORNPoint3D>;
using VORNWeightPoint2D    = framework_detail::weight_point<VORNPoint2D>;
using VORNPolygonWeight3D  = std::vector<VORNWeightPoint3D>;
using VORNPolygonWeight2D  = std::vector<VORNWeightPoint2D>;

// A B-spline curve as plain data: knots and poles in ordinary coordinates, never multiplied by their weights.
//
// A periodic definition is an ordinary curve over its full knot list whose ends meet; the flag is only carried.
// Counts that do not fit together are kept as they are: whoever builds a curve from them refuses them.
class VORNBSplineDef {                                        // what 2-D and 3-D definitions share
public:
    virtual ~VORNBSplineDef() = default;
    int degree() const { return knots_.degree(); }
    Gk_Partition const& knots() const { return knots_; }
    Gk_Domain domain() const { return knots_.domain(); }
    bool isPeriodic() const { return periodic_; }             // the flag given at construction
    bool isClampedEnds() const { return knots_.isClamped(); }
    void apply(Gk_LinMap map);                                // C(t) becomes C(map(t))
protected:
    VORNBSplineDef() = default;
    VORNBSplineDef(Gk_Partition knots, bool periodic) : knots_(std::move(knots)), periodic_(periodic) {}
    VORNBSplineDef(VORNBSplineDef const&) = default;
    VORNBSplineDef(VORNBSplineDef&&) = default;
    VORNBSplineDef& operator=(VORNBSplineDef const&) = default;
    VORNBSplineDef& operator=(VORNBSplineDef&&) = default;
    virtual void reversePoles() = 0;
private:
    Gk_Partition knots_;
    bool periodic_ = false;
};

namespace framework_detail {
template <class Pole> class pole_curve : public VORNBSplineDef {
public:
    bool isDefined() const { return !poles_.empty(); }
    bool isRational() const {                                 // a weight differs from 1
        return std::any_of(poles_.begin(), poles_.end(), [](Pole const& pole) { return pole.GetWeight() != 1.0; });
    }
    std::vector<Pole>& controlPoints() { return poles_; }
    std::vector<Pole> const& controlPoints() const { return poles_; }
    Pole& controlPoint(int i) { return poles_[i]; }
    Pole const& controlPoint(int i) const { return poles_[i]; }
protected:
    pole_curve() = default;
    pole_curve(Gk_Partition knots, std::vector<Pole> poles, bool periodic)
        : VORNBSplineDef(std::move(knots), periodic), poles_(std::move(poles)) {}
    void reversePoles() override { std::reverse(poles_.begin(), poles_.end()); }
private:
    std::vector<Pole> poles_;
};
}

// The array constructors copy; weights may be null.
class VORNBSplineDef3D : public framework_detail::pole_curve<VORNWeightPoint3D> {
public:
    VORNBSplineDef3D() = default;                             // empty
    VORNBSplineDef3D(Gk_Partition knots, VORNPolygonWeight3D poles, bool periodic)
        : pole_curve(std::move(knots), std::move(poles), periodic) {}
    VORNBSplineDef3D(int degree, int poleCount, double const* poles, int knotCount, double const* knots,
                     int const* multiplicities, double const* weights, bool periodic);
    VORNBSplineDef3D Copy() const { return *this; }
};
class VORNBSplineDef2D : public framework_detail::pole_curve<VORNWeightPoint2D> {    // the same with two doubles a pole
public:
    VORNBSplineDef2D() = default;
    VORNBSplineDef2D(Gk_Partition knots, VORNPolygonWeight2D poles, bool periodic)
        : pole_curve(std::move(knots), std::move(poles), periodic) {}
    VORNBSplineDef2D(int degree, int poleCount, double const* poles, int knotCount, double const* knots,
                     int const* multiplicities, double const* weights, bool periodic);
    VORNBSplineDef2D Copy() const { return *this; }
};
class VORNBSpline2D : public VORNBSplineDef2D {               // a working copy
public:
    explicit VORNBSpline2D(VORNBSplineDef2D definition) : VORNBSplineDef2D(std::move(definition)) {}
};

#pragma GCC visibility pop
