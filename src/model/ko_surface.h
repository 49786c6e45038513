#pragma once

#include "platform/framework/geometry/surfaces.h"

#include "foundation/dynamic_array.h"
#include "foundation/export.h"

class Ko_SurfaceTag;

// A kernel surface as the framework reads it, over the span in which it is used. It is owned and holds its use as
// Ko_BaseCurve does.
//
// The first `traverse` of a spun, swept or offset surface keeps the framework's object for the shape on which it stands,
// and all later ones hand out the same. So one wrapper must not be traversed from two threads at once.
class VORN_TOLM_EXPORT Ko_BaseSurface : public Gk_BaseSurface3 {
public:
    Ko_BaseSurface(Ko_SurfaceTag* surface, Gk_Span const& span);
    Ko_BaseSurface(Ko_BaseSurface const&) = delete;
    Ko_BaseSurface& operator=(Ko_BaseSurface const&) = delete;
    ~Ko_BaseSurface() override;

    Gk_BaseSurface3Handle clone() const override;              // over copies of the kernel surface and of what is kept
    int GetGkSurfaceType3() const override;
    bool IsRightHandedUV() const override;
    bool isAnalytic() const override;
    VORNPoint3D eval(VORNPoint2D const& uv, Gk_Flat3* flat) const override;
    VORNPoint2D invert(VORNPoint3D const& point, Gk_Flat3* flat) const override;
    Gk_Domain uPrincipalRange() const override;
    Gk_Domain vPrincipalRange() const override;
    using Gk_BaseSurface3::bspline;
    VORNBSplineNetDef3D bspline(Gk_Span const& span, Gk_ApproxInfo const* wish, Gk_SurfApproxInfoHandle* made) const override;
    VORNBSplineNetDef3D bspline(Gk_ApproxInfo const* wish, Gk_SurfApproxInfoHandle* made) const override;
    QEBIResult GetBoundingBox(Gk_Span const& span, VORNBox3D& box) const override;
    void apply(VORNMorph3D const& morph) override;             // not supported: reports an assertion
    void traverse(Gk_SurfaceCallback3* callback) const override; // composes the view's map into the callback's first
    VORNDynamicArray<Gk_SurfacePole> getPoles() const override;
    void* GetPersistentIdentifier() const override;            // the kernel surface's

private:
    Ko_SurfaceTag* surface_;
    mutable Gk_Surface3Handle reference_;                      // what an offset surface is offset from
    mutable VORNCurve3DHandle profile_;                        // what a spun or swept surface moves
    Gk_Span span_;
};

using Ko_BaseSurfaceHandle = VORNHandleOf<Ko_BaseSurface>;
