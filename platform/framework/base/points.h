#pragma once

#include <cassert>

#include "platform/framework/base/reference.h"
#include "platform/framework/base/text.h"

#pragma GCC visibility push(default)

class VORNAffine2D; class VORNAffine3D; class VORNMorph2D; class VORNMorph3D;

// A point or a vector, of two or three coordinates; which of the two it is, the caller knows.
class VORNPoint : public VORNReferenceCount {
public:
    virtual double& operator[](int index) = 0;                // 0 x or u, 1 y or v, 2 z
    virtual double operator[](int index) const = 0;
    virtual double Length() const = 0;
    virtual void Negate() = 0;                                // this one and the next four work in place
    virtual void Multiply(double factor) = 0;
    virtual void Divide(double divisor) = 0;                  // by 0: nothing happens
    virtual void Substract(VORNPoint const& other) = 0;       // spelt so
    virtual void Add(VORNPoint const& other) = 0;
    virtual void CopyIn(VORNPoint& target) const = 0;         // writes the coordinates into target
    virtual void Dump(VORNStreamFormatter& out) const = 0;    // "(1, 2, 3)"
};

namespace framework_detail {                                  // apart from the kernel's detail: many sources see both
template <int N> class point_of : public VORNPoint {          // what points of two and of three coordinates share
public:
    double& operator[](int index) override { assert(index >= 0 && index < N); return coordinates_[index]; }
    double operator[](int index) const override { assert(index >= 0 && index < N); return coordinates_[index]; }
    double Length() const override;
    void Negate() override;
    void Multiply(double factor) override;
    void Divide(double divisor) override;
    void Substract(VORNPoint const& other) override;
    void Add(VORNPoint const& other) override;
    void CopyIn(VORNPoint& target) const override;
    void Dump(VORNStreamFormatter& out) const override;
    bool IsWithinTolerance(point_of const& other, double tolerance) const;    // distance <= tolerance
protected:
    double coordinates_[N] = {};
};
extern template class point_of<2>;
extern template class point_of<3>;
}

class VORNPoint3D : public framework_detail::point_of<3> {
public:
    VORNPoint3D() = default;                                  // (0, 0, 0)
    VORNPoint3D(double x, double y, double z) { coordinates_[0] = x; coordinates_[1] = y; coordinates_[2] = z; }
    virtual VORNPoint3D& Transform(VORNAffine3D const& linear);                   // in place
    virtual VORNPoint3D& Transform(VORNMorph3D const& morph, bool asVector);      // a vector is turned and scaled, not moved
    VORNPoint3D Normalize() const;                            // unit vector; the zero vector stays zero
    VORNPoint3D Orthogonalize() const;                        // a unit vector at right angles
    VORNPoint3D& Shift(VORNPoint3D const& by);
    static VORNPoint3D VectorProduct(VORNPoint3D const& a, VORNPoint3D const& b);    // a x b
    static double DotProduct(VORNPoint3D const& a, VORNPoint3D const& b);
};
VORNPoint3D operator+(VORNPoint3D const& a, VORNPoint3D const& b);
VORNPoint3D operator-(VORNPoint3D const& a, VORNPoint3D const& b);
VORNPoint3D operator-(VORNPoint3D const& a);
VORNPoint3D operator*(VORNPoint3D const& a, double factor);

class VORNPoint2D : public framework_detail::point_of<2> {              // as VORNPoint3D
public:
    VORNPoint2D() = default;
    VORNPoint2D(double u, double v) { coordinates_[0] = u; coordinates_[1] = v; }
    virtual VORNPoint2D& Transform(VORNAffine2D const& linear);
    virtual VORNPoint2D& Transform(VORNMorph2D const& morph, bool asVector);
    VORNPoint2D Normalize() const;
    VORNPoint2D& Shift(VORNPoint2D const& by);
};
VORNPoint2D operator+(VORNPoint2D const& a, VORNPoint2D const& b);
VORNPoint2D operator-(VORNPoint2D const& a, VORNPoint2D const& b);
VORNPoint2D operator-(VORNPoint2D const& a);
VORNPoint2D operator*(VORNPoint2D const& a, double factor);

void VORNGetDoublesFromVORNPoint3D(VORNPoint3D const& point, double* xyz);           // writes three doubles

#pragma GCC visibility pop
