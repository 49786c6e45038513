/*
 * Builds a kernel B-spline straight from plain lists, so that a curve can be written down in one
 * call.
 */
#pragma once

#include <memory>
#include <vector>

#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/runtime/numbers.h"

// A kernel B-spline from lists. The form is bs_open, bs_closed or bs_periodic.
inline std::unique_ptr<bs3_curve_def> kernelSpline(int degree, int form, std::vector<QEBposition> const& points,
                                                   std::vector<double> const& knots,
                                                   std::vector<double> const& weights = {}) {
    // No multiplicities are passed, so a repeated knot must appear repeatedly in the list.
    // Weights, if given, need one entry per point.
    return std::unique_ptr<bs3_curve_def>(bs3_curve_from_ctrlpts(
        degree, !weights.empty(), form != bs_open, form == bs_periodic, static_cast<int>(points.size()), points.data(),
        weights.empty() ? nullptr : weights.data(), QEBresabs, static_cast<int>(knots.size()), knots.data(),
        QEBresnor));
}
