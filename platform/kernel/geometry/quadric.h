#pragma once

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/store.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/conic.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/geometry/kind.h"

#pragma GCC visibility push(default)

// The analytic surfaces. Callers set fields after construction, so nothing is cached from them, and odd data (a zero
// radius, axes not at right angles) are kept; directions that are missing are chosen when the surface is evaluated.
// Only a transform that keeps angles can be applied to them.

// S(u, v) = root + u * U + v * V; U = `u_vector` without its part along the normal, V = normal x U (negated when
// `v_reversed` is 1). Boundless, and the normal is the normal.
class plane : public detail::shape_kind<plane, surface, 1> {
public:
    QEBposition    root;
    QEBunit_vector normal;
    QEBvector      u_vector;                           // u derivative; direction AND scale of u
    int            v_reversed = 0;
    plane();
    plane(QEBposition const& root, QEBunit_vector const& normal);

    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1 = nullptr,
              QEBvector* d2 = nullptr, int quadrant = 0) const override;
    curve* u_param_line(double v) const override;
    curve* v_param_line(double u) const override;
    QEBbox bound(optional_ref<QEBpar_box const> over = NULL_REF,
                 optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    surface& operator*=(QEBtransf const&) override;
    bool operator==(surface const&) const override;
    void store(field_sink&) const override;
    using surface::unit_normal;
    QEBunit_vector unit_normal(QEBpar_pos const&) const override;
    int left_handed() const override;
protected:
    QEBpar_pos nearest(QEBposition const&, optional_ref<QEBpar_pos const> guess) const override;
private:
    struct frame;
};
// S(u, v) = centre + |cosine| * h * N + (radius + s * h) * (cos v * m + ratio * sin v * (N x m)), m being the direction
// of the base's major axis, h = `u_scale` * u along the slope (negated when `u_reversed` is 1) and s = `sine` (negated
// when `cosine` is below 0). It ends at its apex. The normal points away from the axis, and towards it when `cosine` is
// below 0.
class cone : public detail::shape_kind<cone, surface, 2> {                          // cylinders included
public:
    ellipse base;                                      // its normal is the axis
    double  sine = 0.0;
    double  cosine = 1.0;
    double  u_scale = 1.0;
    int     u_reversed = 0;
    cone();
    cone(ellipse const& base, double sine, double cosine, double u_scale = 1.0);
    cone(QEBposition const& centre, QEBunit_vector const& axis, QEBvector const& major, double ratio,
         double sine, double cosine, double u_scale);  // 0.0 means 1.0
    int cylinder() const;                              // 1 when |sine| is below QEBresnor
    QEBposition apex() const;                          // of a cylinder: infinitely far off, in every coordinate

    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1 = nullptr,
              QEBvector* d2 = nullptr, int quadrant = 0) const override;
    curve* u_param_line(double v) const override;
    curve* v_param_line(double u) const override;
    QEBbox bound(optional_ref<QEBpar_box const> over = NULL_REF,
                 optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    surface& operator*=(QEBtransf const&) override;
    bool operator==(surface const&) const override;
    void store(field_sink&) const override;
    using surface::unit_normal;
    QEBunit_vector unit_normal(QEBpar_pos const&) const override;
    int left_handed() const override;
    bool singular_at_u(double u) const override;
protected:
    QEBpar_box whole_range() const override;
    QEBpar_vec whole_periods() const override;
    QEBpar_pos nearest(QEBposition const&, optional_ref<QEBpar_pos const> guess) const override;
private:
    struct frame;
};
// S(u, v) = centre + |radius| * (cos u * (cos v * A + sin v * (P x A)) + sin u * P): u the latitude, v the longitude.
// The normal points outwards, and inwards when the radius is below 0.
class sphere : public detail::shape_kind<sphere, surface, 3> {
public:
    QEBposition    centre;
    double         radius = 1.0;                       // below 0: hollow
    QEBunit_vector origin = QEBunit_vector(1.0, 0.0, 0.0);     // towards u = v = 0
    QEBunit_vector pole = QEBunit_vector(0.0, 0.0, 1.0);
    sphere();
    sphere(QEBposition const& centre, double radius);

    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1 = nullptr,
              QEBvector* d2 = nullptr, int quadrant = 0) const override;
    curve* u_param_line(double v) const override;
    curve* v_param_line(double u) const override;
    QEBbox bound(optional_ref<QEBpar_box const> over = NULL_REF,
                 optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    surface& operator*=(QEBtransf const&) override;
    bool operator==(surface const&) const override;
    void store(field_sink&) const override;
    using surface::unit_normal;
    QEBunit_vector unit_normal(QEBpar_pos const&) const override;
    int left_handed() const override;
    bool singular_at_u(double u) const override;
protected:
    QEBpar_box whole_range() const override;
    QEBpar_vec whole_periods() const override;
    QEBpar_pos nearest(QEBposition const&, optional_ref<QEBpar_pos const> guess) const override;
private:
    struct frame;
};
// S(u, v) = centre + (R + |r| * cos v) * (cos u * D + sin u * (N x D)) + |r| * sin v * N: u round the axis, v round the
// tube. The normal points out of the tube, and into it when r is below 0. When the tube reaches the axis, v ends there:
// 0 < R <= |r| gives the outer part (an apple), R < 0 the inner one (a lemon).
class torus : public detail::shape_kind<torus, surface, 4> {
public:
    QEBposition    centre;
    QEBunit_vector normal;
    double         major_radius = 0.0;                 // below 0: lemon
    double         minor_radius = 0.0;                 // below 0: hollow
    QEBunit_vector origin;
    torus();
    torus(QEBposition const& centre, QEBunit_vector const& normal, double major_radius, double minor_radius);
    torus(QEBposition const& centre, QEBunit_vector const& normal, double major_radius, double minor_radius,
          QEBunit_vector const& origin);
    double apex_dist() const;                          // sqrt(minor^2 - major^2), 0 when not positive

    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1 = nullptr,
              QEBvector* d2 = nullptr, int quadrant = 0) const override;
    curve* u_param_line(double v) const override;
    curve* v_param_line(double u) const override;
    QEBbox bound(optional_ref<QEBpar_box const> over = NULL_REF,
                 optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    surface& operator*=(QEBtransf const&) override;
    bool operator==(surface const&) const override;
    void store(field_sink&) const override;
    using surface::unit_normal;
    QEBunit_vector unit_normal(QEBpar_pos const&) const override;
    int left_handed() const override;
    bool singular_at_v(double v) const override;
protected:
    QEBpar_box whole_range() const override;
    QEBpar_vec whole_periods() const override;
    QEBpar_pos nearest(QEBposition const&, optional_ref<QEBpar_pos const> guess) const override;
private:
    struct frame;
};

#pragma GCC visibility pop
