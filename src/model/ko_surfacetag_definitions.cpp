// Analytic and procedural surfaces as framework definitions.

#include "model/ko_surfacetag.h"

#include <cmath>
#include <memory>

#include "foundation/conversions.h"
#include "model/ko_curve.h"
#include "model/ko_curvetag.h"
#include "model/ko_surface.h"
#include "platform/framework/base/errors.h"
#include "platform/kernel/entities/geometry_entities.h"
#include "platform/kernel/geometry/procedural.h"
#include "platform/kernel/runtime/blocks.h"

// The axes of analytic definitions are the kernel's own derivatives where its parameters begin. So a definition is the
// surface that the kernel evaluates, also when the fields behind it are short of a direction or lean against each
// other.

namespace {

// How a cone's definition lies on the kernel's cone. Its ring has a normal towards the apex, and its u leads away from
// it.
struct ConeFrame {
    explicit ConeFrame(cone const& shape)
        : widens((shape.cosine < 0.0 ? -shape.sine : shape.sine) > 0.0),
          uSign(widens != (shape.u_reversed != 0) ? 1.0 : -1.0), ringAt(shape.singular_at_u(0.0) ? uSign : 0.0) {}

    bool widens;   // along the kernel's axis
    double uSign;  // of the definition's u, beside the kernel's
    double ringAt; // kernel u of the ring: 0, or a unit off the apex for a cone whose u begins there
};

// A framework curve over a copy of the kernel's; empty when there is none to copy.
VORNCurve3DHandle wrappedCopy(curve const* shape, Gk_Domain const& domain) {
    CURVE* copy = nullptr;
    if (shape) error_trap([&] { copy = make_curve(*shape); });
    if (!copy) return {};
    return VORNCurve3D::Create(new Ko_BaseCurve(Ko_CurveTag::of(copy), domain)); // the handle's
}

Gk_Surface3Handle wrappedCopy(surface const& shape, Gk_Span const& span) {
    SURFACE* copy = nullptr;
    error_trap([&] { copy = make_surface(shape); });
    if (!copy) return {};
    return Gk_Surface3::Create(new Ko_BaseSurface(Ko_SurfaceTag::of(copy), span), true, Gk_BiLinMap()); // the handle's
}

} // namespace

Gk_BiLinMap Ko_SurfaceTag::getMap() const {
    int const type = typeId();
    if (type == Gk_SurfaceType3::Sphere) return {Gk_LinMapExt(false), Gk_LinMapExt(true)}; // the longitude comes first
    if (type != Gk_SurfaceType3::Cylinder && type != Gk_SurfaceType3::Cone) return {};
    ConeFrame const frame(static_cast<cone const&>(*getDef()->equation()));
    return {{{frame.uSign, -frame.uSign * frame.ringAt}, true}, {{frame.widens ? -1.0 : 1.0, 0.0}, false}};
}

bool Ko_SurfaceTag::IsRightHandedUV() const {
    surface const* const shape = getDef()->equation();
    if (typeId() != Gk_SurfaceType3::Offset) return !shape || !shape->left_handed();
    // An offset goes out by its base: it is right-handed when the two run alike.
    surface const* const base = static_cast<off_spl_sur const&>(static_cast<spline const*>(shape)->def()).base();
    return base && shape->left_handed() == base->left_handed();
}

Gk_Plane3Def Ko_SurfaceTag::getPlane() const {
    if (typeId() != Gk_SurfaceType3::Plane) return {};
    QEBposition root;
    QEBvector along[2];
    getDef()->equation()->eval({0.0, 0.0}, root, along);
    return {Ko_Pt3(root), Ko_Pt3(along[0]), Ko_Pt3(along[1])};
}

