#pragma once

#include "platform/framework/base/points.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/handles.h"
#include "platform/framework/geometry/curve_definitions.h"

#pragma GCC visibility push(default)

class Gk_Plane3Def {
 public:
  Gk_Plane3Def() = default;                   // empty, as for all of these
  Gk_Plane3Def(VORNPoint3D const& origin, VORNPoint3D const& uAxis, VORNPoint3D const& vAxis);
  bool isDefined() const;
  VORNPoint3D const& origin() const;
  VORNPoint3D const& uAxis() const;           // lengths are the speeds
  VORNPoint3D const& vAxis() const;
};
class Gk_Cone3Def {                           // cones and cylinders
 public:
  Gk_Cone3Def() = default;
  Gk_Cone3Def(VORNEllipseDef3D const& base, double cosine, double sine, double uScale, bool cylinder);
  bool isDefined() const;
  VORNEllipseDef3D const& base() const;       // its normal points towards the apex
  double cosine() const;                      // of the half-angle; neither is negative
  double sine() const;
  double uScale() const;                      // length along the generator for one unit of u
  bool isCylinder() const;
};
class Gk_Ellipsoid3Def {                      // spheres
 public:
  Gk_Ellipsoid3Def() = default;
  Gk_Ellipsoid3Def(VORNPoint3D const& center, VORNPoint3D const& first, VORNPoint3D const& second, VORNPoint3D const& third);
  bool isDefined() const;
  VORNPoint3D const& center() const;
  VORNPoint3D const& firstAxis() const;       // u is the longitude, from the first towards the second axis,
  VORNPoint3D const& secondAxis() const;      // v the latitude, towards the third
  VORNPoint3D const& thirdAxis() const;
};
class Gk_Torus3Def {
 public:
  Gk_Torus3Def() = default;
  Gk_Torus3Def(VORNPoint3D const& center, VORNPoint3D const& axis, VORNPoint3D const& major, double minorRadius, bool positive);
  bool isDefined() const;
  VORNPoint3D const& center() const;
  VORNPoint3D const& axis() const;
  VORNPoint3D const& major() const;           // towards the parameter origin; its length is the major radius
  double minorRadius() const;
  bool isPositive() const;                    // false: the major radius counts as negative
};
class Gk_SpunSurface3Def {                    // a profile turned about an axis
 public:
  Gk_SpunSurface3Def() = default;
  Gk_SpunSurface3Def(VORNCurve3DHandle const& profile, VORNPoint3D const& axisPoint, VORNPoint3D const& axisDirection,
                     VORNPoint3D const& third, Gk_Domain const& domain);
  Gk_SpunSurface3Def(VORNBaseCurve3DHandle const& profile, VORNPoint3D const& axisPoint, VORNPoint3D const& axisDirection,
                     VORNPoint3D const& third, Gk_Domain const& domain);
  bool isDefined() const;
  VORNCurve3DHandle const& RevolvedCurve() const;
  VORNPoint3D const& axisPoint() const;
  VORNPoint3D const& axisDirection() const;
  VORNPoint3D const& third() const;           // always the origin, read by nobody
  Gk_Domain const& domain() const;            // of the profile
};
class Gk_SweptSurface3Def {                   // a profile moved along a vector
 public:
  Gk_SweptSurface3Def() = default;
  Gk_SweptSurface3Def(VORNCurve3DHandle const& profile, VORNPoint3D const& vector);
  Gk_SweptSurface3Def(VORNBaseCurve3DHandle const& profile, VORNPoint3D const& vector);
  bool isDefined() const;
  VORNCurve3DHandle const& SweptCurve() const;
  VORNPoint3D const& vector() const;
};
class Gk_OffsetSurface3Def {
 public:
  Gk_OffsetSurface3Def() = default;
  Gk_OffsetSurface3Def(Gk_Surface3Handle const& reference, double distance);
  Gk_OffsetSurface3Def(Gk_BaseSurface3Handle const& reference, double distance);
  bool isDefined() const;
  Gk_Surface3Handle const& ReferenceSurface() const;
  double distance() const;                    // signed, along the normal of the reference surface
};

#pragma GCC visibility pop
