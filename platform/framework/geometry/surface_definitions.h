#pragma once

#include "platform/framework/base/points.h"
#include "platform/framework/base/parameters.h"
#include "platform/framework/geometry/handles.h"
#include "platform/framework/geometry/curve_definitions.h"

#pragma GCC visibility push(default)

// Each definition is empty when made without arguments. One over a base curve or surface wraps it once, so that two
// questions for that piece return the same object.
class Gk_Plane3Def {
public:
    Gk_Plane3Def() = default;
    Gk_Plane3Def(VORNPoint3D const& origin, VORNPoint3D const& uAxis, VORNPoint3D const& vAxis)
        : defined_(true), origin_(origin), uAxis_(uAxis), vAxis_(vAxis) {}
    bool isDefined() const { return defined_; }
    VORNPoint3D const& origin() const { return origin_; }
    VORNPoint3D const& uAxis() const { return uAxis_; }       // lengths are the speeds
    VORNPoint3D const& vAxis() const { return vAxis_; }
private:
    bool defined_ = false;
    VORNPoint3D origin_, uAxis_, vAxis_;
};

class Gk_Cone3Def {                                           // cones and cylinders
public:
    Gk_Cone3Def() = default;
    Gk_Cone3Def(VORNEllipseDef3D const& base, double cosine, double sine, double uScale, bool cylinder)
        : base_(base), cosine_(cosine), sine_(sine), uScale_(uScale), cylinder_(cylinder) {}
    bool isDefined() const { return base_.isDefined(); }
    VORNEllipseDef3D const& base() const { return base_; }    // its normal points towards the apex
    double cosine() const { return cosine_; }                 // of the half-angle; neither is negative
    double sine() const { return sine_; }
    double uScale() const { return uScale_; }                 // length along the generator for one unit of u
    bool isCylinder() const { return cylinder_; }
private:
    VORNEllipseDef3D base_;
    double cosine_ = 1.0, sine_ = 0.0, uScale_ = 1.0;
    bool cylinder_ = false;
};

class Gk_Ellipsoid3Def {                                      // spheres
public:
    Gk_Ellipsoid3Def() = default;
    Gk_Ellipsoid3Def(VORNPoint3D const& center, VORNPoint3D const& first, VORNPoint3D const& second, VORNPoint3D const& third)
        : defined_(true), center_(center), first_(first), second_(second), third_(third) {}
    bool isDefined() const { return defined_; }
    VORNPoint3D const& center() const { return center_; }
    VORNPoint3D const& firstAxis() const { return first_; }   // u is the longitude, from the first towards the second axis,
    VORNPoint3D const& secondAxis() const { return second_; } // v the latitude, towards the third
    VORNPoint3D const& thirdAxis() const { return third_; }
private:
    bool defined_ = false;
    VORNPoint3D center_, first_, second_, third_;
};

class Gk_Torus3Def {
public:
    Gk_Torus3Def() = default;
    Gk_Torus3Def(VORNPoint3D const& center, VORNPoint3D const& axis, VORNPoint3D const& major, double minorRadius, bool positive)
        : defined_(true), center_(center), axis_(axis), major_(major), minorRadius_(minorRadius), positive_(positive) {}
    bool isDefined() const { return defined_; }
    VORNPoint3D const& center() const { return center_; }
    VORNPoint3D const& axis() const { return axis_; }
    VORNPoint3D const& major() const { return major_; }       // towards the parameter origin; its length is the major radius
    double minorRadius() const { return minorRadius_; }
    bool isPositive() const { return positive_; }             // false: the major radius counts as negative
private:
    bool defined_ = false;
    VORNPoint3D center_, axis_, major_;
    double minorRadius_ = 0.0;
    bool positive_ = true;
};

class Gk_SpunSurface3Def {                                    // a profile turned about an axis
public:
    Gk_SpunSurface3Def() = default;
    Gk_SpunSurface3Def(VORNCurve3DHandle const& profile, VORNPoint3D const& axisPoint, VORNPoint3D const& axisDirection,
                       VORNPoint3D const& third, Gk_Domain const& domain);
    Gk_SpunSurface3Def(VORNBaseCurve3DHandle const& profile, VORNPoint3D const& axisPoint, VORNPoint3D const& axisDirection,
                       VORNPoint3D const& third, Gk_Domain const& domain);
    bool isDefined() const { return profile_.IsValid(); }
    VORNCurve3DHandle const& RevolvedCurve() const { return profile_; }
    VORNPoint3D const& axisPoint() const { return axisPoint_; }
    VORNPoint3D const& axisDirection() const { return axisDirection_; }
    VORNPoint3D const& third() const { return third_; }       // always the origin, read by nobody
    Gk_Domain const& domain() const { return domain_; }       // of the profile
private:
    VORNCurve3DHandle profile_;
    VORNPoint3D axisPoint_, axisDirection_, third_;
    Gk_Domain domain_;
};

class Gk_SweptSurface3Def {                                   // a profile moved along a vector
public:
    Gk_SweptSurface3Def() = default;
    Gk_SweptSurface3Def(VORNCurve3DHandle const& profile, VORNPoint3D const& vector);
    Gk_SweptSurface3Def(VORNBaseCurve3DHandle const& profile, VORNPoint3D const& vector);
    bool isDefined() const { return profile_.IsValid(); }
    VORNCurve3DHandle const& SweptCurve() const { return profile_; }
    VORNPoint3D const& vector() const { return vector_; }
private:
    VORNCurve3DHandle profile_;
    VORNPoint3D vector_;
};

class Gk_OffsetSurface3Def {
public:
    Gk_OffsetSurface3Def() = default;
    Gk_OffsetSurface3Def(Gk_Surface3Handle const& reference, double distance);
    Gk_OffsetSurface3Def(Gk_BaseSurface3Handle const& reference, double distance);
    bool isDefined() const { return reference_.IsValid(); }
    Gk_Surface3Handle const& ReferenceSurface() const { return reference_; }
    double distance() const { return distance_; }             // signed, along the normal of the reference surface
private:
    Gk_Surface3Handle reference_;
    double distance_ = 0.0;
};

#pragma GCC visibility pop
