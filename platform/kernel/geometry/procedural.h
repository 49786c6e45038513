#pragma once

#include <map>
#include <memory>
#include <mutex>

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

// The definitions that follow a formula. Values and first derivatives come from it; the B-spline of each is one fit
// over its range (boundless directions cut at 10000 from the origin), made when it is first asked for.

class off_spl_sur : public detail::definition_kind<off_spl_sur, spl_sur, 5> {   // base + distance * normal of the base
public:
    off_spl_sur(optional_ref<surface const> base, double distance,
                optional_ref<QEBpar_box const> range = NULL_REF, int = 0, int = 0, int = 0, int = 0);
    surface const* base() const;                       // the definition's; null when there is none
    double distance() const;

    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const override;
    QEBpar_vec periods() const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
    static spl_sur* load(field_source&);
    bool starts_reversed() const override;             // over a left-handed base: the normal is the base's
    bool near_foot(QEBposition const&, QEBpar_pos&) const override;
protected:
    void add_discontinuities() override;
    spl_sur* part(QEBpar_box const&) const override;
private:
    std::shared_ptr<surface const> m_base;             // has the parameters of this one, also after a mirror
    double m_distance;
};
class rot_spl_sur : public detail::definition_kind<rot_spl_sur, spl_sur, 6> {   // u along the profile, v the angle
public:
    rot_spl_sur(curve const& profile, QEBposition const& root, QEBunit_vector const& axis,
                optional_ref<QEBinterval const> u = NULL_REF, optional_ref<QEBinterval const> v = NULL_REF);

    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const override;
    QEBpar_vec periods() const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
    static spl_sur* load(field_source&);
    bool near_foot(QEBposition const&, QEBpar_pos&) const override;
    curve* u_line(double v) const override;            // the profile itself, turned
    curve* v_line(double u) const override;            // an ellipse round the axis, also with radius 0
protected:
    void add_discontinuities() override;
    spl_sur* part(QEBpar_box const&) const override;
private:
    std::shared_ptr<curve const> m_profile;            // limited to u
    QEBposition    m_root;
    QEBunit_vector m_axis;
    detail::limits m_angle;
};
class sum_spl_sur : public detail::definition_kind<sum_spl_sur, spl_sur, 7> {   // profile(u) + path(v) - path(v.low)
public:
    sum_spl_sur(curve const& profile, curve const& path, QEBinterval const& u, QEBinterval const& v);
    sum_spl_sur(sum_spl_sur const&);
    int path_kind() const;                             // the path's curve type: 1 = straight
    curve const* profile(double v) const;              // the definition's; moved to this v
    QEBvector sweep_vector() const;                    // the way per unit of v

    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const override;
    QEBpar_vec periods() const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
    static spl_sur* load(field_source&);
    bool near_foot(QEBposition const&, QEBpar_pos&) const override;    // known along a straight path
    curve* u_line(double v) const override;
    curve* v_line(double u) const override;
protected:
    sum_spl_sur(curve const& profile, curve const& path);      // with the limits that they have
    void add_discontinuities() override;
    spl_sur* part(QEBpar_box const&) const override;
    curve const& path() const;
    curve const& profile_at_start() const;
    struct lines { std::unique_ptr<curve> profile, path; };
    lines lines_over(QEBpar_box const&) const;         // the stretches of both that make up this box
private:
    std::shared_ptr<curve const> m_profile, m_path;    // limited to u and to v
    mutable std::map<double, std::unique_ptr<curve>> m_moved;      // what `profile` handed out
    mutable std::mutex m_handing_out;
};
class sweep_spl_sur : public detail::definition_kind<sweep_spl_sur, sum_spl_sur, 8> {   // the same with laws
public:
    sweep_spl_sur(curve const& profile, curve const& path, law* rail, law* twist, law* scale,
                  QEBinterval const& u, QEBinterval const& v, int = 0, law* = nullptr, law* = nullptr,
                  optional_ref<QEBunit_vector const> = NULL_REF, int = 0,
                  optional_ref<QEBunit_vector const> = NULL_REF, optional_ref<QEBunit_vector const> = NULL_REF);
    law const* sweep_law(int i) const;                 // 0 rail, 1 twist, 2 scale
    bool       plain() const { return m_plain; }       // neither twisted nor scaled: a sum
    static int helix(spline const&, optional_ref<QEBposition> root, optional_ref<QEBunit_vector> axis,
                     optional_ref<double> radius, optional_ref<double> pitch, optional_ref<int> right_handed);

    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
    static spl_sur* load(field_source&);
    bool near_foot(QEBposition const&, QEBpar_pos&) const override;
    curve* u_line(double v) const override;
    curve* v_line(double u) const override;
protected:
    spl_sur* part(QEBpar_box const&) const override;
private:
    sweep_spl_sur(lines const&, sweep_spl_sur const& like);
    QEBposition point(QEBpar_pos const&) const;
    bool        is_plain() const;
    detail::use_of<law const> m_laws[3];
    bool      m_plain;
    QEBtransf m_frame;                                 // from where the laws were given to where the surface is now
};
class law_spl_sur : public detail::definition_kind<law_spl_sur, spl_sur, 9> {   // follows a law (u, v) -> point; never rational
public:
    law_spl_sur(law*, QEBinterval const& u, QEBinterval const& v, double tol, int = 0, void* = nullptr);
    static spl_sur* over(surface const&);              // the points and parameters of a surface of any kind

    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const override;
    QEBpar_vec periods() const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
    static spl_sur* load(field_source&);
protected:
    spl_sur* part(QEBpar_box const&) const override;
private:
    law_spl_sur(law_spl_sur const& like, QEBpar_box const&);
    detail::use_of<law const> m_law, m_first[2];       // and its derivatives; null: by differences
    QEBinterval m_u, m_v;
    QEBtransf   m_placed;
};

#pragma GCC visibility pop