Gk_Cone3Def Ko_SurfaceTag::getCone() const {
    int const type = typeId();
    if (type != Gk_SurfaceType3::Cylinder && type != Gk_SurfaceType3::Cone) return {};
    auto const& shape = static_cast<cone const&>(*getDef()->equation());
    ConeFrame const frame(shape);
    QEBposition start;
    QEBvector along[2];
    shape.eval({frame.ringAt, 0.0}, start, along);
    QEBunit_vector const axis = shape.base.normal;
    QEBposition const centre = shape.base.centre + dot(start - shape.base.centre, axis) * axis;
    VORNEllipseDef3D const ring(Ko_Pt3(centre), Ko_Pt3(start - centre), Ko_Pt3(frame.widens ? -along[1] : along[1]));
    double const uScale = shape.u_scale == 0.0 ? 1.0 : shape.u_scale; // as the kernel takes it
    return {ring, std::fabs(shape.cosine), std::fabs(shape.sine), uScale, type == Gk_SurfaceType3::Cylinder};
}

Gk_Cone3Def Ko_SurfaceTag::getCylinder() const {
    return typeId() == Gk_SurfaceType3::Cylinder ? getCone() : Gk_Cone3Def();
}

Gk_Ellipsoid3Def Ko_SurfaceTag::getSphere() const {
    if (typeId() != Gk_SurfaceType3::Sphere) return {};
    auto const& shape = static_cast<sphere const&>(*getDef()->equation());
    QEBposition start;
    QEBvector along[2]; // towards the pole and eastwards, as long as the radius
    shape.eval({0.0, 0.0}, start, along);
    return {Ko_Pt3(shape.centre), Ko_Pt3(start - shape.centre), Ko_Pt3(along[1]), Ko_Pt3(along[0])};
}

Gk_Torus3Def Ko_SurfaceTag::getTorus() const {
    if (typeId() != Gk_SurfaceType3::Torus) return {};
    auto const& shape = static_cast<torus const&>(*getDef()->equation());
    QEBunit_vector const outwards = normalise(shape.eval_position({0.0, 0.0}) - shape.centre);
    return {Ko_Pt3(shape.centre), Ko_Pt3(shape.normal), Ko_Pt3(std::fabs(shape.major_radius) * outwards),
            std::fabs(shape.minor_radius), shape.major_radius >= 0.0};
}

Gk_SpunSurface3Def Ko_SurfaceTag::getSpunSurface(VORNCurve3DHandle const& profile) const {
    if (typeId() != Gk_SurfaceType3::Spun) return {};
    surface const& shape = *getDef()->equation();
    QEBinterval const u = shape.param_range_u();
    // Any ring tells the axis. The low end of a range without one may read as a number outside of it.
    std::unique_ptr<curve> const ring(shape.v_param_line(detail::has_low(u) ? u.low() : u.high()));
    std::unique_ptr<curve> const line(shape.u_param_line(shape.param_range_v().low()));
    if (!ring || !line) return {};
    Gk_ErrMgr::checkAbort();
    if (!is_ellipse(ring.get())) {
        Gk_ErrMgr::doAssert("ko_surfacetag", __LINE__);
        return {};
    }
    VORNCurve3DHandle const revolved = profile.IsValid() ? profile : wrappedCopy(line.get(), Ko_Domain(u));
    auto const& circle = static_cast<ellipse const&>(*ring);
    return {revolved, Ko_Pt3(circle.centre), Ko_Pt3(circle.normal), VORNPoint3D(), Ko_Domain(u)};
}

Gk_SweptSurface3Def Ko_SurfaceTag::getSweptSurface(VORNCurve3DHandle const& profile) const {
    if (typeId() != Gk_SurfaceType3::Swept) return {};
    auto const& shape = static_cast<spline const&>(*getDef()->equation());
    auto const& sweep = static_cast<sum_spl_sur const&>(shape.def());
    VORNCurve3DHandle const swept =
        profile.IsValid() ? profile
                          : wrappedCopy(sweep.profile(shape.param_range_v().low()), Ko_Domain(shape.param_range_u()));
    return {swept, Ko_Pt3(sweep.sweep_vector())};
}

Gk_OffsetSurface3Def Ko_SurfaceTag::getOffsetSurface(Gk_Surface3Handle const& base, Gk_Span const& span) const {
    if (typeId() != Gk_SurfaceType3::Offset) return {};
    auto const& offset = static_cast<off_spl_sur const&>(static_cast<spline const&>(*getDef()->equation()).def());
    if (!offset.base()) return {};
    return {base.IsValid() ? base : wrappedCopy(*offset.base(), span), offset.distance()};
}
