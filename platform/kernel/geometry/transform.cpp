/*
 * Implements 3 by 3 matrices and the transforms built on them. Vectors are rows and stand on the
 * left: a point is multiplied by the matrix, then by the separate scale, and then moved by the
 * translation, while a vector skips the last step. Composition and inverse follow from that order,
 * so a * b means a first and then b. The flags for rotate, reflect and shear travel beside the
 * numbers; factor, mirrors and is_similarity work from the numbers and do not read them.
 */
#include "platform/kernel/geometry/transform.h"

#include <algorithm>
#include <cmath>

#include "platform/kernel/geometry/frames.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"
#include "platform/kernel/runtime/numbers.h"

namespace {
QEBvector row_times(QEBvector const& v, QEBmatrix const& m) {
    return {v.x * m[0][0] + v.y * m[1][0] + v.z * m[2][0], v.x * m[0][1] + v.y * m[1][1] + v.z * m[2][1],
            v.x * m[0][2] + v.y * m[1][2] + v.z * m[2][2]};
}

QEBvector row_of(QEBmatrix const& m, int row) { return {m[row][0], m[row][1], m[row][2]}; }
} // namespace

QEBmatrix::QEBmatrix() : QEBmatrix(1.0, 0.0, 0.0, 0.0, 1.0, 0.0, 0.0, 0.0, 1.0) {}
QEBmatrix::QEBmatrix(double m00, double m01, double m02, double m10, double m11, double m12, double m20, double m21,
                     double m22)
    : m_rows{{m00, m01, m02}, {m10, m11, m12}, {m20, m21, m22}} {}

double* QEBmatrix::operator[](int row) { return m_rows[row]; }
double const* QEBmatrix::operator[](int row) const { return m_rows[row]; }

// The triple product of the rows, with * as the cross product of vectors; its sign is negative for
// a mirroring matrix.
double QEBmatrix::determinant() const { return dot(row_of(*this, 0), row_of(*this, 1) * row_of(*this, 2)); }

// The negated comparison makes an element that is not a number answer 0 rather than pass.
int QEBmatrix::is_identity() const {
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            if (!(std::fabs(m_rows[i][j] - (i == j)) <= QEBresmch)) return 0;
    return 1;
}

QEBmatrix& QEBmatrix::operator*=(double const& factor) {
    double const f = factor; // the factor may be one of our own elements
    for (auto& row : m_rows)
        for (double& element : row) element *= f;
    return *this;
}

// Sends each row of a through b, so that v * (a * b) equals (v * a) * b. The product is a separate
// object, which lets the caller assign it back to a or b.
QEBmatrix operator*(QEBmatrix const& a, QEBmatrix const& b) {
    QEBmatrix product;
    for (int i = 0; i < 3; ++i) {
        QEBvector const row = row_times(row_of(a, i), b);
        for (int j = 0; j < 3; ++j) product[i][j] = row[j];
    }
    return product;
}

QEBtransf::QEBtransf() = default;
QEBtransf::QEBtransf(QEBmatrix const& affine, QEBvector const& translation, double scale, int rotate, int reflect,
                     int shear)
    : m_affine(affine), m_translation(translation), m_scale(scale), m_rotate(rotate), m_reflect(reflect),
      m_shear(shear) {}

QEBmatrix const& QEBtransf::affine() const { return m_affine; }
QEBvector const& QEBtransf::translation() const { return m_translation; }
double QEBtransf::scaling() const { return m_scale; }
int QEBtransf::rotate() const { return m_rotate; }
int QEBtransf::reflect() const { return m_reflect; }
int QEBtransf::shear() const { return m_shear; }

// The length ratio of a similarity: a scale of 2 with 3 on the diagonal has determinant 27, cube
// root 3 and factor 6. It is not negative, so radii multiplied by it keep their signs.
double QEBtransf::factor() const { return std::fabs(m_scale) * std::cbrt(std::fabs(m_affine.determinant())); }
// The scale counts three times in the full determinant, and its cube has the sign of the scale
// itself. A scale of -1 with the identity matrix therefore mirrors.
bool QEBtransf::mirrors() const { return m_scale * m_affine.determinant() < 0.0; }

bool QEBtransf::is_similarity() const {
    // Rows of one length and at right angles, but for rounding: to refuse such a matrix would lose the whole body.
    QEBvector const rows[] = {row_of(m_affine, 0), row_of(m_affine, 1), row_of(m_affine, 2)};
    // Both tests below are relative to the longest row's squared length, so a uniformly larger or
    // smaller matrix gets the same answer.
    double const size = std::max({rows[0].len_sq(), rows[1].len_sq(), rows[2].len_sq()});
    if (!(size > 0.0) || !std::isfinite(size) || m_scale == 0.0 || !std::isfinite(m_scale)) return false;
    for (int i = 0; i < 3; ++i) {
        if (size - rows[i].len_sq() > 2.0 * detail::rounded_turn * size) return false;
        // Taking the next row modulo 3 covers the pairs 0-1, 1-2 and 2-0.
        if (std::fabs(dot(rows[i], rows[(i + 1) % 3])) > 2.0 * detail::rounded_turn * size) return false;
    }
    return true;
}

