/*
 * Computes with morphs that take a point p to scale * linear * p + translation, in two and three
 * dimensions. One set of templates serves both: cofactor supplies the signed minors for invert,
 * and Inverse and Multiply build on invert and product. Results are written through a VORNMorph
 * reference whose real class must match, and a refused call leaves the result as it was.
 */
#include "platform/framework/base/morphs.h"

#include <cmath>

#include "platform/framework/base/tolerance.h"

// Takes zero as well; Inverse then answers VORN_E_FAIL.
void VORNMorph::setScale(double factor) { scale_ = factor; }

namespace framework_detail {

template <int N>
affine_of<N>::affine_of() {
    for (int row = 0; row < N; ++row)
        for (int column = 0; column < N; ++column) rows_[row][column] = row == column;
}

template <int N>
void affine_of<N>::SetRow(int row, double const* values) {
    for (int column = 0; column < N; ++column) rows_[row][column] = values[column];
}

template <int N>
bool affine_of<N>::IsIdentity() const {
    // Compared exactly, so a matrix that has picked up rounding no longer counts as the identity.
    for (int row = 0; row < N; ++row)
        for (int column = 0; column < N; ++column)
            if (rows_[row][column] != (row == column)) return false;
    return true;
}

template class affine_of<2>;
template class affine_of<3>;

} // namespace framework_detail

namespace {

// The signed minor of an element: the determinant of what is left without its row and column.
double cofactor(VORNAffine2D const& a, int row, int column) {
    double const minor = a.GetElement(1 - row, 1 - column);
    return row == column ? minor : -minor;
}

double cofactor(VORNAffine3D const& a, int row, int column) {
    // Taken cyclically, rows and columns bring the sign along.
    int const r1 = (row + 1) % 3, r2 = (row + 2) % 3, c1 = (column + 1) % 3, c2 = (column + 2) % 3;
    // For row 0 and column 1 this is a12 * a20 - a10 * a22, the minor with its sign already
    // turned.
    return a.GetElement(r1, c1) * a.GetElement(r2, c2) - a.GetElement(r1, c2) * a.GetElement(r2, c1);
}

// False for a singular part: one whose volume is nothing but rounding, measured against the lengths of its rows.
template <class Affine>
bool invert(Affine const& a, Affine& inverse) {
    constexpr int n = Affine::dimension;
    double determinant = 0.0, rowLengths = 1.0;
    for (int column = 0; column < n; ++column) determinant += a.GetElement(0, column) * cofactor(a, 0, column);
    for (int row = 0; row < n; ++row) {
        double square = 0.0;
        for (int column = 0; column < n; ++column) square += a.GetElement(row, column) * a.GetElement(row, column);
        rowLengths *= std::sqrt(square);
    }
    // The test does not depend on size: a diagonal of three 1e-6 gives about 1e-18 for both
    // determinant and row lengths, and passes. The negated comparison also turns away a
    // determinant that is not a number.
    if (!(std::abs(determinant) > 1e-14 * rowLengths)) return false;
    for (int row = 0; row < n; ++row) {
        double values[n];
        // Row and column change places here, for the inverse is the transposed matrix of cofactors
        // over the determinant.
        for (int column = 0; column < n; ++column) values[column] = cofactor(a, column, row) / determinant;
        inverse.SetRow(row, values);
    }
    return true;
}

// Gives a times b, the mapping that applies b first and then a.
template <class Affine>
Affine product(Affine const& a, Affine const& b) {
    constexpr int n = Affine::dimension;
    Affine result;
    for (int row = 0; row < n; ++row) {
        double values[n] = {};
        for (int column = 0; column < n; ++column)
            for (int k = 0; k < n; ++k) values[column] += a.GetElement(row, k) * b.GetElement(k, column);
        result.SetRow(row, values);
    }
    return result;
}

} // namespace

namespace framework_detail {

template <class Point, class Affine>
QEBIResult morph_of<Point, Affine>::Inverse(VORNMorph& result) const {
    auto* const target = dynamic_cast<morph_of*>(&result);
    if (!target) return VORN_E_INVALID_ARGUMENT;
    Affine linear;
    if (scale_ == 0.0 || !invert(affine_, linear)) return VORN_E_FAIL;
    // The shift back is the translation taken through the inverse linear part and divided by the
    // negated scale: with scale 2, an identity matrix and a shift of 6 it is -3. Working on copies
    // keeps this right when result is the same object.
    Point back = translation_;
    back.Transform(linear);
    back.Multiply(-1.0 / scale_);
    *target = morph_of(linear, back, 1.0 / scale_);
    return VORN_S_OK;
}

template <class Point, class Affine>
QEBIResult morph_of<Point, Affine>::Multiply(VORNMorph const& next, VORNMorph& result) const {
    auto const* const then = dynamic_cast<morph_of const*>(&next);
    auto* const target = dynamic_cast<morph_of*>(&result);
    if (!then || !target) return VORN_E_INVALID_ARGUMENT;
    // next acts second, so this translation goes through its linear part and scale before its own
    // is added. A shift of 1, followed by scale 2 and a shift of 3, gives 5.
    Point moved = translation_;
    moved.Transform(then->affine_);
    moved.Multiply(then->scale_);
    moved.Add(then->translation_);
    *target = morph_of(product(then->affine_, affine_), moved, then->scale_ * scale_);
    return VORN_S_OK;
}

template <class Point, class Affine>
bool morph_of<Point, Affine>::isEqual(VORNMorph const& other) const {
    auto const* const same = dynamic_cast<morph_of const*>(&other);
    // Scale and matrix are compared separately, not multiplied out, so the same mapping shared out
    // differently between them does not match.
    auto const near = [](double a, double b) { return Gk_Func::equal(a, b, Gk_Def::FuzzReal); };
    if (!same || !near(scale_, same->scale_)) return false;
    for (int row = 0; row < Affine::dimension; ++row) {
        if (!near(translation_[row], same->translation_[row])) return false;
        for (int column = 0; column < Affine::dimension; ++column)
            if (!near(affine_.GetElement(row, column), same->affine_.GetElement(row, column))) return false;
    }
    return true;
}

template class morph_of<VORNPoint2D, VORNAffine2D>;
template class morph_of<VORNPoint3D, VORNAffine3D>;

} // namespace framework_detail
