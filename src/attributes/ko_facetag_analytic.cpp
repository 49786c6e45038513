// The analytic surface that a face had before it became a B-spline. An attribute keeps it.

#include "attributes/VORNTolmBRepAttribTransfer.h"
#include "model/ko_facetag.h"
#include "model/ko_surface.h"
#include "model/ko_surfacetag.h"
#include "model/named_attributes.h"
#include "platform/kernel/entities/solid.h"
#include "platform/kernel/modelling/groups.h"

namespace {

Gk_Surface3Handle analyticSurfaceOf(Ko_FaceTag const* face, bool sense) {
    ENTITY* kept = nullptr;
    if (!VORNTolmBRepAttribTransfer::getAnalyticSurface(face->getDef(), kept) || !kept) return {};
    // The wrapper has its use of the surface before an attribute can take the last one along.
    Gk_Surface3Handle const surface = Gk_Surface3::Create(
        Gk_BaseSurface3Handle(new Ko_BaseSurface(Ko_SurfaceTag::of(static_cast<SURFACE*>(kept)), Gk_Span())), sense,
        Gk_BiLinMap());
    api_remove_generic_named_attribute(face->getDef(), Ko_AttribName::AnalyticSurface);
    return surface;
}

} // namespace

Gk_Surface3Handle Ko_FaceTag::GetSurfaceAnalytic() const { return analyticSurfaceOf(this, true); }
Gk_Surface3Handle Ko_FaceTag::wrappedSurface2() const { return analyticSurfaceOf(this, isForward()); }
