#pragma once

#include "platform/framework/base/points.h"
#include "platform/framework/geometry/handles.h"
#include "platform/framework/geometry/bspline_curves.h"

#pragma GCC visibility push(default)

class VORNLineDef3D {
 public:
  VORNLineDef3D() = default;                  // empty
  VORNLineDef3D(VORNPoint3D const& root, VORNPoint3D const& direction);
  bool isDefined() const;
  VORNPoint3D const& rootPoint() const;
  VORNPoint3D const& direction() const;       // its length is the speed: point(s) = root + s * direction
};
class VORNEllipseDef3D {
 public:
  VORNEllipseDef3D() = default;
  VORNEllipseDef3D(VORNPoint3D const& center, VORNPoint3D const& majorAxis, VORNPoint3D const& minorAxis);
  bool isDefined() const;
  VORNPoint3D const& center() const;
  VORNPoint3D const& majorAxis() const;       // lengths are the radii; angle 0 lies on the major axis,
  VORNPoint3D const& minorAxis() const;       // and the angle grows towards the minor axis
  double radiusRatio() const;                 // |minor| / |major|
  VORNPoint3D normal() const;                 // unit vector of major x minor
};
class VORNBSCurveDef3D {
 public:
  VORNBSCurveDef3D() = default;
  explicit VORNBSCurveDef3D(VORNBSplineDef3D const& spline);
  VORNBSplineDef3D& getData() const;          // changeable through a const definition
 private:
  mutable VORNBSplineDef3D m_spline;
};
class VORNBSCurveDef2D {
 public:
  VORNBSCurveDef2D() = default;
  explicit VORNBSCurveDef2D(VORNBSplineDef2D const& spline);
  VORNBSplineDef2D const& getData() const;
};
struct VORNIntersectionCurveDef3D {           // the curve in which two surfaces meet
  Gk_Surface3Handle first, second;
  VORNBSplineDef3D spline;                    // its 3-D form
};
struct VORNSPCurveDef3D {                     // a parameter curve laid on a surface
  Gk_Surface3Handle surface;
  VORNCurve2DHandle pcurve;
  VORNBSplineDef3D spline;                    // its 3-D form
};

#pragma GCC visibility pop
