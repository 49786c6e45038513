#pragma once

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/discontinuity.h"
#include "platform/kernel/geometry/store.h"
#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"

#pragma GCC visibility push(default)

class int_cur : public kernel_object {                 // definition, counted: a 3-D B-spline with up to two supports
public:
    virtual ~int_cur();
    virtual int type() const = 0;
    void add();
    void remove();
};
class exact_int_cur : public int_cur {                 // no support
public:
    exact_int_cur(bs3_curve_def*, double fitol);
    static int id();

    int type() const override;
};
class par_int_cur : public int_cur {                   // one surface and a 2-D curve on it
public:
    par_int_cur(bs3_curve_def*, double fitol, surface const&, bs2_curve_def*, int = 1,
                optional_ref<discontinuity_info const> = NULL_REF);
    static int id();

    int type() const override;
};
class int_int_cur : public int_cur {                   // two surfaces
public:
    int_int_cur(bs3_curve_def*, double fitol, surface const&, surface const&,
                bs2_curve_def* = nullptr, bs2_curve_def* = nullptr);
    static int id();

    int type() const override;
};

class intcurve : public curve {
public:
    intcurve();                                        // empty: undefined()
    intcurve(intcurve const&);
    explicit intcurve(int_cur*, int reversed = 0);     // takes the maker's use
    intcurve(bs3_curve_def*, double fitol,
             optional_ref<surface const> s1 = NULL_REF, optional_ref<surface const> s2 = NULL_REF,
             bs2_curve_def* p1 = nullptr, bs2_curve_def* p2 = nullptr,
             optional_ref<QEBinterval const> safe = NULL_REF, int = 0, int = 0);
    intcurve& operator=(intcurve const&);
    int_cur const& def() const;
    bs3_curve_def* cur(double fit = -1.0, int = 0) const;      // the curve's own, not reversed; null when none
    int    cur_present() const;
    void   set_cur(bs3_curve_def*, double fitol, int = 1, int = 0);   // supports stay; fitol below 0: the old one
    double fitol() const;
    surface const* surf1(int = 0) const;               // the curve's; null when none
    surface const* surf2(int = 0) const;
    bs2_curve_def* pcur1(int = 0) const;
    bs2_curve_def* pcur2(int = 0) const;
    int    support(int side) const;                    // 1 or 2: non-zero when that surface or 2-D curve is there

    int type() const override;
    void evaluate(double t, optional_ref<QEBposition> p, QEBvector** derivs = nullptr, int n = 0, int side = 2) const override;
    QEBbox bound(QEBinterval const& over, optional_ref<QEBtransf const> t = NULL_REF) const override;
    void negate() override;
    curve& operator*=(QEBtransf const&) override;
    void store(field_sink&) const override;
    curve* clone() const override;
};

#pragma GCC visibility pop
