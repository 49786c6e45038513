#pragma once

#include <atomic>
#include <cstddef>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/counted.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/transform.h"
#include "platform/kernel/geometry/box.h"
#include "platform/kernel/geometry/discontinuity.h"
#include "platform/kernel/geometry/store.h"
#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/geometry/kind.h"

#pragma GCC visibility push(default)

namespace detail { bool on_pole(int code, QEBinterval const& range, double t); }      // bit 1: low end, bit 2: high end

// The definition of a spline: what its shape is made from, and a B-spline that is the shape or approximates it.
//
// Definitions are counted and shared by copies of a spline. An edit in place of the B-spline that `sur` hands out
// reaches every sharer; the changing members of `spline` give their own object a definition of its own first.
class spl_sur : public detail::counted_object {
public:
    spl_sur();
    ~spl_sur() override;
    virtual int type() const = 0;                      // compared with the kinds' id()
    virtual spl_sur* copy() const = 0;
    virtual void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const = 0;
    virtual QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const = 0;
    virtual QEBpar_vec periods() const = 0;
    virtual curve* u_line(double v) const;             // default: from the approximation
    virtual curve* v_line(double u) const;
    virtual void transform(QEBtransf const&) = 0;
    virtual void store(field_sink&) const = 0;
    virtual bool exact() const;                        // the B-spline is the shape; default: false
    virtual bool starts_reversed() const;              // a new spline over it is reversed; default: false
    virtual bool near_foot(QEBposition const&, QEBpar_pos&) const;     // where to look for a foot; default: unknown
    double fitol() const;
    bs3_surf_def* sur(double fit);                     // the definition's own; null when it has no shape
    void set_sur(bs3_surf_def*, double fit);           // takes it over
    discontinuity_info u_disc, v_disc;                 // filled by find_discontinuities
    void find_discontinuities(bool anew = false);
    spl_sur* moved(QEBtransf const&);                  // a use for the caller; remembered: sharers go on sharing
protected:
    spl_sur(spl_sur const&);                           // one use, and B-spline data of its own
    spl_sur(bs3_surf_def*, double fitol);
    bs3_surf_def* present() const;                     // null before the first approximation
    virtual void add_discontinuities();                // to u_disc and v_disc; default: none
    virtual spl_sur* part(QEBpar_box const&) const;    // follows no more than this box asks for; default: null, there is none
    void transform_present(QEBtransf const&);
    void store_shape(field_sink&) const;               // the B-spline in place of the formula
    // Where a profile, laid flat so that the other parameter drops out, comes nearest to a point laid flat alike.
    using flattening = std::function<void(QEBposition&, QEBvector& d1, QEBvector& d2)>;
    double flat_foot(curve const& profile, flattening const&, QEBposition const&) const;   // a definition has one of these
    static std::unique_ptr<curve> stretch_of(curve const& profile, QEBinterval const&);    // all of it for a whole turn
    using point_formula = std::function<QEBvector(QEBpar_pos const&)>;
    QEBvector first_by_differences(point_formula const&, QEBpar_pos const& uv, int direction) const;    // 0: u, 1: v
    void second_by_differences(QEBpar_pos const& uv, QEBvector* d2, int quadrant) const;
private:
    std::size_t fingerprint() const;                   // of the B-spline data, which callers edit in place
    std::unique_ptr<bs3_surf_def> m_sur;
    std::atomic<double>           m_fitol;
    bool                          m_breaks_known = false;
    mutable std::recursive_mutex  m_lazy;              // guards what is made at first need
    mutable std::vector<detail::curve_sample> m_flat_profile;    // for flat_foot, made at the first search
    struct last_move;
    std::unique_ptr<last_move>    m_last_move;
    friend class spline;
};
class exact_spl_sur : public detail::definition_kind<exact_spl_sur, spl_sur, 1> {   // the B-spline is the shape
public:
    explicit exact_spl_sur(bs3_surf_def*, double fitol = 0.0);

    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1, QEBvector* d2, int quadrant) const override;
    QEBpar_box range(optional_ref<QEBbox const> within = NULL_REF) const override;
    QEBpar_vec periods() const override;
    void transform(QEBtransf const&) override;
    void store(field_sink&) const override;
    bool exact() const override;
protected:
    void add_discontinuities() override;
};
// Shapes made elsewhere and kept as B-splines: they differ from the exact kind by id and fit only.
class skin_spl_sur     : public detail::definition_kind<skin_spl_sur, exact_spl_sur, 2>     { using definition_kind::definition_kind; };
class rb_blend_spl_sur : public detail::definition_kind<rb_blend_spl_sur, exact_spl_sur, 3> { using definition_kind::definition_kind; };
class VBL_SURF         : public detail::definition_kind<VBL_SURF, exact_spl_sur, 4>         { using definition_kind::definition_kind; };

// A free-form surface: a counted definition, a sense, and limits. Its normal is Su x Sv, negated when it is reversed.
//
//     spline face_surface(net);                       // takes a B-spline over; copies share it
//     bs3_surf_def* shape = face_surface.sur();       // the spline's own, made at the first call when there is none
class spline : public detail::shape_kind<spline, surface, 10> {
public:
    spline();                                          // no definition
    explicit spline(spl_sur*);                         // takes the maker's use
    explicit spline(bs3_surf_def*);                    // exact kind
    spline& operator=(surface const&);                 // raises unless it is a spline
    spline operator-() const;                          // a copy with the other sense
    bool   undefined() const;                          // holds no definition
    spl_sur const& def() const;                        // raises when there is none
    bool   reversed() const;
    double fitol() const;
    bs3_surf_def* sur(double fit = -1.0) const;        // the spline's own, never a copy
    void set_sur(bs3_surf_def*, double fit = -1.0);    // takes it over
    void reparam_u(double low, double high);
    void reparam_v(double low, double high);
    surface* subset(QEBpar_box const&) const override;

    void eval(QEBpar_pos const& uv, QEBposition& p, QEBvector* d1 = nullptr,
              QEBvector* d2 = nullptr, int quadrant = 0) const override;
    curve* u_param_line(double v) const override;
    curve* v_param_line(double u) const override;
    QEBbox bound(optional_ref<QEBpar_box const> over = NULL_REF,
                 optional_ref<QEBtransf const> t = NULL_REF) const override;
    using surface::unit_normal;
    QEBunit_vector unit_normal(QEBpar_pos const&) const override;
    bool closed_u() const override;
    bool closed_v() const override;
    bool singular_at_u(double u) const override;
    bool singular_at_v(double v) const override;
    double const* discontinuities_u(int& count, int order) const override;
    double const* discontinuities_v(int& count, int order) const override;
    int  discontinuity_at_u(double u) const override;
    int  discontinuity_at_v(double v) const override;
    void update_discontinuities() const override;
    int  parametric() const override;
    int  left_handed() const override;
    void negate() override;
    surface& operator*=(QEBtransf const&) override;
    bool operator==(surface const&) const override;
    void unshare() override;
    void store(field_sink&) const override;
protected:
    QEBpar_box whole_range() const override;
    QEBpar_vec whole_periods() const override;
    QEBpar_pos nearest(QEBposition const&, optional_ref<QEBpar_pos const> guess) const override;
private:
    spl_sur& live() const;                             // the definition; raises when there is none
    void     reparam(double low, double high, bool along_u);
    void     become_exact();                           // gives up the formula for its B-spline
    void     keep_own_part();                          // gives up what its formula follows beyond the limits
    friend surface* load_surface(field_source&);
    bool m_reversed = false;
    detail::use_of<spl_sur> m_def;
};

#pragma GCC visibility pop
