#pragma once

#include <vector>

#include "platform/framework/base/points.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/knots.h"

#pragma GCC visibility push(default)

namespace detail {
template <class Point>
class weight_point {
 public:
  weight_point() = default;                                                // origin, weight 1
  weight_point(Point const& coords, double weight, bool ordinary = true);  // false: coords are multiplied by the weight
  Point const& GetCoords() const;
  double GetWeight() const;
};
template <class Point>
Point operator-(weight_point<Point> const& a, weight_point<Point> const& b);   // of the coordinates; has Length()
}
using VORNWeightPoint3D    = detail::weight_point<VORNPoint3D>;
using VORNWeightPoint2D    = detail::weight_point<VORNPoint2D>;
using VORNPolygonWeight3D  = std::vector<VORNWeightPoint3D>;
using VORNPolygonWeight2D  = std::vector<VORNWeightPoint2D>;

class VORNBSplineDef {                        // what 2-D and 3-D definitions share
 public:
  virtual ~VORNBSplineDef() = default;
  int degree() const;
  Gk_Partition const& knots() const;
  Gk_Domain domain() const;                   // knots().domain()
  bool isPeriodic() const;                    // the flag given at construction
  bool isClampedEnds() const;
  void apply(Gk_LinMap map);                  // C(t) becomes C(map(t))
 protected:
  VORNBSplineDef() = default;
  VORNBSplineDef(Gk_Partition const& knots, bool periodic);
  virtual void reversePoles() = 0;
};

namespace detail {
template <class Pole>
class pole_curve : public VORNBSplineDef {
 public:
  bool isDefined() const;                     // has poles
  bool isRational() const;                    // a weight differs from 1
  std::vector<Pole>& controlPoints();
  std::vector<Pole> const& controlPoints() const;
  Pole& controlPoint(int i);
  Pole const& controlPoint(int i) const;
 protected:
  pole_curve() = default;
  pole_curve(Gk_Partition const& knots, std::vector<Pole> const& poles, bool periodic);
  void reversePoles() override;
};
}

class VORNBSplineDef3D : public detail::pole_curve<VORNWeightPoint3D> {
 public:
  VORNBSplineDef3D() = default;               // empty
  VORNBSplineDef3D(Gk_Partition const& knots, VORNPolygonWeight3D const& poles, bool periodic);
  VORNBSplineDef3D(int degree, int poleCount, double const* poles, int knotCount, double const* knots,
                   int const* multiplicities, double const* weights, bool periodic);
  VORNBSplineDef3D Copy() const;
};
class VORNBSplineDef2D : public detail::pole_curve<VORNWeightPoint2D> {
 public:                                      // as VORNBSplineDef3D, with two doubles a pole
  VORNBSplineDef2D() = default;
  VORNBSplineDef2D(Gk_Partition const& knots, VORNPolygonWeight2D const& poles, bool periodic);
  VORNBSplineDef2D(int degree, int poleCount, double const* poles, int knotCount, double const* knots,
                   int const* multiplicities, double const* weights, bool periodic);
  VORNBSplineDef2D Copy() const;
};
class VORNBSpline2D : public VORNBSplineDef2D {           // a working copy
 public:
  explicit VORNBSpline2D(VORNBSplineDef2D const& definition);
};

#pragma GCC visibility pop
