/*
 * Does the arithmetic of points and vectors with two or three coordinates. The loops shared by
 * both sizes sit in point_of and change the object in place. The operators and Normalize work on a
 * copy through those same methods, so their operands stay as they were. Both classes send their
 * transforms through one pair of templates, which apply the matrix, then the scale factor, then
 * the translation.
 */
#include "platform/framework/base/points.h"

#include <cmath>
#include <cstdio>

#include "platform/framework/base/morphs.h"

namespace framework_detail {

template <int N>
double point_of<N>::Length() const {
    double sum = 0.0;
    for (double const c : coordinates_) sum += c * c;
    return std::sqrt(sum);
}

template <int N>
void point_of<N>::Negate() {
    for (double& c : coordinates_) c = -c;
}

template <int N>
void point_of<N>::Multiply(double factor) {
    for (double& c : coordinates_) c *= factor;
}

template <int N>
void point_of<N>::Divide(double divisor) {
    // Only an exact zero is caught; a tiny divisor still divides. normalized() relies on this to
    // keep a zero vector zero instead of filling it with NaN.
    if (divisor == 0.0) return;
    for (double& c : coordinates_) c /= divisor;
}

template <int N>
void point_of<N>::Substract(VORNPoint const& other) {
    // The loop runs to this point's N, so other needs at least N coordinates: a 2D point ignores
    // the z of a 3D one, while the reverse trips the index assertion.
    for (int i = 0; i < N; ++i) coordinates_[i] -= other[i];
}

template <int N>
void point_of<N>::Add(VORNPoint const& other) {
    for (int i = 0; i < N; ++i) coordinates_[i] += other[i];
}

template <int N>
void point_of<N>::CopyIn(VORNPoint& target) const {
    // A 3D target of a 2D point keeps its old z.
    for (int i = 0; i < N; ++i) target[i] = coordinates_[i];
}

template <int N>
void point_of<N>::Dump(VORNStreamFormatter& out) const {
    // Fifteen digits with sign, point and a three-digit exponent take at most 22 characters, so 32
    // leave room for the terminating zero.
    char number[32];
    for (int i = 0; i < N; ++i) {
        std::snprintf(number, sizeof number, "%.15g", coordinates_[i]);
        out.append(i == 0 ? "(" : ", ").append(number);
    }
    out.append(")");
}

template <int N>
bool point_of<N>::IsWithinTolerance(point_of const& other, double tolerance) const {
    double sum = 0.0;
    for (int i = 0; i < N; ++i)
        sum += (coordinates_[i] - other.coordinates_[i]) * (coordinates_[i] - other.coordinates_[i]);
    return std::sqrt(sum) <= tolerance;
}

// The member bodies are visible here alone and the header declares both instances extern, so
// another N would need its own line.
template class point_of<2>;
template class point_of<3>;

} // namespace framework_detail

namespace {

template <class Point, class Affine>
Point& transform(Point& point, Affine const& linear) {
    // Each row needs the old coordinates. With rows (0, -1) and (1, 0), (1, 2) becomes (-2, 1);
    // without the copy the second row would read -2 and give (-2, -2).
    Point const old = point;
    for (int row = 0; row < Affine::dimension; ++row) {
        double sum = 0.0;
        for (int column = 0; column < Affine::dimension; ++column) sum += linear.GetElement(row, column) * old[column];
        point[row] = sum;
    }
    return point;
}

template <class Point, class Morph>
Point& transform(Point& point, Morph const& morph, bool asVector) {
    transform(point, morph.GetAffine());
    point.Multiply(morph.scaleFactor());
    // The translation is added after scaling and so is not scaled itself: with an identity matrix,
    // factor 2 and translation 1 along x, x = 3 becomes 7, or 6 as a vector.
    if (!asVector) point.Add(morph.GetTranslation());
    return point;
}

template <class Point>
Point normalized(Point point) {
    point.Divide(point.Length());
    return point;
}

template <class Point>
Point sum(Point a, Point const& b) {
    a.Add(b);
    return a;
}

template <class Point>
Point difference(Point a, Point const& b) {
    a.Substract(b);
    return a;
}

template <class Point>
Point multiple(Point a, double factor) {
    a.Multiply(factor);
    return a;
}

} // namespace

VORNPoint3D& VORNPoint3D::Transform(VORNAffine3D const& linear) { return transform(*this, linear); }
VORNPoint3D& VORNPoint3D::Transform(VORNMorph3D const& morph, bool asVector) {
    return transform(*this, morph, asVector);
}
VORNPoint3D VORNPoint3D::Normalize() const { return normalized(*this); }

VORNPoint3D VORNPoint3D::Orthogonalize() const {
    // The axis of the smallest coordinate is the one farthest from parallel.
    int smallest = 0;
    // On a tie the lower index stays: (0, 0, 1) picks the x axis and gives (0, 1, 0).
    for (int i = 1; i < 3; ++i)
        if (std::abs(coordinates_[i]) < std::abs(coordinates_[smallest])) smallest = i;
    VORNPoint3D axis;
    axis[smallest] = 1.0;
    // The product is generally not of unit length, hence Normalize; a zero vector has no
    // perpendicular and comes back as zero.
    return VectorProduct(*this, axis).Normalize();
}

VORNPoint3D& VORNPoint3D::Shift(VORNPoint3D const& by) {
    Add(by);
    return *this;
}

VORNPoint3D VORNPoint3D::VectorProduct(VORNPoint3D const& a, VORNPoint3D const& b) {
    // The order of the operands matters: x cross y is z, y cross x is -z.
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

double VORNPoint3D::DotProduct(VORNPoint3D const& a, VORNPoint3D const& b) {
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

VORNPoint3D operator+(VORNPoint3D const& a, VORNPoint3D const& b) { return sum(a, b); }
VORNPoint3D operator-(VORNPoint3D const& a, VORNPoint3D const& b) { return difference(a, b); }
// Multiplying turns a coordinate 0 into -0, which compares equal to 0 but is dumped as "-0".
VORNPoint3D operator-(VORNPoint3D const& a) { return multiple(a, -1.0); }
VORNPoint3D operator*(VORNPoint3D const& a, double factor) { return multiple(a, factor); }

VORNPoint2D& VORNPoint2D::Transform(VORNAffine2D const& linear) { return transform(*this, linear); }
VORNPoint2D& VORNPoint2D::Transform(VORNMorph2D const& morph, bool asVector) {
    return transform(*this, morph, asVector);
}
VORNPoint2D VORNPoint2D::Normalize() const { return normalized(*this); }

VORNPoint2D& VORNPoint2D::Shift(VORNPoint2D const& by) {
    Add(by);
    return *this;
}

VORNPoint2D operator+(VORNPoint2D const& a, VORNPoint2D const& b) { return sum(a, b); }
VORNPoint2D operator-(VORNPoint2D const& a, VORNPoint2D const& b) { return difference(a, b); }
VORNPoint2D operator-(VORNPoint2D const& a) { return multiple(a, -1.0); }
VORNPoint2D operator*(VORNPoint2D const& a, double factor) { return multiple(a, factor); }

void VORNGetDoublesFromVORNPoint3D(VORNPoint3D const& point, double* xyz) {
    // The caller provides room for three doubles; the pointer is not checked.
    for (int i = 0; i < 3; ++i) xyz[i] = point[i];
}
