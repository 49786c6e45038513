#pragma once

#include "platform/kernel/geometry/position.h"

#pragma GCC visibility push(default)

// Three rows of three numbers. Vectors are rows and stand on the left: v * m.
class QEBmatrix {
public:
    QEBmatrix();                                       // identity
    QEBmatrix(double m00, double m01, double m02,
              double m10, double m11, double m12,
              double m20, double m21, double m22);     // row by row
    double*       operator[](int row);                 // m[row][column]
    double const* operator[](int row) const;
    double determinant() const;
    int    is_identity() const;                        // within QEBresmch
    QEBmatrix& operator*=(double const&);
private:
    double m_rows[3][3];
};
QEBmatrix operator*(QEBmatrix const&, QEBmatrix const&);

// An affine map of model space.
//
// Points are row vectors: p' = p * (scale * affine) + translation, so the translation is not scaled. Matrix,
// translation, scale and flags read back exactly as given, also odd or singular ones. The flags are hearsay: every
// computation, `mirrors` too, looks at the numbers alone.
class QEBtransf {
public:
    QEBtransf();                                       // identity
    QEBtransf(QEBmatrix const& affine, QEBvector const& translation, double scale,
              int rotate, int reflect, int shear);     // keeps what it is given
    QEBmatrix const& affine() const;
    QEBvector const& translation() const;
    double scaling() const;
    int rotate() const;
    int reflect() const;
    int shear() const;
    double factor() const;                             // |scale| * cube root of |det|: what lengths are multiplied by
    bool   mirrors() const;                            // sign of scale^3 * det below 0
    bool   is_similarity() const;                      // turn, even scale, move, mirror; not singular
    QEBtransf  inverse() const;                        // raises for a singular one
    QEBtransf& operator*=(QEBtransf const& then);      // this one first, then the argument
private:
    QEBmatrix m_affine;
    QEBvector m_translation;
    double    m_scale = 1.0;
    int       m_rotate = 0, m_reflect = 0, m_shear = 0;
};
QEBposition    operator*(QEBposition const&, QEBtransf const&);
QEBvector      operator*(QEBvector const&, QEBtransf const&);         // not moved
QEBunit_vector operator*(QEBunit_vector const&, QEBtransf const&);    // turned or mirrored only
QEBtransf restore_transf(QEBmatrix const&, QEBvector const&, double scale,
                         int rotate, int reflect, int shear);
QEBtransf translate_transf(QEBvector const&);
QEBtransf scale_transf(double sx, double sy, double sz);
QEBtransf rotation_transf(double angle, QEBposition const& root, QEBunit_vector const& axis);

#pragma GCC visibility pop
