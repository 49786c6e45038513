// Surfaces as B-spline nets.

#include "model/ko_surfacetag.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "foundation/conversions.h"
#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "model/spline_knots.h"
#include "platform/connector/option_doc.h"
#include "platform/framework/base/boxes.h"
#include "platform/framework/base/tolerance.h"
#include "platform/framework/geometry/approximation.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/nets.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// Copies the kernel's net row by row, so that net[i][j] is control point i in u and j in v with
// its weight. A null shape, or one without data, gives an empty definition, so a failed result can
// be passed in unchecked.
VORNBSplineNetDef3D bsplineFromBS3(bs3_surf_def const* shape) {
    bs_surface_data const* const data = shape ? shape->get_sur() : nullptr;
    if (!data) return {};
    VORNPolygonNetWeight3D net(data->nu());
    for (int i = 0; i < data->nu(); ++i) {
        net[i].reserve(data->nv());
        for (int j = 0; j < data->nv(); ++j) net[i].emplace_back(Ko_Pt3(data->point(i, j)), data->weight(i, j));
    }
    // Every form but the open one counts as closed.
    bool const uCloses = data->form_u != bs_open, vCloses = data->form_v != bs_open;
    auto const pole = VORNBSplineNetDef3D::UnknownPole; // `getPoles` tells
    return {knotsOf(data->u), knotsOf(data->v), std::move(net), uCloses, vCloses, pole, pole, false};
}

// The B-spline that a spline itself keeps; null when it has none.
bs3_surf_def* ownNet(Ko_SurfaceTag const& view) {
    bs3_surf_def* net = nullptr;
    // The cast is unchecked, so callers must first see typeId() say BSpline. The net remains the
    // spline's: unlike the result of bspline_bs3, it is not the caller's to delete.
    api_block([&] { net = static_cast<spline const*>(view.getDef()->equation())->sur(); });
    return net;
}

bool isOffsetOfCone(surface const& shape) {
    // An undefined spline has no definition to ask, so this test must come before def(). Likewise
    // the type is compared before the cast to off_spl_sur.
    if (!is_spline(&shape) || static_cast<spline const&>(shape).undefined()) return false;
    spl_sur const& definition = static_cast<spline const&>(shape).def();
    return definition.type() == off_spl_sur::id() && is_cone(static_cast<off_spl_sur const&>(definition).base());
}

// Fits a spline's own B-spline anew when it is coarser than the user wants: a net made of the surface is cut from that.
// When the fit fails, the earlier one stays.
void tightenFit(spline const& shape) {
    // Without the option, the default of -1 leaves the spline as it is. With 0.001 wanted, a fit
    // of 0.01 is made anew and one of 0.0005 is kept.
    double const wanted = optionValue(Ko_OptionDoc::_fitTolForSplineApprox, -1.0);
    if (wanted > 0.0 && shape.fitol() > wanted) error_trap([&] { shape.sur(wanted); });
}

} // namespace

VORNBSplineNetDef3D Ko_SurfaceTag::getSplineSurface() const {
    if (typeId() != Gk_SurfaceType3::BSpline) return {};
    if (bs3_surf_def const* const net = ownNet(*this)) return bsplineFromBS3(net);
    ko_report_assertion("ko_surfacetag", __LINE__);
    return {};
}

// Makes a new net over the span's bounding box, which the caller must delete; null when there is
// no equation or the making fails. The box is measured before any limits come off.
bs3_surf_def* Ko_SurfaceTag::bspline_bs3(Gk_Span const& span) const {
    surface const* const shape = getDef()->equation();
    if (!shape) return nullptr;
    if (is_spline(shape)) tightenFit(static_cast<spline const&>(*shape));
    VORNBox3D box;
    GetBoundingBox(span, box);
    // These cover the box only without their limits.
    if (shape->subsetted() && (is_cone(shape) || isOffsetOfCone(*shape)))
        api_block([&] { getDef()->change_equation()->unlimit(); });
    bs3_surf_def* made = nullptr;
    error_trap([&] {
        QEBbox const filled(QEBposition(Ko_Pt3(box.low())), QEBposition(Ko_Pt3(box.high())));
        // A diagonal of 200 gives a fit of 0.002; from 100000 on, the cap of 1 holds.
        double const fit = std::min(1.0, 1e-5 * box.diagonal()); // a unit is much of a small part in metres
        made = bs3_surface_make_sur(*getDef()->equation(), filled, fit);
    });
    return made;
}

// The approximation request is not read: the tolerance comes from bspline_bs3. The handle is
// written even when no net results, so made must not be null.
VORNBSplineNetDef3D Ko_SurfaceTag::bspline(Gk_Span const& span, Gk_ApproxInfo const*,
                                           Gk_SurfApproxInfoHandle* made) const {
    std::unique_ptr<bs3_surf_def> const net(bspline_bs3(span));
    auto const pcurves =
        is_cone(getDef()->equation()) ? Gk_SurfApproxInfo::PCurvesDropped : Gk_SurfApproxInfo::PCurvesFit;
    *made = new Gk_SurfApproxInfo(span, span, pcurves, QEBresfit, Gk_ApproxInfo::AnyForm); // the handle's
    return bsplineFromBS3(net.get());
}

VORNDynamicArray<Gk_SurfacePole> Ko_SurfaceTag::getPoles() const {
    VORNDynamicArray<Gk_SurfacePole> poles;
    int const type = typeId();
    // The whole v turn at the apex's u falls into one point, so this pole is a parameter line from
    // 0 to 2 pi.
    if (type == Gk_SurfaceType3::Cone) {
        VORNPoint3D const apex = Ko_Pt3(static_cast<cone const*>(getDef()->equation())->apex());
        double const u = invert(apex)[0];
        poles.add({apex, {u, 0.0}, {u, 2.0 * Gk_Def::VORNPI}});
    }
    bs3_surf_def* const net = type == Gk_SurfaceType3::BSpline ? ownNet(*this) : nullptr;
    if (!net) return poles;

    Gk_Span const span = spanFromBS3S(net);
    VORNPoint2D const low(span.u().low(), span.v().low()), high(span.u().high(), span.v().high());
    VORNPoint2D const lowHigh(low[0], high[1]), highLow(high[0], low[1]);
    int const atU = bs3_surface_poles_u(net), atV = bs3_surface_poles_v(net); // bit 1: the low end, bit 2: the high one
    // Each pole is a point with the two parameter corners of the side that shrinks to it. The
    // control points of such a side coincide, so its first one stands for all. A value of 3 in atU
    // adds both u ends.
    if (atU & 1) poles.add({posFromBS3S(net, 0, 0), low, lowHigh});
    if (atU & 2) poles.add({posFromBS3S(net, bs3_surface_ncu(net) - 1, 0), highLow, high});
    if (atV & 1) poles.add({posFromBS3S(net, 0, 0), low, highLow});
    if (atV & 2) poles.add({posFromBS3S(net, 0, bs3_surface_ncv(net) - 1), lowHigh, high});
    return poles;
}

Gk_Span spanFromBS3S(bs3_surf_def* surface) { return Ko_Span(bs3_surface_range(surface)); }

// Indices count from 0. The call also fills in the weight and the rational flags, which are
// dropped here.
VORNPoint3D posFromBS3S(bs3_surf_def* surface, int i, int j) {
    QEBposition point;
    double weight = 1.0;
    int uRational = 0, vRational = 0;
    bs3_surface_ij_ctrlpt(surface, i, j, point, weight, uRational, vRational);
    return Ko_Pt3(point);
}
