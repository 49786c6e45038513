// Kernel curves with a spline and the surfaces on which they lie.

#include <cmath>
#include <utility>

#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "geometry_import/curves/create_intcurve.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/geometry/intcurve.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

struct Side {
    surface const* on;
    bs2_curve_def*& trace;
};

void bringOnto(QEBinterval const& range, bs2_curve_def* trace) {
    if (!trace || bs2_curve_range(trace) == range) return;
    bs2_curve_reparam(range.low(), range.high(), trace);
    if (!(bs2_curve_range(trace) == range)) Gk_ErrMgr::trap();
}

QEBvector normalAt(QEBposition const& point, double t, Side const& side) {
    if (!side.trace) return side.on->unit_normal(point);
    QEBpar_pos const guess = bs2_curve_position(t, side.trace);
    if ((side.on->eval_position(guess) - point).len() >= QEBresfit) Gk_ErrMgr::trap();
    return side.on->unit_normal(point, guess);
}

// The kernel owns what its constructor is given, even when it fails there or is interrupted afterwards. So a pointer is
// emptied as it is handed over: sooner, a failure on the way would lose the curve; later, it could be deleted twice.
int build(bs3_curve_def*& shape, double fitol, Side const& first, Side const& second, intcurve& result) {
    auto const support = [](Side const& side) { return side.on ? optional_ref<surface const>(*side.on) : NULL_REF; };
    auto const taken = [](Side const& side) { return side.on ? std::exchange(side.trace, nullptr) : nullptr; };
    outcome const built = api_block([&] {
        result = intcurve(std::exchange(shape, nullptr), fitol, support(first), support(second), taken(first),
                          taken(second));
    });
    return built.ok() ? 0 : -1;
}

} // namespace

int create_intcurve(bs3_curve_def*& bs3, double fitol, surface const* surf1, surface const* surf2,
                    bs2_curve_def*& pcur1, bs2_curve_def*& pcur2, intcurve& result) {
    constexpr int declined = 1;
    Gk_ErrMgr::checkAbort();
    if (!Ko_OptionDoc::CreateIntCurve) ko_report_assertion("ko_curvexltr", 490);
    if (!bs3 || !optionValue(Ko_OptionDoc::CreateIntCurve)) return declined;

    Side const first{surf1, pcur1}, second{surf2, pcur2};
    if (!surf1 && !surf2) return build(bs3, 0.0, first, second, result);
    QEBinterval const range = bs3_curve_range(bs3);
    bringOnto(range, pcur1);
    bringOnto(range, pcur2);
    if (!surf2) return build(bs3, fitol, first, second, result);
    if (!surf1) return build(bs3, fitol, second, first, result);

    double const middle = range.mid_pt();
    QEBposition point;
    QEBvector tangent;
    bs3_curve_eval(middle, bs3, point, tangent);
    QEBvector const across = normalAt(point, middle, first) * normalAt(point, middle, second);
    // The sine of the angle between the surfaces. Where they nearly touch, the line in which they meet is vague, and
    // the source's own curve is the better one.
    if (!(across.len() >= 0.1)) return declined;
    double const along = dot(tangent, across);
    if (!(std::fabs(along) >= QEBresabs)) return declined;
    // The kernel expects the curve to run along first normal x second normal.
    return along > QEBresabs ? build(bs3, fitol, first, second, result) : build(bs3, fitol, second, first, result);
}
