#pragma once

#pragma GCC visibility push(default)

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
struct QEBunit_vector : QEBvector {
    QEBunit_vector() = default;                        // zero: "not set"
    QEBunit_vector(double x, double y, double z);      // normalises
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

#pragma GCC visibility pop
