#pragma once

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/store.h"
#include "platform/kernel/geometry/limits.h"

#pragma GCC visibility push(default)

// A curve in space, as a value without topology: made with `new`, copied with `copy_curve`, deleted through this base.
//
// Parameters survive changes: a transform, a subset or a split keeps them, only `negate` turns them round (the new
// curve at t is the old one at -t). Limits stand beside the shape; evaluation and feet ignore them and use all of it.
//
//     std::unique_ptr<curve> arc(circle.subset(QEBinterval(0.0, 1.0)));
//     QEBposition end = arc->eval_position(arc->param_range().high());
class curve : public kernel_object {
public:
    virtual ~curve();
    virtual int  type() const = 0;                     // 1 straight, 2 ellipse, 11 intcurve, 0 others
    virtual bool undefined() const;                    // holds no shape
    curve* copy_curve(optional_ref<QEBtransf const> t = NULL_REF, bool reversed = false) const;

    // points
    QEBposition eval_position(double t, int = 0, int = 0) const;       // the two numbers are not read
    QEBvector   eval_deriv(double t) const;
    void eval(double t, QEBposition& p, optional_ref<QEBvector> d1 = NULL_REF,
              optional_ref<QEBvector> d2 = NULL_REF) const;
    virtual void evaluate(double t, optional_ref<QEBposition> p, QEBvector** derivs = nullptr,
                          int n = 0, int side = 2) const = 0;          // side: 0 above t, 1 below t, 2 either

    // range
    virtual QEBinterval param_range(optional_ref<QEBbox const> within = NULL_REF) const;
    virtual double param_period() const;               // exactly 0.0 when not periodic
    bool periodic() const;
    virtual bool closed() const;                       // true for a periodic one too
    void limit(QEBinterval const&);                    // boundless: no limits; a miss changes nothing
    void unlimit();
    virtual curve* subset(QEBinterval const&) const;   // null when the range misses the curve
    virtual curve* split(double t, optional_ref<QEBposition const> at = NULL_REF);

    // position to parameter
    virtual void point_perp(QEBposition const& p, QEBposition& foot,
                            optional_ref<QEBunit_vector> tangent = NULL_REF,
                            optional_ref<QEBparameter const> guess = NULL_REF,
                            optional_ref<QEBparameter> actual = NULL_REF, int weak = 0) const;
    double param(QEBposition const& p, optional_ref<QEBparameter const> guess = NULL_REF) const;
    bool   test_point_tol(QEBposition const& p, double tol = 0.0,
                          optional_ref<QEBparameter const> guess = NULL_REF,
                          optional_ref<QEBparameter> actual = NULL_REF) const;

    // measures
    double length(double t0, double t1, int approx_ok = 1) const;
    virtual QEBbox bound(QEBinterval const& over, optional_ref<QEBtransf const> t = NULL_REF) const = 0;
    virtual double const* discontinuities(int& count, int order) const;    // the curve's; exactly this order, ascending
    virtual void update_discontinuities() const;       // finds them anew; the shape stays

    // change
    virtual void negate() = 0;
    virtual bool reversed() const;                     // false for all but an intcurve
    virtual curve& operator*=(QEBtransf const&) = 0;
    virtual void unshare();
    virtual void store(field_sink&) const = 0;
protected:
    virtual curve* clone() const = 0;
    // the whole curve, as if it had no limits
    virtual QEBinterval whole_range() const;           // boundless unless a kind knows better
    virtual double whole_period() const;
    virtual double nearest(QEBposition const&, optional_ref<double const> guess) const;    // any copy of the parameter
    virtual double arc(double low, double high) const;
    friend curve* load_curve(field_source&);
    detail::limits m_limits;
};
bool is_straight(curve const*);                        // false for null, here and below
bool is_ellipse(curve const*);
bool is_intcurve(curve const*);

#pragma GCC visibility pop
