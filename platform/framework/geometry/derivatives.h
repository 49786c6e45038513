#pragma once

#include <vector>

#include "platform/framework/base/points.h"

#pragma GCC visibility push(default)

namespace detail {
template <class Point>
class derivative_set {
 public:
  explicit derivative_set(int size);          // size entries: position, first, second ... derivative
  int size() const;
  Point& operator[](int i);
  Point const& operator[](int i) const;
  Point const& location() const;              // entry 0
  Point const& derivative(int order) const;   // entry order
};
}
using VORNCurveDerivatives3D = detail::derivative_set<VORNPoint3D>;
using VORNCurveDerivatives2D = detail::derivative_set<VORNPoint2D>;

using VORNMatrixOfVORNPoint3D = std::vector<std::vector<VORNPoint3D>>;

class Gk_Flat3 {                              // point, partial derivatives and normal of a surface
 public:
  explicit Gk_Flat3(int size = 2);            // size x size entries, all zero
  int uSize() const;
  VORNPoint3D& elem(int i, int j);            // derivative of order i in u and j in v; (0, 0) is the point
  VORNPoint3D const& elem(int i, int j) const;
  void flipNormal();
  bool isFlipped() const;
  VORNPoint3D normal() const;
};

class Gk_SurfacePole {                        // a line of the parameter space that the surface maps to one point
 public:
  Gk_SurfacePole() = default;
  Gk_SurfacePole(VORNPoint3D const& point, VORNPoint2D const& first, VORNPoint2D const& second);
  VORNPoint3D const& point() const;
  VORNPoint2D const& first() const;
  VORNPoint2D const& second() const;
};

#pragma GCC visibility pop
