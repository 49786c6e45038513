#include "platform/framework/geometry/surfaces.h"

bool Gk_BaseSurface3::isDefined() const { return true; }
VORNPoint2D Gk_BaseSurface3::invertNewton(VORNPoint3D const& point, VORNPoint2D const&, Gk_Flat3* flat) const {
    return invert(point, flat);
}
VORNBSplineNetDef3D Gk_BaseSurface3::bspline(Gk_Span const& span) const {
    Gk_SurfApproxInfoHandle made;
    return bspline(span, nullptr, &made);
}
void* Gk_BaseSurface3::getSnapper() const { return nullptr; }
void Gk_BaseSurface3::snapToPoint(VORNPoint3D& point) const { point = eval(invert(point, nullptr), nullptr); }
void Gk_BaseSurface3::dump(VORNStreamFormatter&) const {}
void* Gk_BaseSurface3::GetPersistentIdentifier() const { return nullptr; }
Gk_Span Gk_BaseSurface3::GetSpan() const { return {}; }
Gk_Span Gk_BaseSurface3::getSpanForAllFaces() const { return GetSpan(); }

void Gk_SurfaceCallback3::doCallback(Gk_Plane3Def const&, bool) {}
void Gk_SurfaceCallback3::doCallback(VORNBSplineNetDef3D const&, bool) {}
void Gk_SurfaceCallback3::doCallback(Gk_Ellipsoid3Def const&, bool) {}
void Gk_SurfaceCallback3::doCallback(Gk_Cone3Def const&, bool) {}
void Gk_SurfaceCallback3::doCallback(Gk_Torus3Def const&, bool) {}
void Gk_SurfaceCallback3::doCallback(Gk_SpunSurface3Def const&, bool) {}
void Gk_SurfaceCallback3::doCallback(Gk_SweptSurface3Def const&, bool) {}
void Gk_SurfaceCallback3::doCallback(Gk_OffsetSurface3Def const&, bool) {}
void Gk_SurfaceCallback3::doDefaultCallback(Gk_BaseSurface3 const*) {}

Gk_Surface3Handle Gk_Surface3::Create(Gk_BaseSurface3Handle const& base, bool sense, Gk_BiLinMap const& map) {
    if (!base.IsValid()) return {};
    return new Gk_Surface3(base, sense, map); // owned by the handle
}

Gk_Surface3Handle Gk_Surface3::Copy() const { return Create(base_->clone(), sense_, map_); }

void* Gk_Surface3::GetNativePointer() const { return const_cast<Gk_Surface3*>(this); }

VORNPoint3D Gk_Surface3::eval(VORNPoint2D const& uv, Gk_Flat3* flat) const {
    VORNPoint3D const point = base_->eval(map_.apply(uv), flat);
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
    callback->map = map_;
    base_->traverse(callback);
}

void Gk_SurfaceRecorder3::doCallback(Gk_Plane3Def const& plane, bool rightHandedUV) { record(plane, rightHandedUV); }
void Gk_SurfaceRecorder3::doCallback(VORNBSplineNetDef3D const& net, bool rightHandedUV) { record(net, rightHandedUV); }
void Gk_SurfaceRecorder3::doCallback(Gk_Ellipsoid3Def const& sphere, bool rightHandedUV) {
    record(sphere, rightHandedUV);
}
void Gk_SurfaceRecorder3::doCallback(Gk_Cone3Def const& cone, bool rightHandedUV) { record(cone, rightHandedUV); }
void Gk_SurfaceRecorder3::doCallback(Gk_Torus3Def const& torus, bool rightHandedUV) { record(torus, rightHandedUV); }
void Gk_SurfaceRecorder3::doCallback(Gk_SpunSurface3Def const& spun, bool rightHandedUV) {
    record(spun, rightHandedUV);
}
void Gk_SurfaceRecorder3::doCallback(Gk_SweptSurface3Def const& swept, bool rightHandedUV) {
    record(swept, rightHandedUV);
}
void Gk_SurfaceRecorder3::doCallback(Gk_OffsetSurface3Def const& offset, bool rightHandedUV) {
    record(offset, rightHandedUV);
}
void Gk_SurfaceRecorder3::doDefaultCallback(Gk_BaseSurface3 const* surface) {
    record(surface, surface->IsRightHandedUV());
}
