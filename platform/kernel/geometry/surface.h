#pragma once

#include <memory>

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/store.h"
#include "platform/kernel/geometry/limits.h"
#include "platform/kernel/geometry/curve.h"

#pragma GCC visibility push(default)

// A surface in space, as a value without topology: made with `new`, copied with `copy_surf`, deleted through this base.
//
// `negate` turns the normal and nothing else, and a transform carries the normal along, so parameters, parameter curves
// and the sense of faces stay valid. (Only a mirror turns the angle round the axis of a cone, sphere or torus.) Limits
// stand beside the shape; evaluation and feet ignore them and use the whole surface.
class surface : public kernel_object {
public:
    virtual ~surface();
    virtual int type() const = 0;                      // 1 plane, 2 cone, 3 sphere, 4 torus, 10 spline
    surface* copy_surf(optional_ref<QEBtransf const> t = NULL_REF, bool reversed = false) const;

    // points
    QEBposition eval_position(QEBpar_pos const&) const;
    virtual void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1 = nullptr,
                      QEBvector* d2 = nullptr, int quadrant = 0) const = 0;   // d1: Su, Sv; d2: Suu, Suv, Svv
    virtual QEBunit_vector unit_normal(QEBpar_pos const&) const;
    QEBunit_vector unit_normal(QEBposition const& p, optional_ref<QEBpar_pos const> guess = NULL_REF) const;

    // range
    virtual QEBpar_box param_range(optional_ref<QEBbox const> within = NULL_REF) const;
    QEBinterval param_range_u(optional_ref<QEBbox const> within = NULL_REF) const;
    QEBinterval param_range_v(optional_ref<QEBbox const> within = NULL_REF) const;
    virtual double param_period_u() const;             // exactly 0.0 when not periodic
    virtual double param_period_v() const;
    int periodic_u() const;                            // 1 or 0
    int periodic_v() const;
    virtual bool closed_u() const;                     // true for a periodic direction too
    virtual bool closed_v() const;
    virtual bool singular_at_u(double u) const;        // the line of this u is one point
    virtual bool singular_at_v(double v) const;
    void limit(QEBpar_box const&);
    void limit_u(QEBinterval const&);
    void limit_v(QEBinterval const&);
    void unlimit();
    bool subsetted() const;                            // has limits
    virtual surface* subset(QEBpar_box const&) const;

    // position to parameters
    virtual void point_perp(QEBposition const& p, QEBposition& foot,
                            optional_ref<QEBunit_vector> normal = NULL_REF,
                            optional_ref<QEBvector> curvature = NULL_REF,
                            optional_ref<QEBpar_pos const> guess = NULL_REF,
                            optional_ref<QEBpar_pos> actual = NULL_REF, int weak = 0) const;
    QEBpar_pos param(QEBposition const& p, optional_ref<QEBpar_pos const> guess = NULL_REF) const;
    bool test_point_tol(QEBposition const& p, double tol = 0.0,
                        optional_ref<QEBpar_pos const> guess = NULL_REF,
                        optional_ref<QEBpar_pos> actual = NULL_REF) const;

    // lines and measures
    virtual curve* u_param_line(double v) const = 0;   // runs in u at this v, by the surface's own u
    virtual curve* v_param_line(double u) const = 0;
    virtual QEBbox bound(optional_ref<QEBpar_box const> over = NULL_REF,
                         optional_ref<QEBtransf const> t = NULL_REF) const = 0;
    virtual double const* discontinuities_u(int& count, int order) const;  // exactly this order; the surface's
    virtual double const* discontinuities_v(int& count, int order) const;
    virtual int  discontinuity_at_u(double u) const;   // order there, 0 = none
    virtual int  discontinuity_at_v(double v) const;
    virtual void update_discontinuities() const;

    // kind and sense
    virtual int  parametric() const;                   // 1 for a spline, 0 for the others
    virtual int  left_handed() const;                  // 1: Su x Sv points against the normal
    virtual void negate() = 0;
    virtual surface& operator*=(QEBtransf const&) = 0;
    virtual bool operator==(surface const&) const = 0;
    virtual void unshare();
    virtual void store(field_sink&) const = 0;
protected:
    virtual surface* clone() const = 0;
    // the whole surface, as if it had no limits
    virtual QEBpar_box whole_range() const;            // boundless unless a kind knows better
    virtual QEBpar_vec whole_periods() const;
    virtual QEBpar_pos nearest(QEBposition const&, optional_ref<QEBpar_pos const> guess) const;    // any copy of them
    bool has_line_at_u(double u) const;                // inside the range and more than a point
    bool has_line_at_v(double v) const;
    bool same_kind(surface const&) const;
    friend surface* load_surface(field_source&);
    detail::limits m_limits_u, m_limits_v;
};
bool is_plane(surface const*);
bool is_cone(surface const*);                          // cylinders too
bool is_cylinder(surface const*);
bool is_sphere(surface const*);
bool is_torus(surface const*);
bool is_spline(surface const*);

#pragma GCC visibility pop
