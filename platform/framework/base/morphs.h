#pragma once

#include "platform/framework/base/result.h"
#include "platform/framework/base/points.h"

#pragma GCC visibility push(default)

namespace framework_detail {
template <int N> class affine_of {                            // N x N numbers, the identity at first
public:
    static constexpr int dimension = N;
    affine_of();
    double GetElement(int row, int column) const { return rows_[row][column]; }
    void SetRow(int row, double const* values);
    bool IsIdentity() const;                                  // exactly
private:
    double rows_[N][N];
};
extern template class affine_of<2>;
extern template class affine_of<3>;
}
class VORNAffine2D : public framework_detail::affine_of<2> {};
class VORNAffine3D : public framework_detail::affine_of<3> {};

// A motion with a uniform scale: a point p goes to factor * (A p) + t, with p as a column.
// Scale and linear part stay apart, so that a scale that went in comes out again.
class VORNMorph {
public:
    virtual void setScale(double factor);
    virtual QEBIResult Inverse(VORNMorph& result) const = 0;                         // fails when nothing leads back
    virtual QEBIResult Multiply(VORNMorph const& next, VORNMorph& result) const = 0; // result: this one first, then next
    virtual bool isEqual(VORNMorph const& other) const = 0;   // every number within Gk_Def::FuzzReal
    double scaleFactor() const { return scale_; }
protected:
    explicit VORNMorph(double factor) : scale_(factor) {}
    VORNMorph(VORNMorph const&) = default;
    VORNMorph& operator=(VORNMorph const&) = default;
    ~VORNMorph() = default;                                   // not virtual: never deleted through the base
    double scale_;
};

namespace framework_detail {
template <class Point, class Affine> class morph_of : public VORNMorph {
public:
    morph_of() : VORNMorph(1.0) {}                            // identity
    explicit morph_of(double factor) : VORNMorph(factor) {}   // uniform scale
    morph_of(Affine const& linear, Point const& translation, double factor = 1.0)
        : VORNMorph(factor), affine_(linear), translation_(translation) {}
    QEBIResult Inverse(VORNMorph& result) const override;
    QEBIResult Multiply(VORNMorph const& next, VORNMorph& result) const override;
    bool isEqual(VORNMorph const& other) const override;
    virtual Point const& GetTranslation() const { return translation_; }
    virtual Affine const& GetAffine() const { return affine_; }
    Point const& translation() const { return GetTranslation(); }
private:
    Affine affine_;
    Point translation_;
};
extern template class morph_of<VORNPoint2D, VORNAffine2D>;
extern template class morph_of<VORNPoint3D, VORNAffine3D>;
}
class VORNMorph2D : public framework_detail::morph_of<VORNPoint2D, VORNAffine2D> { using morph_of::morph_of; };
class VORNMorph3D : public framework_detail::morph_of<VORNPoint3D, VORNAffine3D> { using morph_of::morph_of; };

#pragma GCC visibility pop
