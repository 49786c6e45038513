#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/base/points.h"
#include "platform/framework/base/morphs.h"
#include "platform/framework/base/parameters.h"

#pragma GCC visibility push(default)

class VORNBox3D {
public:
    VORNBox3D();                                              // empty: three domains without limits
    VORNBox3D(VORNPoint3D const& low, VORNPoint3D const& high, double tolerance);
    VORNBox3D(VORNBox3D const&) = default;
    VORNBox3D& operator=(VORNBox3D const&) = default;
    virtual void Reset();                                     // empty again
    virtual void expand(double distance);                     // each side outwards; an empty box stays empty
    virtual int GetDimension() const;                         // 3
    virtual ~VORNBox3D();
    virtual QEBIResult Set(VORNPoint3D const& low, VORNPoint3D const& high, double tolerance);
    virtual void ExtendTo(VORNPoint3D const& point);
    virtual void ExtendTo(VORNBox3D const& box);
    virtual VORNPoint3D low() const;                          // (0, 0, 0) when empty
    virtual VORNPoint3D high() const;
    virtual double diagonal() const;                          // its length
    virtual void apply(VORNMorph3D const& morph);             // box of the eight moved corners
    virtual bool isContained(VORNBox3D const& other) const;   // other lies in this one, within the tolerance
    virtual bool isEqual(VORNBox3D const& other) const;       // within the tolerance
    bool isEmpty() const;
private:
    Gk_Domain sides_[3];
};
class VORNBox2D {                                             // the same with two sides
public:
    VORNBox2D();
    VORNBox2D(VORNPoint2D const& low, VORNPoint2D const& high, double tolerance);
    VORNBox2D(VORNBox2D const&) = default;
    VORNBox2D& operator=(VORNBox2D const&) = default;
    virtual void Reset();
    virtual void expand(double distance);
    virtual int GetDimension() const;                         // 2
    virtual ~VORNBox2D();
    virtual QEBIResult Set(VORNPoint2D const& low, VORNPoint2D const& high, double tolerance);
    virtual void ExtendTo(VORNPoint2D const& point);
    virtual void ExtendTo(VORNBox2D const& box);
    virtual VORNPoint2D low() const;
    virtual VORNPoint2D high() const;
    virtual double diagonal() const;
    virtual void apply(VORNMorph2D const& morph);
    virtual bool isContained(VORNBox2D const& other) const;
    virtual bool isEqual(VORNBox2D const& other) const;
    bool isEmpty() const;
private:
    Gk_Domain sides_[2];
};

#pragma GCC visibility pop
