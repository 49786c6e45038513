#pragma once

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/store.h"
#include "platform/kernel/geometry/law.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/geometry/spline.h"

#pragma GCC visibility push(default)

class off_spl_sur : public spl_sur {                   // base + distance * normal of the base
public:
    off_spl_sur(optional_ref<surface const> base, double distance,
                optional_ref<QEBpar_box const> range = NULL_REF, int = 0, int = 0, int = 0, int = 0);
    surface const* base() const;                       // the definition's; null when there is none
    double distance() const;
    static int id();

    int type() const override;
    spl_sur* copy() const override;
    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const override;
    QEBpar_vec periods() const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
};
class rot_spl_sur : public spl_sur {                   // u along the profile, v the angle
public:
    rot_spl_sur(curve const& profile, QEBposition const& root, QEBunit_vector const& axis,
                optional_ref<QEBinterval const> u = NULL_REF, optional_ref<QEBinterval const> v = NULL_REF);
    static int id();

    int type() const override;
    spl_sur* copy() const override;
    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const override;
    QEBpar_vec periods() const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
};
class sum_spl_sur : public spl_sur {                   // profile(u) + path(v) - path(v.low)
public:
    sum_spl_sur(curve const& profile, curve const& path, QEBinterval const& u, QEBinterval const& v);
    int path_kind() const;                             // the path's curve type: 1 = straight
    curve const* profile(double v) const;              // the definition's; moved to this v
    QEBvector sweep_vector() const;                    // the way per unit of v
    static int id();

    int type() const override;
    spl_sur* copy() const override;
    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const override;
    QEBpar_vec periods() const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
};
class sweep_spl_sur : public sum_spl_sur {             // the same with laws
public:
    sweep_spl_sur(curve const& profile, curve const& path, law* rail, law* twist, law* scale,
                  QEBinterval const& u, QEBinterval const& v, int = 0, law* = nullptr, law* = nullptr,
                  optional_ref<QEBunit_vector const> = NULL_REF, int = 0,
                  optional_ref<QEBunit_vector const> = NULL_REF, optional_ref<QEBunit_vector const> = NULL_REF);
    law const* sweep_law(int i) const;                 // 0 rail, 1 twist, 2 scale
    static int helix(spline const&, optional_ref<QEBposition> root, optional_ref<QEBunit_vector> axis,
                     optional_ref<double> radius, optional_ref<double> pitch, optional_ref<int> right_handed);
    static int id();

    int type() const override;
    spl_sur* copy() const override;
    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const override;
    QEBpar_vec periods() const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
};
class law_spl_sur : public spl_sur {                   // follows a law (u, v) -> point; never rational
public:
    law_spl_sur(law*, QEBinterval const& u, QEBinterval const& v, double tol, int = 0, void* = nullptr);
    static int id();

    int type() const override;
    spl_sur* copy() const override;
    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const override;
    QEBpar_vec periods() const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
};

#pragma GCC visibility pop