QEBtransf QEBtransf::inverse() const {
    QEBvector const rows[] = {row_of(m_affine, 0), row_of(m_affine, 1), row_of(m_affine, 2)};
    double const det = m_affine.determinant();
    double const volume = rows[0].len() * rows[1].len() * rows[2].len();
    // Measured against the product of the row lengths, the determinant shows how flat the matrix
    // is, whatever its size; a small but well-shaped matrix still passes. Written this way the
    // test also catches a determinant that is not a number.
    if (m_scale == 0.0 || !(std::fabs(det) > QEBresmch * volume)) sys_error(qebtolm_api_errmod.message_code(0));

    // Cross products of the rows, divided by the determinant, are the columns of the inverse;
    // hence the swapped indices below.
    QEBvector const columns[] = {rows[1] * rows[2], rows[2] * rows[0], rows[0] * rows[1]};
    QEBmatrix back;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) back[i][j] = columns[j][i] / det;
    double const scale = 1.0 / m_scale;
    // Undoes the move last of all in row order, so the old translation goes through the inverse
    // too. Scale 2 and translation 4 give scale 0.5 and translation -2: 1 goes to 6, and 6 * 0.5 -
    // 2 is 1 again.
    return {back, row_times(m_translation, back) * -scale, scale, m_rotate, m_reflect, m_shear};
}

// The earlier translation passes through the later transform as a vector, and then the later one
// is added. Two reflections cancel, hence the exclusive or. The result is complete before it is
// assigned, so a transform may be multiplied by itself.
QEBtransf& QEBtransf::operator*=(QEBtransf const& then) {
    return *this =
               QEBtransf(m_affine * then.m_affine, m_translation * then + then.m_translation, m_scale * then.m_scale,
                         m_rotate | then.m_rotate, m_reflect ^ then.m_reflect, m_shear | then.m_shear);
}

QEBposition operator*(QEBposition const& p, QEBtransf const& t) {
    return QEBposition() + ((p - QEBposition()) * t + t.translation());
}
QEBvector operator*(QEBvector const& v, QEBtransf const& t) { return row_times(v, t.affine()) * t.scaling(); }
QEBunit_vector operator*(QEBunit_vector const& v, QEBtransf const& t) {
    // The cast selects the vector product; without it this operator would call itself. Normalising
    // drops the size of the scale but keeps its sign.
    return normalise(static_cast<QEBvector const&>(v) * t);
}

QEBtransf restore_transf(QEBmatrix const& affine, QEBvector const& translation, double scale, int rotate, int reflect,
                         int shear) {
    return {affine, translation, scale, rotate, reflect, shear};
}

QEBtransf translate_transf(QEBvector const& by) { return {QEBmatrix(), by, 1.0, 0, 0, 0}; }

// An even scale goes into the scale member and leaves the matrix an identity. Uneven factors go
// into the matrix and set the shear flag. Factors -1, -1, 1 have a positive product and do not
// count as a reflection.
QEBtransf scale_transf(double sx, double sy, double sz) {
    int const reflect = sx * sy * sz < 0.0;
    if (sx == sy && sy == sz) return {QEBmatrix(), QEBvector(), sx, 0, reflect, 0};
    return {QEBmatrix(sx, 0.0, 0.0, 0.0, sy, 0.0, 0.0, 0.0, sz), QEBvector(), 1.0, 0, reflect, 1};
}

QEBtransf rotation_transf(double angle, QEBposition const& root, QEBunit_vector const& axis) {
    double const c = std::cos(angle), s = std::sin(angle);
    QEBmatrix turn;
    for (int i = 0; i < 3; ++i) {
        QEBvector unit;
        unit[i] = 1.0;
        // The image of a unit vector under the rotation becomes a row, as rows are what a vector
        // on the left picks out. A quarter turn about z takes x to y.
        QEBvector const image = c * unit + s * (axis * unit) + (1.0 - c) * axis[i] * axis;
        for (int j = 0; j < 3; ++j) turn[i][j] = image[j];
    }
    QEBvector const from_origin = root - QEBposition();
    // This translation keeps root where it is. For a quarter turn about z with root (1, 0, 0) the
    // turned root is (0, 1, 0), so the translation is (1, -1, 0).
    return {turn, from_origin - row_times(from_origin, turn), 1.0, 1, 0, 0};
}
