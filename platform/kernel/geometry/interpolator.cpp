/*
 * Fits a B-spline to a curve known only through the virtual `true_point`. `fit` gives the points
 * parameters, runs a guide through them, and lets the row fitter sample the guide, with each
 * sample corrected by `true_point`. The result stays in the object until `obj_bs` hands it out, so
 * `fit` has to come first.
 */
#include "platform/kernel/geometry/interpolator.h"

#include <cstdlib>
#include <vector>

#include "platform/kernel/bspline/interpolation.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/runtime/errors.h"
#include "platform/kernel/runtime/messages.h"

// The arrays are not copied, so they must outlive `fit`; the casts only drop const.
curve_interp::curve_interp(int n, QEBposition const* given, QEBvector const* slopes, double tol, int)
    : count(n), points(const_cast<QEBposition*>(given)), derivs(const_cast<QEBvector*>(slopes)), m_tol(tol) {}
curve_interp::~curve_interp() = default;

void curve_interp::true_point(double, point_data&) const {}
int_cur* curve_interp::make_int_cur() { return nullptr; }
int curve_interp::proj_cur() const { return 0; }
int curve_interp::check_and_fix_middle_uv(point_data const&, point_data const&, point_data&, int) { return 1; }

void curve_interp::fit(optional_ref<QEBbox const>) {
    int const n = std::abs(count);
    if (n < 2 || !points) sys_error(qebtolm_api_errmod.message_code(0));
    std::vector<double> at(n);
    // Without `params` the parameter is the summed chord length: gaps of 3 and 4 give 0, 3, 7.
    for (int i = 0; i < n; ++i)
        at[i] = params ? params[i] : i == 0 ? 0.0 : at[i - 1] + points[i].distance_to_point(points[i - 1]);

    std::unique_ptr<bs3_curve_def> const guide(
        derivs ? bs3_curve_interp_knots(n, points, at.data(), derivs[0], derivs[n - 1])
               : bs3_curve_interp_knots(n, points, at.data(), NULL_REF, NULL_REF));
    if (!guide) sys_error(qebtolm_api_errmod.message_code(0));

    detail::row_fit wanted;
    wanted.low = at.front();
    wanted.high = at.back();
    wanted.breaks = breaks;
    wanted.tolerance = m_tol;
    // These point into `derivs`, which has to stay in place until the fit returns.
    if (derivs) wanted.ends = {&derivs[0].x, &derivs[n - 1].x};
    auto const on_true_curve = [&](double t, double* value) {
        point_data record;
        record.param = t;
        record.data.pos = bs3_curve_position(t, guide.get());
        true_point(t, record);
        for (int i = 0; i < 3; ++i) value[i] = record.data.pos[i];
    };
    double achieved = 0.0;
    detail::spline_row const row = detail::fit_row(on_true_curve, wanted, achieved);
    m_fitted = std::make_unique<bs3_curve_def>(detail::curve_of(row, 0, 3));
    bs3_curve_determine_form(m_fitted.get());
    // A part of a periodic curve may end where it began and yet not go on from there, like one loop of an eight.
    bool const smooth =
        same_vector(bs3_curve_start_tangent(m_fitted.get()), bs3_curve_end_tangent(m_fitted.get()), 1e-3);
    // Closed ends alone are not enough: the tangents must also agree within 1e-3, and a negative
    // `count` must have asked for it.
    if (count < 0 && smooth && bs3_curve_closed(m_fitted.get())) bs3_curve_set_periodic(m_fitted.get());
}

// Ownership leaves with the pointer, so a second call gives null until `fit` runs again.
bs3_curve_def* curve_interp::obj_bs(int) { return m_fitted.release(); }
