#pragma once

#include <memory>
#include <mutex>
#include <optional>

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/counted.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/discontinuity.h"
#include "platform/kernel/geometry/store.h"
#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/geometry/kind.h"

#pragma GCC visibility push(default)

// The definition of an intersection curve: a 3-D B-spline, which is the curve, with up to two supporting surfaces and
// the 2-D curves on them. Counted and shared by copies like the definition of a spline.
class int_cur : public detail::counted_object {
public:
    ~int_cur() override;
    virtual int type() const = 0;
    virtual int_cur* copy() const = 0;
protected:
    int_cur(bs3_curve_def*, double fitol);             // takes it over; one use, the maker's
    int_cur(int_cur const&);                           // one use, and B-spline data of its own; surfaces stay shared
    void support(int side, surface const&, bs2_curve_def*);
private:
    friend class intcurve;
    friend class pcurve;
    friend curve* load_curve(field_source&);
    void transform(QEBtransf const&);
    void cut(QEBinterval const&);                      // every B-spline to this range of its own parameter
    void find_discontinuities(bool anew);
    std::shared_ptr<bs2_curve_def> trace(int side);    // 0 or 1: m_pcur, or one fitted to the curve at the first call
    std::unique_ptr<bs3_curve_def> m_cur;
    double                         m_fitol;
    std::shared_ptr<surface const> m_surf[2];
    std::shared_ptr<bs2_curve_def> m_pcur[2];          // shared with parameter curves that refer to this one
    std::optional<std::shared_ptr<bs2_curve_def>> m_fitted[2];     // by trace(); null: the fit failed
    discontinuity_info             m_breaks[2];        // along the B-spline, and against it
    bool                           m_breaks_known = false;
    std::recursive_mutex           m_lazy;
};
class exact_int_cur : public detail::definition_kind<exact_int_cur, int_cur, 1> {   // no support
public:
    exact_int_cur(bs3_curve_def*, double fitol);
};
class par_int_cur : public detail::definition_kind<par_int_cur, int_cur, 2> {   // one surface and a 2-D curve on it
public:
    using definition_kind::definition_kind;            // without support yet: for load_curve
    par_int_cur(bs3_curve_def*, double fitol, surface const&, bs2_curve_def*, int = 1,
                optional_ref<discontinuity_info const> = NULL_REF);
};
class int_int_cur : public detail::definition_kind<int_int_cur, int_cur, 3> {   // two surfaces
public:
    using definition_kind::definition_kind;            // without support yet: for load_curve
    int_int_cur(bs3_curve_def*, double fitol, surface const&, surface const&,
                bs2_curve_def* = nullptr, bs2_curve_def* = nullptr);
};

// A free-form curve: a counted definition, a sense, and limits. The B-spline IS the curve, whatever the supports say.
// A reversed one at t is its B-spline at -t; the 2-D curves run with the B-spline.
class intcurve : public detail::shape_kind<intcurve, curve, 11> {
public:
    intcurve();                                        // empty: undefined()
    explicit intcurve(int_cur*, int reversed = 0);     // takes the maker's use
    intcurve(bs3_curve_def*, double fitol,
             optional_ref<surface const> s1 = NULL_REF, optional_ref<surface const> s2 = NULL_REF,
             bs2_curve_def* p1 = nullptr, bs2_curve_def* p2 = nullptr,
             optional_ref<QEBinterval const> safe = NULL_REF, int = 0, int = 0);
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

    void evaluate(double t, optional_ref<QEBposition> p, QEBvector** derivs = nullptr,
                  int n = 0, int side = 2) const override;
    QEBbox bound(QEBinterval const& over, optional_ref<QEBtransf const> t = NULL_REF) const override;
    bool undefined() const override;
    bool closed() const override;
    curve* subset(QEBinterval const&) const override;  // cut out by knot insertion, the 2-D curves too
    curve* split(double t, optional_ref<QEBposition const> at = NULL_REF) override;
    double const* discontinuities(int& count, int order) const override;
    void update_discontinuities() const override;
    void negate() override;
    bool reversed() const override;
    curve& operator*=(QEBtransf const&) override;
    void unshare() override;
    void store(field_sink&) const override;
protected:
    QEBinterval whole_range() const override;
    double whole_period() const override;
    double nearest(QEBposition const&, optional_ref<double const> guess) const override;
    double arc(double low, double high) const override;
private:
    friend class pcurve;
    friend curve* load_curve(field_source&);
    double      along(double t) const;                 // the B-spline's parameter
    QEBinterval along(QEBinterval const&) const;
    void        cut(QEBinterval const&);               // to this range of the curve's parameter; limits go
    void        move_end(bool high, QEBposition const&);
    bool m_reversed = false;
    detail::use_of<int_cur> m_def;
};

#pragma GCC visibility pop
