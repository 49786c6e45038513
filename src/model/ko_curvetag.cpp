#include "model/ko_curvetag.h"

#include <array>
#include <memory>
#include <utility>
#include <vector>

#include "foundation/conversions.h"
#include "foundation/options.h"
#include "model/nonrational_curves.h"
#include "model/spline_knots.h"
#include "platform/connector/option_doc.h"
#include "platform/kernel/bspline/conversion.h"
#include "platform/kernel/bspline/space_curves.h"
#include "platform/kernel/entities/entity_list.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/runtime/blocks.h"
#include "platform/kernel/runtime/numbers.h"

namespace {

// The kernel's curve; null when there is nothing to ask, as with an intcurve that has lost its spline.
curve const* shapeOf(Ko_CurveTag const& view) {
    curve const* const shape = view.getDef()->equation();
    return shape && !shape->undefined() ? shape : nullptr;
}

template <class Shape>
Shape const& shapeAs(Ko_CurveTag const& view) {
    return static_cast<Shape const&>(*view.getDef()->equation());
}

// How closely the curve's spline is wanted: as the option says, but only where that is closer than what it has.
double wantedFit(intcurve const& shape) {
    double const none = -1.0;
    double const wanted = optionValue(Ko_OptionDoc::_fitTolForSplineApprox, none);
    return shape.fitol() > wanted ? wanted : none;
}

// The part of a long spline around a short stretch of it, so that thousands of edges on one curve don't take along all
// of it each. There is room beside the stretch, for ends that lie a little off. Null: the whole one serves.
std::unique_ptr<bs3_curve_def> partOf(bs3_curve_def* whole, QEBinterval const& used) {
    constexpr int shortCurve = 32; // poles
    constexpr double littleUse = 0.125;
    if (!whole) return nullptr;
    double const length = used.length();
    if (whole->get_cur()->count() <= shortCurve || length > littleUse * bs3_curve_range(whole).length()) return nullptr;
    return std::unique_ptr<bs3_curve_def>(
        bs3_curve_subset(whole, QEBinterval(used.low() - length, used.high() + length), QEBresabs));
}

// Fills all of the set but the position, which it returns. The room is for the kernel's vectors and its list of them.
template <class Vectors, class List>
QEBposition derive(curve const& shape, double t, VORNCurveDerivatives3D& found, Vectors values, List slots) {
    int const count = found.size() - 1;
    for (int i = 0; i < count; ++i) slots[i] = &values[i];
    QEBposition position;
    shape.evaluate(t, position, slots.data(), count);
    for (int i = 0; i < count; ++i) found[i + 1] = Ko_Vec3(values[i]);
    return position;
}

} // namespace

int Ko_CurveTag::typeId() const {
    curve const* const shape = getDef()->equation();
    if (is_straight(shape)) return VORNCurveType::Line;
    if (is_ellipse(shape)) return shapeAs<ellipse>(*this).ratio == 1.0 ? VORNCurveType::Circle : VORNCurveType::Ellipse;
    return is_intcurve(shape) ? VORNCurveType::BSpline : VORNCurveType::Other;
}

VORNLineDef3D Ko_CurveTag::getLine() const {
    if (typeId() != VORNCurveType::Line) return {};
    auto const& line = shapeAs<straight>(*this);
    return {Ko_Pt3(line.root), Ko_Vec3(line.direction * line.scale)};
}

VORNEllipseDef3D Ko_CurveTag::getEllipse() const {
    if (!is_ellipse(getDef()->equation())) return {};
    auto const& shape = shapeAs<ellipse>(*this);
    QEBvector major, minor;
    shape.axes(major, minor);
    // The longer axis comes first. Turning both by a quarter keeps the sense of rotation.
    return shape.ratio > 1.0 ? VORNEllipseDef3D(Ko_Pt3(shape.centre), Ko_Vec3(minor), Ko_Vec3(-major))
                             : VORNEllipseDef3D(Ko_Pt3(shape.centre), Ko_Vec3(major), Ko_Vec3(minor));
}

