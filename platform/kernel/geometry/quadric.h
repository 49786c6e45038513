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

#pragma GCC visibility push(default)

class plane : public surface {
public:
    QEBposition    root;
    QEBunit_vector normal;
    QEBvector      u_vector;                           // u derivative; direction AND scale of u
    int            v_reversed = 0;
    plane();
    plane(QEBposition const& root, QEBunit_vector const& normal);

    int type() const override;
    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1 = nullptr, QEBvector* d2 = nullptr, int quadrant = 0) const override;
    curve* u_param_line(double v) const override;
    curve* v_param_line(double u) const override;
    QEBbox bound(optional_ref<QEBpar_box const> over = NULL_REF, optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    surface& operator*=(QEBtransf const&) override;
    bool operator==(surface const&) const override;
    void store(field_sink&) const override;
    surface* clone() const override;
};
class cone : public surface {                          // cylinders included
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

    int type() const override;
    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1 = nullptr, QEBvector* d2 = nullptr, int quadrant = 0) const override;
    curve* u_param_line(double v) const override;
    curve* v_param_line(double u) const override;
    QEBbox bound(optional_ref<QEBpar_box const> over = NULL_REF, optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    surface& operator*=(QEBtransf const&) override;
    bool operator==(surface const&) const override;
    void store(field_sink&) const override;
    surface* clone() const override;
};
class sphere : public surface {
public:
    QEBposition    centre;
    double         radius = 1.0;                       // below 0: hollow
    QEBunit_vector origin = QEBunit_vector(1.0, 0.0, 0.0);     // towards u = v = 0
    QEBunit_vector pole = QEBunit_vector(0.0, 0.0, 1.0);
    sphere();
    sphere(QEBposition const& centre, double radius);

    int type() const override;
    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1 = nullptr, QEBvector* d2 = nullptr, int quadrant = 0) const override;
    curve* u_param_line(double v) const override;
    curve* v_param_line(double u) const override;
    QEBbox bound(optional_ref<QEBpar_box const> over = NULL_REF, optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    surface& operator*=(QEBtransf const&) override;
    bool operator==(surface const&) const override;
    void store(field_sink&) const override;
    surface* clone() const override;
};
class torus : public surface {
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

    int type() const override;
    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1 = nullptr, QEBvector* d2 = nullptr, int quadrant = 0) const override;
    curve* u_param_line(double v) const override;
    curve* v_param_line(double u) const override;
    QEBbox bound(optional_ref<QEBpar_box const> over = NULL_REF, optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    surface& operator*=(QEBtransf const&) override;
    bool operator==(surface const&) const override;
    void store(field_sink&) const override;
    surface* clone() const override;
};

#pragma GCC visibility pop
