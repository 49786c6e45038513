#pragma once

#include <memory>

#include "platform/kernel/runtime/optional_ref.h"
#include "platform/kernel/runtime/memory.h"
#include "platform/kernel/geometry/position.h"
#include "platform/kernel/geometry/interval.h"
#include "platform/kernel/geometry/parameter.h"
#include "platform/kernel/geometry/store.h"
#include "platform/kernel/bspline/definitions.h"
#include "platform/kernel/geometry/curve.h"
#include "platform/kernel/geometry/surface.h"
#include "platform/kernel/geometry/intcurve.h"

#pragma GCC visibility push(default)

// A curve in the parameter plane of a surface, as a coedge needs it.
//
// Its parameter is the COEDGE's: the edge's range, negated for a coedge that runs against its edge. The point at t is
// that of the 2-D B-spline at t (at -t when reversed) plus `offset`; every member but `cur` applies both. Copies share
// the B-spline until one of them changes it.
class pcurve : public kernel_object {
public:
    pcurve();                                          // no 2-D B-spline
    pcurve(bs2_curve_def*, double fitol, surface const&,
           int = -1, int = -1, int = -1, int = -1, int = 1, double = -1.0);
    pcurve(intcurve const&, int index);                // 1 or 2: the curve's own on that surface; below 0: reversed
    bs2_curve_def* cur() const;                        // its own; null when none
    surface const* surf() const;                       // its own; null when none
    double     fitol() const;
    bool       reversed() const;
    QEBpar_vec offset() const;                         // added to the B-spline's points
    void       set_offset(QEBpar_vec const&);
    QEBinterval param_range() const;
    double     param_period() const;                   // exactly 0.0 when not periodic
    void       eval(double t, QEBpar_pos& uv, optional_ref<QEBpar_vec> d1 = NULL_REF,
                    optional_ref<QEBpar_vec> d2 = NULL_REF) const;
    QEBpar_pos eval(double t) const;
    QEBpar_pos eval_position(double t) const;
    QEBpar_pos eval_position(QEBposition const& p, double t, int own) const;
    QEBpar_vec eval_deriv(double t) const;
    double     param(QEBpar_pos const&) const;         // of the nearest point
    QEBpar_box bound(QEBinterval const& over, optional_ref<curve const> = NULL_REF) const;
    void    negate();
    void    reparam(double low, double high);          // linear
    pcurve* split(double t, optional_ref<QEBpar_pos const> at = NULL_REF,
                  optional_ref<QEBpar_dir const> = NULL_REF);           // as for curves
    int     trim(QEBinterval const&, optional_ref<QEBpar_pos const> = NULL_REF,
                 optional_ref<QEBpar_dir const> = NULL_REF, optional_ref<QEBpar_pos const> = NULL_REF,
                 optional_ref<QEBpar_dir const> = NULL_REF);            // cuts in place; raises when nothing is left
    int     check_hull_curve_enclosure(curve const&, surface const* = nullptr, int = 0, int = 0,
                                       double* = nullptr, int = 0, QEBpar_pos* = nullptr) const;
    void    unshare();
    void    store(field_sink&) const;
private:
    friend pcurve load_pcurve(field_source&);
    double      along(double t) const;                 // the B-spline's parameter
    QEBinterval along(QEBinterval const&) const;
    bool        cut(QEBinterval const&);               // false, and nothing done, when nothing would be left
    void        move_end(bool high, QEBpar_pos const&);
    std::shared_ptr<bs2_curve_def> m_cur;
    std::shared_ptr<surface const> m_surf;
    double     m_fitol = 0.0;
    bool       m_reversed = false;
    QEBpar_vec m_offset;
};

#pragma GCC visibility pop