VORNBSplineDef3D Ko_CurveTag::getBSpline(Gk_Domain const& used) const {
    if (typeId() != VORNCurveType::BSpline) return {};
    auto const& shape = shapeAs<intcurve>(*this);
    std::unique_ptr<bs3_curve_def> own;
    bs3_curve_def* spline = nullptr;
    error_trap([&] {
        bs3_curve_def* const whole = shape.cur(wantedFit(shape));
        QEBinterval const range = Ko_Domain(used);
        own = partOf(whole, shape.reversed() ? -range : range);
        if (shape.reversed()) {
            if (!own) own.reset(bs3_curve_copy(whole));
            bs3_curve_reverse(own.get());
        }
        spline = own ? own.get() : whole;
    });
    return bsplineFromBS3(spline);
}

bool Ko_CurveTag::GetParamScale(double& scale) {
    if (typeId() != VORNCurveType::Line) return false;
    scale = shapeAs<straight>(*this).scale;
    return true;
}

VORNBSplineDef3D Ko_CurveTag::bspline(Gk_Domain const& domain, double, double*) const {
    curve const* const shape = shapeOf(*this);
    if (!shape) return {};
    double const low = domain.low(), high = domain.high();
    std::unique_ptr<bs3_curve_def> const spline(
        optionValue(Ko_OptionDoc::SplineAsRational)
            ? bs3_curve_make_cur(*shape, low, high, QEBresabs)
            : ko_make_curve_nonrational(*shape, QEBinterval(low, high), QEBresfit));
    bs3_curve_reparam(low, high, spline.get());
    return bsplineFromBS3(spline.get());
}

VORNPoint3D Ko_CurveTag::eval(double t, VORNCurveDerivatives3D* derivatives) const {
    curve const* const shape = shapeOf(*this);
    if (!shape) return {};
    int const size = derivatives ? derivatives->size() : 0;
    QEBposition position;
    if (size < 2) {
        if (!error_trap([&] { position = shape->eval_position(t); }).ok()) return {};
    } else if (size <= 3) { // all that importers ask for, at millions of points: no allocation
        position = derive(*shape, t, *derivatives, std::array<QEBvector, 2>(), std::array<QEBvector*, 2>());
    } else {
        position = derive(*shape, t, *derivatives, std::vector<QEBvector>(size), std::vector<QEBvector*>(size));
    }
    if (size > 0) (*derivatives)[0] = Ko_Pt3(position);
    return Ko_Pt3(position);
}

double Ko_CurveTag::invert(VORNPoint3D const& point, VORNCurveDerivatives3D* derivatives) const {
    curve const* const shape = shapeOf(*this);
    double const t = shape ? shape->param(Ko_Pt3(point)) : 0.0;
    if (derivatives) eval(t, derivatives);
    return t;
}

double Ko_CurveTag::length(Gk_Domain const& domain) const {
    curve const* const shape = shapeOf(*this);
    return shape ? shape->length(domain.low(), domain.high()) : 0.0;
}

Gk_Domain Ko_CurveTag::principalRange() const {
    curve const* const shape = shapeOf(*this);
    return shape && shape->param_period() != 0.0 ? Ko_Domain(shape->param_range()) : Gk_Domain();
}

QEBIResult Ko_CurveTag::GetBoundingBox(Gk_Domain const& domain, VORNBox3D& box) const {
    if (curve const* const shape = shapeOf(*this)) box = Ko_Box3(shape->bound(Ko_Domain(domain)));
    return VORN_S_OK;
}

void Ko_CurveTag::apply(VORNMorph3D const& morph) {
    ENTITY_LIST moved;
    getDef()->apply_transform(Ko_Morph(morph), moved, 0, 0);
}

void Ko_CurveTag::negate() {
    if (curve* const shape = getDef()->change_equation()) shape->negate();
}

Ko_CurveTag* Ko_CurveTag::copy() const {
    curve const* const shape = getDef()->equation();
    return of(shape ? make_curve(*shape) : new CURVE);
}

void Ko_CurveTag::raiseRef() { getDef()->pin(); }
void Ko_CurveTag::lowerRef() { getDef()->unpin(); }

VORNBSplineDef3D bsplineFromBS3(bs3_curve_def* curve) {
    bs_curve_data const* const data = curve ? curve->get_cur() : nullptr;
    if (!data) return {};
    VORNPolygonWeight3D poles;
    poles.reserve(data->count());
    for (int i = 0; i < data->count(); ++i) poles.emplace_back(Ko_Pt3(data->point(i)), data->weight(i));
    return {knotsOf(*data), std::move(poles), data->form == bs_periodic};
}
