#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/base/points.h"

#pragma GCC visibility push(default)

class VORNAffine3D {                                          // 3 x 3, the identity at first
public:
    VORNAffine3D();
    double GetElement(int row, int column) const;
    void SetRow(int row, double const values[3]);
    bool IsIdentity() const;                                  // exactly
private:
    double rows_[3][3];
};

class VORNMorph {
public:
    virtual void setScale(double factor);
    virtual QEBIResult Inverse(VORNMorph& result) const = 0;
    virtual QEBIResult Multiply(VORNMorph const& next, VORNMorph& result) const = 0;
    virtual bool isEqual(VORNMorph const& other) const = 0;   // every number within Gk_Def::FuzzReal
    double scaleFactor() const { return scale_; }
protected:
    explicit VORNMorph(double factor) : scale_(factor) {}
    VORNMorph(VORNMorph const&) = default;
    VORNMorph& operator=(VORNMorph const&) = default;
    ~VORNMorph() = default;                                   // not virtual: never deleted through the base
    double scale_;
};

class VORNMorph3D : public VORNMorph {
public:
    VORNMorph3D();                                            // identity
    explicit VORNMorph3D(double factor);                      // uniform scale
    VORNMorph3D(VORNAffine3D const& linear, VORNPoint3D const& translation, double factor = 1.0);
    QEBIResult Inverse(VORNMorph& result) const override;
    QEBIResult Multiply(VORNMorph const& next, VORNMorph& result) const override;
    bool isEqual(VORNMorph const& other) const override;
    virtual VORNPoint3D const& GetTranslation() const;
    virtual VORNAffine3D const& GetAffine() const;
    VORNPoint3D const& translation() const { return GetTranslation(); }
private:
    VORNAffine3D affine_;
    VORNPoint3D translation_;
};

#pragma GCC visibility pop
