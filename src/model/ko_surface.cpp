/*
 * Presents one kernel surface to the framework by passing its queries on to the Ko_SurfaceTag
 * view. traverse does the most: it asks the view as what type the surface goes out, fetches the
 * matching definition and hands it to the callback. The shape on which a spun, swept or offset
 * definition stands is kept in profile_ or reference_, fed back on later calls and copied by
 * clone.
 */
#include "model/ko_surface.h"

#include "foundation/kernel_check.h"
#include "foundation/options.h"
#include "model/ko_surfacetag.h"
#include "platform/connector/option_doc.h"
#include "platform/connector/tolm_document.h"
#include "platform/framework/geometry/curves.h"
#include "platform/kernel/entities/geometry_entities.h"

Ko_BaseSurface::Ko_BaseSurface(Ko_SurfaceTag* surface, Gk_Span const& span) : surface_(surface), span_(span) {
    // A null surface is accepted and takes no use. The destructor makes the same test, so raise
    // and lower stay paired.
    if (surface_) surface_->raiseRef();
}

Ko_BaseSurface::~Ko_BaseSurface() {
    if (surface_) surface_->lowerRef();
}

Gk_BaseSurface3Handle Ko_BaseSurface::clone() const {
    // copy() returns a surface without a use; the constructor raises the first, which the new
    // wrapper's destructor gives back.
    auto* const copy = new Ko_BaseSurface(surface_->copy(), span_);
    // Takes hold of the wrapper before the two Copy calls, so that it isn't lost if one of them
    // throws.
    Gk_BaseSurface3Handle const owner = copy;
    if (reference_.IsValid()) copy->reference_ = reference_->Copy();
    if (profile_.IsValid()) copy->profile_ = profile_->Copy();
    return owner;
}

int Ko_BaseSurface::GetGkSurfaceType3() const { return surface_->typeId(); }
bool Ko_BaseSurface::IsRightHandedUV() const { return surface_->IsRightHandedUV(); }
bool Ko_BaseSurface::isAnalytic() const { return surface_->isAnalytic(); }

VORNPoint3D Ko_BaseSurface::eval(VORNPoint2D const& uv, Gk_Flat3* flat) const { return surface_->eval(uv, flat); }

VORNPoint2D Ko_BaseSurface::invert(VORNPoint3D const& point, Gk_Flat3* flat) const {
    return surface_->invert(point, flat);
}

Gk_Domain Ko_BaseSurface::uPrincipalRange() const { return surface_->uPrincipalRange(); }
Gk_Domain Ko_BaseSurface::vPrincipalRange() const { return surface_->vPrincipalRange(); }

VORNBSplineNetDef3D Ko_BaseSurface::bspline(Gk_Span const& span, Gk_ApproxInfo const* wish,
                                            Gk_SurfApproxInfoHandle* made) const {
    return surface_->bspline(span, wish, made);
}

VORNBSplineNetDef3D Ko_BaseSurface::bspline(Gk_ApproxInfo const* wish, Gk_SurfApproxInfoHandle* made) const {
    // Under this option the request goes to getSplineSurface, which takes neither the span nor
    // wish nor made.
    if (optionValue(Ko_OptionDoc::UseSurfaceLimits)) return surface_->getSplineSurface();
    return bspline(span_, wish, made);
}

QEBIResult Ko_BaseSurface::GetBoundingBox(Gk_Span const& span, VORNBox3D& box) const {
    return surface_->GetBoundingBox(span, box);
}

void Ko_BaseSurface::apply(VORNMorph3D const&) { ko_report_assertion("PrivateInterfaces/ko_surface", __LINE__); }

void Ko_BaseSurface::traverse(Gk_SurfaceCallback3* callback) const {
    if (!callback) return;
    callback->map.compose(surface_->getMap(), false);
    bool const rightHanded = surface_->IsRightHandedUV();
    switch (surface_->typeId()) {
    case Gk_SurfaceType3::Plane: callback->doCallback(surface_->getPlane(), rightHanded); break;
    case Gk_SurfaceType3::Cylinder:
    case Gk_SurfaceType3::Cone: callback->doCallback(surface_->getCone(), rightHanded); break;
    case Gk_SurfaceType3::Sphere: callback->doCallback(surface_->getSphere(), rightHanded); break;
    case Gk_SurfaceType3::Torus: callback->doCallback(surface_->getTorus(), rightHanded); break;
    case Gk_SurfaceType3::BSpline: callback->doCallback(surface_->getSplineSurface(), rightHanded); break;
    case Gk_SurfaceType3::Spun: {
        Gk_SpunSurface3Def const spun = surface_->getSpunSurface(profile_);
        // On the first pass profile_ was empty and the view wrapped a copy of the kernel's curve.
        // From now on that wrapper goes back in and is used again.
        profile_ = spun.RevolvedCurve();
        callback->doCallback(spun, rightHanded);
        break;
    }
    case Gk_SurfaceType3::Swept: {
        Gk_SweptSurface3Def const swept = surface_->getSweptSurface(profile_);
        profile_ = swept.SweptCurve();
        callback->doCallback(swept, rightHanded);
        break;
    }
    case Gk_SurfaceType3::Offset: {
        // span_ matters only while reference_ is empty: it becomes the span of the wrapped base.
        Gk_OffsetSurface3Def const offset = surface_->getOffsetSurface(reference_, span_);
        reference_ = offset.ReferenceSurface();
        callback->doCallback(offset, rightHanded);
        break;
    }
    case Gk_SurfaceType3::Other:
        // span_ is in the kernel's parameters, so it has to go through the map gathered so far.
        callback->span = span_;
        callback->span.apply(callback->map);
        callback->doDefaultCallback(this);
        break;
    }
}

VORNDynamicArray<Gk_SurfacePole> Ko_BaseSurface::getPoles() const { return surface_->getPoles(); }

void* Ko_BaseSurface::GetPersistentIdentifier() const {
    return surface_ ? VORNTolmEntityUtils::GetIdentifier(surface_->getDef()) : nullptr;
}
