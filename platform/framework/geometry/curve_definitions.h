#pragma once

#include <utility>

#include "platform/framework/base/points.h"
#include "platform/framework/geometry/handles.h"
#include "platform/framework/geometry/bspline_curves.h"

#pragma GCC visibility push(default)

class VORNLineDef3D {
public:
    VORNLineDef3D() = default;                                // empty
    VORNLineDef3D(VORNPoint3D const& root, VORNPoint3D const& direction)
        : defined_(true), root_(root), direction_(direction) {}
    bool isDefined() const { return defined_; }
    VORNPoint3D const& rootPoint() const { return root_; }
    VORNPoint3D const& direction() const { return direction_; }    // its length is the speed: point(s) = root + s * direction
private:
    bool defined_ = false;
    VORNPoint3D root_, direction_;
};

// The lengths of the axes are the radii. Angle 0 lies on the major axis and the angle grows towards the minor one.
class VORNEllipseDef3D {
public:
    VORNEllipseDef3D() = default;
    VORNEllipseDef3D(VORNPoint3D const& center, VORNPoint3D const& majorAxis, VORNPoint3D const& minorAxis)
        : defined_(true), center_(center), major_(majorAxis), minor_(minorAxis) {}
    bool isDefined() const { return defined_; }
    VORNPoint3D const& center() const { return center_; }
    VORNPoint3D const& majorAxis() const { return major_; }
    VORNPoint3D const& minorAxis() const { return minor_; }
    double radiusRatio() const { return minor_.Length() / major_.Length(); }
    VORNPoint3D normal() const { return VORNPoint3D::VectorProduct(major_, minor_).Normalize(); }
private:
    bool defined_ = false;
    VORNPoint3D center_, major_, minor_;
};

class VORNBSCurveDef3D {
public:
    VORNBSCurveDef3D() = default;
    explicit VORNBSCurveDef3D(VORNBSplineDef3D spline) : m_spline(std::move(spline)) {}
    VORNBSplineDef3D& getData() const { return m_spline; }    // changeable through a const definition: callers close it in place
private:
    mutable VORNBSplineDef3D m_spline;
};
class VORNBSCurveDef2D {
public:
    VORNBSCurveDef2D() = default;
    explicit VORNBSCurveDef2D(VORNBSplineDef2D spline) : spline_(std::move(spline)) {}
    VORNBSplineDef2D const& getData() const { return spline_; }
private:
    VORNBSplineDef2D spline_;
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
