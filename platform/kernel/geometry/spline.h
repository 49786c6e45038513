#pragma once

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/discontinuity.h"
#include "platform/kernel/geometry/store.h"
#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"

#pragma GCC visibility push(default)

class spl_sur : public kernel_object {                 // definition, counted, shared by copies of a spline
public:
    spl_sur();                                         // one use, the maker's
    virtual ~spl_sur();
    virtual int type() const = 0;                      // compared with the kinds' id()
    virtual spl_sur* copy() const = 0;
    virtual void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const = 0;
    virtual QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const = 0;
    virtual QEBpar_vec periods() const = 0;
    virtual curve* u_line(double v) const;             // default: from the approximation
    virtual curve* v_line(double u) const;
    virtual void transform(QEBtransf const&) = 0;
    virtual void store(field_sink&) const = 0;
    double fitol() const;
    bs3_surf_def* sur(double fit);
    void set_sur(bs3_surf_def*, double fit);
    discontinuity_info u_disc, v_disc;
    void add();
    void remove();
};
class exact_spl_sur : public spl_sur {                 // the B-spline is the shape
public:
    explicit exact_spl_sur(bs3_surf_def*, double fitol = 0.0);
    static int id();

    int type() const override;
    spl_sur* copy() const override;
    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const override;
    QEBpar_vec periods() const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
};
class skin_spl_sur : public exact_spl_sur {            // shape made elsewhere and kept as a B-spline;
public:                                                // these three differ from the exact kind by id and fit only
    skin_spl_sur(bs3_surf_def*, double fitol);
    static int id();

    int type() const override;
    spl_sur* copy() const override;
    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const override;
    QEBpar_vec periods() const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
};
class rb_blend_spl_sur : public exact_spl_sur {
public:
    rb_blend_spl_sur(bs3_surf_def*, double fitol);
    static int id();

    int type() const override;
    spl_sur* copy() const override;
    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const override;
    QEBpar_vec periods() const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
};
class VBL_SURF : public exact_spl_sur {
public:
    VBL_SURF(bs3_surf_def*, double fitol);
    static int id();

    int type() const override;
    spl_sur* copy() const override;
    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const override;
    QEBpar_vec periods() const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
};

class spline : public surface {
public:
    spline();                                          // no definition
    spline(spline const&);
    explicit spline(spl_sur*);                         // takes the maker's use
    explicit spline(bs3_surf_def*);                    // exact kind
    spline& operator=(spline const&);
    spline& operator=(surface const&);                 // raises unless it is a spline
    spline operator-() const;                          // a copy with the other sense
    spl_sur const& def() const;
    bool   reversed() const;
    double fitol() const;
    bs3_surf_def* sur(double fit = -1.0) const;        // the spline's own, never a copy
    void set_sur(bs3_surf_def*, double fit = -1.0);    // takes it over
    void reparam_u(double low, double high);
    void reparam_v(double low, double high);
    surface* subset(QEBpar_box const&) const override;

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
