#pragma once

#include "platform/framework/base/reference.h"
#include "platform/framework/base/text.h"

#pragma GCC visibility push(default)

class VORNAffine2D; class VORNAffine3D; class VORNMorph2D; class VORNMorph3D;

class VORNPoint : public VORNReferenceCount {
public:
    virtual double& operator[](int index) = 0;                // 0 x or u, 1 y or v, 2 z
    virtual double operator[](int index) const = 0;
    virtual double Length() const = 0;
    virtual void Negate() = 0;                                // this one and the next four work in place
    virtual void Multiply(double factor) = 0;
    virtual void Divide(double divisor) = 0;
    virtual void Substract(VORNPoint const& other) = 0;       // spelt so
    virtual void Add(VORNPoint const& other) = 0;
    virtual void CopyIn(VORNPoint& target) const = 0;         // writes the coordinates into target
    virtual void Dump(VORNStreamFormatter& out) const = 0;    // "(1, 2, 3)"
    bool IsWithinTolerance(VORNPoint const& other, double tolerance) const;   // distance <= tolerance
};

class VORNPoint3D : public VORNPoint {
public:
    VORNPoint3D();                                            // (0, 0, 0)
    VORNPoint3D(double x, double y, double z);
    double& operator[](int index) override;
    double operator[](int index) const override;
    double Length() const override;
    void Negate() override;
    void Multiply(double factor) override;
    void Divide(double divisor) override;
    void Substract(VORNPoint const& other) override;
    void Add(VORNPoint const& other) override;
    void CopyIn(VORNPoint& target) const override;
    void Dump(VORNStreamFormatter& out) const override;
    virtual VORNPoint3D& Transform(VORNAffine3D const& linear);
    virtual VORNPoint3D& Transform(VORNMorph3D const& morph, bool asVector);
    VORNPoint3D Normalize() const;
    VORNPoint3D Orthogonalize() const;
    VORNPoint3D& Shift(VORNPoint3D const& by);
    static VORNPoint3D VectorProduct(VORNPoint3D const& a, VORNPoint3D const& b);    // a x b
    static double DotProduct(VORNPoint3D const& a, VORNPoint3D const& b);
private:
    double xyz_[3];
};
VORNPoint3D operator+(VORNPoint3D const& a, VORNPoint3D const& b);
VORNPoint3D operator-(VORNPoint3D const& a, VORNPoint3D const& b);
VORNPoint3D operator-(VORNPoint3D const& a);
VORNPoint3D operator*(VORNPoint3D const& a, double factor);

class VORNPoint2D : public VORNPoint {
public:
    VORNPoint2D();
    VORNPoint2D(double u, double v);
    double& operator[](int index) override;
    double operator[](int index) const override;
    double Length() const override;
    void Negate() override;
    void Multiply(double factor) override;
    void Divide(double divisor) override;
    void Substract(VORNPoint const& other) override;
    void Add(VORNPoint const& other) override;
    void CopyIn(VORNPoint& target) const override;
    void Dump(VORNStreamFormatter& out) const override;
    virtual VORNPoint2D& Transform(VORNAffine2D const& linear);
    virtual VORNPoint2D& Transform(VORNMorph2D const& morph, bool asVector);
    VORNPoint2D Normalize() const;
    VORNPoint2D& Shift(VORNPoint2D const& by);
private:
    double uv_[2];
};
VORNPoint2D operator+(VORNPoint2D const& a, VORNPoint2D const& b);
VORNPoint2D operator-(VORNPoint2D const& a, VORNPoint2D const& b);
VORNPoint2D operator-(VORNPoint2D const& a);
VORNPoint2D operator*(VORNPoint2D const& a, double factor);

void VORNGetDoublesFromVORNPoint3D(VORNPoint3D const& point, double* xyz);           // writes three doubles

#pragma GCC visibility pop
