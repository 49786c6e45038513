/*
 * Reads a kernel pcurve for the framework: points, slopes, boxes and its B-spline form. bspline
 * turns a reversed curve, cuts it to the domain and has bsplineFromBS2 copy the poles with the
 * offset added. The queries work on equation(), while negate and the uses act on the kernel entity
 * itself.
 */
#include "model/ko_pcurvetag.h"

#include <memory>
#include <utility>

#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "model/spline_knots.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/geometry/kinds.h"
#include "platform/kernel/bspline/plane_curves.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// The line comes from the caller, so the report points to the unsupported method and not to this
// helper.
double notSupported(int line) {
    ko_report_assertion("ko_pcurvetag", line);
    return 0.0;
}

} // namespace

int Ko_PCurveTag::typeId() const { return VORNCurveType::BSpline; }

VORNBSplineDef2D Ko_PCurveTag::bspline(Gk_Domain const& domain, double, double* error) const {
    if (error) *error = 0.0;
    pcurve const shape = getDef()->equation();
    // The reversal works in place and cur() is the pcurve's own, so a copy is turned. That comes
    // before the cut, because the domain follows the pcurve's direction.
    std::unique_ptr<bs2_curve_def> const turned(shape.reversed() ? bs2_curve_copy(shape.cur()) : nullptr);
    bs2_curve_reverse(turned.get());
    bs2_curve_def* const whole = shape.reversed() ? turned.get() : shape.cur();
    std::unique_ptr<bs2_curve_def> const part(
        bs2_curve_subset(whole, QEBinterval(domain.low(), domain.high()), QEBresabs));
    // The poles are copied out before turned and part free their curves.
    return bsplineFromBS2(part ? part.get() : whole, shape.offset());
}

VORNPoint2D Ko_PCurveTag::eval(double t, VORNCurveDerivatives2D* derivatives) const {
    QEBpar_pos position;
    QEBpar_vec slope;
    getDef()->equation().eval(t, position, slope);
    // With room for three entries, 0 gets the position, 1 the slope and 2 zeros.
    for (int order = 0; derivatives && order < derivatives->size(); ++order)
        (*derivatives)[order] = order == 0 ? Ko_Pt2(position) : order == 1 ? Ko_Vec2(slope) : VORNPoint2D();
    return Ko_Pt2(position);
}

Gk_Domain Ko_PCurveTag::principalRange() const { return {0.0, getDef()->equation().param_period(), Gk_Def::FuzzKnot}; }

QEBIResult Ko_PCurveTag::GetBoundingBox(Gk_Domain const& domain, VORNBox2D& box) const {
    QEBpar_box const bound = getDef()->equation().bound(Ko_Domain(domain));
    return box.Set(Ko_Pt2(bound.low()), Ko_Pt2(bound.high()), Gk_Def::FuzzKnot);
}

void Ko_PCurveTag::negate() { getDef()->negate(); }

double Ko_PCurveTag::invert(VORNPoint2D const&, VORNCurveDerivatives2D*) const { return notSupported(__LINE__); }
double Ko_PCurveTag::length(Gk_Domain const&) const { return notSupported(__LINE__); }

Ko_PCurveTag* Ko_PCurveTag::copy() const { return of(new PCURVE(getDef()->equation())); }
void Ko_PCurveTag::raiseRef() { getDef()->pin(); }
void Ko_PCurveTag::lowerRef() { getDef()->unpin(); }

VORNBSplineDef2D bsplineFromBS2(bs2_curve_def* curve, QEBpar_vec const& offset) {
    bs_curve_data const* const data = curve ? curve->get_cur() : nullptr;
    if (!data) return {};
    VORNPolygonWeight2D poles;
    poles.reserve(data->count());
    for (int i = 0; i < data->count(); ++i) {
        QEBposition const point = data->point(i);
        // An offset of (6, 0) takes a pole at (1, 2) to (7, 2); its weight stays.
        poles.emplace_back(VORNPoint2D(point.x + offset.du, point.y + offset.dv), data->weight(i));
    }
    return {knotsOf(*data), std::move(poles), data->form != bs_open};
}
