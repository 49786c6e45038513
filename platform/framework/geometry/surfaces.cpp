/*
 * Puts a parameter map and a sense in front of a base surface, which does the geometry itself.
 * Parameters pass through the map on the way in and through its inverse on the way out.
 */
#include "platform/framework/geometry/surfaces.h"

VORNBSplineNetDef3D Gk_BaseSurface3::bspline(Gk_Span const& span) const {
    Gk_SurfApproxInfoHandle made;
    return bspline(span, nullptr, &made);
}

Gk_Surface3Handle Gk_Surface3::Create(Gk_BaseSurface3Handle const& base, bool sense, Gk_BiLinMap const& map) {
    if (!base.IsValid()) return {};
    return new Gk_Surface3(base, sense, map); // owned by the handle
}

Gk_Surface3Handle Gk_Surface3::Copy() const { return Create(base_->clone(), sense_, map_); }

void* Gk_Surface3::GetNativePointer() const { return const_cast<Gk_Surface3*>(this); }

VORNPoint3D Gk_Surface3::eval(VORNPoint2D const& uv, Gk_Flat3* flat) const {
    VORNPoint3D const point = base_->eval(map_.apply(uv), flat);
    // The base has filled the record for its own parameters; this converts it to the surface's.
    if (flat) flat->apply(map_);
    return point;
}

VORNPoint2D Gk_Surface3::invert(VORNPoint3D const& point, Gk_Flat3* flat) const {
    VORNPoint2D const uv = base_->invert(point, flat);
    if (flat) flat->apply(map_);
    return map_.inverse().apply(uv);
}

void Gk_Surface3::traverse(Gk_SurfaceCallback3* callback) const {
    if (!callback) return;
    // Set before the base calls back, since the callback needs the map to read the definition's
    // parameters.
    callback->map = map_;
    base_->traverse(callback);
}
