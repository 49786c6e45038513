/*
 * Supplies the arithmetic on points and vectors that the surfaces are written in. Places and
 * displacements are separate types: subtracting two positions gives a vector, a vector moves a
 * position, and two positions cannot be added. Directions are vectors whose constructor brings
 * them to length 1, and both `normalise` and the negation of a direction go through it. Other
 * arithmetic on directions gives plain vectors, whose length is whatever comes out.
 */
#pragma once

#include <cmath>

#pragma GCC visibility push(default)

// Points, vectors and directions of model space: three plain doubles each, so arrays of them may be read as doubles.
//
// `*` between two vectors is the CROSS product; the inner product is `dot`. Everything here is inline: the innermost
// loops of the kernel consist of it.

struct QEBvector {
    double x = 0.0, y = 0.0, z = 0.0;
    QEBvector() = default;
    QEBvector(double x, double y, double z);
    double  operator[](int i) const;
    double& operator[](int i);
    double  len() const;
    double  len_sq() const;
    bool    is_zero(double tol) const;
    QEBvector& operator+=(QEBvector const&);
    QEBvector& operator-=(QEBvector const&);
    QEBvector& operator*=(double);
};
// Length 1 is established by the three-number constructor only. The fields and the inherited `+=`,
// `-=`, `*=` and `[]` stay open for writing, and nothing normalises again after them.
struct QEBunit_vector : QEBvector {
    QEBunit_vector() = default;                        // zero: "not set"
    QEBunit_vector(double x, double y, double z);      // normalises; zero stays zero, unit length keeps its bits
};
struct QEBposition {
    double x = 0.0, y = 0.0, z = 0.0;
    QEBposition() = default;
    QEBposition(double x, double y, double z);
    double  operator[](int i) const;
    double& operator[](int i);
    double  distance_to_point(QEBposition const&) const;
};
QEBvector      operator-(QEBposition const&, QEBposition const&);
QEBposition    operator+(QEBposition const&, QEBvector const&);
QEBposition    operator-(QEBposition const&, QEBvector const&);
QEBvector      operator+(QEBvector const&, QEBvector const&);
QEBvector      operator-(QEBvector const&, QEBvector const&);
QEBvector      operator-(QEBvector const&);
QEBunit_vector operator-(QEBunit_vector const&);
QEBvector      operator*(QEBvector const&, double);
QEBvector      operator*(double, QEBvector const&);
QEBvector      operator*(QEBvector const&, QEBvector const&);   // CROSS product
double         dot(QEBvector const&, QEBvector const&);
QEBunit_vector normalise(QEBvector const&);
bool           same_vector(QEBvector const& a, QEBvector const& b, double tol);  // |a - b| <= tol

inline QEBvector::QEBvector(double x_, double y_, double z_) : x(x_), y(y_), z(z_) {}
// An index other than 0 or 1 selects z, so callers must keep i within 0 to 2.
inline double  QEBvector::operator[](int i) const      { return i == 0 ? x : i == 1 ? y : z; }
inline double& QEBvector::operator[](int i)            { return i == 0 ? x : i == 1 ? y : z; }
inline double  QEBvector::len_sq() const               { return x * x + y * y + z * z; }
inline double  QEBvector::len() const                  { return std::sqrt(len_sq()); }
// The comparison includes equality, so a tolerance of 0.0 still accepts the zero vector; that is
// how a direction that is not set can be recognised.
inline bool    QEBvector::is_zero(double tol) const    { return len() <= tol; }
// No component reads another, so `v += v` doubles correctly.
inline QEBvector& QEBvector::operator+=(QEBvector const& v) { x += v.x; y += v.y; z += v.z; return *this; }
inline QEBvector& QEBvector::operator-=(QEBvector const& v) { x -= v.x; y -= v.y; z -= v.z; return *this; }
inline QEBvector& QEBvector::operator*=(double f)           { x *= f; y *= f; z *= f; return *this; }

inline QEBunit_vector::QEBunit_vector(double x_, double y_, double z_) : QEBvector(x_, y_, z_)
{
    double const square = len_sq();
    // Dividing by a length that differs from 1 only by rounding could alter the last bits each
    // time a direction is rebuilt. The test is on the square, so lengths within about 1e-15 of 1
    // pass.
    if (std::fabs(square - 1.0) <= 2e-15) return;      // a stored direction reads back as it was
    bool const safe = square > 1e-200 && square < 1e200;   // squares of very short vectors would vanish
    // For (1e-170, 0, 0) the square underflows to 0 and for (1e200, 0, 0) it overflows to
    // infinity; `hypot` still finds the true length, and x becomes 1 in both cases.
    double const length = safe ? std::sqrt(square) : std::hypot(x, y, z);
    // A zero vector fails this test, so nothing is divided by 0 and it goes on meaning "not set".
    if (length > 0.0) { x /= length; y /= length; z /= length; }
}

inline QEBposition::QEBposition(double x_, double y_, double z_) : x(x_), y(y_), z(z_) {}
inline double  QEBposition::operator[](int i) const    { return i == 0 ? x : i == 1 ? y : z; }
inline double& QEBposition::operator[](int i)          { return i == 0 ? x : i == 1 ? y : z; }
inline double  QEBposition::distance_to_point(QEBposition const& p) const { return (*this - p).len(); }

inline QEBvector   operator-(QEBposition const& a, QEBposition const& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline QEBposition operator+(QEBposition const& p, QEBvector const& v)   { return {p.x + v.x, p.y + v.y, p.z + v.z}; }
inline QEBposition operator-(QEBposition const& p, QEBvector const& v)   { return {p.x - v.x, p.y - v.y, p.z - v.z}; }
inline QEBvector   operator+(QEBvector const& a, QEBvector const& b)     { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline QEBvector   operator-(QEBvector const& a, QEBvector const& b)     { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline QEBvector   operator-(QEBvector const& v)                         { return {-v.x, -v.y, -v.z}; }
inline QEBvector   operator*(QEBvector const& v, double f)               { return {v.x * f, v.y * f, v.z * f}; }
inline QEBvector   operator*(double f, QEBvector const& v)               { return v * f; }
inline QEBvector   operator*(QEBvector const& a, QEBvector const& b)
{
    // Right-handed: (1,0,0) * (0,1,0) is (0,0,1), and swapping the operands negates the result.
    // Two directions give a vector as long as the sine of the angle between them, so it needs
    // `normalise` unless they are at right angles.
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline double         dot(QEBvector const& a, QEBvector const& b)    { return a.x * b.x + a.y * b.y + a.z * b.z; }
// The braces call the `QEBunit_vector` constructor, which does the scaling.
inline QEBunit_vector normalise(QEBvector const& v)                  { return {v.x, v.y, v.z}; }
// A separate overload, so that a negated direction is still a direction in its type and not a
// plain vector.
inline QEBunit_vector operator-(QEBunit_vector const& v)             { return {-v.x, -v.y, -v.z}; }
// The tolerance is an absolute distance, not a limit per component: vectors that differ by (0.3,
// 0.4, 0) need a tolerance of 0.5.
inline bool same_vector(QEBvector const& a, QEBvector const& b, double tol) { return (a - b).is_zero(tol); }

#pragma GCC visibility pop
